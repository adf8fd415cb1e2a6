#pragma once

#include <array>
#include <cstdint>

#include "state/player.h"

struct Technology;
struct WarAssessment;

// The worth for `giver` of giving an offer item to `receiver`, as the assessing player sees it; a loss is below 0. When
// the other side gives, the sign is turned.
float ValueOfferItem(WarAssessment& assessment, int type, int value, int giver, int receiver, bool otherSideGives);
// Of an agreement kind, or of an alliance policy.
float ValueAgreement(int kind, int giver, int receiver, bool otherSideGives);

// Grows with the research that is still to be done for it.
float GetTechnologyValue(const Technology& technology, int player);
