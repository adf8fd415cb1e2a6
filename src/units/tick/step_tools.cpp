#include "units/tick/step_tools.h"

#include <algorithm>
#include <array>

#include "session/world_state.h"
#include "units/unit_copy.h"
#include "units/unit_fetch.h"
#include "units/unit_queries.h"

bool IsWorldTick(int64_t period, int64_t phase) { return GetCurrentWorld()->tick % period == phase; }

bool IsOnWater(const GlobePoint& point) {
    int32_t cell = 0;
    if (CurrentMap) CurrentMap->SampleRaster(point.mapX, point.mapY, WaterLayer, cell);
    return DecodeCellTerrainClass(cell) == TerrainWater;
}

// False for a unit that belongs to another host, in whose lists it is put.
static bool BelongsTo(Unit* unit, const Unit& host) {
    if (unit && unit->Host != &host && IsAlive(*unit)) RegisterWithHost(*unit);
    return unit && unit->Host == &host;
}

// Tells who comes for the second time, without a look at the units themselves. For the few hundred that a host has.
class Meetings {
  public:
    Meetings() { m_met.clear(); }
    bool IsFirst(const Unit& unit) {
        const uint64_t hash = reinterpret_cast<uintptr_t>(&unit) / alignof(Unit) * 0x9E3779B97F4A7C15;
        uint64_t& word = m_maybeMet[hash >> 60];
        const uint64_t bit = uint64_t(1) << (hash >> 54 & 63);
        if (word & bit && std::ranges::count(m_met, &unit)) return false;
        word |= bit;
        m_met.push_back(&unit);
        return true;
    }

  private:
    static std::vector<const Unit*>& Met() {
        static thread_local std::vector<const Unit*> met;
        return met;
    }
    std::array<uint64_t, 16> m_maybeMet{};
    std::vector<const Unit*>& m_met = Met();  // asked for once: a look-up by thread isn't free
};

static void TidyGuests(Unit& host, Meetings& meetings) {
    FetchListed(host.Hosted);
    std::erase_if(host.Hosted, [&](const HostedEntry& entry) {
        return !BelongsTo(entry.unit, host) || IsOperational(*entry.unit) || !meetings.IsFirst(*entry.unit);
    });
    for (const HostedEntry& entry : host.Hosted) TidyGuests(*entry.unit, meetings);
}

void TidyHostedLists(Unit& unit) {
    if (unit.LaunchedHosted.empty() && unit.Hosted.empty()) return;
    Meetings meetings;
    FetchListed(unit.LaunchedHosted);
    std::erase_if(unit.LaunchedHosted, [&](const UnitRefNode& node) {
        return !BelongsTo(node.unit, unit) || !IsOperational(*node.unit) || !meetings.IsFirst(*node.unit);
    });
    TidyGuests(unit, meetings);
}

void TidyLastAttacked(Unit& unit) {
    constexpr int64_t memory = 4000;
    int64_t now = GetCurrentWorld()->tick;
    FetchListed(unit.LastAttacked);
    std::erase_if(unit.LastAttacked, [&](const UnitRefNode& node) {
        return !node.unit || now - node.value >= memory || !IsOperational(*node.unit);
    });
}

void TidyBlockers(Unit& unit) {
    FetchListed(unit.PotentialBlockers);
    std::erase_if(unit.PotentialBlockers,
                  [](const UnitRefNode& node) { return !node.unit || !IsOperational(*node.unit); });
}
