/*
 * Draws a unit's orders on the map: patrol loops, routes, lines to targets, rings and icons.
 * OrderPath walks through the orders in sequence and carries two points along, one for movement
 * and one for targets, so that a leg can begin where the one before ended. Lines are drawn during
 * the walk, while icons collect in EndMarks and come out when that object is destroyed. Routes
 * that need a search stay in the unit's QueuedRoutes between frames, and the walk drops those it
 * didn't use. The functions for a war plan read planned orders instead and share the line, ring
 * and icon helpers.
 */
#include "render/order_drawing.h"

#include <algorithm>
#include <cmath>

#include "graph/batch2d.h"
#include "graph/thick_polyline.h"
#include "hud/hud.h"
#include "nav/path_search.h"
#include "render/elbow_room.h"
#include "render/map_camera.h"
#include "render/map_line.h"
#include "render/map_overlays.h"
#include "render/path_images.h"
#include "render/pulse.h"
#include "render/unit_display.h"
#include "render/unit_view.h"
#include "rules/missiles/values.h"
#include "rules/units/pictures.h"
#include "rules/units/values.h"
#include "seams/plans.h"
#include "session/view/order_input.h"
#include "state/units/unit_group.h"
#include "ui/hud_skin.h"
#include "ui/input.h"
#include "units/combat/weapon_choice.h"
#include "units/movement/motion.h"
#include "units/unit_queries.h"
#include "warplan/unit_plan_state.h"

