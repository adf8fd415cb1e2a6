#pragma once

struct GameParameters;

// Where the players of a lobby meet, until the room is left or its game has been played.
void RunGameRoom(GameParameters& setup);
