/*
 * Keeps the four mission lists of a computer player in step with who owns the regions, and answers
 * questions about them. Missions that no longer apply move to PrunedMissions, so pointers to them
 * stay valid, and the missions that staged from them lose that link. Functions that look at all
 * four kinds go through ListMissions, which hands out borrowed pointers and skips empty entries.
 * The nuclear functions compare the wanted share of each type with the player's own entry in the
 * TypeTable.
 */
#include "ai/missions/mission_set.h"

#include "ai/plans/tools.h"
#include "ai/strategy/definition.h"
#include "ai/strategy/nuclear_balance.h"
#include "ai/strategy/strategy_record.h"
#include "ai/unit_roles.h"
#include "state/map/map_struct.h"
#include "units/traversal.h"

namespace {

void Prune(AIMissionSet& set, MissionList& missions, const auto& isOver) {
    for (auto& mission : missions) {
        if (!isOver(*mission->Region)) continue;
        // All four lists are searched, since the link may come from a mission of another kind.
        // Entries that the outer loop has already moved out are null by now, and ListMissions
        // leaves them out.
        for (AIRegionMission* other : ListMissions(set)) {
            if (other->StagingMission != mission.get()) continue;
            other->StagingMission = nullptr;
            other->Reachable = false;
        }
        set.PrunedMissions.push_back(std::move(mission));
    }
    // The moves left null entries behind, and MarkMissionRegions and FindStagingMission
    // dereference theirs unchecked.
    std::erase(missions, nullptr);
}

bool ShareSea(const Region& a, const Region& b) {
    return std::ranges::find_first_of(a.CoastalWaterAreas, b.CoastalWaterAreas) != a.CoastalWaterAreas.end();
}

bool MissionHasReleasedPlans(const AIRegionMission& mission) {
    auto isReleased = [](const AIPlan* plan) { return plan && plan->ListsReleased; };
    return std::ranges::any_of(mission.PresentPlans, isReleased) || std::ranges::any_of(mission.SlotPlans, isReleased);
}

void StampUnits(const std::vector<Unit*>& units, int slot, int64_t stamp) {
    for (const Unit* unit : units)
        if (unit) StampUnitAndHostChain(*unit, slot, stamp);
}

void StampRequests(const std::vector<MemberRequest>& requests, int slot, int64_t stamp) {
    for (const MemberRequest& request : requests) {
        // Either pointer may be null; StampUnits skips it.
        StampUnits({request.Candidate, request.Producer}, slot, stamp);
        StampRequests(request.Nested, slot, stamp);
    }
}

}  // namespace

std::vector<AIRegionMission*> ListMissions(const AIMissionSet& set) {
    std::vector<AIRegionMission*> missions;
    for (const MissionList* list : {&set.DefendMissions, &set.InvadeMissions, &set.GuardMissions, &set.AttackMissions})
        for (const auto& mission : *list)
            if (mission) missions.push_back(mission.get());
    return missions;
}

void PruneAfterOwnerChange(AIMissionSet& set, int player) {
    auto isLost = [&](const Region& region) { return region.Owner != player; };
    // A region that passes from one foreign owner to another stays a target; one that is won or
    // left without an owner does not.
    auto isNoTarget = [&](const Region& region) { return region.Owner == player || !region.IsOwned(); };
    Prune(set, set.DefendMissions, isLost);
    Prune(set, set.InvadeMissions, isNoTarget);
    Prune(set, set.GuardMissions, isLost);
    Prune(set, set.AttackMissions, isNoTarget);
}

RegionFlags MarkMissionRegions(const AIMissionSet& set) {
    RegionFlags regions{};
    for (const MissionList* list : {&set.DefendMissions, &set.InvadeMissions})
        for (const auto& mission : *list) regions[mission->Region->Index] = 1;
    return regions;
}

AIRegionMission* FindStagingMission(const AIMissionSet& set, const AIRegionMission& mission, float& distance) {
    AIRegionMission* nearest = nullptr;
    // No angle on the globe exceeds Pi, so the first guard on the same sea is taken. Without one
    // the caller gets this value back, and null.
    distance = 2 * Pi;
    for (const auto& guard : set.GuardMissions) {
        const float angle = guard->Region->Centre.DistanceTo(mission.Region->Centre);
        // At equal angles the earlier guard stays.
        if (angle >= distance || !ShareSea(*guard->Region, *mission.Region)) continue;
        distance = angle;
        nearest = guard.get();
    }
    return nearest;
}

void SignalReleasedPlans(const AIMissionSet& set, AIStrategy& strategy) {
    if (std::ranges::any_of(ListMissions(set),
                            [](const AIRegionMission* mission) { return MissionHasReleasedPlans(*mission); }))
        RequestPlanning(strategy);
}

float GetWantedNuclearShare(const AIStrategy& strategy, int nuclearType) {
    const auto& rows = strategy.definition->NuclearDynamicGroups.land;
    // A type beyond the table's rows wants a share of 0.
    return nuclearType < std::ssize(rows) ? rows[nuclearType].limits.CriticalThreshold : 0;
}

const PlayerNuclearBalance* FindNuclearBalance(const AIMissionSet& set, int against) {
    return set.TypeTable && IsPlayer(against) && set.TypeTable->perPlayer[against] ? &*set.TypeTable->perPlayer[against]
                                                                                   : nullptr;
}

bool NuclearNeedsMet(const AIMissionSet& set, const AIStrategy& strategy) {
    if (CurrentMap->AggressiveAISettings) return true;
    const PlayerNuclearBalance* own = FindNuclearBalance(set, strategy.player);
    // Without an entry or requirements there is nothing to fall short of.
    if (!own || own->required.empty()) return true;
    // Each type has to reach its share by itself: 0.5 wanted and 0.4 owned fails, however much
    // there is of the others.
    for (int type = 0; type < NuclearTypeCount(); type++)
        if (GetWantedNuclearShare(strategy, type) > own->shareOfWanted[type]) return false;
    return true;
}

void StampMissionUnits(const AIMissionSet& set, int slot, int64_t stamp) {
    for (const AIRegionMission* mission : ListMissions(set)) {
        for (const MissionSide* side : {&mission->OwnSide, &mission->EnemySide}) {
            StampUnits(side->AllMainForces(), slot, stamp);
            for (const auto& units : side->TypeUnits) StampUnits(units, slot, stamp);
            for (const CityThreat& threat : side->CityThreats) StampUnits(threat.Units, slot, stamp);
        }
        StampUnits(mission->ChosenUnits, slot, stamp);
        StampRequests(mission->PendingRequests, slot, stamp);
        StampRequests(mission->ActiveRequests, slot, stamp);
    }
}
