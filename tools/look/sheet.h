#pragma once

#include <string>
#include <vector>

#include "canvas.h"
#include "ui/hud_skin.h"

// Gathers the elements of the skin and writes them as one picture with its skin file.
class Sheet {
  public:
    // The whole picture is one element.
    void Put(SkinElement element, const Canvas& picture);
    // A part of the picture, in its pixels.
    struct Piece {
        SkinElement element;
        int x, y, w, h;
    };
    void Put(const Canvas& picture, const std::vector<Piece>& pieces);
    // Three or nine elements in a row, cut at these distances from the edges.
    void PutThree(SkinElement first, const Canvas& picture, int left, int right);
    void PutNine(SkinElement first, const Canvas& picture, int left, int top, int right, int bottom);
    // The first ones again under other numbers.
    void Same(SkinElement element, SkinElement as, int count = 1);
    // A named element with a picture of its own, which repeats along lines.
    void PutPattern(const std::string& name, const std::string& file, const Canvas& picture);
    void Offset(SkinElement element, int x, int y);

    // Ends the program when an element is missing.
    void Write(const std::string& folder);

  private:
    struct Block {
        Canvas picture;
        int x = 0, y = 0;
    };
    struct Entry {
        int block = -1;
        int x = 0, y = 0, w = 0, h = 0;
    };
    struct Pattern {
        std::string name, file;
        Canvas picture;
    };
    std::vector<Block> blocks;
    Entry entries[SkinElementCount];
    std::vector<Pattern> patterns;
    struct OffsetLine {
        SkinElement element;
        int x, y;
    };
    std::vector<OffsetLine> offsets;

    Canvas Pack();
};
