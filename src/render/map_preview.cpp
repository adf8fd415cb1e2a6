/*
 * Draws the flat map into a small rectangle, with the players' lands, marked regions and names,
 * and tells which region the mouse is on. The ground comes first, then ownership, either as
 * stretched pictures or as filled borders. For borders, PreviewView lends the map a view that fits
 * the rectangle and puts the old one back, so the drawing code of the main view can be used
 * unchanged. PreviewClip keeps the drawing inside the rectangle. The painted pictures and the
 * paintedPlayer record are shared with the main view.
 */
#include "render/map_preview.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "graph/batch2d.h"
#include "graph/color.h"
#include "graph/display.h"
#include "graph/fonts.h"
#include "graph/lazy_image.h"
#include "graph/shader.h"
#include "graph/text.h"
#include "nav/border_set.h"
#include "render/border_drawing.h"
#include "render/map_camera.h"
#include "render/map_render.h"
#include "render/pulse.h"
#include "render/region_labels.h"
#include "render/territory_drawing.h"
#include "state/map/cell.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "ui/input.h"

namespace {

// Shared, so that filled lands and ownership pictures pulse in the same rhythm.
constexpr int PulsePeriod = 120;

// Limits drawing to the rectangle for as long as it lives. Two of them must not be nested: the
// inner one would lift the clip for both, as the destructor doesn't bring back an earlier
// rectangle.
class PreviewClip {
  public:
    explicit PreviewClip(const MapPreview& preview) {
        // Sprites gathered earlier go out first, or they would be cut off at the rectangle.
        FlushSpriteBatch();
        SetClipRect(preview.x, preview.y, preview.width, preview.height);
    }
    ~PreviewClip() {
        // The preview's own sprites must go out before the clip is lifted.
        FlushSpriteBatch();
        SetClipRect();
    }
};

// Points the map's view at the rectangle for a while, so that borders and names are drawn as in the main view.
class PreviewView {
  public:
    // Copies the MapView part of the map before changing it. A further field set here must belong
    // to MapView, or be saved on its own like SupportPointMultiplier, for the destructor to
    // restore it.
    PreviewView(MapStruct& map, const MapPreview& preview)
        : map(map), before(map), borderWidth(SupportPointMultiplier) {
        SupportPointMultiplier = 1;
        map.GlobeView = map.TerrainView = false;
        // Sets all bits, so no player is left out by the choice made in the main view.
        map.DrawOwnershipOverlay = ~0u;
        map.FlatMapOffsetY = 0;
        map.MapShiftX = preview.x + preview.scrollX;
        map.MapShiftY = preview.y + preview.scrollY;
        // Zoom 2 in a rectangle 300 pixels wide makes a map of 600 pixels.
        map.FlatMapWidth = preview.zoom * preview.width;
        map.FlatMapHeight = preview.zoom * preview.height;
        map.MapScale = map.FlatMapWidth / float(std::max(1, DisplaySize.width));
    }
    ~PreviewView() {
        static_cast<MapView&>(map) = before;
        SupportPointMultiplier = borderWidth;
    }

