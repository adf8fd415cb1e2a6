/*
 * Checks how modifier clauses written as text change the numbers of units, radars, weapons and
 * loadouts once technologies are researched. Most tests take the same path: Read parses the
 * clauses into a new ModifierSet and recomputes the projected values, Research completes
 * technologies for a player in the thread's current world and recomputes that player, and a getter
 * is then compared with a number worked out by hand. Base values such as Range are set before the
 * recomputation that has to see them. The current world belongs to the thread, so a test that
 * changes worlds or starts threads must set it again.
 */
#include <atomic>
#include <thread>

#include "core/memory/deep_ptr.h"
#include "rules/level_rules.h"
#include "rules/missiles/missile_list.h"
#include "rules/modifiers/reader.h"
#include "rules/modifiers/references.h"
#include "rules/modifiers/values.h"
#include "rules/rule_fixture.h"
#include "rules/units/values.h"
#include "state/map/terrain_type_map.h"
#include "state/units/unit.h"
#include "units/hosting/stores.h"

using testing::HasSubstr;

// A unit type whose modifiers are read from a text, with the technologies A, B and C.
class Modifiers : public RuleFixture {
  protected:
    Modifiers() : type(NewTypeWithTechnologies()) {}

    // ComputeTechnologyDisabledMasks needs the technologies, so it follows LoadTech.
    UnitType& NewTypeWithTechnologies() {
        LoadTech(TechText("A", 1) + TechText("B", 1) + TechText("C", 1));
        ComputeTechnologyDisabledMasks();
        UnitType& made = NewUnitType("Tested");
        ListUnitType(made);
        return made;
    }
    // Reads lines like those of a definition.
    void Read(UnitType& target, const std::string& text) {
        // Can be called again and again on one type: each call puts a new ModifierSet in place of
        // the last, so clauses of an earlier case, or half a set left by a refused one, don't add
        // up. Words that neither clause parser takes end in FatalError, so a clause that stops too
        // early can't pass unnoticed.
        Parser reader = Parser::FromText(text, "Test.txt");
        RegisterProjectedPropertyNames(reader);
        target.ModifierSet = MakeDeep<ModifierSet>();
        while (!reader.AtEnd()) {
            if (reader.MatchKeyword("ImprovedBy"))
                ImprovedBy(*target.ModifierSet, reader, 0, &target);
            else if (reader.MatchKeyword("AffectedBy"))
                AddAffected(*target.ModifierSet, reader);
            else
                FatalError("Left over: %s\n", std::string(reader.ReadWord()).c_str());
        }
        // The order matters: kinds are derived from the finished set, slots are then assigned, and
        // only then are the values computed, here for all players (-1).
        target.ModifierSet->ComputeEvaluationKinds();
        AssignProjectedTableSlots(target);
        RecomputeProjectedValues(-1);
    }
    // Each of A, B and C costs 1 point, as TechText writes 100 for it, so a progress of 1
    // completes it. Without the recomputation the getters would go on giving the values from
    // before the research.
    void Research(int player, std::initializer_list<const char*> names) {
        for (const char* name : names) SetTechnologyProgress(Tech(name), player, 1);
        RecomputeProjectedValues(player);
    }

    // Declared before type because members are built in this order: the world must be current,
    // with its three players, when the technologies are loaded for type.
    TestWorld world;
    UnitType& type;
};

