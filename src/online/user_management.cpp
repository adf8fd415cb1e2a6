/*
 * Signs the local player in on a thread of its own and hands the outcome to the main thread.
 * InitUserManagement packs identity, name and password into a request and starts the task;
 * FinishOnlineLogin, called again and again, moves the finished outcome into the variables below.
 * What is pending then waits there until the menu takes it. Only the login state and the account
 * mode are atomic, because other threads may ask for them; the rest belongs to the main thread.
 */
#include "online/user_management.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <future>
#include <optional>
#include <thread>
#include <utility>

#include "core/files/folders.h"
#include "core/files/mods.h"
#include "core/files/settings.h"
#include "core/log.h"
#include "core/text/language.h"
#include "core/text/text.h"
#include "core/version.h"
#include "menus/main/main_menu.h"
#include "net/network_session.h"
#include "net/own_account.h"
#include "online/leaderboard.h"
#include "online/lobby_layer.h"
#include "online/online_login.h"
#include "online/online_screens.h"
#include "online/online_service.h"
#include "online/player_rating.h"
#include "online/player_stats.h"
#include "online/tournament.h"
#include "state/world_state.h"
#include "ui/texts.h"

AvatarImage PlayerAvatar;
std::string LatestVersionText = VersionText;
std::vector<std::string> AcceptedVersions;
std::string PendingMessageText, PendingAchievementGrants;

namespace {

Setting<std::string> PlayerName{"PlayerName", ""};  // empty: the name by which the system knows the user

constexpr char IdentityFile[] = "identity.key";
constexpr size_t LongestPlayerName = 63;
enum { AccountNotStoredText = 4700, IdentityUnusableText = 4701, AccountUnreadableText = 4702 };

enum class LoginState { NotFinished, LoggedIn, Failed };
std::atomic<LoginState> OnlineLoginState = LoginState::NotFinished;
std::atomic<int> AccountMode = AccountOfTicket;
int PendingOnlineNotice = NoOnlineNotice;
// Kept apart from the notice, so that it can wait until a more important one has been shown.
bool OfflineButReachable = false;
std::optional<Identity> OwnIdentity;

// Valid from the start of a sign-in until its outcome is taken, which is how FinishOnlineLogin
// tells a running sign-in from none.
std::future<LoginOutcome> PendingLogin;
std::jthread LoginTask;

std::string ChoosePlayerName() {
    const char* user = std::getenv("USER");
    // The setting comes first, then the system's user name, then "Player". A USER that is set but
    // empty counts as missing.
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
            // Columns count from the nearer edge, which mirrors the picture: x = 0 and x = 181
            // both give column 0, and the middle gives 3.
            int row = y / CellPixels, column = std::min(x, Side - 1 - x) / CellPixels;
            bool inside = row > 0 && row < Cells - 1 && column > 0;
            // Rows 1 to 5 and columns 1 to 3 use the id's lowest 15 bits: row 3, column 2 reads
            // bit 2 * 3 + 1 = 7. The 4 sets bit 2, the middle of the top row, so no id gives a
            // blank picture.
            const uint8_t* colour = inside && (id | 4) >> ((row - 1) * 3 + column - 1) & 1 ? Lit : Dark;
            avatar.pixels.insert(avatar.pixels.end(), colour, colour + 4);
        }
    return avatar;
}

// It leaves the configuration at once; the sign-in keeps a key in its place.
std::string TakeConfiguredPassword() {
    std::string password = PlayerPassword;
    if (password.empty()) return password;
    PlayerPassword = "";
    WriteConfigFile();
    return password;
}

// The data of a game that is loaded stay as they are.
void SwitchOffMods(const std::vector<std::string>& names) {
    bool changed = false;
    for (const std::string& name : names) {
        // While referenceWorld is set no mod is looked up. The next line then relies on
        // IsModActive refusing a null pointer, as it reads the mod afterwards.
        ModRecord* mod = referenceWorld ? nullptr : FindMod(name.c_str());
        if (!IsModActive(mod) || mod->IsMounted) continue;
        LogInfo("The mod \"%s\" has been withdrawn and is switched off\n", name.c_str());
        changed = mod->Disabled = true;
    }
    if (!changed) return;
    // The rescan depends on the written configuration, but the data layers are renewed even if
    // writing fails, since the mods are already marked as disabled in memory.
    if (WriteModConfig()) RescanMods();
    DataLayersChanged(true);
}

void TakeTitleData(const TitleData& title) {
    AcceptedVersions = title.acceptedVersions;
    LatestVersionText = title.latestVersion;
    PendingMessageText = title.message;
    PendingAchievementGrants = title.achievementGrants;
    ApprovedMods = title.approvedMods;
    SwitchOffMods(title.disabledMods);
}

}  // namespace

