#pragma once

#include <cstdint>

// The host of the running game has left, and the game goes on with another one: the process that he named decides it
// from now on, the others tell him what he can't know. Main thread.
void ChangeHost(uint64_t newHost);
// What an earlier host has done for the computer players and a new one can't know: they have had their first goods, and
// go on with the invasions that their main forces are at.
void ResumeComputerPlayers();
