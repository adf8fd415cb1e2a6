/*
 * Draws borders, territories and region names to a test display and checks them by reading the
 * pixels back. Each test places the map with LookAt or lays out labels on a border set, and the
 * drawing tests compare the picture at chosen map places, projected by the same view that was used
 * to draw. Most border sets are cut out of the real Earth borders, while one is built by hand from
 * plain points. Bounds on how many places are on screen keep the main checks from passing on an
 * empty picture.
 */
#include "render/border_drawing.h"

#include "build_folders.h"
#include "graph/batch2d.h"
#include "graph/color.h"
#include "graph/fonts.h"
#include "graph/shader.h"
#include "nav/border_edges.h"
#include "nav/earth_borders.h"
#include "render/map_camera.h"
#include "render/map_cells.h"
#include "render/region_labels.h"
#include "render/territory_drawing.h"
#include "state/map/map_struct.h"
#include "test_display.h"

namespace {

// Latitude and longitude are turned into map fractions: 49 north, 12 east gives x = 0.5 + 12/360 =
// 0.533 and y = 0.5 - 49/180 = 0.228. The view is updated twice because the shift is worked out
// for the new scale and globe setting, and then the view has to take up the new shift.
void LookAt(MapStruct& map, float scale, float latitude, float longitude, bool globe) {
    map.MapScale = scale;
    map.GlobeView = globe;
    UpdateView(map);
    ShiftForMapPoint(map, 0.5f + longitude / 360, 0.5f - latitude / 180, map.MapShiftX, map.MapShiftY);
    UpdateView(map);
}

// How bright the picture is at a place of the map; -1 off the screen.
int BrightnessAt(const MapStruct& map, const Pixels& screen, float x, float y) {
    // Places within one pixel of the screen's rim count as off the screen too. The mean of the
    // three channels runs from 0 to 255, so -1 can't be mistaken for a brightness.
    float sx, sy, depth;
    ProjectRecordToScreen(map, x, y, sx, sy, depth);
    if (sx < 1 || sy < 1 || sx >= float(screen.width - 1) || sy >= float(screen.height - 1)) return -1;
    const uint8_t* pixel = screen.At(int(sx), int(sy));
    return (pixel[0] + pixel[1] + pixel[2]) / 3;
}

// The middles of the sides that a region shares with another.
std::vector<Vec2> SharedSides(const BorderSet& earth, int region, int other) {
    // Needs the whole Earth set, because both the index into Lines and the line number inside a
    // mark are region numbers. A set cut down by TakeRegions keeps the marks but not the indices.
    std::vector<Vec2> middles;
    for (const BorderLine& edges : earth.Lines[region].EdgeLines[0])
        for (uint32_t code : edges.Marks) {
            // A mark names an edge record and one of its support points. Two successive pairs
            // share a corner, so pairs 0 and 1 use corner 0 and pairs 2 and 3 use corner 1. The
            // corner is taken back by 10 in x before it is averaged with the support point.
            EdgeMark mark = UnpackEdgeMark(code);
            const EdgeRecord& record = edges.Edges[mark.vertex];
            Vec2 corner = record.corners[mark.pair / 2] - Vec2{10, 0};
            if (int(mark.line) == other) middles.push_back((corner + record.support[mark.pair]) * 0.5f);
        }
    return middles;
}

}  // namespace

