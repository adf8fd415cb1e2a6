/*
 * Turns the order previews of the frame into a cursor shape and the texts beside it, then finishes
 * the frame. DrawCursorAndFrameEnd leads the way: it draws a selection box or calls ChooseCursor,
 * and afterwards draws the cursor and presents the picture. ChooseCursor describes the first
 * preview or, without one, the unit under the mouse. The helpers return a cursor number and write
 * their texts into the shared CursorTooltip on the way. Since ShowWarning keeps the first text in
 * the second line, the order of the calls decides which warning the player sees.
 */
#include "session/view/game_cursor.h"

#include "core/text/language.h"
#include "core/text/text_format.h"
#include "core/text/tick_text.h"
#include "core/ui_clock.h"
#include "core/usage_counters.h"
#include "graph/batch2d.h"
#include "graph/color.h"
#include "graph/display.h"
#include "graph/text.h"
#include "hud/hud.h"
#include "hud/units/panel_toggles.h"
#include "hud/units/selection.h"
#include "rules/units/unit_type.h"
#include "session/view/order_input.h"
#include "session/view/order_warnings.h"
#include "session/view/placement_cursor.h"
#include "session/view/view_input.h"
#include "state/map/city.h"
#include "state/player.h"
#include "state/player_kind.h"
#include "state/relations.h"
#include "state/units/unit.h"
#include "ui/cursors.h"
#include "ui/event_pump.h"
#include "ui/input.h"
#include "units/combat/firing.h"
#include "units/combat/weapon_choice.h"
#include "units/hosting/hosting.h"
#include "units/movement/reach.h"
#include "units/orders/new_orders.h"
#include "units/tick/step_tools.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"

