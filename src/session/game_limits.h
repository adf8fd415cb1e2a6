#pragma once

// Settings count time in steps of 20 seconds.
constexpr int TimerStepTicks = 1200;

// The ranges of the sliders in the advanced settings. Timers count ticks.
struct GameLimitValues {
    float MinPeaceTimer = 0, MaxPeaceTimer = 144000, StepPeaceTimer = 360;
    float MaxNoNukesTimer = 216000, StepNoNukesTimer = 360;
    float MinCeasefireTimer = 10800, MaxCeasefireTimer = 54000, StepCeasefireTimer = 120;
    float MaxPeaceTreatyTimer = 108000, StepPeaceTreatyTimer = 120;
    float MinPermanentAllianceTimer = 0, MaxPermanentAllianceTimer = 648000, StepPermanentAllianceTimer = 360;
    float MinPollution = 0.25f, MaxPollution = 2.25f;
    float MinGlobalProductionBoost = 0.25f, MaxGlobalProductionBoost = 4;
    float MinGlobalScienceBoost = 0.25f, MaxGlobalScienceBoost = 4;
    float MinCountdown = 0.5f, MaxCountdown = 0.85f;
    float MinCountdownTime = 0, MaxCountdownTime = 216000, StepCountdownTime = 120;
    float MinAutoDeployTime = 36000, MaxAutoDeployTime = 108000, StepAutoDeployTime = 120;
    float MinFullProductionAfterOccupation = 0, MaxFullProductionAfterOccupation = 216000,
          StepFullProductionAfterOccupation = 360;
};
extern GameLimitValues GameLimits;

// The defaults, then "Limits.txt" where there is one.
void LoadGameLimits();
