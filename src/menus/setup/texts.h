#include "ui/texts.h"
#pragma once

// The UI texts that several set-up screens show.
enum SetupText {
    MinutesAndSecondsText = 2046,
    ScoringText = 2397,
    StartInAllianceText = 2401,
    PointsText = 2406,
    ContaminationText = 2413,
    NoneText = 2438,
    AlliancesText = 2471,
    PeaceTimerText = 2813,
    NoNukesTimerText = 2815,
    SavePresetText = 2890,
    LoadPresetText = 2891,
    NewPresetText = 2892,
    OccupationThresholdText = 2925,
    StandardPresetText = 3085,
    DifficultyText = 3253,
    TechLevelText = 3350,
    TechSharingText = 3410,
    FirstDifficultyText = 3412,
    FirstDifficultyTooltip = 3418,
    ConsensusText = 3448,
    ProductionBoostText = 3461,
    ScienceBoostText = 3463,
    PointsLeftText = 3577,
};
