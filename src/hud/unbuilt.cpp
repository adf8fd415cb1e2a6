// Bodies that somebody calls but that nobody has built yet.
#include "core/unbuilt.h"

#include "hud/hud_input.h"
#include "hud/selection.h"

bool IsMouseOverHud() {
    UNBUILT();
    return false;
}
Unit* GetSelectedUnit() {
    UNBUILT();
    return nullptr;
}
std::vector<Unit*> GetSelectedUnitList() {
    UNBUILT();
    return {};
}
void ForgetUnitInHud(const Unit&) { UNBUILT(); }
