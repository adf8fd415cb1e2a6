// The editor's body for a plan of one strike from anywhere to anywhere.
#include <algorithm>
#include <cmath>

#include "core/text/language.h"
#include "core/text/text_format.h"
#include "ui/slider.h"
#include "ui/texts.h"
#include "warplan/view/panel_parts.h"

using namespace hudkit;

namespace {

enum { FormAttackersText = 2615, FormTargetsText = 2616, AnyRangeText = 2837, RangeText = 2838, KmText = 2839 };
constexpr int TitleSize = 3;
constexpr float SettingsWidth = 460, FieldGap = 32, RangeHeight = 150;
constexpr float ShortestPlanRange = 1000, PlanRangeStep = 100;
constexpr float WidestShare = 0.65f;  // of the screen

float GetTitleHeight() { return 1.5f * LineHeight(TitleSize) + Sy(12); }

// Gives where the column's content begins.
float DrawColumnTitle(float x, float y, float width, int text) {
    DrawPanelTitle(x, y, width, GetUIString(text), TitleSize);
    return y + GetTitleHeight();
}

void SetColumns(UnitTypeGrid& grid, float cellSize, float height, int fewestRows) {
    constexpr int FewestColumns = 3;  // room for its title
    const int rows = std::max(fewestRows, int(height / (1.1f * cellSize)));
    grid.cellSize = cellSize;
    grid.columns = std::max(FewestColumns, (grid.Count() + rows - 1) / rows);
}

void DrawRangeSlider(float& range, const Box& place, SubPlanPanelState& state) {
    state.hover.rangeSlider = place.HasMouse();
    float wanted = range;
    if (DrawSlider(state.rangeSlider, place.Resized(place.width, SkinHeight(Settings_Scroll_Background_Middle)), wanted,
                   ShortestPlanRange, UnlimitedPlanRange, PlanRangeStep))
        range = wanted;
}

void DrawRange(float& range, float x, float y, float width, SubPlanPanelState& state) {
    DrawRangeSlider(range, {x, y + Sy(40), width, Sy(60)}, state);
    Write(x, y, GetUIString(RangeText), 2);
    Write(x + width, y,
          range >= UnlimitedPlanRange ? GetUIString(AnyRangeText) : FormatText(GetUIString(KmText), std::lround(range)),
          2, PaletteSand, Right);
}

}  // namespace

// The cells shrink until it is narrow enough.
SimplePlanForm::SimplePlanForm(PlayerAISubPlan& subPlan)
    : m_subPlan(subPlan), m_attackers(subPlan, PlanSide::Attackers, true), m_targets(subPlan, PlanSide::Targets, true) {
    const float height = MakeTargetPlayerChooser(subPlan).Measure() + Sy(RangeHeight);
    float cellSize = 0.95f * SkinHeight(Main2_HostedBackground);
    do {
        SetColumns(m_attackers, cellSize, height, 6);
        SetColumns(m_targets, cellSize, height, 6);
        cellSize *= 0.9f;
    } while (Size().x > WidestShare * ScreenWidth() && cellSize > 8);
}

float SimplePlanForm::ColumnsHeight() const {
    const float settings = MakeTargetPlayerChooser(m_subPlan).Measure() + Sy(RangeHeight);
    return GetTitleHeight() + std::max({m_attackers.Height(), m_targets.Height(), settings}) + Sy(20);
}

Vec2 SimplePlanForm::Size() const {
    return {m_attackers.Width() + m_targets.Width() + Sx(2 * FieldGap + SettingsWidth),
            ColumnsHeight() + GetFlagGridHeight()};
}

void SimplePlanForm::Draw(float x, float y, SubPlanPanelState& state) const {
    const float targetsX = x + m_attackers.Width() + Sx(FieldGap),
                settingsX = targetsX + m_targets.Width() + Sx(FieldGap);
    m_attackers.Draw(x, DrawColumnTitle(x, y, m_attackers.Width(), FormAttackersText), state.hover);
    m_targets.Draw(targetsX, DrawColumnTitle(targetsX, y, m_targets.Width(), FormTargetsText), state.hover);

    const PlayerChooser players = MakeTargetPlayerChooser(m_subPlan);
    const float top = DrawColumnTitle(settingsX, y, Sx(SettingsWidth), NationsText), inset = Sx(16);
    state.hover.player = players.Draw(settingsX + inset, top);
    DrawRange(m_subPlan.MaxPlanRange, settingsX + inset, top + players.Measure() + Sy(32),
              Sx(SettingsWidth) - 2 * inset, state);
    DrawSubPlanFlagGrid(m_subPlan, x, y + ColumnsHeight(), Size().x, state.hover);
}
