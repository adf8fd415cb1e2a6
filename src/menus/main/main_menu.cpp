/*
 * Runs the main menu, from its fade-in until the player leaves it. One MainMenuStruct lives in
 * TheMenu for that time; the functions at the end let other code reach it, and mostly do nothing
 * while there is none. Each frame first does pending work and then draws the current page, and
 * drawing is also what registers presses and clicks for the things under the mouse. Pages are
 * either a column of named elements or a set of tiles. Named elements have lasting buttons that
 * can be found and locked from outside, while their texts and actions are made afresh in each
 * frame.
 */
#include "menus/main/main_menu.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <memory>
#include <utility>

#include <allegro5/keycodes.h>

#include "core/files/folders.h"
#include "core/files/settings.h"
#include "core/random.h"
#include "core/text/language.h"
#include "core/text/parser.h"
#include "core/text/text_format.h"
#include "core/ui_clock.h"
#include "graph/color.h"
#include "graph/fonts.h"
#include "graph/lazy_image.h"
#include "graph/sprite.h"
#include "menus/game_data.h"
#include "menus/main/campaign.h"
#include "menus/main/decorations.h"
#include "menus/main/mods_panel.h"
#include "menus/main/slides.h"
#include "menus/main/tiles.h"
#include "menus/menu_screen.h"
#include "menus/options/options_screen.h"
#include "menus/replay_list.h"
#include "menus/save_games.h"
#include "menus/save_slots.h"
#include "menus/single_player.h"
#include "menus/tutorial/tutorial.h"
#include "menus/user_files.h"
#include "net/network_session.h"
#include "online/game_room.h"
#include "online/leaderboard.h"
#include "online/multiplayer.h"
#include "online/online_service.h"
#include "online/tournament_games.h"
#include "online/user_management.h"
#include "platform/open_link.h"
#include "session/game_modes.h"
#include "session/replay.h"
#include "ui/event_pump.h"
#include "ui/hud_skin.h"
#include "ui/label_button.h"
#include "ui/message_popup.h"
#include "ui/sprite_button.h"
#include "ui/text_field.h"
#include "ui/texts.h"
#include "ui/video_links.h"

namespace {

enum {
    TutorialText = 1158,
    NewGameText = 1159,
    AboutText = 1160,
    SaveGameText = 1161,
    LoadGameText = 1162,
    ContinueText = 1163,
    CannotWriteFolderText = 1172,
    DemoText = 2362,
    MenuPasswordText = 2445,
    AboutTheGameText = 3578,
    // Lesson 1 has text 3299, lesson 2 has 3298, and so on.
    FirstLessonText = 3299,  // the later ones count down
};

constexpr Color BackdropTint{0.45f, 0.45f, 0.45f, 1};

// ---- What the buttons do ----

void ContinueGame() {
    // A game in progress goes first. Otherwise a lost network game is tried, and if that fails it
    // is marked so that it is neither offered nor tried again, and the session below is run
    // instead.
    if (!IsGameInProgress() && IsReconnectAvailable()) {
        if (ReconnectToGame()) return;
        MarkReconnectUnavailable();
    }
    RunGameSession();
}

void SaveAndResume() {
    // The order matters: the dialog opens only once the game has been taken up, and play goes on
    // only if it was saved. A cancelled dialog leaves the player in the menu.
    if (TakeUpGame() && SaveGameWithDialog(false)) RunGameSession();
}

void LoadGame() {
    std::string folder, name;
    if (OpenSaveSlotDialog(false, folder, name, false)) StartSavedGame(folder);
}

void CheckUserFolderIsWritable() {
    constexpr char TestFile[] = "SAVES/test.txt";
    // A random number tells this test's file from one left by an earlier run, which could still be
    // readable in a folder that can no longer be written.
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
    // Takes the request back in one step before writing, so that a request made by another thread
    // during the write is kept for the next frame.
    if (ConfigWriteRequested.exchange(false)) WriteConfigFile();
    FinishOnlineLogin();
    PumpOnlineService();
    ApplyPendingAchievementGrants();
    // Messages wait here until the player has closed the one on screen; the work above goes on
    // meanwhile.
    if (IsMessagePopupOpen()) return;
    ShowPendingOnlineNotice();
    // The exchange empties the text as it is taken, so it is shown once and not again in the next
    // frame.
    if (!PendingMessageText.empty()) ShowNoticePopup(std::exchange(PendingMessageText, {}));
}

// ---- The menu ----

constexpr std::string_view ElementNames[] = {
    "tutorial",  "mission_1",     "mission_2",        "mission_3",  "mission_4",       "mission_5",    "mission_6",
    "mission_7", "mission_8",     "mission_9",        "mission_10", "mission_11",      "mission_12",   "new_game",
    "sandbox",   "campaign",      "network_menu",     "new_server", "find_lan_server", "create_lobby", "find_lobby",
    "reconnect", "sign_up",       "show_leaderboard", "tournament", "about",           "demo",         "exit",
    "load_game", "continue_game", "save_game",        "back",       "options",         "replays"};

// Elements listed here can be clicked, but leave the focus where it was.
bool TakesFocus(std::string_view name) {
    constexpr std::string_view Without[] = {"mission_9", "mission_10", "mission_11", "mission_12", "about", "back"};
    return std::ranges::count(Without, name) == 0;
}

class MainMenuStruct : public MenuScreen {
  public:
    void BuildMainMenuElements();
    void ShowMainPage();
    SpriteButton* FindElementByName(std::string_view name, int flags = FindElement);