namespace {

struct LineColors {
    Color selected, other;
    const Color& For(const Unit& unit) const { return unit.Selected ? selected : other; }
};
constexpr LineColors MoveColors{Rgb(31, 174, 246), Rgb(61, 131, 159)};
constexpr LineColors PatrolColors{Rgb(169, 81, 210), Rgb(131, 61, 179)};
constexpr LineColors AlarmColors{Rgb(255, 0, 0, 128), Rgb(128, 0, 0, 64)};
constexpr LineColors FollowColors{Rgb(96, 220, 110), Rgb(64, 150, 80)};
constexpr LineColors LaunchColors{Rgb(253, 190, 68), Rgb(179, 128, 38)};
constexpr LineColors RedeployColors{Rgb(0, 200, 0), Rgb(0, 128, 0)};
constexpr Color PlanColor = Rgb(120, 0, 0);

constexpr float UsualWidth = 4, AttackWidth = 6;  // in units of the interface
constexpr float RouteWidth = 2;

struct LineStyle {
    Color color;
    const AtlasSprite* pattern;
    int flowPeriod = 0;  // 0: the pattern stands still
    float width = UsualWidth;
};

void DrawLine(const MapStruct& map, const GlobePoint& from, const GlobePoint& to, const LineStyle& style) {
    // Two equal points define no great circle.
    if (from.vector == to.vector) return;
    GreatCircleArc arc(from.vector, to.vector);
    float width = map.OrdersScaling * style.width * UIScale.x, flow = style.flowPeriod ? Phase(style.flowPeriod) : 0;
    VisitMapLine(map, {&arc}, width, [&](const std::vector<Vec2>& points) {
        BatchThickPolyline(points, style.color, width, flow, 1, style.pattern);
    });
}

// The z is a depth, which callers compare with LeastVisibleDepth to leave out places that can't be
// seen.
Vec3 OnScreen(const MapStruct& map, const GlobePoint& point) {
    Vec3 place;
    SurfaceToScreen(map, point.mapX, point.mapY, place.x, place.y, place.z);
    return place;
}

void DrawRing(const MapStruct& map, const GlobePoint& point, float radius, float width, const Color& color) {
    Vec3 place = OnScreen(map, point);
    if (place.z >= LeastVisibleDepth) DrawWrappedSoftRing(map, place.x, place.y, 0, radius, width, color);
}

void AddIcon(EndMarks& marks, const MapStruct& map, const GlobePoint& point, const AtlasSprite* icon, float width) {
    Vec3 place = OnScreen(map, point);
    float natural = icon ? GetSpriteNaturalWidth(icon) : 0;
    // Catches a missing icon, whose width counts as 0, before the division below. A sprite of 64
    // by 48 drawn 32 wide gets a height of 24.
    if (place.z < LeastVisibleDepth || !(natural > 0)) return;
    float height = width * GetSpriteNaturalHeight(icon) / natural;
    VisitMapCopies(map, place.x - width / 2, place.x + width / 2, [&](float shift) {
        marks.Add(icon, {place.x + shift - width / 2, place.y - height / 2, width, height});
    });
}

float GetMarkerPulse() { return SlowPulse(75) * 0.5f + 0.75f; }
bool HasLostTarget(const UnitOrder& order) { return order.target && !IsOperational(*order.target); }
// A target is aimed at where the given player sees it, which may differ from its real position.
GlobePoint GetAim(const UnitOrder& order, int player) {
    return order.target ? GetShownPlace(*order.target, GetSeenPosition(*order.target, player)) : order.point;
}
// A null unit, or one whose type has no pattern of its own, gets the common one.
const AtlasSprite* GetLaunchPattern(const Unit* unit) {
    return unit && unit->Type->LaunchMePathIconElement ? unit->Type->LaunchMePathIconElement : ThePathImages.launch;
}
bool IsMove(const UnitOrder& order) { return order.kind == otGoto || order.kind == otDisassemble; }
bool IsLaunchWaypoint(const UnitOrder& order) { return order.kind == otLaunchAircraft && order.opt.landingPoint; }

void DrawAttackLine(EndMarks& marks, const MapStruct& map, bool highlighted, bool withIcon, bool nuclear,
                    const GlobePoint& from, const GlobePoint& to, float iconScale) {
    DrawLine(map, from, to,
             {highlighted ? AlarmColors.selected : AlarmColors.other,
              nuclear ? ThePathImages.nuclearAttack : ThePathImages.attack, 50, AttackWidth});
    // The icon's size goes with the root of the map's scale, so a map four times as large makes it
    // twice as large.
    const AtlasSprite* icon = SkinSpriteTable[AttackPosition_Mark];
    if (withIcon && icon)
        AddIcon(marks, map, to, icon,
                std::sqrt(map.MapScale) * GetSpriteNaturalWidth(icon) * 0.25f * iconScale * UIScale.x);
}

// With Shift held, a click on a waypoint closes a patrol from there.
const UnitOrder* FindHoveredWaypoint(const Unit& unit, const MapStruct& map, const OrderList& orders) {
    if (!unit.Selected || !IsShiftDown() || !HasPendingMove(unit)) return nullptr;
    // Starts as the limit of 50 km and shrinks to the best distance so far, so the nearest
    // waypoint within reach wins.
    float x, y, nearest = 50 * RadiansPerKm;
    ScreenToMapInView(map, float(Input.mouse.x), float(Input.mouse.y), x, y);
    const UnitOrder* found = nullptr;
    for (const UnitOrder& order : orders) {
        float distance = order.point.DistanceToMapCoords(x, y);
        // The last order is left out, as no legs follow it that a patrol could run along.
        if (!IsMove(order) || &order == &orders.back() || distance >= nearest) continue;
        nearest = distance;
        found = &order;
    }
    return found;
}

// Walks along the orders that a unit was given; what it does of its own accord isn't shown.
class OrderPath {
  public:
    // Members are set up in the order of their declaration, which matters here: place comes before
    // targetPoint, and orders before hovered. movePoint starts at the exact Position, not at the
    // shown place, because StandsAtMovePoint compares the two for equality.
    OrderPath(Unit& unit, const MapStruct& map, EndMarks& marks)
        : unit(unit),
          map(map),
          marks(marks),
          orders(GetLatestOrders(unit)),
          place(GetShownPlace(unit, GetPositionInFrame(unit))),
          movePoint(unit.Position),
          targetPoint(place),
          hovered(FindHoveredWaypoint(unit, map, orders)) {
        for (const PatrolPoint& point : unit.PatrolPoints) loop.push_back(point.point);
    }

    void Draw() {
        DrawPatrolLoop();
        for (auto order = orders.begin(); order != orders.end(); ++order) {
            if (order->automatic) continue;
            // Ends the walk: later orders aren't drawn, and the queued routes stay as they are.
            if (order->kind == otTraverse) return DrawOrbit(unit, order->point, map);
            DrawOrder(order);
            // Set after the waypoint under the mouse has been drawn, so it is the moves behind it
            // that take on the look of a patrol.
            highlighted |= &*order == hovered;
        }
        // Routes that no order asked for in this walk go. They are told apart by address, so the
        // container must not move its elements while the walk adds new ones.
        unit.QueuedRoutes.remove_if([&](const Route& route) { return !std::ranges::count(usedRoutes, &route); });
    }

