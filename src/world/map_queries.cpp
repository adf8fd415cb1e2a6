/*
 * Answers the simulation's questions about the map: which movement raster fits a unit, what
 * terrain was edited, which units are near a point, which regions touch, and whether timed events
 * are due. Terrain edits go into a list and at once into a published raster, and the list can be
 * replayed later. Searches near a point rely on buckets that must be filled beforehand with the
 * same index formula. Region questions decode packed raster values or walk the region list, mostly
 * taking owners from one shared table.
 */
#include <algorithm>
#include <cmath>
#include <mutex>

#include "core/files/file.h"
#include "graph/sound.h"
#include "nav/border_set.h"
#include "rules/level_rules.h"
#include "rules/missiles/values.h"
#include "rules/units/states.h"
#include "rules/units/values.h"
#include "state/map/city.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/relations.h"
#include "state/units/unit.h"
#include "state/world_events.h"
#include "state/world_state.h"
#include "world/map_edits.h"
#include "world/scenario_info.h"

// ---- Movement layers ----

static int SelectLayer(const MapStruct& map, int layer, const PublishedRaster*& raster) {
    // A layer is usable only with both its raster and its graph. The returned number tells the
    // caller which layer was really taken, so that it goes on with the matching graph.
    if (!map.MovementRasters[layer] || !map.CPGraphSlots[layer]) layer = WaterLayer;
    raster = &map.MovementRasters[layer];
    return layer;
}

int MapStruct::SelectWaterRasterForUnit(const Unit* unit, const PublishedRaster*& raster) const {
    return SelectWaterRasterForUnitType(unit ? unit->Type : nullptr, raster);
}

int MapStruct::SelectWaterRasterForUnitType(const UnitType* type, const PublishedRaster*& raster) const {
    return SelectLayer(*this, type ? GetTerrainDomain(*type) : WaterLayer, raster);
}

int MapStruct::SelectWaterRasterForType(const UnitType* type, const PublishedRaster*& raster) const {
    // Here the unit class decides, not the terrain domain, so a missing type and the remaining
    // classes all get water.
    bool land = type && (type->UnitClass == GroundClass || type->UnitClass == CityClass);
    return SelectLayer(*this, land ? LandLayer : WaterLayer, raster);
}

// ---- Edits of the terrain ----

static std::mutex ModificationsLock;

void MapModification::Apply(MapStruct& map) const {
    map.MovementRasters[map.GetRasterLayer(layer)].Edit([&](EncodedMapRaster& raster) { Apply(raster); });
}

void MapModification::Apply(EncodedMapRaster& raster) const {
    // An edit beyond the map lands on its edge: column -3 becomes 0, and a column equal to the
    // width becomes the last one.
    RasterCell cell{std::clamp(column, 0, raster.Width() - 1), std::clamp(row, 0, raster.Height() - 1)};
    int32_t value = raster.SampleCell(cell.column, cell.row);
    raster.SetCell(cell, EncodeCellConnectionArea(EncodeCellTerrainClass(value, terrainClass), area));
}

const MapModification& MapStruct::AddModification(int sourceColumn, int sourceRow, int targetColumn, int targetRow,
                                                  int layer) {
    // Stays 0 if the sampling writes nothing, and the edit then carries what 0 decodes to.
    int32_t source = 0;
    SampleRasterCell(sourceColumn, sourceRow, layer, source);
    {
        // Guards the list against IsModifiedCell on other threads. It is released before the
        // raster is edited, so readers don't wait for that; the later reads of the last entry rely
        // on edits being added by one thread at a time.
        std::lock_guard hold(ModificationsLock);
        Modifications.push_back(
            {targetColumn, targetRow, DecodeCellTerrainClass(source), DecodeCellConnectionArea(source), layer});
    }
    Modifications.back().Apply(*this);
    return Modifications.back();
}

bool IsModifiedCell(const MapStruct& map, int column, int row) {
    std::lock_guard hold(ModificationsLock);
    return std::ranges::any_of(map.Modifications,
                               [&](const MapModification& edit) { return edit.column == column && edit.row == row; });
}

void MapStruct::ApplyModifications() {
    for (PublishedRaster& published : MovementRasters) {
        // Compares rasters by address and not by layer number, so edits of different layers that
        // resolve to one raster are replayed together.
        auto concerned = [&](const MapModification& edit) { return &GetLayerRaster(edit.layer) == &published; };
        if (std::ranges::none_of(Modifications, concerned)) continue;
        published.Edit([&](EncodedMapRaster& raster) {
            // List order matters: where two edits hit the same cell, the later one must win, as it
            // did when they were made.
            for (const MapModification& edit : Modifications)
                if (concerned(edit)) edit.Apply(raster);
        });
    }
}

// ---- Cities near a point ----