TEST_F(Modifiers, CalculateInTheOrderOfTheText) {
    Research(0, {"A", "B"});
    // A bare number multiplies: Range 3 gives 10 * 3 = 30. With Add Min 20 Max 5 Range 1 the sum
    // 11 ends at 20, so the lower bound wins over the upper one. Sub Max 3 Speed 4 gives 6, is cut
    // to 3 and then doubled to 6. Set Max and Set Min only limit what is there: 10 stays below 12
    // and is then raised to 11. In the Complex case the first branch that holds counts, so B adds
    // 2 and the default is not reached.
    struct {
        const char* lines;
        float range, speed;  // from 10 each; speeds are doubled for all units
    } cases[] = {
        {"ImprovedBy \"A\" { Range 3 Speed 3 }", 30, 60},
        {"ImprovedBy \"A\" { Set Range 5 Add Range 2 Set Speed 5 Add Speed 2 }", 7, 14},
        {"ImprovedBy \"A\" { Add Range 2 Set Range 5 }", 5, 20},
        {"ImprovedBy \"A\" { Add Min 20 Max 5 Range 1 Sub Max 3 Speed 4 }", 20, 6},
        {"ImprovedBy \"A\" { Multiply Min 12 Range 0.5 Multiply Max 30 Speed 4 }", 12, 60},
        {"ImprovedBy \"A\" { Set Max Range 12 Set Min Range 11 }", 11, 20},
        {"ImprovedBy \"A\" AND \"B\" Range 2 ImprovedBy \"A\" AND \"C\" Range 5", 20, 20},
        {"ImprovedBy \"A\" AND NOT \"B\" Range 2 ImprovedBy \"A\" Range 3 Unless \"B\"", 10, 20},
        {"ImprovedBy \"A\" Complex Range case \"C\" Add 1 case \"B\" Add 2 default Add 3", 12, 20},
        {"ImprovedBy \"C\" Range 9 ImprovedBy Unit \"A\" Range 4", 40, 20},
        {"ImprovedBy Unit \"A\" Add Range value ImprovedBy Unit \"B\" Range 4", 11.5f, 20},
        {"ImprovedBy \"A\" AND InRange \"Net\" Range 2 ImprovedBy \"A\" AND InRange Enemy \"Net\" Range 5", 20, 20},
    };
    MissileType& net = NewMissileType("Net");
    ListMissileType(net);
    // InRange is answered from a bit mask: index 3 means bit 8, which is set below among the
    // allies only. So InRange "Net" holds and doubles the range, while InRange Enemy "Net" does
    // not.
    net.CheckedIndex = 3;
    GlobalSpeedModifier = 2;
    type.Range = type.Speed = 10;
    // Unit "A" in a clause asks for this entry of the type, not for research. Its 1.5 is what the
    // word value stands for, which makes 10 + 1.5 = 11.5.
    type.Modifiers = {{&Tech("A"), 1.5f}};
    Unit unit;
    unit.Type = &type;
    unit.Owner = 0;
    unit.InRangeBitscaleAllies = 1 << net.CheckedIndex;
    for (const auto& c : cases) {
        Read(type, c.lines);
        // Read has just made a new set, so the name Net has to be tied to its type again for each
        // case.
        ResolveCheckedType(*type.ModifierSet, net.Name, &net);
        EXPECT_FLOAT_EQ(GetRangeForUnit(type, unit), c.range) << c.lines;
        EXPECT_FLOAT_EQ(GetSpeedForUnit(type, unit), c.speed) << c.lines;
        EXPECT_FLOAT_EQ(GetSpeed(type, 1), 20) << c.lines;  // who has researched nothing
    }
    // The factor is a global and outlives the test, so it is put back for whatever runs next in
    // the same process.
    GlobalSpeedModifier = 1;
}

TEST_F(Modifiers, AreWorkedOutAheadAsFarAsPossible) {
    struct {
        const char* lines;
        // The kind tells how early a value can be fixed. Technologies alone make it PerPlayer, and
        // terrain or AffectedBy alone Situational. When both occur in separate clauses the two
        // parts can be kept apart, but a single clause that mixes them needs the unit itself, as
        // do value and a case on an explosion.
        int kind;
    } cases[] = {
        {"ImprovedBy \"A\" Speed 2", NoModifiers},
        {"ImprovedBy Terrain \"Desert\" Range 2", Situational},
        {"ImprovedBy \"A\" Range 2 Unless \"B\"", PerPlayer},
        {"ImprovedBy \"A\" Range 2 AffectedBy \"B\" Range 0.5", PerPlayerAndSituational},
        {"ImprovedBy \"A\" AND Unit \"B\" Range 2", PerUnit},
        {"ImprovedBy \"A\" Range 2 Unless Terrain \"Desert\"", PerUnit},
        {"ImprovedBy Unit \"A\" Range value", PerUnit},
        {"ImprovedBy \"A\" Complex Range case Explosion \"x\" 2 default 1", PerUnit},
    };
    for (const auto& c : cases) {
        Read(type, c.lines);
        // Kinds are kept for each property, which is why the clause for Speed leaves Range at
        // NoModifiers.
        EXPECT_EQ(type.ModifierSet->kinds[RangeProperty], c.kind) << c.lines;
    }
}

