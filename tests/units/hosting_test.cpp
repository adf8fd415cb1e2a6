/*
 * Checks what a host takes aboard, when it lets guests go and how they are repaired, supplied and
 * armed. Units are placed by map coordinates and the functions are called directly, without whole
 * ticks being played. A guest that is aboard is off the map and off the world's unit list, and one
 * that has been launched is kept in a list of its own, which still counts against the host's
 * places.
 */
#include "units/hosting/hosting.h"

#include "rules/missiles/values.h"
#include "rules/units/availability.h"
#include "rules/weapons/weapon_config.h"
#include "unit_world.h"
#include "units/hosting/supply.h"
#include "units/hosting/unit_stock.h"
#include "units/movement/motion.h"
#include "units/orders/cursor.h"
#include "units/orders/new_orders.h"
#include "units/orders/steps.h"
#include "units/unit_queries.h"

class Hosting : public UnitWorld {
  protected:
    void TakeOffList(const Unit& unit) {
        world.units.remove_if([&](const UnitNode& node) { return node.unit == &unit; });
    }
    // The guest leaves world.units only if the host has taken it. A refused one stays in play.
    bool Board(Unit& host, Unit& guest) {
        const bool aboard = EnterHost(host, guest, false, 0);
        if (aboard) TakeOffList(guest);
        return aboard;
    }
};

TEST_F(Hosting, AHostTakesAsManyAsItsSlotsSay) {
    Unit& carrier = Add("Carrier", 0, 0.1f, 0.3f);
    int32_t places = 0;
    // A type may stand in the list more than once, so its counts are added up.
    for (const UnitTypeCountNode& entry : carrier.Type->HostingLists[0])
        if (entry.type == &Type("Fighter")) places += entry.count;
    ASSERT_GT(places, 1);
    // There is room enough at this point, so only the foreign owner can be the reason for the
    // refusal.
    Unit& stranger = Add("Fighter", 1, 0.1f, 0.3f);
    EXPECT_FALSE(EnterHost(carrier, stranger, false, 0));
    Unit& first = Add("Fighter", 0, 0.1f, 0.3f);
    // Both values are set so that boarding has something to change: the range must be filled up
    // and the selection dropped.
    first.RangeLeft = 5;
    first.Selected = true;
    // Starting at 1 leaves one place free for the first fighter. It boards last but was added
    // before them, which is why it can show the sorting.
    for (int i = 1; i < places; i++) EXPECT_TRUE(Board(carrier, Add("Fighter", 0, 0.1f, 0.3f)));
    EXPECT_TRUE(Board(carrier, first));
    EXPECT_EQ(carrier.Hosted.front().unit, &first);  // sorted by id
    EXPECT_FLOAT_EQ(first.RangeLeft, GetFullRange(first));
    EXPECT_FALSE(first.OnMap || first.Selected);
    EXPECT_FALSE(Board(carrier, Add("Fighter", 0, 0.1f, 0.3f)));

    // One that is away keeps its place.
    Release release;
    const GlobePoint point(0.12f, 0.3f);
    // Only the address is handed over, so the point has to live until the release is done.
    release.point = &point;
    EXPECT_TRUE(ReleaseHosted(carrier, first, release));
    EXPECT_TRUE(first.OnMap);
    EXPECT_FALSE(first.CurrentOrder.empty());
    EXPECT_EQ(carrier.LaunchedHosted.size(), 1u);
    EXPECT_FALSE(CanHostUnit(carrier, Add("Fighter", 0, 0.1f, 0.3f)));
    EXPECT_TRUE(CanHostUnit(carrier, first));
    UnitTypeCountList missing;
    std::vector<Unit*> excess;
    // The fighter that is away must be counted neither as missing nor as one too many.
    ComputeHostedShortfall(carrier, missing, excess, false);
    EXPECT_FALSE(HasUnitTypeWithCount(missing, &Type("Fighter")));
    EXPECT_TRUE(excess.empty());

    // Until the carrier has too many, or becomes something else.
    Unit& other = Add("Fighter", 0, 0.1f, 0.3f);
    EXPECT_TRUE(CanHostUnit(carrier, first));
    // With places - 1 aboard and two away the carrier would have places + 1, so the first one
    // loses its right to return until the other is struck off.
    AddLaunchedHosted(carrier, other);
    EXPECT_FALSE(CanHostUnit(carrier, first));
    RemoveLaunchedHosted(carrier, other);
    EXPECT_TRUE(CanHostUnit(carrier, first));
    ChangeType(carrier, &Type("Frigate"));
    EXPECT_FALSE(CanHostUnit(carrier, first));
}

