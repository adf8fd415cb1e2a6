#pragma once

#include <string>
#include <vector>

#include "hud/choosers.h"
#include "warplan/view/panel_state.h"

struct MapPreview;
struct StrategicPlan;

// The parts of the plan editor. Those that draw note what the mouse is over; those that handle a click act on these
// notes and tell whether they took it.

// ---- Small controls ----

// The unit types of one side: all that it may have, or only those that it has.
class UnitTypeGrid {
  public:
    UnitTypeGrid(SubPlanSettings& subPlan, PlanSide side, bool showAll);
    int Count() const { return int(m_cells.size()); }
    float Width() const { return Pitch() * float(columns); }
    float Height() const { return Pitch() * float((Count() + columns - 1) / columns); }
    void FitInto(float width);  // sets the columns
    void Draw(float x, float y, PlanPanelHover& hover) const;

    int columns = 1;
    float cellSize = 0;

  private:
    struct Cell {
        UnitType* type;
        int priority;  // below 0: not chosen
    };
    float Pitch() const { return 1.1f * cellSize; }
    void DrawCell(const Cell& cell, const Box& box) const;

    PlanSide m_side;
    std::vector<Cell> m_cells;
};
Color GetPriorityColor(int priority);

void DrawPlanButton(float x, float y, float width, PlanButton button, PlanPanelHover& hover);
float DrawPanelTitle(float x, float y, float width, const std::string& title, int size);  // gives the height
float GetFlagGridHeight();
void DrawSubPlanFlagGrid(SubPlanSettings& subPlan, float x, float y, float width, PlanPanelHover& hover);
PlayerChooser MakeTargetPlayerChooser(const SubPlanSettings& subPlan);
std::string GetRegionLabel(int region);

// ---- The two forms of the editor's body ----

class SimplePlanForm {
  public:
    explicit SimplePlanForm(PlayerAISubPlan& subPlan);
    Vec2 Size() const;
    void Draw(float x, float y, SubPlanPanelState& state) const;

  private:
    float ColumnsHeight() const;

    PlayerAISubPlan& m_subPlan;
    UnitTypeGrid m_attackers, m_targets;
};

Vec2 GetSubPlanPanelSize();
void DrawSubPlanPanel(StrategicPlan& plan, float x, float y);

// ---- What stands beside the list of sub-plans ----

void DrawSubPlanDetails(SubPlanPanelState& state, const Box& area);
void DrawCollectionEditor(SubPlanPanelState& state, const Box& area);
void DrawPickMap(SubPlanPanelState& state, const Box& area);
std::string GetEditorTitle(PlanSide side);
void StartPlacingArea(SubPlanPanelState& state);  // at the mouse
void ZoomSubPlanPreview(SubPlanPanelState& state, float factor);
void DrawRangeDisk(const PointPlusRadius& circle, const MapPreview& view, const Color& color);
// The smallest box of map coordinates around the points, which may reach across the seam.
Box ComputeWrappedBounds(std::vector<Vec2> points);

// ---- Input ----

void HandlePanelPress(SubPlanPanelState& state);
bool HandlePanelClick(StrategicPlan& plan, bool rightButton);
bool HandleSubPlanPanelClick(StrategicPlan& plan, bool rightButton);
void SelectSubPlan(SubPlanPanelState& state, PlayerAISubPlan* subPlan);
bool StepBackSubPlanPanel(SubPlanPanelState& state);  // out of a pick mode, or else an editor; false in neither

constexpr int PlanNameSize = 5;
constexpr int LeftAboardText = 4690;
