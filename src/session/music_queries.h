#pragma once

// What the music asks about the displayed world.

// Armed units stand where they are not welcome, near the local player's interests.
bool IsWarNearLocalPlayer();
// Missiles are under way, or have just struck, that call for an answer.
bool IsStrikeUnderWay();
