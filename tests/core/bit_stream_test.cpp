/*
 * Pins down the exact bytes that BitStream writes, then checks that values come back at each bit
 * offset and that a failed read leaves its target as it was. BitExchange is tried through one
 * Exchange function that writes or reads, depending on how the form was made. The CRC is held to
 * the standard check value for the digits 1 to 9, in one piece, in two parts and from a stream.
 */
#include "core/memory/bit_stream.h"

#include <cmath>
#include <numeric>
#include <vector>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "core/files/crc32.h"
#include "core/geometry/vector_math.h"
#include "core/text/pooled_string.h"

static std::vector<int> Bytes(const BitStream& stream) { return {stream.Data(), stream.Data() + stream.ByteCount()}; }

TEST(BitStream, HasOneFormToTheBit) {
    BitStream stream;
    stream.WriteBit(true);
    stream.WriteUInt16(0x1234);
    uint8_t five = 0x15;
    // Gives the low five bits of 0x15. The call below passes false and gives the high five of
    // 0xA8, so both write 10101.
    stream.WriteBits(&five, 5);
    uint8_t left = 0xA8;
    stream.WriteBits(&left, 5, false);
    // The 16 bits of the length start right at bit 27, so the 2 falls on bit 41 and makes the
    // 0x40. The text itself starts on a whole byte.
    stream.WriteString("Hi");
    // The bytes show z first, then y and x, each with its high byte in front: -4 is C0 80 00 00.
    stream.WriteVec3({1, 2, -4});
    // -1.5 thousandths become -2, not the -1 that cutting off would give.
    stream.WriteFloatMilli(-0.0015f);
    stream.WriteInt64(-2);
    // 1 00010010 00110100 10101 10101 | 0 length 2, up to the byte, then the text
    EXPECT_THAT(Bytes(stream), testing::ElementsAre(0x89, 0x1A, 0x56, 0xA0, 0x00, 0x40, 'H', 'i',       //
                                                    0xC0, 0x80, 0, 0, 0x40, 0, 0, 0, 0x3F, 0x80, 0, 0,  //
                                                    0xFF, 0xFF, 0xFF, 0xFE,                             //
                                                    0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFE));
}

TEST(BitStream, GivesBackWhatWasWrittenAtEveryOffset) {
    std::vector<uint8_t> block(1000);
    std::iota(block.begin(), block.end(), 7);
    for (int offset = 0; offset < 8; ++offset) {
        BitStream stream;
        for (int i = 0; i < offset; ++i) stream.WriteBit(i % 2);
        // Three bits short of the whole block, so only five bits of the last byte are written.
        // They are its low ones: the byte is 238, and 238 & 31 leaves 14.
        stream.WriteBits(block.data(), block.size() * 8 - 3);
        stream.WriteFloat(0.1f);
        stream.WriteRangedInt(-3, -5, 90);
        // One above the range, yet it has to come back whole and not be cut to 90.
        stream.WriteRangedInt(91, -5, 90);
        stream.WriteString(std::string(300, 'x'));
        stream.WriteVec3({1.5f, -2, 3e9f});

        BitStream copy = stream;
        BitStream reader(copy.Data(), copy.ByteCount());
        for (int i = 0; i < offset; ++i) EXPECT_EQ(reader.ReadBit(), i % 2 != 0);
        std::vector<uint8_t> read(block.size());
        EXPECT_TRUE(reader.ReadBits(read.data(), block.size() * 8 - 3));
        std::vector<uint8_t> expected = block;
        expected.back() &= 31;
        EXPECT_EQ(read, expected);
        float number = 0;
        int32_t inside = 0, outside = 0;
        PooledString text;
        Vec3 vector;
        EXPECT_TRUE(reader.ReadFloat(number) && reader.ReadRangedInt(inside, -5, 90) &&
                    reader.ReadRangedInt(outside, -5, 90) && reader.ReadString(text) && reader.ReadVec3(vector));
        EXPECT_EQ(number, 0.1f);
        EXPECT_EQ(inside, -3);
        EXPECT_EQ(outside, 91);
        EXPECT_EQ(text, std::string(300, 'x'));
        EXPECT_EQ(vector, (Vec3{1.5f, -2, 3e9f}));
        // Everything has been read, but Exhausted stays false: it tells of a read that failed, not
        // of having reached the end.
        EXPECT_FALSE(reader.Exhausted());
    }
}

