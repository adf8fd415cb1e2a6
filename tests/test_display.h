#pragma once

#include <filesystem>
#include <string>

#include <allegro5/allegro.h>
#include <allegro5/allegro_font.h>
#include <allegro5/allegro_image.h>
#include <allegro5/allegro_primitives.h>
#include <allegro5/allegro_ttf.h>
#include <gtest/gtest.h>

#include "core/folders.h"
#include "graph/bitmap.h"
#include "graph/display.h"
#include "graph/pixels.h"

// A display of its own for one test, with the game's data and an empty user folder.
class TestDisplay {
  public:
    explicit TestDisplay(int width = 1280, int height = 720) {
        static const bool ready = al_init() && al_init_image_addon() && al_init_font_addon() && al_init_ttf_addon() &&
                                  al_init_primitives_addon();
        EXPECT_TRUE(ready);
        std::string pattern = testing::TempDir() + "displayXXXXXX";
        userFolder = mkdtemp(pattern.data());
        SetUserFolder(userFolder);
        SetDataFolder(DATA_FOLDER);
        EXPECT_TRUE(CreateDisplay(width, height, true));
        al_clear_to_color(al_map_rgb(0, 0, 0));
    }
    ~TestDisplay() {
        DestroyDisplay();
        SetUserFolder("");
        SetDataFolder("");
        std::filesystem::remove_all(userFolder);
    }
    TestDisplay(const TestDisplay&) = delete;

    // What the display shows now.
    static Pixels Screen() { return ReadBitmapPixels(al_get_backbuffer(GetDisplay())); }

  private:
    std::string userFolder;
};
