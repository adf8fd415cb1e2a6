/*
 * Flattens a world into one list of doubles and compares two such lists. The constructor walks
 * players, units, cities and, by extent, the game around them; Note opens a fact with a head of
 * subject, topic and count, and Add appends values to the fact opened last. Pack and Unpack carry
 * the list as bytes. ListDifferences skips the common beginning, sorts the rest into a map by
 * subject and topic, and words what differs, while Summarise boils the facts down to a checksum
 * for each topic.
 */
#pragma once

#include <algorithm>
#include <cmath>
#include <cstring>
#include <map>
#include <sstream>
#include <string>
#include <vector>

#include "ai/map/points.h"
#include "ai/plans/plan.h"
#include "ai/strategy/strategy_record.h"
#include "core/files/crc32.h"
#include "core/threads/world_slot.h"
#include "players/offers.h"
#include "players/votes.h"
#include "rules/missiles/missile_type.h"
#include "rules/modifiers/modifier.h"
#include "rules/modifiers/projected_reading.h"
#include "rules/technologies/research.h"
#include "rules/units/unit_type.h"
#include "rules/units/values.h"
#include "rules/weapons/weapon_config.h"
#include "session/journal/log.h"
#include "state/alliance.h"
#include "state/awaited_answers.h"
#include "state/map/city.h"
#include "state/map/map_struct.h"
#include "state/units/unit.h"
#include "state/units/unit_group.h"
#include "state/units/unit_lookup.h"
#include "state/world_state.h"
#include "units/orders/forms.h"
#include "units/unit_queries.h"
#include "world/scenario_info.h"

// All that the worlds of a game must agree on, fact by fact, so that a difference can be named.
class WorldDigest {
  public:
    // These numbers are stored in the digest and index TopicNames, so a new topic needs its name
    // at the same position there, and digests packed before a reordering would be read wrongly.
    enum Topic : uint32_t {
        Presence,
        Place,
        Health,
        Fuel,
        Orders,
        Weapons,
        Guests,
        Settings,
        Siege,
        Sight,
        People,
        Diplomacy,
        Construction,
        Research,
        Reserve,
        Clocks,
        Values,
        Bans,
        Movement,  // from here on only in detail
        Wishes,
        Knowledge,
        Land,  // from here on what stands beside the worlds
        Terms,
        Offers,
        Votes,
        Choices,
        Missions,
        Plans,
        Aboard,  // what guests have
    };
    // A recording knows of no offers and choices, snapshots and saves of none that is accepted already, and guests of
    // no plans of computer players.
    enum Extent { OfWorld, InDetail, OfRecording, OfSnapshot, OfGame, OfSave };

    // For each fact: whom it is about (a unit's id, or a player's number), its topic, how many values follow.
    std::vector<double> numbers;

    WorldDigest() = default;
    // The scope objects live until the constructor ends, so all facts are gathered under them.
    // Units come before cities, and the order of the calls is the order of the facts, which two
    // digests must share to count as equal.
    explicit WorldDigest(WorldState& world, Extent extent = OfWorld) : m_inDetail(extent == InDetail) {
        WorldScope scope(&world);
        const AnsweredEconomyScope answered(world);
        // Has to stay the first fact: its head fills numbers[0] to numbers[2], so the tick lands
        // in numbers[3], where Tick() reads it.
        Note(0, Clocks, world.tick, world.peaceTimer, world.noNukesTimer, world.EndGameCountdown);
        for (int player = 0; player < PlayerCount; player++) AddPlayer(player, world.players[player]);
        for (const UnitList* list : {&world.units, &world.missiles})
            for (const UnitNode& node : *list) AddUnit(*node.unit);
        for (const auto& city : CurrentMap->Cities) {
            Note(city->UID, People, city->Population[world.Half()], city->Owner);
            AddSiege(*city->CityUnit[world.Half()]);
        }
        AddBans();
        // The comparisons rely on the order of Extent. OfWorld and InDetail stop before this line,
        // OfRecording adds the game, and the later ones add offers, choices and alliances too.
        // Accepted offers go in for OfGame alone, plans for OfSave alone.
        if (extent >= OfRecording) AddGame();
        if (extent >= OfSnapshot) AddOffersAndChoices(extent == OfGame);
        if (extent >= OfSnapshot) AddAlliances(world);
        if (extent == OfSave) AddPlans();
    }

    int64_t Tick() const { return int64_t(numbers[3]); }

