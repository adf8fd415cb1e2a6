/*
 * Sets up a match in which a test decides what each computer player owns, and offers short calls
 * to place units, form plans, declare war and let time pass. Requests are carried out by game
 * frames, so the helpers that need a result run frames until it is there. Rounds of planning are
 * run by the test itself, with 100 ticks between them.
 */
#pragma once

#include "ai/plans/members.h"
#include "ai/plans/tools.h"
#include "ai/plans/update.h"
#include "ai/strategy/plans_and_invasions.h"
#include "ai/transport/queue.h"
#include "ai/transport/requests.h"
#include "ai_match.h"
#include "net/messages/diplomacy.h"
#include "session/files/saved_games.h"
#include "units/unit_life.h"
#include "units/unit_queries.h"

// Four computer players around the Mediterranean who know all technologies but build nothing: the test gives them their
// forces. Gallia holds Iberia and France, Adria Italy and the Balkans, the Nile League the African coast.
class StagedForces : public testing::Test {
  protected:
    // The values serve as player indices, so their order must agree with that of the players in
    // the map.
    enum Nation { Gallia, Adria, Anatolia, NileLeague };

    // Old plans and reserves are cleared, the latter in both worlds, so that whatever a test finds
    // later was put there by it.
    StagedForces() {
        for (int player = 0; player < PlayerCount; player++) {
            Player& nation = PlayerTable[player];
            Strategy(player).Plans.clear();
            nation.AIProductionSuspended = nation.AIDiplomacySuspended = nation.AIScienceSuspended = true;
            for (WorldState* world : {referenceWorld, headWorld}) {
                world->players[player].AvailableUnits.clear();
                world->peaceTimer = 0;
            }
        }
    }

    static AIStrategy& Strategy(int player) { return *GetStrategy(player); }
    static UnitType& Type(const char* name) { return *FindUnitTypeByName(name, true); }
    static City& Town(const char* name) { return *FindCityByName(name, true); }
    static GlobePoint At(const char* city) { return Town(city).Position; }
    static float Km(const Unit& unit, const GlobePoint& point) { return DistanceKmToLocation(unit, point); }

    // The computer players don't think; the test does it for them.
    static void StopThinking() { CurrentMap->AIDisabled = true; }
    // Counts ticks of the reference world and not frames; with 0 it returns at once.
    static void LetPass(int ticks) {
        for (const int64_t end = referenceWorld->tick + ticks; referenceWorld->tick < end;) HeadlessGame::Frame();
    }

    static void Stock(int player, const char* type, int count) {
        for (WorldState* world : {referenceWorld, headWorld})
            AddUnitTypeCount(world->players[player].AvailableUnits, &Type(type), count);
    }

    static Unit& Put(int player, const char* type, const GlobePoint& point) {
        // Returns once the unit has reached the reference world. The loop has no limit, so the
        // request must be one that can be fulfilled.
        Unit& unit = RequestUnit(NewUnit(&Type(type), player, nullptr, {.ranges = false, .contacts = false}), point);
        while (!IsInReferenceWorld(unit)) HeadlessGame::Frame();
        return unit;
    }

    static AIPlan& Form(int player, const char* composition, std::initializer_list<const char*> types = {},
                        const GlobePoint& point = {}) {
        AIStrategy& strategy = Strategy(player);
        auto made = std::make_unique<AIPlan>(strategy, FindAIGroupCompositionByName(composition), DefencePlan);
        made->ID = GetNextPlanId(strategy);
        // The strategy owns the plan through a pointer, so this reference stays good when further
        // plans are added.
        AIPlan& plan = *strategy.Plans.emplace_back(std::move(made));
        for (const char* type : types) AddMember(plan, Put(player, type, point));
        // Membership is settled first, then the leader is chosen from the members, and the
        // assembly is reviewed last.
        CheckPlanMembership(strategy);
        ChooseLeader(plan);
        ReviewAssembly(plan);
        return plan;
    }

    static void GoToWar(int player, int other) {
        ChangeRelation(player, other, RelationWar, 0);
        LetPass(50);
    }

    // Runs a player's plans and transports, but none of its strategy.
    static bool RunPlansUntil(int player, const std::function<bool()>& done, int ticks,
                              const PlanSituation& situation = {}) {
        // The condition is asked before each round and once more at the end. With 500 ticks there
        // are at most five rounds.
        for (const int64_t end = referenceWorld->tick + ticks; !done() && referenceWorld->tick < end; LetPass(100)) {
            AIStrategy& strategy = Strategy(player);
            ArmTransportJob(strategy.TransportJob);
            RunTransportPlanning(strategy);
            GroupTransportOrders(strategy);
            for (const auto& plan : strategy.Plans) {
                PruneMembers(*plan);
                ReviewAssembly(*plan);
                UpdateAIPlan(*plan, situation);
            }
        }
        return done();
    }

    void SaveAndLoad() {
        WriteWorldText("world.txt");
        match.LoadSave("world.txt");
    }

    // Members are built before the constructor's body runs, so the match is already loaded when
    // the body clears it.
    AIMatch match{"Maps/middle_sea.txt", 1, [](GameParameters& setup) { setup.TechLevel = 100; }};
};
