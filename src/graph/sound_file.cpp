/*
 * Decodes sound files held in memory into 16-bit frames. SoundFile::Open picks a decoder by the
 * ending of the name, moves the bytes into it and keeps it if its own Open succeeds and the
 * channels and rate are within bounds. SoundFile::Read then calls the decoder's Decode until the
 * request is filled or nothing more comes. WAV is unpacked here, while FLAC, Vorbis and Opus go
 * through their libraries; the first two of these read through callbacks that share the cursor in
 * SoundBytes.
 */
#include "graph/sound_file.h"

#include <FLAC/stream_decoder.h>
#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <opusfile.h>
#include <string>
#include <vorbis/codec.h>
#define OV_EXCLUDE_STATIC_CALLBACKS
#include <vorbis/vorbisfile.h>

#include "core/text/text.h"

namespace {

// The bytes, as the decoders read them.
struct SoundBytes {
    std::vector<uint8_t> all;
    // Stays at or below all.size(), or Left() would wrap around to a huge number.
    size_t position = 0;

    size_t Left() const { return all.size() - position; }
    // Gives fewer bytes near the end and 0 at the end, which the callbacks pass on as the end of
    // the stream.
    size_t Read(void* to, size_t size) {
        size = std::min(size, Left());
        if (size > 0) std::memcpy(to, all.data() + position, size);
        position += size;
        return size;
    }
    bool Seek(int64_t to) {
        // The very end is a valid place to seek to. A refused seek leaves the position as it was.
        if (to < 0 || to > std::ssize(all)) return false;
        position = size_t(to);
        return true;
    }
};

class WavFile : public SoundFile {
  public:
    explicit WavFile(std::vector<uint8_t> bytes) : m_bytes{std::move(bytes)} {}

    // Walks the chunks, each with a four-letter name and a size, until "data". It succeeds only if
    // a usable "fmt " came before, and leaves the cursor on the first sample, where Decode starts.
    bool Open() {
        char head[12];
        if (m_bytes.Read(head, 12) != 12 || std::memcmp(head, "RIFF", 4) != 0 || std::memcmp(head + 8, "WAVE", 4) != 0)
            return false;
        bool known = false;
        while (m_bytes.Read(head, 8) == 8) {
            // Cut to what is left, so a chunk that claims more than the file holds ends with the
            // file, and ReadFormat can rely on `size` bytes being there.
            const size_t size = std::min<size_t>(Number(reinterpret_cast<uint8_t*>(head) + 4, 4), m_bytes.Left());
            if (std::memcmp(head, "data", 4) == 0) {
                m_begin = m_bytes.position;
                m_end = m_begin + size;
                return known;
            }
            if (std::memcmp(head, "fmt ", 4) == 0) known = ReadFormat(size);
            // Chunks are padded to an even length: one of 17 bytes takes 18. ReadFormat doesn't
            // move the cursor, so this steps over "fmt " as well. The limit covers a missing pad
            // byte at the end.
            m_bytes.position = std::min(m_bytes.position + size + size % 2, m_bytes.all.size());
        }
        return false;
    }
    void Seek(int64_t frame) override {
        // Counts whole frames, so a target past the end lands behind the last of them and Decode
        // then returns 0.
        const auto whole = int64_t((m_end - m_begin) / FrameBytes());
        m_bytes.position = m_begin + size_t(std::clamp<int64_t>(frame, 0, whole)) * FrameBytes();
    }

  private:
    enum { Pcm = 1, Floats = 3, Extensible = 0xFFFE };

    static uint32_t Number(const uint8_t* from, int size) {
        uint32_t value = 0;
        // The lowest byte comes first: 0x34, 0x12 give 0x1234, whatever the byte order or
        // alignment of the machine.
        for (int i = 0; i < size; i++) value |= uint32_t(from[i]) << 8 * i;
        return value;
    }
    // Divided by in Seek and Decode. It isn't 0 there: ReadFormat wants at least 8 bits, and
    // SoundFile::Open turns away files without channels before either is called.
    size_t FrameBytes() const { return size_t(m_channels) * size_t(m_sampleBytes); }

