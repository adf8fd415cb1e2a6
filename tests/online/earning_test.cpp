// What is done in a game with the starter data counts towards the achievements.
#include "core/files/file.h"
#include "online/achievement_conditions.h"
#include "players/economy/research_effects.h"
#include "players/relation_changes.h"
#include "rules/missiles/missile_list.h"
#include "rules/technologies/registry.h"
#include "rules/technologies/research.h"
#include "rules/weapons/weapon_config.h"
#include "seams/units.h"
#include "session/achievements.h"
#include "state/units/unit_lookup.h"
#include "units/orders/new_orders.h"
#include "warplan/planning_game.h"

namespace {

using testing::IsEmpty;

// Who attacks what with which weapons, near Shanghai, and what that must count for.
struct Deed {
    const char* attacker;
    const char* weapons;
    const char* victim;  // a type of unit; null for the city
    float kmEast;        // of the city, where the victim stands
    float distanceKm;
    std::vector<int> achievements;
};

void PrintTo(const Deed& deed, std::ostream* text) { *text << deed.attacker << " for " << deed.achievements[0]; }

class Earning : public PlanningGame, public testing::WithParamInterface<Deed> {
  protected:
    Earning() {
        enemy = CityNamed("Shanghai").Owner;
        SetRelationInBothWorlds(enemy, RelationWar);
        for (WorldState* world : {referenceWorld, headWorld})
            for (MissileType* missile : MissileTypes())
                for (int player : {LocalPlayer, enemy})
                    AddMissilesToList(world->players[player].AvailableMissiles, missile, 50);
        for (WorldState* world : {referenceWorld, headWorld}) {
            WorldScope scope(world);
            CompleteResearch(*FindTechnologyByName("M_OrbitalLaser", true), LocalPlayer, true, false);
        }
        TheSpeedDial->speeds.fill(2);
    }

    static Unit& Shanghai() { return *CityNamed("Shanghai").CityUnit.reference; }

    static Unit& Arm(const char* type, const char* weapons, int owner, const GlobePoint& place) {
        Unit* wish = NewUnit(Type(type), owner, nullptr);
        if (weapons) wish->ConfigUsed = wish->ChosenConfig = FindWeaponConfig(*wish->Type, weapons);
        if (wish->ConfigUsed) wish->Missiles = GetMissilesForUnit(*wish->ConfigUsed, *wish);
        PrepareUnitWithoutReserve(*wish, nullptr, place.mapX, place.mapY);
        RecentlyCreatedUnits.clear();
        RequestCreate(*wish, nullptr, false);
        FreeUnit(wish);
        Unit* made = RecentlyCreatedUnits.back();
        EXPECT_TRUE(RunUntil([&] { return std::ranges::count(referenceWorld->units, made, &UnitNode::unit) > 0; }));
        return *made;
    }

    // Known to the local player, and one hit from its end.
    static void Cripple(const Unit& unit) {
        for (WorldState* world : {referenceWorld, headWorld}) {
            WorldScope scope(world);
            Unit& own = *FindUnitByUID(unit.UID);
            own.power = 1;
            own.Visibility[LocalPlayer].ghost = true;
            own.Visibility[LocalPlayer].pos = own.Position;
        }
    }

    static void Attack(Unit& attacker, Unit& victim) {
        GiveOrder(attacker, InitUnitOrder(otAttack, victim.Position, &victim), true);
    }

    static std::vector<int> ListUntouched(std::vector<int> achievements) {
        FileStruct file;
        file.Open("progress.txt", "wt", true);
        WriteAchievementSection(file);
        file.Close();
        const std::string progress = TestFolders::Text(UserPath("progress.txt"));
        std::erase_if(achievements, [&](int achievement) {
            return std::ranges::any_of(std::array{"Ach ", "AchTrigger ", "AchAccumulator "}, [&](const char* kind) {
                return progress.find(kind + std::to_string(achievement) + " ") != std::string::npos;
            });
        });
        return achievements;
    }

