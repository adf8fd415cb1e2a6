/*
 * Turns messages into packets and back. MessageBatch gathers small messages, and PackPacket puts
 * the type in front and deflates a large body if that saves bytes. On the other side PacketReader
 * opens the packet at the first Next and then gives out one message per call. Damaged input yields
 * no message instead of an error.
 */
#include "net/packets.h"

#include <utility>
#include <zlib.h>

#include "net/messages/kinds.h"

namespace {

constexpr size_t LargestPlainBody = 1200;
constexpr size_t ItemHeadBytes = 2, LengthBytes = 4, DeflatedHeadBytes = 1 + LengthBytes + 1;

// The lowest byte goes first: 1200 in two bytes becomes B0 04.
void AppendLittleEndian(std::string& bytes, size_t value, size_t width) {
    for (size_t i = 0; i < width; i++) bytes += static_cast<char>(value >> 8 * i);
}

size_t ReadLittleEndian(std::string_view bytes, size_t width) {
    size_t value = 0;
    // Without the cast to uint8_t a byte such as B0 could be negative and set all the higher bits.
    for (size_t i = 0; i < width; i++) value |= size_t{static_cast<uint8_t>(bytes[i])} << 8 * i;
    return value;
}

const Bytef* In(std::string_view bytes) { return reinterpret_cast<const Bytef*>(bytes.data()); }
Bytef* Out(std::string& bytes) { return reinterpret_cast<Bytef*>(bytes.data()); }

// Empty when it doesn't get shorter.
std::string Deflate(std::string_view body, PacketType type) {
    std::string packet(1, DeflatedPacket);
    AppendLittleEndian(packet, body.size(), LengthBytes);
    packet += static_cast<char>(type);
    // The room is chosen so that compress2 fails unless the packet is shorter than the body. A
    // body of 2000 bytes gets 1993, so with its head of 6 the packet has at most 1999, against
    // 2001 when plain.
    uLongf size = body.size() - DeflatedHeadBytes - 1;
    packet.resize(DeflatedHeadBytes + size);
    if (compress2(Out(packet) + DeflatedHeadBytes, &size, In(body), body.size(), Z_BEST_COMPRESSION) != Z_OK) return {};
    packet.resize(DeflatedHeadBytes + size);
    return packet;
}

// Empty for a damaged one. What claims to be larger than deflating can make it isn't even tried.
std::string Inflate(std::string_view deflated, size_t stated) {
    constexpr size_t MostGain = 1032;
    if (stated > MostGain * deflated.size()) return {};
    std::string body(stated, '\0');
    uLongf size = stated;
    // The size must match exactly, so a body that ends early is refused as well.
    const bool whole = uncompress(Out(body), &size, In(deflated), deflated.size()) == Z_OK && size == stated;
    return whole ? body : "";
}

}  // namespace

PacketType PacketTypeOf(std::string_view message) {
    return message.starts_with(static_cast<char>(ID_TICK_HEARTBEAT)) ? HeartbeatPacket : MessagePacket;
}

std::string PackPacket(std::string_view body, PacketType type) {
    // A body of 1200 bytes still goes plain; from 1201 on deflating is tried.
    std::string packet = body.size() > LargestPlainBody ? Deflate(body, type) : "";
    return packet.empty() ? std::string(1, type).append(body) : packet;
}

void PacketReader::Open() {
    m_isOpen = true;
    if (m_bytes.empty()) return;
    m_type = static_cast<uint8_t>(m_bytes[0]);
    m_place = 1;
    if (m_type != DeflatedPacket) return;
    m_place = 0;
    // Leaves m_bytes empty, so that each early return below gives a packet without messages.
    const std::string packet = std::exchange(m_bytes, {});
    if (packet.size() <= DeflatedHeadBytes) return;
    const size_t stated = ReadLittleEndian(std::string_view(packet).substr(1), LengthBytes);
    // Should this type be DeflatedPacket again, Next gives nothing: packets are unpacked only
    // once.
    m_type = static_cast<uint8_t>(packet[DeflatedHeadBytes - 1]);
    if (stated <= m_largestBody) m_bytes = Inflate(std::string_view(packet).substr(DeflatedHeadBytes), stated);
}

std::optional<std::string_view> PacketReader::Next() {
    if (!m_isOpen) Open();
    const std::string_view rest = std::string_view(m_bytes).substr(m_place);
    // The place goes to the end first, so whatever fails below also ends the packet. Only a good
    // item of a batch moves it back.
    m_place = m_bytes.size();
    if (m_type == HeartbeatPacket || m_type == MessagePacket) return rest.empty() ? std::nullopt : std::optional(rest);
    if (m_type != BatchPacket || rest.size() < ItemHeadBytes) return std::nullopt;
    // Read as signed, lengths from 32768 on turn negative and fail the next check.
    const auto length = static_cast<int16_t>(ReadLittleEndian(rest, ItemHeadBytes));
    if (length < 1 || static_cast<size_t>(length) > rest.size() - ItemHeadBytes) return std::nullopt;
    // With items of 3 and 5 bytes in a plain batch, m_bytes has 13 bytes and rest 12. 7 remain
    // after the first item, so the place becomes 6, where the second length begins.
    m_place -= rest.size() - ItemHeadBytes - static_cast<size_t>(length);
    return rest.substr(ItemHeadBytes, length);
}

bool MessageBatch::Add(std::string_view message) {
    // The two bytes of the new length aren't counted, so the items can reach 32767 bytes, and each
    // length still fits into 16 signed bits.
    if (m_items.size() + message.size() > Capacity) return false;
    AppendLittleEndian(m_items, message.size(), ItemHeadBytes);
    m_items += message;
    m_count++;
    return true;
}

// The batch must not be empty, or substr throws. A single message goes without its length, under
// its own packet type.
std::string MessageBatch::TakePacket() {
    std::string_view only = std::string_view(m_items).substr(ItemHeadBytes);
    std::string packet = m_count == 1 ? PackPacket(only, PacketTypeOf(only)) : PackPacket(m_items, BatchPacket);
    m_items.clear();
    m_count = 0;
    return packet;
}
