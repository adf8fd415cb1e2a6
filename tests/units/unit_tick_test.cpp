#include "moving_units.h"
#include "rules/unit_values.h"
#include "units/orders.h"

using testing::ElementsAre;

using UnitTick = MovingUnits;

TEST_F(UnitTick, MovesFollowOneAnother) {
    Unit& tank = Add("Tank", 0, 0.3f, 0.3f);
    GlobePoint first(0.31f, 0.3f), second(0.31f, 0.31f);
    GiveOrder(tank, InitMoveOrder(first), false);
    UnitOrder next = InitMoveOrder(second);
    next.opt = OrderQueued;
    GiveOrder(tank, next, false);

    float way = first.DistanceTo(tank.Position) + second.DistanceTo(first);
    float ticks = way * KmPerRadian / GetSpeed(tank) / TickTime;
    float passed = 1;
    int taken = 0;
    for (; !tank.CurrentOrder.empty() && taken < 2 * ticks; taken++) {
        Tick();
        passed = std::min(passed, tank.Position.DistanceTo(first));
    }
    EXPECT_LT(passed * KmPerRadian, 1);
    EXPECT_TRUE(ArePointsNearlyEqual(tank.Position, second)) << tank.Position.mapX << " " << tank.Position.mapY;
    EXPECT_NEAR(taken, ticks, 5);
}
