#include "online/user_management.h"

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <ranges>
#include <utility>

#include "core/folders.h"
#include "core/language.h"
#include "core/log.h"
#include "core/settings.h"
#include "core/text.h"
#include "core/version.h"
#include "net/network_session.h"
#include "online/online_screens.h"
#include "online/online_service.h"
#include "online/player_rating.h"
#include "online/player_stats.h"
#include "online/tournament.h"

std::string OnlinePlayerName = "Player";
AvatarImage PlayerAvatar;
std::string LatestVersionText = VersionText;
std::vector<std::string> AcceptedVersions;
std::string PendingMessageText, PendingAchievementGrants;
int PendingOnlineNotice = NoOnlineNotice;

namespace {

Setting<std::string> PlayerName{"PlayerName", ""};  // empty: the name by which the system knows the user

constexpr char IdentityFile[] = "identity.key";
constexpr size_t LongestPlayerName = 63;
constexpr int AccountUnreadableText = 4700, LoginFailedText = 4701;

enum class LoginState { NotFinished, LoggedIn, Failed };
LoginState OnlineLoginState = LoginState::NotFinished;
std::optional<Identity> OwnIdentity;

std::string ChoosePlayerName() {
    const char* user = std::getenv("USER");
    std::string name = !PlayerName.Get().empty() ? PlayerName.Get() : user && *user ? user : "Player";
    return std::string(CutText(name, LongestPlayerName));
}

// A mirrored pattern of sand on glass, which the id chooses.
AvatarImage MakeAvatar(uint64_t id) {
    constexpr int Cells = 7, CellPixels = 26, Side = Cells * CellPixels;
    constexpr uint8_t Lit[] = {194, 184, 115, 255}, Dark[] = {21, 36, 45, 255};
    AvatarImage avatar{Side, Side, {}};
    for (int y = 0; y < Side; y++)
        for (int x = 0; x < Side; x++) {
            int row = y / CellPixels, column = std::min(x, Side - 1 - x) / CellPixels;
            bool inside = row > 0 && row < Cells - 1 && column > 0;
            const uint8_t* colour = inside && (id | 4) >> ((row - 1) * 3 + column - 1) & 1 ? Lit : Dark;
            avatar.pixels.insert(avatar.pixels.end(), colour, colour + 4);
        }
    return avatar;
}

std::vector<std::string> SplitAtCommas(std::string_view text) {
    std::vector<std::string> pieces;
    for (auto piece : std::views::split(text, ','))
        if (!piece.empty()) pieces.emplace_back(piece.begin(), piece.end());
    return pieces;
}

void ReadTitleData() {
    AcceptedVersions = SplitAtCommas(GetOnlineTitleData("AcceptedVersions").value_or(VersionText));
    LatestVersionText = GetOnlineTitleData("LatestVersion").value_or(VersionText);
    PendingMessageText = GetOnlineTitleData("Global Message").value_or("");
    PendingAchievementGrants = GetOnlineTitleData("AchievementGrants").value_or("");
}

void LogIn(bool identityKept) {
    bool loggedIn = identityKept && LoginToOnlineService(*OwnIdentity, OnlinePlayerName);
    OnlineLoginState = loggedIn ? LoginState::LoggedIn : LoginState::Failed;
    ReadPlayerRating();
    if (loggedIn) return ReadTournamentDescription(GetOnlineTitleData("Tournament").value_or(""));
    LogWarning("Error logging in: %s can't be used\n", identityKept ? "the account" : IdentityFile);
    PendingOnlineNotice = identityKept ? AccountUnreadableNotice : LoginFailedNotice;
}

}  // namespace

void InitUserManagement() {
    OwnIdentity = Identity::Load(UserPath(IdentityFile));
    bool identityKept = OwnIdentity.has_value();
    OnlinePlayerName = ChoosePlayerName();
    PlayerAvatar = MakeAvatar(GetOwnIdentity().Id());
    OpenSteamStats();
    ReadTitleData();
    LogIn(identityKept);
}

void ReleaseUserManagement() {
    LeaveNetworkSession();
    ReleaseTournament();
    LogOutOfOnlineService();
    ReleaseSteamStats();
    OnlineLoginState = LoginState::NotFinished;
    OwnIdentity.reset();
}

// Without a kept one the player is a stranger for this run.
const Identity& GetOwnIdentity() {
    if (!OwnIdentity) OwnIdentity = Identity::Generate();
    return *OwnIdentity;
}

bool IsOnlineLoggedIn() { return OnlineLoginState == LoginState::LoggedIn; }
bool IsOnlineProfileAvailable() { return AreSteamStatsReady() || IsOnlineLoggedIn(); }
bool IsProfileUnavailable() { return !AreSteamStatsReady() && OnlineLoginState == LoginState::NotFinished; }

bool IsOwnVersionAccepted() {
    return std::ranges::any_of(AcceptedVersions, [](const std::string& one) { return EqualNoCase(one, VersionText); });
}

void ShowPendingOnlineNotice() {
    int notice = std::exchange(PendingOnlineNotice, NoOnlineNotice);
    if (notice != NoOnlineNotice)
        ShowAttentionPopup(GetUIString(notice == LoginFailedNotice ? LoginFailedText : AccountUnreadableText));
}

void ApplyPendingAchievementGrants() {
    if (!AreSteamStatsReady()) return;
    int64_t achievement = 0;
    for (const std::string& number : SplitAtCommas(std::exchange(PendingAchievementGrants, "")))
        if (ParseNumber(number, achievement)) UnlockSteamAchievement(static_cast<int>(achievement), true);
}
