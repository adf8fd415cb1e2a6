#include "render/city_labels.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <string>
#include <vector>

#include "graph/batch2d.h"
#include "graph/color.h"
#include "graph/display.h"
#include "graph/fonts.h"
#include "graph/text.h"
#include "hud/hud_skin.h"
#include "hud/selection.h"
#include "players/economy.h"
#include "players/player.h"
#include "players/player_names.h"
#include "players/relations.h"
#include "rules/missile_targeting.h"
#include "rules/missile_values.h"
#include "rules/unit_class.h"
#include "rules/weapon_config.h"
#include "session/world_state.h"
#include "ui/input.h"
#include "ui/skin_frame.h"
#include "ui/ui_clock.h"
#include "units/siege.h"
#include "units/unit.h"
#include "units/unit_queries.h"
#include "world/map_struct.h"

namespace {

constexpr float NearestVisibleDepth = 0.075f;  // the rim of the globe hides what lies below it
constexpr float MarkerSize = 40;
constexpr float DotShare = 1 / 7.5f;  // a dot's radius in widths of its marker
constexpr float SmallestDot = 1;      // pixels
constexpr int LargestLabelSize = 2;
constexpr int FullLabelFade = 30, FullModelFade = 20;
constexpr int OccupationPulse = 140;  // UI ticks
constexpr int FramesUntilStale = 5;

struct Box {
    float left, top, right, bottom;
    bool Overlaps(const Box& other) const {
        return left < other.right && other.left < right && top < other.bottom && other.top < bottom;
    }
};
Box SquareAround(Vec2 centre, float half) {
    return {centre.x - half, centre.y - half, centre.x + half, centre.y + half};
}

UnitDrawState& MarkerOf(const City& city) { return city.CityUnit[0]->DrawState; }
Vec2 CentreOf(const City& city) {
    const UnitDrawState& marker = MarkerOf(city);
    return {marker.x + marker.width / 2, marker.y + marker.height / 2};
}

// The cities of a frame by coarse cells of the screen, so that only neighbours are compared.
class ScreenGrid {
  public:
    void Clear() {
        for (std::vector<City*>& cell : cells) cell.clear();
    }
    // False when the box lies beside the screen. Calls visit(cell) for each cell under the box until one says false.
    template <class Visit>
    bool ForEachCell(const Box& box, Visit&& visit) {
        int left = Cell(box.left, DisplaySize.width), right = Cell(box.right, DisplaySize.width);
        int top = Cell(box.top, DisplaySize.height), bottom = Cell(box.bottom, DisplaySize.height);
        if (right < 0 || left >= Side || bottom < 0 || top >= Side) return false;
        for (int row = std::max(top, 0); row <= std::min(bottom, Side - 1); row++)
            for (int column = std::max(left, 0); column <= std::min(right, Side - 1); column++)
                if (!visit(cells[row * Side + column])) return true;
        return true;
    }

