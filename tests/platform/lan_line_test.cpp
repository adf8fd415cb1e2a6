#include "platform/lan_line.h"

#include <random>

#include <gtest/gtest.h>

#include "own_loopback.h"
#include "platform/identity.h"

namespace {

constexpr size_t Largest = 1 << 17;

class Line : public testing::Test {
  protected:
    Line() {
        anna.Begin(1, "secret", SecureDatagrams::IsCalled);
        ben.Begin(1, "secret", SecureDatagrams::Calls);
    }
    static std::string TakeDatagram(LanLine& from) {
        std::string datagram;
        EXPECT_TRUE(Eventually([&] { return !(datagram = from.TakeDatagram()).empty(); }));
        return datagram;
    }

    LanLine anna, ben;
};

// Loses, doubles and mixes what it carries, and now and then everything for a while.
class BadWay {
  public:
    void Carry(LanLine& from, LanLine& to) {
        for (std::string datagram; !(datagram = from.TakeDatagram()).empty();) {
            const int fate = m_dice() % 10;
            if (fate < 3 || m_count++ % 1000 > 800) continue;
            m_carried.push_back(datagram);
            if (fate < 5) m_carried.push_back(datagram);
        }
        std::ranges::shuffle(m_carried, m_dice);
        for (const std::string& datagram : m_carried) to.Receive(datagram);
        m_carried.clear();
    }

  private:
    std::minstd_rand m_dice;
    int m_count = 0;
    std::vector<std::string> m_carried;
};

TEST_F(Line, EverythingArrivesOnceAndInOrderOverABadWay) {
    std::vector<std::string> messages{"", RandomBytes(Largest), std::string(Largest, 'a')};
    for (int i = 0; i < 2000; i++) messages.push_back(std::to_string(i));
    for (const std::string& message : messages) {
        anna.Add(1, message);
        ben.Add(2, message);
    }
    BadWay there, back;
    size_t annas = 0, bens = 0;
    auto take = [&](LanLine& line, size_t& count, char kind) {
        while (const std::optional<LanFrame> message = line.TakeMessage(Largest)) {
            EXPECT_EQ(message->kind, kind);
            EXPECT_TRUE(count < messages.size() && message->body == messages[count]) << count;
            count++;
        }
    };
    EXPECT_TRUE(Eventually([&] {
        there.Carry(anna, ben);
        back.Carry(ben, anna);
        take(ben, bens, 1);
        take(anna, annas, 2);
        return !anna.WaitingBytes() && !ben.WaitingBytes();
    }));
    EXPECT_EQ(annas, messages.size());
    EXPECT_EQ(bens, messages.size());
    EXPECT_FALSE(anna.IsDamaged() || ben.IsDamaged());
}

TEST_F(Line, WhatOthersSendChangesNothing) {
    anna.Add(1, "hello");
    const std::string datagram = TakeDatagram(anna);
    for (size_t i = 0; i < datagram.size(); i++) {
        std::string forged = datagram;
        forged[i] ^= 1;
        EXPECT_EQ(ben.Receive(forged), LanLine::Stranger) << i;
        EXPECT_EQ(ben.Receive(datagram.substr(0, i)), LanLine::Stranger) << i;
    }
    EXPECT_EQ(anna.Receive(datagram), LanLine::Stranger) << "sent back to her";
    LanLine stranger;
    stranger.Begin(1, "another secret", SecureDatagrams::Calls);
    EXPECT_EQ(anna.Receive(TakeDatagram(stranger)), LanLine::Stranger);
    EXPECT_FALSE(ben.TakeMessage(Largest));

    EXPECT_EQ(ben.Receive(datagram), LanLine::OtherEndNow);
    EXPECT_EQ(ben.Receive(datagram), LanLine::OtherEnd) << "a copy";
    EXPECT_EQ(ben.TakeMessage(Largest).value_or(LanFrame()).body, "hello");
    EXPECT_FALSE(ben.TakeMessage(Largest));
}

TEST_F(Line, NonsenseUnderTheRightSecretIsNoticed) {
    auto number = [](uint64_t value, size_t width) {
        std::string bytes;
        AppendNumber(bytes, value, width);
        return bytes;
    };
    const std::string head(12, '\0'), none = number(0, 8), early(32, '\0');
    const std::string nonsense[] = {
        "",
        head + number(1, 8) + early,                                 // has got what was never sent
        head + none + early + none + number(0, 2),                   // an empty piece
        head + none + early + number(256, 8) + number(1, 2) + "a",   // too far ahead
        head + none + early + none + number(3, 2) + "\xff\xff\xff",  // compressed by nobody
    };
    for (const std::string& content : nonsense) {
        LanLine line;
        line.Begin(1, "secret", SecureDatagrams::IsCalled);
        line.Receive(SecureDatagrams("secret", SecureDatagrams::Calls).Close(content));
        EXPECT_TRUE(line.IsDamaged()) << content.size();
    }
    anna.Add(1, std::string(Largest + 1, 'a'));
    EXPECT_TRUE(Eventually([&] {
        ben.Receive(anna.TakeDatagram());
        anna.Receive(ben.TakeDatagram());
        ben.TakeMessage(Largest);
        return ben.IsDamaged();
    }));
}

}  // namespace
