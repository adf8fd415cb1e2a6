/*
 * Appends a copy of each non-empty message to the replay; its tick stays NotApplied until someone
 * sets it through the returned pointer.
 */
#include "net/replay_record.h"

ReplayBlock* Replay::AddBlock(std::span<const uint8_t> message) {
    if (message.empty()) return nullptr;
    return &blocks.emplace_back(std::vector(message.begin(), message.end()), ReplayBlock::NotApplied);
}
