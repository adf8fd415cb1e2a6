#pragma once

#include <array>
#include <cstdint>

#include "core/memory/by_world.h"
#include "core/threads/relaxed.h"

class Parser;

// What modifiers can change. One index serves every kind of type and means different things for different kinds.
enum ProjectedProperty : int32_t {
    RangeProperty = 0,
    MinRangeProperty = 1,  // missiles and radars
    SizeProperty = 1,      // units
    PrecisionProperty = 2,
    MaxNumberOnMapProperty = 2,
    DamageProperty = 3,
    VirtualSpeedProperty = 3,
    SpeedProperty = 4,
    TurnSpeedProperty = 5,
    CanBeInterceptedProperty = 6,
    LoadProperty = 6,  // of a weapon that a unit carries
    RepairRangeProperty = 6,
    ProductionCostProperty = 7,
    MaxElevationProperty = 8,  // of a radar: the greatest height that it sees
    MinElevationProperty = 9,
    PowerProperty = 10,
    DisassembleTimeProperty = 11,
    LeadGuidanceProperty = 11,
    HeadsProperty = 12,
    LastingEffectProperty = 12,
    LaunchProperty = 12,  // of a weapon that a unit carries
    ProductionProperty = 12,
    AttackDelayProperty = 12,
    FakeHeadsProperty = 13,
    LastingDamageProperty = 13,
    TimeProperty = 13,  // of a weapon that a unit carries
    ScienceProperty = 13,
    AttackOnMoveProperty = 13,
    MinHealthPercentageProperty = 14,
    FullEffectRangeProperty = 14,
    ResupplyRangeProperty = 14,
    AffectedRangeProperty = 15,
    EspionageProperty = 15,
    ModelLaunchTimeProperty = 15,
    CanBeBuiltProperty = 16,
    MovieProperty = 17,     // no number: other pictures once a technology is researched
    ModifierProperty = 18,  // no number: the technologies that a unit carries
};
constexpr int ProjectedPropertyCount = 19;
constexpr int NumericPropertyCount = 17;

// The names that definition files use, as constants of the reader.
void RegisterProjectedPropertyNames(Parser& reader);

// The values that the players see, worked out ahead. A thread reads and writes those of its own world.
struct ProjectedTable {
    static constexpr int Players = 10;
    using Row = std::array<Relaxed<float>, ProjectedPropertyCount>;
    ByWorld<std::array<Row, Players>> rows;

    // The head world's rows take the values of the reference world's.
    void CopyToHeadWorld();
};
