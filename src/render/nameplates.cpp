/*
 * Lays out and draws the plates at unit markers: name, health bar and, for the highlighted unit,
 * an info panel. LayoutNameplates measures the plates of a frame, places the open one first and
 * hides those that collide, using grids of the plates and markers placed so far. DrawNameplatePass
 * then draws from the kept list, closed and open plates in separate passes. The fade is stored in
 * the unit, not in the plate, so it outlasts the list, which is rebuilt at each layout.
 */
#include "render/nameplates.h"

#include <algorithm>
#include <cmath>
#include <deque>
#include <string>
#include <vector>

#include "core/files/settings.h"
#include "core/text/text.h"
#include "core/ui_clock.h"
#include "graph/batch2d.h"
#include "graph/fonts.h"
#include "graph/text.h"
#include "hud/hud.h"
#include "hud/units/info_panel.h"
#include "render/city_labels.h"
#include "render/map_camera.h"
#include "render/screen_grid.h"
#include "render/unit_display.h"
#include "rules/models/unit_model.h"
#include "rules/units/pictures.h"
#include "rules/units/values.h"
#include "state/map/map_struct.h"
#include "state/relations.h"
#include "state/world_state.h"
#include "ui/hud_skin.h"
#include "ui/skin_frame.h"
#include "units/unit_queries.h"

namespace {

constexpr float Margin = 0.05f;  // of the contents, on each side
// In UI ticks, roughly: a shown plate loses 1 in the layout and gains 2 when drawn, so it rises by
// 1 a tick and holds at 30, while a hidden one falls by 1.
constexpr int FullFade = 30;
constexpr int LargestSize = 5, PanelSize = 2;

struct Nameplate {
    Unit* unit;
    bool open;  // into a panel
    std::string name = {};
    Box box = {};
    float textScale = 1;
    float lineHeight = 0;
    float headHeight = 0;  // the name and the health bar
    float barHeight = 0;
    float panelWidth = 0;
    bool hidden = false;
    int32_t key = 0;

