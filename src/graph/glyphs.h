#pragma once

#include <cstdint>
#include <unordered_map>
#include <vector>

struct ALLEGRO_BITMAP;
struct ALLEGRO_FONT;

// A letter at one pixel height: where it stands in its line, and where its picture lies in the atlas. The picture is
// made when the letter is first drawn.
struct Glyph {
    int advance = 0;
    int offsetX = 0, offsetY = 0;  // of the picture from the pen and the top of the line
    int width = 0, height = 0;
    int page = -1;        // of the atlas; -1: no picture yet
    int u = 0, v = 0;     // of the letter's picture
    int outlineU = 0;     // of the outline's, which is larger by the set's margin on each side; its v is smaller by it
    int generation = -1;  // of the atlas that holds it
};

// One face at one pixel height.
class GlyphSet {
  public:
    // Owns the font. Its letters are enlarged by a whole factor (the stand-in has one size only).
    GlyphSet(ALLEGRO_FONT* font, int pixelHeight, int enlargement = 1);
    ~GlyphSet();
    GlyphSet(const GlyphSet&) = delete;
    GlyphSet& operator=(const GlyphSet&) = delete;

    // For measuring; the picture may be missing.
    const Glyph& Measure(int codepoint) { return Get(codepoint); }
    // For drawing: with its picture in the atlas, or with page -1 when it has none.
    const Glyph& Draw(int codepoint);
    // The correction between two neighbours, in pixels.
    int Kerning(int left, int right);

    ALLEGRO_FONT* const font;
    const int pixelHeight;
    const int margin;
    const int lineHeight;
    const int ascent;

  private:
    static constexpr int QuickCount = 0x500;  // Latin, Greek and Cyrillic
    static constexpr int KerningCount = 128;
    Glyph& Get(int codepoint) {
        if (codepoint < QuickCount && m_quick[codepoint]) return *m_quick[codepoint];
        return Find(codepoint);
    }
    Glyph& Find(int codepoint);
    void MakePicture(int codepoint, Glyph& glyph);

    const int m_enlargement;
    std::vector<Glyph*> m_quick;
    std::unordered_map<int, Glyph> m_glyphs;
    std::vector<int8_t> m_kerning;  // of neighbours in ASCII
};

// The textures that hold the letters of all faces and sizes.
ALLEGRO_BITMAP* GetGlyphPage(int page);
int CountGlyphPages();
// A white spot of every page, for strips behind texts.
inline constexpr float WhiteSpotOfGlyphPage = 2;
// Begins the atlas anew. No queued text may point into it.
void DropGlyphAtlas();
// Letters drawn into the atlas since the start.
int CountGlyphsMade();
