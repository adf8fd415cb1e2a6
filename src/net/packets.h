#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

// Messages travel in packets, whose first byte tells their form.
enum PacketType : uint8_t {
    HeartbeatPacket = 10,  // one message, the heartbeat
    MessagePacket = 11,    // one message
    BatchPacket = 12,      // messages, each behind its length of 16 bits
    DeflatedPacket = 13,   // the length of 32 bits and the type of a packet, then its body deflated
};

std::string PackPacket(std::string_view body, PacketType type);

// The messages of a packet, which is unpacked for the first of them. It ends where it is damaged, and is empty when it
// unpacks to more than allowed.
class PacketReader {
  public:
    PacketReader(std::string packet, size_t largestBody) : m_bytes(std::move(packet)), m_largestBody(largestBody) {}

    std::optional<std::string_view> Next();  // it lasts until the reader changes
    size_t PacketSize() const { return m_packetSize; }

  private:
    void Open();

    std::string m_bytes;  // the packet, then its body
    size_t m_largestBody, m_packetSize = m_bytes.size();
    size_t m_place = 0;  // of the next message in the body
    uint8_t m_type = 0;
    bool m_isOpen = false;
};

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
