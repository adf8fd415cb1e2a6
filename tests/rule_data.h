#pragma once

#include <map>

#include <allegro5/allegro.h>
#include <allegro5/allegro_font.h>
#include <allegro5/allegro_ttf.h>
#include <gtest/gtest.h>

#include "build_folders.h"
#include "core/failure.h"
#include "core/files/data_checksums.h"
#include "core/files/mods.h"
#include "core_folders.h"
#include "rules/technologies/registry.h"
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

    using ModFiles = std::map<std::string, std::string>;  // texts by name

    void Mod(const ModFiles& files) {
        std::filesystem::remove_all(m_folders.User() + "MODS");
        for (const auto& [name, text] : files) m_folders.Put(m_folders.User() + "MODS/Test/" + name, text);
        RescanMods();
    }
    // The mod's only file; it takes in the game's own first.
    void Mod(const std::string& file, const std::string& text) { Mod(Addition(file, text)); }
    static ModFiles Addition(const std::string& file, const std::string& text) {
        return {{"info.txt", "MOD \"Test\"\n"}, {file, "USE PREVIOUS \"" + file + "\"\n" + text}};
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
