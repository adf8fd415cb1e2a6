#pragma once

// What the music asks about the displayed world. Answers are remembered for a second.

// Armed units stand where they are not welcome, near the local player's interests; intense when they are many.
bool IsWarNearLocalPlayer(bool& outIntense);
// Missiles in flight that call for an answer: how many targets they have, and their yield.
void CountResponseMissiles(int& outTargets, float& outKilotons, int& outLocalTargets, float& outLocalKilotons);
