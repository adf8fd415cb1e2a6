#include "core/files/mods.h"
#include "core/files/settings.h"
#include "core_folders.h"
#include "online/leaderboard.h"
#include "online/online_login.h"
#include "online/online_service.h"
#include "online/player_rating.h"
#include "online/tournament.h"
#include "online/tournament_state.h"
#include "online/user_management.h"
#include "own_loopback.h"

namespace {

using testing::HasSubstr;
using testing::Not;

class SigningIn : public testing::Test {
  protected:
    SigningIn() {
        UseOwnLoopback();
        SetTitleData(R"("Tournament": "ID=3;players=2")");
    }
    ~SigningIn() override {
        ReleaseUserManagement();
        PlayerEmail = "";
        PendingMessageText.clear();
        ApprovedMods.clear();
    }

    void SetTitleData(const std::string& members) {
        TestFolders::Put(folders.Data() + "Online/TitleData.json", "{" + members + "}");
    }
    static void StartProgram() {
        ReleaseUserManagement();
        InitUserManagement();
        EXPECT_FALSE(IsOnlineLoggedIn()) << "until the main thread takes the outcome";
        EXPECT_TRUE(Eventually(FinishOnlineLogin));
    }
    // Of another player, at another computer.
    std::unique_ptr<AccountStore> MakeOther(const char* statistic, int value, const std::string& folder = "other") {
        auto other = std::make_unique<AccountStore>(folders.Data() + folder, Identity::Generate());
        other->ChangeOwnAccount([&](Account& account) { account.SetStatistic(statistic, value); });
        return other;
    }

    TestFolders folders;
};

TEST_F(SigningIn, OnlyWhoHasRegisteredForTheTournamentUsesTheNetworkAndHearsThatItBegins) {
    const auto other = MakeOther(TournamentStatistic, 3);
    other->OfferToLan();
    StartProgram();
    AwaitOnlineRequests();
    other->FetchFromLan();
    EXPECT_FALSE(other->Find(GetOnlinePlayerId())) << "nothing is offered";
    EXPECT_TRUE(GetOnlineRanking(TournamentStatistic).empty()) << "nothing is asked";

    RegisterForTournament(*CurrentTournament);
    EXPECT_TRUE(Eventually([] { return StartProgram(), !CurrentTournament->HasEmptySlot(); }));
    EXPECT_EQ(CurrentTournament->slots[FindLocalTournamentSlot(*CurrentTournament)].notifications, 1);
    EXPECT_TRUE(Eventually([&] { return other->FetchFromLan(), other->Find(GetOnlinePlayerId()).has_value(); }));

    SetTitleData(R"("Tournament": "ID=4;players=2")");
    StartProgram();
    EXPECT_FALSE(GetOnlineUserData(GetOnlinePlayerId(), TournamentStateKey)) << "it was of the last tournament";
}

TEST_F(SigningIn, TheLastRatingIsKeptAndTheLeaderboardShowsTheTopAndTheOwnNeighbours) {
    for (int value = 0; value < 60; value++) MakeOther(RatingStatistic, 1000 - 10 * value, "../user/Accounts");
    StartProgram();
    for (int games = 1; games <= 5; games++) SendPlayerRating(660 + games, games);
    StartProgram();
    EXPECT_EQ(GetPlayerRating(), 665);
    EXPECT_EQ(GetGamesPlayed(), 5);

    RefreshLeaderboard();
    std::thread(AwaitOnlineRequests).join();
    EXPECT_TRUE(IsLeaderboardPending()) << "answers go to the thread that asked";
    AwaitOnlineRequests();
    EXPECT_EQ(GetOwnLeaderboardRank(), 35);
    std::string rows;
    for (const LeaderboardEntry& entry : GetLeaderboard())
        if (entry.shown) rows += (entry.gapBefore ? "... " : "") + std::to_string(entry.rank) + " ";
    EXPECT_EQ(rows, "1 2 3 4 5 6 7 8 9 10 11 12 13 ... 29 30 31 32 33 34 35 36 37 38 39 40 41 ");
}

TEST_F(SigningIn, APasswordLeavesTheConfigurationAndItsAccountStandsInForALostIdentity) {
    TestFolders::Put(folders.User() + "identity.key", "cut");
    TestFolders::Put(folders.User() + "VARN.CFG", "PlayerEmail \"anna@home\"\nPlayerPassword \"open sesame\"\n");
    ReadConfigFile();
    InitUserManagement();
    EXPECT_TRUE(Eventually([&] { return folders.Log().find("Retrying...") != std::string::npos; }));
    EXPECT_FALSE(FinishOnlineLogin());
    ReleaseUserManagement();
    EXPECT_THAT(folders.Log(), Not(testing::ContainsRegex("Retrying.*Retrying.*Retrying"))) << "it was cancelled";
    for (const auto& file : std::filesystem::recursive_directory_iterator(folders.User()))
        EXPECT_THAT(file.is_regular_file() ? TestFolders::Text(file.path()) : "", Not(HasSubstr("sesame"))) << file;

    auto signIn = [](const char* email, const char* password) {
        LogOutOfOnlineService();
        const LoginOutcome outcome = LoginToOnlineService({std::nullopt, "Anna", email, password, {}});
        EXPECT_TRUE(outcome.OfflineButReachable);
        EXPECT_EQ(outcome.AccountMode, AccountWithoutTicket);
        return GetOnlinePlayerId();
    };
    const std::string id = signIn("Anna@home", "");
    EXPECT_NE(id, "");
    EXPECT_EQ(signIn("anna@home", "open sesame"), id);
    EXPECT_EQ(signIn("ben@home", ""), "");
}

TEST_F(SigningIn, WithoutAFolderForAccountsItFailsAfterThreeTriesButOthersCanBePlayedWith) {
    TestFolders::Put(GetAccountFolder(), "in the way");
    const LoginOutcome outcome = LoginToOnlineService({Identity::Generate(), "Anna", "", "", {}});
    EXPECT_FALSE(outcome.loggedIn);
    EXPECT_EQ(outcome.notice, AccountFolderUnusableNotice);
    EXPECT_THAT(folders.Log(), testing::ContainsRegex("(Retrying.*){3}Error logging into"));
    EXPECT_FALSE(outcome.title.acceptedVersions.empty());
    EXPECT_FALSE(PostStatistic(RatingStatistic, 1));
}

TEST_F(SigningIn, TheTitleDataApproveAndWithdrawModsAndTheirMessageRunsOut) {
    for (const std::string name : {"Flags", "Cheats"})
        TestFolders::Put(folders.User() + "MODS/" + name + "/info.txt", "MOD \"" + name + "\"");
    RescanMods();
    SetTitleData(R"("ApprovedMods": "Maps,Flags", "Global Message": "Hello",
                    "Global Message Expires": "Fri, 01 Jan 2100 00:00:00 GMT")");
    StartProgram();
    EXPECT_FALSE(ModsAllowAchievements());
    EXPECT_EQ(PendingMessageText, "Hello");

    SetTitleData(R"("ApprovedMods": "Maps,Flags", "DisabledMods": "Cheats", "Global Message": "Hello",
                    "Global Message Expires": "Fri, 02 Jan 1970 00:00:00 GMT")");
    StartProgram();
    EXPECT_TRUE(ModsAllowAchievements());
    EXPECT_EQ(PendingMessageText, "");
    FreeMods();
}

}  // namespace