// An ally may give away what the nation has never researched.
TEST_F(Hosting, CargoIsListedAndTakesUpRoomWhateverIsResearched) {
    Unit& ship = Add("LandingShip", 0, 0.1f, 0.3f);
    const int32_t room = GetFreeHangarSpace(ship);
    for (const char* type : {"RocketArtillery", "Tank"}) {
        // Both types must be unavailable to the player, or the lists below would not show that
        // research is ignored.
        ASSERT_FALSE(IsAvailableToPlayer(Type(type), 0));
        ASSERT_TRUE(Board(ship, Add(type, 0, 0.1f, 0.3f)));
    }
    const std::vector<HostedTypeCount> landed = ListCommandedHostedTypes(ship);
    ASSERT_EQ(landed.size(), 2u);
    for (const HostedTypeCount& entry : landed) EXPECT_EQ(entry.count, 1);
    EXPECT_EQ(GetFreeHangarSpace(ship),
              room - Type("RocketArtillery").HangarSpaceRequired - Type("Tank").HangarSpaceRequired);
    EXPECT_EQ(CollectReportedHostedTypes(ship, 8).size(), 2u);
}

TEST_F(Hosting, WhoCannotGetThereStaysAboardUntouched) {
    Unit& ship = Add("LandingShip", 0, 0.1f, 0.3f);
    Unit& tank = Add("Tank", 0, 0.1f, 0.3f);
    ASSERT_TRUE(Board(ship, tank));
    // The tank is already aboard, so changing its type is a simple way to have a guest that can't
    // go anywhere. The type is given back at the end.
    tank.Type = &Type("RadarStation");  // it can't move
    const GlobePoint far(0.7f, 0.3f);
    Release release;
    release.point = &far;
    EXPECT_FALSE(ReleaseHosted(ship, tank, release));
    EXPECT_EQ(ship.Hosted.size(), 1u);
    EXPECT_EQ(tank.Host, &ship);
    // A refused release must not cost the ship any launch delay either.
    EXPECT_TRUE(ship.Delays.empty());
    tank.Type = &Type("Tank");
}

// The second tank came aboard elsewhere and still has a position in another region. What counts
// must be the region of the ship.
TEST_F(Hosting, GuestsAreServedWhereTheirCarrierIsWhereverTheyCameAboard) {
    Unit &ship = Add("LandingShip", 0, 0.3f, 0.6f), &near = Add("Tank", 0, 0.3f, 0.6f),
         &far = Add("Tank", 0, 0.3f, 0.3f);
    ASSERT_TRUE(Board(ship, near) && Board(ship, far));
    near.power = far.power = 1;
    Region& land = *GetRegion(ship);
    ASSERT_NE(&land, GetRegion(far));
    // Land occupied just now offers no repair. If the tank's own region were used, it would be
    // repaired all the same.
    land.OccupiedSince = world.tick;
    Repair(ship, 1);
    EXPECT_EQ(far.power, 1);
    land.OccupiedSince = -1;
    Repair(ship, 1);
    EXPECT_GT(far.power, 1);
    EXPECT_EQ(far.power, near.power);
    EXPECT_TRUE(IsInSupplyArea(far));
    SetPositionFromVector(ship, MapCoordsToVector(0.7f, 0.3f));
    EXPECT_FALSE(IsInSupplyArea(far));
}

