/*
 * Carries a campaign from one scenario to the next. WriteResult rates the missions, writes points,
 * tech level and researched technologies to the result file, and sets the path and side to go on
 * with. ApplyTransitionFile reads a file of that layout into the setup of a new game, so the order
 * of entries must stay the same in both. StartingTechs must be filled before WriteResult runs,
 * since it separates what the player began with from what was gained.
 */
#include <algorithm>
#include <cmath>

#include "core/files/file.h"
#include "core/text/parser.h"
#include "core/text/text.h"
#include "core/threads/world_slot.h"
#include "rules/technologies/registry.h"
#include "rules/technologies/research.h"
#include "state/game_parameters.h"
#include "state/player.h"
#include "state/world_events.h"
#include "state/world_state.h"
#include "world/scenario_info.h"

std::string NextScenarioPath;
int NextScenarioSide = -1;

// Scenarios form campaigns: what one brings its winner, the next one starts with.

namespace {

// Turns technology cost into production points, both for unfinished research and for technologies
// that are paid out.
constexpr float PointsPerCost = 800;

struct Score {
    float reached = 0, total = 0;
};

// Of a primary mission only what lies beyond its goal counts.
void AddMission(Score& score, const ScenarioMission& mission, int goal) {
    // A decreasing mission counts as done until it fails, any other only once completed. Done
    // means the full Value: with a Value of 10 and a goal of 6, a mission running at 8 adds 2 of
    // 4, a completed one 4 of 4.
    bool done = mission.Decreasing ? mission.Status != MissionFailed : mission.Status == MissionCompleted;
    int reached = mission.Decreasing ? mission.Value - mission.CurrentCompletion : mission.CurrentCompletion;
    score.total += static_cast<float>(mission.Value - goal);
    score.reached += static_cast<float>((done ? mission.Value : reached) - goal);
}

// 1 to 5; 0 and below for a campaign that went backwards.
int RateScenario(const ScenarioInfo& scenario) {
    Score score;
    for (const ScenarioMission& mission : scenario.PrimaryMissions) AddMission(score, mission, mission.ValueToComplete);
    for (const ScenarioMission& mission : scenario.SecondaryMissions) AddMission(score, mission, 0);
    // Also takes the case of no missions, 0 of 0, before the division below.
    if (score.reached >= score.total) return 5;
    if (score.total <= 0) return 1;
    // The cast cuts towards 0: a share of 0.75 gives 4, 0.5 gives 3 and 0.2 gives 1. A share of
    // -0.25 gives 0, which WriteResult treats like a failure.
    return 1 - static_cast<int>(score.reached / score.total * -4);
}

// A file that can't be opened rates 0, so the new rating wins.
int ReadOldRating(const std::string& name) {
    Parser reader;
    int rating = 0;
    if (reader.OpenFile(name.c_str())) reader.TryReadInt(rating);
    return rating;
}

// Research that was begun but not finished comes back as points.
int SumUnfinishedResearch(const ScenarioInfo& scenario) {
    float points = 0;
    if (LocalPlayer < 0) return 0;
    for (const Technology* technology : Technologies.all) {
        bool given = std::ranges::find(scenario.StartingTechs, technology, &ScenarioInfo::StartingTech::Technology) !=
                     scenario.StartingTechs.end();
        // Skips technologies without a cost, those the scenario started with and those already
        // finished. Progress of 1.5 on any other brings 1200 points.
        if (technology->points <= 0 || given || IsTechnologyResearched(*technology, LocalPlayer)) continue;
        points += std::round(std::max(0.0f, GetProgress(*technology, LocalPlayer)) * PointsPerCost);
    }
    return static_cast<int>(points);
}

}  // namespace

