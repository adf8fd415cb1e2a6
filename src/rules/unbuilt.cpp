#include "core/unbuilt.h"

#include "rules/espionage.h"
#include "rules/hosting.h"
#include "rules/level_rules.h"
#include "rules/missile_launch.h"
#include "rules/missile_type.h"
#include "rules/missile_values.h"
#include "rules/production.h"
#include "rules/reach.h"
#include "rules/research.h"
#include "rules/technology.h"
#include "rules/technology_tables.h"
#include "rules/technology_tree.h"
#include "rules/unit_availability.h"
#include "rules/unit_pictures.h"
#include "rules/unit_sections.h"
#include "rules/unit_type.h"
#include "rules/weapon_config.h"

// Declared for those who call it already; see the headers.

void LoadEspionageRules() { UNBUILT(); }

void RunEspionage(int, float, const std::array<float, 10>&, int) { UNBUILT(); }

void RollEspionageEvent(int, int, double, double, int) { UNBUILT(); }

bool IsEspionageActionPossible(int, int, int) {
    UNBUILT();
    return {};
}

void PerformEspionageAction(int, int, int) { UNBUILT(); }

void ApplyEspionageResult(int, int, int, UnitType*, Technology*) { UNBUILT(); }

void CopyIntelligence(int, int, int, int) { UNBUILT(); }

uint8_t GetHostedTypeOrdinal(const UnitType&, const UnitType*) {
    UNBUILT();
    return {};
}

UnitType* GetNthHostedType(const UnitType&, uint8_t) {
    UNBUILT();
    return {};
}

UnitType* FindHostFor(UnitType&, int, const UnitType&) {
    UNBUILT();
    return {};
}

bool CanHostThroughChain(const UnitType&, const UnitType*, int, int) {
    UNBUILT();
    return {};
}

bool HostsTypeNested(const UnitType&, const UnitType&) {
    UNBUILT();
    return {};
}

bool CanCarryType(const UnitType&, const UnitType&) {
    UNBUILT();
    return {};
}

bool ProducesUnitType(const UnitType&, const UnitType&) {
    UNBUILT();
    return {};
}

float GetTotalProductionCost(const UnitType&, int) {
    UNBUILT();
    return {};
}

float GetDoubledProductionCost(const UnitType&, int) {
    UNBUILT();
    return {};
}

int32_t GetTotalHangarCapacity(const UnitType&) {
    UNBUILT();
    return {};
}

void ComputeHostsReportedType(UnitType&) { UNBUILT(); }

int RemoveHostingSlot(UnitType&, int) {
    UNBUILT();
    return {};
}

void LoadProductionRules() { UNBUILT(); }

float GetEffectiveLevel(const LevelProgressionRules&, float, int) {
    UNBUILT();
    return {};
}

int GetLevelIndex(const LevelProgressionRules&, float, int) {
    UNBUILT();
    return {};
}

void Grow(const LevelProgressionRules&, float, int, float&) { UNBUILT(); }

void GetTechLevelAndFraction(float, int, int&, float&) { UNBUILT(); }

void GetPlayerTechLevel(int, int&, float&) { UNBUILT(); }

Technology* GetTechLevelTechnology(int) {
    UNBUILT();
    return {};
}

bool IsTechLevelTechnology(const Technology*) {
    UNBUILT();
    return {};
}

Unit* LaunchMissile(Unit*, MissileType*, const GlobePoint&, Unit*, Unit*, float, int, int) {
    UNBUILT();
    return {};
}

const AtlasSprite* GetIconForPlayer(const MissileType&, int) {
    UNBUILT();
    return {};
}

