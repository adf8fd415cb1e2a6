#pragma once

#include <array>
#include <cstdint>
#include <limits>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "core/color.h"
#include "core/memory/player_set.h"
#include "core/threads/relaxed.h"
#include "rules/missiles/trail_settings.h"
#include "rules/modifiers/modifier.h"
#include "rules/radars/radar_type.h"
#include "state/missile_list.h"
#include "state/unit_type_list.h"

class BitExchange;
class Parser;

// What a computer player thinks of shooting the missile at something.
struct AIHint {
    enum Kind { CounterValue = 0, CounterForce = 1, Specific = 2, SpecificName = 3 };
    int32_t kind = CounterValue;
    UnitType* type = nullptr;
    std::string name;  // the type's name until the unit types are read
    float value = 1;
};

struct AchievementProperty {
    int32_t achievement = -1;
    Technology* check = nullptr;  // counts only with this researched; the blocker stands for no check
};

// What a definition takes over from a template, see MissileType.
struct MissileTraits {
    enum DrawStyles { DrawPlain, DrawNuke, DrawBomb, DrawBombAndNuke, DrawLaser, DrawWave, DrawPassiveWave };

    uint32_t GenevaCategories = 0;  // bit: position in the table of categories
    uint32_t AICategories = 0;
    Technology* Class = nullptr;  // the tab of production

    float ModelDrawSize = 0;
    float DrawSize = 8;
    float AbstractDrawSize = 0;
    float ModelDrawScale = 0;  // pixels, as the next one
    float DrawScale = 0;
    int32_t DrawStyle = DrawPlain;
    ::Color Color{1, 0.3f, 0.2f, 0.75f};
    int32_t DrawCycles = 1;
    int32_t DrawSteps = 3;
    bool FixedRotationAngle = false;

    float MinRange = 0;
    float Precision = 1;
    float CanBeIntercepted = 0;
    float ProductionCost = 0;
    float Range = 20;
    float Speed = 100;
    float Power = 1;
    float TurnSpeed = -1;
    float MaxElevation = 0;
    float MinElevation = 0;
    float LeadGuidance = 0;
    float AttackAngle = 6.2831855f;  // radians
    float AttackAngleHalfCos = -1;
    float AttackAngleFraction = 1;
    int32_t MaxNumberToOrder = std::numeric_limits<int32_t>::max();

    bool MaximizeExposure = false;
    bool PreferPopulationOverDistance = false;
    bool RequiresPreciseTargeting = false;
    bool SubwaterLaunch = false;
    bool Subwater = false;
    bool CheckSubwaterRoute = false;
    bool SingleAttack = false;
    bool Ballistic = false;
    bool FreeFalling = false;
    bool CanRetarget = false;
    bool ProductionCostDegrades = false;
    bool AutoSlowDown = false;
    bool ProducedByAnotherUnit = false;
    bool Hidden = false;
    bool HideRange = false;
    bool Switchable = false;
    bool StartsOff = false;
    bool CanBeLimited = true;
    bool HideNumberOfMissiles = false;
    bool DoesNotTriggerWarOnAttack = false;
    bool SimplifiedVisibilityCheck = false;
    uint32_t GlobalShowType = 0;  // the range displays that show it

    uint32_t CanBeUsedAgainst = 0;  // class bits
    uint32_t Affects = 0;           // class bits
    std::vector<AchievementProperty> AchievementProperties;
    std::vector<AIHint> AIHints;  // the first two are the general ones
};

// A kind of weapon: shells, bombs, missiles, torpedoes, lasers, warheads. Ranges are in km.
struct MissileType : MissileTraits, BorneModifiers {
    std::string Name;
    int32_t Id = 0;
    int32_t PoolIndex = -1;
    int32_t CheckedIndex = -1;  // its bit in the in-range masks of units, when some rule asks for it
    int32_t InRangeStringID = -1;
    UnitType* CompanionUnitType = nullptr;  // stands for it wherever a unit type is expected

