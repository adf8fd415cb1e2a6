#pragma once

#include "core/failure.h"
#include "core/files/data_checksums.h"
#include "core/text/parser.h"
#include "core/threads/world_slot.h"
#include "core_folders.h"
#include "rules/missiles/missile_type.h"
#include "rules/radars/radar_type.h"
#include "rules/technologies/registry.h"
#include "rules/technologies/research.h"
#include "rules/units/unit_type.h"
#include "state/player.h"
#include "state/world_state.h"

// Technologies and radars from texts of the test's own. Errors of a load are thrown.
class RuleFixture : public testing::Test {
  protected:
    RuleFixture() {
        GlobalSpeedModifier = GlobalMissileSpeedModifier = 1;
        GlobalAircraftLaunchDelayModifier = GlobalMissileLaunchDelayModifier = 1;
    }
    ~RuleFixture() override {
        SetThreadWorldState(nullptr);
        FreeUnitTypeSlots();
        FreeMissileTypes();
        FreeRadarTypes();
        FreeTechnologies();
        PlayerCount = 0;
    }

    void LoadTech(const std::string& text) {
        TestFolders::Put(folders.Data() + "tech.txt", text);
        TestFolders::Put(folders.Data() + "Tech_faction.txt", "Name \"Special\" Description \"Special\" Points 100");
        LoadTechnologies();
    }
    void LoadRadars(const std::string& text) {
        Parser reader = Parser::FromText(text, "Radars.txt");
        LoadRadarTypes(reader);
    }
    static Technology& Tech(const char* name) { return *FindTechnologyByName(name, true); }
    // The text of a technology that costs so many points.
    static std::string TechText(const std::string& name, int points, const std::string& more = "") {
        return "[TECHNOLOGY] \"" + name + "\" Name \"" + name + "\" Description \"-\" Points " +
               std::to_string(points * 100) + " " + more + "\n";
    }
    // What the load says, or nothing when it succeeds.
    template <class Load>
    static std::string ErrorOf(Load&& load) {
        try {
            load();
            return "";
        } catch (const DataError& error) {
            return error.what();
        }
    }

    TestFolders folders;
    GuardedLoad guard;
};

// A world for the tests that ask what somebody has researched.
struct TestWorld {
    explicit TestWorld(bool isHead = false, int players = 3) {
        world.isHead = isHead;
        PlayerCount = players;
        SetThreadWorldState(&world);
    }
    ~TestWorld() { SetThreadWorldState(nullptr); }
    WorldState world;
};
