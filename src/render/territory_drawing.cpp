#include "render/territory_drawing.h"

#include <algorithm>
#include <cmath>
#include <string>

#include "core/text.h"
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

float Luminance(const Color& color) { return 0.299f * color.r + 0.587f * color.g + 0.114f * color.b; }

void DrawNames(MapStruct& map, const Player& player, BorderSet& borders, float strength) {
    if (borders.LabelLayouts.empty()) {
        std::string name = player.ResolvedName;
        UpperCaseUtf8(name);
        LayoutRegionLabel(borders, name);
    }
    Color color = ScaledColor(player.Color, strength);
    color.a *= 0.5f;
    for (const LabelLayout& name : borders.LabelLayouts)
        DrawTerritoryLetters(map, name, name.glyphHeight, color, ScaledColor(PaletteWhite, strength), false);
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
    for (int i = 0; i < PlayerCount; i++) {
        BorderSet* borders = map.PlayerBorderSets[i].get();
        if (!borders || !PlayerTable[i].Active) continue;
        DrawBorderSet(map, flat, *borders, kind, PlayerTable[i].Color, 0, map.CanLocalPlayerBuildOnTerritoryOf(i),
                      valuesShown ? 0 : highlight);
        if (highlight > 0) DrawNames(map, PlayerTable[i], *borders, highlight);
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
    UseShader(nullptr);
    return kind;
}

void DrawBorderSet(MapStruct& map, bool flat, BorderSet& borders, int kind, const Color& color, float baseFactor,
                   bool filled, float highlight) {
    // Dark colours need more of themselves to be seen.
    float own = (1 - Luminance(color)) * 0.425f + 0.35f;
    Color dimmed = baseFactor <= 0 ? ScaledColor(color, own) : color;
    if (kind < 2) {
        float factor = baseFactor <= 0 ? own : baseFactor;
        BuildStripBuffers(borders, map, color, dimmed, ScaledColor(color, 0.85f * factor), true);
        BuildStripBuffers(borders, map, color, dimmed, PaletteClear, false);
        DrawStripBuffer(borders, map, filled, flat, 0);
        return;
    }
    float weight = highlight * highlight;
    if (filled)
        DrawFill(borders, map, dimmed, flat, false);
    else if (highlight > 0)
        DrawFill(borders, map, ScaledColor(dimmed, weight * 0.5f), flat, false);
    if (highlight > 0) DrawEdges(borders, map, ScaledColor(dimmed, weight * 1.1f), PaletteBlack, flat, 1);

    float internal = map.DrawInternalBorders;
    Color inner = internal <= 1 ? ScaledColor(dimmed, 0.75f * internal)
                                : LerpColor(ScaledColor(dimmed, 0.75f), color, internal - 1);
    DrawEdges(borders, map, color, inner, flat, 0);
}

void DrawTerritoryLetters(MapStruct& map, const LabelLayout& letters, float scale, const Color& color,
                          const Color& outline, bool preview) {
    static Shader* const shader = CreateShader("ScalableText_f", "ScalableText_v");
    EnsureFontsLoaded();
    const FontSize& largest = GetFontTable().sizes[FontSizeCount - 1];
    SetMapProjectionUniforms(shader, map, false);
    SetShaderUniform("TextColor", color);
    SetShaderUniform("OutlineColor", outline);
    SetShaderUniform("OutlineShift", 0.03f);
    SetShaderUniform("Scale", scale * map.FlatMapWidth / float(std::max(1, largest.lineHeight)));
    (void)preview;
    SetGlyphGridMode(true);
    for (const LabelGlyph& letter : letters.glyphs) {
        const float place[3] = {letter.x, letter.y, letter.angle};
        SetShaderUniform("LetterPos", place, 3);
        DrawMasterGlyph(letter.codepoint, PaletteWhite);
    }
    SetGlyphGridMode(false);
    UseShader(nullptr);
}
