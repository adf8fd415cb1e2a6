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
#include "rules/explosions/explosion_type.h"
#include "rules/missiles/targeting.h"
#include "rules/missiles/values.h"
#include "rules/units/hosting.h"
#include "rules/units/unit_type.h"
#include "session/game_speed_table.h"
#include "session/view/click_comments.h"
#include "session/view/order_input.h"
#include "session/view/placement_cursor.h"
#include "session/view/refusals.h"
#include "session/view/view_input.h"
#include "state/map/city.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/player_kind.h"
#include "state/relations.h"
#include "state/units/unit.h"
#include "ui/cursors.h"
#include "ui/event_pump.h"
#include "ui/input.h"
#include "units/combat/firing.h"
#include "units/combat/weapon_choice.h"
#include "units/damage/city_strikes.h"
#include "units/hosting/hosting.h"
#include "units/movement/reach.h"
#include "units/orders/new_orders.h"
#include "units/placement.h"
#include "units/sieges/siege.h"
#include "units/tick/step_tools.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"
#include "warplan/gathering.h"

namespace {

enum {
    ArrivalText = 2024,
    FlightTimeText = 2025,
    OverLandText = 4795,
    NoReturnText = 2028,
    ClickHintText = 2844,
    KeepAttackingHintText = 3429,
    KeepsAttackingText = 3430,
    MeansWarText = 3515,
    OnTheWayText = 3516,
    HoldsFireText = 3526,
    StillOrdersText = 3527,
    TakeCityText = 3729,
    NeedsWarText = 3736,
    RelocationText = 3742,
    AircraftOutText = 3745,
    LandTroopsText = 3746,
    TurnsBackText = 3810,
    HitsOwnText = 3814,
    HitsPartnerText = 3815,
    HitMeansWarText = 3830,
    SendsOneMoreText = 4852,
    OnlyOneGoesText = 4860,
    RelocatedText = 4861,
    NuclearTooText = 4862,
    MovesInsteadText = 4951,
};
constexpr int HintUses = 10, KeepAttackingHintUses = 3;
constexpr int FlashTicks = 30;

void ShowTime(int text, int64_t ticks) {
    constexpr int64_t second = 60;
    if (ticks < second) return;
    std::string& line = CursorTooltip.line1;
    line += (line.empty() ? "" : "   ") + FormatText(GetUIString(text), FormatWait(ticks, true));
    CursorTooltip.color1 = PaletteCold;  // red is for refusals
}

// The first one stays: what costs the player most is asked first.
void ShowWarning(std::string_view text, const Color& color = PaletteWarning) {
    if (!CursorTooltip.line2.empty() || text.empty()) return;
    CursorTooltip.line2 = text;
    CursorTooltip.color2 = color;
}

int Refuse(std::string_view reason) {
    ShowRefusal(reason);
    return CursorDisabled;
}

// Whose troops besiege the city and would be hit with it; -1 for nobody's.
int FindBesiegingPartner(const Unit* target) {
    if (!target || !target->City) return -1;
    for (const UnitRefNode& besieger : target->PotentialBlockers) {
        const int owner = besieger.unit ? besieger.unit->Owner : -1;
        if (owner >= 0 && IsAlliedWith(LocalPlayer, owner) && !IsPermanentAllyOf(LocalPlayer, owner)) return owner;
    }
    return -1;
}

struct Blast {
    const MissileType* weapon = nullptr;
    GlobePoint place;
    float km = 0;
};

// Guided weapons turn to the target; the others fall on a city where the click was, or near there.
void ConsiderBlasts(const Unit& armed, const UnitOrder& order, Blast& widest) {
    const Unit* target = order.target;
    const GlobePoint& place = target ? GetKnownPlace(*target) : order.point;
    const float distance = std::max(DistanceKmToLocation(armed, place), GetMinAttackDistance(armed, target));
    for (const MissileLoadEntry& entry : armed.Missiles) {
        const MissileType& weapon = *entry.type;
        if (distance < GetValueAgainstTarget(weapon, MinRangeProperty, armed, target, false)) continue;
        if (entry.Count <= 0 || !IsMissileTypeAllowed(weapon) || !IsLoadedMissileUsable(entry, LocalPlayer)) continue;
        const bool hurtsNobody = HasExplosionKinds(weapon, 1 << ExplosionEMP);
        if (hurtsNobody || !CanBeUsedAgainstType(weapon, target ? target->Type : nullptr)) continue;
        const float km = GetBlastRange(weapon, armed) + GetProjectedValue(weapon, PrecisionProperty, &armed);
        const bool isGuided = target && !(target->City && weapon.Ballistic);
        if (km > widest.km) widest = {&weapon, isGuided ? place : order.point, km};
    }
}

const Unit* FindOwnCityStruck(const Blast& blast) {
    for (const auto& city : CurrentMap->Cities) {
        const Unit* people = city->CityUnit.reference;
        if (city->Owner != LocalPlayer || !people || !CanAffectUnit(*blast.weapon, people)) continue;
        const float radius = GetCityRadius(GetPopulationScale(city->Population.reference));
        if (city->GetRangeDistanceTo(blast.place) <= blast.km + radius) return people;
    }
    return nullptr;
}

// With what is attacked where it stands. Who is under way may be elsewhere by then.
const Unit* FindOwnUnitStruck() {
    Blast widest;
    for (const OrderPreview& preview : GetOrderPreviews()) {
        const UnitOrder& order = preview.orders.back();
        if (order.kind != otAttack && !IsStrike(preview)) continue;
        if (order.target && IsUnderway(*order.target)) continue;
        const Unit& attacker = order.subject ? *order.subject : *preview.unit;
        ConsiderBlasts(attacker, order, widest);
        for (const HostedEntry& guest : attacker.Hosted)
            if (!CanCarryType(*attacker.Type, *guest.unit->Type)) ConsiderBlasts(*guest.unit, order, widest);
    }
    if (!widest.weapon) return nullptr;
    std::vector<const Unit*> struck = ListSurfaceUnitsNear(widest.place, LocalPlayer, widest.km);
    std::erase_if(struck, [&](const Unit* unit) { return !CanAffectUnit(*widest.weapon, unit); });
    return struck.empty() ? FindOwnCityStruck(widest) : struck.front();
}

// Of several, one whose hits tell whose it is.
bool IsAnyoneKnownByHits(OrderKind kind) {
    return std::ranges::any_of(GetOrderPreviews(), [&](const OrderPreview& preview) {
        const UnitOrder& order = preview.orders.back();
        const Unit& attacker = order.subject ? *order.subject : *preview.unit;
        return order.kind == kind && !attacker.Type->DoesNotTriggerWarOnAttack;
    });
}

// No war follows when an aircraft is shot down far from its own land and ours.
bool MayBeShotDown(const Unit& target) {
    if (target.Type->UnitClass != AirborneClass || target.Type->AttackIfDestroyed) return false;
    const GlobePoint& place = GetSeenPosition(target, LocalPlayer);
    const int landlord = GetTerritoryOwnerAt(place.mapX, place.mapY);
    return landlord != target.Owner && landlord != LocalPlayer;
}

// The left button shells a city or a base; who wants to have it uses the other one. Empty without troops for that.
std::string ExplainTaking(const Unit* target) {
    const Unit* first = GetSelectedUnit();
    auto besieges = [](const Unit* unit) { return Besieges(*unit); };
    if (!target || !first || !(besieges(first) || std::ranges::any_of(GetSelectedUnitList(), besieges))) return "";
    const Taking taking = FindTaking(LocalPlayer, *target);
    if (taking == Taking::NeedsWar)
        return FormatText(GetUIString(NeedsWarText), PlayerTable[target->Owner].ResolvedName);
    return taking == Taking::Free && !IsTakenBySideOf(*target, LocalPlayer) ? GetUIString(TakeCityText) : "";
}

// A place is attacked whoever stands there.
void WarnOfFriend(const Unit* hovered) {
    if (!hovered || !IsPlayer(hovered->Owner) || IsNotAlliedWith(LocalPlayer, hovered->Owner)) return;
    const int text = IsUnitOwnedByLocalPlayer(*hovered) ? HitsOwnText : HitsPartnerText;
    ShowWarning(FormatText(GetUIString(text), GetDisplayName(*hovered)));
}

// On a nation at peace it begins a war. At a place it depends on who is there.
void WarnOfAttack(const UnitOrder& order) {
    const Unit* target = order.target ? order.target : GetLiveHoveredHudUnit();
    auto warn = [](int text, int player) {
        ShowWarning(FormatText(GetUIString(text), PlayerTable[player].ResolvedName));
    };
    const int landlord = order.target ? -1 : GetStruckPlayer(order);
    const bool isPartner = IsPlayer(landlord) && landlord != LocalPlayer && IsAlliedWith(LocalPlayer, landlord) &&
                           !IsPermanentAllyOf(LocalPlayer, landlord);
    const bool mayMeanWar = IsAnyoneKnownByHits(order.kind);
    const std::string harmless = ExplainHarmlessAttack(GetOrderPreviews());
    if (mayMeanWar && BeginsWar(target))
        warn(harmless.empty() && !MayBeShotDown(*target) ? MeansWarText : HitMeansWarText, target->Owner);
    else if (mayMeanWar && (BeginsWarWith(landlord) || isPartner))
        warn(HitMeansWarText, landlord);
    if (const int partner = FindBesiegingPartner(target); mayMeanWar && partner >= 0) warn(HitMeansWarText, partner);
    const std::string taking = ExplainTaking(order.target);
    if (!harmless.empty()) ShowWarning(taking.empty() ? harmless : taking);
    if (const Unit* own = FindOwnUnitStruck()) ShowWarning(FormatText(GetUIString(HitsOwnText), GetDisplayName(*own)));
    WarnOfFriend(GetLiveHoveredHudUnit());
    ShowWarning(taking);
    ShowWarning(FormatPeaceCountdownText());  // till then it waits
}

// A base or a carrier sends whoever is armed against the unit, until that is destroyed.
bool SendsNuclearWeapons(const OrderPreview& preview) {
    const UnitOrder& attack = preview.orders.back();
    const Unit* target = attack.target;
    return target && !target->City && std::ranges::any_of(preview.unit->Hosted, [&](const HostedEntry& hosted) {
               const Unit& guest = *hosted.unit;
               return IsFlyingClass(guest.Type->UnitClass) && !HasConventionalWeaponAgainst(guest, *target) &&
                      FindStrikeCapableType(guest, target, attack.point, {.includeHosted = false}) &&
                      !AreWeaponsBanned(guest, guest.Missiles, target);
           });
}

bool HoldsFire(const OrderPreview& preview) {
    return AreWeaponsBanned(*preview.unit, preview.unit->Missiles, preview.orders.back().target);
}

int Uses(UsageCounter counter) { return UsageCounters[static_cast<int>(counter)]; }

void WarnOfNoReturn() { ShowWarning(ExplainLackOfFuel(GetOrderPreviews())); }
void WarnOfFullHost() { ShowWarning(ExplainFullHost(GetOrderPreviews())); }

// What the unit that is launched can do at its destination.
int DescribeLaunch(const OrderPreview& preview) {
    const Unit& host = *preview.unit;
    const UnitOrder& order = preview.orders.back();
    const Unit& subject = *order.subject;
    const Unit* target = order.target;
    const bool drives = subject.Type->UnitClass == GroundClass;
    ShowTime(drives ? OverLandText : FlightTimeText, EstimateFlightTicks(host, subject, preview.route));
    ShowTime(ArrivalText, EstimateRouteTicks(host, subject, preview.route));
    const bool attacks = IsStrike(preview);
    if (attacks) WarnOfAttack(order);
    WarnOfFullHost();
    WarnOfNoReturn();
    if (attacks && AreWeaponsBanned(subject, subject.Missiles, target)) ShowWarning(GetUIString(HoldsFireText));
    ShowWarning(ExplainClosedLand(preview.orders));
    const bool carriesTroops = std::ranges::any_of(
        subject.Hosted, [](const HostedEntry& hosted) { return hosted.unit->Type->UnitClass == GroundClass; });
    if (carriesTroops && !order.opt.nested) CursorTooltip.hint = GetUIString(LandTroopsText);
    if (!attacks) return target && target != &host && CanHostUnit(*target, subject) ? CursorReturn : CursorLaunch;

    // Nobody follows where he couldn't come back from.
    const bool othersFollow = FindStrikeCapableType(subject, target, order.point, {});
    if (IsFlyingClass(subject.Type->UnitClass) && IsCtrlDown())
        CursorTooltip.hint = GetUIString(othersFollow ? KeepsAttackingText : OnlyOneGoesText);
    else if (IsFlyingClass(subject.Type->UnitClass) && othersFollow &&
             Uses(UsageCounter::CtrlForContinousAttack) < KeepAttackingHintUses)
        CursorTooltip.hint = GetUIString(KeepAttackingHintText);
    return CursorTarget;
}

// Each sends one of the same type.
int DescribeLaunches() {
    const std::list<OrderPreview>& previews = GetOrderPreviews();
    const auto strike = std::ranges::find_if(previews, IsStrike);
    if (strike != previews.end()) WarnOfAttack(strike->orders.back());
    WarnOfFullHost();
    WarnOfNoReturn();
    return CursorLaunch;
}

// With Shift, whoever stands to fire is sent to the enemy instead.
void WarnOfMoveInsteadOfAttack() {
    const Unit* foe = GetLiveHoveredHudUnit();
    if (!IsShiftDown() || IsAnyHudToolOpen(GetHudPanelToggles()) || !foe || !IsPlayer(foe->Owner)) return;
    if (!IsNotAlliedWith(LocalPlayer, foe->Owner)) return;
    const std::list<OrderPreview>& previews = GetOrderPreviews();
    const auto mover = std::ranges::find_if(previews, [&](const OrderPreview& preview) {
        return preview.orders.back().kind == otGoto && CanAttackUnit(*preview.unit, *foe, true);
    });
    if (mover != previews.end()) ShowWarning(FormatText(GetUIString(MovesInsteadText), GetDisplayName(*mover->unit)));
}

void WarnOfRelocations() {
    const std::list<OrderPreview>& previews = GetOrderPreviews();
    const std::string names = previews.size() > 1 ? ListRelocated(previews) : "";
    if (!names.empty()) ShowWarning(FormatText(GetUIString(RelocatedText), names));
}

// With Shift the way begins where an earlier order leads.
int64_t EstimateTicksToStart(const OrderPreview& preview) {
    const Unit& unit = *preview.unit;
    const GlobePoint& start = preview.route.start;
    if (ArePointsNearlyEqual(start, unit.Position)) return 0;
    const OrderList& orders = GetLatestOrders(unit);
    const std::vector<int64_t> times = EstimateOrderTimes(unit, orders);
    int64_t ticks = 0;
    for (auto done = times.begin(); const UnitOrder& order : orders) {
        if (ArePointsNearlyEqual(order.point, start)) ticks = *done;
        ++done;
    }
    return ticks;
}

// Times are told of a single unit only.
int DescribePreview(const OrderPreview& preview, bool several) {
    const Unit& unit = *preview.unit;
    const UnitOrder& order = preview.orders.back();
    switch (order.kind) {
        case otGoto:
        case otPatrolPoint:
            WarnOfFullHost();
            if (several) return CursorSelectPath;
            if (TurnsBackOnTheWay(preview))
                ShowWarning(GetUIString(TurnsBackText));
            else
                ShowTime(ArrivalText, EstimateTicksToStart(preview) + GetTicksToCover(unit, preview.route.total));
            if (order.kind == otGoto && !unit.Type->AutoReturn && CannotReturn(preview))
                ShowWarning(GetUIString(NoReturnText));
            ShowWarning(ExplainClosedGoal(unit, order.point));
            return order.target ? CursorReturn : CursorSelectPath;
        case otAttack:
            WarnOfAttack(order);
            WarnOfNoReturn();
            if (std::ranges::any_of(GetOrderPreviews(), SendsNuclearWeapons)) ShowWarning(GetUIString(NuclearTooText));
            if (std::ranges::all_of(GetOrderPreviews(), HoldsFire))
                ShowWarning(GetUIString(HoldsFireText));
            else if (!several)
                ShowTime(FlightTimeText, TimeToTicks(preview.attackTime));
            return CursorTarget;
        case otFollow:
            return CursorFollow;
        case otLaunchAircraft:
            return several ? DescribeLaunches() : DescribeLaunch(preview);
        case otStateUp:
            return CursorSurface;
        case otStateDown:
            return CursorSubmerge;
        case otDisassemble:
            ShowTime(ArrivalText, EstimateTicksToStart(preview) + TimeToTicks(order.compl_));
            CursorTooltip.hint = GetUIString(RelocationText);
            if (!unit.LaunchedHosted.empty()) ShowWarning(GetUIString(AircraftOutText));
            return CursorDisassemble;
        case otBoard:
            ShowTime(ArrivalText, order.opt.unitTravels ? EstimateRendezvousTicks(*order.target, unit, preview.route)
                                                        : EstimateRendezvousTicks(unit, *order.target, preview.route));
            return CursorReturn;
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
    return int(std::ranges::count_if(unit.LaunchedHosted, [&](const UnitRefNode& away) {
        const UnitOrder* attack = away.unit ? FindOrderOfKind(std::as_const(*away.unit), otAttack) : nullptr;
        return attack && attack->target == &target;
    }));
}

bool IsAlreadyOrdered(const OrderPreview& preview) {
    const UnitOrder& wanted = preview.orders.back();
    constexpr float samePlace = 20 * RadiansPerKm;
    if (wanted.target && CountAttackersOnTheWay(*preview.unit, *wanted.target) > 0) return true;
    return std::ranges::any_of(preview.unit->CurrentOrder, [&](const UnitOrder& order) {
        return order.kind == wanted.kind && order.target == wanted.target &&
               (order.target || AngularDistance(order.point.vector, wanted.point.vector) < samePlace);
    });
}

int DescribeHovered() {
    const Unit *hovered = GetLiveHoveredHudUnit(), *selected = GetSelectedUnit();
    if (selected && IsAnyHudToolOpen(GetHudPanelToggles())) return Refuse(ExplainNoPreview());
    if (!hovered) return CursorStandard;
    if (hovered->City && hovered->City->Marker.Hovered) return CursorSelect;
    const bool foreign = LocalPlayer < 0 || hovered->Owner < 0 || hovered->Owner >= PlayerCount ||
                         IsNotAlliedWith(LocalPlayer, hovered->Owner);
    if (selected && !selected->City && foreign) {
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
    if (command < 0 || !toggles.open[command]) return;
    if (hovered && IsUnitOwnedByLocalPlayer(*hovered) && GetMouseCursor() == CursorDisabled)
        return ShowRefusal(GetUIString(StillOrdersText));
    const std::list<OrderPreview>& previews = GetOrderPreviews();
    const bool sendsMore = !previews.empty() && previews.back().orders.back().kind == otLaunchAircraft &&
                           (!selected->LaunchedHosted.empty() || HasOrderOfKind(*selected, otLaunchAircraft));
    if (sendsMore) ShowWarning(GetUIString(SendsOneMoreText), PaletteHovered);
}

// Until the player has used them some times, orders that take a left click say so.
void FlashClickHint(int cursor) {
    const UsageCounter counter = cursor == CursorTarget   ? UsageCounter::LeftClickToAttack
                                 : cursor == CursorFollow ? UsageCounter::LeftClickToFollow
                                                          : UsageCounter::LeftClickToLaunch;
    const bool takesClick = cursor == CursorTarget || cursor == CursorFollow || cursor == CursorLaunch;
    if (takesClick && Uses(counter) < HintUses)
        ShowWarning(GetUIString(ClickHintText), UITick / FlashTicks % 2 ? PaletteHovered : PaletteDim);
}

void DrawSelectionBox(ScreenPoint from, ScreenPoint to) {
    const auto left = float(from.x), top = float(from.y), right = float(to.x), bottom = float(to.y);
    BatchFilledRect(left, top, right, bottom, ScaledColor(PaletteCold, 0.1f));
    BatchRectOutline(left, top, right, bottom, PaletteHovered, std::max(1.0f, 2 * UIScale.x));
    FlushSpriteBatch();
}

}  // namespace

void UpdateTargetHintText(const Unit& hovered) {
    const Unit* unit = GetSelectedUnit();
    if (!unit || !IsUnitOwnedByLocalPlayer(*unit)) return;
    if (const std::string taking = ExplainTaking(&hovered); !taking.empty())
        CursorTooltip.line2 = taking;
    else if (const int attackers = CountAttackersOnTheWay(*unit, hovered))
        CursorTooltip.line2 = FormatText(GetUIString(OnTheWayText), attackers);
    else if (const std::string reason = ExplainNoPreview(); !reason.empty())
        ShowRefusal(reason);
}

void ChooseCursor() {
    const std::list<OrderPreview>& previews = GetOrderPreviews();
    const std::string refusal = previews.empty() ? "" : ExplainNoPreview();
    const int cursor = previews.empty()   ? DescribeHovered()
                       : !refusal.empty() ? Refuse(refusal)
                                          : DescribePreview(previews.back(), previews.size() > 1);
    SetMouseCursor(cursor);
    WarnOfMoveInsteadOfAttack();
    WarnOfRelocations();
    TellOfChosenButton();
    if (previews.empty() || !IsAlreadyOrdered(previews.back())) FlashClickHint(cursor);
}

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
