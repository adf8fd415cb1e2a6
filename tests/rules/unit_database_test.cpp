/*
 * Loads the game's rule files through RuleData, often with a mod's text laid over one of them, and
 * checks the global type tables, checksums and messages that result. Load returns the error text,
 * which is empty on success, while Warnings holds what was logged without ending the load. The
 * database tests mostly compare whole snapshots, the checksums and AllValues, from before and
 * after a load, and so also catch side effects. The tests of single files write small definitions
 * and look up the finished types by name afterwards, so a mod has to be set before the Load that
 * should see it.
 */
#include <algorithm>
#include <cmath>
#include <map>

#include "core/geometry/vector_math.h"
#include "rule_data.h"
#include "rules/explosions/explosion_type.h"
#include "rules/missiles/targeting.h"
#include "rules/missiles/values.h"
#include "rules/technologies/registry.h"
#include "rules/units/hosting.h"
#include "rules/units/values.h"

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// Every base value of every type.
static std::map<std::string, float> AllValues() {
    // A key is the type's name, a blank and the number of the property, such as "Tank 3". Radars
    // get a prefix, so that one named like a unit or missile doesn't overwrite its entry.
    std::map<std::string, float> values;
    for (int property = 0; property < NumericPropertyCount; property++) {
        const std::string suffix = " " + std::to_string(property);
        for (const UnitType* type : UnitTypes()) values[type->Name + suffix] = GetBaseValue(*type, property);
        for (const MissileType* type : MissileTypes()) values[type->Name + suffix] = GetBaseValue(*type, property);
        for (const RadarType* type : RadarTypes())
            values["radar " + type->name + suffix] = GetBaseValue(*type, property);
    }
    return values;
}

TEST(UnitDatabase, StarterRulesLoadWithoutAWarningAndAlwaysGiveTheSameChecksums) {
    RuleData data;
    ASSERT_EQ(data.Load(), "");
    EXPECT_EQ(data.Warnings(), "");
    // Floors rather than exact counts, so that new types don't break the test but a file that was
    // hardly read does.
    EXPECT_GE(UnitTypes().size(), 30u);
    EXPECT_GE(MissileTypes().size(), 25u);
    // Copies, taken before the second Load fills the same globals again.
    const DataChecksums first = LoadedChecksums;
    const std::map<std::string, float> values = AllValues();
    for (int kind = UnitTypeChecksum; kind < DataChecksumCount; kind++) EXPECT_NE(first[kind], 0u) << kind;

    // Loading twice in one process shows whether anything left over from the first load gets into
    // the second.
    ASSERT_EQ(data.Load(), "");
    EXPECT_EQ(LoadedChecksums, first);
    EXPECT_EQ(AllValues(), values);
}

TEST(UnitDatabase, AModThatChangesOneNumberChangesExactlyThat) {
    RuleData data;
    ASSERT_EQ(data.Load(), "");
    const DataChecksums before = LoadedChecksums;
    std::map<std::string, float> expected = AllValues();

    data.Mod("Units/Units.txt", "[UNIT] \"Tank\" MODIFY Power 21\n");
    ASSERT_EQ(data.Load(), "");
    // Only this entry of the old snapshot is changed, so comparing the whole maps fails if the mod
    // touched any other value of any type.
    expected["Tank " + std::to_string(PowerProperty)] = 21;
    EXPECT_EQ(AllValues(), expected);
    // Both sides are truth values: a checksum must have stayed the same exactly when it isn't the
    // one for unit types.
    for (int kind = UnitTypeChecksum; kind < DataChecksumCount; kind++)
        EXPECT_EQ(LoadedChecksums[kind] == before[kind], kind != UnitTypeChecksum) << kind;
}

TEST(UnitDatabase, WhatImprovementsAddCountsForTheChecksum) {
    RuleData data;
    // A set keeps equal checksums only once. If the factor weren't counted, 1.5 and 1.6 would
    // leave one entry instead of two.
    std::set<uint32_t> checksums;
    for (const std::string factor : {"1.5", "1.6"}) {
        data.Mod("Units/Units.txt",
                 "[UNIT] \"Tank\" MODIFY ImprovedBy \"L_Logistics\" Multiply Power " + factor + "\n");
        ASSERT_EQ(data.Load(), "");
        checksums.insert(LoadedChecksums[UnitTypeChecksum]);
    }
    EXPECT_EQ(checksums.size(), 2u);
}

