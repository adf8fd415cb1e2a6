// The reserve at the left edge, and the stockpile of missiles at the upper right.
#include <algorithm>
#include <cmath>

#include "core/text/language.h"
#include "core/text/text_format.h"
#include "core/text/tick_text.h"
#include "core/usage_counters.h"
#include "graph/batch2d.h"
#include "graph/fonts.h"
#include "hud/hud.h"
#include "hud/hud_parts.h"
#include "menus/tutorial/tutorial.h"
#include "rules/missiles/values.h"
#include "rules/technologies/research.h"
#include "rules/units/availability.h"
#include "rules/units/pictures.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "rules/units/unit_type_list.h"
#include "session/game_speed_table.h"
#include "session/reserve_places.h"
#include "state/lesson.h"
#include "state/map/map_struct.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "ui/cursors.h"
#include "ui/icon_button.h"
#include "ui/input.h"
#include "ui/texts.h"
#include "ui/timed_message.h"
#include "units/hosting/hosting.h"
#include "units/movement/motion.h"
#include "warplan/view/plan_panels.h"

using namespace hudkit;

namespace {

enum {
    DeployNowText = 2727,
    DeploysInText = 2728,
    EfficiencyText = 2737,
    ShiftHintText = 2797,
    ReserveText = 3022,
    NoRoomForGuestText = 3508,
    NotResearchedText = 3509,
    JoinHintText = 3548,
    AllInHandText = 3715,
    OneAtATimeText = 3716,
    SwapText = 3717,
    DeadlineText = 3718,
    EfficiencyMeaningText = 3592,
};
constexpr float SlotPitch = 1.1f;
// The rows leave room for the panel of a unit, so that no icon moves when it comes and goes. In the production screen
// further rows follow below the first columns.
constexpr int BarRows = 3, BarColumns = 8, ReserveColumns = 4;

// One entry for each type, as old as its oldest units.
UnitTypeCountList SumReserve() {
    UnitTypeCountList sums;
    for (const UnitTypeCountNode& node : GetLocalPlayerState().AvailableUnits) {
        const auto sum = std::ranges::find(sums, node.type, &UnitTypeCountNode::type);
        if (sum == sums.end()) {
            sums.push_back(node);
        } else {
            sum->count += node.count;
            // The oldest tick decides the deadline: 2 units from tick 500 and 3 from tick 200
            // become 5 from tick 200.
            sum->tick = std::min(sum->tick, node.tick);
        }
    }
    // Done after the sums, since what counts is the total of a type. AssignPlaces then frees the
    // place of a type that is missing here.
    std::erase_if(sums, [](const UnitTypeCountNode& sum) { return sum.count <= 0; });
    return sums;
}

// A type keeps its place until it is used up; the next new one takes that.
void AssignPlaces(std::vector<const UnitType*>& places, const UnitTypeCountList& reserve) {
    for (const UnitType*& type : places)
        if (std::ranges::count(reserve, type, &UnitTypeCountNode::type) == 0) type = nullptr;
    for (const UnitTypeCountNode& stock : reserve)
        if (std::ranges::count(places, stock.type) == 0) {
            // With A, an empty place and C, a new D lands between them, and A and C stay put. With
            // no gap the list grows at the end.
            const auto free = std::ranges::find(places, nullptr);
            free == places.end() ? places.push_back(stock.type) : void(*free = stock.type);
        }
}

struct BarPlace {
    int column, row;
};
// The first block fills column by column, what is beyond it row by row below. With 3 rows, index 7
// comes to column 2, row 1; with the reserve column open the block holds 12, and index 13 comes to
// column 1, row 3.
BarPlace GetBarPlace(int index, int rows, bool inReserveColumn) {
    const int first = rows * ReserveColumns;
    if (!inReserveColumn || index < first) return {index / rows, index % rows};
    return {(index - first) % ReserveColumns, rows + (index - first) / ReserveColumns};
}

// Without those that the mouse holds.
int CountLeft(const Placement& placement, const UnitTypeCountNode& stock) {
    // Of 5 in stock, two companions and a ghost of the type leave 2. With Shift held and no
    // companions the ghost stands for the whole stock, so nothing is left.
    int left = stock.count - int(std::ranges::count(placement.companions, stock.type, &Unit::Type));
    if (!placement.ghost || placement.ghost->Type != stock.type) return left;
    return placement.companions.empty() && IsShiftDown() ? 0 : left - 1;
}

bool CanJoin(const UnitType& type, const Unit* ghost) {
    return ghost && !type.Slave && !ghost->Type->Slave && CanFollowType(type, *ghost->Type);
}

bool IsInHand(const Placement& placement, const UnitType& type) {
    return (placement.ghost && placement.ghost->Type == &type) ||
           std::ranges::count(placement.companions, &type, &Unit::Type) > 0;
}

// What a click on the type would do.
int ChooseHint(const Placement& placement, const UnitType& type, int left) {
    // Tested in the order in which HandleReserveClick decides: join, put back, swap. A change to
    // that order has to be made in both, or the hint promises something else than the click does.
    if (left > 0 && CanJoin(type, placement.ghost)) return JoinHintText;
    const bool oneByOne = !CanJoin(type, placement.ghost) || (IsShiftDown() && placement.companions.empty());
    if (IsInHand(placement, type)) return oneByOne ? OneAtATimeText : AllInHandText;
    if (placement.ghost) return SwapText;
    return left > 1 && IsHintShown(UsageCounter::DeployShift) ? int(ShiftHintText) : 0;
}

// 0, or the text that says why it can't be deployed. What others gave or a scenario left has to be researched first,
// unless the player has who makes it.
int FindHindrance(const UnitType& type) {
    // The second call, with true, separates the two texts: if it finds a host after all, the
    // trouble is the distance, else there is no room.
    if (type.Slave && !FindLocalHostForType(type))
        return FindLocalHostForType(type, true) ? RoomTooFarText : NoRoomForGuestText;
    const bool known =
        !type.Tech || IsTechnologyResearched(*type.Tech, LocalPlayer) || IsProducibleNow(type, LocalPlayer);
    return known ? 0 : NotResearchedText;
}

void DrawDeadline(const Box& slot, const UnitTypeCountNode& stock) {
    FontFaceScope face(FontCondensed);
    const Color color = LerpColor(PaletteRed, PaletteWhite, Pulse(90, 0));
    // With a limit of 1000 ticks, units from tick 200 have 300 left at tick 900. Past the deadline
    // it stays at 0, so no negative wait is shown.
    const int64_t left = std::max<int64_t>(CurrentMap->TimeToAutoDeploy + stock.tick - displayWorld->tick, 0);
    float y = slot.y + Sy(4);  // the count keeps its corner
    for (int text : {DeployNowText, DeploysInText}) {
        Write(slot.CentreX(), y, GetUIString(text), 1, color, Centre, TextOutlined);
        y += LineHeight(1);
    }
    Write(slot.CentreX(), y, FormatWait(left, false), 3, color, Centre, TextOutlined);
}

// `dimmed`: the name of a slot further left runs over it.
void DrawDeploymentSlot(Placement& placement, const UnitTypeCountNode& stock, const Box& slot, bool dimmed) {
    const UnitType& type = *stock.type;
    const int left = CountLeft(placement, stock);
    const bool canJoin = left > 0 && CanJoin(type, placement.ghost);
    const int hindrance = FindHindrance(type);
    const bool deployable = !hindrance;
    // While something is in hand, other types look disabled unless they can join, though a click
    // still swaps to them: deployable decides that, not enabled.
    const bool enabled = deployable && (!placement.ghost || placement.ghost->Type == &type || canJoin);
    const bool due = left > 0 && !dimmed && !IsTutorialRunning() && !type.NoAutoDeploy && IsAutoDeployNear(stock) &&
                     (type.UnitClass != AirborneClass || FindLocalHostForType(type));
    // What is queued goes out before the pulse and the transparency change. Both are shared with
    // other icons, so they are put back right after this one.
    FlushSpriteBatch();
    IconPulse = due;
    IconAlphaMult = dimmed ? 0.25f : enabled ? 1 : 0.6f;
    DrawIconButton(slot.x, slot.y, left > 0 ? GetIconForPlayer(type, LocalPlayer) : nullptr,
                   Skin(enabled ? Main2_HostedBackground : Main2_HostedDisabled));
    IconPulse = false;
    IconAlphaMult = 1;
    if (left > 1 && !dimmed) WriteCountBadge(slot, left, 1.25f);
    if (due) DrawDeadline(slot, stock);
    if (!slot.HasMouse() || IsPlanStripHovered()) return;

    const float x = slot.x + 1.25f * slot.width;
    float y = slot.CentreY() - LineHeight(5) / 2;
    Write(x, y, NameOf(type), 5, PaletteHovered);
    y += LineHeight(5);
    for (const int hint : {deployable ? ChooseHint(placement, type, left) : hindrance, due ? int(DeadlineText) : 0}) {
        if (!hint) continue;
        WriteHint(x, y, hint, Left);
        y += LineHeight(0);
    }
    if (canJoin) PaintScopeSign(cursor_Follow, slot);
    // Null tells that there is nothing to deploy here. HandleReserveClick follows this pointer
    // without a test, so it may not be called then.
    placement.hoveredType = deployable ? stock.type : nullptr;
    if (hindrance) placement.refusal = GetUIString(hindrance);
}

// It comes in with the production screen, as that arrives.
void DrawReserveColumn(const GameHud& hud) {
    // Slides with the panel: at position.x 0 the column stands at the left edge, at its own width
    // or more it is off the screen and skipped.
    const Box column{-hud.rightPanel.position.x, 0, GetReserveColumnWidth(), ScreenHeight()};
    if (column.Right() <= 0) return;
    FontFaceScope face(FontCondensed);
    Paint(Main2_Science_Column, column);
    Write(column.x + Sx(32), Sy(64), GetUIString(ReserveText), 8, PaletteTitle);
}

void DrawStockpileIcon(const MissileLoadEntry& stock, const Box& box, float scale) {
    FlushSpriteBatch();
    DrawIconInFrame(box.x, box.y, 0, GetIconForPlayer(*stock.type, LocalPlayer), Main2_NuclearWindowTop_Left, box.width,
                    box.height, nullptr);
    if (stock.Count > 1) WriteCountBadge(box, stock.Count, scale);
}

}  // namespace

