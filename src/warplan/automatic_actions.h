#pragma once

struct Unit;

// What the local player's units do without being told: once in each frame.
void RunAutomaticUnitActions();

// Once in each frame: after such a request a unit that lacks them takes them, this one first.
void RefillFromStockpileIfRequested(Unit* selected);
