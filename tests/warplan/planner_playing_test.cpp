#include <set>

#include "core/ui_clock.h"
#include "hud/units/group_selection.h"
#include "menus/save_games.h"
#include "net/messages/pause.h"
#include "online/chat_panel.h"
#include "planning_game.h"
#include "remote_wire.h"
#include "running_game.h"
#include "seams/plans.h"
#include "session/view/event_log_panel.h"
#include "session/view/leaving.h"
#include "session/view/order_input.h"
#include "state/map/region.h"
#include "state/world_state.h"
#include "ui/cursors.h"
#include "units/orders/new_orders.h"
#include "units/selection_group.h"
#include "warplan/view/panel_parts.h"
#include "warplan/view/plan_panels.h"

namespace {

using namespace hudkit;

// In units of the layout.
constexpr Vec2 FirstButton{110, 1655};
constexpr float MenuPitch = 84, SimpleFoot = 1420, DetailedFoot = 1495, EditorGrid = 405;

class PlannerPlaying : public testing::Test {
  protected:
    PlannerPlaying() {
        FillStockpile();
        CurrentMap->AIDisabled = true;
        SetRelationInBothWorlds(CityNamed("Moscow").Owner, RelationWar);
        game.LookAt(0.49f, 0.27f, 8);
    }

    static ScreenPoint OnScreen(Vec2 place) { return {int(Sx(place.x)), int(Sy(place.y))}; }
    static SubPlanPanelState& State() { return GetPanelState(*ThePlans.OpenPlan); }
    Unit& Add(const char* type, const GlobePoint& place) {
        Unit& unit = *game.AddUnit(type, LocalPlayer, place.mapX, place.mapY);
        ClearUnitSelection();
        return unit;
    }

    // On the first place of the line, in units of the layout, at which the editor notes what is wanted.
    bool TryClickAlong(Vec2 from, Vec2 to, const std::function<bool(const PlanPanelHover&)>& wanted, float pitch = 30) {
        const int steps = std::max(int(std::hypot(to.x - from.x, to.y - from.y) / pitch), 1);
        for (int step = 0; step <= steps; step++) {
            const float share = float(step) / float(steps);
            const ScreenPoint place = OnScreen({std::lerp(from.x, to.x, share), std::lerp(from.y, to.y, share)});
            const ScreenPoint mouse = std::exchange(Input.mouse, place);
            DrawOpenPlan();
            Input.mouse = mouse;
            if (wanted(State().hover)) return game.Click(place), true;
        }
        return false;
    }
    void ClickAlong(Vec2 from, Vec2 to, const std::function<bool(const PlanPanelHover&)>& wanted) {
        EXPECT_TRUE(TryClickAlong(from, to, wanted)) << "from " << from.x << "," << from.y;
    }
    // In the row at this height or one of the next.
    void ClickType(float y, const char* type, PlanSide side) {
        auto wanted = [&](const PlanPanelHover& hover) { return hover.unitType == Type(type) && hover.side == side; };
        for (float row : {y, y + 60, y + 120, y + 180, y + 240})
            if (TryClickAlong({720, row}, {2800, row}, wanted, 60)) return;
        ADD_FAILURE() << "no " << type;
    }
    void ClickButton(float y, PlanButton button) {
        ClickAlong({2790, y}, {400, y}, [&](const PlanPanelHover& hover) { return hover.button == button; });
    }
    static ScreenPoint OnPreview(const GlobePoint& point) {
        const PlayerAISubPlan& shown = *State().selected;
        const Box& place = State().previewPlace;
        const float width = shown.PreviewZoom * place.width;
        return {int(place.x + std::fmod(shown.PreviewPan.x + width * point.mapX, width)),
                int(place.y + shown.PreviewPan.y + width / 2 * point.mapY)};
    }
    // From the lowest, 1.
    void ChooseFromMenu(int position, const char* picture = nullptr) {
        game.MoveMouse(OnScreen(FirstButton));
        game.MoveMouse(OnScreen({FirstButton.x, FirstButton.y - 38 - MenuPitch * float(position)}));
        game.Screenshot(picture);
        game.Do("click 1");
    }

