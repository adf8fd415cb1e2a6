/*
 * Draws the sliding chat panel and handles its mouse and keys, with all state in one shared Panel.
 * Drawing comes first in each round: it moves the slide, lays out the parts and notes which one
 * the mouse is over. The mouse functions use that note instead of working out places themselves.
 * Keys edit the input at a caret counted in bytes, and a message leaves through SendChat for the
 * current channel. The log is drawn from Session.chatLog, whose entries keep their wrapped lines.
 */
#include "online/chat_panel.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <utility>

#include <allegro5/keycodes.h>

#include "core/text/language.h"
#include "core/text/text.h"
#include "core/text/text_format.h"
#include "core/ui_clock.h"
#include "graph/batch2d.h"
#include "graph/display.h"
#include "graph/fonts.h"
#include "graph/sound.h"
#include "graph/sprite.h"
#include "graph/text.h"
#include "menus/screen_parts.h"
#include "net/messages/chat.h"
#include "net/network_session.h"
#include "state/player.h"
#include "ui/hud_skin.h"
#include "ui/input.h"
#include "ui/skin_frame.h"

namespace {

// Length of a full slide, in UI ticks.
constexpr int SlideSteps = 20;
constexpr int TextSize = 4, TabSize = 3;
constexpr int InputLines = 2;
constexpr int SendText = 2099, FirstChannelText = 2301;
constexpr int TabSound = 5, CloseSound = 37, SendSound = 39;

struct ChatPanel {
    bool open = false;
    // Steps still to go, from SlideSteps down to 0. At most one of the two is above 0, as
    // ToggleChatPanel empties one when it fills the other.
    int openingSteps = 0, closingSteps = 0;
    int channel = ChatToAll;
    int hoveredPart = OutsideChat;
    float scroll = 0;  // how far the log is pulled down from its newest line
    std::string input;
    size_t caret = 0;  // in bytes
    // Set by DrawInput and needed by Type. While it is 0, before the first drawing, the number of
    // lines isn't limited.
    float inputWidth = 0;
} Panel;

float ChatLineHeight(int size = TextSize) { return static_cast<float>(GetFontLineHeight(size)); }
float Width(std::string_view text, int size) { return static_cast<float>(GetTextWidth(text, size)); }

// The last part noted wins, so whatever lies on top must be noted after what is beneath it.
bool NoteHover(const Box& place, int part) {
    if (place.HasMouse()) Panel.hoveredPart = part;
    return place.HasMouse();
}

void DrawBar(int firstElement, const Box& place) {
    DrawThreeSlice(firstElement, place.x, place.y, place.width,
                   place.height / std::max(1.0f, SkinHeight(firstElement)));
}

// ---- The input ----

bool ContinuesLetter(size_t byte) { return byte < Panel.input.size() && (Panel.input[byte] & 0xC0) == 0x80; }

size_t LetterBefore(size_t byte) {
    // Steps back at least one byte, then on to the start of the letter. With one byte for the
    // first letter and two for the second, it goes from 3 over 2 to 1. At 0 it stays.
    while (byte > 0 && ContinuesLetter(--byte)) {
    }
    return byte;
}

size_t LetterBehind(size_t byte) {
    // The end of the text stops it too, because ContinuesLetter is false there.
    while (byte < Panel.input.size() && ContinuesLetter(++byte)) {
    }
    return byte;
}

void Type(char32_t character) {
    constexpr char32_t Delete = 127;
    // Control characters, which include the line break, and the double quote never get into a
    // message.
    if (character < ' ' || character == Delete || character == '"') return;
    // The letter goes into a copy first. It is then taken whole or refused, so the input never
    // exceeds two lines or LongestChatText, which is measured in bytes.
    std::string letter, typed = Panel.input;
    AppendUtf8(letter, character);
    typed.insert(Panel.caret, letter);
    bool overflows = Panel.inputWidth > 0 && CountWrappedLines(Panel.inputWidth, typed, TextSize) > InputLines;
    if (typed.size() > LongestChatText || overflows) return;
    Panel.input = typed;
    Panel.caret += letter.size();
}

// At either end of the text first and end are equal, and nothing is removed.
void Erase(size_t first, size_t end) {
    Panel.input.erase(first, end - first);
    Panel.caret = first;
}

void PressKey(int key, bool control) {
    switch (key) {
        case ALLEGRO_KEY_BACKSPACE:
            return Erase(LetterBefore(Panel.caret), Panel.caret);
        case ALLEGRO_KEY_DELETE:
        case ALLEGRO_KEY_PAD_DELETE:
            return Erase(Panel.caret, LetterBehind(Panel.caret));
        case ALLEGRO_KEY_ENTER:
        case ALLEGRO_KEY_PAD_ENTER:
            return SendChatMessage();
        case ALLEGRO_KEY_HOME:
            Panel.caret = 0;
            return;
        case ALLEGRO_KEY_END:
            Panel.caret = Panel.input.size();
            return;
        case ALLEGRO_KEY_LEFT:
            // With control held, the arrows jump to the ends of the text instead of going letter
            // by letter.
            Panel.caret = control ? 0 : LetterBefore(Panel.caret);
            return;
        case ALLEGRO_KEY_RIGHT:
            Panel.caret = control ? Panel.input.size() : LetterBehind(Panel.caret);
            return;
    }
}

// ---- Drawing ----

float StepSlide(float top) {
    float opening = static_cast<float>(Panel.openingSteps) / SlideSteps;
    float closing = static_cast<float>(SlideSteps - Panel.closingSteps) / SlideSteps;
    // Halfway, with 10 steps left, an opening panel has an eighth of the way to go, while a
    // closing one has covered about 84 percent. Both are quick at first and slow at the end.
    float share = Panel.openingSteps ? std::pow(opening, 3.0f) : Panel.closingSteps ? std::pow(closing, 0.25f) : 0;
    // Lets the log glide back to its newest line while the panel closes.
    if (Panel.closingSteps) Panel.scroll *= 0.75f;
    for (int* steps : {&Panel.openingSteps, &Panel.closingSteps})
        if (UITickAdvanced && *steps > 0) --*steps;
    return (static_cast<float>(DisplaySize.height) - top) * share;
}

void DrawBand(Box band) {
    DrawBar(Journal_BlueBackround_Left, band);
    // The inset takes 8 units off each side, so a width of the height less 16 makes the button
    // square.
    Box close = band.Inset(MenuUnits(8)).TakeRight(band.height - MenuUnits(16));
    // Tests the sprite's pixels, so its transparent corners don't count as the button.
    bool hovered = IsSpriteOpaqueAt(SkinSpriteTable[Journal_Close_Button], close.x, close.y, close.width, close.height,
                                    static_cast<float>(Input.mouse.x), static_cast<float>(Input.mouse.y)) &&
                   NoteHover(close, ChatCloseButton);
    DrawMenuSprite(SkinSpriteTable[hovered ? Journal_Close_Button_Selected : Journal_Close_Button], close);
}

void DrawTypedText(const Box& field) {
    constexpr int BlinkTicks = 30;
    std::vector<std::string_view> lines;
    SplitWrappedText(field.width, Panel.input, TextSize, lines);
    // An empty input still needs a line, or the caret would have no place.
    if (lines.empty()) lines.emplace_back(Panel.input);
    float top = field.y + (field.height - ChatLineHeight() * static_cast<float>(lines.size())) / 2;
    Box caret;
    for (std::string_view line : lines) {
        QueueTextColored(field.x, std::round(top), 0, line, PaletteTitle, TextSize);
        // The lines are views into Panel.input, so the distance between the pointers is the byte
        // where a line starts.
        auto begin = static_cast<size_t>(line.data() - Panel.input.data());
        // Each line that starts at or before the caret overwrites the place, so the last such line
        // wins. With lines starting at 0 and 20 and the caret at 25, it stands on the second,
        // behind five bytes.
        if (begin <= Panel.caret)
            caret = {field.x + Width(Panel.input.substr(begin, Panel.caret - begin), TextSize), top, 2,
                     ChatLineHeight()};
        top += ChatLineHeight();
    }
    // Shown for 30 ticks, then hidden for 30.
    if (UITick / BlinkTicks % 2) FillMenuRect(caret, PaletteCold);
}

void DrawInput(Box row) {
    // The button takes what its label needs, which differs by language; the field gets the rest of
    // the row.
    Box send = row.TakeRight(Width(GetUIString(SendText), TextSize) + MenuUnits(56), MenuUnits(12));
    bool hovered = NoteHover(send, ChatSendButton);
    DrawBar(hovered ? Chat_Edit_Selected_Left : Chat_Edit_Left, send);
    DrawMenuText(send, GetUIString(SendText), TextSize, MenuRowColor(hovered, false), TextAlign::Centre);
    DrawBar(Chat_Edit_Left, row);
    Box field = row.Inset(MenuUnits(20), 0);
    Panel.inputWidth = field.width;
    DrawTypedText(field);
}

std::string UnreadText(int channel) {
    int unread = CountUnreadChatEntries(channel);
    return unread ? FormatText("(%d)", unread) : "";
}

// Cuts the tab off the row; `indent` is room before its label.
Box DrawTab(Box& row, int channel, const std::string& label, float indent = 0) {
    Box tab = row.TakeLeft(indent + Width(label, TabSize), static_cast<float>(GetFontEmWidth(TabSize)));
    // HandleChatPanelMouse subtracts FirstChatTab again to get the channel.
    bool hovered = NoteHover(tab, FirstChatTab + channel), current = channel == Panel.channel;
    DrawMenuText(tab, label, TabSize, hovered || current ? MenuRowColor(hovered, current) : PaletteDim,
                 TextAlign::Right);
    if (current) FillMenuRect(Box(tab).TakeBottom(MenuUnits(5)), PaletteSand);
    return tab;
}

// Who has left, but for what he said last.
bool IsGone(int player) {
    const bool isLed = PlayerTable[player].Active && !PlayerTable[player].AI;
    const int channel = PrivateChat + player;
    // The tab also stays while it is the current one, so it doesn't vanish under the reader.
    return !isLed && channel != Panel.channel && CountUnreadChatEntries(channel) == 0;
}

void DrawPrivateTabs(Box& row) {
    const float side = std::round(0.85f * ChatLineHeight(TabSize));
    for (int i = 0; i < PlayerCount; i++) {
        const Player& player = PlayerTable[i];
        if (i == LocalPlayer || IsGone(i)) continue;
        Box square =
            DrawTab(row, PrivateChat + i, UnreadText(PrivateChat + i), side).TakeLeft(side).Centred(side, side);
        BatchGlowFrame(square.x, square.y, square.Right(), square.Bottom(), MenuUnits(3), player.CurrentColor);
        FillMenuRect(square, ScaledColor(player.CurrentColor, 0.8f));
    }
    // Below 0 for all parts other than private tabs. The name goes into what the tabs have left of
    // the row.
    if (int hovered = Panel.hoveredPart - FirstChatTab - PrivateChat; hovered >= 0)
        DrawMenuText(row, PlayerTable[hovered].DisplayName, TabSize, PlayerTable[hovered].CurrentColor);
}

void DrawTabs(Box row) {
    for (int channel = ChatToAll; channel < PrivateChat; channel++)
        if (ChatChannelMask >> channel & 1)
            DrawTab(row, channel, GetUIString(FirstChannelText + channel) + UnreadText(channel));
    // One bit of the mask stands for all private channels together. Without a local player there
    // are none.
    if (ChatChannelMask >> PrivateChat & 1 && LocalPlayer != -1) DrawPrivateTabs(row);
}

// A very long name must leave room for what it says.
float PrefixWidth(const ChatLogEntry& entry, float width) { return std::min(Width(entry.prefix, TextSize), width / 2); }

void WrapChatLogEntry(ChatLogEntry& entry, float width) {
    // Wraps again only when the width has changed. The cache knows nothing of the font, so the
    // caller must always have the same one set.
    if (std::exchange(entry.wrapWidth, width) == width) return;
    std::vector<std::string_view> lines;
    SplitWrappedText(width - PrefixWidth(entry, width), entry.text, TextSize, lines);
    // The views are copied into strings that stay with the entry for later drawings.
    entry.lines.assign(lines.begin(), lines.end());
    // Gives an entry without text the height of one line, on which its prefix is drawn.
    if (entry.lines.empty()) entry.lines.emplace_back();
}

void DrawEntry(const ChatLogEntry& entry, const Box& area, float top) {
    float indent = PrefixWidth(entry, area.width);
    for (const std::string& line : entry.lines) {
        // A line is drawn whole or left out. At the bottom up to a quarter of its height may stick
        // out, at the top one pixel.
        bool inside = top >= area.y - 1 && top + 0.75f * ChatLineHeight() < area.Bottom();
        if (inside && &line == &entry.lines.front())
            DrawMenuText({area.x, top, indent, ChatLineHeight()}, entry.prefix, TextSize,
                         entry.sender == -1 ? PaletteSand : PlayerTable[entry.sender].CurrentColor);
        if (inside)
            QueueOutlinedTextColored(area.x + indent, std::round(top), line, PaletteText, PaletteBlack, TextSize);
        top += ChatLineHeight();
    }
}

// Goes over the log twice. The first pass wraps the entries and adds up their heights, which the
// limit of the scroll depends on; the second draws upwards from the bottom, starting with the
// front of the log.
void DrawLog(const Box& area) {
    FontFaceScope bold(FontBold);
    auto heightOf = [](const ChatLogEntry& entry) { return ChatLineHeight() * static_cast<float>(entry.lines.size()); };
    float content = 0;
    for (ChatLogEntry& entry : Session.chatLog) {
        if (!ChatEntryInChannel(entry, Panel.channel)) continue;
        WrapChatLogEntry(entry, area.width);
        // Everything in the shown channel counts as read, even what is scrolled out of sight.
        entry.unread = false;
        content += heightOf(entry);
    }
    // With 300 of content in an area of 200 the log can be pulled down by at most 100. If it all
    // fits, the scroll is 0.
    Panel.scroll = std::clamp(Panel.scroll, 0.0f, std::max(0.0f, content - area.height));
    float top = area.Bottom() + Panel.scroll;
    // Moves top up by the height of the entry before drawing it, and stops once the upper edge is
    // reached.
    for (auto entry = Session.chatLog.begin(); entry != Session.chatLog.end() && top > area.y; ++entry)
        if (ChatEntryInChannel(*entry, Panel.channel)) DrawEntry(*entry, area, top -= heightOf(*entry));
}

// Whoever has lost his allies, or his nation, would write where nobody reads. What he has typed wasn't meant for all.
void LeaveClosedChannel() {
    // All private channels share the bit of PrivateChat, so the number is cut down to it.
    const bool isOpen = ChatChannelMask >> std::min<int>(Panel.channel, PrivateChat) & 1;
    if (!isOpen && Panel.input.empty()) Panel.channel = ChatToAll;
}

void ClearInput() {
    // Opens all channels again, both after a message was sent and on a reset.
    ChatChannelMask = AllChatChannels;
    Panel.scroll = 0;
    Panel.input.clear();
    Panel.caret = 0;
}

}  // namespace

