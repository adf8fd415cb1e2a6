/*
 * Draws the options screen and applies a choice to its setting as soon as it is made.
 * RunOptionsScreen copies the settings before it runs the screen; accepting writes the config
 * file, cancelling puts the copies back and redoes their effect on music, language and display.
 * Draw splits the window into boxes and the drawing methods cut their parts off these, so the
 * order of the calls is the layout. Texts and states are looked up in every drawing, so a new
 * language or mode shows without further work.
 */
#include "menus/options/options_screen.h"

#include <algorithm>
#include <cmath>
#include <tuple>

#include "core/files/settings.h"
#include "core/text/language.h"
#include "core/text/text.h"
#include "core/text/text_format.h"
#include "core/ui_clock.h"
#include "graph/color.h"
#include "graph/sound.h"
#include "menus/main/main_menu.h"
#include "menus/menu_screen.h"
#include "menus/options/display_change.h"
#include "menus/user_files.h"
#include "ui/check_box.h"
#include "ui/message_popup.h"
#include "ui/music.h"
#include "ui/texts.h"

namespace {

enum {
    DisplayChangedText = 1170,
    DisplayChangedTitle = 1171,
    ModeSizeText = 1271,
    DesktopModeText = 1272,
    BorderlessText = 1274,
    LanguageText = 1276,
    OptionsTitleText = 2452,
    DisplayText = 2453,
    MonitorText = 2454,
    SoundVolumeText = 2455,
    MusicVolumeText = 2456,
    ScrollSpeedText = 2457,
    AutoSaveText = 2458,
    AutoSavePeriodText = 2459,
    AutoSaveMinutesText = 3562,
    HotkeysText = 2764,
    AutopauseText = 2786,
    InertialZoomText = 2873,
    InertialPanText = 2874,
    GameplayText = 3408,
};
constexpr float LoudestVolume = 250;

// Settings with the values that they had when it was made.
template <class... Types>
class SettingsSnapshot {
  public:
    explicit SettingsSnapshot(Setting<Types>&... settings) : m_settings(settings...), m_values(settings.Get()...) {}
    bool Changed() const {
        return m_values != std::apply([](auto&... settings) { return std::tuple(settings.Get()...); }, m_settings);
    }
    // Assigning the values to the tuple of references writes through to each setting; the
    // references stay bound to the same settings.
    void Restore() { m_settings = m_values; }

  private:
    std::tuple<Setting<Types>&...> m_settings;
    std::tuple<Types...> m_values;
};

// Gives the place in LanguageList, which is the number that ChangeLanguage takes, or -1 when no
// folder matches.
int FindLanguage(const std::string& folder) {
    const std::vector<LanguageInfo>& languages = LanguageList();
    auto found = std::ranges::find_if(languages, [&](const auto& entry) { return EqualNoCase(entry.Folder, folder); });
    return found == languages.end() ? -1 : int(found - languages.begin());
}

void ShowDisplayChangeNotice() {
    constexpr int DisplayChangedSound = 86;
    ShowNoticePopup(GetUIString(DisplayChangedText), DisplayChangedTitle);
    MessagePopupState.sizeKind = 1;
    RestartMenuFadeIn();
    PlayMenuSound(DisplayChangedSound);
}

class OptionsScreen : public MenuScreen {
    void Draw() override;
    void DrawLanguages(Box& column);
    void DrawSliders(Box& column);
    void DrawSwitches(Box column);
    void DrawDisplayColumn(Box column);
    void DrawMonitors(Box row);
    float DrawModes(Box area);
    bool SettingSlider(const Box& place, Setting<float>& setting, float left, float right);
    void ChooseMode(DisplayMode mode);
    void ChooseMonitor(int monitor);

    // A window has the size that it was given, whatever the settings say.
    static DisplayMode SelectedMode() {
        return FullScreen ? DesktopMode : DisplayMode{DisplaySize.width, DisplaySize.height};
    }

