/*
 * Checks how the list of orders of a unit changes when orders are given, requested, deferred,
 * cancelled or outlived by their targets. Most tests fill CurrentOrder directly, make one call and
 * compare the kinds that remain. Others look at what OrderList remembers about its contents, which
 * lets callers skip a list without walking it.
 */
#include "unit_world.h"
#include "units/deferred_commands.h"
#include "units/orders/new_orders.h"

using testing::ElementsAre;
using testing::IsEmpty;

class Orders : public UnitWorld {
  protected:
    // The place is the same for all orders, since the tests compare kinds and targets. The options
    // replace whatever InitUnitOrder has set.
    static UnitOrder Make(OrderKind kind, OrderOptions opt = {}, Unit* target = nullptr) {
        UnitOrder order = InitUnitOrder(kind, GlobePoint(0.4f, 0.4f), target);
        order.opt = opt;
        return order;
    }
    static std::vector<int> Kinds(const Unit& unit) {
        std::vector<int> kinds;
        for (const UnitOrder& order : unit.CurrentOrder) kinds.push_back(order.kind);
        return kinds;
    }

    // Two units of player 0 and one of player 1, made anew for each test.
    Unit& tank = Add("Tank", 0, 0.3f, 0.3f);
    Unit& leader = Add("Tank", 0, 0.31f, 0.3f);
    Unit& enemy = Add("Tank", 1, 0.7f, 0.3f);
};

TEST_F(Orders, EachKindFindsItsPlaceAndEndsWhatItReplaces) {
    // Each case gives a list, one more order and the kinds expected afterwards. A queued goto goes
    // in before the follow and ends nothing in the first case, but with exactly set it ends the
    // attack. An attack that joins others keeps the old attack and ends the goto, while one that
    // replaces them leaves just itself and the wait. Self-destruction clears the list. A truck
    // that stands ready gets an otStateDown put before its goto.
    struct Case {
        const char* unit;
        std::vector<UnitOrder> before;
        UnitOrder given;
        std::vector<int> after;
    } cases[] = {
        {"Tank", {Make(otGoto), Make(otFollow)}, Make(otGoto, {.queued = true}), {otGoto, otGoto, otFollow}},
        {"Tank", {Make(otAttack), Make(otFollow)}, Make(otGoto, {.queued = true, .exactly = true}), {otGoto, otFollow}},
        {"Tank", {Make(otBoard), Make(otWait)}, Make(otGoto), {otGoto, otWait}},
        {"Helicopter", {Make(otBoard), Make(otBoard, {.unitTravels = true})}, Make(otGoto), {otGoto, otBoard}},
        {"Tank", {Make(otAttack), Make(otGoto)}, Make(otAttack, {.joinsAttacks = true}), {otAttack, otAttack}},
        {"Tank", {Make(otAttack), Make(otWait)}, Make(otAttack, {.replacesAttacks = true}), {otAttack, otWait}},
        {"Tank", {Make(otGoto), Make(otWait)}, Make(otPatrolPoint), {otPatrolPoint, otWait}},
        {"Tank", {Make(otGoto), Make(otWait)}, Make(otSelfDestruct), {otSelfDestruct}},
        {"Bomber", {Make(otWait, {}, &enemy), Make(otAttack, {}, &enemy)}, Make(otGoto), {otGoto}},
        {"Tank", {Make(otGoto)}, Make(otStateUp), {otGoto}},  // it has no such form
        {"MissileTruckReady", {}, Make(otGoto), {otStateDown, otGoto}},
    };
    for (const Case& test : cases) {
        Unit& unit = Add(test.unit, 0, 0.3f, 0.3f);
        // Written past GiveOrder, so that the list before is just what the case says.
        unit.CurrentOrder.assign(test.before.begin(), test.before.end());
        GiveOrder(unit, test.given, false);
        EXPECT_EQ(Kinds(unit), test.after) << test.unit << ", order " << test.given.kind;
        // Expected in all the cases, even where a tank is told to take a form it lacks and its
        // list stays as it was.
        EXPECT_TRUE(unit.NotifyFlags & NotifyOrders);
    }
}

// Look-ups trust it and pass over a list that holds none of the kind.
TEST_F(Orders, AListKnowsEachKindThatCameIn) {
    // A false from MayHold has to be certain, because the orders are then not looked at. So each
    // way in which an order can enter has to be noticed.
    OrderList orders{Make(otGoto)}, others{Make(otWait), Make(otFollow)};
    EXPECT_TRUE(orders.MayHold(otGoto));
    EXPECT_FALSE(orders.MayHold(otFollow));
    // Moves a single order over, and its kind must come along. The follow stays behind in the
    // other list.
    orders.splice(orders.begin(), others, others.begin());
    EXPECT_TRUE(orders.MayHold(otWait));
    // Takes all that is left, after which the emptied list must no longer claim to hold a follow.
    orders.splice(orders.end(), others);
    EXPECT_TRUE(orders.MayHold(otFollow));
    EXPECT_FALSE(others.MayHold(otFollow));

    // Emptying the list forgets its kinds, so the follow from before doesn't show up again.
    orders.clear();
    orders.push_back(Make(otAttack));
    EXPECT_FALSE(orders.MayHold(otFollow));
    // The new order at the end is first a default one and gets its kind through the reference from
    // back(). The list must notice a kind that is written in this way too.
    orders.resize(2);
    orders.back() = Make(otBoard);  // as it is read from a file
    EXPECT_TRUE(orders.MayHold(otBoard));
}

