#include "units/unit_tick.h"

#include "nav/connection_grid.h"
#include "nav/layer_making.h"
#include "rules/unit_values.h"
#include "unit_world.h"
#include "units/orders.h"
#include "units/unit_queries.h"

using testing::ElementsAre;

class UnitTick : public UnitWorld {
  protected:
    UnitTick() {
        constexpr int width = SmallMap::Width;
        for (int layer : {WaterLayer, LandLayer, SubmergedLayer}) {
            ConnectionGrid grid(width);
            for (int column = 0; column < width; column++)
                for (int row = 0; row < width / 2; row++)
                    grid.SetWater(
                        column, row,
                        column < width / 4 || column >= width * 3 / 4 || row < width / 8 || row >= width * 3 / 8);
            MadeLayer made = MakeLayer(grid, layer, 400, 0);
            map->CPGraphSlots[layer] = made.graph;
            map->MovementRasters[layer].Publish(std::move(made.raster));
        }
    }
    void Tick(int count = 1) {
        for (int i = 0; i < count; i++) {
            PerformAll(TickTime);
            world.tick++;
        }
    }
};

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
