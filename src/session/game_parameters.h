#pragma once

class Parser;
struct GameRules;

// Keys with their values, as "NewGameSettings.txt" has them.
void ReadRules(Parser& reader, GameRules& rules);
