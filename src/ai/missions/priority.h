#pragma once

#include <vector>

struct AIRegionMission;

constexpr float NeedSlack = 0.25f;  // of strength: so little is not missed

// What a mission has beyond its needs in a support type; below 0 it lacks strength.
float GetMissionNeed(const AIRegionMission& mission, int supportType);
float GetAttackNeed(const AIRegionMission& mission, int supportType);  // also against those who would come to help

// Whether the first mission is served before the second.
bool CompareMissionsByNeed(const AIRegionMission& a, int supportType, const AIRegionMission& b);
bool CompareAttackMissions(const AIRegionMission& a, int supportType, const AIRegionMission& b);
bool CompareMissionPriority(const AIRegionMission& a, int supportType, const AIRegionMission& b);  // of any kinds

// The orders are not strict ones, so no sort of the library may use them.
using MissionOrder = bool (*)(const AIRegionMission& a, int supportType, const AIRegionMission& b);
void SortMissions(std::vector<AIRegionMission*>& missions, MissionOrder before, int supportType);

// How the sides' numbers compare with each other and with the number of cities: -3 overrun to 3 held.
int GetMissionCoverState(const AIRegionMission& mission);
// The auxiliary force is measured like the main force, and counts with it.
bool IsAuxiliaryMerged();