TEST_F(Modifiers, LearnTheTerrainsOfTheMap) {
    Read(type, "ImprovedBy Terrain \"Desert\" AND Terrain \"ice\" Range 2 ImprovedBy Terrain \"Sea\" Power 2");
    TerrainTypeMap terrains;
    for (const char* name : {"Ice", "Desert"}) terrains.Types.emplace_back().Name = name;
    ResolveTerrainNames(*type.ModifierSet, terrains);
    // The first terrain of a clause sits in the modifier itself and the one after AND in its
    // conditions. Indices are stored one higher than the position in the map: Desert at 1 becomes
    // 2, and Ice at 0, found despite its small letter in the clause, becomes 1. That leaves 0 for
    // Sea, which this map lacks.
    const Modifier& range = type.ModifierSet->List(ImprovedByTerrain, RangeProperty)[0];
    EXPECT_EQ(range.terrainIndex, 2);
    EXPECT_EQ(range.conditions[0].terrainIndex, 1);
    EXPECT_EQ(type.ModifierSet->List(ImprovedByTerrain, PowerProperty)[0].terrainIndex, 0);
    EXPECT_TRUE(terrains.Types[1].Used);
}

TEST_F(Modifiers, EachWorldHasItsOwnValues) {
    type.Range = 10;
    Read(type, "ImprovedBy \"A\" Range 3");
    {
        TestWorld head(true);
        Research(1, {"A"});
        EXPECT_FLOAT_EQ(GetRange(type, 1), 30);
    }
    // The end of the inner world has left the thread with no world at all, so the outer one must
    // be set before anything is read.
    SetThreadWorldState(&world.world);
    EXPECT_FLOAT_EQ(GetRange(type, 1), 10);
    Research(0, {"A"});
    RecomputeProjectedValues(-1);  // also renews the head world
    // This head world has no research of its own. The 30 for player 0 therefore comes from the
    // values renewed above, and the 30 that player 1 had in the earlier head world is gone.
    TestWorld head(true);
    EXPECT_FLOAT_EQ(GetRange(type, 0), 30);
    EXPECT_FLOAT_EQ(GetRange(type, 1), 10);
}

// Threads that follow the reference world read on while the head world's values change, and their own.
TEST_F(Modifiers, AreReadWhileTheyChange) {
    type.Range = 10;
    Read(type, "ImprovedBy \"A\" Range 3");
    std::atomic<bool> stop = false;
    // The current world is set for each thread, so a new thread must choose one before it reads.
    // Player 0 has either no A or all of it, hence 10 and 30 are the only values a reader may
    // meet, at whatever moment it looks.
    auto read = [&] {
        SetThreadWorldState(&world.world);
        while (!stop) {
            float range = GetRange(type, 0);
            EXPECT_TRUE(range == 10 || range == 30) << range;
            IsTechnologyResearched(Tech("A"), 0);
        }
    };
    auto runAhead = [&] {
        // A plain WorldState is used because a TestWorld would write the global PlayerCount while
        // the other threads run. The thread lets go of it before it leaves the scope.
        WorldState head;
        head.isHead = true;
        SetThreadWorldSlot(SimulationWorldSlot);
        SetThreadWorldState(&head);
        while (!stop) Research(0, {"A", "B"});
        SetThreadWorldState(nullptr);
    };
    std::thread threads[] = {std::thread(read), std::thread(read), std::thread(runAhead)};
    for (int i = 0; i < 200; i++) Research(0, {"A"});
    // Must come before the joins, since all three loops run until they see it.
    stop = true;
    for (std::thread& thread : threads) thread.join();
}

// A stealth aircraft is seen less far until the observer has found an answer.
TEST_F(Modifiers, OpponentsCount) {
    LoadRadars(
        "[RADAR] \"R\" Range 100 MaxHeight 20 CanDetect Airborne ImprovedBy \"C\" Range 2\n"
        "AffectedBy Unit \"A\" AND NOT self \"B\" Range 0.2");
    RadarType& radar = *FindRadarTypeByName("R", true);
    // The radar comes from LoadRadars and not through Read, so its kinds are computed here.
    radar.Modifiers->ComputeEvaluationKinds();
    UnitType& plane = NewUnitType("Plane");
    plane.UnitClass = AirborneClass;
    plane.Modifiers = {{&Tech("A"), 1}};
    Unit observer, target;
    observer.Type = &type;
    observer.Owner = 0;
    target.Type = &plane;
    target.Owner = 1;
    Research(0, {"C"});
    // C makes 100 * 2 = 200, and A on the plane cuts that to 200 * 0.2 = 40. B in the hands of
    // player 1 changes nothing, because self means the observer; once player 0 has B the range is
    // 200 again.
    struct {
        int player;
        const char* researches;
        float range;
    } steps[] = {{2, "A", 200}, {1, "A", 40}, {1, "B", 40}, {0, "B", 200}};
    for (const auto& step : steps) {
        Research(step.player, {step.researches});
        // After the first step 40 is expected already: the plane carries A in its own Modifiers,
        // whoever has researched it.
        EXPECT_FLOAT_EQ(GetProjectedValue(radar, RangeProperty, &type, 0, &plane, 1),
                        step.player == 2 ? 40 : step.range);
        // With no target given, the AffectedBy clause has nothing to apply to.
        EXPECT_FLOAT_EQ(GetProjectedValue(radar, RangeProperty, &type, 0), 200);
    }
    // One above MaxHeight. A target that can't be detected gives -1, not 0.
    target.Position.height = 21;
    EXPECT_FLOAT_EQ(GetProjectedValue(radar, RangeProperty, &type, 0, &target), -1);
    target.Type = &type;
    EXPECT_FLOAT_EQ(GetProjectedValue(radar, RangeProperty, &type, 0, &target), -1);
}

