/*
 * Builds cities and works out what depends on their name, place and population: label texts and
 * widths, region and land area, size picture and destruction level. These don't follow by
 * themselves: after a move the region index and land area need their own updates, and after a
 * change of display name or language the label does. Figures kept for two worlds are read from the
 * reference one, and CopyToHeadWorld carries them over to the head. The lookups search the cities
 * of the current map one by one.
 */
#include "state/map/city.h"

#include <algorithm>
#include <cmath>

#include "core/failure.h"
#include "core/files/file.h"
#include "core/memory/bit_stream.h"
#include "core/text/language.h"
#include "core/text/text.h"
#include "graph/fonts.h"
#include "graph/lazy_image.h"
#include "graph/sprite.h"
#include "seams/units.h"
#include "state/map/map_struct.h"
#include "state/units/unit.h"
#include "state/units/unit_ids.h"

std::array<LazyImage*, 7> DestructionImages;

// DisplayName is copied from Name, which works because Name is declared first in the class and so
// is initialised first.
City::City(const char* name, int population, int owner, float mapX, float mapY, bool withUnits)
    : Name(CutText(name, 127)),
      DisplayName(Name),
      Population{population, population},
      OriginalPopulation(population),
      Owner(owner),
      OriginalOwner(owner),
      Position(mapX, mapY) {
    // Such a city keeps UID 0, and its label stays empty until UpdateLabel is called.
    if (!withUnits) return;
    UID = MakeCityUID();
    for (WorldHalf half : BothWorlds) {
        Unit* unit = CityUnit[half] = NewCityUnit(*this, half);
        // Each record starts as a ghost at the city's own place.
        for (VisibilityRecord& record : unit->Visibility) {
            record.vis = -1;
            record.ghost = true;
            record.pos = Position;
        }
    }
    UpdateLabel();
}

City::~City() {
    for (Unit* unit : CityUnit)
        if (unit) FreeUnit(unit);
}

// Level 0 has no digit in its file name. If only the base picture and the one numbered 2 exist,
// levels 0 and 1 show the base and levels 2 and 3 show number 2. The default pictures serve just
// the levels before the first own one.
void City::LoadImages(const std::string& base, bool keepName) {
    auto makeSprite = [](LazyImage* image) {
        auto sprite = std::make_unique<AtlasSprite>();
        sprite->image = image;
        return sprite;
    };
    if (keepName) ImageName = base;
    LazyImage* own = nullptr;  // the last of its own pictures serves for lower populations too
    for (int level = 0; level < 4; level++) {
        std::string number = level ? std::to_string(level) : "";
        std::string file = base + number + ".png";
        if (FileExists(file.c_str())) own = GetLazyImage(file);
        SizeImages[level] = makeSprite(own ? own : GetLazyImage("Units/Images/City/Default" + number + ".png"));
    }
}

void City::LoadModel(const std::string& file) {
    if (FileExists(file.c_str())) ModelFile = file;
}

// The visibility records move along, so that they don't keep the old place. Region index and land
// area stay as they were.
void City::MoveTo(float mapX, float mapY) {
    Position.SetFromMapCoords(mapX, mapY);
    for (Unit* unit : CityUnit) {
        if (!unit) continue;
        unit->Position.SetFromMapCoords(mapX, mapY);
        for (VisibilityRecord& record : unit->Visibility) record.pos = Position;
    }
}

void City::UpdateRegionIndex(const MapStruct& map) {
    RasterReader regions = map.RegionRaster.Read();
    // Without a region raster the owner's number serves as the region index.
    RegionIndex = regions ? DecodeCellOwner(regions->SampleAt(Position.mapX, Position.mapY)) : Owner;
}

void City::UpdateLandArea(const MapStruct& map) {
    // Starting from 0, which decodes to TerrainNone, makes the area -1 if the sampling writes no
    // cell.
    int32_t cell = 0;
    map.SampleRaster(Position.mapX, Position.mapY, LandLayer, cell);
    LandArea = DecodeCellTerrainClass(cell) == TerrainLand ? DecodeCellConnectionArea(cell) : -1;
}

void City::UpdateLabel() {
    MapName = ShownName = TranslateKeyedText(DisplayName.c_str());
    UpperCaseUtf8(MapName);
    // Measured after the change to capitals, as the two texts differ in width. FontSizeCount must
    // not exceed the 12 entries of LabelWidths.
    for (int size = 0; size < FontSizeCount; size++)
        LabelWidths[size] = {GetTextWidthInFace(ShownName, size, FontBasic),
                             GetTextWidthInFace(MapName, size, FontAlt)};
}