    std::string Pack() const {
        return {reinterpret_cast<const char*>(numbers.data()), numbers.size() * sizeof(double)};
    }
    // Restores the numbers but not m_inDetail or m_lastCount, so the result serves for comparing,
    // not for noting more facts.
    static WorldDigest Unpack(const std::string& bytes) {
        WorldDigest digest;
        digest.numbers.resize(bytes.size() / sizeof(double));
        std::memcpy(digest.numbers.data(), bytes.data(), bytes.size());
        return digest;
    }

    using Subject = std::pair<uint32_t, int>;  // with the topic

    // What differs by more than the tolerance, each with its first different value.
    std::map<Subject, std::string> ListDifferences(const WorldDigest& other, double tolerance = 0) const {
        std::map<Subject, std::string> differences;
        if (numbers == other.numbers) return differences;
        // Equality is tested first because two equal infinities differ by NaN, which is within no
        // tolerance.
        auto isEqual = [=](double a, double b) { return a == b || std::fabs(a - b) <= tolerance; };
        const size_t alike = CountAlike(other, isEqual);
        Facts own = ListFacts(alike), others = other.ListFacts(alike);
        // Creates an empty entry for each fact that just the other side has, so the loop over
        // `own` meets the facts of both sides.
        for (const auto& fact : others) own[fact.first];
        for (const auto& [about, values] : own) {
            const std::vector<double>& theirs = others[about];
            // Stops at the end of the shorter list. With {5, 7, 9} against {5, 8} it stops at
            // index 1 and the text says "value 1: 7 and 8"; a list that ended early is shown as
            // "none".
            const auto [mine, his] = std::ranges::mismatch(values, theirs, isEqual);
            if (mine == values.end() && his == theirs.end()) continue;
            std::ostringstream text;
            text.precision(9);
            text << TopicNames[about.second] << " of " << NameOf(about.first) << " (value " << mine - values.begin()
                 << ": ";
            mine == values.end() ? text << "none" : text << *mine;
            his == theirs.end() ? text << " and none); " : text << " and " << *his << "); ";
            differences[about] = text.str();
        }
        // The raw numbers differ here although no fact does, which is put down to the order. With
        // a tolerance, small deviations can explain it as well, so nothing is reported.
        if (differences.empty() && tolerance == 0) differences[{0, Presence}] = "the order of the units";
        return differences;
    }

    // A number for each topic that changes with any of its values. What happens aboard shows in others sooner or later.
    std::map<std::string, uint32_t> Summarise() const {
        std::map<std::string, uint32_t> sums;
        // The map is sorted by subject and topic, so the order in which units were noted has no
        // influence on the sums.
        for (const auto& [about, values] : ListFacts(0)) {
            if (about.second == Aboard) continue;
            uint32_t& sum = sums[TopicNames[about.second]];
            // Subject and topic are hashed with the values, so that the same values under another
            // unit give another sum, and a fact without values still counts.
            UpdateCrc32(&about, sizeof about, sum);
            if (!values.empty()) UpdateCrc32(values.data(), values.size() * sizeof(double), sum);
        }
        return sums;
    }

    // Empty when there is none.
    std::string DescribeDifferences(const WorldDigest& other, double tolerance = 0) const {
        return Describe(ListDifferences(other, tolerance));
    }
    static std::string Describe(const std::map<Subject, std::string>& differences) {
        // The length is checked before a text is added, so the last one may run past the limit: at
        // 590 characters a text of 60 still goes in, and the rest are dropped.
        constexpr size_t LongEnough = 600;
        std::string text;
        for (const auto& difference : differences)
            if (text.size() < LongEnough) text += difference.second;
        return text;
    }

  private:
    static constexpr const char* TopicNames[] = {
        "presence", "place",   "health",   "fuel",      "orders",       "weapons",  "guests",  "settings",
        "siege",    "sight",   "people",   "diplomacy", "construction", "research", "reserve", "clocks",
        "values",   "bans",    "movement", "wishes",    "knowledge",    "land",     "terms",   "offers",
        "votes",    "choices", "missions", "plans",     "aboard"};

    // Looks the unit up when the text is made, not when the digest was, so a unit that is gone by
    // then appears as "unit" with its number.
    static std::string NameOf(uint32_t subject) {
        if (subject < MaxPlayers) return "player " + std::to_string(subject);
        const Unit* unit = FindUnitByUID(subject);
        return (unit ? unit->Type->Name + " " : "unit ") + std::to_string(subject);
    }

