#pragma once

// How fast the simulation runs, for the frame rate line.
struct SimulationSpeed {
    float multiplier = 1;    // of the speed level, by what the machine manages
    int ticksPerSecond = 0;  // of the head world
    float share = 0;         // of the time that it computes
    float factor = 1;        // of what the speed level asks for
};
// False while no game of one's own runs: there is none, or it is played over the network.
bool GetAchievedSpeedRatio(SimulationSpeed& speed);