void UpdateAllCityLabels() {
    if (!CurrentMap) return;
    for (auto& city : CurrentMap->Cities) city->UpdateLabel();
}

// The city's own figures are copied even when a unit is missing. Of the units, the blockers, the
// start of the siege and the explosion list are copied, while the head's delays and besiegers are
// emptied.
void City::CopyToHeadWorld() {
    Population.head = Population.reference;
    StrikeCount.head = StrikeCount.reference;
    StrikeLoad.head = StrikeLoad.reference;
    ToldAsTaken.head = ToldAsTaken.reference;
    if (!CityUnit.reference || !CityUnit.head) return;
    const Unit& reference = *CityUnit.reference;
    Unit& head = *CityUnit.head;
    head.Delays.clear();
    head.PotentialBlockers = reference.PotentialBlockers;
    head.BesiegedSince = reference.BesiegedSince;
    head.BesiegedBy = {};
    // Takes both locks in one step, so that two threads locking the same pair in opposite order
    // can't block each other.
    std::scoped_lock lock(reference.AffectedByExplosion.lock, head.AffectedByExplosion.lock);
    head.AffectedByExplosion.list = reference.AffectedByExplosion.list;
}

// A place without a region counts as not unowned.
bool City::IsInUnownedRegion() const {
    const Region* region = GetRegionByIndex(RegionIndex);
    return region && !region->IsOwned();
}

// How many of the shares, from the largest down, the population has fallen to or below.
template <size_t Count>
static int CountLostShares(int population, int original, const double (&shares)[Count]) {
    // With 600 left of 1000 and the shares 0.99, 0.7 and 0.25, the first two limits, 990 and 700,
    // are reached and the result is 2. When both numbers are 0, all shares count as lost.
    return static_cast<int>(
        std::ranges::count_if(shares, [&](double share) { return population <= share * original; }));
}

// The three shares give a level from 0 to 3, one for each picture. The result is null until
// LoadImages has run.
const AtlasSprite* City::GetSizeImage() const {
    return SizeImages[CountLostShares(Population.reference, OriginalPopulation, {0.99, 0.7, 0.25})].get();
}

// Six shares give 0 to 6: with 600 left of 1000 the limits 990, 850 and 650 are reached, so the
// level is 3.
int City::GetDestructionLevel() const {
    return CountLostShares(Population.reference, OriginalPopulation, {0.99, 0.85, 0.65, 0.45, 0.25, 0.1});
}

void LoadDestructionImages() {
    for (size_t i = 0; i < DestructionImages.size(); i++)
        DestructionImages[i] = GetLazyImage("Images/Destruction" + std::to_string(i) + ".png");
}

float City::GetAngleTo(const GlobePoint& point) const { return AngularDistance(Position.vector, point.vector); }
float City::GetRangeDistanceTo(const GlobePoint& point) const { return GetAngleTo(point) * KmPerRadian; }

// Of the two populations only the reference world's goes in. The order and form of the fields are
// part of the checksum.
void City::WriteChecksumData(BitStream& stream) const {
    stream.WriteUInt32(Population.reference);
    stream.WriteUInt32(OriginalPopulation);
    stream.WriteFloatMilli(Position.mapX);
    stream.WriteFloatMilli(Position.mapY);
}

City* FindCityByUID(uint32_t uid) {
    if (!CurrentMap) return nullptr;
    // Cities made without units all have UID 0, so a search for 0 gives the first of them on the
    // map.
    auto city = std::ranges::find(CurrentMap->Cities, uid, [](const auto& c) { return c->UID; });
    return city != CurrentMap->Cities.end() ? city->get() : nullptr;
}

// The member pointer chooses which name is compared, without regard to case; the first match wins.
static City* FindCity(std::string City::*field, const char* name, bool mustExist) {
    if (CurrentMap)
        for (auto& city : CurrentMap->Cities)
            if (EqualNoCase((*city).*field, name)) return city.get();
    if (!mustExist) return nullptr;
    // Where missing names are tolerated, the map's first city stands in for the unknown one, and
    // the result is null only without a map or cities.
    if (MissingNamesTolerated) return CurrentMap && !CurrentMap->Cities.empty() ? CurrentMap->Cities[0].get() : nullptr;
    WriteInfoDump("City not found");
    FatalError("City not found: %s\n", name);
}

City* FindCityByName(const char* name, bool mustExist) { return FindCity(&City::Name, name, mustExist); }
City* FindCityByDisplayName(const char* name, bool mustExist) { return FindCity(&City::DisplayName, name, mustExist); }
