// Mouse and keys in the window of the open plan.
#include <allegro5/keycodes.h>

#include "core/text/text.h"
#include "graph/fonts.h"
#include "menus/tutorial/tutorial.h"
#include "state/lesson.h"
#include "ui/input.h"
#include "warplan/plan_files.h"
#include "warplan/strategic_plan.h"
#include "warplan/view/panel_parts.h"
#include "warplan/view/plan_panels.h"

using namespace hudkit;

namespace {

// The one place that names the scrolled lists. Press, release and wheel go through it, so a list
// missing here would react to none of them.
std::array<ScrolledList*, 4> ListScrolledLists(SubPlanPanelState& state) {
    return {&state.rows, &state.regionList, &state.areaList, &state.groupList};
}

// True when that ends a drag, which is no click.
bool ReleaseBars(SubPlanPanelState& state) {
    // The flag is read before the drag is ended. The loop doesn't stop at the first dragged bar,
    // so the others are released too.
    bool dragged = state.rangeSlider.dragging;
    EndScrollBarDrag(state.rangeSlider);
    for (ScrolledList* list : ListScrolledLists(state)) {
        dragged |= list->bar.dragging;
        EndScrollBarDrag(list->bar);
    }
    return dragged;
}

void ShowDetailedView(StrategicPlan& plan) {
    plan.DetailedView = true;
    plan.SubPlans.front()->MaxPlanRange = UnlimitedPlanRange;  // which has no slider there
    RaiseTutorialEvent("ADVANCED STRIKE PLAN");
}

// The plan may be gone afterwards.
bool PressWindowButton(StrategicPlan& plan, PlanButton button) {
    // A button that the tutorial blocks still counts as taken. False means that the button isn't
    // one of the window's own, and HandlePanelClick goes on.
    switch (button) {
        case PlanOkButton:
            // Inside a pick mode or an editor, OK only steps back out of it. The tutorial is asked
            // when there is nothing left to step out of and the plan would be committed.
            if (StepBackSubPlanPanel(GetPanelState(plan)) ||
                !CheckTutorialControlAllowed(TutorialControl::StrikePlannerOK))
                break;
            CommitPlanEdit();
            RaiseTutorialEvent("NEW STRIKE PLAN");
            break;
        case PlanCloseButton:
            if (CheckTutorialControlAllowed(TutorialControl::StrikePlannerCancel)) CancelPlanEdit();
            break;
        case DetailedViewButton:
            if (CheckTutorialControlAllowed(TutorialControl::StrikePlannerAdvanced)) ShowDetailedView(plan);
            break;
        case SavePlanButton:
        case LoadPlanButton:
            IsTutorialRunning() ? ShowTutorialBlockedMessage() : ShowPlanFileDialog(button == SavePlanButton);
            break;
        default:
            return false;
    }
    return true;
}

void OpenNameBox(const StrategicPlan& plan) {
    SubPlanPanelState& state = GetPanelState(plan);
    // The box lives on the heap so that its text keeps its address while the field works on it.
    state.nameBox = std::make_unique<PlanNameBox>();
    PlanNameBox& box = *state.nameBox;
    CopyStringBounded(box.text, plan.GetDisplayName());
    // The place is captured by reference because DrawName sets it anew with each drawing; the
    // field thus follows the window when it moves. The state owns the box, so the reference stays
    // valid as long as the field.
    auto draw = [&place = state.namePlace](const char* text, const char* before, const char* after) {
        SetDrawColor(PaletteTitle);
        DrawTextFieldContent(text, before, after, place.x, place.y, PlanNameSize);
    };
    InitTextField(box.field, box.text, sizeof box.text, draw, nullptr);
    box.field.acceptEmpty = true;
}

void ClickName(const StrategicPlan& plan) {
    SubPlanPanelState& state = GetPanelState(plan);
    if (!state.nameBox) OpenNameBox(plan);
    TextField& field = state.nameBox->field;
    // The caret search must measure with the same face that DrawName writes in, or the click would
    // land on the wrong letter.
    const FontFaceScope face(FontBasic);
    const int caret =
        GetTextFieldClickIndex(field.text.c_str(), field.caret, PlanNameSize, state.namePlace.x, state.namePlace.y);
    if (caret >= 0) field.caret = caret;
}

void TypeName(StrategicPlan& plan, const InputRecord& event) {
    std::unique_ptr<PlanNameBox>& box = GetPanelState(plan).nameBox;
    // Quotation marks are dropped before they reach the field.
    if (event.Is(KeyCharacter) && event.character == '"') return;
    HandleTextFieldEvent(box->field, &event);
    if (!box->field.finished) return;
    // With another result the typed text is discarded. The box goes after the rename, since the
    // text lives in it.
    if (box->field.result == 1) plan.Rename(box->text);
    box.reset();
}

}  // namespace

