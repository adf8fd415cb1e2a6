#pragma once

#include <cstdint>
#include <random>

class FileStruct;

// Random numbers for any thread: each draws from an engine of its own, so nothing is shared. The simulation's engine is
// apart: only the thread inside a SimulationRandomScope draws from it, so a game that starts from the same seed draws
// the same numbers whatever else runs.

std::mt19937& GetRandomEngine();  // the calling thread's, for shuffles; don't keep the reference
uint32_t RandomUInt32();
float RandomUnitFloat();  // [0, 1)
int RandomBelow(int n);   // [0, n); 0 for n below 1
int RandomShort();        // 0 to 32767

void SeedSimulationRandom(uint32_t seed);
// The calling thread is the simulation until the end of the scope. One thread at a time.
class SimulationRandomScope {
  public:
    SimulationRandomScope();
    ~SimulationRandomScope();
    SimulationRandomScope(const SimulationRandomScope&) = delete;
    SimulationRandomScope& operator=(const SimulationRandomScope&) = delete;

  private:
    std::mt19937* m_outer;
};

// The table of random numbers that a saved game keeps: 1024 rows of ten, each with its position.
void WriteRandomTable(FileStruct& file);
void ReadRandomTable(FileStruct& file);
