/*
 * Makes the pictures of letters and their outlines in plain memory and packs them into shared
 * texture pages. GlyphSet::Find caches a letter's measures without touching the atlas; Draw calls
 * MakePicture when the letter's generation differs from the atlas's. MakePicture reads the letter,
 * grows its outline, reserves one place for both and writes them there. The glyph sets share the
 * pages and the generation counter, so DropGlyphAtlas makes their pictures stale without visiting
 * them.
 */
#include "graph/glyphs.h"

#include <algorithm>
#include <cmath>

#include <allegro5/allegro.h>
#include <allegro5/allegro_font.h>

#include "graph/bitmap.h"

namespace {

constexpr int PageSize = 2048;
constexpr int8_t KerningUnknown = 127;

// Letters stand on shelves with others of nearly their height.
struct Shelf {
    // The columns left of used are taken; the next letter starts there.
    int y, height, used;
};
struct Page {
    ALLEGRO_BITMAP* bitmap = nullptr;
    std::vector<Shelf> shelves;
    int free = 0;  // from here down
};
std::vector<Page> pages;
int generation = 0;
int glyphsMade = 0;

// Rows of opacity.
struct Mask {
    int width, height;
    std::vector<uint8_t> rows;
    Mask(int width, int height) : width(width), height(height), rows(size_t(width) * height) {}
    uint8_t& At(int x, int y) { return rows[size_t(y) * width + x]; }
    uint8_t Get(int x, int y) const {
        return x < 0 || y < 0 || x >= width || y >= height ? 0 : rows[size_t(y) * width + x];
    }
};

// The callback must give 0 to 255, or the product spills from one channel into the next. An
// opacity of 0x80 becomes 0x80808080, which is white premultiplied by its opacity.
bool WriteToPage(Page& page, int u, int v, int width, int height, const auto& opacityAt) {
    ALLEGRO_LOCKED_REGION* region = al_lock_bitmap_region(page.bitmap, u, v, width, height,
                                                          ALLEGRO_PIXEL_FORMAT_ABGR_8888_LE, ALLEGRO_LOCK_WRITEONLY);
    if (!region) return false;
    for (int y = 0; y < height; y++) {
        // The pitch counts bytes and may be negative, hence the signed offset from a char pointer.
        auto* row = reinterpret_cast<uint32_t*>(static_cast<char*>(region->data) + ptrdiff_t(y) * region->pitch);
        for (int x = 0; x < width; x++) row[x] = opacityAt(x, y) * 0x01010101u;  // white times its opacity
    }
    al_unlock_bitmap(page.bitmap);
    return true;
}

bool AddPage() {
    int flags = ALLEGRO_MIN_LINEAR | ALLEGRO_MAG_LINEAR;
    Page page;
    page.bitmap = CreateBitmapWithFallback(PageSize, PageSize, flags);
    if (!page.bitmap) return false;
    // The whole page is written, so that unused space is transparent rather than undefined. The
    // white corner is 4 by 4, so linear filtering around its middle at 2, 2 meets nothing but
    // white.
    bool written = WriteToPage(page, 0, 0, PageSize, PageSize, [](int x, int y) { return x < 4 && y < 4 ? 255u : 0u; });
    if (!written) {
        DestroyVideoBitmap(page.bitmap);
        return false;
    }
    page.free = 4;
    pages.push_back(page);
    return true;
}

bool ReserveOnPage(Page& page, int width, int height, int& u, int& v) {
    Shelf* best = nullptr;
    for (Shelf& shelf : page.shelves) {
        // A shelf may be a quarter and 2 rows higher than needed: a height of 20 takes shelves
        // from 20 to 27. The lowest fitting one wins, which wastes the fewest rows.
        bool fits = shelf.used + width <= PageSize && shelf.height >= height && shelf.height <= height * 5 / 4 + 2;
        if (fits && (!best || shelf.height < best->height)) best = &shelf;
    }
    if (!best) {
        // Rounds up to a multiple of 4, so 21 opens a shelf of 24 that letters up to 24 high can
        // share.
        int shelfHeight = (height + 3) / 4 * 4;
        if (page.free + shelfHeight > PageSize) return false;
        best = &page.shelves.emplace_back(Shelf{page.free, shelfHeight, 0});
        page.free += shelfHeight;
    }
    u = best->used;
    v = best->y;
    best->used += width;
    return true;
}

// Finds a place and gives its page, or -1.
int Reserve(int width, int height, int& u, int& v) {
    // Within these limits a fresh page has room for the picture: 1024 rows fit into the 2044 below
    // the white corner.
    if (width > PageSize || height > PageSize / 2) return -1;
    for (size_t i = pages.size(); i-- > 0;) {
        if (ReserveOnPage(pages[i], width, height, u, v)) return int(i);
    }
    return AddPage() && ReserveOnPage(pages.back(), width, height, u, v) ? int(pages.size()) - 1 : -1;
}

Mask ReadLetter(const ALLEGRO_GLYPH& picture, int enlargement) {
    Mask letter(picture.w * enlargement, picture.h * enlargement);
    ALLEGRO_LOCKED_REGION* region = al_lock_bitmap_region(picture.bitmap, picture.x, picture.y, picture.w, picture.h,
                                                          ALLEGRO_PIXEL_FORMAT_ABGR_8888_LE, ALLEGRO_LOCK_READONLY);
    if (!region) return letter;
    for (int y = 0; y < letter.height; y++) {
        const uint8_t* row = static_cast<uint8_t*>(region->data) + ptrdiff_t(y / enlargement) * region->pitch;
        // The fourth byte of a pixel is its opacity. With an enlargement of 2, columns 0 and 1
        // both read byte 3, columns 2 and 3 byte 7.
        for (int x = 0; x < letter.width; x++) letter.At(x, y) = row[x / enlargement * 4 + 3];
    }
    al_unlock_bitmap(picture.bitmap);
    return letter;
}

float OutlineRadius(int pixelHeight) { return std::max(1.f, float(pixelHeight) / 26); }

// The letter grown by a soft disc.
Mask GrowLetter(const Mask& letter, float radius, int margin) {
    struct Tap {
        int x, y;
        float weight;
    };
    std::vector<Tap> taps;
    for (int y = -margin; y <= margin; y++) {
        for (int x = -margin; x <= margin; x++) {
            // Full weight up to the radius, then a fall to 0 within one pixel: for radius 2, the
            // tap at (2, 1) is 2.24 away and weighs 0.76. The margin is the radius rounded up, so
            // a tap beyond it would weigh nothing.
            float weight = std::min(1.f, radius + 1 - std::hypot(float(x), float(y)));
            if (weight > 0) taps.push_back({x, y, weight});
        }
    }
    Mask outline(letter.width + 2 * margin, letter.height + 2 * margin);
    for (int y = 0; y < outline.height; y++) {
        for (int x = 0; x < outline.width; x++) {
            float most = 0;
            for (const Tap& tap : taps) {
                // The strongest tap counts, not the sum, so the result stays within 255. Get gives
                // 0 outside the letter, which lets the taps reach over its border.
                most = std::max(most, tap.weight * letter.Get(x - margin - tap.x, y - margin - tap.y));
            }
            outline.At(x, y) = uint8_t(std::lround(most));
        }
    }
    return outline;
}

}  // namespace

