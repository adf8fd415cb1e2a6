#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

#include "core/memory/player_set.h"

struct Vec3;
class PooledString;

constexpr bool IsHostNetworkByteOrder() { return __BYTE_ORDER__ == __ORDER_BIG_ENDIAN__; }

// The packed bits of messages, snapshots and replays. Bits go most significant first; numbers most significant byte
// first. A read that finds too few bits, or a number that isn't finite, gives false, leaves its target alone and marks
// the stream as exhausted.
class BitStream {
  public:
    BitStream() = default;
    // Reads bytes that belong to somebody else; they must outlive the stream.
    BitStream(const void* data, size_t bytes);
    BitStream(const BitStream& other);
    BitStream& operator=(const BitStream& other);
    ~BitStream();

    void WriteBits(const void* data, size_t bits, bool rightAligned = true);
    void WriteZeroBit() { WriteBit(false); }
    void WriteBit(bool bit);
    void WriteByte(uint8_t value);
    void WriteUInt16(uint16_t value);
    void WriteUInt32(uint32_t value);
    void WriteInt64(int64_t value);
    void WriteFloat(float value);
    void WriteFloatMilli(float value);  // thousandths, rounded half away from zero
    void WriteVec3(const Vec3& value);  // z, y, x
    // A 16-bit length, then the bytes from the next whole byte on. Longer texts are cut.
    void WriteString(std::string_view text);
    void WriteString(const char* text) { WriteString(text ? std::string_view(text) : std::string_view()); }
    void WriteAlignedBytes(const void* data, size_t bytes);
    void AlignWrite();
    // A number in as few bits as its range needs; one from outside the range costs a full number.
    void WriteRangedInt(int32_t value, int32_t minimum, int32_t maximum);

    bool ReadBits(void* data, size_t bits, bool rightAligned = true);
    bool ReadBit(bool& bit);
    bool ReadBit();  // false past the end
    bool ReadByte(uint8_t& value);
    bool ReadUInt16(uint16_t& value);
    bool ReadUInt32(uint32_t& value);
    bool ReadInt32(int32_t& value);
    bool ReadInt64(int64_t& value);
    bool ReadFloat(float& value);
    bool ReadVec3(Vec3& value);
    bool ReadString(std::string& text);
    bool ReadString(PooledString& text);
    bool ReadAlignedBytes(void* data, size_t bytes);
    void AlignRead();
    bool ReadRangedInt(int32_t& value, int32_t minimum, int32_t maximum);
    // A 32-bit count of things that take at least so many bits each: false when the stream can't hold them.
    bool ReadCount(uint32_t& count, size_t bitsEach = 1);

    size_t BitCount() const { return m_bits; }
    size_t ByteCount() const { return (m_bits + 7) / 8; }
    const uint8_t* Data() const { return m_data; }
    size_t ReadPosition() const { return m_read; }
    void SetReadPosition(size_t bit) { m_read = bit < m_bits ? bit : m_bits; }
    size_t BitsLeft() const { return m_bits - m_read; }
    bool Exhausted() const { return m_exhausted; }  // some read failed
    void Fail() { m_exhausted = true; }             // what was read makes no sense
    void Clear();                                   // empty again; keeps its room

    void EnsureBits(size_t bits);  // room for so many more

  private:
    static constexpr size_t InlineBytes = 256;
    bool Has(size_t bits);
    const char* TakeString(size_t& length);  // null when it isn't there whole

    uint8_t* m_data = m_inline;
    size_t m_bits = 0;
    size_t m_allocated = InlineBytes * 8;
    size_t m_read = 0;
    bool m_owned = true;
    bool m_exhausted = false;
    uint8_t m_inline[InlineBytes];
};

// Writes a record's fields or reads them, so that one function over the fields tells its form in both directions:
//     void Exchange(BitExchange& form, Order& order) { form(order.kind); form(order.point); form.Bit(order.clear); }
class BitExchange {
  public:
    static BitExchange Writer(BitStream& stream) { return {stream, true}; }
    static BitExchange Reader(BitStream& stream) { return {stream, false}; }

    bool Writing() const { return m_writing; }
    bool Failed() const { return !m_writing && m_stream.Exhausted(); }
    BitStream& Stream() { return m_stream; }

    void operator()(uint8_t& v) { m_writing ? m_stream.WriteByte(v) : void(m_stream.ReadByte(v)); }
    void operator()(uint16_t& v) { m_writing ? m_stream.WriteUInt16(v) : void(m_stream.ReadUInt16(v)); }
    void operator()(uint32_t& v) { m_writing ? m_stream.WriteUInt32(v) : void(m_stream.ReadUInt32(v)); }
    void operator()(int32_t& v) { m_writing ? m_stream.WriteUInt32(v) : void(m_stream.ReadInt32(v)); }
    void operator()(int64_t& v) { m_writing ? m_stream.WriteInt64(v) : void(m_stream.ReadInt64(v)); }
    void operator()(float& v) { m_writing ? m_stream.WriteFloat(v) : void(m_stream.ReadFloat(v)); }
    void operator()(Vec3& v) { m_writing ? m_stream.WriteVec3(v) : void(m_stream.ReadVec3(v)); }
    void operator()(std::string& v) { m_writing ? m_stream.WriteString(v) : void(m_stream.ReadString(v)); }
    void operator()(PooledString& v);
    template <class Number>
    void operator()(PlayerBits<Number>& v) {
        (*this)(v.bits);
    }
    void Bit(bool& v) { m_writing ? m_stream.WriteBit(v) : void(m_stream.ReadBit(v)); }
    // Any number or enumeration in the width of Wire.
    template <class Wire, class T>
    void As(T& v) {
        Wire wire = static_cast<Wire>(v);
        (*this)(wire);
        v = static_cast<T>(wire);
    }
    // A vector with its 32-bit count, each element through exchange(form, element).
    template <class Vector, class Exchange>
    void List(Vector& items, Exchange&& exchange, size_t bitsEach = 1) {
        uint32_t count = static_cast<uint32_t>(items.size());
        if (m_writing) {
            m_stream.WriteUInt32(count);
        } else {
            items.clear();
            if (!m_stream.ReadCount(count, bitsEach)) return;
            items.resize(count);
        }
        for (auto& item : items) {
            if (Failed()) break;
            exchange(*this, item);
        }
    }

  private:
    BitExchange(BitStream& stream, bool writing) : m_stream(stream), m_writing(writing) {}
    BitStream& m_stream;
    bool m_writing;
};