TEST(UnitDatabase, ASwitchThatIsDeletedIsAsIfItHadNeverBeenSet) {
    RuleData data;
    ASSERT_EQ(data.Load(), "");
    const DataChecksums before = LoadedChecksums;
    // Each switch is set and deleted at once, as in "Slave delete Slave". What the truck had from
    // the start is lost that way too and has to be set again at the end, or the checksum would
    // differ.
    std::string text = "[UNIT] \"RadarTruck\" MODIFY\n";
    for (const char* name :
         {"AttackerInPlanner", "NoAutoDeploy", "AttackIfDestroyed", "CanPatrolPoint", "CanHangInTheAir",
          "HiddenFromAllies", "CanAccessGlobalStorage", "NoAutoAttack", "NoAutoAttackSub", "Slave"})
        text += std::string(name) + " delete " + name + "\n";
    text += "CanAccessGlobalStorage TargetInPlanner 1\n";  // what it had before
    data.Mod("Units/Units.txt", text);
    ASSERT_EQ(data.Load(), "");
    EXPECT_EQ(LoadedChecksums, before);
}

TEST(UnitDatabase, ErrorsNameThePlaceAndTheMendedFilesLoad) {
    // What a missile needs before the load gets as far as the mistake meant. Without the
    // explosion, for example, the error would be that none is assigned, which is a case of its own
    // below.
    const std::string weapon =
        "Tech \"M_TankGun\" Explosion \"small_arms\" Icon \"Units/Images/Missiles/TankGun.png\" ";
    // Every text defines something called "X", because the loop looks for " X: " in the message.
    // The error is only a part of what Load returns. In the case of the warheads, real and fake
    // ones count together: 12 and 9 make 21.
    const struct {
        const char* file;
        std::string text, error;
    } cases[] = {
        {"Units/Units.txt", "[UNIT] \"X\"\nPower 1\n[END]", "no Movie file"},
        {"Units/Units.txt", "[UNIT] \"X\" COPY \"Nothing\"\n", "Unit Type not found Nothing"},
        {"Units/Units.txt", "[UNIT] \"X\" COPY \"Tank\"\nHighState \"Later\"\n", "referenced but not defined: Later"},
        {"Units/Units.txt", "[UNIT] \"X\" COPY \"Tank\"\nCanHostAircraft \"Fighter\" 1\n", "airway index"},
        {"Units/Units.txt", "[UNIT] \"X\" COPY \"Tank\"\ndelete Everything\n", "Delete can be followed only by"},
        {"Units/Units.txt", "[UNIT] \"X\" COPY \"Fighter\"\nOccupationRadius 5\n", "Flying units"},
        {"Units/Units.txt", "[UNIT] \"X\" COPY \"Tank\"\nWeapon \"TankGun\" 1\n", "Double default weapon config"},
        {"Units/Units.txt", "[UNIT] \"X\" COPY \"Tank\"\nTech \"Nothing\"\n", "Technology not found Nothing"},
        {"Units/Missiles.txt", "[MISSILE] \"X\"\nTech \"M_TankGun\"\n", "No explosion type assigned for X"},
        {"Units/Missiles.txt", "[MISSILE] \"X\"\nExplosion \"Nothing\"\n", "Explosion type not found"},
        {"Units/Missiles.txt", "[MISSILE] \"X\"\n" + weapon + "Heads 12 \"TankGun\" FakeHeads 9 \"TankGun\"\n",
         "Too many warheads"},
        {"Units/Missiles.txt", "[MISSILE] \"X\"\n" + weapon + "TurnSpeed 0.01\n", "Turn speed too slow"},
        {"Units/Missiles.txt", "[MISSILE] \"X\"\n" + weapon + "CanBeUsedAgainst \"Nobody\"\n", "not found Nobody"},
        {"Units/Missiles.txt", "[TYPE] \"X\"\nType \"Shell\"\n", "Missile type not found: Shell"},
        {"Units/explosion.txt", "[EXPLOSION] \"X\"\nType Loud\n", "Unknown explosion type"},
        {"Units/explosion.txt", "[EXPLOSION] \"X\"\nVariant 7\n", "Unknown variant 7"},
    };
    RuleData data;
    ASSERT_EQ(data.Load(), "");
    // Taken from a load without a mod, to compare with after all the failed ones.
    const DataChecksums before = LoadedChecksums;
    for (const auto& bad : cases) {
        data.Mod(bad.file, bad.text);
        // The mod's first line takes in the game's file, so the definition begins in the second.
        EXPECT_THAT(data.Load(), AllOf(HasSubstr("(" + NameWithMod(bad.file, "Test") + ", "), HasSubstr(" X: "),
                                       HasSubstr(bad.error)))
            << bad.text;
    }
    // After so many loads that broke off halfway, the plain files must load to the same checksums,
    // so a failed load may leave nothing behind.
    data.DropMod();
    EXPECT_EQ(data.Load(), "");
    EXPECT_EQ(LoadedChecksums, before);
}