    // The width without the margins: a box of 110 has 100 inside.
    float InnerWidth() const { return box.width / (1 + 2 * Margin); }
};

// Texts grow with the zoom.
struct FontStep {
    int size = 1;
    float scale = 1;
    float LineHeight() const { return scale * float(GetFontLineHeight(size)); }
} Font;

// The cells below point into this, so it must be a container that does not move its elements when
// it grows at the end.
std::deque<Nameplate> Plates;
ScreenCells<Nameplate*, 32> PlateCells;
ScreenCells<const Unit*, 32> MarkerCells;
int64_t LaidOutFrame = -1;

FontStep PickFontStep(const MapStruct& map) {
    // At the largest zoom the wanted line is 2.25 times the height of the largest font, at half of
    // it 1.125 times. Without a largest zoom it is 0.
    float wanted = map.MaxScale > 0 ? map.MapScale * 2.25f * float(GetFontLineHeight(LargestSize)) / map.MaxScale : 0;
    int size = PickFontSizeIndex(wanted, LargestSize);
    // The two smallest sizes are not scaled, so text does not shrink below them here.
    return {size, size > 1 ? wanted / float(GetFontLineHeight(size)) : 1};
}

// Names that players give are their own affair.
std::string GetPlateName(const Unit& unit, const MapStruct& map) {
    if (unit.City) return unit.City->MapName;
    // A player's own name for a unit is shown to its owner and allies, and to others only in a
    // scenario; otherwise the type's label stands in.
    bool friendly = unit.Owner == LocalPlayer || (LocalPlayer >= 0 && IsAlliedWith(LocalPlayer, unit.Owner));
    if (unit.OwnName.Empty() || (!map.ScenarioInfo && !friendly)) return unit.Type->DisplayLabel;
    std::string name = unit.OwnName.c_str();
    UpperCaseUtf8(name);
    return name;
}

// The owner is 0 or more whenever this is true, and the callers rely on that when they index
// PlayerTable.
bool ShowsOwner(const Nameplate& plate) {
    const Unit& unit = *plate.unit;
    return plate.open && ShowUnitFaction && unit.Owner >= 0 && unit.Owner != LocalPlayer &&
           !HidesOwnershipFrom(unit, LocalPlayer);
}

float MeasureName(const Nameplate& plate) {
    const UnitType& type = *plate.unit->Type;
    // The type's label has its widths stored for each font size; other names are measured. A
    // second line with the owner's name can make the plate wider.
    float width = plate.name == type.DisplayLabel ? type.DisplayLabelWidths[size_t(Font.size)]
                                                  : float(GetTextWidth(plate.name, Font.size));
    if (ShowsOwner(plate))
        width = std::max(width, float(GetTextWidth(PlayerTable[size_t(plate.unit->Owner)].DisplayName, Font.size)));
    return width * Font.scale;
}

// A plate shrinks to fit its marker for as long as it can be read.
float ChooseContentScale(Nameplate& plate, float nameWidth) {
    // The first scale undoes a font enlarged by the zoom: at a font scale of 2 it is 0.5, and at
    // 0.8 it stays 1.
    float markerWidth = BoxOf(*plate.unit).width, room = 1.25f * markerWidth, scale = 1 / std::max(1.0f, Font.scale);
    if (plate.open || nameWidth <= room) return scale;
    // With a marker of 40 the room is 50, so a name of 100 is halved, but the line never gets
    // lower than three quarters of the smallest font's.
    scale = std::max(scale * room / nameWidth, 0.75f * float(GetFontLineHeight(0)) / Font.LineHeight());
    // That lower limit can leave a long name too wide: at a scale of 0.6 a name of 300 takes 180,
    // more than four markers of 40, and the plate is hidden.
    plate.hidden = scale * nameWidth > 4 * markerWidth;
    return scale;
}

InfoPanelBuilder SetUpPanel(const Nameplate& plate, float width) {
    float usual = float(GetFontLineHeight(PanelSize));
    // Once the zoomed line is higher than the panel's own font, the panel stops growing with the
    // zoom.
    if (usual < Font.LineHeight()) return SetUpUnitInfoPanel(plate.unit, PanelSize, 1, width);
    if (Font.size <= PanelSize) return SetUpUnitInfoPanel(plate.unit, Font.size, Font.scale, width);
    return SetUpUnitInfoPanel(plate.unit, PanelSize, usual * Font.scale / float(GetFontLineHeight(Font.size)), width);
}

float BuildPanel(InfoPanelBuilder& panel, const MapStruct& map) {
    FontFaceScope face(FontCondensed);
    return panel.unit->City ? BuildCityInfoPanel(panel, !CityLabelsFadingIn(map)) : BuildUnitInfoPanel(panel);
}

// 0 means no bar, and DrawNameplate then skips DrawHealthBar, which divides by the width of the
// frame. Otherwise the bar keeps the frame's proportions up to a limit: a frame of 200 by 20 at
// width 100 gives 10, cut to 6 on a closed plate with lines of 20.
float MeasureHealthBar(const Nameplate& plate, float width) {
    const AtlasSprite* frame = SkinSpriteTable[Info_HealthFrame];
    if (plate.unit->City || GetSpriteWidth(frame) <= 0) return 0;
    return std::min(plate.lineHeight * (plate.open ? 0.5f : 0.3f),
                    width * float(GetSpriteHeight(frame)) / float(GetSpriteWidth(frame)));
}

// In the tilted view a model towers over its place.
float GetModelLift(const Unit& unit, const MapStruct& map) {
    const UnitModel* model = map.TerrainView && unit.DrawState.modelShown ? GetModelForUnit(*unit.Type, unit) : nullptr;
    if (!model) return 0;
    // The lower bound keeps the division valid at the top edge of the screen.
    float depthOnScreen = std::max(0.001f, unit.DrawState.projectedY / float(DisplaySize.height));
    // The tilt grows towards the top of the screen: at full blend it is 36 degrees halfway down
    // and reaches the limit of 90 a fifth of the way down.
    float tilt = std::min(Pi / 2, Pi / (10 * depthOnScreen) * GetZoomBlendFactor(map));
    return std::sin(tilt) * model->size.y / model->Length() * BoxOf(unit).width;
}

// The order matters: the text scale sets the line height, the panel may widen the plate, the bar
// depends on that final width, and the box needs all the heights.
Nameplate MeasureNameplate(Unit& unit, bool open, const MapStruct& map) {
    Nameplate plate{&unit, open, GetPlateName(unit, map)};
    float nameWidth = MeasureName(plate), scale = ChooseContentScale(plate, nameWidth);
    plate.key = GetDrawSortKey(unit);
    plate.textScale = scale * Font.scale;
    plate.lineHeight = scale * Font.LineHeight();
    float width = scale * nameWidth + 0.4f * plate.lineHeight, panelHeight = 0;
    if (open) {
        InfoPanelBuilder panel = SetUpPanel(plate, width);
        panelHeight = BuildPanel(panel, map);
        // The panel's width is kept, so DrawNameplate can build the same panel again.
        width = plate.panelWidth = std::max(width, panel.width);
    }
    plate.barHeight = MeasureHealthBar(plate, width);
    // With a line of 20 and a bar of 6 the head is 22 + 9 = 31 high; an owner's name adds another
    // 20.
    plate.headHeight = plate.lineHeight * (ShowsOwner(plate) ? 2.1f : 1.1f) + 1.5f * plate.barHeight;
    if (unit.City && CityLabelsFadingIn(map)) plate.headHeight += plate.lineHeight / 4;

    const Box marker = BoxOf(unit);
    Box& box = plate.box;
    box.width = std::round(width * (1 + 2 * Margin));
    box.height = std::round((plate.headHeight + panelHeight) * (1 + 2 * Margin));
    box.x = std::round(marker.Centre().x - box.width / 2);
    // The plate stands on top of the marker. A model's lift raises it only by what exceeds half
    // the plate: a lift of 30 with a plate of 40 adds 10.
    box.y = std::round(marker.y - box.height - std::max(0.0f, GetModelLift(unit, map) - box.height / 2));
    if (open) {
        // If the plate is wider than the screen, its left edge stays in view.
        box.x = std::max(0.0f, std::min(box.x, float(DisplaySize.width) - box.width));
        if (box.y < 0) box.y = std::round(marker.Bottom());
        if (const Box taken = GetRightPanelPlace(); box.Overlaps(taken)) box.x = std::round(taken.x - box.width);
    }
    return plate;
}

Box CoreOf(const Unit& unit, float share) {
    return unit.DrawState.modelShown ? BodyOf(unit) : BoxOf(unit).Scaled(share);
}

// Tests the inner part of other markers, so a plate may cut into their edges. Its own marker does
// not count.
bool CoversMarker(const Nameplate& plate) {
    bool covers = false;
    MarkerCells.ForEachCell(plate.box, [&](const std::vector<const Unit*>& cell) {
        covers = covers || std::ranges::any_of(cell, [&](const Unit* other) {
                     return other != plate.unit && plate.box.Overlaps(CoreOf(*other, 0.7f));
                 });
    });
    return covers;
}

// The name of a city stays readable: the plate goes under its unit, or away.
void ClearCityNames(Nameplate& plate) {
    if (!CoversCityName(plate.box)) return;
    plate.box.y = std::round(BoxOf(*plate.unit).Bottom());
    plate.hidden = CoversCityName(plate.box);
}

// Of two plates that overlap, the one with the lower key stays.
void Place(Nameplate& plate) {
    // An open plate skips the tests against city names and markers, as it must be shown in any
    // case.
    if (!plate.open) ClearCityNames(plate);
    plate.hidden = plate.hidden || (!plate.open && CoversMarker(plate));
    PlateCells.ForEachCell(plate.box, [&](const std::vector<Nameplate*>& cell) {
        for (Nameplate* other : cell) {
            if (plate.hidden || other->hidden || !plate.box.Overlaps(other->box)) continue;
            (other->open || plate.key >= other->key ? plate : *other).hidden = true;
        }
    });
    // The cells store the plate under its present box, so the box must not change after this.
    if (!plate.hidden) PlateCells.Add(plate.box, &plate);
}

void FadeOut(Unit& unit) {
    if (UITickAdvanced && unit.DrawState.plateFade > 0) unit.DrawState.plateFade--;
}

bool HasPlate(const Unit& unit) { return unit.Owner == LocalPlayer && IsOnScreen(unit); }

void DrawCentredLine(const Nameplate& plate, std::string_view text, float y, const Color& color) {
    float x = std::round(plate.box.Centre().x - float(GetTextWidth(text, Font.size)) * plate.textScale / 2);
    // A black copy one pixel lower goes first and serves as the shadow.
    QueueTextColored(x, std::round(y) + 1, 0, text, PaletteBlack, Font.size, plate.textScale);
    QueueTextColored(x, std::round(y), 0, text, color, Font.size, plate.textScale);
}

void DrawHealthBar(const Nameplate& plate, float x, float y) {
    const AtlasSprite* frame = SkinSpriteTable[Info_HealthFrame];
    float inset = 0.15f * plate.lineHeight, width = plate.InnerWidth() - 2 * inset;
    float scaleX = width / float(GetSpriteWidth(frame)), scaleY = plate.barHeight / float(GetSpriteHeight(frame));
    // The inset is added to x for good, and the pieces of the bar start from there.
    BatchSpriteSized(frame, x += inset, y, width, plate.barHeight);
    x += float(SkinOffsetTable[Info_HealthBarStart].x) * UIScale.x * scaleX;
    y += float(SkinOffsetTable[Info_HealthBarStart].y) * UIScale.y * scaleY;
    float full = GetPowerForUnit(*plate.unit->Type, *plate.unit);
    float health = full > 0 ? std::clamp(plate.unit->power / full, 0.0f, 1.0f) : 0;
    for (SkinElement element : {Info_HealthBarStart, Info_HealthBarMiddle, Info_HealthBarEnd}) {
        const AtlasSprite* piece = SkinSpriteTable[element];
        // Only the middle piece stretches with the health: 100 wide at a scale of 0.5 and a health
        // of 0.6 gives 30. At 0 the two end pieces meet.
        float length = float(GetSpriteWidth(piece)) * (element == Info_HealthBarMiddle ? health : 1) * scaleX;
        BatchSpriteSized(piece, x, y, length, float(GetSpriteHeight(piece)) * scaleY);
        x += length;
    }
}

void DrawNameplate(const Nameplate& plate, const MapStruct& map) {
    Unit& unit = *plate.unit;
    int8_t& fade = unit.DrawState.plateFade;
    // The fade rises while drawing, so a plate must be drawn just once a UI tick.
    if (UITickAdvanced && !plate.hidden && (plate.open || map.HelperAlpha < 1))
        fade = int8_t(std::min(FullFade, fade + 2));
    // A hidden plate is still drawn until its fade runs out, so it does not vanish at once.
    if (fade < 1) return;

    const Box& box = plate.box;
    const float outerAlpha = GetGlobalAlpha(), alpha = float(fade) / FullFade;
    float x = box.x + Margin * plate.InnerWidth(), top = box.y + Margin * box.height / (1 + 2 * Margin), y = top;
    SetGlobalAlpha(outerAlpha * alpha);
    DrawNameplateFrame(box, plate.open ? top - box.y + plate.headHeight : 0, 0.55f * plate.lineHeight,
                       GetDrawColor(unit), ScaledColor(Rgb(11, 20, 26), 0.94f));
    DrawCentredLine(plate, plate.name, y, PaletteTitle);
    if (ShowsOwner(plate))
        DrawCentredLine(plate, PlayerTable[size_t(unit.Owner)].DisplayName, y += plate.lineHeight, PaletteText);
    // y already stands one line lower if the owner's name was drawn, so the bar follows the last
    // line either way.
    if (plate.barHeight > 0) DrawHealthBar(plate, x, y + plate.lineHeight);
    // Restored before the panel, which gets the plate's fade as its own alpha.
    SetGlobalAlpha(outerAlpha);
    if (!plate.open) return;

    InfoPanelBuilder panel = SetUpPanel(plate, plate.panelWidth);
    // This run measures, as in MeasureNameplate; after BeginDrawing the same calls draw.
    BuildPanel(panel, map);
    panel.BeginDrawing(x, top + plate.headHeight, 0, alpha);
    BuildPanel(panel, map);
}

}  // namespace

