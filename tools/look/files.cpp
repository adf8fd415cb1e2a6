/*
 * Writes pictures and text to disk. Bytes first turns a canvas into rows of eight-bit channels,
 * then OpenForWriting makes the folder and the file, and the PNG or JPEG library takes the rows
 * from top to bottom. Failures to open or close a file end the program through Fail.
 */
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <jpeglib.h>
#include <png.h>

#include "canvas.h"

[[noreturn]] static void Fail(const std::string& path) {
    std::fprintf(stderr, "Cannot write %s\n", path.c_str());
    std::exit(1);
}

static std::FILE* OpenForWriting(const std::string& path) {
    std::error_code ignored;
    // An error here needs no report of its own: without the folder, opening the file fails next. A
    // path with no folder part passes the same way.
    std::filesystem::create_directories(std::filesystem::path(path).parent_path(), ignored);
    std::FILE* file = std::fopen(path.c_str(), "wb");
    if (!file) Fail(path);
    return file;
}

// The threshold at which a value between two steps takes the upper one, in a fixed pattern of 4 x 4 pixels.
static double Threshold(int x, int y, bool dither) {
    // Thresholds run from 1/32 to 31/32, so whole values stay as they are. A value of 100.25
    // becomes 101 in 4 of 16 pixels and 100 in the rest, which keeps the average.
    static const int pattern[16] = {0, 8, 2, 10, 12, 4, 14, 6, 3, 11, 1, 9, 15, 7, 13, 5};
    return dither ? (pattern[(y & 3) * 4 + (x & 3)] + 0.5) / 16 : 0.5;
}

// Straight alpha for files that hold it; without alpha the picture lies on black.
static std::vector<unsigned char> Bytes(const Canvas& canvas, int channels, bool dither) {
    std::vector<unsigned char> bytes;
    bytes.reserve(size_t(canvas.width) * canvas.height * channels);
    for (int y = 0; y < canvas.height; y++)
        for (int x = 0; x < canvas.width; x++) {
            const float* p = canvas.At(x, y);
            // Alpha is rounded before the division, so that the colour fits the alpha the file
            // holds. Alpha 0.5 is stored as 128; a premultiplied 0.25 then becomes 127, and
            // 127/255 * 128/255 is 0.25 again.
            const double alpha = std::round(std::clamp(p[3], 0.0f, 1.0f) * 255) / 255;
            const double over = channels == 3 ? 1 : alpha;
            for (int c = 0; c < 3; c++) {
                const double value = over > 0 ? std::clamp(p[c] / over, 0.0, 1.0) * 255 : 0;
                bytes.push_back((unsigned char)std::min(255.0, std::floor(value + Threshold(x, y, dither))));
            }
            if (channels == 4) bytes.push_back((unsigned char)std::lround(alpha * 255));
        }
    return bytes;
}

void SavePng(const Canvas& canvas, const std::string& path, bool dither) {
    std::vector<unsigned char> bytes = Bytes(canvas, 4, dither);
    std::FILE* file = OpenForWriting(path);
    png_structp png = png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
    png_infop info = png_create_info_struct(png);
    // libpng jumps back to this line when a later call fails.
    if (setjmp(png_jmpbuf(png))) Fail(path);
    png_init_io(png, file);
    png_set_compression_level(png, 6);
    png_set_IHDR(png, info, canvas.width, canvas.height, 8, PNG_COLOR_TYPE_RGBA, PNG_INTERLACE_NONE,
                 PNG_COMPRESSION_TYPE_DEFAULT, PNG_FILTER_TYPE_DEFAULT);
    png_write_info(png, info);
    for (int y = 0; y < canvas.height; y++) png_write_row(png, &bytes[size_t(y) * canvas.width * 4]);
    png_write_end(png, info);
    png_destroy_write_struct(&png, &info);
    // Closing writes out what is still buffered, so a full disk may show only here.
    if (std::fclose(file) != 0) Fail(path);
}

void SaveJpeg(const Canvas& canvas, const std::string& path, int quality) {
    std::vector<unsigned char> bytes = Bytes(canvas, 3, true);
    std::FILE* file = OpenForWriting(path);
    jpeg_compress_struct jpeg;
    jpeg_error_mgr errors;
    // The standard handler must be in place before the compressor is created. It ends the program
    // on a fatal error, so the calls below return nothing to check.
    jpeg.err = jpeg_std_error(&errors);
    jpeg_create_compress(&jpeg);
    jpeg_stdio_dest(&jpeg, file);
    jpeg.image_width = canvas.width;
    jpeg.image_height = canvas.height;
    jpeg.input_components = 3;
    jpeg.in_color_space = JCS_RGB;
    // Needs the colour space set above, and would overwrite the quality and sampling set below.
    jpeg_set_defaults(&jpeg);
    jpeg_set_quality(&jpeg, quality, TRUE);
    // Keeps colour at full resolution; by default it is stored at half, which smears sharp
    // coloured edges.
    for (int c = 0; c < 3; c++) jpeg.comp_info[c].h_samp_factor = jpeg.comp_info[c].v_samp_factor = 1;
    jpeg_start_compress(&jpeg, TRUE);
    while (jpeg.next_scanline < jpeg.image_height) {
        JSAMPROW row = &bytes[size_t(jpeg.next_scanline) * canvas.width * 3];
        jpeg_write_scanlines(&jpeg, &row, 1);
    }
    jpeg_finish_compress(&jpeg);
    jpeg_destroy_compress(&jpeg);
    if (std::fclose(file) != 0) Fail(path);
}

void SaveText(const std::string& text, const std::string& path) {
    std::FILE* file = OpenForWriting(path);
    if (std::fwrite(text.data(), 1, text.size(), file) != text.size() || std::fclose(file) != 0) Fail(path);
}
