/*
 * Turns the state of the reference world into named whole numbers and reports those that differ
 * from the last report. Tell drives it: Count walks units with their guests, missiles, each player
 * and the map, and puts all sums into m_now, which is then compared with m_told. The same object
 * has to be kept between calls, since m_told is its memory. Each sum goes by a subject, such as a
 * nation's units, and a phrase for what is counted.
 */
#pragma once

// How a world and its nations stand, in sums by field: what a player could read off the panels of all units, and what
// decides what they do next.

#include <bit>
#include <cmath>
#include <map>
#include <string>

#include "ai/groups/composition.h"
#include "ai/plans/plan.h"
#include "ai/strategy/strategy_record.h"
#include "core/files/crc32.h"
#include "core/threads/world_slot.h"
#include "known_course.h"
#include "rules/missiles/missile_type.h"
#include "rules/technologies/research.h"
#include "rules/units/availability.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "rules/units/values.h"
#include "rules/weapons/weapon_config.h"
#include "session/view/refusals.h"
#include "state/explosion.h"
#include "state/map/map_struct.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "units/combat/weapon_ranges.h"
#include "units/contacts/contacts.h"
#include "units/hosting/supply.h"
#include "units/hosting/unit_stock.h"
#include "units/selection_group.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"

class StateInWords {
  public:
    // What has changed since it was last told.
    void Tell(KnownCourse& course) {
        // Only the current sums are cleared. The told ones stay, as the next comparison needs
        // them.
        m_now.clear();
        Count();
        // Add leaves zeros out, so a sum that has dropped to nothing is missing from m_now. It is
        // put back as 0 here; otherwise a fall from 3 to none would go unreported.
        for (const auto& [subject, sums] : m_told)
            for (const auto& [what, sum] : sums) m_now[subject].try_emplace(what, 0);
        // A sum not told before starts as 0 in m_told. The exchange stores the new value and
        // yields the old one, so comparing and remembering are one step. Both maps are sorted, so
        // changes are reported in the same order for the same state.
        for (const auto& [subject, sums] : m_now)
            for (const auto& [what, sum] : sums)
                if (std::exchange(m_told[subject][what], sum) != sum) course.Count(subject, what, sum);
    }

  private:
    using Sums = std::map<std::string, int64_t>;  // by what is counted

    // Nations, dealings and plans are told per player, so their order follows the player numbers.
    // The scope makes the reference world the current one until the walk is over.
    void Count() {
        const WorldState& world = *referenceWorld;
        const WorldScope scope(referenceWorld);
        for (const UnitNode& node : world.units) AddUnit(*node.unit);
        for (const UnitNode& node : world.missiles) AddMissile(*node.unit);
        for (int player = 0; player < PlayerCount; player++) {
            TellNation(player);
            TellDealings(player);
            TellMind(player);
        }
        TellWorld();
    }

    // Rounds each contribution before it is added: three units with 0.4 each give 0, not 1. This
    // is why callers multiply shares by 100. Zero makes no entry.
    void Add(const std::string& subject, const char* what, double value) {
        if (const int64_t whole = std::llround(value)) m_now[subject][what] += whole;
    }
    // The text itself becomes the name of what is counted, so a changed wording shows up as one
    // sum falling and another rising.
    void AddText(const std::string& subject, const std::string& text) {
        if (!text.empty()) m_now[subject][text]++;
    }
    // Makes a number of a text, so that a changed name changes a sum. Only the low 16 bits of the
    // checksum are kept, at most 65535 for each text.
    static double Sum(std::string_view text) { return ComputeCrc32(text.data(), text.size()) & 0xFFFF; }
    static double Sum(const MissileList& missiles) {
        double sum = 0;
        for (const MissileLoadEntry& entry : missiles) sum += entry.Count;
        return sum;
    }
    static double Sum(const UnitTypeCountList& types) {
        double sum = 0;
        for (const UnitTypeCountNode& entry : types) sum += entry.count;
        return sum;
    }

