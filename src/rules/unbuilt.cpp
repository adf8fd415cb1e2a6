#include "core/unbuilt.h"

#include "rules/espionage.h"
#include "rules/missile_launch.h"
#include "rules/production.h"
#include "rules/reach.h"
#include "rules/research.h"
#include "rules/technology_tables.h"
#include "rules/technology_tree.h"
#include "rules/unit_availability.h"
#include "rules/unit_pictures.h"
#include "rules/unit_sections.h"

// Declared for those who call it already; see the headers.

void RunEspionage(int, float, const std::array<float, 10>&, int) { UNBUILT(); }

void RollEspionageEvent(int, int, double, double, int) { UNBUILT(); }

bool IsEspionageActionPossible(int, int, int) {
    UNBUILT();
    return {};
}

void PerformEspionageAction(int, int, int) { UNBUILT(); }

void ApplyEspionageResult(int, int, int, UnitType*, Technology*) { UNBUILT(); }

void CopyIntelligence(int, int, int, int) { UNBUILT(); }

Unit* LaunchMissile(Unit*, MissileType*, const GlobePoint&, Unit*, Unit*, float, int, int) {
    UNBUILT();
    return {};
}

ConstructionItem InitUnitConstructionItem(UnitType*, int, bool) {
    UNBUILT();
    return {};
}

ConstructionItem InitMissileConstructionItem(MissileType*, int, bool) {
    UNBUILT();
    return {};
}

ConstructionItem CopyConstructionItem(const ConstructionItem&) {
    UNBUILT();
    return {};
}

bool ReadConstructionItem(ConstructionItem&, Parser&, bool) {
    UNBUILT();
    return {};
}

void WriteConstructionItem(const ConstructionItem&, FileStruct&) { UNBUILT(); }

bool ReadConstructionItemStream(ConstructionItem&, BitStream&) {
    UNBUILT();
    return {};
}

void WriteConstructionItemStream(const ConstructionItem&, BitStream&) { UNBUILT(); }

const AtlasSprite* GetIcon(const ConstructionItem&) {
    UNBUILT();
    return {};
}

void RunConstructionQueue(int, float) { UNBUILT(); }

float GetEffectiveAttackRadius(const UnitType&, int) {
    UNBUILT();
    return {};
}

float GetEffectiveAttackRadiusForLocalPlayer(const UnitType&) {
    UNBUILT();
    return {};
}

float GetBestWeaponRange(const UnitType&, int, uint32_t, const UnitType*&) {
    UNBUILT();
    return {};
}

float GetMaxWeaponReach(const UnitType&, int, const Unit*, const Unit*) {
    UNBUILT();
    return {};
}

float GetMaxWeaponReachAgainstType(const UnitType&, int, const UnitType&, int) {
    UNBUILT();
    return {};
}

float GetMaxWeaponReachAgainstUnit(const UnitType&, int, const Unit&) {
    UNBUILT();
    return {};
}

float GetMissileListReachAgainstUnit(const UnitType&, int, const MissileList&, const Unit&) {
    UNBUILT();
    return {};
}

UnitType* FindArmedTypeAgainstType(UnitType&, int, const UnitType&, bool) {
    UNBUILT();
    return {};
}

void ComputeClassReach(UnitType&) { UNBUILT(); }

float GetBestClassReach(const UnitType&) {
    UNBUILT();
    return {};
}

float GetHostedReachAgainstClass(const UnitType&, int, int, bool) {
    UNBUILT();
    return {};
}

float SumCounterValueAgainst(const WeaponConfig&, int, const UnitType*) {
    UNBUILT();
    return {};
}

float GetAttackValueAgainst(const UnitType&, int, const UnitType&, int, bool, bool) {
    UNBUILT();
    return {};
}

float GetRadarReachAgainstType(const UnitType&, int, const UnitType&, int) {
    UNBUILT();
    return {};
}

float GetRadarReachAgainstUnit(const UnitType&, int, const Unit&) {
    UNBUILT();
    return {};
}

bool RadarRangeIsNotZero(const UnitType&, int) {
    UNBUILT();
    return {};
}

WeaponConfig* FindBestWeaponConfig(UnitType&, int, bool, bool, bool, const UnitType*, int,
                                   const std::vector<WeaponConfig*>*) {
    UNBUILT();
    return {};
}

WeaponCandidate* ChooseBestWeaponCandidate(int, bool, bool, bool, const UnitType*, int, std::vector<WeaponCandidate>&) {
    UNBUILT();
    return {};
}

void CollectBestWeaponConfigs(UnitType&, int, std::vector<WeaponCandidate>&, bool, bool, bool, const UnitType*) {
    UNBUILT();
}

void ScoreWeaponConfigAgainstType(WeaponConfigSearch&, WeaponConfig&) { UNBUILT(); }

void AddResearchPoints(int, float) { UNBUILT(); }

