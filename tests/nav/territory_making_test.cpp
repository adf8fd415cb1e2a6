/*
 * Draws areas into a grid of cells, traces them into outlines and makes a border set from these,
 * then checks which lines adjoin, which places each contains and that the set comes back from its
 * file. Neighbours are recorded as packed marks on the edges, which CountSides unpacks and sums up
 * by neighbour.
 */
#include "nav/territory_making.h"

#include <gtest/gtest.h>

#include "core/files/file.h"
#include "core_folders.h"
#include "nav/border_edges.h"
#include "nav/border_set.h"

namespace {

// Two neighbours in the west; a third area across the date line, with a lake.
std::vector<uint8_t> DrawAreas(int width) {
    std::vector<uint8_t> cells(size_t(width) * width / 2, 255);
    auto fill = [&](int area, int left, int top, int right, int bottom) {
        // The right side may lie past the width and is wrapped: with 256 columns the third area
        // covers 224 to 279, and the part from 256 on goes to columns 0 to 23.
        for (int y = top; y < bottom; y++)
            for (int x = left; x < right; x++) cells[size_t(y) * width + x % width] = uint8_t(area);
    };
    int unit = width / 32;
    fill(0, 4 * unit, 4 * unit, 8 * unit, 8 * unit);
    fill(1, 8 * unit, 4 * unit, 12 * unit, 8 * unit);
    fill(2, 28 * unit, 4 * unit, 35 * unit, 12 * unit);
    // Has to come after the area, which would otherwise fill the lake again.
    fill(255, 31 * unit, 7 * unit, 33 * unit, 9 * unit);
    return cells;
}

// The sides of a region's outline by the number of the line beyond them; -1 for the sea.
std::map<int, int> CountSides(const std::vector<BorderLine>& edgeLines) {
    std::map<int, int> sides;
    for (const BorderLine& line : edgeLines) {
        std::map<std::pair<uint32_t, uint32_t>, int> neighbours;
        for (uint32_t code : line.Marks) {
            EdgeMark mark = UnpackEdgeMark(code);
            neighbours[{mark.vertex, mark.pair}] = int(mark.line);
        }
        for (uint32_t i = 0; i < line.Edges.size(); i++)
            for (uint32_t pair = 0; pair < 6; pair++) {
                const EdgeRecord& record = line.Edges[i];
                // The six pairs belong to three corners, two to each, so pair / 2 is the corner.
                Vec2 corner = record.corners[pair / 2];
                if (corner.x < 5) continue;
                auto neighbour = neighbours.find({i, pair});
                sides[neighbour == neighbours.end() ? -1 : neighbour->second]++;
            }
    }
    return sides;
}

}  // namespace

TEST(TerritoryMaking, NeighboursShareTheirBorder) {
    std::vector<TerritoryOutline> outlines = TraceTerritories(DrawAreas(256), 256, 3);
    ASSERT_EQ(outlines.size(), 3u);
    EXPECT_EQ(outlines[0].rings.size(), 1u);
    // The second ring is the shore of the lake.
    EXPECT_EQ(outlines[2].rings.size(), 2u);
    BorderSet set = MakeBorderSet(outlines);

    for (int list : {0, 1}) {
        // The map is indexed, so a missing neighbour gives 0 and fails the check.
        EXPECT_GT(CountSides(set.Lines[0].EdgeLines[list])[1], 0) << list;
        EXPECT_GT(CountSides(set.Lines[1].EdgeLines[list])[0], 0) << list;
        EXPECT_GT(CountSides(set.Lines[0].EdgeLines[list])[-1], 0) << list;
        EXPECT_EQ(CountSides(set.Lines[2].EdgeLines[list]).size(), 1u) << list;
    }
    struct {
        float x, y;
        int line;
    } places[] = {{0.203f, 0.409f, 0}, {0.303f, 0.409f, 1}, {0.953f, 0.509f, 2}, {0.053f, 0.509f, 2},
                  {0.0f, 0.5f, -1},    {0.99f, 0.5f, -1},   {0.5f, 0.5f, -1},    {0.2f, 0.6f, -1}};
    // Each place is tried against the three lines; -1 equals none of them, so the lake at 0.0 and
    // 0.99 and the open sea must be outside throughout.
    for (auto [x, y, expected] : places)
        for (int line = 0; line < 3; line++)
            EXPECT_EQ(set.Lines[line].ContainsPoint(x, y, true), line == expected) << x << " " << y << " " << line;
}

TEST(TerritoryMaking, FilesHoldTheWholeSet) {
    TestFolders folders;
    BorderSet set = MakeBorderSet(TraceTerritories(DrawAreas(128), 128, 3)), read;
    FileStruct file;
    file.Open("borders", "wb", true);
    set.Write(file);
    file.Close();
    file.Open("borders", "rb", true);
    read.Read(file);
    // Reading must stop exactly at the end of the file, with nothing left over.
    EXPECT_EQ(file.Tell(), file.Size());
    ASSERT_EQ(read.Lines.size(), 3u);
    EXPECT_EQ(read.GetKind(), 3);
    EXPECT_EQ(read.MaxX, set.MaxX);
    for (int line = 0; line < 3; line++) {
        EXPECT_EQ(read.Lines[line].Indices, set.Lines[line].Indices);
        for (int list : {0, 1})
            EXPECT_EQ(CountSides(read.Lines[line].EdgeLines[list]), CountSides(set.Lines[line].EdgeLines[list]));
    }
}
