/*
 * Places and draws the names, dots and strike badges of cities on the map. LayOutCityLabels comes
 * first: it computes each label's position, settles overlaps through two screen grids and leaves
 * the result in the city's Marker. DrawCityNames and DrawCityBadges then read that Marker, and
 * CoversCityName and GetTownPlaces answer questions from the same layout. Layout and drawing must
 * get the same font size and scale, or boxes and letters no longer match. LabelFade carries over
 * from frame to frame and moves only when the UI clock has advanced.
 */
#include "render/city_labels.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <string>
#include <vector>

#include "core/files/settings.h"
#include "core/ui_clock.h"
#include "graph/batch2d.h"
#include "graph/color.h"
#include "graph/display.h"
#include "graph/fonts.h"
#include "graph/text.h"
#include "players/player_names.h"
#include "render/city_placement.h"
#include "render/map_camera.h"
#include "render/map_line.h"
#include "render/nameplates.h"
#include "render/screen_grid.h"
#include "render/unit_view.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "ui/hud_skin.h"
#include "ui/input.h"
#include "ui/skin_frame.h"
#include "units/sieges/siege.h"

namespace {

constexpr float DotShare = 1 / 7.5f;  // a dot's radius in widths of its marker

// Each tick takes 1 from the fade and adds 2 while the name may show, so from 0 it runs 2, 3, 4
// and reaches 30 on the 29th tick. It then swings between 30 and 31, which DrawLabel caps at full
// alpha.
constexpr int FullLabelFade = 30;
constexpr int OccupationPulse = 140;  // UI ticks

Box SquareAround(Vec2 centre, float half) { return {centre.x - half, centre.y - half, 2 * half, 2 * half}; }

// Filled by LayOutCityLabels and read until the next layout. They hold plain pointers, so the
// cities must outlive that span.
ScreenCells<City*, 32> LabelGrid, BadgeGrid;
float LabelHeight = 0;

Box LabelBox(const City& city, float height) {
    const CityMarker& label = city.Marker;
    return {label.LabelX + label.LabelMargin, label.LabelY, label.LabelWidth, height};
}

Box DotBox(const City& city) {
    // A marker 30 wide gives a dot of radius 4, or a half side of 7.5 when a badge takes the dot's
    // place.
    return SquareAround(CentreOf(city), MarkerOf(city).width * (city.Marker.BadgeShown ? 0.25f : DotShare));
}

// Names may cover each other, but no name covers the dot of another city.
void PlaceLabel(City& city, float height) {
    CityMarker& label = city.Marker;
    const Box box = LabelBox(city, height);
    // Reaches two margins left of the name, towards the city's own dot, so that later names find
    // the dot too. With LabelX 100, margin 10 and width 80 the name spans 110 to 190 and the cells
    // 90 to 190.
    const Box cells{label.LabelX - label.LabelMargin, box.y, box.width + 2 * label.LabelMargin, height};
    LabelGrid.ForEachCell(cells, [&](std::vector<City*>& cell) {
        for (City* other : cell) {
            if (!label.LabelVisible && !other->Marker.LabelVisible) continue;
            if (box.Overlaps(DotBox(*other))) label.LabelVisible = false;
            if (DotBox(city).Overlaps(LabelBox(*other, height))) other->Marker.LabelVisible = false;
        }
    });
    // Add runs even for a name that is already hidden, because the city's dot must still keep
    // other names away.
    label.LabelVisible &= LabelGrid.Add(cells, &city);
}

// A disc that holds the whole number.
struct Badge {
    float radius, textScale;
};
Badge MeasureBadge(const City& city, int fontSize) {
    const float lineHeight = float(GetFontLineHeight(fontSize)), usual = MarkerOf(city).width / 3.75f;
    Badge badge{usual, usual * 1.5f / lineHeight};
    if (fontSize <= 1 && badge.textScale < 1) badge = {lineHeight / 1.5f, 1};
    constexpr float DigitHeight = 0.62f;  // of the line
    badge.radius = std::max(badge.radius,
                            1 + badge.textScale / 2 * std::hypot(city.Marker.BadgeTextWidth, DigitHeight * lineHeight));
    return badge;
}

// Where badges overlap, the one of the stronger strike stays.
void PlaceBadge(City& city, int fontSize) {
    auto badgeBox = [&](const City& c) { return SquareAround(CentreOf(c), MeasureBadge(c, fontSize).radius); };
    const Box box = badgeBox(city);
    CityMarker& marker = city.Marker;
    BadgeGrid.ForEachCell(box, [&](std::vector<City*>& cell) {
        for (City* other : cell) {
            // On equal strikes the city placed later keeps its badge. A badge that loses
            // afterwards does not bring back those it has displaced. Unlike names, hidden badges
            // are not entered in the grid below.
            if (!marker.BadgeShown || !other->Marker.BadgeShown || !box.Overlaps(badgeBox(*other))) continue;
            (marker.StrikeEstimate < other->Marker.StrikeEstimate ? marker : other->Marker).BadgeShown = false;
        }
    });
    marker.BadgeShown = marker.BadgeShown && BadgeGrid.Add(box, &city);
}

void LayOutLabel(const MapStruct& map, City& city, int fontSize, float scale) {
    CityMarker& label = city.Marker;
    const UnitDrawState& marker = MarkerOf(city);
    label.LabelVisible = marker.drawn && DrawNameplates;
    if (!marker.drawn) return;
    const float lineHeight = float(GetFontLineHeight(fontSize)) * scale;
    const float plate = float(GetSpriteWidth(SkinSpriteTable[City_Name_Frame_Top_Left]));
    // A width of 0 means not measured yet for this font size.
    if (!city.LabelWidths[fontSize].alternative) city.UpdateLabel();
    label.LabelX =
        CentreOf(city).x - marker.width / 2 + marker.width / GetCityMarkerGrowth(map) * (map.MapScale / 10) / 6;
    label.LabelY = CentreOf(city).y - lineHeight / 2;
    label.LabelWidth = float(city.LabelWidths[fontSize].alternative) * scale + 1.5f * plate;
    label.LabelMargin = plate / 2 + marker.width / MarkerWidths;
    // Makes the name start at least one plate width right of the disc. With centre 200, radius 16,
    // plate 6 and LabelX 185 the margin becomes 37 and the name starts at 222.
    if (label.BadgeShown)
        label.LabelMargin =
            std::max(label.LabelMargin, CentreOf(city).x + MeasureBadge(city, fontSize).radius + plate - label.LabelX);
    // Names go first, while BadgeShown still says what this city wants. The room made for a badge
    // stays even if PlaceBadge then drops it.
    PlaceLabel(city, lineHeight);
    if (label.BadgeShown) PlaceBadge(city, fontSize);
}

// Cities under siege pulse, and stay coloured once their occupation time is over.
Color LabelColor(const City& city) {
    const Unit& unit = *city.CityUnit.reference;
    // A negative BesiegedSince means no siege.
    if (unit.BesiegedSince < 0) return PaletteWhite;
    Color alarm = city.Owner == LocalPlayer ? PaletteRed : Rgb(255, 255, 0);
    if (IsTaken(unit)) return alarm;
    float phase = float(UITick % OccupationPulse) / OccupationPulse;
    // White at tick 0 of the pulse, full alarm colour at tick 70, white again at 140.
    return LerpColor(PaletteWhite, alarm, std::fabs(std::sin(phase * Pi)));
}

// Where a name or mark can be seen. The tilted view has each place once.
template <class Draw>
void VisitLabelCopies(const MapStruct& map, float left, float right, Draw&& draw) {
    // `left` and `right` are the extent without shift; a copy is drawn if any part of it touches
    // the screen.
    auto drawOnScreen = [&](float shift) {
        if (right + shift >= 0 && left + shift <= float(DisplaySize.width)) draw(shift);
    };
    map.TerrainView ? drawOnScreen(0) : VisitMapCopies(map, left, right, drawOnScreen);
}

// Callers dereference the city's unit after this, relying on the test for null here.
bool IsShown(const City& city) { return city.CityUnit.reference && MarkerOf(city).drawn && !city.IsInUnownedRegion(); }

// Where the nation's own are about as bright as its colour, as red is on green, black or white takes their place.
LabelColors ChooseBadgeColors(Player& owner) {
    const LabelColors own = GetLabelColors(owner);
    const float disc = GetLuminance(owner.CurrentColor);
    // A disc of luminance 0.3 with text of 0.6 differs by only 0.3, so it gets white on black; a
    // disc of 0.7 would get plain black.
    if (std::fabs(GetLuminance(own.text) - disc) > 0.4f) return own;
    return disc > 0.55f ? LabelColors{PaletteBlack, PaletteClear} : LabelColors{PaletteWhite, PaletteBlack};
}

void DrawDisc(float x, float y, float radius, const Color& color) {
    BatchAtlasSpriteTinted(SkinSpriteTable[White_Circle], color, std::round(x - radius), std::round(y - radius), 0,
                           2 * radius, 2 * radius);
}

void DrawLabel(const MapStruct& map, const City& city, int fontSize, float scale, float plateHeight) {
    const CityMarker& label = city.Marker;
    float left = label.LabelX + label.LabelMargin, outerAlpha = GetGlobalAlpha();
    float width = float(city.LabelWidths[fontSize].alternative) * scale;
    float height = float(GetFontLineHeight(fontSize)) * scale;
    Color color = LabelColor(city);
    // Multiplies the alpha set outside, which has to be restored at the end or the following
    // labels would fade with this one.
    SetGlobalAlpha(outerAlpha * std::min(1.0f, float(label.LabelFade) / FullLabelFade));
    VisitLabelCopies(map, left - plateHeight, left + width + plateHeight, [&](float shift) {
        float x = left + shift;
        DrawCityNameFrame(x, label.LabelY + plateHeight / 2, 0, width, height - plateHeight);
        QueueTextColored(x, label.LabelY + 1, 0, city.MapName, PaletteBlack, fontSize, scale);
        QueueTextColored(x, label.LabelY, 0, city.MapName, color, fontSize, scale);
    });
    SetGlobalAlpha(outerAlpha);
}

// Where names meet, that of the larger city lies on top, plate and letters. What lies on others is drawn after them.
void DrawLabels(const MapStruct& map, std::vector<City*>& cities, int fontSize, float scale, float plateHeight) {
    // Ascending, so larger cities come later and get the higher level. This reorders the caller's
    // list.
    std::ranges::stable_sort(cities, {}, [](const City* city) { return city->Population.reference; });
    float height = float(GetFontLineHeight(fontSize)) * scale;
    struct Label {
        Box box;
        size_t level;
    };
    static ScreenCells<Label, 32> earlier;
    earlier.Clear();
    std::vector<std::vector<const City*>> levels;
    for (const City* city : cities) {
        // A label lies one level above the highest earlier label it overlaps. If B overlaps A and
        // C overlaps B, they get levels 0, 1 and 2, while one that touches nothing stays at 0. It
        // joins the grid only after the search, so it never meets itself.
        Label label{LabelBox(*city, height), 0};
        earlier.ForEachCell(label.box, [&](const std::vector<Label>& cell) {
            for (const Label& other : cell)
                if (label.box.Overlaps(other.box)) label.level = std::max(label.level, other.level + 1);
        });
        earlier.Add(label.box, label);
        levels.resize(std::max(levels.size(), label.level + 1));
        levels[label.level].push_back(city);
    }
    // Sprites and text are queued apart, so each level is flushed whole before the next; otherwise
    // a plate could not cover the letters beneath it. Labels of one level do not overlap and can
    // share a flush.
    for (const std::vector<const City*>& level : levels) {
        for (const City* city : level) DrawLabel(map, *city, fontSize, scale, plateHeight);
        FlushSpriteBatch();
        FlushAllTextLayers();
    }
}

void DrawDots(const MapStruct& map) {
    float alpha = GetCityLabelAlpha(map);
    if (alpha <= 0) return;
    for (const auto& city : map.Cities) {
        if (!IsShown(*city) || city->Marker.BadgeShown) continue;
        const UnitDrawState& marker = MarkerOf(*city);
        Vec2 centre = CentreOf(*city);
        float radius = marker.width * DotShare;
        // Runs from 1 down towards 0.2 and not to 0, so a dot stays visible until the alpha
        // reaches 0 and it disappears.
        const float strength = alpha * 0.8f + 0.2f;
        // Beside a tiny dot it would be a second one.
        const float shadow = strength * std::clamp(radius - 1, 0.0f, 1.0f);

        Color color = GetDrawColor(*city->CityUnit.reference);
        color.a = 1;
        VisitLabelCopies(map, centre.x - radius, centre.x + radius, [&](float shift) {
            float x = centre.x + shift;
            if (shadow > 0) DrawDisc(x + 1, centre.y - 1, radius, ScaledColor(PaletteBlack, shadow));
            DrawDisc(x, centre.y, radius, ScaledColor(color, strength));
        });
    }
}

bool IsHovered(const City& city, float width, float height) {
    const float left = city.Marker.LabelX + city.Marker.LabelMargin, top = city.Marker.LabelY;
    return Box{left, top, width, height}.Contains(float(Input.mouse.x), float(Input.mouse.y));
}

}  // namespace

