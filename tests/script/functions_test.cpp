/*
 * Small scripts are run in a game, and their effects are read back from script variables or
 * straight from the state of the world. The tests go from functions that return a value, through
 * selections, to actions that change units, production, relations and land. The usual path is
 * Load, then Run or RunTo until the awaited tick has passed, then Value or a look at the units.
 * Orders given by a script must come out alike in the reference world and in the head world, which
 * is ahead of it, so several tests look at both.
 */
#include "ai/strategy/strategy_record.h"
#include "net/messages/pause.h"
#include "players/economy/economy.h"
#include "players/economy/production.h"
#include "players/offers.h"
#include "rules/construction_items.h"
#include "rules/missiles/missile_list.h"
#include "script/builtins.h"
#include "script/script_runtime.h"
#include "scripted_game.h"
#include "state/relations.h"
#include "state/world_state.h"
#include "units/orders/new_orders.h"
#include "units/unit_place.h"

namespace {

// A tank by Madrid, a carrier with its aircraft off Valencia, and a frigate of Adria beside it.
constexpr char Forces[] = R"(
    GRANT_TECH(SELFID, "M_TankGun") GRANT_TECH(SELFID, "M_AirToAirMissile")
    tank = UNIT(CREATE_UNIT("Tank", @(0.49, 0.277), "Old Faithful"))
    carrier = UNIT(CREATE_UNIT("Carrier", @(0.503, 0.289)))
    IF HAS_HOSTED(carrier, "Fighter") == 0 CREATE_UNIT("Fighter", carrier) END
    TRANSFER_UNIT(1, CREATE_UNIT("Frigate", @(0.505, 0.290)))
)";

// The variables that Forces fills are declared here, and the tests' statements may use them too.
// The closing END belongs to FOR BOTH, so the statements must close only the blocks that they open
// themselves.
std::string WithForces(const std::string& statements) {
    return std::string("DEFINE unit tank DEFINE unit carrier DEFINE set s DEFINE int n DEFINE string r FOR BOTH") +
           Forces + statements + " END";
}

