/*
 * Runs one tick for the units, missiles and cities of the current world, with PerformAll as the
 * way in. Both worlds publish service areas, prepare, keep groups, step everything, remove the
 * dead and then redirect orders that aimed at lost group members. The head world prepares by
 * working out contacts, whose outlooks travel on to StepUnits; the reference world applies due
 * messages and refreshes what owners see. Steps change the very lists that are being walked, so
 * the order of phases and the handling of indices matter. State kept apart by World().Half() lets
 * both worlds run the same code.
 */
#include "units/tick/unit_tick.h"

#include <algorithm>
#include <array>
#include <utility>

#include "core/log.h"
#include "effects/trail.h"
#include "net/message_queue.h"
#include "rules/missiles/missile_type.h"
#include "rules/units/values.h"
#include "state/map/published_raster.h"
#include "state/player.h"
#include "state/player_kind.h"
#include "state/player_world_state.h"
#include "state/relations.h"
#include "state/units/schedule.h"
#include "state/units/unit_fetch.h"
#include "state/units/unit_group.h"
#include "state/world_state.h"
#include "units/combat/beams.h"
#include "units/combat/weapon_ranges.h"
#include "units/contacts/contacts.h"
#include "units/contacts/visibility_records.h"
#include "units/damage/unit_damage.h"
#include "units/deferred_commands.h"
#include "units/movement/formation.h"
#include "units/movement/motion.h"
#include "units/movement/reach.h"
#include "units/selection_group.h"
#include "units/sieges/siege.h"
#include "units/tick/missile_steps.h"
#include "units/tick/reactions.h"
#include "units/tick/step_tools.h"
#include "units/traversal.h"
#include "units/unit_group.h"
#include "units/unit_queries.h"
#include "units/unit_removal.h"
#include "units/units_on_map.h"

