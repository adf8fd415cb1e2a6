/*
 * Draws one vote as a block: the counts on the left, and on the right the headline, description
 * and status, with buttons while the local player still has to answer. Draw stacks these from the
 * top down and returns the height used, so a caller can place the next block or measure one. It
 * keeps no state; the answer under the mouse goes back through a reference.
 */
#include <algorithm>

#include "core/text/language.h"
#include "core/text/text_format.h"
#include "core/threads/world_slot.h"
#include "graph/color.h"
#include "graph/fonts.h"
#include "graph/sprite.h"
#include "graph/text.h"
#include "hud/diplomacy/pages.h"
#include "net/network_session.h"
#include "players/votes.h"
#include "state/player.h"
#include "ui/hud_skin.h"
#include "ui/label_button.h"
#include "ui/texts.h"

namespace {

constexpr Color SoftBlue = Rgb(186, 216, 224), Sand = Rgb(194, 184, 115), VoteGreen = Rgb(37, 255, 69),
                VoteRed = PaletteRed;
constexpr int TextSize = 3, CountSize = 5;

// How it stands: the result, or the time that is left.
std::string GetStatus(const DiplomaticVote& vote, Color& color) {
    color = Sand;
    constexpr int ClosesInText = 2338, ClosesInGameTimeText = 3566;
    if (!vote.closed)
        return FormatText(GetUIString(IsNetworkGame() ? ClosesInText : ClosesInGameTimeText), vote.SecondsLeft());
    constexpr int AlliesVoteText = 2840, CountingText = 3749;
    // Closed but not ended is a stage of its own: no more time is shown, and there is no result
    // yet.
    if (!vote.ended) return GetUIString(IsAllianceVote(vote.type) ? AlliesVoteText : CountingText);
    color = vote.passed ? VoteGreen : VoteRed;
    return GetUIString(vote.passed ? 2339 : 2340);
}

}  // namespace

float Draw(const DiplomaticVote& vote, float x, float y, float width, int& choice) {
    // Reset on each call, so a value left from an earlier call can't pass for an answer.
    choice = 0;
    const auto line = static_cast<float>(GetFontLineHeight(TextSize));

    // On the left the counts, each in the middle over its name.
    const struct {
        int count, text;
    } counts[] = {{vote.yes.Count(), 2335}, {vote.no.Count(), 2336}, {vote.CountOutstanding(), 2337}};
    float column = x;
    for (const auto& entry : counts) {
        const std::string count = std::to_string(entry.count);
        const auto nameWidth = static_cast<float>(GetTextWidth(GetUIString(entry.text), TextSize - 1));
        // A name 60 wide over which a count 20 wide is centred moves the count 20 to the right.
        QueueTextColored(column + (nameWidth - static_cast<float>(GetTextWidth(count, CountSize))) / 2, y, 0, count,
                         SoftBlue, CountSize);
        QueueTextColored(column, y + static_cast<float>(GetFontLineHeight(CountSize)), 0, GetUIString(entry.text), Sand,
                         TextSize - 1);
        column += nameWidth + width * 0.025f;
    }
    // Long names push the text to the right. With x 0 and width 400, names 40 wide end the columns
    // at 150, so the text starts at 160; names 20 wide leave it at the minimum of 120.
    const float left = std::max(x + width * 0.3f, column + width * 0.025f), textWidth = x + width - left;

    float bottom = y;
    Color statusColor;
    const std::string status = GetStatus(vote, statusColor);
    const Color proposerColor = vote.proposer >= 0 ? PlayerTable[vote.proposer].CurrentColor : SoftBlue;
    const DiplomaticVote::Description description = vote.Describe();
    const struct {
        std::string text;
        Color color;
    } lines[] = {{description.headline, proposerColor}, {description.text, SoftBlue}, {status, statusColor}};
    const Color before = GetDrawColor();
    for (const auto& entry : lines) {
        SetDrawColor(entry.color);
        bottom += static_cast<float>(QueueWrappedText(left, bottom, entry.text, textWidth, TextSize));
    }
    SetDrawColor(before);

    if (!vote.closed && vote.Awaits(LocalPlayer)) {
        int hovered = 0;
        const float buttonWidth = textWidth * 0.3f;
        DrawMenuButton(left, bottom + line * 0.3f, buttonWidth, YesText, false, hovered);
        DrawMenuButton(left + buttonWidth * 1.2f, bottom + line * 0.3f, buttonWidth, NoText, false, hovered);
        // 1 is yes, -1 is no, and 0 means that neither button is under the mouse.
        choice = hovered == YesText ? 1 : hovered == NoText ? -1 : 0;
        bottom += line * 0.8f + std::max(line, static_cast<float>(GetSpriteHeight(SkinSpriteTable[Main2_Button_Left])));
    }
    // At least three lines, so that short texts still leave room for the counts.
    return std::max(bottom - y, line * 3);
}
