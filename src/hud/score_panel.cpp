// Who leads: the list at the right edge, with a card for the nation under the mouse.
#include "hud/score_panel.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "core/text/language.h"
#include "core/text/text.h"
#include "core/text/text_format.h"
#include "graph/fonts.h"
#include "hud/diplomacy/panel.h"
#include "hud/hud_parts.h"
#include "net/network_session.h"
#include "players/economy/economy.h"
#include "players/economy/statistics.h"
#include "state/relations.h"
#include "state/world_state.h"
#include "ui/skin_frame.h"

using namespace hudkit;

namespace {

// Ranks the active nations by alliance and score and lists them at the right edge, followed by the
// spectators. DrawScorePanel builds ScoreRows twice: once to measure, then at the place
// PlaceRightPanel gives for that size, to draw. The drawing pass leaves the row under the mouse in
// the hud, and the card for that nation is drawn from it afterwards. The formatting, colour and
// placing functions at the end also serve other panels. Players are known by their index in
// PlayerTable.
constexpr int SpectatorsText = 2304, ScoreAllianceOfText = 2317;
constexpr int RowSize = 2, HeadSize = 4;

// A negative slot marks a peer who plays no nation. The pointers lead into the session's own list,
// so they are good only until that list changes.
std::vector<const NetPeer*> ListSpectators() {
    std::vector<const NetPeer*> spectators;
    for (const NetPeer& peer : Session.connectedPeers)
        if (peer.slot < 0) spectators.push_back(&peer);
    return spectators;
}

bool WroteLast(const NetPeer* peer) {
    if (!peer || Session.chatLog.empty()) return false;
    const ChatLogEntry& newest = Session.chatLog.front();
    // The name is compared as well, because the slot alone does not tell two spectators with the
    // same negative number apart.
    return newest.sender == peer->slot && newest.speaker == peer->name;
}

// Walks the rows, first to measure them, then to draw.
class ScoreRows {
  public:
    ScoreRows(GameHud& owner, const Box& place, bool drawing) : hud(owner), box(place), draw(drawing) {
        const std::vector<ScoreGroup> groups = RankAlliances();
        for (size_t i = 0; i < groups.size(); i++) {
            // Lone nations in a row stay together, while an alliance is set off on both sides.
            // Groups of 2, 1, 1 and 3 members get a line after the first and one before the last.
            if (i > 0 && (groups[i].members.size() > 1 || groups[i - 1].members.size() > 1)) AddSeparator();
            if (groups[i].members.size() > 1)
                AddHead(GetAllianceName(groups[i].leader), std::to_string(groups[i].score));
            // Every member but the last is tied to the one below it by a short bar.
            for (int player : groups[i].members) AddPlayer(player, player != groups[i].members.back());
        }
        const std::vector<const NetPeer*> spectators = ListSpectators();
        if (!spectators.empty()) {
            AddSeparator();
            AddLine(0, GetUIString(SpectatorsText), "", RowSize, PaletteFrame);
        }
        for (const NetPeer* peer : spectators) {
            MarkSpeaker(peer);
            AddLine(Sx(8), peer->name, "", RowSize, PaletteDim);
        }
    }

    float width = 0, height = 0;

  private:
    void AddLine(float indent, const std::string& name, const std::string& score, int size, const Color& color) {
        // The widest row sets the width, with at least 64 units between name and score: an indent
        // of 16, a name of 120 and a score of 40 need 240.
        width = std::max(width, indent + TextWidth(name, size) + Sx(64) + TextWidth(score, size));
        if (draw) {
            Write(box.x + indent, box.y + height, name, size, color);
            Write(box.Right(), box.y + height, score, size, PaletteSand, Right);
        }
        height += LineHeight(size) + Sy(6);
    }

    // Before the row is added.
    void MarkSpeaker(const NetPeer* peer) const {
        // Uses the present height as the top of the coming row, hence the order of calls.
        if (draw && WroteLast(peer))
            PaintCentred(Main2_CurrentOrderArrow, {box.x - Sx(14), box.y + height + LineHeight(RowSize) / 2});
    }

    void AddHead(const std::string& name, const std::string& score) { AddLine(0, name, score, HeadSize, PaletteText); }

