#include "core/unbuilt.h"

#include "rules/missile_launch.h"
#include "rules/unit_pictures.h"

// Declared for those who call it already; see the headers.

bool HasModelForUnit(const UnitType&, const Unit&) {
    UNBUILT();
    return {};
}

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
