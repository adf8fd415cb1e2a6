#pragma once

#include <cstdint>
#include <limits>
#include <list>
#include <string>
#include <string_view>
#include <vector>

#include "ai/groups/composition.h"
#include "core/geometry/vector_math.h"

struct Region;

struct AITechRequirement {
    Technology* technology = nullptr;
    bool critical = false;
};
using AITechList = std::vector<AITechRequirement>;

struct AITechLists {
    AITechList MinRequired, Target, Optional;
};

// What the number of groups of a rule grows with.
enum ComplementType : int32_t {
    PerEffort,
    PerRegion,
    PerWaterBorderRegion,
    PerEndangeredRegion,
    PerRegionGDP,
    PerGDP,
    PerRegionCity,
    PerLandSegment,
    PerNuclearWarProbability,
};

// One set of groups for each `per` of a measure beyond `after`. Both are the file's numbers divided by 100.
struct AIComplementRule {
    ComplementType type = PerEffort;
    float per = 0, after = 0;
    int32_t max = std::numeric_limits<int32_t>::max();
    bool optional = false;
    AIGroupList groups;

    int CountSets(float measure) const;
};

// 0 for the types that are not measured on one region.
float MeasureRegion(const Region& region, ComplementType type);

// The first that a unit of the type could lead, or null.
const AIGroupComposition* FindCompositionLedBy(const AIGroupList& groups, const UnitType& leader);
const AIGroupComposition* FindCompositionLedBy(const std::vector<AIComplementRule>& rules, const UnitType& leader);

// No region lies farther than this from one of the groups.
struct AICoverageRule {
    float radius = 2 * Pi;
    UnitType* by = nullptr;  // when set, its radius of attack is a limit too
    AIGroupList groups;
};

// So much of a support type for each of the enemy's of another.
struct AIEnemyCheck {
    int32_t supportType = 0;
    float ratio = 1, ratioOnInvasion = 1;
    bool Number = false;   // counts units, not strength
    bool Deficit = false;  // only what the enemy has more
};

struct AISupportLimits {
    int32_t Min = 0, MinOnInvasion = 0;
    int32_t Max = 0, MaxOnInvasion = 0;
    float CriticalThreshold = 0;
    std::vector<AIEnemyCheck> checks;
};

struct AISupportRow {
    AISupportLimits limits;
    AIGroupList groups;
    std::vector<AIComplementRule> complements;
};

// A row for each support type, or each nuclear type.
struct AISupportTable {
    std::vector<AISupportRow> land;
    std::vector<AISupportRow> water;  // for regions that can only be reached over it

    const AISupportRow& Row(int type, bool overWater) const { return (overWater ? water : land)[type]; }
    const AIGroupComposition* FindCompositionForType(const UnitType& leader) const;
};

// One way to play. A computer player keeps to one for the whole game.
struct AIStrategyDef {
    std::string name;
    int32_t Probability = 100;
    int32_t PreferNuclear = 50;  // 0 to 100
    bool Backup = false;

    AITechList NoNukeCitiesBefore;
    AITechLists NuclearTechList, InvasionTechList;
    AITechList DomesticRequiredTechs, DomesticOptionalTechs;

    AIGroupList InvasionMinimal;
    AISupportTable InvasionSupport;
    AIGroupList DefenseMinimal;
    std::vector<AIComplementRule> DefenseComplements;
    AISupportTable DefenseSupport;
    std::vector<AICoverageRule> Coverage;
    AIGroupList NuclearMinimal, NuclearTarget, NuclearOptional;
    AISupportTable NuclearDynamicGroups;
    AIGroupList DomesticMinimal, DomesticOptional;

    bool WantShareNuclear = false;
    bool BlockShareNuclear = false;
    bool ForceOptionalTechnologies = false;
    float CannotKeepRegionThreshold = 0.75f;
    float CannotKeepRegionThresholdForSupport = 0.5f;
    float ShouldAttackProactivelyThreshold = 1.5f;
    float OverwhelmedInCityThreshold = 1.5f;
    float OverwhelmedCityAttackersThreshold = 0.75f;
    uint32_t disabledWeaponCategories = 0;

    // Whether the technologies that it can't do without are within the player's reach.
    bool IsPlayableBy(int player) const;
    bool AllowsNuclearWar(int player) const;
};
extern std::list<AIStrategyDef> AIStrategyDefs;
const AIStrategyDef* FindAIStrategyDef(std::string_view name);  // letter case counts

// What to research once an enemy has a technology, or has attacked with it.
struct StrategyCondition {
    enum Urgency { MinRequired, Target, Optional };
    struct Research {
        Technology* technology = nullptr;
        Urgency urgency = MinRequired;
    };
    bool attackedWith = false;
    Technology* technology = nullptr;
    std::vector<Research> research;  // last written first
};
extern std::vector<StrategyCondition> StrategyConditions;

// Levels of global pollution at which computer players go to war, and widen it.
struct AIDifficultyLimits {
    float StartWar, KillAllButAllies, KillAllButAlliesWithLessScore, KillAll;
};
const AIDifficultyLimits& GetDifficultyLimits();  // of the game's difficulty

// Strategies, conditions and limits. After LoadAIDefinitions.
void LoadAIStrategyConfig();
void FreeAIStrategyDefs();
