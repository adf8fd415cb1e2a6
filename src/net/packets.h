#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

// Messages travel in packets, whose first byte tells their form.
enum PacketType : uint8_t {
    HeartbeatPacket = 10,  // one message, the heartbeat
    MessagePacket = 11,    // one message
    BatchPacket = 12,      // messages, each behind its length of 16 bits
    DeflatedPacket = 13,   // the length of 32 bits and the type of a packet, then its body deflated
};

std::string PackPacket(std::string_view body, PacketType type);
// Hands over each message. A packet is dropped from where it is damaged, and whole when it unpacks to more than
// allowed.
void OnPacket(std::string_view packet, size_t largestBody, const std::function<void(std::string_view)>& dispatch);

// Small messages that go out as one packet.
class MessageBatch {
  public:
    static constexpr size_t Capacity = 32765;

    bool Add(std::string_view message);  // false when there is no room
    bool IsEmpty() const { return m_count == 0; }
    std::string TakePacket();

  private:
    std::string m_items;
    int m_count = 0;
};
PacketType PacketTypeOf(std::string_view message);
