#include "render/territory_drawing.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <string>
#include <vector>

#include "core/text.h"
#include "graph/batch2d.h"
#include "graph/color.h"
#include "graph/display.h"
#include "graph/fonts.h"
#include "graph/shader.h"
#include "graph/text.h"
#include "hud/selection.h"
#include "nav/border_drawing.h"
#include "nav/border_set.h"
#include "nav/region_labels.h"
#include "players/player.h"
#include "units/unit.h"
#include "world/map_struct.h"

namespace {

constexpr float ChosenHighlight = 0.75f;
constexpr float HighlightFill = 0.3f, FriendlyFill = 0.12f;  // the ground stays visible

// A name that lies on the ground.
struct GroundText {
    const LabelLayout& letters;
    float height;  // of a line, in widths of the map
    Color color;
};

void AppendLetter(const MapStruct& map, const GroundText& text, const LabelGlyph& letter, float shift) {
    const FontSize& font = GetFontTable().sizes[FontSizeCount - 1];
    float scale = text.height / float(std::max(1, font.lineHeight));
    if (!map.GlobeView) {
        float reach = text.height * map.FlatMapWidth;
        float x = letter.x * map.FlatMapWidth + map.MapShiftX + shift;
        float y = letter.y * map.FlatMapHeight + map.MapShiftY + map.FlatMapOffsetY;
        if (!map.TerrainView &&
            (x < -reach || x > float(DisplaySize.width) + reach || y < -reach || y > float(DisplaySize.height) + reach))
            return;
    }
    MasterGlyph glyph = GetMasterGlyph(letter.codepoint);
    if (!glyph.texture) return;
    FlushBatchAndSetTexture(glyph.texture);
    // Turned about the middle of the capitals.
    float middle = float(font.ascent) - 0.365f * font.height, sine = std::sin(letter.angle),
          cosine = std::cos(letter.angle);
    BatchRoom room = ExtendBatch(4, 6);
    for (int corner = 0; corner < 4; corner++) {
        float u = corner & 1 ? glyph.width : 0, v = corner & 2 ? glyph.height : 0;
        float x = (u - glyph.width / 2) * scale, y = (glyph.y + v - middle) * scale;
        room.vertices[corner] = {letter.x + x * cosine + y * sine,
                                 letter.y + 2 * (y * cosine - x * sine),  // the map is half as high as wide
                                 0,
                                 glyph.u + u,
                                 glyph.v + v,
                                 text.color};
    }
    constexpr int corners[6] = {0, 1, 2, 1, 3, 2};
    for (int i = 0; i < 6; i++) room.indices[i] = room.base + corners[i];
}

void DrawGroundTexts(const MapStruct& map, const std::vector<GroundText>& texts, const Color& outline) {
    if (texts.empty()) return;
    static Shader* const shader = CreateShader("ScalableText_f", "ScalableText_v");
    EnsureFontsLoaded();
    FontFaceScope face(FontAlt);
    SetMapProjectionUniforms(shader, map, false);
    SetShaderUniform("OutlineColor", outline);
    SetShaderUniform("OutlineShift", 0.03f * GetFontTable().sizes[FontSizeCount - 1].height);
    const float shifts[] = {0, -map.FlatMapWidth, map.FlatMapWidth};
    for (float shift : std::span(shifts, map.GlobeView ? 1 : 3)) {
        SetShaderUniform("MapShiftX", shift);
        for (const GroundText& text : texts)
            for (const LabelGlyph& letter : text.letters.glyphs) AppendLetter(map, text, letter, shift);
        FlushSpriteBatch();
    }
    UseShader(nullptr);
}

// Names too small to read are left out.
void AppendNames(const MapStruct& map, const Player& player, BorderSet& borders, float strength,
                 std::vector<GroundText>& texts) {
    constexpr float Unreadable = 8, Readable = 11;  // pixels
    if (borders.LabelLayouts.empty()) {
        std::string name = player.ResolvedName;
        UpperCaseUtf8(name);
        FontFaceScope face(FontAlt);
        LayoutRegionLabel(borders, name);
    }
    for (const LabelLayout& name : borders.LabelLayouts) {
        float height = name.glyphHeight * map.FlatMapWidth;
        if (height <= Unreadable) continue;
        Color color =
            ScaledColor(player.Color, strength * std::min(1.0f, (height - Unreadable) / (Readable - Unreadable)));
        color.a *= 0.5f;
        texts.push_back({name, name.glyphHeight, color});
    }
}

}  // namespace

int DrawPlayerBorders(MapStruct& map, bool flat) {
    int kind = map.GetPlayerBorderKind();
    bool triangles = kind >= 2;
    float discolour = map.GetDiscolorFactor(), highlight = triangles ? 0.75f * discolour * discolour : 0;
    SupportPointMultiplier = 1;
    if (!triangles) {
        if (map.DynamicBorderScaling > 0 && map.MapScale > 1)
            SupportPointMultiplier = std::pow(map.MapScale, -map.DynamicBorderScaling);
        SetBorderFillUniforms(map, false);
    }
    bool valuesShown = map.DrawOverlayType != 3 && map.DrawOwnershipOverlay & 0x400;
    std::vector<GroundText> names;
    for (int i = 0; i < PlayerCount; i++) {
        BorderSet* borders = map.PlayerBorderSets[i].get();
        if (!borders || !PlayerTable[i].Active) continue;
        DrawBorderSet(map, flat, *borders, kind, PlayerTable[i].Color, 0, map.CanLocalPlayerBuildOnTerritoryOf(i),
                      valuesShown ? 0 : highlight);
        if (highlight > 0) AppendNames(map, PlayerTable[i], *borders, highlight, names);
    }
    if (triangles) {
        const Unit* selected = GetSelectedUnit();
        const Region* region = selected && selected->City ? GetRegionByIndex(selected->City->RegionIndex) : nullptr;
        if (region && region->Borders && selected->City->Owner >= 0)
            DrawBorderSet(map, flat, *region->Borders, kind, PlayerTable[selected->City->Owner].Color, 0, true,
                          ChosenHighlight);
        for (const auto& marked : map.Regions)
            if (marked->Highlighted && marked->Borders)
                DrawBorderSet(map, flat, *marked->Borders, kind, marked->HighlightColor, 0, true, ChosenHighlight);
    }
    DrawGroundTexts(map, names, ScaledColor(PaletteInk, 0.5f * highlight));
    UseShader(nullptr);
    return kind;
}

void DrawBorderSet(MapStruct& map, bool flat, BorderSet& borders, int kind, const Color& color, float baseFactor,
                   bool filled, float highlight) {
    // Dark colours need more of themselves to be seen.
    float own = (1 - GetLuminance(color)) * 0.425f + 0.35f;
    Color dimmed = baseFactor <= 0 ? ScaledColor(color, own) : color;
    if (kind < 2) {
        float factor = baseFactor <= 0 ? own : baseFactor;
        BuildStripBuffers(borders, map, color, dimmed, ScaledColor(color, 0.85f * factor), true);
        BuildStripBuffers(borders, map, color, dimmed, PaletteClear, false);
        DrawStripBuffer(borders, map, filled, flat, 0);
        return;
    }
    float weight = highlight * highlight;
    if (float fill = weight * HighlightFill + (filled ? FriendlyFill : 0); fill > 0)
        DrawFill(borders, map, ScaledColor(dimmed, fill), flat, false);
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
    DrawGroundTexts(map, {{letters, scale, color}}, outline);
}