  private:
    void DrawOrder(OrderList::const_iterator order) {
        switch (order->kind) {
            case otGoto:
                return DrawMove(*order);
            case otAttack:
                return DrawAttack(*order);
            case otFollow:
                return DrawFollow(*order);
            case otLaunchAircraft:
                if (order->opt.leadsLanding) return DrawLandingRoute(order);
                // The waypoints of a landing are left out here, because DrawLandingRoute reads
                // them together with the order that leads it.
                if (!IsLaunchWaypoint(*order) && !HasLostTarget(*order)) DrawLaunch(*order);
                return;
            case otDisassemble:
                return DrawRedeployment(*order);
            case otPatrolPoint:
                return DrawHoldAtPointRing(*order);
            case otLaunchAircraftModDestination:
                return DrawLaunch(*order);
            case otBoard:
                return DrawBoarding(*order);
            case otStateUp:
            case otStateDown:
            case otTraverse:
            case otWait:
            case otChangeAttackState:
            case otSelfDestruct:
            case otNone:
                return;
        }
    }

    bool StandsAtMovePoint() const { return movePoint.vector == unit.Position.vector; }

    void DrawPatrolLoop() const {
        const AtlasSprite* pattern =
            MovesByItself(*unit.Type) ? ThePathImages.patrolPoint : ThePathImages.landPatrolPoint;
        // The last point leads back to the first. A single point gives a line of no length, which
        // DrawLine skips.
        for (size_t i = 0; i < loop.size(); i++)
            DrawLine(map, loop[i], loop[(i + 1) % loop.size()], {PatrolColors.For(unit), pattern});
    }

    // The unit's own route, which begins where the unit is shown; null when it leads elsewhere.
    Route* FindOwnRoute(const GlobePoint& to) {
        if (!unit.Route || unit.Route->steps.empty() || !ArePointsNearlyEqual(unit.Route->end, to)) return nullptr;
        // A copy, so that its first leg can be changed without touching the route that the unit
        // follows. The pointer returned leads to shownRoute and is good until a later call
        // overwrites that.
        shownRoute = *unit.Route;
        GreatCircleArc& first = shownRoute.steps.front().arc;
        // This can just shorten the leg: if the unit is shown further from the leg's end than the
        // leg is long, the leg stays as it was.
        if (AngularDistance(place.vector, first.end) < first.angle) first.Set(place.vector, first.end);
        return &shownRoute;
    }

    // Ways over land and sea are searched a few in each frame, and drawn once they are known.
    Route& FindRoute(const GlobePoint& from, const GlobePoint& to) {
        if (IsFlyingClass(unit.Type->UnitClass)) {
            shownRoute.SetStraight(from.vector == unit.Position.vector ? place : from, to);
            return shownRoute;
        }
        bool fromUnit = from.vector == unit.Position.vector;  // which may have moved on since the search
        auto route = std::ranges::find_if(unit.QueuedRoutes, [&](const Route& known) {
            return ArePointsNearlyEqual(known.end, to) && (fromUnit || ArePointsNearlyEqual(known.start, from));
        });
        // The new entry has no steps yet. Later frames find it again by its ends, so they don't
        // queue the same way twice.
        if (route == unit.QueuedRoutes.end()) {
            route = unit.QueuedRoutes.emplace(route);
            route->start = from;
            route->end = to;
        }
        // Saves the route from the clean-up at the end of Draw.
        usedRoutes.push_back(&*route);
        return *route;
    }

    void DrawMove(const UnitOrder& order) {
        // The unit's real route can fit just the first leg. It is tried before the points are
        // compared, so it is drawn even when the goal is close by.
        Route* route = StandsAtMovePoint() ? FindOwnRoute(order.point) : nullptr;
        if (!route && ArePointsNearlyEqual(movePoint, order.point)) return;
        if (!route) route = &FindRoute(movePoint, order.point);
        // The look of a patrol takes precedence over that of a blocked way.
        RouteStyle style = highlighted ? RouteStyle{PatrolColors.For(unit), ThePathImages.patrolPoint, RouteWidth}
                           : order.opt.wayBlocked
                               ? RouteStyle{AlarmColors.For(unit), ThePathImages.directionError, RouteWidth}
                               : RouteStyle{MoveColors.For(unit), ThePathImages.direction, RouteWidth};
        route->DrawLegs(map, style, style, {.flow = true, .matchPolyline = loop.empty() ? nullptr : &loop});
        if (loop.empty()) DrawEndMark(order.point);
        movePoint = order.point;
    }

