/*
 * Computes CRC-32 checksums of memory, bit streams and files through zlib, in one go or carried on
 * from piece to piece.
 */
#include "core/files/crc32.h"

#include <algorithm>
#include <zlib.h>

#include "core/failure.h"
#include "core/files/file.h"
#include "core/memory/bit_stream.h"

void UpdateCrc32(const void* data, size_t size, uint32_t& crc) {
    // zlib keeps the complement of our running value, so it is flipped on the way in and out:
    // Crc32Start becomes 0, with which zlib begins.
    crc = ~static_cast<uint32_t>(crc32_z(~crc, static_cast<const Bytef*>(data), size));
}

uint32_t ComputeCrc32(const void* data, size_t size) {
    uint32_t crc = Crc32Start;
    UpdateCrc32(data, size, crc);
    return ~crc;
}

uint32_t ComputeBitStreamCrc(const BitStream& stream) {
    return stream.BitCount() ? ComputeCrc32(stream.Data(), stream.ByteCount()) : 0xFFFFFFFF;
}

void UpdateBitStreamCrc32(const BitStream& stream, uint32_t& crc) {
    UpdateCrc32(stream.Data(), stream.ByteCount(), crc);
}

void UpdateFileCrc32(const char* name, uint32_t& crc) {
    std::vector<uint8_t> bytes;
    if (!ReadWholeFile(name, bytes)) FatalError("File not found: %s\n", name);
    UpdateCrc32(bytes.data(), bytes.size(), crc);
}
