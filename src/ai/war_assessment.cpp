/*
 * Looks up a player's strategy and answers questions about a war, working out the balance of power
 * only when asked.
 */
#include "ai/war_assessment.h"

#include <algorithm>

#include "ai/strategy_record.h"
#include "players/offer_values.h"
#include "players/player.h"

AIStrategy* GetStrategy(int player) {
    return player >= 0 && player < MaxPlayers ? PlayerTable[player].AIStrategy.get() : nullptr;
}

float WarAssessment::GetForceRatio() {
    // Negative means not worked out yet; GetAdvantage treats its own field likewise.
    if (forceRatio < 0) forceRatio = GetPowerBalance(player, opponent, true, GetGlobalTension());
    return forceRatio;
}

float WarAssessment::GetAdvantage() {
    if (advantage < 0) advantage = GetForceRatio();
    return advantage;
}

bool WarAssessment::IsRegionLost(int region) const {
    return std::ranges::find(lostRegions, region) != lostRegions.end();
}
