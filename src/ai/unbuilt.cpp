/*
 * Answers the calls that the program makes on the computer players, mostly with UNBUILT() and a
 * neutral result such as false or an empty value. A few functions leave their callers something to
 * work with: a player gets a strategy record bound to its slot, a saved strategy is read past as
 * one string, and a war gets a basic assessment from the power balance and the relations of the
 * two sides.
 */
#include "core/unbuilt.h"

#include <algorithm>

#include "ai/ai_map.h"
#include "ai/ai_steps.h"
#include "ai/ai_strategy.h"
#include "ai/ai_threads.h"
#include "ai/attack_reports.h"
#include "ai/blocked_zones.h"
#include "ai/force_group_queries.h"
#include "ai/strategy_record.h"
#include "ai/transport_job.h"
#include "ai/war_assessment.h"
#include "core/parser.h"
#include "core/vector_math.h"
#include "players/offer_values.h"
#include "players/player.h"
#include "players/relations.h"
#include "players/war_stat.h"

void StampStrategyUnits(int, int, int64_t) { UNBUILT(); }
bool MayAttackPlayer(int, int) {
    UNBUILT();
    return true;
}

void ClearBlockedZones(int, uint32_t) { UNBUILT(); }
void NoteResearchDone(int) { UNBUILT(); }
void NoteConstructionDone(int) { UNBUILT(); }
void NoteTechnologySeen(int, Technology*) { UNBUILT(); }

void AddDefaultEnemy(int, int) { UNBUILT(); }
void ReadAIStrategy(Player&, Parser& reader, int) {
    // The text is read and dropped, so that the parser stands behind it for whatever follows.
    UNBUILT();
    reader.ReadString();
}
void WriteAIStrategy(const Player&, FileStruct&) { UNBUILT(); }
void CreateDefaultAIStrategy(Player& player, int) {
    UNBUILT();
    // Replaces any record that the player had. ForgetPlayer indexes PlayerTable with the number
    // stored here, so it has to be the player's slot.
    player.AIStrategy = MakeDeep<AIStrategy>();
    player.AIStrategy->player = player.SlotIndex;
    player.AIStrategy->diplomacy.Init(player.SlotIndex);
}
void CreateInitialPlans(Player&) { UNBUILT(); }
bool ParkAIThread() {
    UNBUILT();
    return false;
}
void UnparkAIThread() { UNBUILT(); }
StrategyTraits GetStrategyTraits(int) {
    UNBUILT();
    return {};
}
float GetReadinessAgainst(int) {
    UNBUILT();
    return {};
}
bool AssessWar(WarAssessment& assessment, int player, int opponent, bool withIntruders, bool) {
    UNBUILT();  // a player without missions
    // Leaves the assessment untouched for a player without a strategy. GetStrategy also checks the
    // range of the number, before PlayerTable is indexed with it below.
    if (!GetStrategy(player)) return false;
    assessment = {};
    assessment.player = player;
    assessment.opponent = opponent;
    // Negative stands for not known yet: GetAdvantage then takes the force ratio when it is first
    // asked.
    assessment.advantage = -1;
    assessment.balance = GetPowerBalance(player, opponent, false, 1);
    if (withIntruders) assessment.intruders = HasForeignUnitsInTerritory(player, opponent, false);
    // Outside a war the trend keeps its default from the reset above, as the intruders do when
    // they aren't asked for.
    if (IsAtWarWith(player, opponent)) assessment.warTrend = AssessTrend(PlayerTable[player].WarStats[opponent]);
    return true;
}
void CreateNamedAIStrategy(Player& player, const std::string&) { CreateDefaultAIStrategy(player, 0); }
std::string GetAIStrategyName(const Player&) {
    UNBUILT();
    return {};
}
void RefreshAfterLoading(AIStrategy&) { UNBUILT(); }
void OnRelationChanged(AIStrategy&, int) { UNBUILT(); }
void ForgetPlayer(AIStrategy& strategy, int other) {
    UNBUILT();
    // References to both entries, so that the next line raises the smaller to the larger on either
    // side: 2 and 5 become 5 and 5.
    int32_t &own = PlayerTable[strategy.player].b_c[other], &others = PlayerTable[other].b_c[strategy.player];
    own = others = std::max(own, others);
    strategy.diplomacy.ResetApproval(other, ApproveBoth);
}
std::vector<TechnologyLink> GetTechnologyPriorities(int) {
    UNBUILT();
    return {};
}
WeaponDependence GetWeaponDependence(int, int32_t) {
    UNBUILT();
    return {};
}
float GetMissionCost(int, int) {
    UNBUILT();
    return {};
}
void MarkAIStrategiesForReplan() { UNBUILT(); }

AIThreadCycle DiplomacyAICycle, StrategyAICycle;
void StartAIThreads() { UNBUILT(); }
void StopAIThreads() { UNBUILT(); }
void HoldWorldFromAI() { UNBUILT(); }
bool LendWorldToAI() {
    UNBUILT();
    return false;
}
void RunAITick() { UNBUILT(); }
void RunAIBatchStep() { UNBUILT(); }
void AutoDeployReserve() { UNBUILT(); }
void JoinAlliesInWar() { UNBUILT(); }
bool HasProductionBonus(int) {
    UNBUILT();
    return false;
}
void RecordDefenceKill(int, const Unit&, const Unit&) { UNBUILT(); }
void RecordSightedDefence(int, const Unit&) { UNBUILT(); }
bool IsInAICategory(const MissileType&, AIWeaponCategory) {
    UNBUILT();
    return false;
}
void FitStrategyToGame(Player&, int) { UNBUILT(); }
void OnRegionLost(AIStrategy&, int) { UNBUILT(); }
void OnCityEvent(AIStrategy&, int) { UNBUILT(); }
void OnCityEventNoKey(AIStrategy&) { UNBUILT(); }
void ResetAIPlanPointReferences() { UNBUILT(); }