    void AddSeparator() {
        height += Sy(6);
        if (draw) Paint(Main2_SeparatorLine, {box.x, box.y + height, box.width, SkinHeight(Main2_SeparatorLine)});
        height += Sy(14);
    }

    void AddPlayer(int player, bool joinedToNext) {
        const float side = std::round(0.65f * LineHeight(RowSize));
        // This height has to match what AddLine adds for a row, or the hover area and the
        // connecting bars would drift away from the text.
        const Box row{box.x, box.y + height, box.width, LineHeight(RowSize) + Sy(6)};
        const Box square{row.x, std::round(row.y + 0.25f * side), side, side};
        if (draw) {
            // Row height less the side is exactly the gap between this square and the next one
            // below.
            if (joinedToNext) Fill({square.CentreX() - Sx(2), square.Bottom(), Sx(4), row.height - side}, PaletteFrame);
            Fill(square, PlayerTable[player].CurrentColor);
            // Kept to the drawing pass, because the measuring pass has no real place on the
            // screen.
            if (row.HasMouse()) hud.hoveredScoreRow = player;
        }
        MarkSpeaker(FindPeerOfSlot(player));
        AddLine(2 * side, NameOf(PlayerTable[player]), std::to_string(GetScore(player)), RowSize,
                GetRelationColour(player));
    }

    GameHud& hud;
    Box box;
    bool draw;
};

// Hangs from its right edge, two columns of statistics above a row of icons.
void DrawPlayerCard(GameHud& hud, int player, float right, float y) {
    const float side = Sx(32), pitch = 1.5f * side, half = Sx(230), icons = Sx(96);
    const Box card{right - 2 * half, y, 2 * half, 2 * pitch + icons + Sy(8)};
    FinishLayer();
    DrawWindowFrame(card.x, card.y, card.width, card.height);
    // The output shares below read the displayed statistics, so the copy is refreshed before any
    // of them is formatted.
    RefreshStatisticsDisplayCopy();
    DrawStatistic(card.x, card.y, side, Stat_Population, FormatPopulation(player));
    DrawStatistic(card.x + half + Sx(48), card.y, side, Overlay_Production, FormatOutputShare(player, 0));
    DrawStatistic(card.x, card.y + pitch, side, Overlay_Science, FormatOutputShare(player, 1));
    DrawStatistic(card.x + half + Sx(48), card.y + pitch, side, Overlay_Espionage, FormatOutputShare(player, 2));
    DrawProductionAndResearchIcons(player, card.CentreX() + Sx(8), card.Bottom() - icons / 2, icons, hud.diplomacy);
}

}  // namespace

// Rounds the sum, not its parts: 1.4 and 1.4 make 3. Alliance totals add these rounded numbers, so
// a head agrees with the rows under it.
int GetScore(int player) { return int(std::lround(PlayerTable[player].Score + PlayerTable[player].ScoreExtra)); }

std::vector<ScoreGroup> RankAlliances() {
    std::vector<ScoreGroup> groups;
    for (int player = 0; player < PlayerCount; player++) {
        if (!PlayerTable[player].Active) continue;
        auto group = std::ranges::find(groups, GetAllianceLeader(player), &ScoreGroup::leader);
        // Inserting may move the vector's contents, so the iterator is taken anew from the result.
        if (group == groups.end()) group = groups.insert(group, {GetAllianceLeader(player), 0, {}});
        group->score += GetScore(player);
        group->members.push_back(player);
    }
    // Stable sorting leaves nations with equal scores in player order, so rows do not swap places
    // from frame to frame. The groups are sorted likewise, by totals that are complete by now.
    for (ScoreGroup& group : groups) std::ranges::stable_sort(group.members, std::greater(), GetScore);
    std::ranges::stable_sort(groups, std::greater(), &ScoreGroup::score);
    return groups;
}

std::string GetAllianceName(int member) {
    const int index = GetAllianceIndex(member);
    // An index outside the list of alliances leads to a name made from that of the given member.
    if (index >= 0 && index < std::ssize(displayWorld->alliances)) return displayWorld->alliances[index].name;
    return FormatText(GetUIString(ScoreAllianceOfText), PlayerTable[member].ResolvedName);
}

