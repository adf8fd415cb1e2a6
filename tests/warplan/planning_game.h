#pragma once

#include "ai_match.h"
#include "core/clock.h"
#include "net/messages/unit_creation.h"
#include "players/relation_changes.h"
#include "rules/missiles/missile_list.h"
#include "rules/missiles/missile_type.h"
#include "rules/units/unit_type.h"
#include "seams/units.h"
#include "session/journal/log.h"
#include "state/map/city.h"
#include "state/relations.h"
#include "state/units/unit_lookup.h"
#include "units/hosting/hosting.h"
#include "units/unit_life.h"
#include "units/unit_placing.h"
#include "units/unit_queries.h"
#include "warplan/plan_steps.h"
#include "warplan/strategic_plan.h"
#include "warplan/strike_computation.h"
#include "warplan/view/plan_editing.h"

inline UnitType* Type(const char* name) { return FindUnitTypeByName(name, true); }
inline City& CityNamed(const char* name) { return *FindCityByName(name, true); }

// So many km east and south of a city.
inline GlobePoint Near(const char* city, float east, float south) {
    const GlobePoint& place = CityNamed(city).Position;
    return GlobePoint(place.mapX + east / 40960 / std::cos((place.mapY - 0.5f) * Pi), place.mapY + south / 20480);
}

inline void ArmEverybody(GameParameters& setup) { setup.SetTechLevel(4); }

inline void SetRelationInBothWorlds(int other, PlayerRelation relation) {
    for (WorldState* world : {referenceWorld, headWorld}) {
        WorldScope scope(world);
        world->peaceTimer = world->noNukesTimer = 0;
        SetRelation(LocalPlayer, other, relation, 0, false);
    }
}

// New units take their weapons from there.
inline void FillStockpile() {
    for (WorldState* world : {referenceWorld, headWorld})
        for (const char* missile : {"IntercontinentalMissile", "SubmarineMissile"})
            AddMissilesToList(world->players[LocalPlayer].AvailableMissiles, FindMissileTypeByName(missile, true), 20);
}

inline void Stock(int player, const char* missile, int count) {
    for (WorldState* world : {referenceWorld, headWorld})
        AddMissilesToList(world->players[size_t(player)].AvailableMissiles, FindMissileTypeByName(missile, true),
                          count);
}

inline void EmptyStockpile() {
    for (WorldState* world : {referenceWorld, headWorld}) world->players[LocalPlayer].AvailableMissiles.clear();
}

inline void LoseGuest(const Unit& host) {
    const uint32_t uid = host.Hosted.back().unit->UID;
    for (WorldState* world : {referenceWorld, headWorld}) {
        WorldScope scope(world);
        Unit& lost = *FindUnitByUID(uid);
        UnhashUnit(*world, &lost);
        RemoveHosted(*lost.Host, lost);
        FreeUnit(&lost);
    }
}

// The owner of Madrid, without a screen and with the planner's thread, at war with the owner of Moscow. No computer
// player thinks.
class PlanningGame : public testing::Test {
  protected:
    PlanningGame() {
        TakeCommand();
        enemy = CityNamed("Moscow").Owner;
        SetRelationInBothWorlds(enemy, RelationWar);
        FillStockpile();
        StartWarPlanThread();
    }
    ~PlanningGame() override { StopWarPlanThread(); }

    static void TakeCommand() {
        LocalPlayer = CityNamed("Madrid").Owner;
        PlayerTable[LocalPlayer].AI = false;
        CurrentMap->AIDisabled = true;
        TheSpeedDial->speeds.fill(1);
        AutoPauseOff.fill(true);  // nobody would go on
    }

    // The planner's thread is given the time that it needs.
    static void Frame() {
        HeadlessGame::Frame();
        for (const StrategicPlan* plan : ThePlans.List())
            for (const auto& subPlan : plan->SubPlans)
                while (subPlan->ComputeState == PlayerAISubPlan::Queued && !subPlan->Computation->done)
                    SleepForMilliseconds(1);
    }
    static bool RunUntil(const std::function<bool()>& done, int mostFrames = 200) {
        for (int frame = 0; frame < mostFrames && !done(); frame++) Frame();
        return done();
    }
    static void Frames(int count) {
        RunUntil([] { return false; }, count);
    }

    static Unit& Add(const char* type, int owner, const GlobePoint& place) {
        Unit* wish = NewUnit(Type(type), owner, nullptr);
        PrepareUnitWithoutReserve(*wish, nullptr, place.mapX, place.mapY);
        RecentlyCreatedUnits.clear();
        RequestCreate(*wish, nullptr, false);
        FreeUnit(wish);
        Unit* made = RecentlyCreatedUnits.back();
        EXPECT_TRUE(RunUntil([&] { return std::ranges::count(referenceWorld->units, made, &UnitNode::unit) > 0; }));
        return *made;
    }

    // Of one sub-plan against the enemy.
    PlayerAISubPlan& MakePlan(std::initializer_list<const char*> attackers,
                              std::initializer_list<const char*> targets) const {
        PlayerAISubPlan& subPlan = *OpenNewPlan()->SubPlans.front();
        for (const char* type : attackers) subPlan.Attackers.ToggleUnitType(Type(type), false);
        for (const char* type : targets) subPlan.Targets.ToggleUnitType(Type(type), true);
        subPlan.EnemyBitscale = PlayerSet(enemy);
        CommitPlanEdit();
        return subPlan;
    }

    static void Run(PlayerAISubPlan& subPlan, PlayerAISubPlan::Order command) {
        subPlan.Command(command);
        EXPECT_TRUE(RunUntil([&] { return subPlan.ComputeState == PlayerAISubPlan::Idle; }));
    }

    AIMatch match{"Maps/earth_8.txt", 1, ArmEverybody};
    int enemy = -1;
};
