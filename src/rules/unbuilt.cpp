#include "core/unbuilt.h"

#include "rules/espionage.h"
#include "rules/hosting.h"
#include "rules/level_rules.h"
#include "rules/missile_list.h"
#include "rules/missile_targeting.h"
#include "rules/missile_type.h"
#include "rules/missile_values.h"
#include "rules/modifier_reader.h"
#include "rules/modifier_references.h"
#include "rules/modifier_values.h"
#include "rules/production.h"
#include "rules/projected_property.h"
#include "rules/radar_type.h"
#include "rules/reach.h"
#include "rules/research.h"
#include "rules/technology.h"
#include "rules/technology_tree.h"
#include "rules/unit_availability.h"
#include "rules/unit_class.h"
#include "rules/unit_pictures.h"
#include "rules/unit_sections.h"
#include "rules/unit_states.h"
#include "rules/unit_type.h"
#include "rules/unit_type_list.h"
#include "rules/unit_values.h"
#include "rules/weapon_config.h"

// Declared for those who call it already; see the headers.

void LoadEspionageRules() { UNBUILT(); }

void RollEspionageEvent(int, int, double, double, int) { UNBUILT(); }

bool IsEspionageActionPossible(int, int, int) {
    UNBUILT();
    return {};
}

void PerformEspionageAction(int, int, int) { UNBUILT(); }

void ApplyEspionageResult(int, int, int, UnitType*, Technology*) { UNBUILT(); }

void CopyIntelligence(int, int, int, int) { UNBUILT(); }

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

int GetLevelIndex(const LevelProgressionRules&, float, int) {
    UNBUILT();
    return {};
}

void Grow(const LevelProgressionRules&, float, int, float&) { UNBUILT(); }

void GetPlayerTechLevel(int, int&, float&) { UNBUILT(); }

Technology* GetTechLevelTechnology(int) {
    UNBUILT();
    return {};
}

bool IsTechLevelTechnology(const Technology*) {
    UNBUILT();
    return {};
}

void AddMissileListCounts(MissileList&, const std::vector<std::pair<MissileType*, int32_t>>&) { UNBUILT(); }

bool MissileListCovers(const MissileList&, const MissileList&) {
    UNBUILT();
    return {};
}

bool MissileListsEqual(const MissileList&, const MissileList&) {
    UNBUILT();
    return {};
}

bool MissileListTypesDiffer(const MissileList&, const MissileList&) {
    UNBUILT();
    return {};
}

void ReverseOntoList(MissileList&, MissileList&&) { UNBUILT(); }

int32_t GetLaunchCountForTypes(const MissileLoadEntry&, const UnitType*, int, const UnitType*, int) {
    UNBUILT();
    return {};
}

float GetLaunchTime(const MissileLoadEntry&, const Unit*, const Unit*) {
    UNBUILT();
    return {};
}

float GetLaunchTimeForTypes(const MissileLoadEntry&, const UnitType*, int, const UnitType*, int) {
    UNBUILT();
    return {};
}

bool CanBeUsedAgainstClassMask(const MissileType&, uint32_t) {
    UNBUILT();
    return {};
}

bool CanHitAirborne(const MissileType&) {
    UNBUILT();
    return {};
}

bool CanHitMissiles(const MissileType&) {
    UNBUILT();
    return {};
}

bool IsAirOnly(const MissileType&) {
    UNBUILT();
    return {};
}

bool CanBeUsedAgainstType(const MissileType&, const UnitType*) {
    UNBUILT();
    return {};
}

bool CanBeUsedAgainstUnit(const MissileType&, const Unit&, const Unit*) {
    UNBUILT();
    return {};
}

bool CanAffectUnit(const MissileType&, const Unit*) {
    UNBUILT();
    return {};
}

bool IsWithinElevation(const MissileType&, const Unit&, const Unit*, float) {
    UNBUILT();
    return {};
}