bool IsChatPanelOpen() { return Panel.open; }
bool IsChatPanelShown() { return Panel.open || Panel.closingSteps > 0; }

// In the middle of a slide the other one goes on from there.
int ToggleChatPanel() {
    Panel.open = !Panel.open;
    // From rest this gives the full 20 steps. With 5 steps of opening left, 15 have been made, and
    // closing takes those 15.
    if (!Panel.open) return Panel.closingSteps = SlideSteps - std::exchange(Panel.openingSteps, 0);
    Panel.scroll = 0;
    return Panel.openingSteps = SlideSteps - std::exchange(Panel.closingSteps, 0);
}

void ShowChatPanelAtOnce(bool open) {
    Panel.open = open;
    // Without steps there is no slide: the panel stands in place or is gone with the next drawing.
    Panel.openingSteps = Panel.closingSteps = 0;
    Panel.channel = ChatToAll;
}

void CloseChatPanel() {
    // Toggling would open a panel that is already closed.
    if (!Panel.open) return;
    ToggleChatPanel();
    Panel.scroll = 0;
}

void ResetChatInput(bool close) {
    if (close) CloseChatPanel();
    ClearInput();
}

void SetChatChannel(int channel) { Panel.channel = std::clamp(channel, 0, PrivateChat + MaxPlayers - 1); }

