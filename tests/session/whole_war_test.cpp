/*
 * Plays one long battle in which player 0 has to take the region of Rome from player 1. AddPlan
 * opens and shapes a sub-plan, the test picks its targets, and StartPlan commits the edit and then
 * commands the same object. Screen passes, frames and quick saves then alternate until the owner
 * changes.
 */
#include "battle.h"
#include "hud/hud.h"
#include "menus/save_games.h"
#include "warplan/strategic_plan.h"
#include "warplan/view/plan_editing.h"

namespace {

PlayerAISubPlan& AddPlan(SubPlanType type) {
    PlayerAISubPlan& plan = *OpenNewPlan()->SubPlans.front();
    plan.PlanType = type;
    plan.ApplyPlanType(false);
    plan.EnemyBitscale = PlayerSet(1);
    return plan;
}

void StartPlan(PlayerAISubPlan& plan) {
    CommitPlanEdit();
    plan.Command(PlayerAISubPlan::Restart);
}

}  // namespace

// All at once, on the game's own threads: this is where the thread sanitiser finds what they share unguarded.
TEST(WholeWar, ARegionIsTakenByPlanWhileComputerPlayersThinkPanelsAreOpenAndGamesAreSaved) {
    Battle game;
    game.Begin();
    MaxTimeToOccupyCity = 200;
    const Region& italy = *GetRegionByIndex(FindCityByName("Rome", true)->RegionIndex);
    ASSERT_EQ(italy.Owner, 1);
    for (const City* city : italy.Cities) game.Add("Tank", 0, city->Position);

    PlayerAISubPlan& strike = AddPlan(StrikePlan);
    strike.Attackers.ToggleUnitType(FindUnitTypeByName("AirBase", true), false);
    strike.Targets.ToggleUnitType(FindUnitTypeByName("Tank", true), true);
    StartPlan(strike);
    PlayerAISubPlan& occupation = AddPlan(OccupationPlan);
    occupation.Targets.ToggleRegion(italy.Index);
    StartPlan(occupation);

    ToggleLeftPanel();
    ToggleRightPanel();
    game.SetSpeed(4);
    // The loop stops as soon as the region is taken, or after 20 rounds, which is 1000 passes and
    // 1000 frames; the check of the owner then decides.
    for (int save = 0; save < 20 && italy.Owner != 0; save++) {
        for (int pass = 0; pass < 50; pass++) game.screen->Pass();  // whatever the head world does
        game.Frames(50);
        EXPECT_TRUE(QuickSave(false));
    }
    game.Screenshot("whole war");
    EXPECT_EQ(italy.Owner, 0);
}
