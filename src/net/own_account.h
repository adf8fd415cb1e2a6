#pragma once

#include <string>

#include "core/threads/relaxed.h"

// Who the local player is for the others. The sign-in fills it, and each rated game changes it.
struct OwnAccount {
    Relaxed<bool> signedIn = false;
    Relaxed<int> rating = 0, games = 0;
};
inline OwnAccount ThisAccount;
inline std::string OnlinePlayerName = "Player";
