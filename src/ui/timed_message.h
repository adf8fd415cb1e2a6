#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

#include "core/color.h"

struct SpriteButton;

// A centred notice of up to three lines that fades out. Its creator may change it right after ShowTimedMessage.
struct TimedMessage {
    std::string lines[3];
    float widths[3] = {};
    int64_t expiry = 0;  // 120 ticks after its creation
    int size = 0;
    Color color;
    bool additive = true;
    bool background = false;        // dark boxes behind the lines
    bool positioned = false;        // stands where it was put; others stack
    bool intoGame = false;          // said on the way into a game, to be read there
    float x = 0, y = 0;             // the middle of the lines, the top of the first
    std::function<bool()> belongs;  // when it is there, the notice ends as soon as this is false
};

// Valid until the message expires.
TimedMessage* ShowTimedMessage(std::string_view line1, std::string_view line2, std::string_view line3, int size);
inline TimedMessage* ShowTimedMessage(std::string_view line, int size) { return ShowTimedMessage(line, {}, {}, size); }
// At the mouse, moved by dx and dy, kept on the screen.
void PositionTimedMessage(TimedMessage& message, float dx, float dy);
void UpdateTimedMessages();
void DrawTimedMessage(const TimedMessage& message, float shiftY);
void ClearTimedMessages();
void TakeTimedMessagesIntoGame();  // which begins to be drawn: other messages are over

// A tooltip. Its control asks for it in every frame in which it is drawn; it shows once the mouse has rested there for
// a second.
struct HoverText {
    float x = 0, y = 0, width = 0, height = 0;  // where the mouse calls it up
    const SpriteButton* owner = nullptr;
    float wrapWidth = 0;
    int64_t restingSince = -1;  // the tick at which the mouse came; -1: it isn't there
    Color color = Rgb(220, 255, 255);
    std::string text;
};
// The owner's opaque pixels call it up. Null while that can't be; else valid until the end of the frame.
HoverText* RequestHoverText(float x, float y, float width, float height, std::string_view text, float wrapWidth,
                            const SpriteButton* owner = nullptr);
void UpdateHoverTexts();
void DrawHoverText(const HoverText& text);
