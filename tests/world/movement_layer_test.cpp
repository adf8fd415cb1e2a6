#include "core/failure.h"
#include "core/text/parser.h"
#include "core_folders.h"
#include "graph/pixels.h"
#include "nav/layer_graph.h"
#include "state/map/map_struct.h"

// A map maker's picture becomes a movement layer with files of its own, which the next load reads.
TEST(MovementLayerKey, MakesALayerFromAPicture) {
    TestFolders folders;
    Pixels picture(256, 128);  // a bright rectangle in the middle
    for (int y = 0; y < 128; y++)
        for (int x = 0; x < 256; x++) {
            uint8_t grey = std::abs(x - 128) < 40 && std::abs(y - 64) < 20 ? 255 : 0;
            std::fill_n(picture.At(x, y), 3, grey);
            picture.At(x, y)[3] = 255;
        }
    std::vector<uint8_t> png = EncodePng(picture);
    TestFolders::Put(folders.Data() + "sea.png", std::string(png.begin(), png.end()));

    auto classAt = [](const MapStruct& map, float x) {
        int32_t cell = 0;
        map.SampleRaster(x, 0.5f, WaterLayer, cell);
        return DecodeCellTerrainClass(cell);
    };
    auto read = [](MapStruct& map, const char* text) {
        Parser reader = Parser::FromText(text, "map.txt");
        GuardedLoad guard;
        map.ReadWaterMapKey(reader, false, WaterLayer);
    };
    struct {
        const char* source;
        int middle, west;  // what the rectangle and a place 64 cells west of the map's middle are
    } cases[] = {
        {"", TerrainWater, TerrainLand},
        {"water black", TerrainLand, TerrainWater},
        {"MapSize 256 ShiftX -64", TerrainLand, TerrainWater},
        {"MapSize 256 ShiftX 192", TerrainLand, TerrainWater},
        {"smooth 400 filter 900 MapSize 512 ShiftX 128 ShiftY 64", TerrainWater, TerrainLand},
    };
    for (auto& [source, middle, west] : cases) {
        SCOPED_TRACE(source);
        MapStruct made, loaded;
        read(made, (std::string("\"water\" generate from \"sea.png\" ") + source).c_str());
        EXPECT_EQ(classAt(made, 0.5f), middle);
        EXPECT_EQ(classAt(made, 0.25f), west);
        read(loaded, "\"water\"");
        loaded.ReloadMovementLayer(WaterLayer);
        EXPECT_EQ(classAt(loaded, 0.5f), middle);
        ASSERT_TRUE(loaded.CPGraphSlots[WaterLayer]);
        EXPECT_EQ(loaded.CPGraphSlots[WaterLayer]->nodes, made.CPGraphSlots[WaterLayer]->nodes);
    }
    MapStruct map;
    EXPECT_THROW(read(map, "\"water\" generate from \"sea.png\" MapSize 1000"), DataError);
    EXPECT_THROW(read(map, "\"water\" generate from \"nothing.png\""), DataError);
}