  private:
    static constexpr int Side = 32;
    static int Cell(float position, int size) {
        return int(std::clamp(std::round(position * Side / float(std::max(1, size))), -1.0f, float(Side)));
    }
    std::array<std::vector<City*>, Side * Side> cells;
};
ScreenGrid LabelGrid, BadgeGrid;

Box LabelBox(const City& city, float height) {
    const CityMarker& label = city.Marker;
    float left = label.LabelX + label.LabelMargin;
    return {left, label.LabelY, left + label.LabelWidth, label.LabelY + height};
}

Box DotBox(const City& city) {
    return SquareAround(CentreOf(city), MarkerOf(city).width * (city.Marker.BadgeShown ? 0.25f : DotShare));
}

// Names may cover each other, but no name covers the dot of another city.
void PlaceLabel(City& city, float height) {
    CityMarker& label = city.Marker;
    Box box = LabelBox(city, height), cells = box;
    cells.left = label.LabelX - label.LabelMargin;
    if (float top = MarkerOf(city).projectedY; box.bottom < 0 && top + height >= 0) {
        cells.top = top;
        cells.bottom = top + height;
    }
    bool onScreen = LabelGrid.ForEachCell(cells, [&](std::vector<City*>& cell) {
        for (City* other : cell) {
            if (!label.LabelVisible && !other->Marker.LabelVisible) continue;
            if (box.Overlaps(DotBox(*other))) label.LabelVisible = false;
            if (DotBox(city).Overlaps(LabelBox(*other, height))) other->Marker.LabelVisible = false;
        }
        return true;
    });
    if (!onScreen) {
        label.LabelVisible = false;
        return;
    }
    LabelGrid.ForEachCell(cells, [&](std::vector<City*>& cell) {
        cell.push_back(&city);
        return true;
    });
}

// Where badges overlap, the one of the stronger strike stays.
void PlaceBadge(City& city, bool small) {
    auto badgeBox = [&](const City& c) {
        return SquareAround(CentreOf(c), small ? float(GetFontLineHeight(1)) / 1.5f : MarkerOf(c).width * 0.25f);
    };
    Box box = badgeBox(city);
    CityMarker& marker = city.Marker;
    bool onScreen = BadgeGrid.ForEachCell(box, [&](std::vector<City*>& cell) {
        for (City* other : cell) {
            if (!other->Marker.BadgeShown || !box.Overlaps(badgeBox(*other))) continue;
            if (marker.StrikeEstimate < other->Marker.StrikeEstimate) {
                marker.BadgeShown = false;
                return false;
            }
            other->Marker.BadgeShown = false;
        }
        return true;
    });
    marker.BadgeShown &= onScreen;
    if (!marker.BadgeShown) return;
    BadgeGrid.ForEachCell(box, [&](std::vector<City*>& cell) {
        cell.push_back(&city);
        return true;
    });
}

// The city's 3D model takes the dot's place close to the ground.
void FadeModel(const City& city, float labelAlpha) {
    UnitDrawState& marker = MarkerOf(city);
    bool stale = FrameCounter - marker.placedFrame > FramesUntilStale;
    marker.placedFrame = FrameCounter;
    if (!city.Model) return;
    if (labelAlpha == 0) {
        marker.animated = true;
        if (stale)
            marker.fade = FullModelFade;
        else if (UITickAdvanced && marker.fade < FullModelFade)
            marker.fade++;
        return;
    }
    if (stale) marker.fade = 0;
    marker.animated = marker.fade > 0;
    if (UITickAdvanced && marker.fade > 0) marker.fade--;
}

int EstimateStrike(const City& city, const MissileType* weapon, Unit* carrier) {
    int population = city.Population[0];
    if (LocalPlayer < 0 || !weapon) return population;
    return int(std::lround(EstimateCityStrikeDamage(LocalPlayer, city, weapon, carrier, -1, population)));
}

void LayOutCity(const MapStruct& map, City& city, int fontSize, float scale, const MissileType* weapon, Unit* carrier) {
    CityMarker& label = city.Marker;
    UnitDrawState& marker = MarkerOf(city);
    label.StrikeEstimate = EstimateStrike(city, weapon, carrier);
    label.BadgeShown = false;
    label.BadgeTextWidth = 0;

    float x, y, depth;
    map.ProjectRecordToScreen(city.Position.mapX, city.Position.mapY, x, y, depth);
    marker.drawn = depth >= NearestVisibleDepth;
    label.LabelVisible = marker.drawn;
    if (!marker.drawn) return;

    float zoom = map.MapScale / 10, growth = zoom > 1 ? std::min(3.0f, std::pow(zoom, 0.25f)) : zoom;
    float size = UIScale.x * map.CityScaling * 2 * city.GetPopulationScale(0) * MarkerSize * growth *
                 float(DisplaySize.width) / 4096;
    if (weapon && LocalPlayer >= 0 && !IsPermanentAllyOf(LocalPlayer, city.Owner) && label.StrikeEstimate > 0) {
        label.BadgeShown = true;
        label.BadgeTextWidth = float(GetTextWidthInFace(std::to_string(label.StrikeEstimate), fontSize, FontBasic));
        size = std::max(size, std::max(label.BadgeTextWidth, float(GetFontLineHeight(fontSize))) / 1.5f);
    }

    const AtlasSprite* image = city.GetSizeImage();
    float imageWidth = image ? GetSpriteNaturalWidth(image) : 0;
    marker.width = 1.75f * size;
    marker.height = marker.width * (imageWidth > 0 ? GetSpriteNaturalHeight(image) / imageWidth : 1);
    marker.x = marker.projectedX = x - marker.width / 2;
    marker.y = marker.projectedY = y - marker.height / 2;
    marker.depth = depth;
    if (map.TerrainView && (!map.GlobeView || depth > 0.5f)) {
        Vec3 projected = map.ProjectToScreen({marker.x, marker.y, depth});
        marker.projectedX = projected.x;
        marker.projectedY = projected.y;
    }

    float lineHeight = float(GetFontLineHeight(fontSize)) * scale;
    float plate = float(GetSpriteWidth(SkinSpriteTable[City_Name_Frame_Top_Left]));
    if (!city.LabelWidths[fontSize].alternative) city.UpdateLabel();
    label.LabelX = marker.x + marker.width / growth * zoom / 6;
    label.LabelY = marker.y + marker.height / 2 - lineHeight / 2;
    label.LabelWidth = float(city.LabelWidths[fontSize].alternative) * scale + 1.5f * plate;
    label.LabelMargin = plate / 2 + size;
    PlaceLabel(city, lineHeight);
    if (label.BadgeShown) PlaceBadge(city, fontSize <= 1 && scale <= 1);
}

// Cities under siege pulse, and stay coloured once their occupation time is over.
Color LabelColor(const City& city) {
    const Unit& unit = *city.CityUnit[0];
    if (unit.OccupiedSince < 0) return PaletteWhite;
    Color alarm = city.Owner == LocalPlayer ? PaletteRed : Rgb(255, 255, 0);
    const WorldState* world = GetCurrentWorld();
    if (!world || unit.OccupiedSince + GetOccupationTime(unit) <= world->tick) return alarm;
    float phase = float(UITick % OccupationPulse) / OccupationPulse;
    return LerpColor(PaletteWhite, alarm, std::fabs(std::sin(phase * Pi)));
}

// Calls draw(shift) for the place itself and, on the flat map, for the copies beside it.
template <class Draw>
void DrawOnMapCopies(const MapStruct& map, Draw&& draw) {
    draw(0.0f);
    if (map.GlobeView) return;
    if (map.MapShiftX > 0) draw(-map.FlatMapWidth);
    if (map.MapShiftX + map.FlatMapWidth < float(DisplaySize.width)) draw(map.FlatMapWidth);
}

bool IsShown(const City& city) { return city.CityUnit[0] && MarkerOf(city).drawn && !city.IsInUnownedRegion(); }

void DrawDisc(float x, float y, float depth, float radius, const Color& color) {
    BatchAtlasSpriteTinted(SkinSpriteTable[White_Circle], color, std::round(x - radius), std::round(y - radius), depth,
                           2 * radius, 2 * radius);
}

void DrawLabel(const MapStruct& map, const City& city, int fontSize, float scale, float plateHeight) {
    const CityMarker& label = city.Marker;
    float depth = MarkerOf(city).depth, left = label.LabelX + label.LabelMargin, outerAlpha = GetGlobalAlpha();
    float width = float(city.LabelWidths[fontSize].alternative) * scale;
    float height = float(GetFontLineHeight(fontSize)) * scale;
    Color color = LabelColor(city);
    SetGlobalAlpha(outerAlpha * std::min(1.0f, float(label.LabelFade) / FullLabelFade));
    DrawOnMapCopies(map, [&](float shift) {
        float x = left + shift;
        if (x - plateHeight > float(DisplaySize.width) || x + width + plateHeight < 0) return;
        DrawCityNameFrame(x, label.LabelY + plateHeight / 2, depth, width, height - plateHeight);
        QueueTextColored(x, label.LabelY + 1, depth, city.MapName, PaletteBlack, fontSize, scale);
        QueueTextColored(x, label.LabelY, depth, city.MapName, color, fontSize, scale);
    });
    SetGlobalAlpha(outerAlpha);
}

// Where names meet, that of the larger city lies on top, plate and letters. What lies on others is drawn after them.
void DrawLabels(const MapStruct& map, std::vector<City*>& cities, int fontSize, float scale, float plateHeight) {
    std::ranges::stable_sort(cities, {}, [](const City* city) { return city->Population[0]; });
    float height = float(GetFontLineHeight(fontSize)) * scale;
    static std::vector<std::pair<Box, int>> levels;
    levels.clear();
    int highest = 0;
    for (const City* city : cities) {
        Box box = LabelBox(*city, height);
        int level = 0;
        for (const auto& [other, otherLevel] : levels)
            if (otherLevel >= level && box.Overlaps(other)) level = otherLevel + 1;
        levels.push_back({box, level});
        highest = std::max(highest, level);
    }
    for (int level = 0; level <= highest; level++) {
        for (size_t i = 0; i < cities.size(); i++)
            if (levels[i].second == level) DrawLabel(map, *cities[i], fontSize, scale, plateHeight);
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
        // From afar they would lie on the land like dust, and their shadows like dirt.
        float strength = (alpha * 0.8f + 0.2f) * std::clamp(radius - SmallestDot, 0.0f, 1.0f);
        float shadow = strength * std::clamp(radius - 2 * SmallestDot, 0.0f, 1.0f);
        if (strength <= 0) continue;
        Color color = GetDrawColor(*city->CityUnit[0]);
        color.a = 1;
        DrawOnMapCopies(map, [&](float shift) {
            float x = centre.x + shift;
            if (x + radius < 0 || x - radius > float(DisplaySize.width)) return;
            if (shadow > 0) DrawDisc(x, centre.y, marker.depth, radius + 1, ScaledColor(PaletteBlack, shadow));
            DrawDisc(x, centre.y, marker.depth, radius, ScaledColor(color, strength));
        });
    }
}

bool IsHovered(const MapStruct& map, const City& city, float left, float width, float height, float plateHeight) {
    const UnitDrawState& marker = MarkerOf(city);
    float top = marker.projectedY + (marker.height + plateHeight - height) / 2;
    float blend = map.GetZoomBlendFactor();
    float row = std::clamp((top + height / 2) / float(std::max(1, DisplaySize.height)), 0.0f, 1.0f);
    float bottom = top + height - (0.6f - 0.6f * row) * height * blend * blend;
    float x = float(Input.mouse.x), y = float(Input.mouse.y);
    return x >= left && x < left + width && y >= top && y < bottom;
}

}  // namespace

