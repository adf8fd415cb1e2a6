#pragma once

#include <array>
#include <cstdint>
#include <limits>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "core/memory/by_player.h"
#include "core/memory/deep_ptr.h"
#include "rules/missiles/missile_type.h"
#include "rules/radars/radar_type.h"
#include "rules/weapons/weapon_config.h"
#include "state/unit_type_list.h"
#include "state/units/unit_class.h"

struct AtlasSprite;
struct LazyImage;

// Situations in which a unit may change its form: positions in UnitType::SituationShifts.
enum SituationShift {
    RetreatShift = 0,
    AttackShift = 2,  // 4 is free
    FastMoveShift = 6,
    UnderIceShift = 8,
    AutoOnMoveShift = 10,
    AutoOnRestShift = 12,
};

// Warns when none of these radars covers the missile.
struct CoverageCheck {
    ::MissileType* MissileType = nullptr;
    RadarReferenceList Radars;
    int32_t Message = -1;
};

// Says whether an enemy weapon has locked on.
struct TargetingCheck {
    MissileList Weapons;
    int32_t LockMessage = -1;
    int32_t NoLockMessage = -1;
};

// What the computer players take a type for: bit i is their type i.
struct AIRoleMasks {
    uint32_t own = 0;
    uint32_t any = 0;                                     // also of what it can host
    std::vector<std::pair<UnitType*, int32_t>> byHosted;  // a bit that counts while the hosted type is available
};

// A kind of unit: a tank, a ship, an aircraft, a satellite, a building, the city itself. Every missile type has one
// too, its companion. Times are in game time, ranges in km, angles in radians.
struct UnitType {
    static constexpr int MaxHostingSlots = 4;

    std::string Name;
    int32_t Id = 0;
    int32_t PoolIndex = -1;
    int32_t UnitClass = NoClass;

    // Base values.
    float Speed = 0;
    float VirtualSpeed = 0;  // of its abstract movement
    float Range = 0;
    float TurnSpeed = 1;
    float AttackDelay = 0;
    float ModelLaunchTime = 0.15f;
    float AttackOnMove = 1;
    float ProductionCost = 0;
    float Power = 1;
    float DisassembleTime = -1;
    float Size = 1;
    int32_t MaxNumberOnMap = 1000000;
    float MinElevation = 0;
    float MaxElevation = 0;
    float ResupplyRange = 0;  // radians
    float RepairRange = 0;    // radians
    float CanBeBuilt = 1;     // 1 or 0; a number so that modifiers can change it
    float AutoRepair = 1;
    float DecayTimer = 0;  // ticks that it lasts; below 0: what it gains in a tick
    float MaxAutoEngageRange = 1000;
    int32_t MaxNumberToOrder = std::numeric_limits<int32_t>::max();

    bool CanPatrolPoint = false;
    bool CanAccessUnitStockpile = false;
    bool CanAccessWeaponStockpile = false;
    bool CanHangInTheAir = false;
    bool CanSetDEFCON = false;
    bool HiddenFromAllies = false;
    bool AutoAttack = true;
    bool AutoAttackSub = true;
    bool HasAntiMissileWeapon = false;               // worked out after reading
    std::array<float, UnitClassCount> ClassReach{};  // likewise

    Technology* Tech = nullptr;
    Technology* DisablingTech = nullptr;
    MissileType* CompanionMissile = nullptr;  // the missile type that a companion stands for
    Technology* Class = nullptr;              // the tab of production

    int32_t Sound = -1;
    float Volume = 1;
    int32_t LaunchMeSoundUI = -1;
    int32_t DestructionMessage = 0;

