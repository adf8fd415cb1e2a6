#pragma once

#include <array>
#include <cstdint>
#include <deque>
#include <span>
#include <string>
#include <vector>

#include "core/bit_stream.h"

struct GameParameters;

// One message, as the queue got it.
struct ReplayBlock {
    static constexpr int32_t NotApplied = -1;
    std::vector<uint8_t> data;
    int32_t tick = NotApplied;
};

// The messages of a game with the ticks at which they took effect. The session holds one that records, or one that
// plays.
struct Replay {
    static constexpr int64_t SeekPeriod = 36000;  // ticks between two seek points

    std::vector<uint8_t> header;     // the map's path, then how the game began
    std::deque<ReplayBlock> blocks;  // they keep their addresses
    std::array<std::string, 10> names;
    std::string dateText;
    int32_t lastTick = 0;
    int32_t formatNumber = 0;

    // ---- Recording ----
    ReplayBlock* AddBlock(std::span<const uint8_t> message);  // null for an empty one
    bool WriteFile(const char* path);                         // false without a header

    // ---- Playing ----
    struct SeekPoint {
        int64_t tick = 0;
        BitStream snapshot;
        size_t block = 0;  // the next one to feed
    };
    std::vector<SeekPoint> seekPoints;  // oldest first
    size_t cursor = 0;                  // the next block to feed
    int64_t nextTick = 0;               // behind the block that was fed last
    int32_t speedIndex = 1;             // 1 to 4
    bool paused = false;
    int32_t seekTick = -1;  // of the seek point under the mouse

    void Feed();
    void TakeSeekPoint();
    void Seek();  // back to the newest point at or before seekTick
};

// The loaded game is recorded from here on. The game loop does it for a game that isn't recorded yet.
void StartReplayRecording();
// Builds the game of a replay file, to be watched with RunSinglePlayerGame. On an error the player is told.
bool LoadReplay(const char* path);
