/*
 * Lets the player set down units from the reserve with the mouse and shows beforehand what a click
 * would do. FindDrop decides where the unit in hand would end up: on the map, aboard a host or
 * behind a unit that it follows. Both the click and the cursor shape use it, so that the pointer
 * promises what the click then does. UpdatePlacementGhost moves the unit in hand to the mouse and
 * gathers the rings of its ranges. A separate list remembers units that were sent off, so that
 * FindOutArrival can tell on their arrival whether the player placed them.
 */
#include "session/view/placement_cursor.h"

#include <algorithm>
#include <tuple>
#include <utility>
#include <vector>

#include "core/text/language.h"
#include "core/text/text_format.h"
#include "core/ui_clock.h"
#include "core/usage_counters.h"
#include "graph/display.h"
#include "graph/sound.h"
#include "hud/hud.h"
#include "hud/hud_drawing.h"
#include "hud/hud_input.h"
#include "hud/units/panel_toggles.h"
#include "net/messages/reserve.h"
#include "net/messages/unit_creation.h"
#include "net/messages/unit_supply.h"
#include "net/network_game.h"
#include "net/network_session.h"
#include "render/map_camera.h"
#include "render/range_collection.h"
#include "rules/units/availability.h"
#include "rules/units/values.h"
#include "session/game_sounds.h"
#include "session/view/game_keys.h"
#include "session/view/order_input.h"
#include "session/view/refusals.h"
#include "state/map/map_struct.h"
#include "state/relations.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "ui/cursors.h"
#include "ui/input.h"
#include "units/hosting/hosting.h"
#include "units/hosting/supply.h"
#include "units/hosting/unit_stock.h"
#include "units/orders/approach.h"
#include "units/orders/cursor.h"
#include "units/orders/new_orders.h"
#include "units/placement.h"
#include "units/ranges/choice.h"
#include "units/ranges/rings.h"
#include "units/unit_place.h"
#include "units/unit_placing.h"
#include "units/unit_queries.h"
#include "warplan/view/plan_panels.h"

