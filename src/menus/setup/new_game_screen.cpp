#include <cmath>
#include <numeric>
#include <utility>

#include "core/files/default_map.h"
#include "core/text/language.h"
#include "core/text/text_format.h"
#include "core/ui_clock.h"
#include "graph/color.h"
#include "graph/fonts.h"
#include "menus/menu_screen.h"
#include "menus/setup/dialogs.h"
#include "menus/setup/preview.h"
#include "menus/setup/side_widgets.h"
#include "menus/setup/summary.h"
#include "players/portraits.h"
#include "rules/technologies/research.h"
#include "seams/loading.h"
#include "session/loading.h"
#include "session/rule_editing.h"
#include "state/game_parameters.h"
#include "state/map/map_struct.h"
#include "ui/input.h"
#include "ui/texts.h"

namespace {

class NewGameScreen : public MenuScreen {
  public:
    explicit NewGameScreen(GameParameters& setup) : m_setup(setup) { m_widgets.setup = &setup; }
    bool BuildPreviewWorld();
    void Confirm();

  private:
    void Draw() override;
    bool Intercept(const InputRecord& record) override;
    bool HandleWidgetClick();
    void DrawMap(Box& column);
    int DrawSidesAndRules(Box column);
    void DrawButtons(Box row);

    void ChooseMap();
    void ChooseRegions();
    void EditRules();
    void EditForces();
    void TakeSidesFromPlayers();

