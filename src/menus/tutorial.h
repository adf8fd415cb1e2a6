#pragma once

bool IsTutorialRunning();

// Tells the running tutorial what the player did.
void RaiseTutorialEvent(const char* event, int value = 0);
// Ends the current step.
void AdvanceTutorial();
// "Not now", while a tutorial runs.
void ShowTutorialBlockedMessage();
void TickTutorial(int ticks);  // of its timers