void ScenarioInfo::WriteResult() {
    int state = GetMissionState(), rating = state == 0 || state == 5 ? RateScenario(*this) : 0;
    NextScenarioSide = LocalPlayer;
    // A failed scenario leaves an earlier result file untouched and leads to the retry.
    if (rating <= 0) {
        NextScenarioPath = RetryFileName;
        return;
    }
    // Has to be read before the file is opened for writing, which empties it. Only the rating
    // keeps its best value; points and technologies come from this game.
    rating = std::max(rating, ReadOldRating(ResultFileName));
    const WorldState* world = GetCurrentWorld();
    FileStruct file;
    file.Open(ResultFileName.c_str(), "wt", true);
    file.Printf("%d\n\n", rating);
    file.Printf("ProductionPoints %d\n\n", ComputeMissionPoints() + SumUnfinishedResearch(*this));
    file.Printf("TechLevel %d\n\n",
                world && LocalPlayer >= 0 ? static_cast<int>(world->players[LocalPlayer].TechLevel) : 0);
    file.Printf("Techs\n");
    for (const ::Technology* technology : Technologies.all) {
        if (technology->points <= 0 || !IsTechnologyResearched(*technology, LocalPlayer)) continue;
        bool given = std::ranges::find(StartingTechs, technology, &StartingTech::Technology) != StartingTechs.end();
        file.Printf("  \"%s\" %s\n", EscapeQuotedText(technology->name).c_str(), given ? "standard" : "available");
    }
    file.Printf("END\n");
    file.Close();
    NextScenarioPath = ProceedTo;
    if (!ProceedTo.empty()) Happened.scenarioWon(ProceedTo, rating);
}

int ScenarioInfo::ApplyTransitionFile(GameParameters& setup) {
    Parser reader;
    // A first scenario without a transition file, or with one that can't be opened, changes
    // nothing in the setup.
    if (TransitionFileName.empty() || !reader.OpenFile(TransitionFileName.c_str())) return 0;
    int side = std::clamp(setup.SelectedSide, 0, GameParameters::Sides - 1);
    float points = 0;
    reader.ReadInt();  // the rating
    if (reader.MatchKeyword("ProductionPoints")) points = reader.ReadFloat();
    if (reader.MatchKeyword("TechLevel")) {
        setup.TechLevel = static_cast<int32_t>(reader.ReadInt());
        if (WorldState* world = GetCurrentWorld()) {
            // A world that already exists is only ever raised to the level, while the setup takes
            // it as it stands.
            float& level = world->players[side].TechLevel;
            level = std::max(level, static_cast<float>(setup.TechLevel));
        }
    }
    auto holds = [](const TechnologyLinkList& list, const ::Technology* technology) {
        return std::ranges::find(list, technology, &TechnologyLink::technology) != list.end();
    };
    std::string name;
    if (reader.MatchKeyword("Techs"))
        while (reader.TryReadString(name)) {
            float share = 1;
            bool standard = reader.MatchKeyword("standard");
            if (!standard && !reader.MatchKeyword("available")) {
                reader.ExpectKeyword("allocated");
                share = std::min(1.0f, reader.ReadFloat());
            }
            ::Technology* technology = FindTechnologyByName(name, false);
            // Checked after the words behind the name are read, so that an unknown technology
            // doesn't put the reader out of step.
            if (!technology) continue;
            // What the side has anyway is paid out.
            if (holds(setup.Side[side].technologies, technology) || holds(PlayerTable[side].ResearchSeeds, technology))
                points += technology->points * PointsPerCost * (standard ? 0 : share) *
                          GetTechLevelCostMultiplier(side, *technology);
            else
                setup.GrantedTechnologies.insert(setup.GrantedTechnologies.begin(),
                                                 {technology, technology->points * share});
        }
    // Half of the points goes to each of the two limits, but the caller gets the full sum: 1000
    // points raise both by 500 and return 1000.
    setup.TotalPointsToDistribute += points * 0.5f;
    setup.MaxPointsToDistribute += points * 0.5f;
    return static_cast<int>(points);
}
