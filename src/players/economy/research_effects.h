#pragma once

class BitStream;
struct Technology;

// Doing research, and what it changes in play.
Technology* FindResearchUnderWay(int player);             // the first of the queue that is due; null when there is none
Technology* AddResearchPoints(int player, float points);  // gives what is paid for and to be completed, or null
void CompleteResearch(Technology& technology, int player, bool obtainedAnotherWay, bool shareWithAllies);
void ApplyResearchedTechnology(Technology& technology, int player);
void ChangeUnitTypesOfUnits(const Technology& technology, int player);
void ChangeUnitTypesInQueue(const Technology& technology, int player);
void ChangeUnitTypesInReserve(const Technology& technology, int player);
void UpdateWeaponConfigsAfterResearch(const Technology& technology, int player);
void RefreshWeaponConfigVariants(const Technology& technology, int player);

// Research in a research message and in the game's snapshot.
int CountResearchTreeEntries(const Technology& technology, int most, bool countRoot);  // beyond it, any larger number
void WriteResearchTree(BitStream& stream, const Technology& technology, int player, bool writeRoot);
