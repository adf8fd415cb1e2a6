#pragma once

#include <cstdint>

struct Unit;

// How fast the game runs, where that isn't what the speed level asks for.

int ScaledTicks(int ticks, float multiplier);  // one at least
// The multiplier for a batch of so many ticks: by what this machine and those of the others manage, and by certain
// missiles that the player is to see.
float ChoosePace(int ticks);
const Unit* FindSlowingMissile();  // null while none slows the game

// What it is worked out from.
void CountHeadTick();
void MeasureBatch(int64_t start);  // which ends now
void NoteFrame();                  // main thread, before it steps the reference world

// For the frame rate line.
struct SimulationSpeed {
    float multiplier = 1;    // of the speed level, by what the machine manages
    int ticksPerSecond = 0;  // of the head world
    float share = 0;         // of the time that it computes
    float factor = 1;        // of what the speed level asks for
};
// False while no game of one's own runs: there is none, or it is played over the network.
bool GetAchievedSpeedRatio(SimulationSpeed& speed);
