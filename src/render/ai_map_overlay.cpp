/*
 * Paints where the local player's points of one category lie into an image that the map carries,
 * each region measured against its own best point. PrepareAIMapOverlay has to run first: it sets
 * the image size and track width that the later steps share, and gives the map its image.
 * DrawAIMapOverlay then turns scores into pixels and, for orbits, also shades the ground track of
 * the one nearest the mouse.
 */
#include "render/ai_map_overlay.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "ai/map/making.h"
#include "ai/map/places.h"
#include "core/text/text_format.h"
#include "graph/display.h"
#include "graph/lazy_image.h"
#include "graph/pixels.h"
#include "render/map_camera.h"
#include "state/gate.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "ui/input.h"

// For the maker of a map: where the local player's points of a category lie, the better the brighter.

namespace {

// Of the map that was made last.
int ImageWidth, ImageHeight;
float TrackSine;  // of the half width of what a satellite sees

// Indexes past NoRegion are cut down to it, so that none runs past an array of NoRegion + 1
// entries.
int RegionAtPixel(int column, int row) {
    return std::min(GetRegionIndexAt(float(column) / float(ImageWidth), float(row) / float(ImageHeight)), NoRegion);
}

// Row by row, 0 to 1 within each region.
std::vector<float> PaintScores(int category) {
    constexpr int reach = AIMapCell::Side / 2;
    std::vector<float> scores(size_t(ImageWidth) * ImageHeight);
    std::array<float, NoRegion + 1> greatest{};
    for (int side = 0; side < AISideCount; side++)
        for (const AIPoint* point : AIPlayerPointTable.List(side, LocalPlayer, category)) {
            int x = int(std::lround(point->X * float(ImageWidth))) % ImageWidth;
            int y = int(std::lround(point->Y * float(ImageHeight))) % ImageHeight;
            float& best = greatest[RegionAtPixel(x, y)];
            best = std::max(best, point->Score);
            // Rows stop at the map's edges while columns wrap around, so a point near the left
            // edge also paints pixels at the right one.
            for (int row = std::max(0, y - reach); row < std::min(ImageHeight, y + reach); row++)
                for (int column = x - reach; column < x + reach; column++)
                    scores[size_t(row) * ImageWidth + (column + ImageWidth) % ImageWidth] = point->Score;
        }
    // A region's best is known only after all points are in, hence a second pass. A pixel is
    // divided by the best of the region it lies in itself: a score of 6 that spills into a region
    // whose best is 4 becomes 1.5, which DrawAIMapOverlay cuts to 1.
    for (size_t i = 0; i < scores.size(); i++)
        if (scores[i] > 0)
            if (float best = greatest[RegionAtPixel(int(i % ImageWidth), int(i / ImageWidth))]; best > 0)
                scores[i] /= best;
    return scores;
}

GlobePoint PointOnScreen(const MapStruct& map, float screenX, float screenY) {
    float x = 0, y = 0;
    ScreenToMapInView(map, screenX, screenY, x, y);
    return {x, y};
}

Vec3 FindOrbitAtMouse(const MapStruct& map) {
    GlobePoint mouse = PointOnScreen(map, float(Input.mouse.x), float(Input.mouse.y));
    std::span<AIPoint* const> orbits = AIPlayerPointTable.List(LocalPlayer, LocalPlayer, PlacementOrbit);
    if (!orbits.empty())
        return std::ranges::min(orbits, {}, [&](AIPoint* orbit) { return mouse.DistanceTo(orbit->Position()); })
            ->Normal;
    // With no orbit listed, the one that passes through both the view's centre and the mouse takes
    // its place.
    GlobePoint centre = PointOnScreen(map, float(DisplaySize.width) / 2, float(DisplaySize.height) / 2);
    return PerpendicularAxis(centre.vector, mouse.vector);
}

void ShadeGroundTrack(const Vec3& normal, std::vector<float>& scores) {
    constexpr int side = AIMapCell::Side;
    constexpr float shade = 128.0f / 255;
    for (int top = 0; top < ImageHeight; top += side)
        for (int left = 0; left < ImageWidth; left += side) {
            Vec3 centre = MapCoordsToVector(float(left + side / 2) / float(ImageWidth),
                                            float(top + side / 2) / float(ImageHeight));
            // For unit vectors the dot product is the sine of the cell's angle from the orbit's
            // plane, so no arcsine is needed per cell.
            if (!(std::fabs(DotVec3(normal, centre)) < TrackSine)) continue;
            for (int row = top; row < top + side; row++)
                for (float& score : std::span(scores).subspan(size_t(row) * ImageWidth + left, side))
                    score = std::max(score, shade);
        }
}

}  // namespace

void PrepareAIMapOverlay(MapStruct& map, const AIMapSurvey& survey) {
    ImageWidth = survey.width;
    ImageHeight = survey.height;
    // Beyond a quarter circle the sine would fall again, so the angle is capped there.
    TrackSine = std::sin(std::min(float(survey.settings.SATELLITE_RANGE) * RadiansPerKm, Pi / 2));
    map.AIMapImage = GetLazyImage(FormatText("#abstract#%d#%d#ai", ImageWidth, ImageHeight));
}

void DrawAIMapOverlay(int category) {
    if (!CurrentMap || !CurrentMap->AIMapImage || category < 0 || category >= AIPointCategoryCount) return;
    CurrentMap->AICacheState = category;
    const AwaitedAIGate gate;
    std::vector<float> scores = PaintScores(category);
    if (category == PlacementOrbit) ShadeGroundTrack(FindOrbitAtMouse(*CurrentMap), scores);
    Pixels picture(ImageWidth, ImageHeight);
    picture.multiplied = true;
    // The same byte goes into all four channels, which gives white already multiplied by its
    // opacity: 0.5 becomes 128 four times.
    for (size_t i = 0; i < scores.size(); i++)
        std::memset(&picture.data[i * 4], int(std::lround(std::min(scores[i], 1.0f) * 255)), 4);
    PaintLazyImage(CurrentMap->AIMapImage, std::move(picture));
}