    GameParameters& m_setup;
    SetupScreenState m_widgets;
};

// A world to look at and to judge costs in, not to play.
bool NewGameScreen::BuildPreviewWorld() {
    CloseGame();
    ResetTechnologyResearchState();
    for (int side = 0; side < GameParameters::Sides; side++) PlayerTable[side].ColorRemap = side;
    if (!LoadGameWorld(m_setup, {.fromSetup = true}) || !CurrentMap) return false;
    AssignRandomPortraits();
    m_setup.ApplyMapSettings();
    m_setup.SelectedSide = -1;
    ChooseSide(m_widgets, 0);
    return true;
}

void NewGameScreen::TakeSidesFromPlayers() {
    m_setup.SidesInGame = GetActivePlayerMask();
    std::iota(m_setup.SideColourSlots.begin(), m_setup.SideColourSlots.end(), 0);
    if (int colour = FindSideByShownColour(m_setup); colour >= 0)
        std::swap(m_setup.SideColourSlots[colour], m_setup.SideColourSlots[m_setup.SelectedSide]);
    for (int side = 0; side < GameParameters::Sides; side++) m_setup.SidePortraits[side] = PlayerTable[side].Portrait;
}

void NewGameScreen::Confirm() {
    TakeSidesFromPlayers();
    DealForces(m_setup);
    if (m_setup.SelectedSide >= 0) m_setup.ComputerSides = PlayerSet::Everybody - PlayerSet(m_setup.SelectedSide);
    m_setup.SaveDistributionSnapshot();
}

void NewGameScreen::ChooseMap() {
    if (RunMapListScreen(m_setup) && !BuildPreviewWorld()) Close(false);
}

void NewGameScreen::ChooseRegions() {
    RunRegionDistributionScreen(m_setup);
    SyncSidesWithRegions(m_widgets, true);
}

void NewGameScreen::EditRules() {
    TakeSidesFromPlayers();
    RunAdvancedSettingsDialog(m_setup, false, true);
    m_setup.ApplyTechLevel(m_setup.TechLevel);
    m_setup.FitWorkingToRules();
    SyncSidesWithRegions(m_widgets, false);  // a preset brings its owners
}

void NewGameScreen::EditForces() {
    float budget = m_setup.TotalPointsToDistribute;
    RunDistributionEditor(budget, m_setup, false);
}

bool NewGameScreen::Intercept(const InputRecord& record) {
    return HandleSetupWidgetInput(m_widgets, record) || (record.Is(LeftUp) && HandleWidgetClick());
}

bool NewGameScreen::HandleWidgetClick() {
    SideListWidget& list = m_widgets.sideList;
    if (!list.IsColourChooserOpen() && HandlePortraitClick(m_widgets, m_setup.SelectedSide)) return true;
    if (list.IsColourChooserOpen() || list.hoveredColourBox >= 0) {
        if (list.hoveredColour >= 0) SwapColour(m_setup, list.hoveredColour);
        list.ToggleColourChooser();
    } else if (list.hoveredSide >= 0) {
        ChooseSide(m_widgets, list.hoveredSide);
    } else if (list.hoveredInGameBox >= 0 && SideOwnsRegions(m_setup, list.hoveredInGameBox)) {
        ToggleSideInGame(m_widgets, list.hoveredInGameBox);
    } else if (m_widgets.hoveredEditButton != -1) {
        PlayMenuSound(ClickSound);
        EditForces();
        return true;
    } else {
        return false;
    }
    PlayMenuSound(ClickSound);
    return true;
}

void NewGameScreen::DrawMap(Box& column) {
    Box head = column.TakeTop(MenuUnits(60), MenuUnits(20));
    Button(head.TakeRight(MenuUnits(248), MenuUnits(12)), OtherMapText, [this] { ChooseMap(); });
    if (!m_setup.Regions.empty())
        Button(head.TakeRight(MenuUnits(248), MenuUnits(12)), RegionsText, [this] { ChooseRegions(); });
    {
        FontFaceScope bold(FontBold);
        DrawMenuText(head, FormatText(GetUIString(MapNameText), CurrentMap->Name), 7, PaletteTitle);
    }
    Box place = column.TakeTop(std::round(column.width / 2), MenuUnits(32));
    DrawMenuInset(place);
    const MapPreview preview = FitPreviewToMap(*CurrentMap, place);
    DrawMapPreview(*CurrentMap, preview, GetSetupOwnerGrid(), {.player = m_setup.SelectedSide});
}

// Gives the technology level under the mouse.
int NewGameScreen::DrawSidesAndRules(Box column) {
    DrawSidesAndSummary(m_widgets.sideList, m_setup, true, column);
    Tooltip(m_widgets.sideList.hoveredRule >= 0, m_widgets.sideList.hoveredRule);
    int level = -1;
    DrawTechLevelChooser(m_setup, column.x, column.y, SummaryTextSize, level);
    OnClick(level >= 0, ClickSound, [this, level] { ChooseTechLevel(m_setup, level); });
    return level;
}

void NewGameScreen::DrawButtons(Box row) {
    const float gap = MenuUnits(12), width = std::floor((row.width - 2 * gap) / 3);
    Button(row.TakeLeft(width, gap), StartText, [this] { Close(true); });
    Button(row.TakeLeft(width, gap), GameRulesText, [this] { EditRules(); });
    Button(row, CancelText, [this] { Close(false); });
}

void NewGameScreen::Draw() {
    ActiveScreen = ScreenNewGame;
    const float height = MenuUnits(1485);
    Box window = BeginWindow(1.6f * height, height + MenuUnits(64), {});
    int hoveredLevel = -1;
    auto drawPage = [&] {
        Box left = window.TakeLeft(MenuUnits(800), MenuUnits(48));
        DrawButtons(left.TakeBottom(MenuButtonHeight()));
        hoveredLevel = DrawSidesAndRules(left);
        DrawMap(window);
        m_widgets.panel = window;
        DrawSidePanel(m_widgets, m_setup.SelectedSide);
    };
    m_widgets.portraitChooser || m_widgets.sideList.IsColourChooserOpen() ? DrawWithoutMouse(drawPage) : drawPage();
    DrawColourChooser(m_widgets.sideList, m_setup, true);
    DrawPortraitChooserIfOpen(m_widgets);
    DrawTechLevelTooltip(hoveredLevel);
}

}  // namespace

bool RunNewGameScreen(GameParameters& setup) {
    setup.MapPath = DefaultMapPath();
    NewGameScreen screen(setup);
    bool started = screen.BuildPreviewWorld() && screen.Run();
    if (started) screen.Confirm();
    CloseGame();
    return started;
}
