
#include "core/files/file.h"
#include "planning_game.h"
#include "session/files/saved_games.h"
#include "state/map/region.h"
#include "units/selection_group.h"
#include "warplan/bucket_sort.h"
#include "warplan/plan_files.h"
#include "warplan/view/panel_parts.h"

namespace {

using Plans = PlanningGame;

std::string UserFile(const char* name) {
    std::vector<uint8_t> bytes;
    EXPECT_TRUE(ReadWholeFile(name, bytes));
    return {bytes.begin(), bytes.end()};
}

void PutUserFile(const char* name, const std::string& text) {
    FileStruct file;
    file.Open(name, "wt", true);
    file.Write(text.data(), text.size());
    file.Close();
}

std::string TableText() {
    FileStruct file;
    file.Open("plans.txt", "wt", true);
    WriteStrategicPlans(file, true);
    file.Close();
    return UserFile("plans.txt");
}

std::vector<Unit*> UnitsOf(const GatheredUnits& gathered) {
    std::vector<Unit*> units;
    for (const GatheredUnit& entry : gathered) units.push_back(entry.unit);
    return units;
}

}  // namespace

TEST_F(Plans, AFileHoldsThePlanAndNeverStartsIt) {
    const std::string text = R"(SaveName "Plan \"B\""
[STRATEGIC_PLAN]
  Name "Dawn"
  Icon 7
PlayerAISubPlan
  PlanType 0
  Attackers
PlayerAIGroupData
  AllowedTypes
  UnitType "MissileSilo"
PlayerAIGroupCollection Group 2
  Targets
PlayerAIGroupData
  AllowedTypes
  UnitType "VirtualCity" pri 2
  UnitType "AirBase" pri 0
PlayerAIGroupCollection Region 258
PlayerAIGroupCollection PointPlusRadius 0.500000 0.250000 0.125000
  RegionsToDefendFrom 1
  Region 4
  EnemyBitscale -2
  ExcludeAllies 0
  IncludeEnemies 1
  AllowSpecial
  SuicideAttack
  MaxPlanRange 5000.000000
)";
    PutUserFile("in.wp", text + "  Started 1.0 of 2.0 at 7\n");
    StrategicPlan plan;
    ASSERT_TRUE(ReadPlanFile(plan, "in.wp"));
    EXPECT_FALSE(plan.IsRunning());
    ASSERT_TRUE(WritePlanFile(plan, "out.wp", "Plan \"B\""));
    EXPECT_EQ(UserFile("out.wp"), text);

    const int former = std::exchange(LocalPlayer, enemy);
    StrategicPlan ofAnother;
    ASSERT_TRUE(ReadPlanFile(ofAnother, "in.wp"));
    EXPECT_TRUE(ofAnother.SubPlans[0]->EnemyBitscale.Has(former));
    LocalPlayer = former;

    std::string ofLargerMap = text;
    ofLargerMap.replace(text.find("Region 258"), 10, "Region 200");
    for (const std::string& damaged : {text.substr(0, text.size() / 2), std::string("deleted "),
                                       std::string("SaveName \"x\" [STRATEGIC_PLAN] Name \"y\" Attack \"nobody\""),
                                       text.substr(0, text.find("From 1")) + "From 2000000000", ofLargerMap}) {
        PutUserFile("in.wp", damaged);
        EXPECT_FALSE(ReadPlanFile(plan, "in.wp")) << damaged;
        WritePlanFile(plan, "out.wp", "Plan \"B\"");
        EXPECT_EQ(UserFile("out.wp"), text);
    }
}

TEST_F(Plans, OldSectionsBecomeOneSubPlanAndStrangeOnesDoNoHarm) {
    std::string text = "[STRATEGIC_PLAN] Icon 4000 Attack \"" + PlayerTable[enemy].Id +
                       "\" InternalSync Command 0 \"Tank\" Command 0 \"Unknown\" Unit 99 Attack 1 \"AirBase\"\n";
    for (int i = 0; i < 6; i++) text += "[STRATEGIC_PLAN]\n";
    Parser reader = Parser::FromText(text + "PlayerRace", "old");
    ReadStrategicPlans(reader);
    EXPECT_TRUE(reader.MatchKeyword("PlayerRace"));
    EXPECT_EQ(ThePlans.Slots[0]->Icon, NoPlanIcon);
    ASSERT_EQ(ThePlans.Slots[0]->SubPlans.size(), 1u);
    const PlayerAISubPlan& old = *ThePlans.Slots[0]->SubPlans[0];
    EXPECT_EQ(old.EnemyBitscale, PlayerSet(enemy));
    EXPECT_TRUE(old.InternalSync && old.AllowNuclear && !old.AutoContinue);
    EXPECT_EQ(old.Attackers.AllowedTypes.size(), 1u);
    EXPECT_EQ(old.Targets.AllowedTypes.at(0).count, 1);
}