TEST_F(Modifiers, OfAWeaponLeaveTheUnitAlone) {
    MissileType& gun = NewMissileType("Gun");
    ListMissileType(gun);
    type.AttackDelay = 1;
    Read(type,
         "ImprovedBy \"A\" { Modify Weapon \"Gun\" Add Launch 1 Modify Weapon \"Gun\" Add Time 10\n"
         "Modify Weapon \"Gun\" Time 2 }");
    Research(0, {"A"});
    MissileLoadEntry entry(&gun, 5);
    EXPECT_EQ(GetLaunchCountForTypes(entry, &type, 0, nullptr, -1), 2);
    // Added times are scaled by 0.005, so Add Time 10 makes 1.05 of 1, and Time 2 then doubles it
    // to 2.1. The clauses name the weapon, so the attack delay of the type itself stays at 1.
    EXPECT_FLOAT_EQ(GetLaunchTimeForTypes(entry, &type, 0, nullptr, -1), (1 + 10 * 0.005f) * 2);
    EXPECT_EQ(GetLaunchCountForTypes(entry, &type, 1, nullptr, -1), 1);
    EXPECT_FLOAT_EQ(GetAttackDelay(type, 0), 1);
}

TEST_F(Modifiers, BehindALoadoutBelongToIt) {
    ListMissileType(NewMissileType("Gun"));
    Parser reader =
        Parser::FromText(R"(Weapon "Gun" 4 ImprovedBy "A" Weapon "Gun" 8 ImprovedBy "B" Config)", "Test.txt");
    // The loadout takes the clauses that follow its weapons and stops at Config, which is left for
    // the caller to match.
    WeaponConfig config("default", reader, nullptr);
    EXPECT_TRUE(reader.MatchKeyword("Config"));
    auto rounds = [&] {
        const MissileList& weapons = GetMissilesForPlayer(config, 0);
        return weapons.empty() ? 0 : weapons[0].Count;
    };
    EXPECT_EQ(rounds(), 4);
    Research(0, {"A"});
    EXPECT_EQ(rounds(), 8);
    // The clause for B lists no weapon, so it replaces the load with an empty one, and as the
    // later clause it wins over A.
    Research(0, {"B"});
    EXPECT_EQ(rounds(), 0);
}

TEST_F(Modifiers, BadClausesAreRefused) {
    std::string many = "ImprovedBy \"A\"";
    for (int i = 0; i < 33; i++) many += " AND \"B\"";
    const std::pair<std::string, const char*> cases[] = {
        {"ImprovedBy \"X\" Range 2", "Technology not found X"},
        {"ImprovedBy \"A\" Colour 2", "Unknown parameter in ImprovedBy"},
        {"AffectedBy \"A\" Add Max 3 Min 1 Range 2", "Unknown parameter in AddAffected"},
        {"ImprovedBy \"A\" Range value", "VALUE keyword"},
        {"ImprovedBy \"A\" Delete Range", "\"Delete\" operation"},
        {"ImprovedBy \"A\" Complex Range case \"B\" Delete 1", "\"Delete\" operation"},
        {"ImprovedBy Unit \"A\" Radar \"R\"", "only valid for simple ImprovedBy"},
        {"ImprovedBy \"A\" { Range 2", "Unknown parameter"},
        {many + " Range 2", "Too many ANDs"},
    };
    // FatalError arrives as an exception here, thanks to the guard of the fixture, and ErrorOf
    // turns it into text. An accepted clause would give an empty string and fail the match.
    for (const auto& [text, error] : cases) EXPECT_THAT(ErrorOf([&] { Read(type, text); }), HasSubstr(error)) << text;
}

