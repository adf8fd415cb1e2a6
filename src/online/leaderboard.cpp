#include "online/leaderboard.h"

#include <algorithm>
#include <cstdlib>

#include "core/text/language.h"
#include "core/text/text_format.h"
#include "graph/color.h"
#include "graph/fonts.h"
#include "menus/menu_screen.h"
#include "net/own_account.h"
#include "online/online_service.h"
#include "online/player_rating.h"
#include "online/user_management.h"

namespace {

constexpr int Rows = 26, TopRows = 13;
constexpr int TitleText = 2601, LoadingText = 2602;

std::vector<LeaderboardEntry> Leaderboard;
enum PendingRequest { TopPending = 1, AroundPlayerPending = 2 };
int LeaderboardPending = 0;
int Refreshes = 0;  // the answers to an earlier one are dropped

void InsertLeaderboardEntry(LeaderboardEntry entry) {
    auto place = std::ranges::lower_bound(Leaderboard, entry.rank, {}, &LeaderboardEntry::rank);
    if (place == Leaderboard.end() || place->rank != entry.rank) Leaderboard.insert(place, std::move(entry));
}

void TakeRanking(const Ranking& ranking) {
    const std::string ownId = GetOnlinePlayerId();
    for (const RankedAccount& account : ranking) {
        const bool own = account.id == ownId;
        if (own || account.value >= 0)
            InsertLeaderboardEntry({own, account.position + 1, account.value, own ? OnlinePlayerName : account.name});
    }
    ChooseLeaderboardRows(Leaderboard);
}

OnlineHandlers<Ranking> Await(PendingRequest request) {
    LeaderboardPending |= request;
    auto onResult = [request, refresh = Refreshes](const Ranking& ranking) {
        if (refresh != Refreshes) return;
        TakeRanking(ranking);
        LeaderboardPending &= ~request;
    };
    return {onResult, [onResult](const OnlineError&) { onResult({}); }};
}

int FindOwnRank(const std::vector<LeaderboardEntry>& entries) {
    auto own = std::ranges::find_if(entries, &LeaderboardEntry::own);
    return own == entries.end() ? -1 : own->rank;
}

class LeaderboardScreen : public MenuScreen {
    static constexpr int Size = 4;

    void EveryFrame() override { PumpOnlineService(); }

    static void DrawRow(Box row, const LeaderboardEntry& entry) {
        DrawMenuSeparator(row.TakeBottom(MenuUnits(4)));
        DrawMenuText(row.TakeRight(MenuUnits(140)), FormatText("%d", int64_t{entry.value} + ShownRatingBase), Size,
                     entry.own ? PaletteTitle : PaletteSand, TextAlign::Right);
        FontFaceScope face(entry.own ? FontBold : FontBasic);
        DrawMenuText(row, FormatText("%d. %s", entry.rank, entry.name), Size, entry.own ? PaletteTitle : PaletteText);
    }

    void Draw() override {
        const float row = MenuUnits(52);
        Box window = BeginWindow(MenuUnits(720), (Rows + 2) * row + MenuUnits(216), GetUIString(TitleText));
        Button(window.TakeBottom(MenuButtonHeight()).Centred(MenuUnits(300), MenuButtonHeight()), OkText,
               [this] { Close(true); });
        if (IsLeaderboardPending())
            DrawMenuText(window.TakeTop(row), GetUIString(LoadingText), Size, PaletteDim, TextAlign::Centre);
        for (const LeaderboardEntry& entry : GetLeaderboard()) {
            if (entry.gapBefore) DrawMenuText(window.TakeTop(row), ". . .", Size, PaletteDim, TextAlign::Centre);
            if (entry.shown) DrawRow(window.TakeTop(row), entry);
        }
    }
};

}  // namespace

void RefreshLeaderboard() {
    Refreshes++;
    Leaderboard.clear();
    LeaderboardPending = 0;
    if (!IsOnlineLoggedIn()) return;
    RequestLeaderboardAroundPlayer(RatingStatistic, Rows, true, Await(AroundPlayerPending));
    RequestLeaderboard(RatingStatistic, Rows, true, Await(TopPending));
}

bool IsLeaderboardPending() { return LeaderboardPending != 0; }
const std::vector<LeaderboardEntry>& GetLeaderboard() { return Leaderboard; }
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
