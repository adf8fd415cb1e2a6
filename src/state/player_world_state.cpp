/*
 * Answers questions about one nation's state and changes its agreements, debts and espionage
 * counters. Time limits are kept as world ticks and compared with the tick of the current world,
 * so a limit needs no clearing when it runs out. UpdateBlockedPlayersMask joins the cease-fire and
 * withdrawal masks and puts off its own next run by a tick kept in the state.
 */
#include "state/player_world_state.h"

#include <algorithm>

#include "core/threads/world_slot.h"
#include "state/units/unit.h"
#include "state/world_state.h"

namespace {

// A pointer to member lets reading and writing share one switch. Null stands for an unknown kind
// and must be tested before use.
SlimPlayerSet Agreements::*AgreementField(int kind) {
    switch (kind) {
        case TradeAgreementKind:
            return &Agreements::TradeAgreement;
        case IntelligenceAgreementKind:
            return &Agreements::IntelligenceAgreement;
        case ResearchAgreementKind:
            return &Agreements::ResearchAgreement;
        case RadarDataAgreementKind:
            return &Agreements::ShareRadarData;
        case NuclearAssetsAgreementKind:
            return &Agreements::ShareNuclearAssets;
        default:
            return nullptr;
    }
}

constexpr int64_t ReparationTicks = 36000;

}  // namespace

PlayerSet GetAgreementMask(const PlayerWorldState& state, int kind) {
    auto field = AgreementField(kind);
    return field ? state.Agreements.*field : SlimPlayerSet();
}

void SetAgreement(PlayerWorldState& state, int player, int kind, bool on) {
    auto field = AgreementField(kind);
    if (!field) return;
    SlimPlayerSet& players = state.Agreements.*field;
    on ? players.Add(player) : players.Remove(player);
}

void ClearAgreementsWith(PlayerWorldState& state, int player) {
    for (int kind = 0; kind < AgreementKinds; kind++) SetAgreement(state, player, kind, false);
}

PlayerSet GetCeaseFireMask(const PlayerWorldState& state) {
    int64_t tick = GetCurrentWorld()->tick;
    PlayerSet players;
    // A cease-fire counts only while the relation is above war, and the limit itself is already
    // outside: with CeaseFire 500 it runs at tick 499 and not at 500.
    for (int i = 0; i < MaxPlayers; i++)
        if (i != state.playerIndex && state.Relations[i] > RelationWar && tick < state.CeaseFire[i]) players.Add(i);
    return players;
}

PlayerSet GetForceWithdrawMask(const PlayerWorldState& state) {
    int64_t tick = GetCurrentWorld()->tick;
    PlayerSet players;
    for (int i = 0; i < MaxPlayers; i++)
        if (tick < state.ForceWithdrawTick[i]) players.Add(i);
    return players;
}

bool IsAllianceActive(int alliance) {
    const WorldState& world = *GetCurrentWorld();
    if (alliance < 0 || alliance >= static_cast<int>(world.alliances.size())) return false;
    // Counts members whether they are active or not.
    return std::count_if(world.players.begin(), world.players.begin() + PlayerCount,
                         [&](const PlayerWorldState& state) { return state.MyAlliance == alliance; }) >= 2;
}

bool AllianceHasPolicy(int player, int policy) {
    if (player < 0 || player >= PlayerCount) return false;
    const WorldState& world = *GetCurrentWorld();
    int alliance = world.players[player].MyAlliance;
    // IsAllianceActive also checks the index, so it must come before the access to alliances.
    // Policy 5 tests the bit of value 32.
    return IsAllianceActive(alliance) && (world.alliances[alliance].Policies >> policy & 1);
}

float GetReparationAmount(const PlayerWorldState& state, int creditor) {
    for (const Reparation& entry : state.Reparations)
        if (entry.creditor == creditor) return entry.amount;
    return 0;
}

void SetReparation(PlayerWorldState& state, int creditor, float amount) {
    auto isCreditor = [&](const Reparation& entry) { return entry.creditor == creditor; };
    if (amount <= 0) {
        std::erase_if(state.Reparations, isCreditor);
        return;
    }
    auto entry = std::find_if(state.Reparations.begin(), state.Reparations.end(), isCreditor);
    if (entry == state.Reparations.end()) entry = state.Reparations.insert(entry, Reparation{.creditor = creditor});
    entry->amount = amount;
    // Each call with an amount above 0 starts the term anew: set at tick 1000, it ends at 37000.
    entry->renewalTick = GetCurrentWorld()->tick + ReparationTicks;
}

void RaiseSpyPriority(PlayerWorldState& state, int observer, int kind) {
    if (observer < 0 || observer >= PlayerCount || kind < 0 || kind > 3) return;
    // The one served last stays at 0, and the others don't grow a second time.
    if (state.SpyUpdateOnMeOrder[observer][kind] == 0) return;
    for (int i = 0; i < PlayerCount; i++) {
        uint8_t& counter = state.SpyUpdateOnMeOrder[i][kind];
        // Stops at 255, as a wrap to 0 would pass for served last. Counters 0, 3, 1 become 1, 4, 2
        // and then, with observer 1 served, 1, 0, 2.
        if (counter < 255) counter++;
    }
    state.SpyUpdateOnMeOrder[observer][kind] = 0;
}

int64_t GetPopulation(int player) { return StateOf(player).population; }
float GetProductionDegradation(int player) { return StateOf(player).productionDegradation; }
float GetScienceRate(int player) { return StateOf(player).scienceRate; }
int GetTechnologyLevel(int player) { return StateOf(player).techLevelValue; }

bool UpdateBlockedPlayersMask(PlayerWorldState& state, PlayerSet& players) {
    const WorldState& world = *GetCurrentWorld();
    // Emptied before the time check, so a caller that passes in its kept answer loses it when
    // false comes back.
    players = {};
    if (world.tick < state.blockedRecheckTick) return false;
    players = GetCeaseFireMask(state) | GetForceWithdrawMask(state);
    constexpr int BuildOnTerritory = 5;
    bool inAlliance = state.MyAlliance >= 0 && state.MyAlliance < static_cast<int>(world.alliances.size());
    // With this policy partners and allies drop out of the set, even where a cease-fire or a
    // withdrawal had put them in.
    if (inAlliance && world.alliances[state.MyAlliance].Policies >> BuildOnTerritory & 1)
        for (int i = 0; i < MaxPlayers; i++)
            if (state.Relations[i] >= RelationPartnership) players.Remove(i);
    constexpr int64_t RecheckTicks = 180;
    state.blockedRecheckTick = world.tick + RecheckTicks;
    return true;
}