TEST(BorderDrawing, BordersLieWhereTheirTerritoriesMeet) {
    TestDisplay display(1280, 720);
    BorderSet earth = ReadEarthBorders();
    // Central Europe and Eastern Europe go into different sets, so the border between them is an
    // outer one for both. France and Central Europe share a set, which makes theirs an inner
    // border, drawn in the second colour.
    BorderSet west = TakeRegions(earth, {France, CentralEurope, Italy}), east = TakeRegions(earth, {EasternEurope});
    std::vector<Vec2> shared = SharedSides(earth, CentralEurope, EasternEurope);
    ASSERT_GT(shared.size(), 100u);

    MapStruct map;
    struct {
        const char* name;
        float scale, latitude, longitude;
        bool globe;
    } views[] = {{"europe", 6, 49, 12, false},
                 {"close", 20, 51, 15, false},
                 {"far", 1, 0, 0, false},
                 {"copy", 3, 45, 178, false},  // Europe shows at the left edge, a copy to the east
                 {"globe", 6, 49, 12, true}};
    for (const auto& view : views) {
        LookAt(map, view.scale, view.latitude, view.longitude, view.globe);
        al_clear_to_color(al_map_rgb(255, 255, 255));
        DrawEdges(west, map, Rgb(99, 159, 252), Rgb(255, 100, 100), !view.globe, 0);
        DrawEdges(east, map, Rgb(142, 162, 172), Rgb(142, 162, 172), !view.globe, 0);
        Pixels screen = TestDisplay::Screen(view.name);

        int seen = 0, dark = 0;
        for (Vec2 place : shared)
            if (int brightness = BrightnessAt(map, screen, place.x, place.y); brightness >= 0) {
                seen++;
                // The outer colours have mean brightnesses of 170 for (99, 159, 252) and 158 for
                // (142, 162, 172), so either passes below 190, while the white ground at 255
                // doesn't.
                dark += brightness < 190;
            }
        // The view at longitude 178 may show few of the shared sides or none, so it has no least
        // count. With nothing seen, the next check compares 0 with 0 and passes.
        if (view.scale != 3) {
            EXPECT_GT(seen, 20) << view.name;
        }
        // One side in twenty may miss: of 100 seen, 95 must be dark.
        EXPECT_GE(dark, seen * 19 / 20) << view.name;
        int inner = 0, red = 0;
        for (Vec2 place : SharedSides(earth, France, CentralEurope)) {
            float x, y, depth;
            ProjectRecordToScreen(map, place.x, place.y, x, y, depth);
            // The limits belong to the 1280 by 720 display made above and must change with it.
            if (x < 1 || y < 1 || x > 1278 || y > 718) continue;
            inner++;
            // The inner colour (255, 100, 100) has more red than blue, and the outer one (99, 159,
            // 252) has less. White has equal amounts, so a missing line isn't counted as red.
            red += screen.At(int(x), int(y))[0] > screen.At(int(x), int(y))[2];
        }
        EXPECT_GE(red, inner * 9 / 10) << view.name;
        // Warsaw, Munich, Lyon and the Bay of Biscay.
        for (Vec2 place : {Vec2{0.5583f, 0.21f}, {0.5322f, 0.2326f}, {0.5134f, 0.2458f}, {0.486f, 0.25f}})
            if (int brightness = BrightnessAt(map, screen, place.x, place.y); brightness >= 0) {
                // These places lie away from the borders and must stay almost white, since only
                // edges were drawn. The first, (0.5583, 0.21), is about 21 east and 52.2 north.
                EXPECT_GT(brightness, 250) << view.name << " " << place.x;
            }
    }
}

// The Far East lies across the date line, so the places on both sides of it, 178 and -175, must be
// filled. Their map x values are about 0.994 and 0.014, at opposite ends of the map though close
// together on the screen.
TEST(BorderDrawing, TerritoriesFillAndMask) {
    TestDisplay display(640, 360);
    BorderSet earth = ReadEarthBorders(), farEast = TakeRegions(earth, {FarEast});
    MapStruct map;
    struct {
        float latitude, longitude;
        bool inside;
    } places[] = {{66, 178, true}, {66, -175, true}, {62, 155, true}, {60, -178, false}, {64, -160, false}};
    MapCells everywhere;
    // The marked range covers the map from 0 to 1 on both axes, so DrawSplit is expected to give
    // the same result as DrawFill.
    everywhere.Mark(0, 1, 0, 1);
    for (bool globe : {false, true})
        for (bool mask : {false, true}) {
            LookAt(map, 3, 64, 179, globe);
            al_clear_to_color(al_map_rgb(255, 255, 255));
            if (mask)
                DrawSplit(farEast, map, PaletteBlack, !globe, 0, everywhere);
            else
                DrawFill(farEast, map, PaletteBlack, !globe, false);
            Pixels screen = TestDisplay::Screen();
            // The comparison is exact: black inside, white outside. A place off the screen would
            // give -1 and fail as well, so each place has to be in view both flat and on the
            // globe.
            for (auto [latitude, longitude, inside] : places)
                EXPECT_EQ(BrightnessAt(map, screen, 0.5f + longitude / 360, 0.5f - latitude / 180), inside ? 0 : 255)
                    << latitude << " " << longitude << " " << globe << mask;
        }
}

