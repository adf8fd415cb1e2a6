/*
 * Collects pictures as blocks, remembers for each element a block number and a rectangle in it,
 * then packs the blocks into one PNG and lists the rectangles in a text file. Put, PutThree and
 * PutNine all end in the Put with pieces, which alone adds blocks. Same copies a rectangle, so its
 * source must be there before. Write comes last, since only the packing inside it gives the blocks
 * their places.
 */
#include "sheet.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <numeric>

// Indexed by element number, so the names must stand in the order of SkinElement.
static const char* const kNames[] = {
#define SKIN(name) #name,
#include "ui/skin_elements.inc"
#undef SKIN
};
constexpr int kSheetWidth = 2048;
constexpr int kMargin = 4;  // the edge pixels go on that far, so that stretched pieces never mix with their neighbours

void Sheet::Put(SkinElement element, const Canvas& picture) {
    Put(picture, {{element, 0, 0, picture.width, picture.height}});
}
void Sheet::Put(const Canvas& picture, const std::vector<Piece>& pieces) {
    // The picture is added after this loop, so blocks.size() is already its index. An element put
    // twice keeps the later rectangle, though the earlier picture still takes room in the sheet.
    for (const Piece& p : pieces) entries[p.element] = {int(blocks.size()), p.x, p.y, p.w, p.h};
    blocks.push_back({picture});
}
void Sheet::PutThree(SkinElement first, const Canvas& picture, int left, int right) {
    const int w = picture.width, h = picture.height;
    Put(picture, {{first, 0, 0, left, h},
                  {SkinElement(first + 1), left, 0, w - left - right, h},
                  {SkinElement(first + 2), w - right, 0, right, h}});
}
void Sheet::PutNine(SkinElement first, const Canvas& picture, int left, int top, int right, int bottom) {
    const int xs[4] = {0, left, picture.width - right, picture.width};
    const int ys[4] = {0, top, picture.height - bottom, picture.height};
    std::vector<Piece> pieces;
    // Row by row: first + 5 is row 1, column 2, the middle piece at the right edge.
    for (int row = 0; row < 3; row++)
        for (int column = 0; column < 3; column++)
            pieces.push_back({SkinElement(first + row * 3 + column), xs[column], ys[row], xs[column + 1] - xs[column],
                              ys[row + 1] - ys[row]});
    Put(picture, pieces);
}
void Sheet::Same(SkinElement element, SkinElement as, int count) {
    // A copy as of now: a later Put of the source is not followed, and a source still missing
    // passes on its block of -1.
    for (int i = 0; i < count; i++) entries[element + i] = entries[as + i];
}
void Sheet::PutPattern(const std::string& name, const std::string& file, const Canvas& picture) {
    patterns.push_back({name, file, picture});
}
void Sheet::Offset(SkinElement element, int x, int y) { offsets.push_back({element, x, y}); }

// Rows of blocks, the highest first.
Canvas Sheet::Pack() {
    std::vector<int> order(blocks.size());
    std::iota(order.begin(), order.end(), 0);
    // Pictures of like height share a row, which wastes less. Equal heights keep the order in
    // which they were put.
    std::stable_sort(order.begin(), order.end(),
                     [&](int a, int b) { return blocks[a].picture.height > blocks[b].picture.height; });
    int x = 0, y = 0, row = 0;
    for (int i : order) {
        Block& block = blocks[i];
        const int w = block.picture.width + 2 * kMargin, h = block.picture.height + 2 * kMargin;
        if (w > kSheetWidth) {
            std::fprintf(stderr, "A picture of the skin is too wide\n");
            std::exit(1);
        }
        // A row may end exactly at 2048, so a picture can be 2040 wide at most.
        if (x + w > kSheetWidth) x = 0, y += row, row = 0;
        block.x = x + kMargin, block.y = y + kMargin;
        x += w, row = std::max(row, h);
    }
    // Up to the next multiple of 64: 1000 gives 1063 / 64 * 64 = 1024, and 1024 stays.
    Canvas all(kSheetWidth, (y + row + 63) / 64 * 64);
    for (const Block& block : blocks) {
        const Canvas& p = block.picture;
        // Clamping repeats the nearest edge pixel in the margin: u from -4 to -1 all read column
        // 0.
        for (int v = -kMargin; v < p.height + kMargin; v++)
            for (int u = -kMargin; u < p.width + kMargin; u++)
                std::copy_n(p.At(std::clamp(u, 0, p.width - 1), std::clamp(v, 0, p.height - 1)), 4,
                            all.At(block.x + u, block.y + v));
    }
    return all;
}

void Sheet::Write(const std::string& folder) {
    int missing = 0;
    // Names all that is missing before it ends, and before any file is written.
    for (int i = 0; i < SkinElementCount; i++)
        if (entries[i].block < 0) std::fprintf(stderr, "The skin lacks %s\n", kNames[i]), missing++;
    if (missing) std::exit(1);

    std::string text =
        "// The interface skin: rectangles of the pictures by element, then layout constants in unscaled pixels.\n";
    auto line = [&text](auto... parts) {
        const std::string words[] = {parts...};
        for (const std::string& word : words) text += word + (&word == &words[sizeof...(parts) - 1] ? "\n" : " ");
    };
    auto number = [](int n) { return std::to_string(n); };
    for (const Pattern& p : patterns) {
        SavePng(p.picture, folder + "/" + p.file);
        line(std::string("Source"), "\"#wrap#1#" + p.file + "\"");
        line(std::string("Element"), "\"" + p.name + "\"", number(0), number(0), number(p.picture.width),
             number(p.picture.height));
    }
    // Pack must run before the loop below, which adds each block's place to the element's own.
    SavePng(Pack(), folder + "/UI/skin.png");
    line(std::string("Source"), std::string("\"UI/skin.png\""));
    for (int i = 0; i < SkinElementCount; i++) {
        const Entry& e = entries[i];
        const Block& b = blocks[e.block];
        line(std::string("Element"), std::string(kNames[i]), number(b.x + e.x), number(b.y + e.y), number(e.w),
             number(e.h));
    }
    for (const OffsetLine& o : offsets)
        line(std::string("Offset"), std::string(kNames[o.element]), number(o.x), number(o.y));
    SaveText(text, folder + "/UI/UI.txt");
}