    // Frames drawn since the main page was last shown or the fade restarted; the logos fade in by
    // it.
    int FrameCount = 0;

  private:
    enum class Page { Main, SinglePlayer, Multiplayer, Lessons };
    struct Element {
        std::string name;
        int text;
        Action action;
    };

    void Draw() override { UpdateMainMenu(); }
    void UpdateMainMenu();
    bool Intercept(const InputRecord& record) override;
    void EveryFrame() override;
    void HandleKey(const InputRecord& record);
    void Show(Page page);

    // Puts an element where it is drawn in this frame, and tells whether the mouse is over it.
    bool PlaceElement(const Element& element, const Box& place);
    void UpdateMainMenuFocus(std::string_view clicked);
    Color ChooseLabelColor(const Element& element, bool hovered);

    void DrawColumnPage();
    std::vector<Element> MainElements();
    std::vector<Element> LessonElements();
    void DrawColumn(Box panel, const std::vector<Element>& elements, float pitch);
    void DrawCornerButton(Box& row, const char* image, const Element& element);
    void DrawTilePage();
    void ActOnTile(int tile);

    Page m_page = Page::Main;
    std::array<SpriteButton, std::size(ElementNames)> m_elements;
    // Points into m_elements or is null; only the label's colour depends on it.
    const SpriteButton* FocusedElement = nullptr;
    bool m_campaignAvailable = false;
    bool m_hasReplays = false;
    // Numbers of the lessons on offer, counted from 1.
    std::vector<int> m_lessons;
    std::vector<MenuDecoration> m_decorations;
    ModeFan m_modeFan;
    ModsPanel m_mods;
};

std::unique_ptr<MainMenuStruct> TheMenu;

// Gathers what depends on the game's data and is too slow to look up in each frame, so it must run
// again when that data changes. Buttons start afresh, which also lifts locks set through
// FindElementByName.
void MainMenuStruct::BuildMainMenuElements() {
    m_elements = {};
    FocusedElement = nullptr;
    m_campaignAvailable = AnyScenarioExists();
    m_lessons.clear();
    for (int number = 1; number <= TutorialMissionCount; number++)
        if (number == 1 || HasTutorialMission(number)) m_lessons.push_back(number);
    m_decorations = ReadAdditionalElements();
    ForgetPlayerAvatar();
}

void MainMenuStruct::Show(Page page) {
    m_page = page;
    // A fan left open on the multiplayer page must not still be open on the next visit.
    m_modeFan = {};
    if (page != Page::Multiplayer) return;
    OfferAccountsToLan();
    RefreshLeaderboard();
}

// Also used on the way back from a game, when saves and replays may have changed: the flags that
// decide which buttons MainElements offers are read anew here.
void MainMenuStruct::ShowMainPage() {
    UseHudSkin("");
    Show(Page::Main);
    FrameCount = 0;
    RefreshSingleSaveFlags();
    RefreshMultiSaveFlags();
    m_hasReplays = !ListReplayFiles().empty();
}

void MainMenuStruct::EveryFrame() {
    // Joining a room only sets this state; the room itself is run from here, outside of drawing.
    // When it returns, the player starts again from the main page.
    if (Session.sessionState == InGameRoom) {
        RunGameRoom(GetSessionSetup());
        ShowMainPage();
    }
    DoPendingWork();
}

bool MainMenuStruct::Intercept(const InputRecord& record) {
    if (record.kind == KeyInput) HandleKey(record);
    // Keys are taken on every page, known or not. Other input goes to the mods panel only on the
    // two pages that draw it, or it would react unseen on the pages with tiles.
    return record.kind == KeyInput || ((m_page == Page::Main || m_page == Page::Lessons) && m_mods.Handle(record));
}

void MainMenuStruct::HandleKey(const InputRecord& record) {
    if (record.IsKeyPress(ALLEGRO_KEY_O) || record.IsKeyPress(ALLEGRO_KEY_SPACE)) RunOptionsScreen();
    if (!record.IsKeyPress(ALLEGRO_KEY_ESCAPE)) return;
    // Escape first leads back to the main page, and only from there into the game, if there is one
    // that could be saved.
    if (m_page != Page::Main)
        Show(Page::Main);
    else if (CanSaveGame())
        RunGameSession();
}

void MainMenuStruct::UpdateMainMenu() {
    m_page == Page::Main || m_page == Page::Lessons ? DrawColumnPage() : DrawTilePage();
    // The value before the increase is passed, so the first frame after ShowMainPage counts as 0.
    DrawPublisherLogos(FrameCount++);
    DrawVersionText();
}

// Built in each frame, so that buttons come and go with the state of the game without any notice.
// New game, network, tutorial and demo are there in every case, so the list is never empty.
std::vector<MainMenuStruct::Element> MainMenuStruct::MainElements() {
    std::vector<Element> elements;
    if (IsGameInProgress() || ExistingSaves.HasResumeSave || IsReconnectAvailable())
        elements.push_back({"continue_game", ContinueText, ContinueGame});
    if (CanSaveGame()) elements.push_back({"save_game", SaveGameText, SaveAndResume});
    if (ExistingSaves.HasSingleSaves) elements.push_back({"load_game", LoadGameText, LoadGame});
    elements.push_back({"new_game", NewGameText,
                        [this] { m_campaignAvailable ? Show(Page::SinglePlayer) : StartNewGame(ConquestMode); }});
    elements.push_back({"network_menu", MultiplayerText, [this] { Show(Page::Multiplayer); }});
    elements.push_back({"tutorial", TutorialText, [this] { Show(Page::Lessons); }});
    elements.push_back({"demo", DemoText, [] { StartSavedGame(DemoFolder); }});
    if (m_hasReplays) elements.push_back({"replays", ReplaysText, ChooseAndWatchReplay});
    return elements;
}

std::vector<MainMenuStruct::Element> MainMenuStruct::LessonElements() {
    std::vector<Element> elements;
    for (int number : m_lessons)
        elements.push_back({FormatText("mission_%d", number), FirstLessonText + 1 - number,
                            [number] { StartTutorialMission(number); }});
    elements.push_back({"back", BackText, [this] { Show(Page::Main); }});
    return elements;
}

// The flags choose between finding and locking. A find returns at the match and leaves later
// elements untouched, so a call that is to lock or unlock all of them must not ask to find as
// well; it then gets null.
SpriteButton* MainMenuStruct::FindElementByName(std::string_view name, int flags) {
    for (size_t i = 0; i < m_elements.size(); i++) {
        if ((flags & FindElement) && ElementNames[i] == name) return &m_elements[i];
        if (flags & LockElements) m_elements[i].tutorialBlocked = true;
        if (flags & UnlockElements) m_elements[i].tutorialBlocked = false;
    }
    return nullptr;
}

void MainMenuStruct::UpdateMainMenuFocus(std::string_view clicked) {
    if (TakesFocus(clicked)) FocusedElement = FindElementByName(clicked);
}

bool MainMenuStruct::PlaceElement(const Element& element, const Box& place) {
    // The button is given its place even without the mouse, so that others who look it up by name
    // know where it is.
    SpriteButton& button = *FindElementByName(element.name);
    SetSpriteButtonPosition(button, place.x, place.y);
    button.width = place.width;
    button.height = place.height;
    if (!place.HasMouse()) return false;
    // The name is copied, because the element is gone when the frame's list is.
    OnPress(true, [this, name = element.name] { UpdateMainMenuFocus(name); });
    // A locked element still takes the click, but answers with a notice in place of its action.
    return IsSpriteButtonTutorialBlocked(button, false) ? OnClick(true, Silent, ShowMenuNotice)
                                                        : OnClick(true, ClickSound, element.action);
}

Color MainMenuStruct::ChooseLabelColor(const Element& element, bool hovered) {
    return MenuRowColor(hovered, FindElementByName(element.name) == FocusedElement);
}

void MainMenuStruct::DrawColumn(Box panel, const std::vector<Element>& elements, float pitch) {
    constexpr int LabelSize = 7;
    // All buttons share one width: the sprite's, or that of the longest label with 64 units added,
    // so long translations fit.
    float width = float(GetSpriteWidth(SkinSpriteTable[Start_Button]));
    for (const Element& element : elements)
        width = std::max(width, float(GetTextWidth(GetUIString(element.text), LabelSize)) + MenuUnits(64));
    float height = float(GetSpriteHeight(SkinSpriteTable[Journal_CloseAndContinue_Button]));
    // Buttons move closer together when there are many. With a height of 60, a pitch of 1.75 and a
    // panel of 840, six elements get a step of 105, but ten get 84. Below the button's height the
    // buttons shrink too.
    float step = std::floor(std::min(pitch * height, panel.height / float(elements.size())));
    for (const Element& element : elements) {
        Box place = panel.TakeTop(step).Centred(std::min(width, panel.width), std::min(height, step));
        bool hovered = PlaceElement(element, place);
        DrawSpriteSized(SkinSpriteTable[hovered ? Start_Button_Highlighted : Start_Button], place.x, place.y,
                        place.width, place.height);
        DrawMenuText(place, GetUIString(element.text), LabelSize, ChooseLabelColor(element, hovered),
                     TextAlign::Centre);
    }
}

// Cuts its place from the row it is given, so the next call with the same row lands to the right
// of this one.
void MainMenuStruct::DrawCornerButton(Box& row, const char* image, const Element& element) {
    Box place = row.TakeLeft(MenuUnits(336), MenuUnits(24));
    bool hovered = PlaceElement(element, place);
    DrawMenuImage(GetLazyImage(image), place);
    if (hovered) FillMenuRect(place.Inset(MenuUnits(4)).TakeBottom(MenuUnits(6)), PaletteHovered);
    place.TakeLeft(MenuUnits(88));
    DrawMenuText(place, GetUIString(element.text), 5, ChooseLabelColor(element, hovered));
}

void MainMenuStruct::DrawColumnPage() {
    // Set while drawing, since DrawMenuCallback and others judge by it which screen is up.
    ActiveScreen = ScreenMainMenu;
    // A narrow screen shows little of the slide's glass, or none.
    const float width = std::max(DrawSlideBackdrop(), float(GetSpriteWidth(SkinSpriteTable[Start_Button])));
    Box panel = WholeScreen().TakeRight(width);
    const AtlasSprite* title = SkinSpriteTable[Start_Name];
    const float margin = MenuUnits(float(SkinOffsetTable[Start_Name].y));
    panel = panel.Inset(0, margin);
    if (title)
        DrawMenuSprite(title,
                       panel.TakeTop(panel.width * GetSpriteNaturalHeight(title) / GetSpriteNaturalWidth(title)));
    m_page == Page::Main ? DrawColumn(panel, MainElements(), 1.75f) : DrawColumn(panel, LessonElements(), 1.25f);

    if (m_page == Page::Main) {
        const Box about = GetAboutButtonRect();
        // Stays -1 unless the button finds the mouse over it, which then brings up the tooltip.
        int underMouse = -1;
        DrawSmallLabelButton(about.x, about.y, AboutText, underMouse);
        Tooltip(underMouse != -1, AboutTheGameText);
        PlaceElement({"about", AboutText, [] {}}, about);
    }
    const Box player = GetPlayerPanelRect();
    DrawMenuDecorations(m_decorations);
    DrawPlayerPanel();
    m_mods.DrawModsPanel(player.x, player.Bottom() + MenuUnits(16));
    OnClick(DrawLinkIcon(), SelectSound, [] { OpenLink(VideoLinks[0]); });

    Box corner = WholeScreen().Inset(MenuUnits(32), MenuUnits(16)).TakeBottom(MenuUnits(92));
    DrawCornerButton(corner, "images/VM/settings.png", {"options", OptionsText, RunOptionsScreen});
    auto quit = [this] {
        // When saving doesn't succeed, the menu stays open and the game isn't lost.
        if (SaveForResuming()) Close(true);
    };
    DrawCornerButton(corner, "images/VM/exit.png", {"exit", ExitText, quit});
}

void MainMenuStruct::DrawTilePage() {
    DrawMenuBackdrop();
    int tile = m_page == Page::SinglePlayer ? DrawSinglePlayerTiles() : DrawMultiplayerTiles(m_modeFan);
    // The back tile is told by the number of its text. It acts on a click like the elements do,
    // the other tiles already on the press; -1 means that the mouse is over none.
    if (tile == BackText)
        OnClick(true, ClickSound, [this] { Show(Page::Main); });
    else
        OnPress(tile != -1, [this, tile] { ActOnTile(tile); });
}

// Most tiles start something that runs until it is done, after which the main page is shown.
// Opening the fan and the leaderboard return early instead, so the player stays on the multiplayer
// page.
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
            // Whatever has no case above is the number of a game mode, hosted or played alone
            // depending on the page. A new tile that isn't a mode therefore needs its own case.
            m_page == Page::Multiplayer ? HostMultiplayerGame(tile) : StartNewGame(tile);
    }
    ShowMainPage();
}

