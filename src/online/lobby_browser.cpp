#include "online/lobby_browser.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include <allegro5/keycodes.h>

#include "core/text/language.h"
#include "core/text/text.h"
#include "core/text/text_format.h"
#include "core/ui_clock.h"
#include "graph/color.h"
#include "graph/fonts.h"
#include "graph/lazy_image.h"
#include "menus/main/main_menu.h"
#include "menus/menu_screen.h"
#include "online/lobby_list.h"
#include "online/lobby_search.h"
#include "online/online_screens.h"
#include "online/player_rating.h"
#include "online/tournament_state.h"
#include "session/game_modes.h"
#include "ui/hud_skin.h"
#include "ui/input.h"
#include "ui/text_field.h"
#include "ui/texts.h"

namespace {

enum {
    BrowserTitleText = 2053,
    SearchStatusText = 2056,
    NothingFoundText = 2057,
    SearchingText = 2462,
    BrowserDataDifferText = 2635,
    SizeText = 2692,
    ScoringText = 2693,
    SortByText = 2704,
    SearchText = 2713,
    MatchesText = 2714,
    UnratedText = 2722,
    RatedText = 2723,
    RunningText = 2731,
    NewerVersionText = 2849,
    SearchAgainText = 2850,
};
constexpr size_t LongestSearch = 47, LongestPassword = 31;
constexpr int NameSize = 6, RowSize = 2;

constexpr struct {
    int text;
    bool LobbyBrowserSettings::*on;
} Filters[] = {
    {2711, &LobbyBrowserSettings::HidePasswordedLobbies}, {2712, &LobbyBrowserSettings::OnlyCompatibleLobbies},
    {2724, &LobbyBrowserSettings::OnlyRatedLobbies},      {2725, &LobbyBrowserSettings::OnlyUnratedLobbies},
    {2732, &LobbyBrowserSettings::OnlyOpenLobbies},
};

float BrowserLineHeight(int size) { return std::round(1.15f * static_cast<float>(GetFontLineHeight(size))); }

// ---- A row ----

// Both cut what they write off the line.
void WriteLeft(Box& line, std::string_view text, const Color& color) {
    DrawMenuText(line.TakeLeft(static_cast<float>(GetTextWidth(text, RowSize)), MenuUnits(10)), text, RowSize, color);
}

void DrawLabelledValue(Box& line, int label, std::string_view value, const Color& color) {
    auto write = [&](std::string_view text, const Color& color, float gap) {
        float width = std::min(static_cast<float>(GetTextWidth(text, RowSize)), MenuUnits(320));
        DrawMenuText(line.TakeRight(width, gap), text, RowSize, color);
    };
    write(value, PaletteSand, MenuUnits(8));
    write(GetUIString(label), color, MenuUnits(24));
}

void DrawHeadLine(Box line, const LobbyEntry& entry, const Color& color) {
    if (!entry.Password.empty())
        DrawMenuImage(GetLazyImage("Images/white-lock-icon.png"),
                      line.TakeLeft(line.height, MenuUnits(8)).Inset(MenuUnits(4)));
    DrawLabelledValue(line, SizeText, entry.GameType, color);
    DrawLabelledValue(line, ScoringText, GetUIString(entry.ScoringMode), color);
    DrawLabelledValue(line, MapText, entry.MapName, color);
    DrawMenuText(line, entry.Name, NameSize, PaletteTitle);
}

void DrawPlayers(Box column, const LobbyEntry& entry, const Color& color) {
    Box line = column.TakeTop(BrowserLineHeight(RowSize));
    std::string rated = GetUIString(entry.IsRated ? RatedText : UnratedText);
    if (entry.Status != LobbyOpen) WriteLeft(line, GetUIString(RunningText), PaletteWarning);
    WriteLeft(line, entry.MinRating < 0 ? rated : rated + ". " + GetUIString(EntryRatingText), color);
    if (entry.MinRating >= 0)
        WriteLeft(line, FormatText("%d", int64_t{entry.MinRating} + ShownRatingBase), PaletteSand);
    column.TakeLeft(MenuUnits(16));
    for (const LobbyEntry::Player& player : entry.Players)
        DrawMenuText(column.TakeTop(BrowserLineHeight(RowSize)), player.name + " - " + player.ratingText, RowSize,
                     PaletteDim);
}

std::string DescribeDifferences(const LobbyEntry& entry) {
    std::string text;
    for (const std::string& what : ListLobbyDifferences(entry))
        text += (text.empty() ? GetUIString(BrowserDataDifferText) + std::string(" (") : ", ") + what;
    return text.empty() ? text : text + ")";
}

void DrawGameData(Box column, const LobbyEntry& entry, const Color& color) {
    auto write = [&](std::string_view text, const Color& color) {
        DrawMenuText(column.TakeTop(BrowserLineHeight(RowSize)), text, RowSize, color, TextAlign::Right);
    };
    {
        FontFaceScope bold(FontBold);
        write(GetUIString(GameModeTextOfNumber(entry.GameMode)), color);
    }
    for (const std::string& mod : entry.Mods) write("+ " + mod, PaletteDim);
    write(DescribeDifferences(entry), PaletteWarning);
}

float MeasureLobbyEntry(const LobbyEntry& entry) {
    size_t lines = 1 + std::max(entry.Players.size(), entry.Mods.size() + !IsLobbyCompatible(entry));
    return BrowserLineHeight(NameSize) + static_cast<float>(lines) * BrowserLineHeight(RowSize) + MenuUnits(40);
}

void DrawLobbyEntry(Box row, const LobbyEntry& entry, bool hovered, bool selected) {
    if (hovered || selected) FillMenuRect(row, ScaledColor(PaletteEdge, hovered ? 0.3f : 0.18f));
    DrawMenuSeparator(Box(row).TakeBottom(MenuUnits(4)));
    row = row.Inset(MenuUnits(20), MenuUnits(16));
    const Color color = MenuRowColor(hovered, selected);
    DrawHeadLine(row.TakeTop(BrowserLineHeight(NameSize)), entry, color);
    DrawPlayers(row.TakeLeft(0.4f * row.width), entry, color);
    DrawGameData(row, entry, color);
}

// ---- The screen ----

class LobbyBrowser : public MenuScreen {
  public:
    explicit LobbyBrowser(bool tournamentMode) : m_tournamentMode(tournamentMode) {}
    std::optional<LobbyChoice> choice;

