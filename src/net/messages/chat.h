#pragma once

#include <cstdint>
#include <string_view>

constexpr size_t LongestChatText = 511;
// What the local player typed. The target is the side that a private line goes to.
void SendChat(int channel, int target, std::string_view text);
void SendSystemChat(std::string_view text);  // the host tells everybody

void SendKeepAlive();  // host: pings the peers, and removes those who have been silent for too long
void SendGameOver(int value);
void RequestGameEnd();  // a client asks for the end of the game
void EndNetworkGame();
void SendMapCellArea(int sourceX, int sourceY, int targetX, int targetY, int layer);
