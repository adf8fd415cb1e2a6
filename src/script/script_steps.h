#pragma once

class BitExchange;

// What the scenario's scripts do in a tick of the head world.

void DrainDeferredScriptEvents();  // those that were posted since the last pass
void RunPlayerScripts(int player);
// Active, just surrendered, or marked to run its scripts all the same.
bool TakesPartInScripts(int player);

// The game is decided or over: in the head world the scripts hear of it, once, and have their last word.
void RunFinalScripts();
// The scenario's player is beaten: what he still had to do fails.
void FailOpenObjectives();
// When a game is loaded or closed.
void DiscardDeferredScriptEvents();
// Once the players, regions and cities of the current world stand: the names in scripts become what they name.
void ResolveAllScriptNames();
