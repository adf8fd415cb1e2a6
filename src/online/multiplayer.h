#pragma once

#include <functional>
#include <string>
#include <string_view>

struct LobbyEntry;

// The roads from the main menu into a game with other players.

// These leave the session in the state InGameRoom when they succeed: the menu then runs the game room.
void HostMultiplayerGame(int modeText);
void HostTournamentGame();  // on the current tournament's map, for the players of the own round
void FindGame(bool tournamentMode = false);
void JoinGameRoom(const LobbyEntry& entry, std::string_view password);

// Hosts a saved network game again, waits for its players and plays it.
void LoadMultiplayerSave();
bool RehostMultiplayerSave(const std::string& folder);  // up to the wait
// Runs the network game that is set up, and leaves the session after it.
void PlayNetworkGame();
// Leaves the session and closes whatever it has loaded.
void AbandonNetworkGame();

// A game that this player dropped out of may still be running.
bool IsReconnectAvailable();
void ForgetReconnectState();
void MarkReconnectUnavailable();
// From the menu: joins that game again and plays it. False when it can't be joined.
bool ReconnectToGame();
// From the game loop, when the connection is lost or the worlds have drifted apart. True: the game goes on.
bool ReconnectDuringGame(bool markUnavailableOnFail, std::function<void()> progressDrawing);
