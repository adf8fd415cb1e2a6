#include "menus/main_menu.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <utility>

#include <allegro5/keycodes.h>

#include "core/folders.h"
#include "core/language.h"
#include "core/parser.h"
#include "core/random.h"
#include "core/settings.h"
#include "core/text_format.h"
#include "graph/color.h"
#include "graph/fonts.h"
#include "graph/lazy_image.h"
#include "graph/sprite.h"
#include "hud/hud_skin.h"
#include "menus/campaign.h"
#include "menus/game_data.h"
#include "menus/game_modes.h"
#include "menus/menu_decorations.h"
#include "menus/menu_screen.h"
#include "menus/menu_slides.h"
#include "menus/menu_tiles.h"
#include "menus/mods_panel.h"
#include "menus/options_screen.h"
#include "menus/save_games.h"
#include "menus/save_slots.h"
#include "menus/single_player.h"
#include "menus/user_files.h"
#include "net/network_session.h"
#include "online/game_room.h"
#include "online/leaderboard.h"
#include "online/multiplayer.h"
#include "online/tournament_games.h"
#include "online/user_management.h"
#include "platform/open_link.h"
#include "ui/event_pump.h"
#include "ui/message_popup.h"
#include "ui/text_field.h"
#include "ui/ui_clock.h"
#include "ui/video_links.h"

namespace {

enum Text {
    QuitText = 423,
    TutorialText = 1158,
    NewGameText = 1159,
    SaveGameText = 1161,
    LoadGameText = 1162,
    ContinueText = 1163,
    CannotWriteFolderText = 1172,
    MultiplayerText = 2052,
    DemoText = 2362,
    PasswordText = 2445,
    OptionsText = 2451,
    FirstLessonText = 3299,  // the later ones count down
};

constexpr char DemoFolder[] = "DEMO/";
constexpr Color BackdropTint{0.45f, 0.45f, 0.45f, 1};

// ---- What the buttons do ----

void ContinueGame() {
    if (!IsGameInProgress() && IsReconnectAvailable()) {
        if (ReconnectToGame()) return;
        MarkReconnectUnavailable();
    }
    RunGameSession();
}

void SaveAndResume() {
    if (SaveGameWithDialog(false)) RunGameSession();
}

void LoadGame() {
    std::string folder, name;
    if (OpenSaveSlotDialog(false, folder, name, false)) StartSavedGame(folder);
}

void CheckUserFolderIsWritable() {
    constexpr char TestFile[] = "SAVES/test.txt";
    const int number = RandomShort();
    Parser reader;
    if (WriteUserText(TestFile, FormatText("%d\n", number)) && reader.OpenFile(TestFile) &&
        reader.ReadInt(true) == number)
        return;
    ShowErrorPopup("%s", FormatText(GetUIString(CannotWriteFolderText), UserPath(TestFile)).c_str());
    MessagePopupState.sizeKind = 1;
    MessagePopupState.compact = true;
}

// What others leave for the menu to do.
void DoPendingWork() {
    if (ConfigWriteRequested.exchange(false)) WriteConfigFile();
    ApplyPendingAchievementGrants();
    if (IsMessagePopupOpen()) return;
    ShowPendingOnlineNotice();
    if (!PendingMessageText.empty()) ShowMenuMessage(std::exchange(PendingMessageText, {}), AttentionText);
}

// ---- The menu ----

class MainMenuStruct : public MenuScreen {
  public:
    void Rebuild();
    void ShowMainPage();

  private:
    enum class Page { Main, SinglePlayer, Multiplayer, Lessons };
    struct Element {
        int text;
        Action action;
    };

    void Draw() override;
    bool Intercept(const InputRecord& record) override;
    void EveryFrame() override;
    void HandleKey(const InputRecord& record);
    void Show(Page page);

    void DrawColumnPage();
    std::vector<Element> MainElements();
    std::vector<Element> LessonElements();
    void DrawColumn(MenuRect panel, const std::vector<Element>& elements, float pitch);
    void DrawCornerButton(MenuRect& row, const char* image, int text, Action action);
    void DrawTilePage();
    void ActOnTile(int tile);