    bool ReadFormat(size_t size) {
        if (size < 16) return false;
        const uint8_t* const format = m_bytes.all.data() + m_bytes.position;
        m_kind = Number(format, 2);
        // The extensible form keeps the actual kind in the first two bytes of its subformat, at
        // offset 24, hence at least 26 bytes.
        if (m_kind == Extensible && size >= 26) m_kind = Number(format + 24, 2);
        m_channels = int(Number(format + 2, 2));
        // Limited so that the int can't turn negative; SoundFile::Open then refuses such a rate as
        // too high.
        m_rate = int(std::min<uint32_t>(Number(format + 4, 4), INT32_MAX));
        const uint32_t bits = Number(format + 14, 2);
        m_sampleBytes = int(bits / 8);
        // Whole bytes from 8 to 32 bits for PCM, 32 bits alone for floats. Sample relies on these
        // sizes.
        return m_kind == Pcm ? bits % 8 == 0 && bits >= 8 && bits <= 32 : m_kind == Floats && bits == 32;
    }

    int16_t Sample(const uint8_t* from) const {
        const uint32_t value = Number(from, m_sampleBytes);
        if (m_kind == Floats) {
            const float sample = std::bit_cast<float>(value);
            // 0.5 becomes 16384. What lies beyond 1 or -1 is clipped, and a NaN, which fails every
            // comparison, ends up as -32767.
            return sample >= -1 && sample <= 1 ? int16_t(std::lround(sample * 32767)) : sample > 0 ? 32767 : -32767;
        }
        // 8-bit samples are unsigned with silence at 128: 0 becomes -32768 and 255 becomes 32512.
        if (m_sampleBytes == 1) return int16_t((int(value) - 128) * 256);
        // Keeps the upper two bytes: 24-bit 0x123456 becomes 0x1234. The cast to 16 bits brings
        // the sign back.
        return int16_t(value >> 8 * (m_sampleBytes - 2));
    }

    size_t Decode(int16_t* samples, size_t frames) override {
        // An incomplete frame at the end of the data is dropped.
        frames = std::min(frames, (m_end - m_bytes.position) / FrameBytes());
        for (size_t i = 0; i < frames * size_t(m_channels); i++, m_bytes.position += size_t(m_sampleBytes))
            samples[i] = Sample(m_bytes.all.data() + m_bytes.position);
        return frames;
    }

    SoundBytes m_bytes;
    size_t m_begin = 0, m_end = 0;
    uint32_t m_kind = 0;
    int m_sampleBytes = 0;
};

class FlacFile : public SoundFile {
  public:
    explicit FlacFile(std::vector<uint8_t> bytes) : m_bytes{std::move(bytes)} {}
    ~FlacFile() override {
        if (m_decoder) FLAC__stream_decoder_delete(m_decoder);
    }

    // Decodes up to the first audio already here, because Take learns the channels and rate from
    // it and SoundFile::Open checks them next. Those samples wait in m_decoded for the first
    // Decode.
    bool Open() {
        m_decoder = FLAC__stream_decoder_new();
        return m_decoder &&
               FLAC__stream_decoder_init_stream(
                   m_decoder, ReadBytes, SeekBytes, Tell, Length, IsAtEnd, TakeFrame, nullptr, [](auto...) {}, this) ==
                   FLAC__STREAM_DECODER_INIT_STATUS_OK &&
               DecodeOne();
    }
    void Seek(int64_t frame) override {
        // Cleared before seeking, not after: the seek itself delivers the target's samples through
        // TakeFrame.
        m_decoded.clear();
        // After a failed seek the decoder refuses to go on until it is flushed.
        if (!FLAC__stream_decoder_seek_absolute(m_decoder, uint64_t(std::max<int64_t>(frame, 0))))
            FLAC__stream_decoder_flush(m_decoder);
    }

  private:
    static FlacFile& Of(void* file) { return *static_cast<FlacFile*>(file); }
    static FLAC__StreamDecoderReadStatus ReadBytes(const FLAC__StreamDecoder*, FLAC__byte to[], size_t* size,
                                                   void* file) {
        *size = Of(file).m_bytes.Read(to, *size);
        return *size ? FLAC__STREAM_DECODER_READ_STATUS_CONTINUE : FLAC__STREAM_DECODER_READ_STATUS_END_OF_STREAM;
    }
    static FLAC__StreamDecoderSeekStatus SeekBytes(const FLAC__StreamDecoder*, FLAC__uint64 to, void* file) {
        // A larger offset would turn negative in the cast.
        const bool done = to <= INT64_MAX && Of(file).m_bytes.Seek(int64_t(to));
        return done ? FLAC__STREAM_DECODER_SEEK_STATUS_OK : FLAC__STREAM_DECODER_SEEK_STATUS_ERROR;
    }
    static FLAC__StreamDecoderTellStatus Tell(const FLAC__StreamDecoder*, FLAC__uint64* position, void* file) {
        *position = Of(file).m_bytes.position;
        return FLAC__STREAM_DECODER_TELL_STATUS_OK;
    }
    static FLAC__StreamDecoderLengthStatus Length(const FLAC__StreamDecoder*, FLAC__uint64* length, void* file) {
        *length = Of(file).m_bytes.all.size();
        return FLAC__STREAM_DECODER_LENGTH_STATUS_OK;
    }
    static FLAC__bool IsAtEnd(const FLAC__StreamDecoder*, void* file) { return Of(file).m_bytes.Left() == 0; }
    static FLAC__StreamDecoderWriteStatus TakeFrame(const FLAC__StreamDecoder*, const FLAC__Frame* frame,
                                                    const FLAC__int32* const channels[], void* file) {
        // An abort makes the decoder's step fail, which DecodeOne reports as the end.
        return Of(file).Take(*frame, channels) ? FLAC__STREAM_DECODER_WRITE_STATUS_CONTINUE
                                               : FLAC__STREAM_DECODER_WRITE_STATUS_ABORT;
    }