void DrawChatPanel(float x, float y, float width, float height, bool bandAndClose, bool backgroundAndTabs) {
    FontFaceScope basic(FontBasic);
    const float rim = SkinWidth(Journal_Background_Top_Left);
    // A positive x is the middle of the panel, or nearly so: for x 600 and width 400 it reaches
    // from 381 to 801. Otherwise it stands at the right edge of the display, less the rim.
    float right = x > 0 ? x + 0.5025f * width : static_cast<float>(DisplaySize.width) - rim;
    Box panel{std::round(right - 1.05f * width), std::round(y + StepSlide(y)), std::round(1.05f * width), height};
    // Cleared before anything is drawn. The body is noted first and the buttons and tabs after it,
    // so that they take its place.
    Panel.hoveredPart = OutsideChat;
    LeaveClosedChannel();
    NoteHover(backgroundAndTabs ? panel.Inset(-rim) : panel, ChatBody);
    if (backgroundAndTabs)
        DrawNineSliceFrameFlat(Journal_Background_Top_Left, panel.x, panel.y, panel.width, panel.height);
    // From here each part cuts its strip off the panel: the band at the top, the input at the
    // bottom, the tabs above that. The order sets the layout, and the log gets what is left.
    if (bandAndClose) DrawBand(panel.TakeTop(MenuUnits(56), MenuUnits(8)));
    DrawInput(panel.TakeBottom(InputLines * ChatLineHeight() + MenuUnits(8), MenuUnits(12)));
    if (backgroundAndTabs) DrawTabs(panel.TakeBottom(ChatLineHeight(TabSize) + MenuUnits(12), MenuUnits(8)));
    DrawLog(panel);
}