    Page m_page = Page::Main;
    int m_frameCount = 0;
    bool m_campaignAvailable = false;
    std::vector<int> m_lessons;
    std::vector<MenuDecoration> m_decorations;
    ModeFan m_modeFan;
    ModsPanel m_mods;
};

std::unique_ptr<MainMenuStruct> TheMenu;

void MainMenuStruct::Rebuild() {
    m_campaignAvailable = !ListScenarios().empty();
    m_lessons.clear();
    for (int number = 1; number <= TutorialMissionCount; number++)
        if (number == 1 || HasTutorialMission(number)) m_lessons.push_back(number);
    m_decorations = ReadAdditionalElements();
    ForgetPlayerAvatar();
}

void MainMenuStruct::Show(Page page) {
    m_page = page;
    m_modeFan = {};
}

void MainMenuStruct::ShowMainPage() {
    Show(Page::Main);
    m_frameCount = 0;
    RefreshSaveFlags();
}

void MainMenuStruct::EveryFrame() {
    if (Session.sessionState == InGameRoom) {
        RunGameRoom(GetSessionSetup());
        ShowMainPage();
    }
    DoPendingWork();
}

bool MainMenuStruct::Intercept(const InputRecord& record) {
    if (record.kind == KeyInput) HandleKey(record);
    return record.kind == KeyInput || ((m_page == Page::Main || m_page == Page::Lessons) && m_mods.Handle(record));
}

void MainMenuStruct::HandleKey(const InputRecord& record) {
    if (record.IsKeyPress(ALLEGRO_KEY_O) || record.IsKeyPress(ALLEGRO_KEY_SPACE)) RunOptionsScreen();
    if (!record.IsKeyPress(ALLEGRO_KEY_ESCAPE)) return;
    if (m_page != Page::Main)
        Show(Page::Main);
    else if (IsGameInProgress())
        RunGameSession();
}

void MainMenuStruct::Draw() {
    m_page == Page::Main || m_page == Page::Lessons ? DrawColumnPage() : DrawTilePage();
    DrawPublisherLogos(m_frameCount++);
    DrawVersionText();
}

std::vector<MainMenuStruct::Element> MainMenuStruct::MainElements() {
    std::vector<Element> elements;
    if (IsGameInProgress() || ExistingSaves.HasResumeSave || IsReconnectAvailable())
        elements.push_back({ContinueText, ContinueGame});
    if (IsGameInProgress()) elements.push_back({SaveGameText, SaveAndResume});
    if (ExistingSaves.HasSingleSaves) elements.push_back({LoadGameText, LoadGame});
    elements.push_back(
        {NewGameText, [this] { m_campaignAvailable ? Show(Page::SinglePlayer) : StartNewGame(ConquestMode); }});
    elements.push_back({MultiplayerText, [this] { Show(Page::Multiplayer); }});
    elements.push_back({TutorialText, [this] { Show(Page::Lessons); }});
    elements.push_back({DemoText, [] { StartSavedGame(DemoFolder); }});
    return elements;
}

std::vector<MainMenuStruct::Element> MainMenuStruct::LessonElements() {
    std::vector<Element> elements;
    for (int number : m_lessons)
        elements.push_back({FirstLessonText + 1 - number, [number] { StartTutorialMission(number); }});
    elements.push_back({BackText, [this] { Show(Page::Main); }});
    return elements;
}

void MainMenuStruct::DrawColumn(MenuRect panel, const std::vector<Element>& elements, float pitch) {
    constexpr int LabelSize = 7;
    float width = float(GetSpriteWidth(SkinSpriteTable[Start_Button]));
    for (const Element& element : elements)
        width = std::max(width, float(GetTextWidth(GetUIString(element.text), LabelSize)) + MenuUnits(64));
    float height = float(GetSpriteHeight(SkinSpriteTable[Journal_CloseAndContinue_Button]));
    float step = std::floor(std::min(pitch * height, panel.height / float(elements.size())));
    for (const Element& element : elements) {
        MenuRect place = panel.TakeTop(step).Centred(std::min(width, panel.width), std::min(height, step));
        bool hovered = OnClick(place.Hovered(), ClickSound, element.action);
        DrawSpriteSized(SkinSpriteTable[hovered ? Start_Button_Highlighted : Start_Button], place.x, place.y,
                        place.width, place.height);
        DrawMenuText(place, GetUIString(element.text), LabelSize, MenuRowColor(hovered, false), TextAlign::Centre);
    }
}

void MainMenuStruct::DrawCornerButton(MenuRect& row, const char* image, int text, Action action) {
    MenuRect place = row.TakeLeft(MenuUnits(336), MenuUnits(24));
    bool hovered = OnClick(place.Hovered(), ClickSound, std::move(action));
    DrawMenuImage(GetLazyImage(image), place);
    if (hovered) FillMenuRect(place.Inset(MenuUnits(4)).TakeBottom(MenuUnits(6)), PaletteHovered);
    place.TakeLeft(MenuUnits(88));
    DrawMenuText(place, GetUIString(text), 5, MenuRowColor(hovered, false));
}

void MainMenuStruct::DrawColumnPage() {
    ActiveScreen = ScreenMainMenu;
    MenuRect panel = WholeScreen().TakeRight(DrawSlideBackdrop());
    const AtlasSprite* title = SkinSpriteTable[Start_Name];
    const float margin = MenuUnits(float(SkinOffsetTable[Start_Name].y));
    panel = panel.Inset(0, margin);
    if (title)
        DrawMenuSprite(title,
                       panel.TakeTop(panel.width * GetSpriteNaturalHeight(title) / GetSpriteNaturalWidth(title)));
    m_page == Page::Main ? DrawColumn(panel, MainElements(), 1.75f) : DrawColumn(panel, LessonElements(), 1.25f);

    const MenuRect player = GetPlayerPanelRect();
    DrawMenuDecorations(m_decorations);
    DrawPlayerPanel();
    m_mods.Draw(player.x, player.Bottom() + MenuUnits(16));
    OnClick(DrawLinkIcon(), SelectSound, [] { OpenLink(VideoLinks[0]); });

    MenuRect corner = WholeScreen().Inset(MenuUnits(32), MenuUnits(16)).TakeBottom(MenuUnits(92));
    DrawCornerButton(corner, "images/VM/settings.png", OptionsText, RunOptionsScreen);
    DrawCornerButton(corner, "images/VM/exit.png", QuitText, [this] { Close(true); });
}

void MainMenuStruct::DrawTilePage() {
    DrawMenuBackdrop();
    int tile = m_page == Page::SinglePlayer ? DrawSinglePlayerTiles() : DrawMultiplayerTiles(m_modeFan);
    if (tile == BackText)
        OnClick(true, ClickSound, [this] { Show(Page::Main); });
    else
        OnPress(tile != -1, [this, tile] { ActOnTile(tile); });
}

void MainMenuStruct::ActOnTile(int tile) {
    PlayMenuSound(ClickSound);
    switch (tile) {
        case HostGameTile:
            return m_modeFan.Open();
        case LeaderboardTile:
            return RunLeaderboardScreen();
        case TournamentTile:
            RunTournamentScreen();
            break;
        case ReconnectTile:
            ReconnectToGame();
            break;
        case LoadNetworkGameTile:
            LoadMultiplayerSave();
            break;
        case FindGameTile:
            FindGame();
            break;
        case CampaignMode:
            StartScenarioGame();
            break;
        default:
            m_page == Page::Multiplayer ? HostMultiplayerGame(tile) : StartNewGame(tile);
    }
    ShowMainPage();
}

constexpr int PromptSize = 5;

MenuRect PromptField() {
    constexpr int Letters = 32;
    return WholeScreen().Centred(float(Letters * GetFontEmWidth(PromptSize)), float(GetFontLineHeight(PromptSize)));
}

}  // namespace

