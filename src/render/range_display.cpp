/*
 * Draws range circles as caps of a sphere, on the globe or on the flat map. Both entry points open
 * a RangeDrawing, which sets up the shader and the projection and gives the view's projection back
 * when it ends, and hand it their rings one by one. A ring takes its mesh from a cache shared by
 * both, turned to its place; near a pole of the flat map its vertices are built anew for each
 * drawing instead. Groups are kept apart by depth, loose ranges are drawn in list order.
 */
#include "render/range_display.h"

#include <algorithm>
#include <cmath>
#include <map>

#include <allegro5/allegro.h>

#include "graph/display.h"
#include "graph/opengl.h"
#include "graph/shader.h"
#include "render/map_drawing.h"
#include "render/primitive_mesh.h"
#include "render/pulse.h"
#include "render/range_collection.h"
#include "render/scene.h"
#include "render/visible_area.h"
#include "state/map/map_struct.h"

namespace {

constexpr int UnusedTicks = 900;  // after which a cap is forgotten

struct CapDetail {
    float upToKm;
    int rings, segments;
};
constexpr CapDetail SimpleCap{0, 2, 16};
// The first entry that is large enough wins, so the limits must ascend: 400 km takes 32 segments,
// 401 km takes 48. The infinite last limit makes sure that the search finds an entry.
constexpr CapDetail CapDetails[] = {{400, 4, 32}, {1500, 6, 48}, {4500, 8, 64}, {INFINITY, 16, 128}};

const CapDetail& GetCapDetail(float radius) {
    return *std::ranges::find_if(CapDetails, [&](const CapDetail& detail) { return radius <= detail.upToKm; });
}

// Ranges of one radius share a cap.
std::map<std::pair<int, bool>, PrimitiveMesh> Caps;

// The key is the radius in whole kilometres, so 99.6 and 100.4 share the mesh of whichever came
// first. The reference stays good while other caps are added, as a map doesn't move its entries,
// but not beyond the ageing of this one.
PrimitiveMesh& GetRangeCapMesh(float radius, bool simple) {
    auto [entry, fresh] = Caps.try_emplace({int(std::lround(radius)), simple});
    const CapDetail& detail = simple ? SimpleCap : GetCapDetail(radius);
    if (fresh) BuildSphereCapMesh(entry->second, radius * RadiansPerKm, detail.rings, detail.segments, PaletteWhite);
    entry->second.lastUsed = UITick;
    return entry->second;
}

void AgeRangeCapMeshes() {
    std::erase_if(Caps, [](const auto& entry) { return UITick - entry.second.lastUsed > UnusedTicks; });
}

// The flat map tears a cap apart that reaches a pole. This one lies at its latitude already, in rows that reach as far
// to both sides as the circle does, with the band around the pole.
void DrawPolarCap(float latitude, float radius) {
    // Keeps the outer vertices just short of half a turn and the pole row just off the pole. At
    // the full values the vertices of such a row would fall together and lose their longitudes.
    constexpr float Almost = 0.99999f;
    const float angle = radius * RadiansPerKm, sinAngle = std::sin(angle), cosAngle = std::cos(angle);
    const float sinLatitude = std::sin(latitude), cosLatitude = std::cos(latitude);
    std::vector<BatchVertex> vertices;
    std::vector<int> indices;
    // Adds a left, middle and right vertex at one latitude. The texture coordinate is 1 at both
    // sides, and in the middle grows from 0.5 at the centre's latitude to 1 at a full radius from
    // it.
    auto addRow = [&](float rowLatitude, float longitude) {
        const float parallel = std::cos(rowLatitude * Almost),
                    out = std::min(1.0f, std::fabs(rowLatitude - latitude) / angle);
        const int left = int(vertices.size());
        for (float side : {-Almost, 0.0f, Almost})
            vertices.push_back({std::sin(side * longitude) * parallel, -std::sin(rowLatitude),
                                std::cos(side * longitude) * parallel, 0.5f + (side == 0 ? out : 1) / 2, 0.5f,
                                PaletteWhite});
        // Joins the row to the one before with four triangles; the first row has none before it.
        // The second row starts at vertex 3 and gives 0 1 4, 0 4 3, 1 2 5 and 1 5 4.
        for (int i = left; i < left + 2 && left > 0; i++)
            indices.insert(indices.end(), {i - 3, i - 2, i + 1, i - 3, i + 1, i});
    };
    const int rows = GetCapDetail(radius).segments / 2;
    // With the centre at 80 degrees and a radius of 20, the circle's far point lies beyond the
    // pole, at 80 degrees on the other side. This row at 90 degrees and the next at 80, both of
    // full width, make the band.
    if (latitude + angle > Pi / 2) addRow(Pi / 2, Pi);
    for (int i = 0; i <= rows; i++) {
        // The bearing runs from north to south, so the rows follow one another downwards. Each
        // takes the latitude and longitude of the rim in that direction; the clamp keeps rounding
        // from giving asin a value beyond 1.
        const float bearing = Pi * float(i) / float(rows), towardsNorth = sinAngle * std::cos(bearing);
        addRow(
            std::asin(std::clamp(sinLatitude * cosAngle + cosLatitude * towardsNorth, -1.0f, 1.0f)),
            std::atan2(sinAngle * std::fabs(std::sin(bearing)), cosLatitude * cosAngle - sinLatitude * towardsNorth));
    }
    if (latitude - angle < -Pi / 2) addRow(-Pi / 2, Pi);
    SetShaderUniform("rotate_scale_matrix", Mat4());
    AppendToBatch(vertices, indices);
    FlushSpriteBatch();
}

// Brings the z axis to the map point, as MapCoordsToYUpVector has it.
Mat4 TurnToMapPoint(float mapX, float mapY) {
    // The tilt to the latitude must come before the turn to the longitude. The point 0.75, 0.25
    // tilts by 45 degrees and turns by 90.
    Mat4 turn;
    al_rotate_transform_3d(&turn, 1, 0, 0, (0.5f - mapY) * Pi);
    al_rotate_transform_3d(&turn, 0, 1, 0, (mapX - 0.5f) * 2 * Pi);
    return turn;
}

// Draws caps with the range shader until the end of the scope.
class RangeDrawing {
  public:
    explicit RangeDrawing(const MapStruct& map)
        : map(map), view(map), shader(CreateShader("simple_rd", "ext_vertex_rd")) {
        FlushBatchAndSetTexture(nullptr);
        UseProjection(GetSceneProjection(map));
        const float screen[] = {float(DisplaySize.width), float(DisplaySize.height)};
        SetShaderUniform("ProjectSphere", map.GlobeView);
        SetShaderUniform("HorizonDepth", GetHorizonDepth(map));
        SetShaderUniform("ScreenResolution", screen, 2);
        SetShaderUniform("scale_value", 1.0f);
    }
    // Runs before the members are destroyed, so the shader scope is still open here.
    ~RangeDrawing() { UseViewProjection(map); }