TEST(ScriptFunctions, AnswerQuestions) {
    // Elements of a set are worked out from left to right, and later ones see what earlier ones
    // changed. With n at 0, setting bit 40 gives 1099511627776, and bit 64 wraps round to bit 0
    // and adds 1. Clearing bit 40 leaves 1, the mask 6 makes it 7, and clearing the mask 3 leaves
    // 4. Times count 60 to a second: 3600 + 120 + 1 seconds give 223260.
    const std::pair<const char*, const char*> cases[] = {
        {"MIN(3, 1, 2) + MAX({4, 9, 5})", "10"},
        {"MAX({\"b\", \"c\", \"a\"})", "c"},
        {"RAND(1) + RAND({7}) + RAND(5, 5)", "12"},
        {"LERP(@(0, 0), @(0.5, 1), 0.5)", "(0.250000, 0.500000)"},
        {"HOURS(1) + MINUTES(2) + SECONDS(1)", "223260"},
        {"{SET_BIT(n, 40), SET_BIT(n, 64), CLEAR_BIT(n, 40), GET_BIT(n, 0), SET_MASK(n, 6), CLEAR_MASK(n, 3), n}",
         "{1099511627776, 1099511627777, 1, 1, 7, 4, 4}"},
        {"{UNION({1, 2}, {2, 3}), XOR({1, 2}, {2, 3}), INTERSECTION({1, 2}, {2, 3}), UNION({1}, {0.5})}",
         "{{1, 2, 3}, {1, 3}, {2}, {}}"},
        {"INTERSECTION({\"A\"}, {\"a\"}, true)", "{a}"},
        {"{SIZE_OF(s), DELETE_LAST(s), REMOVE_DUPLICATES(s), GET_ELEMENT(s, 1), SHUFFLE(s), SHUFFLE({1, 2}), "
         "IS_EMPTY(s)}",
         "{4, 7, 1, 6, 2, 0, 0}"},
        {"GET_ELEMENT(s, 9)", ""},
        {"{TYPE(tank), NAME(tank), TYPE(0), PRINCIPAL_TYPE(\"MissileTruckReady\")}",
         "{Tank, Old Faithful, not found, MissileTruck}"},
        {"{CLASS(carrier) == Naval, CLASS(\"none\"), OWNER(\"Rome\"), OWNER(\"Atlantis\"), OWNER(@(0.49, 0.277))}",
         "{1, 9, 1, 4, 0}"},
        {"{SPEED(tank) > 0, OCCUPATION_RANGE(\"Tank\"), HEALTH_PERCENT(tank), SPEED(\"none\"), SAFE_RANGE(tank)}",
         "{1, 26, 100, -1, 20000}"},
        {"{POPULATION(\"Madrid\") > 1000000, POPULATION_PERCENT(\"Madrid\"), POPULATION(tank)}", "{1, 100, 0}"},
        {"{CAN_ATTACK(tank, \"Tank\"), CAN_ATTACK(tank, \"Bomber\"), ATTACK_RANGE(tank) > 0, ATTACK_RANGE(tank, "
         "\"Bomber\") > 0}",
         "{1, 0, 1, 0}"},
        {"{RADAR_RANGE(tank) > 0, RADAR_RANGE(\"Tank\") == RADAR_RANGE(\"Optics\"), RADAR_RANGE(\"none\")}",
         "{1, 1, -1}"},
        {"GET_WEAPON(tank) + {HAS_WEAPON(tank, \"TankGun\", true)}", "{TankGun, 40}"},
        {"GET_WEAPON(carrier, true)", "{AirToAirMissile}"},
        {"{WEAPON_RANGE(\"TankGun\") > 0, WEAPON_YIELD(\"NuclearBomb\") > 0, WEAPON_YIELD(\"none\")}", "{1, 1, -1}"},
        {"{VISIBLE_FOR(tank), VISIBLE_FOR(tank, \"Gallia\"), VISIBLE_FOR(tank, 77), GET_ORDER(tank) == otNone, "
         "HAS_ORDER(tank)}",
         "{1, 1, 0, 1, 0}"},
        {"{DISTANCE(tank, \"Madrid\") < 50, DISTANCE(tank, {carrier, @(0.49, 0.277)}) < 1, DISTANCE(tank, {}) > 2e9}",
         "{1, 1, 1}"},
        {"{HOST(GET_FIRST(GET_HOSTED(carrier))) == carrier, MAX_HOSTED(\"Carrier\", \"Fighter\") > 0, "
         "NUM_FIT_IN_HANGAR(\"LandingShip\", \"Tank\")}",
         "{1, 1, 5}"},
        {"HANGAR_SPACE_REQUIRED({\"Tank\", \"Infantry\", \"none\"})", "3"},
        {"{REGION(tank), REGION(@(0.5, 0.99)), REGION(0), REGION_NAME(REGION_ID(\"France\"))}",
         "{Iberia, no region, error, France}"},
        {"FACTION_REGIONS(@(0.49, 0.277))", "{Iberia, France}"},
        {"FACTION_REGIONS(\"Adria\") + ADJACENT_REGIONS(\"Iberia\", 0)", "{Italy, Balkans, France}"},
        {"{REGION_OWNER(\"Italy\"), TERRITORY(tank), FACTION_ID(\"Nile League\"), FACTION_ID(\"x\"), "
         "SIZE_OF(GET_FACTIONS())}",
         "{1, 0, 3, -1, 4}"},
        {"{POINT_OCCUPIED_BY(tank), POINT_OCCUPIED_BY(\"Rome\"), POINT_OCCUPIED_BY(tank, {1, 2})}", "{0, -1, 0}"},
        {"{STAT(\"num_regions\", 0), STAT(\"none\", 0), MISSION_STATE(\"none\")}", "{2, 0, -1}"},
        {"{SIZE_OF(GET_VICINITY_POINTS(tank, 50)), DISTANCE(tank, GET_VICINITY_POINTS(tank, 3)) > 10}", "{30, 1}"},
        {"{REGION(GET_FIRST(GET_RANDOM_POINTS_IN_REGION(\"Italy\"))), OWNER(AI_POINT(Airbase))}", "{Italy, 0}"},
        {"AI_POINT(21) != AI_POINT(19)", "1"},
        {"{TECH_AVAILABLE(0, \"U_LandingShip\"), GRANT_TECH(0, \"U_LandingShip\"), TECH_AVAILABLE(0, "
         "\"U_SupplyShip\")}",
         "{0, 0, 1}"},
        {"GET_TECH_PARENTS(\"U_Tank\") + GET_TECH_TYPE(\"U_Tank\")", "{U_Infantry, Type_Land}"},
        {"{ALLIES(2), ENEMIES(0), GET_RELATIONS(0, 1), ALLIES(0, 1)} + GET_ALLIES(2)", "{4, 0, 1, 0, 2}"},
    };
    ScriptedGame game;
    game.Load(WithForces(""));
    game.Run(5);
    // The forces are created once and live on through the cases. Their values are kept as text and
    // become the initial values of the variables in each later script, which does not create units
    // again.
    const std::string units =
        "DEFINE unit tank = " + game.Value("tank") + " DEFINE unit carrier = " + game.Value("carrier");
    for (const auto& [expression, result] : cases) {
        // Each case starts with a fresh s and n, but changes to the world remain. From {5, 6, 5,
        // 7}, DELETE_LAST returns 7 and leaves {5, 6, 5}, REMOVE_DUPLICATES returns the 1 that it
        // dropped, and element 1 of {5, 6} is 6, as counting starts at 0.
        game.Load(units + " DEFINE set s = {5, 6, 5, 7} DEFINE int n DEFINE string r FOR BOTH r = " + expression +
                  " END");
        game.Run();
        // Value gives a string variable with its quotation marks, so the expected text gets them
        // as well.
        EXPECT_EQ(game.Value("r"), '"' + std::string(result) + '"') << expression;
    }
}

