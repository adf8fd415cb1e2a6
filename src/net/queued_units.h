#pragma once

#include <cstdint>

struct Unit;

// Units that came with messages whose tick hasn't been reached yet.
Unit* FindQueuedUnit(uint32_t uid, bool missile);
// A whole world is on its way from the host: what it names will come.
bool IsWorldBeingReceived();