    // Gives those that never got any.
    static std::vector<int> AwaitProgress(std::vector<int> achievements) {
        RunUntil([&] { return (achievements = ListUntouched(achievements)).empty(); }, 15000);
        return achievements;
    }
};

INSTANTIATE_TEST_SUITE_P(
    Deeds, Earning,
    testing::Values(Deed{"MissileSilo", "Ballistic", nullptr, 0, 3000, {1, 12, 26, 29, 46, 59}},
                    Deed{"MissileSubmarine", "Cruise", nullptr, 0, 200, {21, 62}},
                    Deed{"MissileSubmarine", "Ballistic", nullptr, 0, 3000, {62}},
                    Deed{"StealthBomber", "Nuclear", nullptr, 0, 100, {5, 53, 67}},
                    Deed{"Bomber", "Doomsday", nullptr, 0, 100, {28}},
                    Deed{"MissileTruckReady", "Chemical", nullptr, 0, -100, {31, 51}},
                    Deed{"MissileTruckReady", "Biological", nullptr, 0, -100, {45}},
                    Deed{"MissileTruckReady", "Conventional", "MissileSilo", -1000, -100, {25, 57}},
                    Deed{"Tank", nullptr, "Tank", -400, -30, {33}}, Deed{"Tank", nullptr, "AirBase", -500, -30, {69}},
                    Deed{"MobileSam", nullptr, "Helicopter", -600, -20, {30}},
                    Deed{"AttackSubmarine", nullptr, "Carrier", 900, -20, {24, 61, 66}},
                    Deed{"Frigate", nullptr, "MissileSubmarine", 1500, -20, {65}},
                    Deed{"KillerSatellite", nullptr, "SpySatellite", 0, 100, {41, 54}}));

TEST_P(Earning, AStrikeCountsForWhatItsUnitsAndWeaponsAreMarkedWith) {
    const Deed& deed = GetParam();
    Unit& victim = deed.victim ? Add(deed.victim, enemy, Near("Shanghai", deed.kmEast, 0)) : Shanghai();
    if (deed.victim) Cripple(victim);
    Attack(Arm(deed.attacker, deed.weapons, LocalPlayer, Near("Shanghai", deed.kmEast + deed.distanceKm, 0)), victim);
    EXPECT_THAT(AwaitProgress(deed.achievements), IsEmpty());
}

TEST_F(Earning, ForcesCountWhereTheyStand) {
    for (int i = 0; i < 20; i++) {
        Add("Tank", LocalPlayer, Near("Shanghai", -500, 10.0f * float(i)));
        Add("SpySatellite", LocalPlayer, Near("Madrid", 100.0f * float(i), 0));
    }
    for (auto& people : CityNamed("Shanghai").Population) people = 10000;  // for a short siege
    GiveOrder(Add("Infantry", LocalPlayer, Near("Shanghai", -45, 0)), InitMoveOrder(Shanghai().Position), true);
    Unit& invader = Add("Tank", enemy, Near("Madrid", 100, 0));
    Cripple(invader);
    Add("RadarTruck", LocalPlayer, Near("Madrid", 62, 0));
    Attack(Add("Artillery", LocalPlayer, Near("Madrid", 60, 0)), invader);
    EXPECT_THAT(AwaitProgress({13, 38, 48, 49, 63}), IsEmpty());
}

TEST_F(Earning, ShotsAtWarheadsCount) {
    Arm("InterceptorSite", "Missile defence", LocalPlayer, Near("Madrid", 50, 0));
    Attack(Arm("MissileSilo", "Ballistic", enemy, Near("Madrid", 3000, 0)), *CityNamed("Madrid").CityUnit.reference);
    EXPECT_THAT(AwaitProgress({42}), IsEmpty());
}

TEST_F(Earning, AFighterFromABaseBecomesAnAce) {
    Unit& base = Add("AirBase", LocalPlayer, Near("Shanghai", -800, 0));
    Unit& victim = Add("Helicopter", enemy, Near("Shanghai", -700, 0));
    Cripple(victim);
    const auto fighter = std::ranges::find(base.Hosted, Type("Fighter"), [](auto& guest) { return guest.unit->Type; });
    ASSERT_NE(fighter, base.Hosted.end());
    GiveOrder(base, InitTargetOrder(victim.Position, fighter->unit, &victim), true);
    EXPECT_THAT(AwaitProgress({9}), IsEmpty());
}

TEST_F(Earning, AnAttackerWhoSoonGivesUpMakesAShortWar) {
    constexpr int ShortWar = 52;
    Attack(Arm("MissileSilo", "Ballistic", enemy, Near("Madrid", 3000, 0)), *CityNamed("Madrid").CityUnit.reference);
    ASSERT_TRUE(RunUntil([] { return IsAchievementSet(ShortWar); }, 3000));
    EXPECT_FALSE(IsAchievementConditionMet(ShortWar, LocalPlayer));
    Surrender(enemy);
    EXPECT_TRUE(IsAchievementConditionMet(ShortWar, LocalPlayer));
    PlayerTable[enemy].SurrenderTick = -1;
    referenceWorld->tick += 108000;
    UITick = 0;  // the game was loaded by another run of the program
    Surrender(enemy);
    EXPECT_FALSE(IsAchievementConditionMet(ShortWar, LocalPlayer));
}

TEST_F(Earning, WhoRulesItMayHaveFriendsThereButNoEnemies) {
    constexpr int RulesTheOrbit = 37;
    const int other = (enemy + 1) % PlayerCount;
    MarkAchievementSet(RulesTheOrbit);
    for (int i = 0; i < 5; i++) {
        EXPECT_FALSE(IsAchievementConditionMet(RulesTheOrbit, LocalPlayer));
        Add("SpySatellite", LocalPlayer, Near("Madrid", 0, float(i) * 500));
    }
    SetRelationInBothWorlds(other, RelationPartnership);
    Add("SpySatellite", other, Near("Madrid", 500, 0));
    EXPECT_TRUE(IsAchievementConditionMet(RulesTheOrbit, LocalPlayer));
    Add("SpySatellite", enemy, Near("Moscow", 0, 0));
    EXPECT_FALSE(IsAchievementConditionMet(RulesTheOrbit, LocalPlayer));
}

}  // namespace