namespace {

constexpr int RangeOfText = 3517, OneGoesAboardText = 4770, WeaponsReachText = 4911, WeaponsAndRadarsText = 4851;
// Turns distances on the screen, measured in radii of the drawn globe, into kilometres.
constexpr float EarthRadiusKm = 6400;

// Where a click would put the unit in hand.
struct Drop {
    // A Drop left at its defaults means that the mouse isn't on the map. At most one of `host`,
    // `closedHost` and `followed` is set.
    bool possible = false;
    PlacementObstacle obstacle = PlacementObstacle::None;
    GlobePoint point;
    Unit* host = nullptr;
    const Unit* closedHost = nullptr;  // could carry the unit, but not now
    Unit* followed = nullptr;
};

// First asks whether the ground is free, then whether the unit under the mouse changes the answer.
Drop FindDrop(const Unit& ghost) {
    const std::optional<GlobePoint> point = GetMapPointAtMouse();
    if (!point) return {};
    const PlacementObstacle obstacle = FindPlacementObstacle(ghost, point->mapX, point->mapY, LocalPlayer);
    Drop drop{obstacle == PlacementObstacle::None, obstacle, *point};
    Unit* hovered = GetLiveHoveredHudUnit();
    // Cities and other players' units neither carry nor lead the unit in hand, so only the ground
    // counts there.
    if (!hovered || hovered->City || !IsUnitOwnedByLocalPlayer(*hovered)) return drop;
    // The order matters: following comes first but needs free ground, while a host takes the unit
    // in even where the ground is blocked. A host that can't take it now is noted last.
    if (drop.possible && CanFollow(ghost, *hovered))
        drop.followed = hovered;
    else if (CanHostUnitType(*hovered, *ghost.Type, false, true) && MayDrawOnReserve(*hovered))
        drop.host = hovered;
    else if ((!drop.possible || IsFlyingClass(ghost.Type->UnitClass)) && CouldHost(*hovered, ghost))
        drop.closedHost = hovered;  // above a full base aircraft would have nowhere to land
    // A ground unit above a base with room may be dropped although the ground is occupied. An
    // aircraft above a full base may not, although the ground is free. `obstacle` keeps its value
    // in both cases.
    drop.possible = drop.host || (drop.possible && !drop.closedHost);
    return drop;
}

int GetPlacementSound(const UnitType& type) {
    switch (type.UnitClass) {
        case NavalClass:
        case SubwaterClass:
            return PlaceShipSound;
        case AirborneClass:
            return PlaceAircraftSound;
        case SatelliteClass:
            return PlaceSatelliteSound;
    }
    return PlaceGroundSound;
}

// The further the mouse is from the middle of the globe, the higher the orbit; it leads through the screen's middle
// line.
void AimOrbit(Unit& satellite) {
    // The satellite must have been put on the point under the mouse before, as the orbit is drawn
    // from its position.
    const MapStruct& map = *CurrentMap;
    const int middle = DisplaySize.width / 2;
    // Only the sideways distance counts. At 1.5 globe radii from the middle it is 1.5 * 6400 -
    // 6400 = 3200 km; over the globe itself it is negative, and the clamp raises it to the lowest
    // orbit.
    const float height = float(std::abs(Input.mouse.x - middle)) / map.GlobeRadius * EarthRadiusKm - EarthRadiusKm;
    satellite.Position.height = ClampFloat(height, GetMinElevation(*satellite.Type, satellite.Owner),
                                           GetElevation(*satellite.Type, satellite.Owner));
    float x = 0, y = 0;
    // With the mouse exactly on the middle line this point would be the satellite's own, and two
    // equal vectors have no perpendicular axis. One pixel aside keeps them apart.
    ScreenToMapInView(map, float(middle + (Input.mouse.x == middle)), float(Input.mouse.y), x, y);
    satellite.SatelliteTraverseVector = MapCoordsToVector(x, y);
    satellite.HeadingNormal = PerpendicularAxis(satellite.SatelliteTraverseVector, satellite.Position.vector);
    // Both headings are the same, so the satellite has no turn ahead of it.
    satellite.TargetHeadingNormal = satellite.HeadingNormal;
}

// The one that flies farthest, of the type whose launch key is held if there is one.
Unit* ChooseGuestToShow(const Unit& host) {
    // The position in this list is also the number of the launch key, so the keys match only as
    // long as both use the same order.
    const std::vector<HostedTypeCount> types = ListCommandedHostedTypes(host);
    const UnitType* wanted = nullptr;
    for (int i = 0; i < std::ssize(types) && !wanted; i++)
        if (IsHotkeyHeld(FirstLaunchHotkey + i)) wanted = types[i].type;
    Unit* farthest = nullptr;
    // Null if there are no guests, or none of the held key's type that is available to the player.
    // Among equal ranges the first stays.
    for (const HostedEntry& guest : host.Hosted) {
        const UnitType* type = guest.unit->Type;
        if ((wanted && type != wanted) || !IsAvailableToPlayer(*type, LocalPlayer)) continue;
        if (!farthest || GetFullRange(*guest.unit) > GetFullRange(*farthest)) farthest = guest.unit;
    }
    return farthest;
}

// Round the units that another one must keep away from.
void ShowOccupiedPlaces(const Unit& ghost, const GlobePoint& point) {
    constexpr RangeDisplay Occupied{.color = {0.22f, 0.03f, 0.02f, 0.15f}};
    if (ghost.Type->UnitClass != GroundClass) return;
    RangeDisplay ring = Occupied;
    ring.radius = CurrentMap->MIN_POSITIONING_DISTANCE;
    // Searches five times as far as the distance to keep, so that the rings appear before the
    // mouse gets into one.
    for (const Unit* unit : ListSurfaceUnitsNear(point, LocalPlayer, 5 * ring.radius))
        CollectRing(ring, unit->Position);
}

// Moves the guest to its host, because the rings are drawn round the guest's own position. The
// cache is reset after the position was written directly and before the rings are gathered.
void ShowRangesFrom(Unit& guest, const Unit& host) {
    guest.Position = host.Position;
    guest.HeadingNormal = host.HeadingNormal;
    ResetPlaceCache(guest);
    EnableRangeCircles(guest, ShowSafeRange);
    CollectRangeRings(guest);
}

// Empty when it has no ranges.
std::string NameOwnRanges(Unit& ghost) {
    // Counts only rings that are really shown, so the caller has to choose the rings before it
    // asks for the words.
    auto shows = [&](RangeRingGroup group) {
        return std::ranges::any_of(GetRangeDisplays(ghost).rings[group],
                                   [](const RangeRing& ring) { return ring.shown && !ring.disabled; });
    };
    if (shows(WeaponRings)) return GetUIString(shows(RadarRings) ? WeaponsAndRadarsText : WeaponsReachText);
    return shows(RadarRings) ? FormatText(GetUIString(RangeOfText), hudkit::NameOf(*ghost.Type)) : "";
}

// Units on their way into the world.
struct ComingUnit {
    const UnitType* type;
    // When it was noted, in UI ticks; old notes are dropped by it.
    int64_t uiTick;
    bool byHand;
};
std::vector<ComingUnit> ComingUnits;

}  // namespace

