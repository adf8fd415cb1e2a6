/*
 * Builds a tiny but complete map for tests: the base class writes rasters, vector maps, borders
 * and text files into test folders, and the derived class parses the map text into a MapStruct
 * with a world of its own. The base constructor runs first, so the files are there before anything
 * is read. The players live in global tables, which the destructor of SmallMap clears again.
 */
#pragma once

#include <memory>
#include <string>
#include <vector>

#include <allegro5/allegro.h>
#include <allegro5/allegro_font.h>
#include <allegro5/allegro_ttf.h>
#include <gtest/gtest.h>

#include "core/failure.h"
#include "core/files/file.h"
#include "core/text/parser.h"
#include "core/threads/world_slot.h"
#include "core_folders.h"
#include "nav/border_set.h"
#include "nav/layer_graph.h"
#include "state/game_parameters.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/world_state.h"

// A map of four square regions on one island, in files of its own:
//
//     0 Alpha | 1 Beta          Red owns 0 and 2, Blue 1; 3 belongs to nobody. The island covers the map from
//     --------+--------         x 0.25 to 0.75 and from y 0.25 to 0.75; cells on the inner borders are shared.
//     2 Gamma | 3 Delta
class SmallMapFiles {
  public:
    static constexpr int Width = 128, Height = Width / 2;

    SmallMapFiles() {
        // Being static, the set-up of Allegro runs once per process, however many maps the tests
        // make.
        static const bool ready = al_init() && al_init_font_addon() && al_init_ttf_addon();
        EXPECT_TRUE(ready);
        std::filesystem::create_directories(folders.User() + "Maps");
        WriteRasters();
        WriteBorders();
        // One graph without ways serves water, land and deep water; only its raster width has to
        // agree with the rasters below.
        CPGraph noWays;
        noWays.rasterWidth = Width;
        for (const char* name : {"Maps/water", "Maps/land", "Maps/deep"}) WriteVectorMap(noWays, name);
        Put("Maps/countries.txt", R"("Alpha" GDP 0.5 0  "Beta" Production 0.4 Science 0.2 1  "Gamma" GDP 0.25 2
                                     "Nowhere" GDP 9  "Delta" GDP 0.25 3)");
        // The numbers are players in the order of the map text, 0 for RED and 1 for BLUE. Delta
        // has no entry, which leaves it without an owner.
        Put("Maps/defaults.txt", R"(RENAME "Gamma" "New Gamma" "Alpha" 0 "Beta" 1 "Gamma" 0
                                    VARIANT "Blue wins" RENAME "Alpha" "Blue Alpha" "Alpha" 1 "Beta" 1 END)");
    }

