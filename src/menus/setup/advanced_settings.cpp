/*
 * Runs the dialog for a game's advanced rules, with its presets, its technology bans and the
 * room's name and password. Controls edit m_rules, a copy that RunAdvancedSettingsDialog applies
 * to the set-up after OK. Presets are different: saving or loading one changes the set-up at once,
 * and the copy is then taken anew. The name and password go straight into Session, so Cancel
 * doesn't bring them back. While m_pickedSide is set, the team picker lies over the page, which is
 * then drawn without the mouse and gets no keys or wheel.
 */
#include "menus/setup/advanced_settings.h"

#include <algorithm>
#include <utility>

#include <allegro5/keycodes.h>

#include "core/text/language.h"
#include "core/text/text.h"
#include "graph/color.h"
#include "graph/fonts.h"
#include "hud/economy/description_panels.h"
#include "hud/economy/research_tree.h"
#include "menus/list_dialog.h"
#include "menus/setup/dialogs.h"
#include "menus/setup/texts.h"
#include "menus/user_files.h"
#include "rules/units/unit_type.h"
#include "session/distribution.h"
#include "session/rule_editing.h"
#include "ui/input.h"
#include "ui/timed_message.h"

namespace {

enum {
    NewGameNameText = 141,
    NewEntryText = 216,
    SaveSettingsTitle = 407,
    LoadSettingsTitle = 408,
    StandardSettingsText = 409,
    UnusablePresetText = 684,
    RulesText = 2415,
    TechnologiesText = 2416,
    RenameText = 2435,
};
constexpr int TitleSize = 6, HintSize = 8;
constexpr int AnyRating = -5;

}  // namespace

AdvancedSettingsDialog::AdvancedSettingsDialog(GameParameters& setup, bool readOnly, bool newGame)
    : m_setup(setup), m_newGame(newGame) {
    m_readOnly = readOnly;
    m_hasOccupation = std::ranges::any_of(UnitTypes(), [](const UnitType* type) { return type->OccupationRadius > 0; });
    InitAdvancedSettings();
}

void AdvancedSettingsDialog::InitAdvancedSettings() {
    m_rules = m_setup;
    // Negative ratings all mean that any will do; they become the one negative value that the
    // slider has, its left end.
    if (m_rules.MinAllowedRating < 0) m_rules.MinAllowedRating = AnyRating;
    m_pickedSide = -1;
}

int AdvancedSettingsDialog::ChosenSide() const {
    // A selected side outside 0 to PlayerCount - 1 falls back to side 0, so the research trees
    // always get a valid side.
    return m_setup.SelectedSide >= 0 && m_setup.SelectedSide < PlayerCount ? m_setup.SelectedSide : 0;
}

MenuScreen::Action AdvancedSettingsDialog::Editing(Action action) const {
    return m_readOnly ? [] { PlayMenuSound(RefusedSound); } : std::move(action);
}

bool AdvancedSettingsDialog::Intercept(const InputRecord& record) {
    if (m_pickedSide < 0) return false;
    // Escape closes just the picker, not the dialog. Keys and wheel turns are reported as taken,
    // while clicks pass on to the action that the picker registers.
    if (record.IsKeyPress(ALLEGRO_KEY_ESCAPE)) m_pickedSide = -1;
    return record.kind == KeyInput || record.Is(WheelTurned);
}

// ---- Presets ----

void AdvancedSettingsDialog::ChooseSettingsPreset(bool saving) {
    std::optional<PresetChoice> choice =
        ChoosePresetFile({.title = GetUIString(saving ? SaveSettingsTitle : LoadSettingsTitle),
                          .asksForName = saving,
                          .firstEntry = GetUIString(saving ? NewEntryText : StandardSettingsText),
                          .drawBehind = [this] { DrawBehind(); }},
                         m_setup.MapPath, ".bin");
    if (!choice) return;
    if (saving) {
        // The preset is written from the set-up, so the edits must be moved there first. They stay
        // there even if the dialog is cancelled later.
        ApplyAdvancedSettings(m_rules, m_setup);
        if (!WriteUserFile(choice->path, [&](FileStruct& file) { m_setup.SavePreset(choice->name, file); }))
            ShowWriteFailure(choice->path);
    } else if (choice->path.empty()) {
        // An empty path means the first entry of the list, the standard settings.
        LoadStandardSettings(m_setup);
    } else if (!LoadSettingsPreset(m_setup, choice->path)) {
        ShowTimedMessage(GetUIString(UnusablePresetText), HintSize)->background = true;
        // Leaves before the copy is taken anew, so the edits made so far survive a preset that
        // can't be loaded.
        return;
    }
    InitAdvancedSettings();
}

// ---- The room's name and password ----

bool AdvancedSettingsDialog::EditInPlace(std::string& text, int capacity, const Box& place, int size,
                                         bool acceptEmpty) {
    // Marks the place as being edited while EditText runs, so that drawings made meanwhile leave
    // out the text there. They compare addresses, so `place` must be the member itself and not a
    // copy.
    m_editedPlace = &place;
    bool accepted = EditText(text, capacity, place, size, acceptEmpty);
    m_editedPlace = nullptr;
    return accepted;
}