static int BucketRow(float y) {
    return std::clamp(static_cast<int>(MapStruct::BucketRows * y), 0, MapStruct::BucketRows - 1);
}

void MapStruct::AddToUnitBucket(Unit* unit, float x, float y) {
    // Buckets lie column by column, and CollectUnitsNear has to use the same formula. Clamping
    // puts x = 1 into the last column instead of past the end.
    int column = std::clamp(static_cast<int>(BucketColumns * x), 0, BucketColumns - 1);
    UnitBuckets[column * BucketRows + BucketRow(y)].push_back(unit);
}

std::vector<Unit*> MapStruct::CollectUnitsNear(const GlobePoint& point, float km, PlayerSet players) const {
    std::vector<Unit*> units;
    // Written as a negation so that NaN also ends here.
    if (!(km >= 0)) return units;
    // Turns the distance into an angle at the globe's centre: 20480 km or more gives Pi, 2048 km a
    // tenth of it. The latitude runs from -Pi/2 at mapY 0 to Pi/2 at mapY 1.
    float radius = std::min(km / 20480, 1.0f) * Pi, latitude = (point.mapY - 0.5f) * Pi;
    // How far around the globe the circle reaches: all around once a pole lies in it.
    float reach = std::fabs(latitude) + radius < Pi / 2 ? std::asin(std::sin(radius) / std::cos(latitude)) : Pi;
    // Left unwrapped, so a circle across the map's seam stays one continuous range that may start
    // below 0 or end past the last column.
    int first = static_cast<int>(std::floor((point.mapX - reach / (2 * Pi)) * BucketColumns));
    int last = static_cast<int>(std::floor((point.mapX + reach / (2 * Pi)) * BucketColumns));
    // A circle that reaches all around would otherwise visit its first column again at the end and
    // list those units twice.
    last = std::min(last, first + BucketColumns - 1);
    int top = BucketRow(point.mapY - radius / Pi), bottom = BucketRow(point.mapY + radius / Pi);
    // The buckets only narrow the choice; the distance test decides. Wrapping happens at the
    // lookup, where column -1 becomes the last one.
    for (int column = first; column <= last; column++)
        for (int row = top; row <= bottom; row++)
            for (Unit* listed : UnitBuckets[(column + 2 * BucketColumns) % BucketColumns * BucketRows + row]) {
                // In the head world a city's entry stands for its current head unit, which may be
                // null.
                Unit* unit = InHeadWorld() && listed->City ? listed->City->CityUnit.head : listed;
                if (unit && players.Has(unit->Owner) && GetGlobeDistanceInRangeUnits(point, unit->Position) < km)
                    units.push_back(unit);
            }
    return units;
}

void MapStruct::AssignCitiesToRegions() {
    // A raster that is already published means there is nothing to do. Otherwise it is loaded just
    // for this loop and dropped at the end; without a file the cities are still updated.
    if (RegionRaster) return;
    FileStruct file;
    if (!RegionRasterFile.empty() && file.Open(RegionRasterFile.c_str(), "rb"))
        RegionRaster.Publish(EncodedMapRaster::Read(file));
    for (auto& city : Cities) {
        city->UpdateRegionIndex(*this);
        city->UpdateLandArea(*this);
    }
    RegionRaster.Publish(nullptr);
}

// ---- Regions ----

static void AddOnce(std::vector<Region*>& regions, Region* region) {
    if (std::ranges::find(regions, region) == regions.end()) regions.push_back(region);
}

PlayerSet MapStruct::GetRegionOwnerMaskAt(float x, float y) const {
    PlayerSet owners;
    RasterReader raster = RegionShareRaster.Read();
    if (!raster) return owners;
    // Each byte holds a region number plus one, and a zero byte ends the list: 0x0503 names
    // regions 2 and 4.
    for (uint32_t shares = raster->SampleAt(x, y); shares & 0xFF; shares >>= 8)
        owners.Add(RegionOwnerTable[(shares & 0xFF) - 1]);
    return owners;
}

void MapStruct::CollectFrontRegions(PlayerSet some, PlayerSet others, std::vector<Region*>& out) const {
    // Each pair is met once, so both directions are tested. Only the side owned by one of the
    // first players is added, and unowned regions never form a front.
    for (size_t i = 0; i < Regions.size(); i++)
        for (size_t j = i + 1; j < Regions.size(); j++) {
            int a = Regions[i]->Index, b = Regions[j]->Index;
            int ownerA = RegionOwnerTable[a], ownerB = RegionOwnerTable[b];
            if (!RegionAdjacency[a][b] || ownerA >= PlayerCount || ownerB >= PlayerCount) continue;
            if (some.Has(ownerA) && others.Has(ownerB)) AddOnce(out, Regions[i].get());
            if (others.Has(ownerA) && some.Has(ownerB)) AddOnce(out, Regions[j].get());
        }
}