    // These are made in the order of their declaration: the monitor is clamped by the count, then
    // the modes are listed for the clamped monitor. A stored MonitorNum of 2 with two monitors
    // becomes 1.
    const int m_monitors = CountMonitors();
    int m_monitor = std::clamp<int>(MonitorNum, 0, m_monitors - 1);
    std::vector<DisplayMode> m_modes = ListMonitorModes(m_monitor);
    MenuScrollList m_modeList;
};

// Full screen also switches NoWindowBorders on, and it stays on when a window size is chosen
// afterwards.
void OptionsScreen::ChooseMode(DisplayMode mode) {
    FullScreen = mode == DesktopMode;
    if (FullScreen) NoWindowBorders = true;
    ScreenSize = mode;
    RecreateDisplay();
}

// The listed sizes belong to one monitor, so the list is renewed and no size is carried over: a
// change of monitor ends in full screen.
void OptionsScreen::ChooseMonitor(int monitor) {
    MonitorNum = m_monitor = monitor;
    m_modes = ListMonitorModes(monitor);
    ChooseMode(DesktopMode);
}

bool OptionsScreen::SettingSlider(const Box& place, Setting<float>& setting, float left, float right) {
    float value = setting;
    // Slider writes to a plain float, so it gets a copy, and the setting is assigned only after a
    // move.
    bool moved = Slider(place, value, left, right, 1);
    if (moved) setting = value;
    return moved;
}

void OptionsScreen::DrawLanguages(Box& column) {
    DrawMenuCaption(column.TakeTop(MenuUnits(60), MenuUnits(12)), GetUIString(LanguageText), 4);
    for (int index = 0; const LanguageInfo& language : LanguageList()) {
        ListRow(column.TakeTop(MenuUnits(56)), language.Display, 4, language.Current,
                [index] { ChangeLanguage(index); });
        index++;
    }
    column.TakeTop(MenuUnits(32));
}

void OptionsScreen::DrawSliders(Box& column) {
    constexpr float LongestAutoSavePeriod = 120, SecondsPerPeriod = 20, SlowestScrolling = -2, FastestScrolling = -45;
    auto caption = [&](int text, std::string_view value = {}) {
        return SliderCaption(column, GetUIString(text), value);
    };
    if (SettingSlider(caption(SoundVolumeText), SoundVolume, 0, LoudestVolume))
        PlaySoundEffect(VolumeSampleSound, true, true);
    if (SettingSlider(caption(MusicVolumeText), MusicVolume, 0, LoudestVolume)) SetMusicVolume(MusicVolume);
    // AutoSavePeriod counts steps of 20 seconds: 3 gives 60 seconds and is shown as 1 minute, 4
    // gives 80 and is shown in seconds, the longest 120 gives 40 minutes. A value such as 0.01
    // rounds to 0 seconds, and the test of !seconds keeps it from being shown as 0 minutes.
    const long seconds = std::lround(AutoSavePeriod * SecondsPerPeriod);
    std::string period = AutoSavePeriod <= 0        ? GetUIString(OffText)
                         : seconds % 60 || !seconds ? FormatText(GetUIString(AutoSavePeriodText), seconds)
                                                    : FormatText(GetUIString(AutoSaveMinutesText), seconds / 60);
    SettingSlider(caption(AutoSaveText, period), AutoSavePeriod, 0, LongestAutoSavePeriod);
    // Scroll speeds are negative, so the slider runs from -2 at the left down to -45 at the right.
    SettingSlider(caption(ScrollSpeedText), MouseScrollSpeed, SlowestScrolling, FastestScrolling);
}

void OptionsScreen::DrawSwitches(Box column) {
    const float row = MenuUnits(56), gap = MenuUnits(12);
    CheckBox(column.TakeTop(row), GetUIString(InertialZoomText), InertialZoom, [] { InertialZoom = !InertialZoom; });
    CheckBox(column.TakeTop(row), GetUIString(InertialPanText), InertialPan, [] { InertialPan = !InertialPan; });
    SmallButton(column.TakeBottom(MenuUnits(60), gap), GameplayText, RunGameplayOptionsDialog);
    Box pair = column.TakeBottom(MenuUnits(60));
    // The left button gets half of what the gap leaves, rounded down, and the right one the rest:
    // a width of 661 with a gap of 12 gives 324 and 325.
    SmallButton(pair.TakeLeft(std::floor((pair.width - gap) / 2), gap), HotkeysText, RunHotkeysDialog);
    SmallButton(pair, AutopauseText, RunAutopauseDialog);
}

float OptionsScreen::DrawModes(Box area) {
    const float row = MenuUnits(56);
    std::vector<DisplayMode> modes = m_modes;
    // A window may have a size that the monitor doesn't list. It is then added to the copy as the
    // second entry, so that a row is marked as selected; m_modes must have at least one entry for
    // that place to exist.
    if (!std::ranges::count(modes, SelectedMode())) modes.insert(modes.begin() + 1, SelectedMode());
    for (DisplayMode mode : modes) {
        std::string name = mode == DesktopMode ? GetUIString(DesktopModeText)
                                               : FormatText(GetUIString(ModeSizeText), mode[0], mode[1]);
        auto choose = [this, mode] {
            // Another click on the selected row must not recreate the display.
            if (mode != SelectedMode()) ChooseMode(mode);
        };
        ListRow(area.TakeTop(row), name, 4, mode == SelectedMode(), choose, TextAlign::Centre);
    }
    // Scrolled is given the height of all rows, also of those out of view: 10 modes make 560 menu
    // units.
    return row * float(modes.size());
}

void OptionsScreen::DrawMonitors(Box row) {
    // The squares are cut off from the right, so the loop runs from the last monitor to the first
    // and number 1 ends up leftmost. The numbers shown start at 1, those in MonitorNum at 0.
    for (int monitor = m_monitors; monitor-- > 0;) {
        Box square = row.TakeRight(row.height, MenuUnits(12));
        BatchCheckBox(square, CheckMark::None);
        auto choose = [this, monitor] {
            if (monitor != m_monitor) ChooseMonitor(monitor);
        };
        bool hovered = OnClick(square.HasMouse(), ClickSound, choose);
        DrawMenuText(square, std::to_string(monitor + 1), 4,
                     monitor == m_monitor ? PaletteSand : MenuRowColor(hovered, false), TextAlign::Centre);
    }
    DrawMenuText(row, GetUIString(MonitorText), 3, PaletteText);
}

void OptionsScreen::DrawDisplayColumn(Box column) {
    DrawMenuCaption(column.TakeTop(MenuUnits(60), MenuUnits(20)), GetUIString(DisplayText), 4);
    DrawMonitors(column.TakeBottom(MenuUnits(60), MenuUnits(12)));
    // The strip is taken even when the box isn't drawn, so the mode list keeps its height between
    // full screen and window.
    Box borderless = column.TakeBottom(MenuUnits(60), MenuUnits(20));
    if (SelectedMode() != DesktopMode)
        CheckBox(borderless, GetUIString(BorderlessText), NoWindowBorders, [] {
            NoWindowBorders = !NoWindowBorders;
            RecreateDisplay();
        });
    DrawMenuInset(column);
    Scrolled(m_modeList, column.Inset(MenuUnits(8)), [this](Box area) { return DrawModes(area); });
}

void OptionsScreen::Draw() {
    ActiveScreen = ScreenOptions;
    // Each language adds the 56 units of its row in DrawLanguages: three languages make a height
    // of 1188.
    Box window = BeginWindow(MenuUnits(1200), MenuUnits(1020 + 56 * float(LanguageList().size())),
                             GetUIString(OptionsTitleText));
    AcceptCancelButtons(window);
    Box left = window.TakeLeft(MenuUnits(660), MenuUnits(48));
    DrawLanguages(left);
    DrawSliders(left);
    DrawSwitches(left);
    DrawDisplayColumn(window);
}

}  // namespace

