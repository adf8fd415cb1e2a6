#pragma once

#include "ai/groups/composition.h"
#include "ai/plans/plan.h"
#include "state/missile_list.h"

// The loadouts that suit the targets of a plan.
const AIWeaponList& GetPlanWeapons(const AIPlan& plan);

// Missiles for a plan's units. Requests are put in front of the list.
void RefillFromStock(AIPlan& plan, MissileList& stock);  // uses the list up
// The spare missiles that the composition asks for.
void CollectMissileNeeds(const AIPlan& plan, MissileList& requests, bool usePreferred);
// What the loadouts against its targets and its stores take, less what is aboard.
void CollectSupplyNeeds(const AIPlan& plan, MissileList& requests);
// What the last attack lacked, or the loadouts of members that are empty.
void CollectLeaderSupply(const AIPlan& plan, MissileList& requests);

// Takes from both lists what the stock covers; true when it had a type that was asked for.
bool SubtractStockFromRequests(MissileList& stock, MissileList& requests);
void SubtractLoadedFromRequests(const Unit& unit, MissileList& requests);  // with its guests
WeaponConfig* ChooseWeaponConfigForPlayer(UnitType& type, int player);
