/*
 * Tests the cells of the map and the two trees that hold them, MapRaster and EncodedMapRaster.
 * Plain arrays of cells serve as the reference: each test fills or edits a raster and an array
 * alike and compares the two. Random cells come from fixed seeds, so a failure can be repeated.
 * The last test writes a raster to a file, reads it back, and then feeds the reader damaged files.
 */
#include "state/map/raster.h"

#include <algorithm>
#include <cstring>
#include <random>

#include <gtest/gtest.h>

#include "core/failure.h"
#include "core/files/file.h"
#include "core_folders.h"

TEST(Cell, FieldsKeepToThemselves) {
    int32_t cell = EncodeCellConnectionArea(EncodeCellTerrainClass(0x00C00000, TerrainWater), 0xBEEF);
    int32_t owned = EncodeCellOwner(cell, 300);
    EXPECT_EQ(DecodeCellOwner(owned), 300);
    EXPECT_EQ(DecodeCellTerrainClass(owned), TerrainWater);
    EXPECT_EQ(DecodeCellConnectionArea(owned), 0xBEEF);
    // Owner 300 needs nine bits, more than the top byte holds. The mask leaves out the top byte
    // and the lowest four bits, the only places where setting an owner may change the cell.
    EXPECT_EQ(owned & 0x00FFFFF0, cell & 0x00FFFFF0);
}

TEST(Raster, MapPointsFallIntoCells) {
    // x wraps around and y is clamped. With 16 columns and 8 rows, x = -0.25 becomes 0.75 and
    // falls into column 12, while y = 1.7 ends in the last row, 7.
    struct {
        float x, y;
        int column, row;
    } cases[] = {{1, 0.5f, 0, 4}, {-0.25f, 0, 12, 0}, {-1.5f, 0, 0, 0},
                 {0.5f, 1, 8, 7}, {0.5f, 1.7f, 8, 7}, {0, -0.1f, 0, 0}};
    for (const auto& c : cases) {
        RasterCell cell = MapToCell(c.x, c.y, 16);
        EXPECT_EQ(cell, (RasterCell{c.column, c.row})) << c.x << " " << c.y;
        FixedMapPoint fixed = MapToFixed(c.x, c.y);
        // Cells are square, so one divisor serves both axes; there are just half as many rows.
        EXPECT_EQ(fixed.x / (FixedMapSize / 16), c.column);
        EXPECT_EQ(fixed.y / (FixedMapSize / 16), c.row);
    }
}

// Blocks of several sizes, so that leaves of all sizes occur.
static std::vector<int32_t> RandomCells(int width, int seed) {
    std::mt19937 random(seed);
    std::vector<int32_t> cells(width * width / 2);
    for (int side = width / 4; side >= 1; side /= 2)
        for (int i = 0; i < 12; i++) {
            // Blocks start at multiples of their side, so that each fits a square of the tree.
            // Smaller blocks come later and may overwrite parts of larger ones.
            int column = random() % (width / side) * side, row = random() % (width / 2 / side) * side;
            int value = random() % 1000;
            for (int r = row; r < row + side; r++)
                for (int c = column; c < column + side; c++) cells[r * width + c] = value;
        }
    return cells;
}

// Takes the same cells along four ways: set one by one, built at once, encoded from the edited
// tree, and encoded directly.
TEST(Raster, EveryFormHoldsTheSameCells) {
    constexpr int width = 64;
    std::vector<int32_t> cells = RandomCells(width, 1);
    MapRaster edited(width);
    for (int i = 0; i < width * width / 2; i++) edited.SetCell(i % width, i / width, cells[i]);
    MapRaster built = MapRaster::FromCells(width, cells);
    auto encoded = EncodedMapRaster::FromMapRaster(edited);
    auto direct = EncodedMapRaster::FromCells(width, cells);
    ASSERT_EQ(encoded->Width(), width);
    for (int i = 0; i < width * width / 2; i++) {
        int column = i % width, row = i / width;
        ASSERT_EQ(edited.SampleCell(column, row), cells[i]);
        ASSERT_EQ(encoded->SampleCell(column, row), cells[i]);
    }
    // The same tree, whichever way it came about.
    EXPECT_EQ(built.Root().CountInnerNodes(), edited.Root().CountInnerNodes());
    EXPECT_TRUE(std::ranges::equal(direct->Nodes(), encoded->Nodes()));
}

TEST(Raster, EqualSiblingsMergeAllTheWayUp) {
    MapRaster raster(16, 5);
    raster.SetCell(3, 3, 5);
    EXPECT_EQ(raster.Root().CountInnerNodes(), 0);
    raster.SetCell(3, 3, 6);
    // A single odd cell in a raster 16 wide forces four halvings, from 16 to 8, 4, 2 and 1, with
    // one inner node for each. Setting it back must merge all four again.
    EXPECT_EQ(raster.Root().CountInnerNodes(), 4);
    raster.SetCell(3, 3, 5);
    EXPECT_EQ(raster.Root().CountInnerNodes(), 0);
    auto uniform = EncodedMapRaster::FromMapRaster(raster);
    // The encoded form keeps at least its root node, which is one halving. A uniform raster
    // therefore comes out 2 wide, whatever its width was before.
    EXPECT_EQ(uniform->Nodes().size(), 1u);
    EXPECT_EQ(uniform->Width(), 2);
}