namespace {

WorldState& World() { return *GetCurrentWorld(); }

// Each city has a unit for either half, so the result belongs to the current world. It can be
// null, which ForEachCity checks before it calls the action.
Unit* GetCityUnit(const City& city) { return city.CityUnit[World().Half()]; }

template <class Action>
void ForEachCity(Action&& action) {
    if (!CurrentMap) return;
    const auto& cities = CurrentMap->Cities;
    for (size_t i = 0; i < cities.size(); i++) {
        // Fetching goes in two stages, since the second has to read the pointer that the first
        // brought in. City 12 has its CityUnit pointer fetched at i = 0, its unit's blockers at i
        // = 6, and its action at i = 12.
        constexpr size_t lead = 6;
        if (i + 2 * lead < cities.size()) Fetch(&cities[i + 2 * lead]->CityUnit);
        if (i + lead < cities.size())
            if (const Unit* next = GetCityUnit(*cities[i + lead])) Fetch(&next->PotentialBlockers);
        if (Unit* unit = GetCityUnit(*cities[i])) action(*cities[i], *unit);
    }
}

// Nobody is near most cities, and nothing befell them: a tick changes nothing about these.
bool IsLeftAlone(const Unit& city) {
    // All four have to hold, because callers skip the city's whole turn on true. A city without
    // blockers may still have a siege on record, flags waiting to be flushed or an explosion that
    // goes on hurting it.
    return city.PotentialBlockers.empty() && city.BesiegedSince == -1 && !city.NotifyFlags &&
           city.AffectedByExplosion.list.empty();
}

// ---- Where units serve others ----

void Publish(PlayerZoneList& areas) {
    // Whoever reads live under this lock finds either the whole old list or the whole new one.
    // After the swap staging holds the areas of the tick before; left there, they would be
    // published again with the next ones.
    std::lock_guard guard(areas.lock);
    areas.live.swap(areas.staging);
    areas.staging.clear();
}

// Whose land a unit stands on changes when it moves, which it notes itself, and with the map.
bool HasMapChanged() {
    // Kept for each half: with one shared value the world that asks first would use up the change
    // and the other would miss it.
    static ByWorld<uint64_t> seen;
    const uint64_t now = RasterEpoch;
    // Asking also remembers, so a change is reported once. With 4 seen and 5 now, this call gives
    // true and stores 5, and the next one gives false.
    return std::exchange(seen[World().Half()], now) != now;
}

void PublishServiceAreas() {
    WorldState& world = World();
    const std::vector<Unit*>& servers = ListServersOnMap();
    for (size_t i = 0; i < servers.size(); i++) {
        constexpr size_t lead = 16;
        if (i + lead < servers.size()) FetchMemory<LineOfCache>(servers[i + lead]);
        const Unit* unit = servers[i];
        // The owner is an index into the coverage arrays, so units that belong to no player in the
        // table have to be left out here.
        if (unit->Owner < 0 || unit->Owner >= PlayerCount) continue;
        if (const float range = GetResupplyRangeForUnit(*unit->Type, *unit); range > 0)
            world.resupplyCoverage[unit->Owner].staging.push_back({unit->Position, range});
        if (const float range = GetRepairRangeForUnit(*unit->Type, *unit); range > 0)
            world.repairCoverage[unit->Owner].staging.push_back({unit->Position, range});
    }
    // Players for whom nothing was staged have their turn too. Their empty lists replace the live
    // ones, or the areas of a lost server would stay in force.
    for (int player = 0; player < PlayerCount; player++) {
        Publish(world.resupplyCoverage[player]);
        Publish(world.repairCoverage[player]);
    }
}

void ForgetPlacesAfterMapChange() {
    // This uses up the change for this world, so anything else that must follow a new map belongs
    // behind this same check.
    if (!HasMapChanged()) return;
    for (const Unit* unit : ListUnitsOnMap())
        unit->Place.territoryOwner = unit->Place.regionIndex = unit->Place.connectionArea = UnitPlaceCache::NotLookedUp;
}

// ---- Before the steps ----

// They are seen by its owner.
void RevealBlockersOf(const Unit& unit) {
    if (unit.PotentialBlockers.empty() || unit.Owner < 0) return;  // of most cities only these are at hand
    // Nodes may have lost their unit. The mark is left on the blocker, and it names the owner of
    // the blocked unit as the player to whom it is to be shown.
    for (const UnitRefNode& node : unit.PotentialBlockers)
        if (node.unit && !IsAlliedWith(node.unit->Owner, unit.Owner)) node.unit->ForceRevealNextTurn.Add(unit.Owner);
}

void RevealBlockers() {
    const std::vector<Unit*> units = ListUnitsNearStrangers();
    for (size_t i = 0; i < units.size(); i++) {
        // Three stages, each reading what the one before brought in: the unit itself 12 places
        // ahead, its array of blockers 6 ahead, and the blockers in that array 3 ahead, where the
        // field that RevealBlockersOf changes is fetched for writing.
        constexpr size_t nearest = 3, soon = 6, later = 12;
        if (i + later < units.size()) FetchMemory<3 * LineOfCache>(units[i + later]);
        if (i + soon < units.size()) Fetch(units[i + soon]->PotentialBlockers.data());
        if (i + nearest < units.size())
            for (const UnitRefNode& node : units[i + nearest]->PotentialBlockers) {
                if (!node.unit) continue;
                Fetch(node.unit);
                FetchToWrite<1>(&node.unit->ForceRevealNextTurn);
            }
        RevealBlockersOf(*units[i]);
    }
    ForEachCity([](const City&, Unit& unit) {
        // Flags left from before are dropped here, so that the flush after the city's step tells
        // only of what happened since. Testing first spares a write to the many cities that have
        // none.
        if (unit.NotifyFlags) unit.NotifyFlags = 0;
        RevealBlockersOf(unit);
    });
}

bool HasDoubles(const UnitList& list) {
    // Sorting works on a copy, as the list has to keep its order. Equal pointers end up side by
    // side, so comparing neighbours is enough.
    std::vector<Unit*> units = ListUnits(list);
    std::ranges::sort(units);
    return std::ranges::adjacent_find(units) != units.end();
}

// One that stands twice in a list would move twice: the second entry goes.
void DropDoubles(UnitList& list, const char* kind) {
    const UnitWalk seen;
    std::erase_if(list, [&](const UnitNode& node) {
        // Visit gives true the first time a unit comes by, and that entry stays. Of A, B, A the
        // last one is logged and removed, and the order of the rest is kept.
        if (seen.Visit(*node.unit)) return false;
        LogInfo("%lld: Double added %s found %d %s!\n", static_cast<long long>(World().tick), kind, int(node.unit->UID),
                GetDisplayName(*node.unit).c_str());
        return true;
    });
}

// Groups whose members somebody has just seen for the first time are attacked as groups. A person who sends one of his
// own alone leaves the others where they are.
void AttackGroupsInSight(const std::vector<Unit*>& sighted) {
    if (sighted.empty()) return;
    auto isSighted = [&](const UnitGroup* group) {
        return std::ranges::any_of(sighted, [&](const Unit* unit) { return unit->Group == group; });
    };
    // Holds the units whose group already has its order from this call. Several members may be
    // attacking, but the group is to be sent only once.
    UnitWalk led;
    for (const UnitNode& node : World().units) {
        Unit& unit = *node.unit;
        Unit* leader = unit.Group ? unit.Group->leader : nullptr;
        if (!leader || !IsAlive(*leader) || led.IsMarked(unit)) continue;
        // For a human owner only the leader's own attack order brings the group along. For others
        // the order of any member does.
        if (&unit != leader && IsHuman(unit.Owner)) continue;
        auto attack = std::ranges::find_if(unit.CurrentOrder, [&](const UnitOrder& order) {
            return order.kind == otAttack && order.target && order.target->Group && isSighted(order.target->Group);
        });
        if (attack == unit.CurrentOrder.end()) continue;
        // Marked before the attack is given out, so that members further down the list are passed
        // over even though they now hold attack orders themselves.
        for (const UnitGroupMember& member : unit.Group->members)
            if (member.unit && IsAlive(*member.unit)) led.Mark(*member.unit);
        led.Mark(*leader);
        UnitOrder order = *attack;  // the unit's own may be replaced
        AttackWithGroup(*leader, *order.target, order, false);
    }
}

// What it gives tells who follows somebody, as KeepUnitGroups takes it, and what the steps needn't ask.
ContactOutcome PrepareHeadWorld() {
    // Looking for doubles sorts a copy of both lists, so it is done only while there may be some.
    // The note that there are none may follow only once both lists have been gone through.
    if (MayHoldDoubles()) {
        if (HasDoubles(World().units)) DropDoubles(World().units, "unit");
        if (HasDoubles(World().missiles)) DropDoubles(World().missiles, "missile");
        NoteWithoutDoubles();
    }
    RevealBlockers();
    ContactOutcome contacts = StepContacts();
    NoteWhoIsAmongFriends(contacts.outlooks);
    if (contacts.sighted.empty()) return contacts;
    AttackGroupsInSight(contacts.sighted);
    contacts.followers.clear();  // some have other orders now
    return contacts;
}

bool IsSeenByOwner(const Unit& unit) { return unit.Owner < 0 || unit.Visibility[unit.Owner].vis == -1; }

// Players see their own objects. False when units wait for this one to show up and `resumes` doesn't let them go on:
// then nothing is changed.
bool RefreshSight(Unit& unit, bool resumes) {
    // True means that nothing is left to do for this unit, be it because it isn't operational,
    // because its owner sees it already, or because its records were brought up to date.
    if (!IsOperational(unit)) return true;
    if (!unit.MayBeAwaited && IsSeenByOwner(unit)) return true;
    // Found out before any record changes, since false promises the caller an untouched unit that
    // can be taken up again later.
    const bool awaited = std::ranges::any_of(unit.Visibility, IsAwaited);
    if (awaited && !resumes) return false;
    if (unit.Owner >= 0) {
        LearnsOf(unit.Owner, unit);
        VisibilityRecord& own = unit.Visibility[unit.Owner];
        own.ghost = own.know_exists = true;
        own.vis = -1;
        own.precise |= 1;
        own.ftseen = 0;
    }
    for (VisibilityRecord& record : unit.Visibility)
        if (IsAwaited(record)) Update(record, unit);
    // Stays set after a tick in which somebody waited, so the next call gets past the early return
    // and looks again. It is cleared once a call finds nobody waiting.
    unit.MayBeAwaited = awaited;
    return true;
}

// Gives who follows somebody, as KeepUnitGroups takes it.
std::vector<char> RefreshSight(const std::vector<Unit*>& units) {
    // A char for each unit rather than vector<bool>, whose neighbouring entries share a byte: this
    // way every entry can be written on its own.
    std::vector<char> waits(units.size()), followers(units.size());
    ForEachKnownUnit(units, [&](Unit& unit, size_t i) {
        constexpr size_t soon = 4;
        if (i + soon < units.size() && units[i + soon]->CurrentOrder.MayHold(otAttack))
            Fetch(&units[i + soon]->CurrentOrder.front());
        if (!unit.MissileType) UpdateMedium(unit);
        waits[i] = !RefreshSight(unit, false);
        followers[i] = !unit.MissileType && FollowsOrCarriesFollowers(unit);
    });
    // Units that others wait for were left unchanged above and come now, one after another in the
    // order of the list, because Update reaches beyond the unit's own fields to those who wait.
    for (size_t i = 0; i < units.size(); i++)
        if (waits[i]) RefreshSight(*units[i], true);
    return followers;
}

std::vector<char> PrepareReferenceWorld() {
    ApplyDueVisibilityMessages();
    std::vector<char> followers = RefreshSight(ListUnitsOnMap());
    RefreshSight(ListUnits(World().missiles));
    return followers;
}

void RegisterAllAttacks() {
    const std::vector<Unit*>& units = ListUnitsOnMap();
    // A target found here only tells that the unit attacks and what to fetch ahead.
    // RegisterAttacks is given the attacker and goes by its orders itself. Each turn of the loop
    // below writes only its own entry, so the turns don't get in each other's way.
    std::vector<const Unit*> targets(units.size());  // the first of each
    SideBySide(units.size(), [&](size_t i) {
        constexpr size_t soon = 6, later = 16;
        if (i + later < units.size()) FetchMemory<2 * LineOfCache>(units[i + later]);
        if (i + soon < units.size() && units[i + soon]->CurrentOrder.MayHold(otAttack))
            Fetch(&units[i + soon]->CurrentOrder.front());
        if (!units[i]->CurrentOrder.MayHold(otAttack)) return;
        // An attack order without a target leaves the entry null, so a later order can still fill
        // it.
        for (const UnitOrder& order : units[i]->CurrentOrder)
            if (order.kind == otAttack && !targets[i]) targets[i] = order.target;
    });
    std::vector<std::pair<Unit*, const Unit*>> attacks;
    for (size_t i = 0; i < units.size(); i++)
        if (targets[i]) attacks.emplace_back(units[i], targets[i]);
    const UnitWalk registered;
    for (size_t i = 0; i < attacks.size(); i++) {
        constexpr size_t soon = 5, later = 12;
        if (i + later < attacks.size()) {
            FetchMemory<FrontOfUnit>(attacks[i + later].first);
            FetchMemory<FrontOfUnit>(attacks[i + later].second);
        }
        if (i + soon < attacks.size()) {
            const auto& [attacker, target] = attacks[i + soon];
            FetchToWrite<1>(&GetVisitStamp(*attacker, registered.Slot()));
            if (target->Owner >= 0) Fetch(&attacker->Visibility[target->Owner]);
            FetchToWrite<1>(target->LastAttacked.data());
        }
        // Registering one unit may mark others on the same walk, so the mark is looked up right
        // before each call and not when the pairs are gathered.
        if (Unit& unit = *attacks[i].first; !registered.IsMarked(unit)) RegisterAttacks(unit, registered);
    }
}

void WithdrawForces() {
    if (CurrentMap && CurrentMap->ScenarioInfo) return;
    WorldState& world = World();
    // Starts empty, and inactive players keep it so; their units are then passed over below.
    ByPlayer<PlayerSet> closed{};
    for (int player = 0; player < PlayerCount; player++)
        if (PlayerTable[player].Active) UpdateBlockedPlayersMask(world.players[player], closed[player]);
    if (std::ranges::none_of(closed, [](PlayerSet players) { return bool(players); })) return;
    for (const UnitNode& node : world.units)
        if (int owner = node.unit->Owner; owner >= 0 && closed[owner]) WithdrawFromTerritory(*node.unit, closed[owner]);
}

// ---- The steps ----

void FlushIfChanged(Unit& unit) {
    if (unit.NotifyFlags) FlushNotifications(unit);
}

// While the unit at the place has its turn, what the next ones will read is on its way: little for those at rest.
void FetchForSteps(const std::vector<Unit*>& units, const std::vector<StepOutlook>& outlooks, size_t place) {
    constexpr size_t nearest = 1, next = 3, soon = 6, later = 12, frontAtRest = 4 * LineOfCache;
    // False also for places past the end, so the branches for units at rest have to check the
    // bounds again.
    auto isBusy = [&](size_t i) { return i < units.size() && !outlooks[i].isAtRest; };
    if (isBusy(place + nearest)) FetchWhatOthersHave(*units[place + nearest]);
    auto looksAround = [&](size_t i) { return !outlooks[i].isAmongFriends; };
    if (isBusy(place + next)) FetchWayAndOthers(*units[place + next], looksAround(place + next));
    if (isBusy(place + soon)) {
        FetchBelongings(*units[place + soon], looksAround(place + soon));
    } else if (place + soon < units.size()) {
        Fetch(units[place + soon]->LastAttacked.data());
        Fetch(units[place + soon]->Delays.data());
    }
    if (isBusy(place + later))
        FetchToWrite<FrontOfUnit>(units[place + later]);
    else if (place + later < units.size())
        FetchToWrite<frontAtRest>(units[place + later]);
}

// The outlooks are those of the units in the list as it is now. In the course of the steps others may come between.
void StepUnits(std::vector<StepOutlook> outlooks, float dt) {
    const std::vector<Unit*>& all = ListUnitsOnMap();
    // A copy, because the outlooks go by the places of this moment while `all` may grow during the
    // steps. `place` runs through the copy and `turn` through the live list.
    const std::vector<Unit*> units = all;
    if (outlooks.size() != units.size()) outlooks.assign(units.size(), {});
    size_t place = 0;
    for (size_t turn = 0; turn < all.size(); turn++) {
        Unit& unit = *all[turn];
        StepOutlook outlook;
        // A unit that came in during the steps isn't the next one of the copy. It steps with a
        // default outlook and `place` waits, so the outlooks after it still fit their units.
        if (place < units.size() && units[place] == &unit) {
            FetchForSteps(units, outlooks, place);
            outlook = outlooks[place++];
        }
        HeadWorldStep(unit, outlook, dt);
        if (!IsOperational(unit)) NoteLeaver(unit);
        FlushIfChanged(unit);
        // If B has its turn at 1 in A, B, C and X comes in at the front, B is found again at 2 and
        // C follows at 3; otherwise B would step twice. A unit has to stay in the list through its
        // own step, for a search without result ends the loop.
        turn = size_t(std::find(all.begin() + ptrdiff_t(turn), all.end(), &unit) - all.begin());  // some came before it
    }
    // Since their step some have been given other orders: guests by their host, a group by its leader.
    for (size_t i = 0; i < all.size(); i++) FlushIfChanged(*all[i]);
}

void StepHeadWorldUnits(std::vector<StepOutlook> outlooks, float dt) {
    StepUnits(std::move(outlooks), dt);
    // What the units queued takes effect before the missiles step, and what the missiles queued
    // before beams and cities have their turn.
    ApplyQueuedUnitCommands();
    StepMissiles(dt);
    ApplyQueuedUnitCommands();
    UpdateBeams();  // before anybody's step they would strike sooner than in the other worlds
    ForEachCity([&](const City& city, Unit& unit) {
        if (IsLeftAlone(unit)) return;
        // No siege is carried on in an unowned region, so the blockers are dropped. Explosions go
        // on hurting the city in either case.
        if (city.IsInUnownedRegion())
            unit.PotentialBlockers.clear();
        else
            SiegeTick(unit);
        ApplyLastingExplosionEffects(unit, dt);
        FlushIfChanged(unit);
    });
    ApplyQueuedUnitCommands();
}

void StepReferenceWorldUnits(float dt) {
    WorldState& world = World();
    for (const UnitList* list : {&world.units, &world.missiles}) {
        const TrailsGrowTogether trails;
        ForEachUnit(*list, [&](Unit& unit) {
            ReferenceWorldStep(unit, dt);
            // Comes after the unit's own step, so where the two differ the message has the last
            // word.
            ApplyDueMessagesOfUnit(unit);
        });
    }
    ApplyDueMessages();  // what has struck a city in this tick came before the city's own step
    UpdateBeams();
    ForEachCity([&](const City& city, Unit& unit) {
        if (IsLeftAlone(unit)) return;
        if (city.IsInUnownedRegion())
            unit.PotentialBlockers.clear();
        else
            TidyBlockers(unit);
        ApplyLastingExplosionEffects(unit, dt);
    });
}

// ---- After the steps ----

// Firepower against the candidate in proportion to what it answers with; of equals the nearer one.
Unit* ChooseReplacement(const Unit& unit, const std::vector<Unit*>& candidates) {
    Unit* best = nullptr;
    // A score of 0 is still accepted, as the starting distance of 2^31 km is more than any on the
    // globe. With scores 2 at 300 km, 2 at 120 km and 1 at 10 km the second is chosen. Null means
    // that no candidate was operational and known to the owner.
    float bestScore = 0, bestDistance = 2147483648.0f;
    for (Unit* candidate : candidates) {
        if (!IsOperational(*candidate) || (unit.Owner >= 0 && !candidate->Visibility[unit.Owner].ghost)) continue;
        float score = CompareFirepower(EstimateFirepower(unit, candidate, false, false), unit, candidate, false);
        float distance = DistanceKmToUnit(unit, candidate);
        if (score < bestScore || (score == bestScore && distance >= bestDistance)) continue;
        best = candidate;
        bestScore = score;
        bestDistance = distance;
    }
    return best;
}

// Who attacked a member of a group that is gone turns to the others.
void TurnToOthersOfGroups(const std::vector<LostMember>& lost) {
    if (lost.empty()) return;
    for (const UnitNode& node : World().units) {
        Unit& unit = *node.unit;
        for (UnitOrder& order : unit.CurrentOrder) {
            if (order.kind != otAttack || !order.target) continue;
            auto member = std::ranges::find(lost, order.target, &LostMember::unit);
            if (member == lost.end()) continue;
            std::vector<Unit*> others = ListOperationalMembers(*member->group);
            if (others.empty() || !CanReachAndReturnWithExtra(unit, 0)) continue;
            // Only the target is exchanged, and the rest of the order stays as it was. Without a
            // suitable replacement the order is left alone.
            if (Unit* other = ChooseReplacement(unit, others)) order.target = other;
        }
    }
}

}  // namespace

void PerformAll(float dt) {
    bool decides = World().isHead;
    if (decides) ForgetOldLeavers();
    ForgetPlacesAfterMapChange();
    PublishServiceAreas();
    ContactOutcome contacts;
    if (decides)
        contacts = PrepareHeadWorld();
    else
        contacts.followers = PrepareReferenceWorld();
    // Has to come before the steps, and the followers have to match the orders as they are now;
    // that is why PrepareHeadWorld empties them after it has given out new ones.
    KeepUnitGroups(contacts.followers);
    constexpr int64_t attackPeriod = 17;
    if (IsWorldTick(attackPeriod, 0)) RegisterAllAttacks();
    if (decides) {
        WithdrawForces();
        StepHeadWorldUnits(std::move(contacts.outlooks), dt);
    } else {
        StepReferenceWorldUnits(dt);
    }
    // The dead are removed only after everybody has stepped, and the members lost with them are
    // passed straight on, while orders can still be matched to them by pointer.
    TurnToOthersOfGroups(RemoveDeadUnits());
    if (!decides) {
        UpkeepSelectionGroups();
        SweepUnreferencedObjects();
    }
}
