#pragma once

// Whether the player has a live unit that produces, or refills its weapons, by itself.
bool PlayerHasAutoProductionUnit(int player);
bool PlayerHasAutoRefillUnit(int player);
// What units of human players do without being told: once in each frame.
void RunAutomaticUnitActions();
