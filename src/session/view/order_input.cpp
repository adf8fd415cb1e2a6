#include "session/view/order_input.h"

#include <ranges>

#include "core/usage_counters.h"
#include "graph/color.h"
#include "graph/sound.h"
#include "hud/hud.h"
#include "hud/units/group_selection.h"
#include "hud/units/panel_toggles.h"
#include "hud/units/selection.h"
#include "menus/tutorial/tutorial.h"
#include "net/messages/unit_settings.h"
#include "render/map_camera.h"
#include "render/unit_display.h"
#include "rules/units/hosting.h"
#include "rules/units/values.h"
#include "session/game_sounds.h"
#include "session/view/event_log_panel.h"
#include "session/view/game_keys.h"
#include "session/view/order_warnings.h"
#include "session/view/refusals.h"
#include "session/view/view_input.h"
#include "state/map/cell.h"
#include "state/map/city.h"
#include "state/map/map_struct.h"
#include "state/player_kind.h"
#include "state/relations.h"
#include "state/units/unit.h"
#include "state/units/unit_lookup.h"
#include "state/world_state.h"
#include "ui/cursors.h"
#include "ui/input.h"
#include "units/combat/weapon_choice.h"
#include "units/combat/weapon_ranges.h"
#include "units/hosting/hosting.h"
#include "units/hosting/unit_stock.h"
#include "units/movement/reach.h"
#include "units/orders/cursor.h"
#include "units/orders/new_orders.h"
#include "units/placement.h"
#include "units/sieges/siege.h"
#include "units/unit_group.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"
#include "warplan/gathering.h"
#include "warplan/plan_timing.h"

