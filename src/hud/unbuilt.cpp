// Bodies that somebody calls but that nobody has built yet.
#include "core/unbuilt.h"

#include "hud/hud_input.h"

bool IsMouseOverHud() {
    UNBUILT();
    return false;
}
