#pragma once

#include <cstdint>

// Pausing and the speed of the game. A pause begins at a tick that every process can still reach.

void RequestPause(bool limited);  // limited: costs the player's budget
void RequestResume(bool limited);
void RequestGameSpeed(int speed);

// The change is made on behalf of the player; as a request it goes to whoever decides first.
void SendPlayerPaused(int player, int64_t tick, bool limited);
void SendPlayerResumed(int player, bool limited, bool request);
void SendPlayerGameSpeed(int player, int speed, bool request);

// Announces the pause that was asked for once every process has confirmed its tick. Also to call when one leaves.
void CompletePauseIfConfirmed();
void EndPauseWait();  // in each frame: no process holds the others up for longer than some seconds
