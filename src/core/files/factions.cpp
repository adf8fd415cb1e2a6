/*
 * Reads the list of factions and keeps each player's and each thread's choice from it. Changes to
 * the list take the layers' lock, because file lookups on other threads read it; the current
 * faction belongs to one thread and needs none.
 */
#include "core/files/factions.h"

#include <algorithm>
#include <array>
#include <mutex>

#include "core/files/file.h"
#include "core/files/layers.h"
#include "core/memory/by_player.h"
#include "core/text/parser.h"
#include "core/text/text.h"

static std::vector<Faction> Factions;
static ByPlayer<int> PlayerFactions = [] {
    ByPlayer<int> none;
    none.fill(-1);
    return none;
}();
static thread_local int ThreadFaction = 0;

const std::vector<Faction>& ModelPrefixList() { return Factions; }

// Other threads look files up in the factions' folders meanwhile.
void ClearModelPrefixList() {
    const std::unique_lock lock(LayersLock());
    Factions.clear();
}

static void AddFaction(const Parser& reader, const std::string& name) {
    if (name.empty() || Factions.size() == MaxFactions) {
        ReportParseError(reader, "Expected the names of at most %d factions\n", MaxFactions);
        return;
    }
    const std::vector<std::string> folders = ListDataFolderFiles("", true);
    // Letter case is ignored: prefix "usa" matches a folder "USA".
    const auto same = [&name](const std::string& folder) { return EqualNoCase(folder, name); };
    const bool exists = std::any_of(folders.begin(), folders.end(), same);
    // Taken after the folders are listed, so it is held just for the push, which may move the
    // whole list in memory.
    const std::unique_lock lock(LayersLock());
    Factions.push_back({name, exists});
}

void ReadModelPrefixList(Parser& reader) {
    while (!reader.AtEnd() && !reader.MatchKeyword("[END]")) {
        if (reader.SkipConditionals()) continue;
        if (const std::unique_ptr<Parser> used = reader.ReadUseDirective()) {
            // The used file goes through the same loop, so an [END] in it ends that file and not
            // this one.
            ReadModelPrefixList(*used);
            continue;
        }
        if (!reader.ExpectKeyword("PREFIX")) return;
        AddFaction(reader, reader.ReadString());
    }
}

void SetPlayerPrefix(int player, const char* prefix) {
    if (player < 0 || player >= int(PlayerFactions.size())) return;
    // An unknown or null prefix leaves -1. The position refers to the list as it is now, so the
    // list must be read before the slots are set.
    PlayerFactions[player] = -1;
    for (size_t i = 0; prefix && i < Factions.size(); ++i)
        if (Factions[i].Name == prefix) PlayerFactions[player] = int(i);
}

int GetPlayerPrefix(int player) {
    return player >= 0 && player < int(PlayerFactions.size()) ? PlayerFactions[player] : -1;
}

FactionScope::FactionScope(int faction) : m_outer(ThreadFaction) { ThreadFaction = faction; }
FactionScope::~FactionScope() { ThreadFaction = m_outer; }

// Counts from 1, while GetPlayerPrefix counts from 0. With three factions, 3 is kept and 4 gives
// 0.
int CurrentFaction() { return ThreadFaction <= int(Factions.size()) ? ThreadFaction : 0; }
