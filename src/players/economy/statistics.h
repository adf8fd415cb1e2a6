#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

#include "core/memory/by_player.h"
#include "state/statistics_table.h"

struct Region;

const StatisticsTable& ReferenceStatistics();
const StatisticsTable& CurrentStatistics();  // of the calling thread's world

// Whose points go where while a queue is empty.
enum StatisticsMode { ProductionAlways = 0, NormalStatistics = 1, ScienceAlways = 2, AllShares = 3 };
// Works out what each player's land yields, for the current world.
void UpdatePlayerStatistics(StatisticsMode mode = NormalStatistics);

// How each player's output was divided by this thread's last pass, with the boosts.
struct OutputShares {
    float production = 0, espionage = 0, science = 0;
};
const ByPlayer<OutputShares>& GetOutputShares();

OutputShares GetOutputRates(int player);  // the points of a tick
// While one lasts, this thread gets the rates that a pass in that mode would give now. The world stays as it is.
class RatePreview {
  public:
    explicit RatePreview(StatisticsMode mode);
    ~RatePreview();
    RatePreview(const RatePreview&) = delete;
    RatePreview& operator=(const RatePreview&) = delete;
};

// The reference world's table without the effect of the players' DEFCON levels.
const StatisticsTable& GetDisplayedStatistics();
void RefreshStatisticsDisplayCopy();

// By player, with the unowned regions last: for set-up screens.
struct MapStatistics {
    static constexpr int Owners = MaxPlayers + 1;
    std::array<float, Owners> economy{};  // 1 is the strongest home
    std::array<int64_t, Owners> population{};
    std::array<int32_t, Owners> regions{}, cities{};
};
MapStatistics SumMapStatistics(const std::vector<std::unique_ptr<Region>>& regions);
