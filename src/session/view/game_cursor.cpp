#include "session/view/game_cursor.h"

#include "core/text/language.h"
#include "core/text/text_format.h"
#include "core/ui_clock.h"
#include "core/usage_counters.h"
#include "graph/batch2d.h"
#include "graph/color.h"
#include "graph/display.h"
#include "graph/text.h"
#include "hud/hud.h"
#include "hud/hud_input.h"
#include "hud/units/panel_toggles.h"
#include "hud/units/selection.h"
#include "players/player.h"
#include "players/relations.h"
#include "rules/missiles/missile_type.h"
#include "rules/missiles/targeting.h"
#include "rules/units/unit_type.h"
#include "session/game_speed_table.h"
#include "session/view/order_input.h"
#include "session/view/placement_cursor.h"
#include "session/view/view_input.h"
#include "ui/cursors.h"
#include "ui/event_pump.h"
#include "ui/input.h"
#include "units/combat/weapon_choice.h"
#include "units/combat/weapon_ranges.h"
#include "units/hosting/hosting.h"
#include "units/movement/reach.h"
#include "units/unit.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"
#include "world/city.h"

namespace {

enum {
    ArrivalText = 2024,
    FlightTimeText = 2025,
    BeyondFuelText = 2027,
    NoReturnText = 2028,
    NoWeaponText = 2386,
    OutOfRangeText = 2387,
    TooCloseText = 2388,
    NoAmmunitionText = 2389,
    ImpossibleText = 2390,
    ClickHintText = 2844,
    KeepAttackingHintText = 3429,
    KeepsAttackingText = 3430,
};
constexpr int HintUses = 10, KeepAttackingHintUses = 3;
constexpr int FlashTicks = 30;

void ShowTime(int text, int64_t ticks) {
    if (ticks <= 0) return;
    std::string& line = CursorTooltip.line1;
    line += (line.empty() ? "" : "   ") + FormatText(GetUIString(text), FormatTicksAsTime(ticks, true));
    CursorTooltip.color1 = PaletteCold;  // red is for refusals
}

void ShowWarning(int text) {
    CursorTooltip.line2 = GetUIString(text);
    CursorTooltip.color2 = PaletteWarning;
}

int Refuse(int text) {
    ShowWarning(text);
    return CursorDisabled;
}

int Uses(UsageCounter counter) { return UsageCounters[static_cast<int>(counter)]; }

// What the unit that is launched can do at its destination.
int DescribeLaunch(const Unit& host, const UnitOrder& order, const Route& route) {
    const Unit& subject = *order.subject;
    const Unit* target = order.target;
    ShowTime(FlightTimeText, EstimateFlightTicks(host, subject, route));
    ShowTime(ArrivalText, EstimateRouteTicks(host, subject, route));
    const bool lands = subject.Type->UnitClass == GroundClass;
    if (lands &&
        (route.steps.empty() || !CanEnterTerritoryAt(subject, order.point.mapX, order.point.mapY, *subject.Type)))
        return Refuse(ImpossibleText);

    const bool attacks = target && target->Owner >= 0 && target->Owner < PlayerCount &&
                         IsNotAlliedWith(host.Owner, target->Owner) && CanAttackUnit(subject, *target, false);
    const float reach = attacks ? std::max(0.0f, EvaluateWeaponRange(subject, target, OwnWeapons)) : 0;
    if (GetFullRange(subject) > 0 && DistanceKmToLocation(host, order.point) > subject.RangeLeft + reach)
        return Refuse(BeyondFuelText);
    if (CannotReturnFrom(subject, order.point)) ShowWarning(NoReturnText);
    if (!attacks) return target && target != &host && CanHostUnit(*target, subject) ? CursorReturn : CursorLaunch;

    if (IsFlyingClass(subject.Type->UnitClass) && IsCtrlDown())
        CursorTooltip.line3 = GetUIString(KeepsAttackingText);
    else if (IsFlyingClass(subject.Type->UnitClass) &&
             Uses(UsageCounter::CtrlForContinousAttack) < KeepAttackingHintUses)
        CursorTooltip.line3 = GetUIString(KeepAttackingHintText);
    return CursorTarget;
}

// Times and warnings are told of a single unit only.
int DescribePreview(const OrderPreview& preview, bool several) {
    const Unit& unit = *preview.unit;
    const UnitOrder& order = preview.orders.back();
    switch (order.kind) {
        case otGoto:
        case otPatrolPoint:
            if (several) return CursorSelectPath;
            ShowTime(ArrivalText, GetTicksToCover(unit, preview.route.total));
            if (order.kind == otGoto && CannotReturnFrom(unit, order.point)) ShowWarning(NoReturnText);
            return order.target ? CursorReturn : CursorSelectPath;
        case otAttack:
            if (several) return CursorTarget;
            ShowTime(FlightTimeText, TimeToTicks(EstimateOrderTime(unit, order)));
            if (CannotReturnFrom(unit, order.point)) ShowWarning(NoReturnText);
            return CursorTarget;
        case otFollow:
            return CursorFollow;
        case otLaunchAircraft:
            return several ? CursorLaunch : DescribeLaunch(unit, order, preview.route);
        case otStateUp:
            return CursorSurface;
        case otStateDown:
            return CursorSubmerge;
        case otDisassemble:
            ShowTime(ArrivalText, TimeToTicks(order.compl_));
            return CursorDisassemble;
        case otBoard:
            ShowTime(ArrivalText, EstimateRendezvousTicks(unit, *order.target, preview.route));
            return CursorReturn;
    }
    return CursorStandard;
}

int DescribeHovered() {
    const Unit *hovered = GetLiveHoveredHudUnit(), *selected = GetSelectedUnit();
    if (!hovered) {
        UpdateTargetHintText(nullptr);
        return selected && IsAnyHudToolOpen(GetHudPanelToggles()) ? CursorDisabled : CursorStandard;
    }
    if (hovered->City && hovered->City->Marker.Hovered) return CursorSelect;
    const bool foreign = LocalPlayer < 0 || hovered->Owner < 0 || hovered->Owner >= PlayerCount ||
                         IsNotAlliedWith(LocalPlayer, hovered->Owner);
    if (selected && !selected->City && foreign) {
        UpdateTargetHintText(hovered);
        return CursorDisabled;
    }
    return hovered->City || IsUnitOwnedByLocalPlayer(*hovered) ? CursorSelect : CursorStandard;
}

// Until the player has used them some times, orders that take a left click say so.
void FlashClickHint(int cursor) {
    const UsageCounter counter = cursor == CursorTarget   ? UsageCounter::LeftClickToAttack
                                 : cursor == CursorFollow ? UsageCounter::LeftClickToFollow
                                                          : UsageCounter::LeftClickToLaunch;
    const bool takesClick = cursor == CursorTarget || cursor == CursorFollow || cursor == CursorLaunch;
    if (!takesClick || Uses(counter) >= HintUses || !CursorTooltip.line2.empty()) return;
    CursorTooltip.line2 = GetUIString(ClickHintText);
    CursorTooltip.color2 = UITick / FlashTicks % 2 ? PaletteHovered : PaletteDim;
}

void ChooseCursor() {
    const std::list<OrderPreview>& previews = GetOrderPreviews();
    const int cursor = previews.empty() ? DescribeHovered() : DescribePreview(previews.back(), previews.size() > 1);
    SetMouseCursor(cursor);
    FlashClickHint(cursor);
}

void DrawSelectionBox(ScreenPoint from, ScreenPoint to) {
    const auto left = float(from.x), top = float(from.y), right = float(to.x), bottom = float(to.y);
    BatchFilledRect(left, top, right, bottom, ScaledColor(PaletteCold, 0.1f));
    BatchRectOutline(left, top, right, bottom, PaletteHovered, std::max(1.0f, 2 * UIScale.x));
    FlushSpriteBatch();
}

// 0 when the weapons aboard could be used.
int FindLackOfWeapons(const Unit& unit, const Unit& target) {
    int lack = NoWeaponText;
    for (const MissileLoadEntry& entry : unit.Missiles) {
        if (!IsLoadedMissileUsable(entry, unit.Owner) || !IsMissileTypeAvailable(*entry.type, unit.Owner)) continue;
        if (!CanBeUsedAgainstType(*entry.type, target.Type)) continue;
        if (entry.Count > 0) return 0;
        lack = NoAmmunitionText;
    }
    for (const HostedEntry& guest : unit.Hosted) {
        const int ofGuest = FindLackOfWeapons(*guest.unit, target);
        if (ofGuest == 0) return 0;
        if (ofGuest == NoAmmunitionText) lack = ofGuest;
    }
    return lack;
}

}  // namespace