  private:
    MapStruct& map;
    MapView before;
    float borderWidth;
};

// Dark colours need more of themselves to be seen.
float GetFillStrength(const Color& color, bool pulses) {
    // Black gets (0.425 + 0.35) * 0.75, about 0.58, and white about 0.26. A pulse value of 1 would
    // double that, hence the cap.
    float strength = ((1 - GetLuminance(color)) * 0.425f + 0.35f) * 0.75f;
    return pulses ? std::min(1.0f, (SlowPulse(PulsePeriod) + 1) * strength) : strength;
}

void DrawLand(const MapStruct& map, BorderSet& borders, const Color& color, const Color& edge, float strength) {
    Color fill = ScaledColor(color, strength);
    // The second pass draws the land one map width to the left, to fill the room that a scroll to
    // the right opens.
    for (float shift : {0.0f, -map.FlatMapWidth}) {
        BatchShiftX = shift;
        BatchFillVertices(borders, map, fill);
        BatchEdges(borders, map, edge, ScaledColor(edge, strength), fill, 0);
    }
    // The shift is global and would displace whatever is batched next.
    BatchShiftX = 0;
    UseShader(nullptr);
}

void DrawRegionHighlight(const MapStruct& map, const Region& region, float strength, bool pulses) {
    if (!region.Borders) return;
    Color color = region.IsOwned() ? PlayerTable[region.Owner].CurrentColor : PaletteWhite;
    // A pulsing region ignores the given strength, so a dimmed region that is picked lights up as
    // fully as a planned one.
    DrawLand(map, *region.Borders, color, PaletteWhite, GetFillStrength(color, pulses) * (pulses ? 1 : strength));
}

void DrawRegionName(const MapStruct& map, const Region& region, float strength) {
    if (!region.Borders) return;
    // The layout is made at the first drawing and kept with the borders, so the alternative font
    // matters only here.
    if (region.Borders->LabelLayouts.empty()) {
        FontFaceScope face(FontAlt);
        LayoutRegionLabel(*region.Borders, region.DisplayName);
    }
    constexpr float Readable = 10, MostGrowth = 1.25f;  // pixels; small letters grow into the room between them
    Color outline = region.IsOwned() ? PaletteBlack : PaletteRed;
    for (const LabelLayout& name : region.Borders->LabelLayouts) {
        // Heights are fractions of the map's width. At 500 pixels the least is 10 / 500 = 0.02:
        // letters of 0.018 are enlarged to it, while those of 0.015 may grow only to 0.01875 and
        // are left out.
        const float height = std::max(name.glyphHeight, Readable / map.FlatMapWidth);
        if (height <= MostGrowth * name.glyphHeight)
            DrawTerritoryLetters(map, name, height, ScaledColor(PaletteWhite, strength),
                                 ScaledColor(outline, strength));
    }
}

void DrawOwnershipImages(const MapStruct& map, const MapPreview& preview, const PreviewMarks& marks) {
    auto draw = [&](LazyImage* image, float level) {
        DrawLazyImageStretched(image, preview.x, preview.y, 0, preview.width, preview.height, {level, level, level, 1});
    };
    float level = float(std::clamp(map.OwnershipOverlayAlpha, 0, 255)) / 255;
    draw(map.OwnershipImage, level);
    // Swings with the pulse from a quarter of the level upwards, reaching the full level at a
    // pulse of 0.6.
    if (marks.pulse && marks.player >= 0 && map.OnePlayerOwnershipImage)
        draw(map.OnePlayerOwnershipImage, std::min(1.0f, (1.25f * SlowPulse(PulsePeriod) + 0.25f) * level));
}

// A map whose owners come from a picture, or that has no borders.
bool ShowsOwnersAsImage(const MapStruct& map) {
    auto hasLines = [](const std::shared_ptr<BorderSet>& borders) { return borders && !borders->Lines.empty(); };
    // A source picture decides at once; otherwise a single player with border lines is enough to
    // draw borders instead.
    return map.OwnershipImage && (map.OwnershipSourceImage || std::ranges::none_of(map.PlayerBorderSets, hasLines));
}

// False also when there is no image or it isn't loaded, so painting is asked for only when a blank
// picture is at hand.
bool NeedsPainting(LazyImage* image) {
    LoadedImage* loaded = image ? AcquireLazyImage(image) : nullptr;
    return loaded && loaded->blank;
}

Region* FindRegionAt(const MapStruct& map, Vec2 point) {
    RasterReader raster = map.RegionRaster.Read();
    int index = raster ? DecodeCellOwner(raster->SampleAt(point.x, point.y)) : -1;
    // A number outside the list of regions gives null, as does a missing raster.
    return index >= 0 && index < int(map.Regions.size()) ? map.Regions[size_t(index)].get() : nullptr;
}

}  // namespace

void DrawMapPreview(MapStruct& map, const MapPreview& preview, const OwnerGrid& owners, const PreviewMarks& marks) {
    if (marks.region) FlushAllTextLayers();
    if (ShowsOwnersAsImage(map)) {
        if (NeedsPainting(map.OwnershipImage)) map.PaintOwnerGridImage(owners, -1);
        // The exchange stands first so that it runs each time: behind NeedsPainting it would be
        // skipped for a blank picture, and the new player would go unrecorded.
        // GetPaintedOwnershipImage reads the same record and repaints when it finds another
        // player.
        if (marks.player >= 0 && (std::exchange(GetRenderState(map).paintedPlayer, marks.player) != marks.player ||
                                  NeedsPainting(map.OnePlayerOwnershipImage)))
            map.PaintOwnerGridImage(owners, marks.player);
    }
    constexpr float Ground = 0.5f;  // dark, or the nations' colours would look alike on it
    DrawPreviewBaseImage(map, preview, {Ground, Ground, Ground, 1});
    DrawPreviewOwnership(map, preview, marks);
}

