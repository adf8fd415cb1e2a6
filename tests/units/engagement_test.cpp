#include "moving_units.h"
#include "rules/missile_values.h"
#include "rules/technology.h"
#include "units/contact_schedule.h"
#include "units/weapon_ranges.h"

class Engagement : public MovingUnits {
  protected:
    Engagement() {
        world.tick = 1000;
        PlayerTable[0].AI = PlayerTable[1].AI = false;
        SetRelation(RelationWar);
        for (Technology* technology : Technologies.all)
            for (auto& half : technology->progress) half.fill(technology->points);
        RecomputeProjectedValues(-1);
    }
    void SetRelation(int relation) { world.players[0].Relations[1] = world.players[1].Relations[0] = relation; }
    Unit& AddArmed(const char* type, int owner, float x, float y) {
        Unit& unit = Add(type, owner, x, y);
        unit.ConfigUsed = &unit.Type->WeaponConfigs.front();
        unit.Missiles = GetMissilesForUnit(*unit.ConfigUsed, unit);
        return unit;
    }
    static float MapX(float km) { return km / 40960; }
};

TEST_F(Engagement, UnitsFightEnemiesInRangeWithoutOrders) {
    Unit& tank = AddArmed("Tank", 0, 0.3f, 0.35f);
    Unit& enemy = Add("Tank", 1, 0.3f + MapX(15), 0.35f);
    const float unhurt = enemy.power;
    SetRelation(RelationPartnership);
    Tick(400);
    EXPECT_EQ(enemy.power, unhurt);
    SetRelation(RelationWar);
    ResetContacts(enemy);
    for (int i = 0; i < 8000 && enemy.power > 0; i++) Tick();
    EXPECT_LE(enemy.power, 0);
    EXPECT_EQ(enemy.DestroyedByThisUnit, &tank);
    EXPECT_TRUE(tank.CurrentOrder.empty());
}