// Handles the button going down: it starts drags and the placing of an area. HandlePanelClick ends
// the drags on release.
void HandlePanelPress(SubPlanPanelState& state) {
    if (state.hover.rangeSlider) StartScrollBarDrag(state.rangeSlider);
    for (ScrolledList* list : ListScrolledLists(state))
        if (list->hovered) list->GrabBar();
    if (state.pickMode == SubPlanPanelState::PickAreas && state.hover.preview) StartPlacingArea(state);
}

bool HandlePanelClick(StrategicPlan& plan, bool rightButton) {
    SubPlanPanelState& state = GetPanelState(plan);
    // A copy, because the handlers below may clear the notes or let the plan go.
    const PlanPanelHover hover = state.hover;
    // Comes first, so that a drag released over a row or button doesn't also click it.
    if (ReleaseBars(state)) return true;
    if (HandleSubPlanPanelClick(plan, rightButton)) {
        state.hover = {.panel = hover.panel};  // what it pointed to may be gone
        return true;
    }
    if (rightButton) return hover.panel;
    if (PressWindowButton(plan, hover.button)) return true;
    if (hover.icon >= 0) {
        plan.Icon = hover.icon;
        RaiseTutorialEvent("SP_ICON");
        Play(SwitchSound);
    } else if (hover.name) {
        ClickName(plan);
    }
    // A click in the window is taken even where it hits nothing, so the caller can keep it from
    // what lies beneath.
    return hover.panel;
}

bool HandleOpenPlanKey(const InputRecord& event) {
    if (!ThePlans.OpenPlan || event.kind != KeyInput) return false;
    SubPlanPanelState& state = GetPanelState(*ThePlans.OpenPlan);
    // While a name is typed, keys all count as taken, even those the field drops. Escape and Enter
    // then go to the field and don't step back.
    if (state.nameBox) {
        TypeName(*ThePlans.OpenPlan, event);
        return true;
    }
    const bool leaves = event.IsKeyPress(ALLEGRO_KEY_ESCAPE) || event.IsKeyPress(ALLEGRO_KEY_ENTER) ||
                        event.IsKeyPress(ALLEGRO_KEY_PAD_ENTER);
    // False when there is nothing to step out of, which leaves the key to the caller.
    return leaves && StepBackSubPlanPanel(state);
}

bool ForwardWheelToOpenPlan(float delta) {
    if (!ThePlans.OpenPlan) return false;
    // The first list under the mouse gets the wheel, going by the notes of the last drawing.
    for (ScrolledList* list : ListScrolledLists(GetPanelState(*ThePlans.OpenPlan)))
        if (list->hovered) {
            list->Scroll(delta);
            return true;
        }
    return false;
}

bool ForwardScrollToPlan(float dx, float dy) {
    if (!ThePlans.OpenPlan) return false;
    if (PlayerAISubPlan* shown = GetPanelState(*ThePlans.OpenPlan).selected) {
        shown->PreviewPan.x += dx;
        shown->PreviewPan.y += dy;
    }
    // The movement is taken even if no sub-plan is selected, so an open plan holds the game's map
    // still.
    return true;
}

bool ForwardZoomToPlan(float factor) {
    if (!ThePlans.OpenPlan) return false;
    SubPlanPanelState& state = GetPanelState(*ThePlans.OpenPlan);
    if (state.hover.preview) ZoomSubPlanPreview(state, factor);
    // Zooms only over the preview, but takes the wheel over the whole window.
    return state.hover.panel;
}