void DrawPreviewBaseImage(const MapStruct& map, const MapPreview& preview, const Color& tint) {
    if (!map.TextureImage) return;
    PreviewClip clip(preview);
    MakeLazyImageMipmapped(map.TextureImage, true);
    float width = preview.zoom * preview.width, left = preview.x + preview.scrollX;
    auto draw = [&](float x) {
        DrawLazyImageStretched(map.TextureImage, x, preview.y + preview.scrollY, 0, width,
                               preview.zoom * preview.height, tint);
    };
    draw(left);
    // Fills the gap beside a scrolled map. With x 0, width 200, zoom 1 and scrollX -50 the map
    // ends at 150, and a copy starts there; a scrollX of 50 puts one at -150 instead.
    if (preview.x + preview.width > left + width) draw(left + width);
    if (preview.scrollX > 0) draw(left - width);
}

void DrawPreviewOwnership(MapStruct& map, const MapPreview& preview, const PreviewMarks& marks) {
    PreviewClip clip(preview);
    // Leaves before PreviewView, as the pictures are placed by the rectangle itself.
    if (ShowsOwnersAsImage(map)) return DrawOwnershipImages(map, preview, marks);
    PreviewView view(map, preview);
    SetBlendMode(BlendMode::Additive);
    for (int i = 0; i < PlayerCount; i++) {
        if (!PlayerTable[i].Active || !map.PlayerBorderSets[i]) continue;
        const Color& color = PlayerTable[i].CurrentColor;
        // With marks.pulse off, the marked player is drawn like the others and isn't given away.
        DrawLand(map, *map.PlayerBorderSets[i], color, color, GetFillStrength(color, marks.pulse && i == marks.player));
    }
    // Still additive, on top of the lands; the names below need normal blending to keep their dark
    // outlines.
    if (marks.region) DrawRegionHighlight(map, *marks.region, 1, true);
    SetBlendMode(BlendMode::Normal);
    for (const Region* region : marks.named) DrawRegionName(map, *region, 1);
}

PreviewPick DrawPlannerPreview(MapStruct& map, const MapPreview& preview, std::span<Region* const> planned,
                               std::span<Region* const> dimmed, const Region* selected, bool pick) {
    FlushAllTextLayers();
    {
        // The scope ends before the regions are drawn, so that they keep their colours. The clip
        // inside DrawPreviewBaseImage ends there too, before the next one begins.
        ShaderScope grey(ShaderSet.grayscale);
        SetShaderUniform("tint", PaletteWhite);
        SetShaderUniform("alpha_mult", 1.0f);
        DrawPreviewBaseImage(map, preview);
    }
    PreviewClip clip(preview);
    PreviewView view(map, preview);
    PreviewPick picked;
    // Needs the view set just above, which turns mouse pixels into points of this small map. The
    // point is filled in even when nothing is to be picked.
    ScreenToMap(map, float(Input.mouse.x), float(Input.mouse.y), false, picked.point.x, picked.point.y);
    bool inside = pick && IsMouseOverRect(preview.x, preview.y, preview.width, preview.height);
    if (Region* under = inside ? FindRegionAt(map, picked.point) : nullptr) {
        picked.elsewhere = !std::ranges::count(planned, under) && !std::ranges::count(dimmed, under);
        // The picked region takes the place of the caller's selection for this drawing. Over a
        // region that isn't shown, or over none, the caller's keeps pulsing.
        if (!picked.elsewhere) selected = picked.region = under;
    }

    SetBlendMode(BlendMode::Additive);
    for (const Region* region : planned) DrawRegionHighlight(map, *region, 1, region == selected);
    for (const Region* region : dimmed) DrawRegionHighlight(map, *region, 0.5f, region == selected);
    SetBlendMode(BlendMode::Normal);
    for (const Region* region : planned) DrawRegionName(map, *region, 1);
    for (const Region* region : dimmed) DrawRegionName(map, *region, 0.5f);
    return picked;
}
