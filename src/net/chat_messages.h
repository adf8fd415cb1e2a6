#pragma once

#include <cstdint>
#include <string_view>

void SendKeepAlive();
void SendChat(uint64_t senderId, int channel, int target, std::string_view text, bool fromLocal);
void SendGameOver(int value);
void RequestGameEnd();  // a client asks for the end of the game
void EndNetworkGame();
void SendMapCellArea(int sourceX, int sourceY, int targetX, int targetY, int layer);
