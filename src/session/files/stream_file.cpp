/*
 * Reads and writes the raw pieces of stream files: four-byte numbers, blocks of bytes and name
 * fields of fixed size. ReadFileBytes doesn't fetch the length that WriteFileStream puts first;
 * the caller reads it with ReadFileInt and hands it over.
 */
#include "session/files/stream_file.h"

#include <bit>

#include "core/files/file.h"
#include "core/memory/bit_stream.h"
#include "core/text/text.h"

// Numbers go to the file just as they lie in memory.
static_assert(std::endian::native == std::endian::little);

constexpr size_t PresetNameBytes = 64;

void WriteFileInt(FileStruct& file, int32_t value) { file.Write(&value, sizeof value); }

bool ReadFileInt(FileStruct& file, int32_t& value) { return file.ReadUpTo(&value, sizeof value) == sizeof value; }

void WriteFileStream(FileStruct& file, const BitStream& stream) {
    WriteFileInt(file, int32_t(stream.ByteCount()));
    file.Write(stream.Data(), stream.ByteCount());
}

bool ReadFileBytes(FileStruct& file, int32_t length, std::vector<uint8_t>& bytes) {
    // Checked before the resize, so a wrong length can't claim more memory than the file has bytes
    // left. A length of 0 fails too.
    if (length <= 0 || length > file.Size() - file.Tell()) return false;
    bytes.resize(size_t(length));
    return file.ReadUpTo(bytes.data(), bytes.size()) == bytes.size();
}

void WritePresetName(FileStruct& file, std::string_view name) {
    char field[PresetNameBytes] = {};
    CopyStringBounded(field, name);
    file.Write(field, sizeof field);
}

bool SkipPresetName(FileStruct& file) {
    char field[PresetNameBytes];
    return file.ReadUpTo(field, sizeof field) == sizeof field && field[0];
}