TEST(UnitDatabase, TypesThatLeadBackToThemselvesEndTheLoad) {
    RuleData data;
    // No ring yet: a count this large is refused for its range alone.
    data.Mod("Units/Units.txt", "[UNIT] \"Tank\" MODIFY Airway CanHostAircraft \"Fighter\" 1000000\n");
    EXPECT_THAT(data.Load(), HasSubstr("1000000 is out of range"));
    // The mod adds only one direction, from the fighter to the carrier. The other comes from the
    // game's own file, and the error names both.
    data.Mod("Units/Units.txt", "[UNIT] \"Fighter\" MODIFY Airway CanHostAircraft \"Carrier\" 1\n");
    EXPECT_THAT(data.Load(), AllOf(HasSubstr("Fighter"), HasSubstr("Carrier")));
    // Forms can make a ring as well as hosting can: each of the two is the high state of the
    // other.
    data.Mod("Units/Units.txt",
             "[UNIT] \"Tank\" MODIFY HighState \"Infantry\" [UNIT] \"Infantry\" MODIFY HighState \"Tank\"\n");
    EXPECT_THAT(data.Load(), AllOf(HasSubstr("Tank"), HasSubstr("Infantry")));
    // Takes the ring of units away, so that only the missiles are left to complain about.
    data.DropMod();
    // The shortest ring, a missile among its own warheads.
    data.Mod("Units/Missiles.txt", "[MISSILE] \"TacticalMissile\" MODIFY Heads 3 \"TacticalMissile\"\n");
    EXPECT_THAT(data.Load(), AllOf(HasSubstr("mod \"Test\""), HasSubstr("TacticalMissile carries TacticalMissile")));
    // A ring over two missiles, closed by a fake warhead. Those count as carried just like real
    // ones.
    data.Mod("Units/Missiles.txt",
             "[MISSILE] \"TacticalMissile\" MODIFY Heads 3 \"CruiseMissile\" "
             "[MISSILE] \"CruiseMissile\" MODIFY FakeHeads 1 \"TacticalMissile\"\n");
    EXPECT_THAT(data.Load(), HasSubstr("TacticalMissile carries CruiseMissile"));
}

// Forty lines that each lead to the next two would take hours, at each start.
TEST(UnitDatabase, TooManyWithinEachOtherEndTheLoad) {
    // Builds 41 levels of two types each, and each type leads to both of the next level. Level 0
    // thus reaches level 40 by 2^40 ways, about a million million, though there are only 82 types.
    // No type leads back to itself, so a check for rings alone wouldn't stop this.
    std::string units, technologies;
    // Counts down, so that each name is defined before the lines that refer to it.
    for (int i = 40; i >= 0; i--)
        for (const std::string side : {"L", "R"}) {
            // The next name has only its closing quote here, as the opening one and the letter
            // come from the inner loop. For L0 this gives: Airway CanHostAircraft "L1" 1 Airway
            // CanHostAircraft "R1" 1.
            const std::string name = "\"" + side + std::to_string(i) + "\" ", next = std::to_string(i + 1) + "\" ";
            units += "\n[UNIT] " + name + "COPY \"Tank\"";
            technologies += "\n[TECHNOLOGY] " + name + "Name \"-\" Description \"-\" ";
            for (const std::string other : {" \"L", " \"R"}) {
                // The last level has nothing below it. Level 41 is never defined.
                if (i == 40) continue;
                units += " Airway CanHostAircraft" + other + next + "1";
                technologies += "Parent" + other + next;
            }
        }
    RuleData data;
    data.Mod("Units/Units.txt", units);
    EXPECT_THAT(data.Load(), HasSubstr("hosts more than"));
    data.Mod("tech.txt", technologies);
    EXPECT_THAT(data.Load(), HasSubstr("holds too many groups"));
}

