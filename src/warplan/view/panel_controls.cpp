// The small controls of which the plan editor is made.
#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>
#include <span>

#include "core/text/language.h"
#include "graph/fonts.h"
#include "rules/units/pictures.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "state/map/region.h"
#include "state/player.h"
#include "state/units/unit.h"
#include "ui/hud_skin.h"
#include "ui/skin_frame.h"
#include "warplan/strategic_plan.h"
#include "warplan/view/panel_parts.h"
#include "warplan/view/panel_state.h"

using namespace hudkit;

namespace {

constexpr int RemainingTerritoryText = 3319;
// The order here is the order of the classes in the grid.
constexpr UnitClass GridClasses[] = {GroundClass, NavalClass, SubwaterClass, AirborneClass, SatelliteClass};

// Ties a setting to its words. The pointer to a member names the setting without a sub-plan, so
// the same table serves to draw the marks and to note in the hover which one was hit.
struct FlagBox {
    bool SubPlanSettings::*flag;
    int text;
};
constexpr FlagBox SyncBox{&SubPlanSettings::InternalSync, 2620};
constexpr int FlagColumns = 3, FlagRows = 3;
// Row by row.
constexpr FlagBox StrikeBoxes[FlagColumns * FlagRows] = {
    {&SubPlanSettings::SuicideAttack, 3338},
    SyncBox,
    {&SubPlanSettings::RebuildWarhead, 2811},
    {&SubPlanSettings::SaturateAttack, 2787},
    {&SubPlanSettings::SimultaneousDestruction, 2621},
    {&SubPlanSettings::AllowNuclear, 3333},
    {&SubPlanSettings::SelectBestConfig, 2812},
    {&SubPlanSettings::AutoContinue, 2619},
    {&SubPlanSettings::AllowSpecial, 3334},
};

}  // namespace

// ---- Unit types ----

UnitTypeGrid::UnitTypeGrid(SubPlanSettings& subPlan, PlanSide side, bool showAll) : m_side(side) {
    // The priorities are read once, here. A grid that is kept while the allowed types change goes
    // on showing the old ones until it is built anew.
    const TypePriorities chosen(GetCollection(subPlan, side).AllowedTypes);
    auto add = [&](UnitType* type) {
        if (showAll || chosen.Of(*type) != TypePriorities::NotListed) m_cells.push_back({type, chosen.Of(*type)});
    };
    // Within a class, immobile types come before mobile ones, and each of these groups keeps the
    // order of UnitTypes().
    for (UnitClass unitClass : GridClasses)
        for (bool mobile : {false, true})
            for (UnitType* type : UnitTypes())
                if (type->UnitClass == unitClass && IsMobile(*type) == mobile &&
                    subPlan.IsUnitTypeEligible(*type, side == PlanSide::Attackers))
                    add(type);
    // Cities are added outside the loop and so skip its eligibility test, but a grid of chosen
    // types still leaves them out unless they are listed.
    if (side == PlanSide::Targets) add(CityUnitType);
}

// With a pitch of 105.6, a width of 1000 gives 9 columns; 5 cells would get 5, so that a short row
// can still be centred by its Width. The inner max keeps the upper bound at 1 for an empty grid,
// since std::clamp needs bounds in order.
void UnitTypeGrid::FitInto(float width) { columns = std::clamp(int(width / Pitch()), 1, std::max(Count(), 1)); }

void UnitTypeGrid::DrawCell(const Cell& cell, const Box& box) const {
    // Attackers are either chosen or not; the rank is shown for targets alone. It is added to the
    // first of a run of sprites, so priority 0 takes that first sprite.
    const bool chosen = cell.priority >= 0, ranked = chosen && m_side == PlanSide::Targets;
    Paint(ranked ? Planner_Red + cell.priority : chosen ? Main2_HostedBackground : Main2_HostedDisabled, box);
    if (box.HasMouse()) Fill(box.Scaled(0.9f), ScaledColor(PaletteCold, 0.12f));
    PaintFitted(GetIconForPlayer(*cell.type, LocalPlayer), box.Scaled(0.715f),
                Faded(chosen           ? 1
                      : box.HasMouse() ? 0.7f
                                       : 0.4f));
    if (ranked) Paint(Planner_Priority_1 + cell.priority, box);
}

void UnitTypeGrid::Draw(float x, float y, PlanPanelHover& hover) const {
    // Half of the space between two cells goes on each side: cells of 96 have a pitch of 105.6 and
    // a margin of 4.8. The mouse hits nothing in that space.
    const float margin = (Pitch() - cellSize) / 2;
    for (int i = 0; i < Count(); i++) {
        const Box box{std::round(x + margin + Pitch() * float(i % columns)),
                      std::round(y + margin + Pitch() * float(i / columns)), std::round(cellSize),
                      std::round(cellSize)};
        DrawCell(m_cells[i], box);
        if (!box.HasMouse()) continue;
        hover.unitType = m_cells[i].type;
        hover.side = m_side;
    }
}

Color GetPriorityColor(int priority) {
    return priority == 0 ? PaletteRed : priority == 1 ? PaletteWarning : Rgb(255, 255, 0);
}

// ---- Options ----

