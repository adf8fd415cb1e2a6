/*
 * Gives the words of the definition files their property indexes and copies worked-out values from
 * one world's rows to the other's. The names must be registered with a parser before it reads
 * modifiers, because the modifier reader takes the property as a constant.
 */
#include "rules/modifiers/projected_property.h"

#include <utility>

#include "core/text/parser.h"
#include "state/world_state.h"

// Several words may share an index: Elevation and MaxHeight both mean MaxElevation, and Size has
// the same 1 as MinRange. An index therefore can't be turned back into one name.
static constexpr std::pair<const char*, ProjectedProperty> PropertyNames[] = {
    {"Range", RangeProperty},
    {"MinRange", MinRangeProperty},
    {"Size", SizeProperty},
    {"Precision", PrecisionProperty},
    {"MaxNumberOnMap", MaxNumberOnMapProperty},
    {"Damage", DamageProperty},
    {"VirtualSpeed", VirtualSpeedProperty},
    {"Speed", SpeedProperty},
    {"TurnSpeed", TurnSpeedProperty},
    {"CanBeIntercepted", CanBeInterceptedProperty},
    {"Load", LoadProperty},
    {"RepairRange", RepairRangeProperty},
    {"ProductionCost", ProductionCostProperty},
    {"MaxElevation", MaxElevationProperty},
    {"Elevation", MaxElevationProperty},
    {"MaxHeight", MaxElevationProperty},
    {"MinElevation", MinElevationProperty},
    {"Power", PowerProperty},
    {"DisassembleTime", DisassembleTimeProperty},
    {"LeadGuidance", LeadGuidanceProperty},
    {"Heads", HeadsProperty},
    {"LastingEffect", LastingEffectProperty},
    {"Launch", LaunchProperty},
    {"Production", ProductionProperty},
    {"AttackDelay", AttackDelayProperty},
    {"FakeHeads", FakeHeadsProperty},
    {"LastingDamage", LastingDamageProperty},
    {"Time", TimeProperty},
    {"Science", ScienceProperty},
    {"AttackOnMove", AttackOnMoveProperty},
    {"MinHealthPercentage", MinHealthPercentageProperty},
    {"FullEffectRange", FullEffectRangeProperty},
    {"ResupplyRange", ResupplyRangeProperty},
    {"AffectedRange", AffectedRangeProperty},
    {"Espionage", EspionageProperty},
    {"ModelLaunchTime", ModelLaunchTimeProperty},
    {"CanBeBuilt", CanBeBuiltProperty},
    {"Movie", MovieProperty},
    {"Modifier", ModifierProperty},
};

void RegisterProjectedPropertyNames(Parser& reader) {
    for (auto [name, property] : PropertyNames) reader.AddConstant(name, property);
}

// Copies 17 of the 19 columns for each of the 10 players. The last two, for pictures and carried
// technologies, hold no numbers. It names both halves itself, so the calling thread's own world
// doesn't matter.
void ProjectedTable::CopyToHeadWorld() {
    for (int player = 0; player < Players; player++)
        for (int property = 0; property < NumericPropertyCount; property++)
            rows.head[player][property] = rows.reference[player][property];
}