// The square here is made of Points and triangle Indices, not of edge records like the Earth's
// borders. Both ways of drawing, batched and through strip buffers, must give the same colours at
// the checked places.
TEST(BorderDrawing, PointListsFillAndHaveBands) {
    TestDisplay display(640, 360);
    BorderSet set;
    BorderLine& line = set.Lines.emplace_back();
    line.Closed = true;
    line.Indices = {0, 1, 2, 0, 2, 3};
    // Each corner comes with two points nearer the middle. For a corner at 0.25 these are 0.25 +
    // 0.25 * 0.2 = 0.3 and 0.25 + 0.25 * 0.04 = 0.26, and the second is where the main colour is
    // looked for below.
    for (Vec2 corner : {Vec2{0.25f, 0.25f}, {0.75f, 0.25f}, {0.75f, 0.75f}, {0.25f, 0.75f}})
        line.Points.push_back({corner, LerpVec2(corner, {0.5f, 0.5f}, 0.2f), LerpVec2(corner, {0.5f, 0.5f}, 0.04f)});
    line.ComputeExtents();
    MapStruct map;
    LookAt(map, 1, 0, 0, false);
    auto colorAt = [&](const Pixels& screen, float x, float y) {
        // At scale 1 the map is 640 by 320 pixels, centred in a height of 360, which leaves 20
        // rows above it. The middle (0.5, 0.5) is thus read at (320, 180).
        const uint8_t* pixel = screen.At(int(x * 640), int(y * 320) + 20);
        return Rgb(pixel[0], pixel[1], pixel[2]);
    };
    for (bool batched : {false, true}) {
        al_clear_to_color(al_map_rgb(0, 0, 0));
        if (batched) {
            BatchFillVertices(set, map, Rgb(0, 0, 255));
            BatchEdges(set, map, Rgb(255, 0, 0), Rgb(0, 255, 0), Rgb(0, 0, 255), 0);
            // The batch has to be flushed before the screen is read, or the queued shapes could be
            // absent from the picture.
            FlushSpriteBatch();
        } else {
            BuildStripBuffers(set, map, Rgb(255, 0, 0), Rgb(0, 255, 0), Rgb(0, 0, 255), true);
            SetBorderFillUniforms(map, false);
            DrawStripBuffer(set, map, true, true, 0);
            UseShader(nullptr);
        }
        Pixels screen = TestDisplay::Screen();
        EXPECT_EQ(colorAt(screen, 0.5f, 0.5f), Rgb(0, 0, 255)) << batched;
        EXPECT_GT(colorAt(screen, 0.26f, 0.5f).r, 0.5f) << batched;  // the main colour at the support line
        // 0.2 lies west of the square's side at 0.25, so the band must not spill outwards.
        EXPECT_EQ(colorAt(screen, 0.2f, 0.5f), Rgb(0, 0, 0)) << batched;
    }
}

// The cases cover a land of several pieces, a name laid over two regions, letters of more than one
// byte, a single letter and an empty name.
TEST(RegionLabels, NamesRunThroughTheirTerritory) {
    TestDisplay display(640, 360);
    BorderSet earth = ReadEarthBorders();
    struct {
        std::initializer_list<int> regions;
        const char* name;
        size_t leastPieces;
    } cases[] = {{{EasternEurope}, "EASTERN EUROPE", 1},
                 {{BritishIsles}, "BRITISH ISLES", 2},
                 {{France, CentralEurope}, "BOTH", 1},
                 {{FarEast}, "ДАЛЬНИЙ ВОСТОК", 1},
                 {{France}, "F", 1},
                 {{France}, "", 0}};
    for (const auto& [regions, name, leastPieces] : cases) {
        BorderSet set = TakeRegions(earth, regions);
        LayoutRegionLabel(set, name);
        EXPECT_GE(set.LabelLayouts.size(), leastPieces) << name;
        // An empty name must give no layouts, and any other name at least one.
        EXPECT_EQ(set.LabelLayouts.empty(), !*name) << name;
        for (const LabelLayout& layout : set.LabelLayouts) {
            for (const LabelGlyph& letter : layout.glyphs)
                EXPECT_TRUE(set.ContainsPoint(letter.x, letter.y, true)) << name << " " << letter.x;
            // The first letter may not lie east of the last. Equality is allowed because a single
            // letter is both.
            EXPECT_LE(layout.glyphs.front().x, layout.glyphs.back().x) << name;
        }
    }
    BorderSet points;
    // Three copies of one point enclose no area, so even a proper name finds no room.
    points.Lines.emplace_back().Points.resize(3, {{0.1f, 0.1f}, {}, {}});
    LayoutRegionLabel(points, "NAME");
    EXPECT_TRUE(points.LabelLayouts.empty());
}

