#include "core/unbuilt.h"

#include "rules/espionage.h"
#include "rules/missile_launch.h"
#include "rules/production.h"
#include "rules/research.h"
#include "rules/technology_tree.h"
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

void DrawTechnologyTreeNodes(TechTreeNode*, bool, bool) { UNBUILT(); }

void DrawTechnologyTooltip(Technology*, float, float, int) { UNBUILT(); }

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