  private:
    void Search();
    void EveryFrame() override;
    bool Intercept(const InputRecord& record) override;
    void EditSearchText(const InputRecord& record);
    const LobbyEntry* FindEntry(uint64_t lobbyId) const;
    void Pick(uint64_t lobbyId);
    void Confirm();
    void SortBy(int column);

    void Draw() override;
    float DrawRows(Box area);
    void DrawPanel(Box panel);

    const bool m_tournamentMode;
    LobbySearch m_search;
    TournamentWatch m_tournament;  // a host may have come into the own round meanwhile
    std::vector<LobbyEntry> m_entries;
    uint64_t m_chosenLobby = 0;
    std::string m_searchText;
    MenuScrollList m_list;
    bool m_toldOfNewerVersion = false;
};

void LobbyBrowser::Search() {
    m_entries.clear();
    m_searchText.clear();
    m_search = {};
}

void LobbyBrowser::EveryFrame() {
    if (m_tournamentMode) m_tournament.Poll();
    if (!m_search.Poll()) return;
    LobbyList list = CollectLobbyEntries(m_search.Found());
    m_entries = std::move(list.entries);
    if (list.newerVersionSeen && !std::exchange(m_toldOfNewerVersion, true))
        ShowAttentionPopup(GetUIString(NewerVersionText));
}

bool LobbyBrowser::Intercept(const InputRecord& record) {
    if (record.Is(RightUp)) Close(false);
    if (record.IsKeyPress(ALLEGRO_KEY_ENTER) || record.IsKeyPress(ALLEGRO_KEY_PAD_ENTER)) {
        Confirm();
        return true;
    }
    EditSearchText(record);
    return false;
}

void LobbyBrowser::EditSearchText(const InputRecord& record) {
    constexpr int Delete = 127;
    if (record.IsKeyPress(ALLEGRO_KEY_BACKSPACE) && !m_searchText.empty())
        m_searchText.resize(CutText(m_searchText, m_searchText.size() - 1).size());
    if (!record.Is(KeyCharacter) || record.character < ' ' || record.character == Delete || record.character == '"')
        return;
    std::string typed = m_searchText;
    AppendUtf8(typed, UpperCase(static_cast<char32_t>(record.character)));
    if (typed.size() <= LongestSearch) m_searchText = typed;
}

// By its id: the list may have been made anew since it was drawn.
const LobbyEntry* LobbyBrowser::FindEntry(uint64_t lobbyId) const {
    auto entry = std::ranges::find(m_entries, lobbyId, [](const LobbyEntry& one) { return one.listing.lobbyId; });
    return entry == m_entries.end() ? nullptr : &*entry;
}

void LobbyBrowser::Pick(uint64_t lobbyId) {
    const LobbyEntry* entry = FindEntry(m_chosenLobby = lobbyId);
    if (!entry) return;
    LobbyJoinRefusal refusal = GetLobbyJoinRefusal(*entry);
    refusal == JoinAllowed ? Confirm() : ShowAttentionPopup(GetUIString(refusal));
}

void LobbyBrowser::Confirm() {
    const LobbyEntry* entry = FindEntry(std::exchange(m_chosenLobby, 0));
    if (!entry) return Close(false);
    char password[LongestPassword + 1] = "";
    if (!entry->Password.empty()) {
        if (!RunTextInputDialog(password, sizeof password, DrawWaitFrameField, GetWaitFrameClickIndex,
                                DrawMenuWithWaitFrame))
            return;
        if (!IsPasswordOf(entry->Password, password)) return;
    }
    if (!IsLobbyCompatible(*entry)) return PlayMenuSound(RefusedSound);
    choice = {*entry, password};
    Close(true);
}

void LobbyBrowser::SortBy(int column) {
    if (std::exchange(BrowserSettings.LobbySortKey, column) == column) BrowserSettings.LobbySortReversed ^= true;
    ResortLobbyList(m_entries);
}

float LobbyBrowser::DrawRows(Box area) {
    constexpr int StatusSize = 5;
    const float top = area.y;
    auto isShown = [&](const LobbyEntry& entry) {
        return FilterLobbyEntry(entry, m_searchText) && MatchTournamentLobby(entry, m_tournamentMode);
    };
    auto writeStatus = [&](std::string_view text) {
        DrawMenuText(area.TakeTop(2 * BrowserLineHeight(StatusSize)), text, StatusSize, PaletteDim, TextAlign::Centre);
    };
    const auto shown = std::ranges::count_if(m_entries, isShown);
    if (!m_searchText.empty()) writeStatus(FormatText(GetUIString(MatchesText), m_searchText, shown));
    for (const LobbyEntry& entry : m_entries) {
        if (!isShown(entry)) continue;
        Box row = area.TakeTop(MeasureLobbyEntry(entry));
        bool hovered = OnClick(row.HasMouse(), SelectSound, [this, id = entry.listing.lobbyId] { Pick(id); });
        DrawLobbyEntry(row, entry, hovered, entry.listing.lobbyId == m_chosenLobby);
    }
    const std::string status = m_search.GetStatusText();
    if (m_search.IsRunning())
        writeStatus(status.empty() ? GetUIString(SearchingText) : FormatText(GetUIString(SearchStatusText), status));
    else if (!shown)
        writeStatus(GetUIString(NothingFoundText));
    return area.y - top;
}

void LobbyBrowser::DrawPanel(Box panel) {
    constexpr int CaptionSize = 5, ChoiceSize = 4;
    const float rowHeight = MenuUnits(60);
    DrawMenuText(panel.TakeTop(rowHeight, MenuUnits(12)), GetUIString(SortByText), CaptionSize, PaletteTitle);
    for (int column = ByPing; column <= ByMap; column++) {
        Box row = panel.TakeTop(rowHeight, MenuUnits(4));
        bool current = column == BrowserSettings.LobbySortKey;
        ListRow(row, GetUIString(column), ChoiceSize, current, [this, column] { SortBy(column); });
        if (current)
            DrawMenuSprite(SkinSpriteTable[BrowserSettings.LobbySortReversed ? Down_Mark : Up_Mark],
                           row.TakeRight(rowHeight).Inset(MenuUnits(14)));
    }
    panel.TakeTop(MenuUnits(32));
    for (const auto& filter : Filters) {
        bool& on = BrowserSettings.*filter.on;
        CheckBox(panel.TakeTop(rowHeight), GetUIString(filter.text), on, [&on] { on = !on; });
    }
    panel.TakeTop(MenuUnits(32));
    DrawMenuText(panel.TakeTop(rowHeight, MenuUnits(12)), GetUIString(SearchText), CaptionSize, PaletteTitle);
    Box field = panel.TakeTop(rowHeight).Inset(MenuUnits(8), 0);
    DrawMenuInset(field);
    DrawMenuText(field.Inset(MenuUnits(12), 0), m_searchText + (UITick / 30 % 2 ? "|" : ""), RowSize, PaletteTitle);
}

void LobbyBrowser::Draw() {
    ActiveScreen = ScreenLobbyBrowser;
    Box window = BeginWindow(MenuUnits(2360), MenuUnits(1500), GetUIString(BrowserTitleText));
    DrawPanel(window.TakeRight(MenuUnits(560), MenuUnits(48)));
    const float buttonWidth = MenuUnits(340), gap = MenuUnits(20);
    Box buttons =
        window.TakeBottom(MenuButtonHeight(), MenuUnits(32)).Centred(2 * buttonWidth + gap, MenuButtonHeight());
    Button(
        buttons.TakeLeft(buttonWidth, gap), SearchAgainText, [this] { Search(); }, !m_search.IsRunning());
    Button(buttons, CancelText, [this] { Close(false); });
    DrawMenuInset(window);
    Scrolled(m_list, window, [this](Box area) { return DrawRows(area); });
}

}  // namespace

std::optional<LobbyChoice> RunLobbyBrowser(bool tournamentMode) {
    LobbyBrowser browser(tournamentMode);
    browser.Run();
    return browser.choice;
}