    void DrawRangeDisplay(const RangeDisplay& range, float mapX, float mapY) const {
        const float radius = std::min(range.radius, 0.999f * Pi * KmPerRadian), angle = radius * RadiansPerKm;
        // Put this way round, the test turns away NaN as well as zero and negative radii.
        if (!(radius > 0)) return;
        // Stops at 89.1 degrees, so that the cosine of the latitude, a divisor below, stays above
        // zero.
        const float latitude = std::clamp((0.5f - mapY) * Pi, -1.5550884f, 1.5550884f);
        // Circles that come within 9 degrees of a pole count as polar. For the others the sine of
        // the angle is less than the cosine of the latitude, which the asin below needs.
        const bool polar = std::fabs(latitude) + angle > 0.45f * Pi;
        // Half the circle's width as a share of the map's. A radius of 20 degrees takes 0.056 at
        // the equator and 0.12 at latitude 60.
        const float half = polar ? 0.5f : std::asin(std::sin(angle) / std::cos(latitude)) / (2 * Pi);
        for (float copy : {0.0f, -1.0f, 1.0f}) {
            if (!view.Shows(mapX - half, mapX + half, std::max(0.0f, mapY - angle / Pi),
                            std::min(1.0f, mapY + angle / Pi), copy * map.FlatMapWidth))
                continue;
            SetLook(range, angle);
            // Returns from the loop, since the globe needs no copies to the left and right.
            if (map.GlobeView) return DrawOnGlobe(GetRangeCapMesh(radius, range.simple), mapX, mapY);
            const float place[] = {map.MapShiftX + (mapX - 0.5f + copy) * map.FlatMapWidth,
                                   map.MapShiftY + map.FlatMapOffsetY, map.FlatMapWidth, map.FlatMapHeight};
            SetShaderUniform("MapShiftInfo", place, 4);
            if (polar) {
                DrawPolarCap(latitude, radius);
                continue;
            }
            // Only the latitude is turned here; the longitude went into the shift above. So the
            // cap lies around the middle meridian, away from the map's seam.
            SetShaderUniform("rotate_scale_matrix", TurnToMapPoint(0.5f, mapY));
            DrawPrimitiveMesh(GetRangeCapMesh(radius, range.simple));
        }
    }