// Names grow with the map, but only so far that they leave room for what stands there.
int PickCityLabelFontSize(const MapStruct& map, float& scale) {
    const float zoom = map.MaxScale > 0 ? map.MapScale / map.MaxScale : 0;
    // The cap rises from the line height of size 2 at zoom 0.4 to that of size 5 at zoom 1. With
    // heights 14 and 24, zoom 0.7 allows 19.
    const float most = LerpFloat(float(GetFontLineHeight(2)), float(GetFontLineHeight(5)),
                                 std::clamp((zoom - 0.4f) / 0.6f, 0.0f, 1.0f));
    const float height = std::min(zoom * 2.25f * float(GetFontLineHeight(10)), most);
    int size = PickFontSizeIndex(height, 11);
    // Sizes 0 and 1 are drawn unscaled, even if the wanted height is smaller.
    scale = size > 1 ? height / float(GetFontLineHeight(size)) : 1;
    return size;
}

void LayOutCityLabels(MapStruct& map, int fontSize, float scale) {
    LabelGrid.Clear();
    BadgeGrid.Clear();
    FontFaceScope face(FontAlt);
    LabelHeight = float(GetFontLineHeight(fontSize)) * scale;
    // A later city can still hide the name or badge of an earlier one, so the results hold only
    // once the loop is done.
    for (const auto& city : map.Cities)
        if (city->CityUnit.reference) LayOutLabel(map, *city, fontSize, scale);
}

