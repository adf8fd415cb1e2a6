#pragma once

#include <cstdint>

class BitExchange;

// A person who plays over a network goes on as an observer.
void SurrenderPlayer(int player);

// With this many people left.
bool MustGiveUpWith(int player, int64_t people);

// People were lost: scripts hear of it, and players may give up.
void CheckPopulationEvents(bool scriptsAllowed);
void ExchangeKnownPopulations(BitExchange& form);  // the shares that they have heard of
void ForgetKnownPopulations();
