/*
 * Sizes the per-type lists of missions and their sides, and answers what other mission code asks
 * of them: unit counts, strength totals, closeness to needy cities and visit marks. The counts
 * differ on purpose in which of a side's four main force lists they include, so they are not
 * interchangeable.
 */
#include "ai/missions/mission.h"

#include "ai/plans/tools.h"
#include "ai/strategy/definition.h"
#include "ai/unit_roles.h"
#include "rules/units/availability.h"
#include "rules/units/unit_type.h"
#include "state/map/map_struct.h"
#include "units/traversal.h"
#include "units/unit_place.h"

// Read at each construction, so the support types must be loaded before a mission is created;
// otherwise the lists are too short to index by type.
static size_t Roles() { return AISupport.types.size(); }

MissionSide::MissionSide() : TypeUnits(Roles()), TypeStrength(Roles()), TotalStrength(Roles()), UnitCount(Roles()) {}

AIRegionMission::AIRegionMission()
    : AssignedStrength(Roles()),
      NeededStrength(Roles()),
      WantedStrength(Roles()),
      PresentStrength(Roles()),
      OwnShare(Roles()) {}

std::vector<Unit*> MissionSide::AllMainForces() const {
    std::vector<Unit*> units = MainForce();
    for (const auto* list : {&TransitUnits, &AwayUnits, &NearbyUnits}) Append(units, *list);
    return units;
}

bool CannotBeKept(const AIRegionMission& mission) {
    return mission.StrategyDef->CannotKeepRegionThreshold > mission.KeepRatio;
}

// A carrier that does not serve itself, with 3 serving guests aboard and 1 launched, counts as 4.
// Only guests still aboard must also be available to the player.
static int CountWithGuests(const Unit& unit, int supportType, int player) {
    auto serves = [&](const Unit& counted) { return counted.Type->SupportType.own >> supportType & 1; };
    int count = serves(unit);
    for (const Unit* guest : ListHosted(unit)) count += serves(*guest) && IsAvailableToPlayer(*guest->Type, player);
    for (const Unit* guest : ListLaunched(unit)) count += serves(*guest);
    return count;
}

int CountUnits(const MissionSide& side, int supportType, bool withAuxiliary, int player) {
    size_t count = 0;
    for (const Unit* unit : side.TypeUnits[supportType])
        count += AISupport.types[supportType].NumberByHosted ? CountWithGuests(*unit, supportType, player) : 1;
    // Auxiliaries replace the nearby units rather than joining them. With 4 units in place, 1 in
    // transit, 2 away, 3 auxiliary and 5 nearby, the count is 10 with auxiliaries and 12 without.
    if (supportType == MainForce)
        count += side.TransitUnits.size() + side.AwayUnits.size() +
                 (withAuxiliary ? side.TypeUnits[AuxForce] : side.NearbyUnits).size();
    return static_cast<int>(count);
}

// Units in transit are left out, and those away count only from a neighbouring region. Nearby ones
// need a land connection unless the region is isolated.
int CountSideUnitsInRegion(const AIRegionMission& mission, const MissionSide& side) {
    const Region& region = *mission.Region;
    auto canCome = [&](const Unit* unit) { return mission.Isolated || region.HasConnectionAreaOf(*unit); };
    auto isNextDoor = [&](const Unit* unit) { return IsNeighbour(region, GetRegion(*unit)); };
    return static_cast<int>(std::ssize(side.MainForce()) + std::ranges::count_if(side.NearbyUnits, canCome) +
                            std::ranges::count_if(side.AwayUnits, isNextDoor));
}

ForceTotals GetForceTotals(const AIRegionMission& mission) {
    auto total = [](const MissionSide& side) {
        return side.TypeStrength[MainForce] + side.TypeStrength[AuxForce] + side.AwayStrength;
    };
    // Guard and attack missions that are not defensive lose the nearby strength from their own
    // total: 50 + 10 + 20 with 15 nearby gives 65. The enemy's total is never reduced.
    const bool countsNeighbours = !mission.Defensive && mission.Kind != InvadeMission;
    return {total(mission.OwnSide) - (countsNeighbours ? mission.OwnSide.NearbyStrength : 0), total(mission.EnemySide)};
}

bool IsPointNearNeedyCity(const AIRegionMission& mission, const GlobePoint& point, const UnitType* type) {
    // The map's minimum distance is the floor, and the whole radius when `type` is null.
    const float km = std::max(CurrentMap->MIN_POSITIONING_DISTANCE, type ? type->OccupationRadius : 0);
    return std::ranges::any_of(mission.CityNeeds, [&](const CityNeed& needy) {
        return mission.Region->Cities[needy.city]->GetRangeDistanceTo(point) < km;
    });
}

// Recursion also reaches guests carried by guests.
void MarkHostedUnits(const Unit& unit, int slot, int64_t stamp) {
    GetVisitStamp(unit, slot) = stamp;
    for (const HostedEntry& hosted : unit.Hosted) MarkHostedUnits(*hosted.unit, slot, stamp);
}

void MarkUnits(const MissionSide& side, int slot, int64_t stamp) {
    for (const Unit* unit : side.AllMainForces()) MarkHostedUnits(*unit, slot, stamp);
}
