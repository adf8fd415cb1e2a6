#pragma once

#include <cstdint>
#include <functional>

#include "players/offers.h"

// What can't be taken back is asked first. `goAhead` runs while the worlds may be changed.

// Both say who stands by whom.
void AskBeforeWar(int other, std::function<void()> goAhead);
// The war begins only with the first shot, which may never be fired.
void AskBeforeFirstShot(int other, std::function<void()> goAhead);
// Of a plan, on these nations at peace; at once when there are none.
void AskBeforeStrikes(uint32_t others, std::function<void()> goAhead);
// At once when nobody else waits for the local player's answer.
void AskBeforeLapse(const DiplomaticOffer& accepted, std::function<void()> goAhead);
// At once when the items hold no land of the local player's.
void AskBeforeCession(int receiver, const OfferItemList& given, std::function<void()> goAhead);