void RunOptionsScreen() {
    // The snapshots are apart because their outcomes differ: after accepting, a change in the
    // first brings the notice and one of VSYNC doesn't; after cancelling, either recreates the
    // display. The third also holds settings without a control on this screen, so that their
    // changes while it runs are taken back too.
    SettingsSnapshot display(MonitorNum, ScreenSize, FullScreen, NoWindowBorders);
    SettingsSnapshot verticalSync(VSYNC);
    SettingsSnapshot others(SoundVolume, MusicVolume, AutoSavePeriod, InertialZoom, InertialPan, MouseScrollSpeed,
                            ScrollWithMouseAtScreenBorderMainScreen, DrawFPS, CapFPS, AutoGroupUnitsOnZoom,
                            ScrollMapWithLeftClick, ShowUnitFaction, ShowRangesForAllSelectedUnits,
                            DoubleClickSelectsVisibleOnly, DrawTraces, DrawShadows, DrawExhaust, DrawPollution,
                            DrawScorchMarks, DrawNameplates, DrawWater, DrawExplosions, KeepFPS);
    const std::string language = Locale;

    if (OptionsScreen().Run()) {
        if (display.Changed()) ShowDisplayChangeNotice();
        if (!WriteConfigFile()) ShowWriteFailure("VARN.CFG");
        return;
    }
    // The volume must be back in its setting before SetMusicVolume reads it.
    others.Restore();
    SetMusicVolume(MusicVolume);
    if (Locale.Get() != language) ChangeLanguage(FindLanguage(language));
    if (!display.Changed() && !verticalSync.Changed()) return;
    display.Restore();
    verticalSync.Restore();
    RecreateDisplay();
}
