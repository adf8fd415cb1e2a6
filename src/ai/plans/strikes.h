#pragma once

// Main forces that attack the same cluster of a human player's ground units wait for each other.
void SynchroniseStrikes(int player);
