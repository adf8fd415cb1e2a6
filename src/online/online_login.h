#pragma once

#include <chrono>
#include <optional>
#include <stop_token>
#include <string>
#include <vector>

#include "platform/identity.h"

// The sign-in at the start of the program. It runs on a thread of its own, is given all that it needs and hands back
// all that it has learnt at once.

enum OnlineNotice {
    NoOnlineNotice = 0,
    AccountUnreadableNotice = 2,
    LoginFailedNotice = 8,
    AccountFolderUnusableNotice = 9,
};
enum AccountModes { AccountOfTicket = 0, AccountWithoutTicket = 4 };

struct LoginRequest {
    std::optional<Identity> identity;  // none when its file can't be used
    std::string name;
    std::string email{}, password{};  // of the account that stands in for the identity's
    std::chrono::milliseconds retryPause{5000};
};

// What whoever runs the game announces.
struct TitleData {
    std::string latestVersion, message, achievementGrants, tournament;
    std::vector<std::string> acceptedVersions, approvedMods, disabledMods;
};

struct LoginOutcome {
    bool loggedIn = false;
    bool InternetUnconfirmed = true;   // until both the identity and the accounts' folder have proved usable
    bool OfflineButReachable = false;  // the folder is, the identity isn't
    int AccountMode = AccountOfTicket;
    std::optional<Identity> standIn;  // whom the others meet when the player's own identity can't be used
    int notice = NoOnlineNotice;
    std::string name;
    int rating = 0, gamesPlayed = 0;
    TitleData title;
};

LoginOutcome LoginToOnlineService(const LoginRequest& request, std::stop_token stop = {});

std::vector<std::string> SplitAtCommas(std::string_view text);  // as the title data part their lists