    // Adds one unit to the sums of its owner and then does the same for its guests, and for
    // theirs. Flags count as 0 or 1, so their sums are numbers of units.
    void AddUnit(const Unit& unit) {
        // Units without an owner have a negative number, which must not index the player table.
        const std::string subject = "the units of " + (unit.Owner < 0 ? "nobody" : PlayerTable[unit.Owner].Id);
        const auto add = [&](const char* what, double value) { Add(subject, what, value); };
        add("there", 1);
        add("aboard", !unit.OnMap);
        add("names", Sum(GetDisplayName(unit)));
        // A unit with 75 of 100 power adds 25.
        add("damage in %", 100 - 100 * unit.power / GetFullPower(unit));
        add("experience in %", 100 * unit._Experience);
        add("attackers", double(unit.LastAttacked.size()));
        add("waits", double(unit.Delays.size()));
        add("under lasting effects", !unit.AffectedByExplosion.list.empty());
        add("struck with nuclear arms", unit.LaunchedNuke);
        add("left alone by their computer player", unit.AISuspended);
        add("members of a group", unit.Group != nullptr);
        add("patrols", IsOnPatrolRoute(unit));
        // The bits are counted, not added up: a unit in reach of players 0 and 3 adds 2. The cast
        // is there because popcount takes only unsigned types.
        add("in reach of enemies", std::popcount(uint32_t(unit.InRangeBitscale)));
        add("in reach of friends", std::popcount(uint32_t(unit.InRangeBitscaleAllies)));
        // Room and stores.
        MissileList room, missing;
        ListMissingStoredMissiles(unit, room, false);
        CollectMissingStock(unit, missing);
        add("missiles", Sum(unit.Missiles));
        add("missiles in store", Sum(unit.StoredMissiles));
        add("room for missiles", Sum(room));
        add("missiles short", Sum(missing));
        add("warheads", CountCarriedWarheads(unit));
        add("want supplies", NeedsResupply(unit));
        add("at a stockpile", CanReachWeaponStockpile(unit));
        add("guests", double(unit.Hosted.size()));
        add("guests away", double(unit.LaunchedHosted.size()));
        add("guests to launch", double(ListLaunchableHosted(unit).size()));
        add("guests asked for", Sum(unit.PendingHostedRequests));
        add("room in hangars", GetFreeHangarSpace(unit));
        for (const HostedTypeCount& slot : ListHostingSlots(unit, 100))
            add("room on airways", slot.capacity - slot.count);
        // Ranges and speed are summed only for units on the map, while the guests inside them
        // still get all their other sums.
        if (unit.OnMap) AddReach(subject, unit);
        for (const HostedEntry& guest : unit.Hosted) AddUnit(*guest.unit);
    }
    // The ranges are totals over all units of the owner: two units that reach 150 km add up to
    // 300.
    void AddReach(const std::string& subject, const Unit& unit) {
        const WeaponRanges ranges = ComputeWeaponRanges(unit);
        Add(subject, "km of weapons", ranges.Own);
        Add(subject, "km of weapons with guests", ranges.Total);
        Add(subject, "km against aircraft", ranges.Air);
        Add(subject, "km against missiles", ranges.AntiMissile);
        Add(subject, "km of radars", GetRadarRange(unit));
        Add(subject, "km of flight", GetFullRange(unit));
        // Speed and firepower count in hundredths, so that a change of 0.25 shows as 25 instead of
        // being rounded away.
        Add(subject, "speed", 100 * GetSpeed(unit));
        Add(subject, "firepower", 100 * EstimateFirepower(unit, nullptr, false, false));
        Add(subject, "besieged by players", unit.BesiegedBy.Count());
    }
    void AddMissile(const Unit& missile) {
        // The owner indexes the player table without a check, so a missile has to belong to a
        // player.
        const std::string subject = "the missiles of " + PlayerTable[missile.Owner].Id;
        Add(subject, "there", 1);
        Add(subject, "have a launcher", missile.Host != nullptr);
        Add(subject, "aim at units", GetAttackTarget(missile) != nullptr);
    }

