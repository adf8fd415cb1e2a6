#pragma once

struct Unit;

// The missile flies at a human player who sees it; `local`: at the player here.
bool MissileThreatensVisibleHuman(const Unit& missile);