float GetReserveColumnWidth() { return ReserveColumns * SlotPitch * SkinWidth(Main2_HostedBackground); }

void DrawDeploymentBar(GameHud& hud, float bottomLimit) {
    DrawReserveColumn(hud);
    // Zero while the left panel is a screen width off to the left and the bottom panel a screen
    // height down. When either slides in, the push grows and the bar leaves to the left.
    const float push = hud.leftPanel.position.x + ScreenWidth() + ScreenHeight() - hud.bottomPanel.position.y;
    const Box first = SkinBox(Main2_HostedBackground, Sx(8) - push, OffsetY(Main2_Journal_Background_Center) + Sy(16));
    // Also keeps the division by the pitch below from meeting a 0.
    if (first.height <= 0) return;
    const float pitchX = SlotPitch * first.width, pitchY = SlotPitch * first.height;
    const bool inColumn = hud.rightPanel.open;
    // At least one row, even when the limit is above the bar, since GetBarPlace divides by it. If
    // 5 fit, the bar uses 3, and in the production screen rows 3 and 4 take the entries after the
    // twelfth.
    const int fitting = std::max(int((bottomLimit - first.y) / pitchY), 1), rows = std::min(fitting, BarRows);
    const UnitTypeCountList reserve = SumReserve();
    std::vector<const UnitType*>& places = ReservePlaces;
    AssignPlaces(places, reserve);
    // Slots are drawn from left to right within a row, so once one is hovered, those after it in
    // the row are dimmed under its name.
    int hoveredRow = -1;
    for (int i = 0; i < std::ssize(places); i++) {
        const auto stock = std::ranges::find(reserve, places[i], &UnitTypeCountNode::type);
        const auto [column, row] = GetBarPlace(i, rows, inColumn);
        if (stock == reserve.end() || column >= BarColumns || row >= fitting) continue;
        const Box slot =
            SkinBox(Main2_HostedBackground, first.x + pitchX * float(column), first.y + pitchY * float(row));
        DrawDeploymentSlot(hud.placement, *stock, slot, row == hoveredRow);
        if (slot.HasMouse() && !IsPlanStripHovered()) hoveredRow = row;
        // The box is enlarged by the pitch, so the gaps between slots count as the bar too. The
        // flag and the edges are only added to here and aren't cleared.
        hud.placement.overBar |= slot.Scaled(SlotPitch).HasMouse();
        hud.placement.barRight = std::max(hud.placement.barRight, slot.Right());
        hud.placement.barBottom = std::max(hud.placement.barBottom, slot.y + pitchY);
    }
}