    RunningGame game{"Maps/earth_8.txt", 0, ArmEverybody};
};

}  // namespace

TEST_F(PlannerPlaying, AStrikeIsPlannedNamedStartedAndStopped) {
    Unit& silo = Add("MissileSilo", Near("Madrid", 60, 0));
    game.Click(OnScreen(FirstButton));
    ASSERT_TRUE(IsPlanOpen());
    StrategicPlan& plan = *ThePlans.OpenPlan;
    const PlayerAISubPlan& strike = *plan.SubPlans.front();
    ClickType(470, "MissileSilo", PlanSide::Attackers);
    ClickType(1010, "VirtualCity", PlanSide::Targets);
    const int ally = CityNamed("Cairo").Owner;
    auto isEnemy = [](const PlanPanelHover& hover) { return hover.player == CityNamed("Moscow").Owner; };
    SetRelationInBothWorlds(ally, RelationPartnership);
    ClickAlong({2100, 400}, {2100, 600}, isEnemy);
    SetRelationInBothWorlds(ally, RelationPeace);
    EXPECT_FALSE(strike.GetTargetPlayerMask().Has(ally)) << "he wasn't listed";
    ClickAlong({2300, 900}, {2300, 1100},
               [](const PlanPanelHover& hover) { return hover.player == PlayerChooser::None; });
    ClickAlong({2100, 400}, {2100, 600}, isEnemy);
    game.Drag(OnScreen({2400, 1135}), OnScreen({2150, 1135}));
    EXPECT_LT(strike.MaxPlanRange, 12000);
    game.Click(OnScreen({800, 270}));
    ConnectWire(0, 1);
    for (const char* key : {"End", "2", "quotedbl", "Return"}) game.Press(key);
    EXPECT_EQ(plan.Name, "Alpha2");
    EXPECT_FALSE(IsChatPanelOpen()) << "Return was meant for the name";
    game.Press("Return");
    EXPECT_TRUE(IsChatPanelOpen());
    CloseChatPanel();
    Session.layer.reset();
    game.Screenshot("simple form");
    ClickButton(SimpleFoot, PlanOkButton);
    ASSERT_FALSE(IsPlanOpen());
    ASSERT_TRUE(game.RunUntil([&] { return GetPlannedOrders(silo); }, 50));

    ChooseFromMenu(4, "menu");
    game.RunTicks(40);
    EXPECT_TRUE(plan.IsRunning());
    EXPECT_TRUE(HasOrderOfKind(silo, otAttack));
    const float left = plan.GetTimeLeft();
    game.RunTicks(40);
    EXPECT_LT(plan.GetTimeLeft(), left);
    for (const bool strikes : {false, true}) {
        ChooseFromMenu(1);
        ClickType(470, "MissileSilo", PlanSide::Attackers);
        game.RunTicks(40);
        EXPECT_EQ(HasOrderOfKind(silo, otAttack), !strikes) << "what is edited waits for the OK";
        ClickButton(SimpleFoot, PlanOkButton);
        EXPECT_TRUE(game.RunUntil([&] { return HasOrderOfKind(silo, otAttack) == strikes; }, 200));
    }
    game.SetSpeed(0);
    ChooseFromMenu(2, "running");
    game.RunTicks(40);
    EXPECT_FALSE(plan.IsRunning());
    EXPECT_FALSE(HasOrderOfKind(silo, otAttack));

    ChooseFromMenu(3);
    game.RunTicks(40);
    EXPECT_TRUE(plan.IsRunning());
    EXPECT_FALSE(strike.InternalSync || strike.SimultaneousDestruction) << "the boxes show that nobody waits";
    ChooseFromMenu(2);
    game.RunTicks(40);
    ChooseFromMenu(1);
    EXPECT_FALSE(ThePlans.Slots[0]);
}

