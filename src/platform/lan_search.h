#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/lan_lobby.h"

// How lobbies are found: what an owner and his members answer to those who search, each signed by himself.

// Under the filters of `wish` nothing may remain.
std::vector<std::string> AdvertiseLobby(std::string_view wish, const LobbyListing& lobby, const Identity& owner);
std::string AdvertiseMember(std::string_view wish, uint64_t lobbyId, const std::string& ownerKey, const Identity& own);