namespace {

std::list<OrderPreview> Previews;
std::string NoPreview;  // why there is none

constexpr int NoCommand = -2;

// Its button locks when the last one aboard has its orders, and one more click is still meant for it.
bool IsLaunch(int command) { return command >= CommandLaunchFirst && command < CommandStateUp; }

// The button stands for the type in its picture. Another unit may list that elsewhere, or have none of it.
int TranslateLaunch(int command, const Unit& unit) {
    if (&unit == GetSelectedUnit()) return command;
    const UnitType* picked = GetHudPanelToggles().launchedTypes[command - CommandLaunchFirst];
    const std::vector<HostedTypeCount> types = ListCommandedHostedTypes(unit);
    const auto place = std::ranges::find(types, picked, &HostedTypeCount::type);
    return place == types.end() ? NoCommand : CommandLaunchFirst + int(place - types.begin());
}

// Who gets an order: the unit of the panel first, then the other selected ones.
struct OrderedUnits {
    std::vector<Unit*> units;
    bool several = false;
    const Unit* boarded = nullptr;  // one of them, which others are sent aboard: the click means the ship's own place
};

// Whether his group fires with him, at the same target or those around it.
bool HandsOnAttack(Unit& leader, Unit& target, int command) {
    Route way;
    const OrderList attack = BuildOrderAtCursor(leader, target.Position, command, &target, way, {});
    if (attack.empty() || !attack.front().target) return false;
    return !target.City && !IsCtrlDown() && !KeepsEarlierAttacks(leader, attack.front());
}

// Of a group. Nobody drives up to a target to shell it in vain while others can harm it.
std::vector<Unit*> ChooseAttackers(Unit& leader, std::vector<Unit*> chosen, int command) {
    Unit* target = GetLiveHoveredHudUnit();
    if (!target) return chosen;
    if (HandsOnAttack(leader, *target, command)) return {&leader};
    std::erase_if(
        chosen, [&](const Unit* unit) { return !CanAttackUnit(*unit, *target, false) || FiresInVain(*unit, *target); });
    return chosen.empty() ? std::vector{&leader} : chosen;
}

// The ship that troops are sent aboard comes first: it stays, and what they ask of it isn't taken back by its own
// order.
const Unit* LetShipWait(std::vector<Unit*>& units) {
    const Unit* hovered = GetLiveHoveredHudUnit();
    const auto ship = std::ranges::find(units, hovered);
    if (ship == units.end() || !IsShip(**ship)) return nullptr;
    const auto boards = [&](const Unit* unit) {
        return unit->Type->UnitClass == GroundClass && CanHostUnit(*hovered, *unit);
    };
    if (std::ranges::none_of(units, boards)) return nullptr;
    std::rotate(units.begin(), ship, std::next(ship));
    return hovered;
}

// War may still be declared while they are on their way, and a treaty end.
bool IsPrize(const Unit* target) { return target && FindTaking(LocalPlayer, *target) != Taking::Never; }

// An army needs one place: the others stay with their leader.
bool FollowsNoSelectedLeader(const Unit* unit) {
    const Unit* leader = GetLeaderToFollow(*unit);
    return !leader || !leader->Selected;
}

// A leader speaks for his group, but those aboard leave from the unit in whose panel they were picked, and not every
// attack is shared.
OrderedUnits ChooseOrderedUnits(int command) {
    Unit* first = GetSelectedUnit();
    if (!first || !IsUnitOwnedByLocalPlayer(*first)) return {};
    const std::vector<Unit*> selection = GetSelectedUnitList();
    const Unit* hovered = GetLiveHoveredHudUnit();
    if (const UnitGroup* group = first->Group; group && group->leader && group->leader->Selected && !selection.empty())
        if (std::ranges::all_of(selection, [&](const Unit* unit) {
                return unit == group->leader ||
                       (unit->Group == group &&
                        GoesWithChosenLeader(*unit, command == CommandMove ? hovered : nullptr));
            })) {
            if (command == CommandAttackUnit || command == CommandAttack)
                return {ChooseAttackers(*group->leader, selection, command), false};
            return {{IsLaunch(command) ? first : group->leader}, false};
        }

    OrderedUnits ordered{{first}, !selection.empty()};
    for (Unit* unit : selection)
        if (unit != first && IsUnitOwnedByLocalPlayer(*unit)) ordered.units.push_back(unit);
    if (command != CommandMove) return ordered;
    // The first one goes to the place itself, from where a city or a base is taken.
    if (IsPrize(hovered))
        std::ranges::stable_partition(
            ordered.units, [](const Unit* unit) { return Besieges(*unit) && FollowsNoSelectedLeader(unit); });
    ordered.boarded = LetShipWait(ordered.units);
    return ordered;
}

int CountTroopsAboard(const Unit& host) {
    return int(std::ranges::count(host.Hosted, GroundClass,
                                  [](const HostedEntry& hosted) { return hosted.unit->Type->UnitClass; }));
}

// A city's picture may hang over the water or another shore, and its name reaches far over the land. Whoever doesn't
// sail there is sent to the city itself. So is who goes or lands troops to take it, or a base: who is nearest holds it.
GlobePoint AimAtTarget(const GlobePoint& cursor, const Unit& unit, int command) {
    const Unit* hovered = GetLiveHoveredHudUnit();
    const bool sails = IsShip(unit) && command < CommandLaunchFirst;
    if (!hovered || sails) return cursor;
    const bool goesOverLand = command == CommandMove && unit.Type->UnitClass == GroundClass;
    if (IsPrize(hovered) && (goesOverLand || CountTroopsAboard(unit) > 0))
        return GetSeenPosition(*hovered, LocalPlayer);
    if (!hovered->City) return cursor;
    constexpr float AtCityKm = 20;
    const bool isOnlyName = hovered->Position.DistanceTo(cursor) * KmPerRadian > AtCityKm;
    const bool beyondWater =
        GetConnectionAreaAtPoint(cursor, LandLayer) != GetConnectionAreaAtPoint(hovered->Position, LandLayer);
    return isOnlyName || beyondWater || IsWaterAt(cursor.mapX, cursor.mapY) ? hovered->Position : cursor;
}

// So far from the target several may stand.
float GetRoomAround(const Unit* target) {
    float siegeKm = 0;
    if (IsPrize(target))
        for (const Unit* unit : GetSelectedUnitList()) siegeKm = std::max(siegeKm, unit->Type->OccupationRadius);
    return siegeKm > 0 ? 0.9f * siegeKm : MapWidthKm;
}

// Where several units stand around their target. Along a shore both ships and troops may go, so each kind has places
// of its own.
class PlacesAround {
  public:
    PlacesAround(size_t count, float reachKm) : m_count(count) {
        const float usual = CurrentMap->MIN_POSITIONING_DISTANCE;
        m_apartKm = usual / 2;
        m_ringKm = (std::sqrt(static_cast<float>(count)) * 0.75f - 0.5f) * usual;
        const float nearer = std::min(1.0f, reachKm / GetSpreadKm());
        m_apartKm *= nearer;
        m_ringKm *= nearer;
    }

