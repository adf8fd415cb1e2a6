/*
 * Turns UTF-8 text into textured quads and keeps them until they are drawn. The Queue functions
 * take the face, colours and alpha of the moment and pass through AddText, where Line picks and
 * places the glyphs and AddLetters writes their quads into the shared queue; wrapped texts are
 * first cut by ForEachLine. FlushTextLayer then draws the queue layer by layer, lowest number
 * first, and empties it after the last one. DrawNow takes the same path with quads of its own, so
 * its texts don't wait for a flush.
 */
#include "graph/text.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "core/text/text.h"
#include "graph/batch2d.h"
#include "graph/color.h"
#include "graph/display.h"
#include "graph/drawing_events.h"
#include "graph/font_faces.h"
#include "graph/fonts.h"
#include "graph/glyphs.h"
#include "graph/shader.h"

// Read in AddText, so it also scales the texts that are drawn at once, while a change leaves texts
// already queued as they are.
float GlobalTextScale = 1;
float TextCutOffY = 0;

namespace {

// Quads in the order in which they are drawn, cut where the texture changes.
class LetterQuads {
  public:
    // A run of quads that share one glyph page; end is one past the last vertex.
    struct Layer {
        int page;
        size_t first, end;  // vertices
    };

    void Add(int page, float x, float y, float z, float width, float height, float u, float v, float uWidth,
             float vHeight, const Color& left, const Color& right) {
        // Only the last layer can grow. Going back to an earlier page opens a new layer, or later
        // quads would slip under earlier ones: pages 0, 0, 1, 0 make three layers.
        if (m_layers.empty() || m_layers.back().page != page) {
            m_layers.push_back({page, m_vertices.size(), m_vertices.size()});
        }
        // Clockwise from the upper left corner; the index pattern in Draw relies on this order and
        // on four vertices per quad.
        m_vertices.push_back({x, y, z, u, v, left});
        m_vertices.push_back({x + width, y, z, u + uWidth, v, right});
        m_vertices.push_back({x + width, y + height, z, u + uWidth, v + vHeight, right});
        m_vertices.push_back({x, y + height, z, u, v + vHeight, left});
        m_layers.back().end = m_vertices.size();
    }

    void Draw(size_t layer) const {
        // Shared by all layers and never shrunk, as the pattern is the same for every quad. With 6
        // indices present, corner is 6 / 6 * 4 = 4 and the next quad gets 4, 5, 6, 4, 6, 7.
        static std::vector<int> indices;
        const Layer& range = m_layers[layer];
        size_t quads = (range.end - range.first) / 4;
        while (indices.size() < quads * 6) {
            int corner = int(indices.size()) / 6 * 4;
            for (int i : {0, 1, 2, 0, 2, 3}) indices.push_back(corner + i);
        }
        FlushBatchAndSetTexture(GetGlyphPage(range.page));
        // The indices count from 0 because the vertices handed over begin at the layer's first
        // one.
        AppendToBatch({m_vertices.data() + range.first, range.end - range.first}, {indices.data(), quads * 6});
        FlushBatchAndSetTexture(nullptr);
    }

    size_t LayerCount() const { return m_layers.size(); }
    void Clear() {
        m_vertices.clear();
        m_layers.clear();
    }

