#include "platform/lan_frame.h"

#include <algorithm>
#include <utility>

namespace {

constexpr size_t SizeBytes = 4, FrameHeadBytes = SizeBytes + 1;

}  // namespace

void AppendNumber(std::string& bytes, uint64_t number, size_t width) {
    for (size_t i = 0; i < width; i++) bytes += static_cast<char>(number >> 8 * i);
}

uint64_t TakeNumber(std::string_view& bytes, size_t width) {
    uint64_t number = 0;
    for (size_t i = 0; i < width && bytes.size() >= width; i++)
        number |= uint64_t{static_cast<uint8_t>(bytes[i])} << 8 * i;
    bytes.remove_prefix(std::min(width, bytes.size()));
    return number;
}

void AppendFrame(std::string& bytes, char kind, std::string_view body) {
    AppendNumber(bytes, body.size(), SizeBytes);
    bytes += kind;
    bytes += body;
}

std::optional<LanFrame> LanFrameReader::Take(size_t largest) {
    std::string_view rest = std::string_view(bytes).substr(m_used);
    const bool begun = rest.size() >= FrameHeadBytes && !m_oversized;
    const uint64_t size = begun ? TakeNumber(rest, SizeBytes) : 0;
    m_oversized |= size > largest;
    if (!begun || m_oversized || rest.size() <= size) {
        bytes.erase(0, std::exchange(m_used, 0));
        return std::nullopt;
    }
    m_used += FrameHeadBytes + size;
    return LanFrame{rest[0], std::string(rest.substr(1, size))};
}