    GlobePoint Take(const Unit& unit, const GlobePoint& target) {
        const bool overLand = unit.Type->UnitClass == GroundClass;
        std::optional<std::vector<Vec2>>& places = m_places[overLand];
        if (!places) places = Spread(target, overLand || !IsWaterAt(target.mapX, target.mapY));
        if (places->empty()) return target;
        const Vec2 place = places->back();
        places->pop_back();
        return {place.x, place.y};
    }
    float GetSpreadKm() const { return m_apartKm + m_ringKm; }

  private:
    std::vector<Vec2> Spread(const GlobePoint& centre, bool onLand) const {
        return ScatterPlacementPoints(centre, m_apartKm / MapWidthKm, m_ringKm / MapWidthKm,
                                      onLand ? TerrainLand : TerrainWater, -1,
                                      GetTerritoryOwnerAt(centre.mapX, centre.mapY), static_cast<int>(m_count));
    }

    size_t m_count;
    float m_apartKm, m_ringKm;  // from one another and from the target, and on from there
    std::array<std::optional<std::vector<Vec2>>, 2> m_places;
};

// ---- What both buttons do ----

// A launch into land that peace closes is dropped as soon as it is given. Where the ship sails first, the peace may be
// over by then.
std::string ExplainDroppedLaunch(const Unit& host, const OrderList& orders, const Route& route) {
    const UnitOrder& launch = orders.back();
    const bool launches = launch.kind == otLaunchAircraft && launch.subject;
    return launches && !orders.front().opt.leadsLanding ? ExplainNoLaunch(host, launch, route) : "";
}

// `why` tells of none.
OrderPreview BuildOrder(Unit& unit, const GlobePoint& point, int command, const CursorManner& manner,
                        OrderRefusal& why) {
    OrderPreview order;
    order.unit = &unit;
    order.orders = BuildOrderAtCursor(unit, point, command, GetLiveHoveredHudUnit(), order.route, manner, &why);
    if (!order.orders.empty()) order.refusal = ExplainDroppedLaunch(unit, order.orders, order.route);
    return order;
}

void ReportMoveOrder(const Unit& unit) {
    auto report = [](const Unit& moved) {
        const auto uid = static_cast<int32_t>(moved.UID);
        RaiseTutorialEventText("MOVE ORDERED", moved.Type->Name, uid);
        RaiseTutorialEventInt("MOVE ORDERED", uid, uid);
    };
    report(unit);
    if (!unit.Group) return;
    for (const Unit* member : ListOperationalMembers(*unit.Group))
        if (member != &unit) report(*member);
}

void ReportAttackOrder(const Unit& unit, const UnitOrder& order) {
    const auto uid = static_cast<int32_t>(unit.UID);
    RaiseTutorialEventText("ATTACK ORDERED", unit.Type->Name, uid);
    RaiseTutorialEventIntInt("ATTACK ORDERED", uid, GetUnitUIDOrZero(order.target), uid);
}

// Or refuses, when there is nothing to give.
void Give(const std::list<OrderPreview>& orders, const std::string& refusal) {
    if (orders.empty()) {
        if (refusal.empty()) return;
        RefuseClick(refusal);
        return PlaySoundEffect(NoOrderSound, true);
    }
    CommentClick(FindWarning(orders));
    for (const OrderPreview& order : orders) {
        const UnitOrder& first = order.orders.front();
        GiveOrderToUnitOrHost(*order.unit, order.orders, true);
        if (first.kind == otGoto) ReportMoveOrder(*order.unit);
        if (first.kind == otAttack) ReportAttackOrder(*order.unit, first);
        ResumeAfterOrderTo(*order.unit);
    }
}

// ---- The right button ----

bool GoesItself(const Unit& unit, bool atLand) { return MovesByItself(*unit.Type) && !(IsShip(unit) && atLand); }

// What can't go there itself sends what it carries: those whom the player has picked in the panel, if any.
int ChooseCommandFor(const Unit& unit, bool atLand, bool& deeper) {
    if (GoesItself(unit, atLand)) return CommandMove;
    const int armed = GetArmedCommand(GetHudPanelToggles());
    if (IsLaunch(armed)) return TranslateLaunch(armed, unit);
    return ChooseHostedSlotForOrder(unit, deeper);
}

// None where it can't go: the refusal says why.
OrderPreview BuildSentOrder(Unit& unit, const GlobePoint& place, int command, bool deeper, bool several) {
    OrderRefusal why;
    OrderPreview order = BuildOrder(
        unit, place, command, {.rangeLimited = several, .append = deeper || IsShiftDown(), .exact = IsCtrlDown()}, why);
    if (order.orders.empty()) {
        order.refusal = Explain(why, unit, place, GetLiveHoveredHudUnit());
        return order;
    }
    OrderOptions& opt = order.orders.front().opt;
    if (IsShiftDown() && !opt.toBase && !opt.leadsLanding && !opt.unitTravels) opt.queued = true;
    return order;
}

// ---- The left button ----

struct RefusedOrder {
    const Unit* unit;
    OrderRefusal why;
    GlobePoint point;
};

// Of several who can't attack, the one that lacks least speaks for all.
const RefusedOrder* ChooseSpeaker(const std::vector<RefusedOrder>& refused, const Unit* target) {
    auto getLack = [&](const RefusedOrder& order) {
        if (order.why == OrderRefusal::None) return std::numeric_limits<float>::max();
        if (order.why != OrderRefusal::CantStrike) return 0.0f;
        const float reach = EvaluateWeaponRange(*order.unit, target, {.withHosted = true});
        return reach < 0 ? MapWidthKm : std::max(0.0f, DistanceKmToLocation(*order.unit, order.point) - reach);
    };
    const auto speaker = std::ranges::min_element(refused, {}, getLack);
    return speaker == refused.end() ? nullptr : &*speaker;
}

bool IsMove(const UnitOrder& order) { return order.kind == otGoto || order.kind == otDisassemble; }

bool JoinsWay(const UnitOrder& order) {
    if (!IsShiftDown() || !(IsMove(order) || order.kind == otLaunchAircraft)) return false;
    return !order.target && !order.opt.leadsLanding && !order.opt.nested;
}

// A move that returns to an earlier waypoint closes a patrol, which begins there.
std::optional<GlobePoint> FindPatrolStart(const OrderPreview& preview, float spreadKm) {
    const UnitOrder& order = preview.orders.front();
    if (!IsMove(order) || !order.opt.queued || !HasPendingMove(*preview.unit)) return std::nullopt;
    const UnitOrder* waypoint = FindNearbyWaypoint(*preview.unit, order.point, spreadKm);
    return waypoint ? std::optional(waypoint->point) : std::nullopt;
}

void SpreadOut(OrderPreview& move, PlacesAround& places) {
    GlobePoint& point = move.orders.front().point;
    const GlobePoint place = places.Take(*move.unit, point);
    if (GetCombatRadius(*move.unit) >= DistanceKmToLocation(*move.unit, place)) point.SetFromVector(place.vector);
}

void StartPatrol(Unit& unit, const GlobePoint& start, OrderKind kind) {
    RequestPatrolPoints(unit, &start);
    CancelOrders(unit, true);
    UnitOrder order = kind == otGoto ? InitMoveOrder(start) : MakeRedeployOrder(unit, unit.Position, {start});
    order.opt.keepsPatrol = true;
    GiveOrder(unit, order, true);
}

// Strikes at places add up, and each is done once it is fired.
void MarkRepeatedAttack(const Unit& unit, UnitOrder& order) {
    const bool atPlace = !order.target || order.target->City;
    if (!atPlace && !IsCtrlDown()) return;
    if (IsFlyingClass(unit.Type->UnitClass) && !IsCtrlDown() && !IsShiftDown()) return;
    order.opt.joinsAttacks = true;
    order.opt.once = atPlace;
}

// Gives why there is none.
OrderRefusal PreviewUnitOrderAtCursor(Unit& unit, const GlobePoint& point, int command, bool several, bool leads) {
    if (command == CommandAttackUnit && IsShiftDown() && GetLiveHoveredHudUnit() && !MovesByItself(*unit.Type))
        command = CommandMove;
    OrderRefusal why;
    OrderPreview preview = BuildOrder(unit, point, command,
                                      {.rangeLimited = several, .append = IsShiftDown(), .exact = IsCtrlDown()}, why);
    if (preview.orders.empty()) return why;
    UnitOrder& order = preview.orders.front();
    if (!several && order.kind == otAttack && !AreWeaponsBanned(unit, unit.Missiles, order.target))
        preview.attackTime = EstimateOrderTime(unit, order) + EstimateMissileFlight(unit, order);
    if (JoinsWay(order)) order.opt.queued = true;
    if (order.kind == otAttack) MarkRepeatedAttack(unit, order);
    preview.simpleMove = several && !leads && command == CommandMove && order.kind == otGoto;
    Previews.push_back(std::move(preview));
    return OrderRefusal::None;
}

// Who leaves a group for another one is still in the old one.
void SelectFollowers(Unit& unit, Unit* followed) {
    ClearUnitSelection();
    if (unit.Group && unit.Group->leader == &unit) {
        SelectMembers(*unit.Group);
    } else {
        unit.Selected = true;
        if (followed) Select(*followed, true);
    }
    CloseAllHudPanels();
}

void CountLaunchUsage(const UnitOrder& order) {
    for (int i = 0; i < LaunchButtonCount; i++)
        if (IsHotkeyHeld(FirstLaunchHotkey + i)) CountUsage(UsageCounter(int(UsageCounter::Launch1) + i));
    CountUsage(UsageCounter::LeftClickToLaunch);
    if (order.target && order.opt.keepsStriking && order.subject && IsFlyingClass(order.subject->Type->UnitClass))
        CountUsage(UsageCounter::CtrlForContinousAttack);
}

void Acknowledge(Unit& unit, const UnitOrder& order) {
    AddFloatingIcon(GetMouseCursor());
    switch (order.kind) {
        case otGoto:
            PlaySoundEffect(MoveOrderSound, true);
            if (IsShiftDown()) CountUsage(UsageCounter::Move);
            return;
        case otAttack:
            PlaySoundEffect(AttackOrderSound, true);
            if (IsCtrlDown()) CountUsage(UsageCounter::Attack);
            return CountUsage(UsageCounter::LeftClickToAttack);
        case otFollow:
            SelectFollowers(unit, order.target);
            PlaySoundEffect(FollowOrderSound, true);
            if (IsAltDown()) CountUsage(UsageCounter::Follow);
            return CountUsage(UsageCounter::LeftClickToFollow);
        case otLaunchAircraft:
            return CountLaunchUsage(order);
        default:
            return;
    }
}

}  // namespace