void InitUserManagement() {
    // Cleared first, so that an error reported below comes from this attempt and not from an
    // earlier call.
    errno = 0;
    OwnIdentity = Identity::Load(UserPath(IdentityFile));
    if (!OwnIdentity)
        LogWarning("%s can't be used: %s\n", UserPath(IdentityFile).c_str(), errno ? std::strerror(errno) : "no key");
    // The request has to copy OwnIdentity before GetOwnIdentity is called below: that call fills
    // in a generated identity, and the sign-in could no longer see that none was loaded.
    LoginRequest request{OwnIdentity, ChoosePlayerName(), PlayerEmail, TakeConfiguredPassword()};
    OnlinePlayerName = request.name;
    PlayerAvatar = MakeAvatar(GetOwnIdentity().Id());
    OpenStats();
    std::packaged_task<LoginOutcome(std::stop_token)> login(std::bind_front(LoginToOnlineService, std::move(request)));
    // The future must be fetched before the task moves into the thread. The jthread passes its
    // stop token to the task, which is how a release can ask it to end.
    PendingLogin = login.get_future();
    LoginTask = std::jthread(std::move(login));
}

bool FinishOnlineLogin() {
    // Without a sign-in to wait for, as when its outcome has already been taken, the answer is
    // true and nothing is applied again.
    if (!HasArrived(PendingLogin)) return !PendingLogin.valid();
    const LoginOutcome outcome = PendingLogin.get();
    LoginTask = {};
    OnlinePlayerName = outcome.name;
    AccountMode = outcome.AccountMode;
    if (outcome.standIn) OwnIdentity = outcome.standIn;
    PendingOnlineNotice = outcome.notice;
    OfflineButReachable = outcome.OfflineButReachable;
    SetPlayerStanding(outcome.rating, outcome.gamesPlayed);
    OnlineLoginState = outcome.loggedIn ? LoginState::LoggedIn : LoginState::Failed;
    ThisAccount.signedIn = outcome.loggedIn;
    TakeTitleData(outcome.title);
    // The tournament is read only after a successful sign-in, whereas the other title data are
    // taken over even from a failed one.
    if (outcome.loggedIn) ReadTournamentDescription(outcome.title.tournament);
    RefreshLeaderboard();
    return true;
}

bool AwaitOnlineLogin() {
    while (!FinishOnlineLogin())
        if (!WaitForNetwork(GetUIString(PleaseWaitText))) return false;
    return true;
}

void ReleaseUserManagement() {
    // Assigning an empty thread requests a stop and waits for the end, so the task no longer runs
    // while the rest is taken down.
    LoginTask = {};
    PendingLogin = {};
    LeaveNetworkSession();
    FinishPostingRating();
    ReleaseTournament();
    LogOutOfOnlineService();
    ReleaseStats();
    OnlineLoginState = LoginState::NotFinished;
    ThisAccount.signedIn = false;
    OwnIdentity.reset();
}

// Without a kept one the player is a stranger for this run.
const Identity& GetOwnIdentity() {
    if (!OwnIdentity) OwnIdentity = Identity::Generate();
    return *OwnIdentity;
}

// Turns true when FinishOnlineLogin takes the outcome over, not yet when the task ends.
bool IsOnlineLoggedIn() { return OnlineLoginState == LoginState::LoggedIn; }
bool IsOnlineProfileAvailable() { return AreStatsReady() || IsOnlineLoggedIn(); }
bool IsProfileUnavailable() { return !AreStatsReady() && OnlineLoginState == LoginState::NotFinished; }

bool IsAccountWithoutTicket() { return AccountMode == AccountWithoutTicket; }

bool IsOwnVersionAccepted() {
    return std::ranges::any_of(AcceptedVersions, [](const std::string& one) { return EqualNoCase(one, VersionText); });
}

void ShowPendingOnlineNotice() {
    const int notice = std::exchange(PendingOnlineNotice, NoOnlineNotice);
    const bool yields = notice == NoOnlineNotice || notice == AccountFolderUnusableNotice;
    // The flag is cleared only when its text is shown. With an unreadable account pending, this
    // call shows that text and the next call shows this one.
    if (yields && std::exchange(OfflineButReachable, false))
        ShowAttentionPopup(GetUIString(IdentityUnusableText));
    else if (notice != NoOnlineNotice)
        ShowAttentionPopup(
            GetUIString(notice == AccountUnreadableNotice ? AccountUnreadableText : AccountNotStoredText));
}

void ApplyPendingAchievementGrants() {
    // Leaves before the list is emptied, so the grants wait for a later call.
    if (!AreStatsReady()) return;
    int64_t achievement = 0;
    for (const std::string& number : SplitAtCommas(std::exchange(PendingAchievementGrants, "")))
        if (ParseNumber(number, achievement)) UnlockAchievement(static_cast<int>(achievement), true);
}
