/*
 * Encodes a finished clip to disk, either as 16-bit FLAC or as two-channel Ogg Vorbis. Both
 * writers create the parent folder, push the samples through their encoder and end the process
 * through Fail when a checked step goes wrong. The clip is only read, and its two sides must be
 * equally long, as its constructor makes them.
 */
#include <FLAC/stream_encoder.h>
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <vorbis/vorbisenc.h>

#include "synth.h"

[[noreturn]] static void Fail(const std::string& path) {
    std::fprintf(stderr, "Cannot write %s\n", path.c_str());
    std::exit(1);
}
// The error code overload keeps this from throwing. Its result is dropped because a folder that
// could not be made shows up when the file is opened.
static void MakeFolder(const std::string& path) {
    std::error_code ignored;
    std::filesystem::create_directories(std::filesystem::path(path).parent_path(), ignored);
}

void SaveFlac(const Clip& clip, const std::string& path, bool stereo) {
    MakeFolder(path);
    std::vector<FLAC__int32> samples;
    // Clamping comes before scaling so that loud samples flatten instead of leaving the 16-bit
    // range: 1.5 becomes 32767, and -0.5 becomes -16384 as lround rounds halves away from zero.
    auto number = [](double v) { return FLAC__int32(std::lround(std::clamp(v, -1.0, 1.0) * 32767)); };
    for (size_t i = 0; i < clip.left.size(); i++) {
        // Stereo samples alternate left and right, the order the interleaved call expects. Mono
        // takes the mean, so 0.6 and 0.2 give 0.4.
        samples.push_back(number(stereo ? clip.left[i] : (clip.left[i] + clip.right[i]) / 2));
        if (stereo) samples.push_back(number(clip.right[i]));
    }
    FLAC__StreamEncoder* encoder = FLAC__stream_encoder_new();
    FLAC__stream_encoder_set_channels(encoder, stereo ? 2 : 1);
    FLAC__stream_encoder_set_bits_per_sample(encoder, 16);
    FLAC__stream_encoder_set_sample_rate(encoder, kRate);
    FLAC__stream_encoder_set_compression_level(encoder, 5);
    // The settings above must precede init. The count passed on is per channel, so it stays the
    // length of one side in stereo too.
    if (FLAC__stream_encoder_init_file(encoder, path.c_str(), nullptr, nullptr) !=
            FLAC__STREAM_ENCODER_INIT_STATUS_OK ||
        !FLAC__stream_encoder_process_interleaved(encoder, samples.data(), unsigned(clip.left.size())) ||
        !FLAC__stream_encoder_finish(encoder))
        Fail(path);
    FLAC__stream_encoder_delete(encoder);
}

void SaveVorbis(const Clip& clip, const std::string& path, double quality) {
    MakeFolder(path);
    std::FILE* file = std::fopen(path.c_str(), "wb");
    vorbis_info info;
    vorbis_info_init(&info);
    if (!file || vorbis_encode_init_vbr(&info, 2, kRate, float(quality))) Fail(path);
    vorbis_comment comment;
    vorbis_comment_init(&comment);
    vorbis_dsp_state state;
    vorbis_block block;
    vorbis_analysis_init(&state, &info);
    vorbis_block_init(&state, &block);
    ogg_stream_state stream;
    ogg_stream_init(&stream, 1);  // a fixed serial number keeps the bytes the same

    ogg_page page;
    // Captures the page by reference, so each call writes whatever libogg filled in last.
    auto write = [&] {
        if (std::fwrite(page.header, 1, page.header_len, file) != size_t(page.header_len) ||
            std::fwrite(page.body, 1, page.body_len, file) != size_t(page.body_len))
            Fail(path);
    };
    ogg_packet heads[3];
    vorbis_analysis_headerout(&state, &comment, &heads[0], &heads[1], &heads[2]);
    // Flushing after the three headers closes their page, so that audio starts on a fresh one, as
    // Vorbis in Ogg requires.
    for (ogg_packet& head : heads) ogg_stream_packetin(&stream, &head);
    while (ogg_stream_flush(&stream, &page)) write();

    // Feeds at most 4096 samples a pass: 10000 go in as 4096, 4096, 1808 and then 0. An empty clip
    // goes straight to the closing pass.
    for (size_t i = 0;;) {
        const size_t count = std::min<size_t>(4096, clip.left.size() - i);
        if (count > 0) {
            float** buffer = vorbis_analysis_buffer(&state, int(count));
            std::copy_n(&clip.left[i], count, buffer[0]);
            std::copy_n(&clip.right[i], count, buffer[1]);
        }
        vorbis_analysis_wrote(&state, int(count));  // none ends the stream
        while (vorbis_analysis_blockout(&state, &block) == 1) {
            vorbis_analysis(&block, nullptr);
            vorbis_bitrate_addblock(&block);
            ogg_packet packet;
            while (vorbis_bitrate_flushpacket(&state, &packet)) {
                ogg_stream_packetin(&stream, &packet);
                while (ogg_stream_pageout(&stream, &page)) write();
            }
        }
        // Leaving only here lets the closing pass drain the last blocks first.
        if (count == 0) break;
        i += count;
    }
    while (ogg_stream_flush(&stream, &page)) write();
    ogg_stream_clear(&stream);
    vorbis_block_clear(&block);
    vorbis_dsp_clear(&state);
    vorbis_comment_clear(&comment);
    vorbis_info_clear(&info);
    // Buffered bytes may reach the disk only on closing, so a full disk can first show here.
    if (std::fclose(file) != 0) Fail(path);
}