    void TellNation(int player) {
        const Player& nation = PlayerTable[player];
        // A nation's figures come from two places: the player table, and the player's part of the
        // reference world.
        const PlayerWorldState& state = referenceWorld->players[player];
        const std::string subject = nation.Id + " counts";
        const auto add = [&](const char* what, double value) { Add(subject, what, value); };
        add("units", nation.Stats.units);
        add("launched", nation.Stats.launched);
        add("megatons", nation.Stats.megatons);
        add("kills in %", nation.Stats.kills_percent);
        add("extra score", nation.ScoreExtra);
        add("level of technology in %", 100 * state.TechLevel);
        add("nuclear efficiency in %", 100 * state.NuclearEfficiency);
        add("loss of production in %", 100 * state.productionDegradation);
        add("groups", double(state.unitGroups.size()));
        // The bit mask goes in as a plain number, so switching any one kind on or off changes the
        // sum.
        add("kinds of spying", state.SpyingTypeEnabledBitscale);
        add("numbered groups", double(GetSelectionGroups(player).size()));
        // Only the last value of each series counts, and a series without values has none to give.
        for (const auto& series : nation.History)
            if (!series.empty()) add("latest history", series.back().value);
        for (UnitType* type : UnitTypes()) {
            // Types that the player can't have are left out altogether, along with their costs and
            // sets of weapons.
            if (!IsAvailableToPlayer(*type, player)) continue;
            add("types of units", 1);
            add("types to build now", IsProducibleNow(*type, player));
            add("cost of types", GetProductionCost(*type, player));
            for (const WeaponConfig& config : type->WeaponConfigs)
                add("sets of weapons", IsAvailableToPlayer(config, player));
        }
    }

    // Runs over ordered pairs: what player 0 knows of player 1 and the reverse are told under
    // different subjects.
    void TellDealings(int player) {
        const PlayerWorldState& state = referenceWorld->players[player];
        for (int other = 0; other < PlayerCount; other++) {
            if (other == player) continue;
            const std::string subject = PlayerTable[player].Id + " and " + PlayerTable[other].Id;
            const auto add = [&](const char* what, double value) { Add(subject, what, value); };
            const WarStat& war = PlayerTable[player].WarStats[other];
            for (int kind = 0; kind < WarEventKinds; kind++) {
                add("blows in war", war.ev[kind]);
                add("blows in peace", war.pev[kind]);
            }
            // The latest progress is read only if there is any, since back() on an empty list is
            // undefined.
            if (!war.war_progress.empty()) add("ahead by %", 100 * war.war_progress.back());
            add("known technologies", double(state.SpyTech[other].size()));
            add("known forces", Sum(state.SpyUnit[other]));
            // The id stands in for the technology, so a switch to another one changes the sum. The
            // same goes for the construction below.
            if (const Technology* known = state.LastKnownResearch[other]) add("known research", known->uid);
            if (const UnitType* known = state.LastKnownConstruction[other]) add("known construction", known->Id);
            if (state.PartnershipFrom[other] != PlayerWorldState::NoPartnership) add("partners", 1);
            add("kept out", state.ForceWithdrawTick[other] > referenceWorld->tick);
            // Being seen and being known to exist are counted apart, because a unit may be
            // remembered without being in sight. Only the world's own list is walked here, without
            // going into the guests.
            int seen = 0, remembered = 0;
            for (const UnitNode& node : referenceWorld->units)
                if (node.unit->Owner == other) {
                    seen += node.unit->Visibility[player].vis > 0;
                    remembered += node.unit->Visibility[player].know_exists;
                }
            add("seen units", seen);
            add("known units", remembered);
            TellRefusals(player, other);
        }
    }
    // What the map says when one of the player's units is sent against the other's first city.
    static const Unit* FindFirst(int owner, bool city) {
        // Takes the first operational unit in the order of the list that is a city, or isn't, as
        // asked. The choice therefore depends on the order of the units as well as on their state.
        for (const UnitNode& node : referenceWorld->units)
            if (node.unit->Owner == owner && (node.unit->City != nullptr) == city && IsOperational(*node.unit))
                return node.unit;
        return nullptr;
    }
    void TellRefusals(int player, int other) {
        const Unit *unit = FindFirst(player, false), *city = FindFirst(other, true);
        // Without a unit on one side or a city on the other, there is nothing to ask.
        if (!unit || !city) return;
        // The subject names only the sender, so refusals against all other players add up: the
        // same words for three opponents count 3. An empty answer adds nothing.
        const std::string subject = PlayerTable[player].Id + " is refused";
        AddText(subject, ExplainNoAttack(*unit, *city));
        AddText(subject, ExplainNoEntry(*unit, city->Position));
    }