bool CoversCityName(const Box& box) {
    bool covers = false;
    // Names that have not begun to fade in do not count, though GetTownPlaces does list them.
    LabelGrid.ForEachCell(box, [&](const std::vector<City*>& cell) {
        for (const City* city : cell)
            covers |= city->Marker.LabelVisible && city->Marker.LabelFade > 0 && IsShown(*city) &&
                      box.Overlaps(LabelBox(*city, LabelHeight));
    });
    return covers;
}

std::vector<Box> GetTownPlaces(const MapStruct& map) {
    std::vector<Box> places;
    for (const auto& city : map.Cities) {
        if (!IsShown(*city) || !BoxOf(*city->CityUnit.reference).OverlapsScreen()) continue;
        const float width = MarkerOf(*city).width;
        places.push_back(BoxOf(*city->CityUnit.reference).Resized(0.6f * width, 0.5f * width));
        if (city->Marker.LabelVisible) places.push_back(LabelBox(*city, LabelHeight));
    }
    return places;
}

void DrawCityNames(MapStruct& map, int fontSize, float scale) {
    FontFaceScope face(FontAlt);
    float height = float(GetFontLineHeight(fontSize)) * scale;
    float plateHeight = float(GetSpriteHeight(SkinSpriteTable[City_Name_Frame_Top_Left]));
    static std::vector<City*> shown;
    shown.clear();
    for (const auto& city : map.Cities) {
        CityMarker& label = city->Marker;
        label.Hovered = false;
        // Runs before the test below, so the fade of a city that is not shown goes on falling.
        if (UITickAdvanced && label.LabelFade > 0) label.LabelFade--;
        if (!IsShown(*city) || !label.LabelVisible) continue;
        const bool hidden = IsHiddenByMarker(LabelBox(*city, height));
        const bool besieged = city->CityUnit.reference->BesiegedSince >= 0;
        // A name under siege fades in even behind a marker, but cannot be hovered there. Any other
        // hidden name loses 1 a tick until it is gone.
        if (UITickAdvanced && (besieged || !hidden) && CityLabelsFadingIn(map) && label.LabelFade < FullLabelFade)
            label.LabelFade += 2;
        if (label.LabelFade == 0) continue;
        float width = float(city->LabelWidths[fontSize].alternative) * scale;
        label.Hovered = !hidden && IsHovered(*city, width, height);
        shown.push_back(city.get());
    }
    DrawLabels(map, shown, fontSize, scale, plateHeight);
    DrawDots(map);
    FlushSpriteBatch();
}

