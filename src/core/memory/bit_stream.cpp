/*
 * Packs numbers, texts and vectors into a row of bits and takes them out again in the same order.
 * Writes go to the end, at m_bits, after EnsureBits has made room; reads start at m_read, which
 * stays at or below m_bits, once Has has found enough bits left. Whole numbers and floats pass
 * through WriteBits and ReadBits in network byte order. No types are stored, so a reader must call
 * the matching methods in the writer's order, alignment included. Running out of bits sets
 * m_exhausted, which later reads don't take back.
 */
#include "core/memory/bit_stream.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <limits>

#include "core/geometry/vector_math.h"
#include "core/memory/pool.h"
#include "core/text/pooled_string.h"

// Bits beyond the last one, in its byte, are always 0: whatever begins a byte sets all of it.

BitStream::BitStream(const void* data, size_t bytes)
    : m_data(static_cast<uint8_t*>(const_cast<void*>(data))),
      m_bits(bytes * 8),
      m_allocated(bytes * 8),
      m_owned(false) {}

// The member defaults have already made an empty stream on m_inline, the state from which the
// assignment can start.
BitStream::BitStream(const BitStream& other) { *this = other; }

// The copy owns its bytes even where the other stream borrows them, and takes over the read
// position and the exhausted mark.
BitStream& BitStream::operator=(const BitStream& other) {
    if (this == &other) return *this;
    if (!m_owned) {
        m_data = m_inline;
        m_allocated = InlineBytes * 8;
        m_owned = true;
    }
    // With m_bits back at 0, EnsureBits counts the other stream's size alone.
    Clear();
    EnsureBits(other.m_bits);
    std::memcpy(m_data, other.m_data, other.ByteCount());
    m_bits = other.m_bits;
    m_read = other.m_read;
    m_exhausted = other.m_exhausted;
    return *this;
}

BitStream::~BitStream() {
    if (m_owned && m_data != m_inline) std::free(m_data);
}

void BitStream::Clear() {
    m_bits = 0;
    m_read = 0;
    m_exhausted = false;
}

// A borrowed buffer counts as full whatever its size, so the first write moves its bytes to the
// heap and leaves the lender's memory unchanged. Growth by example: 2040 bits used and 16 more
// need 257 bytes, one beyond the inline ones, and 514 are allocated.
void BitStream::EnsureBits(size_t bits) {
    size_t needed = m_bits + bits;
    if (needed <= m_allocated && m_owned) return;
    // Twice what is needed, so that a long row of writes copies each byte but a few times.
    size_t bytes = std::max((needed + 7) / 8 * 2, InlineBytes);
    auto* data =
        static_cast<uint8_t*>(m_owned && m_data != m_inline ? std::realloc(m_data, bytes) : std::malloc(bytes));
    if (!data) {
        AllocZeroed(std::numeric_limits<ptrdiff_t>::max());  // ends with the report that the heap is exhausted
        return;
    }
    // Heap bytes were carried over by realloc; inline and borrowed ones have to be copied here.
    if (!m_owned || m_data == m_inline) std::memcpy(data, m_data, ByteCount());
    m_data = data;
    m_allocated = bytes * 8;
    m_owned = true;
}

void BitStream::WriteBit(bool bit) {
    EnsureBits(1);
    // With 10 bits written the next one is the third of byte 1: 0x80 >> 2 = 0x20.
    uint8_t mask = 0x80 >> (m_bits & 7);
    if ((m_bits & 7) == 0)
        m_data[m_bits >> 3] = bit ? mask : 0;
    else if (bit)
        m_data[m_bits >> 3] |= mask;
    ++m_bits;
}

// Whole bytes go first, then the last 1 to 7 bits. With rightAligned these are the low bits of the
// last source byte, otherwise its high bits.
void BitStream::WriteBits(const void* data, size_t bits, bool rightAligned) {
    EnsureBits(bits);
    const auto* source = static_cast<const uint8_t*>(data);
    size_t bytes = bits / 8;
    unsigned offset = m_bits & 7;
    uint8_t* target = m_data + (m_bits >> 3);
    if (offset == 0) {
        std::memcpy(target, source, bytes);
    } else {
        // Holds the bits that wait for the rest of their byte: at offset 3 each target byte takes
        // 3 old bits and 5 new ones, and the other 3 wait.
        uint8_t pending = target[0];
        for (size_t i = 0; i < bytes; ++i) {
            target[i] = pending | source[i] >> offset;
            pending = static_cast<uint8_t>(source[i] << (8 - offset));
        }
        target[bytes] = pending;
    }
    m_bits += bytes * 8;
    unsigned rest = bits & 7;
    if (rest == 0) return;
    // Moves the remaining bits to the top of the byte and clears the others, which keeps unused
    // bits 0. Three right-aligned bits 0x05 become 0xA0.
    uint8_t last = rightAligned ? source[bytes] << (8 - rest) : source[bytes] & (0xFF00 >> rest);
    target += bytes;
    if (offset == 0)
        target[0] = last;
    else
        target[0] |= last >> offset;
    // At offset 6 with 5 bits left, 2 fit into this byte and 3 begin the next.
    if (offset + rest > 8) target[1] = static_cast<uint8_t>(last << (8 - offset));
    m_bits += rest;
}