float GetEngagementRangeForUnitType(const MissileType&, int, const UnitType&, const Unit*, bool) {
    UNBUILT();
    return {};
}

float GetEffectiveRange(const MissileType&, const UnitType*) {
    UNBUILT();
    return {};
}

const std::vector<MissileType*>& MissileTypes() {
    UNBUILT();
    static const std::vector<MissileType*> none{};
    return none;
}

MissileType* FindMissileTypeById(int32_t) {
    UNBUILT();
    return {};
}

MissileType* GetMissileTypeBySlot(int) {
    UNBUILT();
    return {};
}

int GetMissileTypePoolIndex(const MissileType&) {
    UNBUILT();
    return {};
}

void ListMissileType(MissileType&) { UNBUILT(); }

void FreeMissileTypes() { UNBUILT(); }

int FindWeaponCategory(const std::vector<WeaponCategory>&, std::string_view) {
    UNBUILT();
    return {};
}

void RescaleMissileDrawSizes() { UNBUILT(); }

void ComputeDrawScales(MissileType&) { UNBUILT(); }

bool IsMissileTypeAvailable(const MissileType&, int) {
    UNBUILT();
    return {};
}

void UnlimitAllMissileTypes() { UNBUILT(); }

void AllowMissileGenevaCategory(int) { UNBUILT(); }

void AllowMissileAICategory(int) { UNBUILT(); }

void AllowMissileExplosionKinds(uint32_t) { UNBUILT(); }

void ClearMissileDisabledMasks() { UNBUILT(); }

float GetTableValue(const MissileType&, int, const UnitType&, int) {
    UNBUILT();
    return {};
}

float GetProjectedValue(const MissileType&, int, int) {
    UNBUILT();
    return {};
}

float GetProjectedValueForUnit(const MissileType&, int, const Unit*) {
    UNBUILT();
    return {};
}

float GetProjectedValueForUnitType(const MissileType&, int, const UnitType*, int) {
    UNBUILT();
    return {};
}

float GetValueForTypePair(const MissileType&, int, const UnitType*, int, const UnitType*, int) {
    UNBUILT();
    return {};
}

float GetValueForTypeAgainstUnit(const MissileType&, int, const UnitType*, int, const Unit*) {
    UNBUILT();
    return {};
}

float GetValueForUnitAgainstUnit(const MissileType&, int, const Unit&, const Unit*) {
    UNBUILT();
    return {};
}

float GetFullyImprovedValue(const MissileType&, int, const UnitType*) {
    UNBUILT();
    return {};
}

void RecomputeProjectedValues(MissileType&, int) { UNBUILT(); }

void RecomputeMissileProjectedValues(int) { UNBUILT(); }

void CopyMissileTablesToHeadWorld() { UNBUILT(); }

float GetExplosionAffectedRange(const MissileType&, const Unit&, const Unit*, const ExplosionType&) {
    UNBUILT();
    return {};
}

float GetExplosionFullEffectRange(const MissileType&, const Unit&, const Unit*, const ExplosionType&) {
    UNBUILT();
    return {};
}

int32_t GetTotalKilotons(const MissileType&, int) {
    UNBUILT();
    return {};
}

int32_t GetBaseTotalKilotons(const MissileType&) {
    UNBUILT();
    return {};
}

float GetMaxPollutionSize(const MissileType&) {
    UNBUILT();
    return {};
}

float GetDoubleProductionCost(const MissileType&) {
    UNBUILT();
    return {};
}

bool CanBeBuilt(const MissileType&, int) {
    UNBUILT();
    return {};
}

bool HasNuclearExplosion(const MissileType&) {
    UNBUILT();
    return {};
}

bool HasChemicalExplosion(const MissileType&) {
    UNBUILT();
    return {};
}

bool HasChemicalOrBiologicalExplosion(const MissileType&) {
    UNBUILT();
    return {};
}

