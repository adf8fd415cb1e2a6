// The window of the open plan: its head, one of two bodies, and its buttons.
#include <algorithm>
#include <cmath>

#include "core/text/language.h"
#include "core/text/text_format.h"
#include "core/usage_counters.h"
#include "graph/batch2d.h"
#include "graph/fonts.h"
#include "rules/units/states.h"
#include "ui/message_popup.h"
#include "ui/skin_frame.h"
#include "ui/tooltip.h"
#include "warplan/strategic_plan.h"
#include "warplan/view/panel_parts.h"
#include "warplan/view/plan_panels.h"

using namespace hudkit;

namespace {

constexpr int PriorityText = 2617, FirstHintText = 3288;
constexpr float ButtonWidth = 300, ButtonGap = 12, EdgeGap = 20;

float GetHeadHeight() { return SkinHeight(Planner_HeaderCenter) + Sy(EdgeGap); }
float GetFootHeight() { return SkinHeight(Main2_Button_Left) + Sy(EdgeGap); }

void DrawName(const StrategicPlan& plan, const Box& place) {
    SubPlanPanelState& state = GetPanelState(plan);
    const FontFaceScope face(FontBasic);
    // Kept in the state because the text field's draw function and the caret search in ClickName
    // need the same place.
    state.namePlace = {std::round(place.x), std::round(place.CentreY() - LineHeight(PlanNameSize) / 2)};
    const std::string name = state.nameBox ? state.nameBox->text : plan.GetDisplayName();
    // The field reaches a little past the name, so the free space further right doesn't react to
    // the mouse.
    const Box field{place.x - Sx(12), place.CentreY() - 0.75f * LineHeight(PlanNameSize),
                    std::min(TextWidth(name, PlanNameSize) + Sx(128), place.width), 1.5f * LineHeight(PlanNameSize)};
    state.hover.name = field.HasMouse();
    const ClipScope clip({field.x, field.y, place.width, field.height});
    if (state.nameBox || state.hover.name) Fill(field, ScaledColor(PaletteInk, state.nameBox ? 0.8f : 0.35f));
    // Sends out the sprites gathered so far, so that the name comes on top of the fill.
    FlushSpriteBatch();
    if (state.nameBox)
        RedrawTextField(state.nameBox->field);
    else
        Write(state.namePlace.x, state.namePlace.y, name, PlanNameSize, PaletteTitle);
}

void DrawFreeIcons(const Box& place, PlanPanelHover& hover) {
    const auto isFree = MarkFreeIcons();
    // Counts as one when no icon is free, which keeps the division below from having a zero
    // divisor.
    const float count = float(std::max<int64_t>(std::ranges::count(isFree, true), 1));
    // Icons stand three quarters of the height apart, or closer if they wouldn't fit. In a place
    // 300 wide and 80 high, 4 icons get a pitch of 60 and 10 icons a pitch of 30.
    const float pitch = std::min(0.75f * place.height, place.width / count);
    // The centre of the first icon, so that the row ends at the right edge: 4 icons with a pitch
    // of 60 start 210 before it and the last centre lies 30 before it.
    float x = place.Right() - pitch * (count - 0.5f);
    for (int icon = 0; icon < PlanIconCount; icon++) {
        if (!isFree[icon]) continue;
        const Box box = SquareAround(x, place.CentreY(), pitch / 1.1f);
        Paint(Planner_Icon_Nuclear + icon, box, box.HasMouse() ? PaletteHovered : PaletteFrame);
        if (box.HasMouse()) hover.icon = icon;
        x += pitch;
    }
}

// The plan's icon in the middle, its name on one side and the icons to choose from on the other.
void DrawHead(const StrategicPlan& plan, const Box& window) {
    const Box head{window.x, window.y, window.width, SkinHeight(Planner_HeaderCenter)};
    DrawThreeSlice(Planner_Icon_Background_Left, head.x, head.y, head.width);
    DrawFiveSliceBar(Planner_HeaderLeft, head.x, head.y, head.width / 2);
    PaintFitted(GetIconSprite(plan), SquareAround(head.CentreX(), head.CentreY(), 0.72f * head.height), PaletteSand);
    // The width left on either side of the icon in the middle: a head 1200 wide and 100 high with
    // a margin of 32 leaves 600 - 75 - 32 = 493.
    const float margin = Sx(32), half = head.width / 2 - 0.75f * head.height - margin;
    DrawFreeIcons({head.Right() - margin - half, head.y, half, head.height}, GetPanelState(plan).hover);
    DrawName(plan, {head.x + margin, head.y, half, head.height});
}

void DrawFoot(const StrategicPlan& plan, const Box& window) {
    SubPlanPanelState& state = GetPanelState(plan);
    std::vector<PlanButton> left{SavePlanButton, LoadPlanButton},
        right{DetailedViewButton, PlanOkButton, PlanCloseButton};
    // While a side is edited there is no close button, and the other side can be reached directly.
    // OK then leads back out of the editor, see PressWindowButton.
    if (state.editor != PlanSide::Neither) {
        left.clear();
        right = {state.editor == PlanSide::Attackers ? EditTargetsButton : EditAttackersButton, PlanOkButton};
    } else if (plan.DetailedView) {
        right = {EditAttackersButton, EditTargetsButton, PlanOkButton, PlanCloseButton};
    }
    const float pitch = std::min(Sx(ButtonWidth + ButtonGap), window.width / 5.5f), width = pitch - Sx(ButtonGap);
    const float y = window.Bottom() - SkinHeight(Main2_Button_Left);
    float x = window.x;
    for (PlanButton button : left) DrawPlanButton(std::exchange(x, x + pitch), y, width, button, state.hover);
    // OK keeps its place: a second click must not cancel the plan.
    const size_t places = right.size() + (state.editor != PlanSide::Neither);
    // A pitch includes the gap after its button, so one gap is added to bring the last button
    // flush with the window's edge. In an editor the two buttons count as three places, which puts
    // OK two pitches from the end, just where it stands when the close button follows it.
    x = window.Right() + Sx(ButtonGap) - pitch * float(places);
    for (PlanButton button : right) DrawPlanButton(std::exchange(x, x + pitch), y, width, button, state.hover);
}

void ShowPlannerHint(UsageCounter counter) {
    if (IsHintShown(counter)) WriteHint(MouseX() + Sx(32), MouseY() + Sy(144), FirstHintText + int(counter), Left);
}

void DrawTooltips(SubPlanPanelState& state) {
    const PlanPanelHover& hover = state.hover;
    if (hover.unitType && state.selected) {
        std::string label = NameOf(*hover.unitType);
        // Priorities count from 0 and are shown from 1. The number comes from the targets' list,
        // so it is added only when the mouse is over the targets.
        const int priority = TypePriorities(state.selected->Targets.AllowedTypes).Of(*hover.unitType);
        if (hover.side == PlanSide::Targets && priority >= 0)
            label += FormatText(" · %s %d", GetUIString(PriorityText), priority + 1);
        const bool staysAboard = hover.side == PlanSide::Attackers &&
                                 IsInTypeList(*hover.unitType, state.selected->Attackers.AllowedTypes) &&
                                 state.selected->LeavesAboard({MakeUnitTypeCount(hover.unitType, 0)});
        if (staysAboard) label += std::string("\n") + GetUIString(LeftAboardText);
        DrawTooltip({label, Sx(768)});
    }
    // The first match wins, so a circle goes before a region and a region before a unit type. The
    // same things under the mouse in the collection editor set no row and get no hint.
    if (hover.area && !state.placing && !hover.unit && (hover.row || hover.preview))
        ShowPlannerHint(UsageCounter::RightClickRemovePoint);
    else if (hover.row && hover.region)
        ShowPlannerHint(UsageCounter::RightClickRemoveRegion);
    else if (hover.row && hover.unitType)
        ShowPlannerHint(UsageCounter::RightClickRemoveUT);
}

void DrawPlanEditor(StrategicPlan& plan) {
    SubPlanPanelState& state = GetPanelState(plan);
    // The parts drawn below only add notes, so old ones must go first. Clicks that come between
    // two drawings act on what this one leaves.
    state.hover = {};
    // This can switch the detailed view on but not off, so a plan the player has switched over
    // stays that way.
    plan.DetailedView |= plan.NeedsDetailedView();
    std::optional<SimplePlanForm> form;
    if (!plan.DetailedView) {
        // The simple form shows the first sub-plan and selects it; the plan must have at least one
        // here.
        SelectSubPlan(state, plan.SubPlans.front().get());
        form.emplace(*state.selected);
    }
    const Vec2 body = form ? form->Size() : GetSubPlanPanelSize();
    Box window = WholeScreen().Resized(std::round(body.x), std::round(GetHeadHeight() + body.y + GetFootHeight()));
    // Beside what a lesson says at the right.
    const PopupDialog& message = MessagePopupDialog;
    if (IsMessagePopupOpen() && MessagePopupState.gameOnly && message.x > ScreenWidth() / 2)
        window.x = std::max(Sx(24), std::min(window.x, message.x - Sx(64) - window.width));
    window.x = std::round(window.x);
    window.y = std::round(std::max(window.y - Sy(64), Sy(32)));  // clear of the buttons at the lower edge

    FinishLayer();
    DrawWindowFrame(window.x, window.y, window.width, window.height);
    // A negative inset grows the box by the frame, so the mouse on the frame counts as over the
    // window.
    state.window = window.Inset(-SkinWidth(Main2_WindowTop_Left), -SkinHeight(Main2_WindowTop_Left));
    // Needs the new window box and the cleared hover, so it comes after both.
    NoteMouseOverOpenPlan();
    DrawHead(plan, window);
    DrawFoot(plan, window);
    if (form)
        form->Draw(window.x, window.y + GetHeadHeight(), state);
    else
        DrawSubPlanPanel(plan, window.x, window.y + GetHeadHeight());
    // Reads what the other parts noted in this drawing, so it must come after them.
    DrawTooltips(state);
    FinishLayer();
}

}  // namespace

void DrawOpenPlan() {
    if (!ThePlans.OpenPlan) return;
    const FontFaceScope face(FontCondensed);
    DrawPlanEditor(*ThePlans.OpenPlan);
    // Goes to the plan in the slot, not to OpenPlan, which for a running plan is the edited copy.
    ThePlans.Slots[ThePlans.OpenSlot]->HighlightAttackers();
}

void NoteMouseOverOpenPlan() {
    if (!ThePlans.OpenPlan) return;
    SubPlanPanelState& state = GetPanelState(*ThePlans.OpenPlan);
    state.hover.panel = state.window.HasMouse();
}

bool IsMouseOverOpenPlan() { return ThePlans.OpenPlan && GetPanelState(*ThePlans.OpenPlan).hover.panel; }
