#include "core/random.h"

#include <array>
#include <atomic>
#include <mutex>

#include "core/clock.h"
#include "core/files/file.h"

namespace {

std::mt19937 SimulationEngine;
thread_local std::mt19937* Current = nullptr;

std::mt19937& OwnEngine() {
    static std::atomic<uint32_t> threads;
    thread_local std::mt19937 engine = [] {
        std::seed_seq seed{static_cast<uint32_t>(SteadyClockNow()), threads.fetch_add(1), std::random_device()()};
        return std::mt19937(seed);
    }();
    return engine;
}

constexpr int RandomRows = 1024;
constexpr int RandomColumns = 10;
struct RandomRow {
    int32_t position = 0;
    std::array<int32_t, RandomColumns> values{};
};
static_assert(sizeof(RandomRow) == 44);
std::array<RandomRow, RandomRows> RandomTable;
bool RandomTableSeeded = false;

}  // namespace

std::mt19937& GetRandomEngine() { return Current ? *Current : OwnEngine(); }

uint32_t RandomUInt32() { return GetRandomEngine()(); }

float RandomUnitFloat() { return static_cast<float>(RandomUInt32() >> 8) * 0x1p-24f; }

int RandomBelow(int n) { return n < 1 ? 0 : static_cast<int>((static_cast<uint64_t>(RandomUInt32()) * n) >> 32); }

int RandomShort() { return static_cast<int>(RandomUInt32() >> 17); }

void SeedSimulationRandom(uint32_t seed) { SimulationEngine.seed(seed); }

SimulationRandomScope::SimulationRandomScope() : m_outer(Current) { Current = &SimulationEngine; }
SimulationRandomScope::~SimulationRandomScope() { Current = m_outer; }

void WriteRandomTable(FileStruct& file) {
    if (!RandomTableSeeded) {
        for (RandomRow& row : RandomTable)
            for (int32_t& value : row.values) value = static_cast<int32_t>(RandomUInt32() >> 1);
        RandomTableSeeded = true;
    }
    file.Write(RandomTable.data(), sizeof RandomTable);
}

void ReadRandomTable(FileStruct& file) {
    auto table = RandomTable;
    file.Read(table.data(), sizeof table);
    RandomTable = table;
    RandomTableSeeded = true;
}
