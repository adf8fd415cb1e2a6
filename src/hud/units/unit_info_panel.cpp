// The two panels about a unit: the large one of the selected unit, and the small one over a nameplate.
#include <algorithm>
#include <cmath>
#include <mutex>

#include "core/text/language.h"
#include "core/text/text_format.h"
#include "core/text/tick_text.h"
#include "core/threads/world_slot.h"
#include "graph/fonts.h"
#include "graph/sprite.h"
#include "hud/units/info_panel_rows.h"
#include "render/unit_display.h"
#include "rules/explosions/explosion_type.h"
#include "rules/missiles/missile_type.h"
#include "rules/units/availability.h"
#include "rules/units/unit_type.h"
#include "rules/units/values.h"
#include "rules/weapons/weapon_config.h"
#include "session/game_speed_table.h"
#include "session/view/refusals.h"
#include "state/relations.h"
#include "state/technology.h"
#include "state/units/range_rings.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "ui/texts.h"
#include "units/combat/firing.h"
#include "units/combat/weapon_choice.h"
#include "units/hosting/supply.h"
#include "units/orders/forms.h"
#include "units/orders/new_orders.h"
#include "units/sieges/siege.h"
#include "units/unit_queries.h"

using namespace hudkit;

namespace {

enum {
    SatelliteRangeText = 2011,
    AttacksUnderWayText = 2093,
    ShowRangeText = 2360,
    AttackSatellitesText = 2411,
    UnitInfoLoadingText = 2606,
    SubmergedRangesText = 2609,
    NoWarheadsText = 2808,
    NoBombersText = 2809,
    AutoEngageText = 2832,
    FollowCarrierText = 2836,
    ResupplyRangeText = 2854,
    LastingDamageText = 2871,
    RepairRangeText = 2934,
    TakenInText = 2939,
    FallingText = 2940,
    DeleteHintText = 2941,
    AltitudeText = 2985,
    PatrolText = 3301,
    ReadyInText = 3450,
    StrengthLeftText = 4651,
    RepairedText = 4652,
    WarheadsToBuildText = 3677,
    WarheadsInStockText = 3910,
    WarheadsForThisLoadText = 4790,
    WarheadsOutOfReachText = 4895,
    DefenceToBuildText = 4953,
};
constexpr Color TimerColour = Rgb(255, 255, 0);
// The first counts all lines before the dots, not orders alone; the second counts entries of
// Patrol, shown or not.
constexpr int MaxOrderLines = 5, MaxPatrolBoxes = 7;

constexpr float OneSecond = 60 * TickTime;
std::string FormatGameTime(float time) { return FormatWait(std::lround(time / TickTime), false); }

// ---- The window, with what lies on it ----

void DrawDeleteButton(const InfoPanelBuilder& panel, const Box& window) {
    const Unit& unit = *panel.unit;
    // Once the unit is to destroy itself, the icon pulses in the middle of the window and there is
    // no button, so deleteButton isn't set here.
    if (HasOrderOfKind(unit, otSelfDestruct))
        return PutSprite(panel, Skin(Info_DeleteUnitIcon), FitSprite(Skin(Info_DeleteUnitIcon), window.Scaled(0.5f)),
                         Pulse(180, 0));
    // DrawSelectedUnitPanel sets panelUnit before it draws the rows, and just while the mouse is
    // over the panel; without it the button stays away.
    if (!GetPanelHover().panelUnit || !MayBeDestroyedByOwner(unit)) return;
    Box button = SkinBox(Info_DeleteUnitIcon, 0, window.y, panel.scale);
    button.x = window.Right() - button.width;
    GetPanelHover().deleteButton = button.HasMouse();
    PutSprite(panel, Skin(Info_DeleteUnitIcon), button, button.HasMouse() ? 1 : window.HasMouse() ? 0.5f : 0.25f);
    if (button.HasMouse() && IsHintShown(UsageCounter::DeleteUnitButton))
        WriteHint(button.CentreX(), window.y - Sy(2) - LineHeight(0), DeleteHintText);
}

void DrawStateMarker(const InfoPanelBuilder& panel, const Box& window) {
    const UnitType& type = *panel.unit->Type;
    // For a window 200 wide, side is 50: the icon runs from 5 to 55 and the text starts at 60,
    // clear of it.
    const float side = window.width / 4, bottom = window.y + 0.9f * window.height;
    if (type.StateIcon) {
        const AtlasSprite icon{type.StateIcon};
        const float height = side / GetSpriteAspect(&icon);
        PutSprite(panel, &icon, {window.x + 0.1f * side, bottom - height, side, height});
    }
    if (type.StateStringIDX <= 0) return;
    Write(type.StateIcon ? window.x + 1.2f * side : window.CentreX(), bottom - LineHeight(panel.sizeIndex),
          GetUIString(type.StateStringIDX), panel.sizeIndex, InfoValueColour, type.StateIcon ? Left : Centre,
          TextOutlined);
}

std::string DescribeStrength(const Unit& unit, float full) {
    return FormatText(GetUIString(StrengthLeftText), std::lround(unit.power), std::lround(full));
}

// Research raises the full strength of those that stand already, and they have it only when they are repaired.
void ExplainHealth(const Unit& unit, float full) {
    std::string text = DescribeStrength(unit, full);
    if (unit.Owner == LocalPlayer && unit.power < full && !IsFlyingClass(unit.Type->UnitClass) &&
        unit.Type->AutoRepair > 0)
        text = FormatText(GetUIString(RepairedText), text);
    WriteHint(MouseX() + Sx(16), MouseY() - Sy(36), text, Left);
}

// Gives the bar's height.
float AddHealthBar(InfoPanelBuilder& panel, float width) {
    // The bar follows the window's width freely, but its height stays between half and full size.
    // A window 60 wide and a frame 200 wide give 0.3 across and 0.5 down. The 1.f keeps a frame
    // without width from dividing by zero.
    const float across = width / std::max(SkinWidth(Info_HealthFrame), 1.f), down = std::clamp(across, 0.5f, 1.f);
    const float height = down * SkinHeight(Info_HealthFrame);
    panel.y += height / 2;
    PutSprite(panel, Skin(Info_HealthFrame), {panel.x, panel.y, width, height});

    const float full = GetFullPower(*panel.unit);
    // A full strength of 0 gives an empty bar instead of a division by zero, and strength above
    // the full value still ends at the frame.
    const float health = full > 0 ? std::clamp(panel.unit->power / full, 0.f, 1.f) : 0;
    // Its width starts at zero, so the first step of the loop leaves x at the start of the bar.
    Box piece{panel.x + OffsetX(Info_HealthBarStart) * across, panel.y + OffsetY(Info_HealthBarStart) * down};
    for (int element : {Info_HealthBarStart, Info_HealthBarMiddle, Info_HealthBarEnd}) {
        piece.x += piece.width;
        // Only the middle shrinks, and the end piece moves left to close the bar behind it. A
        // middle 100 wide at a health of 0.456 is rounded to 46 before it is stretched; at 1.5
        // across it takes 69.
        piece.width = across * std::round(SkinWidth(element) * (element == Info_HealthBarMiddle ? health : 1));
        piece.height = down * SkinHeight(element);
        PutSprite(panel, Skin(element), piece);
    }
    if (IsPointerOver(panel, {panel.x, panel.y, width, height})) ExplainHealth(*panel.unit, full);
    panel.y += height;
    return height;
}

// Gives the window's width.
float AddUnitHeader(InfoPanelBuilder& panel) {
    Unit& unit = *panel.unit;
    const Box window = AddUnitWindow(panel, GetImage(unit));
    if (IsPointerOver(panel, window)) GetPanelHover().unitWindow = true;
    // Neither of these two can move panel.y, so leaving them out of the measuring pass doesn't
    // change the size.
    if (panel.drawPass && panel.detail) {
        DrawDeleteButton(panel, window);
        DrawStateMarker(panel, window);
    }
    const float barHeight = AddHealthBar(panel, window.width);
    if (panel.detail && CanChooseLoad(unit) && ListAvailableConfigs(*unit.Type, unit.Owner).size() > 1)
        AddConfigButtons(panel, barHeight / 2);
    return window.width;
}

// Beside the window. A single row would look lost there, so an empty one joins it.
void AddSlotRows(InfoPanelBuilder& panel, float left) {
    const int filled = (panel.weaponCount > 0) + (panel.radarCount > 0) + (panel.storedCount > 0);
    // Empty rows are added while drawing only, so they don't enter the measured height. The rows
    // that have entries are counted first, since with two of them nothing is forced.
    const bool force = panel.drawPass && filled < 2;
    panel.cursorX = left;
    AddWeaponRow(panel, force);
    if (panel.weaponCount > 0 || force) AddGap(panel, 0.25f);
    panel.cursorX = left;
    AddRadarRow(panel, force);
    if (panel.radarCount > 0 || force) AddGap(panel, 0.25f);
    panel.cursorX = left;
    AddStoredMissilesRow(panel);
}

// ---- What happens to it ----

// The time stands at the right edge, and the label is wrapped in front of it.
void AddTimedLine(InfoPanelBuilder& panel, std::string_view label, const std::string& time) {
    const float timeWidth = MeasurePanelText(panel, " " + time) + Sx(16) * panel.scale;
    WidenPanel(panel, panel.cursorX + MeasurePanelText(panel, label) + timeWidth + 1);
    AddWrappedText(panel, label, InfoValueColour, panel.width - timeWidth);
    // The wrapped label has already moved panel.y below itself, so one row up is its last line,
    // where the time goes.
    PutText(panel, panel.x + panel.width - timeWidth, panel.y - GetRowUnit(panel), " " + time, InfoLabelColour);
}

void AddLastingEffects(InfoPanelBuilder& panel) {
    SlimVector<LastingExplosionEffect> effects;
    {
        // The list is copied under its lock, which is let go before any row is built, so drawing
        // doesn't hold up whoever changes the list.
        std::lock_guard hold(panel.unit->AffectedByExplosion.lock);
        effects = panel.unit->AffectedByExplosion.list;
    }
    if (!effects.empty()) AddTextGap(panel);
    for (const LastingExplosionEffect& effect : effects) {
        // An effect without a type, or whose type has a negative StringID, still gets a line with
        // the general text.
        const int text = effect.type && effect.type->StringID >= 0 ? effect.type->StringID : LastingDamageText;
        AddTimedLine(panel, GetUIString(text), FormatGameTime(effect.value));
    }
}

void AddInRangeWarnings(InfoPanelBuilder& panel) {
    const Unit& unit = *panel.unit;
    const float margin = Sx(16) * panel.scale;
    bool first = true;
    for (const TargetingCheck& check : unit.Type->CheckTargeting) {
        if (check.LockMessage != -1) continue;
        for (const MissileLoadEntry& weapon : check.Weapons) {
            const MissileType& missile = *weapon.type;
            if (missile.InRangeStringID < 0 || missile.CheckedIndex < 0) continue;
            // The mask keeps the shift within 32 bits and 1u keeps it unsigned, so bit 31 works
            // too. An index of 3 gives 8.
            const int32_t bit = int32_t(1u << (missile.CheckedIndex & 31));
            if (!((unit.InRangeBitscale | unit.InRangeBitscaleAllies) & bit)) continue;
            const char* text = GetUIString(missile.InRangeStringID);
            if (std::exchange(first, false)) AddTextGap(panel);
            // Asks for about a third of the text's length, so a warning can wrap to some three
            // lines instead of stretching the panel. A text 600 wide asks for 210 and the margin.
            WidenPanel(panel, 0.35f * MeasurePanelText(panel, text) + margin);
            // A bit set in both fields shows red: InRangeBitscale goes before
            // InRangeBitscaleAllies.
            AddWrappedText(panel, text, unit.InRangeBitscale & bit ? PaletteRed : InfoGoodColour, panel.width - margin);
        }
    }
}

// With what lies in stock for it, or else what production can build.
std::string DescribeNoWarheads(const Unit& unit) {
    const MissileList& stock = StateOf(unit.Owner).AvailableMissiles;
    const MissileType* defence = FindSpentDefence(unit);  // there may be others aboard
    std::vector<const MissileType*> types;
    // Without a spent defence the weapons of all configurations pass the first test below. The
    // count keeps a type that several of them share from being named twice.
    for (const WeaponConfig& config : unit.Type->WeaponConfigs)
        for (const MissileLoadEntry& weapon : GetMissilesForUnitType(config, unit.Owner, *unit.Type))
            if ((!defence || weapon.type == defence) && IsProducedWeapon(*weapon.type, unit.Owner) &&
                IsMissileTypeAvailable(*weapon.type, unit.Owner) && std::ranges::count(types, weapon.type) == 0)
                types.push_back(weapon.type);
    auto isInUse = [&](const MissileType* type) {
        // A unit without a configuration in use has no such weapons, so its stock can't end up in
        // forThisLoad.
        return unit.ConfigUsed &&
               std::ranges::count(GetMissilesForUnit(*unit.ConfigUsed, unit), type, &MissileLoadEntry::type) > 0;
    };
    const bool canLoad = CanReachWeaponStockpile(unit);
    std::string forThisLoad, inStock, toBuild;
    for (const MissileType* type : types) {
        const bool isStored = std::ranges::count(stock, type, &MissileLoadEntry::type) > 0;
        // A type goes into one list. In stock, in reach and used by the present configuration
        // means forThisLoad; in stock otherwise means inStock; the rest is toBuild.
        std::string& list = !isStored ? toBuild : canLoad && isInUse(type) ? forThisLoad : inStock;
        list += (list.empty() ? "" : ", ") + NameOf(*type);
    }
    // The first list that isn't empty decides the message and the others go unmentioned: with one
    // type ready for this load and two to build, just the one is named.
    if (!forThisLoad.empty()) return FormatText(GetUIString(WarheadsForThisLoadText), forThisLoad);
    if (!inStock.empty())
        return FormatText(GetUIString(canLoad ? WarheadsInStockText : WarheadsOutOfReachText), inStock);
    if (toBuild.empty()) return GetUIString(NoWarheadsText);
    return FormatText(GetUIString(defence ? DefenceToBuildText : WarheadsToBuildText), toBuild);
}

void AddWeaponStatus(InfoPanelBuilder& panel) {
    auto addNote = [&](std::string_view text, const Color& color) {
        AddGap(panel, 0.25f);
        AddWrappedText(panel, text, color, Sx(512) * panel.scale);
    };
    // The time shown is at least one second, so a delay that is nearly over doesn't read as no
    // time at all.
    if (const float delay = GetLongestActivationDelay(*panel.unit); delay > 0)
        addNote(FormatText(GetUIString(ReadyInText), FormatGameTime(std::max(delay, OneSecond))), TimerColour);
    // An attack that waits for them says so itself.
    if (const std::string grounded = ExplainGroundedAircraft(*panel.unit);
        !grounded.empty() && !HasOrderOfKind(*panel.unit, otAttack))
        addNote(grounded, TimerColour);
    int32_t warningText = -1;
    // The call is given warningText to fill, which is read for Signal_RedWarning alone. At most
    // one red note is added, and other hints add none.
    switch (GetStatusHint(*panel.unit, warningText)) {
        case Signal_NoBombers:
            return addNote(GetUIString(NoBombersText), PaletteRed);
        case Signal_NoWarheads:
            return addNote(DescribeNoWarheads(*panel.unit), PaletteRed);
        case Signal_RedWarning:
            return addNote(GetUIString(warningText), PaletteRed);
    }
}

// ---- What it does ----

std::vector<std::string> DescribeOrders(const Unit& unit) {
    std::vector<std::string> lines;
    if (unit.State & (WaitsForGuests | WaitsForMissiles)) lines.push_back(GetUIString(UnitInfoLoadingText));
    const OrderList& orders = unit.CurrentOrder;
    const std::vector<int64_t> times = EstimateOrderTimes(unit, orders);
    auto ticks = times.begin();
    int64_t waited = 0;  // a wait holds back what stands behind it
    UnitType* typeByThen = unit.Type;
    for (const UnitOrder& order : orders) {
        Color color;
        // Takes one time for each order, and advances before a line can be skipped, so times and
        // orders stay in step. After a wait that ends at 300, an order estimated at 120 is given
        // 300.
        const int64_t done = std::max(*ticks++, waited);
        if (order.kind == otWait) waited = done;
        std::string text = DescribeOrder(order, color, typeByThen, unit, done);
        if (text.empty()) continue;
        // The loading line and the line from ExplainWait count too. Both come no later than the
        // first order, so the size can't jump past five and the test for equality is enough. The
        // dots stand in a sixth line, when there is another text to show.
        if (lines.size() == MaxOrderLines) {
            lines.push_back("...");
            break;
        }
        lines.push_back(std::move(text));
        if (&order != &orders.front()) continue;
        if (std::string wait = ExplainWait(unit); !wait.empty()) lines.push_back(std::move(wait));
    }
    return lines;
}

void AddSeparator(InfoPanelBuilder& panel, float gapBefore) {
    AddGap(panel, gapBefore);
    PutSprite(panel, Skin(Main2_SeparatorLine),
              {panel.x, panel.y, panel.width, SkinHeight(Main2_SeparatorLine) * panel.scale});
    AddGap(panel, 0.5f);
}

void AddOrderList(InfoPanelBuilder& panel, bool separated) {
    const std::vector<std::string> lines = DescribeOrders(*panel.unit);
    if (lines.empty()) return;
    AddGap(panel, 0.25f);
    if (separated) AddSeparator(panel, 0.3f);
    Box arrow = SkinBox(Main2_CurrentOrderArrow, panel.x, panel.y, panel.scale);
    // The arrow is centred on the first row, and the lines start at one and a half of its widths.
    arrow.y += (GetRowUnit(panel) - arrow.height) / 2;
    PutSprite(panel, Skin(Main2_CurrentOrderArrow), arrow);
    panel.cursorX = 1.5f * arrow.width;
    for (const std::string& line : lines) AddTextLine(panel, line, InfoValueColour);
    panel.cursorX = 0;
    if (separated) AddSeparator(panel, 0.5f);
}

void AddDefconLine(InfoPanelBuilder& panel) {
    const int level = GetCurrentWorld()->players[panel.unit->Owner].DEFCONLevel;
    // A level outside the table gets no line at all. The owner served as an index just before, so
    // it must be a valid player.
    if (level < 0 || level >= std::ssize(Technologies.defcon)) return;
    AddGap(panel, 0.75f);
    AddTextLine(panel, Technologies.defcon[level]->localizedName, InfoValueColour, 2);
}

void AddMotionLine(InfoPanelBuilder& panel) {
    const Unit& unit = *panel.unit;
    AddGap(panel, 0.1f);
    const float top = panel.y;
    // The pairs share one row: each goes back to the top and starts a scaled gap behind the one
    // before. Without any pair panel.y stays at the top.
    auto addPair = [&](int label, float value) {
        panel.y = top;
        panel.cursorX = AddNumberLine(panel, label, value) + Sx(32) * panel.scale;
    };
    const float speed = GetSpeedForUnit(*unit.Type, unit) / GlobalSpeedModifier;
    const bool showsRange = unit.Type->Range > 0 && unit.Owner == LocalPlayer;
    // Rounded before the test, so a value that would read as 0 is left out: 0.4 is not shown, 0.5
    // is.
    if (std::lround(unit.Position.height) > 0) addPair(AltitudeText, unit.Position.height);
    if (std::lround(speed) > 0) addPair(SpeedText, speed);
    if (showsRange) addPair(RangeText, unit.RangeLeft);
    panel.cursorX = 0;
    if (!showsRange) return;
    AddGap(panel, -0.25f);
    // The row tells whether the mouse is over it. Here that is only noted in the hover; the
    // setting itself isn't changed while drawing.
    if (AddCheckboxRow(panel, GetUIString(ShowRangeText), unit.DrawFlightRange)) {
        GetPanelHover().showRange = true;
        ShowShiftHint(UsageCounter::ShiftToMassShowRange);
    }
}

// ---- What the player may set ----

void AddPatrolCheckboxes(InfoPanelBuilder& panel) {
    const UnitTypeCountList& patrols = panel.unit->Type->Patrol;
    // i is both the place in Patrol and the bit in RequestedPatrolBitscale, so skipped types must
    // still count. A value of 5 ticks the boxes of entries 0 and 2.
    for (int i = 0; i < std::min(int(patrols.size()), MaxPatrolBoxes); i++) {
        if (!IsAvailableToPlayer(*patrols[i].type, LocalPlayer)) continue;
        const std::string caption = FormatText("%s %s", GetUIString(PatrolText), NameOf(*patrols[i].type));
        if (!AddCheckboxRow(panel, caption, panel.unit->RequestedPatrolBitscale >> i & 1)) continue;
        GetPanelHover().patrol = i;
        ShowShiftHint(UsageCounter::ShiftToMassPatrol);
    }
}

void AddOptionCheckbox(InfoPanelBuilder& panel, int text, UnitAutoFlag flag) {
    if (!AddCheckboxRow(panel, GetUIString(text), panel.unit->RequestedAutoFlags & flag)) return;
    GetPanelHover().option = flag;
    ShowShiftHint(UsageCounter::ShiftToMassAutoAttackSat);
}

void AddOptionCheckboxes(InfoPanelBuilder& panel) {
    const Unit& unit = *panel.unit;
    const UnitType& type = *unit.Type;
    if (FindArmedTypeAgainstClass(unit, SatelliteClass, true))
        AddOptionCheckbox(panel, AttackSatellitesText, AutoAttackSatellites);
    if (type.CanPatrolPoint && unit.Host && MovesByItself(*unit.Host->Type))
        AddOptionCheckbox(panel, FollowCarrierText, PatrolFollowsCarrier);
    // One slot doesn't count when the type has a CarrySlot, so a type with that slot alone gets no
    // box.
    if (type.HostingSlotCount > (type.CarrySlot >= 0 ? 1 : 0)) AddOptionCheckbox(panel, AutoEngageText, AutoEngage);

    // The box also stays while the ranges are switched on, so they can be switched off when the
    // unit has no such missile any more.
    const bool mustSurface = unit.DrawSubmergedRangesEnabled || HasNonSubwaterLaunchMissile(unit);
    if (type.UnitClass == SubwaterClass && mustSurface &&
        AddCheckboxRow(panel, GetUIString(SubmergedRangesText), unit.DrawSubmergedRangesEnabled)) {
        GetPanelHover().submergedRanges = true;
        ShowShiftHint(UsageCounter::ShiftToMassSubmergedRanges);
    }
}

void AddSatelliteCheckboxes(InfoPanelBuilder& panel) {
    if (!panel.unit->RangeDisplays) return;
    for (const RangeRing& ring : panel.unit->RangeDisplays->rings[SatelliteRings]) {
        if (!ring.radar || !IsRadarListed(*ring.radar, panel.unit->Owner)) continue;
        const std::string caption = FormatText("%s - %s", GetUIString(SatelliteRangeText), NameOf(*ring.radar));
        if (!AddCheckboxRow(panel, caption, !ring.disabled)) continue;
        // The ring's own id is noted, since the loop skips rings and a count of the rows wouldn't
        // tell which one is meant.
        GetPanelHover().radarEntry = ring.id;
        ShowShiftHint(UsageCounter::ShiftToMassDetectionSwitch);
    }
}

void AddSupportRange(InfoPanelBuilder& panel) {
    const Unit& unit = *panel.unit;
    const float resupply = GetResupplyRangeForUnit(*unit.Type, unit);
    // A unit that has both shows its resupply range; the repair range is asked for just when there
    // is none.
    const float range = resupply > 0 ? resupply : GetRepairRangeForUnit(*unit.Type, unit);
    if (range <= 0) return;
    AddGap(panel, 0.25f);
    AddNumberLine(panel, resupply > 0 ? ResupplyRangeText : RepairRangeText, range * KmPerRadian);
}

}  // namespace