TEST(UnitDatabase, AnUnknownWordEndsTheFileAndIsLoggedAndAMistypedNumberEndsTheLoad) {
    RuleData data;
    // The last character is the letter O, not a zero. The number must not be read as 16 with the
    // rest dropped.
    data.Mod("Units/Units.txt", "[UNIT] \"Tank\" MODIFY ProductionCost 16O\n");
    EXPECT_THAT(data.Load(), AllOf(HasSubstr("mod \"Test\", 2)"), HasSubstr("16O")));
    // A unit without a movie would end the load with an error. That Load succeeds here shows that
    // nothing after the unknown word is read.
    data.Mod("Units/Units.txt", "Powr 3\n[UNIT] \"X\"\n");
    EXPECT_EQ(data.Load(), "");
    EXPECT_THAT(data.Warnings(), AllOf(HasSubstr("(Units/Units.txt of the mod \"Test\", 2)"), HasSubstr("Powr")));
}

TEST(UnitFile, KeywordsActInTheirOrder) {
    RuleData data;
    // A is written so that later words meet what earlier ones did, and B then copies the finished
    // A. A also hosts B, which is defined only further down, so such a name may be used ahead of
    // its definition.
    data.Mod("Units/Units.txt", R"(
        [UNIT] "A" COPY "Tank"
          MaxTiltDivider 2  Type Naval  Type Airborne  OccupationRadius 0
          LaunchMeSound 5 Speed 2
          DecayTimer 4  Power 8
          AutoRepair -1  AttackOnMove no
          TargetInPlanner true
          delete Weapon "TankGun"
          HangarExit Speed 3  delete CanHostAircraft "Fighter"
          Airway  Airway Time 200
          CanHostAircraft airway 1 "B" 2 Patrol 1 AIAutoPatrol
          CanHostAircraft "Fighter" 1
          CanCarryUnit "Tank" build 3
          RetreatShift High
          Modifier "L_Logistics" value 2  Modifier "L_Logistics" value 3
          MoveToTarget AVOID "B"  MoveToTarget ANY
        [UNIT] "B" COPY "A"
          reset Airways  reset Weapon
          Config "one" Weapon "TankGun" 3
          delete Config "ONE"
          delete Icon
        [UNIT] "Infantry"
          Type Ground Tech "U_Infantry" ProductionCost 1 Movie "Units/Images/Infantry.midx"
        [UNIT] "VirtualCity" MODIFY Power 2
    )");
    const auto load = data.Load();
    ASSERT_EQ(load, "");
    const UnitType& a = *FindUnitTypeByName("A", true);
    const UnitType& b = *FindUnitTypeByName("B", true);
    // The 2 was written before the two Type words and doesn't outlast them. A value that should
    // differ from what the type brings has to follow it.
    EXPECT_EQ(a.MaxTiltDivider, 10);
    EXPECT_TRUE(a.AutoReturn);
    EXPECT_TRUE(a.TargetInPlanner);
    EXPECT_FALSE(a.CanAccessUnitStockpile);
    // Speed is given twice and the later one counts. Standing behind HangarExit doesn't keep it
    // from reaching the unit.
    EXPECT_EQ(a.Speed, 3);
    EXPECT_EQ(a.DecayTimer, 4);
    // The -1 is raised to 0.
    EXPECT_EQ(a.AutoRepair, 0);
    EXPECT_EQ(a.AttackOnMove, 0);
    // Deleting the last weapon empties the configuration but leaves it in the list.
    EXPECT_THAT(a.WeaponConfigs[0].Missiles, IsEmpty());
    // The hangar is slot 0, so the airways are 1 and 2.
    EXPECT_EQ(a.CarrySlot, 0);
    EXPECT_EQ(a.HostingSlotCount, 3);
    // The number after "airway" counts airways from 0 and leaves out the hangar, so airway 1 is
    // slot 2. The Fighter, given without a number, goes to the first airway, slot 1.
    EXPECT_EQ(a.HostingLists[2][0].type, &b);
    EXPECT_EQ(a.HostingLists[1][0].type, FindUnitTypeByName("Fighter", true));
    EXPECT_EQ(a.SlotTime[2], 1);
    EXPECT_EQ(a.AIAutoPatrol, 1);
    EXPECT_EQ(a.HangarMaxLoad, 2 * 3);
    EXPECT_EQ(a.SituationShifts, 0u);  // there is no high state
    float value = 0;
    EXPECT_TRUE(GetModifierValue(a, FindTechnologyByName("L_Logistics", true), value));
    // A second modifier for the same technology replaces the first: 3, neither the sum 5 nor the
    // product 6.
    EXPECT_EQ(value, 3);
    ASSERT_EQ(a.MoveToTarget.size(), 2u);
    // ANY was written last but stands first, and is kept as an entry without a type. AVOID is kept
    // as a count of 0.
    EXPECT_EQ(a.MoveToTarget[0].type, nullptr);
    EXPECT_EQ(a.MoveToTarget[1].count, 0);

    // Resetting the airways takes both of those copied from A and leaves the hangar with its tank.
    EXPECT_EQ(b.HostingSlotCount, 1);
    EXPECT_EQ(b.HostingLists[0][0].type, FindUnitTypeByName("Tank", true));
    // "ONE" deletes the configuration "one", so case doesn't matter in these names. What remains
    // is the default one.
    ASSERT_EQ(b.WeaponConfigs.size(), 1u);
    EXPECT_TRUE(b.WeaponConfigs[0].Default);
    // Without an icon of its own the type shows that of its movie.
    EXPECT_EQ(b.Icon, b.MovieIcon);

    // A definition in place of an earlier one begins anew but keeps its place.
    const UnitType& infantry = *UnitTypes().front();
    EXPECT_EQ(infantry.Name, "Infantry");
    EXPECT_EQ(infantry.Id, 3 * 8 + 3);
    // The new definition gives no Power, so this is what a fresh type starts with. Nothing of the
    // game's own infantry shines through, its weapons included.
    EXPECT_EQ(infantry.Power, 1);
    EXPECT_THAT(infantry.WeaponConfigs, IsEmpty());
    EXPECT_EQ(CityUnitType->Power, 2);
}