    using Facts = std::map<Subject, std::vector<double>>;
    // Numbers of the facts with which both begin.
    size_t CountAlike(const WorldDigest& other, auto&& isEqual) const {
        // The result is an index into `numbers` that stands at the head of a fact, so ListFacts
        // can start from it. The clocks take 3 + 4 = 7 numbers; if only the second fact differs,
        // the result is 7.
        constexpr size_t Head = 3;
        size_t alike = 0;
        for (size_t end = 0; (end = alike) + Head <= std::min(numbers.size(), other.numbers.size()); alike = end) {
            end += Head + size_t(numbers[alike + 2]);
            // The bounds come first, since the comparisons read up to `end` in both lists. Heads
            // must match exactly and the tolerance applies to values alone; equal heads also mean
            // equal counts, so one `end` fits both sides.
            if (end > std::min(numbers.size(), other.numbers.size()) ||
                !std::equal(&numbers[alike], &numbers[alike] + Head, &other.numbers[alike]) ||
                !std::equal(&numbers[alike] + Head, &numbers[alike] + (end - alike), &other.numbers[alike] + Head,
                            isEqual))
                break;
        }
        return alike;
    }
    Facts ListFacts(size_t from) const {
        Facts facts;
        // Each step passes the head and as many values as its third number says. A later fact with
        // the same subject and topic replaces the earlier one, so a subject should note a topic
        // just once.
        for (auto fact = numbers.begin() + ptrdiff_t(from); fact != numbers.end(); fact += 3 + ptrdiff_t(fact[2]))
            facts[{uint32_t(fact[0]), int(fact[1])}].assign(fact + 3, fact + 3 + ptrdiff_t(fact[2]));
        return facts;
    }

    // To the fact that was noted last.
    void Add(auto... values) {
        (numbers.push_back(static_cast<double>(values)), ...);
        // Keeps the count in the head in step with the values; the readers find the next fact by
        // it.
        numbers[m_lastCount] += sizeof...(values);
    }
    // Note(7, Fuel, 50) appends 7, 3, 1, 50: the head is written with count 0 and Add raises it to
    // 1. Opening a new fact ends the previous one, so all Add calls for a fact must come before
    // the next Note.
    void Note(uint32_t subject, Topic topic, auto... values) {
        numbers.insert(numbers.end(), {double(subject), double(topic), 0});
        m_lastCount = numbers.size() - 1;
        Add(values...);
    }

    // In their order: messages name a unit's weapons by it.
    void AddMissiles(const MissileList& missiles) {
        // Entries with nothing left are passed over, so it makes no difference whether a world
        // still keeps them.
        for (const MissileLoadEntry& entry : missiles)
            if (entry.Count > 0) Add(entry.type->Id, entry.Count, entry.AutoEngage);
    }

    void AddPlayer(int player, const PlayerWorldState& state) {
        Note(player, Diplomacy, PlayerTable[player].Active, state.MyAlliance, state.DEFCONLevel,
             state.TargetDEFCONLevel, state.TicksLeft, PlayerTable[player].ReferencePopulation);
        // A cease-fire that is not active counts as 0, so a leftover time does not show as a
        // difference.
        for (int other = 0; other < PlayerCount; other++)
            Add(state.Relations[other], IsCeaseFireActive(player, other) ? state.CeaseFire[other] : 0,
                GetReparationAmount(state, other));
        for (int kind = 0; kind < AgreementKinds; kind++) Add(GetAgreementMask(state, kind).bits);
        Note(player, Construction, state.APValue[0], state.APValue[2]);
        for (const ConstructionItem& item : state.Construction) Add(item.remainingCost);
        Note(player, Research);
        // An empty slot adds 0 to keep the later values at their positions.
        for (const Technology* technology : state.CurrentResearch) Add(technology ? technology->uid : 0);
        for (const Technology* technology : Technologies.all) Add(GetProgress(*technology, player));
        Note(player, Reserve, state.DisassembledUnits.size());
        std::map<int, int> stocks;  // a person's deliveries are divided as they show on the screen
        // Sums the batches by type, and the map sorts them: batches of 2 and 3 of one type are
        // noted as a single 5, however they were split or ordered.
        for (const UnitTypeCountNode& stock : state.AvailableUnits) stocks[stock.type->Id] += stock.count;
        for (const auto& [type, count] : stocks) Add(type, count);
        AddMissiles(state.AvailableMissiles);
        // What rules give, of each type that research or bans can change.
        Note(player, Values);
        for (UnitType* type : UnitTypes()) {
            if (!type->ModifierSet || !type->ModifierSet->HasPlayerValues()) continue;
            // One number stands for all properties of a type. The weight property + 1 makes the
            // position matter: a 2 in the first property gives 2, in the second 4.
            double sum = 0;
            for (int property = 0; property < NumericPropertyCount; property++)
                sum += ReadProjectedTableValue(type->ProjectedTables.front(), player, property) * (property + 1);
            Add(sum);
        }
    }

