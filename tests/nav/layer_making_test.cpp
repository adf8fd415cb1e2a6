/*
 * Draws small maps as text, turns them into grids and checks the stages of making a movement layer
 * on them: Clean settles corner contacts, BuildConnectionMaps and SeparateAndSmoothSegments turn
 * the cells into closed coasts, and MakeLayer yields a raster and a graph. The last test sends a
 * graph through its file and then feeds damaged copies to the reader, which must answer with
 * DataError.
 */
#include "nav/layer_making.h"

#include <cstring>
#include <set>

#include "core/failure.h"
#include "core/files/file.h"
#include "core_folders.h"
#include "nav/connection_grid.h"
#include "nav/layer_graph.h"
#include "state/map/map_struct.h"

// '#' is land. The art stands in the middle of the grid, each character a square of cells.
static ConnectionGrid Draw(int columns, std::initializer_list<const char*> art, int scale = 1) {
    ConnectionGrid grid(columns);
    int width = int(std::strlen(*art.begin())) * scale, height = int(art.size()) * scale;
    // For two characters on 32 columns left is (32 - 2) / 2 = 15 and top is (16 - 2) / 2 = 7, so
    // the first character lands on cell 15, 7.
    int left = (columns - width) / 2, top = (columns / 2 - height) / 2;
    for (int column = 0; column < grid.Columns(); column++)
        for (int row = 0; row < grid.Rows(); row++) {
            int x = column - left, y = row - top;
            bool inside = x >= 0 && x < width && y >= 0 && y < height;
            // The test for inside comes first, so art is not indexed beyond its strings.
            grid.SetWater(column, row, !inside || art.begin()[y / scale][x / scale] != '#');
        }
    return grid;
}

TEST(CoastLines, CellsThatTouchOverACornerAreSettledFirst) {
    auto land = [](const ConnectionGrid& grid) {
        std::set<std::pair<int, int>> cells;
        for (int column = 0; column < grid.Columns(); column++)
            for (int row = 0; row < grid.Rows(); row++)
                if (!grid.IsWater(column, row)) cells.insert({column, row});
        return cells;
    };
    ConnectionGrid islands = Draw(32, {"#.", ".#"});  // the water between them gives way
    islands.Clean();
    // Land was drawn at 15, 7 and 16, 8. Cell 15, 8 fills up and joins them by its sides, while
    // 16, 7 stays water.
    EXPECT_EQ(land(islands), (std::set<std::pair<int, int>>{{15, 7}, {15, 8}, {16, 8}}));
    ConnectionGrid lakes = Draw(32, {"####", "#.##", "##.#", "####"});  // of two lakes the western one dries up
    lakes.Clean();
    // Sixteen cells were drawn with two lakes, which leaves 14 of land; one lake filled makes 15.
    EXPECT_EQ(land(lakes).size(), 15u);
    EXPECT_TRUE(lakes.IsWater(16, 8));
}

// Coasts close, whatever their shape, and have the land on the same side.
TEST(CoastLines, OutlinesAreClosed) {
    struct {
        const char* name;
        ConnectionGrid grid;
        int outlines;
        size_t segments;
    } cases[] = {
        {"all land", ConnectionGrid(32), 0, 0},
        {"one cell", Draw(32, {"#"}), 1, 4},
        {"ring", Draw(64, {"#####", "#...#", "#...#", "#...#", "#####"}), 2, 0},
        {"inlets", Draw(64, {"######", "#.#..#", "#.##.#", "...#.#", "####..", "..####"}), 1, 0},
        {"band around the globe", Draw(32, {"################################", "################################"}), 2,
         0},
    };
    for (auto& [name, grid, outlines, segments] : cases) {
        SCOPED_TRACE(name);
        CoastList raw = BuildConnectionMaps(grid);
        // A 0 leaves the number of segments unchecked. For the grid of land alone the count of
        // outlines settles it, as even one segment would end a run below.
        if (segments) {
            EXPECT_EQ(raw.size(), segments);
        }
        CoastList coast = SeparateAndSmoothSegments(raw, {0, 0, true, false});
        EXPECT_EQ(coast.size(), raw.size());
        int closed = 0;
        size_t first = 0;
        for (size_t i = 0; i < coast.size(); i++) {
            EXPECT_FALSE(coast[i].chainStart);
            // A run ends where the next segment does not start at this one's end. Its last end
            // must then meet its first start exactly, or the coast has a gap.
            bool ends = i + 1 == coast.size() || !(coast[i].arc.end == coast[i + 1].arc.start);
            if (!ends) continue;
            EXPECT_EQ(coast[i].arc.end, coast[first].arc.start);
            first = i + 1;
            closed++;
        }
        EXPECT_EQ(closed, outlines);
        // A little to the right, as the map shows it, lies land.
        for (const CoastSegment& segment : coast) {
            // One cell spans 2 * Pi / Columns() radians, and 0.45 of that reaches into the cell
            // beside the segment without passing its middle.
            Vec3 aside =
                NormalizeVec3(segment.arc.GetMiddle() + segment.arc.normal * (0.45f * 2 * Pi / grid.Columns()));
            GlobePoint inland(aside);
            EXPECT_FALSE(grid.IsWater(int(inland.mapX * grid.Columns()), int(inland.mapY * grid.Rows())));
        }
    }
}

