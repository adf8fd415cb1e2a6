#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/lan_lobby.h"

// How lobbies are found: what an owner answers to those who search, signed by him.

// Under the filters of `wish` nothing may remain.
std::vector<std::string> AdvertiseLobby(std::string_view wish, const LobbyListing& lobby, const Identity& owner);
