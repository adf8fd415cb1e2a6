/*
 * Turns encoded pictures into RGBA bytes and back, and changes such bytes for opacity, size and
 * contrast. Decode recognises the format from the data and hands them to one decoder. Each decoder
 * has two modes: with null pixels it finds only the size, otherwise it fills the pixels too, and
 * it checks the size before it allocates them. The functions that change pixels read the
 * multiplied flag to know how colour and opacity relate, while the encoders take the bytes as they
 * stand.
 */
#include "graph/pixels.h"

#include <algorithm>
#include <csetjmp>
#include <cstring>
#include <jerror.h>
#include <jpeglib.h>
#include <png.h>

#include <jxl/decode.h>
#include <jxl/thread_parallel_runner.h>
#include <webp/decode.h>
#include <webp/encode.h>

#include "core/files/file.h"
#include "core/log.h"
#include "core/threads/thread_settings.h"
#include "graph/svg.h"
#include "platform/image_resize.h"

namespace {
constexpr int PixelLongestSide = 16384;
// 134217728 pixels, or 512 MiB at four bytes each. 16384 by 8192 just fits, while 16384 by 16384
// doesn't, though both sides are allowed.
constexpr int64_t LargestArea = int64_t(1) << 27;

// Takes 64 bits so that the libraries' unsigned sizes arrive unchanged. The sides are tested
// before the product, which therefore can't overflow.
bool IsSizeSane(int64_t width, int64_t height) {
    return width > 0 && height > 0 && width <= PixelLongestSide && height <= PixelLongestSide &&
           width * height <= LargestArea;
}

// The size is tested first, so memcmp never reads past the end of short data.
bool StartsWith(const uint8_t* data, size_t size, const char* magic, size_t length, size_t offset = 0) {
    return size >= offset + length && memcmp(data + offset, magic, length) == 0;
}

enum class Format { Unknown, Png, Jpeg, WebP, Jxl, Svg };

Format DetectFormat(const uint8_t* data, size_t size) {
    if (StartsWith(data, size, "\x89PNG", 4)) return Format::Png;
    if (StartsWith(data, size, "\xff\xd8\xff", 3)) return Format::Jpeg;
    // RIFF also holds sound and video, so the name at byte 8, after the four bytes of length, has
    // to match too.
    if (StartsWith(data, size, "RIFF", 4) && StartsWith(data, size, "WEBP", 4, 8)) return Format::WebP;
    JxlSignature signature = JxlSignatureCheck(data, size);
    if (signature == JXL_SIG_CODESTREAM || signature == JXL_SIG_CONTAINER) return Format::Jxl;
    const char* text = reinterpret_cast<const char*>(data);
    // SVG is text without a fixed start: an XML declaration or comments may come before the tag,
    // so the first 4096 bytes are searched. This test comes last, because a binary picture may
    // carry the same letters in its metadata.
    if (std::string_view(text, std::min<size_t>(size, 4096)).find("<svg") != std::string_view::npos) return Format::Svg;
    return Format::Unknown;
}

bool DecodePng(const uint8_t* data, size_t size, Pixels* pixels, int& width, int& height) {
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    if (!png_image_begin_read_from_memory(&image, data, size)) return false;
    // The size is known once the header is read. It is written even if the check below fails, so
    // callers must use it only after true.
    width = int(image.width);
    height = int(image.height);
    bool good = IsSizeSane(image.width, image.height);
    if (good && pixels) {
        image.format = PNG_FORMAT_RGBA;
        image.flags |= PNG_IMAGE_FLAG_16BIT_sRGB;  // or deep pictures that name no gamma come out too bright
        *pixels = Pixels(width, height);
        // A row stride of 0 means rows packed without gaps, which is how Pixels keeps them.
        good = png_image_finish_read(&image, nullptr, pixels->data.data(), 0, nullptr);
    }
    // Needed when the reading stops after the header, for then the library still holds its state.
    png_image_free(&image);
    return good;
}

// The manager has to stay the first member: the callbacks get a pointer to it and cast that to the
// whole struct.
struct JpegFailure {
    jpeg_error_mgr manager;
    jmp_buf jump;
    bool cut;
};

// Plain values only: a failure jumps out of the library.
bool ReadJpeg(const uint8_t* data, size_t size, uint8_t* (*getTarget)(void*, int, int), void* context, int* width,
              int* height) {
    jpeg_decompress_struct decoder;
    JpegFailure failure;
    decoder.err = jpeg_std_error(&failure.manager);
    // The library's own error_exit ends the process, and a replacement must not return, hence the
    // jump.
    failure.manager.error_exit = [](j_common_ptr common) {
        longjmp(reinterpret_cast<JpegFailure*>(common->err)->jump, 1);
    };
    failure.cut = false;
    // When data run out, the library only warns and fills up the rest of the picture. Noting that
    // warning lets a cut file be told from a whole one; other messages are dropped.
    failure.manager.emit_message = [](j_common_ptr common, int) {
        if (common->err->msg_code == JWRN_JPEG_EOF) reinterpret_cast<JpegFailure*>(common->err)->cut = true;
    };
    jpeg_create_decompress(&decoder);
    // Gives 0 when the jump is set and 1 when error_exit comes back here. The target's memory
    // belongs to the caller's Pixels, so only the decoder has to be released.
    if (setjmp(failure.jump)) {
        jpeg_destroy_decompress(&decoder);
        return false;
    }
    jpeg_mem_src(&decoder, data, size);
    jpeg_read_header(&decoder, TRUE);
    *width = int(decoder.image_width);
    *height = int(decoder.image_height);
    // The target can be asked for only now, as its size comes from the header. Null from getTarget
    // means that the size was refused, and no pixels are decoded.
    uint8_t* target = getTarget ? getTarget(context, *width, *height) : nullptr;
    if (target) {
        // Four bytes for each pixel with opacity 255, an extension of libjpeg-turbo. It has to
        // stand between reading the header, which sets the default, and starting to decompress.
        decoder.out_color_space = JCS_EXT_RGBA;
        jpeg_start_decompress(&decoder);
        while (decoder.output_scanline < decoder.output_height) {
            uint8_t* row = target + size_t(decoder.output_scanline) * decoder.output_width * 4;
            jpeg_read_scanlines(&decoder, &row, 1);
        }
        if (failure.cut) target = nullptr;
    }
    jpeg_destroy_decompress(&decoder);
    // Without getTarget only the size was wanted, and having read the header is enough.
    return !getTarget || target;
}

bool DecodeJpeg(const uint8_t* data, size_t size, Pixels* pixels, int& width, int& height) {
    auto getTarget = [](void* context, int width, int height) -> uint8_t* {
        if (!IsSizeSane(width, height)) return nullptr;
        auto* pixels = static_cast<Pixels*>(context);
        *pixels = Pixels(width, height);
        return pixels->data.data();
    };
    // The second check is for the call that wants only the size, where getTarget doesn't run. It
    // must come after ReadJpeg, which fills in width and height.
    return ReadJpeg(data, size, pixels ? +getTarget : nullptr, pixels, &width, &height) && IsSizeSane(width, height);
}

bool DecodeWebP(const uint8_t* data, size_t size, Pixels* pixels, int& width, int& height) {
    if (!WebPGetInfo(data, size, &width, &height) || !IsSizeSane(width, height)) return false;
    if (!pixels) return true;
    *pixels = Pixels(width, height);
    // Gives null on failure, which becomes false.
    return WebPDecodeRGBAInto(data, size, pixels->data.data(), pixels->data.size(), width * 4);
}

bool DecodeJxl(const uint8_t* data, size_t size, Pixels* pixels, int& width, int& height) {
    // Releases both objects on every return below, the decoder before the runner that it uses.
    struct Decoder {
        JxlDecoder* decoder = JxlDecoderCreate(nullptr);
        void* runner = nullptr;
        ~Decoder() {
            JxlDecoderDestroy(decoder);
            if (runner) JxlThreadParallelRunnerDestroy(runner);
        }
    } state;
    JxlDecoder* decoder = state.decoder;
    // Workers decode many pictures side by side; only the main thread needs help with one.
    if (pixels && IsMainThread()) {
        state.runner = JxlThreadParallelRunnerCreate(nullptr, JxlThreadParallelRunnerDefaultNumWorkerThreads());
        JxlDecoderSetParallelRunner(decoder, JxlThreadParallelRunner, state.runner);
    }
    // Without pixels the decoder is asked for the basic info alone, so the picture itself isn't
    // decoded.
    int events = JXL_DEC_BASIC_INFO | (pixels ? JXL_DEC_FULL_IMAGE : 0);
    if (JxlDecoderSubscribeEvents(decoder, events) != JXL_DEC_SUCCESS) return false;
    JxlDecoderSetInput(decoder, data, size);
    JxlDecoderCloseInput(decoder);
    const JxlPixelFormat format = {4, JXL_TYPE_UINT8, JXL_NATIVE_ENDIAN, 0};
    // The expected order is basic info, then the request for a buffer, then the full image. The
    // first full image ends the loop, so an animation gives its first frame. All the data were
    // handed over at once, so a request for more input means a cut file and falls to the default
    // case.
    for (;;) {
        switch (JxlDecoderProcessInput(decoder)) {
            case JXL_DEC_BASIC_INFO: {
                JxlBasicInfo info;
                if (JxlDecoderGetBasicInfo(decoder, &info) != JXL_DEC_SUCCESS) return false;
                width = int(info.xsize);
                height = int(info.ysize);
                if (!IsSizeSane(info.xsize, info.ysize)) return false;
                if (!pixels) return true;
                break;
            }
            case JXL_DEC_NEED_IMAGE_OUT_BUFFER:
                *pixels = Pixels(width, height);
                if (JxlDecoderSetImageOutBuffer(decoder, &format, pixels->data.data(), pixels->data.size()) !=
                    JXL_DEC_SUCCESS)
                    return false;
                break;
            case JXL_DEC_FULL_IMAGE:
                return true;
            default:
                return false;
        }
    }
}

bool DecodeSvg(const uint8_t* data, size_t size, Pixels* pixels, int& width, int& height) {
    auto image = ParseSvg(reinterpret_cast<const char*>(data), size);
    if (!image) return false;
    // Rounds to the nearest pixel: 24.4 becomes 24 and 24.5 becomes 25. A side below 0.5 becomes 0
    // and is refused by the size check.
    width = int(image->width + 0.5f);
    height = int(image->height + 0.5f);
    if (!IsSizeSane(width, height)) return false;
    if (!pixels) return true;
    auto drawn = RasterizeSvg(*image, width, height);
    if (drawn) *pixels = std::move(*drawn);
    return drawn.has_value();
}

bool Decode(const uint8_t* data, size_t size, Pixels* pixels, int& width, int& height) {
    switch (DetectFormat(data, size)) {
        case Format::Png:
            return DecodePng(data, size, pixels, width, height);
        case Format::Jpeg:
            return DecodeJpeg(data, size, pixels, width, height);
        case Format::WebP:
            return DecodeWebP(data, size, pixels, width, height);
        case Format::Jxl:
            return DecodeJxl(data, size, pixels, width, height);
        case Format::Svg:
            return DecodeSvg(data, size, pixels, width, height);
        case Format::Unknown:
            break;
    }
    return false;
}
}  // namespace

