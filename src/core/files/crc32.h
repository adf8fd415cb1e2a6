#pragma once

#include <cstddef>
#include <cstdint>

class BitStream;

// The CRC-32 of IEEE 802.3. A running checksum starts at Crc32Start and is complemented when finished.
constexpr uint32_t Crc32Start = 0xFFFFFFFF;
void UpdateCrc32(const void* data, size_t size, uint32_t& crc);
uint32_t ComputeCrc32(const void* data, size_t size);

// The same over the used bytes of a bit stream. An empty stream gives 0xFFFFFFFF.
uint32_t ComputeBitStreamCrc(const BitStream& stream);
void UpdateBitStreamCrc32(const BitStream& stream, uint32_t& crc);

// All bytes of a file; a missing one is a fatal error.
void UpdateFileCrc32(const char* name, uint32_t& crc);