// The ship has four slots: two airways from the carrier as 0 and 1, the hangar as 2 and the airway
// added last as 3. The number after "delete Airway" counts all slots. Deleting 0 moves the hangar
// down to 1, deleting 3 leaves it at 2, and deleting 2 takes the hangar itself, which is then
// noted as -1.
TEST(UnitFile, TheHangarStaysTheHangarWhenAirwaysGo) {
    const struct {
        const char* clause;
        int slots, hangar;
    } cases[] = {{"delete Airway 0", 3, 1},
                 {"delete Airway 3", 3, 2},
                 {"delete Airway 2", 3, -1},
                 {"reset Airways", 1, 0},
                 {"reset CanCarryUnit", 3, -1}};
    std::string text = R"([UNIT] "Ship" COPY "Carrier" HangarExit CanCarryUnit "Tank" Airway )";
    // Each ship is named after its clause, by which the loop below finds it again.
    for (const auto& entry : cases)
        text += std::string("[UNIT] \"") + entry.clause + "\" COPY \"Ship\" " + entry.clause + "\n";
    RuleData data;
    data.Mod("Units/Units.txt", text);
    ASSERT_EQ(data.Load(), "");
    for (const auto& entry : cases) {
        const UnitType& type = *FindUnitTypeByName(entry.clause, true);
        EXPECT_EQ(type.HostingSlotCount, entry.slots) << entry.clause;
        EXPECT_EQ(type.CarrySlot, entry.hangar) << entry.clause;
        // Only the hangar was given tanks, so they can be carried exactly as long as it exists.
        EXPECT_EQ(CanCarryType(type, *FindUnitTypeByName("Tank", true)), entry.hangar >= 0) << entry.clause;
    }
}

// One name for each modifier, so a technology that improves several things occurs several times. A
// type without a set of modifiers gives an empty list.
static std::vector<std::string> ImprovingTechnologies(const UnitType& type) {
    std::vector<std::string> names;
    if (!type.ModifierSet) return names;
    for (const ModifierList& list : type.ModifierSet->lists[ImprovedByTechnology])
        for (const Modifier& modifier : list) names.push_back(modifier.technology->name);
    return names;
}