// The results of the calls are thrown away: what counts is that unsuitable arguments are borne.
// The types are checked apart from that, for functions without arguments and for properties
// against the value they really return.
TEST(ScriptFunctions, EachHasABodyAndBearsAnyArguments) {
    ScriptedGame game;
    game.Load(WithForces(""));
    game.Run(5);
    // The calls below come from no running statement, so the world, the script and the unit under
    // selection are set by hand. GetProperty gets nothing but an id and has to take its subject
    // from there.
    HeadWorldScope head;
    ScriptScope scope(GetScriptContext(0));
    Unit* tank = game.UnitsOf(0, "Tank", headWorld).at(0);
    ScopedValue looking(ScriptRuntime.selectionUnit, tank);
    // Among these are an empty value, the largest integer, a point far outside the range from 0 to
    // 1 that the scripts use, and an empty set.
    const ExprValue arguments[] = {{},
                                   ExprValue::OfInt(-5),
                                   ExprValue::OfInt(INT64_MAX),
                                   ExprValue::OfText("Tank"),
                                   ExprValue::OfPoint({-3, 7}),
                                   ExprValue::OfUnitId(123456 << 11),
                                   ExprValue::OfSet(ScriptVariableType::Int),
                                   ExprValue::OfUnit(tank)};
    // The ids are walked until one is no longer a function. A function added at the end of the row
    // is therefore tested without a change here, whereas a gap would end the walk early.
    for (int64_t id = FirstBuiltinFunction; IsBuiltinFunction(id); id++) {
        EXPECT_NE(GetBuiltinTypes(id, {}).type, ScriptVariableType::Undefined) << id - FirstBuiltinFunction;
        // The list grows by one after each call, so a function is called with 0 to 4 arguments.
        // The first comes from the outer loop and the others repeat the inner one's value: 8 * 8 *
        // 5 = 320 calls for each function.
        for (const ExprValue& first : arguments)
            for (const ExprValue& rest : arguments)
                for (ExprNode::List list; list.size() < 5;
                     list.push_back(std::make_unique<ExprNode>(list.empty() ? first : rest)))
                    CallBuiltinFunction(id, list);
    }
    for (int64_t id = FirstBuiltinProperty; IsBuiltinProperty(id); id++)
        EXPECT_EQ(GetProperty(id).type, GetPropertyType(id));
}

