/*
 * Tells what an index stands for. Each test checks the range first, so PlayerTable is not read for
 * -1 or for a slot from PlayerCount on.
 */
#pragma once

#include "state/player.h"

// Who an index stands for: an owner may be nobody.

static inline bool IsPlayer(int index) { return index >= 0 && index < PlayerCount; }
static inline bool IsComputerPlayer(int index) { return IsPlayer(index) && PlayerTable[index].AI; }
static inline bool IsHuman(int index) { return IsPlayer(index) && !PlayerTable[index].AI; }
static inline bool IsActiveHuman(int index) { return IsHuman(index) && PlayerTable[index].Active; }
static inline bool HasSurrendered(int index) {
    return IsPlayer(index) && !PlayerTable[index].Active && PlayerTable[index].SurrenderTick != -1;
}