void LayoutNameplates(const WorldState& world, const MapStruct& map) {
    FontFaceScope face(FontAlt);
    Plates.clear();
    PlateCells.Clear();
    MarkerCells.Clear();
    LaidOutFrame = FrameCounter;
    // Set before any plate is measured, and used again when the plates are drawn.
    Font = PickFontStep(map);
    Unit* described = GetHighlightedUnit();
    if (described && !BoxOf(*described).OverlapsScreen()) described = nullptr;

    for (const auto& city : map.Cities)
        if (city->CityUnit.reference) FadeOut(*city->CityUnit.reference);
    for (const UnitNode& node : world.units) {
        // Each unit fades, even one that gets no plate now, so an old fade does not linger until
        // its next plate.
        FadeOut(*node.unit);
        // Also those that a group shows in their place.
        const bool placed = node.unit->Owner == LocalPlayer && node.unit->DrawState.placedFrame == FrameCounter;
        // The markers have to be in their cells before the first plate is placed, since closed
        // plates are tested against them.
        if (placed || node.unit == described) MarkerCells.Add(BoxOf(*node.unit), node.unit);
    }
    if (described) {
        // Placed first, so closed plates give way to it and it is the front of the list, which the
        // test at the end of the loop below relies on.
        Place(Plates.emplace_back(MeasureNameplate(*described, true, map)));
        // At least 1, so the open plate is drawn at once, even in a frame without a UI tick.
        described->DrawState.plateFade = std::max<int8_t>(1, described->DrawState.plateFade);
    }
    // A missile that leaves its launcher rises through the plate's place.
    std::vector<const Unit*> launchers;
    for (const UnitNode& node : world.missiles)
        if (node.unit->MissileAnimationData) launchers.push_back(node.unit->Host);
    for (const UnitNode& node : world.units) {
        if (node.unit == described || !HasPlate(*node.unit) || std::ranges::count(launchers, node.unit)) continue;
        Nameplate& plate = Plates.emplace_back(MeasureNameplate(*node.unit, false, map));
        Place(plate);
        // Under the open plate a closed one goes at once instead of fading through it.
        if (described && plate.box.Overlaps(Plates.front().box)) node.unit->DrawState.plateFade = 0;
    }
}