  private:
    std::vector<BatchVertex> m_vertices;
    std::vector<Layer> m_layers;
};

// The vertices of all waiting texts. layersDrawn counts the layers at its front that are already
// on the screen, so the two must be reset together.
LetterQuads queue;
size_t layersDrawn = 0;

struct TextStyle {
    int effect = TextPlain;
    Color color;
    Color effectColor;
    float z = 0;
    float scale = 1;
};

TextStyle CurrentStyle(int effect = TextPlain, float z = 0, float scale = 1) {
    // Colours are fixed here, so changing the drawing colour or alpha later doesn't affect texts
    // that wait.
    float alpha = GetGlobalAlpha();
    return {effect, ScaledColor(GetDrawColor(), alpha), ScaledColor(GetTextEffectColor(), alpha), z, scale};
}

struct PlacedLetter {
    const Glyph* glyph;
    // From the start of the line, already scaled and rounded to a whole pixel.
    float x;
};

// Cuts the letters at the height asked for and places them by the widths of the size, times the scale: what callers
// measured is what the text takes.
class Line {
  public:
    Line(std::string_view text, int size, float scale) {
        // Two glyph sets are at work: the unscaled size gives advances and kerning, the scaled one
        // gives the pictures. At height 20 and scale 1.5 the letters are cut 30 pixels high, but
        // stand at the advances of size 20 times 1.5.
        const FontSize& fontSize = GetFontTable().sizes[std::clamp(size, 0, FontSizeCount - 1)];
        int face = GetSelectedFontFace();
        GlyphSet& measured = GetGlyphSet(face, int(fontSize.height));
        float height = fontSize.height * scale;
        drawn = scale == 1 ? &measured : &GetGlyphSet(face, std::clamp(int(std::lround(height)), 4, 240));
        // Beyond what can be cut, the pictures are stretched.
        stretch = height > float(drawn->pixelHeight) * 1.1f ? height / float(drawn->pixelHeight) : 1;

        letters.clear();
        pages = 0;
        int pen = 0, before = -1;
        while (!text.empty()) {
            int letter = int(TakeUtf8(text));
            if (before >= 0) pen += measured.Kerning(before, letter);
            const Glyph& glyph = drawn->Draw(letter);
            // Letters without a picture, such as spaces, get no quad but still move the pen below.
            if (glyph.width && glyph.page >= 0) {
                letters.push_back({&glyph, std::round(float(pen) * scale)});
                // One bit per page, so that AddLetters can pass over pages this line doesn't use.
                pages |= 1u << glyph.page;
            }
            pen += measured.Measure(letter).advance;
            before = letter;
        }
        width = float(pen) * scale;
    }