std::optional<GlobePoint> GetMapPointAtMouse() {
    float x = 0, y = 0;
    if (!ScreenToMapInView(*CurrentMap, float(Input.mouse.x), float(Input.mouse.y), x, y)) return std::nullopt;
    return GlobePoint(WrapMapX(x), y);
}

// With nobody left to be sent, one more click is still meant for them.
static int FindArmedButton(const HudPanelToggles& toggles) {
    for (int button = 0; button < PanelButtonCount; button++)
        if (toggles.IsArmed(button) && (!toggles.IsLocked(button) || IsLaunch(button))) return button;
    return -1;
}

int GetArmedCommand(const HudPanelToggles& toggles) {
    const int armed = FindArmedButton(toggles);
    const Unit* hovered = GetLiveHoveredHudUnit();
    const bool selects = hovered && IsUnitOwnedByLocalPlayer(*hovered) && armed >= 0 && toggles.IsLocked(armed);
    return selects ? -1 : armed;
}

std::list<OrderPreview>& GetOrderPreviews() { return Previews; }

void ClearOrderPreview() {
    Previews.clear();
    NoPreview.clear();
}

std::string ExplainNoPreview() {
    if (Previews.empty()) return NoPreview;
    const bool refused =
        std::ranges::none_of(Previews, [](const OrderPreview& preview) { return preview.refusal.empty(); });
    return refused ? Previews.front().refusal : "";
}