void RunMainMenu() {
    StartFadeFromBlack();
    TheMenu = std::make_unique<MainMenuStruct>();
    LoadMenuSlides();
    TheMenu->Rebuild();
    TheMenu->ShowMainPage();
    LogInstalledMods();
    CheckUserFolderIsWritable();
    RefreshLeaderboard();
    SyncTutorialProgress();

    TheMenu->Run();

    TheMenu.reset();  // from here on no change of the layers reloads the data
    CloseSessionAndSaveResume(true);
}

void ReturnToMainPage() {
    if (TheMenu) TheMenu->ShowMainPage();
}

void RebuildMainMenuElements() {
    if (TheMenu) TheMenu->Rebuild();
}

void OnDataLayersChanged(bool reloadFonts) {
    if (TheMenu) ReloadGameData(reloadFonts);
}

void DrawMenuBackdrop() { DrawSlideBackdrop(BackdropTint); }

void DrawMenuCallback() {
    // Over a network game it is the in-game save dialog that asks.
    if (TheMenu && ActiveScreen != ScreenGame)
        TheMenu->DrawBehind();
    else
        DrawMenuBackdrop();
}

void DrawMenuWithWaitFrame() {
    DrawMenuBackdrop();
    const MenuRect field = PromptField();
    MenuRect window = field.Centred(field.width + MenuUnits(80), MenuUnits(240));
    DrawMenuWindow(window);
    DrawMenuInset(field.Inset(-MenuUnits(8)));
    DrawMenuText(window.TakeTop(MenuUnits(72)), GetUIString(PasswordText), PromptSize, PaletteText, TextAlign::Centre);
}

void DrawWaitFrameField(const char* text, const char* before, const char* after) {
    const MenuRect field = PromptField();
    SetDrawColor(PaletteTitle);
    DrawTextFieldContentCentred(text, before, after, field.x, field.y, field.width, PromptSize);
}

int GetWaitFrameClickIndex(const char* text, int caret) {
    const MenuRect field = PromptField();
    return GetTextFieldClickIndexCentred(text, caret, PromptSize, field.x, field.y, field.width);
}
