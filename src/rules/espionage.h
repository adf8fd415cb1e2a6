/*
 * Declares the espionage actions and the rules record, whose two arrays are indexed by action and
 * sized by the count that ends the enum.
 */
#pragma once

#include <array>
#include <cstdint>

enum EspionageAction {
    RevealUnit = 0,
    RevealConstruction = 1,
    RevealProject = 2,
    StealTechnology = 3,
    RevealUnitInReserve = 4,
    RevealTechnology = 5,
    EspionageActionCount
};

struct EspionageRules {
    double EventProbability = 666.7;
    std::array<int32_t, EspionageActionCount> weight{100, 30, 30, 10, 50, 25};
    std::array<int32_t, EspionageActionCount> success_rate{50, 100, 100, 25, 40, 100};  // percent
};
extern EspionageRules TheEspionageRules;
void LoadEspionageRules();  // "espionage.txt"
