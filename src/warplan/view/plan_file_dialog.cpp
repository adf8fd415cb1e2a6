#include "core/text/language.h"
#include "core/text/text_format.h"
#include "menus/list_dialog.h"
#include "ui/message_popup.h"
#include "ui/texts.h"
#include "ui/timed_message.h"
#include "warplan/plan_files.h"
#include "warplan/strategic_plan.h"
#include "warplan/view/plan_panels.h"

enum { PlanAnewText = 4900 };

void ShowPlanFileDialog(bool save) {
    const std::optional<PresetChoice> choice =
        ChoosePresetFile({.title = GetUIString(save ? SaveFileText : LoadFileText),
                          .asksForName = save,
                          .firstEntry = GetUIString(save ? NewSaveText : PlanAnewText),
                          .drawBehind = DrawOpenPlan},
                         "WarPlanner/save", ".wp", true);
    StrategicPlan* plan = ThePlans.OpenPlan;
    if (!choice || !plan) return;
    if (save) {
        if (!WritePlanFile(*plan, choice->path, choice->name))
            ShowErrorPopup("%s", FormatText(GetUIString(CannotWriteText), choice->path).c_str());
    } else if (choice->path.empty()) {
        StrategicPlan& running = *ThePlans.Slots[ThePlans.OpenSlot];
        running.StopAll(false);
        for (const auto& subPlan : running.SubPlans) subPlan->ResetRun();
    } else if (ReadPlanFile(*plan, choice->path)) {
        plan->UpdateDetailedView();  // the simple form shows the range, too
    } else {
        ShowTimedMessage(GetUIString(UnusableFileText), 8)->background = true;
    }
}
