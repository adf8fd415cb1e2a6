#pragma once

// What the scenario's scripts do in a tick of the head world.

// People were lost: scripts hear of it, and players may give up.
void CheckPopulationEvents(bool scriptsAllowed);
void DrainDeferredScriptEvents();  // those that other threads posted
void RunPlayerScripts(int player);
