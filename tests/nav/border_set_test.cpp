/*
 * Checks border sets on small shapes made by hand: which edges count as internal, how straight
 * runs are thinned, on which side a traced line has its inside, and what survives writing and
 * reading. Ring builds the closed lines for the geometry tests. The last test passes its sets
 * through one file, which is written anew for each case, and expects damaged contents to raise
 * DataError.
 */
#include "nav/border_set.h"

#include <gtest/gtest.h>

#include "nav/border_outlines.h"
#include "small_map.h"
#include "state/map/region.h"

namespace {

BorderLine Ring(std::initializer_list<Vec2> points) {
    BorderLine line;
    line.Closed = true;
    for (Vec2 point : points) line.Points.push_back({point, {}, {}});
    return line;
}

std::vector<bool> InternalEdges(const Region& region) {
    std::vector<bool> internal;
    for (const BorderPoint& point : region.Borders->Lines.front().Points) internal.push_back(point.internal);
    return internal;
}

}  // namespace

// Three squares stand side by side. A point's flag belongs to the edge that runs to the next
// point, so flag 1 is the right side and flag 3 the left. With owners 4, 4, 5 only the side
// between the first two is internal: flag 1 of the first and flag 3 of the second.
TEST(BorderSet, EdgesBetweenRegionsOfOneOwnerAreInternal) {
    RegionList regions;
    for (float x : {0.1f, 0.2f, 0.3f}) {
        Region& region = *regions.emplace_back(std::make_unique<Region>());
        region.Init(int(regions.size()) - 1, "region");
        region.Borders->Lines = {Ring({{x, 0.1f}, {x + 0.1f, 0.1f}, {x + 0.1f, 0.2f}, {x, 0.2f}})};
    }
    using Flags = std::vector<bool>;
    struct {
        int owners[3];
        Flags internal[3];
    } cases[] = {
        {{4, 4, 5}, {{0, 1, 0, 0}, {0, 0, 0, 1}, {0, 0, 0, 0}}},
        {{4, 4, 4}, {{0, 1, 0, 0}, {0, 1, 0, 1}, {0, 0, 0, 1}}},
        {{-1, -1, 4}, {{0, 0, 0, 0}, {0, 0, 0, 0}, {0, 0, 0, 0}}},
    };
    for (const auto& [owners, internal] : cases) {
        for (int i = 0; i < 3; i++) regions[i]->Owner = owners[i];
        // The regions are used again for each case, so the matching must also clear old flags. The
        // last case expects none after the second set several, as regions with owner -1 don't
        // count as one owner's.
        MatchInternalBorderEdges(regions);
        for (int i = 0; i < 3; i++) EXPECT_EQ(InternalEdges(*regions[i]), internal[i]) << owners[0] << owners[2] << i;
    }
}

// Closed, the ring loses (0.5, 0), (1, 0.5) and (0, 0.5), the last of which lies between the final
// point and the first. Once the line is open, the same point is an end and has to stay.
TEST(BorderSet, StraightRunsKeepTheirEnds) {
    BorderLine line = Ring({{0, 0}, {0.5f, 0}, {1, 0}, {1, 0.5f}, {1, 1}, {0, 1}, {0, 0.5f}});
    line.RemoveCollinearPoints();
    EXPECT_EQ(line.Points.size(), 4u);
    line.Closed = false;
    line.Points.push_back({{0, 0.5f}, {}, {}});
    line.RemoveCollinearPoints();
    EXPECT_EQ(line.Points.back().point, (Vec2{0, 0.5f}));
}

