#pragma once

#include <functional>

struct UnitOrder;

// The player's forces leave the other's in peace. For SetRelation alone.
void ApplyPeaceToForces(int player, int other);
void CallOffAttacks(int player, int other);  // likewise, where there was peace before
void CallOffStrikesOnCities(int loser);      // of a nation that gives up; troops still take them

// What has been fired already is no treason where the test, which is given its owner, holds.
void PardonFlights(const std::function<bool(int owner, const UnitOrder& flight)>& isPardoned);

// Whether the player sees units of the other that stay in its territory. Any unit will do for the local player when
// `anyForLocal` is set.
bool HasForeignUnitsInTerritory(int player, int other, bool anyForLocal);
