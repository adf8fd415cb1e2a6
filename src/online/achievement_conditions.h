#pragma once

// Whether the user, who has led this player, has earned the achievement in the game that is ending.
bool IsAchievementConditionMet(int achievement, int player);

// The games in which an achievement can be earned.
struct AchievementScope {
    enum Mode { SinglePlayer = 0, Multiplayer = 1, AnyGame = 2 };
    bool victoryOnly = false;
    bool nonScenario = false;
    Mode mode = AnyGame;
};
AchievementScope GetAchievementScope(int achievement);

// Unlocks all that the ending game admits and whose condition holds, then stores the statistics.
void UnlockEarnedAchievements(int player, bool victory, bool scenario, bool multiplayer);
