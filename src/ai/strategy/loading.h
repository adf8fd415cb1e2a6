#pragma once

#include <string>

class BitExchange;
class FileStruct;
class Parser;
struct AIStrategy;
struct Player;

// A player's strategy in files: behind the word AIStrategy. Every player has one, human or not.
void ReadAIStrategy(Player& player, Parser& reader, int scoringMode);
void WriteAIStrategy(const Player& player, FileStruct& file);
void CreateDefaultAIStrategy(Player& player, int scoringMode);
void CreateInitialPlans(Player& player);
// In snapshots.
void CreateNamedAIStrategy(Player& player, const std::string& definition);
std::string GetAIStrategyName(const Player& player);
void FinishLoading(AIStrategy& strategy);
// Of all players: plans that are about to choose new places, which a save's text doesn't tell.
void ExchangeWishesForPlaces(BitExchange& form);
// Of all strategies: regions that were named to them, and what weapons and defences have taught them.
void ExchangeLessons(BitExchange& form);
// A strategy that doesn't suit the game that was loaded gives way to another; its masks stay.
void FitStrategyToGame(Player& player, int scoringMode);
