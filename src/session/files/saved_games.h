#pragma once

#include <atomic>
#include <cstdint>

class BitStream;
struct GameParameters;
struct MapStruct;

// A running game as text, which LoadGameWorld reads, and as a snapshot. Both are of the calling thread's world.

// The owners of the regions go into a second file beside it. A file that can't be written is a fatal error.
void WriteWorldText(const char* path);
// Counts the economy steps of both worlds; saves keep it.
extern std::atomic<int64_t> StepCounter;
extern int64_t ActualPauseTime;  // passed on from save to save

constexpr int32_t SnapshotDataVersion = 101027;
void WriteGameSnapshot(BitStream& stream);  // with all that belongs to the game beside the world
// Into a game built from the same set-up. False for a damaged stream, after which the game must be closed.
bool ReadGameSnapshot(BitStream& stream);
// The map stays; the worlds give way to an empty reference world, into which a snapshot can be read.
void ResetWorldToEmpty();
void ResetWorldToSetup(GameParameters& setup);  // with its rules and forces