// Adds nothing without a siege, for which BesiegedSince is negative. Compact panels get label and
// time together in one text, others a timed line with the time at the right edge.
void AddSiegeTimer(InfoPanelBuilder& panel, const Unit& unit) {
    if (unit.BesiegedSince < 0) return;
    if (!panel.compact) AddGap(panel, 0.25f);
    const int64_t left = GetTickOfFall(unit) - CurrentWorldTick();
    // With less than one tick left there is no time to show, so the text for the fall takes its
    // place; 0 and negative values both end here.
    if (left < 1) return AddTextLine(panel, GetUIString(FallingText), PaletteRed, panel.compact ? -1 : 2);
    const std::string time = FormatWait(left, false);
    if (!panel.compact) return AddTimedLine(panel, GetUIString(TakenInText), time);
    AddTextLine(panel, FormatText("%s %s", GetUIString(TakenInText), time), InfoValueColour, -2);
    AddGap(panel, 0.1f);
}

void AddThreatRows(InfoPanelBuilder& panel) {
    AddSiegeTimer(panel, *panel.unit);
    AddLastingEffects(panel);
    AddInRangeWarnings(panel);
}

void AddIncomingAttackCount(InfoPanelBuilder& panel) {
    const WorldState& world = *GetCurrentWorld();
    uint32_t attacks = 0;
    for (const UnitNode& node : world.units)
        if (node.unit->Owner == LocalPlayer) attacks += CountAttackOrdersOn(*node.unit, *panel.unit);
    // Missiles are counted by a stricter rule than units: their type must also be a produced
    // weapon of the local player.
    for (const UnitNode& node : world.missiles)
        if (node.unit->Owner == LocalPlayer && IsProducedWeapon(*node.unit->MissileType, LocalPlayer))
            attacks += CountAttackOrdersOn(*node.unit, *panel.unit);
    if (attacks == 0) return;
    AddGap(panel, 0.25f);
    AddLabelValueLine(panel, std::string(GetUIString(AttacksUnderWayText)) + " ", std::to_string(attacks), PaletteRed,
                      PaletteRed, 2);
}

