#include "net/packets.h"

#include <utility>
#include <zlib.h>

#include "net/messages/kinds.h"

namespace {

constexpr size_t LargestPlainBody = 1200;
constexpr size_t ItemHeadBytes = 2, LengthBytes = 4, DeflatedHeadBytes = 1 + LengthBytes + 1;

void AppendLittleEndian(std::string& bytes, size_t value, size_t width) {
    for (size_t i = 0; i < width; i++) bytes += static_cast<char>(value >> 8 * i);
}

size_t ReadLittleEndian(std::string_view bytes, size_t width) {
    size_t value = 0;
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
    uLongf size = body.size() - DeflatedHeadBytes - 1;
    packet.resize(DeflatedHeadBytes + size);
    if (compress2(Out(packet) + DeflatedHeadBytes, &size, In(body), body.size(), Z_BEST_COMPRESSION) != Z_OK) return {};
    packet.resize(DeflatedHeadBytes + size);
    return packet;
}

void UnpackBody(uint8_t type, std::string_view body, const std::function<void(std::string_view)>& dispatch) {
    if ((type == HeartbeatPacket || type == MessagePacket) && !body.empty()) dispatch(body);
    while (type == BatchPacket && body.size() >= ItemHeadBytes) {
        auto length = static_cast<int16_t>(ReadLittleEndian(body, ItemHeadBytes));
        body.remove_prefix(ItemHeadBytes);
        if (length < 1 || static_cast<size_t>(length) > body.size()) return;
        dispatch(body.substr(0, length));
        body.remove_prefix(length);
    }
}

}  // namespace

PacketType PacketTypeOf(std::string_view message) {
    return message.starts_with(static_cast<char>(ID_TICK_HEARTBEAT)) ? HeartbeatPacket : MessagePacket;
}

std::string PackPacket(std::string_view body, PacketType type) {
    std::string packet = body.size() > LargestPlainBody ? Deflate(body, type) : "";
    return packet.empty() ? std::string(1, type).append(body) : packet;
}

void OnPacket(std::string_view packet, size_t largestBody, const std::function<void(std::string_view)>& dispatch) {
    if (packet.empty()) return;
    if (packet[0] != DeflatedPacket) return UnpackBody(packet[0], packet.substr(1), dispatch);
    if (packet.size() <= DeflatedHeadBytes) return;
    size_t stated = ReadLittleEndian(packet.substr(1), LengthBytes);
    if (stated == 0 || stated > largestBody) return;
    std::string body(stated, '\0');
    std::string_view deflated = packet.substr(DeflatedHeadBytes);
    uLongf size = stated;
    if (uncompress(Out(body), &size, In(deflated), deflated.size()) == Z_OK && size == stated)
        UnpackBody(packet[DeflatedHeadBytes - 1], body, dispatch);
}

bool MessageBatch::Add(std::string_view message) {
    if (m_items.size() + message.size() > Capacity) return false;
    AppendLittleEndian(m_items, message.size(), ItemHeadBytes);
    m_items += message;
    m_count++;
    return true;
}

std::string MessageBatch::TakePacket() {
    std::string_view only = std::string_view(m_items).substr(ItemHeadBytes);
    std::string packet = m_count == 1 ? PackPacket(only, PacketTypeOf(only)) : PackPacket(m_items, BatchPacket);
    m_items.clear();
    m_count = 0;
    return packet;
}