TEST(ScriptFunctions, SelectFiltersAndSorts) {
    // The names are joined in the order of the set, so sorting is tested along with filtering. In
    // the third case the frigate comes first because its owner is 1; the tank and the carrier
    // share owner 0, and the tank is at distance 0 from itself. The fighter aboard the carrier
    // appears only with INACTIVE.
    const std::pair<const char*, const char*> cases[] = {
        {"UNITS true SORT BY TYPE", "U_Carrier U_Frigate Old Faithful "},
        {"UNITS owner == SELFID AND CLASS == Naval", "U_Carrier "},
        {"UNITS true ORDER BY OWNER DESC THEN DISTANCE(tank)", "U_Frigate Old Faithful U_Carrier "},
        {"UNITS INACTIVE HOST == carrier AND TYPE == \"Fighter\" AND ID == GET_FIRST(GET_HOSTED(carrier))",
         "U_Fighter "},
        {"CITIES REGION == \"Iberia\" AND POPULATION > 1000000 SORT BY POPULATION DESC", "Madrid Barcelona "},
        {"CITIES NAME == \"London\"", ""},
        {"UNITS ID == tank AND CAN_ATTACK(\"Tank\")", "Old Faithful "},
        {"UNITS CAN_ATTACK(\"none\") OR CAN_ATTACK()", ""},
        {"UNITS true==false", ""},
        {"TECHS true", ""},
    };
    for (const auto& [selection, result] : cases) {
        ScriptedGame game;
        // The selection waits until tick 3, when the forces exist. IF true binds SELECT and
        // FOREACH into the one statement that the event carries out.
        game.Load(WithForces(std::string("ON TICK 3 IF true SELECT ") + selection +
                             " INTO s FOREACH unit u IN s r += NAME(u) + \" \" END END"));
        game.Run(6);
        EXPECT_EQ(game.Value("r"), '"' + std::string(result) + '"') << selection;
    }
}

