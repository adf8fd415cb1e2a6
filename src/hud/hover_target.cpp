// What the mouse is over on the map.
#include <limits>

#include "hud/hud_parts.h"
#include "render/unit_display.h"
#include "render/unit_view.h"
#include "state/map/map_struct.h"
#include "state/units/unit.h"
#include "state/units/unit_lookup.h"
#include "state/world_state.h"
#include "units/unit_queries.h"

using namespace hudkit;

namespace {

// How many calls in a row without a target still give the last one.
constexpr int RememberedFrames = 5;

// Null counts as farthest, so any real unit beats an empty best. The square is enough for
// comparing.
float GetSquaredMouseDistance(const Unit* unit) {
    if (!unit) return std::numeric_limits<float>::max();
    const Vec2 centre = BoxOf(*unit).Centre();
    const float dx = centre.x - MouseX(), dy = centre.y - MouseY();
    return dx * dx + dy * dy;
}

bool IsNearer(const Unit* unit, const Unit* other) {
    return GetSquaredMouseDistance(unit) < GetSquaredMouseDistance(other);
}
bool IsUnderMouse(const Unit& unit) { return HitTestLabel(unit, MouseX(), MouseY()); }
// The square around a model hides nothing.
bool HidesWhatIsUnderMouse(const Unit& unit) {
    return !unit.DrawState.modelShown || HitTestModel(unit, MouseX(), MouseY());
}

Unit* FindTarget(bool pointerOverHud) {
    if (pointerOverHud) return nullptr;
    Unit* city = FindHoveredCityMarker();
    Unit* unit = FindHoveredUnit();
    // Its name picks a city under its defenders, but for those who lie on the name.
    if (city && city->City->Marker.Hovered) return unit && HidesWhatIsUnderMouse(*unit) ? unit : city;
    if (!unit) unit = FindHoveredMissile();
    // A tie goes to the unit; with neither found this gives null.
    return IsNearer(city, unit) ? city : unit;
}

}  // namespace

Unit* FindHoveredUnit() {
    // The square around a model also covers its neighbours.
    auto isModelHit = [](const UnitNode& node) { return HitTestModel(*node.unit, MouseX(), MouseY()); };
    // One hit on a model anywhere restricts the search to model hits; labels count only when there
    // is none.
    const bool onModel = std::ranges::any_of(displayWorld->units, isModelHit);
    // A selected best yields only to a nearer hit, an unselected one to any later hit in the list.
    Unit* best = HoveredMarkerUnit;
    for (const UnitNode& node : displayWorld->units)
        if ((onModel ? isModelHit(node) : IsUnderMouse(*node.unit)) &&
            (!best || !best->Selected || IsNearer(node.unit, best)))
            best = node.unit;
    return best;
}

Unit* FindHoveredMissile() {
    Unit* best = nullptr;
    for (const UnitNode& node : displayWorld->missiles)
        if (IsUnderMouse(*node.unit) && IsNearer(node.unit, best)) best = node.unit;
    return best;
}

Unit* FindHoveredCityMarker() {
    // A unit whose marker is hovered rules out all cities.
    if (HoveredMarkerUnit) return nullptr;
    Unit* best = nullptr;
    for (const auto& city : CurrentMap->Cities) {
        Unit* unit = city->CityUnit.reference;
        if (unit && (city->Marker.Hovered || IsUnderMouse(*unit)) && !city->IsInUnownedRegion() && IsNearer(unit, best))
            best = unit;
    }
    return best;
}

Unit* ChooseHoverTarget(GameHud& hud, bool pointerOverHud) {
    hud.hoveredUnit = FindTarget(pointerOverHud);
    if (hud.hoveredUnit) {
        hud.rememberedHoverUID = hud.hoveredUnit->UID;
        hud.rememberedHoverFrames = RememberedFrames;
        return hud.hoveredUnit;
    }
    if (hud.rememberedHoverFrames == 0) return nullptr;
    // After a target is lost, five calls still return it and the sixth gives null. Over the HUD
    // the count stands still, so the unit stays remembered there.
    if (!pointerOverHud) hud.rememberedHoverFrames--;
    // Looked up by UID because the unit may have gone since it was remembered. hoveredUnit stays
    // null meanwhile.
    return FindUnitByUID(hud.rememberedHoverUID);
}