void NoteComingUnit(const UnitType& type, bool byHand) { ComingUnits.push_back({&type, UITick, byHand}); }

// Each note answers for one unit and is used up by that. Of several notes for the same type the
// oldest goes first, as only the type links a note to a unit.
Arrival FindOutArrival(const Unit& unit) {
    constexpr int64_t LongestWay = 1200;
    // A note made at tick 1000 is still good at 2200 and is gone at 2201. Without this, a unit
    // that failed to arrive would leave its note to a later one.
    std::erase_if(ComingUnits, [](const ComingUnit& coming) { return UITick - coming.uiTick > LongestWay; });
    const auto coming = std::ranges::find(ComingUnits, unit.Type, &ComingUnit::type);
    if (coming == ComingUnits.end()) return Arrival::Unknown;
    // Copied because erasing the note invalidates the iterator.
    const bool byHand = coming->byHand;
    ComingUnits.erase(coming);
    return byHand ? Arrival::PlacedByHand : Arrival::LeftReserveByItself;
}

// Ends the placement when the reserve no longer covers what is in hand.
void EndPlacementOfLostUnits() {
    if (!GetPlacementUnit() || LocalPlayer < 0) return;
    std::vector<Unit*> inHand = GetPlacementUnitList();
    // The list holds only the companions, so the leading unit is added for the count.
    inHand.push_back(GetPlacementUnit());
    // Units already withdrawn aren't compared with the reserve.
    std::erase_if(inHand, [](const Unit* unit) { return unit->Withdrawn; });
    const UnitTypeCountList& reserve = GetCurrentWorld()->players[LocalPlayer].AvailableUnits;
    const bool isLost = std::ranges::any_of(inHand, [&](const Unit* unit) {
        // Counted for each type: three in hand with two left in the reserve end the placement for
        // all, not just for the third.
        return std::ranges::count(inHand, unit->Type, &Unit::Type) > SumUnitTypeCount(reserve, unit->Type);
    });
    if (isLost) EndPlacement(true);
}

void PlaceUnitsAtCursor() {
    // Has to come first, as it may leave nothing in hand; the pointer is fetched only afterwards.
    EndPlacementOfLostUnits();
    if (!GetPlacementUnit()) return PlaySoundEffect(CannotPlaceSound);
    Unit& unit = *GetPlacementUnit();
    const Drop drop = FindDrop(unit);
    if (!drop.possible || Session.replayPlayer) return PlaySoundEffect(CannotPlaceSound);
    // While a pause is pending the click does nothing, and the unit stays in hand for another try.
    if (IsNetworkGame() && Session.PausePending) return;

    UnitType* type = unit.Type;
    // Type and companions are copied now, because they are needed after EndPlacement, when `unit`
    // is no longer used.
    const std::vector<Unit*> companions = GetPlacementUnitList();
    PlaySoundEffect(GetPlacementSound(*type));
    CommentClick("");  // what it said of an earlier one is settled
    if (!drop.host) {
        // Noted before the order goes out, so that the note is there when the unit arrives. A unit
        // that goes aboard a host gets none.
        NoteComingUnit(*type, true);
        ClearUnitSelection();  // what he orders next is meant for the new ones
    }
    IssueMoveOrderForUnits(drop.point.mapX, drop.point.mapY, unit, companions, drop.followed, drop.host);
    EndPlacement(true);
    if (drop.host && !companions.empty()) CommentClick(GetUIString(OneGoesAboardText));

    const UnitTypeCountList& reserve = GetCurrentWorld()->players[LocalPlayer].AvailableUnits;
    // With Shift held a single unit is followed by another of its type, if the reserve has one. A
    // type that another unit produces must also be producible now.
    if (IsShiftDown() && companions.empty() && HasUnitTypeWithCount(reserve, type) &&
        (!type->ProducedByAnotherUnit || IsProducibleNow(*type, LocalPlayer))) {
        StartPlacementGhost(type);
        CountUsage(UsageCounter::DeployShift);
    }
}

