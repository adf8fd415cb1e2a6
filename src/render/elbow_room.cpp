/*
 * Moves models that crowd each other, towns or names apart on the screen, without touching their
 * true positions. Once in a UI tick FindCrowd lists the models in view, KeepApart and KeepOff add
 * up pushes in pixels, and StepAside turns them into a small change of the unit's DrawState.aside,
 * which is kept as a fraction of the map. GetShownPlace adds that offset to a place, and
 * GetShownPlaceOfHit does so for hits near a moved unit, from the list that FindCrowd left.
 */
#include "render/elbow_room.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "core/ui_clock.h"
#include "render/city_labels.h"
#include "render/map_camera.h"
#include "render/unit_display.h"
#include "render/unit_view.h"
#include "rules/units/unit_type.h"
#include "state/map/map_struct.h"
#include "state/world_state.h"
#include "units/unit_queries.h"
#include "world/access.h"

namespace {

// In pixels, but for `unit`.
struct Standing {
    Unit* unit;
    Box body;
    // In pixels here, but DrawState.aside is in fractions of the map: 0.001 on a map 20000 pixels
    // wide becomes 20.
    Vec2 aside;  // of its true place
    bool flies, yields;
    Vec2 push = {};
    // Who is pushed away from here never gets caught behind what he has passed.
    Vec2 HalfWayHome() const { return body.Centre() - aside * 0.5f; }
};
std::vector<Standing> Crowd;  // from left to right

struct ShownAside {
    GlobePoint place;
    Vec2 aside;
};
std::vector<ShownAside> Moved;  // units that may be hit

GlobePoint Shift(const GlobePoint& place, Vec2 aside) {
    if (aside == Vec2{}) return place;
    // Wraps around the date line, so 0.9 + 0.2 becomes 0.1; towards the poles the place is held at
    // the edge instead.
    GlobePoint moved(place.mapX + aside.x - std::floor(place.mapX + aside.x),
                     std::clamp(place.mapY + aside.y, 0.0f, 1.0f));
    moved.height = place.height;
    return moved;
}

// They may cover a part of each other, as long as each can be told. From the same spot they part by their numbers.
void KeepApart(Standing& a, Standing& b) {
    constexpr float Across = 0.45f, Down = 0.6f;
    if (a.flies != b.flies || (!a.yields && !b.yields)) return;
    // Two bodies of 40 by 20 need 36 pixels across or 24 down. Distances are then measured in
    // these rooms, where 1 is enough.
    const Vec2 room{Across * (a.body.width + b.body.width), Down * (a.body.height + b.body.height)};
    auto inRooms = [&](Vec2 way) { return Vec2{way.x / room.x, way.y / room.y}; };
    const Vec2 between = inRooms(a.body.Centre() - b.body.Centre());
    const float distance = std::hypot(between.x, between.y), angle = float(a.unit->UID + b.unit->UID);
    if (distance >= 1) return;
    Vec2 way = inRooms(a.HalfWayHome() - b.HalfWayHome());
    const float length = std::hypot(way.x, way.y);
    // Nearly from the same spot there is no direction to take. The sum of the UIDs gives both the
    // same angle in every tick, and they leave along it in opposite ways.
    way = length > 0.01f ? way * (1 / length) : Vec2{std::cos(angle), std::sin(angle)};
    // With a room of 36 and centres 18 apart, half is missing. If both yield, each is pushed 9
    // pixels, else the one that yields takes all 18.
    const float missing = (1 - distance) * (a.yields && b.yields ? 0.5f : 1);
    const Vec2 push{way.x * room.x * missing, way.y * room.y * missing};
    if (a.yields) a.push = a.push + push;
    if (b.yields) b.push = b.push - push;
}

// A short way off a town or a name.
void KeepOff(Standing& standing, const Box& taken) {
    constexpr float Firmness = 2;  // neighbours give way first
    if (!standing.yields || standing.flies || !standing.body.Overlaps(taken)) return;
    const Vec2 apart = standing.body.Centre() - taken.Centre(), from = standing.HalfWayHome() - taken.Centre();
    const float across = (standing.body.width + taken.width) / 2, down = (standing.body.height + taken.height) / 2;
    // Takes the side with the shorter way out, judged from half way home, so that the choice
    // doesn't flip as the unit moves. With across = 30 and the body 22 to the right, 8 are missing
    // and the push is 16.
    if (across - std::fabs(from.x) < down - std::fabs(from.y))
        standing.push.x += Firmness * (std::copysign(across, from.x) - apart.x);
    else
        standing.push.y += Firmness * (std::copysign(down, from.y) - apart.y);
}

bool CanStandAt(const Unit& unit, const GlobePoint& place) {
    return SuitsTerrainAt(place.mapX, place.mapY, *unit.Type);
}

void StepAside(Standing& standing, const MapStruct& map) {
    constexpr float Eagerness = 0.3f, Fastest = 4, WayHome = 0.5f, Rest = 0.12f;  // pixels in a tick
    Unit& unit = *standing.unit;
    Vec2& aside = unit.DrawState.aside;
    const float home = std::hypot(aside.x, aside.y) * map.FlatMapWidth;
    Vec2 push = standing.push * Eagerness;
    // A push of 16 would make a step of 4.8 and is cut to 4 pixels, so that models glide and don't
    // jump.
    if (const float length = std::hypot(push.x, push.y); length > Fastest) push = push * (Fastest / length);
    Vec2 from, to;
    const Vec2 centre = standing.body.Centre(), next = centre + push;
    // The push is in pixels but the offset in map fractions, so both ends are looked up on the
    // map. If either lies off it, the offset stays as it is.
    if (!ScreenToMapInView(map, centre.x, centre.y, from.x, from.y) ||
        !ScreenToMapInView(map, next.x, next.y, to.x, to.y))
        return;
    // Each tick also draws the unit half a pixel back to its true place, so it returns once nobody
    // pushes. The remainder keeps a step over the date line short: from 0.999 to 0.001 is 0.002,
    // not -0.998.
    Vec2 wanted =
        aside * (home > WayHome ? 1 - WayHome / home : 0.0f) + Vec2{std::remainder(to.x - from.x, 1.0f), to.y - from.y};
    const Vec2 change = wanted - aside;
    // Where pushes and the way home nearly cancel out, the unit rests instead of trembling.
    if (std::hypot(change.x, change.y) * map.FlatMapWidth < Rest) return;
    // On unsuitable ground the step is dropped. If the unit has moved so that even its present
    // offset doesn't suit, the offset shrinks by a fifth per tick towards the true place.
    if (!CanStandAt(unit, Shift(unit.Position, wanted))) {
        if (CanStandAt(unit, Shift(unit.Position, aside))) return;
        wanted = aside * 0.8f;
    }
    aside = wanted;
}

// A model that fades into an icon makes no more steps: seen from so far away, each would lead into another country.
void FindCrowd(const WorldState& world, const MapStruct& map) {
    Crowd.clear();
    Moved.clear();
    // Dying units are no longer pushed, but hits on them should still appear where they are seen.
    for (const FadingUnit& dying : world.fadingUnits)
        if (dying.unit->DrawState.aside != Vec2{}) Moved.push_back({dying.unit->Position, dying.unit->DrawState.aside});
    for (const UnitNode& node : world.units) {
        Unit& unit = *node.unit;
        if (!unit.DrawState.modelShown) unit.DrawState.aside = {};
        if (!unit.DrawState.modelShown || !IsOnScreen(unit)) continue;
        if (unit.DrawState.aside != Vec2{}) Moved.push_back({unit.Position, unit.DrawState.aside});
        if (IsTooSmallToDraw(unit, map)) continue;
        const Vec2 aside{unit.DrawState.aside.x * map.FlatMapWidth, unit.DrawState.aside.y * map.FlatMapHeight};
        Crowd.push_back({&unit, BodyOf(unit), aside, IsFlyingClass(unit.Type->UnitClass), MovesByItself(*unit.Type)});
    }
    // MakeElbowRoom relies on the order by left edge to stop its inner loop early; the UID settles
    // ties.
    std::ranges::sort(Crowd, {},
                      [](const Standing& standing) { return std::pair(standing.body.x, standing.unit->UID); });
}

}  // namespace