    // A companion shares these with its missile type.
    std::shared_ptr<ImageVariants> Icon;
    std::shared_ptr<ImageVariants> MovieIcon;  // cut from the movie
    std::shared_ptr<ImageVariants> RoundIcon;
    int32_t IconIDX = -1;  // the frame from which it is cut
    std::shared_ptr<MovieVariants> Movie;
    std::shared_ptr<MovieVariants> AbstractMovie;
    std::shared_ptr<ModelSet> Model;
    const AtlasSprite* LaunchMePathIconElement = nullptr;
    std::string LaunchMePathIcon = "path/launch STD";

    int32_t DrawOrder = 0;
    float ModelDrawSize = 0;
    float DrawSize = 32;
    float AbstractDrawSize = 0;
    float ModelPixelSize = 0;
    float PixelDrawSize = 0;
    bool HideAbstract = false;
    float FollowRadius = 0;
    bool ForceMipMap = false;
    bool FixedRotationAngle = false;

    bool AttackerInPlanner = false;
    bool TargetInPlanner = true;
    bool NoAutoDeploy = false;
    bool ReportAsHosted = false;
    bool HostsReportedType = false;  // worked out after reading
    bool AttackIfDestroyed = false;
    bool DoesNotTriggerWarWhenAttacked = false;
    bool DoesNotTriggerWarOnAttack = false;
    bool HideOwnership = false;
    bool DestroyOnFactionSurrender = true;

    RadarEntryList RadarEntries;
    std::vector<WeaponConfig> WeaponConfigs;
    std::vector<std::pair<Technology*, float>> Modifiers;  // the technologies that it carries, newest first
    DeepPtr<::ModifierSet> ModifierSet;
    std::vector<::ProjectedTable> ProjectedTables;  // its own if it needs one, then those of its radars and missiles
    std::vector<AchievementProperty> AchievementProperties;

    UnitTypeCountList MoveToTarget;  // newest first; no type: any; count 0: avoid it
    bool MoveToTargetInWarPlan = false;
    UnitTypeCountList Patrol;
    uint8_t AIAutoPatrol = 0;  // bit: position in Patrol

    // Hosting slots are airways, and at most one hangar in which units are carried.
    int32_t HostingSlotCount = 0;
    std::array<int32_t, MaxHostingSlots> SlotLaunch{};
    std::array<float, MaxHostingSlots> SlotTime{1, 1, 1, 1};
    std::array<UnitTypeCountList, MaxHostingSlots> HostingLists;
    int8_t CarrySlot = -1;
    int32_t HangarMaxLoad = 0;
    int32_t HangarSpaceRequired = 1;
    float TimeToBoard = 0;
    float TimeToUnboard = 0;  // only the checksum knows of it
    MissileList CanStoreMissiles;
    ExplosionType* Crash = nullptr;

    std::vector<CoverageCheck> CheckCoverage;    // newest first
    std::vector<TargetingCheck> CheckTargeting;  // newest first
    bool HasTargetingCheck = false;
    bool HasInRangeImprovement = false;
    bool InfluencesAllies = true;
    std::vector<MissileType*> CheckedWeapons;  // its weapons that some rule checks; newest first

    bool Slave = false;
    bool AutoReturn = false;
    bool SpecialState = false;  // only a form of another type
    bool ProducedByAnotherUnit = false;
    UnitTypeCountList ProducesUnits;
    MissileList ProducesMissiles;
    float ProductionPlacementRadius = 0;
    float MaxTiltDivider = 1.5f;
    float OccupationRadius = -1;
    bool CanCrossBorderDuringPeaceTime = true;
    bool CanCrossBorder = true;
    float TimeToOccupyMult = 0;
    bool ExecuteOrdersWhenBesieged = false;
    bool AlwaysVisibleOnEnemyTerritory = false;
    float SelfDestructTime = 0;
    float SensorsActivationDelay = 0;
    float WeaponsActivationDelay = 0;
    float WeaponsActivationDelayMult = 0.25f;
    float OnDeployLaunchHostedDelay = 0;
    bool ShowDisabledOnDeploymentMarker = true;
    uint16_t BlockedZoneTypeID = 0;  // 0 none