// -1 stands for no special shape. Past the first line a unit must be in hand, since it is
// dereferenced without a test.
int GetPlacementCursorShape() {
    if (GetPlacementType() || IsMouseOverSpeedDial() || IsPlanStripHovered() || IsGroupListUnderMouse()) return -1;
    // Finding out takes walks over all units: under a resting mouse the answer holds for a moment.
    constexpr int64_t HoldingTicks = 10;
    static std::tuple<ScreenPoint, const UnitType*, const Unit*, int64_t> asked;
    static int shape = -1;
    static std::string reason;
    const Unit& ghost = *GetPlacementUnit();
    // The division makes ticks 120 to 129 one key, and 130 asks anew. A moved mouse, another type
    // or another unit under the mouse does so at once.
    const decltype(asked) now{Input.mouse, ghost.Type, GetLiveHoveredHudUnit(), UITick / HoldingTicks};
    // Stores the new key and compares the old one in a single step.
    if (std::exchange(asked, now) != now) {
        const Drop drop = FindDrop(ghost);
        shape = !drop.possible ? CursorDisabled : drop.host ? CursorReturn : drop.followed ? CursorFollow : -1;
        // A host that can't take the unit explains more than the ground below it, so it goes
        // first.
        reason = drop.possible     ? ""
                 : drop.closedHost ? ExplainNoBoarding(*drop.closedHost, ghost)
                                   : ExplainObstacle(drop.obstacle, drop.point);
    }
    // Outside the block above, so that the reason stays on the screen while the answer is held.
    if (!reason.empty()) ShowRefusal(reason);
    return shape;
}

void UpdatePlacementGhost() {
    // Independent of a unit in hand: aircraft that a click would launch show their ranges from
    // where their host stands.
    for (const OrderPreview& preview : GetOrderPreviews())
        if (Unit* subject = preview.orders.front().subject; subject && !subject->OnMap)
            ShowRangesFrom(*subject, *preview.unit);

    Unit* ghost = GetPlacementUnit();
    const std::optional<GlobePoint> point = ghost ? GetMapPointAtMouse() : std::nullopt;
    if (!point) return;
    // Comes before the rest, because the orbit and all rings start from the position set here.
    PutOnPoint(*ghost, point->mapX, point->mapY);
    ShowOccupiedPlaces(*ghost, *point);
    if (ghost->Type->UnitClass == SatelliteClass) AimOrbit(*ghost);
    std::string shown;
    // What a carrier can reach is a matter of its guests, so the farthest one's ranges replace its
    // own.
    if (Unit* guest = ChooseGuestToShow(*ghost)) {
        ShowRangesFrom(*guest, *ghost);
        shown = FormatText(GetUIString(RangeOfText), hudkit::NameOf(*guest->Type));
    } else {
        EnableRangeCircles(*ghost, ShowWeaponRings | ShowRadarRings | ShowSatelliteRings);
        CollectRangeRings(*ghost);
        shown = NameOwnRanges(*ghost);
    }
    // The rings are already gathered by now; over the HUD only the words are left out.
    if (IsMouseOverHud()) return;  // the words would cover the reserve
    CursorTooltip.line1 = shown;
    CursorTooltip.color1 = CursorTooltip.color2;
}