void ForgetUnitInPreviews(const Unit& unit) {
    std::erase_if(Previews, [&](const OrderPreview& preview) {
        const UnitOrder& order = preview.orders.front();
        return preview.unit == &unit || order.target == &unit || order.subject == &unit;
    });
}

void BuildOrderPreview() {
    ClearOrderPreview();
    const int armed = GetArmedCommand(GetHudPanelToggles());
    const OrderedUnits ordered = ChooseOrderedUnits(armed);
    const std::optional<GlobePoint> cursor = ordered.boarded ? ordered.boarded->Position : GetMapPointAtMouse();
    if (!cursor) return;
    std::vector<RefusedOrder> refused;
    for (Unit* unit : ordered.units) {
        const int command = IsLaunch(armed) ? TranslateLaunch(armed, *unit) : armed;
        const GlobePoint point = AimAtTarget(*cursor, *unit, command);
        refused.push_back(
            {unit, PreviewUnitOrderAtCursor(*unit, point, command, ordered.several, unit == ordered.units.front()),
             point});
    }
    if (!Previews.empty()) return;
    const Unit* hovered = GetLiveHoveredHudUnit();
    if (const RefusedOrder* speaker = ChooseSpeaker(refused, hovered))
        NoPreview = Explain(speaker->why, *speaker->unit, speaker->point, hovered);
}

