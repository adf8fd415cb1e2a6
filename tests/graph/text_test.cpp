/*
 * Draws text on a test display, reads the screen back and compares the ink found with what the
 * measuring functions promise. Text calls only queue; nothing is on the screen until
 * FlushAllTextLayers, so each test flushes before it looks. FontFaceScope picks the face for a
 * block, while draw colour, cut-off and Locale are globals that carry over to later calls.
 * Wrapping and size picking are checked by their return values alone.
 */
#include "graph/text.h"

#include <cmath>

#include "core/files/settings.h"
#include "graph/batch2d.h"
#include "graph/color.h"
#include "graph/fonts.h"
#include "graph/glyphs.h"
#include "test_display.h"

namespace {

// Indexed by face number, so the order must follow the font face constants.
const char* const FaceNames[FontFaceCount] = {"Basic", "Italic", "Bold", "Condensed", "Alt"};

// Where something brighter than the ground was drawn.
struct Ink {
    // The box starts inside out, so the first bright pixel sets all four sides; with no ink, right
    // and bottom stay -1.
    int left = 1 << 20, right = -1, top = 1 << 20, bottom = -1;
    double sum = 0;
};
// Looks at green alone and skips values below 40, which hides a dark ground. The far edges x1 and
// y1 are exclusive and are cut to the picture, so the defaults mean all of it.
Ink FindInk(const Pixels& picture, int x0 = 0, int y0 = 0, int x1 = 1 << 20, int y1 = 1 << 20) {
    Ink ink;
    for (int y = y0; y < std::min(y1, picture.height); y++) {
        for (int x = x0; x < std::min(x1, picture.width); x++) {
            int value = picture.At(x, y)[1];
            if (value < 40) continue;
            ink.left = std::min(ink.left, x);
            ink.right = std::max(ink.right, x);
            ink.top = std::min(ink.top, y);
            ink.bottom = std::max(ink.bottom, y);
            // Adds up coverage: a fully bright pixel counts as 1, a soft edge as a part.
            ink.sum += value / 255.0;
        }
    }
    return ink;
}

// The specimen to look at: PICTURES=folder keeps it.
TEST(TextTest, ShowsAllFacesSizesAndEffects) {
    TestDisplay display(1920, 1080);
    BatchGradientRectVertical(0, 0, 1920, 1080, Rgb(16, 28, 36), Rgb(10, 18, 24));
    float top = 14;
    for (int size = 0; size < FontSizeCount; size++) {
        float x = 20;
        for (int face = 0; face < FontFaceCount; face++) {
            FontFaceScope scope(face);
            SetDrawColor(face == FontBold ? PaletteTitle : face == FontAlt ? PaletteSand : PaletteText);
            // From size 8 on only the name of the face is shown, to keep within the columns of 380
            // pixels; the fifth starts at 1540 and ends at the screen's edge.
            std::string text = size < 8 ? std::string(FaceNames[face]) + " Frigate 4 120 km" : FaceNames[face];
            QueueShadowedText(x, top, text, size);
            x += 380;
        }
        top += float(GetFontLineHeight(size)) + 2;
    }
    struct {
        int face;
        const char* text;
    } alphabets[] = {
        {FontBasic, "Air defence: Luftabwehr, défense aérienne, Łódź, Århus, İzmir, Škoda"},
        {FontCondensed, "Противовоздушная оборона прикрывает город от крылатых ракет"},
        {FontAlt, "ΑΘΗΝΑ  КИЇВ  PARIS  ÅRHUS  ← ↑ → ★ ☢"},
        {FontItalic, "Η αεράμυνα φυλάει έναν κύκλο γύρω από την πόλη"},
    };
    float y = top + 8;
    for (auto& line : alphabets) {
        FontFaceScope scope(line.face);
        SetDrawColor(PaletteText);
        QueueText(20, y, line.text, 3);
        y += float(GetFontLineHeight(3)) + 4;
    }
    SetDrawColor(PaletteTitle);
    const char* prose =
        "Guards a circle against aircraft and cruise missiles. Sees nothing by itself: keep a radar near.\nA second "
        "paragraph.";
    float x = 700;
    FlushBatchAndSetTexture(nullptr);
    // The wrapped texts are queued after this panel and flushed at the end, so they lie on top of
    // it.
    BatchFilledRect(690, top + 4, 1900, top + 130, Rgb(120, 130, 120));
    SetTextEffectColor(PaletteBlack);
    QueueWrappedText(x, top + 8, prose, 280, 2, true);
    QueueWrappedTextCentered(x + 300, top + 8, prose, 280, 2, false, true);
    QueueWrappedTextRight(x + 600, top + 8, prose, 280, 2);
    for (int effect = 0; effect <= TextShadowRight; effect++) {
        // Two columns of effects: number 3 lands 150 to the right and one row of 22 down.
        QueueTextWithEffect(x + 900 + float(effect % 2) * 150, top + 8 + float(effect / 2) * 22, effect, "Effect", 4);
    }
    FlushAllTextLayers();
    Pixels screen = TestDisplay::Screen("type");
    EXPECT_GT(FindInk(screen).sum, 10000);
}

TEST(TextTest, DrawsWhatItMeasured) {
    TestDisplay display(1280, 720);
    for (int face = 0; face < FontFaceCount; face++) {
        FontFaceScope scope(face);
        for (float scale : {1.f, 0.7f, 1.9f}) {
            for (int size = 0; size < FontSizeCount; size += 4) {
                al_clear_to_color(al_map_rgb(0, 0, 0));
                std::string text = "HAVARNAH";
                float width = float(GetTextWidth(text, size)) * scale;
                QueueTextWithEffect(100, 50, TextPlain, text, size, scale);
                FlushAllTextLayers();
                Ink ink = FindInk(TestDisplay::Screen());
                // The measured width includes the blank margins beside the outer letters, which
                // leave no ink; the allowance therefore grows with the em and the scale.
                float slack = 2 + float(GetFontEmWidth(size)) * scale * 0.2f;
                EXPECT_NEAR(float(ink.right - ink.left), width, slack) << face << " " << size << " " << scale;
                EXPECT_GE(ink.top, 50);
                EXPECT_LE(float(ink.bottom), 50 + float(GetFontLineHeight(size)) * scale);
            }
        }
    }
    // Prefixes count letters, not bytes, and a caret behind the last one stands at the end.
    EXPECT_EQ(GetTextPrefixWidth("Київ", 2, 4), GetTextWidth("Ки", 4));
    // The word has 4 letters in 8 bytes, so 9 lies past the end by either count.
    EXPECT_EQ(GetTextPrefixWidth("Київ", 9, 4), GetTextWidth("Київ", 4));
    int wide = GetTextWidth("Destroyer", 7);
    // Room exactly as wide as the text at size 7 is not enough for it, so the answer is one size
    // smaller.
    EXPECT_EQ(FindFontSizeForWidth("Destroyer", float(wide), 9, 2), 6);
    // The last argument is the floor: size 2 comes back even though the text doesn't fit.
    EXPECT_EQ(FindFontSizeForWidth("Destroyer", 1, 9, 2), 2);
    // Here an exact fit does count, unlike with the width above; the next two checks show the
    // limits at both ends.
    EXPECT_EQ(PickFontSizeIndex(float(GetFontLineHeight(5)), 9), 5);
    EXPECT_EQ(PickFontSizeIndex(1000, 9), 9);
    EXPECT_EQ(PickFontSizeIndex(1, 0), 0);
}

TEST(TextTest, WrapsAtSpacesAndLineEnds) {
    TestDisplay display(1280, 720);
    float width = float(GetTextWidth("one two", 3));
    // The width is that of "one two", so this just fits, while a second space between the words
    // forces a break. Spaces at a break vanish, but one at the end of the text stays, even past
    // the width. A hyphen stays on the upper line, an empty line is kept, the carriage return is
    // dropped, and bytes that are no valid UTF-8 come through unchanged.
    struct {
        const char* text;
        std::vector<std::string_view> lines;
    } cases[] = {
        {"", {}},
        {"one two", {"one two"}},
        {"one two three", {"one two", "three"}},
        {"one  two   three four", {"one", "two", "three", "four"}},
        {"one\n\ntwo\r\nthree", {"one", "", "two", "three"}},
        {"one two ", {"one two "}},
        {"two-three", {"two-", "three"}},
        {"\xff\xfe", {"\xff\xfe"}},
    };
    std::vector<std::string_view> lines;
    for (auto& c : cases) {
        SplitWrappedText(width, c.text, 3, lines);
        EXPECT_EQ(lines, c.lines) << c.text;
        // The height has to agree with the split, down to zero for an empty text.
        EXPECT_EQ(CountWrappedTextHeight(width, c.text, 3), int(lines.size()) * GetFontLineHeight(3));
    }
    // A word that fits on no line is cut, and nothing of it is lost.
    SplitWrappedText(width, "Incomprehensibilities", 3, lines);
    std::string joined;
    for (std::string_view line : lines) {
        EXPECT_LE(float(GetTextWidth(line, 3)), width);
        joined += line;
    }
    EXPECT_EQ(joined, "Incomprehensibilities");
    // Each line takes at least one letter even when there is no room, or the splitting would never
    // end.
    SplitWrappedText(0, "ab", 3, lines);
    EXPECT_EQ(lines.size(), 2u);
}

TEST(TextTest, LaterTextsLieOnTopAndLettersAreMadeOnce) {
    TestDisplay display(640, 360);
    // Red and white go to the same place. Only green is counted, so the sum is high only if the
    // later white text covers the red; the text at 5000 lies below the screen.
    auto draw = [] {
        SetDrawColor(PaletteRed);
        QueueText(10, 10, "HHHH", 8);
        SetDrawColor(PaletteWhite);
        QueueText(10, 10, "HHHH", 8);
        QueueText(10, 5000, "Far below", 8);
        FlushAllTextLayers();
        return FindInk(TestDisplay::Screen()).sum;  // of green: white letters alone
    };
    double first = draw();
    EXPECT_GT(first, 100);
    // The second draw must take its letters from those already made, so the count may not move.
    int made = CountGlyphsMade();
    draw();
    EXPECT_EQ(CountGlyphsMade(), made);

    // A new display of another size has letters of its own; texts queued for the old one are gone.
    QueueText(10, 10, "old", 8);
    ASSERT_TRUE(CreateDisplay(1280, 720, true));
    al_clear_to_color(al_map_rgb(0, 0, 0));
    // Twice the width and height make letters of about four times the area; three leaves room for
    // rounding.
    EXPECT_GT(draw(), first * 3);

    // The cut-off and depths beyond the screen drop texts.
    al_clear_to_color(al_map_rgb(0, 0, 0));
    TextCutOffY = 200;
    QueueText(10, 10, "above", 3);
    // The cut-off is back at 0 before the flush, so it must have taken effect when the text was
    // queued.
    TextCutOffY = 0;
    FlushAllTextLayers();
    EXPECT_EQ(FindInk(TestDisplay::Screen()).sum, 0);
}

TEST(TextTest, AMissingFontHasAStandIn) {
    TestDisplay display(640, 360);
    std::string before = Locale.Get();
    Locale = std::string("Nowhere");
    // One broken face borrows another; without any the letters are plain, but there.
    for (const char* name : {"", "-Oblique", "-Bold", "Condensed", "Condensed-Bold"}) {
        // The broken files pile up: the first round spoils one face, the last leaves all five
        // unreadable.
        display.Put("Lang/Nowhere/DejaVuSans" + std::string(name) + ".ttf", "this is no font");
        LoadFonts();
        al_clear_to_color(al_map_rgb(0, 0, 0));
        QueueText(10, 10, "Still readable", 4);
        FlushAllTextLayers();
        Ink ink = FindInk(TestDisplay::Screen(name[0] == 'C' ? "stand_in" : nullptr));
        EXPECT_GT(ink.sum, 50) << name;
        EXPECT_NEAR(ink.right - ink.left, GetTextWidth("Still readable", 4), 4);
    }
    Locale = before;
    // Fonts stay loaded beyond this test, so they are read again for the restored language.
    LoadFonts();
}
}  // namespace
