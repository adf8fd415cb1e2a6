#pragma once

#include <memory>
#include <optional>

#include "hud/hud_drawing.h"
#include "ui/text_field.h"
#include "warplan/sub_plan.h"

struct AtlasSprite;

// Buttons go by the numbers of their texts.
enum PlanButton {
    NoPlanButton = -1,
    PlanOkButton = 36,
    PlanCloseButton = 2419,
    EditAttackersButton = 3313,
    EditTargetsButton = 3314,
    DetailedViewButton = 3316,
    PickRegionsButton = 3323,
    PickAreasButton = 3324,
    SavePlanButton = 3339,
    LoadPlanButton = 3340,
};

enum class PlanSide { Neither, Attackers, Targets };

// What the mouse was over when the editor was last drawn.
struct PlanPanelHover {
    bool panel = false;
    bool name = false;
    int icon = -1;
    PlanButton button = NoPlanButton;
    bool rangeSlider = false;
    bool SubPlanSettings::*checkBox = nullptr;
    int player = -1;  // see PlayerChooser

    PlayerAISubPlan* row = nullptr;
    bool deleteIcon = false;
    bool addButton = false;
    bool planType = false;

    PlanSide side = PlanSide::Neither;  // whose grid or summary
    UnitType* unitType = nullptr;
    std::optional<int> region = {};
    int group = -1;
    const PlayerAIGroupArea* area = nullptr;
    bool preview = false;
    bool unit = false;  // on it
};

// A plan's name while it is typed.
struct PlanNameBox {
    char text[80] = {};
    TextField field;
};

// How the editor shows one plan.
struct SubPlanPanelState {
    enum PickMode { NoPicking, PickRegions, PickAreas };

    PlanPanelHover hover;
    PlayerAISubPlan* selected = nullptr;
    PlanSide editor = PlanSide::Neither;  // of the selected sub-plan; neither: its details are shown
    PickMode pickMode = NoPicking;        // a large map in place of the editor
    std::optional<PlayerAIGroupArea> placing;

    ScrolledList rows, regionList, areaList, groupList;
    ScrollBar rangeSlider;
    std::unique_ptr<PlanNameBox> nameBox;
    Vec2 namePlace;
    Box window;  // with its frame
    Box previewPlace;
    Vec2 mouseOnMap;  // in the preview
};

inline PlayerAIGroupCollection& GetCollection(SubPlanSettings& subPlan, PlanSide side) {
    return side == PlanSide::Attackers ? subPlan.Attackers : subPlan.Targets;
}

struct StrategicPlan;
SubPlanPanelState& GetPanelState(const StrategicPlan& plan);
const AtlasSprite* GetIconSprite(const StrategicPlan& plan);