TEST_F(PlannerPlaying, ThePlanUnderTheMouseShowsItsOwnTargets) {
    const Unit& silo = Add("MissileSilo", Near("Madrid", 60, 0));
    std::vector<int> enemies{CityNamed("Moscow").Owner, CityNamed("Cairo").Owner};
    auto aimsAt = [&](int enemy) {
        const OrderList* orders = GetPlannedOrders(silo);
        return orders && std::ranges::any_of(*orders, [&](const UnitOrder& order) {
                   return order.target && order.target->Owner == enemy;
               });
    };
    for (int enemy : enemies) {
        SetRelationInBothWorlds(enemy, RelationWar);
        PlayerAISubPlan& strike = *OpenNewPlan()->SubPlans.front();
        strike.Attackers.ToggleUnitType(Type("MissileSilo"), false);
        strike.Targets.ToggleUnitType(Type("VirtualCity"), false);
        strike.EnemyBitscale = PlayerSet(enemy);
        CommitPlanEdit();
        ASSERT_TRUE(game.RunUntil([&] { return aimsAt(enemy); }, 50));
    }
    for (int round = 0; round < 4; round++) {
        const int shown = round % 2;
        for (StrategicPlan* plan : ThePlans.List()) plan->ReplanCountdown = 10000;  // just renewed
        game.MoveMouse(OnScreen({FirstButton.x + 162 * float(shown), FirstButton.y}));
        ASSERT_EQ(ThePlans.HoveredPlan, ThePlans.Slots[size_t(shown)].get());
        EXPECT_TRUE(game.RunUntil([&] { return aimsAt(enemies[size_t(shown)]); }, 50)) << round;
        EXPECT_FALSE(aimsAt(enemies[size_t(1 - shown)])) << round;
    }
}

TEST_F(PlannerPlaying, ASaveHasTheLastOrderAndTakesNoTimeFromAPlan) {
    const GlobePoint place = Near("Madrid", 60, 0);
    Unit &tank = Add("Tank", place), &silo = Add("MissileSilo", Near("Madrid", -60, 0));
    StrategicPlan& plan = *OpenNewPlan();
    plan.SubPlans.front()->Attackers.ToggleUnitType(silo.Type, false);
    plan.SubPlans.front()->Targets.ToggleUnitType(CityUnitType, false);
    CommitPlanEdit();
    game.SetSpeed(1);
    plan.CommandAll(PlayerAISubPlan::Continue);
    ASSERT_TRUE(game.RunUntil([&] { return plan.SubPlans.front()->Elapsed > 0; }));

    const float left = plan.GetTimeLeft();
    const int64_t tick = referenceWorld->tick;
    GiveOrder(tank, InitMoveOrder(Near("Madrid", 90, 0)), true);
    ASSERT_TRUE(QuickSave(false));
    EXPECT_TRUE(HasOrderOfKind(tank, otGoto));
    EXPECT_NEAR(left - plan.GetTimeLeft(), float(referenceWorld->tick - tick) * TickTime, TickTime);
}

TEST_F(PlannerPlaying, AStrikeKeepsItsTimingInTheMenuAndWhoIsToldToStop) {
    Add("MissileSubmarine", Near("Madrid", -3000, 0));
    Unit& silo = Add("MissileSilo", Near("Madrid", 60, 0));
    StrategicPlan& plan = *OpenNewPlan();
    PlayerAISubPlan& strike = *plan.SubPlans.front();
    for (const char* type : {"MissileSilo", "MissileSubmarine"}) strike.Attackers.ToggleUnitType(Type(type), false);
    strike.Targets.ToggleUnitType(CityUnitType, false);
    CommitPlanEdit();
    game.SetSpeed(1);
    plan.CommandAll(PlayerAISubPlan::Continue);
    ASSERT_TRUE(game.RunUntil([&] { return HasOrderOfKind(silo, otWait); }));

    game.screen.reset();
    WhenWorldIsFree(LeaveGame)();
    RunSinglePlayerGame();
    game.Enter();
    game.RunTicks(30);
    EXPECT_TRUE(plan.IsRunning());
    EXPECT_TRUE(HasOrderOfKind(silo, otWait));
    EXPECT_FALSE(strike.CurrentTarget.empty());

    Select(silo, false);
    game.Frames(2);
    game.Press("x");
    EXPECT_NE(GetClickAnswer().words.find(plan.GetDisplayName()), std::string::npos) << "it goes on with the silo";
}

