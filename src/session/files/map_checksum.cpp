#include "session/files/map_checksum.h"

#include <map>

#include "core/failure.h"
#include "core/files/crc32.h"
#include "core/files/file.h"
#include "core/memory/bit_stream.h"
#include "core/text/parser.h"
#include "core/text/text.h"
#include "script/script_grammar.h"
#include "seams/scripts.h"
#include "session/files/player_block.h"
#include "state/map/map_struct.h"
#include "state/map/terrain_type_map.h"
#include "state/player.h"
#include "world/city_list.h"

// A checksum of everything in a map that shapes the game, so that players with different maps are told in time.

namespace {

struct CheckedMap {
    uint32_t checksum;
    bool complete;
};
struct OrderWithoutCase {
    using is_transparent = void;
    bool operator()(std::string_view a, std::string_view b) const { return OrderNoCase(a, b) < 0; }
};
std::map<std::string, CheckedMap, OrderWithoutCase> checkedMaps;

void SkipCountryFileNames(Parser& reader, uint32_t& crc) {
    reader.ReadString();
    reader.ExpectKeyword("Borders");
    reader.ReadString();
    reader.ExpectKeyword("Ownership");
    AddRasterFileToCrc(reader.ReadString().c_str(), crc);
    reader.ExpectKeyword("Default");
    if (!reader.MatchKeyword("AUTO_FROM_SAVE")) reader.ReadString();
    if (reader.MatchKeyword("GDPInfo")) reader.ReadString();
}

CityList ReadCheckedCities(Parser& reader) {
    const std::vector<std::string> folders{"Unit/Images/City"};
    if (!reader.MatchKeyword("FromFile")) return ReadCityList(reader, false, folders);
    std::string name = reader.ReadString();
    if (reader.MatchKeyword("Generate") && reader.MatchKeyword("From")) name = reader.ReadString();
    Parser list;
    if (!list.OpenFile(name.c_str())) FatalError("File does not exists: %s\n", name.c_str());
    return ReadCityList(list, false, folders);
}

void AddCities(Parser& reader, BitStream& stream) {
    while (reader.MatchKeyword("ModelsPath")) {
        reader.ReadString();
        reader.MatchKeyword("Generate");
    }
    auto maxPerPlayer = reader.MatchKeyword("MaxPerPlayer") ? static_cast<uint32_t>(reader.ReadInt()) : INT_MAX;
    CityList cities = ReadCheckedCities(reader);
    if (reader.MatchKeyword("relocate")) {
        std::string name = reader.ReadString();
        Parser relocations;
        if (!reader.MatchKeyword("generate") && relocations.OpenFile(name.c_str()))
            while (relocations.MatchKeyword("reloc")) {
                stream.WriteString(relocations.ReadString());
                for (int i = 0; i < 2; i++) stream.WriteFloatMilli(relocations.ReadFloat());
            }
    }
    if (reader.MatchKeyword("SetTotalInitialPopulation")) {
        std::string player;
        while (reader.TryReadString(player)) stream.WriteInt64(reader.ReadInt());
    }
    stream.WriteUInt32(maxPerPlayer);
    for (const auto& city : cities) city->WriteChecksumData(stream);
}

void AddTolerances(Parser& reader, BitStream& stream) {
    constexpr const char* keywords[] = {"MIN_POSITIONING_DISTANCE", "BOARD_TOLERANCE", "HOST_TOLERANCE"};
    float values[] = {100, 200, 25};
    reader.SetSeparatorCharacters("()");
    while (const std::optional<int> keyword = reader.SkipToOneOf(keywords)) values[*keyword] = reader.ReadFloat();
    for (float value : values) stream.WriteFloatMilli(value);
}

// The nations and cities, which follow the name of the ownership map. False when the cities are missing.
bool AddNations(Parser& reader, uint32_t& crc) {
    AddRasterFileToCrc((reader.ReadString() + ".cmap").c_str(), crc);
    bool multiCountry = reader.MatchKeyword("MultiCountry");
    if (multiCountry) SkipCountryFileNames(reader, crc);
    BitStream stream;
    while (reader.MatchKeyword("Player")) {
        Player player;
        ChecksumPlayerBlock(player, reader, stream, multiCountry);
    }
    bool hasCities = reader.SkipTo("Cities");
    if (hasCities) {
        AddCities(reader, stream);
        AddTolerances(reader, stream);
    }
    UpdateBitStreamCrc32(stream, crc);
    return hasCities;
}

// False when the file and those that it uses lack something that every playable map has.
bool AddMap(Parser& reader, uint32_t& crc, bool& hasData) {
    while (!reader.AtEnd()) {
        if (const std::unique_ptr<Parser> used = reader.ReadUseDirective()) {
            if (AddMap(*used, crc, hasData)) return true;
            continue;
        }
        if (reader.MatchKeyword("OwnershipMap")) return hasData && AddNations(reader, crc);
        if (reader.MatchEitherKeyword("WaterMapLand", "WaterMapNoIce")) {
            AddRasterFileToCrc((reader.ReadString() + ".cmap").c_str(), crc);
            continue;
        }
        if (reader.MatchKeyword("TerrainTypeMap")) {
            TerrainTypeMap::AddToChecksum(reader, crc);
        } else if (reader.MatchKeyword("LandingPairs")) {
            UpdateFileCrc32(reader.ReadString().c_str(), crc);
        } else if (reader.MatchKeyword("HeightMap")) {
            AddRasterFileToCrc(reader.ReadString().c_str(), crc);
        } else if (!reader.MatchEitherKeyword("WaterMap", "ConditionalWaterMap")) {
            reader.SkipWord();
            continue;
        }
        hasData = true;
    }
    return false;
}

CheckedMap CheckMap(const char* path) {
    // One broken map must not end a list of maps.
    GuardedLoad guard;
    uint32_t crc = Crc32Start;
    try {
        Parser reader;
        std::string name;
        if (!reader.OpenFile(path)) return {0, false};
        RegisterScriptKeywords(reader);
        reader.MatchKeyword("MAP");
        reader.ReadLocalizedText("Name", name);
        if (name.empty()) return {0, false};
        bool hasData = false, complete = AddMap(reader, crc, hasData);
        return {~crc, complete};
    } catch (const DataError&) {
        return {~crc, false};
    }
}

}  // namespace

bool ComputeMapChecksum(const char* mapPath, uint32_t& checksum) {
    auto known = checkedMaps.find(mapPath);
    if (known == checkedMaps.end()) known = checkedMaps.emplace(mapPath, CheckMap(mapPath)).first;
    checksum = known->second.checksum;
    return known->second.complete;
}

void ClearMapChecksumCache() { checkedMaps.clear(); }

bool ReadMapDisplayName(const char* mapPath) {
    Parser reader;
    if (!reader.OpenFile(mapPath)) return false;
    reader.MatchKeyword("MAP");
    std::string name;
    reader.ReadLocalizedText("Name", name);
    return !name.empty();
}