int ChatPanelHitTest(bool click) {
    // The part noted by the last drawing is out of date once the panel is hidden, so it counts
    // only while shown.
    int part = IsChatPanelShown() ? Panel.hoveredPart : OutsideChat;
    if (click && part > ChatBody)
        PlayButtonSound(part == ChatSendButton ? SendSound : part == ChatCloseButton ? CloseSound : TabSound);
    return part;
}

bool HandleChatPanelMouse(bool click) {
    int part = ChatPanelHitTest(click);
    if (click && part == ChatSendButton) SendChatMessage();
    if (click && part == ChatCloseButton) CloseChatPanel();
    if (click && part >= FirstChatTab) SetChatChannel(part - FirstChatTab);
    // True over any part of the panel, clicked or not.
    return part != OutsideChat;
}

void SendChatMessage() {
    if (!Panel.open || Panel.input.empty()) return;
    int channel = std::min<int>(Panel.channel, PrivateChat);
    // For PrivateChat + 2 this passes PrivateChat and player 2; for the common channels the second
    // number is 0.
    SendChat(channel, Panel.channel - channel, Panel.input);
    ClearInput();
}

// Only the lower limit is kept here. DrawLog applies the upper one, as it knows the height of the
// content.
float ScrollChatLog(float delta) { return Panel.scroll = std::max(0.0f, Panel.scroll - delta * 0.25f); }

bool HandleChatKey(const InputRecord& record) {
    if (record.kind != KeyInput || !Panel.open) return false;
    // Type measures the wrapped lines, so it needs the font in which DrawChatPanel draws the
    // input.
    FontFaceScope basic(FontBasic);
    if (record.Is(KeyCharacter)) Type(static_cast<char32_t>(record.character));
    if (record.Is(KeyDown)) PressKey(record.key, record.modifiers & (LeftCtrlHeld | RightCtrlHeld));
    // Closes on release of the key, not when it is pressed.
    if (record.Is(KeyUp) && (record.key == ALLEGRO_KEY_ESCAPE || record.key == ALLEGRO_KEY_TAB)) ToggleChatPanel();
    // An open panel takes every key, even those it has no use for.
    return true;
}
