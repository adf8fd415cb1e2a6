/*
 * Writes small tile sets into test files and checks what is made of them: levels and tiles found
 * in a folder, relief meshes, and city lights with damage. The helpers build plain pictures,
 * packed meshes and raw integers, so the expected values can be worked out by hand. OpenBigTexture
 * reads the folder, so files have to be written before the call, and a later change needs another
 * call.
 */
#include <algorithm>

#include <gtest/gtest.h>

#include "core/failure.h"
#include "core/memory/bit_stream.h"
#include "render/big_texture.h"
#include "render/height_mesh.h"
#include "render/light_damage.h"
#include "render/tile_streaming.h"
#include "test_display.h"

namespace {

Pixels Filled(int width, int height, std::array<uint8_t, 4> colour) {
    Pixels pixels(width, height);
    for (int i = 0; i < width * height; i++) std::ranges::copy(colour, &pixels.data[size_t(i) * 4]);
    return pixels;
}
Pixels Tile(std::array<uint8_t, 4> colour) { return Filled(512, 256, colour); }

std::string Packed(HeightMesh mesh, bool exact, HeightMeshCounts counts = {}) {
    BitStream stream;
    BitExchange form = BitExchange::Writer(stream);
    HeightMeshForm packing{exact, exact, counts};
    Exchange(form, mesh, packing);
    return {reinterpret_cast<const char*>(stream.Data()), stream.ByteCount()};
}

template <class... Numbers>
std::string Integers(Numbers... numbers) {
    std::string bytes;
    for (int32_t number : {numbers...}) bytes.append(reinterpret_cast<const char*>(&number), 4);
    return bytes;
}

}  // namespace

TEST(TileSet, TakesItsLevelsAndFilesFromTheFolder) {
    TestDisplay files(320, 200);
    files.PutPicture("Set/default.png", Filled(64, 32, {1, 2, 3, 255}));
    // The names give two digits of column and two of row: 1215 is column 12, row 15.
    for (const char* name : {"0/0000", "1/0101", "2/0100", "2/_r1024_0100", "2/1215", "3/0000", "4/0000", "5/000000"})
        files.Put("Set/" + std::string(name) + ".png", "");
    files.Put("Set/LIGHTS/2/0100.png", "");
    BigTexture* set = OpenBigTexture("Set", false);
    ASSERT_EQ(set->Levels.size(), 5u);  // a level from 5 on needs a mark

    const BigTexture::Level& level = set->Levels[2];
    // Rows near the poles take wider steps, mirrored about the equator: rows 1 and 14 both have 2.
    const int steps[] = {8, 2, 2, 1, 1, 1, 1, 1};
    for (int row = 0; row < 8; row++) {
        EXPECT_EQ(level.rowSteps[size_t(row)], steps[row]) << row;
        EXPECT_EQ(level.rowSteps[size_t(15 - row)], steps[row]) << row;
    }
    const BigTextureTile& tile = level.At(1, 0);
    EXPECT_TRUE(tile.exists && tile.hasReduced);
    EXPECT_TRUE(tile.variants[0].light);
    EXPECT_FALSE(tile.variants[1].light);
    EXPECT_FLOAT_EQ(tile.variants[1].west, 0.5f);
    EXPECT_TRUE(level.At(12, 15).exists);
    EXPECT_FALSE(level.At(12, 15).hasReduced || level.At(0, 0).exists);
    EXPECT_EQ(set->Levels[1].rowSteps[0], 1);

    // Level 0 is four tiles of 512 across and serves widths up to 2048. The width doubles from
    // level to level, so 32768 belongs to level 4, and wider maps stay at the finest level.
    const std::pair<float, int> widths[] = {{100, 0}, {2048, 0}, {2049, 1}, {32768, 4}, {1e6f, 4}};
    for (auto [width, number] : widths) EXPECT_EQ(PickTileLevel(*set, width), number) << width;

    files.Put("Set/5/level.txt", "");
    EXPECT_EQ(OpenBigTexture("Set", false)->Levels.size(), 6u);
    EXPECT_EQ(OpenBigTexture(nullptr, false), nullptr);
}