// A patrol that goes along with its carrier has its point told from there.
static const GlobePoint& GetGoal(const OrderPreview& preview) {
    const UnitOrder& order = preview.orders.back();
    return order.kind == otPatrolPoint ? preview.route.end : order.point;
}

// Weapons that were just chosen for it aren't aboard yet, as long as time stands still.
static bool IsToBeArmedAgainst(const Unit& target, const Unit& guest, const Unit& host) {
    const WeaponConfig* chosen = GetHostedTypeConfig(host, *guest.Type, true);
    return chosen == GetHostedTypeConfig(host, *guest.Type, false) ? CanAttackUnit(guest, target, false)
                                                                   : StaysArmedAgainst(&target, guest, chosen);
}

bool IsStrike(const OrderPreview& preview) {
    const UnitOrder& launch = preview.orders.back();
    const Unit* target = launch.subject ? launch.target : nullptr;
    return target && IsPlayer(target->Owner) && IsNotAlliedWith(preview.unit->Owner, target->Owner) &&
           !GoesToTake(*launch.subject, *target) && IsToBeArmedAgainst(*target, *launch.subject, *preview.unit);
}

// How far from the target an aircraft turns back: at what stands still it fires as soon as it can, most weapons once.
static float GetStrikeDistance(const Unit& aircraft, const Unit* target) {
    const bool strikesAgain =
        std::ranges::any_of(aircraft.Missiles, [](const MissileLoadEntry& entry) { return entry.type->SingleAttack; });
    const bool goesNearer = strikesAgain || (target && MovesByItself(*target->Type)) ||
                            AreWeaponsBanned(aircraft, aircraft.Missiles, target);
    return goesNearer ? 0 : std::max(0.0f, EvaluateWeaponRange(aircraft, target, OwnWeapons));
}

