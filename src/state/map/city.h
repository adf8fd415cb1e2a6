#pragma once

#include <array>
#include <cstdint>
#include <list>
#include <memory>
#include <string>
#include <vector>

#include "core/geometry/globe.h"
#include "core/memory/by_world.h"
#include "core/memory/player_set.h"

class BitStream;
struct AtlasSprite;
struct CityModel;
struct LazyImage;
struct MapStruct;
struct Unit;

// How the map shows a city; the renderer's.
struct CityMarker {
    int32_t LabelFade = 0;  // 0 to 31
    float LabelX = 0, LabelY = 0, LabelWidth = 0, LabelMargin = 0;
    bool LabelVisible = false;
    int32_t StrikeEstimate = 0;
    bool BadgeShown = false;
    float BadgeTextWidth = 0;
    bool Hovered = false;
};

// A populated place.
struct City {
    // A name, a population and a place; with units it also gets its id and a city unit in each world.
    City(const char* name, int population, int owner, float mapX, float mapY, bool withUnits);
    ~City();
    City(const City&) = delete;
    City& operator=(const City&) = delete;

    uint32_t UID = 0;
    std::string Name;         // the key
    std::string DisplayName;  // the key, unless the city list renames the city
    std::string ShownName;    // in the player's language
    std::string MapName;      // the same in capitals, as the map writes it
    ByWorld<int32_t> Population;
    int32_t OriginalPopulation;
    int32_t Owner;
    int32_t OriginalOwner;
    int32_t RegionIndex = -1;
    GlobePoint Position;
    int32_t LandArea = -1;  // connection area of the land layer; -1 off land
    ByWorld<Unit*> CityUnit;
    std::array<std::unique_ptr<AtlasSprite>, 4> SizeImages;
    std::string ImageName;             // given by the city list
    std::string ModelFile;             // of its 3D model
    std::shared_ptr<CityModel> Model;  // made when it is first drawn
    // Pixels at each font size: of the shown name in the basic face, of the map's in the alternative one.
    struct LabelWidth {
        int32_t basic = 0, alternative = 0;
    };
    std::array<LabelWidth, 12> LabelWidths;
    ByWorld<int32_t> StrikeCount;
    ByWorld<float> StrikeLoad;
    ByWorld<bool> ToldAsTaken;  // by the head world, and heard in the other, until the siege ends
    int64_t NextSiegeNoticeTick = 0;
    bool Relocated = false;  // was moved onto land
    float Weight = 0;        // to the computer players
    CityMarker Marker;

    void LoadImages(const std::string& base, bool keepName);
    void LoadModel(const std::string& file);
    bool HasModel() const { return !ModelFile.empty(); }
    void MoveTo(float mapX, float mapY);  // with its units
    void UpdateRegionIndex(const MapStruct& map);
    void UpdateLandArea(const MapStruct& map);
    void UpdateLabel();
    void CopyToHeadWorld();

    bool IsInUnownedRegion() const;
    const AtlasSprite* GetSizeImage() const;
    int GetDestructionLevel() const;  // 0 whole to 6
    float GetAngleTo(const GlobePoint& point) const;
    float GetRangeDistanceTo(const GlobePoint& point) const;

    void WriteChecksumData(BitStream& stream) const;
};

using CityList = std::vector<std::unique_ptr<City>>;

// Null without a map.
City* FindCityByUID(uint32_t uid);
// With mustExist an unknown name is a fatal error.
City* FindCityByName(const char* name, bool mustExist);
City* FindCityByDisplayName(const char* name, bool mustExist);

void UpdateAllCityLabels();

extern std::array<LazyImage*, 7> DestructionImages;
void LoadDestructionImages();
