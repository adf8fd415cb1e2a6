#pragma once

#include <vector>

class BitExchange;
struct UnitType;

// Where the types of the local player's reserve stand on his screen, with null for a gap. A saved game brings it along.
extern std::vector<const UnitType*> ReservePlaces;
void ExchangeReservePlaces(BitExchange& form);
void ForgetReservePlaces();