TEST(Raster, EncodedCellsAreEditedOneByOne) {
    constexpr int width = 32;
    std::vector<int32_t> cells = RandomCells(width, 2);
    auto raster = EncodedMapRaster::FromCells(width, cells);
    std::mt19937 random(3);
    for (int i = 0; i < 200; i++) {
        int column = random() % width, row = random() % (width / 2);
        cells[row * width + column] = random() % 50;
        raster->SetCell({column, row}, cells[row * width + column]);
    }
    // Writing the value that a cell already has must not split anything or add nodes.
    size_t nodes = raster->Nodes().size();
    raster->SetCell({5, 5}, cells[5 * width + 5]);
    EXPECT_EQ(raster->Nodes().size(), nodes);
    for (int i = 0; i < width * width / 2; i++) ASSERT_EQ(raster->SampleCell(i % width, i / width), cells[i]);
}

TEST(Raster, AreasWrapAroundTheGlobe) {
    constexpr int width = 64;
    std::vector<int32_t> cells = RandomCells(width, 4);
    for (int32_t& cell : cells) cell = EncodeCellTerrainClass(EncodeCellOwner(0, cell % 12), 1 + cell % 3);
    auto raster = EncodedMapRaster::FromCells(width, cells);
    std::mt19937 random(5);
    for (int i = 0; i < 300; i++) {
        // Centres and half sides on cell borders, so that the cells inside are known.
        int column = random() % width, row = 8 + random() % 16, half = 1 + random() % 8;
        uint8_t expected[255] = {}, owners[255] = {};
        int classes = 0;
        for (int r = row - half; r < row + half; r++)
            for (int c = column - half; c < column + half; c++) {
                int32_t cell = cells[r * width + (c + width) % width];
                expected[DecodeCellOwner(cell)] = 1;
                classes |= 1 << DecodeCellTerrainClass(cell);
            }
        // The side passed on is half the square's side as a share of the map's width. y is doubled
        // because the map has half as many rows as columns.
        float x = float(column) / width, y = 2.0f * row / width, side = float(half) / width;
        raster->CollectOwnersInArea(x, y, side, owners);
        ASSERT_EQ(std::memcmp(expected, owners, sizeof owners), 0) << column << " " << row << " " << half;
        ASSERT_TRUE(raster->AreaHasOnlyClasses(x, y, side, classes));
        // With one class taken out of the allowed ones, the answer may stay true only if that
        // class doesn't occur in the area.
        for (int one = 1; one <= 3; one++)
            ASSERT_EQ(raster->AreaHasOnlyClasses(x, y, side, classes & ~(1 << one)), !(classes >> one & 1));
        int mask = 0;
        for (int owner = 0; owner < 12; owner++) mask |= expected[owner] << owner;
        // Zero means that no owner lies outside the mask. With an empty mask, the answer has to
        // share a bit with the owners that are there.
        ASSERT_EQ(raster->FindOwnerOutsideMask(x, y, side, mask), 0);
        ASSERT_NE(raster->FindOwnerOutsideMask(x, y, side, 0) & mask, 0);
        float area = 0;
        for (const LeafSquare& leaf : raster->CollectLeavesInArea(x, y, side)) area += leaf.side * leaf.side;
        // Leaves may reach beyond the area, so their sum is only bounded from below, by the (2 *
        // half)² cells of the square. The small allowance is for rounding.
        ASSERT_GE(area * width * width, 4.0f * half * half - 0.01f);
    }
}

TEST(Raster, FilesAreCheckedBeforeTheyAreSampled) {
    TestFolders folders;
    auto raster = EncodedMapRaster::FromCells(64, RandomCells(64, 6));
    FileStruct file;
    ASSERT_TRUE(file.Open("raster_test.cmap", "wb"));
    raster->Write(file);
    file.Close();
    ASSERT_TRUE(file.Open("raster_test.cmap", "rb"));
    EXPECT_TRUE(std::ranges::equal(EncodedMapRaster::Read(file)->Nodes(), raster->Nodes()));
    file.Close();

    // The first number counts the nodes, and four numbers follow for each. A negative number -n
    // leads to node n, counted from 0, and others are values: {2, -1, -1, ...} reaches node 1
    // twice from the root.
    const std::vector<int32_t> damaged[] = {
        {0},                            // no root
        {1000000, 1, 1, 1, 1},          // more nodes than bytes
        {2, -1, 1, 1, 1, -1, 1, 1, 1},  // a node that is its own child
        {2, -1, -1, 1, 1, 1, 1, 1, 1},  // two parents
        {2, -5, 1, 1, 1, 1, 1, 1, 1},   // a child that isn't there
        {2, 1, 1, 1, 1, 1, 1, 1, 1},    // a node without a parent
        {1, INT32_MIN, 1, 1, 1},
    };
    GuardedLoad guard;
    for (const std::vector<int32_t>& numbers : damaged) {
        ASSERT_TRUE(file.Open("raster_test.cmap", "wb"));
        file.Write(numbers.data(), numbers.size() * 4);
        file.Close();
        ASSERT_TRUE(file.Open("raster_test.cmap", "rb"));
        EXPECT_THROW(EncodedMapRaster::Read(file), DataError) << testing::PrintToString(numbers);
        file.Close();
    }
}
