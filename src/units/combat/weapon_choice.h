#pragma once

#include <cstdint>
#include <optional>
#include <utility>
#include <vector>

#include "state/missile_list.h"
#include "state/units/unit.h"

struct UnitTypeCountNode;

// ---- Weapon configurations ----
void SetWeaponConfig(Unit& unit, WeaponConfig* config, bool refill, bool redraw);
void SetHostedTypeWeaponConfig(Unit& host, UnitType* hostedType, WeaponConfig* config);
void SetHostedTypeConfigChoice(Unit& host, UnitType* hostedType, WeaponConfig* config);  // not yet confirmed
void RequestWeaponConfig(Unit& unit, int hostedTypeNumber, WeaponConfig* config);        // by computer players
WeaponConfig* GetHostedTypeConfig(const Unit& host, const UnitType& hostedType, bool honourPending);
WeaponConfig* FindPreferredConfig(const Unit& unit);
struct WeaponConfigWish {
    bool conventional = true;
    bool nuclear = false;
    uint32_t otherCategories = 0;
    bool acceptMixed = false;
};
WeaponConfig* ChooseBestWeaponConfig(const Unit& unit, const WeaponConfigWish& wish, const Unit* target, float distance,
                                     const std::vector<WeaponConfig*>* candidates, MissileType** secondMissile);
void SelectWeaponConfigsForTarget(Unit& unit, const Unit* target, const WeaponConfigWish& wish,
                                  MissileType** secondMissile);
void RefreshLoadedWeaponSettings(Unit& unit);
bool HasMissilesForWeaponConfig(const Unit& unit, const WeaponConfig& config, const UnitType* hostedType);
// Whether a change to this load, if it is one, leaves it something to fire: others may have taken the missiles.
bool StaysArmedAgainst(const Unit* target, const Unit& unit, const WeaponConfig* config);
MissileType* FindAvailableMissileOfConfig(const Unit& unit, const WeaponConfig& config, bool requireAvailable);
MissileType* FindMaximizeExposureMissile(const Unit& unit, const WeaponConfig* config);

// ---- Loaded weapons. A delay list is the unit's own or a copy that an estimate advances ----
// Computer players and units without an owner ignore switches.
bool IsLoadedMissileUsable(const MissileLoadEntry& entry, int player);
// An order reserves the weapons that it needs for a tick, so that the unit doesn't use them by itself.
void ReleaseWeapons(Unit& unit);
bool IsFreeToFire(const Unit& unit, const MissileLoadEntry& entry);  // loaded, usable and not reserved
bool IsWeaponReadyAgainst(const Unit& unit, int index, const Unit* target);
bool IsReloading(const Unit& unit, int index);  // and ready against nobody
// The wait until something can fire, 0 at once. `entry` is null when nothing can.
float ChooseReadyWeaponEntry(const Unit& unit, const WeaponDelayList& delays, const Unit* target, int32_t& key,
                             const MissileLoadEntry*& entry);
// Until a weapon or hosting slot that allows so many launches at once is free; nothing when it is.
std::optional<float> GetLauncherWait(const WeaponDelayList& delays, int32_t key, int32_t launchCount);
void AdvanceWeaponDelays(WeaponDelayList& delays, float elapsed);
const WeaponDelay* FindDelayEntry(const Unit& unit, int32_t key, int n);  // the n-th of the key, from 1
constexpr float NoWeaponWait = 2147483648.0f;
// `aim` is the cosine between the heading and the target. Null when nothing is ready.
const MissileLoadEntry* ChooseWeaponEntryAgainst(const Unit& unit, float aim, const Unit* target, int& index,
                                                 float& wait);
