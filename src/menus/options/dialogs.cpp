/*
 * Runs two option dialogs on top of MenuScreen: one for which events pause the game, one for
 * switches of input and graphics. The first works on a copy, which is written and passed on to a
 * running game only when the player accepts. The second changes the settings at the moment of the
 * click, so Escape takes nothing back. Both draw their rows inside a scroll list, whose content
 * function returns the height of the rows.
 */
#include <algorithm>
#include <cmath>
#include <span>

#include "core/files/settings.h"
#include "core/text/language.h"
#include "core/threads/world_slot.h"
#include "graph/color.h"
#include "menus/menu_screen.h"
#include "menus/options/display_change.h"
#include "menus/options/options_screen.h"
#include "menus/user_files.h"
#include "net/messages/events.h"
#include "session/journal/files.h"
#include "session/journal/log.h"
#include "state/player.h"
#include "ui/check_box.h"
#include "ui/hud_skin.h"
#include "ui/input.h"
#include "ui/texts.h"

namespace {

enum {
    AutopauseTitle = 2785,
    FrameRateCapText = 3394,
    VerticalSyncText = 3395,
    AutopauseMeaningText = 3560,
    AutopauseRuleText = 3561,
};

// ---- Which events pause the game ----

// The standing choice, or what a running game has been told since, in its journal.
std::vector<AutopauseEntry> ListPauseChoices(bool inGame) {
    std::vector<AutopauseEntry> entries = ReadAutopauseSettings();
    if (!inGame) return entries;
    for (AutopauseEntry& entry : entries)
        if (const EventCode* code = FindEventCode(entry.code)) {
            // An event without a code keeps the choice from the settings. For the others ignoring
            // outranks pausing, so the two flags are never both set here.
            entry.ignore = code->ignore[LocalPlayer];
            entry.pause = !entry.ignore && code->pause[LocalPlayer];
        }
    return entries;
}

class AutopauseDialog : public MenuScreen {
  public:
    // Members are initialised in the order they are declared, and the next two depend on this one.
    // It also guards the indexing by LocalPlayer, which may be negative.
    const bool inGame = GetCurrentWorld() && LocalPlayer >= 0;
    std::vector<AutopauseEntry> entries = ListPauseChoices(inGame);
    bool pauses = !inGame || !AutoPauseOff[LocalPlayer];

  private:
    void Draw() override;
    void DrawEntry(Box row, AutopauseEntry& entry);

    MenuScrollList m_list;
};

// Ignored, pausing, only shown, and round again.
void CycleState(AutopauseEntry& entry) {
    // As (ignore, pause) the states go (1, 0), (0, 1), (0, 0) and back to (1, 0). The old value is
    // saved because ignore is overwritten before pause is worked out from it.
    bool wasIgnored = entry.ignore;
    entry.ignore = !entry.ignore && !entry.pause;
    entry.pause = wasIgnored;
}

void AutopauseDialog::DrawEntry(Box row, AutopauseEntry& entry) {
    // The click comes after the drawing, so the reference must still hold then. It does, as the
    // dialog never adds or removes entries.
    bool hovered = OnClick(row.HasMouse(), ToggleSound, [&entry] { CycleState(entry); });
    DrawMenuRowMark(row, hovered, false);
    Box box = row.TakeLeft(row.height, MenuUnits(12)).Inset(MenuUnits(8));
    // A cross stands for ignored, a tick for pausing and an empty box for only shown.
    BatchCheckBox(box, entry.ignore ? CheckMark::Cross : TickIf(entry.pause));
    DrawMenuText(row, GetUIString(entry.code), 3,
                 entry.ignore && !hovered ? MenuDisabledColor : MenuRowColor(hovered, false));
}

void AutopauseDialog::Draw() {
    Box window = BeginWindow(MenuUnits(1000), MenuUnits(1300), GetUIString(AutopauseTitle));
    // The buttons come off the bottom before the text comes off the top, so the list gets whatever
    // height is left between them.
    AcceptCancelButtons(window);
    window.TakeTop(DrawMenuParagraph(window, GetUIString(AutopauseMeaningText), 2, PaletteText), MenuUnits(12));
    // The switch belongs to the game; the journal has it too.
    if (inGame)
        CheckBox(window.TakeTop(MenuUnits(56), MenuUnits(12)), GetUIString(PauseOnEventsText), pauses,
                 [this] { pauses = !pauses; });
    else
        window.TakeTop(DrawMenuParagraph(window, GetUIString(AutopauseRuleText), 2, PaletteDim), MenuUnits(32));
    DrawMenuInset(window);
    Scrolled(m_list, window.Inset(MenuUnits(8)), [this](Box area) {
        const float row = MenuUnits(56);
        for (AutopauseEntry& entry : entries) DrawEntry(area.TakeTop(row), entry);
        return row * float(entries.size());
    });
}

// ---- Switches of input and graphics ----

struct Switch {
    int text;
    // A reference to the live setting, which lets the tables be const while a click still changes
    // the setting itself.
    Setting<bool>& setting;
};
const Switch MouseSwitches[] = {{2875, ScrollWithMouseAtScreenBorderMainScreen}, {3397, ScrollMapWithLeftClick}};
const Switch UnitSwitches[] = {{3396, AutoGroupUnitsOnZoom},
                               {3398, ShowUnitFaction},
                               {3409, ShowRangesForAllSelectedUnits},
                               {3426, DoubleClickSelectsVisibleOnly}};
const Switch GraphicsSwitches[] = {{3399, DrawTraces},    {3400, DrawShadows},     {3401, DrawExhaust},
                                   {3402, DrawPollution}, {3403, DrawScorchMarks}, {3404, DrawNameplates},
                                   {3405, DrawWater},     {3406, DrawExplosions},  {3407, KeepFPS}};
const Switch FrameSwitches[] = {{3393, DrawFPS}};
// These must stay in ascending order and begin with 0, as the search below relies on both. The 0
// is shown as a dash.
constexpr int FrameRateCaps[] = {0, 60, 90, 120, 144, 165, 240};

// Finds the largest listed cap that isn't above the setting. For 100 the first larger one is 120,
// so the result is 90; 300 gives 240. A negative setting counts as 0, which keeps the pointer from
// falling before the first element.
const int* FindShownFrameRateCap() { return std::ranges::upper_bound(FrameRateCaps, std::max<int>(CapFPS, 0)) - 1; }

class GameplayOptionsDialog : public MenuScreen {
    void Draw() override;
    bool Intercept(const InputRecord& record) override;
    float DrawRows(Box area);
    void DrawSwitches(Box& area, std::span<const Switch> switches);
    void DrawFrameRateCap(Box& area);

