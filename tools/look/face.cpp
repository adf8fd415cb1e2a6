/*
 * Turns text into filled outlines with FreeType. Width and Text walk the UTF-8 bytes letter by
 * letter, load each glyph in the font's own units and scale by em over units_per_EM; Centred
 * measures with Width, then calls Text. A loaded glyph sits in one slot of the face and the next
 * load replaces it, so even these const methods change shared state.
 */
#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H

#include <cstdio>
#include <cstdlib>

#include "canvas.h"

struct Face::Library {
    FT_Library library = nullptr;
    FT_Face face = nullptr;
};

Face::Face(const std::string& file) : library(new Library) {
    if (FT_Init_FreeType(&library->library) || FT_New_Face(library->library, file.c_str(), 0, &library->face)) {
        std::fprintf(stderr, "Cannot read the font %s\n", file.c_str());
        std::exit(1);
    }
}
Face::~Face() {
    // The face goes first, because closing the library also frees the faces opened from it.
    FT_Done_Face(library->face);
    FT_Done_FreeType(library->library);
    delete library;
}

// Takes the next letter off a text in UTF-8.
static unsigned long NextLetter(const char*& text) {
    unsigned long letter = (unsigned char)*text++;
    if (letter < 0x80) return letter;
    // The lead byte tells how many bytes follow. 0xC3 0xA9 gives 0x03, then 0x03 << 6 | 0x29 =
    // 0xE9. The loop also stops at the closing zero, so a letter cut short cannot lead past the
    // end.
    const int more = letter >= 0xE0 ? 2 : 1;
    letter &= more == 2 ? 0x0F : 0x1F;
    for (int i = 0; i < more && *text; i++) letter = letter << 6 | ((unsigned char)*text++ & 0x3F);
    return letter;
}

double Face::Width(const std::string& text, double em, double spacing) const {
    double width = 0;
    for (const char* c = text.c_str(); *c;) {
        FT_Load_Char(library->face, NextLetter(c), FT_LOAD_NO_SCALE);
        width += library->face->glyph->advance.x * em / library->face->units_per_EM + spacing;
    }
    return width - spacing;
}

struct Collector {
    Outline outline;
    double scale;
    Point origin;
    // Fonts count y upwards and the canvas downwards, hence the minus.
    Point Map(const FT_Vector* v) const { return {origin.x + v->x * scale, origin.y - v->y * scale}; }
    Point Last() const { return outline.loops.back().back(); }
};

Outline Face::Text(const std::string& text, double em, Point start, double spacing) const {
    Collector all{{}, em / library->face->units_per_EM, start};
    FT_Outline_Funcs funcs = {};
    funcs.move_to = [](const FT_Vector* to, void* user) {
        Collector& c = *static_cast<Collector*>(user);
        c.outline.Add(Outline::Loop{c.Map(to)});
        return 0;
    };
    funcs.line_to = [](const FT_Vector* to, void* user) {
        Collector& c = *static_cast<Collector*>(user);
        c.outline.loops.back().push_back(c.Map(to));
        return 0;
    };
    funcs.conic_to = [](const FT_Vector* control, const FT_Vector* to, void* user) {
        Collector& c = *static_cast<Collector*>(user);
        const Point a = c.Last(), b = c.Map(control), d = c.Map(to);
        // Eight straight steps stand for the curve. They start at 1 because the point at t = 0
        // already ends the loop.
        for (int i = 1; i <= 8; i++) {
            const double t = i / 8.0;
            c.outline.loops.back().push_back(a * ((1 - t) * (1 - t)) + b * (2 * t * (1 - t)) + d * (t * t));
        }
        return 0;
    };
    funcs.cubic_to = [](const FT_Vector*, const FT_Vector*, const FT_Vector* to, void* user) {
        Collector& c = *static_cast<Collector*>(user);
        c.outline.loops.back().push_back(c.Map(to));
        return 0;
    };
    for (const char* c = text.c_str(); *c;) {
        FT_Load_Char(library->face, NextLetter(c), FT_LOAD_NO_SCALE);
        FT_Outline_Decompose(&library->face->glyph->outline, &funcs, &all);
        // Moved only after the glyph is taken apart, since the callbacks place points by this
        // origin.
        all.origin.x += library->face->glyph->advance.x * all.scale + spacing;
    }
    return all.outline;
}

Outline Face::Centred(const std::string& text, double em, Point centre, double spacing) const {
    return Text(text, em, {centre.x - Width(text, em, spacing) / 2, centre.y + em * 0.3645}, spacing);
}