bool IsHiddenByMarker(const Box& text) {
    bool hidden = false;
    // Without a layout in this frame the cells hold units and places of an earlier one, so they
    // are not looked at.
    if (LaidOutFrame != FrameCounter) return hidden;
    MarkerCells.ForEachCell(text, [&](const std::vector<const Unit*>& cell) {
        // The owner is checked because the highlighted unit is in the cells too, whoever it
        // belongs to.
        for (const Unit* unit : cell) hidden |= unit->Owner == LocalPlayer && text.Overlaps(CoreOf(*unit, 0.8f));
    });
    return hidden;
}

void DrawNameplatePass(const MapStruct& map, bool openPlate) {
    // The same face as in LayoutNameplates, or the measured widths would not fit the text.
    FontFaceScope face(FontAlt);
    for (const Nameplate& plate : Plates)
        if (plate.open == openPlate) DrawNameplate(plate, map);
}

void DrawNameplateFrame(const Box& box, float headHeight, float corner, const Color& color, const Color& back) {
    BatchBorderFrame(Main2_WhiteWindowTop_Left, box.x, box.y, 0, box.width, box.height, corner, back);
    // The head needs room for its upper and lower corners. Closed plates pass 0 and get no head.
    if (headHeight > 2 * corner)
        BatchBorderFrame(Main2_WhiteWindowTop_Left, box.x, box.y, 0, box.width, headHeight, corner,
                         ScaledColor(color, 0.25f));
    // The border comes last, so it lies over the back and the head.
    BatchBorderFrame(Main2_WhiteEmptyWindowTop_Left, box.x, box.y, 0, box.width, box.height, corner, color);
}