float BuildSelectedUnitPanel(InfoPanelBuilder& panel) {
    // A city is shown by the panel of its region, and none of the rows below are added.
    if (panel.unit->City) return BuildRegionPanel(panel);
    const float top = BeginPanel(panel);
    AddGap(panel, 0.5f);
    // Header and slot rows stand side by side. panel.y goes back to rowsTop for the slots and then
    // on below the longer part: a header down to 180 and slots down to 140 continue at 180.
    const float rowsTop = panel.y, windowWidth = AddUnitHeader(panel), headerBottom = panel.y;
    panel.y = rowsTop;
    AddSlotRows(panel, windowWidth);
    panel.y = std::max(panel.y, headerBottom);
    // The slot rows start beside the window; without this the next rows could start there too.
    panel.cursorX = 0;

    if (panel.detail && panel.unit->Type->CanSetDEFCON) AddDefconLine(panel);
    if (panel.detail) AddMotionLine(panel);
    // Stands outside the test for detail, so a panel without detail still warns of sieges, lasting
    // effects and weapons in range.
    AddThreatRows(panel);
    if (panel.detail) {
        AddWeaponStatus(panel);
        AddOrderList(panel, true);
        AddPatrolCheckboxes(panel);
        AddOptionCheckboxes(panel);
        AddSatelliteCheckboxes(panel);
        AddSupportRange(panel);
    }
    AddHostedUnitsGrid(panel);
    return EndPanel(panel, top);
}

float BuildUnitInfoPanel(InfoPanelBuilder& panel) {
    const float top = BeginPanel(panel);
    const bool allied = LocalPlayer >= 0 && panel.unit->Owner >= 0 && IsAlliedWith(panel.unit->Owner, LocalPlayer);
    // Missiles get no strength line, nor do units whose full strength is 0, as there is nothing to
    // compare with.
    if (const float full = GetFullPower(*panel.unit); full > 0 && !panel.unit->MissileType) {
        AddTextLine(panel, DescribeStrength(*panel.unit, full), InfoValueColour);
        AddGap(panel, 0.25f);
    }
    if (!allied) AddIncomingAttackCount(panel);
    // They are wrapped to the width that the other rows need, so they are measured last.
    if (panel.drawPass) AddThreatRows(panel);
    if (panel.detail) {
        AddWeaponStatus(panel);
        AddOrderList(panel, false);
    }
    if (allied) {
        AddLoadedMissileRow(panel);
        AddHangarRow(panel);
    }
    AddHostableTypesRow(panel);
    // The two passes differ in the order of the rows, not in which they add, so the height agrees;
    // a row added to one pass must be in the other too.
    if (!panel.drawPass) AddThreatRows(panel);
    return EndPanel(panel, top);
}
