#pragma once

#include <string_view>
#include <vector>

struct ALLEGRO_BITMAP;
struct Color;

// Texts are queued with their place, size index, the current drawing colour (see color.h) and the selected face, and
// reach the screen at the next flush in the order in which they were queued. x and y are the upper left corner of the
// line in pixels; z is the depth, 0 for the interface; scale multiplies the size and keeps the letters sharp.

enum TextEffect {
    TextPlain = 0,
    TextOutlined = 1,
    // Shadows, one pixel or a little more in the direction named, clockwise.
    TextShadowDownRight = 2,
    TextShadowDown,
    TextShadowDownLeft,
    TextShadowLeft,
    TextShadowUpLeft,
    TextShadowUp,
    TextShadowUpRight,
    TextShadowRight = 9,
};

void QueueText(float x, float y, std::string_view text, int size);
void QueueTextAtDepth(float x, float y, float z, std::string_view text, int size, float scale = 1);
void QueueTextColored(float x, float y, float z, std::string_view text, const Color& color, int size, float scale = 1);
void QueueOutlinedText(float x, float y, std::string_view text, int size);
void QueueOutlinedTextColored(float x, float y, std::string_view text, const Color& color, const Color& outline,
                              int size);
void QueueShadowedText(float x, float y, std::string_view text, int size);
void QueueTextWithEffect(float x, float y, int effect, std::string_view text, int size, float scale = 1);

// Word-wrapped texts; '\n' breaks a line. They return the height used in pixels, 0 for an empty text.
int QueueWrappedText(float x, float y, std::string_view text, float width, int size, bool outlined = false);
int QueueWrappedTextScaled(float x, float y, float z, std::string_view text, float width, int size, bool outlined,
                           float scale);
// Each line is centred between x and x + width; the band is a soft dark strip behind each line.
int QueueWrappedTextCentered(float x, float y, std::string_view text, float width, int size, bool outlined = false,
                             bool band = false);
int QueueWrappedTextRight(float x, float y, std::string_view text, float width, int size, bool outlined = false);
// One letter under the other, centred on x. Queued like the others.
int DrawVerticalText(std::string_view text, float x, float y, int size);

int CountWrappedLines(float width, std::string_view text, int size);
int CountWrappedTextHeight(float width, std::string_view text, int size);
// The lines as pieces of the text, without the spaces at which it was broken. The buffer is emptied first.
void SplitWrappedText(float width, std::string_view text, int size, std::vector<std::string_view>& lines);

// Drawn at once, over the sprites that wait and under the texts that wait.
void DrawTextTransformed(float x, float y, std::string_view text, const Color& color, int size, float scale = 1);
void DrawOutlinedTextScaled(float x, float y, std::string_view text, const Color& color, const Color& outline, int size,
                            float scale = 1);
void DrawShadowedTextScaled(float x, float y, float z, std::string_view text, const Color& color, const Color& shadow,
                            int size, float scale = 1);

// The queue is cut into layers, each drawable in one go; later layers lie on top.
inline constexpr int NoTextLayer = 255;
// Draws one layer and returns the next that waits, or NoTextLayer.
int FlushTextLayer(int layer);
void FlushAllTextLayers();

// A factor on every size that is queued, 1 at first.
extern float GlobalTextScale;
// Texts that end above this height are dropped when they are queued, 0 at first.
extern float TextCutOffY;

// One letter of the largest size of the selected face, for those who place it themselves: its rectangle from the pen
// and the top of the line, and where it lies in its texture, in pixels. It has an empty margin, so that a shader may
// look a little beyond the letter. No texture: nothing to draw.
struct MasterGlyph {
    ALLEGRO_BITMAP* texture = nullptr;
    float x = 0, y = 0, width = 0, height = 0;
    float u = 0, v = 0;
};
MasterGlyph GetMasterGlyph(int codepoint);
