#pragma once

#include <optional>
#include <string>
#include <vector>

#include "menus/setup/map_info.h"

struct GameParameters;

void ListenForCampaign();  // from now on it is kept how far it has come, with its score

// The score of the maps before this one, if it is the one that the campaign has come to.
std::optional<int> ReadLatestScenarioScore(const std::string& mapPath);

// A row of maps that unlock one after the other.
struct ScenarioEntry {
    std::string path, name, description;
    LazyImage* image = nullptr;
    int faction = 0;  // the side that the player leads
    std::vector<MapInfoEntry> maps;

    size_t FirstOpenMap() const;  // the first without a result; when all have one, the first
    bool IsUnlocked(size_t map) const;
};
std::vector<ScenarioEntry> ListScenarios();
bool AnyScenarioExists();
size_t FindLatestScenario(const std::vector<ScenarioEntry>& scenarios);  // else the first
// Makes the set-up a fresh one for that map, and remembers the choice.
void ChooseScenarioMap(GameParameters& setup, const ScenarioEntry& scenario, size_t map);

bool RunScenarioListScreen(GameParameters& setup);
