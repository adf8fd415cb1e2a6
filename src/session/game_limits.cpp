/*
 * Loads the bounds and step sizes for game settings from a text file and forces them into a usable
 * shape. LoadGameLimits starts from the defaults, lets the file replace what it names, and mends
 * the result, so later code finds ordered ranges for the timers and boosts that MakeConsistent
 * covers.
 */
#include "session/game_limits.h"

#include <algorithm>

#include "session/settings_file.h"

GameLimitValues GameLimits;

namespace {

using Limits = GameLimitValues;

// The table is built on the first call and then kept. Idle rows name keys that have no field in
// GameLimitValues.
void ReadGameLimitsKeys(Parser& reader) {
    static const DefinitionFormat<Limits> format{
        DefinitionFormat<Limits>::Row::Idle("MinEfficiencyTime"),
        DefinitionFormat<Limits>::Row::Idle("MaxEfficiencyTime"),
        DefinitionFormat<Limits>::Row::Idle("StepEfficiencyTime"),
        {"MinPeaceTimer", &Limits::MinPeaceTimer},
        {"MaxPeaceTimer", &Limits::MaxPeaceTimer},
        {"StepPeaceTimer", &Limits::StepPeaceTimer},
        {"MaxNoNukesTimer", &Limits::MaxNoNukesTimer},
        {"StepNoNukesTimer", &Limits::StepNoNukesTimer},
        DefinitionFormat<Limits>::Row::Idle("MaxConfigurableTimer"),
        DefinitionFormat<Limits>::Row::Idle("StepConfigurableTimer"),
        {"MinCeasefireTimer", &Limits::MinCeasefireTimer},
        {"MaxCeasefireTimer", &Limits::MaxCeasefireTimer},
        {"StepCeasefireTimer", &Limits::StepCeasefireTimer},
        {"MaxPeaceTreatyTimer", &Limits::MaxPeaceTreatyTimer},
        {"StepPeaceTreatyTimer", &Limits::StepPeaceTreatyTimer},
        {"MinPermanentAllianceTimer", &Limits::MinPermanentAllianceTimer},
        {"MaxPermanentAllianceTimer", &Limits::MaxPermanentAllianceTimer},
        {"StepPermanentAllianceTimer", &Limits::StepPermanentAllianceTimer},
        {"MinPollution", &Limits::MinPollution},
        {"MaxPollution", &Limits::MaxPollution},
        {"MinGlobalProductionBoost", &Limits::MinGlobalProductionBoost},
        {"MaxGlobalProductionBoost", &Limits::MaxGlobalProductionBoost},
        {"MinGlobalScienceBoost", &Limits::MinGlobalScienceBoost},
        {"MaxGlobalScienceBoost", &Limits::MaxGlobalScienceBoost},
        {"MinCountdown", &Limits::MinCountdown},
        {"MaxCountdown", &Limits::MaxCountdown},
        {"MinCountdownTime", &Limits::MinCountdownTime},
        {"MaxCountdownTime", &Limits::MaxCountdownTime},
        {"StepCountdownTime", &Limits::StepCountdownTime},
        {"MinAutoDeployTime", &Limits::MinAutoDeployTime},
        {"MaxAutoDeployTime", &Limits::MaxAutoDeployTime},
        {"StepAutoDeployTime", &Limits::StepAutoDeployTime},
        {"MinFullProductionAfterOccupation", &Limits::MinFullProductionAfterOccupation},
        {"MaxFullProductionAfterOccupation", &Limits::MaxFullProductionAfterOccupation},
        {"StepFullProductionAfterOccupation", &Limits::StepFullProductionAfterOccupation},
    };
    ReadSettingsKeys(reader, format, GameLimits);
}

// Only ever lifts a value; one that is already high enough stays.
void Raise(float& value, float least) { value = std::max(value, least); }

// The minimum must be mended first, as the maximum is measured against it. 5 and 3 become 5 and 5;
// -2 and -1 become 0 and 0.
void MendRange(float& minimum, float& maximum) {
    Raise(minimum, 0);
    Raise(maximum, minimum);
}

void MakeConsistent(Limits& limits) {
    MendRange(limits.MinPeaceTimer, limits.MaxPeaceTimer);
    // Uses the peace maximum after its own mending: if that is 60, a no-nukes maximum of 40 rises
    // to 60.
    Raise(limits.MaxNoNukesTimer, limits.MaxPeaceTimer);
    MendRange(limits.MinPollution, limits.MaxPollution);
    MendRange(limits.MinGlobalProductionBoost, limits.MaxGlobalProductionBoost);
    MendRange(limits.MinGlobalScienceBoost, limits.MaxGlobalScienceBoost);
    MendRange(limits.MinCountdown, limits.MaxCountdown);
    MendRange(limits.MinCountdownTime, limits.MaxCountdownTime);
    // Comes after the ranges are mended, so a maximum of 3 from the file ends as 1.
    limits.MaxCountdown = std::min(limits.MaxCountdown, 1.0f);
    // Zero, negative and fractional steps below 1 all become 1.
    for (float* step : {&limits.StepPeaceTimer, &limits.StepNoNukesTimer, &limits.StepCountdownTime}) Raise(*step, 1);
}

}  // namespace

// The reset keeps values of an earlier load from surviving where the file doesn't name them.
// Without the file the defaults stand, and they are mended just the same.
void LoadGameLimits() {
    GameLimits = {};
    if (Parser reader; reader.OpenFile("Limits.txt")) ReadGameLimitsKeys(reader);
    MakeConsistent(GameLimits);
}
