// What takes the HUD's place when the game is over: the table of results, and the tabs that lead to the other pages.
#include <algorithm>
#include <cmath>

#include "core/text/language.h"
#include "core/text/text.h"
#include "core/text/text_format.h"
#include "graph/batch2d.h"
#include "graph/fonts.h"
#include "hud/hud.h"
#include "hud/hud_parts.h"
#include "hud/results/results_pages.h"
#include "hud/score_panel.h"
#include "net/network_session.h"
#include "net/replay_record.h"
#include "online/achievement_feeds.h"
#include "online/player_rating.h"
#include "online/tournament_games.h"
#include "players/economy/economy.h"
#include "players/surrender.h"
#include "state/game_parameters.h"
#include "state/lesson.h"
#include "state/map/map_struct.h"
#include "state/relations.h"
#include "state/world_state.h"
#include "ui/skin_frame.h"
#include "ui/texts.h"
#include "world/scenario_info.h"

using namespace hudkit;

namespace {

enum {
    WarIsOverText = 2076,
    FinalResultText = 2082,
    NationHeading = 2083,
    WarheadsHeading = 2084,
    MegatonsHeading = 2085,
    LossesHeading = 2086,
    PopulationHeading = 2087,
    ScoreHeading = 2088,
    RatingHeading = 2089,
    SurrenderedText = 2719,
    DestroyedCitiesText = 2910,
    VictoryText = 2883,
    DefeatText = 2884,
    NationWonText = 3459,
    AllianceWonText = 3460,
    WeHaveWonText = 3573,
    NoLandLeftText = 3574,
    WeGaveUpText = 3575,
    OthersAheadText = 3576,
    AllianceAheadText = 4945,
    RecordingEndsText = 3752,
    TooFewPeopleText = 4501,
    WorldIsFoulText = 4943,
};
constexpr int TableSize = 6;

// Who gave up stands behind all others.
std::vector<int> RankPlayers() {
    std::vector<int> ranking;
    for (int player = 0; player < PlayerCount; player++)
        if (TookPart(player)) ranking.push_back(player);
    std::ranges::stable_sort(ranking, std::greater(),
                             [](int player) { return std::pair(PlayerTable[player].Active, GetScore(player)); });
    return ranking;
}

bool HasWonScenario() { return !IsScenarioFailed(*CurrentMap->ScenarioInfo); }

bool HasRecordingBrokenOff() { return Session.replayPlayer && Session.replayPlayer->brokeOff; }

// Several share the first place.
bool IsUndecided(const std::vector<ScoreGroup>& groups) {
    return groups.empty() || (groups.size() > 1 && groups[0].score == groups[1].score);
}

std::string NameWinner() {
    if (HasRecordingBrokenOff()) return GetUIString(RecordingEndsText);
    if (CurrentMap->ScenarioInfo) return GetUIString(HasWonScenario() ? VictoryText : DefeatText);
    const std::vector<ScoreGroup> groups = RankAlliances();
    const bool timeIsUp = displayWorld->EndGameCountdown != -1 && displayWorld->tick >= displayWorld->EndGameCountdown;
    if (CurrentMap->GlobalPollution >= 1) return GetUIString(WorldIsFoulText);
    if (IsUndecided(groups) || timeIsUp) return GetUIString(WarIsOverText);
    if (groups[0].members.size() > 1)
        return FormatText(GetUIString(AllianceWonText), GetAllianceName(groups[0].leader));
    return FormatText(GetUIString(NationWonText), NameOf(PlayerTable[groups[0].members[0]]));
}

// How the war ended for a player who didn't only watch.
int GetOutcomeText(int player) {
    if (!PlayerTable[player].Active) {
        const bool ownsLand =
            std::ranges::any_of(CurrentMap->Regions, [&](const auto& region) { return region->Owner == player; });
        if (!ownsLand) return NoLandLeftText;
        const bool hasFallen = MustGiveUpWith(player, GetCityPopulations(WorldHalf::Reference)[player]);
        return hasFallen ? TooFewPeopleText : WeGaveUpText;
    }
    const std::vector<ScoreGroup> groups = RankAlliances();
    const auto own = std::ranges::find_if(
        groups, [&](const ScoreGroup& group) { return std::ranges::count(group.members, player) > 0; });
    if (own->score < groups[0].score) return OthersAheadText;
    return IsUndecided(groups) ? WarIsOverText : WeHaveWonText;
}

// The table shows what each nation has; partners' points count together.
std::string TellOutcome(int outcome) {
    if (outcome != OthersAheadText) return GetUIString(outcome);
    const ScoreGroup winners = RankAlliances().front();
    return winners.members.size() < 2 ? GetUIString(outcome)
                                      : FormatText(GetUIString(AllianceAheadText), GetAllianceName(winners.leader));
}

std::string TellLosses(int player) {
    const PlayerStats& stats = PlayerTable[player].Stats;
    return FormatText("%s (%d%%)", FormatCompactNumber(double(stats.kills)), std::lround(100 * stats.kills_percent));
}

std::string TellRating(int player) {
    const NetPeer* peer = FindPeerOfSide(player);
    if (!peer) return "";
    return FormatText("%d (%+d)", peer->rating + ShownRatingBase, peer->rating - peer->baseRating);
}

// The final ratings may come without provisional ones, and both come in games that aren't rated.
bool HaveRatingsCounted() { return GetSessionSetup().RatedMatch && (Session.RatedGame || Session.RatingResultsSent); }

struct ResultsColumn {
    int heading;
    std::string (*tell)(int player);
    bool ofRatedGames = false;  // provisional until the host has sent the last ratings
};
constexpr ResultsColumn ResultsColumns[] = {
    {NationHeading, [](int player) { return std::string(NameOf(PlayerTable[player])); }},
    {WarheadsHeading, [](int player) { return std::to_string(PlayerTable[player].Stats.warheads); }},
    {MegatonsHeading, [](int player) { return FormatText("%3.2f", PlayerTable[player].Stats.megatons / 1000.0); }},
    {LossesHeading, TellLosses},
    {PopulationHeading, [](int player) { return FormatText("%d%%", GetPopulationPercent(player)); }},
    {ScoreHeading,
     [](int player) {
         return PlayerTable[player].Active ? std::to_string(GetScore(player)) : GetUIString(SurrenderedText);
     }},
    {RatingHeading, TellRating, true},
};

void DrawAllianceTotals(float y) {
    std::vector<ScoreGroup> groups = RankAlliances();
    std::erase_if(groups, [](const ScoreGroup& group) { return group.members.size() < 2; });
    auto describe = [](const ScoreGroup& group) {
        return FormatText("%s (%d)", GetAllianceName(group.leader), group.score);
    };
    float width = -Sx(96);
    for (const ScoreGroup& group : groups) width += TextWidth(describe(group), TableSize) + Sx(96);
    float x = (ScreenWidth() - width) / 2;
    for (const ScoreGroup& group : groups)
        x += Write(x, y, describe(group), TableSize, PlayerTable[group.leader].CurrentColor) + Sx(96);
}

void DrawTable() {
    DrawResultsTitle(NameWinner(), 10);
    float y = Sy(100) + 1.4f * LineHeight(10);
    const int own = Session.replayPlayer ? LocalPlayer : GetPlayerOfOwnAccount();
    const int outcome = own >= 0 && !CurrentMap->ScenarioInfo ? GetOutcomeText(own) : int(WarIsOverText);
    if (outcome != WarIsOverText && !HasRecordingBrokenOff()) {  // the title says that
        Write(ScreenWidth() / 2, y, TellOutcome(outcome), 7, outcome == WeHaveWonText ? PaletteGood : WarColour,
              Centre);
        y += 1.2f * LineHeight(7);
    }
    if (!HasRecordingBrokenOff()) Write(ScreenWidth() / 2, y, GetUIString(FinalResultText), 7, PaletteDim, Centre);
    y += 2 * LineHeight(7);

    FontFaceScope face(FontCondensed);
    std::vector<ResultsColumn> columns;
    std::ranges::copy_if(ResultsColumns, std::back_inserter(columns),
                         [](const ResultsColumn& column) { return !column.ofRatedGames || HaveRatingsCounted(); });
    const float count = float(columns.size()), columnWidth = std::min(Sx(400), 0.94f * ScreenWidth() / count);
    Box row{(ScreenWidth() - columnWidth * count) / 2, y, columnWidth * count, 1.6f * LineHeight(TableSize)};
    auto writeRow = [&](auto&& writeCell) {
        for (size_t i = 0; i < columns.size(); i++)
            writeCell(Box{row.x + columnWidth * float(i), row.y, columnWidth, row.height}, columns[i]);
    };
    writeRow([](const Box& cell, const ResultsColumn& column) { WriteCentred(cell, GetUIString(column.heading), 5); });
    Paint(Main2_Science_Back_Top, {row.x, row.Bottom() - Sy(3), row.width, Sy(3)});
    for (int player : RankPlayers()) {
        row.y += row.height;
        if (player == own) Paint(Main2_Science_Name, row);
        writeRow([&](const Box& cell, const ResultsColumn& column) {
            const std::string text = column.tell(player);
            const bool isProvisional = column.ofRatedGames && !Session.RatingResultsSent;
            WriteCentred(cell, text, FindFontSizeForWidth(text, columnWidth, TableSize, 2),
                         isProvisional ? PaletteWarning : PlayerTable[player].CurrentColor);
        });
    }
    DrawAllianceTotals(ScreenHeight() - OffsetY(Chart_Button_Background));
}

int GetTabText(int tab) { return tab == DestroyedCitiesTab ? DestroyedCitiesText : FirstTabText + tab; }

void DrawTabs(ResultsScreen& results) {
    const float side = SkinWidth(CES_Bld_Frame), width = ResultsTabCount * 1.1f * side + Sx(64);
    const Box bar{(ScreenWidth() - width) / 2, ScreenHeight() - OffsetY(Chart_Tab_Background_Left), width,
                  SkinHeight(Chart_Tab_Background_Left)};
    BatchThreeSlice(Chart_Tab_Background_Left, bar.x, bar.y, bar.width);
    for (int tab = 0; tab < ResultsTabCount; tab++) {
        const Box scope = SquareAround(bar.x + Sx(32) + side * (1.1f * float(tab) + 0.55f), bar.CentreY(), side);
        PaintScope(tab == results.tab ? CES_Bld_Frame_Highlight : CES_Bld_Frame, scope, Skin(Chart_Tab_Button_1 + tab),
                   0.55f);
        if (!IsMouseWithin(side / 2, scope.CentreX(), scope.CentreY())) continue;
        results.hover.tab = tab;
        WritePlate(scope.CentreX(), bar.y, GetUIString(GetTabText(tab)), 3, PaletteTitle);
    }
}

void Evaluate() {
    if (IsTutorialRunning() || Session.replayPlayer) return;
    RecordTournamentResult();
    const int player = GetPlayerOfOwnAccount();
    if (player < 0) return;
    EvaluateGameEndAchievements(player,
                                CurrentMap->ScenarioInfo ? HasWonScenario() : GetOutcomeText(player) == WeHaveWonText);
}

}  // namespace