bool CannotReturn(const OrderPreview& preview) {
    const UnitOrder& order = preview.orders.back();
    // An aircraft in the air takes its troops there itself.
    const bool setsDown =
        order.subject && order.subject->Type->UnitClass == GroundClass && IsFlyingClass(preview.unit->Type->UnitClass);
    const Unit& traveller = order.subject && !setsDown ? *order.subject : *preview.unit;
    if (GetFullRange(traveller) <= 0 || (order.target && HasRoomLeft(*order.target, traveller))) return false;
    const bool strikes = order.kind == otAttack || IsStrike(preview);
    const float savedKm = setsDown  ? GetBoardTolerance(traveller, *order.subject)
                          : strikes ? GetStrikeDistance(traveller, order.target)
                                    : 0;
    Route way;
    way.SetStraight(GetTopCarrier(traveller).Position, GetGoal(preview));
    Vec3 farthest;
    way.PointAtLength(std::max(0.0f, way.total - savedKm * RadiansPerKm), farthest);
    return !CanReachAndReturnToHost(traveller, farthest);
}

bool TurnsBackOnTheWay(const OrderPreview& move) {
    const UnitOrder& order = move.orders.back();
    const bool isMove = order.kind == otPatrolPoint || (order.kind == otGoto && !order.target);
    return isMove && move.unit->Type->AutoReturn && CannotReturn(move);
}

void DrawOrderPreviewRoute(const Unit& unit) {
    if (Drags.map || Drags.box) return;
    for (OrderPreview& preview : Previews) {
        if (preview.unit != &unit) continue;
        const Color color = ScaledColor(CannotReturn(preview) ? PaletteWarning : PaletteHovered, 0.7f);
        preview.route.DrawLegs(*CurrentMap, {.color = color}, {.color = ScaledColor(PaletteSand, 0.7f)},
                               {.flow = true});
    }
}

void OrderByLeftClick() {
    const std::string refusal = ExplainNoPreview();
    if (!refusal.empty()) AddFloatingIcon(CursorDisabled);
    const HudPanelToggles& buttons = GetHudPanelToggles();
    const int chosen = GetArmedCommand(buttons);
    if (chosen >= 0 && buttons.IsLocked(chosen)) CloseAllHudPanels();  // nobody is left to be sent
    std::list<OrderPreview> orders = std::exchange(Previews, {});
    std::erase_if(orders, [](const OrderPreview& order) {
        return !IsUnitOwnedByLocalPlayer(*order.unit) || !order.refusal.empty();
    });
    PlacesAround places(std::ranges::count(orders, true, &OrderPreview::simpleMove),
                        GetRoomAround(GetLiveHoveredHudUnit()));
    // Where the leading unit closes its patrol, all do.
    const bool closesPatrol = !orders.empty() && FindPatrolStart(orders.front(), 0);
    std::vector<std::pair<const OrderPreview*, GlobePoint>> patrols;
    for (OrderPreview& order : orders) {
        const float spreadKm = closesPatrol && order.simpleMove ? places.GetSpreadKm() : 0;
        if (const auto start = FindPatrolStart(order, spreadKm)) patrols.emplace_back(&order, *start);
        if (order.simpleMove) SpreadOut(order, places);
    }
    Give(orders, refusal);
    // The leading unit's last, which stays selected when all begin to follow.
    for (const OrderPreview& order : orders | std::views::reverse) Acknowledge(*order.unit, order.orders.front());
    for (const auto& [order, start] : patrols) StartPatrol(*order->unit, start, order->orders.front().kind);
}

