#pragma once

#include <string_view>

class Parser;

// What a place on the map is good for, as the computer players see it.
enum AIPlacementCategory {
    PlacementMissileSilo,
    PlacementCityDefence,
    PlacementRadar,
    PlacementOverHorizonRadar,
    PlacementAirbase,
    PlacementSubmarineAttack,
    PlacementSubmarineHide,
    PlacementCarrierAttack,
    PlacementMobileMissile,
    PlacementObjectDefence,
    PlacementNavalBase,
    PlacementOrbit,
    PlacementShore,
    PlacementCityControl,
    PlacementBorderDefence,
    PlacementMarinesLanding,
    PlacementAirborneTroopsLanding,
    PlacementTroopsTraining,
    PlacementIndustry,
    PlacementNotSet = 19,
    PlacementNearby = 20,
    PlacementAny = 21,
};
constexpr int AIPointCategoryCount = PlacementNotSet;

// Lets a definition file write the categories by name.
void RegisterAIPlacementNames(Parser& reader);
int FindPlacementCategoryByName(std::string_view name);  // letter case counts; -1 for none