TEST(ScriptActions, UnitsGetTheirOrdersInBothWorlds) {
    ScriptedGame game;
    game.Load(WithForces(R"(
        DEFINE unit leader = CREATE_GROUP({"Infantry", "Infantry", "none"}, @(0.485, 0.280), {"First", "Second"})
        DEFINE unit ship = CREATE_UNIT("LandingShip", @(0.4995, 0.2895))
        DEFINE unit guest = CREATE_UNIT("Artillery", @(0.4975, 0.2860))
        DEFINE unit nobody
        UNIT tank MOVE looped {@(0.4905, 0.277), @(0.4905, 0.278)}
        UNIT guest BOARD ANY "LandingShip"
        UNIT carrier LAUNCH ANY "Fighter" AT @(0.505, 0.285)
        UNIT leader MOVE random looped {@(0.4852, 0.280), @(0.4848, 0.280)}
        UNIT tank WEAPON_USE "TankGun" Never
        AUTOATTACK FOR tank
        SUSPEND AI FOR leader
        BUILD "Tank" X 2  BUILD {"CruiseMissile", "none"} X 3  BUILD "Tank" X 0
        ON EACH ORDERS COMPLETED leader n++
        ON LAUNCHED HOSTED ANYTHING BY carrier r += "launched "
        ON BOARDED guest r += "boarded "
        ON TICK 5 s = {NUM_AVAILABLE("Tank"), NUM_AVAILABLE("CruiseMissile"), GROUP_LEADER({leader}) == leader,
                       CREATE_UNIT("Tank", nobody)})"));
    // Ten ticks take the script past its event at tick 5, while the movements that take longer are
    // still under way.
    game.Run(10);
    const Unit& tank = *game.UnitsOf(0, "Tank").at(0);
    EXPECT_EQ(tank.PatrolPoints.size(), 3u);
    EXPECT_TRUE(HasOrderOfKind(tank, otGoto));
    EXPECT_EQ(tank.Missiles[0].AutoEngage, MissileLoadEntry::EngageOff);
    EXPECT_EQ(tank.PatrolEnabledBitscale & 0x80, 0x80);
    // Two tanks were ordered, and the later order for 0 adds none. Three missiles are counted
    // although the unknown type stood beside them in the set. Creating a unit in an empty unit
    // variable gives 0.
    EXPECT_EQ(game.Value("s"), "{2, 3, 1, 0}");
    // The unknown type in the group yields no unit. Of the two that remain, "First" leads and is
    // the one whose AI is suspended, and "Second" follows it.
    for (const Unit* infantry : game.UnitsOf(0, "Infantry")) {
        EXPECT_EQ(infantry->AISuspended, infantry->OwnName == "First");
        EXPECT_EQ(HasOrderOfKind(*infantry, otFollow), infantry->OwnName == "Second");
    }
    game.Run(1500);
    // The route is looped, so the leader completes more than one order; a single completion would
    // mean that it stopped at its first point.
    EXPECT_GT(std::stoi(game.Value("n")), 1) << "it goes on from point to point";
    // The whole string is compared, so each of the two events has to come exactly once, and the
    // launch before the boarding.
    EXPECT_EQ(game.Value("r"), "\"launched boarded \"");
    // The head world's state is noted at its present tick, then the game runs until the reference
    // world gets there. Equal fingerprints show that both worlds carried out the orders alike.
    const uint32_t head = game.Fingerprint(*headWorld);
    game.RunTo(headWorld->tick);
    EXPECT_EQ(game.Fingerprint(*referenceWorld), head);
}

// Naming, killing and launching follow in the same run of statements as the creation, so a new
// unit has to be usable before another tick has passed.
TEST(ScriptActions, AUnitThatIsCreatedAboardCanBeCommandedAtOnce) {
    ScriptedGame game;
    game.Load(R"(DEFINE unit ship DEFINE unit first DEFINE unit second DEFINE unit third DEFINE string r FOR BOTH
        ship = CREATE_UNIT("LandingShip", @(0.4995, 0.2895))
        first = CREATE_UNIT("Tank", ship) second = CREATE_UNIT("Tank", ship) third = CREATE_UNIT("Tank", ship)
        SET_NAME(first, "Renamed") KILL(second) r = TYPE(HOST(first)) + TYPE(HOST(third))
        UNIT ship LAUNCH third AT @(0.4975, 0.2860)
    END)");
    game.Run(100);
    EXPECT_EQ(game.Value("r"), "\"LandingShipLandingShip\"");
    for (const WorldState* world : {referenceWorld, headWorld}) {
        const Unit& ship = *game.UnitsOf(0, "LandingShip", world).at(0);
        // Three tanks were created and one was killed. As long as the ship still has its launch
        // order, the third tank is aboard beside the first, which makes 2; afterwards only the
        // first is left. The worlds are at different ticks, so they may differ in this.
        ASSERT_EQ(ship.Hosted.size(), 1u + (ship.CurrentOrder.empty() ? 0 : 1));
        EXPECT_EQ(ship.Hosted.front().unit->OwnName, "Renamed");
    }
}

TEST(ScriptActions, AnInvasionFleetBeginsOffAForeignCoast) {
    ScriptedGame game;
    game.Load(R"(DEFINE unit ship FOR BOTH
        ship = CREATE_UNIT("LandingShip", @(0.5640, 0.3060)) CREATE_UNIT("Tank", ship)
    END)");
    game.Run(5);
    const Unit& ship = *game.UnitsOf(0, "LandingShip").at(0);
    // This makes sure that the chosen place really lies outside the supply area, without which the
    // test would say nothing about a start off a foreign coast.
    EXPECT_FALSE(IsInSupplyArea(ship));
    EXPECT_EQ(ship.Hosted.size(), 1u);
}

TEST(ScriptActions, AnExchangeOfWeaponsLoadsThemInBothWorldsAlsoWithARefill) {
    ScriptedGame game;
    // The stock is added without a script, so it has to be entered in both worlds by hand, or they
    // would start from different numbers.
    for (WorldState* world : {referenceWorld, headWorld})
        AddMissilesToList(world->players[0].AvailableMissiles, FindMissileTypeByName("GlideVehicle", true), 4);
    game.Load(R"(DEFINE unit silo FOR BOTH GRANT_TECH(SELFID, "M_GlideVehicle")
        silo = CREATE_UNIT("MissileSilo", @(0.49, 0.277))
        ON TICK 30 SET_WEAPON_CONFIG(silo, "Glider", 1) END)");
    game.Run(60);
    for (const WorldState* world : {referenceWorld, headWorld}) {
        const Unit& silo = *game.UnitsOf(0, "MissileSilo", world).at(0);
        // One entry means that the new weapon took the place of what was loaded instead of joining
        // it. The assertion also protects the calls of front() below, which need a list that is
        // not empty.
        ASSERT_EQ(silo.Missiles.size(), 1u);
        EXPECT_EQ(silo.Missiles.front().type->Name, "GlideVehicle");
        EXPECT_EQ(silo.Missiles.front().Count, 1);
    }
}

TEST(ScriptActions, TheyHearOfEachUnitOfATypeThatIsBuilt) {
    ScriptedGame game;
    game.Load("DEFINE int n DEFINE int m FOR BOTH ON EACH BUILT ANY \"Tank\" n++ ON EACH BUILT ANY {Missile} m++ END");
    {
        // Building is driven directly in the head world. The scope ends before the game runs on,
        // and the script then gets to the events.
        HeadWorldScope scope;
        ConstructionQueue& queue = headWorld->players[ScriptedGame::Gallia].Construction;
        for (const char* type : {"Tank", "Infantry", "Tank"}) {
            // The queue is replaced by a single item and given its full cost at once, so it is
            // finished within the call. Two tanks and one infantry unit must give n = 2, as the
            // infantry does not match the type.
            queue = {InitUnitConstructionItem(FindUnitTypeByName(type, true), ScriptedGame::Gallia, false)};
            RunConstructionQueue(ScriptedGame::Gallia, queue.front().totalCost);
        }
        MissileType* missile = FindMissileTypeByName("CruiseMissile", true);
        // The script waits for this one by the class Missile and not by its name, and none of the
        // units built before may count towards m.
        queue = {InitMissileConstructionItem(missile, ScriptedGame::Gallia, false)};
        RunConstructionQueue(ScriptedGame::Gallia, queue.front().totalCost);
    }
    game.Run();
    EXPECT_EQ(game.Value("n"), "2");
    EXPECT_EQ(game.Value("m"), "1");
}

TEST(ScriptActions, AttackersSpreadOverTheirTargets) {
    ScriptedGame game;
    // The targets belong to another nation, whose script shows them to its enemies at each tick,
    // so that they are in view when the tanks get their order at tick 20.
    game.Load(R"(FOR BOTH CREATE_UNIT("SupplyColumn", @(0.4900, 0.2800)) CREATE_UNIT("SupplyColumn", @(0.4900, 0.2810))
                 ON EACH TICK 1 IF true DEFINE set all SELECT UNITS OWNER == SELFID INTO all UNITS all MAKE VISIBLE FOR ENEMY END END)",
              ScriptedGame::Adria);
    game.Load(R"(DEFINE set tanks FOR BOTH DECLARE WAR "Adria" GRANT_TECH(SELFID, "M_TankGun")
                 FOREACH int i IN {0, 1, 2, 3, 4} tanks += UNIT(CREATE_UNIT("Tank", @(0.4850, 0.2780) + @(0, 0.0008) * i)) END
                 ON TICK 20 UNITS tanks ATTACK ANY {Ground} OF ENEMY END)");
    game.Run(30);
    for (const Unit* target : game.UnitsOf(ScriptedGame::Adria)) {
        auto attacks = [&](const Unit* tank) { return HasOrderOfKind(*tank, otAttack, target); };
        // Five tanks on two targets can be spread no more evenly than 2 and 3. If they all took
        // the nearest one, the counts would be 5 and 0.
        EXPECT_THAT(std::ranges::count_if(game.UnitsOf(0), attacks), testing::AnyOf(2, 3));
    }
}