namespace {

// Numbers of texts for GetUIString; some of them are templates that FormatText fills in.
enum {
    ArrivalText = 2024,
    FlightTimeText = 2025,
    ClickHintText = 2844,
    KeepAttackingHintText = 3429,
    KeepsAttackingText = 3430,
    OnTheWayText = 3516,
    StillOrdersText = 3527,
    LandTroopsText = 3746,
    SendsOneMoreText = 4852,
    OnlyOneGoesText = 4860,
    MovesInsteadText = 4951,
    HitsInText = 4959,
};
// A hint is shown while its usage counter is below the limit, so the tenth use ends the click hint
// and the third one the hint about Ctrl.
constexpr int HintUses = 10, KeepAttackingHintUses = 3;
// UI ticks between two colours of the click hint: ticks 0 to 29 are dim, 30 to 59 bright, and so
// on.
constexpr int FlashTicks = 30;

// Appends to the first line, so that two calls put two times side by side with three spaces
// between them. Anything below 60 ticks is left out, which also drops an estimate of 0.
void ShowTime(int text, int64_t ticks) {
    constexpr int64_t second = 60;
    if (ticks < second) return;
    std::string& line = CursorTooltip.line1;
    line += (line.empty() ? "" : "   ") + FormatText(GetUIString(text), FormatWait(ticks, true));
    CursorTooltip.color1 = PaletteCold;  // red is for refusals
}

// The first one stays: what costs the player most is asked first.
void ShowWarning(std::string_view text, const Color& color = PaletteWarning) {
    // An empty text stands for no warning, so callers can pass on what they found without asking
    // first. The colour then stays as it was, too.
    if (!CursorTooltip.line2.empty() || text.empty()) return;
    CursorTooltip.line2 = text;
    CursorTooltip.color2 = color;
}

// Shows the reason and gives the cursor that belongs to it, so that a refusal can be used as a
// value where a cursor is chosen.
int Refuse(std::string_view reason) {
    ShowRefusal(reason);
    return CursorDisabled;
}

int Uses(UsageCounter counter) { return UsageCounters[static_cast<int>(counter)]; }

// What the unit that is launched can do at its destination.
int DescribeLaunch(const OrderPreview& preview) {
    // The unit of the preview is the one that launches; the subject of its last order is what
    // leaves it.
    const Unit& host = *preview.unit;
    const UnitOrder& order = preview.orders.back();
    const Unit& subject = *order.subject;
    const Unit* target = order.target;
    // Something that flies gets two times, first that of the flight and then that of the arrival;
    // the rest get only the second.
    if (IsFlyingClass(subject.Type->UnitClass))
        ShowTime(FlightTimeText, EstimateFlightTicks(host, subject, preview.route));
    ShowTime(ArrivalText, EstimateRouteTicks(host, subject, preview.route));
    // Looks only at what the subject itself carries, not at what those units carry in turn. For a
    // flying unit on a strike, the hint may be replaced further down.
    const bool carriesTroops = std::ranges::any_of(
        subject.Hosted, [](const HostedEntry& hosted) { return hosted.unit->Type->UnitClass == GroundClass; });
    if (carriesTroops && !order.opt.nested) CursorTooltip.hint = GetUIString(LandTroopsText);
    // Without a strike the return cursor needs a target other than the launching unit that has
    // room for the subject. In all other cases it is a plain launch.
    if (!IsStrike(preview))
        return target && target != &host && CanHostUnit(*target, subject) ? CursorReturn : CursorLaunch;

    // Nobody follows where he couldn't come back from.
    const bool othersFollow = FindStrikeCapableType(subject, target, order.point, {});
    // With Ctrl held the hint tells what will happen: others follow, or only this one goes.
    // Without Ctrl it teaches the key, but only if others could follow and until it has been used
    // three times.
    if (IsFlyingClass(subject.Type->UnitClass) && IsCtrlDown())
        CursorTooltip.hint = GetUIString(othersFollow ? KeepsAttackingText : OnlyOneGoesText);
    else if (IsFlyingClass(subject.Type->UnitClass) && othersFollow &&
             Uses(UsageCounter::CtrlForContinousAttack) < KeepAttackingHintUses)
        CursorTooltip.hint = GetUIString(KeepAttackingHintText);
    return CursorTarget;
}

// With Shift, whoever stands to fire is sent to the enemy instead.
void WarnOfMoveInsteadOfAttack() {
    // Applies only while Shift is held with no HUD tool open, over a unit of a player who isn't an
    // ally.
    const Unit* foe = GetLiveHoveredHudUnit();
    if (!IsShiftDown() || IsAnyHudToolOpen(GetHudPanelToggles()) || !foe || !IsPlayer(foe->Owner)) return;
    if (!IsNotAlliedWith(LocalPlayer, foe->Owner)) return;
    const std::list<OrderPreview>& previews = GetOrderPreviews();
    // Looks for a unit whose last order is a mere move although it could attack the foe. With
    // several of them the first is named.
    const auto mover = std::ranges::find_if(previews, [&](const OrderPreview& preview) {
        return preview.orders.back().kind == otGoto && CanAttackUnit(*preview.unit, *foe, true);
    });
    if (mover != previews.end()) ShowWarning(FormatText(GetUIString(MovesInsteadText), GetDisplayName(*mover->unit)));
}

// With Shift the way begins where an earlier order leads.
int64_t EstimateTicksToStart(const OrderPreview& preview) {
    // Gives 0 when the route begins at the unit itself. Otherwise it looks for the earlier order
    // that ends at the start of the route and takes the time at which that order is done.
    const Unit& unit = *preview.unit;
    const GlobePoint& start = preview.route.start;
    if (ArePointsNearlyEqual(start, unit.Position)) return 0;
    const OrderList& orders = GetLatestOrders(unit);
    const std::vector<int64_t> times = EstimateOrderTimes(unit, orders);
    int64_t ticks = 0;
    // The times run in step with the orders, one for each. The loop doesn't stop at a match, so
    // the last visit counts: with times of 100, 250 and 400, and a start where the first and the
    // third order end, the result is 400.
    for (auto done = times.begin(); const UnitOrder& order : orders) {
        if (ArePointsNearlyEqual(order.point, start)) ticks = *done;
        ++done;
    }
    return ticks;
}

// Times are told of a single unit only.
int DescribePreview(const OrderPreview& preview, bool several) {
    // The last order of the preview decides, as that is what the click leads to.
    const UnitOrder& order = preview.orders.back();
    switch (order.kind) {
        case otGoto:
        case otPatrolPoint:
            if (several) return CursorSelectPath;
            // No arrival is promised to a unit that would turn back before it gets there.
            // Otherwise the time is the wait until the route begins plus the time for its length.
            if (!TurnsBackOnTheWay(preview))
                ShowTime(ArrivalText,
                         EstimateTicksToStart(preview) + GetTicksToCover(*preview.unit, preview.route.total));
            return order.target ? CursorReturn : CursorSelectPath;
        case otAttack:
            ShowTime(HitsInText, TimeToTicks(preview.attackTime));
            return CursorTarget;
        case otFollow:
            return CursorFollow;
        case otLaunchAircraft:
            return several ? int(CursorLaunch) : DescribeLaunch(preview);
        case otStateUp:
            return CursorSurface;
        case otStateDown:
            return CursorSubmerge;
        case otDisassemble:
            ShowTime(ArrivalText, EstimateTicksToStart(preview) + TimeToTicks(order.compl_));
            return CursorDisassemble;
        case otBoard:
            ShowTime(ArrivalText, order.opt.unitTravels
                                      ? EstimateRendezvousTicks(*order.target, *preview.unit, preview.route)
                                      : EstimateRendezvousTicks(*preview.unit, *order.target, preview.route));
            return CursorReturn;
        // These kinds have no cursor of their own. They are listed instead of a default, so that a
        // compiler can warn when a new kind is left out.
        case otTraverse:
        case otLaunchAircraftModDestination:
        case otWait:
        case otChangeAttackState:
        case otSelfDestruct:
        case otNone:
            break;
    }
    return CursorStandard;
}

// Aircraft of the unit that attack the target already.
int CountAttackersOnTheWay(const Unit& unit, const Unit& target) {
    // An entry may have no unit, so that is checked before its orders are searched. An aircraft
    // with an attack order against another target isn't counted.
    return int(std::ranges::count_if(unit.LaunchedHosted, [&](const UnitRefNode& away) {
        const UnitOrder* attack = away.unit ? FindOrderOfKind(std::as_const(*away.unit), otAttack) : nullptr;
        return attack && attack->target == &target;
    }));
}

// Compares the wanted order with those of the unit and with what its aircraft are doing. With a
// target the point doesn't matter; without one, two points less than 20 km apart count as the same
// place. The limit is an angle, since the distance is measured in radians.
bool IsAlreadyOrdered(const OrderPreview& preview) {
    const UnitOrder& wanted = preview.orders.back();
    constexpr float samePlace = 20 * RadiansPerKm;
    if (wanted.target && CountAttackersOnTheWay(*preview.unit, *wanted.target) > 0) return true;
    return std::ranges::any_of(GetLatestOrders(*preview.unit), [&](const UnitOrder& order) {
        return order.kind == wanted.kind && order.target == wanted.target &&
               (order.target || AngularDistance(order.point.vector, wanted.point.vector) < samePlace);
    });
}

// Used when there is no preview. An open tool with a selected unit then has something that stands
// in its way, and that reason goes before all that lies under the mouse.
int DescribeHovered() {
    const Unit *hovered = GetLiveHoveredHudUnit(), *selected = GetSelectedUnit();
    if (selected && IsAnyHudToolOpen(GetHudPanelToggles())) return Refuse(ExplainNoPreview());
    if (!hovered) return CursorStandard;
    // Comes before the question of ownership, so the marker of a foreign city can be selected as
    // well.
    if (hovered->City && hovered->City->Marker.Hovered) return CursorSelect;
    // To an observer everybody is foreign, and so is an owner outside the range of players. These
    // tests come first, so that IsNotAlliedWith is asked only about real players.
    const bool foreign = LocalPlayer < 0 || hovered->Owner < 0 || hovered->Owner >= PlayerCount ||
                         IsNotAlliedWith(LocalPlayer, hovered->Owner);
    if (selected && !selected->City && foreign) {
        // Only a text in the first line gives the disabled cursor. A note in the second line, such
        // as the number of attackers on the way, leaves the standard one.
        UpdateTargetHintText(*hovered);
        return CursorTooltip.line1.empty() ? CursorStandard : CursorDisabled;
    }
    return hovered->City || IsUnitOwnedByLocalPlayer(*hovered) ? CursorSelect : CursorStandard;
}

// A button stays chosen after its order: a click on an own unit then selects nobody, and elsewhere the next aircraft
// goes.
void TellOfChosenButton() {
    const Unit *hovered = GetLiveHoveredHudUnit(), *selected = GetSelectedUnit();
    if (!selected || !IsUnitOwnedByLocalPlayer(*selected)) return;
    const HudPanelToggles& toggles = GetHudPanelToggles();
    const int command = GetArmedCommand(toggles);
    // A command that is armed without its button being open gets no text here.
    if (command < 0 || !toggles.open[command]) return;
    // Reads the cursor that ChooseCursor has just set, so this has to run after SetMouseCursor.
    if (hovered && IsUnitOwnedByLocalPlayer(*hovered) && GetMouseCursor() == CursorDisabled)
        return ShowRefusal(GetUIString(StillOrdersText));
    const std::list<OrderPreview>& previews = GetOrderPreviews();
    const bool sendsMore = !previews.empty() && previews.front().orders.back().kind == otLaunchAircraft &&
                           (!selected->LaunchedHosted.empty() || HasOrderOfKind(*selected, otLaunchAircraft));
    if (sendsMore) ShowWarning(GetUIString(SendsOneMoreText), PaletteHovered);
}

// Until the player has used them some times, orders that take a left click say so.
void FlashClickHint(int cursor) {
    // Any other cursor falls to the launch counter here, but takesClick keeps it from being used.
    const UsageCounter counter = cursor == CursorTarget   ? UsageCounter::LeftClickToAttack
                                 : cursor == CursorFollow ? UsageCounter::LeftClickToFollow
                                                          : UsageCounter::LeftClickToLaunch;
    const bool takesClick = cursor == CursorTarget || cursor == CursorFollow || cursor == CursorLaunch;
    if (takesClick && Uses(counter) < HintUses)
        ShowWarning(GetUIString(ClickHintText), UITick / FlashTicks % 2 ? PaletteHovered : PaletteDim);
}

// Flushes its batch at once, so that the box is on the screen before the cursor is drawn.
void DrawSelectionBox(ScreenPoint from, ScreenPoint to) {
    const auto left = float(from.x), top = float(from.y), right = float(to.x), bottom = float(to.y);
    BatchFilledRect(left, top, right, bottom, ScaledColor(PaletteCold, 0.1f));
    BatchRectOutline(left, top, right, bottom, PaletteHovered, std::max(1.0f, 2 * UIScale.x));
    FlushSpriteBatch();
}

}  // namespace

