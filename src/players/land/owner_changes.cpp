#include "players/land/owner_changes.h"

#include <set>

#include "core/threads/world_slot.h"
#include "nav/border_set.h"
#include "nav/territory_graph.h"
#include "net/messages/events.h"
#include "net/messages/sieges.h"
#include "net/messages/unit_orders.h"
#include "players/forces.h"
#include "players/land/ownership_jobs.h"
#include "seams/leaders.h"
#include "seams/scripts.h"
#include "seams/turns.h"
#include "state/map/map_struct.h"
#include "state/player_kind.h"
#include "state/relations.h"
#include "state/units/unit.h"
#include "state/units/unit_class.h"
#include "state/war_stat.h"
#include "state/world_events.h"
#include "state/world_state.h"
#include "units/combat/weapon_ranges.h"
#include "units/contacts/schedule.h"
#include "units/sieges/siege.h"
#include "units/tick/reactions.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"

namespace {

constexpr float LeastWorthOfALoss = 0.25f;

void ResetLabelsOf(int player) {
    if (player >= 0 && CurrentMap->PlayerBorderSets[player]) CurrentMap->PlayerBorderSets[player]->ResetLabels();
}

// Land that is given to a friend of its first owner doesn't count as occupied.
bool IsAtHome(const Region& region, bool ceded) {
    if (region.Owner == region.OriginalOwner) return true;
    return ceded &&
           (!region.IsOwned() || (region.OriginalOwner >= 0 && IsAlliedWith(region.Owner, region.OriginalOwner)));
}

void TellStrategies(const Region& region, int oldOwner, bool ceded) {
    if (region.IsOwned()) OnRegionWon(region.Owner, region.Index);
    if (oldOwner < 0 || !PlayerTable[oldOwner].AIStrategy) return;
    OnRegionLost(oldOwner);
    if (!ceded && region.IsOwned() && region.Production + region.Science + region.Espionage > LeastWorthOfALoss)
        AddWarStatEvent(oldOwner, region.Owner, RegionLost);
}

// Gives the old owner.
int ApplyRegionOwnerChange(Region& region, int owner, const OwnershipMapJob& job) {
    const int oldOwner = region.IsOwned() ? region.Owner : -1;
    region.Owner = owner >= 0 && owner < PlayerCount ? owner : -1;
    if (job.setsOriginalOwner)
        region.OriginalOwner = region.Owner;
    else
        Happened.regionChangesHands(region, oldOwner, job.ceded);
    region.OccupiedSince = IsAtHome(region, job.ceded) ? -1 : GetCurrentWorld()->tick;
    ResetLabelsOf(oldOwner);
    ResetLabelsOf(region.Owner);
    TellStrategies(region, oldOwner, job.ceded);
    return oldOwner;
}

// Losses are measured against the people that a player had first.
void GiveFromTheBeginning(City& city, int owner) {
    const int before = std::exchange(city.OriginalOwner, owner);
    if (before >= 0 && before < PlayerCount) PlayerTable[before].ReferencePopulation -= city.OriginalPopulation;
    PlayerTable[owner].ReferencePopulation += city.OriginalPopulation;
}

void ChangeCities(const Region& region, bool setsOriginalOwner) {
    for (const auto& city : CurrentMap->Cities) {
        if (city->RegionIndex != region.Index) continue;
        if (region.IsOwned()) {
            SetCityOwner(*city, region.Owner);
            if (setsOriginalOwner) GiveFromTheBeginning(*city, region.Owner);
            continue;
        }
        auto left = std::lround(static_cast<float>(city->OriginalPopulation) * CurrentMap->RegionDestructionThreshold);
        for (int32_t& population : city->Population) population = std::min(population, static_cast<int32_t>(left));
    }
}

// What units have looked up would else last until the next tick, in a pause for long, and each world has asked for
// others.
void ForgetWhoseLandUnitsStandOn() {
    for (const WorldState* world : {referenceWorld, headWorld})
        if (world)
            for (const UnitNode& node : world->units) node.unit->Place.territoryOwner = UnitPlaceCache::NotLookedUp;
}

void InstallOwners(MapStruct& map, std::unique_ptr<EncodedMapRaster> raster) {
    map.RebuildRegionOwnerTable();
    MatchInternalBorderEdges(map.Regions);
    if (raster) map.ApplyOwnershipRaster(std::move(raster));
    ForgetWhoseLandUnitsStandOn();
    ResetContactSchedules();
    RefreshGraphOwnership(map);
    Happened.landChanged();
}

// Who gets the land or the city that the order strikes: -1 when it stays as it is, or falls to an enemy.
int FindNextFriend(const OwnershipMapJob& job, int attacker, const UnitOrder& order) {
    if (order.target && !order.target->City) return -1;
    const int region = order.target ? order.target->City->RegionIndex : GetRegionIndexAtPoint(order.point);
    int next = -1;
    for (auto [changed, owner] : job.changes)
        if (changed == region) next = owner;
    return IsPlayer(next) && next != GetStruckPlayer(order) && !IsAtWarWith(attacker, next) ? next : -1;
}

void EndAttacksOnFriends(const OwnershipMapJob& job, Unit& unit) {
    OrdersEnd end = CarriedOut;
    const auto removed = unit.CurrentOrder.remove_if([&](const UnitOrder& order) {
        if (order.kind != otAttack && (order.kind != otLaunchAircraft || !order.target)) return false;
        const int next = FindNextFriend(job, unit.Owner, order);
        if (next < 0) return false;
        // Troops that were to take the city are still wanted there, and who has no weapon for it does no harm.
        const bool lands = order.subject && (!IsFlyingClass(order.subject->Type->UnitClass) ||
                                             EvaluateWeaponRange(*order.subject, order.target, OwnWeapons) < 0);
        if (lands && IsAlliedWith(unit.Owner, next)) return false;
        end = next != unit.Owner ? TargetAtPeace : Besieges(unit) ? CarriedOut : TargetTaken;
        return true;
    });
    if (removed == 0 || !InHeadWorld()) return;
    // What the head world has said before may still be on its way, and would bring the order back.
    Tell(UnitPathAndOrders{&unit});
    if (unit.CurrentOrder.empty() && IsHuman(unit.Owner))
        SendEventNotify(unit.Owner, OrdersDoneEvent, unit.Position.mapX, unit.Position.mapY, &unit, nullptr, end);
}

// The next shot at land that changes hands would begin a war that nobody ordered, and so would one that is in the air.
// Both worlds stand at the same tick here.
void SpareNextOwners(const OwnershipMapJob& job) {
    for (WorldState* world : {referenceWorld, headWorld}) {
        if (!world) continue;
        const WorldScope scope(world);
        for (const UnitNode& node : world->units) EndAttacksOnFriends(job, *node.unit);
        PardonFlights([&](int owner, const UnitOrder& flight) {
            const int next = FindNextFriend(job, owner, flight);
            return next >= 0 && next != owner;
        });
    }
}

using ChangedRegions = std::vector<std::pair<const Region*, int>>;  // with the old owner

// At war all other land of the new owner stays open to the old one's troops.
void MarkThoseInGivenLand(const ChangedRegions& changed) {
    const HeadWorldScope inHeadWorld;
    for (const UnitNode& node : headWorld->units) {
        Unit& unit = *node.unit;
        auto hasGiven = [&](const Region* region) {
            return std::ranges::count(changed, std::pair(region, unit.Owner));
        };
        if (hasGiven(GetRegion(unit)) && hasGiven(GetDestinationRegion(unit))) unit.KillFlags |= LeavesGivenLand;
    }
}

void WithdrawFromGivenLand(const ChangedRegions& changed) {
    std::set<std::pair<int, int>> leaving;  // both sides when land was exchanged
    for (auto [region, oldOwner] : changed)
        if (region->IsOwned() && oldOwner >= 0 && !IsAlliedWith(oldOwner, region->Owner))
            leaving.emplace(oldOwner, region->Owner);
    if (std::ranges::any_of(leaving, [](auto pair) { return IsAtWarWith(pair.first, pair.second); }))
        MarkThoseInGivenLand(changed);
    for (auto [oldOwner, owner] : leaving) RequestForceWithdraw(oldOwner, owner);
}

// Land on the way of an army may fall to one with whom its owner has a treaty.
void GoRoundClosedLand(const ChangedRegions& changed) {
    const HeadWorldScope inHeadWorld;
    std::set<int> owners;
    for (auto [region, oldOwner] : changed)
        if (region->IsOwned() && region->Owner != oldOwner) owners.insert(region->Owner);
    for (const UnitNode& node : headWorld->units)
        for (int owner : owners)
            if (IsPlayer(node.unit->Owner) && IsCeaseFireActive(node.unit->Owner, owner))
                LookForWayRound(*node.unit, owner);
}

void PostRegionOwnerEvent(const Region& region, int oldOwner) {
    int type = region.IsOwned() ? ScriptEventRegionOccupied : ScriptEventRegionDestroyed;
    PostRegionEvent(AllScriptPlayers, type, region.Index, oldOwner, region.Owner);
    Happened.regionFell(region);
}

}  // namespace

