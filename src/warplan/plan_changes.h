#pragma once

#include "core/locks.h"

// Held while units' orders and their parts in plans change.
extern QueuingLock WarPlanLock;

// The local player's plans that aim at the other player end.
void StopPlansAgainstPlayer(int player);
