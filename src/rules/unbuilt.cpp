#include "core/unbuilt.h"

#include "rules/missile_launch.h"
#include "rules/research.h"
#include "rules/technology_tree.h"
#include "rules/unit_pictures.h"

// Declared for those who call it already; see the headers.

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

void StartMissileAnimation(Unit&, int) { UNBUILT(); }
bool AdvanceLaunchAnimation(Unit&, float&) {
    UNBUILT();
    return true;
}
float GetLaunchFraction(const Unit&) {
    UNBUILT();
    return 1;
}