// Names grow with the map, but only so far: close to the ground they leave room for what stands there.
int PickCityLabelFontSize(const MapStruct& map, float& scale) {
    float height = map.MapScale * 2.25f * float(GetFontLineHeight(10)) / map.MaxScale;
    height = std::min(height, float(GetFontLineHeight(LargestLabelSize)));
    int size = PickFontSizeIndex(height, 11);
    scale = size > 1 ? height / float(GetFontLineHeight(size)) : 1;
    return size;
}

const MissileType* FindBestStrikeWeapon(const MapStruct&, Unit*& carrier) {
    Unit* selected = carrier = GetSelectedUnit();
    if (!selected || selected->Owner != LocalPlayer) return nullptr;
    const MissileType* best = nullptr;
    float bestValue = 0;
    auto consider = [&](Unit* unit) {
        if (!unit || !unit->ConfigUsed) return;
        for (const MissileLoadEntry& entry : GetMissilesForUnit(*unit->ConfigUsed, *unit)) {
            const MissileType& type = *entry.type;
            if (GetProjectedValue(type, ProductionCostProperty, LocalPlayer) <= 0) continue;
            if (!CanBeUsedAgainstClass(type, CityClass)) continue;
            int heads = int(GetProjectedValueForUnit(type, HeadsProperty, unit));
            float value = GetProjectedValueForUnit(type, DamageProperty, unit) * float(std::max(1, heads));
            if (value <= bestValue) continue;
            best = &type;
            bestValue = value;
            carrier = unit;
        }
    };
    for (const HostedEntry& hosted : selected->Hosted) consider(hosted.unit);
    consider(selected);
    return best;
}

