/*
 * Draws what lies on the ground of the flat map, and small shapes at places on the screen.
 * DrawFlatOverlays sets the order and changes the blend mode between its steps, so a step moved
 * elsewhere may be blended wrongly. Ownership pictures come through GetPaintedOwnershipImage,
 * which has them painted on demand and remembers in the render state whose land was painted last.
 * Map positions become pixels through the map's shift, offset and flat size, and VisitMapCopies
 * repeats a drawing for the copies of the map beside it.
 */
#include "render/map_overlays.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include <allegro5/allegro.h>

#include "graph/batch2d.h"
#include "graph/color.h"
#include "graph/display.h"
#include "graph/lazy_image.h"
#include "nav/border_set.h"
#include "nav/coast_lines.h"
#include "players/economy/statistics.h"
#include "render/border_drawing.h"
#include "render/coast_drawing.h"
#include "render/map_drawing.h"
#include "render/map_line.h"
#include "render/map_render.h"
#include "render/occupation_areas.h"
#include "render/scene.h"
#include "render/territory_drawing.h"
#include "render/visible_area.h"
#include "state/map/map_struct.h"
#include "state/map/terrain_type_map.h"
#include "state/player.h"
#include "world/outline_editor.h"

namespace {

void DrawOverFlatMap(const MapStruct& map, LazyImage* image, const Color& tint) {
    const float left = map.MapShiftX;
    VisitMapCopies(map, left, left + map.FlatMapWidth, [&](float shift) {
        DrawLazyImageStretched(image, left + shift, map.MapShiftY + map.FlatMapOffsetY, 0, map.FlatMapWidth,
                               map.FlatMapHeight, tint);
    });
}

bool IsPlacing(const MapStruct& map) { return map.NavalPlacement || map.OtherPlacement; }

// Where the unit in hand may stand. The ground has left its depth: land lies nearer than the sea.
void DrawPlacementTerritory(MapStruct& map, bool byDepth) {
    // The two tests are opposites: at equal depths a pixel that passes one fails the other, so
    // naval and other placement never share a pixel. Without byDepth the depth function stays as
    // the caller left it.
    if (byDepth)
        al_set_render_state(ALLEGRO_DEPTH_FUNCTION,
                            map.NavalPlacement ? ALLEGRO_RENDER_GREATER : ALLEGRO_RENDER_LESS_EQUAL);
    SetBlendMode(BlendMode::Normal);
    DrawOwnershipOverlay(map, true);
}

// The range is checked before the number serves as an index and a shift, so an owner of -1 is
// refused at once. The mask holds one bit per player: 5, binary 101, lets players 0 and 2 through.
bool IsOverlayPlayer(const MapStruct& map, int player) {
    return player >= 0 && player < PlayerCount && PlayerTable[player].Active && map.DrawOwnershipOverlay >> player & 1;
}

}  // namespace

void DrawFlatOverlays(MapStruct& map) {
    // On a generated map the ownership picture appears only while a unit is being placed; borders
    // and the chosen overlay belong to the other branch.
    if (map.Generated) {
        if (IsPlacing(map)) DrawPlacementTerritory(map, map.SpecularHighlight);
    } else if (map.SpecularHighlight) {
        DrawPlayerBorders(map, true);
        UseViewProjection(map);
        DrawChosenOverlay(map, true);
    }
    // Set whichever branch ran, so that the areas and the image below don't depend on it.
    SetBlendMode(BlendMode::Normal);
    DrawOccupationAreas(map);
    if (map.AIMapImage) DrawOverFlatMap(map, map.AIMapImage, PaletteWhite);
    // The grid's colours have alpha 0 and are meant to be added to the ground. Normal blending
    // comes back for whatever is drawn next.
    SetBlendMode(BlendMode::Additive);
    DrawGraticule(map);
    SetBlendMode(BlendMode::Normal);
}

