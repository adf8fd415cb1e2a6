#pragma once

// What computer players do beside their own threads.

void RunAITick();       // main thread, after each tick of the reference world where the game is decided
void RunAIBatchStep();  // simulation thread, after a batch
void AutoDeployReserve();
void JoinAlliesInWar();
bool HasProductionBonus(int player);  // the strategy doubles its production