std::optional<Pixels> DecodePixels(const uint8_t* data, size_t size) {
    Pixels pixels;
    int width = 0, height = 0;
    if (!Decode(data, size, &pixels, width, height)) return {};
    return pixels;
}

std::optional<Pixels> LoadPixels(const std::string& name) {
    std::vector<uint8_t> data;
    if (!ReadWholeFile(name.c_str(), data)) {
        LogWarning("Image not found: %s\n", name.c_str());
        return {};
    }
    auto pixels = DecodePixels(data.data(), data.size());
    if (!pixels) LogWarning("Image can't be read: %s\n", name.c_str());
    return pixels;
}

// Works on its own variables because a decoder may write a size and still fail; the caller's
// values change only on success.
bool GetPictureSize(const uint8_t* data, size_t size, int& width, int& height) {
    int foundWidth = 0, foundHeight = 0;
    if (!Decode(data, size, nullptr, foundWidth, foundHeight)) return false;
    width = foundWidth;
    height = foundHeight;
    return true;
}

std::vector<uint8_t> EncodeWebP(const Pixels& pixels, float quality) {
    WebPConfig config;
    WebPConfigPreset(&config, WEBP_PRESET_DEFAULT, quality);
    config.method = 2;  // half the usual work, for files that are hardly larger
    WebPPicture picture;
    WebPPictureInit(&picture);
    picture.width = pixels.width;
    picture.height = pixels.height;
    std::vector<uint8_t> data;
    // The encoder calls this with one piece of the file after another. Returning 0 would make it
    // stop.
    picture.writer = [](const uint8_t* bytes, size_t size, const WebPPicture* written) {
        auto& all = *static_cast<std::vector<uint8_t>*>(written->custom_ptr);
        all.insert(all.end(), bytes, bytes + size);
        return 1;
    };
    picture.custom_ptr = &data;
    const bool encoded =
        WebPPictureImportRGBA(&picture, pixels.data.data(), pixels.width * 4) && WebPEncode(&config, &picture);
    WebPPictureFree(&picture);
    // After a failure data may hold the beginning of a file, so an empty vector is returned
    // instead.
    return encoded ? data : std::vector<uint8_t>();
}