TEST_F(PlannerPlaying, AStrikeKeepsToItsGroup) {
    Stock(LocalPlayer, "SubmarineMissile", 20);
    std::vector<Unit*> boats;
    for (float east : {-3000.f, -2700.f, -2400.f, -2100.f})
        boats.push_back(&Add("MissileSubmarine", Near("Madrid", east, 0)));
    auto makeGroup = [&](Unit& one, Unit& other) {
        ClearUnitSelection();
        Select(one, false);
        Select(other, false);
        game.Frames(2);
        return AssignSelectionGroup(-1);
    };
    const int striking = makeGroup(*boats[0], *boats[1]);
    StrategicPlan& plan = *OpenNewPlan();
    PlayerAISubPlan& strike = *plan.SubPlans.front();
    strike.Attackers.ToggleUnitType(Type("MissileSubmarine"), false);
    strike.Attackers.ToggleSelectionGroup(striking);
    strike.Targets.ToggleUnitType(CityUnitType, true);
    strike.EnemyBitscale = PlayerSet(CityNamed("Moscow").Owner);
    CommitPlanEdit();
    auto attackersAfter = [&](PlayerAISubPlan::Order command) {
        EXPECT_TRUE(game.RunUntil([&] { return strike.ComputeState == PlayerAISubPlan::Idle; }, 200));
        strike.Command(command);
        EXPECT_TRUE(game.RunUntil([&] { return strike.ComputeState == PlayerAISubPlan::Idle; }, 200));
        return std::set<Unit*>(strike.Attacker.begin(), strike.Attacker.end());
    };
    const std::set<Unit*> attackers{boats[0], boats[1]};
    constexpr int OtherKey = 6;
    AssignSelectionGroup(OtherKey);
    EXPECT_EQ(attackersAfter(PlayerAISubPlan::Refresh), attackers);
    ASSERT_EQ(attackersAfter(PlayerAISubPlan::Continue), attackers);
    ClearSelectionGroupByNumber(OtherKey);
    game.Frames(5);
    ASSERT_FALSE(FindSelectionGroup(LocalPlayer, OtherKey));
    makeGroup(*boats[2], *boats[3]);
    EXPECT_EQ(attackersAfter(PlayerAISubPlan::Continue), attackers);
    EXPECT_EQ(attackersAfter(PlayerAISubPlan::Refresh), std::set<Unit*>());
    EXPECT_EQ(strike.Obstacle, StrikeObstacle::GroupGone);
}