TEST(TileSet, ReliefIsReadWithItsListAndDamageIsNoticed) {
    TestDisplay files(320, 200);
    files.PutPicture("Set/default.png", Filled(64, 32, {1, 2, 3, 255}));
    files.PutPicture("Set/0/0001.png", Tile({9, 9, 9, 255}));
    HeightMesh mesh = MakeTileGrid(2, 1);
    mesh.vertices[3].z = 100;
    // The list covers the 16 tiles of level 0, running down a column first: -1 for no mesh, or the
    // counts of vertices and indices. The second entry is thus column 0, row 1. A grid of 2 by 1
    // cells has 3 * 2 = 6 vertices and 4 triangles, so 12 indices.
    std::string list = Integers(-1, 6, 12);
    for (int i = 0; i < 14; i++) list += Integers(-1);
    files.Put("Set/HEIGHT_MESH/0/meshinfo.bin", list);
    BigTexture* set = OpenBigTexture("Set", false);
    EXPECT_EQ(GetReliefStartWidth(*set), 2048);
    EXPECT_EQ(set->Levels[0].At(0, 1).variants[1].reliefVertices, 6);

    for (bool exact : {false, true}) {
        files.Put("Set/HEIGHT_MESH/0/0001.bin", Packed(mesh, exact, {6, 12}));
        auto read = ReadHeightMesh("Set/HEIGHT_MESH/0/0001.bin", {6, 12});
        EXPECT_EQ(read->indices, mesh.indices);
        EXPECT_NEAR(read->vertices[3].z, 100, 1.0 / 81);
        EXPECT_EQ(read->vertices[5].x, 512);
    }

    GuardedLoad guard;
    mesh.indices[4] = 7;  // beyond the vertices
    // In turn no data, an index of 7 where 6 vertices allow 0 to 5, and a mesh cut short at 60
    // bytes.
    const std::string bad[] = {"", Packed(mesh, true), Packed(MakeTileGrid(2, 1), true).substr(0, 60)};
    for (const std::string& bytes : bad) {
        files.Put("Set/bad.bin", bytes);
        EXPECT_THROW(ReadHeightMesh("Set/bad.bin"), DataError) << bytes.size();
    }
    files.Put("Set/HEIGHT_MESH/0/meshinfo.bin", Integers(-1, 6, 1 << 30));
    EXPECT_THROW(OpenBigTexture("Set", false), DataError);
    OpenBigTexture(nullptr, false);
}

TEST(CityLights, LieOverTheGroundAndGoOutOnBothSidesOfTheDateLine) {
    TestDisplay files(320, 200);
    files.PutPicture("Set/default.png", Filled(64, 32, {0, 0, 0, 255}));
    for (const char* name : {"0/0302.png", "0/0002.png", "0/0202.png"}) {
        files.PutPicture("Set/" + std::string(name), Tile({0, 0, 100, 255}));
        files.PutPicture("Set/LIGHTS/" + std::string(name), Tile({200, 100, 0, 128}));
    }
    // An unknown word and an unclosed quote must not keep the set from opening.
    files.Put("Set/config.txt", "Unheard 1 of \"");
    BigTexture* set = OpenBigTexture("Set", false);

    const GlobePoint place(0.99f, 0.6f);
    InvalidateBigTextureArea(*set, {place, 0.2f});
    // The hit at 0.99 falls at (0.99 - 0.75) * 4 * 512 = 491 in column 3. Column 0 begins just
    // 0.01 further on, across the date line, while the right end of column 2 is 0.24 away and
    // keeps its full red. Height 0.6 gives row (0.6 - 0.5) * 4 * 256 = 102.
    for (auto [column, x, red] : {std::tuple{3, 491, 5}, {0, 0, 15}, {2, 511, 100}}) {
        TileRequest request;
        request.source = std::make_shared<TileSource>(TileSource{set->folder, set->extension, set->number, {}, 0});
        request.column = column;
        request.row = 2;
        request.reducedWidth = 2048;
        request.light = true;
        request.damage = set->Levels[0].At(column, 2).variants[0].damage;
        request.part = {float(column) / 4, float(column + 1) / 4, 0.5f, 0.75f};
        const LoadedTile tile = LoadTile(request);
        ASSERT_TRUE(tile.readable);
        EXPECT_NEAR(tile.colour.At(x, 255 - 102)[0], red, 8) << column;  // the lowest row comes first
        // Away from the hit the light lies over the ground with alpha 128 of 255, about half: red
        // 200 gives 100, and the ground's blue of 100 is left at 50.
        EXPECT_NEAR(tile.colour.At(250, 100)[0], 100, 1);
        EXPECT_NEAR(tile.colour.At(250, 100)[2], 50, 1);
    }
    OpenBigTexture(nullptr, false);
}
