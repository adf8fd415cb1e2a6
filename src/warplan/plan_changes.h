#pragma once

// The local player's plans that aim at the other player end.
void StopPlansAgainstPlayer(int player);
