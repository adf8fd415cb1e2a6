#pragma once

#include <allegro5/allegro.h>
#include <allegro5/allegro_font.h>
#include <allegro5/allegro_ttf.h>
#include <gtest/gtest.h>

#include "build_folders.h"
#include "core/failure.h"
#include "core/files/data_checksums.h"
#include "core/files/mods.h"
#include "core_folders.h"
#include "rules/technologies/technology.h"
#include "rules/units/unit_type.h"

// The game's own rules, perhaps changed by a mod.
class RuleData {
  public:
    RuleData() {
        // The load measures names in the game's fonts.
        static const bool ready = al_init() && al_init_font_addon() && al_init_ttf_addon();
        EXPECT_TRUE(ready);
        SetDataFolder(BuiltDataFolder);
    }
    ~RuleData() {
        Free();
        FreeMods();
    }

    // The mod's only file; it takes in the game's own first.
    void Mod(const std::string& file, const std::string& text) {
        std::filesystem::remove_all(m_folders.User() + "MODS");
        const std::string folder = m_folders.User() + "MODS/Test/";
        m_folders.Put(folder + "info.txt", "MOD \"Test\"\n");
        m_folders.Put(folder + file, "USE PREVIOUS \"" + file + "\"\n" + text);
        RescanMods();
    }
    void DropMod() {
        std::filesystem::remove_all(m_folders.User() + "MODS");
        RescanMods();
    }

    // The error that ended the load, empty when there was none.
    std::string Load() {
        Free();
        try {
            GuardedLoad guard;
            LoadTechnologies();
            LoadUnitTypes();
        } catch (const DataError& error) {
            return error.what();
        }
        return {};
    }
    // Of the log.
    std::string Warnings() const {
        std::istringstream log(m_folders.Log());
        std::string warnings;
        for (std::string line; std::getline(log, line);)
            if (line.find("WARNING") != line.npos) warnings += line + "\n";
        return warnings;
    }

  private:
    static void Free() {
        FreeUnitTypes();
        FreeTechnologies();
    }
    TestFolders m_folders;
};