TEST(ScriptActions, ANationStopsBuildingInBothWorldsAtOneTick) {
    ScriptedGame game;
    ConstructionQueue& queue = referenceWorld->players[ScriptedGame::Adria].Construction;
    queue = {InitUnitConstructionItem(FindUnitTypeByName("Tank", true), ScriptedGame::Adria, false)};
    game.Load("ON TICK 42 SUSPEND PRODUCTION END", ScriptedGame::Adria);
    game.RunTo(100);
    // Work must have begun before it was suspended at tick 42. Otherwise the costs compared next
    // would be equal simply because nothing had been paid in either world.
    EXPECT_LT(queue.front().remainingCost, queue.front().totalCost);
    // By now both worlds are past tick 42. A world that stopped a tick later would have paid more
    // and have less remaining.
    EXPECT_EQ(queue.front().remainingCost, headWorld->players[ScriptedGame::Adria].Construction.front().remainingCost);
}

TEST(ScriptActions, RelationsStrategiesAndOffersChange) {
    ScriptedGame game;
    game.Load(R"(DEFINE set heard DEFINE int offer FOR AI
        ON EACH WAR_STARTED heard += "war"  ON CEASEFIRE heard += "cease-fire"  ON ALLIANCE_FORMED heard += "alliance"
        BLOCKATTACK ANYONE ELSE
        ATTACKFACTION "Gallia"
        CREATE ALLIANCE WITH "Anatolia"
        DEFEND "Italy"  DEFEND "Balkans"  DEFEND "Italy" STOP  INVASION "Gallia"
        BUILD "Tank"  SUSPEND AI  RESUME AI  SUSPEND TRANSPORT
        DISABLE MISSILES NUKE FOR ANYONE
        MESSAGE "Hello " + FACTION_ID("Adria") NoOK Position TopRight
        ON TICK 40 CEASEFIRE WITH "Gallia" Duration 500
        ON TICK 45 IF true offer = CREATE_OFFER(SELFID, 0, {{"Territory", "France"}, {"War", 2}, {"nothing"}})
            ADD_OFFER(offer, "Hardware", "Tank", 0) ADD_OFFER(offer, "Hardware", "Infantry", 5) END
    END)",
              ScriptedGame::Adria);
    // The statements that do not wait have been carried out by tick 10, while the events at ticks
    // 40 and 45 are still to come. War with player 0 can therefore be checked before the
    // cease-fire.
    game.RunTo(10);
    const AIStrategy& strategy = *GetStrategy(ScriptedGame::Adria);
    const Player& adria = PlayerTable[ScriptedGame::Adria];
    EXPECT_TRUE(IsAtWarWith(0, 1));
    EXPECT_TRUE(IsAlliedWith(ScriptedGame::Adria, ScriptedGame::Anatolia));
    // Bits stand for players. Blocking everyone else sets 0b1101 for player 1, and the attack on
    // player 0 then clears the lowest bit.
    EXPECT_EQ(NationOf(strategy).BlockedAttackBitscale.bits, 0b1100u) << "the block against Gallia alone is lifted";
    EXPECT_EQ(strategy.ForceGlobalAttackBitscale.bits, 1u);
    // Italy was added and taken out again by STOP, so only the Balkans remain.
    EXPECT_THAT(strategy.ForcedDefenceRegion, testing::ElementsAre(FindRegionByName("Balkans")->Index));
    // The script names a nation here, not a region, and one of its regions is chosen as the
    // target.
    EXPECT_THAT(strategy.ForcedInvasionRegion, testing::ElementsAre(FindRegionByName("France")->Index));
    EXPECT_TRUE(!adria.Suspended && adria.AIDiplomacySuspended && adria.AITransportSuspended);
    EXPECT_EQ(SlimPlayerSet(FindMissileTypeByName("NuclearBomb", true)->DisabledForPlayers.reference).bits, 0b1110)
        << "never for humans";
    // The ban names one category of missiles, so another category must keep an empty set of
    // players.
    EXPECT_EQ(SlimPlayerSet(FindMissileTypeByName("Bombs", true)->DisabledForPlayers.reference).bits, 0);
    EXPECT_EQ(MessagePopupState.text, "Hello 1");
    EXPECT_FALSE(MessagePopupState.okButton);
    game.RunTo(50);
    const OfferRef offer = FindOfferById(std::stoi(game.Value("offer", 1)));
    ASSERT_TRUE(offer);
    // The entry {"nothing"} names no known kind of item and is left out, while the two around it
    // are kept.
    EXPECT_EQ(offer->Requests, (OfferItemList{{OfferTerritory, FindRegionByName("France")->Index}, {OfferWar, 2}}));
    const auto hardware = [](const char* type, int count) {
        return OfferItem{OfferHardware, PackUnitTypeCount(GetGlobalTypeIndex(*FindUnitTypeByName(type, true)), count)};
    };
    // A count of 0 in ADD_OFFER still offers one tank, whereas 5 is taken as it stands.
    EXPECT_EQ(offer->Offers, (OfferItemList{hardware("Tank", 1), hardware("Infantry", 5)}));
    // The cease-fire began at tick 40 and lasts 500, so it is still in force at tick 50.
    EXPECT_TRUE(IsCeaseFireActive(0, 1));
    EXPECT_THAT(game.Value("heard", 1), testing::AllOf(testing::HasSubstr("war"), testing::HasSubstr("cease-fire"),
                                                       testing::HasSubstr("alliance")));
    ClearOffers();
}

