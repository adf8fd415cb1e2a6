#pragma once

#include <cstdint>

struct NetPeer;

// Nobody falls behind for good: every player's program tells the host how far its world has come. While one can't
// follow, for want of a line or of a processor, the game is slower for all.

void KeepCommonPace();  // in every network frame of a game

// For the host.
void NoteReachedTick(uint64_t peerId, int64_t tick);  // what a player's program has told
bool CannotFollow(const NetPeer& peer);               // the others have waited long enough: he needs the world anew
