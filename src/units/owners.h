#pragma once

#include "state/player_kind.h"
#include "state/units/unit.h"

// What the sources of this room ask about a unit's owner, who may be nobody.

// Nobody's units see and know everything.
inline bool OwnerSees(const Unit& unit, const Unit& other) {
    return unit.Owner < 0 || other.Visibility[unit.Owner].vis;
}
inline bool OwnerKnows(const Unit& unit, const Unit& other) {
    return unit.Owner < 0 || other.Visibility[unit.Owner].ghost;
}
