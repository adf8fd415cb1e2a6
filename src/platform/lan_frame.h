#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// Numbers with their lowest byte first.
void AppendNumber(std::string& bytes, uint64_t number, size_t width);
uint64_t TakeNumber(std::string_view& bytes, size_t width);  // 0 when they end too early

// What players say follows each other in frames: a length of four bytes, a kind, the body.
struct LanFrame {
    char kind = 0;
    std::string body;
};
void AppendFrame(std::string& bytes, char kind, std::string_view body);

// Finds the frames again.
class LanFrameReader {
  public:
    std::optional<LanFrame> Take(size_t largest);
    bool IsOversized() const { return m_oversized; }  // there was a larger one; nothing follows

    std::string bytes;  // as they come

  private:
    size_t m_used = 0;
    bool m_oversized = false;
};