constexpr int PromptSize = 5;

// Drawing the field and finding the clicked letter both start from this box, so that they agree on
// where the text is.
Box PromptField() {
    constexpr int Letters = 32;
    return WholeScreen().Centred(float(Letters * GetFontEmWidth(PromptSize)), float(GetFontLineHeight(PromptSize)));
}

}  // namespace

void RunMainMenu() {
    StartFadeFromBlack();
    // The menu has to exist before the steps below, which use it directly or through the functions
    // at the end that check TheMenu.
    TheMenu = std::make_unique<MainMenuStruct>();
    LoadMenuSlides();
    TheMenu->BuildMainMenuElements();
    TheMenu->ShowMainPage();
    LogInstalledMods();
    CheckUserFolderIsWritable();
    SyncTutorialProgress();

    {
        // Elements can be found by name only while the menu runs; the scope ends before the menu
        // is destroyed.
        const ScreenFinderScope finder(FindMainMenuElement);
        TheMenu->Run();
    }

    TheMenu.reset();  // from here on no change of the layers reloads the data
    CloseSessionAndSaveResume(false);
}

void ReturnToMainPage() {
    if (TheMenu) TheMenu->ShowMainPage();
}

void RestartMenuFadeIn() {
    if (TheMenu) TheMenu->FrameCount = 0;
}

