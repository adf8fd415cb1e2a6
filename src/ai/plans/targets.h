#pragma once

#include "ai/plans/plan.h"

// How a plan would attack a target; a score of 0 says that it wouldn't.
struct AttackChoice {
    float score = 0;
    Unit* attacker = nullptr;
    UnitType* armedType = nullptr;  // the attacker's own or that of something aboard
    uint8_t attackKinds = 0;        // PlanAttackKind bits
    float leaderScore = 0;
};
AttackChoice ChooseAttacker(const AIPlan& plan, const Unit& target, Unit* preferred);
// The same, but units that are engaged stay with their targets unless this one is far better.
AttackChoice ScoreTarget(const AIPlan& plan, const Unit& target);
// By the strategy's attitude to the target's owner.
float WeightAttackScore(float factor, float score, float priority, int player, int targetOwner);
void CollectAttackTargets(AIPlan& plan);

float DistanceFromUnit(const AIPlan& plan, const Unit& unit);  // km
bool IsAtTarget(const AIPlan& plan, const Unit* leader);
bool MayAttack(const AIPlan& plan, const Unit& target, const Unit* attacker);  // null: the leader
bool HasAttackers(const Unit* unit);
bool IsNoNukesTimerRunning();  // whatever the peace timer does