    // The map's text, with further keys before its end.
    static std::string Text(const std::string& further = "", const std::string& cities = DefaultCities) {
        // The list of cities has to bring its own END, as DefaultCities does, because the further
        // keys follow it directly and the last END closes the map.
        return R"(MAP Name "Small" Description "Four squares"
            Restrictions MinScale 0.5 MaxScale 12 CenterX 0.5 CenterY 0.5 ShiftX 2 ShiftY 2
            WaterMap "Maps/water" WaterMapLand "Maps/land" WaterMapNoIce "Maps/deep"
            OwnershipMap "Maps/players" MultiCountry "Maps/countries.txt" Borders "Maps/borders"
                Ownership "Maps/regions" Default "Maps/defaults.txt"
            Player "RED" Color RGB 255 0 0 Name "Red" AI false
            Player "BLUE" Color RGB 0 0 255 Name "Blue"
            Cities )" +
               cities + further + "\nEND\n";
    }
    // Ada and Eve both lie in Alpha, which spans x 0.25 to 0.5, so one region has two cities and
    // the others have one each.
    static constexpr const char* DefaultCities =
        "Absolute\n"
        "Ada;1000000;0.3;0.3\n"
        "Bea;2000000;0.7;0.3\n"
        "Cay;3000000;0.3;0.7\n"
        "Dot;400000;0.7;0.7\n"
        "Eve;500000;0.45;0.3\n"
        "END\n";

    void Put(const std::string& name, const std::string& text) const { TestFolders::Put(folders.Data() + name, text); }

    TestFolders folders;

  private:
    template <class CellAt>
    static void WriteRaster(FileStruct& file, CellAt&& cellAt) {
        // Cells are gathered row by row from the top left, the order in which FromCells takes
        // them.
        std::vector<int32_t> cells;
        for (int row = 0; row < Height; row++)
            for (int column = 0; column < Width; column++) cells.push_back(cellAt(column, row));
        EncodedMapRaster::FromCells(Width, cells)->Write(file);
    }
    static bool IsLand(int column, int row) {
        return column >= Width / 4 && column < Width * 3 / 4 && row >= Height / 4 && row < Height * 3 / 4;
    }
    // Column 70 and row 40 lie right of and below the middle, which gives 1 + 2 * 1 = 3, Delta.
    static int RegionAt(int column, int row) {
        return IsLand(column, row) ? (column >= Width / 2) + 2 * (row >= Height / 2) : NoRegion;
    }
    // Packs the two regions that share a border cell, each plus one so that 0 can mean no share.
    // At column 64, row 20 they are Beta and Alpha: 2 | 1 << 8 = 258. Where the borders cross, the
    // column is tested first, so the pair is Delta and Gamma.
    static int ShareAt(int column, int row) {
        bool onBorder = column == Width / 2 || row == Height / 2;
        if (!IsLand(column, row) || !onBorder) return 0;
        int other = column == Width / 2 ? RegionAt(column - 1, row) : RegionAt(column, row - 1);
        return (RegionAt(column, row) + 1) | (other + 1) << 8;
    }

    static void WriteRasters() {
        FileStruct file;
        for (auto [name, cellClass] : {std::pair("Maps/water.cmap", TerrainWater),
                                       {"Maps/land.cmap", TerrainLand},
                                       {"Maps/deep.cmap", TerrainWater}}) {
            file.Open(name, "wb", true);
            WriteRaster(file, [&](int column, int row) {
                // Each raster marks the cells of its own class with connection area 1 and the rest
                // with 0, so all land is one area and all water another.
                bool fits = IsLand(column, row) == (cellClass == TerrainLand);
                int32_t cell = EncodeCellTerrainClass(0, IsLand(column, row) ? TerrainLand : TerrainWater);
                return EncodeCellConnectionArea(cell, fits ? 1 : 0);
            });
            file.Close();
        }
        file.Open("Maps/players.cmap", "wb", true);
        WriteRaster(file, [](int, int) { return EncodeCellOwner(0, NoOwner); });
        file.Close();
        file.Open("Maps/regions", "wb", true);
        WriteRaster(file, [](int column, int row) { return EncodeCellOwner(0, RegionAt(column, row)); });
        // The file holds two rasters, the regions and the shares, with four filler bytes between
        // them.
        file.Write("....", 4);
        WriteRaster(file, ShareAt);
        file.Close();
    }

    // Each region is a square of two triangles.
    static void WriteBorders() {
        FileStruct file;
        file.Open("Maps/borders", "wb", true);
        // Writes as many bytes as the argument's type has, which is why the plain numbers below
        // are cast to a fixed width first.
        auto write = [&](auto value) { file.Write(&value, sizeof value); };
        write(int32_t(4));
        for (int region = 0; region < 4; region++) {
            float x = region % 2 ? 0.5f : 0.25f, y = region < 2 ? 0.25f : 0.5f;
            write(int32_t(4));
            write(int32_t(0));
            write(int32_t(6));
            write(uint8_t(1));
            for (Vec2 corner : {Vec2{x, y}, Vec2{x + 0.25f, y}, Vec2{x + 0.25f, y + 0.25f}, Vec2{x, y + 0.25f}}) {
                write(corner);
                write(Vec2{x + 0.125f, y + 0.125f});
                write(uint8_t(0));
            }
            // Both triangles use corners 0 and 2, so the diagonal between these splits the square.
            for (int32_t index : {0, 1, 2, 0, 2, 3}) write(index);
        }
        file.Close();
    }
};

// The map as a game or a set-up screen has it.
class SmallMap : public SmallMapFiles {
  public:
    explicit SmallMap(const std::string& text = Text(), bool newGame = true, bool read = true) {
        // The world is set for this thread before the map is read and stays set until the map is
        // gone.
        SetThreadWorldState(&world);
        if (read) Read(text, newGame);
    }
    ~SmallMap() {
        // The map goes first, while its world is still set for the thread and the players are
        // still filled in.
        map.reset();
        SetThreadWorldState(nullptr);
        for (Player& player : PlayerTable) ResetPlayer(player);
        PlayerCount = 0;
    }
    void Read(const std::string& text, bool newGame = true) {
        // Drops the old map before the new one is built; assignment alone would keep both alive
        // during the reading. If the reading throws, no map is left.
        map.reset();
        GuardedLoad guard;
        Parser reader = Parser::FromText(text, "Maps/small.txt");
        map = std::make_unique<MapStruct>(reader, &setup, newGame);
    }
    MapStruct* operator->() { return map.get(); }
    MapStruct& operator*() { return *map; }

    WorldState world;
    GameParameters setup;
    std::unique_ptr<MapStruct> map;
};