void MakeElbowRoom(const WorldState& world, const MapStruct& map) {
    // In frames between ticks nothing moves, so the speed doesn't depend on the frame rate, and
    // Moved keeps its entries.
    if (!UITickAdvanced) return;
    FindCrowd(world, map);
    if (Crowd.empty()) return;
    const std::vector<Box> towns = GetTownPlaces(map);
    constexpr float Margin = -5;  // pixels
    for (auto one = Crowd.begin(); one != Crowd.end(); ++one) {
        // Bodies that don't meet sideways have centres at least half their summed widths apart,
        // more than the 0.45 that KeepApart asks for, so stopping here misses no pair.
        for (auto other = one + 1; other != Crowd.end() && other->body.x < one->body.Right(); ++other)
            KeepApart(*one, *other);
        for (const Box& town : towns) KeepOff(*one, town.Inset(Margin));
    }
    // Steps come after all pushes are summed, so everyone is judged by the same standings.
    for (Standing& standing : Crowd)
        if (standing.yields) StepAside(standing, map);
}

// A missile bends from where its launcher is shown to its own way, and to where its target is shown.
GlobePoint GetShownPlace(const Unit& unit, const GlobePoint& place) {
    if (!unit.MissileType) return Shift(place, unit.DrawState.aside * GetModelShare(unit));
    if (!IsAlive(unit)) return place;
    Vec2 aside;
    auto bend = [&](const Unit* end) {
        if (!end || !end->DrawState.modelShown || end->DrawState.aside == Vec2{}) return;
        constexpr float Bend = 4;  // as long as so many ways aside
        const Vec2 way = end->DrawState.aside * GetModelShare(*end);
        const Vec2 apart{std::remainder(place.mapX - end->Position.mapX, 1.0f), place.mapY - end->Position.mapY};
        // Falls from 1 at the end itself to 0 at four times the length of its offset, and is then
        // smoothed. At twice that length it is 0.5, which gives 0.25 * 2 = half of the offset.
        const float left = std::max(0.0f, 1 - std::hypot(apart.x, apart.y) / (Bend * std::hypot(way.x, way.y)));
        aside = aside + way * (left * left * (3 - 2 * left));
    };
    bend(unit.Host);
    if (!unit.CurrentOrder.empty()) bend(unit.CurrentOrder.front().target);
    return Shift(place, aside);
}

GlobePoint GetShownPlaceOfHit(const GlobePoint& place) {
    constexpr float Beside = 4;  // km
    const ShownAside* nearest = nullptr;
    float least = Beside * RadiansPerKm;
    // Compares true places and takes the nearest within 4 km; a hit farther from all moved units
    // is shown where it is.
    for (const ShownAside& moved : Moved)
        if (const float distance = moved.place.DistanceTo(place); distance < least) least = distance, nearest = &moved;
    return nearest ? Shift(place, nearest->aside) : place;
}
