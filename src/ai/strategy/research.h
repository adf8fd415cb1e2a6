#pragma once

#include <vector>

struct AIStrategy;
struct AIStrategyDef;
struct Technology;

// What a computer player researches.

// Conditions come into force by what the player has learnt of its enemies' technologies.
void ProcessConditionQueues(AIStrategy& strategy);

// The next step towards what the strategy can't invade, or wage nuclear war, without. Null when it has it all.
Technology* FindCriticalResearch(const AIStrategy& strategy, bool nuclear);
Technology* PickResearch(const AIStrategy& strategy, bool requiredOnly);
Technology* PickFallbackResearch(int player);
// Unless the player researches something. With `fallback` anything will do when the lists are used up.
void ChooseResearch(AIStrategy& strategy, bool fallback);

// In a wartime economy, now and then the current research, or else this one, is all but finished.
void HelpWithResearch(AIStrategy& strategy, Technology* wanted);
// Once in a game: what the set-up gave the player and no plan needs becomes research.
void ConvertIdleProduction(AIStrategy& strategy);

struct WantedTechnologies {
    std::vector<Technology*> critical, other;
};
WantedTechnologies CollectWantedTechnologies(const AIStrategyDef& definition, int player);
// 0 to 1: how much of what the definition needs for a nuclear war the player has, lessened by its losses.
float GetNuclearResearchProgress(const AIStrategyDef& definition, int player);