TEST(MovementLayer, HasPiecesAndNodesOnTheRightSide) {
    // A continent with a bay, a lake and an island in it.
    auto grid = [] {
        return Draw(
            512,
            {"#########", "#.....###", "#.....###", "#..#..###", "#.....###", "#.....###", "######..#", "#####...."},
            12);
    };
    auto pieceAt = [](const MadeLayer& made, int artX, int artY) {
        // The art is 9 * 12 = 108 cells wide and 8 * 12 = 96 high, so its corner lies at 256 - 54
        // and 128 - 48; adding 6 takes the middle of a square.
        int32_t cell = made.raster->SampleCell(256 - 54 + artX * 12 + 6, 128 - 48 + artY * 12 + 6);
        return std::pair(DecodeCellConnectionArea(cell), DecodeCellTerrainClass(cell));
    };
    for (int layer : {WaterLayer, LandLayer}) {
        SCOPED_TRACE(layer);
        ConnectionGrid cells = grid();
        MadeLayer made = MakeLayer(cells, layer, 300, 20000);
        auto ocean = pieceAt(made, 12, 0), continent = pieceAt(made, 0, 0), lake = pieceAt(made, 1, 1),
             island = pieceAt(made, 3, 3);
        EXPECT_EQ(ocean.second, TerrainWater);
        EXPECT_EQ(lake.second, TerrainWater);
        EXPECT_EQ(continent.second, TerrainLand);
        EXPECT_EQ(island.second, TerrainLand);
        EXPECT_EQ((std::set{ocean.first, continent.first, lake.first, island.first}).size(), 4u);
        // Square 7, 7 is the bay, open to the ocean at the south edge of the art, and so has the
        // ocean's number.
        EXPECT_EQ(pieceAt(made, 7, 7), ocean);
        EXPECT_EQ(pieceAt(made, 6, 3), continent);

        // Without nodes the loop below would pass and prove nothing.
        ASSERT_FALSE(made.graph->nodes.empty());
        int own = layer == LandLayer ? TerrainLand : TerrainWater;
        for (const Vec3& node : made.graph->nodes) {
            GlobePoint place(node);
            int found = DecodeCellTerrainClass(made.raster->SampleAt(place.mapX, place.mapY));
            EXPECT_TRUE(found == own || found == TerrainNone) << place.mapX * 512 << " " << place.mapY * 256;
        }
    }
}

TEST(VectorMap, ComesBackFromItsFileAndADamagedOneEndsTheLoad) {
    TestFolders folders;
    ConnectionGrid grid = Draw(256, {"#...#", "##.##", "#####"}, 10);
    MadeLayer made = MakeLayer(grid, WaterLayer, 300, 0);
    ASSERT_GT(made.graph->edges.size(), 4u);
    WriteVectorMap(*made.graph, "water");
    std::shared_ptr<CPGraph> back = ReadVectorMap("water", WaterLayer);
    ASSERT_TRUE(back);
    EXPECT_EQ(back->nodes, made.graph->nodes);
    EXPECT_EQ(back->firstEdge, made.graph->firstEdge);
    EXPECT_EQ(back->coast.Segments().size(), made.graph->coast.Segments().size());
    for (size_t i = 0; i < back->edges.size(); i++) EXPECT_EQ(back->edges[i].target, made.graph->edges[i].target);

    std::string whole = TestFolders::Text(folders.User() + "water");
    auto read = [&](std::string bytes) {
        TestFolders::Put(folders.User() + "water", bytes);
        GuardedLoad guard;
        ReadVectorMap("water", WaterLayer);
    };
    EXPECT_THROW(read(whole.substr(0, whole.size() / 2)), DataError);
    EXPECT_THROW(read(whole.substr(0, whole.size() - 4)), DataError);
    size_t counts[] = {0, 4, 12, 16, whole.size() - 8};  // version, width, segments, a vector, a target
    // Each round damages one place in a fresh copy of the file. As a little-endian integer the
    // bytes are 2147483647, far beyond any count or index in so small a graph.
    for (size_t at : counts) EXPECT_THROW(read(std::string(whole).replace(at, 4, "\xff\xff\xff\x7f")), DataError) << at;
}
