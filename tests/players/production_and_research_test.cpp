#include "core/files/file.h"
#include "core/memory/bit_stream.h"
#include "core/text/parser.h"
#include "net/message_queue.h"
#include "players/economy/espionage_actions.h"
#include "players/economy/production.h"
#include "players/economy/research_effects.h"
#include "rule_data.h"
#include "rules/construction_items.h"
#include "rules/espionage.h"
#include "rules/level_rules.h"
#include "rules/technologies/registry.h"
#include "rules/technologies/research.h"
#include "rules/units/hosting.h"
#include "state/player.h"
#include "state/world_state.h"

using testing::ElementsAre;

// Two nations with the starter rules, in the world that decides.
class Nations : public testing::Test {
  protected:
    Nations() {
        EXPECT_EQ(data.Load(), "");
        world.isHead = true;
        headWorld = referenceWorld = &world;
        SetThreadWorldState(&world);
        PlayerCount = 2;
        LocalPlayer = 0;
        for (int i = 0; i < PlayerCount; i++) PlayerTable[i].Active = true;
        ResetTechnologyResearchState();
    }
    ~Nations() override {
        ClearMessageQueue();
        headWorld = referenceWorld = nullptr;
        SetThreadWorldState(nullptr);
        for (Player& player : PlayerTable) ResetPlayer(player);
        PlayerCount = 0;
    }
    void Order(const char* type) {
        state.Construction.push_back(InitUnitConstructionItem(FindUnitTypeByName(type, true), 0, false));
    }
    int Reserve(const char* type) const {
        for (const UnitTypeCountNode& node : state.AvailableUnits)
            if (node.type->Name == type) return node.count;
        return 0;
    }
    static Technology& Tech(const char* name) { return *FindTechnologyByName(name, true); }

    RuleData data;
    WorldState world;
    PlayerWorldState& state = world.players[0];
};

using Production = Nations;
using Research = Nations;
using Espionage = Nations;

TEST_F(Production, PointsGoThroughTheQueueUntilAHeldItem) {
    Order("Tank");
    Order("Infantry");
    Order("Tank");
    Order("Tank");
    state.Construction.back().hold = true;
    const float tank = state.Construction.front().totalCost;
    ASSERT_GT(tank, 1);

    RunConstructionQueue(0, tank);  // exactly enough
    EXPECT_EQ(Reserve("Tank"), 1);
    ASSERT_EQ(state.Construction.size(), 3u);
    const float infantry = state.Construction.front().remainingCost;
    RunConstructionQueue(0, infantry + 1);
    EXPECT_EQ(Reserve("Infantry"), 1);
    EXPECT_FLOAT_EQ(state.Construction.front().remainingCost, tank - 1);
    RunConstructionQueue(0, 10 * tank);
    EXPECT_EQ(Reserve("Tank"), 2);
    ASSERT_EQ(state.Construction.size(), 1u);
    EXPECT_EQ(state.Construction.front().remainingCost, tank);

    // In the world that follows a message brings the unit.
    world.isHead = false;
    state.Construction.front().hold = false;
    RunConstructionQueue(0, tank);
    EXPECT_TRUE(state.Construction.empty());
    EXPECT_EQ(Reserve("Tank"), 2);
}

TEST_F(Production, ItemsSurviveAFileAndAStream) {
    ConstructionItem tank = InitUnitConstructionItem(FindUnitTypeByName("Tank", true), 0, false);
    tank.remainingCost = 0.5f;
    tank.opt = 3;
    const ConstructionItem missile =
        InitMissileConstructionItem(FindMissileTypeByName("CruiseMissile", true), 0, false);
    for (const ConstructionItem& item : {tank, missile}) {
        FileStruct file;
        ASSERT_TRUE(file.Open("item.txt", "wb"));
        WriteConstructionItem(item, file);
        file.Close();
        BitStream stream;
        WriteConstructionItemStream(item, stream);

        ConstructionItem read[2];
        Parser reader;
        ASSERT_TRUE(reader.OpenFile("item.txt"));
        EXPECT_TRUE(ReadConstructionItem(read[0], reader, false));
        EXPECT_TRUE(ReadConstructionItemStream(read[1], stream));
        for (const ConstructionItem& copy : read) {
            EXPECT_EQ(copy.unitType, item.unitType);
            EXPECT_EQ(copy.missileType, item.missileType);
            EXPECT_FLOAT_EQ(copy.totalCost, item.totalCost);
            EXPECT_FLOAT_EQ(copy.remainingCost, item.remainingCost);
            EXPECT_EQ(copy.opt, item.opt);
            EXPECT_NE(copy.id, item.id);
        }
    }
    // A type that has gone from the rules must not enter a queue.
    ConstructionItem unknown;
    Parser reader = Parser::FromText("ci unit \"Trireme\" 1 1", "item.txt");
    EXPECT_FALSE(ReadConstructionItem(unknown, reader, true));
}

