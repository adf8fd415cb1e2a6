#pragma once

#include <array>
#include <cstdint>
#include <deque>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "core/files/data_checksums.h"
#include "core/memory/bit_stream.h"

// One message, as the queue got it.
struct ReplayBlock {
    static constexpr int32_t NotApplied = -1;
    std::vector<uint8_t> data;
    int32_t tick = NotApplied;
};

// What a file tells of a game before its messages.
struct ReplayHead {
    std::vector<uint8_t> header;  // the map's path, the game's mode, and the world as a save tells it
    std::array<std::string, 10> names;
    std::string dateText;
    int32_t lastTick = 0;
    int32_t formatNumber = 0;
    DataChecksums checksums{};
};

// The messages of a game with the ticks at which they took effect. The session holds one that records, or one that
// plays.
struct Replay : ReplayHead, std::enable_shared_from_this<Replay> {
    static constexpr int64_t SeekPeriod = 36000;  // ticks between two seek points

    std::deque<ReplayBlock> blocks;  // in the order in which they came; they keep their addresses

    // ---- Recording ----
    ReplayBlock* AddBlock(std::span<const uint8_t> message);  // null for an empty one
    void NoteEnd();                                           // the game is over at the reference world's tick
    // False without a header, or when it can't be written.
    bool WriteFile(const char* path) { return PrepareFile()(path); }
    // Writes what was recorded until now, at leisure and on any thread.
    std::function<bool(const char* path)> PrepareFile();

    // ---- Playing ----
    struct SeekPoint {
        int64_t tick = 0;
        BitStream snapshot;
        size_t block = 0;   // the next one to feed
        PlayerSet players;  // who takes part
    };
    std::vector<SeekPoint> seekPoints;  // oldest first
    size_t cursor = 0;                  // the next block to feed
    int64_t nextTick = 0;               // behind the block that was fed last
    int32_t speedIndex = 1;             // 1 to 4
    bool paused = false;
    bool brokeOff = false;  // it holds no end of the game

    bool Feed();  // the messages of one more tick if it is time for them; false when there was nothing to do
    void TakeSeekPoint();
    void GoBackTo(int64_t tick);  // the newest point at or before it, if there is one
};