SpriteButton* FindMainMenuElement(const char* name, int flags) {
    return TheMenu ? TheMenu->FindElementByName(name, flags) : nullptr;
}

void RebuildMainMenuElements() {
    if (TheMenu) TheMenu->BuildMainMenuElements();
}

void OnDataLayersChanged(bool reloadFonts) {
    // Without a menu the change is passed over, as during start and after the menu has closed.
    if (TheMenu) ReloadGameData(false, reloadFonts);
}

// The tint darkens the slide to 45 percent, so that tiles and windows stand out from it.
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
    const Box field = PromptField();
    // Leaves 40 units on either side of the field.
    Box window = field.Centred(field.width + MenuUnits(80), MenuUnits(240));
    DrawMenuWindow(window);
    // A negative inset widens the box, here by 8 units on each side, so the frame lies around the
    // text and not over it.
    DrawMenuInset(field.Inset(-MenuUnits(8)));
    DrawMenuText(window.TakeTop(MenuUnits(72)), GetUIString(MenuPasswordText), PromptSize, PaletteText,
                 TextAlign::Centre);
}

// Draws only the text, so it must come after DrawMenuWithWaitFrame in a frame or the window would
// cover it.
void DrawWaitFrameField(const char* text, const char* before, const char* after) {
    const Box field = PromptField();
    SetDrawColor(PaletteTitle);
    DrawTextFieldContentCentred(text, before, after, field.x, field.y, field.width, PromptSize);
}

// Needs the same text, box and size as the drawing above, or a click would put the caret beside
// the letter that was meant.
int GetWaitFrameClickIndex(const char* text, int caret) {
    const Box field = PromptField();
    return GetTextFieldClickIndexCentred(text, caret, PromptSize, field.x, field.y, field.width);
}
