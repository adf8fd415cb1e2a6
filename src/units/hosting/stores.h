#pragma once

#include "state/missile_list.h"

struct Unit;

// Meets a request from the stores of the unit and of those that carry it, then from the stockpile (may be null); what
// was found is added to `result`. False when something was missing. The request is used up.
bool ConsumeMissilesFromHosts(MissileList& result, MissileList& request, Unit* unit, MissileList* stockpile,
                              int player);
// Takes the requested missiles out of the list and stores them where there is room.
void TransferMissilesToStorage(MissileList& list, MissileList& request, Unit* unit, MissileList* stockpile, bool exact,
                               int player);