// Each thing by its name, and each list as a whole.
TEST(UnitFile, WhatAnyTypeHasCanBeTakenAway) {
    // The first load only supplies the types. From these a mod is written with two copies of each:
    // "Stripped" loses every entry by its own delete, "Reset" loses whole lists by one word each.
    // The second load has to accept all of it without a warning, and both kinds of copy must end
    // up equally bare.
    RuleData data;
    ASSERT_EQ(data.Load(), "");
    std::ostringstream text;
    // Kept as text, because the types are looked up anew after the second load.
    std::vector<std::string> names;
    for (const UnitType* type : UnitTypes()) {
        names.push_back(type->Name);
        auto copy = [&](const char* prefix) {
            text << "\n[UNIT] \"" << prefix << type->Name << "\" COPY \"" << type->Name << '"';
        };
        auto remove = [&](const char* kind, const std::string& name) {
            text << " delete " << kind << " \"" << name << '"';
        };
        copy("Stripped ");
        for (const WeaponConfig& config : type->WeaponConfigs)
            for (const MissileLoadEntry& entry : config.Missiles) remove("Weapon", entry.type->Name);
        RadarEntryList radars = type->RadarEntries;
        // Brings the last entry to the front and keeps the order of the others: a, b, c become c,
        // a, b. The list is a copy, so the type itself isn't touched.
        if (!radars.empty()) std::ranges::rotate(radars, radars.end() - 1);  // the standard ones go first
        for (const RadarEntry& entry : radars)
            for (const RadarReference& reference : entry.references) remove("Radar", reference.radar->name);
        for (const UnitTypeCountList& list : type->HostingLists)
            for (const UnitTypeCountNode& node : list) remove("CanHostAircraft", node.type->Name);
        for (const MissileLoadEntry& entry : type->CanStoreMissiles) remove("CanStoreMissiles", entry.type->Name);
        for (const UnitTypeCountNode& node : type->ProducesUnits) remove("Produces", node.type->Name);
        for (const MissileLoadEntry& entry : type->ProducesMissiles) remove("Produces", entry.type->Name);
        for (const std::string& technology : ImprovingTechnologies(*type)) remove("ImprovedBy", technology);
        copy("Reset ");
        for (const char* list :
             {"ImprovedBy", "AffectedBy", "Modifiers", "AchievementProperties", "Weapon", "CanStoreMissiles", "Radars",
              "CanHostAircraft", "Airways", "CheckCoverage", "CheckTargeting", "Produces", "MoveToTarget"})
            text << " reset " << list;
    }
    data.Mod("Units/Units.txt", text.str());
    ASSERT_EQ(data.Load(), "");
    EXPECT_EQ(data.Warnings(), "");
    for (const std::string& name : names) {
        const UnitType& whole = *FindUnitTypeByName(name, true);
        const bool hasHangar = whole.CarrySlot >= 0;
        for (const char* prefix : {"Stripped ", "Reset "}) {
            const UnitType& type = *FindUnitTypeByName(prefix + name, true);
            SCOPED_TRACE(type.Name);
            const bool reset = *prefix == 'R';
            // Deleting entries leaves emptied airways standing but ends a hangar that has nothing
            // more to carry, while a reset drops the airways and keeps the hangar as slot 0. A
            // type with three airways and a hangar thus keeps 3 slots when stripped and 1 when
            // reset; without the hangar it would be 3 and 0.
            EXPECT_EQ(type.HostingSlotCount, reset ? hasHangar : whole.HostingSlotCount - hasHangar);
            EXPECT_EQ(type.CarrySlot, reset && hasHangar ? 0 : -1);
            // The configurations themselves may stay, as long as no missile is left in them.
            for (const WeaponConfig& config : type.WeaponConfigs) EXPECT_THAT(config.Missiles, IsEmpty());
            EXPECT_TRUE(type.RadarEntries.empty() && type.CanStoreMissiles.empty());
            EXPECT_TRUE(type.ProducesUnits.empty() && type.ProducesMissiles.empty());
            EXPECT_THAT(ImprovingTechnologies(type), IsEmpty());
        }
    }
}