    GlyphSet* drawn;
    float stretch;
    float width;
    unsigned pages;
    // One buffer serves all lines to save allocations. Making another Line overwrites it, so a
    // line must be finished with before the next is built.
    static std::vector<PlacedLetter> letters;
};
std::vector<PlacedLetter> Line::letters;

void AddLetters(LetterQuads& quads, const Line& line, float x, float y, float z, const Color& color, bool outline) {
    // Outlined pictures reach beyond the letter by the margin on each side. A glyph 10 wide with a
    // margin of 3 gives a quad 16 wide that starts 3 pixels further left.
    float margin = outline ? float(line.drawn->margin) : 0;
    // Going page by page rather than letter by letter keeps the number of layers low: each pass
    // adds at most one layer per page, however the pages alternate within the text.
    for (int page = 0; page < CountGlyphPages(); page++) {
        if (!(line.pages >> page & 1)) continue;
        for (const PlacedLetter& letter : line.letters) {
            const Glyph& glyph = *letter.glyph;
            if (glyph.page != page) continue;
            float width = float(glyph.width) + 2 * margin, height = float(glyph.height) + 2 * margin;
            // The stretch applies to the place and size on the screen only; the texture rectangle
            // stays in the pixels of the cut picture.
            quads.Add(page, x + letter.x + (float(glyph.offsetX) - margin) * line.stretch,
                      y + (float(glyph.offsetY) - margin) * line.stretch, z, width * line.stretch,
                      height * line.stretch, float(outline ? glyph.outlineU : glyph.u), float(glyph.v) - margin, width,
                      height, color, color);
        }
    }
}

// Off-screen texts are left out.
void AddText(LetterQuads& quads, float x, float y, std::string_view text, int size, TextStyle style) {
    style.scale *= GlobalTextScale;
    // Written as a negation so that a scale that is not a number is turned away too; the same goes
    // for the coordinates below.
    if (text.empty() || !(style.scale > 0)) return;
    x = std::round(x);
    y = std::round(y);
    float height = float(GetFontLineHeight(size)) * style.scale;
    // These tests need no glyphs and so come before Line, which may have to cut some. The left
    // edge has to wait until the width is known.
    if (!(y < float(DisplaySize.height) && y + height > TextCutOffY && x < float(DisplaySize.width))) return;
    Line line(text, size, style.scale);
    if (x + line.width < 0) return;
    Drawn.text(text, x, y, style.color);

    // Outline and shadow are added before the letters themselves, which puts them underneath.
    if (style.effect == TextOutlined) {
        AddLetters(quads, line, x, y, style.z, style.effectColor, true);
    } else if (style.effect >= TextShadowDownRight && style.effect <= TextShadowRight) {
        // In the order of TextEffect from TextShadowDownRight on, with y growing downwards:
        // TextShadowLeft is 5, so entry 3, which is {-1, 0}.
        static constexpr int Directions[8][2] = {{1, 1}, {0, 1}, {-1, 1}, {-1, 0}, {-1, -1}, {0, -1}, {1, -1}, {1, 0}};
        const int* direction = Directions[style.effect - TextShadowDownRight];
        // Grows with the letters but is never below one pixel: a height of 48 gives 2, and 10
        // rounds to 0 and is raised to 1.
        float distance = std::max(1.f, std::round(float(line.drawn->pixelHeight) / 24));
        AddLetters(quads, line, x + distance * float(direction[0]), y + distance * float(direction[1]), style.z,
                   style.effectColor, false);
    }
    AddLetters(quads, line, x, y, style.z, style.color, false);
}

void Queue(float x, float y, std::string_view text, int size, const TextStyle& style) {
    AddText(queue, x, y, text, size, style);
}

void DrawNow(float x, float y, std::string_view text, int size, const TextStyle& style) {
    // Static only to keep its memory between calls; it must be cleared after drawing, or the next
    // call would draw these letters again.
    static LetterQuads quads;
    AddText(quads, x, y, text, size, style);
    for (size_t layer = 0; layer < quads.LayerCount(); layer++) quads.Draw(layer);
    quads.Clear();
}

// Calls the function with each line and its width. Lines break at spaces, after hyphens between letters and at line
// ends; a word that is wider than the width breaks where it must.
template <class Function>
void ForEachLine(float width, std::string_view text, int size, Function function) {
    // Walks the text once, with pen as the unscaled width of the current line so far. When a
    // letter doesn't fit, the line ends at the last remembered break and the letters after it are
    // carried over without being measured again.
    const FontTable& table = GetFontTable();
    GlyphSet& set = GetGlyphSet(GetSelectedFontFace(), int(table.sizes[std::clamp(size, 0, FontSizeCount - 1)].height));
    size_t lineStart = 0, at = 0;
    int pen = 0, before = -1;
    // The last place to break: where the line would end and the next begin, and the pen at both.
    size_t breakEnd = 0, breakNext = 0;
    int penAtEnd = 0, penAtNext = 0;
    // Taking nextPen off leaves the width of what has already moved to the new line. With advances
    // of 10 and a width of 60, the last letter of "aaa bbb" finds pen at 60; the line "aaa" is
    // reported with 30, and pen becomes 60 - 40 = 20 for the two letters "bb".
    auto finishLine = [&](size_t end, size_t next, int lineWidth, int nextPen) {
        function(text.substr(lineStart, end - lineStart), lineWidth);
        lineStart = breakEnd = breakNext = next;
        pen -= nextPen;
        penAtEnd = penAtNext = 0;
    };
    while (at < text.size()) {
        std::string_view rest = text.substr(at);
        int letter = int(TakeUtf8(rest));
        size_t next = text.size() - rest.size();
        if (letter == '\n') {
            // A '\r' right before the '\n' is left out of the line as well.
            size_t end = at > lineStart && text[at - 1] == '\r' ? at - 1 : at;
            finishLine(end, next, pen, pen);
            // No kerning across the line end.
            before = -1;
            at = next;
            continue;
        }
        if (before >= 0) pen += set.Kerning(before, letter);
        int advance = letter == '\r' ? 0 : set.Measure(letter).advance;
        if (letter == ' ') {
            // Only the first space of a run sets the end, while each one moves the next start, so
            // the whole run disappears at a break.
            if (before != ' ') {
                breakEnd = at;
                penAtEnd = pen;
            }
            breakNext = next;
            penAtNext = pen + advance;
        }
        // Spaces never cause a break, they may hang over the edge. This is a loop because a word
        // moved to a new line can still be too wide there and must then be cut. Asking for at >
        // lineStart leaves at least one letter on each line, so it ends even for a width of 0.
        while (letter != ' ' && float(pen + advance) > width && at > lineStart) {
            if (breakEnd > lineStart) {
                finishLine(breakEnd, breakNext, penAtEnd, penAtNext);
            } else {
                finishLine(at, at, pen, pen);
            }
        }
        pen += advance;
        // Digits and spaces lie below 'A', so "3-4" stays whole while "well-known" may break after
        // its hyphen, which stays on the upper line. The cast lets the bytes of non-ASCII letters
        // count as letters.
        if (letter == '-' && before >= 'A' && next < text.size() && uint8_t(text[next]) >= 'A') {
            breakEnd = breakNext = next;
            penAtEnd = penAtNext = pen;
        }
        before = letter;
        at = next;
    }
    // An empty text gives no line at all, and a '\n' at the very end doesn't open another one.
    if (lineStart < text.size()) function(text.substr(lineStart), pen);
}

// A dark strip whose ends are soft.
void QueueBand(float x, float y, float width, float height, float alpha) {
    // The strip borrows the white spot of page 0, so there must be a page.
    if (CountGlyphPages() == 0) return;
    float end = height * 0.75f;
    Color dark = {0, 0, 0, 0.6f * alpha};
    auto piece = [&](float from, float to, const Color& left, const Color& right) {
        // The texture rectangle has no size: all corners read the same spot, and the look comes
        // from the vertex colours alone.
        queue.Add(0, from, y, 0, to - from, height, WhiteSpotOfGlyphPage, WhiteSpotOfGlyphPage, 0, 0, left, right);
    };
    piece(x - end, x, PaletteClear, dark);
    piece(x, x + width, dark, dark);
    piece(x + width, x + width + end, dark, PaletteClear);
}

// Aligns each line: 0 left, 0.5 centred, 1 right.
int QueueLines(float x, float y, std::string_view text, float width, int size, float alignment, TextStyle style,
               bool band = false) {
    float lineHeight = float(GetFontLineHeight(size)) * style.scale;
    int lines = 0;
    // Wrapping works in unscaled widths, so the scale is divided out here and multiplied in again
    // per line. With width 300 and scale 1.5 lines break at 200; one of 120 takes 180, leaves 120
    // free and starts 60 further right when centred.
    ForEachLine(width / style.scale, text, size, [&](std::string_view line, int lineWidth) {
        float free = width - float(lineWidth) * style.scale;
        float lineX = std::round(x + free * alignment), lineY = y + float(lines) * lineHeight;
        // Queued before its text so that it lies beneath.
        if (band) QueueBand(lineX, std::round(lineY), float(lineWidth) * style.scale, lineHeight, style.color.a);
        Queue(lineX, lineY, line, size, style);
        lines++;
    });
    return int(std::lround(float(lines) * lineHeight));
}

}  // namespace