TEST_F(Plans, ARunningPlanGoesOnAfterSavingAndLoading) {
    Add("MissileSubmarine", LocalPlayer, Near("Madrid", -3000, 0));
    PlayerAISubPlan& strike = MakePlan({"MissileSubmarine"}, {"VirtualCity"});
    strike.StrikeAtOnce();
    Run(strike, PlayerAISubPlan::Restart);
    MakePlan({"Tank"}, {"AirBase"});
    strike.Duration = 0;  // the next wave follows
    Frames(100);
    const std::string before = TableText();
    EXPECT_THAT(before, testing::ContainsRegex("  Started [0-9.]+ of [0-9.]+ at [0-9]+\n  Attacker [0-9]+\n"));
    ASSERT_NE(before.find("CurrentTarget"), std::string::npos);
    OpenPlanForEdit(*ThePlans.Slots[0]);
    ThePlans.OpenPlan->SubPlans[0]->EnemyBitscale = {};
    WriteWorldText("world.txt");
    std::string world = UserFile("world.txt");
    world.insert(world.find('\n', world.find("  Started ")), " Untimed");  // as older programs wrote
    PutUserFile("world.txt", world);

    match.LoadSave("world.txt");
    TakeCommand();
    EXPECT_EQ(TableText(), before);
    EXPECT_TRUE(RunUntil([] { return !referenceWorld->missiles.empty(); }, 20000));
}

TEST_F(Plans, AWaveThatBeginsWhileTheGameIsSavedAlsoBeginsAfterLoading) {
    const Unit& silo = Add("MissileSilo", LocalPlayer, Near("Madrid", 60, 0));
    const uint32_t uid = silo.UID;
    for (WorldState* world : {referenceWorld, headWorld}) world->noNukesTimer = referenceWorld->tick + 100;
    PlayerAISubPlan& strike = MakePlan({"MissileSilo"}, {"VirtualCity"});
    strike.Command(PlayerAISubPlan::Continue);
    WriteWorldText("started.txt");
    ASSERT_TRUE(RunUntil([&] { return strike.IsHeldBack(); }));
    ASSERT_TRUE(RunUntil([&] { return !strike.IsHeldBack(); }));
    WriteWorldText("planned.txt");
    ASSERT_TRUE(RunUntil([&] { return silo.PendingOrders.has_value(); }));
    ASSERT_TRUE(silo.CurrentOrder.empty());
    WriteWorldText("sent.txt");

    for (const char* save : {"started.txt", "planned.txt", "sent.txt"}) {
        match.LoadSave(save);
        TakeCommand();
        EXPECT_TRUE(RunUntil([&] { return HasOrderOfKind(*FindUnitByUID(uid), otAttack); })) << save;
    }
}

TEST_F(Plans, CancellingRestoresAndDeletingMovesLaterPlansUp) {
    Unit& tank = Add("Tank", LocalPlayer, Near("Madrid", 50, 0));
    for (int icon : {2, 1, 3, 6, 4}) {
        EXPECT_EQ(OpenNewPlan()->Icon, icon);
        CommitPlanEdit();
    }
    EXPECT_FALSE(OpenNewPlan());

    const std::string before = TableText();
    OpenPlanForEdit(*ThePlans.Slots[3]);
    ThePlans.OpenPlan->Rename("Other");
    ThePlans.OpenPlan->SubPlans[0]->Attackers.ToggleUnitType(tank.Type, false);
    Frames(3);
    CancelPlanEdit();
    EXPECT_EQ(TableText(), before);

    tank.ExcludedFromStrikePlan = 0b01011;
    const StrategicPlan& fourth = *ThePlans.Slots[3];
    DeletePlanSlot(*ThePlans.Slots[1]);
    EXPECT_EQ(GetPlanSlotIndex(fourth), 2);
    EXPECT_EQ(tank.ExcludedFromStrikePlan, 0b00101);
    EXPECT_EQ(OpenNewPlan()->Icon, 1);
    CancelPlanEdit();
    EXPECT_FALSE(ThePlans.Slots[4]);
}

