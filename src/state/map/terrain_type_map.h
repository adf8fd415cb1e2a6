#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "core/color.h"
#include "state/map/published_raster.h"
#include "state/missile_list.h"

class FileStruct;
class Parser;
struct BorderSet;

// A kind of ground that unit rules may refer to by name.
struct TerrainType {
    int32_t Group = 0;  // the position of the type that this one counts as
    ::Color Color{1, 1, 1, 1};
    int32_t NameTextId = -1;
    int32_t DescriptionTextId = -1;
    std::string Name;
    bool Used = false;  // a rule names it
    std::shared_ptr<BorderSet> Area;

    static TerrainType Read(Parser& parser);
};

struct TerrainTypeMap {
    static constexpr int MaxTypes = 254;

    PublishedRaster Raster;  // a type's position + 1; 0 for none
    std::string FileName;
    std::string GenerateFrom;  // a picture, for map making
    std::vector<TerrainType> Types;
    int32_t Width = 4096, Height = 4096;

    static std::unique_ptr<TerrainTypeMap> Read(Parser& parser, bool setupRead);
    void Write(FileStruct& file) const;
    static void AddToChecksum(Parser& parser, uint32_t& crc);

    // The position + 1, 0 for an unknown name.
    int Find(const char* name) const;
    int FindAndMark(const char* name);

    struct Sample {
        int column = -1, row = -1;
        uint8_t raw = 0;   // the cell's own type
        uint8_t type = 0;  // the one it counts as
    };
    // False when the point lies in the cell sampled last.
    bool SampleCached(float x, float y, Sample& cache) const;
};
