/*
 * Finds the nearest ground of a wanted class around a place, for water points and for cities
 * standing off land. The search collects raster leaves in a square that doubles until one yields
 * an accepted point, and each caller passes its own condition for accepting.
 */
#include "world/nearest_ground.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "state/map/map_struct.h"

namespace {

// The short way round the globe.
float EastOf(float x, float reference) { return x - reference - std::round(x - reference); }

// Looks through ever larger squares for the nearest ground of the class at a place that is accepted.
template <class Accept>
std::optional<Vec2> FindNearestGround(const EncodedMapRaster& raster, Vec2 place, float firstRadius, int terrainClass,
                                      Accept&& accept) {
    const float x = place.x, y = place.y / 2;  // as the leaves are measured
    const float inset = 2 / float(raster.Width());
    for (float radius = firstRadius; radius < 1; radius *= 2) {
        std::optional<Vec2> found;
        float nearest = std::numeric_limits<float>::max();
        for (const LeafSquare& leaf : raster.CollectLeavesInArea(place.x, place.y, radius)) {
            if (DecodeCellTerrainClass(leaf.value) != terrainClass) continue;
            const float half = leaf.side / 2;
            // Places the leaf beside x even across the seam: for x = 0.01 a leaf centred at 0.99
            // is put at -0.01, so clamping and distances work as on a plane.
            const Vec2 centre{x + EastOf(leaf.x + half, x), leaf.y + half};
            const Vec2 edge{std::clamp(x, centre.x - half, centre.x + half), std::clamp(y, leaf.y, leaf.y + leaf.side)};
            const float distance = std::hypot(edge.x - x, edge.y - y);
            if (distance >= nearest) continue;

            const float toCentre = std::hypot(centre.x - edge.x, centre.y - edge.y);
            // The nearest point lies on the leaf's border, where sampling could hit the neighbour,
            // so it is moved a little towards the centre. A distance of zero takes the other
            // branch and avoids a division by zero.
            const float share = toCentre > inset ? inset / toCentre : 1;  // never out of a small leaf again
            const Vec2 candidate{WrapMapX(std::lerp(edge.x, centre.x, share)), 2 * std::lerp(edge.y, centre.y, share)};
            if (!accept(candidate)) continue;
            found = candidate;
            nearest = distance;
        }
        if (found) return found;
    }
    return std::nullopt;
}

}  // namespace

std::optional<Vec2> FindNearestWaterPoint(const EncodedMapRaster& raster, Vec2 place, Vec2 origin) {
    return FindNearestGround(raster, place, 5.0f / 4096, TerrainWater, [&](Vec2 water) {
        // The dot product of the ways from the origin to the water and to the place; it is
        // negative once they are more than 90 degrees apart.
        return EastOf(water.x, origin.x) * EastOf(place.x, origin.x) + (water.y - origin.y) * (place.y - origin.y) >= 0;
    });
}

void MoveCitiesOntoLand(MapStruct& map) {
    RasterReader land = map.GetLayerRaster(LandLayer).Read(), regions = map.RegionRaster.Read();
    if (!land) return;
    // Without a region raster all places compare equal, so any land will do.
    auto regionAt = [&](Vec2 place) { return regions ? DecodeCellOwner(regions->SampleAt(place.x, place.y)) : -1; };
    for (auto& city : map.Cities) {
        const Vec2 place{city->Position.mapX, city->Position.mapY};
        // The mark is set before the search, so a city that finds no land keeps both its place and
        // the mark.
        city->Relocated = DecodeCellTerrainClass(land->SampleAt(place.x, place.y)) != TerrainLand;
        if (!city->Relocated) continue;
        auto sameRegion = [&](Vec2 other) { return regionAt(other) == regionAt(place); };
        if (std::optional<Vec2> ashore = FindNearestGround(*land, place, 5.0f / 1024, TerrainLand, sameRegion))
            city->MoveTo(ashore->x, ashore->y);
    }
}