    std::shared_ptr<MovieVariants> Movie;
    std::shared_ptr<ImageVariants> Icon;
    std::shared_ptr<ImageVariants> RoundIcon;
    std::shared_ptr<ModelSet> Model;
    float LaunchLightSize = -1;
    float SmokeSpeedMult = 1;
    float SmokeSizeMult = -1;
    bool ForceMipMap = false;
    TrailSettings Trajectory;

    std::array<int32_t, 8> Sounds{-1, -1, -1, -1, -1, -1, -1, -1};  // alternatives
    int32_t SoundPriority = 0;
    float SoundVolume = 1;
    float SoundSize = 1;
    float SoundSpeed = 1;
    float SoundMuteLength = 0.25f;

    float FarthestRange = 0;  // whatever raises it
    int32_t Heads = 0;
    int32_t FakeHeads = 0;
    float CanBeBuilt = 1;  // 1 or 0; a number so that modifiers can change it

    std::vector<std::string> SpecificTargetNames;  // newest first, until the unit types are read
    UnitTypeCountList SpecificTargets;
    GlobalTypeSet SpecificTargetBits;

    MissileType* HeadsType = nullptr;
    MissileType* FakeHeadsType = nullptr;
    bool IndependentTargeting = false;
    float SplitPathPercent = 0.66f;
    float SplitMinDist = 0;  // radians

    std::vector<ExplosionType*> Explosions;
    Technology* Tech = nullptr;
    Technology* DisablingTech = nullptr;

    // Of the two worlds: 0 reference, 1 head.
    std::array<Relaxed<bool>, 2> ChosenInWorld{};
    std::array<Relaxed<SlimPlayerSet>, 2> DisabledForPlayers{};
    bool LoadFailed = false;
};

extern float GlobalMissileSpeedModifier;          // multiplies the speed of all missiles
const std::vector<MissileType*>& MissileTypes();  // in the order of the file
MissileType* FindMissileTypeById(int32_t id);
// Letter case counts. A missing one is null, or fatal if asked for.
MissileType* FindMissileTypeByName(std::string_view name, bool fatal);
inline int GetMissileTypePoolIndex(const MissileType& type) { return type.PoolIndex; }

// For those who read missile types: a record in the pool's next slot, which FreeMissileTypes gives back, and the
// listing of one that is complete.
MissileType& NewMissileType(std::string_view name);
void ListMissileType(MissileType& type);
void FreeMissileTypes();

// Weapon categories. A type's bit is the position in the table.
struct WeaponCategory {
    std::string name;
    int32_t number = 0;
};
constexpr int MaxWeaponCategories = 32;
extern std::vector<WeaponCategory> GenevaCategories;  // the classes of weapons that treaties and statistics speak of
extern std::vector<WeaponCategory> AICategories;      // those that the computer players reason about
// Adds a category, or renumbers the one of that name; -1 takes its position.
void AddWeaponCategory(std::vector<WeaponCategory>& table, std::string_view name, int number);
int FindWeaponCategory(const std::vector<WeaponCategory>& table, std::string_view name);  // position or -1

void ResolveAIHintType(AIHint& hint);
// For a target, or for a city without one.
float GetAIHintValue(const std::vector<AIHint>& hints, const UnitType* target);
// Names of targets and of what radars detect become unit types.
void ResolveMissileSpecificTargets();
void RescaleMissileDrawSizes();
void ComputeDrawScales(MissileType& type);

bool IsAvailableToPlayer(const MissileType& type, int player, int world);
bool IsMissileTypeAvailable(const MissileType& type, int player);  // in the calling thread's world
// Switched off neither by the settings of the game nor by the time without weapons of mass destruction.
bool IsMissileTypeAllowed(const MissileType& type);

void ClearMissileDisabledMasks();
void ExchangeDisabledMissiles(BitExchange& form);  // for which players, as scripts want it
// The head world gets the reference world's choices.
void CopyMissileChoicesToHeadWorld();
