#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "ai/groups/composition.h"
#include "core/geometry/globe.h"

struct AIStrategy;
struct Region;
struct Unit;

// Which units guard which, what each is worth guarding, and how far the guard reaches.
struct DefenceGroup {
    enum CityWorth { Default, Population, PopulationPercent };
    struct Weights {
        float defender = 0;
        float asset = 0;
        float decrement = 1;  // by how much one unit of defence lowers the asset's need
    };

    std::string name;
    std::vector<UnitType*> unitTypes;  // the defenders
    std::array<Weights, AITypeTableSize> weights;
    float distance = 100 * RadiansPerKm;
    CityWorth valueKind = Default;
    float Min = 0, Max = 2147483648.0f;  // of a city's worth

    const Weights& Of(const UnitType& type) const;
};
extern std::vector<DefenceGroup> AIDefenceGroups;

// One group as it stands for one player at one tick.
struct DefenceCache {
    struct Asset {
        Unit* unit = nullptr;
        float need = 0;
    };
    struct Defender {
        Unit* unit = nullptr;
        std::vector<int32_t> covered;  // into the assets
    };
    int64_t tick = -1;
    std::vector<Asset> assets;
    std::vector<Defender> defenders;
};

void LoadDefenceGroups();
void LinkDefenceGroups();  // once the group compositions are read
// -1 for none.
int FindDefenceGroupByName(std::string_view name);
int FindDefenceGroup(const UnitType& defender, const UnitType& asset);

DefenceCache EvaluateDefenceGroup(const DefenceGroup& group, int player, const Region* region);

// Assets are named by their group and their place in its cache, which holds for one tick. -1 is none.
constexpr float NoDefenceNeed = -1000000;
// The greatest need that would be left among the assets that the unit covers. With `apply` it counts as gone.
float GetDefenceNeedWithout(AIStrategy& strategy, const Unit& unit, bool apply);
float ReduceDefenceNeed(AIStrategy& strategy, int group, int asset, const UnitType& defender);
int PickDefenceAsset(AIStrategy& strategy, int group, const Region* region, bool land, bool positiveOnly);
int FindDefenceAsset(AIStrategy& strategy, int group, const Unit& unit);
float GetDefenceAssetNeed(const AIStrategy& strategy, int group, int asset);
Unit* GetDefenceAssetUnit(const AIStrategy& strategy, int group, int asset);