    void DrawEndMark(const GlobePoint& point) const {
        const AtlasSprite* mark = SkinSpriteTable[FinalPosition_Mark];
        if (!mark) return;
        AddIcon(marks, map, point, mark,
                std::sqrt(map.MapScale) * GetSpriteNaturalWidth(mark) * 0.25f * map.OrdersScaling * UIScale.x);
    }

    // targetPoint stays where it is, so several attacks fan out from one place, whereas DrawLaunch
    // moves it on and links its targets into a chain.
    void DrawAttack(const UnitOrder& order) const {
        if (HasLostTarget(order)) return;
        float size = (unit.Type->Slave ? 1 : 2) * map.OrdersScaling * (unit.Selected ? GetMarkerPulse() : 1);
        DrawAttackLine(marks, map, unit.Selected, true, HasUsableMissileAgainst(unit, order.target), targetPoint,
                       GetAim(order, unit.Owner), size);
    }

    void DrawFollow(const UnitOrder& order) const {
        // An order without a target follows the leader of the unit's group, if it has one.
        const Unit* leader = order.target ? order.target : unit.Group ? unit.Group->leader : nullptr;
        if (leader && IsOperational(*leader))
            DrawLine(map, place, GetSeenPosition(*leader, unit.Owner),
                     {FollowColors.For(unit), ThePathImages.follow, 90});
    }

    void DrawLaunch(const UnitOrder& order) {
        DrawOrderTargetLine(unit, map, targetPoint, order, true);
        targetPoint = GetAim(order, unit.Owner);
    }

    // The order names the water off the beach; the two behind it name the beach and the guest's goal.
    void DrawLandingRoute(OrderList::const_iterator order) {
        // The order may be the last one, so beach is compared with the end before it is stepped
        // past.
        auto beach = std::next(order), goal = beach == orders.end() ? beach : std::next(beach);
        if (goal == orders.end() || !IsLaunchWaypoint(*beach) || !IsLaunchWaypoint(*goal)) return;
        Route* route = FindOwnRoute(goal->point);
        if (!route) route = &FindRoute(movePoint, goal->point);
        // A route without steps is built here at once, and a straight line takes its place if that
        // fails.
        if (route->steps.empty() &&
            !BuildLandingRouteWithPoints(*route, map, movePoint, order->point, beach->point, goal->point))
            route->SetStraight(movePoint, goal->point);
        route->DrawLegs(map, {MoveColors.For(unit), ThePathImages.direction, RouteWidth},
                        {LaunchColors.For(unit), GetLaunchPattern(order->subject), 2 * RouteWidth}, {.flow = true});
        DrawEndMark(goal->point);
        // The unit stays off the beach while its guest goes on, so its next way begins at the
        // water and not at the goal.
        movePoint = order->point;
    }

    // A leg run backwards doesn't match, unless the loop has just two points and so contains both
    // directions.
    bool IsLoopLeg(const GlobePoint& from, const GlobePoint& to) const {
        for (size_t i = 0; i < loop.size(); i++)
            if (ArePointsNearlyEqual(loop[i], from) && ArePointsNearlyEqual(loop[(i + 1) % loop.size()], to))
                return true;
        return false;
    }

    void DrawRedeployment(const UnitOrder& order) {
        if (ArePointsNearlyEqual(movePoint, order.point)) return;
        const Color& color = RedeployColors.For(unit);
        // A leg that is also part of the patrol loop was drawn with it and is left out, except for
        // the first order or the one under the mouse. The arrowhead follows in either case.
        if (&order == hovered)
            DrawLine(map, movePoint, order.point,
                     {color, ThePathImages.patrolPoint, 75, UsualWidth * GetMarkerPulse()});
        else if (&order == &orders.front() || !IsLoopLeg(movePoint, order.point))
            DrawLine(map, movePoint, order.point, {color, ThePathImages.landPatrolPoint, 50});
        const Vec3 end = OnScreen(map, order.point);
        const float size = std::sqrt(map.MapScale) * map.OrdersScaling * 12 * UIScale.x;
        DrawWrappedArrowhead(map, end.x, end.y - size / 2, end.z, size, 0, color);

        movePoint = order.point;
    }

