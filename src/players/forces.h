#pragma once

// The player's forces leave the other's in peace. For SetRelation alone.
void ApplyPeaceToForces(int player, int other);