void DrawChosenOverlay(MapStruct& map, bool flat) {
    if (!(map.DrawOwnershipOverlay & OverlayViewBit)) return;
    // The type becomes an index into the three colours of DrawRegionValueOverlay, so
    // TerritoriesOverlay must not exceed 3. Types that fit neither branch draw nothing.
    if (map.DrawOverlayType >= 0 && map.DrawOverlayType < TerritoriesOverlay)
        DrawRegionValueOverlay(map, flat, map.DrawOverlayType);
    else if (map.DrawOverlayType == TerrainOverlay && map.TerrainTypeMap)
        DrawTerrainTypeAreas(*map.TerrainTypeMap, map, true);
}

LazyImage* GetPaintedOwnershipImage(MapStruct& map, bool localPlayer) {
    // The second picture is made at the first request and takes its name from the first: "x" leads
    // to "x_one_player".
    if (localPlayer && !map.OnePlayerOwnershipImage && map.OwnershipImage)
        map.OnePlayerOwnershipImage = GetLazyImage(map.OwnershipImage->name + "_one_player");
    LazyImage* image = localPlayer ? map.OnePlayerOwnershipImage : map.OwnershipImage;
    const LoadedImage* loaded = AcquireLazyImage(image);
    // Returning here leaves paintedPlayer alone, so a picture that isn't loaded is not recorded as
    // painted for the local player.
    if (!loaded) return nullptr;
    // An earlier game may have left another player in it.
    const bool stale = localPlayer && std::exchange(GetRenderState(map).paintedPlayer, LocalPlayer) != LocalPlayer;
    // -1 paints everybody's land. That picture is repainted here only when blank, the local
    // player's also when paintedPlayer named someone else.
    if (loaded->blank || stale) map.PaintOwnershipImage(localPlayer ? LocalPlayer : -1);
    return image;
}

void DrawOwnershipOverlay(MapStruct& map, bool localPlayer) {
    // Dims the colours and keeps alpha at 1: a setting of 51 gives 0.2 for red, green and blue,
    // and 300 counts as 255.
    const float level = float(std::clamp(map.OwnershipOverlayAlpha, 0, 255)) / 255;
    if (LazyImage* image = GetPaintedOwnershipImage(map, localPlayer))
        DrawOverFlatMap(map, image, {level, level, level, 1});
}

// Works in two passes, as the shade of a region depends on the greatest value among the players
// shown.
void DrawRegionValueOverlay(MapStruct& map, bool flat, int type) {
    static constexpr Color colors[3] = {Rgb(255, 0, 0), Rgb(0, 0, 255), Rgb(0, 255, 0)};
    const StatisticsTable::ByRegion<float>& values = ReferenceStatistics().outputs[type];
    float greatest = 0;
    for (const auto& region : map.Regions)
        if (IsOverlayPlayer(map, region->Owner)) greatest = std::max(greatest, values[region->Index]);
    // Nothing to compare, and the division below needs a greatest value above zero.
    if (greatest <= 0) return;
    int kind = map.GetPlayerBorderKind();
    for (const auto& region : map.Regions) {
        if (!IsOverlayPlayer(map, region->Owner) || !region->Borders) continue;
        Color color = colors[type];
        color.a = 0.75f;
        // Maps values to 0.2 up to 1, so that a region with value 0 still shows. With a greatest
        // value of 50, a region at 25 gets 25 * 0.8 / 50 + 0.2 = 0.6.
        ScaleColor(color, values[region->Index] * 0.8f / greatest + 0.2f);
        DrawBorderSet(map, flat, *region->Borders, kind, color, 0, true, 1);
    }
}

