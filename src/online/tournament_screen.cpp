/*
 * Shows the current tournament in a window and lets the player register, host a game or look for
 * one. Polling the watch may refresh the tournament in place, and the drawing reads that same
 * object, so the window keeps no lists of its own. While a slot is empty the page lists who has
 * registered; afterwards it shows the bracket. The functions that draw the page share one box and
 * cut what they use off its top, so their order is that of the page. Registering leaves the screen
 * open, whereas the ways into a game wait until it has closed.
 */
#include <algorithm>
#include <climits>
#include <cmath>
#include <utility>

#include "core/text/language.h"
#include "core/text/text_format.h"
#include "graph/batch2d.h"
#include "graph/fonts.h"
#include "graph/text.h"
#include "menus/menu_screen.h"
#include "online/multiplayer.h"
#include "online/online_screens.h"
#include "online/tournament.h"
#include "online/tournament_games.h"
#include "online/tournament_state.h"
#include "online/user_management.h"
#include "ui/message_popup.h"
#include "ui/texts.h"

namespace {

enum {
    HostText = 2050,
    FindText = 2051,
    RegisterText = 2856,
    RoundText = 2857,
    WinnerText = 2858,
    AwaitingPlayersText = 2859,
    RegisteredText = 2860,
    BeginsText = 2861,
    PlayersText = 2862,
    PlayersOfAGameText = 2863,
    WinnersText = 2864,
    OpponentsText = 2868,
    NoOpponentsText = 2869,
};
constexpr int Size = 4, BracketSize = 3;
constexpr Color DroppedColor = Rgb(128, 128, 128);

float LineHeight(int size) { return static_cast<float>(GetFontLineHeight(size)) + MenuUnits(12); }

struct Word {
    std::string text;
    Color color = PaletteText;
};

// One after the other, over as many lines as they take off the top of the page.
void DrawWords(Box& page, const std::vector<Word>& words, int size) {
    Box line = page.TakeTop(LineHeight(size));
    for (const Word& word : words) {
        // Limited to the page's width, an overlong word fits a fresh line; without the limit it
        // would, coming first, leave an empty line above itself.
        float width = std::min(static_cast<float>(GetTextWidth(word.text, size)), page.width);
        if (width > line.width) line = page.TakeTop(LineHeight(size));
        DrawMenuText(line.TakeLeft(width, MenuUnits(12)), word.text, size, word.color);
    }
}

// A column of the bracket: the matches in their boxes, then those who wait for one.
struct BracketColumn {
    std::string header;
    std::vector<std::vector<Word>> matches{};
    std::vector<Word> waiting{};

    // Has to count as Draw moves down: a line for each name and 28 units after each match. Two
    // matches of two and one who waits make five lines and 56 units. The caption isn't in it.
    float Height() const {
        size_t lines = waiting.size();
        for (const auto& match : matches) lines += match.size();
        return static_cast<float>(lines) * LineHeight(BracketSize) + static_cast<float>(matches.size()) * MenuUnits(28);
    }
    void Draw(Box place) const;
};

void BracketColumn::Draw(Box place) const {
    DrawMenuCaption(place.TakeTop(MenuUnits(56), MenuUnits(28)), header, BracketSize);
    place = place.Inset(MenuUnits(24), (place.height - Height()) / 2);
    auto write = [&](const Word& name) {
        DrawMenuText(place.TakeTop(LineHeight(BracketSize)).Inset(MenuUnits(8), 0), name.text, BracketSize, name.color,
                     TextAlign::Centre);
    };
    for (const std::vector<Word>& match : matches) {
        float top = place.y;
        std::ranges::for_each(match, write);
        // Drawn after the names because place.y has then moved to the end of the match's last
        // line.
        BatchGlowFrame(place.x, top, place.Right(), place.y, MenuUnits(4), PaletteGood);
        place.TakeTop(MenuUnits(28));
    }
    std::ranges::for_each(waiting, write);
}

class TournamentScreen : public MenuScreen {
  public:
    void (*next)() = nullptr;  // what the player chose to do when the screen has closed

  private:
    void EveryFrame() override;
    void Draw() override;
    void DrawButtons(Box row);
    float DrawContent(Box page) const;
    void DrawDetails(Box& page) const;
    void DrawRegistration(Box& page) const;
    void DrawBracket(Box& page) const;
    void DrawNextOpponents(Box& page) const;
    BracketColumn ListRound(int round) const;
    Word NameOf(int slot, const Color& usual) const;
    bool MayPlay() const;