// A step asks no more of these lists.
TEST_F(Orders, AListKnowsWhetherOneNamesAUnitOrIsFresh) {
    UnitOrder leg = Make(otGoto), meeting = Make(otGoto, {}, &leader);
    // Set by hand, so that the list begins with nothing fresh in it.
    leg.fresh = false;
    OrderList orders{leg, leg};
    EXPECT_FALSE(orders.MayNameUnits());
    EXPECT_FALSE(orders.EndFreshness());
    meeting.fresh = true;
    orders.push_back(meeting);
    EXPECT_TRUE(orders.MayNameUnits());
    // Reports whether an order was fresh and ends that state in the same call, as the next line
    // shows.
    EXPECT_TRUE(orders.EndFreshness());
    EXPECT_FALSE(orders.back().fresh);
    // A patrol point counts as naming a unit even with no target set.
    EXPECT_TRUE(OrderList{Make(otPatrolPoint)}.MayNameUnits());
}

TEST_F(Orders, ARequestChangesNothingHere) {
    tank.CurrentOrder = {Make(otGoto), Make(otFollow, {}, &leader)};
    tank.LastAttacked = {{&enemy, 1}};
    // With true as the last argument an order is only asked for, so the list here must stay as it
    // is. The same holds for the two calls that follow.
    GiveOrder(tank, Make(otAttack, {}, &enemy), true);
    CancelOrders(tank, true);
    RequestStopKeepingFollow(tank);
    EXPECT_THAT(Kinds(tank), ElementsAre(otGoto, otFollow));
    EXPECT_EQ(tank.LastAttacked.size(), 1u);
    // The enemy is counted as targeted although the tank's own list holds no attack.
    EXPECT_EQ(enemy.TargetedCount, 1);
    // With false the same call works at once, on the orders and on the record of attacks.
    CancelOrders(tank, false);
    EXPECT_THAT(Kinds(tank), IsEmpty());
    EXPECT_THAT(tank.LastAttacked, IsEmpty());
}

TEST_F(Orders, WaitOnAThreadThatDefers) {
    DeferUnitCommands(true);
    GiveOrder(tank, Make(otGoto), false);
    GiveOrder(enemy, Make(otGoto), false);
    // Comes after the goto for the same tank, so the order in which commands are kept matters.
    RequestOrderRemoval(tank, otGoto);
    GiveOrder(leader, Make(otPatrolPoint), false);
    DeferUnitCommands(false);
    EXPECT_THAT(Kinds(tank), IsEmpty());
    // Commands are kept by the owner of the unit: two for the tank and one for the leader here.
    // The enemy's single command stays behind until player 1 is asked for below.
    std::list<DeferredUnitCommand> commands = TakeDeferredCommands(0);
    ASSERT_EQ(commands.size(), 3u);
    RunDeferredUnitCommands(std::move(commands));
    EXPECT_THAT(Kinds(tank), ElementsAre(otGoto));  // until the removal has been answered
    EXPECT_THAT(Kinds(leader), ElementsAre(otPatrolPoint));
    EXPECT_THAT(Kinds(enemy), IsEmpty());
    EXPECT_EQ(TakeDeferredCommands(1).size(), 1u);
}

TEST_F(Orders, AChangeOfFormDropsWhatTheNewFormCantDo) {
    Unit& truck = Add("MissileTruck", 0, 0.3f, 0.3f);
    truck.CurrentOrder = {Make(otGoto), Make(otStateDown)};
    GiveOrder(truck, Make(otStateUp), false);
    // The goto is dropped because the raised form can't drive, while the later otStateDown remains
    // possible. Up and then down leads back to the type that the truck had, which the last check
    // confirms.
    EXPECT_THAT(Kinds(truck), ElementsAre(otStateUp, otStateDown));
    // The new order starts with the full time that the change of form takes.
    EXPECT_FLOAT_EQ(truck.CurrentOrder.front().compl_, Type("MissileTruck").TimeToHighState);
    EXPECT_EQ(GetTypeAfterStateOrders(truck), &Type("MissileTruck"));
}

TEST_F(Orders, ForgetDeadUnits) {
    tank.CurrentOrder = {Make(otAttack, {}, &enemy), Make(otGoto, {}, &enemy), Make(otFollow, {}, &leader)};
    // A negative power makes the unit count as dead.
    enemy.power = -1;
    DropInvalidOrders(tank);
    // An attack on the dead makes no sense and goes. A goto still has a place to go to, so it
    // stays and just loses its target. The leader lives, so the follow is left alone.
    EXPECT_THAT(Kinds(tank), ElementsAre(otGoto, otFollow));
    EXPECT_EQ(tank.CurrentOrder.front().target, nullptr);
}