TEST_F(PlannerPlaying, SubPlansGetRegionsAndAreas) {
    Add("MissileSilo", Near("Madrid", 60, 0));
    StrategicPlan& plan = *OpenNewPlan();
    ClickButton(SimpleFoot, DetailedViewButton);
    ClickButton(DetailedFoot, EditAttackersButton);
    ClickType(EditorGrid, "MissileSilo", PlanSide::Attackers);
    plan.SubPlans.front()->EnemyBitscale = GetActivePlayerMask();  // many regions to choose from
    ClickButton(DetailedFoot, EditTargetsButton);
    ClickType(EditorGrid + 106, "VirtualCity", PlanSide::Targets);
    game.Drag(OnScreen({1542, 700}), OnScreen({1542, 900}));
    EXPECT_GT(State().regionList.offset, Sy(200));
    ClickButton(1395, PickRegionsButton);
    const PlayerAIGroupCollection& targets = plan.SubPlans.front()->Targets;
    game.Click(OnPreview(Near("Moscow", 200, 0)));
    EXPECT_TRUE(targets.HasRegion(CityNamed("Moscow").RegionIndex));
    ClickButton(1280, PickAreasButton);
    game.Drag(OnPreview(Near("Cairo", 0, 0)), OnPreview(Near("Cairo", 0, 1000)));
    ASSERT_EQ(targets.Areas.size(), 2u);
    EXPECT_NEAR(targets.Areas[1].Circle.radius * KmPerRadian, 1000, 150);
    const float zoom = State().selected->PreviewZoom, gameZoom = CurrentMap->TargetMapScale;
    game.Do("click 4");
    EXPECT_TRUE(game.RunUntil([&] { return State().selected->PreviewZoom > zoom; }, 20));
    EXPECT_EQ(CurrentMap->TargetMapScale, gameZoom);
    game.Screenshot("areas");
    game.Press("Escape");
    game.Press("Escape");
    ASSERT_TRUE(IsPlanOpen());
    EXPECT_EQ(State().editor, PlanSide::Neither);

    ClickAlong({700, 500}, {700, 1000}, &PlanPanelHover::addButton);
    ClickAlong({720, 600}, {720, 1000}, &PlanPanelHover::planType);
    ASSERT_EQ(plan.SubPlans.size(), 2u);
    EXPECT_EQ(plan.SubPlans[1]->PlanType, OccupationPlan);
    game.Screenshot("two sub-plans");

    plan.SubPlans[0]->Attackers.AllowedTypes.clear();
    ClickAlong({720, 250}, {720, 500}, [](const PlanPanelHover& hover) { return hover.button == EditAttackersButton; });
    EXPECT_EQ(State().selected, plan.SubPlans[0].get()) << "the button of another row selects it";
    EXPECT_EQ(State().editor, PlanSide::Attackers);
    game.Press("Escape");

    game.Press("Escape");
    EXPECT_FALSE(ThePlans.Slots[0]) << "a new plan that is cancelled goes";
}

// Who presses Space in that moment wants the game to stop.
TEST_F(PlannerPlaying, SpaceEndsNoPauseThatHasJustBegun) {
    ASSERT_TRUE(OpenNewPlan());
    if (!IsPlayerPausing(LocalPlayer)) RequestPause(true);
    game.Frames(10);
    OpenEventLogForPause(nullptr);
    game.Press("space");
    game.Frames(10);
    EXPECT_TRUE(IsPlayerPausing(LocalPlayer));
}

// An event pauses the game and opens the journal while the hand is on its way.
TEST_F(PlannerPlaying, TheJournalTakesNoClickThatWasMeantForWhatItCovers) {
    Add("MissileSilo", Near("Madrid", 60, 0));
    StrategicPlan& plan = *OpenNewPlan();
    plan.SubPlans.front()->Attackers.ToggleUnitType(Type("MissileSilo"), false);
    plan.SubPlans.front()->Targets.ToggleUnitType(CityUnitType, false);
    CommitPlanEdit();
    for (WorldState* world : {referenceWorld, headWorld})  // the journal begins under the reserve
        for (size_t i = 0; i < 18; i++) AddUnitTypeCount(world->players[0].AvailableUnits, UnitTypes()[i], 1);
    constexpr int CityBesieged = 2165;
    for (const auto& city : CurrentMap->Cities) PostEvent(CityBesieged, city->Position, {.city = city.get()});
    auto openJournal = [&] {
        OpenEventLogForPause(nullptr);
        game.Frames(25);
    };
    const float shift = CurrentMap->MapShiftX;

    game.MoveMouse(OnScreen({600, 900}));
    game.Do("mousedown 1");
    openJournal();
    game.Do("mouseup 1");
    EXPECT_TRUE(IsEventLogOpen());
    CloseEventLog();
    game.Frames(25);

    game.MoveMouse(OnScreen(FirstButton));
    game.MoveMouse(OnScreen({FirstButton.x, FirstButton.y - 38 - MenuPitch * 4}));
    openJournal();
    game.Screenshot("journal and plan menu");
    game.Do("click 1");
    EXPECT_TRUE(plan.SubPlans.front()->IsAboutToStart() || plan.IsRunning());
    EXPECT_EQ(CurrentMap->MapShiftX, shift);
}
