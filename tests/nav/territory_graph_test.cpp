/*
 * Builds an island of three regions, writes its land graph and the conditional graph made from it
 * to files and loads both into a map. SetOwners then hands out the regions, and Travel searches
 * for one set of players and reports which way round the route goes. A second test reads damaged
 * conditional files.
 */
#include "nav/territory_graph.h"

#include "core/failure.h"
#include "core_folders.h"
#include "nav/connection_grid.h"
#include "nav/layer_making.h"
#include "nav/path_search.h"
#include "state/map/map_struct.h"
#include "state/units/route.h"

// An island of three regions, 10 cells a character; region 1 reaches deep into region 0:
//
//     000000000
//     000111000      The way from the left to the right leads round region 1 while it belongs to somebody else.
//     000111000
//     222222222
class Island : public testing::Test {
  protected:
    static constexpr int Width = 256, Left = 80, Top = 44, Scale = 10;

    Island() : regions(Width * Width / 2, uint8_t(NoRegion)) {
        const char* art[] = {"000000000", "000111000", "000111000", "222222222"};
        ConnectionGrid grid(Width);
        for (int column = 0; column < Width; column++)
            for (int row = 0; row < Width / 2; row++) {
                int x = (column - Left) / Scale, y = (row - Top) / Scale;
                // Column and row are compared themselves because division rounds towards zero:
                // column 75 gives (75 - 80) / 10 = 0 and would pass for the first character.
                bool land = column >= Left && row >= Top && x < 9 && y < 4;
                grid.SetWater(column, row, !land);
                if (land) regions[row * Width + column] = uint8_t(art[y][x] - '0');
            }
        land = MakeLayer(grid, LandLayer, 400, 0);
        WriteVectorMap(*land.graph, "land");
        ConditionalGraph conditional = MakeConditionalGraph(*land.graph, *land.raster, regions, 3);
        WriteConditionalFile(conditional, Width, "conditional");
        LoadLayerVectorMap(map, LandLayer, "land");
        ReadConditionalFile(map, "conditional");
    }

    // Here x and y count characters of the art: At(1, 2.5f) is column 90 of 256 and row 69 of 128,
    // about 0.352, 0.539, in region 0.
    static GlobePoint At(float x, float y) { return {(Left + x * Scale) / Width, (Top + y * Scale) / (Width / 2)}; }
    void SetOwners(uint8_t first, uint8_t second, uint8_t third) {
        OwnerTable owners;
        owners.fill(NoOwner);
        owners[0] = first;
        owners[1] = second;
        owners[2] = third;
        map.RegionOwnerTable = owners;
        // The search gets the graph and not the owner table, so new owners have to be carried over
        // to the graph.
        RefreshGraphOwnership(map);
    }
    // Which side of region 1 these players' way from the left to the right takes.
    std::string Travel(uint32_t players) {
        Route route;
        GlobePoint from = At(1, 2.5f), to = At(8, 2.5f);
        if (!SearchRestricted(route, *map.CPGraphSlots[LandLayer], *land.raster, from, to,
                              PlayerSet::FromBits(players)))
            return "none";
        if (route.steps.size() == 1) return "through";
        // mapY grows to the south, so a first bend with a larger mapY lies below region 1.
        return GlobePoint(route.steps.front().arc.end).mapY > from.mapY ? "below" : "above";
    }

    TestFolders folders;
    std::vector<uint8_t> regions;
    MadeLayer land;
    MapStruct map;
};

TEST_F(Island, WaysStayOnOpenTerritory) {
    EXPECT_TRUE(map.RegionAdjacency[0][1] && map.RegionAdjacency[1][2] && map.RegionAdjacency[2][0]);
    EXPECT_FALSE(map.RegionAdjacency[0][0] || map.RegionAdjacency[0][3]);
    // Player sets are bits: 1 is player 0 alone, 3 is players 0 and 1. With region 1 closed the
    // way over region 2 is the shorter, 0.5 characters off against 1.5; with region 2 closed as
    // well only the top row is left, and without region 0 the start itself is closed.
    struct {
        std::array<uint8_t, 3> owners;
        uint32_t players;
        const char* way;
    } cases[] = {
        {{0, 0, 0}, 1, "through"}, {{0, 1, 0}, 3, "through"},     {{0, 1, 0}, 1, "below"},
        {{0, 1, 1}, 1, "above"},   {{0, NoOwner, 1}, 1, "above"},  // nobody's land is closed too
        {{1, 0, 0}, 1, "none"},
    };
    for (auto& [owners, players, way] : cases) {
        SetOwners(owners[0], owners[1], owners[2]);
        EXPECT_EQ(Travel(players), way) << int(owners[0]) << int(owners[1]) << int(owners[2]) << " " << players;
        Route route;
        // SearchGeneral pays no heed to owners and goes straight in each case.
        EXPECT_TRUE(SearchGeneral(route, *map.CPGraphSlots[LandLayer], *land.raster, At(1, 2.5f), At(8, 2.5f)));
        EXPECT_EQ(route.steps.size(), 1u);
    }
}

TEST_F(Island, ADamagedFileEndsTheLoad) {
    std::string whole = TestFolders::Text(folders.User() + "conditional");
    for (const std::string& damaged : {std::string(whole).replace(4, 4, "\xff\xff\xff\x7f"), whole.substr(0, 2000),
                                       whole.substr(0, whole.size() - 1)}) {
        TestFolders::Put(folders.User() + "conditional", damaged);
        // The graph is loaded anew each time, so that a round does not build on what a failed read
        // left behind.
        LoadLayerVectorMap(map, LandLayer, "land");
        GuardedLoad guard;
        EXPECT_THROW(ReadConditionalFile(map, "conditional"), DataError) << damaged.size();
    }
}