GlyphSet::GlyphSet(ALLEGRO_FONT* font, int pixelHeight, int enlargement)
    : font(font),
      pixelHeight(pixelHeight),
      margin(int(std::ceil(OutlineRadius(pixelHeight)))),
      lineHeight(al_get_font_line_height(font) * enlargement),
      ascent(al_get_font_ascent(font) * enlargement),
      m_enlargement(enlargement),
      m_quick(QuickCount),
      m_kerning(KerningCount * KerningCount, KerningUnknown) {}

GlyphSet::~GlyphSet() {
    if (al_is_system_installed()) al_destroy_font(font);  // its end takes the fonts along
}

Glyph& GlyphSet::Find(int codepoint) {
    // An unordered_map keeps its elements in place when it grows, so the pointers in m_quick stay
    // valid. A letter that the font lacks is cached too, with zero measures.
    auto [place, isNew] = m_glyphs.try_emplace(codepoint);
    Glyph& glyph = place->second;
    if (isNew) {
        ALLEGRO_GLYPH picture = {};
        if (al_get_glyph(font, ALLEGRO_NO_KERNING, codepoint, &picture)) {
            glyph.advance = picture.advance * m_enlargement;
            glyph.offsetX = picture.offset_x * m_enlargement;
            glyph.offsetY = picture.offset_y * m_enlargement;
            // A letter without a bitmap, such as a space, keeps its advance but gets width 0, and
            // Draw then makes no picture.
            glyph.width = picture.bitmap ? picture.w * m_enlargement : 0;
            glyph.height = picture.bitmap ? picture.h * m_enlargement : 0;
        }
        if (codepoint < QuickCount) m_quick[codepoint] = &glyph;
    }
    return glyph;
}

