#pragma once

// What the host of a game room does with the sides, and how every member gets from the room into the game.

// Gives the session's set-up its map, for the room to show. False when it can't be loaded.
bool LoadRoomMap();
void ResetRoomSides();  // all in the game, led by the computer, in their own colours
void ToggleLobbySideInGame(int side);
bool HasUnreadyPlayers();
bool HasComputerSides();

// Tells everybody to build the world. Without `keepComputerSides` only players take part.
void StartHostedGame(bool keepComputerSides);
// Everybody: builds it and waits for the others. False when it can't be built or the player gives up.
bool EnterStartedGame();

// After a load has made the players anew: who leads them.
void SeatPeersInLoadedGame();