TEST_F(Hosting, AnAlliesStocksServeWhoHasJustLeftHisLand) {
    constexpr float WestCoast = 0.25f, Row = 0.3f;
    // The ship lies a hair's breadth west of the coast and heads further west, so the land is
    // directly behind it.
    Unit& ship = Add("Frigate", 1, WestCoast - 1e-6f, Row);
    ship.HeadingNormal = PerpendicularAxis(ship.Position.vector, MapCoordsToVector(WestCoast - 0.01f, Row));
    EXPECT_FALSE(CouldReachWeaponStockpile(ship));
    // Partnership has to hold in both directions, and both players must be in the same alliance,
    // whose policies are kept as bits.
    for (int player : {0, 1}) {
        world.players[player].Relations[1 - player] = RelationPartnership;
        world.players[player].MyAlliance = 0;
    }
    world.alliances.resize(1);
    world.alliances[0].Policies = 1 << PolicyBuildOnTerritory;
    // The ship is already at sea, so it can't draw on the stocks where it is now, but it could a
    // moment ago.
    EXPECT_FALSE(CanReachWeaponStockpile(ship));
    EXPECT_TRUE(CouldReachWeaponStockpile(ship));
}

TEST_F(Hosting, AShipGivesUpToSetDownWhomItCannotBringNearer) {
    Unit &ship = Add("LandingShip", 0, 0.1f, 0.3f), &tank = Add("Tank", 0, 0.1f, 0.3f);
    ASSERT_TRUE(Board(ship, tank));
    ship.CurrentOrder = {InitTargetOrder(GlobePoint(0.5f, 0.45f), &tank, nullptr)};
    bool isOver = false;
    // Only the launch step is repeated, and nothing moves the ship. The step must end the order by
    // itself, within 5000 tries, and leave the tank aboard.
    for (int tick = 0; tick < 5000 && !isOver; tick++) {
        HeldBackOrders heldBack{};
        isOver = StepLaunch(ship, ship.CurrentOrder.begin(), TickTime, heldBack);
    }
    EXPECT_TRUE(isOver);
    EXPECT_FALSE(tank.OnMap);
}

TEST_F(Hosting, CostlyMissilesComeFromTheCarrierFirst) {
    Unit& carrier = Add("Carrier", 0, 0.1f, 0.3f);
    Unit& bomber = Add("AttackPlane", 0, 0.1f, 0.3f);
    MissileType* costly = nullptr;
    // Takes the last type whose production costs anything, whichever that is.
    for (MissileType* type : MissileTypes())
        if (GetProjectedValue(*type, ProductionCostProperty, 0) > 0) costly = type;
    ASSERT_TRUE(costly);
    WeaponConfig config;
    config.Missiles = {{costly, 4}};
    bomber.ConfigUsed = &config;
    bomber.Host = &carrier;
    bomber.OnMap = false;
    carrier.StoredMissiles = {{costly, 3}};
    world.players[0].AvailableMissiles = {{costly, 5}};
    // The bomber wants 4 and the carrier has 3. With true it gets those 3 and the national stock
    // stays at 5, so the loading is incomplete. With false the missing one comes from the stock,
    // which falls to 4.
    EXPECT_FALSE(RefillWeapons(bomber, true));
    EXPECT_EQ(bomber.Missiles.at(0).Count, 3);
    EXPECT_EQ(world.players[0].AvailableMissiles.at(0).Count, 5);
    EXPECT_TRUE(RefillWeapons(bomber, false));
    EXPECT_EQ(bomber.Missiles.at(0).Count, 4);
    EXPECT_EQ(world.players[0].AvailableMissiles.at(0).Count, 4);
    // The configuration is a local variable, so the bomber must let go of it before the test ends
    // and it is destroyed.
    bomber.ConfigUsed = nullptr;
    bomber.Host = nullptr;
    bomber.OnMap = true;
}
