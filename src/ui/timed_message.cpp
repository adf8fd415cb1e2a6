/*
 * Shows two kinds of passing text: notices that fade out and tooltips that wait for a resting
 * mouse. Notices stay in a list until UpdateTimedMessages, which drops those that are over, then
 * stacks and draws the rest. Tooltips go by the frame: controls call RequestHoverText, then
 * UpdateHoverTexts draws those that are due and keeps the records for the next frame's requests.
 * Both measure time in UITick.
 */
#include "ui/timed_message.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <list>
#include <vector>

#include "core/text/text.h"
#include "core/ui_clock.h"
#include "graph/batch2d.h"
#include "graph/color.h"
#include "graph/display.h"
#include "graph/fonts.h"
#include "graph/text.h"
#include "ui/input.h"
#include "ui/sprite_button.h"
#include "ui/tooltip.h"

namespace {

constexpr int MessageTicks = 120;
constexpr size_t LineBytes = 127;
constexpr float LineStep = 1.25f;  // in line heights
constexpr int HoverTicks = 60;
constexpr int HoverSize = 4;

// A list leaves its elements in place, so a pointer from ShowTimedMessage survives other notices
// coming and going.
std::list<TimedMessage> messages;  // the newest first

// Records move from list to list with their frames, so that a control asks without a new one every time.
std::list<HoverText> requested, lastFrame;

// Counts up to the last line in use, so an empty line before it keeps its room. With a line height
// of 20, three lines make 3 * 1.25 * 20 = 75.
float BlockHeight(const TimedMessage& message) {
    int lines = !message.lines[2].empty() ? 3 : !message.lines[1].empty() ? 2 : !message.lines[0].empty() ? 1 : 0;
    return float(lines) * LineStep * float(GetFontLineHeight(message.size));
}

void DrawBackground(const TimedMessage& message, float top, float fade) {
    float lineHeight = float(GetFontLineHeight(message.size)), em = float(GetFontEmWidth(message.size));
    for (int i = 0; i < 3; i++, top += LineStep * lineHeight) {
        if (message.lines[i].empty()) continue;
        float half = message.widths[i] / 2 + em;
        BatchFilledRect(message.x - half, top - lineHeight / 4, message.x + half, top + LineStep * lineHeight,
                        {0, 0, 0, fade});
    }
    // Sends the boxes out before the lines go over them and before the blend mode may change.
    FlushSpriteBatch();
}

// Compares exactly: a control that moves or changes its text gets a new record, and its wait
// starts over.
bool IsSame(const HoverText& text, float x, float y, float width, float height, std::string_view words,
            const SpriteButton* owner) {
    return text.x == x && text.y == y && text.width == width && text.height == height && text.owner == owner &&
           text.text == words;
}

}  // namespace

TimedMessage* ShowTimedMessage(std::string_view line1, std::string_view line2, std::string_view line3, int size) {
    TimedMessage& message = messages.emplace_front();
    const std::string_view lines[3] = {line1, line2, line3};
    for (int i = 0; i < 3; i++) {
        message.lines[i] = CutText(lines[i], LineBytes);
        message.widths[i] = float(GetTextWidth(message.lines[i], size));
    }
    message.expiry = UITick + MessageTicks;
    message.size = size;
    message.x = float(DisplaySize.width) / 2;
    message.y = float(DisplaySize.height) / 3;
    return &message;
}

void PositionTimedMessage(TimedMessage& message, float dx, float dy) {
    float marginX = 64 * UIScale.x, marginY = 64 * UIScale.y, half = message.widths[0] / 2;
    float lowest = float(DisplaySize.height) - marginY - float(GetFontLineHeight(message.size));
    // Only the first line's width counts. On a display 1920 wide, at a scale of 1 and with half a
    // line of 100, x stays between 164 and 1756. The left limit is applied last and wins if the
    // line is too wide for both.
    message.x = std::min(float(Input.mouse.x) + dx, float(DisplaySize.width) - marginX - half);
    message.x = std::max(message.x, marginX + half);
    message.y = std::max(std::min(float(Input.mouse.y) + dy, lowest), marginY);
    message.positioned = true;
}