    void DrawHoldAtPointRing(const UnitOrder& order) {
        float turnSpeed = GetTurnSpeedForUnit(*unit.Type, unit);
        // Speed over turn speed is the radius of the tightest turn. It is divided by Pi / 2 here
        // and multiplied again for the ring. Speed 900 and turn speed 9 give 100, so circleKm is
        // about 64. A turn speed of 0 gives 0 instead of a division by zero.
        float circleKm = turnSpeed > 0 ? GetSpeedForUnit(*unit.Type, unit) / turnSpeed / (Pi / 2) : 0;
        GlobePoint point = order.point;
        const Unit* host = unit.Host;
        // For a patrol that travels with its host, the order's point is an offset from the host;
        // the sum is normalised to bring it back onto the globe.
        if (PatrolTravelsWith(unit, host))
            point.SetFromVector(NormalizeVec3(host->Position.vector + order.point.vector));
        Color color = ScaledColor(PatrolColors.For(unit), unit.Selected ? 1 : 0.5f);
        // Any nearer, and the unit counts as being on its circle, so no way to it is drawn. With a
        // circleKm of 64 the limit is about 160 km.
        if (DistanceKmToLocation(unit, point) > 2.5f * circleKm) {
            const Route* own = FindOwnRoute(point);
            const RouteStyle style{color, ThePathImages.patrolPath, RouteWidth};
            (own ? *own : FindRoute(movePoint, point)).DrawLegs(map, style, style, {.flow = true});
        }
        DrawRing(map, point, LengthToScreenPixels(map, std::min(circleKm, 100.0f) * (Pi / 2) / 4096, false), 2, color);
    }

    void DrawBoarding(const UnitOrder& order) const {
        if (!order.target) return;
        const LineStyle style{LaunchColors.For(unit), GetLaunchPattern(&unit), 90};
        // If neither side travels, the line joins the two directly. If the other one does, it
        // joins the points of both boarding orders, once the target has one that names this unit.
        // If just this unit travels, nothing is drawn here.
        if (!order.opt.unitTravels && !order.opt.otherTravels)
            return DrawLine(map, place, order.target->Position, style);
        if (!order.opt.otherTravels) return;
        for (const UnitOrder& other : order.target->CurrentOrder)
            if (other.kind == otBoard && (other.subject == &unit || other.target == &unit))
                return DrawLine(map, order.point, other.point, style);
    }

    Unit& unit;
    const MapStruct& map;
    EndMarks& marks;
    const OrderList& orders;
    const GlobePoint place;
    GlobePoint movePoint;    // where the next way begins
    GlobePoint targetPoint;  // where the next line to a target begins
    const UnitOrder* hovered;
    bool highlighted = false;
    std::vector<GlobePoint> loop;
    // Scratch space shared by FindOwnRoute and FindRoute, so it holds one route at a time.
    Route shownRoute;
    std::vector<const Route*> usedRoutes;
};

// Calls visit(order, point) for what the open plan will attack with the unit.
template <class Visit>
void VisitPlannedTargets(const Unit& unit, Visit&& visit) {
    const OrderList* orders = unit.WarPlanState && IsHighlightedByPlan(unit) ? GetPlannedOrders(unit) : nullptr;
    if (!orders) return;
    // Orders without a target pass with their point, while those whose target is no longer alive
    // are left out.
    for (const UnitOrder& order : *orders)
        if ((order.kind == otAttack || order.kind == otLaunchAircraft) && (!order.target || IsAlive(*order.target)))
            visit(order, GetAim(order, LocalPlayer));
}

}  // namespace

void DrawAttackLine(bool highlighted, bool withIcon, const GlobePoint& from, const GlobePoint& to, float iconScale) {
    // Destroyed on return, which draws the icon after the line. Without a current map it stays
    // empty.
    EndMarks marks;
    if (CurrentMap) DrawAttackLine(marks, *CurrentMap, highlighted, withIcon, false, from, to, iconScale);
}

// Whoever owns the object decides by its lifetime when the icons are drawn, so it has to end while
// the frame is still being drawn.
EndMarks::~EndMarks() {
    for (const auto& [sprite, box] : marks) BatchSpriteSized(sprite, box.x, box.y, box.width, box.height);
}

void DrawOrders(Unit& unit, const MapStruct& map, EndMarks& marks) {
    if (!GetLatestOrders(unit).empty() || !unit.PatrolPoints.empty()) OrderPath(unit, map, marks).Draw();
    // Stands outside the test above, so a selected unit without orders gets its preview too.
    if (unit.Selected) DrawOrderPreviewRoute(unit);
}

