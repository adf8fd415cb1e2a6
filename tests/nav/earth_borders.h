/*
 * Reads the Earth's borders for tests and cuts sets of chosen regions out of them, copying the
 * lines and keeping each region number in Number.
 */
#pragma once

#include <initializer_list>

#include "core/files/file.h"
#include "nav/border_set.h"

// The borders of the game's Earth, and some of its regions by number.
enum EarthRegion { BritishIsles = 12, France = 14, CentralEurope = 15, Italy = 16, EasternEurope = 18, FarEast = 24 };

inline BorderSet ReadEarthBorders() {
    BorderSet borders;
    FileStruct file;
    file.Open("Maps/earth_8/borders", "rb", true);
    borders.Read(file);
    return borders;
}

inline BorderSet TakeRegions(const BorderSet& earth, std::initializer_list<int> regions) {
    BorderSet borders;
    borders.Kind = earth.Kind;
    for (int region : regions) {
        // A region number beyond the set throws from at(). Lines follow the order of the list, not
        // of the numbers.
        BorderLine& line = borders.Lines.emplace_back(earth.Lines.at(region));
        line.Number = region;
        borders.MinX = std::min(borders.MinX, line.MinX);
        borders.MaxX = std::max(borders.MaxX, line.MaxX);
    }
    return borders;
}