    // Other forms: submerged and surfaced, landed and flying, packed and deployed.
    UnitType* HighState = nullptr;
    float TimeToHighState = -1;
    UnitType* LowState = nullptr;
    float AutoOnRestDelay = 0;
    float TimeToLowState = -1;
    float AutoCoolDownDelay = 1.5f;
    uint32_t SituationShifts = 0;  // two bits each: 1 to the low, 2 to the high state
    int16_t HighStateStringIDX = 2447;
    int16_t LowStateStringIDX = 2447;
    int16_t StateStringIDX = -1;
    LazyImage* StateIcon = nullptr;
    LazyImage* ToHighStateIcon = nullptr;
    LazyImage* ToLowStateIcon = nullptr;
    int16_t ToHighStateProcessStringIDX = -1;
    int16_t ToLowStateProcessStringIDX = -1;
    // Once a player researches the technology, his units of this type become the other one.
    Technology* ChangeTypeOnTech = nullptr;
    UnitType* ChangeTypeOnTechTarget = nullptr;

    AIRoleMasks SupportType;
    AIRoleMasks NuclearType;
    std::string DisplayLabel;
    std::array<float, 12> DisplayLabelWidths{};  // pixels, by font size
};

// Every default but the name, the id and the draw sizes of models and of abstract movement.
void SetDefaults(UnitType& type);
// What a definition with COPY takes over: everything but the name, the id, the icon's frame and the launch path's
// image.
void CopyFrom(UnitType& type, const UnitType& source);

// The database.
constexpr int MaxUnitTypeSlots = 800;
void LoadUnitTypes();  // explosions, radars, missiles, unit types and what ties them together
void FreeUnitTypes();

const std::vector<UnitType*>& UnitTypes();  // in the order of the file, without the city and companions
extern UnitType* CityUnitType;              // "VirtualCity"
extern float GlobalSpeedModifier;
extern float GlobalAircraftLaunchDelayModifier;
extern float GlobalMissileLaunchDelayModifier;
extern float GlobalCitySizeModifier;
extern float MinTimeToOccupyCity;
extern float MaxTimeToOccupyCity;
extern float MinTimeToOccupyUnit;
extern float CityOccupationMultPerPercent;
extern bool UseAbsolutePopulationForOccupationTime;
extern int32_t MinMissilesPerTarget;
extern int32_t MaxMissilesPerTarget;

// A missile's id or name gives its companion.
UnitType* FindUnitTypeById(int32_t id);
// Letter case counts. A missing one is null, or fatal if asked for.
UnitType* FindUnitTypeByName(std::string_view name, bool fatal);

// One index for unit and missile types: 0 the city, 1 to 255 unit types, missile types above.
int GetGlobalTypeIndex(const UnitType& type);
int32_t TypeIdFromGlobalIndex(int index);

inline int GetUnitTypePoolIndex(const UnitType& type) { return type.PoolIndex; }
UnitType* GetUnitTypeByPoolIndex(int index);  // null for a slot not in use
int GetUnitTypeCount();                       // slots in use

// For those who read unit types: a record in the pool's next slot, with a new id and the defaults, and the listing of
// one that is defined.
UnitType& NewUnitType(std::string_view name);
UnitType& NewCompanionSlot(MissileType& missile);  // with the missile's name and id
void ListUnitType(UnitType& type);
void FreeUnitTypeSlots();

// The technologies that the type carries.
bool GetModifierValue(const UnitType& type, const Technology* technology, float& value);
bool HasModifierFor(const UnitType& type, const Technology* technology);
// Weapons, radars or the type itself improve with it, or change their looks.
bool RefersToTechnology(const UnitType& type, const Technology* technology);
bool HasOverrideForTechnology(const UnitType& type, const Technology* technology);
bool RefersTo(const UnitType& type, const void* subject);  // a technology or explosion type
void GatherTargetingChecks(UnitType& type);
