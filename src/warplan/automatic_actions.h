#pragma once

struct Unit;

// Whether the player has a live unit that produces, or refills its weapons, by itself.
bool PlayerHasAutoProductionUnit(int player);
bool PlayerHasAutoRefillUnit(int player);
// What the local player's units do without being told: once in each frame.
void RunAutomaticUnitActions();

// New missiles have reached the local player's stockpile.
void RequestRefillFromStockpile();
// Once in each frame: after such a request a unit that lacks them takes them, this one first.
void RefillFromStockpileIfRequested(Unit* selected);
