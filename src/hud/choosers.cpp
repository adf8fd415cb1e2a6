/*
 * Draws small controls and reports what the mouse is over, leaving clicks to the caller. A chooser
 * lists its players through ListPlayers, which Draw, Measure and IsEmpty share so that they agree
 * on the rows; Apply takes a number as Draw returns it and changes a set of players. A pick list
 * draws its window first, then the entries clipped to their box, and remembers the hovered
 * position.
 */
#include "hud/choosers.h"

#include "core/text/language.h"
#include "graph/batch2d.h"
#include "graph/fonts.h"
#include "state/player.h"
#include "state/relations.h"
#include "ui/check_box.h"
#include "ui/label_button.h"
#include "ui/skin_frame.h"

using namespace hudkit;

namespace {

constexpr int CloseText = 710;

float GetButtonPitch() { return 1.1f * SkinHeight(Main2_Button_Left); }
float GetSwitchPitch() { return 1.2f * SkinHeight(Info_CheckBoxFrame); }

std::vector<int> ListPlayers(const PlayerChooser& chooser) {
    // Without a local player there are no allies to leave out, so everybody active is listed.
    const bool withAllies = chooser.withOwnSide || (chooser.hideAllies && !*chooser.hideAllies) || LocalPlayer < 0;
    std::vector<int> players;
    for (int player = 0; player < PlayerCount; player++)
        if (PlayerTable[player].Active && (chooser.withOwnSide || player != LocalPlayer) &&
            (withAllies || !IsAlliedWith(player, LocalPlayer)))
            players.push_back(player);
    return players;
}

}  // namespace

bool DrawCheckBox(float x, float y, bool checked, int text, int size) {
    const Box box = SkinBox(Info_CheckBoxFrame, x, y);
    BatchCheckBox(box, TickIf(checked));
    const float width = Write(box.Right() + Sx(16), box.CentreY() - LineHeight(size) / 2, GetUIString(text), size);
    return Box{box.x, box.y, box.width + Sx(16) + width, box.height}.HasMouse();
}

bool DrawTextButton(float x, float y, float width, int text, float scale) {
    int hovered = 0;
    FlushSpriteBatch();
    DrawLabelButtonScaled(x, y, width, scale, text, hovered,
                          FindFontSizeForWidth(GetUIString(text), width - Sx(24), scale < 1 ? 2 : 3, 0));
    return hovered != 0;
}

float GetMarkRowPitch() { return 0.85f * SkinHeight(Info_CheckBoxRoundFrame); }

bool DrawMarkRow(float x, float y, bool on, const std::string& caption, const Color* square) {
    FontFaceScope face(FontCondensed);
    const Box mark = SkinBox(Info_CheckBoxRoundFrame, x, y, 0.75f);
    BatchCheckBox(mark, on ? CheckMark::Tick : CheckMark::Cross);
    float textX = mark.Right() + Sx(12);
    if (square) {
        const float side = std::round(0.65f * LineHeight(2));
        Fill(SquareAround(textX + side / 2, mark.CentreY(), side), *square);
        textX += side + Sx(12);
    }
    const float width = Write(textX, mark.CentreY() - LineHeight(2) / 2, caption, 2, on ? PaletteText : PaletteFrame);
    // The area is as high as the pitch, so rows drawn one pitch apart leave no gap that ignores
    // the mouse.
    return Box{mark.x, mark.y, textX + width - mark.x, GetMarkRowPitch()}.HasMouse();
}

bool PlayerChooser::IsEmpty() const { return ListPlayers(*this).empty(); }

float PlayerChooser::Measure() const {
    // Has to follow the steps of Draw: five players and both switches make 5.5 mark rows, the half
    // being the gap under them, two switch rows and one button row.
    return GetMarkRowPitch() * (float(ListPlayers(*this).size()) + 0.5f) +
           GetSwitchPitch() * float(bool(hideAllies) + bool(allEnemies)) + GetButtonPitch();
}

int PlayerChooser::Draw(float x, float y, float width) const {
    int hovered = Nothing;
    for (int player : ListPlayers(*this)) {
        // An enemy shows as marked while allEnemies is on, even if it isn't in chosen.
        const bool on = chosen.Has(player) || (allEnemies && *allEnemies && IsAtWarWith(player, LocalPlayer));
        if (DrawMarkRow(x, y, on, NameOf(PlayerTable[player]), &PlayerTable[player].CurrentColor)) hovered = player;
        y += GetMarkRowPitch();
    }
    y += GetMarkRowPitch() / 2;
    for (const auto& [state, text] : {std::pair(hideAllies, ShowAllies), std::pair(allEnemies, Enemies)}) {
        if (!state) continue;
        if (DrawCheckBox(x, y, *state, text, 2)) hovered = text;
        y += GetSwitchPitch();
    }
    // In unscaled units the default width of 352 gives (352 - 12) / 2 = 170, just the upper limit;
    // a narrower chooser gets narrower buttons.
    const float gap = Sx(12), buttonWidth = std::min(Sx(170), (width - gap) / 2);
    if (DrawTextButton(x, y, buttonWidth, All)) hovered = All;
    if (DrawTextButton(x + buttonWidth + gap, y, buttonWidth, None)) hovered = None;
    return hovered;
}

void PlayerChooser::Apply(int hovered, PlayerSet& players) const {
    if (hovered == All) players |= GetActivePlayerMask() - (withOwnSide ? PlayerSet() : PlayerSet(LocalPlayer));
    if (hovered == None) players = {};
    // Switches a single player: with 1 and 3 in the set, a click on 3 leaves 1. The line runs for
    // the buttons too, so it relies on PlayerSet giving an empty set for numbers such as 2905 and
    // -1.
    players ^= PlayerSet(hovered);
}

void PickList::Draw(const Box& box, const std::vector<PickEntry>& entries, bool withClose, const char* title) {
    const float pitch = 1.5f * LineHeight(2), titleHeight = title ? pitch : 0;
    const float buttonHeight = withClose ? SkinHeight(Main2_Button_Left) + Sy(16) : 0;
    const Box view{box.x, box.y + titleHeight, box.width, box.height};
    FinishLayer();
    list.hovered = DrawWindowFrame(box.x, box.y, box.width, titleHeight + box.height + buttonHeight);
    FontFaceScope face(FontBold);
    if (title) Write(box.CentreX(), box.y, title, 2, PaletteTitle, Centre);
    SelectCondensedFont();
    closeHovered = withClose && DrawTextButton(box.CentreX() - Sx(90), view.Bottom() + Sy(16), Sx(180), CloseText);

    hovered = -1;
    list.Begin({view.Right(), view.y, Sx(26), view.height});
    {
        ClipScope clip(view);
        Box row{view.x, view.y - list.offset, view.width, pitch};
        for (int i = 0; i < std::ssize(entries); i++, row.y += pitch) {
            if (row.Bottom() < view.y || row.y > view.Bottom()) continue;
            const bool taken = entries[i].taken;
            // A row cut by an edge reaches beyond the view, so the mouse must be inside both.
            // While the bar is dragged no entry lights up under the passing mouse.
            if (!taken && row.HasMouse() && view.HasMouse() && !list.bar.dragging) hovered = i;
            if (hovered == i) Paint(Main2_Science_Name, row);
            WriteCentred(row, entries[i].text, 2, hovered == i ? PaletteHovered : taken ? PaletteDim : PaletteText);
        }
    }
    // Gets the height of the whole list, rows skipped above included.
    list.End(pitch * float(entries.size()));
    list.DrawBar();
}
