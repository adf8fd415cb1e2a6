/*
 * Keeps the terrain types and a raster that tells the type of each cell. Raster values, Find and
 * SampleCached count types from 1, with 0 for none, whereas a type's Group is an index from 0.
 * Read takes the types from the parser's text, then the raster and the types' areas from a binary
 * file; Write gives back the text part alone. Because numbers are places in the list, the order of
 * the types must not change.
 */
#include "state/map/terrain_type_map.h"

#include <algorithm>
#include <cmath>

#include "core/failure.h"
#include "core/files/crc32.h"
#include "core/files/file.h"
#include "core/memory/bit_stream.h"
#include "core/text/parser.h"
#include "core/text/text.h"
#include "nav/border_set.h"
#include "rules/missiles/missile_type.h"
#include "rules/modifiers/references.h"
#include "rules/units/unit_type.h"
#include "state/map/map_view.h"
#include "world/color_bytes.h"

TerrainType TerrainType::Read(Parser& parser) {
    TerrainType type;
    type.Name = CutText(parser.ReadString(), 63);
    if (parser.MatchEitherKeyword("NameIDX", "StringIDX")) type.NameTextId = static_cast<int32_t>(parser.ReadInt());
    if (parser.MatchKeyword("DescriptionIDX")) type.DescriptionTextId = static_cast<int32_t>(parser.ReadInt());
    if (parser.MatchKeyword("Color")) parser.ReadColor(type.Color);
    return type;
}

static std::vector<TerrainType> ReadTypes(Parser& parser) {
    std::vector<TerrainType> types;
    while (parser.MatchKeyword("Terrain")) {
        TerrainType type = TerrainType::Read(parser);
        // A type is its own group unless it names an earlier one. Only types already in the list
        // can be found, so a later or unknown name leaves it on its own.
        type.Group = static_cast<int32_t>(types.size());
        if (parser.MatchKeyword("Group")) {
            std::string group = parser.ReadString();
            auto first = std::ranges::find_if(types, [&](const TerrainType& t) { return EqualNoCase(t.Name, group); });
            if (first != types.end()) type.Group = static_cast<int32_t>(first - types.begin());
        }
        types.push_back(std::move(type));
        if (types.size() > TerrainTypeMap::MaxTypes) FatalError("Too many terrain types defined!\n");
    }
    return types;
}

std::unique_ptr<TerrainTypeMap> TerrainTypeMap::Read(Parser& parser, bool setupRead) {
    auto map = std::make_unique<TerrainTypeMap>();
    map->FileName = parser.ReadString();
    map->Types = ReadTypes(parser);
    if (parser.MatchKeyword("Generate")) {
        parser.ExpectKeyword("from");
        map->GenerateFrom = parser.ReadString();
    }
    // A setup needs only the types, and a map to be generated doesn't take its raster from the
    // file. Both return without a raster, and SampleCached then gives 0.
    if (setupRead || !map->GenerateFrom.empty()) return map;

    FileStruct file;
    file.Open(map->FileName.c_str(), "rb", true);
    auto raster = EncodedMapRaster::Read(file);
    map->Width = raster->Width();
    map->Height = raster->Height();
    map->Raster.Publish(std::move(raster));
    // The areas follow the raster, with one leading byte per type in list order, so the text must
    // list as many types as the file was made for.
    for (TerrainType& type : map->Types) {
        uint8_t hasArea;
        file.Read(&hasArea, 1);
        if (!hasArea) continue;
        type.Area = std::make_shared<BorderSet>();
        type.Area->Read(file);
    }
    return map;
}

void TerrainTypeMap::Write(FileStruct& file) const {
    file.Printf("TerrainTypeMap \"%s\"\n", EscapeQuotedText(FileName).c_str());
    for (size_t i = 0; i < Types.size(); i++) {
        const TerrainType& type = Types[i];
        file.Printf("  Terrain \"%s\"  ", EscapeQuotedText(type.Name).c_str());
        if (type.NameTextId != -1) file.Printf("NameIDX %d  ", type.NameTextId);
        if (type.DescriptionTextId != -1) file.Printf("DescriptionIDX %d  ", type.DescriptionTextId);
        file.Printf("Color RGBA %d %d %d %d", ColorByte(type.Color.r), ColorByte(type.Color.g), ColorByte(type.Color.b),
                    ColorByte(type.Color.a));
        // Writes only groups that ReadTypes can resolve, those of earlier types; a type in its own
        // group needs no entry.
        if (type.Group >= 0 && type.Group < static_cast<int32_t>(i))
            file.Printf("  Group \"%s\"\n", EscapeQuotedText(Types[type.Group].Name).c_str());
        else
            file.Printf("\n");
    }
    file.Printf("\n");
}

// Must read the same words as Read, or the parser would stop at the wrong place. The raster file,
// groups and names count; colours, text numbers and the source of a generated map don't.
void TerrainTypeMap::AddToChecksum(Parser& parser, uint32_t& crc) {
    AddRasterFileToCrc(parser.ReadString().c_str(), crc);
    std::vector<TerrainType> types = ReadTypes(parser);
    if (!types.empty()) {
        BitStream stream;
        for (const TerrainType& type : types) {
            stream.WriteUInt32(type.Group);
            stream.WriteString(type.Name);
        }
        UpdateBitStreamCrc32(stream, crc);
    }
    if (parser.MatchKeyword("Generate")) {
        parser.ExpectKeyword("from");
        parser.ReadString();
    }
}

int TerrainTypeMap::Find(const char* name) const {
    auto type = std::ranges::find_if(Types, [&](const TerrainType& t) { return EqualNoCase(t.Name, name); });
    return type != Types.end() ? static_cast<int>(type - Types.begin()) + 1 : 0;
}

int TerrainTypeMap::FindAndMark(const char* name) {
    int position = Find(name);
    if (position > 0) Types[position - 1].Used = true;
    return position;
}

// Returns whether the cell changed, not the type: a new cell of the same type gives true as well.
// On false the cache still holds the answer and the raster isn't read.
bool TerrainTypeMap::SampleCached(float x, float y, Sample& cache) const {
    RasterCell cell = MapToCell(x, y, Width);
    if (cell.column == cache.column && cell.row == cache.row) return false;
    cache.column = cell.column;
    cache.row = cell.row;
    RasterReader raster = Raster.Read();
    cache.raw = cache.type = raster ? static_cast<uint8_t>(raster->SampleAt(x, y)) : 0;
    // Values without an entry in the list stay as they are in both fields.
    if (cache.raw == 0 || cache.raw > Types.size()) return true;
    int group = Types[cache.raw - 1].Group;
    // Moves to the group's type by one step and back to counting from 1: a raw value of 5 whose
    // group is 1 gives type 2. A type in its own group, 4 here, keeps 5.
    if (group >= 0 && group < cache.raw - 1) cache.type = static_cast<uint8_t>(group + 1);
    return true;
}
