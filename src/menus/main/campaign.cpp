/*
 * Lists the scenarios found on disk and keeps the progress through the one last chosen. Scenario
 * files give the rows of maps, and a ".result" file beside a map holds its result; a small text
 * file of its own records the scenario's name, the map reached and the score so far.
 * ChooseScenarioMap starts that record, and once ListenForCampaign has run, the scenarioWon event
 * moves it on through UpdateLatestScenario. Nothing is cached here, so a new question reads the
 * files again.
 */
#include "menus/main/campaign.h"

#include <algorithm>

#include "core/files/file.h"
#include "core/text/parser.h"
#include "core/text/text.h"
#include "core/text/text_format.h"
#include "graph/lazy_image.h"
#include "menus/user_files.h"
#include "state/game_parameters.h"
#include "state/world_events.h"

namespace {

constexpr char LatestScenarioFile[] = "latest_scenario.txt";

struct LatestScenario {
    std::string name, mapPath;
    int score = 0;
};

std::optional<LatestScenario> ReadLatestScenario() {
    Parser reader;
    if (!reader.OpenFile(LatestScenarioFile)) return std::nullopt;
    // Braces evaluate from left to right, so the fields must stay in the order in which
    // WriteLatestScenario puts them.
    return LatestScenario{reader.ReadString(), reader.ReadString(), int(reader.ReadInt(true))};
}

void WriteLatestScenario(const LatestScenario& latest) {
    WriteUserText(LatestScenarioFile, FormatText("\"%s\"\n\"%s\"\n%d\n", EscapeQuotedText(latest.name),
                                                 EscapeQuotedText(latest.mapPath), latest.score));
}

void ReadScenarioMaps(Parser& reader, ScenarioEntry& scenario) {
    bool resultsGoOn = true;
    while (reader.MatchKeyword("MAP")) {
        MapInfoEntry map = ReadMapInfo(reader.ReadString());
        map.image = reader.MatchKeyword("Image") ? GetLazyImage(reader.ReadString()) : nullptr;
        // Comes after the image has been read, so that a skipped map still leaves the reader at
        // the next MAP.
        if (map.name.empty()) continue;
        Parser result;
        // The first map without a result file ends the row of results: with files for maps 1, 2
        // and 4, map 4 keeps its default.
        resultsGoOn = resultsGoOn && result.OpenFile((map.path + ".result").c_str());
        if (resultsGoOn) map.result = int(result.ReadInt(true));
        scenario.maps.push_back(map);
    }
}

ScenarioEntry ReadScenarioEntry(const std::string& path) {
    ScenarioEntry scenario;
    scenario.path = path;
    const ParseErrorList ignored;
    Parser reader;
    // Each early return leaves the image null, by which ListScenarios drops the entry.
    if (!FileBeginsWithWord(path, "Scenario") || !reader.OpenFile(path.c_str())) return scenario;
    reader.SkipWord();
    reader.ReadLocalizedText("Name", scenario.name);
    reader.ReadLocalizedText("Description", scenario.description);
    if (!reader.SkipTo("Image")) return scenario;
    scenario.image = GetLazyImage(reader.ReadString());
    if (reader.MatchKeyword("Faction")) scenario.faction = std::clamp(int(reader.ReadInt()), -1, MaxPlayers - 1);
    ReadScenarioMaps(reader, scenario);
    return scenario;
}

}  // namespace

size_t ScenarioEntry::FirstOpenMap() const {
    auto open = std::ranges::find(maps, 0, &MapInfoEntry::result);
    return open == maps.end() ? 0 : size_t(open - maps.begin());
}

bool ScenarioEntry::IsUnlocked(size_t map) const {
    // Map 0 has none before it and is open at once; with results 3, 0, 2 map 1 is open too, but
    // map 2 isn't. The index may not exceed the count of maps.
    return std::all_of(maps.begin(), maps.begin() + ptrdiff_t(map), [](const auto& before) { return before.result; });
}

std::vector<ScenarioEntry> ListScenarios() {
    std::vector<ScenarioEntry> scenarios;
    for (const std::string& path : ListFilesByOrigin("Scenario")) {
        ScenarioEntry scenario = ReadScenarioEntry(path);
        if (!scenario.name.empty() && scenario.image && !scenario.maps.empty()) scenarios.push_back(scenario);
    }
    return scenarios;
}

bool AnyScenarioExists() { return !ListScenarios().empty(); }

size_t FindLatestScenario(const std::vector<ScenarioEntry>& scenarios) {
    if (std::optional<LatestScenario> latest = ReadLatestScenario())
        for (size_t i = 0; i < scenarios.size(); i++)
            if (EqualNoCase(scenarios[i].name, latest->name)) return i;
    // An empty list gives 0 as well, so callers must check for that before they use it as an
    // index.
    return 0;
}

void ChooseScenarioMap(GameParameters& setup, const ScenarioEntry& scenario, size_t map) {
    // Has to come first, or it would undo the values set below.
    setup.ResetToDefaults();
    setup.MapPath = scenario.maps[map].path;
    setup.SelectedSide = scenario.faction;
    setup.ScenarioTotalScore = 0;
    for (size_t before = 0; before < map; before++) setup.ScenarioTotalScore += scenario.maps[before].result;
    WriteLatestScenario({scenario.name, setup.MapPath, setup.ScenarioTotalScore});
}

void UpdateLatestScenario(const std::string& nextScenario, int rating) {
    if (std::optional<LatestScenario> latest = ReadLatestScenario())
        WriteLatestScenario({latest->name, nextScenario, latest->score + rating});
}

std::optional<int> ReadLatestScenarioScore(const std::string& mapPath) {
    std::optional<LatestScenario> latest = ReadLatestScenario();
    return latest && EqualNoCase(latest->mapPath, mapPath) ? std::optional(latest->score) : std::nullopt;
}

void ListenForCampaign() { Happened.scenarioWon.Tell(UpdateLatestScenario); }
