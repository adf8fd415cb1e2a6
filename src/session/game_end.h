#pragma once

// Who holds which region, and when the game is decided.
void CheckRegionControl();
void CheckRegionInvasions();
void CheckGameEnd();
