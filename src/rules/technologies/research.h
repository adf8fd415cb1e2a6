#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "core/memory/by_world.h"

class BitStream;
struct Technology;
struct UnitType;

// Who has researched what. Players are 0 to 9, -1 stands for anybody; everything is about the calling thread's world
// unless a world is named.

float GetProgress(const Technology& technology, int player);
void SetTechnologyProgress(Technology& technology, int player, float value);  // in both worlds when there is none
bool BannedInCurrentWorld(const Technology& technology);

bool IsTechnologyResearched(const Technology& technology, int player);
// Researched, and not banned.
bool MayUseTechnology(const Technology& technology, int player, WorldHalf half);
bool IsResearchedByAnyPlayer(const Technology& technology);
// Researched, or still to be had.
bool IsObtainable(const Technology& technology, int player);
bool IsObtainableInStream(const Technology& technology, int player, int stream);
int64_t TicksUntilAvailable(const Technology& technology);
int64_t MaxTicksUntilAvailable(const Technology& technology);  // with everything before it

void ResetTechnologyResearchState();  // progress, bans and masks: a new game is set up
void ResetTechnologyProgress();       // progress alone: a world is built
// The head world gets the reference world's progress and bans.
void CopyResearchToHeadWorld();
void BanWithSuccessors(Technology& technology, WorldHalf half);
void UnbanWithPrerequisites(Technology& technology, WorldHalf half);
// Once the players and their factions are set.
void ComputeTechnologyDisabledMasks();

// The way to a technology.
bool DependsOn(const Technology* technology, const Technology* prerequisite);  // at any remove
// What to research next on the way there; the technology itself when nothing stands before it.
Technology* FindNextPrerequisite(Technology& technology, int player);
void CollectMissingPrerequisites(const Technology& technology, int player, std::vector<Technology*>& found);
void CollectResearchOrder(Technology& technology, int player, std::vector<Technology*>& order);
float GetTotalResearchCost(const Technology& technology, int player);  // with what is missing before it
float GetResearchCostTogether(const std::vector<Technology*>& technologies, int player);  // each counts once
float SumMissingCost(const Technology& technology, int player);  // also of what can't be researched
void ComputeTechnologyTotalCosts();                              // for the local player
void ComputeTechnologyReachability(int player);
bool LacksPrerequisite(const Technology& technology, int player);  // at any remove

// Doing research.
float GetTechLevelCostMultiplier(int player, const Technology& technology);

void WriteResearchState(BitStream& stream);
bool ReadResearchState(BitStream& stream);  // false, and nothing changed, when the stream is damaged
