/*
 * Collects the borders, fills and names of the active players, then draws them into a layer that
 * is kept under a key. Collection comes first, since the key is made from its result and the
 * drawing reads the same lists. Borders go down before names, so letters lie on top. Border kinds
 * below 2 are drawn as strips, higher ones as a fill with edges, and only the higher ones carry
 * names and highlights. A name keeps references into its border set, so the sets must stay
 * unchanged until the layer is done.
 */
#include "render/territory_drawing.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <string>
#include <vector>

#include "core/text/text.h"
#include "graph/batch2d.h"
#include "graph/batch_mesh.h"
#include "graph/color.h"
#include "graph/display.h"
#include "graph/fonts.h"
#include "graph/shader.h"
#include "graph/text.h"
#include "hud/units/selection.h"
#include "nav/border_set.h"
#include "render/border_drawing.h"
#include "render/city_labels.h"
#include "render/globe.h"
#include "render/map_camera.h"
#include "render/map_drawing.h"
#include "render/map_line.h"
#include "render/map_render.h"
#include "render/region_labels.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/relations.h"
#include "state/units/unit.h"

namespace {

constexpr float ChosenHighlight = 0.75f;
constexpr float HighlightFill = 0.3f, FriendlyFill = 0.12f;  // the ground stays visible

// A name that lies on the ground.
struct GroundText {
    // Refers to a layout owned elsewhere: the vector that holds it must not grow or be cleared
    // while this text is in use.
    const LabelLayout& letters;
    float height;  // of a line, in widths of the map
    Color color;
};

// In pixels of the largest font, as seen from the origin, with the middle of the capitals at the letter's place.
void BatchLetter(const LabelGlyph& letter, const LabelGlyph& origin, float pixelsPerMap) {
    const MasterGlyph glyph = GetMasterGlyph(letter.codepoint);
    if (!glyph.texture) return;
    const FontSize& font = GetFontTable().sizes[FontSizeCount - 1];
    // The y of a letter counts in units half as long as those of x, so halving it brings both to
    // widths of the map.
    const Vec2 place = Vec2{letter.x - origin.x, (letter.y - origin.y) / 2} * pixelsPerMap;
    // A positive angle turns the letter anticlockwise, as y runs downwards. When the letter is its
    // own origin, this gives right (1, 0) and down (0, 1): an upright letter at zero, left for the
    // shader to place and turn.
    const Vec2 right{std::cos(letter.angle - origin.angle), -std::sin(letter.angle - origin.angle)},
        down{-right.y, right.x};
    // Measured from the top of the line: with an ascent of 80 and a height of 100 it is 43.5,
    // which lies 36.5 above the baseline.
    const float middle = float(font.ascent) - 0.365f * font.height;
    BatchMesh mesh(4, 6, glyph.texture);
    auto add = [&](float u, float v) {
        const Vec2 corner = place + right * (u - glyph.width / 2) + down * (glyph.y + v - middle);
        return mesh.Add(corner.x, corner.y, 0, PaletteWhite, glyph.u + u, glyph.v + v);
    };
    const int corners[] = {add(0, 0), add(glyph.width, 0), add(glyph.width, glyph.height), add(0, glyph.height)};
    mesh.Quad(corners[0], corners[1], corners[2], corners[3]);
}

// A shader that asks for a letter's place gets them one by one; any other the whole name, from the map's corner.
void DrawLetters(const MapStruct& map, const GroundText& text, bool atOnce) {
    const float pixelsPerMap = float(std::max(1, GetFontTable().sizes[FontSizeCount - 1].lineHeight)) / text.height;
    SetShaderUniform("TextColor", text.color);
    SetShaderUniform("Scale", map.FlatMapWidth / pixelsPerMap);
    for (const LabelGlyph& letter : text.letters.glyphs) {
        const LabelGlyph origin = atOnce ? LabelGlyph{} : letter;
        const float place[] = {origin.x, origin.y, origin.angle};
        if (!atOnce) SetShaderUniform("LetterPos", place, 3);
        BatchLetter(letter, origin, pixelsPerMap);
    }
}

// Of the copy of the flat map that lies so many pixels to the right.
void SetLetterView(const MapStruct& map, float shift, bool preview) {
    // Grows evenly from 1 at scale 5 to 10 at the largest scale: with a MaxScale of 20, scale 10
    // gives 5 / 15 * 9 + 1 = 4. The test of MaxScale also keeps the divisor above zero.
    const float lift = map.TerrainView || map.MapScale < 5 || map.MaxScale <= 5
                           ? 1
                           : std::min(10.0f, (map.MapScale - 5) / (map.MaxScale - 5) * 9 + 1);
    const float globe[] = {lift, -Pi / 2, 2 * Pi, Pi};
    const float flat[] = {map.MapShiftX + shift, map.FlatMapOffsetY + map.MapShiftY, map.FlatMapWidth,
                          map.FlatMapHeight};
    SetShaderUniform("vertex_shift", map.GlobeView ? globe : flat, 4);
    // A negative radius stands for a flat map, with -2 for a preview and -1 otherwise. On the
    // globe the preview flag has no effect.
    SetShaderUniform("SphereRadius", map.GlobeView ? map.GlobeRadius : preview ? -2.0f : -1.0f);
    SetShaderUniform("MapShiftX", shift);
}

void DrawGroundTexts(const MapStruct& map, const std::vector<GroundText>& texts, const Color& outline, bool preview) {
    if (texts.empty()) return;
    EnsureFontsLoaded();
    FontFaceScope face(FontAlt);
    const FontSize& font = GetFontTable().sizes[FontSizeCount - 1];
    SetMapProjectionUniforms(CreateShader("ScalableText_f", "ScalableText_v"), map, false);
    SetShaderUniform("OutlineColor", outline);
    SetShaderUniform("OutlineShift", 0.03f);
    SetShaderUniform("FontHeight", font.height);
    SetShaderUniform("_Map_DrawSizeX", map.FlatMapWidth);
    // Asked of the shader in use, so this must follow its creation above.
    const bool atOnce = !HasShaderUniform(GetCurrentShader(), "LetterPos");
    VisitMapCopies(map, map.MapShiftX, map.MapShiftX + map.FlatMapWidth, [&](float shift) {
        SetLetterView(map, shift, preview);
        for (const GroundText& text : texts) DrawLetters(map, text, atOnce);
    });
    UseShader(nullptr);
}

// They make room for those of the cities.
float GetNameStrength(const MapStruct& map) {
    constexpr float FadeLength = 0.15f;
    // Full up to the scale of the first city labels, gone at 1.15 times that. If they start at 4,
    // names have strength 1 at 4, 0.5 at 4.3 and 0 from 4.6 on.
    return std::clamp(1 - (map.MapScale / GetFirstCityLabelScale(map) - 1) / FadeLength, 0.0f, 1.0f);
}

void AppendNames(const MapStruct& map, const Player& player, BorderSet& borders, float strength,
                 std::vector<GroundText>& texts) {
    // The layouts stay in the border set from frame to frame; emptying them is what makes the name
    // be laid out anew.
    if (borders.LabelLayouts.empty()) {
        std::string name = player.ResolvedName;
        UpperCaseUtf8(name);
        FontFaceScope face(FontAlt);
        LayoutRegionLabel(borders, name);
    }
    // Small letters grow into the room between them. Where they still can't be read, the name stands on the largest
    // piece of the territory alone.
    constexpr float Readable = 10, MostGrowth = 1.25f, FadedOut = 0.95f * Readable;
    float largest = 0;
    for (const LabelLayout& name : borders.LabelLayouts) largest = std::max(largest, name.glyphHeight);
    for (const LabelLayout& name : borders.LabelLayouts) {
        // On a map 2000 pixels wide, 10 pixels are 0.005. A height of 0.0045 grows to that and is
        // fully seen; 0.0039 stops at 0.004875, or 9.75 pixels, and is half seen; 0.003 reaches
        // just 7.5 pixels and is left out unless it is the largest.
        const float height = std::clamp(Readable / map.FlatMapWidth, name.glyphHeight, MostGrowth * name.glyphHeight);
        // The exact comparison works because the largest height was copied from one of these
        // names. Names that tie for it all stay.
        const float seen =
            name.glyphHeight == largest ? 1 : (height * map.FlatMapWidth - FadedOut) / (Readable - FadedOut);
        if (seen <= 0) continue;
        Color color = ScaledColor(player.CurrentColor, strength * std::min(seen, 1.0f));
        color.a *= 0.5f;
        texts.push_back({name, height, color});
    }
}

// The loops below unpack this by position, so a change in the order of the fields must be made
// there too.
struct ShownBorders {
    BorderSet& borders;
    Color color;
    bool filled;
    float highlight;
};

struct Territories {
    int kind;
    std::vector<ShownBorders> borders;
    std::vector<GroundText> names;
    Color outline;  // of the names
};

// The map is const, yet names that lack a layout get one here, stored in the players' border sets.
Territories CollectTerritories(const MapStruct& map) {
    Territories shown{map.GetPlayerBorderKind(), {}, {}, {}};
    const bool triangles = shown.kind >= 2;
    // Another overlay that shows its values takes the highlight from the players' land, so that
    // their fill does not cover it. Names keep their strength, as they follow the highlight before
    // this.
    const bool valuesShown = map.DrawOverlayType != TerritoriesOverlay && map.DrawOwnershipOverlay & OverlayViewBit;
    // Falls with the square: a factor of 1 gives 0.75, one of 0.5 gives 0.1875. Strips get 0,
    // which also switches off their names.
    const float discolour = GetDiscolorFactor(map), highlight = triangles ? 0.75f * discolour * discolour : 0;
    const float namesShown = highlight * GetNameStrength(map);
    shown.outline = ScaledColor(PaletteInk, 0.5f * namesShown);
    for (int i = 0; i < PlayerCount; i++) {
        BorderSet* borders = map.PlayerBorderSets[i].get();
        if (!borders || !PlayerTable[i].Active) continue;
        const bool mayBuild = LocalPlayer >= 0 && CanBuildOnTerritoryOf(LocalPlayer, i);
        shown.borders.push_back({*borders, PlayerTable[i].CurrentColor, mayBuild, valuesShown ? 0 : highlight});
        if (namesShown > 0) AppendNames(map, PlayerTable[i], *borders, namesShown, shown.names);
    }
    if (!triangles) return shown;
    const Unit* selected = GetSelectedUnit();
    // A region found here implies a selected city, which the next condition relies on. The owner
    // is checked before it serves as an index, as it can be negative.
    const Region* region = selected && selected->City ? GetRegionByIndex(selected->City->RegionIndex) : nullptr;
    if (region && region->Borders && selected->City->Owner >= 0)
        shown.borders.push_back(
            {*region->Borders, PlayerTable[selected->City->Owner].CurrentColor, true, ChosenHighlight});
    for (const auto& marked : map.Regions)
        if (marked->Highlighted && marked->Borders)
            shown.borders.push_back({*marked->Borders, marked->HighlightColor, true, ChosenHighlight});
    return shown;
}

void DrawTerritories(MapStruct& map, bool flat, const Territories& shown) {
    // Shared state that outlasts the call, so it is reset each time. For strips it shrinks with
    // the zoom: scale 4 with a scaling of 0.5 gives 0.5.
    SupportPointMultiplier = 1;
    if (shown.kind < 2) {
        if (map.DynamicBorderScaling > 0 && map.MapScale > 1)
            SupportPointMultiplier = std::pow(map.MapScale, -map.DynamicBorderScaling);
        SetBorderFillUniforms(map, false);
    }
    for (const auto& [borders, color, filled, highlight] : shown.borders)
        DrawBorderSet(map, flat, borders, shown.kind, color, 0, filled, highlight);
    DrawGroundTexts(map, shown.names, shown.outline, false);
    UseShader(nullptr);
}

// Whatever the drawing depends on has to enter the key; an input left out could change while the
// old picture stays.
LayerKey Describe(const MapStruct& map, const Territories& shown) {
    LayerKey key;
    DescribeMapView(key, map);
    key.Add(shown.kind, map.MapScale, map.MaxScale, map.DrawInternalBorders, map.DynamicBorderScaling, shown.outline);
    for (const auto& [borders, color, filled, highlight] : shown.borders) {
        key.Add(color, filled, highlight);
        // Sets that change get new ones.
        key.parts.insert(key.parts.end(), borders.VertexBuffers.begin(), borders.VertexBuffers.end());
    }
    for (const GroundText& name : shown.names) {
        key.Add(name.color, name.height);
        // Letters count one by one, because a new layout may have the same colour and height as
        // the one before.
        for (const LabelGlyph& letter : name.letters.glyphs) key.Add(letter);
    }
    return key;
}

}  // namespace

