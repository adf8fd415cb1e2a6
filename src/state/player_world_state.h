#pragma once

#include <array>
#include <cstdint>
#include <limits>
#include <list>
#include <utility>
#include <vector>

#include "core/memory/deep_ptr.h"
#include "state/alliance.h"
#include "state/construction_item.h"
#include "state/missile_list.h"
#include "state/player.h"
#include "state/technology.h"
#include "state/unit_type_list.h"
#include "state/units/unit_group.h"

struct MissileType;
struct ScriptContext;
struct Unit;
struct UnitType;
struct WorldState;

enum PlayerRelation : int32_t { RelationWar = 0, RelationPeace = 1, RelationPartnership = 2, RelationAlliance = 3 };

struct Reparation {
    int32_t creditor = -1;
    float amount = 0;
    int64_t renewalTick = 0;
};

template <class T>
constexpr ByPlayer<T> ForEachPlayer(T value) {
    ByPlayer<T> values{};
    values.fill(value);
    return values;
}

// What changes of a nation during a game, and is restored when the world is rolled back.
struct PlayerWorldState {
    static constexpr int64_t NoPartnership = std::numeric_limits<int64_t>::max();
    static constexpr uint8_t SpyingTypesNotSet = 255;

    int32_t DEFCONLevel = 0;  // into the list of DEFCON technologies
    int32_t TargetDEFCONLevel = 0;
    int32_t TicksLeft = 0;  // until the move to the target level takes effect
    std::array<float, 3> APValue{0.33333334f, 0.33333334f, 0.3333333f};  // production, espionage, science
    PlayerSet SpyingOn = PlayerSet::Everybody;
    std::list<UnitGroup> unitGroups;
    float NuclearEfficiency = 0;
    float TechLevel = 0;
    std::vector<Reparation> Reparations;  // what the player owes

    ConstructionQueue Construction;
    int32_t ConstructionQueueItemPriority = 0;
    std::vector<Technology*> CurrentResearch;  // the queue

    // What the player knows of each other one.
    ByPlayer<std::vector<TechnologyLink>> SpyTech;
    ByPlayer<UnitTypeCountList> SpyUnit;
    ByPlayer<Technology*> LastKnownResearch{};
    ByPlayer<UnitType*> LastKnownConstruction{};
    // By observer and kind of espionage: grows while others are served, 0 for the one served last.
    ByPlayer<std::array<uint8_t, 4>> SpyUpdateOnMeOrder = ForEachPlayer(std::array<uint8_t, 4>{1, 1, 1, 1});
    uint8_t SpyingTypeEnabledBitscale = SpyingTypesNotSet;
    Technology* SpecificTechToSpy = nullptr;  // null: any

    std::vector<Unit*> DisassembledUnits;  // owned
    MissileList AvailableMissiles;
    UnitTypeCountList AvailableUnits;
    std::vector<std::pair<UnitType*, MissileType*>> MTSwitchOverride;

    // By other player; ticks are world ticks.
    ByPlayer<int32_t> Relations = ForEachPlayer<int32_t>(RelationPeace);
    ByPlayer<int64_t> CeaseFire{};                                     // runs until
    ByPlayer<int64_t> PartnershipFrom = ForEachPlayer(NoPartnership);  // runs since
    ByPlayer<int64_t> ForceWithdrawTick = ForEachPlayer<int64_t>(-1);  // keeps out until
    int64_t blockedRecheckTick = 0;
    int32_t MyAlliance = -1;  // into the world's alliances
    ::Agreements Agreements;
    ByPlayer<bool> allyEntryReported{};  // that ally's units were reported in this territory once

    DeepPtr<ScriptContext> scriptState;
    int32_t playerIndex = 0;

    // Worked out by the statistics pass. Rates are points per tick.
    int64_t population = 0;
    float statisticsSum = 0;
    float scienceRate = 0;
    float productionRate = 0;
    float statisticsFactor = 0;
    float espionageRate = 0;
    float productionDegradation = 0;
    int32_t techLevelValue = 0;
};

// Agreement kinds are those of players/alliance.h; unknown ones give no player and change nothing.
PlayerSet GetAgreementMask(const PlayerWorldState& state, int kind);
void SetAgreement(PlayerWorldState& state, int player, int kind, bool on);
void ClearAgreementsWith(PlayerWorldState& state, int player);

// The players with whom a cease-fire runs, and whose territory the player must leave.
PlayerSet GetCeaseFireMask(const PlayerWorldState& state);
PlayerSet GetForceWithdrawMask(const PlayerWorldState& state);

bool IsAllianceActive(int alliance);  // has two members at least
bool AllianceHasPolicy(int player, int policy);

// What the player owes another one.
float GetReparationAmount(const PlayerWorldState& state, int creditor);
void SetReparation(PlayerWorldState& state, int creditor, float amount);  // 0 or less: nothing any more

// Espionage: the observer with the highest counter of a kind is served next.
void RaiseSpyPriority(PlayerWorldState& state, int observer, int kind);

// What the statistics pass worked out for a player in the calling thread's world. Rates are points per tick.
int64_t GetPopulation(int player);
float GetProductionDegradation(int player);
float GetScienceRate(int player);
int GetTechnologyLevel(int player);

// Players whose territory the player's ground forces must leave. False, and nobody, while the last answer still holds.
bool UpdateBlockedPlayersMask(PlayerWorldState& state, PlayerSet& players);