void CompleteResearch(Technology&, int, bool, bool) { UNBUILT(); }

void ApplyResearchedTechnology(Technology&, int) { UNBUILT(); }

void ChangeUnitTypesOfUnits(const Technology&, int) { UNBUILT(); }

void ChangeUnitTypesInQueue(const Technology&, int) { UNBUILT(); }

void ChangeUnitTypesInReserve(const Technology&, int) { UNBUILT(); }

void UpdateWeaponConfigsAfterResearch(const Technology&, int) { UNBUILT(); }

void RefreshWeaponConfigVariants(const Technology&, int) { UNBUILT(); }

int CountResearchTreeEntries(const Technology&, int, bool) {
    UNBUILT();
    return {};
}

void WriteResearchTree(BitStream&, const Technology&, int, bool) { UNBUILT(); }

std::vector<UnitType*> CollectUnitTypesRequiring(const Technology&) {
    UNBUILT();
    return {};
}

void CollectUnitTypesImprovedBy(const Technology&, std::vector<UnitType*>&, std::vector<UnitType*>&) { UNBUILT(); }

void CollectPrerequisitesThroughGroups(const Technology&, int, std::vector<Technology*>&) { UNBUILT(); }

void FreeTechnologyIconAtlas() { UNBUILT(); }

void DrawTechnologyTreeNodes(TechTreeNode*, bool, bool) { UNBUILT(); }

void BuildTechnologyIconAtlas() { UNBUILT(); }

ALLEGRO_BITMAP* GetIconBitmap(Technology&, float) {
    UNBUILT();
    return {};
}

void DrawTechnologyTooltip(Technology*, float, float, int) { UNBUILT(); }

bool IsAvailableToPlayer(const UnitType&, int) {
    UNBUILT();
    return {};
}

bool IsAvailableToPlayerInWorld(const UnitType&, int, int) {
    UNBUILT();
    return {};
}

bool IsProducibleNow(const UnitType&, int) {
    UNBUILT();
    return {};
}

bool CanBeBuilt(const UnitType&, int) {
    UNBUILT();
    return {};
}

int GetBuildState(const UnitType&, int) {
    UNBUILT();
    return {};
}

int32_t GetRemainingBuildCount(const UnitType&, int) {
    UNBUILT();
    return {};
}

int32_t CountRemainingBuildable(const UnitType&, int, bool&) {
    UNBUILT();
    return {};
}

bool HasAchievementProperty(const UnitType&, int, int) {
    UNBUILT();
    return {};
}

bool SuitsTerrainAt(float, float, const UnitType&) {
    UNBUILT();
    return {};
}

bool CanBePlacedAt(int, float, float, const UnitType&, int) {
    UNBUILT();
    return {};
}

bool FindPlacementPoint(const UnitType&, const GlobePoint&, int, GlobePoint&) {
    UNBUILT();
    return {};
}

int FillPlacementPoints(const UnitType&, const GlobePoint&, int, int, int, float, float, std::vector<GlobePoint>&,
                        int) {
    UNBUILT();
    return {};
}

float GlobeDistanceToMapPoint(const GlobePoint&, float, float) {
    UNBUILT();
    return {};
}

bool IsZeroVector(const Vec3&) {
    UNBUILT();
    return {};
}

bool HasModelForUnit(const UnitType&, const Unit&) {
    UNBUILT();
    return {};
}

void DrawUnitTypeTooltip(UnitType*, int, float, float) { UNBUILT(); }

void DrawModelPreview(float, float, float, float, UnitModel*, float) { UNBUILT(); }

void WriteUnitSections(FileStruct&) { UNBUILT(); }

void ReadUnitSections(Parser&, bool) { UNBUILT(); }

void WriteUnitListsStream(BitStream&) { UNBUILT(); }

bool ReadUnitListsStream(BitStream&) {
    UNBUILT();
    return {};
}

void WriteVisibilityRecord(const VisibilityRecord&, FileStruct&) { UNBUILT(); }

void ReadVisibilityRecord(VisibilityRecord&, Parser&) { UNBUILT(); }

void WriteVisibilityStream(const VisibilityRecord&, BitStream&, const Unit&) { UNBUILT(); }

bool ReadVisibilityStream(VisibilityRecord&, BitStream&, const Unit&) {
    UNBUILT();
    return {};
}

void WriteVisibilityFlags(const VisibilityRecord&, BitStream&, int) { UNBUILT(); }

uint8_t ReadVisibilityFlags(BitStream&, VisibilityRecord&) {
    UNBUILT();
    return {};
}

void Reset(VisibilityRecord&) { UNBUILT(); }

void AddAttacker(VisibilityRecord&, Unit*, int64_t) { UNBUILT(); }

void AddFollower(VisibilityRecord&, Unit*, int64_t) { UNBUILT(); }

void Update(VisibilityRecord&, Unit&) { UNBUILT(); }