void LayoutCityLabels(MapStruct& map, int fontSize, float scale, const MissileType* weapon, Unit* carrier) {
    LabelGrid.Clear();
    BadgeGrid.Clear();
    FontFaceScope face(FontAlt);
    for (const auto& city : map.Cities)
        if (city->CityUnit[0]) LayOutCity(map, *city, fontSize, scale, weapon, carrier);
    float labelAlpha = GetCityLabelAlpha(map);
    for (const auto& city : map.Cities)
        if (city->CityUnit[0] && MarkerOf(*city).drawn) FadeModel(*city, labelAlpha);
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
        if (UITickAdvanced && label.LabelFade > 0) label.LabelFade--;
        if (!IsShown(*city) || !label.LabelVisible) continue;
        if (UITickAdvanced && CityLabelsFadingIn(map) && label.LabelFade < FullLabelFade) label.LabelFade += 2;
        if (label.LabelFade == 0) continue;
        float width = float(city->LabelWidths[fontSize].alternative) * scale;
        label.Hovered = IsHovered(map, *city, label.LabelX + label.LabelMargin, width, height, plateHeight);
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
        if (!IsShown(*city) || !city->Marker.BadgeShown || city->Owner < 0) continue;
        const UnitDrawState& marker = MarkerOf(*city);
        Vec2 centre = CentreOf(*city);
        float radius = marker.width / 3.75f, scale = radius * 1.5f / lineHeight;
        if (fontSize <= 1 && scale < 1) {
            radius = lineHeight / 1.5f;
            scale = 1;
        }
        Player& owner = PlayerTable[city->Owner];
        Color color = owner.Color;
        color.a = 1;
        DrawDisc(centre.x, centre.y, marker.depth, radius, color);
        LabelColors colors = GetLabelColors(owner);
        std::string text = std::to_string(city->Marker.StrikeEstimate);
        float x = centre.x - city->Marker.BadgeTextWidth * scale / 2, y = centre.y - lineHeight * scale / 2;
        DrawOnMapCopies(map, [&](float shift) {
            QueueTextColored(x + shift, y + 1, marker.depth, text, colors.contrast, fontSize, scale);
            QueueTextColored(x + shift, y, marker.depth, text, colors.text, fontSize, scale);
        });
    }
}

float GetCityLabelAlpha(const MapStruct& map) {
    if (map.MapScale <= map.ZoomFadeLimit) return 1;
    float end = map.GetMaxUsefulScale();
    if (map.MapScale > end || end <= map.ZoomFadeLimit) return 0;
    return 1 - (map.MapScale - map.ZoomFadeLimit) / (end - map.ZoomFadeLimit);
}

bool CityLabelsFadingIn(const MapStruct& map) { return map.MapScale >= 0.25f * map.ZoomFadeLimit; }
