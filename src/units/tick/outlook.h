#pragma once

#include "state/units/unit_bits.h"

// What the head world asks of every unit before the steps, several threads at once, so that the step itself needn't
// look at others far away. It holds for one tick.
struct StepOutlook {
    // All that the step does is to count and to tidy, unless something befalls the unit before.
    bool isAtRest = false;
    // Those around it mean neither a siege nor a war so long as none leaves. Others join them in the contacts alone.
    bool hasHarmlessNeighbours = false;
    // All around it are its owner's or his allies'. True until somebody joins them or the alliances change.
    bool isAmongFriends = false;
};
StepOutlook LookAhead(const Unit& unit);
bool KeepsNeighbours(const Unit& unit, const StepOutlook& outlook);
bool IsAmongFriends(const StepOutlook& outlook);  // who are all alive

// Units that have died or gone aboard others of late: of the rest a tick knows without a look at them that they are
// still in play.
// Those of this tick and of the one before it, in which others may still have them in their lists. Only the head world
// knows; elsewhere all may have left.
UnitBits GetLeavers();
// Exactly those of this tick. Known in a tick of the head world, unless there are many.
bool KnowsLeaversOfTick();
bool HasLeftInTick(const Unit& unit);
// To be said when a unit dies or goes aboard, and when one that did joins the list of another.
void NoteLeaver(const Unit& unit);
void ForgetOldLeavers();  // as a tick begins
