#include "online/online_login.h"

#include <algorithm>
#include <condition_variable>
#include <cstdlib>
#include <ctime>
#include <filesystem>
#include <mutex>
#include <ranges>
#include <system_error>

#include "core/files/folders.h"
#include "core/log.h"
#include "core/text/text.h"
#include "core/version.h"
#include "online/online_service.h"
#include "online/tournament.h"

namespace {

int ReadNumber(const std::string& text) { return static_cast<int>(std::strtol(text.c_str(), nullptr, 10)); }

// What stands for the service here is the folder of the accounts.
bool IsHostReachable() {
    const std::error_code error = OpenAccountFolder(GetAccountFolder());
    if (error) LogWarning("%s can't be used: %s\n", GetAccountFolder().c_str(), error.message().c_str());
    return !error;
}

void Pause(std::chrono::milliseconds time, std::stop_token stop) {
    std::mutex lock;
    std::unique_lock hold(lock);
    std::condition_variable_any().wait_for(hold, stop, time, [] { return false; });
}

bool HasPassed(const std::string& httpDate) {
    constexpr int64_t UnitsOfASecond = 10'000'000;
    const std::optional<int64_t> time = ParseHttpDate(httpDate);
    return time && *time / UnitsOfASecond < std::time(nullptr);
}

TitleData ReadTitleData() {
    auto read = [](const char* key, const char* missing = "") { return GetOnlineTitleData(key).value_or(missing); };
    return {.latestVersion = read("LatestVersion", VersionText),
            .message = HasPassed(read("Global Message Expires")) ? "" : read("Global Message"),
            .achievementGrants = read("AchievementGrants"),
            .tournament = read("Tournament"),
            .acceptedVersions = SplitAtCommas(read("AcceptedVersions", VersionText)),
            .approvedMods = SplitAtCommas(read("ApprovedMods")),
            .disabledMods = SplitAtCommas(read("DisabledMods"))};
}

// A password is needed once: the key that it gives is kept in its place.
std::optional<Identity> FindConfiguredAccount(std::string email, const std::string& password) {
    if (email.empty()) return std::nullopt;
    UpperCaseUtf8(email);
    const std::string path = UserPath(("account_" + ToHex(Digest(email).substr(0, 8)) + ".key").c_str());
    std::error_code error;
    if (password.empty()) return std::filesystem::exists(path, error) ? Identity::Load(path) : std::nullopt;
    const Identity key = Identity::FromPassword(email, password);
    if (!key.Save(path)) LogWarning("%s can't be written\n", path.c_str());
    return key;
}

class Login {
  public:
    explicit Login(const LoginRequest& request) : m_request(request) { outcome.name = request.name; }

    void CheckReachability(std::stop_token stop);
    bool SignIn(const std::optional<Identity>& configured);
    void FetchAccountInfo();
    void AgreeOnName();
    void ReadStanding();
    void CatchUpWithTournament() const;

    LoginOutcome outcome;

  private:
    enum Result { NoLoginResult = 0, LoginSucceeded = 1, LoginFailed = 2 };

    bool TryToReach();
    void OnLoginResult(const Account& account);
    void OnLoginError(const OnlineError& error);
    void OnPlayerProfile(const Account& account);
    void OnDisplayNameUpdated(const Account& account);
    void OnOwnRatingEntry(const Ranking& entries);

