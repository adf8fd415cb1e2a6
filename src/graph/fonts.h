#pragma once

#include <string_view>

struct ALLEGRO_FONT;

// Five faces at twelve sizes. Every size is cut from the outlines at its own pixel height, so small text is as sharp
// as large text; the sizes follow the interface scale and the display.

enum FontFace { FontBasic, FontItalic, FontBold, FontCondensed, FontAlt };

inline constexpr int FontFaceCount = 5;
inline constexpr int FontSizeCount = 12;

// One size of one face, all in pixels.
struct FontSize {
    float height = 0;    // of the em square
    float scale = 0;     // of the face's largest size
    int lineHeight = 0;  // from one line to the next
    int ascent = 0;      // from the top of the line to the base line
};

struct FontTable {
    ALLEGRO_FONT* masterFont = nullptr;  // the largest size, for glyph widths and advances
    FontSize sizes[FontSizeCount];
};

// Loads the faces that the language and the configuration name. A missing font costs one log line and has a stand-in.
void LoadFonts();
void EnsureFontsLoaded();
// Forgets fonts, glyphs and queued text. The next use loads them again.
void FreeFonts();

void SelectFontFace(int face);
int GetSelectedFontFace();
void SelectBasicFont();
void SelectBoldFont();
void SelectCondensedFont();
void SelectAltFont();

// Selects a face for the length of a block.
class FontFaceScope {
  public:
    explicit FontFaceScope(int face) : before(GetSelectedFontFace()) { SelectFontFace(face); }
    ~FontFaceScope() { SelectFontFace(before); }
    FontFaceScope(const FontFaceScope&) = delete;
    FontFaceScope& operator=(const FontFaceScope&) = delete;

  private:
    int before;
};

// The selected face. Size indexes outside the table count as the nearest one.
const FontTable& GetFontTable();
const FontTable& GetFontTable(int face);
int GetFontLineHeight(int size);
int GetFontEmWidth(int size);  // of "W"

// Widths in pixels, in the selected face. A line break ends nothing: measure wrapped text with the functions of text.h.
int GetTextWidth(std::string_view text, int size);
int GetTextWidthInFace(std::string_view text, int size, int face);
// The width of the first `letters` letters (code points, not bytes).
int GetTextPrefixWidth(std::string_view text, int letters, int size);

// The largest size from `start` down to `smallest` at which the text is narrower than the width; `smallest` when none
// is.
int FindFontSizeForWidth(std::string_view text, float width, int start, int smallest);
// The smallest size from 1 to `limit` whose lines are at least `height` high, or `limit`; `limit` itself up to 1.
int PickFontSizeIndex(float height, int limit);
