#include "online/leaderboard.h"

#include <algorithm>
#include <cstdlib>

#include "core/language.h"
#include "core/text_format.h"
#include "graph/color.h"
#include "graph/fonts.h"
#include "menus/menu_screen.h"
#include "online/online_screens.h"
#include "online/online_service.h"
#include "online/player_rating.h"
#include "online/user_management.h"

namespace {

constexpr int Rows = 26, TopRows = 13;
constexpr int TitleText = 2601, LoadingText = 2602;

std::vector<LeaderboardEntry> Leaderboard;

int FindOwnRank(const std::vector<LeaderboardEntry>& entries) {
    auto own = std::ranges::find_if(entries, &LeaderboardEntry::own);
    return own == entries.end() ? -1 : own->rank;
}

class LeaderboardScreen : public MenuScreen {
    static constexpr int Size = 4;

    void EveryFrame() override {
        if (!HasArrived(m_fetch)) return;
        m_fetch.get();
        RefreshLeaderboard();
    }

    static void DrawRow(MenuRect row, const LeaderboardEntry& entry) {
        DrawMenuSeparator(row.TakeBottom(MenuUnits(4)));
        DrawMenuText(row.TakeRight(MenuUnits(140)), FormatText("%d", int64_t{entry.value} + ShownRatingBase), Size,
                     entry.own ? PaletteTitle : PaletteSand, TextAlign::Right);
        FontFaceScope face(entry.own ? FontBold : FontBasic);
        DrawMenuText(row, FormatText("%d. %s", entry.rank, entry.name), Size, entry.own ? PaletteTitle : PaletteText);
    }

    void Draw() override {
        const float row = MenuUnits(52);
        MenuRect window = BeginWindow(MenuUnits(720), (Rows + 2) * row + MenuUnits(216), GetUIString(TitleText));
        Button(window.TakeBottom(MenuButtonHeight()).Centred(MenuUnits(300), MenuButtonHeight()), OkText,
               [this] { Close(true); });
        for (const LeaderboardEntry& entry : Leaderboard) {
            if (entry.gapBefore) DrawMenuText(window.TakeTop(row), ". . .", Size, PaletteDim, TextAlign::Centre);
            if (entry.shown) DrawRow(window.TakeTop(row), entry);
        }
        if (m_fetch.valid())
            DrawMenuText(window.TakeTop(row), GetUIString(LoadingText), Size, PaletteDim, TextAlign::Centre);
    }

    std::future<void> m_fetch = std::async(std::launch::async, FetchAccountsFromLan);
};

}  // namespace

void RefreshLeaderboard() {
    const std::vector<RankedAccount> ranking = GetOnlineRanking(RatingStatistic);
    const auto ownPlace = std::ranges::find(ranking, GetOnlinePlayerId(), &RankedAccount::id) - ranking.begin();
    Leaderboard.clear();
    for (int place = 0; place < std::ssize(ranking); place++) {
        bool own = place == ownPlace, near = place < Rows || std::abs(place - ownPlace) <= Rows / 2;
        if (own || (near && ranking[place].value >= 0))
            Leaderboard.push_back({own, place + 1, ranking[place].value, own ? OnlinePlayerName : ranking[place].name});
    }
    ChooseLeaderboardRows(Leaderboard);
}

int GetOwnLeaderboardRank() { return FindOwnRank(Leaderboard); }

void ChooseLeaderboardRows(std::vector<LeaderboardEntry>& entries) {
    std::vector<LeaderboardEntry*> byClaim;
    for (LeaderboardEntry& entry : entries) byClaim.push_back(&entry);
    const int ownRank = FindOwnRank(entries);
    std::stable_sort(byClaim.begin() + std::min<ptrdiff_t>(TopRows, std::ssize(byClaim)), byClaim.end(),
                     [&](auto* a, auto* b) { return std::abs(a->rank - ownRank) < std::abs(b->rank - ownRank); });
    for (size_t i = 0; i < byClaim.size(); i++) byClaim[i]->shown = i < Rows;
    int previous = 0;
    bool gapFound = false;
    for (LeaderboardEntry& entry : entries) {
        entry.gapBefore = entry.shown && !gapFound && entry.rank != previous + 1;
        gapFound |= entry.gapBefore;
        if (entry.shown) previous = entry.rank;
    }
}

void RunLeaderboardScreen() {
    RefreshLeaderboard();
    LeaderboardScreen().Run();
}