void SetCityOwner(City& city, int owner) {
    city.Owner = owner;
    for (Unit* unit : city.CityUnit)
        if (unit) unit->Owner = owner;
}

void ChangeRegionOwners(const OwnershipMapJob& job, std::unique_ptr<EncodedMapRaster> raster) {
    ChangedRegions changed;
    SpareNextOwners(job);
    for (auto [index, owner] : job.changes)
        if (Region* region = GetRegionByIndex(index)) {
            changed.emplace_back(region, ApplyRegionOwnerChange(*region, owner, job));
            ChangeCities(*region, job.setsOriginalOwner);
        }
    InstallOwners(*CurrentMap, std::move(raster));
    if (headWorld) GoRoundClosedLand(changed);

    if (!job.ceded) {
        for (auto [region, oldOwner] : changed) PostRegionOwnerEvent(*region, oldOwner);
    } else if (headWorld) {
        WithdrawFromGivenLand(changed);
    }
}

void FollowRegionOwners(std::unique_ptr<EncodedMapRaster> raster, bool resetLabels) {
    for (int player = 0; player < PlayerCount && resetLabels; player++) ResetLabelsOf(player);
    for (const auto& city : CurrentMap->Cities)
        if (const Region* region = GetRegionByIndex(city->RegionIndex); region && region->IsOwned())
            SetCityOwner(*city, region->Owner);
    InstallOwners(*CurrentMap, std::move(raster));
}
