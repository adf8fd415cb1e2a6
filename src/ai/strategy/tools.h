#pragma once

#include <algorithm>
#include <cstdint>
#include <numeric>
#include <vector>

#include "core/random.h"
#include "state/map/map_struct.h"
#include "state/player_kind.h"
#include "state/units/unit.h"
#include "state/world_state.h"

// Small words that the files of the strategy share. All are about the calling thread's world.
inline namespace strategy_tools {

constexpr float Unlimited = 2147483648.0f;

constexpr uint32_t Bit(int index) { return index >= 0 && index < 32 ? 1u << index : 0; }
constexpr bool HasBit(uint32_t mask, int index) { return mask & Bit(index); }

template <class Range, class Value>
bool IsListed(const Range& range, const Value& value) {
    return std::find(std::begin(range), std::end(range), value) != std::end(range);
}

template <class Value>
void AppendOnce(std::vector<Value>& list, const Value& value) {
    if (!IsListed(list, value)) list.push_back(value);
}

// The place of one of the weights, by chance in proportion to them; the first when there is nothing to weigh.
inline size_t DrawByWeight(const std::vector<double>& weights) {
    double left = RandomUnitFloat() * std::accumulate(weights.begin(), weights.end(), 0.0);
    for (size_t i = 0; i < weights.size(); i++)
        if ((left -= weights[i]) < 0) return i;
    return 0;
}

inline bool InConquestMode() { return CurrentMap->ScoringMode == ScoringConquest; }

}  // namespace strategy_tools
