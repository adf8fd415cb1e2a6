/*
 * Ranks region missions for being served and grades how well a region is held. The orders take two
 * missions and a support type and answer whether the first goes first; SortMissions applies one of
 * them in place. CompareMissionPriority chooses between the need order and the attack order by
 * mission kind. Both orders rest on the same surplus of present and assigned strength over needed
 * strength, but where strength is lacking the need order favours a low surplus, while the attack
 * order favours a high one.
 */
#include "ai/missions/priority.h"

#include "ai/missions/mission.h"
#include "ai/unit_roles.h"
#include "state/map/region.h"

namespace {

float GetSurplus(const AIRegionMission& mission, int type) {
    return mission.PresentStrength[type] + NeedSlack + mission.AssignedStrength[type] - mission.NeededStrength[type];
}

bool IsWeighty(const AIRegionMission& mission) { return mission.Weight > 0.010000001f; }
bool IsFought(const AIRegionMission& mission) { return mission.Kind == DefendMission || mission.Kind == InvadeMission; }

bool IsUndefended(const AIRegionMission& mission) {
    const MissionSide& enemy = mission.EnemySide;
    return enemy.MainForce().empty() && enemy.TransitUnits.empty() && enemy.AwayUnits.empty() &&
           enemy.NearbyUnits.empty();
}

}  // namespace

bool IsAuxiliaryMerged() {
    const SupportType& auxiliary = AISupport.types[AuxForce];
    return auxiliary.points == RolePoints::Strength && auxiliary.compareType == AISupport.types[MainForce].compareType;
}

float GetMissionNeed(const AIRegionMission& mission, int supportType) {
    const bool helped = supportType == MainForce && mission.Defensive && IsAuxiliaryMerged();
    return GetSurplus(mission, supportType) + (helped ? mission.OwnSide.TypeStrength[AuxForce] : 0);
}

float GetAttackNeed(const AIRegionMission& mission, int supportType) {
    const float surplus = GetSurplus(mission, supportType);
    if (supportType != MainForce) return surplus;
    const MissionSide& enemy = mission.EnemySide;
    return surplus - (IsAuxiliaryMerged() ? enemy.TypeStrength[AuxForce] : 0) - enemy.NearbyStrength;
}

bool CompareMissionsByNeed(const AIRegionMission& a, int supportType, const AIRegionMission& b) {
    if (a.Reachable != b.Reachable) return a.Reachable;
    const float needA = GetMissionNeed(a, supportType), needB = GetMissionNeed(b, supportType);
    // The slack is already part of the need, so strength that exactly matches still counts as
    // lacking: 2 present and 1 assigned against 3 needed give 0.25.
    const bool aLacks = needA <= NeedSlack, bLacks = needB <= NeedSlack;
    if (aLacks != bLacks) return aLacks;
    if (IsWeighty(a) != IsWeighty(b)) return IsWeighty(a);
    // Lacking needs are at most 0.25, so subtracting 0.5 keeps them negative and a larger positive
    // weight moves a mission forward: need 0 at weight 2 gives -1 and precedes need -0.25 at
    // weight 1, which gives -0.75.
    return aLacks ? (needB - 0.5f) * b.Weight > (needA - 0.5f) * a.Weight : a.Weight > b.Weight;
}

bool CompareAttackMissions(const AIRegionMission& a, int supportType, const AIRegionMission& b) {
    if (a.Reachable != b.Reachable) return a.Reachable;
    if (IsUndefended(a) != IsUndefended(b)) return IsUndefended(a);
    const float needA = GetAttackNeed(a, supportType), needB = GetAttackNeed(b, supportType);
    return needA != needB ? needA > needB : a.Weight > b.Weight;
}

bool CompareMissionPriority(const AIRegionMission& a, int supportType, const AIRegionMission& b) {
    if (IsFought(a) != IsFought(b)) return IsFought(a);
    if (a.Kind != AttackMission && b.Kind != AttackMission) return CompareMissionsByNeed(a, supportType, b);
    if (a.Kind == b.Kind) return CompareAttackMissions(a, supportType, b);
    // Exactly one of the two is an attack here, and the other is not a fought mission, as those
    // were settled above.
    return a.Reachable != b.Reachable ? a.Reachable : a.Kind == GuardMission;
}

// An insertion sort: a mission moves forward while it goes before its neighbour, so ties keep
// their places and the loops end whatever the order answers.
void SortMissions(std::vector<AIRegionMission*>& missions, MissionOrder before, int supportType) {
    for (size_t next = 1; next < missions.size(); next++)
        for (size_t i = next; i > 0 && before(*missions[i], supportType, *missions[i - 1]); i--)
            std::swap(missions[i], missions[i - 1]);
}

int GetMissionCoverState(const AIRegionMission& mission) {
    const int own = CountSideUnitsInRegion(mission, mission.OwnSide);
    const int enemy = CountSideUnitsInRegion(mission, mission.EnemySide);
    const int cities = static_cast<int>(mission.Region->Cities.size());
    if (enemy - own >= cities) return -3;
    if (enemy > own) return enemy < cities ? -1 : -2;
    // Tested before the lead is: with 3 cities, 3 own units against 2 give 3, but only 1 while
    // groups are still wanted.
    if (own >= cities && mission.WantedGroups.empty()) return 3;
    if (own - enemy >= cities) return 2;
    return own > enemy ? 1 : 0;
}
