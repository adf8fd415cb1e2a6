#pragma once

#include <cstdint>

// The host of the running game has left, and the game goes on with another one: the process that he named decides it
// from now on, the others tell him what he can't know. Main thread.
void ChangeHost(uint64_t newHost);