// Subtracting can't wrap, since m_read never passes m_bits; adding bits to m_read could.
bool BitStream::Has(size_t bits) {
    if (bits <= m_bits - m_read) return true;
    m_exhausted = true;
    return false;
}

// The mirror of WriteBits. It checks the whole length first, so a failure neither moves the
// position nor touches the target.
bool BitStream::ReadBits(void* data, size_t bits, bool rightAligned) {
    if (!Has(bits)) return false;
    auto* target = static_cast<uint8_t*>(data);
    size_t bytes = bits / 8;
    unsigned offset = m_read & 7;
    const uint8_t* source = m_data + (m_read >> 3);
    if (offset == 0) {
        std::memcpy(target, source, bytes);
    } else {
        for (size_t i = 0; i < bytes; ++i)
            target[i] = static_cast<uint8_t>(source[i] << offset | source[i + 1] >> (8 - offset));
    }
    if (unsigned rest = bits & 7) {
        source += bytes;
        unsigned last = source[0] << offset;
        // The next byte is looked at only when the bits reach into it; it might lie beyond the
        // buffer otherwise.
        if (offset + rest > 8) last |= source[1] >> (8 - offset);
        last &= 0xFF & 0xFF00 >> rest;
        target[bytes] = static_cast<uint8_t>(rightAligned ? last >> (8 - rest) : last);
    }
    m_read += bits;
    return true;
}

namespace {

// Serves both directions, because swapping the bytes twice restores them.
template <class T>
T NetworkOrder(T value) {
    if constexpr (IsHostNetworkByteOrder() || sizeof(T) == 1) return value;
    if constexpr (sizeof(T) == 2) return __builtin_bswap16(value);
    if constexpr (sizeof(T) == 4) return __builtin_bswap32(value);
    if constexpr (sizeof(T) == 8) return __builtin_bswap64(value);
}

template <class T>
void WriteNumber(BitStream& stream, T value) {
    value = NetworkOrder(value);
    stream.WriteBits(&value, sizeof value * 8);
}

template <class T>
bool ReadNumber(BitStream& stream, T& value) {
    T read;
    if (!stream.ReadBits(&read, sizeof read * 8)) return false;
    value = NetworkOrder(read);
    return true;
}

}  // namespace

void BitStream::WriteByte(uint8_t value) { WriteNumber(*this, value); }
void BitStream::WriteUInt16(uint16_t value) { WriteNumber(*this, value); }
void BitStream::WriteUInt32(uint32_t value) { WriteNumber(*this, value); }
void BitStream::WriteInt64(int64_t value) { WriteNumber(*this, static_cast<uint64_t>(value)); }
void BitStream::WriteFloat(float value) { WriteNumber(*this, std::bit_cast<uint32_t>(value)); }

void BitStream::WriteFloatMilli(float value) {
    double thousandths = std::round(static_cast<double>(value * 1000));
    constexpr double Limit = std::numeric_limits<int32_t>::max();
    // NaN is caught separately because clamp lets it through, and converting a double that doesn't
    // fit an int32_t is undefined. Infinities end at plus or minus 2147483647.
    int32_t whole = std::isnan(thousandths) ? 0 : static_cast<int32_t>(std::clamp(thousandths, -Limit, Limit));
    WriteUInt32(static_cast<uint32_t>(whole));
}

void BitStream::WriteVec3(const Vec3& value) {
    WriteFloat(value.z);
    WriteFloat(value.y);
    WriteFloat(value.x);
}

void BitStream::WriteString(std::string_view text) {
    text = text.substr(0, std::numeric_limits<uint16_t>::max());
    WriteUInt16(static_cast<uint16_t>(text.size()));
    WriteAlignedBytes(text.data(), text.size());
}

void BitStream::WriteAlignedBytes(const void* data, size_t bytes) {
    AlignWrite();
    EnsureBits(bytes * 8);
    // An empty text may come with a null pointer, which memcpy must not get. The alignment has
    // happened even then, as the reader expects.
    if (bytes) std::memcpy(m_data + (m_bits >> 3), data, bytes);
    m_bits += bytes * 8;
}

// From 13 bits to 16, for example. No room is needed, since the byte has already been begun, and
// the skipped bits are 0.
void BitStream::AlignWrite() { m_bits = (m_bits + 7) & ~size_t{7}; }

// One bit tells whether the value lies outside; inside, its distance from the minimum follows. For
// 7 in 0 to 10 that is 0, then 0111, five bits in all. If both limits are equal, the first bit is
// enough.
void BitStream::WriteRangedInt(int32_t value, int32_t minimum, int32_t maximum) {
    bool outside = value < minimum || value > maximum;
    WriteBit(outside);
    if (outside) return WriteUInt32(static_cast<uint32_t>(value));
    // Unsigned, because the distance between two int32_t can exceed what an int32_t holds.
    uint32_t offset = static_cast<uint32_t>(value) - static_cast<uint32_t>(minimum);
    for (int bit = std::bit_width(static_cast<uint32_t>(maximum) - static_cast<uint32_t>(minimum)); bit-- > 0;)
        WriteBit(offset >> bit & 1);
}