// The order of the tests decides: war is asked before alliance, and a cease-fire counts only
// between nations that are neither. Without a local player there are no relations to show.
Color GetRelationColour(int player) {
    if (LocalPlayer < 0) return PaletteText;
    if (player == LocalPlayer) return PaletteTitle;
    if (IsAtWarWith(LocalPlayer, player)) return WarColour;
    if (IsAlliedWith(LocalPlayer, player)) return IsPermanentAllyOf(LocalPlayer, player) ? PaletteGood : PaletteCold;
    return IsCeaseFireActive(LocalPlayer, player) ? PaletteWarning : PaletteText;
}

int GetPopulationPercent(int player) {
    const int32_t atFirst = PlayerTable[player].ReferencePopulation;
    // Now against the reference: 45 million of 60 million is 75, and growth can take it past 100.
    // Without a reference the answer is 0, which FormatPopulation leaves out of its text.
    return atFirst > 0 ? int(std::lround(100.0 * double(GetPopulation(player)) / atFirst)) : 0;
}

std::string FormatPopulation(int player) {
    const std::string count = FormatCompactNumber(double(GetPopulation(player)));
    return PlayerTable[player].ReferencePopulation > 0 ? FormatText("%s (%d%%)", count, GetPopulationPercent(player))
                                                       : count;
}

// The output must be 0 for production, 1 for science or 2 for espionage, the order of the boosts.
std::string FormatOutputShare(int player, int output) {
    const Player& nation = PlayerTable[player];
    const float boosts[] = {nation.ProductionBoost, nation.ScienceBoost, nation.EspionageBoost};
    const StatisticsTable& table = GetDisplayedStatistics();
    const float world = std::reduce(table.homeOutputs[output].begin(), table.homeOutputs[output].end());
    // The boost raises the nation's part but not the world total: an output of 30 with a boost of
    // 1.5 in a world of 200 is 22.5%. Shares can therefore add up to more than 100. A world
    // without output gives 0.
    const float share = world > 0 ? 100 * table.ownerOutputs[output][player] * boosts[output] / world : 0;
    return FormatText(share < 100 ? "%3.2f%%" : "%.0f%%", share);  // it has room for four figures
}

void DrawStatistic(float x, float y, float side, int icon, const std::string& value) {
    Paint(icon, {x, y, side, side});
    Write(x + 1.2f * side, y + (side - LineHeight(2)) / 2, value, 2, PaletteSand);
}

// Takes the size of the contents and returns their box; the place noted in the hud is larger by
// the border on every side. Rounding keeps the panel on whole pixels, and the hud's push moves it
// upwards.
Box PlaceRightPanel(GameHud& hud, float width, float height) {
    const float border = SkinWidth(Main2_SkewedWindow_Top_Right);
    const Box box{std::round(ScreenWidth() - Sx(6) - border - width),
                  std::round(SkinHeight(Missile_Bar_Middle) + border - hud.GetPush()), width, height};
    hud.rightPanelPlace = {box.x - border, box.y - border, box.width + 2 * border, box.height + 2 * border};
    return box;
}

void DrawScorePanel(GameHud& hud) {
    FontFaceScope face(FontCondensed);
    const ScoreRows measured(hud, {}, false);
    // Every row adds a gap of 6 below itself, and the one after the last row is taken off again.
    const Box box = PlaceRightPanel(hud, std::max(measured.width, Sx(400)), measured.height - Sy(6));
    FinishLayer();
    DrawAccentFrame(box.x, box.y, box.width, box.height);
    // Built for its drawing alone and dropped at once. It has to run before the next line, which
    // reads the row it found under the mouse.
    ScoreRows(hud, box, true);
    if (hud.hoveredScoreRow >= 0) DrawPlayerCard(hud, hud.hoveredScoreRow, box.x - Sx(68), MouseY() - Sy(32));
    if (hud.bottomPanel.StandsOpen()) return;
    // The votes get what is left between the list and the clock, and are skipped while the bottom
    // panel is open.
    const float top = box.Bottom() + Sy(80), bottom = ScreenHeight() - SkinHeight(Clock2_Background) - Sy(24);
    DrawVoteList({ScreenWidth() - Sx(576 + 42), top, Sx(576), bottom - top}, UnansweredVotes, hud.diplomacy);
}