void DropQueuedText() {
    queue.Clear();
    layersDrawn = 0;
}

void QueueText(float x, float y, std::string_view text, int size) { Queue(x, y, text, size, CurrentStyle()); }

void QueueTextAtDepth(float x, float y, float z, std::string_view text, int size, float scale) {
    Queue(x, y, text, size, CurrentStyle(TextPlain, z, scale));
}

void QueueTextColored(float x, float y, float z, std::string_view text, const Color& color, int size, float scale) {
    TextStyle style = CurrentStyle(TextPlain, z, scale);
    // The given colour replaces the drawing colour but still fades with the global alpha.
    style.color = ScaledColor(color, GetGlobalAlpha());
    Queue(x, y, text, size, style);
}

void QueueOutlinedText(float x, float y, std::string_view text, int size) {
    Queue(x, y, text, size, CurrentStyle(TextOutlined));
}

void QueueOutlinedTextColored(float x, float y, std::string_view text, const Color& color, const Color& outline,
                              int size) {
    float alpha = GetGlobalAlpha();
    Queue(x, y, text, size, {TextOutlined, ScaledColor(color, alpha), ScaledColor(outline, alpha), 0, 1});
}

void QueueShadowedText(float x, float y, std::string_view text, int size) {
    Queue(x, y, text, size, CurrentStyle(TextShadowDownRight));
}

void QueueTextWithEffect(float x, float y, int effect, std::string_view text, int size, float scale) {
    // An effect number that AddText doesn't know gives just the plain letters.
    Queue(x, y, text, size, CurrentStyle(effect, 0, scale));
}

int QueueWrappedText(float x, float y, std::string_view text, float width, int size, bool outlined) {
    return QueueLines(x, y, text, width, size, 0, CurrentStyle(outlined ? TextOutlined : TextPlain));
}

int QueueWrappedTextScaled(float x, float y, float z, std::string_view text, float width, int size, bool outlined,
                           float scale) {
    // QueueLines divides by the scale, so zero, negative and undefined ones must stop here.
    if (!(scale > 0)) return 0;
    return QueueLines(x, y, text, width, size, 0, CurrentStyle(outlined ? TextOutlined : TextPlain, z, scale));
}

int QueueWrappedTextCentered(float x, float y, std::string_view text, float width, int size, bool outlined, bool band) {
    return QueueLines(x, y, text, width, size, 0.5f, CurrentStyle(outlined ? TextOutlined : TextPlain), band);
}