int DrawPlayerBorders(MapStruct& map, bool flat) {
    const Territories territories = CollectTerritories(map);
    GetRenderState(map).territories.Draw(Describe(map, territories), [&] {
        if (!flat) HideFarSide(map);
        SetBlendMode(BlendMode::Normal);
        DrawTerritories(map, flat, territories);
        ResetDepthState(map);
    });
    return territories.kind;
}

void DrawBorderSet(MapStruct& map, bool flat, BorderSet& borders, int kind, const Color& color, float baseFactor,
                   bool filled, float highlight) {
    // Dark colours need more of themselves to be seen.
    float own = (1 - GetLuminance(color)) * 0.425f + 0.35f;
    // Black, with luminance 0, keeps 0.775 of itself and white 0.35. A positive base factor leaves
    // the colour whole and takes the place of this share in the strips.
    Color dimmed = baseFactor <= 0 ? ScaledColor(color, own) : color;
    if (kind < 2) {
        float factor = baseFactor <= 0 ? own : baseFactor;
        BuildStripBuffers(borders, map, color, dimmed, ScaledColor(color, 0.85f * factor), true);
        BuildStripBuffers(borders, map, color, dimmed, PaletteClear, false);
        DrawStripBuffer(borders, map, filled, flat, 0);
        return;
    }
    // Squared, so weak highlights fade quickly: 0.75 weighs 0.5625. The fill is then 0.169 for
    // plain land and 0.4575 for filled land; without a highlight, filled land has 0.12 and other
    // land skips the fill.
    float weight = highlight * highlight;
    if (float fill = weight * HighlightFill * (filled ? 2 : 1) + (filled ? FriendlyFill : 0); fill > 0)
        DrawFill(borders, map, ScaledColor(dimmed, fill), flat, false);
    // Up to 1 the inner borders gain strength, 0.5 giving 0.375 of the dimmed colour; from 1 to 2
    // they blend from 0.75 of it to the full colour. Both branches agree at 1, so there is no
    // jump.
    float internal = map.DrawInternalBorders;
    Color inner = internal <= 1 ? ScaledColor(dimmed, 0.75f * internal)
                                : LerpColor(ScaledColor(dimmed, 0.75f), color, internal - 1);
    if (highlight > 0)
        DrawGlowingEdges(borders, map, color, inner, ScaledColor(dimmed, weight * 1.1f), flat);
    else
        DrawEdges(borders, map, color, inner, flat, 0);
}

void DrawTerritoryLetters(const MapStruct& map, const LabelLayout& letters, float scale, const Color& color,
                          const Color& outline) {
    // The temporary list lives until the call returns, which is as long as the reference to the
    // letters is needed.
    DrawGroundTexts(map, {{letters, scale, color}}, outline, true);
}
