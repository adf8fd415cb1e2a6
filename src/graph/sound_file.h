#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

// A WAV, FLAC, Ogg Vorbis or Ogg Opus file that is being decoded. Where it is damaged, its sound ends or has a gap.
class SoundFile {
  public:
    // The ending of the name says which it is. Null for another, and for what can't be read.
    static std::unique_ptr<SoundFile> Open(std::vector<uint8_t> bytes, std::string_view name);
    virtual ~SoundFile() = default;

    int Rate() const { return m_rate; }
    int Channels() const { return m_channels; }  // 1 or 2
    // Whole frames, their channels side by side. Fewer than asked for only at the end.
    size_t Read(int16_t* samples, size_t frames);
    virtual void Seek(int64_t frame) = 0;

  protected:
    virtual size_t Decode(int16_t* samples, size_t frames) = 0;  // some; none at the end

    int m_rate = 0, m_channels = 0;
};
