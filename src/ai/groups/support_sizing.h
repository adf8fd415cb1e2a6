#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <vector>

#include "ai/strategy/definition.h"

struct AIPlan;
struct Region;
struct Unit;

// What forces are worth in a role, and how many groups a role needs.

float SupportTypeValue(int supportType, const UnitType& type, int player);
float NuclearTypeValue(int nuclearType, const UnitType& type, int player);
// Of its required members.
float CompositionSupportValue(int supportType, const AIGroupComposition& composition, int player);
float CompositionNuclearValue(int nuclearType, const AIGroupComposition& composition, int player);
// For its owner, and by the share of its power that is left unless `atFullStrength`.
float UnitSupportValue(int supportType, const Unit& unit, bool atFullStrength);
float SumSupportValues(int supportType, std::span<Unit* const> units, bool atFullStrength);
float SumSupportValues(int supportType, std::span<const AIGroupEntry* const> groups, int player);

// By support type.
struct ForceTally {
    std::span<const int32_t> counts;
    std::span<const float> strengths;
};
struct SupportNeed {
    int32_t count = 0;
    float strength = 0;
};
SupportNeed EvaluateEnemyChecks(const AISupportRow& row, const ForceTally& enemy, const ForceTally& own,
                                bool onInvasion);

using AIWantedGroups = std::vector<const AIGroupEntry*>;

struct SupportSizing {
    int player = -1;
    int type = 0;
    bool nuclear = false;            // the type is a nuclear one
    const Region* region = nullptr;  // of the mission
    SupportNeed need = {};
    bool allowOptional = false;  // optional groups are asked for like required ones
    bool onInvasion = false;
    // In km; compositions that reach so far are preferred. Asked only where there is a choice.
    std::function<float()> reachLimit = {};
};
struct SizedGroups {
    AIWantedGroups required, optional;  // what no existing group stands for
    std::vector<AIPlan*> kept;          // the existing groups that do
    float missingStrength = 0;
};
SizedGroups SizeSupportGroups(const AISupportRow& row, const SupportSizing& sizing, std::vector<AIPlan*> existing);