bool BitStream::ReadBit(bool& bit) {
    if (!Has(1)) return false;
    bit = m_data[m_read >> 3] & 0x80 >> (m_read & 7);
    ++m_read;
    return true;
}

bool BitStream::ReadBit() {
    bool bit = false;
    ReadBit(bit);
    return bit;
}

bool BitStream::ReadByte(uint8_t& value) { return ReadNumber(*this, value); }
bool BitStream::ReadUInt16(uint16_t& value) { return ReadNumber(*this, value); }
bool BitStream::ReadUInt32(uint32_t& value) { return ReadNumber(*this, value); }

bool BitStream::ReadInt32(int32_t& value) {
    uint32_t read;
    if (!ReadUInt32(read)) return false;
    value = static_cast<int32_t>(read);
    return true;
}

bool BitStream::ReadInt64(int64_t& value) {
    uint64_t read;
    if (!ReadNumber(*this, read)) return false;
    value = static_cast<int64_t>(read);
    return true;
}

bool BitStream::ReadFloat(float& value) {
    uint32_t read;
    if (!ReadUInt32(read)) return false;
    const float number = std::bit_cast<float>(read);
    // The position has already moved past the 32 bits here; only the target keeps its old value.
    if (!std::isfinite(number)) {
        Fail();
        return false;
    }
    value = number;
    return true;
}

bool BitStream::ReadVec3(Vec3& value) {
    Vec3 read;
    // Asking for all 96 bits at once keeps a short stream from being read in part.
    if (!Has(96) || !ReadFloat(read.z) || !ReadFloat(read.y) || !ReadFloat(read.x)) return false;
    value = read;
    return true;
}

// The result points into the stream's own buffer, has no closing zero and lasts only as long as
// that buffer. An empty text gives a pointer too, so null means failure alone.
const char* BitStream::TakeString(size_t& length) {
    size_t before = m_read;
    uint16_t bytes;
    if (!ReadUInt16(bytes)) return nullptr;
    AlignRead();
    if (!Has(bytes * size_t{8})) {
        // Back to before the length, as if nothing had been read.
        m_read = before;
        return nullptr;
    }
    const char* text = reinterpret_cast<const char*>(m_data) + m_read / 8;
    m_read += bytes * size_t{8};
    length = bytes;
    return text;
}

bool BitStream::ReadString(std::string& text) {
    size_t length;
    const char* bytes = TakeString(length);
    if (bytes) text.assign(bytes, length);
    return bytes;
}

bool BitStream::ReadString(PooledString& text) {
    size_t length;
    const char* bytes = TakeString(length);
    // The text ends at its first zero byte, unlike in a std::string, which receives the full
    // length.
    if (bytes) text.DuplicateText(std::string_view(bytes, strnlen(bytes, length)));
    return bytes;
}

bool BitStream::ReadAlignedBytes(void* data, size_t bytes) {
    size_t before = m_read;
    AlignRead();
    if (ReadBits(data, bytes * 8)) return true;
    m_read = before;
    return false;
}

// Stops at the last bit, so that m_read can't pass m_bits when the final byte is incomplete.
void BitStream::AlignRead() { m_read = std::min((m_read + 7) & ~size_t{7}, m_bits); }

bool BitStream::ReadRangedInt(int32_t& value, int32_t minimum, int32_t maximum) {
    bool outside;
    if (!ReadBit(outside)) return false;
    if (outside) return ReadInt32(value);
    uint32_t range = static_cast<uint32_t>(maximum) - static_cast<uint32_t>(minimum);
    int width = std::bit_width(range);
    if (!Has(width)) return false;
    uint32_t offset = 0;
    while (width-- > 0) offset = offset << 1 | static_cast<uint32_t>(ReadBit());
    // Four bits for 0 to 10 can also hold 11 to 15, which WriteRangedInt doesn't produce.
    if (offset > range) return false;
    value = static_cast<int32_t>(static_cast<uint32_t>(minimum) + offset);
    return true;
}

bool BitStream::ReadCount(uint32_t& count, size_t bitsEach) {
    uint32_t read;
    if (!ReadUInt32(read)) return false;
    // Keeps a bad count from making the caller reserve far too much: with 100 bits left and 32 for
    // each item, 3 is the highest count accepted. A bitsEach of 0 counts as 1.
    if (read > BitsLeft() / std::max<size_t>(bitsEach, 1)) {
        m_exhausted = true;
        return false;
    }
    count = read;
    return true;
}

void BitExchange::operator()(PooledString& v) {
    m_writing ? m_stream.WriteString(v.View()) : void(m_stream.ReadString(v));
}