TEST_F(Plans, WhoComesBackFindsHisPlansAtRestAndDeletedOnesGone) {
    Add("MissileSubmarine", LocalPlayer, Near("Madrid", -3000, 0));
    Unit& spared = Add("Tank", LocalPlayer, Near("Madrid", 50, 0));
    spared.ExcludedFromStrikePlan = 1;
    PlayerAISubPlan& strike = MakePlan({"MissileSubmarine"}, {"VirtualCity"});
    MakePlan({"Tank"}, {"AirBase"});
    Run(strike, PlayerAISubPlan::Restart);
    Session.layer = std::make_unique<SocketLayer>(-1, 1, 2);
    OpenPlanForEdit(*ThePlans.Slots[0]);
    CommitPlanEdit();
    ASSERT_TRUE(ThePlans.Slots[0]->IsRunning());
    DeletePlanSlot(*ThePlans.Slots[1]);

    spared.ExcludedFromStrikePlan = 0;  // the world that comes doesn't know it
    ReadReconnectPlans();
    EXPECT_EQ(spared.ExcludedFromStrikePlan, 1);
    Session.layer.reset();
    EXPECT_EQ(ThePlans.List().size(), 1u);
    EXPECT_FALSE(ThePlans.Slots[0]->IsRunning());
    EXPECT_EQ(ThePlans.Slots[0]->SubPlans[0]->Attackers.AllowedTypes.size(), 1u);
}

TEST_F(Plans, AreasNarrowWhatIsGathered) {
    Unit& home = Add("Tank", LocalPlayer, Near("Madrid", 50, 0));
    Unit& abroad = Add("Tank", LocalPlayer, Near("Moscow", 0, 200));
    Unit& atSea = Add("MissileSubmarine", LocalPlayer, Near("Madrid", -3000, 0));
    const PlayerAIGroupArea homeRegion{.Region = CityNamed("Madrid").RegionIndex},
        circle{.Circle = {home.Position, 0.01f}};
    const std::pair<std::vector<PlayerAIGroupArea>, std::vector<Unit*>> cases[] = {
        {{}, {&home, &abroad, &atSea}},
        {{homeRegion, circle}, {&home}},
        {{{.Region = FirstPlayerTerritory + enemy}}, {&abroad}},
        {{{.Region = RemainingTerritory}}, {&abroad, &atSea}},
        {{{.Region = 300}}, {&abroad}},
        {{{.Group = 3}}, {}},
    };
    PlayerAIGroupCollection collection;
    for (UnitType* type : {home.Type, atSea.Type}) collection.ToggleUnitType(type, false);
    for (const auto& [areas, expected] : cases) {
        collection.Areas = areas;
        EXPECT_TRUE(std::ranges::is_permutation(UnitsOf(Gather(collection, OwnUnits)), expected)) << areas.size();
    }

    // Nobody learns by drawing circles where a ship is that he has lost sight of.
    Unit& lost = Add("MissileSubmarine", enemy, Near("Lisbon", -2500, 0));
    lost.Visibility[LocalPlayer].ghost = true;
    lost.Visibility[LocalPlayer].pos = Near("Lisbon", -500, 0);
    for (float east : {-500.f, -2500.f}) {
        collection.Areas = {{.Circle = {Near("Lisbon", east, 0), 0.01f}}};
        EXPECT_EQ(Gather(collection, PlayerSet(enemy)).size(), east == -500 ? 1u : 0u);
    }
    for (int number : {2, 10}) {
        FindOrAddGroup(LocalPlayer, number).members = {{&abroad, abroad.UID}};
        collection.Areas.clear();
        collection.ToggleSelectionGroup(number);
        EXPECT_THAT(UnitsOf(Gather(collection, OwnUnits)), testing::ElementsAre(&abroad)) << "group " << number;
    }
}

TEST(BucketSort, GivesWhatAStableSortGives) {
    std::mt19937 random(1);
    using Item = std::pair<float, int>;
    for (const std::function<float()>& score : std::initializer_list<std::function<float()>>{
             [&] { return float(random() % 100000); }, [&] { return float(random() % 3); }, [] { return 5.f; },
             [&] { return std::exp(float(random() % 8000) / 100); }}) {
        std::vector<Item> items;
        for (int i = 0; i < 5000; i++) items.emplace_back(score(), i);
        auto linear = items, root = items;
        std::ranges::stable_sort(items, std::greater(), &Item::first);
        BucketSortScoredList(std::span(linear), &Item::first);
        BucketSortScoredListSqrt(std::span(root), &Item::first);
        EXPECT_EQ(linear, items);
        EXPECT_EQ(root, items);
    }
}

TEST(PlanPreview, PointsOnBothSidesOfTheSeamGetTheNarrowBox) {
    const Box box = ComputeWrappedBounds({{0.95f, 0.2f}, {0.05f, 0.4f}});
    EXPECT_NEAR(box.x, 0.95f, 1e-5);
    EXPECT_NEAR(box.width, 0.1f, 1e-5);
    EXPECT_NEAR(box.height, 0.2f, 1e-5);
}
