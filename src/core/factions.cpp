/*
 * Keeps which faction each player slot has and which one the calling thread works for. A
 * FactionScope sets the thread's faction and clears its found flag, NoteFactionFile raises the
 * flag, and the scope's end restores both.
 */
#include "core/factions.h"

#include <array>

#include "core/unbuilt.h"

static std::vector<Faction> Factions;
static std::array<int, 10> PlayerFactions = [] {
    std::array<int, 10> none;
    none.fill(-1);
    return none;
}();
static thread_local int ThreadFaction = 0;
static thread_local bool FactionFileFound = false;

const std::vector<Faction>& ModelPrefixList() { return Factions; }
void ClearModelPrefixList() { Factions.clear(); }
void ReadModelPrefixList(Parser&) { UNBUILT(); }

void SetPlayerPrefix(int player, const char* prefix) {
    if (player < 0 || player >= int(PlayerFactions.size())) return;
    // Cleared first, so a null or unknown prefix leaves -1.
    PlayerFactions[player] = -1;
    for (size_t i = 0; prefix && i < Factions.size(); ++i)
        if (Factions[i].Name == prefix) PlayerFactions[player] = int(i);
}

int GetPlayerPrefix(int player) {
    return player >= 0 && player < int(PlayerFactions.size()) ? PlayerFactions[player] : -1;
}

FactionScope::FactionScope(int faction) : m_outer(ThreadFaction), m_outerFound(FactionFileFound) {
    ThreadFaction = faction;
    FactionFileFound = false;
}
FactionScope::~FactionScope() {
    ThreadFaction = m_outer;
    FactionFileFound = m_outerFound;
}
bool FactionScope::FoundInFolder() const { return FactionFileFound; }

// Factions count from 1 here: with two in the list, 2 is kept and 3 gives 0.
int CurrentFaction() { return ThreadFaction <= int(Factions.size()) ? ThreadFaction : 0; }
void NoteFactionFile() { FactionFileFound = true; }