void HandleReserveClick(GameHud& hud) {
    if (!CheckTutorialControlAllowed(TutorialControl::DeployUnit)) return;
    Placement& placement = hud.placement;
    UnitType& type = *placement.hoveredType;
    const UnitTypeCountList reserve = SumReserve();  // several clicks may come before it is drawn again
    const auto stock = std::ranges::find(reserve, &type, &UnitTypeCountNode::type);
    const int left = stock == reserve.end() ? 0 : CountLeft(placement, *stock);
    const bool joins = left > 0 && CanJoin(type, placement.ghost);
    Play(PickUpSound);
    // A click on a type in hand that can't join ends the placement; without this it would start a
    // ghost of the same type again.
    if (!joins && IsInHand(placement, type)) return EndPlacement(true);
    if (joins)
        placement.companions.insert(placement.companions.begin(), NewPlacementUnit(type));
    else
        StartPlacementGhost(&type);
    // A new companion goes to the front of the list, so front() is the one just taken; without
    // companions it is the ghost.
    const Unit& taken = placement.companions.empty() ? *placement.ghost : *placement.companions.front();
    RaiseTutorialEventText("DEPLOY", type.Name, int(taken.UID));
}

void DrawStockpileStrip(const GameHud& hud) {
    if (LocalPlayer < 0) return;
    MissileList stockpile = GetLocalPlayerState().AvailableMissiles;
    std::erase_if(stockpile, [](const MissileLoadEntry& stock) { return stock.Count <= 0; });
    // At rest these are the right and upper edges of the screen; as the panels slide in, the strip
    // moves out to the right and up.
    const float right = 2 * ScreenWidth() + hud.leftPanel.position.x, top = hud.bottomPanel.position.y - ScreenHeight();
    const float fullSide = 0.75f * SkinWidth(Main2_HostedBackground);
    const float needed = SlotPitch * fullSide * float(stockpile.size());
    // The strip gets three quarters of the width at most: if 2400 are needed and 1200 allowed, the
    // scale is 0.5. An empty stockpile needs 0 and keeps scale 1, so nothing is divided by it.
    const float scale = needed > 0.75f * ScreenWidth() ? 0.75f * ScreenWidth() / needed : 1, side = fullSide * scale;
    Box box{right - SkinWidth(Main2_Radiation_Sign) - Sx(16) - side, top + Sy(8), side, side};
    for (const MissileLoadEntry& stock : stockpile) {
        DrawStockpileIcon(stock, box, scale);
        if (box.HasMouse()) Write(box.Right(), box.Bottom() + Sy(4), NameOf(*stock.type), 4, PaletteTitle, Right);
        box.x -= SlotPitch * side;
    }

    FontFaceScope face(FontCondensed);
    const int efficiency = GetProductionEfficiencyPercent();
    const std::string text = FormatText("%s %d%%", GetUIString(EfficiencyText), efficiency);
    const float width = TextWidth(text, 2), y = top + SkinHeight(Main2_Radiation_Sign);
    Fill({right - Sx(24) - width, y, width + Sx(16), LineHeight(2)}, {0, 0, 0, 0.6f});
    Write(right - Sx(16), y, text, 2,
          efficiency > 99    ? PaletteGood
          : efficiency >= 50 ? PaletteSand
                             : PaletteWarning,
          Right);
    // Nothing else tells what it means, so it does at once.
    if (HoverText* meaning = RequestHoverText(right - Sx(24) - width, y, width + Sx(16), LineHeight(2),
                                              GetUIString(EfficiencyMeaningText), Sx(700)))
        meaning->restingSince = 0;
}

// The inverse of the cost factor: 1.25 gives 80%. A factor of 0 or less gives 0 instead of a
// division.
int GetProductionEfficiencyPercent() {
    const float factor = GetDegradedCostFactor(LocalPlayer);
    return factor > 0 ? int(std::lround(100 / factor)) : 0;
}
