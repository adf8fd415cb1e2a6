/*
 * Gives each city that has a unit its marker box, strike number and model state for the frame.
 * PlaceCities looks up the selected unit's best weapon and the label alpha once, then runs
 * PlaceCity and, for cities on the screen, FadeCityModel. Results go into the city's Marker and
 * its unit's DrawState, where the drawing of badges, names and models finds them. The strike
 * number comes before the size, because a marker grows to hold its badge.
 */
#include "render/city_placement.h"

#include <algorithm>
#include <cmath>
#include <string>

#include "core/files/settings.h"
#include "core/ui_clock.h"
#include "graph/display.h"
#include "graph/fonts.h"
#include "graph/sprite.h"
#include "graph/text.h"
#include "hud/units/selection.h"
#include "render/city_labels.h"
#include "render/map_camera.h"
#include "render/map_line.h"
#include "rules/missiles/targeting.h"
#include "rules/missiles/values.h"
#include "rules/weapons/weapon_config.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/player_kind.h"
#include "state/relations.h"
#include "state/units/unit.h"
#include "state/units/unit_class.h"
#include "units/combat/strike_estimates.h"
#include "units/damage/city_strikes.h"

namespace {

// The selected unit's best weapon against cities, its own or one that it carries; null without one.
const MissileType* FindBestStrikeWeapon(Unit*& carrier) {
    // The carrier is set even when no weapon is found; it is then the selected unit or null.
    Unit* selected = carrier = GetSelectedUnit();
    if (!selected || selected->Owner != LocalPlayer) return nullptr;
    const MissileType* best = nullptr;
    float bestValue = 0;
    auto consider = [&](Unit* unit) {
        if (!unit || !unit->ConfigUsed) return;
        for (const MissileLoadEntry& entry : GetMissilesForUnit(*unit->ConfigUsed, *unit)) {
            const MissileType& type = *entry.type;
            if (GetProjectedValue(type, ProductionCostProperty, LocalPlayer) <= 0) continue;
            if (!CanBeUsedAgainstClass(type, CityClass) || !IsMissileTypeAvailable(type, LocalPlayer)) continue;
            int heads = int(GetProjectedValue(type, HeadsProperty, unit));
            // The damage of all heads counts: 3 heads of 100 make 300 and beat a single one of
            // 250. No heads count as one.
            float value = GetProjectedValue(type, DamageProperty, unit) * float(std::max(1, heads));
            // On a tie the earlier one stays, so a hosted unit's weapon goes before an equal one
            // of the selected unit.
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

int EstimateStrike(const City& city, const MissileType* weapon, Unit* carrier) {
    // Without a weapon the whole population is returned, but PlaceCity shows no badge then.
    int population = city.Population.reference;
    if (LocalPlayer < 0 || !weapon) return population;
    if (HasSurrendered(city.Owner)) return 0;  // nobody gains points by it any more
    return int(std::lround(EstimateCityStrikeDamage(LocalPlayer, city, weapon, carrier, -1, population)));
}

// A badge must hold its number.
float GetCitySize(const MapStruct& map, City& city, int fontSize) {
    constexpr float usual = 40;
    const float size = UIScale.x * map.CityScaling * 2 * GetPopulationScale(city.Population.reference) * usual *
                       GetCityMarkerGrowth(map) * float(DisplaySize.width) / 4096;
    if (!city.Marker.BadgeShown) return size;
    // Text 60 pixels wide asks for a size of at least 40, which MarkerWidths turns into a marker
    // 70 wide.
    return std::max(size, std::max(city.Marker.BadgeTextWidth, float(GetFontLineHeight(fontSize))) / 1.5f);
}

void PlaceCity(const MapStruct& map, City& city, int fontSize, const MissileType* weapon, Unit* carrier) {
    CityMarker& label = city.Marker;
    UnitDrawState& marker = MarkerOf(city);
    label.StrikeEstimate = EstimateStrike(city, weapon, carrier);
    marker.place = city.Position;
    Vec3 centre;
    WorldToScreen(map, city.Position.mapX, city.Position.mapY, GetShownAltitude(*city.CityUnit.reference, map),
                  centre.x, centre.y, centre.z);
    // Decided first, since the badge depends on it. PlaceBoxes may still clear it below, once the
    // size is known.
    marker.drawn = centre.z >= LeastVisibleDepth;
    label.BadgeShown = marker.drawn && DrawNameplates && weapon && LocalPlayer >= 0 &&
                       !IsPermanentAllyOf(LocalPlayer, city.Owner) && label.StrikeEstimate > 0;
    // GetCitySize reads this width, so it has to be set before the marker is sized.
    label.BadgeTextWidth =
        label.BadgeShown ? float(GetTextWidthInFace(std::to_string(label.StrikeEstimate), fontSize, FontBasic)) : 0;
    if (!marker.drawn) return;

    const AtlasSprite* image = city.GetSizeImage();
    const float imageWidth = image ? GetSpriteNaturalWidth(image) : 0;
    marker.width = MarkerWidths * GetCitySize(map, city, fontSize);
    // Keeps the picture's proportions; without a picture the marker is square.
    marker.height = marker.width * (imageWidth > 0 ? GetSpriteNaturalHeight(image) / imageWidth : 1);
    marker.drawn = PlaceBoxes(marker, map, centre);
}

// The city's 3D model takes the dot's place close to the ground.
void FadeCityModel(const City& city, float labelAlpha) {
    constexpr int framesUntilStale = 5;
    UnitDrawState& marker = MarkerOf(city);
    // After more than 5 frames without being placed, a city doesn't play its fade: coming back
    // into view, its model is there at once, or gone at once.
    bool stale = FrameCounter - marker.placedFrame > framesUntilStale;
    marker.placedFrame = FrameCounter;
    if (!city.HasModel()) return;
    if (labelAlpha == 0) {
        marker.modelShown = true;
        if (stale)
            marker.fade = FullModelFade;
        else if (UITickAdvanced && marker.fade < FullModelFade)
            marker.fade++;
        return;
    }
    // While labels show, the model stays until its count has run down to 0, one step in a UI tick,
    // whatever the frame rate.
    if (stale) marker.fade = 0;
    marker.modelShown = marker.fade > 0;
    if (UITickAdvanced && marker.fade > 0) marker.fade--;
}

}  // namespace

float GetCityMarkerGrowth(const MapStruct& map) {
    // Up to a MapScale of 10 markers grow in step with the map: 5 gives 0.5. Beyond that they
    // follow the fourth root, so 160 gives 2, and from 810 on they stay at 3.
    const float zoom = map.MapScale / 10;
    return zoom > 1 ? std::min(3.0f, std::pow(zoom, 0.25f)) : zoom;
}

void PlaceCities(MapStruct& map, int fontSize) {
    FontFaceScope face(FontAlt);
    Unit* carrier = nullptr;
    const MissileType* weapon = FindBestStrikeWeapon(carrier);
    const float labelAlpha = GetCityLabelAlpha(map);
    for (const auto& city : map.Cities) {
        // MarkerOf follows this pointer unchecked, so cities without a unit have to be left out
        // here.
        if (!city->CityUnit.reference) continue;
        PlaceCity(map, *city, fontSize, weapon, carrier);
        if (MarkerOf(*city).drawn) FadeCityModel(*city, labelAlpha);
    }
}
