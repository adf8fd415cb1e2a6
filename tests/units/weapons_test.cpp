#include "rules/missiles/missile_list.h"
#include "rules/missiles/values.h"
#include "unit_world.h"
#include "units/combat/weapon_choice.h"
#include "units/combat/weapon_ranges.h"
#include "units/movement/reach.h"
#include "units/unit_queries.h"

class Weapons : public UnitWorld {
  protected:
    Weapons() {
        world.tick = 1000;
        PlayerTable[0].AI = PlayerTable[1].AI = false;
        for (Technology* technology : Technologies.all)
            for (auto& world : technology->progress) world.fill(technology->points);
        RecomputeProjectedValues(-1);
    }
    Unit& AddArmed(const char* type, int owner, float x, float y) {
        Unit& unit = Add(type, owner, x, y);
        unit.ConfigUsed = &unit.Type->WeaponConfigs.front();
        unit.Missiles = GetMissilesForUnit(*unit.ConfigUsed, unit);
        for (VisibilityRecord& record : unit.Visibility)
            record = {1, true, true, 1, unit.Position, unit.HeadingNormal, 0, {}, {}};
        return unit;
    }
    void Carry(Unit& host, Unit& guest) {
        world.units.remove_if([&](const UnitNode& node) { return node.unit == &guest; });
        guest.Host = &host;
        guest.OnMap = false;
        guest.Position = host.Position;
        host.Hosted.push_back({&guest});
    }
    static float RangeOf(const char* missile, const Unit& unit) {
        return GetProjectedValue(*FindMissileTypeByName(missile, true), RangeProperty, &unit);
    }

    Unit& tank = AddArmed("Tank", 0, 0.3f, 0.3f);
    Unit& enemy = AddArmed("Tank", 1, 0.7f, 0.3f);
};

TEST_F(Weapons, RangesCountWhatIsLoadedAndWhoIsAboard) {
    EXPECT_FLOAT_EQ(EvaluateWeaponRange(tank, &enemy, {}), RangeOf("TankGun", tank));
    Unit& base = Add("AirBase", 0, 0.3f, 0.3f);
    RangeQuestion withHosted;
    withHosted.withHosted = withHosted.withLaunched = withHosted.loadedOnly = true;
    EXPECT_EQ(EvaluateWeaponRange(base, &enemy, withHosted), -1);

    Unit& away = AddArmed("Bomber", 0, 0.3f, 0.3f);
    base.LaunchedHosted.push_back({&away});
    EXPECT_EQ(EvaluateWeaponRange(base, &enemy, withHosted), -1);
    EXPECT_GT(ComputeWeaponRanges(base).Total, 0);

    Unit& plane = AddArmed("AttackPlane", 0, 0.3f, 0.3f);
    Carry(base, plane);
    base.LaunchedHosted.clear();
    const float range = EvaluateWeaponRange(plane, &enemy, {});
    ASSERT_GT(range, 0);
    EXPECT_FLOAT_EQ(EvaluateWeaponRange(base, &enemy, withHosted), range + GetCombatRadius(plane));
    for (MissileLoadEntry& entry : plane.Missiles) entry.Count = 0;
    withHosted.withHosted = false;
    EXPECT_EQ(EvaluateWeaponRange(plane, &enemy, withHosted), -1);
}

TEST_F(Weapons, OnlyPeopleSwitchWeaponsOff) {
    tank.Missiles.front().type->Switchable = true;
    tank.Missiles.front().Enabled = false;
    EXPECT_FALSE(CanAttackUnit(tank, enemy, true));
    PlayerTable[0].AI = true;
    EXPECT_TRUE(CanAttackUnit(tank, enemy, true));
}

TEST_F(Weapons, AWeaponIsReadyUntilAllItsLaunchesArePending) {
    ASSERT_EQ(GetLaunchCount(tank.Missiles.front(), &tank, &enemy), 2);
    const int32_t key = WeaponDelay::WeaponKey(0);
    struct Case {
        WeaponDelayList delays;
        float wait;
    } cases[] = {
        {{}, 0},
        {{{key, 0.5f}}, 0},
        {{{key, 0.5f}, {key, 0.25f}}, 0.25f},
        {{{key, 0.5f, WeaponDelay::Activation}}, 0.5f},
        {{{WeaponDelay::WeaponKey(1), 0.5f, WeaponDelay::Activation}}, 0},
    };
    for (const Case& test : cases) {
        tank.Delays = test.delays;
        int index = -1;
        float wait = -1;
        const MissileLoadEntry* entry = ChooseWeaponEntryAgainst(tank, 1, &enemy, index, wait);
        EXPECT_EQ(wait, test.wait);
        EXPECT_EQ(entry != nullptr, test.wait == 0);
        EXPECT_EQ(CanFireLoadedWeaponAt(tank, &enemy), test.wait == 0);
        EXPECT_EQ(IsReloading(tank, 0), test.wait > 0);
    }
}