// Gives one text at most: first what ExplainTaking says, then the number of attackers on the way,
// then the reason why there is no preview. The first two replace the second line even if it has a
// text already.
void UpdateTargetHintText(const Unit& hovered) {
    const Unit* unit = GetSelectedUnit();
    if (!unit || !IsUnitOwnedByLocalPlayer(*unit)) return;
    if (const std::string taking = ExplainTaking(hovered); !taking.empty())
        CursorTooltip.line2 = taking;
    else if (const int attackers = CountAttackersOnTheWay(*unit, hovered))
        CursorTooltip.line2 = FormatText(GetUIString(OnTheWayText), attackers);
    else if (const std::string reason = ExplainNoPreview(); !reason.empty())
        ShowRefusal(reason);
}

void ChooseCursor() {
    const std::list<OrderPreview>& previews = GetOrderPreviews();
    // Stays empty without previews, because DescribeHovered then asks for the reason itself.
    const std::string refusal = previews.empty() ? "" : ExplainNoPreview();
    const int cursor = previews.empty()   ? DescribeHovered()
                       : !refusal.empty() ? Refuse(refusal)
                                          : DescribePreview(previews.front(), previews.size() > 1);
    SetMouseCursor(cursor);
    // After a refusal the dangers of the order don't matter. The calls from here on go by urgency,
    // as the first text in the second line stays; the click hint comes last and gives way to all
    // of them.
    if (refusal.empty()) ShowWarning(FindWarning(previews));
    WarnOfMoveInsteadOfAttack();
    TellOfChosenButton();
    if (previews.empty() || !IsAlreadyOrdered(previews.front())) FlashClickHint(cursor);
}

// Over the HUD, and while a box is drawn, no cursor is chosen, so the one set before stays. The
// text layers have to be flushed before PresentFrame, or their texts would miss this frame.
void DrawCursorAndFrameEnd(bool pointerOnHud) {
    if (ScreenPoint from, to; GetSelectionBox(from, to)) {
        DrawSelectionBox(from, to);
    } else if (!pointerOnHud) {
        ChooseCursor();
    }
    AdvanceCursorAnimation();
    const std::vector<Unit*>& companions = GetPlacementUnitList();
    if (const Unit* ghost = GetPlacementUnit())
        DrawPlacementCursor(*ghost, companions.data(), static_cast<int>(companions.size()), GetPlacementCursorShape());
    else
        DrawCursorAndOverlays();
    FlushAllTextLayers();
    PresentFrame();
}
