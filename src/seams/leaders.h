#pragma once

#include <cstdint>
#include <string>

class BitExchange;
struct AIStrategy;
struct Technology;

// What computer players' research and production tell their strategy.
void NoteResearchDone(int player);                            // the strategy looks at its weapons again
void NoteConstructionDone(int player);                        // it chooses its next production
void NoteTechnologySeen(int player, Technology* technology);  // it may want it too
void NoteAttackedWith(int player, Technology* technology);

class Parser;
struct Player;
// A player's strategy in files: behind the word AIStrategy. Every player has one, human or not.
void ReadAIStrategy(Player& player, Parser& reader, int scoringMode);
void CreateDefaultAIStrategy(Player& player, int scoringMode);
void CreateInitialPlans(Player& player);
// In snapshots.
void CreateNamedAIStrategy(Player& player, const std::string& definition);
std::string GetAIStrategyName(const Player& player);
void FinishLoading(AIStrategy& strategy);
// Of all players: plans that are about to choose new places, which a save's text doesn't tell.
void ExchangeWishesForPlaces(BitExchange& form);

void MarkAIStrategiesForReplan();  // the rules have changed
// After a change of relations: the strategy makes new plans.
void OnRelationChanged(AIStrategy& strategy, int other);
void ForgetPlayer(AIStrategy& strategy, int other);  // in peace: plans against that player go

// Marks the units that a player's plans and missions refer to.
void StampStrategyUnits(int player, int slot, int64_t stamp);
bool MayAttackPlayer(int player, int other);  // whether the player's strategy allows it

// A strategy that doesn't suit the game that was loaded gives way to another; its masks stay.
void FitStrategyToGame(Player& player, int scoringMode);
// Forces that can take it have entered the region.
void OnRegionLost(AIStrategy& strategy, int region);
// The player has won the region, or lost one.
void OnCityEvent(AIStrategy& strategy, int region);
void OnCityEventNoKey(AIStrategy& strategy);
void ResetAIPlanPointReferences();  // before the places are sorted by new owners
