#pragma once

#include <cstdint>

// The game room: who plays whom, and with what. The host changes it and tells all; a client asks the host.

void RequestPlayerSlot(int slot);  // -1: to watch
void RequestLeaderPortrait(int slot, int portrait);
void RequestMapSide(int slot, int side);  // the colour of that side
void SendSideSetup(int slot);             // the set-up's working lists
void SendPlayerReady(bool ready);
void SendClientStarted();  // this client has built its world

void ListenForGameRoom();  // from now on its messages are understood

// For the host.
void AnnounceSideDistribution(int side);
void SendDistributionTo(uint64_t peerId);  // of all sides; to the host's own id: to everybody
void SendStartGame();                      // the first time to build the worlds, the second to begin

void GiveSlotToComputer(int slot);  // its player has left the room