bool HasTriggerResponseExplosion(const MissileType&) {
    UNBUILT();
    return {};
}

void AddExplosionKindFlags(const MissileType&, uint64_t&) { UNBUILT(); }

bool TriggersNuclearAlert(const MissileType&) {
    UNBUILT();
    return {};
}

void CollectCheckedMissileTypes(const MissileType&, MissileList&, bool&, bool&) { UNBUILT(); }

bool RefersToTechnology(const MissileType&, const Technology*) {
    UNBUILT();
    return {};
}

bool HasOverrideForTechnology(const MissileType&, const Technology*) {
    UNBUILT();
    return {};
}

UnitModel* GetModelForUnit(const MissileType&, const Unit&) {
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

void AddAffected(ModifierSet&, Parser&) { UNBUILT(); }

void DeleteImprovedBy(ModifierSet&, Parser&) { UNBUILT(); }

void DeleteAffectedBy(ModifierSet&, Parser&) { UNBUILT(); }

std::vector<ModifierCondition> ReadUnlessClause(Parser&, bool) {
    UNBUILT();
    return {};
}

std::vector<ModifierCase> ReadComplexCases(Parser&, bool, bool) {
    UNBUILT();
    return {};
}

const CheckedMissileType& RegisterCheckedMissileType(std::string_view) {
    UNBUILT();
    static const CheckedMissileType none{};
    return none;
}

void RegisterCheckedTerrainName(std::string_view) { UNBUILT(); }

const std::vector<CheckedMissileType>& CheckedMissileTypes() {
    UNBUILT();
    static const std::vector<CheckedMissileType> none{};
    return none;
}

void ClearCheckedMissileTypes() { UNBUILT(); }

bool ResolveCheckedType(std::vector<ModifierCondition>&, std::string_view, MissileType*) {
    UNBUILT();
    return {};
}

bool ResolveTerrain(std::vector<ModifierCondition>&, TerrainTypeMap&, bool) {
    UNBUILT();
    return {};
}

void ResolveTerrainNames(ModifierSet&, TerrainTypeMap&) { UNBUILT(); }

bool RefersTo(const ModifierSet&, const void*) {
    UNBUILT();
    return {};
}

bool IsImprovedByTechnology(const ModifierSet&, const Technology*) {
    UNBUILT();
    return {};
}

bool HasOverrideFor(const ModifierSet&, const Technology*) {
    UNBUILT();
    return {};
}

bool PropertyRefersTo(const ModifierSet&, int, const Technology*) {
    UNBUILT();
    return {};
}

bool RangeRefersTo(const ModifierSet&, const Technology*) {
    UNBUILT();
    return {};
}

void WriteModifier(const Modifier&, int, BitStream&) { UNBUILT(); }

void WriteModifierCondition(const ModifierCondition&, BitStream&) { UNBUILT(); }

bool TestAll(const std::vector<ModifierCondition>&, const ModifierContext&) {
    UNBUILT();
    return {};
}

void ApplyOwnValue(const Modifier&, float&, const ModifierContext&) { UNBUILT(); }

void ApplyUnitTechnologyForUnit(const Modifier&, float&, const Unit&, const ModifierContext&) { UNBUILT(); }

void ApplyToTechnologyTable(const Modifier&, UnitTechnologyTable&, const ModifierContext&) { UNBUILT(); }

void ApplyTechnologyEffects(const ModifierSet&, int, float&, int, ModifierContext&) { UNBUILT(); }

void ApplySituationForUnit(const ModifierSet&, int, float&, const Unit&, ModifierContext&) { UNBUILT(); }

void EvaluateForUnit(const ModifierSet&, int, float&, const Unit*, ModifierContext&) { UNBUILT(); }

void ApplySituationAndOpponent(const ModifierSet&, int, float&, const Unit&, const Unit*, ModifierContext&) {
    UNBUILT();
}

void EvaluateModifierTreeForUnit(const ModifierSet&, int, float&, const Unit&, const Unit*, ModifierContext&) {
    UNBUILT();
}

void ApplyImprovementsForType(const ModifierSet&, int, float&, const UnitType*, int, ModifierContext&) { UNBUILT(); }

void ApplyOpponentEffects(const ModifierSet&, int, float&, const UnitType*, int, const Unit*, ModifierContext&) {
    UNBUILT();
}

void EvaluateForTypeAgainstUnit(const ModifierSet&, int, float&, const UnitType*, int, const Unit*, ModifierContext&) {
    UNBUILT();
}

void ApplyOpponentTypeEffects(const ModifierSet&, int, float&, const UnitType*, int, const UnitType*, int,
                              ModifierContext&) {
    UNBUILT();
}

void EvaluateForTypeAgainstType(const ModifierSet&, int, float&, const UnitType*, int, const UnitType*, int,
                                ModifierContext&) {
    UNBUILT();
}

void ApplyWeaponTechnologyEffects(const ModifierSet&, int, float&, const MissileType*, int, ModifierContext&) {
    UNBUILT();
}

void EvaluateWeaponForUnit(const ModifierSet&, int, float&, const MissileType*, const Unit*, ModifierContext&) {
    UNBUILT();
}

void EvaluateWeaponAgainstUnit(const ModifierSet&, int, float&, const MissileType*, const Unit*, const Unit*,
                               ModifierContext&) {
    UNBUILT();
}

void EvaluateWeaponForTypes(const ModifierSet&, int, float&, const MissileType*, const UnitType*, int, const UnitType*,
                            int, ModifierContext&) {
    UNBUILT();
}

ConstructionItem InitMissileConstructionItem(MissileType*, int, bool) {
    UNBUILT();
    return {};
}

ConstructionItem CopyConstructionItem(const ConstructionItem&) {
    UNBUILT();
    return {};
}

void WriteConstructionItem(const ConstructionItem&, FileStruct&) { UNBUILT(); }

bool ReadConstructionItemStream(ConstructionItem&, BitStream&) {
    UNBUILT();
    return {};
}

void WriteConstructionItemStream(const ConstructionItem&, BitStream&) { UNBUILT(); }

void WriteProjectedTableValue(ProjectedTable&, int, int, float) { UNBUILT(); }

void LoadRadarTypes(Parser&) { UNBUILT(); }

void FreeRadarTypes() { UNBUILT(); }

int GetRadarTypePoolIndex(const RadarType&) {
    UNBUILT();
    return {};
}

RadarReference ReadRadarReference(Parser&) {
    UNBUILT();
    return {};
}

void LinkDetectableTypes(RadarType&) { UNBUILT(); }

void SerializeRadarEntry(const RadarEntry&, BitStream&) { UNBUILT(); }

bool HasSameClauses(const RadarEntry&, const std::vector<ModifierCondition>&) {
    UNBUILT();
    return {};
}

const RadarReferenceList* GetRadarTypeForUnitIgnoringTechnology(const Unit*, const Technology*) {
    UNBUILT();
    return {};
}

const RadarReferenceList* SelectRadarEntryForPlayer(const RadarEntryList&, int) {
    UNBUILT();
    return {};
}

const RadarReferenceList* SelectRadarEntryForPlayer(const UnitType&, int) {
    UNBUILT();
    return {};
}

bool CanDetectUnitType(const RadarType&, const UnitType&) {
    UNBUILT();
    return {};
}

float GetTableValue(const RadarType&, int, const UnitType&, int) {
    UNBUILT();
    return {};
}

float GetProjectedValueForUnit(const RadarType&, int, const Unit*) {
    UNBUILT();
    return {};
}

float GetProjectedValueForUnitType(const RadarType&, int, const UnitType*, int) {
    UNBUILT();
    return {};
}

float GetValueAgainstUnit(const RadarType&, int, const Unit*, const Unit*) {
    UNBUILT();
    return {};
}

float GetValueForUnitPair(const RadarType&, int, const Unit*, const Unit*) {
    UNBUILT();
    return {};
}

float GetValueAgainstUnitType(const RadarType&, int, const Unit*, const UnitType*, int) {
    UNBUILT();
    return {};
}

float GetValueForTypeAgainstType(const RadarType&, int, const UnitType*, int, const UnitType*, int) {
    UNBUILT();
    return {};
}

float GetValueForTypeAgainstUnit(const RadarType&, int, const UnitType*, int, const Unit*) {
    UNBUILT();
    return {};
}

float GetLocalValueForUnitType(const RadarType&, int, const UnitType*) {
    UNBUILT();
    return {};
}

void RecomputeProjectedValues(RadarType&, int) { UNBUILT(); }

void RecomputeRadarProjectedValues(int) { UNBUILT(); }

bool CoverageReferencesTechnology(const RadarType&, const Technology*) {
    UNBUILT();
    return {};
}

bool ImprovedByReferencesTechnology(const RadarType&, const Technology*) {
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

void SetTechnologyProgress(Technology&, int, float) { UNBUILT(); }

bool BannedInCurrentWorld(const Technology&) {
    UNBUILT();
    return {};
}

bool IsResearchedByAnyPlayer(const Technology&) {
    UNBUILT();
    return {};
}

bool IsResearchedByAlly(const Technology&, int) {
    UNBUILT();
    return {};
}

bool IsObtainableInStream(const Technology&, int, int) {
    UNBUILT();
    return {};
}

int64_t TicksUntilAvailable(const Technology&) {
    UNBUILT();
    return {};
}

int64_t MaxTicksUntilAvailable(const Technology&) {
    UNBUILT();
    return {};
}

void ResetTechnologyProgress() { UNBUILT(); }

void BanWithSuccessors(Technology&, int) { UNBUILT(); }

void UnbanWithPrerequisites(Technology&, int) { UNBUILT(); }

void CollectMissingPrerequisites(const Technology&, int, std::vector<Technology*>&) { UNBUILT(); }

void CollectResearchablePrerequisites(const Technology&, std::vector<Technology*>&) { UNBUILT(); }

void CollectResearchOrder(Technology&, int, std::vector<Technology*>&) { UNBUILT(); }

float GetTotalResearchCost(const Technology&, int) {
    UNBUILT();
    return {};
}

float SumMissingCost(const Technology&, int) {
    UNBUILT();
    return {};
}

void ComputeTechnologyTotalCosts() { UNBUILT(); }

void ComputeTechnologyReachability(int) { UNBUILT(); }

Technology* FindUnresearchedPrerequisite(Technology&, int) {
    UNBUILT();
    return {};
}

Technology* FindCheapestPrerequisite(int, Technology*) {
    UNBUILT();
    return {};
}

void AddResearchPoints(int, float) { UNBUILT(); }

void CompleteResearch(Technology&, int, bool, bool) { UNBUILT(); }

void ApplyResearchedTechnology(Technology&, int) { UNBUILT(); }

void ChangeUnitTypesOfUnits(const Technology&, int) { UNBUILT(); }

void ChangeUnitTypesInQueue(const Technology&, int) { UNBUILT(); }

void ChangeUnitTypesInReserve(const Technology&, int) { UNBUILT(); }

void UpdateWeaponConfigsAfterResearch(const Technology&, int) { UNBUILT(); }

void RefreshWeaponConfigVariants(const Technology&, int) { UNBUILT(); }

void WriteResearchTree(BitStream&, const Technology&, int, bool) { UNBUILT(); }

void WriteResearchState(BitStream&) { UNBUILT(); }

bool ReadResearchState(BitStream&) {
    UNBUILT();
    return {};
}

void CollectUnitTypesImprovedBy(const Technology&, std::vector<UnitType*>&, std::vector<UnitType*>&) { UNBUILT(); }

void CollectPrerequisitesThroughGroups(const Technology&, int, std::vector<Technology*>&) { UNBUILT(); }

void FreeTechnologies() { UNBUILT(); }

Technology* FindTechnologyClassByName(std::string_view, bool) {
    UNBUILT();
    return {};
}

Technology* FindTechnologyByUID(uint16_t, bool) {
    UNBUILT();
    return {};
}

bool IsTechnologyType(const Technology*) {
    UNBUILT();
    return {};
}

void RelocalizeTechnologyNames() { UNBUILT(); }

bool RemoveTechnologyLink(TechnologyLinkList&, const Technology*) {
    UNBUILT();
    return {};
}

void DrawTechnologyTreeNodes(TechTreeNode*, bool, bool) { UNBUILT(); }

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

const char* GetUnitClassName(int) {
    UNBUILT();
    return {};
}

NameList MakeUnitClassNameList() {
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

float GetModelScreenSize(const UnitType&) {
    UNBUILT();
    return {};
}

float GetUnitZoomScale(const MapStruct&, bool) {
    UNBUILT();
    return {};
}

void ComputePixelSizes(UnitType&) { UNBUILT(); }

void RecomputeUnitTypePixelSizes() { UNBUILT(); }

void RefreshUnitTypeDisplayNames() { UNBUILT(); }

void LoadPathImages() { UNBUILT(); }

void DrawModelPreview(float, float, float, float, UnitModel*, float) { UNBUILT(); }

void ReadUnitSections(Parser&, bool) { UNBUILT(); }

void WriteUnitListsStream(BitStream&) { UNBUILT(); }

bool ReadUnitListsStream(BitStream&) {
    UNBUILT();
    return {};
}

void ReadVisibilityRecord(VisibilityRecord&, Parser&) { UNBUILT(); }

void WriteVisibilityStream(const VisibilityRecord&, BitStream&, const Unit&) { UNBUILT(); }

bool ReadVisibilityStream(VisibilityRecord&, BitStream&, const Unit&) {
    UNBUILT();
    return {};
}

void WriteVisibilityFlags(const VisibilityRecord&, BitStream&, int) { UNBUILT(); }

void AddAttacker(VisibilityRecord&, Unit*, int64_t) { UNBUILT(); }

void AddFollower(VisibilityRecord&, Unit*, int64_t) { UNBUILT(); }

void Update(VisibilityRecord&, Unit&) { UNBUILT(); }

int GetStateSwitchOrder(const UnitType&, int) {
    UNBUILT();
    return {};
}

int GetAutoOnRestOrder(const UnitType&) {
    UNBUILT();
    return {};
}

int GetAutoOnMoveOrder(const UnitType&) {
    UNBUILT();
    return {};
}

int GetStateSwitchOrderTo(const UnitType&, const UnitType&) {
    UNBUILT();
    return {};
}

UnitType* GetBaseStateType(UnitType&) {
    UNBUILT();
    return {};
}

float GetMovementSpeed(UnitType&, int) {
    UNBUILT();
    return {};
}

bool IsMobile(const UnitType&) {
    UNBUILT();
    return {};
}

bool CanFollowType(const UnitType&, const UnitType&) {
    UNBUILT();
    return {};
}

int GetTerrainDomain(const UnitType&) {
    UNBUILT();
    return {};
}

bool HasClassOnStateChain(const UnitType&, int) {
    UNBUILT();
    return {};
}

void LoadUnitTypes() { UNBUILT(); }

void FreeUnitTypes() { UNBUILT(); }

int32_t TypeIdFromGlobalIndex(int) {
    UNBUILT();
    return {};
}

UnitType* GetUnitTypeByPoolIndex(int) {
    UNBUILT();
    return {};
}

int GetUnitTypeCount() {
    UNBUILT();
    return {};
}

UnitType& NewCompanionSlot() {
    UNBUILT();
    static UnitType none;
    return none;
}

void ListUnitType(UnitType&) { UNBUILT(); }

void FreeUnitTypeSlots() { UNBUILT(); }

bool HasModifierFor(const UnitType&, const Technology*) {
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

void AddUnitTypeCounts(UnitTypeCountList&, const UnitTypeCountList&) { UNBUILT(); }

void RemoveUnitTypeNodes(UnitTypeCountList&, const UnitType*) { UNBUILT(); }

bool HasUnitTypeWithCount(const UnitTypeCountList&, const UnitType*) {
    UNBUILT();
    return {};
}

int32_t SumUnitTypeCount(const UnitTypeCountList&, const UnitType*) {
    UNBUILT();
    return {};
}

bool IsAutoDeployNear(const UnitTypeCountNode&) {
    UNBUILT();
    return {};
}

float GetTableValue(const UnitType&, int, int) {
    UNBUILT();
    return {};
}

float GetProjectedValue(const UnitType&, int, int) {
    UNBUILT();
    return {};
}

float GetProjectedValueForUnit(const UnitType&, int, const Unit&, const Unit*) {
    UNBUILT();
    return {};
}

float GetProjectedValueForLocalPlayer(const UnitType&, int) {
    UNBUILT();
    return {};
}

float GetRangeForUnit(const UnitType&, const Unit&) {
    UNBUILT();
    return {};
}

float GetSize(const UnitType&, int) {
    UNBUILT();
    return {};
}

float GetVirtualSpeed(const UnitType&, int) {
    UNBUILT();
    return {};
}

float GetVirtualSpeedForUnit(const UnitType&, const Unit&) {
    UNBUILT();
    return {};
}

float GetSpeed(const UnitType&, int) {
    UNBUILT();
    return {};
}

float GetSpeedForUnit(const UnitType&, const Unit&) {
    UNBUILT();
    return {};
}

float GetTurnSpeed(const UnitType&, int) {
    UNBUILT();
    return {};
}

float GetTurnSpeedForUnit(const UnitType&, const Unit&) {
    UNBUILT();
    return {};
}

float GetRepairRangeForUnit(const UnitType&, const Unit&) {
    UNBUILT();
    return {};
}

float GetProductionCost(const UnitType&, int) {
    UNBUILT();
    return {};
}

float GetElevation(const UnitType&, int) {
    UNBUILT();
    return {};
}

float GetMinElevation(const UnitType&, int) {
    UNBUILT();
    return {};
}

float GetPower(const UnitType&, int) {
    UNBUILT();
    return {};
}

float GetPowerForUnit(const UnitType&, const Unit&) {
    UNBUILT();
    return {};
}

float GetDisassembleTime(const UnitType&, int) {
    UNBUILT();
    return {};
}

float GetAttackDelay(const UnitType&, int) {
    UNBUILT();
    return {};
}

float GetAttackDelayForUnit(const UnitType&, const Unit&) {
    UNBUILT();
    return {};
}

bool HasAttackOnMove(const UnitType&, int) {
    UNBUILT();
    return {};
}

float GetResupplyRangeForUnit(const UnitType&, const Unit&) {
    UNBUILT();
    return {};
}

float GetModelLaunchTimeForUnit(const UnitType&, const Unit&) {
    UNBUILT();
    return {};
}

void RecomputeUnitTypeProjectedValues(int) { UNBUILT(); }

void RecomputeProjectedValues(int) { UNBUILT(); }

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

void RemoveMissileType(WeaponConfig&, const MissileType*) { UNBUILT(); }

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

WeaponConfig* GetPreferredWeaponConfig(const Unit&, const WeaponConfig*) {
    UNBUILT();
    return {};
}

bool HasMissileUsableAgainstClass(const UnitType&, int, int) {
    UNBUILT();
    return {};
}
int GetUnitTypePoolIndex(const UnitType&) {
    UNBUILT();
    return 0;
}