void DrawTimedMessage(const TimedMessage& message, float shiftY) {
    if (UITick >= message.expiry) return;
    // The root makes the fading slow at first and fast at the end: with 30 of 120 ticks left it is
    // still 0.5. A later expiry is held at 1.
    float fade = std::min(std::sqrt(float(message.expiry - UITick) / MessageTicks), 1.f);
    float top = message.y + (message.positioned ? 0 : shiftY), lineHeight = float(GetFontLineHeight(message.size));
    if (message.background) DrawBackground(message, top, fade);
    if (message.additive) SetBlendMode(BlendMode::Additive);
    for (int i = 0; i < 3; i++) {
        if (message.lines[i].empty()) continue;
        DrawOutlinedTextScaled(message.x - message.widths[i] / 2, top + LineStep * float(i) * lineHeight,
                               message.lines[i], ScaledColor(message.color, fade), {0, 0, 0, fade}, message.size);
    }
    if (message.additive) SetBlendMode(BlendMode::Normal);
}

// The oldest keeps its place; each newer one stands above those before it, wherever they begin.
void UpdateTimedMessages() {
    messages.remove_if([](const TimedMessage& message) {
        return UITick >= message.expiry || (message.belongs && !message.belongs());
    });
    struct Span {
        float top, bottom;
    };
    std::vector<Span> taken;
    float shift = 0;
    for (auto message = messages.rbegin(); message != messages.rend(); ++message) {
        if (message->positioned) {
            DrawTimedMessage(*message, 0);
            continue;
        }
        const float height = BlockHeight(*message);
        if (!taken.empty()) shift -= height;
        float top = message->y + shift;
        // Goes from the lowest span up, since a notice pushed above one may run into the next
        // higher one. For example, a notice 25 high at 375 meets the span from 360 to 385 and
        // moves to 335. The margin of 1 lets neighbours touch.
        std::ranges::sort(taken, std::greater(), &Span::top);
        for (const Span& span : taken)
            if (top < span.bottom - 1 && top + height > span.top + 1) top = span.top - height;
        taken.push_back({top, top + height});
        DrawTimedMessage(*message, top - message->y);
    }
}

void ClearTimedMessages() { messages.clear(); }

void TakeTimedMessagesIntoGame() {
    messages.remove_if([](const TimedMessage& message) { return !message.intoGame; });
    // Restarts the time, so that what was said on the way in can be read in full.
    for (TimedMessage& message : messages) message.expiry = UITick + MessageTicks;
}

HoverText* RequestHoverText(float x, float y, float width, float height, std::string_view text, float wrapWidth,
                            const SpriteButton* owner) {
    if (text.empty() || x + width <= 0 || y + height <= 0 || x >= float(DisplaySize.width) ||
        y >= float(DisplaySize.height) || (owner && !IsMouseOverSpriteButton(*owner))) {
        return nullptr;
    }
    auto known = std::find_if(lastFrame.begin(), lastFrame.end(),
                              [&](const HoverText& other) { return IsSame(other, x, y, width, height, text, owner); });
    if (known != lastFrame.end()) {
        // Moves the record itself instead of making a new one, so restingSince lives on and the
        // wait continues.
        requested.splice(requested.begin(), lastFrame, known);
        return &requested.front();
    }
    HoverText& request = requested.emplace_front();
    request.x = x;
    request.y = y;
    request.width = width;
    request.height = height;
    request.owner = owner;
    request.text = text;
    request.wrapWidth = wrapWidth;
    return &request;
}

void UpdateHoverTexts() {
    float mouseX = float(Input.mouse.x), mouseY = float(Input.mouse.y);
    for (HoverText& text : requested) {
        if (mouseX < text.x || mouseX > text.x + text.width || mouseY <= text.y || mouseY >= text.y + text.height) {
            text.restingSince = -1;
            continue;
        }
        // The wait begins with the first frame that finds the mouse here: if that is tick 100, the
        // tooltip can be drawn from tick 161 on.
        if (text.restingSince < 0) text.restingSince = UITick;
        if (UITick - text.restingSince > HoverTicks) DrawHoverText(text);
    }
    // Records still in lastFrame weren't asked for again and end here; the swap then leaves
    // `requested` empty for the next frame.
    lastFrame.clear();
    lastFrame.swap(requested);
}

void DrawHoverText(const HoverText& text) {
    DrawTooltip({.text = text.text, .width = text.wrapWidth, .size = HoverSize, .color = text.color});
}
