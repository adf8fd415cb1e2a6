#pragma once

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>

#include <allegro5/allegro.h>
#include <allegro5/allegro_font.h>
#include <allegro5/allegro_image.h>
#include <allegro5/allegro_primitives.h>
#include <allegro5/allegro_ttf.h>
#include <gtest/gtest.h>

#include "build_folders.h"
#include "core/files/folders.h"
#include "core/threads/parallel.h"
#include "graph/bitmap.h"
#include "graph/display.h"
#include "graph/lazy_image.h"
#include "graph/pixels.h"

#ifdef __SANITIZE_ADDRESS__
// Keeps the graphics driver loaded, so that the list of known leaks can name it.
extern "C" __attribute__((weak)) int dlclose(void*) noexcept { return 0; }
#endif

// A display of its own for one test, with the game's data and an empty user folder.
class TestDisplay {
  public:
    explicit TestDisplay(int width = 1280, int height = 720) {
        static const bool ready = al_init() && al_init_image_addon() && al_init_font_addon() && al_init_ttf_addon() &&
                                  al_init_primitives_addon();
        EXPECT_TRUE(ready);
        std::string pattern = testing::TempDir() + "displayXXXXXX";
        m_user = std::string(mkdtemp(pattern.data())) + "/";
        SetUserFolder(m_user);
        SetDataFolder(BuiltDataFolder);
        EvictAllLazyImages();
        EXPECT_TRUE(CreateDisplay(width, height, true));
        al_clear_to_color(al_map_rgb(0, 0, 0));
    }
    ~TestDisplay() {
        WaitTaskGroup();
        DestroyDisplay();
        SetUserFolder("");
        SetDataFolder("");
        std::filesystem::remove_all(m_user);
    }
    TestDisplay(const TestDisplay&) = delete;

    // Puts a file where the game finds it.
    void Put(const std::string& name, const std::string& contents) const {
        std::filesystem::create_directories(std::filesystem::path(m_user + name).parent_path());
        std::ofstream(m_user + name, std::ios::binary) << contents;
    }
    void PutPicture(const std::string& name, const Pixels& pixels) const {
        std::vector<uint8_t> png = EncodePng(pixels);
        Put(name, std::string(png.begin(), png.end()));
    }
    const std::string& User() const { return m_user; }

    // Frames that nobody looks at are quick when they paint a single pixel.
    template <class Frames>
    static void Unseen(Frames&& frames) {
        al_set_clipping_rectangle(0, 0, 1, 1);
        frames();
        al_reset_clipping_rectangle();
    }

    // What the display shows now. With the environment's PICTURES a folder, it is kept there under the name.
    static Pixels Screen(const char* name = nullptr) {
        Pixels screen = ReadBitmapPixels(al_get_backbuffer(GetDisplay()));
        if (const char* folder = getenv("PICTURES"); folder && name) {
            std::vector<uint8_t> png = EncodePng(screen);
            std::ofstream(std::string(folder) + "/" + name + ".png", std::ios::binary)
                .write(reinterpret_cast<const char*>(png.data()), std::streamsize(png.size()));
        }
        return screen;
    }

  private:
    std::string m_user;
};
