/*
 * Measures how fast a bit stream writes and reads a block of one MiB, beside a plain memory copy,
 * and how fast a checksum runs over as much. The block goes through once from a byte boundary and
 * once three bits past it, so the cost of shifting shows as the difference between the two.
 */
#include "core/memory/bit_stream.h"

#include <cstring>
#include <vector>

#include <benchmark/benchmark.h>

#include "core/files/crc32.h"

// Aligned bytes pass at the speed of a memory copy; the others are measured beside it.

constexpr size_t Size = 1 << 20;

static void MemoryCopy(benchmark::State& state) {
    std::vector<uint8_t> from(Size, 1), to(Size);
    for (auto _ : state) {
        std::memcpy(to.data(), from.data(), Size);
        benchmark::ClobberMemory();
    }
    state.SetBytesProcessed(state.iterations() * Size);
}
BENCHMARK(MemoryCopy);

static void WriteBytes(benchmark::State& state) {
    std::vector<uint8_t> block(Size, 1);
    BitStream stream;
    for (auto _ : state) {
        stream.Clear();
        // With 3 the stream stands inside a byte, and the whole block has to be shifted.
        for (int i = 0; i < state.range(0); ++i) stream.WriteBit(true);
        stream.WriteBits(block.data(), Size * 8);
        benchmark::ClobberMemory();
    }
    state.SetBytesProcessed(state.iterations() * Size);
}
BENCHMARK(WriteBytes)->Arg(0)->Arg(3);

static void ReadBytes(benchmark::State& state) {
    // One byte more than is read: from bit 3 on, the last bits lie in the byte after the block.
    std::vector<uint8_t> block(Size + 1, 1), to(Size);
    BitStream stream(block.data(), block.size());
    for (auto _ : state) {
        stream.SetReadPosition(state.range(0));
        stream.ReadBits(to.data(), Size * 8);
        benchmark::ClobberMemory();
    }
    state.SetBytesProcessed(state.iterations() * Size);
}
BENCHMARK(ReadBytes)->Arg(0)->Arg(3);

static void WriteNumbers(benchmark::State& state) {
    BitStream stream;
    for (auto _ : state) {
        stream.Clear();
        // Four bytes a number, so these too add up to Size.
        for (uint32_t i = 0; i < Size / 4; ++i) stream.WriteUInt32(i);
        benchmark::ClobberMemory();
    }
    state.SetBytesProcessed(state.iterations() * Size);
}
BENCHMARK(WriteNumbers);

static void Checksum(benchmark::State& state) {
    std::vector<uint8_t> block(Size, 1);
    for (auto _ : state) benchmark::DoNotOptimize(ComputeCrc32(block.data(), Size));
    state.SetBytesProcessed(state.iterations() * Size);
}
BENCHMARK(Checksum);