void DrawCityBadges(MapStruct& map, int fontSize) {
    FontFaceScope face(FontBasic);
    float lineHeight = float(GetFontLineHeight(fontSize));
    for (const auto& city : map.Cities) {
        // The owner indexes PlayerTable below, so cities without one must be left out.
        if (!IsShown(*city) || !city->Marker.BadgeShown || city->Owner < 0) continue;
        const Vec2 centre = CentreOf(*city);
        const auto [radius, scale] = MeasureBadge(*city, fontSize);
        Player& owner = PlayerTable[city->Owner];
        Color color = owner.CurrentColor;
        color.a = 1;
        DrawDisc(centre.x, centre.y, radius, color);
        const LabelColors colors = ChooseBadgeColors(owner);
        std::string text = std::to_string(city->Marker.StrikeEstimate);
        // BadgeTextWidth is measured unscaled, hence the factor.
        float x = centre.x - city->Marker.BadgeTextWidth * scale / 2, y = centre.y - lineHeight * scale / 2;
        VisitLabelCopies(map, centre.x - radius, centre.x + radius, [&](float shift) {
            QueueTextColored(x + shift, y + 1, 0, text, colors.contrast, fontSize, scale);
            QueueTextColored(x + shift, y, 0, text, colors.text, fontSize, scale);
        });
    }
}

float GetCityLabelAlpha(const MapStruct& map) {
    if (map.MapScale <= map.ZoomFadeLimit) return 1;
    float end = GetMaxUsefulScale(map);
    // The second test also keeps the division below from a zero or negative span. With limit 20
    // and end 30, scale 25 gives 0.5.
    if (map.MapScale > end || end <= map.ZoomFadeLimit) return 0;
    return 1 - (map.MapScale - map.ZoomFadeLimit) / (end - map.ZoomFadeLimit);
}

// The farthest view is left to the names of the nations.
float GetFirstCityLabelScale(const MapStruct& map) { return std::max(0.25f * map.ZoomFadeLimit, 1.15f * map.MinScale); }

// Below this scale names get no more fade added, so those on screen die away instead of vanishing
// at once.
bool CityLabelsFadingIn(const MapStruct& map) { return map.MapScale >= GetFirstCityLabelScale(map); }
