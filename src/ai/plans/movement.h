#pragma once

#include "ai/plans/update.h"

// The steps by which a plan that has a leader moves its units.

enum class MoveResult { Failed, UnderWay, Ordered, Arrived };
// On its own or with a lift, whichever it takes.
MoveResult MoveUnitTowards(AIPlan& plan, const GlobePoint& point);
bool MoveLeaderToPoint(AIPlan& plan, const AIPoint& point);  // true when it is there
bool HasLandPathTo(const Unit& unit, const GlobePoint& point);

void UpdateMissionDestination(AIPlan& plan);             // as the force allocation wants it
void UpdatePatrolPlan(AIPlan& plan, PlayerSet enemies);  // from one of their cities to the next
void ReturnCarrierToBase(AIPlan& plan);                  // an idle ship sets its cargo ashore
void AvoidContacts(AIPlan& plan);
void SettleMembers(AIPlan& plan);  // after an attack: into hiding, or somewhere else
// Into the form for fighting or for travelling.
void UpdateMemberModes(AIPlan& plan, const RegionFlags& fronts);
