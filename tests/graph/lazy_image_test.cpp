/*
 * Checks that a lazy image gives the right pixels when it is drawn, though its bitmap may have
 * been evicted, lost with the display, or never readable at all. Images are found by name, loaded
 * from files when needed, and kept near VideoMemoryBudget by eviction. That budget and MapContrast
 * are globals, so a test that changes one puts it back.
 */
#include "graph/lazy_image.h"

#include <sstream>

#include "graph/batch2d.h"
#include "graph/gpu_queue.h"
#include "test_display.h"

namespace {
Pixels Plain(int width, int height, uint8_t r, uint8_t g, uint8_t b, uint8_t a = 255) {
    Pixels pixels(width, height);
    const uint8_t color[4] = {r, g, b, a};
    for (int y = 0; y < height; y++)
        for (int x = 0; x < width; x++) std::copy_n(color, 4, pixels.At(x, y));
    return pixels;
}

// Draws the image over the whole display and gives the colour in its middle.
std::array<int, 3> DrawnColor(LazyImage* image) {
    DrawLazyImageQuad(image, 0, 0, 0, float(DisplaySize.width), float(DisplaySize.height));
    ALLEGRO_COLOR color = al_get_pixel(al_get_backbuffer(GetDisplay()), DisplaySize.width / 2, DisplaySize.height / 2);
    uint8_t r, g, b;
    al_unmap_rgb(color, &r, &g, &b);
    return {r, g, b};
}

TEST(LazyImageTest, MissingAndBrokenImagesShowAStandIn) {
    TestDisplay display(64, 64);
    display.Put("Images/broken.png", "\x89PNG and then nothing");
    for (const char* name : {"Images/broken.png", "Images/nowhere.png"}) {
        LazyImage* image = GetLazyImage(name);
        int width, height;
        GetLazyImageSize(image, width, height);
        EXPECT_EQ(width * 100 + height, 3232);
        for (int i = 0; i < 3; i++) {
            ASSERT_TRUE(AcquireLazyImage(image));
            EXPECT_TRUE(AcquireLazyImage(image)->standIn);
            // The reset drops the bitmap, so each of the three rounds acquires it afresh, yet the
            // log may name the image once only.
            ReleaseGraphicsForDeviceReset();
        }
        std::ostringstream log;
        log << std::ifstream(display.User() + "Fatal.txt").rdbuf();
        size_t first = log.str().find(name);
        EXPECT_NE(first, std::string::npos);
        EXPECT_EQ(log.str().find(name, first + 1), std::string::npos) << "said once";
    }
}

TEST(LazyImageTest, ComesBackAfterEvictionAndANewDisplay) {
    TestDisplay display(64, 64);
    constexpr int Count = 12, Side = 128;
    std::vector<LazyImage*> images;
    for (int i = 0; i < Count; i++) {
        std::string name = "Images/" + std::to_string(i) + ".png";
        display.PutPicture(name, Plain(Side, Side, uint8_t(i * 20), 100, 7));
        images.push_back(GetLazyImage(name));
    }
    EXPECT_EQ(GetLazyImage("images\\0.PNG"), images[0]) << "names are the same without regard to case";
    LazyImage* painted = GetLazyImage("#abstract#32#16#generated");
    PaintLazyImage(painted, Plain(32, 16, 1, 2, 250));

    int64_t before = VideoMemoryBudget, base = VideoMemoryUsed;
    // Each image takes 128 x 128 x 4 = 65536 bytes, so four fit and twelve do not: a round must
    // evict some and read them again from their files.
    VideoMemoryBudget = base + 4 * Side * Side * 4;
    for (int round = 0; round < 6; round++) {
        for (int i = 0; i < Count; i++) {
            EXPECT_EQ(DrawnColor(images[size_t(i)]), (std::array<int, 3>{i * 20, 100, 7}));
            RunGpuQueue();
            // Room for one more image is allowed, as the new one may arrive before an old one
            // goes.
            EXPECT_LE(VideoMemoryUsed, VideoMemoryBudget + Side * Side * 4);
        }
        EXPECT_EQ(DrawnColor(painted), (std::array<int, 3>{1, 2, 250})) << "what was painted stays";
        // Waiting triangles must not outlive their image.
        AtlasSprite sprite{images[0]};
        BatchSpriteSized(&sprite, 0, 0, 10, 10);
        // The rectangle queued above is still waiting here. Odd rounds replace the display, with
        // widths 65, 67 and 69, while even ones only release its graphics.
        if (round % 2) {
            ASSERT_TRUE(CreateDisplay(64 + round, 64, true));
        } else {
            ReleaseGraphicsForDeviceReset();
        }
    }
    VideoMemoryBudget = before;
    EvictAllLazyImages();
    EXPECT_LE(VideoMemoryUsed, base);
}

TEST(LazyImageTest, MapContrastReloadsMarkedImages) {
    TestDisplay display(64, 64);
    display.PutPicture("Images/map.png", Plain(8, 8, 60, 128, 200));
    LazyImage* image = GetLazyImage("Images/map.png");
    image->usesMapContrast = true;
    EXPECT_EQ(DrawnColor(image)[0], 60);
    MapContrast = 80;
    EXPECT_LT(DrawnColor(image)[0], 30);
    MapContrast = 0;
    // Exactly 60 comes back, so contrast is worked out from the picture's own pixels and not from
    // the darkened ones.
    EXPECT_EQ(DrawnColor(image)[0], 60);
}

TEST(LazyImageTest, WorkersDecodeAhead) {
    TestDisplay display(64, 64);
    std::vector<std::string> names;
    for (int i = 0; i < 20; i++) {
        names.push_back("Images/ahead" + std::to_string(i) + ".png");
        display.PutPicture(names.back(), Plain(16, 16, uint8_t(i), 0, 0));
    }
    PrepareLazyImages(names.data(), int(names.size()));
    // Rests for 60 seconds at most, 6000 times 0.01, and waits only for the last name; another
    // that is not ready has to load when drawn below. The queue is run here so that the workers'
    // pictures can arrive.
    for (int i = 0; i < 6000 && !GetLazyImage(names.back())->loaded; i++) {
        RunGpuQueue();
        al_rest(0.01);
    }
    for (size_t i = 0; i < names.size(); i++) EXPECT_EQ(DrawnColor(GetLazyImage(names[i]))[0], int(i));
}
}  // namespace
