#include "net/packets.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "platform/identity.h"

namespace {

using namespace std::string_literals;
using testing::ElementsAre;

std::vector<std::string> Unpack(const std::string& packet, size_t largest = 1 << 20) {
    std::vector<std::string> messages;
    PacketReader reader(packet, largest);
    while (const auto message = reader.Next()) messages.emplace_back(*message);
    return messages;
}

TEST(Packets, OnlyLongBodiesThatShrinkAreDeflated) {
    const struct {
        std::string body;
        PacketType form;
    } cases[] = {{std::string(1200, 'a'), MessagePacket},
                 {std::string(1201, 'a'), DeflatedPacket},
                 {RandomBytes(1201), MessagePacket}};
    for (const auto& [body, form] : cases) {
        std::string packet = PackPacket(body, MessagePacket);
        EXPECT_EQ(packet[0], form);
        EXPECT_THAT(Unpack(packet), ElementsAre(body));
    }
    EXPECT_EQ(PackPacket(std::string(1201, 'a'), BatchPacket).substr(0, 6), "\x0d\xb1\x04\0\0\x0c"s);
}

TEST(Packets, ABatchOfOneIsAPlainPacketAndAFullOneTakesNoMore) {
    MessageBatch batch;
    batch.Add("\xa2x");
    EXPECT_EQ(batch.TakePacket(), "\x0a\xa2x");
    batch.Add("ab");
    batch.Add("c");
    EXPECT_EQ(batch.TakePacket(), "\x0c\x02\0ab\x01\0c"s);
    const std::string large(MessageBatch::Capacity - 3, 'x');
    EXPECT_TRUE(batch.Add(large));
    EXPECT_FALSE(batch.Add("no"));
    EXPECT_TRUE(batch.Add("y"));
    EXPECT_THAT(Unpack(batch.TakePacket()), ElementsAre(large, "y"));
}

TEST(Packets, DamagedOnesGiveOnlyWhatCameBeforeTheDamage) {
    for (const std::string& rest : {""s, "\x05"s, "\0\0\x01\0z"s, "\xff\xffz"s, "\x09\0short"s})
        EXPECT_THAT(Unpack("\x0c\x02\0ok"s + rest), ElementsAre("ok"));
    const std::string whole = PackPacket(std::string(5000, 'a'), MessagePacket);
    auto stating = [&](const std::string& length) { return std::string(whole).replace(1, 4, length); };
    for (const std::string& packet : {""s, "\x0b"s, "\x63text"s, whole.substr(0, 4), whole.substr(0, whole.size() - 1),
                                      stating("\x87\x13\0\0"s), stating("\x89\x13\0\0"s), stating("\xff\xff\xff\xff"s)})
        EXPECT_THAT(Unpack(packet), ElementsAre());
    EXPECT_THAT(Unpack(whole, 4999), ElementsAre());
}

}  // namespace