std::vector<uint8_t> EncodePng(const Pixels& pixels) {
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    image.width = png_uint_32(pixels.width);
    image.height = png_uint_32(pixels.height);
    image.format = PNG_FORMAT_RGBA;
    // The largest size that the file can have, so one pass is enough. Writing replaces it with the
    // true size, to which the vector is then cut; 0 after a failure gives an empty result.
    png_alloc_size_t size = PNG_IMAGE_PNG_SIZE_MAX(image);
    std::vector<uint8_t> data(size);
    if (!png_image_write_to_memory(&image, data.data(), &size, 0, pixels.data.data(), 0, nullptr)) size = 0;
    data.resize(size);
    return data;
}

// The flag makes a second call do nothing; otherwise colours would be darkened twice.
void MultiplyByOpacity(Pixels& pixels) {
    if (pixels.multiplied) return;
    pixels.multiplied = true;
    for (size_t i = 0; i < pixels.data.size(); i += 4) {
        uint8_t* pixel = &pixels.data[i];
        if (pixel[3] == 255) continue;
        // Adding 127 rounds to the nearest value: 201 at opacity 128 gives 25728 + 127, divided by
        // 255 = 101, where plain division would give 100.
        for (int c = 0; c < 3; c++) pixel[c] = uint8_t((pixel[c] * pixel[3] + 127) / 255);
    }
}