int QueueWrappedTextRight(float x, float y, std::string_view text, float width, int size, bool outlined) {
    return QueueLines(x, y, text, width, size, 1, CurrentStyle(outlined ? TextOutlined : TextPlain));
}

int DrawVerticalText(std::string_view text, float x, float y, int size) {
    const FontSize& fontSize = GetFontTable().sizes[std::clamp(size, 0, FontSizeCount - 1)];
    GlyphSet& set = GetGlyphSet(GetSelectedFontFace(), int(fontSize.height));
    float top = y;
    while (!text.empty()) {
        std::string_view before = text;
        const Glyph& glyph = set.Measure(int(TakeUtf8(text)));
        // What TakeUtf8 removed from the front is exactly one letter, however many bytes it has.
        Queue(x - float(glyph.advance) / 2, top, before.substr(0, before.size() - text.size()), size, CurrentStyle());
        // The next letter starts at the lower edge of this one's picture, not a full line below; a
        // letter without a picture takes half a line.
        top += glyph.height ? float(glyph.offsetY + glyph.height) : float(fontSize.lineHeight) / 2;
    }
    return int(top - y);
}

int CountWrappedLines(float width, std::string_view text, int size) {
    int lines = 0;
    // The same line breaker as for queueing, so the count fits what unscaled wrapped text of this
    // width will take.
    ForEachLine(width, text, size, [&](std::string_view, int) { lines++; });
    return lines;
}

int CountWrappedTextHeight(float width, std::string_view text, int size) {
    return CountWrappedLines(width, text, size) * GetFontLineHeight(size);
}

void SplitWrappedText(float width, std::string_view text, int size, std::vector<std::string_view>& lines) {
    lines.clear();
    // The pieces point into the caller's text, which has to outlive them.
    ForEachLine(width, text, size, [&](std::string_view line, int) { lines.push_back(line); });
}

void DrawTextTransformed(float x, float y, std::string_view text, const Color& color, int size, float scale) {
    // Unlike the queued texts, these three take their colours as given, without the global alpha.
    DrawNow(x, y, text, size, {TextPlain, color, {}, 0, scale});
}

void DrawOutlinedTextScaled(float x, float y, std::string_view text, const Color& color, const Color& outline, int size,
                            float scale) {
    DrawNow(x, y, text, size, {TextOutlined, color, outline, 0, scale});
}

void DrawShadowedTextScaled(float x, float y, float z, std::string_view text, const Color& color, const Color& shadow,
                            int size, float scale) {
    DrawNow(x, y, text, size, {TextShadowDownRight, color, shadow, z, scale});
}

int FlushTextLayer(int layer) {
    // Layers count as done up to the one asked for, so callers start at 0 and go on with the
    // number returned. The number 254 stands for all the rest: with 300 layers, the calls 0 to 253
    // draw one each and 254 draws the last 46.
    size_t first = size_t(std::max(layer, 0));
    bool isLast = layer >= NoTextLayer - 1;  // holds all that is beyond the numbers
    size_t end = isLast ? queue.LayerCount() : std::min(first + 1, queue.LayerCount());
    for (first = std::max(first, layersDrawn); first < end; first++) queue.Draw(first);
    layersDrawn = std::max(layersDrawn, end);
    if (layersDrawn < queue.LayerCount()) return int(std::min<size_t>(layersDrawn, NoTextLayer - 1));
    DropQueuedText();
    // Only after the queue is emptied, since waiting quads refer to places in the glyph pages.
    TrimFonts();
    return NoTextLayer;
}

void FlushAllTextLayers() {
    for (int layer = 0; layer != NoTextLayer;) layer = FlushTextLayer(layer);
}

MasterGlyph GetMasterGlyph(int codepoint) {
    GlyphSet& set = GetGlyphSet(GetSelectedFontFace(), int(GetFontTable().sizes[FontSizeCount - 1].height));
    const Glyph& glyph = set.Draw(codepoint);
    if (!glyph.width || glyph.page < 0) return {};
    float margin = float(set.margin);
    // Rectangle and texture position are widened by the same margin, so they match pixel for
    // pixel. With offset 2, width 40 and margin 3, x is -1 and width 46.
    return {GetGlyphPage(glyph.page),        float(glyph.offsetX) - margin,    float(glyph.offsetY) - margin,
            float(glyph.width) + 2 * margin, float(glyph.height) + 2 * margin, float(glyph.u) - margin,
            float(glyph.v) - margin};
}
