#pragma once

// How the player leaves a game that isn't over.

void LeaveGame();  // of his own will: he isn't taken for lost
void AskToLeaveTutorial();
void AskToLeaveNetworkGame();
bool IsLastHumanPlayer();
void LeaveNetworkGameOnClose();  // the window is being closed
void ShowNetworkLeaveMessage();
