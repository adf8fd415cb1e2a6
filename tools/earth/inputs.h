#pragma once

#include <cstdint>
#include <string>
#include <vector>

// A picture of the whole Earth in whole numbers: equirectangular, north up, 180 degrees west at the left edge.
struct NumberPicture {
    int width = 0, height = 0;
    std::vector<uint16_t> numbers;  // row by row

    // Columns wrap.
    int At(int column, int row) const {
        return numbers[size_t(row) * size_t(width) + size_t((column + width) % width)];
    }
    // The number at a map position.
    int AtPlace(double x, double y) const { return At(int(x * width), int(y * height)); }
};
// A channel of a PNG: grey values, colour indices, or one of red, green and blue.
NumberPicture ReadNumberPicture(const std::string& name, int channel = 0);

struct RegionRow {
    std::string name;
    std::string owner;                      // a nation, or "neutral"
    std::vector<int> neighbours;            // by land
    double production, science, espionage;  // a nation has about ten of each
};
std::vector<RegionRow> ReadRegions(const std::string& name);
int FindRegion(const std::vector<RegionRow>& regions, const std::string& name);

struct CityRow {
    std::string name;
    int region;
    double latitude, longitude;  // degrees, north and east
    int people;

    double MapX() const { return 0.5 + longitude / 360; }
    double MapY() const { return 0.5 - latitude / 180; }
};
std::vector<CityRow> ReadCities(const std::string& name, const std::vector<RegionRow>& regions);