const Glyph& GlyphSet::Draw(int codepoint) {
    Glyph& glyph = Get(codepoint);
    if (glyph.width && glyph.generation != generation) MakePicture(codepoint, glyph);
    return glyph;
}

// The letter and its outline lie side by side, so that a text keeps to one page.
void GlyphSet::MakePicture(int codepoint, Glyph& glyph) {
    glyph.page = -1;
    // Set before anything can fail, so that a letter whose picture can't be made is not tried
    // again with each draw, but only after the atlas has begun anew.
    glyph.generation = generation;
    ALLEGRO_GLYPH picture = {};
    if (!al_get_glyph(font, ALLEGRO_NO_KERNING, codepoint, &picture) || !picture.bitmap) return;

    Mask letter = ReadLetter(picture, m_enlargement);
    Mask outline = GrowLetter(letter, OutlineRadius(pixelHeight), margin);
    // The spare column and row stay transparent and keep linear filtering from reaching the
    // neighbour. A letter 10 wide with margin 2 has an outline of 14 and cells of 15, so 30
    // columns are reserved.
    int cellWidth = outline.width + 1, cellHeight = outline.height + 1;
    int u, v;
    int page = Reserve(2 * cellWidth, cellHeight, u, v);
    if (page < 0) return;
    bool written = WriteToPage(pages[page], u, v, 2 * cellWidth, cellHeight, [&](int x, int y) -> uint32_t {
        return x < cellWidth ? letter.Get(x - margin, y - margin) : outline.Get(x - cellWidth, y);
    });
    if (!written) return;
    glyph.page = page;
    glyph.u = u + margin;
    glyph.v = v + margin;
    glyph.outlineU = u + cellWidth;
    glyphsMade++;
}

int GlyphSet::Kerning(int left, int right) {
    auto measure = [&] {
        int together = al_get_glyph_advance(font, left, right) * m_enlargement;
        // The advance beside the neighbour less the advance alone: 9 against 10 gives -1. The
        // clamp fits the result into int8_t and keeps it apart from KerningUnknown.
        return std::clamp(together - Get(left).advance, -126, 126);
    };
    if (left >= KerningCount || right >= KerningCount) return measure();
    int8_t& known = m_kerning[left * KerningCount + right];
    if (known == KerningUnknown) known = int8_t(measure());
    return known;
}

ALLEGRO_BITMAP* GetGlyphPage(int page) { return pages[page].bitmap; }
int CountGlyphPages() { return int(pages.size()); }

void DropGlyphAtlas() {
    for (Page& page : pages) DestroyVideoBitmap(page.bitmap);
    pages.clear();
    // Glyphs still hold their old page numbers; the new generation makes Draw replace them.
    generation++;
}

int CountGlyphsMade() { return glyphsMade; }