const AtlasSprite* GetIconForTechnology(const MissileType&, int, const Technology*) {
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

void LoadTechnologies() { UNBUILT(); }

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

const AtlasSprite* GetIconForPlayer(const UnitType&, int) {
    UNBUILT();
    return {};
}

const AtlasSprite* GetMovieIconForPlayer(const UnitType&, int) {
    UNBUILT();
    return {};
}

const AtlasSprite* GetRoundIconForPlayer(const UnitType&, int) {
    UNBUILT();
    return {};
}

const AtlasSprite* GetIconForTechnology(const UnitType&, int, const Technology*) {
    UNBUILT();
    return {};
}

const Movie* GetMovieForPlayer(const UnitType&, int) {
    UNBUILT();
    return {};
}

const Movie* GetAbstractMovieForPlayer(const UnitType&, int) {
    UNBUILT();
    return {};
}

UnitModel* GetModelForUnit(const UnitType&, const Unit&) {
    UNBUILT();
    return {};
}

bool HasModelForUnit(const UnitType&, const Unit&) {
    UNBUILT();
    return {};
}

float GetScreenDrawSize(const UnitType&, const MapStruct&) {
    UNBUILT();
    return {};
}

float GetModelScreenSize(const UnitType&) {
    UNBUILT();
    return {};
}

float GetUnitZoomScale(const MapStruct&, bool) {
    UNBUILT();
    return {};
}

float DrawSizeToPixels(float) {
    UNBUILT();
    return {};
}

void ComputePixelSizes(UnitType&) { UNBUILT(); }

void RecomputeUnitTypePixelSizes() { UNBUILT(); }

const std::string& RefreshDisplayLabel(UnitType&) {
    UNBUILT();
    static const std::string none{};
    return none;
}

void RefreshUnitTypeDisplayNames() { UNBUILT(); }

void LoadPathImages() { UNBUILT(); }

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

void LoadUnitTypes() { UNBUILT(); }

void FreeUnitTypes() { UNBUILT(); }

bool RefersToTechnology(const UnitType&, const Technology*) {
    UNBUILT();
    return {};
}

bool HasOverrideForTechnology(const UnitType&, const Technology*) {
    UNBUILT();
    return {};
}

bool RefersTo(const UnitType&, const void*) {
    UNBUILT();
    return {};
}

void GatherTargetingChecks(UnitType&) { UNBUILT(); }

const MissileList& GetMissilesForPlayer(const WeaponConfig&, int) {
    UNBUILT();
    static const MissileList none{};
    return none;
}

const MissileList& GetMissilesForUnitType(const WeaponConfig&, int, const UnitType&) {
    UNBUILT();
    static const MissileList none{};
    return none;
}

const MissileList& GetMissilesForUnit(const WeaponConfig&, const Unit&) {
    UNBUILT();
    static const MissileList none{};
    return none;
}

bool IsAvailableToPlayer(const WeaponConfig&, int) {
    UNBUILT();
    return {};
}

bool AreAllMissilesAvailable(const WeaponConfig&, int) {
    UNBUILT();
    return {};
}

MissileType* GetFirstBuildableMissile(const WeaponConfig&, int) {
    UNBUILT();
    return {};
}

bool FindBuildableMissile(const WeaponConfig&, int) {
    UNBUILT();
    return {};
}

MissileType* FindAvailableBuildableMissile(const WeaponConfig&, int) {
    UNBUILT();
    return {};
}

bool HasAvailableMissiles(const WeaponConfig&, int) {
    UNBUILT();
    return {};
}

bool HasNuclearMissile(const WeaponConfig&, int) {
    UNBUILT();
    return {};
}

bool HasChemicalOrBiologicalMissile(const WeaponConfig&, int) {
    UNBUILT();
    return {};
}

bool HasMissileWithExplosionKinds(const WeaponConfig&, int, uint32_t) {
    UNBUILT();
    return {};
}

int32_t CountGenevaCategoryEntries(const WeaponConfig&, int) {
    UNBUILT();
    return {};
}

int32_t CountMissileTypeEntries(const WeaponConfig&, const MissileType*) {
    UNBUILT();
    return {};
}

float GetCost(const WeaponConfig&, int) {
    UNBUILT();
    return {};
}

const AtlasSprite* GetIcon(const WeaponConfig&, int) {
    UNBUILT();
    return {};
}

void AddMissilesToList(const WeaponConfig&, int, MissileList&, int32_t, bool) { UNBUILT(); }

bool HasVariantForTechnology(const WeaponConfig&, const Technology*) {
    UNBUILT();
    return {};
}

WeaponConfig* ChooseDefaultWeaponConfig(const UnitType&, int) {
    UNBUILT();
    return {};
}

WeaponConfig* FindMatchingWeaponConfig(const UnitType&, int, WeaponConfig*, const MissileList&) {
    UNBUILT();
    return {};
}

WeaponConfig* GetPreferredWeaponConfig(const UnitType&, int, const WeaponConfig*) {
    UNBUILT();
    return {};
}

WeaponConfig* GetPreferredWeaponConfig(const Unit&, const WeaponConfig*) {
    UNBUILT();
    return {};
}

bool CarriesMissileType(const UnitType&, const MissileType*, int, bool&) {
    UNBUILT();
    return {};
}

bool HasMissileUsableAgainstClass(const UnitType&, int, int) {
    UNBUILT();
    return {};
}