float GetCostlyWeaponWait(const Unit& unit, const Unit* target);
float GetMinAttackDistance(const Unit& unit, const Unit* target);
int ChooseLaunchPoint(const Unit& unit);  // -1: the model has none
bool CanFireLoadedWeaponAt(const Unit& unit, const Unit* target);
// All that reach the target run through the water, and there is land between.
bool IsLandInLineOfFire(const Unit& unit, const Unit& target, const GlobePoint& place);
// By a treaty, or in the first time without nuclear arms: of all that could be used against the target.
bool AreWeaponsBanned(const Unit& unit, const MissileList& weapons, const Unit* target);
bool IsOutOfWeapons(const Unit& unit, bool currentConfigOnly);  // of those that must be built
bool HasUsableWeapon(const Unit& unit, bool checkHosted);       // remembered in Armed
bool HasSurfaceAttackMissile(const Unit& unit);
bool HasNonSubwaterLaunchMissile(const Unit& unit);
bool IsAutoLaunchAllowed(const Unit& unit, const MissileLoadEntry& entry);
void PlayLaunchSound(const Unit& unit, const MissileType& type);   // for those who see the unit
void ApplyWeaponLaunch(Unit& unit, int entryIndex, Unit* target);  // the bookkeeping of one launch

// ---- Who can attack what ----
bool CanAttackUnit(const Unit& unit, const Unit& target, bool loadedOnly);
// Some must first stand up their launcher or rise. In the form that they have now they may still drive to the target,
// or use other weapons. Without a target, a place is attacked.
bool MustStandToFire(const Unit& unit);
bool IsArmedInAttackForm(const Unit& unit, const Unit* target);
float GetTimeToAttackForm(const Unit& unit, const Unit* target);  // 0 for who can fire as it is
bool HasRangedWeapon(const Unit& unit);
struct EngagementRules {
    bool requireStock = true;
    bool nuclear = true;
    bool chemicalOrBiological = true;
    bool tryOtherConfigs = false;
};
bool CanEngageTarget(const Unit& unit, const Unit& target, const EngagementRules& rules);
bool HasConventionalWeaponAgainst(const Unit& unit, const Unit& target);
bool HasUsableMissileAgainst(const Unit& unit, const Unit* target);
// Guns may be aimed at a city that their shells do no harm.
bool FiresInVain(const Unit& unit, const Unit& target);
// Who is armed against the city has only such weapons left.
bool HasSpentWhatHarms(const Unit& unit, const Unit& city);
UnitType* FindArmedTypeAgainstType(const Unit& unit, const UnitType& target, bool recurse, bool includeConfigs,
                                   bool requireStock);
UnitType* FindArmedTypeAgainstClass(const Unit& unit, int unitClass, bool recurse);
bool ChooseMissileFromConfig(const Unit& unit, const UnitType* target, const WeaponConfig& config,
                             MissileType*& missile, int32_t& count, bool checkAvailability, float requiredRange,
                             bool allowWithoutStock);
struct HostedStrikeOption {
    UnitType* type = nullptr;
    WeaponConfig* config = nullptr;
    float range = 0;
    float value = 0;
};
std::vector<HostedStrikeOption> ListHostedStrikeOptions(const Unit& host, const Unit* target, float minRange,
                                                        bool useDistance, bool checkConfig);
// Of what must be built, a weapon of its load that it fires by itself: no refused order tells that none is left.
const MissileType* FindSpentDefence(const Unit& unit);
int GetHostedWeaponWarning(const Unit& host);            // number of a text, -1 none
int GetStatusHint(const Unit& unit, int32_t& argument);  // likewise, for the panel of the selected unit

// The value of striking with so many missiles of a type.
struct StrikeValueScorer {
    const WeaponConfig* config = nullptr;
    const Unit* attacker = nullptr;
    const Unit* target = nullptr;
    float enemyRange = -1;  // worked out when first needed

    float operator()(const MissileType& missile, int32_t count);
};
// The distance from which the unit fights the enemy best; `fallback` when neither can shoot. `readyRange`, if known, is
// that of its ready weapons from anywhere.
float GetStandoffDistance(const Unit& unit, const Unit& enemy, float& ownRange, float& enemyRange, float fallback,
                          std::optional<float> readyRange = std::nullopt);
