/*
 * Reads the pictures and tables from which the maps are made. A picture becomes one number for
 * each pixel, taken from a single channel; a table becomes rows of text that ReadRegions and
 * ReadCities turn into records. Regions refer to each other, and cities to regions, by position in
 * the list, so regions have to be read first. Bad input ends in an exception.
 */
#include "inputs.h"

#include <algorithm>
#include <cstdio>
#include <fstream>
#include <memory>
#include <png.h>
#include <stdexcept>

NumberPicture ReadNumberPicture(const std::string& name, int channel) {
    std::unique_ptr<FILE, int (*)(FILE*)> file(std::fopen(name.c_str(), "rb"), std::fclose);
    if (!file) throw std::runtime_error("An input picture is missing: " + name);
    png_structp png = png_create_read_struct(
        PNG_LIBPNG_VER_STRING, nullptr, [](png_structp, png_const_charp text) { throw std::runtime_error(text); },
        nullptr);
    png_infop info = png_create_info_struct(png);
    png_init_io(png, file.get());
    png_read_info(png, info);
    // Unpacks samples of 1, 2 or 4 bits to a byte each, so that row[x] below is one sample.
    png_set_packing(png);
    NumberPicture picture{int(png_get_image_width(png, info)), int(png_get_image_height(png, info)), {}};
    auto channels = size_t(png_get_channels(png, info));
    bool wide = png_get_bit_depth(png, info) == 16;
    png_read_update_info(png, info);
    std::vector<unsigned char> row(png_get_rowbytes(png, info));
    picture.numbers.reserve(size_t(picture.width) * size_t(picture.height));
    for (int y = 0; y < picture.height; y++) {
        png_read_row(png, row.data(), nullptr);
        // Counts samples, not pixels: with three channels, channel 1 is read at 1, 4, 7. Samples
        // of 16 bits have their high byte first, so bytes 1 and 44 make 300.
        for (size_t x = size_t(channel); x < size_t(picture.width) * channels; x += channels)
            picture.numbers.push_back(wide ? uint16_t(row[x * 2] * 256 + row[x * 2 + 1]) : row[x]);
    }
    png_destroy_read_struct(&png, &info, nullptr);
    return picture;
}

static std::vector<std::string> Split(const std::string& line, const std::string& separator) {
    std::vector<std::string> parts;
    for (size_t from = 0;;) {
        size_t to = line.find(separator, from);
        // At the last part `to` is npos, and substr cuts the excessive length to the rest of the
        // line. An empty line gives one empty part.
        parts.push_back(line.substr(from, to - from));
        if (to == std::string::npos) return parts;
        from = to + separator.size();
    }
}

// The rows of a table whose columns are parted by tabs, without its head.
static std::vector<std::vector<std::string>> ReadTable(const std::string& name, size_t columns) {
    std::ifstream file(name);
    std::vector<std::vector<std::string>> rows;
    std::string line;
    std::getline(file, line);
    while (std::getline(file, line)) {
        rows.push_back(Split(line, "\t"));
        // The callers index the columns without checking, so each row must have them all.
        if (rows.back().size() != columns) throw std::runtime_error(name + ": wrong number of columns: " + line);
    }
    // A file that cannot be opened yields no lines and ends up here, as does one with only a head.
    if (rows.empty()) throw std::runtime_error("An input table is missing: " + name);
    return rows;
}

int FindRegion(const std::vector<RegionRow>& regions, const std::string& name) {
    auto region = std::find_if(regions.begin(), regions.end(), [&](const RegionRow& row) { return row.name == name; });
    if (region == regions.end()) throw std::runtime_error("An unknown region: " + name);
    return int(region - regions.begin());
}

std::vector<RegionRow> ReadRegions(const std::string& name) {
    auto rows = ReadTable(name, 8);
    std::vector<RegionRow> regions;
    for (const auto& row : rows)
        regions.push_back({row[1], row[3], {}, std::stod(row[5]), std::stod(row[6]), std::stod(row[7])});
    // A second pass, because a neighbour may stand further down in the table; "-" means that there
    // is none.
    for (size_t i = 0; i < rows.size(); i++)
        if (rows[i][4] != "-")
            for (const std::string& neighbour : Split(rows[i][4], "; "))
                regions[i].neighbours.push_back(FindRegion(regions, neighbour));
    return regions;
}

std::vector<CityRow> ReadCities(const std::string& name, const std::vector<RegionRow>& regions) {
    std::vector<CityRow> cities;
    for (const auto& row : ReadTable(name, 5)) {
        int people = std::max(std::stoi(row[4]), 100000);  // smaller cities would be worth nothing
        cities.push_back({row[0], FindRegion(regions, row[1]), std::stod(row[2]), std::stod(row[3]), people});
    }
    return cities;
}