float GetFlagGridHeight() { return FlagRows * GetMarkRowPitch() + Sy(32); }

void DrawSubPlanFlagGrid(SubPlanSettings& subPlan, float x, float y, float width, PlanPanelHover& hover) {
    const bool strikes = subPlan.PlanType == StrikePlan;
    // Drawing also corrects the setting: in a strike plan, simultaneous destruction can't stay on
    // without internal sync. This comes before the boxes are drawn, so the mark already shows the
    // result.
    if (strikes && !subPlan.InternalSync) subPlan.SimultaneousDestruction = false;
    Paint(Blue_Back_Mid, {x, y, width, GetFlagGridHeight()});
    const std::span<const FlagBox> boxes = strikes ? std::span<const FlagBox>(StrikeBoxes) : std::span(&SyncBox, 1);
    // Each column has room for its longest words, and the same beside them.
    std::array<float, FlagColumns> columns{};
    FontFaceScope face(FontCondensed);
    for (size_t i = 0; i < boxes.size(); i++)
        columns[i % FlagColumns] = std::max(columns[i % FlagColumns], TextWidth(GetUIString(boxes[i].text), 2));
    const float mark = 0.75f * SkinWidth(Info_CheckBoxRoundFrame) + Sx(12);
    const float words = std::accumulate(columns.begin(), columns.end(), FlagColumns * mark);
    // The step from the end of one column's words to the next column's start: a mark plus half of
    // the free width, as three columns have two spaces between them. With a width of 1000, margins
    // of 20 and 600 taken by marks and words, that is the mark plus 180.
    const float beside = mark + (width - Sx(40) - words) / (FlagColumns - 1);
    Vec2 place{x + Sx(20), y + Sy(20)};
    for (size_t i = 0; i < boxes.size(); i++) {
        const FlagBox& box = boxes[i];
        if (DrawMarkRow(place.x, place.y, subPlan.*box.flag, GetUIString(box.text))) hover.checkBox = box.flag;
        place.x += columns[i % FlagColumns] + beside;
        if (i % FlagColumns == FlagColumns - 1) place = {x + Sx(20), place.y + GetMarkRowPitch()};
    }
}

// Except for home occupation, the chooser gets pointers to two settings of the sub-plan, so it
// must not outlive it.
PlayerChooser MakeTargetPlayerChooser(const SubPlanSettings& subPlan) {
    if (subPlan.PlanType == HomeOccupationPlan) return {.chosen = subPlan.EnemyBitscale, .withOwnSide = true};
    return {
        .chosen = subPlan.EnemyBitscale, .hideAllies = &subPlan.ExcludeAllies, .allEnemies = &subPlan.IncludeEnemies};
}

// ---- Words ----

void DrawPlanButton(float x, float y, float width, PlanButton button, PlanPanelHover& hover) {
    // The note is set on a hit and otherwise left alone, so many buttons can share one hover. It
    // has to be cleared before a new drawing, as DrawPlanEditor does.
    if (DrawTextButton(std::round(x), std::round(y), width, button)) hover.button = button;
}

float DrawPanelTitle(float x, float y, float width, const std::string& title, int size) {
    const Box bar{x, y, width, std::round(1.5f * LineHeight(size))};
    DrawTitleBarFitted(bar.x, bar.y, bar.width, bar.height);
    WriteCentred(bar, title, size, PaletteTitle);
    return bar.height;
}

// A real region comes first, then a player's territory, whose number counts up from
// FirstPlayerTerritory. Whatever is left gets the words for the remaining territory.
std::string GetRegionLabel(int region) {
    if (const Region* ofMap = GetRegionByIndex(region)) return ofMap->DisplayName;
    if (IsPlayerTerritory(region)) return NameOf(PlayerTable[region - FirstPlayerTerritory]);
    return GetUIString(RemainingTerritoryText);
}

// Units already assigned decide; the allowed types are looked at only when there are none. With
// neither, the result is null, and among equals the first wins.
static const UnitType* FindLargestAttackerType(const PlayerAISubPlan& subPlan) {
    std::vector<const UnitType*> types;
    for (const Unit* unit : subPlan.Attacker) types.push_back(unit->Type);
    if (types.empty())
        for (const UnitTypeCountNode& entry : subPlan.Attackers.AllowedTypes) types.push_back(entry.type);
    return types.empty() ? nullptr : *std::ranges::max_element(types, {}, &UnitType::PixelDrawSize);
}

const AtlasSprite* GetIconSprite(const StrategicPlan& plan) {
    if (plan.Icon != NoPlanIcon) return SkinSpriteTable[Planner_Icon_Nuclear + plan.Icon];
    const UnitType* type = plan.SubPlans.empty() ? nullptr : FindLargestAttackerType(*plan.SubPlans.front());
    return type ? GetIconForPlayer(*type, LocalPlayer) : nullptr;
}

// Made on first use, even through a const plan. The reference ends with the plan's PanelState,
// which TakeOver resets.
SubPlanPanelState& GetPanelState(const StrategicPlan& plan) {
    if (!plan.PanelState) plan.PanelState = std::make_shared<SubPlanPanelState>();
    return *plan.PanelState;
}
