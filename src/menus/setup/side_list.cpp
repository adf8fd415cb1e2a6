/*
 * Draws the list of sides for a game played alone or in a lobby, with a chooser for colours on top
 * of it. Drawing also does the hit testing: each pass clears the hover fields of the widget and
 * fills them again, and they keep their values until the next pass. In a lobby the rows also show
 * peers' readiness and ratings, and a row for observers follows. While the colour chooser is open,
 * the rows below it don't react to the mouse.
 */
#include <numeric>

#include "core/text/language.h"
#include "core/text/text_format.h"
#include "graph/color.h"
#include "graph/fonts.h"
#include "graph/sprite.h"
#include "menus/setup/side_widgets.h"
#include "menus/setup/teams.h"
#include "menus/setup/texts.h"
#include "net/network_session.h"
#include "online/player_rating.h"
#include "players/player_names.h"
#include "ui/hud_skin.h"
#include "ui/input.h"
#include "ui/skin_frame.h"
#include "ui/texts.h"

namespace {

enum { NoObserversText = 2440, RandomSideText = 2477, ColourText = 3241 };
constexpr int NameSize = 4, NoteSize = 2;

void DrawBar(int set, const Box& row) {
    // A sprite without height would make the scale a division by zero, so nothing is drawn for it.
    // Otherwise a row of 48 over a sprite of 32 gives a scale of 1.5.
    float natural = float(GetSpriteHeight(SkinSpriteTable[set]));
    if (natural > 0) DrawThreeSlice(set, row.x, row.y, row.width, row.height / natural);
}

std::string ListObservers() {
    std::string names;
    // Peers with a negative slot play no side and are listed as observers, with commas between the
    // names.
    for (const NetPeer& peer : Session.connectedPeers)
        if (peer.slot < 0) names += (names.empty() ? "" : ", ") + peer.name;
    return names;
}

// Made for one drawing and then dropped; what has to last between frames is kept in the widget it
// refers to.
class SideListDrawing {
  public:
    SideListDrawing(SideListWidget& list, const GameParameters& setup, bool singlePlayer)
        : m_list(list), m_setup(setup), m_lobby(!singlePlayer) {}
    float Draw();

  private:
    void DrawSideRow(Box row, int side, bool joinsNext);
    void DrawColourBox(const Box& box, int side, bool joinsNext);
    void DrawPeer(Box& bar, int side);
    float DrawObservers(Box row);
    bool Hovers(const Box& place) const { return !m_list.IsColourChooserOpen() && place.HasMouse(); }