    bool Take(const FLAC__Frame& frame, const FLAC__int32* const channels[]) {
        if (m_channels == 0) {
            m_channels = int(frame.header.channels);
            m_rate = int(frame.header.sample_rate);
        }
        // The count of channels is fixed by the first frame, since m_decoded is divided into
        // frames by it.
        if (int(frame.header.channels) != m_channels) return false;
        // Brings any depth to 16 bits: at 24 bits the shift is 8 and 0x123456 becomes 0x1234; at 8
        // bits it is -8 and 100 becomes 25600.
        const int shift = int(frame.header.bits_per_sample) - 16;
        for (unsigned i = 0; i < frame.header.blocksize; i++)
            for (int channel = 0; channel < m_channels; channel++) {
                const int32_t sample = channels[channel][i];
                m_decoded.push_back(int16_t(shift > 0 ? sample >> shift : int64_t(sample) << -shift));
            }
        return true;
    }

    // False at the end.
    bool DecodeOne() {
        // Repeated because a step may read metadata, which yields no samples.
        while (m_decoded.empty()) {
            if (!FLAC__stream_decoder_process_single(m_decoder)) return false;
            // The states from here on are the end and the errors. Samples that came with the last
            // step still count.
            if (FLAC__stream_decoder_get_state(m_decoder) >= FLAC__STREAM_DECODER_END_OF_STREAM) break;
        }
        return !m_decoded.empty();
    }

    size_t Decode(int16_t* samples, size_t frames) override {
        if (!DecodeOne()) return 0;
        // A block rarely matches the request, so the rest stays for the next call. Take adds whole
        // frames, so the count divides evenly by the channels.
        const size_t count = std::min(frames * size_t(m_channels), m_decoded.size());
        std::copy_n(m_decoded.begin(), count, samples);
        m_decoded.erase(m_decoded.begin(), m_decoded.begin() + ptrdiff_t(count));
        return count / size_t(m_channels);
    }

    SoundBytes m_bytes;
    FLAC__StreamDecoder* m_decoder = nullptr;
    std::vector<int16_t> m_decoded;
};

class VorbisFile : public SoundFile {
  public:
    explicit VorbisFile(std::vector<uint8_t> bytes) : m_bytes{std::move(bytes)} {}
    ~VorbisFile() override {
        // Only an opened file has anything to clear.
        if (m_open) ov_clear(&m_file);
    }

    bool Open() {
        // The library keeps the address of m_bytes, so this object must stay where it is. There is
        // no close callback, since the bytes are a member and go with it.
        m_open = ov_open_callbacks(&m_bytes, &m_file, nullptr, 0, {ReadBytes, SeekBytes, nullptr, Tell}) == 0;
        const vorbis_info* const info = m_open ? ov_info(&m_file, -1) : nullptr;
        if (!info) return false;
        m_channels = info->channels;
        m_rate = int(info->rate);
        return true;
    }
    void Seek(int64_t frame) override { ov_pcm_seek(&m_file, std::max<int64_t>(frame, 0)); }

  private:
    static size_t ReadBytes(void* to, size_t size, size_t count, void* bytes) {
        // Counts items, not bytes, as fread does.
        return size ? static_cast<SoundBytes*>(bytes)->Read(to, size * count) / size : 0;
    }
    static int SeekBytes(void* bytes, ogg_int64_t offset, int origin) {
        auto& sound = *static_cast<SoundBytes*>(bytes);
        // The origins of fseek: start, current position, end.
        const size_t base = origin == SEEK_SET ? 0 : origin == SEEK_CUR ? sound.position : sound.all.size();
        return sound.Seek(int64_t(base) + offset) ? 0 : -1;
    }
    static long Tell(void* bytes) { return long(static_cast<SoundBytes*>(bytes)->position); }

