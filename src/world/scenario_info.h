#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "core/memory/player_set.h"

class BitExchange;
class FileStruct;
class Parser;
struct GameParameters;
struct LazyImage;
struct Technology;

enum MissionStatus { MissionRunning = 0, MissionCompleted = 1, MissionFailed = 2 };

// An objective of a scenario.
struct ScenarioMission {
    int32_t Status = MissionRunning;
    std::string Name;
    int32_t TextId = -1;
    bool Hidden = false;
    int32_t Value = 0;
    int32_t ValueToComplete = 0;
    int32_t CurrentCompletion = 0;
    bool Decreasing = false;  // stands completed until too much is lost
    int32_t ProductionPoints = 0;
    int32_t FailureType = 0;
    bool Primary = false;
    int64_t Timer = 0;           // world tick, 0 for none
    bool HeadWorldCopy = false;  // decisions are reported from the head world alone

    static ScenarioMission Read(Parser& parser, bool primary);
    void Write(FileStruct& file) const;

    void AddProgress(int amount);
    void SetStatus(int status, int failureType);
    void SetTimer(int ticks);
};
using MissionList = std::vector<ScenarioMission>;

// Outcomes of a scenario, each with its debriefing.
enum ScenarioOutcome {
    OutcomeSuccess,
    OutcomeFailure,
    OutcomeFailure1,
    OutcomeFailure2,
    OutcomePartial,
    OutcomeFinalSuccess,
    OutcomeFinalSuccess1,
    OutcomeFinalSuccess2,
    ScenarioOutcomeCount
};

// A text with the picture beside it.
struct ScenarioSlide {
    std::string Text;
    int32_t TextId = -1;  // UI string number; -1 for a literal text
    std::string ImageName;
    LazyImage* Image = nullptr;
};

struct ScenarioInfo {
    std::string ResultFileName;
    std::string TransitionFileName;
    std::string ProceedTo;
    std::string RetryFileName;
    ScenarioSlide Briefing;
    // The missions of the reference world as the file gives them, and their copies in the head world.
    MissionList PrimaryMissions, SecondaryMissions;
    MissionList HeadPrimaryMissions, HeadSecondaryMissions;
    int64_t EndGameCountdown = 0;
    int64_t EndTick = -1;  // -1 until the countdown starts
    std::array<ScenarioSlide, ScenarioOutcomeCount> Outcomes;
    bool Shown = false;     // the briefing was dismissed
    bool Finished = false;  // the end of the game was reported
    PlayerSet DrawPopulationBitscale;
    float RemainingPoints = 0;
    bool HasStartingTechs = false;
    struct StartingTech {
        ::Technology* Technology;
        float Cost;
    };
    std::vector<StartingTech> StartingTechs;

    static std::unique_ptr<ScenarioInfo> Read(Parser& parser, const char* retryFileName);
    void Write(FileStruct& file) const;

    // The missions of the calling thread's world.
    MissionList& Primary();
    MissionList& Secondary();
    ScenarioMission* FindMission(const char* name);
    // 0 all completed, 1 to 3 failed, 4 running, 5 completed with a failure type.
    int GetMissionState();
    int ComputeMissionPoints();
    void CopyMissionsForHeadWorld();
    void ExchangeProgress(BitExchange& form);
    void CaptureStartingTechs();

    // Rates the outcome, writes the result file and chooses the next scenario.
    void WriteResult();
    // Gives the production points that the previous scenario's result brings.
    int ApplyTransitionFile(GameParameters& setup);
};
bool IsScenarioFailed(ScenarioInfo& scenario);

// The scenario that follows the one played, and the player who plays it.
extern std::string NextScenarioPath;
extern int NextScenarioSide;