    // Of a computer player.
    void TellMind(int player) {
        const AIStrategy* strategy = GetStrategy(player);
        // A player without a strategy adds no subject here.
        if (!strategy) return;
        const std::string subject = PlayerTable[player].Id + " plans";
        const auto add = [&](const char* what, double value) { Add(subject, what, value); };
        // Indexed by plan_type, so the order has to follow its numbers, 0 to 5, and a further type
        // would need an entry. The empty text at 4 keeps home guards at 5.
        constexpr const char* Kinds[] = {"invasions", "defences", "nuclear strikes", "transports", "", "home guards"};
        for (const auto& plan : strategy->Plans) {
            add(Kinds[plan->plan_type], 1);
            add("members", double(plan->Members.size()));
            add("complete ones", plan->Assembled);
            add("optional ones", plan->Optional);
            add("obsolete ones", plan->Obsolete);
            add("with a target", plan->SpecificTarget != nullptr);
            add("to buy", double(plan->PendingTypes.size()));
        }
        add("lifts", double(strategy->TransportQ.size()));
        add("conditions", double(strategy->activeConditions.size()));
        add("wanted types", double(strategy->wantedUnitTypes.size()));
        add("enemies", PlayerTable[player].PreferredEnemyBitscale.Count());
        add("attackers", PlayerTable[player].AttackersBitscale.Count());
        // Each weapon adds 1 plus the last two digits of its type's id, so type 205 adds 6. The 1
        // makes an entry count even when the digits are 00, and a swap of types usually shows as
        // well.
        for (const AIGroupComposition* composition : AICompositions())
            for (const auto* weapons : {&composition->targetWeapons[player], &composition->cityWeapons[player]})
                for (const AIWeaponListEntry& entry : *weapons)
                    add(weapons == &composition->cityWeapons[player] ? "weapons against cities" : "weapons",
                        1 + entry.type->Id % 100);
    }

    void TellWorld() {
        const auto add = [&](const char* what, double value) { Add("the world", what, value); };
        // Adds up the sizes of the hash buckets, which gives the number of entries however they
        // are spread.
        size_t ids = 0;
        for (const auto& bucket : referenceWorld->unitHash.buckets) ids += bucket.size();
        add("ids", double(ids));
        add("lost units", double(referenceWorld->killedUnits.size() + referenceWorld->retiredUnits.size()));
        add("beams", double(referenceWorld->beams.size()));
        // Weights the cycles by 100 to keep them apart from the steps: 2 cycles and step 7 give
        // 207.
        for (const Beam& beam : referenceWorld->beams) add("ticks of beams", beam.step + 100 * beam.cycles);
        add("clouds", double(referenceWorld->pollutionClouds.size()));
        add("fallout", double(referenceWorld->settledFallout.size()));
        add("pollution in %", 100 * CurrentMap->GlobalPollution);
        for (const auto& region : CurrentMap->Regions) {
            add("production of regions", region->Production);
            add("shares of regions in %", 100 * (region->ProductionShare + region->GdpShare));
            // The set of occupying players is reduced to yes or no, so this counts regions and not
            // troops.
            add("regions with troops", bool(PlayerSet(region->OccupationBitscale)));
            add("names of regions", Sum(region->DisplayName));
            add("highlighted regions", region->Highlighted);
        }
        // A map may have no filter, and then none of the three sums is made.
        if (const auto& filter = CurrentMap->UnitFilter) {
            add("filtered types", filter->FilterBitscale);
            add("unfiltered nations", filter->FactionBitscale.bits);
            // The allowed types count only while the filter is active; otherwise the sum is 0 and
            // is left out.
            add("allowed types", filter->Active ? double(filter->Allowed.count()) : 0);
        }
        for (const auto& city : CurrentMap->Cities) {
            // Strikes and captures are indexed by the reference world's half, so only that half's
            // values are read.
            add("strikes on cities", city->StrikeCount[referenceWorld->Half()]);
            add("captured cities", city->ToldAsTaken[referenceWorld->Half()]);
            add("destruction of cities", city->GetDestructionLevel());
        }
    }

    // m_now is built afresh for each report. m_told never loses an entry: what has vanished stays
    // there as 0, so it is reported once and again only when it returns.
    std::map<std::string, Sums> m_now, m_told;  // by subject
};
