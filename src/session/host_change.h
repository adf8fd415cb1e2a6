#pragma once

#include <cstdint>

// The host of the running game has left, and the game goes on with another one: the process that he named decides it
// from now on, the others tell him what he can't know. Main thread.
void ChangeHost(uint64_t newHost);
// The computer players have had theirs from an earlier host. From a new one, who can't know that, they would get more,
// and sell their reserves for it.
void NoteFirstGoodsAsGiven();
