#pragma once

// "session" answers.

#include <cstdint>

// So far the game is decided already, as far as this process knows: an answer to what is asked now bears no earlier
// tick.
int64_t AwaitDecidedTick();