TEST(MissileFile, AnglesTurnsAndTemplatesAreWorkedOut) {
    RuleData data;
    // "Half" is a template from which both missiles start. A is modified further down, B is
    // defined twice, and one MODIFY names a missile that doesn't exist.
    data.Mod("Units/Missiles.txt", R"(
        [TYPE] "Half" Range 100 Speed 100 AttackAngle 90 CanBeUsedAgainst "Tank" CanBeUsedAgainst "Frigate"
        [MISSILE] "A" Type "Half"
          Tech "M_TankGun" Explosion "small_arms" Explosion "small_arms" Icon "Units/Images/Missiles/TankGun.png"
          Sound 7 or 8 Speed 2
          SplitMinDist 20480
        [MISSILE] "B" Type "Half" Ballistic MaxElevation 10 AttackAngle 10
          Tech "M_TankGun" Explosion "small_arms" Icon "Units/Images/Missiles/TankGun.png"
          AIHint Specific "Tank" 4  AIHint CounterForce 2
        [MISSILE] "B" Ballistic FreeFalling
          Tech "M_TankGun" Explosion "small_arms" Icon "Units/Images/Missiles/TankGun.png"
          AIHint CounterValue 3
        [MISSILE] "A" MODIFY Sound 9
        [MISSILE] "Unknown" MODIFY Range 5
        [MISSILE] "CruiseMissile" MODIFY TurnSpeed 50
        GlobalSpeedModifier 1  MinMissilesPerTarget -3  MaxMissilesPerTarget 0
    )");
    ASSERT_EQ(data.Load(), "");
    const MissileType& a = *FindMissileTypeByName("A", true);
    // No turn speed is given, so it is worked out from the template: 90 degrees are Pi / 2, times
    // the speed of 100 and 1.05, divided by 25, or about 6.6.
    EXPECT_FLOAT_EQ(a.TurnSpeed, Pi / 2 * 100 * 1.05f / 25);
    EXPECT_FLOAT_EQ(GetEffectiveRange(a, FindUnitTypeByName("Frigate", true)), 75);
    // The angle is halved before the cosine is taken: 90 degrees give 45, which is Pi / 4.
    EXPECT_FLOAT_EQ(a.AttackAngleHalfCos, std::cos(Pi / 4));
    // The distance is kept as an angle: 20480 is half a turn.
    EXPECT_FLOAT_EQ(a.SplitMinDist, Pi);
    // Behind Sound the word Speed belongs to the sound, so the 2 goes there and the missile keeps
    // the template's 100.
    EXPECT_EQ(a.Speed, 100);
    EXPECT_EQ(a.SoundSpeed, 2);
    // The later Sound replaces the whole list. The 8 is gone too, and free places hold -1.
    EXPECT_THAT(a.Sounds, ElementsAre(9, -1, -1, -1, -1, -1, -1, -1));
    // The same explosion named twice counts twice.
    EXPECT_EQ(a.Explosions.size(), 2u);
    EXPECT_EQ(a.SpecificTargets.size(), 2u);
    // The unit type that goes with a missile takes over its first explosion and its icon.
    EXPECT_EQ(a.CompanionUnitType->Crash, a.Explosions[0]);
    EXPECT_EQ(a.CompanionUnitType->Icon, a.Icon);

    // The second definition counts, but what was said to the computer players stays.
    const MissileType& b = *FindMissileTypeByName("B", true);
    // The second definition neither names the template nor gives an angle, so the 10 from the
    // first is gone and a full circle stands in its place.
    EXPECT_FLOAT_EQ(b.AttackAngle, 2 * Pi);
    EXPECT_EQ(b.MaxElevation, 0);
    ASSERT_EQ(b.AIHints.size(), 3u);
    // The hint written first comes last in the list.
    EXPECT_EQ(b.AIHints[2].type, FindUnitTypeByName("Tank", true));

    // MODIFY doesn't create what it can't find. It only logs this, and the load goes on.
    EXPECT_EQ(FindMissileTypeByName("Unknown", false), nullptr);
    EXPECT_THAT(data.Warnings(), HasSubstr("Failed to modify the missile: Unknown"));
    // Both limits are raised to their least value, -3 to 0 and 0 to 1, so that the maximum can't
    // forbid every missile.
    EXPECT_EQ(MinMissilesPerTarget, 0);
    EXPECT_EQ(MaxMissilesPerTarget, 1);
}