    const LoginRequest& m_request;
    Result OnlineLoginResult = NoLoginResult;
    std::string OnlinePlayerId;
    bool m_named = false, m_rated = false;
};

// True when another try would tell nothing new.
bool Login::TryToReach() {
    const bool reachable = IsHostReachable();
    if (m_request.identity) {
        outcome.InternetUnconfirmed = !reachable;
        if (!reachable) LogInfo("Steam reports ONLINE while Internet access is not available!\n");
        return reachable;
    }
    LogInfo("Steam reports OFFLINE!\n");
    LogInfo("%s%s", GetAccountFolder().c_str(), reachable ? " is reachable!\n" : " is not reachable!\n");
    outcome.OfflineButReachable = reachable;
    return !reachable;
}

void Login::CheckReachability(std::stop_token stop) {
    constexpr int Tries = 3;
    for (int tries = 0; tries < Tries && !stop.stop_requested() && !TryToReach(); tries++) {
        LogInfo("Retrying...\n");
        Pause(m_request.retryPause, stop);
    }
}

bool Login::SignIn(const std::optional<Identity>& configured) {
    const std::string TicketHex = m_request.identity ? MakeSessionTicket(*m_request.identity) : "";
    const OnlineHandlers<Account> handlers{std::bind_front(&Login::OnLoginResult, this),
                                           std::bind_front(&Login::OnLoginError, this)};
    if (TicketHex.empty()) outcome.AccountMode = AccountWithoutTicket;
    if (!TicketHex.empty())
        RequestLogin(*m_request.identity, TicketHex, handlers);
    else if (configured)
        RequestLogin(*configured, std::nullopt, handlers);
    else
        OnLoginError({"InvalidParams", "There is neither an identity nor a configured account"});
    AwaitOnlineRequests();
    return outcome.loggedIn = OnlineLoginResult == LoginSucceeded;
}

void Login::OnLoginResult(const Account& account) {
    OnlineLoginResult = LoginSucceeded;
    OnlinePlayerId = account.id;
}

void Login::OnLoginError(const OnlineError& error) {
    OnlineLoginResult = LoginFailed;
    LogInfo("Error logging into PlayFab: %s\n", error.Describe().c_str());
    outcome.notice = outcome.InternetUnconfirmed ? AccountFolderUnusableNotice : LoginFailedNotice;
}

void Login::FetchAccountInfo() {
    if (!m_request.identity) return LogInfo("No Internet connection.\n");
    auto onResult = [](const Account& account) {
        auto linked = account.data.find(LinkedIdentityKey);
        if (linked == account.data.end()) return LogInfo("No Steam info in PlayFab account!\n");
        LogInfo("Steam account linked: %s (%s)\n", account.name.c_str(), linked->second.c_str());
    };
    auto onError = [this](const OnlineError& error) {
        LogInfo("(%s) Error fetching account info: %s\n", OnlinePlayerId.c_str(), error.Describe().c_str());
        outcome.notice = AccountUnreadableNotice;
    };
    RequestOwnAccount({onResult, onError});
    AwaitOnlineRequests();
}

// A configured account brings its name along; the identity's own follows the player's.
void Login::AgreeOnName() {
    RequestOwnAccount({std::bind_front(&Login::OnPlayerProfile, this)});
    AwaitOnlineRequests();
    if (m_named && (outcome.name == m_request.name || outcome.AccountMode == AccountWithoutTicket)) return;
    RequestDisplayName(m_request.name, {std::bind_front(&Login::OnDisplayNameUpdated, this)});
    AwaitOnlineRequests();
}

void Login::OnPlayerProfile(const Account& account) {
    m_named = !account.name.empty();
    if (m_named) outcome.name = account.name;
}

void Login::OnDisplayNameUpdated(const Account& account) { outcome.name = account.name; }

void Login::ReadStanding() {
    RequestLeaderboardAroundPlayer(RatingStatistic, 1, false, {std::bind_front(&Login::OnOwnRatingEntry, this)});
    AwaitOnlineRequests();
    if (!m_rated) PostStatistic(RatingStatistic, 0);
    outcome.gamesPlayed = ReadNumber(GetOnlineUserData(OnlinePlayerId, GamesPlayedKey).value_or(""));
    PostStatistic(GamesStatistic, outcome.gamesPlayed);
}

void Login::OnOwnRatingEntry(const Ranking& entries) {
    m_rated = !entries.empty() && entries[0].id == OnlinePlayerId;
    if (m_rated) outcome.rating = entries[0].value;
}

// Who has registered wants to hear of the others, and they of him. Nobody else's program uses the network this early.
void Login::CatchUpWithTournament() const {
    const int id = ReadTournamentId(outcome.title.tournament);
    if (id == -1) return;
    const std::optional<std::string> state = GetOnlineUserData(OnlinePlayerId, TournamentStateKey);
    if (state && ReadNumber(*state) != id) RemoveOnlineUserData(TournamentStateKey);  // of an earlier one
    auto isOwnEntry = [&](const RankedAccount& entry) { return entry.id == OnlinePlayerId && entry.value == id; };
    if (std::ranges::none_of(GetOnlineRanking(TournamentStatistic), isOwnEntry)) return;
    OfferAccountsToLan();
    GetOnlineRanking(TournamentStatistic, true);
}

}  // namespace

LoginOutcome LoginToOnlineService(const LoginRequest& request, std::stop_token stop) {
    const std::optional<Identity> configured = FindConfiguredAccount(request.email, request.password);
    Login login(request);
    login.outcome.title = ReadTitleData();
    login.CheckReachability(stop);
    if (stop.stop_requested() || !login.SignIn(configured)) return login.outcome;
    if (!request.identity) login.outcome.standIn = configured;
    login.AgreeOnName();
    login.FetchAccountInfo();
    login.ReadStanding();
    if (!stop.stop_requested()) login.CatchUpWithTournament();
    return login.outcome;
}

std::vector<std::string> SplitAtCommas(std::string_view text) {
    std::vector<std::string> pieces;
    for (auto piece : std::views::split(text, ','))
        if (!piece.empty()) pieces.emplace_back(piece.begin(), piece.end());
    return pieces;
}