// Areas end at the border of the territory in which others hold them: a picture says whose land a pixel shows.
void DrawOccupationAreas(MapStruct& map) {
    // Must come first, since the cells read below go into the key and into the drawing.
    UpdateOccupationAreas();
    std::vector<int> players;
    // Gathers what the picture is drawn from: the view, the players shown with their cells, and
    // the vertex buffers of their territories. Anything new that changes the picture belongs in
    // here too.
    LayerKey key;
    DescribeMapView(key, map);
    for (int player = 0; player < PlayerCount; player++) {
        const BorderSet* territory = map.PlayerBorderSets[player].get();
        if (!territory || !PlayerTable[player].Active || !ShowsOccupationAreas(map, player)) continue;
        players.push_back(player);
        key.Add(player, GetOccupiedCells(player));
        key.parts.insert(key.parts.end(), territory->VertexBuffers.begin(), territory->VertexBuffers.end());
    }
    if (players.empty()) return;
    ResetDepthState(map);
    // The key is moved away here and must not be used afterwards.
    ALLEGRO_BITMAP* numbers = GetRenderState(map).territoryNumbers.GetPicture(std::move(key), [&] {
        // The red channel carries a number, player + 1 out of 255, which blending would falsify.
        // Player 0 writes 1/255 and so differs from zero.
        SetBlendMode(BlendMode::Replace);
        for (int player : players)
            DrawSplit(*map.PlayerBorderSets[player], map, {float(player + 1) / 255, 0, 0, 1}, !map.GlobeView, 0,
                      GetOccupiedCells(player));
        SetBlendMode(BlendMode::Normal);
    });
    if (numbers) DrawOccupationAreas(map, numbers);
}

void DrawOutlinesForMapMakers(MapStruct& map) {
    constexpr Color Yellow = Rgb(255, 255, 0);
    // The comparison also guards the index into Coasts.
    if (const int layer = map.OwnershipDisplayLayer; layer < MovementLayerCount)
        DrawCoastSegments(map, map.Coasts[size_t(layer)], layer == LandLayer, Yellow);
    if (map.Generated && map.DrawOwnershipOverlay & OverlayViewBit) return;
    for (const BorderSet* outline : {MapOutlineEditor.First.get(), MapOutlineEditor.Second.get()}) {
        if (!outline) continue;
        for (const BorderLine& line : outline->Lines)
            for (size_t i = 0; i < line.Points.size(); i++) {
                // The remainder closes the outline: with four points, the last line runs from
                // point 3 back to point 0.
                Vec2 from = line.Points[i].point, to = line.Points[(i + 1) % line.Points.size()].point;
                DrawMapLine(map, from.x, from.y, to.x, to.y, Yellow);
            }
    }
    for (const auto& borders : map.PlayerBorderSets) {
        if (!borders || !map.Generated || map.OwnershipDisplayLayer != 3) continue;
        DrawDebugTriangles(*borders, map);
        DrawDebugLines(*borders, map);
    }
    FlushLineBatch();
}