void UpdateTargetHintText(const Unit* hovered) {
    const Unit* unit = GetSelectedUnit();
    if (!unit) return;
    int text = 0;
    if (!hovered) {
        if (GetArmedCommand(GetHudPanelToggles()) == MoveButton) text = ImpossibleText;
    } else if (!(text = FindLackOfWeapons(*unit, *hovered))) {
        if (!FindStrikeCapableType(*unit, hovered, hovered->Position, {}))
            text = OutOfRangeText;
        else if (!FindStrikeCapableType(*unit, hovered, hovered->Position, {.checkMinRange = true}))
            text = TooCloseText;
    }
    if (text) CursorTooltip.line1 = GetUIString(text);
}

void DrawCursorAndFrameEnd(bool pointerOnHud) {
    if (ScreenPoint from, to; GetSelectionBox(from, to)) {
        DrawSelectionBox(from, to);
    } else if (!pointerOnHud) {
        ChooseCursor();
    }
    AdvanceCursorAnimation();
    const std::vector<Unit*>& companions = GetPlacementUnitList();
    if (const Unit* ghost = GetPlacementUnit(); ghost && !IsDiplomacyPanelUnderMouse())
        DrawPlacementCursor(*ghost, companions.data(), static_cast<int>(companions.size()), GetPlacementCursorShape());
    else
        DrawCursorAndOverlays();
    FlushAllTextLayers();
    PresentFrame();
}