    void AddBans() {
        Note(0, Bans);
        for (const Technology* technology : Technologies.all) Add(BannedInCurrentWorld(*technology));
        for (const MissileType* type : MissileTypes())
            Add(bool(type->ChosenInWorld[CurrentWorldHalf()]),
                SlimPlayerSet(type->DisabledForPlayers[CurrentWorldHalf()]).bits);
    }

    // Beside the worlds.
    void AddGame() {
        const MapStruct& map = *CurrentMap;
        for (const auto& city : map.Cities)
            Note(city->UID, Land, city->OriginalPopulation, city->OriginalOwner, city->RegionIndex);
        for (const auto& region : map.Regions)
            Note(region->Index, Land, region->Owner, region->OriginalOwner, region->OccupiedSince, region->Highlighted);
        Note(0, Terms, map.PeaceTimer, map.NoNukesTimer, map.PeaceTimerAddedNum, map.NoNukeTimerAddedNum,
             UseIntermediatePointForInvasion, map.BannedTechnologies.size());
        // Each process closes a vote by its own clock.
        for (const VoteRef& vote : GetVotes())
            if (!vote->closed && !vote->IsDecided() && vote->SecondsLeft() > 5)
                Note(vote->id, Votes, vote->type, vote->subject, vote->proposer, vote->yes.bits, vote->no.bits);
        // Missions come last because of this return; a fact noted below it would be left out on
        // maps without scenario info.
        if (!map.ScenarioInfo) return;
        Note(0, Missions, map.ScenarioInfo->DrawPopulationBitscale.bits);
        for (const MissionList* missions : {&map.ScenarioInfo->PrimaryMissions, &map.ScenarioInfo->SecondaryMissions})
            for (const ScenarioMission& mission : *missions)
                Add(mission.Status, mission.CurrentCompletion, mission.Hidden);
    }

    void AddOffersAndChoices(bool withAccepted) {
        for (int player = 0; player < PlayerCount; player++) {
            if (PlayerTable[player].AI) continue;
            Note(player, Choices, bool(AutoPauseOff[player]));
            for (const EventCode& code : EventCodes()) Add(bool(code.pause[player]), bool(code.ignore[player]));
        }
        // The largest 32-bit number is the subject for the settings of offers as a whole, apart
        // from the single offers that are noted by their own ids.
        constexpr uint32_t AllOffers = ~0u;
        Note(AllOffers, Offers);
        for (int type = 0; type < OfferItemTypes; type++) Add(IsOfferTypeDisabled(type));
        // One that the host has accepted takes effect in its next frame, and only then do the others hear of it.
        for (const OfferRef& offer : GetOffers())
            if (offer->State == OfferOpen || (withAccepted && offer->State == OfferAccepted))
                Note(offer->GlobalOfferID, Offers, offer->OfferingSide, offer->ReceivingSide, offer->Offers.size(),
                     offer->Requests.size(), offer->TimeoutTick);
    }

    void AddAlliances(const WorldState& world) {
        constexpr uint32_t First = 100;  // behind the players
        for (size_t i = 0; i < world.alliances.size(); i++) {
            const Alliance& alliance = world.alliances[i];
            // With a 64-bit hash the shift leaves 52 bits, which a double holds exactly; the full
            // hash would be rounded. AddUnit does the same with a unit's own name.
            Note(First + uint32_t(i), Diplomacy, alliance.founder, alliance.Icon, alliance.Policies,
                 std::hash<std::string>()(alliance.name) >> 12);
        }
    }

    // The places of each.
    void AddPlans() {
        for (int player = 0; player < PlayerCount; player++) {
            if (!PlayerTable[player].AIStrategy) continue;
            Note(player, Plans);
            for (const auto& plan : PlayerTable[player].AIStrategy->Plans) {
                Add(plan->ID, plan->NeedNewPoints);
                // The key is split into two halves of 32 bits, as a double has no room for 64. A
                // missing place adds three times -1, so that each plan takes the same number of
                // values.
                for (const AIPoint* place : {plan->Target, plan->Wait, plan->Deployment})
                    place ? Add(place->Key >> 32, uint32_t(place->Key), place->IsCopy) : Add(-1, -1, -1);
            }
        }
    }