// The look of a part of the world: nations, their inner borders and the names of their regions.
TEST(RegionLabels, EuropeShowsItsNames) {
    TestDisplay display(1920, 1080);
    BorderSet earth = ReadEarthBorders();
    MapStruct map;
    LookAt(map, 6, 49, 14, false);
    ALLEGRO_BITMAP* ground = al_load_bitmap((std::string(BuiltDataFolder) + "/Maps/Earth/default.webp").c_str());
    ASSERT_TRUE(ground);
    // The picture is stretched over the rectangle that the flat map takes up on the screen, so it
    // lies under the borders drawn later.
    al_draw_scaled_bitmap(ground, 0, 0, float(al_get_bitmap_width(ground)), float(al_get_bitmap_height(ground)),
                          map.MapShiftX, map.MapShiftY + map.FlatMapOffsetY, map.FlatMapWidth, map.FlatMapHeight, 0);
    al_destroy_bitmap(ground);

    FontFaceScope face(FontAlt);
    struct {
        Color color;
        std::vector<std::pair<int, const char*>> regions;
    } nations[] = {{Rgb(99, 159, 252),
                    {{12, "BRITISH ISLES"}, {13, "IBERIA"}, {14, "FRANCE"}, {15, "CENTRAL EUROPE"}, {16, "ITALY"}}},
                   {Rgb(212, 65, 13), {{20, "WESTERN RUSSIA"}, {21, "VOLGA AND DON"}}},
                   {Rgb(154, 78, 232), {{25, "ANATOLIA"}, {26, "FERTILE CRESCENT"}, {27, "ARABIA"}}},
                   {Rgb(22, 144, 115), {{49, "MAGHREB"}, {50, "EGYPT AND LIBYA"}}},
                   {Rgb(142, 162, 172), {{17, "SCANDINAVIA"}}},
                   {Rgb(142, 162, 172), {{18, "EASTERN EUROPE"}}},
                   {Rgb(142, 162, 172), {{19, "BALKANS"}}}};
    for (const auto& [color, regions] : nations) {
        BorderSet land;
        for (auto [region, name] : regions) {
            land.Lines.push_back(earth.Lines.at(region));
            land.Lines.back().Number = region;
        }
        DrawFill(land, map, ScaledColor(color, 0.055f), true, false);
        DrawEdges(land, map, color, ScaledColor(color, 0.6f), true, 0);
    }
    // Taken after the fills and edges but before the names, so that any difference from the later
    // picture comes from the letters.
    Pixels before = TestDisplay::Screen();
    std::vector<Vec2> letters;
    for (const auto& [color, regions] : nations)
        for (auto [region, name] : regions) {
            BorderSet land = TakeRegions(earth, {region});
            LayoutRegionLabel(land, name);
            for (const LabelLayout& layout : land.LabelLayouts) {
                // The glyph height is a fraction of the map's width: 0.001 on a map 11000 pixels
                // wide is 11 pixels, too small to draw. Skipped layouts add nothing to the letters
                // that are checked.
                if (layout.glyphHeight * map.FlatMapWidth < 12) continue;
                DrawTerritoryLetters(map, layout, layout.glyphHeight, ScaledColor(color, 0.6f), PaletteBlack);
                // A space changes no pixels and would fail the check that each letter shows.
                for (const LabelGlyph& letter : layout.glyphs)
                    if (letter.codepoint != ' ') letters.push_back({letter.x, letter.y});
            }
        }
    Pixels after = TestDisplay::Screen("names");

    int onScreen = 0, drawn = 0;
    for (Vec2 letter : letters) {
        int x = int(letter.x * map.FlatMapWidth + map.MapShiftX);
        int y = int(letter.y * map.FlatMapHeight + map.MapShiftY + map.FlatMapOffsetY);
        // The margin of 20 keeps the compared window, 12 pixels to each side, within the 1920 by
        // 1080 picture.
        if (x < 20 || y < 20 || x > 1900 || y > 1060) continue;
        onScreen++;
        bool changed = false;
        // Compares 25 rows of 24 pixels around the letter's place. One differing byte is enough to
        // count it as drawn.
        for (int row = y - 12; row <= y + 12; row++)
            changed |= !std::equal(before.At(x - 12, row), before.At(x + 12, row), after.At(x - 12, row));
        drawn += changed;
    }
    // Without this least count, the equality below would also hold with no letters at all.
    EXPECT_GT(onScreen, 80);
    EXPECT_EQ(drawn, onScreen);
}