TEST_F(Research, PointsGoToWhatIsMissingFirst) {
    auto spend = [](float points) {
        if (Technology* paid = AddResearchPoints(0, points)) CompleteResearch(*paid, 0, false, true);
    };
    Technology &infantry = Tech("U_Infantry"), &tank = Tech("U_Tank");
    state.CurrentResearch = {&tank, &Tech("U_Frigate")};
    const float ahead = TechLevelRules.NextLevelMultiplier;  // tanks are a level above the nation
    spend(infantry.points / 2);
    EXPECT_FLOAT_EQ(GetProgress(infantry, 0), infantry.points / 2);
    spend(infantry.points / 2 + 1);
    EXPECT_TRUE(IsTechnologyResearched(infantry, 0));
    EXPECT_FALSE(IsTechnologyResearched(infantry, 1));
    EXPECT_FLOAT_EQ(world.localResearchPoints, 1);  // what was left over
    spend(tank.points * ahead);
    EXPECT_TRUE(IsTechnologyResearched(tank, 0));
    EXPECT_THAT(state.CurrentResearch, ElementsAre(&Tech("U_Frigate")));

    // What isn't due yet waits, and the next one gets the points.
    Technology &artillery = Tech("U_Artillery"), &frigate = Tech("U_Frigate");
    artillery.availableFrom = 1000;
    state.CurrentResearch = {&artillery, &frigate};
    for (auto [tick, due] : {std::pair(999, &frigate), {1000, &artillery}}) {
        world.tick = tick;
        const float before = GetProgress(*due, 0);
        spend(1);
        EXPECT_GT(GetProgress(*due, 0), before) << tick;
    }
    artillery.availableFrom = 0;
    state.CurrentResearch = {&frigate};

    // The world that follows waits for the message that completes it.
    world.isHead = false;
    spend(100000);
    EXPECT_FALSE(IsTechnologyResearched(Tech("U_Frigate"), 0));
    EXPECT_FLOAT_EQ(GetProgress(Tech("U_Frigate"), 0), Tech("U_Frigate").points * 0.99f);
}

TEST_F(Research, SuccessorsReplaceTypesInQueueAndReserve) {
    data.Mod("Units/Units.txt", "[UNIT] \"Infantry\" MODIFY ChangeTypeOnTech \"L_Robotics\" \"Tank\"\n");
    ASSERT_EQ(data.Load(), "");
    Order("Infantry");
    state.Construction.front().remainingCost /= 2;
    // People get them in deliveries, which stay apart.
    for (int delivered : {100, 200})
        state.AvailableUnits.push_back({FindUnitTypeByName("Infantry", true), 2, delivered});
    CompleteResearch(Tech("L_Robotics"), 0, true, true);
    for (const UnitTypeCountNode& delivery : state.AvailableUnits) EXPECT_EQ(delivery.type->Name, "Tank");
    const ConstructionItem& item = state.Construction.front();
    EXPECT_EQ(item.unitType->Name, "Tank");
    EXPECT_FLOAT_EQ(item.remainingCost, item.totalCost / 2);
}

TEST_F(Espionage, TechnologiesAreFoundOutAndThenStolen) {
    Technology& tank = Tech("U_Tank");
    for (int player : {0, 1}) SetTechnologyProgress(Tech("U_Infantry"), player, 1e6f);
    EXPECT_TRUE(IsEspionageActionPossible(0, 1, RevealTechnology));  // the infantry
    PerformEspionageAction(0, 1, RevealTechnology);
    EXPECT_FALSE(IsEspionageActionPossible(0, 1, RevealTechnology));

    SetTechnologyProgress(tank, 1, tank.points);
    EXPECT_FALSE(IsEspionageActionPossible(0, 1, StealTechnology));
    PerformEspionageAction(0, 1, RevealTechnology);
    EXPECT_TRUE(IsEspionageActionPossible(0, 1, StealTechnology));
    PerformEspionageAction(0, 1, StealTechnology);
    EXPECT_TRUE(IsTechnologyResearched(tank, 0));

    EXPECT_FALSE(IsEspionageActionPossible(0, 1, RevealConstruction));
    world.players[1].Construction.push_back(InitUnitConstructionItem(FindUnitTypeByName("Tank", true), 1, false));
    PerformEspionageAction(0, 1, RevealConstruction);
    EXPECT_EQ(state.LastKnownConstruction[1], FindUnitTypeByName("Tank", true));
    EXPECT_FALSE(IsEspionageActionPossible(0, 1, RevealUnit));
}

TEST_F(Espionage, TheNextStepTowardsAKnownTechnologyCanBeStolen) {
    Technology &step = Tech("U_Tank"), &goal = Tech("L_CompositeArmour");
    for (int player : {0, 1}) SetTechnologyProgress(Tech("U_Infantry"), player, 1e6f);
    for (Technology* technology : {&step, &goal}) SetTechnologyProgress(*technology, 1, technology->points);
    state.SpyTech[1] = {{&goal, 1}};
    PerformEspionageAction(0, 1, StealTechnology);
    EXPECT_FALSE(IsTechnologyResearched(step, 0));
    state.SpecificTechToSpy = &step;
    for (int attempt = 0; attempt < 50 && state.SpecificTechToSpy; attempt++)
        PerformEspionageAction(0, 1, StealTechnology);
    EXPECT_TRUE(IsTechnologyResearched(step, 0));
}