TEST_F(Modifiers, MissileListsMoveAndCompare) {
    MissileType &a = NewMissileType("a"), &b = NewMissileType("b");
    MissileList five{{&a, 5}}, three{{&a, 3}, {&b, 0}}, more, less;
    // The third list receives what the first has beyond the second, 5 - 3 = 2 of a, and the fourth
    // the reverse. An entry with a count of 0, like that of b, is no difference.
    DiffMissileLists(five, three, more, less);
    ASSERT_EQ(more.size(), 1u);
    EXPECT_EQ(more[0].Count, 2);
    EXPECT_TRUE(less.empty());
    EXPECT_TRUE(MissileListCovers(five, three));
    EXPECT_FALSE(MissileListsEqual(five, three));
    // Entries with different times are no longer the same load, so nothing cancels out: all 5 are
    // in one list and all 3 in the other.
    three[0].Time = 2;
    DiffMissileLists(five, three, more, less);
    EXPECT_EQ(more[0].Count + less[0].Count, 8);

    EXPECT_EQ(RemoveMissilesFromList(five, &a, 3), 3);
    // The result is what was really taken: of the 5 only 2 are left. An entry that reaches 0
    // disappears from the list.
    EXPECT_EQ(RemoveMissilesFromList(five, &a, 3), 2);
    EXPECT_TRUE(five.empty());

    // What a unit lacks comes from those that carry it, then from the stockpile.
    a.ProductionCost = 1;
    Unit ship, plane;
    plane.Type = ship.Type = &type;
    plane.Host = &ship;
    ship.power = 1;
    plane.OnMap = false;
    plane.StoredMissiles = {{&a, 1}};
    ship.StoredMissiles = {{&a, 2}};
    MissileList stock{{&a, 4}}, request{{&a, 6}, {&b, 9}}, result;
    // The 6 of a come as 1 from the plane, 2 from its host and 3 from the stock, which keeps 1. No
    // list holds b, which was given no cost, and yet all 9 are granted.
    EXPECT_TRUE(ConsumeMissilesFromHosts(result, request, &plane, &stock, 0));
    EXPECT_EQ(result[0].Count, 6);
    EXPECT_EQ(result[1].Count, 9);
    EXPECT_EQ(stock[0].Count, 1);
    request = {{&a, 2}};
    // Two are wanted and one is left, so the request fails.
    EXPECT_FALSE(ConsumeMissilesFromHosts(result, request, &plane, &stock, 0));
    // And goes back as far as there is room.
    type.CanStoreMissiles = {{&a, 3}};
    request = {{&a, 99}};
    TransferMissilesToStorage(result, request, &plane, &stock, false, 0);
    EXPECT_EQ(plane.StoredMissiles[0].Count, 3 + 1);  // out of reach of the stockpile the last one stays
    EXPECT_EQ(ship.StoredMissiles[0].Count, 3);
}

TEST_F(Modifiers, LevelsGrowAsFarAsResearchAllows) {
    TestFolders::Put(folders.Data() + "TechLevels.txt",
                     "MinLevel 0 MaxLevel 3 NumLevels 4 AutoGrowth 0.5 Level \"A\" 1 Level \"B\" 2 Level \"C\" 3\n"
                     "tech \"A\" Cap 1 tech \"B\" Cap 2 tech \"C\" Add 1.25 tech \"A\" GrowthMult 2");
    LoadProductionRules();
    float level = 0;
    Grow(TechLevelRules, 1, 0, level);
    // Without research the cap is 0, whatever the growth.
    EXPECT_FLOAT_EQ(level, 0);
    Research(0, {"A"});
    // A doubles the growth of 0.5 to 1, so half a unit of time brings 0.5, still under the cap of
    // 1.
    Grow(TechLevelRules, 0.5f, 0, level);
    EXPECT_FLOAT_EQ(level, 0.5f);
    Research(0, {"B", "C"});
    for (int i = 0; i < 9; i++) Grow(TechLevelRules, 1, 0, level);
    // B raises the cap to 2 and C adds 1.25. Nine steps are more than enough to reach 3.25, which
    // lies above the MaxLevel of 3.
    EXPECT_FLOAT_EQ(level, 3.25f);
    EXPECT_EQ(GetLevelIndex(TechLevelRules, level, 0), 2);  // the last that has a name
    EXPECT_EQ(GetLevelIndex(TechLevelRules, level, 1), 0);
    EXPECT_FLOAT_EQ(ProductionEfficiencyRules.MaxLevel, 1);
}