TEST(BorderSet, TracedLinesGetTheirInside) {
    constexpr float width = 0.01f;
    const struct {
        const char* name;
        BorderLine line;
        float west;
    } squares[] = {
        {"one way round", Ring({{0.1f, 0.1f}, {0.3f, 0.1f}, {0.3f, 0.3f}, {0.1f, 0.3f}}), 0.1f},
        {"the other", Ring({{0.1f, 0.3f}, {0.3f, 0.3f}, {0.3f, 0.1f}, {0.1f, 0.1f}}), 0.1f},
        {"across the date line", Ring({{0.1f, 0.1f}, {0.1f, 0.3f}, {0.9f, 0.3f}, {0.9f, 0.1f}}), 0.9f},
    };
    for (const auto& square : squares) {
        SCOPED_TRACE(square.name);
        BorderSet set;
        // The ring of one point is there to be dropped by RemoveShortLines, which leaves only the
        // square.
        set.Lines = {Ring({{0.5f, 0.5f}}), square.line};
        ComputeInnerOffsets(set, width * 4096);
        RemoveShortLines(set);
        GenerateOutlines(set, width);
        ASSERT_EQ(set.Lines.size(), 1u);
        for (const BorderPoint& corner : set.Lines[0].Points) {
            // The square's middle is 0.1 from its west side, and each inner corner must be 0.09
            // from it. Across the date line the middle is at x = 1.0, so the eastern inner corners
            // are expected at 1.09, not wrapped to 0.09.
            EXPECT_NEAR(std::fabs(corner.inner.x - (square.west + 0.1f)), 0.1f - width, 1e-5);
            EXPECT_NEAR(std::fabs(corner.inner.y - 0.2f), 0.1f - width, 1e-5);
        }
        EXPECT_TRUE(set.ContainsPoint(std::fmod(square.west + 0.15f, 1.0f), 0.2f, true));
        // This point lies within the traced square but short of its inner line: 0.105, where the
        // inner side is at 0.11. It therefore counts as outside.
        EXPECT_FALSE(set.ContainsPoint(square.west + width / 2, 0.2f, true));
    }
}

// Small borders of each form, and files that claim more than they hold.
TEST(BorderSet, KeepsTrianglesEdgesAndMarks) {
    TestFolders folders;
    BorderSet set;
    BorderLine line;
    line.Edges.resize(3);
    line.Edges[1].own = {1, 0};
    line.Edges[2].own = {0, 1};
    // The low bits name an edge record, here 2, the last of the three. The values 5 and 7 start at
    // bits 21 and 24.
    line.Marks = {2 | 5 << 21 | 7u << 24};
    line.EdgeLines[1].push_back(line);
    set.Lines = {line, line};
    FileStruct file;
    auto write = [&](auto&& content) {
        file.Open("borders", "wb", true);
        content();
        file.Close();
    };
    auto read = [&] {
        BorderSet result;
        GuardedLoad guard;
        FileStruct in;
        in.Open("borders", "rb", true);
        result.Read(in);
        return result;
    };
    write([&] { set.Write(file); });
    BorderSet back = read();
    ASSERT_EQ(back.Lines.size(), 2u);
    EXPECT_EQ(back.Lines[0].Marks, line.Marks);
    EXPECT_EQ(back.Lines[1].EdgeLines[1].size(), 1u);
    EXPECT_EQ(back.GetKind(), 3);
    EXPECT_EQ(back.MaxX, 1);
    // The records span a triangle with corners (0, 0), (1, 0) and (0, 1): 0.2 + 0.2 is below 1 and
    // inside, 0.8 + 0.8 is beyond the slanting side.
    EXPECT_TRUE(back.ContainsPoint(0.2f, 0.2f, true));
    EXPECT_FALSE(back.ContainsPoint(0.8f, 0.8f, true));

    // Each list is a whole file of 32-bit numbers. The second promises a line with four points but
    // ends two numbers later.
    const std::vector<int32_t> damaged[] = {
        {1000000000},             // lines
        {1, 4, 0, 0},             // points
        {1, 0, 0, 1, 0x01000000}  // an index into nothing
    };
    for (const std::vector<int32_t>& numbers : damaged) {
        write([&] { file.Write(numbers.data(), numbers.size() * 4); });
        EXPECT_THROW(read(), DataError);
    }
    // Three edge records have indices 0 to 2, so a mark that names record 3 must be refused when
    // read.
    set.Lines[0].Marks = {3};
    write([&] { set.Write(file); });
    EXPECT_THROW(read(), DataError);
}