    size_t Decode(int16_t* samples, size_t frames) override {
        const size_t frameBytes = sizeof *samples * size_t(m_channels);
        // In bytes, at most 1 MiB, so that it fits an int.
        const int most = int(std::min<size_t>(frames * frameBytes, 1 << 20));
        for (;;) {
            int link = 0;
            const long bytes = ov_read(&m_file, reinterpret_cast<char*>(samples), most, 0, 2, 1, &link);
            // A hole is a gap in the data; decoding goes on behind it.
            if (bytes == OV_HOLE) continue;
            const vorbis_info* const info = bytes > 0 ? ov_info(&m_file, link) : nullptr;
            // A chained file may change its channels from link to link. The sound ends there, as
            // the caller's buffer is laid out for m_channels. In stereo 4096 bytes are 1024
            // frames.
            return info && info->channels == m_channels ? size_t(bytes) / frameBytes : 0;
        }
    }

    SoundBytes m_bytes;
    OggVorbis_File m_file{};
    bool m_open = false;
};

class OpusFile : public SoundFile {
  public:
    explicit OpusFile(std::vector<uint8_t> bytes) : m_bytes(std::move(bytes)) {}
    // Runs before m_bytes is destroyed, which the decoder still reads from. Null is allowed, so a
    // failed Open needs no test.
    ~OpusFile() override { op_free(m_file); }

    bool Open() {
        m_file = op_open_memory(m_bytes.data(), m_bytes.size(), nullptr);
        // Fixed, whatever the file holds: op_read_stereo delivers two channels, mono included, and
        // Opus decodes at 48 kHz.
        m_channels = 2;
        m_rate = 48000;
        return m_file != nullptr;
    }
    void Seek(int64_t frame) override { op_pcm_seek(m_file, std::max<int64_t>(frame, 0)); }

  private:
    size_t Decode(int16_t* samples, size_t frames) override {
        // Starts as a hole to enter the loop, which skips gaps. The size passed counts single
        // values, two to a frame, while the result counts frames.
        int read = OP_HOLE;
        while (read == OP_HOLE) read = op_read_stereo(m_file, samples, int(std::min<size_t>(2 * frames, 1 << 20)));
        // Other errors are negative and become 0, the end.
        return size_t(std::max(read, 0));
    }

    std::vector<uint8_t> m_bytes;
    OggOpusFile* m_file = nullptr;
};

template <class File>
std::unique_ptr<SoundFile> OpenAs(std::vector<uint8_t>& bytes) {
    // Empties the caller's vector, so one vector serves one attempt.
    auto file = std::make_unique<File>(std::move(bytes));
    return file->Open() ? std::move(file) : nullptr;
}

}  // namespace

std::unique_ptr<SoundFile> SoundFile::Open(std::vector<uint8_t> bytes, std::string_view name) {
    constexpr int LowestRate = 1000, HighestRate = 384000;
    // An ending alone is enough of a name, such as the ".ogg" that LoadSlot passes.
    const auto ends = [&](std::string_view ending) {
        return name.size() >= ending.size() && EqualNoCase(name.substr(name.size() - ending.size()), ending);
    };
    std::unique_ptr<SoundFile> file = ends(".wav")    ? OpenAs<WavFile>(bytes)
                                      : ends(".flac") ? OpenAs<FlacFile>(bytes)
                                      : ends(".ogg")  ? OpenAs<VorbisFile>(bytes)
                                      : ends(".opus") ? OpenAs<OpusFile>(bytes)
                                                      : nullptr;
    // Checked after opening, when the decoder has filled in both. Callers size their buffers by
    // the channels.
    const bool sound = file && file->m_channels >= 1 && file->m_channels <= 2 && file->m_rate >= LowestRate &&
                       file->m_rate <= HighestRate;
    return sound ? std::move(file) : nullptr;
}

size_t SoundFile::Read(int16_t* samples, size_t frames) {
    size_t read = 0;
    while (read < frames) {
        // May give less than asked: for 44100 frames from FLAC blocks of 4096 it takes 11 calls,
        // and 956 frames of the last block stay in the decoder.
        const size_t more = Decode(samples + read * size_t(m_channels), frames - read);
        if (more == 0) break;
        read += more;
    }
    return read;
}