TEST_F(Weapons, NoTargetGetsMoreThanTheMostThatAUnitAndItsGuestsCanDo) {
    Unit& carrier = AddArmed("Carrier", 0, 0.3f, 0.3f);
    for (const char* guest : {"Fighter", "AttackPlane", "Helicopter"}) Carry(carrier, AddArmed(guest, 0, 0.3f, 0.3f));
    const float most = GetMostFirepowerWithGuests(carrier, carrier.Hosted);
    int hit = 0;
    for (const char* type : {"Tank", "Fighter", "Destroyer", "AttackSubmarine"}) {
        const Unit& target = AddArmed(type, 1, 0.31f, 0.3f);
        const float firepower = EstimateFirepowerWithGuests(carrier, &target, carrier.Hosted, true, false);
        EXPECT_LE(firepower, most) << type;
        hit += firepower > 0;
    }
    EXPECT_GT(hit, 2);
}

TEST_F(Weapons, UnitsFightFromWhereTheEnemyCantReachThem) {
    Unit& artillery = AddArmed("Artillery", 0, 0.3f, 0.3f);
    auto setRange = [](const Unit& unit, float range) {
        unit.Missiles.front().type->Range = range;
        unit.Missiles.front().type->MinRange = 0;
        unit.Missiles.front().type->Modifiers.reset();
        RecomputeProjectedValues(-1);
    };
    struct Case {
        float own, enemys, asked, standoff;
    } cases[] = {
        {100, 50, 80, 80}, {100, 50, 40, 92.5f}, {100, 100, 40, 85},
        {100, -1, 40, 40}, {-1, 50, 40, 4096},   {-1, -1, 40, 40},
    };
    for (const Case& test : cases) {
        setRange(artillery, test.own);
        setRange(enemy, test.enemys);
        float own = 0, enemys = 0;
        EXPECT_FLOAT_EQ(GetStandoffDistance(artillery, enemy, own, enemys, test.asked), test.standoff)
            << test.own << " against " << test.enemys;
    }
}

TEST_F(Weapons, ConfigurationsOfGuestsWaitForTheirConfirmation) {
    Unit& base = Add("AirBase", 0, 0.3f, 0.3f);
    UnitType& bomber = Type("Bomber");
    WeaponConfig* first = &bomber.WeaponConfigs[0];
    WeaponConfig* second = &bomber.WeaponConfigs[1];
    SetHostedTypeWeaponConfig(base, &bomber, first);
    SetHostedTypeConfigChoice(base, &bomber, second);
    EXPECT_EQ(GetHostedTypeConfig(base, bomber, false), first);
    EXPECT_EQ(GetHostedTypeConfig(base, bomber, true), second);
    SetHostedTypeWeaponConfig(base, &bomber, second);
    EXPECT_EQ(GetHostedTypeConfig(base, bomber, false), second);
}

TEST_F(Weapons, TheChosenConfigurationHoldsOnlyWhatIsAllowed) {
    Unit& bomber = AddArmed("Bomber", 0, 0.3f, 0.3f);
    world.players[0].AvailableMissiles = {MissileLoadEntry(FindMissileTypeByName("NuclearCruiseMissile", true), 5)};
    bomber.Type->CanAccessWeaponStockpile = true;
    auto choose = [&](bool conventional, bool nuclear) {
        WeaponConfigWish wish;
        wish.conventional = conventional;
        wish.nuclear = nuclear;
        return ChooseBestWeaponConfig(bomber, wish, &enemy, 0, nullptr, nullptr);
    };
    WeaponConfig* harmless = choose(true, false);
    ASSERT_TRUE(harmless);
    EXPECT_FALSE(HasNuclearMissile(*harmless, 0));
    WeaponConfig* nuclear = choose(false, true);
    ASSERT_TRUE(nuclear);
    EXPECT_TRUE(HasNuclearMissile(*nuclear, 0));
}