Pixels ResizePixels(const Pixels& source, int width, int height) {
    // A side of 0 or less becomes 1, so the result is never empty. An empty source leaves it
    // transparent, as its bytes start at 0.
    Pixels result(std::max(1, width), std::max(1, height));
    result.multiplied = source.multiplied;
    if (!source.empty())
        ResizeImage(source.data.data(), source.width, source.height, result.data.data(), result.width, result.height,
                    source.multiplied);
    return result;
}

void ApplyContrast(Pixels& pixels, int setting) {
    if (setting == 0) return;
    float s = float(std::clamp(setting, -254, 254));
    // Setting 0 would give a factor of 1, and 128 gives about 2.97, which moves 148 to 187 and 100
    // to 45. The clamp keeps the divisor away from 0, which it would reach at 259.
    float factor = (s + 255) * 259 / ((259 - s) * 255);
    uint8_t table[256];
    for (int i = 0; i < 256; i++) table[i] = uint8_t(std::clamp(factor * float(i - 128) + 128, 0.f, 255.f) + 0.5f);
    for (size_t i = 0; i < pixels.data.size(); i += 4) {
        uint8_t* pixel = &pixels.data[i];
        for (int c = 0; c < 3; c++) {
            pixel[c] = table[pixel[c]];
            // A multiplied colour can't be larger than its opacity, but the table may lift it
            // above: 187 at opacity 150 is put back to 150.
            if (pixels.multiplied) pixel[c] = std::min(pixel[c], pixel[3]);
        }
    }
}
