#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "platform/identity.h"

// Who the local player is, and what the sign-in has for the main menu. Main thread. Nothing here touches the network.

void InitUserManagement();
void ReleaseUserManagement();

const Identity& GetOwnIdentity();
bool IsOnlineLoggedIn();
bool IsOnlineProfileAvailable();
bool IsProfileUnavailable();

extern std::string OnlinePlayerName;
struct AvatarImage {
    int width = 0, height = 0;
    std::vector<uint8_t> pixels;  // RGBA, from the top
};
extern AvatarImage PlayerAvatar;

extern std::string LatestVersionText;
extern std::vector<std::string> AcceptedVersions;  // for play with others
bool IsOwnVersionAccepted();

// The main menu shows or applies each once and empties it.
extern std::string PendingMessageText;
extern std::string PendingAchievementGrants;  // numbers, parted by commas
enum OnlineNotice { NoOnlineNotice = 0, AccountUnreadableNotice = 2, LoginFailedNotice = 8 };
extern int PendingOnlineNotice;
void ShowPendingOnlineNotice();
void ApplyPendingAchievementGrants();