bool TookPart(int player) { return PlayerTable[player].SurrenderTick >= 0 || !PlayerTable[player].History[0].empty(); }

void DrawResultsTitle(std::string_view title, int size) {
    Write(ScreenWidth() / 2, Sy(100), title, size, PaletteTitle, Centre);
}

void DrawResultsScreen(GameHud& hud) {
    ResultsScreen& results = hud.results;
    if (!std::exchange(results.evaluated, true)) Evaluate();
    Paint(Chart_Darken, WholeScreen());
    if (results.outcomeShown) return DrawResultsTitle(NameWinner(), 10);

    const float left = OffsetX(Chart_YAxis), top = OffsetY(Chart_YAxis);
    const Box area{left, top, ScreenWidth() - left - OffsetX(Chart_XAxis), ScreenHeight() - top - OffsetY(Chart_XAxis)};
    if (results.tab == ResultsTableTab) {
        DrawTable();
    } else {
        DrawResultsTitle(GetUIString(GetTabText(results.tab)), 7);
        DrawChartLegend(results, area);
        results.tab == DestroyedCitiesTab ? DrawDestroyedCities(results, area) : DrawStatisticsChart(results, area);
    }
    DrawTabs(results);
    const float side = SkinWidth(CES_Close_Sign);
    results.hover.closeSign = PaintAt(CES_Close_Sign, ScreenWidth() - 1.5f * side, side / 2).HasMouse();
}

bool HandleResultsMouse(GameHud& hud, const MouseButtons& buttons) {
    ResultsScreen& results = hud.results;
    const ResultsScreen::Hover& hover = results.hover;
    if (buttons.press && results.tab == DestroyedCitiesTab) results.cities.GrabBar();
    if (!buttons.click) return true;
    if (hover.closeSign) {
        Play(ClickSound);
        LeaveGameRequested = true;
    } else if (hover.cityOrder >= 0) {
        Play(SwitchSound);
        results.orderListOpen = !results.orderListOpen;
        results.cityOrder = CityOrder(hover.cityOrder);
    } else if (hover.tab >= 0) {
        Play(SwitchSound);
        results.tab = hover.tab;
    } else if (hover.player >= 0) {
        Play(PageSound);
        results.shownPlayers ^= PlayerSet(hover.player);
    } else if (hover.checkBox) {
        Play(SwitchSound);
        results.struckCitiesOnly = !results.struckCitiesOnly;
    }
    return true;
}