void OrderByRightClick() {
    std::optional<GlobePoint> cursor = GetMapPointAtMouse();
    const Unit *shown = GetSelectedUnit(), *hovered = GetLiveHoveredHudUnit();
    if (!cursor || !shown) return;
    const int armed = FindArmedButton(GetHudPanelToggles());
    bool atLand = !IsWaterAt(cursor->mapX, cursor->mapY);
    const bool launches = IsLaunch(armed) && !GoesItself(*shown, atLand);
    const auto [units, several, boarded] = ChooseOrderedUnits(launches ? armed : CommandMove);
    if (boarded) {
        cursor = boarded->Position;
        atLand = false;
    }
    PlacesAround places(std::ranges::count_if(units, FollowsNoSelectedLeader), GetRoomAround(hovered));
    std::list<OrderPreview> orders;
    std::string refusal;  // counts when nobody goes: a box around troops may hold a building too
    for (Unit* unit : units) {
        bool deeper = false;
        const bool lands = atLand || (IsPrize(hovered) && CountTroopsAboard(*unit) > 0);
        const int command = ChooseCommandFor(*unit, lands, deeper);
        GlobePoint place = AimAtTarget(*cursor, *unit, command);
        const bool isStrike = hovered && IsLaunch(command);
        if (unit != units.front() && FollowsNoSelectedLeader(unit) && !isStrike) place = places.Take(*unit, place);
        OrderPreview order = BuildSentOrder(*unit, place, command, deeper, several);
        if (!order.refusal.empty()) {
            AddFloatingIcon(CursorDisabled, several ? unit : nullptr);
            if (refusal.empty()) refusal = order.refusal;
        } else if (!order.orders.empty()) {
            orders.push_back(std::move(order));
        }
    }
    Give(orders, refusal);
    if (!orders.empty()) PlaySoundEffect(MoveOrderSound, true);
    for (const OrderPreview& order : orders)  // the leading unit's shows at the cursor
        AddFloatingIcon(order.orders.front().kind == otDisassemble ? CursorDisassemble : CursorSelectPath,
                        &order == &orders.front() ? nullptr : order.unit);
    Previews.clear();
}

int ChooseHostedSlotForOrder(const Unit& unit, bool& deeper) {
    auto carriesOneOf = [](const Unit& host) {
        return [&host](const HostedTypeCount& hosted) { return CanCarryType(*host.Type, *hosted.type); };
    };
    const std::vector<HostedTypeCount> types = ListCommandedHostedTypes(unit);
    const auto carries = carriesOneOf(unit);
    // Whom the last clicks have sent is listed for a moment yet.
    auto found = std::ranges::find_if(types, [&](const HostedTypeCount& hosted) {
        return carries(hosted) && FindHostedUnitOfType(unit, *hosted.type, true);
    });
    if (found == types.end()) found = std::ranges::find_if(types, carries);
    if (found == types.end()) {
        found = std::ranges::find_if(types, [&](const HostedTypeCount& hosted) {
            const Unit* guest = hosted.type->CarrySlot >= 0 ? FindHostedUnitOfType(unit, *hosted.type, true) : nullptr;
            return guest && std::ranges::any_of(ListCommandedHostedTypes(*guest), carriesOneOf(*guest));
        });
        deeper = found != types.end();
    }
    return found == types.end() ? int(CommandMove) : CommandLaunchFirst + static_cast<int>(found - types.begin());
}
