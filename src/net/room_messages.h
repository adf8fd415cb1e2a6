#pragma once

// The game room: who plays whom, and with what.

void RequestPlayerSlot(int slot);
void RequestLeaderPortrait(int slot, int portrait);
void RequestMapSide(int slot, int side);
void SendSideSetup(int slot);
void SendPlayerReady(bool ready);

void GiveSlotToComputer(int slot);  // its player has left the room
void CloseGameRoom();               // the host has left
