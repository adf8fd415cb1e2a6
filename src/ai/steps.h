#pragma once

// What computer players do, by the thread that does it.

void RunAITick();       // main thread, after each tick of the reference world where the game is decided
void RunAIBatchStep();  // simulation thread, after a batch
void AutoDeployReserve();
void JoinAlliesInWar();

// On their own threads. Each tells whether the player had something to do.
bool RunAIPlanningStep(int player, bool planningPass);
bool RunAIStrategyJob(int player);