TEST(ScriptActions, APauseComesAtTheTickOfItsStatementAndOnlyOnce) {
    ScriptedGame game;
    game.Load("DEFINE int n FOR BOTH ON TIME 50 IF true n++ SETGAMESPEED 0 END END");
    // Frames are counted here instead of waiting for a tick, because the tick stands still once
    // the pause has come and a later one would not be reached.
    for (int frame = 0; frame < 100; frame++) game.Frame();
    EXPECT_TRUE(IsPlayerPausing(0));
    // The head world gets to the statement first, but the pause may take hold only when the
    // reference world is at tick 50.
    EXPECT_EQ(referenceWorld->tick, 50);
    RequestResume(false);
    game.RunTo(120);
    // After the resumption the game runs well past tick 50, and the statement must not be carried
    // out a second time.
    EXPECT_EQ(game.Value("n"), "1");
}

TEST(ScriptActions, ANationThatHasLostItsPeopleGivesUp) {
    ScriptedGame game;
    game.Load(
        "DEFINE set heard FOR BOTH ON POPULATION OF ANYONE -> (string who) LESS 50 heard += who ON SURRENDERED 1 heard "
        "+= \"gave up\" END");
    // The share is taken of the original population, so the calls do not build on one another: the
    // second leaves 15 percent of the beginning, not 15 percent of 16.
    auto leave = [](double share) {
        for (auto& city : CurrentMap->Cities)
            if (city->Owner == 1) city->Population.fill(int32_t(city->OriginalPopulation * share));
        ScriptedGame::Run(5);
    };
    // With 16 percent left the population event fires, as that is below 50, but the nation holds
    // out. One percent less makes it surrender. The name stands in the set only once because an
    // event without EACH does not fire again.
    leave(0.16);
    EXPECT_EQ(game.Value("heard"), "{\"Adria\"}");
    leave(0.15);
    EXPECT_EQ(game.Value("heard"), "{\"Adria\", \"gave up\"}");
}

// Losses are measured against the people of the land that was a nation's from the beginning.
TEST(ScriptActions, LandIsAssignedWithItsPeople) {
    ScriptedGame game;
    // The present population is set against the reference figure and rounded to whole percents, so
    // a difference of a few people does not matter.
    const auto percentOf = [](int player) {
        return std::lround(100.0 * double(GetCityPopulations(WorldHalf::Head)[player]) /
                           PlayerTable[player].ReferencePopulation);
    };
    // The first region is taken out of the set before the transfer, so player 1 keeps it and stays
    // in the game.
    game.Load(R"(DEFINE set all FOR BOTH all = FACTION_REGIONS(1) all -= GET_FIRST(all) ASSIGN_REGION(2, all) END)");
    game.Run(200);
    for (int player : {ScriptedGame::Adria, ScriptedGame::Anatolia}) {
        EXPECT_TRUE(PlayerTable[player].Active);
        // Both must be at 100. If the reference figures did not move with the land, the giver
        // would fall below that and the receiver would rise above it.
        EXPECT_EQ(percentOf(player), 100);
    }
}

}  // namespace