  private:
    static void SetLook(const RangeDisplay& range, float angle) {
        const float fading[] = {range.alpha, std::cos(angle), range.fadeOutward ? 1.0f : -1.0f,
                                range.fadeEdge ? 1.0f : -1.0f};
        SetShaderUniform("FadingInfo", fading, 4);
        SetShaderUniform("RangeColor", range.blinkPeriod > 0
                                           ? LerpColor(range.color, range.blinkColor, SlowPulse(range.blinkPeriod))
                                           : range.color);
    }

    void DrawOnGlobe(PrimitiveMesh& cap, float mapX, float mapY) const {
        Mat4 place = TurnToMapPoint(mapX, mapY);
        // The order matters: first the place on the globe, then the globe's own rotation, then its
        // size, and last the shift to the middle of the screen, with the nearest point of the
        // globe at depth 0.
        al_compose_transform(&place, &map.GlobeRotation);
        al_scale_transform_3d(&place, map.GlobeRadius, map.GlobeRadius, map.GlobeRadius);
        al_translate_transform_3d(&place, float(DisplaySize.width / 2), float(DisplaySize.height / 2),
                                  -map.GlobeRadius);
        SetShaderUniform("rotate_scale_matrix", place);
        DrawPrimitiveMesh(cap);
    }

    const MapStruct& map;
    const VisibleArea view;
    ShaderScope shader;
};

}  // namespace

void DrawRangeDisplays(MapStruct& map, const RingsOfAFrame& groups) {
    // Comes before the early return, so that caps age in frames without rings too.
    AgeRangeCapMeshes();
    if (groups.empty()) return;
    RangeDrawing drawing(map);
    EnableDepthTest(map, true);
    for (size_t i = 0; i < groups.size(); i++) {
        // A group has one depth, beyond that of the one before: it tints each pixel once, and its holes come first.
        const double depth = double(i + 1) / double(groups.size() + 1);
        // Three groups get the depths 0.25, 0.5 and 0.75.
        glDepthRange(depth, depth);
        // The hole of one ring also cuts into the other rings of its group, as all holes are drawn
        // before the first ring.
        for (const PlacedRing& placed : groups[i])
            drawing.DrawRangeDisplay({placed.ring.innerRadius, 0, PaletteClear}, placed.mapX, placed.mapY);
        for (const PlacedRing& placed : groups[i]) drawing.DrawRangeDisplay(placed.ring, placed.mapX, placed.mapY);
    }
    glDepthRange(0, 1);
    ResetDepthState(map);
}

void DrawLooseRanges(const MapStruct& map, const std::vector<PlacedRing>& ranges) {
    if (ranges.empty()) return;
    RangeDrawing drawing(map);
    for (const PlacedRing& placed : ranges) drawing.DrawRangeDisplay(placed.ring, placed.mapX, placed.mapY);
}