    MenuScrollList m_list;
};

bool GameplayOptionsDialog::Intercept(const InputRecord& record) {
    // Letting go of the button puts the setting on the step that the slider shows, so 100 becomes
    // 90. The answer is false because the release still has to reach the sliders and buttons.
    if (record.Is(LeftUp)) CapFPS = *FindShownFrameRateCap();
    return false;
}

void GameplayOptionsDialog::DrawSwitches(Box& area, std::span<const Switch> switches) {
    for (const Switch& option : switches)
        CheckBox(area.TakeTop(MenuUnits(54)), GetUIString(option.text), option.setting,
                 [&option] { option.setting = !option.setting; });
}

void GameplayOptionsDialog::DrawFrameRateCap(Box& area) {
    const int* reached = FindShownFrameRateCap();
    // The slider moves over positions in the table, not over frame rates: a cap of 90 is position
    // 2. The position isn't stored but found again from CapFPS in each frame.
    float step = float(reached - FrameRateCaps);
    Box place = SliderCaption(area, GetUIString(FrameRateCapText), *reached ? std::to_string(*reached) : "-");
    if (Slider(place, step, 0, float(std::size(FrameRateCaps) - 1), 1)) CapFPS = FrameRateCaps[int(step)];
}

float GameplayOptionsDialog::DrawRows(Box area) {
    // Every row taken off the top moves area.y down, so the difference at the end is the height
    // that the list needs for scrolling.
    const float top = area.y;
    for (std::span<const Switch> group : {std::span<const Switch>(MouseSwitches), {UnitSwitches}, {GraphicsSwitches}}) {
        DrawSwitches(area, group);
        DrawMenuSeparator(area.TakeTop(MenuUnits(28)));
    }
    DrawSwitches(area, FrameSwitches);
    CheckBox(area.TakeTop(MenuUnits(54), MenuUnits(20)), GetUIString(VerticalSyncText), VSYNC != 0,
             [] { VSYNC = VSYNC <= 0 ? 1 : 0; });
    DrawFrameRateCap(area);
    return area.y - top;
}

void GameplayOptionsDialog::Draw() {
    Box window = BeginWindow(MenuUnits(1000), MenuUnits(1400), GetUIString(OptionsText));
    Button(window.TakeBottom(MenuButtonHeight(), MenuUnits(32)).Centred(MenuUnits(300), MenuButtonHeight()), OkText,
           [this] { Close(true); });
    DrawMenuInset(window);
    Scrolled(m_list, window.Inset(MenuUnits(20)), [this](Box area) { return DrawRows(area); });
}

}  // namespace

void RunAutopauseDialog() {
    AutopauseDialog dialog;
    if (!dialog.Run()) return;
    // When the file can't be written, the player is told and the running game keeps its old
    // choices.
    if (!TryWriting([&] { WriteAutopauseSettings(dialog.entries); })) return ShowWriteFailure("autopause.txt");
    if (GetCurrentWorld()) ReadAutopauseConfig();
    // The event carries the reverse of the box: a ticked box sends false, for automatic pausing
    // not switched off.
    if (dialog.inGame) SendEventAutopause(LocalPlayer, !dialog.pauses);
}

void RunGameplayOptionsDialog() {
    // The result of Run doesn't matter, since the settings have already changed. Comparing with
    // the old value recreates the display only for a real change, not when the box was ticked and
    // unticked again.
    const int before = VSYNC;
    GameplayOptionsDialog().Run();
    if (VSYNC != before) RecreateDisplay();
}
