#include "core/unbuilt.h"

#include "core/world_slot.h"
#include "session/world_state.h"
#include "units/siege.h"
#include "units/unit.h"
#include "units/unit_changes.h"
#include "units/unit_ids.h"
#include "units/unit_queries.h"

Unit* NewUnit(UnitType*, int, Unit*) {
    UNBUILT();
    return {};
}
Unit* NewMissile(MissileType*, Unit*, int, const GlobePoint&, Unit*, Unit*, UnitOrder*) {
    UNBUILT();
    return {};
}
void ChangeType(Unit&, UnitType*) { UNBUILT(); }
void SetWeaponConfig(Unit&, WeaponConfig*, bool, bool) { UNBUILT(); }
void SetHostedTypeWeaponConfig(Unit&, UnitType*, WeaponConfig*) { UNBUILT(); }
void ResetLoadedWeapons(Unit&) { UNBUILT(); }
bool CanReachWeaponStockpile(const Unit&) {
    UNBUILT();
    return {};
}
void MoveToNearestWater(Unit&) { UNBUILT(); }
void RegisterAttacker(Unit&, Unit&, MissileType*) { UNBUILT(); }
void RebuildUnitGroups(int) { UNBUILT(); }
void ResetContactSchedules() { UNBUILT(); }
void ResetContactsAfterResearch(const Technology*, int) { UNBUILT(); }
void UpdateProducibleUnitTypes() { UNBUILT(); }
int GetTerritoryOwner(Unit&) {
    UNBUILT();
    return {};
}
int GetRegionIndex(Unit&) {
    UNBUILT();
    return {};
}
int GetConnectionAreaId(Unit&) {
    UNBUILT();
    return {};
}
int GetTerrainType(Unit&) {
    UNBUILT();
    return {};
}
int32_t GetBesiegerMask(const Unit&, bool) {
    UNBUILT();
    return {};
}
bool CanReachAndReturnWithExtra(const Unit&, float) {
    UNBUILT();
    return {};
}
bool IsMoveBlocked(const Unit&, const GlobePoint&, const GlobePoint&) {
    UNBUILT();
    return {};
}
bool EvaluateTechCondition(const Unit&, const Technology*, bool, float*) {
    UNBUILT();
    return {};
}
float GetAnimationFraction(const Unit&) {
    UNBUILT();
    return {};
}
float GetAltitudeFraction(const Unit&) {
    UNBUILT();
    return {};
}
