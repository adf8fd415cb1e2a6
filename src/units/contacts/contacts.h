#pragma once

#include <vector>

#include "units/tick/outlook.h"

struct Technology;
struct Unit;

// Who sees whom, who can shoot at whom, and who stands in whose way. Only the head world finds out; messages tell the
// others.

struct ContactOutcome {
    std::vector<Unit*> sighted;  // members of groups that somebody sees anew
    // All units were asked in passing:
    std::vector<char> followers;        // as KeepUnitGroups takes them
    std::vector<StepOutlook> outlooks;  // by their place in the list
};
// The part of a head world's tick before the steps of its units.
ContactOutcome StepContacts();
// The players see the unit in the next tick. May be asked from the world that follows; only the head world looks.
void RevealNextTick(const Unit& unit, PlayerSet players);
// After research that changes radars or weapons of the player.
void ResetContactsAfterResearch(const Technology* technology, int player);

// Which radars cover the local player's units that depend on it; of the displayed world.
void UpdateCoverageRequirements();
int GetMissingCoverageWarning(const Unit& unit);  // number of a text, -1 none
void ForgetCoverageEntries(Unit& unit);
