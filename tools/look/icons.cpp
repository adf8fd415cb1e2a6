/*
 * Loads symbols from an SVG file and paints them in one ink. The constructor sorts the paths of a
 * symbol into four layers by class, and Draw lays them down from lowest to highest. Whole joins
 * just the loose parts and the body. An unreadable file or an unknown name ends the program.
 */
#include "icons.h"

#include <cstdio>
#include <cstdlib>
#include <pugixml.hpp>

static Outline ReadPath(const char* text) {
    Outline outline;
    while (*text) {
        // Each pair of numbers needs its own capital M or L, with blanks between the numbers, and
        // an M must come first to open a loop. "M2 3L18 3" gives one loop of two points. Other
        // characters are stepped over.
        if (*text == 'M' || *text == 'L') {
            if (*text == 'M') outline.Add(Outline::Loop());
            char* end;
            const double x = std::strtod(text + 1, &end);
            const double y = std::strtod(end, &end);
            outline.loops.back().push_back({x, y});
            text = end;
        } else {
            text++;
        }
    }
    return outline;
}

Icons::Icons(const std::string& path) {
    pugi::xml_document document;
    if (!document.load_file(path.c_str())) {
        std::fprintf(stderr, "Cannot read %s\n", path.c_str());
        std::exit(1);
    }
    for (pugi::xml_node symbol : document.child("svg").child("defs").children("symbol")) {
        Icon& icon = icons[symbol.attribute("id").value()];
        for (pugi::xml_node path : symbol.children("path")) {
            const std::string layer = path.attribute("class").value();
            // A path with another class, or none, goes to the body. Paths of the same layer add
            // up.
            Outline& outline = layer == "soft"    ? icon.soft
                               : layer == "shade" ? icon.shade
                               : layer == "cut"   ? icon.cut
                                                  : icon.body;
            outline.Add(ReadPath(path.attribute("d").value()));
        }
    }
}

const Icon& Icons::Get(const std::string& name) const {
    const auto found = icons.find(name);
    if (found == icons.end()) {
        std::fprintf(stderr, "There is no symbol %s\n", name.c_str());
        std::exit(1);
    }
    return found->second;
}

void Icons::Draw(Canvas& canvas, const std::string& name, double x, double y, double size, Ink ink) const {
    const Icon& icon = Get(name);
    // Scaled before it is moved, or the position would grow too. At size 64 a cell is 3.2 units.
    auto place = [&](const Outline& outline) { return outline.Scaled(size / 20).Moved(x, y); };
    canvas.Fill(place(icon.soft), Faded(ink, 0.6));
    canvas.Fill(place(icon.body), ink);
    canvas.Fill(place(icon.shade), Hex(0x0A2430, 0.42 * ink.a));
    // Measured in pixels: a symbol of 16 units gets its cuts at scale 2 but not at scale 1. At 32
    // pixels a cell is 1.6 pixels wide.
    if (size * canvas.scale >= 32) canvas.Fill(place(icon.cut), Hex(0x081319, 0.8 * ink.a));
}

Outline Icons::Whole(const std::string& name, double x, double y, double size) const {
    const Icon& icon = Get(name);
    Outline all = icon.soft;
    return all.Add(icon.body).Scaled(size / 20).Moved(x, y);
}