void MapStruct::CollectFrontRegionsOfPlayers(int playerA, int playerB, std::vector<Region*>& out) const {
    CollectFrontRegions(PlayerSet(playerA), PlayerSet(playerB), out);
}

void MapStruct::CollectIsolatedRegions(int player, std::vector<Region*>& out) const {
    for (const auto& region : Regions) {
        if (RegionOwnerTable[region->Index] != player) continue;
        // The region itself is among those tested, so its own entry in the adjacency table must be
        // zero for it to count as isolated.
        auto touches = [&](const auto& other) { return RegionAdjacency[region->Index][other->Index] != 0; };
        if (std::ranges::none_of(Regions, touches)) AddOnce(out, region.get());
    }
}

void MapStruct::CollectRegionsWithFlag(int player, int other, std::vector<Region*>& out) const {
    for (const auto& region : Regions)
        if (region->Owner == player && region->HasUnitsOf(other)) AddOnce(out, region.get());
}

int MapStruct::GetPlayerBorderKind() const {
    int kind = 0;
    for (int player = 0; player < PlayerCount; player++)
        if (PlayerTable[player].Active && PlayerBorderSets[player])
            kind = std::max<int>(kind, PlayerBorderSets[player]->GetKind());
    return std::min(kind, 2);
}

bool MapStruct::IsNonAlliedRegionAt(float x, float y, int player) const {
    auto isForeign = [&](int region) {
        int owner = RegionOwnerTable[region];
        return owner < PlayerCount && !IsAlliedWith(player, owner);
    };
    if (RasterReader raster = RegionSetRaster.Read()) {
        // Up to three regions in the value itself, or the number of a list.
        uint32_t set = raster->SampleAt(x, y);
        // The low seven bits hold a count up to 3, followed by eight bits per region: 2 + (5 << 7)
        // + (9 << 15) means regions 5 and 9. With a count of 4 or more, the upper bits are an
        // index into RegionSets, and an index past its end is ignored.
        if (set & 0x7C) {
            if (set >> 7 < RegionSets.size() && std::ranges::any_of(RegionSets[set >> 7], isForeign)) return true;
        } else {
            for (uint32_t i = 0; i < (set & 0x7F); i++)
                if (isForeign(set >> (7 + 8 * i) & 0xFF)) return true;
        }
    }
    if (RasterReader raster = RegionShareRaster.Read())
        for (uint32_t shares = raster->SampleAt(x, y); shares & 0xFF; shares >>= 8)
            if (isForeign((shares & 0xFF) - 1)) return true;
    return false;
}

// ---- Time ----

bool MapStruct::IsProductionFullyDegraded(int player) const {
    return GetCurrentWorld() && GetProductionDegradation(player) >= std::min(1.0f, ProductionEfficiencyRules.MaxLevel);
}

bool MapStruct::IsScenarioEndDue() {
    if (!ScenarioInfo || ScenarioInfo->GetMissionState() == 4) return false;
    int64_t tick = referenceWorld ? referenceWorld->tick : 0;
    // The first call with no end set starts the countdown, so asking has a lasting effect: at tick
    // 500 with a countdown of 3600 the end becomes 4100.
    if (ScenarioInfo->EndTick <= 0) ScenarioInfo->EndTick = tick + ScenarioInfo->EndGameCountdown;
    return tick >= ScenarioInfo->EndTick;
}

void MapStruct::UpdateNuclearWarning() {
    constexpr int ticksToRearm = 10800;
    TicksWithoutWarheads++;
    // Counts calls since a warhead last threatened the local player, so the warning can sound
    // again on the 10801st quiet call.
    if (++TicksWithoutWarheadsForPlayer > ticksToRearm) NuclearWarningPlayed = false;
    const WorldState* world = GetCurrentWorld();
    if (!world) return;
    for (const UnitNode& node : world->missiles) {
        const Unit& missile = *node.unit;
        if (!missile.MissileType || !TriggersNuclearAlert(*missile.MissileType)) continue;
        // Missiles the local player can't see must not give themselves away. Without a local
        // player each one counts, but no warning is sounded.
        if (LocalPlayer >= 0 && missile.Visibility[LocalPlayer].vis == 0) continue;
        TicksWithoutWarheads = 0;
        if (LocalPlayer < 0 || missile.CurrentOrder.empty() || missile.CurrentOrder.front().kind != otAttack) continue;
        const UnitOrder& order = missile.CurrentOrder.front();
        if (GetTerritoryOwnerAt(order.point.mapX, order.point.mapY) != LocalPlayer &&
            (!order.target || order.target->Owner != LocalPlayer))
            continue;
        // The flag makes one warning of a whole salvo, while the counter restarts for each
        // threatening missile.
        if (!NuclearWarningPlayed) Happened.warheadsAreComing();
        NuclearWarningPlayed = true;
        TicksWithoutWarheadsForPlayer = 0;
    }
}
