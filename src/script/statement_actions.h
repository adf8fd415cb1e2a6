#pragma once

#include "script/script_statement.h"
#include "state/units/order.h"

// What statements do, for the player whose script runs. Whatever they change in the head world is sent to the others.

void ExecuteUnitAction(ScriptStatement& statement);    // also AUTOATTACK and BUILD
void ExecutePlayerAction(ScriptStatement& statement);  // computer players, diplomacy, missions, messages

// Gives the orders of a unit, and tells the other worlds at once.
void GiveScriptOrders(Unit& unit, const OrderList& orders);
