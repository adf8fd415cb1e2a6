#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "platform/identity.h"

// Who the local player is, and what the sign-in has for the main menu. Main thread.

void InitUserManagement();  // starts the sign-in
void ReleaseUserManagement();
// Takes over what the sign-in has learnt, once it has ended. False while it runs.
bool FinishOnlineLogin();
// Before anything is hosted or joined. False when the player doesn't want to wait.
bool AwaitOnlineLogin();

const Identity& GetOwnIdentity();
bool IsOnlineLoggedIn();  // any thread
bool IsOnlineProfileAvailable();
bool IsProfileUnavailable();
bool IsAccountWithoutTicket();  // any thread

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
void ShowPendingOnlineNotice();
void ApplyPendingAchievementGrants();