void DrawGraticule(MapStruct& map) {
    // They only add light.
    constexpr auto light = [](int r, int g, int b, int strength) {
        // Whole-number division rounds down: 248 at strength 38 gives 36. Alpha is 0.
        return Rgb(r * strength / 255, g * strength / 255, b * strength / 255, 0);
    };
    constexpr Color line = light(60, 248, 121, 38), fade = light(57, 227, 113, 12), faint = light(36, 219, 109, 5);
    constexpr int Columns = 18, Rows = 9;  // of 20 degrees
    const VisibleArea view(map);
    auto placeX = [&](float part) { return part * map.FlatMapWidth + map.MapShiftX; };
    auto placeY = [&](float part) { return part * map.FlatMapHeight + map.FlatMapOffsetY + map.MapShiftY; };

    // The grid is plain colour, so no texture may be left over from earlier drawing.
    FlushBatchAndSetTexture(nullptr);
    // Runs from -18 to 35, so a goes from -1 to just under 2: the map and one copy on either side.
    for (int column = -Columns; column < 2 * Columns; column++) {
        float a = float(column) / Columns, x = placeX(a);

        // Beyond both poles too, where the map has an end but the screen goes on. Bright at the crossings.
        for (int row = -1; row <= Rows + 1; row++) {
            // The half step puts parallels between the multiples of 20 degrees: row 5 gives 0.5,
            // the equator, and row 1 gives 1/18, 10 degrees from the pole.
            float h = (float(row) - 0.5f) / Rows;
            // The margins cover the strokes that reach from this crossing towards the next one,
            // right and down.
            if (!view.Shows(a - 1.0f / 144, a + 1.0f / Columns, h - 1.0f / 72, h + 1.0f / Rows)) continue;
            const float y = placeY(h);
            const float ends[4] = {placeY(h - 1.0f / 72), placeY(h + 1.0f / 72), placeY(h + 1.0f / 18),
                                   placeY(h + 7.0f / 72)};
            // Lines are one pixel wide at any zoom. The last stop, 7/72, is 1/9 - 1/72, just where
            // the bright piece of the next crossing begins; across, 7/144 does the same for 1/18.
            BatchGradientRectVertical(x - 0.5f, ends[0], x + 0.5f, ends[1], line, line);
            BatchGradientRectVertical(x - 0.5f, ends[1], x + 0.5f, ends[2], fade, faint);
            BatchGradientRectVertical(x - 0.5f, ends[2], x + 0.5f, ends[3], faint, fade);
            // Parallels end with the map, while the meridians above go on past the poles.
            if (h < 0 || h > 1) continue;
            const float stops[4] = {placeX(a - 1.0f / 144), placeX(a + 1.0f / 144), placeX(a + 1.0f / 36),
                                    placeX(a + 7.0f / 144)};
            BatchGradientRectHorizontal(stops[0], y - 0.5f, stops[1], y + 0.5f, line, line);
            BatchGradientRectHorizontal(stops[1], y - 0.5f, stops[2], y + 0.5f, fade, faint);
            BatchGradientRectHorizontal(stops[2], y - 0.5f, stops[3], y + 0.5f, faint, fade);
        }
    }
    // Sends the grid out while additive blending is still set, before DrawFlatOverlays changes it.
    FlushSpriteBatch();
}

// ---- Shapes at a place on the screen ----

void DrawWrappedGlowSpot(const MapStruct& map, float x, float y, float z, float size, const Color& color) {
    // Tests the depth as it came in; the next line replaces z by the height that the batch takes.
    if (z < LeastVisibleDepth) return;
    z = ViewPoint(map, {x, y, z}).height;
    VisitMapCopies(map, x - size, x + size, [&](float shift) { BatchSoftDiamond(x + shift, y, size, z, color); });
}

void DrawWrappedArrowhead(const MapStruct& map, float x, float y, float z, float size, float angle,
                          const Color& color) {
    if (z < LeastVisibleDepth) return;
    z = ViewPoint(map, {x, y, z}).height;
    // The tip lies at x, y and the base behind it: size 10 gives corners at (-5, -10) and (5,
    // -10), which are then turned about the tip.
    float xs[2] = {-size / 2, size / 2}, ys[2] = {-size, -size};
    RotateAndTranslatePoints(xs, ys, 2, angle, x, y);
    // Twice the size covers the arrowhead at any angle, as its corners lie about 1.12 sizes from
    // the tip.
    VisitMapCopies(map, x - 2 * size, x + 2 * size, [&](float shift) {
        BatchFadingTriangle(x + shift, y, xs[0] + shift, ys[0], xs[1] + shift, ys[1], z, color);
    });
}

void DrawWrappedSoftRing(const MapStruct& map, float x, float y, float z, float size, float width, const Color& color) {
    // Only the width follows the UI scale: size 20 and width 3 at scale 2 reach 26 pixels.
    const float reach = size + width * UIScale.x;
    VisitMapCopies(map, x - reach, x + reach,
                   [&](float shift) { BatchSoftEllipseRing(x + shift, y, z, size, size, color, width * UIScale.x); });
}
