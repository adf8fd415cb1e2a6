/*
 * Defines the pointers to the worlds, null until a game begins, and numbers each world's players.
 */
#include "session/world_state.h"

#include "effects/explosion.h"

WorldState* headWorld = nullptr;
WorldState* referenceWorld = nullptr;
WorldState* displayWorld = nullptr;

WorldState::WorldState() {
    for (int player = 0; player < MaxPlayers; player++) players[player].playerIndex = player;
}

WorldState::~WorldState() = default;
