/*
 * Turns placement category names into their enum numbers, as parser constants or by direct lookup,
 * both from one table.
 */
#include "rules/placement_categories.h"

#include <algorithm>
#include <iterator>

#include "core/text/parser.h"

namespace {
// The index is the enum value, so the order must match: "Radar" at 2 is PlacementRadar.
constexpr std::string_view Names[PlacementNotSet] = {
    "MissileSilo",
    "CityDefence",
    "Radar",
    "OverHorizonRadar",
    "Airbase",
    "SubmarineAttack",
    "SubmarineHide",
    "CarrierAttack",
    "MobileMissile",
    "ObjectDefence",
    "NavalBase",
    "Orbit",
    "Shore",
    "CityControl",
    "BorderDefence",
    "MarinesLanding",
    "AirborneTroopsLanding",
    "TroopsTraining",
    "Industry",
};
}

void RegisterAIPlacementNames(Parser& reader) {
    for (int i = 0; i < PlacementNotSet; i++) reader.AddConstant(Names[i], i);
    // These two lie beyond the table, so FindPlacementCategoryByName gives -1 for them.
    reader.AddConstant("Nearby", PlacementNearby);
    reader.AddConstant("Any", PlacementAny);
}

int FindPlacementCategoryByName(std::string_view name) {
    auto found = std::find(std::begin(Names), std::end(Names), name);
    return found == std::end(Names) ? -1 : static_cast<int>(found - Names);
}