void AdvancedSettingsDialog::EditGameName() {
    constexpr int Capacity = 256;
    // An empty name is not accepted, and links are masked only once an edit is accepted.
    if (EditInPlace(Session.lobbyName, Capacity, m_titlePlace, TitleSize, false)) MaskLinksInText(Session.lobbyName);
}

void AdvancedSettingsDialog::EditLobbyPassword() {
    constexpr int Capacity = 32;
    // Empty is accepted here, as that is how a password is taken away.
    EditInPlace(Session.lobbyPassword, Capacity, m_passwordPlace, 3, true);
}

// ---- Drawing ----

void AdvancedSettingsDialog::DrawTitle(Box bar) {
    if (!m_readOnly && !m_newGame)
        SmallButton(bar.TakeRight(MenuUnits(248), MenuUnits(20)), RenameText, [this] { EditGameName(); });
    // Stored after the button has taken its part, so the text field for the name doesn't cover the
    // button.
    m_titlePlace = bar;
    std::string_view name = m_newGame ? std::string_view(GetUIString(NewGameNameText)) : Session.lobbyName;
    DrawMenuCaption(bar, m_editedPlace == &m_titlePlace ? "" : name, TitleSize);
}

void AdvancedSettingsDialog::DrawButtons(Box row) {
    const float width = MenuUnits(300), gap = MenuUnits(20);
    // Cancel is placed first and so stands at the far right, in the same spot whether or not the
    // other buttons follow.
    Button(row.TakeRight(width, gap), CancelText, [this] { Close(false); });
    if (m_readOnly) return;
    Button(row.TakeRight(width), OkText, [this] { Close(true); });
    Button(row.TakeLeft(width, gap), SavePresetText, [this] { ChooseSettingsPreset(true); });
    Button(row.TakeLeft(width), LoadPresetText, [this] { ChooseSettingsPreset(false); });
}

// The trees show what is allowed as researched.
float AdvancedSettingsDialog::DrawTechnologyBanTree(Box area) {
    TechnologyLinkList& banned = m_rules.DisabledTechnologies;
    ScratchResearch research(ChosenSide());
    // The order counts: marking everything after the ban would show the banned technologies as
    // researched again.
    for (Technology* technology : Technologies.all) research.MarkResearched(*technology);
    research.Ban(banned);
    float bottom = area.y;
    Technology* found = DrawStackedResearchTrees(area.x, bottom, area.width, ChosenSide());
    // Behind the open picker the page is drawn without the mouse, so nothing counts as hovered and
    // no tooltip appears.
    m_hoveredTechnology = WholeScreen().HasMouse() ? found : nullptr;
    OnClick(m_hoveredTechnology, ClickSound, Editing([&banned, found] {
                // A click switches between banned and allowed. A technology with no points is
                // never added, so a click on it can only lift a ban.
                if (found->points > 0 && !IsTechnologyListed(banned, *found))
                    BanTechnology(banned, *found);
                else
                    UnbanTechnology(banned, *found);
            }));
    return bottom - area.y;
}

void AdvancedSettingsDialog::DrawAdvancedSettings() {
    const Box screen = WholeScreen();
    // The 860 units are the controls' 820 and their gap of 40, which leaves about half the
    // screen's width for the trees. A screen of 1920 by 1080 at scale 1 gives 1820 by 918.
    Box window = BeginWindow(MenuUnits(860) + 0.5f * screen.width, 0.85f * screen.height, {});
    const Box whole = window;
    auto drawPage = [&] {
        // Each part is cut from what the earlier ones left: title, buttons, controls, and the
        // trees get the rest.
        DrawTitle(window.TakeTop(MenuUnits(80), MenuUnits(20)));
        DrawButtons(window.TakeBottom(MenuButtonHeight(), MenuUnits(32)));
        DrawListColumn(window.TakeLeft(MenuUnits(820), MenuUnits(40)), RulesText, m_controls,
                       [this](Box area) { return DrawControls(area); });
        DrawListColumn(window, TechnologiesText, m_tree, [this](Box area) { return DrawTechnologyBanTree(area); });
    };
    m_pickedSide >= 0 ? DrawWithoutMouse(drawPage) : drawPage();
    DrawTeamPickerIfOpen();
    // The page and picker are finished first, so that the tooltip and the weapon preview come out
    // above them.
    FinishLayer();
    DrawTechnologyTooltip(m_hoveredTechnology, whole.x, whole.y + MenuUnits(100), ChosenSide());
    if (m_limitsHovered) DrawWeaponLimitsPreview(m_rules.DisabledMissiles);
}

bool RunAdvancedSettingsDialog(GameParameters& setup, bool readOnly, bool newGame) {
    AdvancedSettingsDialog dialog(setup, readOnly, newGame);
    bool accepted = dialog.Run();
    // A read-only dialog applies nothing, however it was closed.
    if (accepted && !readOnly) ApplyAdvancedSettings(dialog.Rules(), setup);
    return accepted;
}
