/*
 * Checks how the display chooses its scale, place and fonts, and what lives through its being made
 * anew. The tests open a TestDisplay that lasts as long as its scope, then read the result from
 * globals such as DisplaySize, from Allegro, or from the pixels of the screen. Settings must be
 * read before the display opens, as its place is taken from them.
 */
#include "graph/display.h"

#include "core/failure.h"
#include "core/files/settings.h"
#include "core/text/text_format.h"
#include "core_folders.h"
#include "graph/fonts.h"
#include "graph/gpu_buffer.h"
#include "graph/shader.h"
#include "test_display.h"

namespace {
TEST(DisplayTest, ScaleFollowsTheNearestLayout) {
    struct {
        int width, height;
        float layout;
    } cases[] = {{1920, 1080, 3200}, {1024, 768, 2400}, {1920, 1200, 2880}, {2560, 1080, 4200},
                 {5120, 1440, 6400}, {1366, 768, 3200}, {1280, 1024, 2400}};
    for (auto& c : cases) {
        UIScaleFactors scale = ComputeUIScale(c.width, c.height);
        EXPECT_FLOAT_EQ(scale.x, float(c.width) / c.layout) << c.width << " x " << c.height;
        EXPECT_FLOAT_EQ(scale.y, float(c.height) / 1800);
    }
}

// Registering with a display open makes the thing at once, hence +a+b. Each CreateDisplay then
// adds -b-a+a+b, undoing from last to first; unregistering a adds -a, and closing the display adds
// the final -b.
TEST(DisplayTest, MakesRegisteredThingsAnewInOrder) {
    std::string calls;
    {
        TestDisplay display(320, 200);
        RegisterGpuResources(
            "a", [&] { calls += "+a"; }, [&] { calls += "-a"; });
        RegisterGpuResources(
            "b", [&] { calls += "+b"; }, [&] { calls += "-b"; });
        EXPECT_TRUE(CreateDisplay(400, 300, true));
        EXPECT_EQ(DisplaySize.width, 400);
        EXPECT_NE(ShaderSet.multiplier->program, nullptr);
        EXPECT_GE(al_get_display_option(GetDisplay(), ALLEGRO_DEPTH_SIZE), 16);
        FullScreen = true;
        EXPECT_TRUE(CreateDisplay(1920, 1080, true));
        FullScreen = false;
        EXPECT_EQ(DisplaySize.height, 1080);
        UnregisterGpuResources("a");
    }
    EXPECT_EQ(calls, "+a+b-b-a+a+b-b-a+a+b-a-b");
    // The callbacks of b hold a reference to calls, so they must be taken off before the string
    // goes.
    UnregisterGpuResources("b");
}

// The settings may be those of a screen that is gone, or name no font.
TEST(DisplayTest, OpensWhereItIsSeenAndWithLetters) {
    // Places off the screen fall back to the middle: 800, 440 is (1920 - 320) / 2 and (1080 - 200)
    // / 2, so the test needs a screen of 1920 x 1080.
    const struct {
        const char *wanted, *font;
        std::array<int, 2> place;
    } cases[] = {{"40 50", "", {40, 50}},
                 {"5000 50", "..", {800, 440}},
                 {"40 -4000", "no.ttf", {800, 440}},
                 {"-500 50", "DejaVuSans.ttf", {800, 440}},
                 {"-1 -1", "DejaVuSans.ttf", {800, 440}}};  // as they are at first
    for (const auto& [wanted, font, place] : cases) {
        const TestFolders folders;
        folders.Put(folders.User() + "VARN.CFG",
                    FormatText("WindowStartPosition %s\nFontBasic \"%s\"\n", wanted, font));
        ReadConfigFile();
        TestDisplay display(320, 200);
        int x = 0, y = 0;
        al_get_new_window_position(&x, &y);  // there it was opened
        EXPECT_EQ((std::array{x, y}), place) << wanted;
        LoadFonts();
        EXPECT_GT(GetTextWidth("Letters", 3), 20) << font;
        FreeFonts();
    }
}

TEST(DisplayTest, FaultyShadersAreNamed) {
    TestDisplay display(64, 64);
    display.Put("SHADERS/GLSL/faulty.glsl", "#version 120\nvoid main() {\n    gl_FragColor = nonsense;\n}\n");
    GuardedLoad guard;
    auto failureOf = [](const char* name) -> std::string {
        try {
            CreateShader(name, "std_vertex");
        } catch (const DataError& error) {
            return error.what();
        }
        return "";
    };
    EXPECT_NE(failureOf("absent").find("SHADERS/GLSL/absent.glsl"), std::string::npos);
    EXPECT_NE(failureOf("faulty").find("SHADERS/GLSL/faulty.glsl, line 3: "), std::string::npos) << failureOf("faulty");
    EXPECT_NE(failureOf("faulty").find("nonsense"), std::string::npos);
}

TEST(DisplayTest, BuffersSurviveANewDisplay) {
    TestDisplay display(64, 64);
    const ALLEGRO_VERTEX_ELEMENT elements[] = {
        {ALLEGRO_PRIM_POSITION, ALLEGRO_PRIM_FLOAT_3, 0}, {ALLEGRO_PRIM_COLOR_ATTR, 0, 12}, {0, 0, 0}};
    ALLEGRO_VERTEX_DECL* declaration = al_create_vertex_decl(elements, 28);
    auto vertices = GpuBuffer::OfVertices(declaration, 28, 3);
    auto indices = GpuBuffer::OfIndices(4, 3);
    std::thread([&] {
        const float corners[3][7] = {{0, 0, 0, 0, 1, 0, 1}, {200, 0, 0, 0, 1, 0, 1}, {0, 200, 0, 0, 1, 0, 1}};
        memcpy(vertices->Lock(0, 3), corners, sizeof corners);
        EXPECT_EQ(vertices->Lock(0, 1), nullptr) << "locked already";
        vertices->Unlock();
        // 2 + 2 passes the 3 indices there are. A refused lock holds nothing, so the next one
        // needs no Unlock before it.
        EXPECT_EQ(indices->Lock(2, 2), nullptr) << "beyond the end";
        const int order[3] = {0, 1, 2};
        memcpy(indices->Lock(0, 3), order, sizeof order);
        indices->Unlock();
    }).join();
    // Green at 32, 32 in the second and third rounds comes from data filled in before the first
    // display was replaced.
    for (int round = 0; round < 3; round++) {
        al_clear_to_color(al_map_rgb(0, 0, 0));
        DrawGpuTriangles(*vertices, *indices);
        EXPECT_EQ(TestDisplay::Screen().At(32, 32)[1], 255);
        ASSERT_TRUE(CreateDisplay(64, 64, true));
    }
    std::thread([&] { vertices.reset(); }).join();
    indices.reset();
    // The vertex buffer was made with this declaration, so it goes after the buffer.
    al_destroy_vertex_decl(declaration);
}
}  // namespace