    void AddUnit(const Unit& unit) {
        Note(unit.UID, Presence, unit.Owner, unit.Type->Id);
        Note(unit.UID, Place, unit.Position.vector.x, unit.Position.vector.y, unit.Position.vector.z);
        if (m_inDetail) AddDetails(unit);
        // Missiles end here, with their presence, place and, if wanted, details.
        if (unit.MissileType) return;
        Note(unit.UID, Health, unit.power);
        if (!IsAlive(unit)) return;  // it leaves the lists of each world in its own time
        Note(unit.UID, Fuel, unit.RangeLeft);
        Note(unit.UID, Orders);
        for (const UnitOrder& order : unit.CurrentOrder) Add(order.kind, GetUnitUIDOrZero(order.target));
        // Stored missiles follow directly behind the carried ones in the same fact, without a mark
        // between them.
        Note(unit.UID, Weapons, unit.ConfigUsed ? GetWeaponConfigNumber(*unit.Type, unit.ConfigUsed) : 0);
        AddMissiles(unit.Missiles);
        AddMissiles(unit.StoredMissiles);
        Note(unit.UID, Guests, GetUnitUIDOrZero(unit.Host));
        for (const HostedEntry& guest : unit.Hosted) Add(guest.unit->UID);
        // Must follow the loop above: AddGuests opens facts of its own, and guest ids added after
        // it would end up in the last guest's fact.
        AddGuests(unit);
        Note(unit.UID, Settings, unit.AutoFlags, unit.PatrolEnabledBitscale, unit.PatrolPoints.size(),
             std::hash<std::string_view>()(unit.OwnName.View()) >> 12);
        Note(unit.UID, Sight);
        // The owner is left out, which shifts the players behind it: for a unit of player 1, the
        // value at index 1 belongs to player 2.
        for (int player = 0; player < PlayerCount; player++)
            if (player != unit.Owner) Add(unit.Visibility[player].vis != 0);
        AddSiege(unit);
    }

    void AddGuests(const Unit& host) {
        for (const HostedEntry& entry : host.Hosted) {
            const Unit& guest = *entry.unit;
            Note(guest.UID, Aboard, guest.power, guest.AutoFlags, guest.PatrolEnabledBitscale,
                 guest.ConfigUsed ? GetWeaponConfigNumber(*guest.Type, guest.ConfigUsed) : 0);
            AddMissiles(guest.Missiles);
            AddMissiles(guest.StoredMissiles);
            // Guests may carry guests themselves. This comes after the guest's own missiles,
            // because the call opens new facts.
            AddGuests(guest);
        }
    }

    void AddDetails(const Unit& unit) {
        const Vec3 &heading = unit.HeadingNormal, &wanted = unit.TargetHeadingNormal;
        // Nine values, or twelve when there is a route with steps; -1 as speed means that the unit
        // is in no group.
        Note(unit.UID, Movement, unit.Position.height, heading.x, heading.y, wanted.x, wanted.y, unit.State,
             unit.AttackReadiness, unit.Group ? unit.Group->speed : -1, unit.BesiegedSince);
        if (unit.Route && !unit.Route->steps.empty())
            Add(unit.Route->steps.size(), unit.Route->total, unit.Route->processed);
        Note(unit.UID, Wishes);
        for (const UnitOrder& order : unit.CurrentOrder)
            Add(order.kind, PackOptions(order), order.compl_, order.point.vector.x, order.point.vector.y);
        Note(unit.UID, Knowledge);
        for (int player = 0; player < PlayerCount; player++) {
            const VisibilityRecord& record = unit.Visibility[player];
            // The remembered position counts only while there is a ghost, so stale coordinates
            // make no difference.
            Add(record.ghost, record.ghost ? record.pos.vector.x : 0);
        }
    }

    void AddSiege(const Unit& unit) {
        // A sum does not depend on the order of the list: blockers 12 and 30 give 42 either way
        // round. Those that are not operational are ignored.
        uint64_t blockers = 0;
        for (const UnitRefNode& node : unit.PotentialBlockers)
            if (node.unit && IsOperational(*node.unit)) blockers += node.unit->UID;
        Note(unit.UID, Siege, unit.BesiegedSince, blockers);
    }

    bool m_inDetail = false;
    // Index of the count in the head of the latest fact; an index stays valid when the vector
    // moves its storage, a pointer would not.
    size_t m_lastCount = 0;
};
