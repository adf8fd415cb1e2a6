#pragma once

#include <array>
#include <cstdint>

#include "state/player.h"

struct Technology;
struct WarAssessment;

// How dangerous the world has become, 0 to 1.
float GetGlobalTension();
// The player's share of both sides' strength, 0 to 1. The tension says how much weapons of mass destruction count.
float GetPowerBalance(int player, int other, bool withAllies, float tension);

// The worth for `giver` of giving an offer item to `receiver`, as the assessing player sees it; a loss is below 0. When
// the other side gives, the sign is turned.
float ValueOfferItem(WarAssessment& assessment, int type, int value, int giver, int receiver, bool otherSideGives);
// Of an agreement kind, or of an alliance policy.
float ValueAgreement(int kind, int giver, int receiver, bool otherSideGives);

// Grows with the research that is still to be done for it.
float GetTechnologyValue(const Technology& technology, int player);

// Of the players in the mask, in a region.
float RegionStrengthOf(uint32_t players, int region);
int CountStrongUnitsIn(int owner, int territoryOwner);