void DrawOrbit(const Unit& satellite, const GlobePoint& start, const MapStruct& map) {
    constexpr int Dots = 90;
    const bool placed = &satellite == GetPlacementUnit();
    // At geostationary height a satellite stays over one place and has no track to show. On the
    // flat map the others show theirs when selected or being placed.
    if ((!map.GlobeView && !satellite.Selected && !placed) || IsGeostationaryHeight(start)) return;
    float size = std::sqrt(map.MapScale) * 4 * UIScale.x * map.OrdersScaling;
    for (int i = 0; i < Dots; i++) {
        // The dots stand 4 degrees apart. For a satellite being placed, the phase is added to each
        // angle, so the whole ring of dots moves round.
        float angle = 2 * Pi * (float(i) / Dots + (placed ? Phase(3600) : 0));
        GlobePoint point(RotateVec3Copy(start.vector, satellite.HeadingNormal, angle));
        Vec3 dot;
        WorldToScreen(map, point.mapX, point.mapY, start.height, dot.x, dot.y, dot.z);
        DrawWrappedGlowSpot(map, dot.x, dot.y, dot.z, size, MoveColors.selected);
    }
}

void DrawOrderTargetLine(const Unit& unit, const MapStruct& map, const GlobePoint& from, const UnitOrder& order,
                         bool withRing) {
    // GetAim returns a value; binding it to a const reference keeps it alive to the end of the
    // function.
    const GlobePoint& aim = GetAim(order, unit.Owner);
    DrawLine(map, from, aim, {LaunchColors.For(unit), GetLaunchPattern(order.subject), 40});
    if (withRing && order.subject) DrawRing(map, aim, GetDrawSize(*order.subject, map) / 2, 3, LaunchColors.For(unit));
}

void DrawOrderTargetIcons(const Unit& unit, const MapStruct& map) {
    EndMarks icons;
    for (const UnitOrder& order : GetLatestOrders(unit)) {
        // Stops at the same order as the walk in OrderPath::Draw, so no icon appears without its
        // line.
        if (order.kind == otTraverse) return;
        // These conditions mirror those under which OrderPath calls DrawLaunch, and the two should
        // change together.
        bool launch = order.kind == otLaunchAircraft && !order.opt.leadsLanding && !order.opt.landingPoint &&
                      !HasLostTarget(order);
        if (order.automatic || !order.subject || (!launch && order.kind != otLaunchAircraftModDestination)) continue;
        const Unit& subject = *order.subject;
        float size = GetDrawSize(subject, map) / 2;
        // As size is half the subject's drawn size, the icon is left out when the subject is drawn
        // less than 48 interface units wide.
        if (size < 24 * map.OrdersScaling * UIScale.x) continue;
        // For a nested order the picture is that of the subject's host, if it has one.
        const Unit& shown = order.opt.nested && subject.Host ? *subject.Host : subject;
        AddIcon(icons, map, GetAim(order, unit.Owner), GetImage(shown), size);
    }
}

void DrawFormationLeaderRing(const Unit& unit, const MapStruct& map) {
    if (!unit.Group || unit.Group->leader != &unit) return;
    DrawRing(map, unit.DrawState.place, LengthToScreenPixels(map, unit.Group->formationRadius, false), 3,
             FollowColors.other);
}

void DrawWarPlanTargetLines(const Unit& unit, const MapStruct& map) {
    VisitPlannedTargets(unit, [&](const UnitOrder&, const GlobePoint& aim) {
        DrawLine(map, unit.DrawState.place, aim, {PlanColor, ThePathImages.attack, 40});
        // The ring has the size of a city, whatever the target is.
        DrawRing(map, aim, GetScreenDrawSize(*CityUnitType, map) / 2, 3, PlanColor);
    });
}

void DrawWarPlanTargetIcons(Unit& unit, const MapStruct& map) {
    EndMarks icons;
    VisitPlannedTargets(unit, [&](const UnitOrder& order, const GlobePoint& aim) {
        // An attack is fired by the unit itself, a launch by its subject, which may be null.
        // Without a shooter or a fitting weapon there is no icon.
        const Unit* shooter = order.kind == otAttack ? &unit : order.subject;
        if (const MissileType* weapon = shooter ? ChooseLongestRangeWeaponForUnit(*shooter, order.target) : nullptr)
            AddIcon(icons, map, aim, GetIconForPlayer(*weapon, LocalPlayer), GetScreenDrawSize(*CityUnitType, map));
    });
    // Comes last because VisitPlannedTargets depends on the highlight. DrawWarPlanTargetLines has
    // to run for the same unit before this.
    if (unit.WarPlanState) ClearPlanHighlight(unit);
}