    // Bound when the screen is made: there must be a current tournament by then, and it must not
    // be replaced while the screen lives. A refresh changes the object in place and leaves the
    // reference valid.
    Tournament& m_tournament = *CurrentTournament;
    MenuScrollList m_page;
    TournamentWatch m_watch;
    // False until the watch has had its first answer. The buttons that act on the tournament get
    // it, Cancel doesn't.
    bool m_upToDate = false;
};

void TournamentScreen::EveryFrame() {
    // Comes first, since the refresh in it may leave a message, which can then be shown in the
    // same frame. The exchange empties the text, so it appears once; while another popup is open
    // it waits.
    m_upToDate = m_watch.Poll();
    if (!PendingMessageText.empty() && !IsMessagePopupOpen()) ShowAttentionPopup(std::exchange(PendingMessageText, {}));
}

bool TournamentScreen::MayPlay() const {
    return !m_tournament.HasEmptySlot() && GetTournamentPhase(m_tournament) != TournamentPhase::NotBegun &&
           IsSlotStillInTournament(m_tournament, FindLocalTournamentSlot(m_tournament));
}

Word TournamentScreen::NameOf(int slot, const Color& usual) const {
    if (slot == -1) return {"???", DroppedColor};
    const TournamentSlot& player = m_tournament.slots[slot];
    bool own = slot == FindLocalTournamentSlot(m_tournament);
    // A dropped player keeps his display name, as dropping changes the id alone, and is shown in
    // grey.
    return {player.displayName, !player.IsActive() ? DroppedColor : own ? PaletteSand : usual};
}

void TournamentScreen::DrawDetails(Box& page) const {
    constexpr std::time_t LastDays = 48 * 3600;
    const Tournament& shown = m_tournament;
    const auto active = std::ranges::count_if(shown.slots, &TournamentSlot::IsActive);
    DrawWords(page, {{GetUIString(MapText)}, {shown.shownMap, PaletteSand}}, Size);
    DrawWords(page,
              {{GetUIString(PlayersText)},
               {FormatText("%d/%d   ", active, shown.Players()), PaletteSand},
               {GetUIString(PlayersOfAGameText)},
               {FormatText("%d   ", shown.playersPerRound), PaletteSand},
               {GetUIString(WinnersText)},
               {FormatText("%d", shown.winners), PaletteSand}},
              Size);
    page.TakeTop(MenuUnits(12));
    page.TakeTop(DrawMenuParagraph(page, shown.info, Size, PaletteDim), MenuUnits(20));
    TournamentPhase phase = GetTournamentPhase(shown);
    // The date has two meanings: the start when all places are taken before it, the end of
    // registration when places are free and fewer than 48 hours are left. With 50 hours left
    // nothing is shown.
    bool awaitsStart = phase == TournamentPhase::NotBegun && !shown.HasEmptySlot();
    bool closesSoon =
        phase == TournamentPhase::Open && shown.HasEmptySlot() && shown.maxStart - std::time(nullptr) < LastDays;
    if (awaitsStart || closesSoon)
        DrawWords(page,
                  {{GetUIString(BeginsText)},
                   {FormatTournamentDate(awaitsStart ? shown.minStart : shown.maxStart, true), PaletteSand}},
                  BracketSize);
}

void TournamentScreen::DrawRegistration(Box& page) const {
    page.TakeTop(DrawMenuParagraph(page, GetUIString(AwaitingPlayersText), BracketSize, PaletteTitle), MenuUnits(12));
    std::vector<Word> words{{GetUIString(RegisteredText), PaletteTitle}};
    for (int i = 0; i < m_tournament.Players(); i++) {
        if (!m_tournament.slots[i].IsActive()) continue;
        // The comma joins the name before, so that no line begins with one. The title is words[0],
        // hence the test for more than one.
        if (words.size() > 1) words.back().text += ",";
        words.push_back(NameOf(i, PaletteText));
    }
    DrawWords(page, words, BracketSize);
}

// The number of a column is that of the rounds completed, while matches count from 1: column 0
// holds the matches of round 1 and those who wait for one. A match is found through the first of
// its slots and marks its registered players as listed, so it isn't shown again for the others.
BracketColumn TournamentScreen::ListRound(int round) const {
    BracketColumn column{FormatText(GetUIString(RoundText), round + 1)};
    std::vector<bool> listed(m_tournament.slots.size());
    for (int i = 0; i < m_tournament.Players(); i++) {
        if (listed[i]) continue;
        const TournamentMatch* match = m_tournament.slots[i].FindMatchOfRound(round + 1);
        if (!match) continue;
        // Where each meets all, one's first match may be another's second: it is shown as that of the first slot.
        const auto isBefore = [&](const TournamentMatch::Entry& entry) { return entry.slot != -1 && entry.slot < i; };
        if (m_tournament.roundRobin && std::ranges::any_of(match->entries, isBefore)) continue;
        const TournamentSlot& first = m_tournament.slots[i];
        // Nobody has lost a match that is being played, so all its names get the usual colour.
        // Otherwise the entries are the best first: with two winners the first two get it and the
        // rest PaletteFrame.
        const int winners = first.inProgress && match == &first.matches.back() ? INT_MAX : m_tournament.winners;
        std::vector<Word>& names = column.matches.emplace_back();
        for (const TournamentMatch::Entry& entry : match->entries) {
            if (entry.slot != -1) listed[entry.slot] = true;
            names.push_back(NameOf(entry.slot, std::ssize(names) < winners ? PaletteText : PaletteFrame));
        }
    }
    for (int i = 0; i < m_tournament.Players(); i++) {
        const TournamentSlot& slot = m_tournament.slots[i];
        // Whoever has finished just this many rounds and hasn't lost. A slot that nobody took has
        // no display name and is left out.
        bool waits = slot.Round() == round && !slot.inProgress && !LostNewestMatch(m_tournament, i);
        if (waits && !listed[i] && !slot.displayName.empty()) column.waiting.push_back(NameOf(i, PaletteFrame));
    }
    return column;
}

void TournamentScreen::DrawBracket(Box& page) const {
    std::vector<BracketColumn> columns;
    for (int round = 0; round < m_tournament.rounds; round++) columns.push_back(ListRound(round));
    columns.push_back({GetUIString(WinnerText)});
    if (int champion = FindTournamentChampion(m_tournament); champion != -1)
        columns.back().waiting.push_back(NameOf(champion, PaletteText));
    // The tallest column decides. Of the 112 units added, Draw takes 84 for the caption: 56 and a
    // gap of 28.
    float height = std::ranges::max(columns, {}, &BracketColumn::Height).Height() + MenuUnits(112);
    Box bracket = page.TakeTop(height + MenuUnits(16), MenuUnits(32)).Inset(MenuUnits(8));
    DrawMenuInset(bracket);
    const float width = bracket.width / static_cast<float>(columns.size());
    for (const BracketColumn& column : columns) column.Draw(bracket.TakeLeft(width));
}

void TournamentScreen::DrawNextOpponents(Box& page) const {
    if (!MayPlay()) return;
    const int own = FindLocalTournamentSlot(m_tournament);
    std::vector<Word> words{{GetUIString(OpponentsText), PaletteTitle}};
    for (int i = 0; i < m_tournament.Players(); i++) {
        const TournamentSlot& slot = m_tournament.slots[i];
        if (!slot.IsActive() || !MayMeet(m_tournament, own, i) || !IsSlotStillInTournament(m_tournament, i)) continue;
        if (words.size() > 1) words.back().text += ",";
        words.push_back(NameOf(i, PaletteText));
    }
    if (words.size() == 1) words[0].text = GetUIString(NoOpponentsText);
    DrawWords(page, words, Size);
}

// The box is a copy, whose top moves down as the parts are drawn; the distance is the content's
// height, which the scrolled list gets.
float TournamentScreen::DrawContent(Box page) const {
    const float top = page.y;
    DrawDetails(page);
    m_tournament.HasEmptySlot() ? DrawRegistration(page) : DrawBracket(page);
    DrawNextOpponents(page);
    return page.y - top;
}

void TournamentScreen::DrawButtons(Box row) {
    const float width = MenuUnits(340), gap = MenuUnits(20);
    const bool mayRegister = m_tournament.HasEmptySlot() && FindLocalTournamentSlot(m_tournament) == -1;
    // The buttons beside Cancel, for centring the row: with two, 2 * 360 + 340 = 1060 units.
    // Registering needs an empty slot and playing needs none, so the two don't come together.
    const float others = mayRegister ? 1 : MayPlay() ? 2 : 0;
    auto closeFor = [this](void (*action)()) {
        return [this, action] {
            next = action;
            Close(true);
        };
    };
    row = row.Centred(others * (width + gap) + width, row.height);
    if (mayRegister) {
        Button(
            row.TakeLeft(width, gap), RegisterText, [this] { RegisterForTournament(m_tournament); }, m_upToDate);
    } else if (MayPlay()) {
        Button(row.TakeLeft(width, gap), HostText, closeFor(HostTournamentGame), m_upToDate);
        Button(row.TakeLeft(width, gap), FindText, closeFor([] { FindGame(true); }), m_upToDate);
    }
    Button(row, CancelText, [this] { Close(false); });
}

void TournamentScreen::Draw() {
    // A column needs 360 units, so the width grows from four rounds on: 5 * 360 = 1800, while
    // three rounds need 1440 and get 1500.
    float width = std::max(MenuUnits(1500), static_cast<float>(m_tournament.rounds + 1) * MenuUnits(360));
    Box window = BeginWindow(width, MenuUnits(m_tournament.HasEmptySlot() ? 700 : 1000), m_tournament.name);
    DrawButtons(window.TakeBottom(MenuButtonHeight(), MenuUnits(32)));
    FontFaceScope face(FontAlt);
    Scrolled(m_page, window, [this](Box page) { return DrawContent(page); });
}

}  // namespace

void RunTournamentScreen() {
    if (!CurrentTournament) return;
    TournamentScreen screen;
    screen.Run();
    // Null after Cancel. Otherwise the game is entered here, when Run has returned.
    if (screen.next) screen.next();
}