    SideListWidget& m_list;
    const GameParameters& m_setup;
    const bool m_lobby;
    const float m_gap = MenuUnits(8);
};

void SideListDrawing::DrawColourBox(const Box& box, int side, bool joinsNext) {
    // Just one box reacts, that of the player's own side: the local player in a lobby, the
    // selected side otherwise.
    bool hovered = side == (m_lobby ? LocalPlayer : m_setup.SelectedSide) && Hovers(box);
    if (hovered) m_list.hoveredColourBox = side;
    if (joinsNext) {
        // Runs from the middle of this box to the middle of the next. With rows of 40 and a gap of
        // 8 it spans 20 to 68, and the next box has its middle at 48 + 20. It is drawn before the
        // swatches, which then cover its ends.
        Box link{box.x, box.y + box.height / 2, box.width, box.height + m_gap};
        FillMenuRect(link.Centred(MenuUnits(12), link.height), PaletteCold);
    }
    DrawColourSwatch(box.Inset(MenuUnits(4)), PlayerTable[side].CurrentColor, hovered);
}

// Takes its pieces off the right of the caller's bar, so the name drawn afterwards has what is
// left.
void SideListDrawing::DrawPeer(Box& bar, int side) {
    DrawMenuSprite(SkinSpriteTable[IsSlotReady(side) ? Ready_Mark : NotReady_Mark],
                   bar.TakeRight(0.6f * bar.height, MenuUnits(12)));
    int rating = GetSlotBaseRating(side);
    // A rating of -1 stands for none in particular and gets its own text; others are shown with
    // the base added.
    std::string text =
        rating == -1 ? GetUIString(AnyRatingText) : FormatText(GetUIString(RatingText), rating + ShownRatingBase);
    DrawMenuText(bar.TakeRight(float(GetTextWidth(text, NoteSize)), MenuUnits(12)), text, NoteSize, PaletteSand);
}

void SideListDrawing::DrawSideRow(Box row, int side, bool joinsNext) {
    const Player& player = PlayerTable[side];
    const bool selected = side == m_setup.SelectedSide;
    // The two square boxes are cut off the ends first, so the mouse over them doesn't count as
    // being over the side itself.
    Box colourBox = row.TakeLeft(row.height, m_gap), inGameBox = row.TakeRight(row.height, m_gap);
    // In a lobby, a player rated below the allowed minimum can't hover a side, while the in-game
    // box has no such test.
    bool hovered = Hovers(row) && (!m_lobby || GetPlayerRating() >= m_setup.MinAllowedRating);
    if (hovered) m_list.hoveredSide = side;
    if (Hovers(inGameBox)) m_list.hoveredInGameBox = side;

    DrawBar(Transp_Line_Left, row);
    if (player.Active) {
        DrawBar(selected ? Green_Line_Left : Blue_Line_Left, row);
        DrawColourBox(colourBox, side, joinsNext);
    } else {
        DrawSpriteSized(SkinSpriteTable[Disabled_Line], row.x, row.y, row.width, row.height);
    }
    DrawMenuSprite(SkinSpriteTable[player.Active ? Accept_Mark : Cancel_Mark], inGameBox.Inset(0.2f * row.height),
                   ScaledColor(PaletteWhite, m_list.hoveredInGameBox == side ? 1 : 0.7f));

    Box label = row.Inset(MenuUnits(20), 0);
    if (m_lobby && player.Active && !player.AI) DrawPeer(label, side);
    const bool isDealtOut = m_lobby && m_setup.RandomSide;  // rules kept in a room may come to one who plays alone
    DrawMenuText(label, isDealtOut ? FormatDisplayName(player, GetUIString(RandomSideText)) : player.DisplayName,
                 NameSize, player.Active ? MenuRowColor(hovered, selected) : MenuDisabledColor);
}

float SideListDrawing::DrawObservers(Box row) {
    // Takes off as much at both ends as the square boxes take from a side's row, which lines the
    // bars up.
    row = row.Inset(row.height + m_gap, 0);
    // One past the last side stands for the observers' row.
    if (Hovers(row)) m_list.hoveredSide = PlayerCount;
    DrawBar(LocalPlayer < 0 ? Green_Line_Left : Transp_Line_Left, row);
    row = row.Inset(MenuUnits(20), 0);
    DrawMenuText(row, GetUIString(m_setup.AllowObservers || Session.isHost ? SpectatorText : NoObserversText), NameSize,
                 Hovers(row) ? PaletteHovered : PaletteDim);
    row.y += row.height;
    // The names may wrap, so the height of their paragraph is added to that of the row.
    return row.height + m_gap + DrawMenuParagraph(row, ListObservers(), NoteSize, PaletteText);
}

float SideListDrawing::Draw() {
    // Cleared before the rows are drawn, since a row sets a field only when the mouse is on it.
    m_list.hoveredSide = m_list.hoveredInGameBox = m_list.hoveredColourBox = -1;
    std::vector<int> order = OrderSidesByTeam(m_setup.SideTeams);
    // Without predefined teams the list keeps its length but runs in plain order: 0, 1, 2 and so
    // on.
    if (!m_setup.PredefinedTeams) std::iota(order.begin(), order.end(), 0);

    // The height of 0 doesn't matter: the rows are cut off the top, and the y that has moved on
    // gives the total height.
    Box rest{m_list.x, m_list.y, m_list.width, 0};
    for (size_t i = 0; i < order.size(); i++) {
        // The next side must be in the game and on the same team. DrawSideRow draws no colour box
        // for an inactive side, so a link needs both ends active.
        bool joinsNext = m_setup.PredefinedTeams && i + 1 < order.size() && PlayerTable[order[i + 1]].Active &&
                         m_setup.SideTeams[order[i + 1]] == m_setup.SideTeams[order[i]];
        DrawSideRow(rest.TakeTop(m_list.rowHeight, m_gap), order[i], joinsNext);
    }
    float height = rest.y - m_list.y;
    return m_lobby ? height + DrawObservers(rest.TakeTop(m_list.rowHeight)) : height;
}

PlayerSet TakenColours(const GameParameters& setup, bool singlePlayer) {
    if (singlePlayer) {
        // Alone, the colours ruled out are those of the dominant team's members other than the
        // selected side.
        int dominant = setup.PredefinedTeams ? FindDominantTeam(setup.SideTeams) : -1;
        return GetTeamMemberMask(setup.SideTeams, dominant) - PlayerSet(setup.SelectedSide);
    }
    PlayerSet taken;
    // In a lobby, colours worn by other people are taken, while those of computer players remain
    // free.
    for (int side = 0; side < PlayerCount; side++)
        if (const Player& player = PlayerTable[side]; side != LocalPlayer && player.Active && !player.AI)
            taken.Add(player.ColorRemap);
    return taken;
}

}  // namespace

void SideListWidget::ToggleColourChooser() {
    // Opens at the mouse's height if the chooser is closed and the mouse is on the player's colour
    // box; in all other cases -1 closes it.
    colourChooserY = !IsColourChooserOpen() && hoveredColourBox >= 0 ? float(Input.mouse.y) : -1;
    hoveredColour = -1;
}

float DrawSideList(SideListWidget& list, const GameParameters& setup, bool singlePlayer) {
    return SideListDrawing(list, setup, singlePlayer).Draw();
}

void DrawColourChooser(SideListWidget& list, const GameParameters& setup, bool singlePlayer) {
    if (!list.IsColourChooserOpen()) return;
    // The picker's answer is stored in the widget on each drawing. It stands to the right of the
    // column of colour boxes, at the height remembered on opening.
    list.hoveredColour = DrawTeamPicker(list.x + list.rowHeight + MenuUnits(48), list.colourChooserY,
                                        TakenColours(setup, singlePlayer), GetUIString(ColourText));
}