TEST(BitStream, ShortOrHostileStreamsFailWithoutEffect) {
    const uint8_t bytes[] = {0xFF, 0xFF, 0xFF, 0xFF, 1};
    BitStream stream(bytes, sizeof bytes);
    int64_t large = 5;
    EXPECT_FALSE(stream.ReadInt64(large));
    EXPECT_EQ(large, 5);
    std::string text = "old";
    EXPECT_FALSE(stream.ReadString(text));  // claims 65535 bytes
    EXPECT_EQ(text, "old");
    // The failed string had already read its length, so the position must have been put back.
    EXPECT_EQ(stream.ReadPosition(), 0u);
    uint32_t count = 3;
    EXPECT_FALSE(stream.ReadCount(count, 8));  // claims four thousand million entries
    EXPECT_EQ(count, 3u);
    EXPECT_TRUE(stream.Exhausted());
    // Bit 39 is the last of the 40, the 1 that ends the final byte. Reading works again from
    // there, although the stream was exhausted.
    stream.SetReadPosition(39);
    EXPECT_TRUE(stream.ReadBit());
    EXPECT_FALSE(stream.ReadBit());
}

TEST(BitStream, NumbersAreFinite) {
    for (float number : {std::nanf(""), HUGE_VALF, -HUGE_VALF}) {
        BitStream stream;
        // The bad number stands in the middle, so a reader that stored each coordinate as it came
        // would leave a half-changed vector.
        stream.WriteVec3({1, number, 3});
        Vec3 read{4, 5, 6};
        EXPECT_FALSE(stream.ReadVec3(read));
        EXPECT_EQ(read, Vec3(4, 5, 6));
        EXPECT_TRUE(stream.Exhausted());
    }
}

namespace {

struct Order {
    int kind = 0;
    bool clear = false;
    Vec3 point;
    std::string note;
    std::vector<uint16_t> units;
};

// Serves both directions, so the fields can't get out of step between writing and reading. The
// order isn't const because reading fills it. An int sent as uint8_t comes back intact only from 0
// to 255.
void Exchange(BitExchange& form, Order& order) {
    form.As<uint8_t>(order.kind);
    form.Bit(order.clear);
    form(order.point);
    form(order.note);
    form.List(
        order.units, [](BitExchange& inner, uint16_t& unit) { inner(unit); }, 16);
}

}  // namespace

TEST(BitStream, OneDescriptionServesBothDirections) {
    Order order{7, true, {1, 2, 3}, "go", {10, 20, 30}};
    BitStream stream;
    BitExchange writer = BitExchange::Writer(stream);
    Exchange(writer, order);
    Order read;
    BitExchange reader = BitExchange::Reader(stream);
    Exchange(reader, read);
    EXPECT_FALSE(reader.Failed());
    // Reading has to use up exactly what was written.
    EXPECT_EQ(stream.BitsLeft(), 0u);
    EXPECT_EQ(std::tie(read.kind, read.clear, read.point, read.note, read.units),
              std::tie(order.kind, order.clear, order.point, order.note, order.units));

    // Without its last two bytes the stream no longer holds the whole list of units.
    BitStream cut(stream.Data(), stream.ByteCount() - 2);
    BitExchange cutReader = BitExchange::Reader(cut);
    Exchange(cutReader, read);
    EXPECT_TRUE(cutReader.Failed());
}

TEST(Crc32, IsTheStandardOne) {
    EXPECT_EQ(ComputeCrc32("123456789", 9), 0xCBF43926u);
    uint32_t crc = Crc32Start;
    UpdateCrc32("1234", 4, crc);
    UpdateCrc32("56789", 5, crc);
    // The running value still has to be inverted at the end, which ComputeCrc32 does by itself.
    EXPECT_EQ(~crc, 0xCBF43926u);
    BitStream stream;
    // An empty stream gives all ones, where the standard CRC of no data is 0, so this case has to
    // be kept apart.
    EXPECT_EQ(ComputeBitStreamCrc(stream), 0xFFFFFFFFu);
    stream.WriteAlignedBytes("123456789", 9);
    EXPECT_EQ(ComputeBitStreamCrc(stream), 0xCBF43926u);
}
