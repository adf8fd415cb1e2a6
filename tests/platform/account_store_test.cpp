#include "platform/account_store.h"

#include "core_folders.h"
#include "own_loopback.h"

namespace {

bool Rate(AccountStore& store, const char* name, int rating) {
    return store.ChangeOwnAccount([&](Account& account) {
        account.name = name;
        account.SetStatistic("Rating", rating);
    });
}

TEST(Identity, LastsInItsFileAndIsNotMadeAnewOverADamagedOne) {
    TestFolders folders;
    std::string path = folders.User() + "key";
    EXPECT_EQ(Identity::Load(path)->Id(), Identity::Load(path)->Id());
    EXPECT_EQ(std::filesystem::status(path).permissions() & ~std::filesystem::perms::owner_all,
              std::filesystem::perms::none);
    TestFolders::Put(path, "cut");
    EXPECT_FALSE(Identity::Load(path));
}

TEST(AccountStore, AccountsTravelOverTheLanAndLastOverARestart) {
    UseOwnLoopback();
    TestFolders folders;
    Identity ben = Identity::Generate();
    AccountStore annas(folders.User() + "a", Identity::Generate());
    ASSERT_TRUE(Rate(annas, "Anna", 40));
    {
        AccountStore bens(folders.User() + "b", ben);
        Rate(bens, "Ben", 10);
        bens.FetchFromLan();
        EXPECT_EQ(bens.Rank("Rating").size(), 1u) << "nothing is offered unasked";
        annas.OfferToLan();
        EXPECT_TRUE(Eventually([&] {
            bens.FetchFromLan();
            return bens.Find(annas.OwnId()).has_value();
        }));
    }
    std::vector<RankedAccount> ranking = AccountStore(folders.User() + "b", ben).Rank("Rating");
    ASSERT_EQ(ranking.size(), 2u);
    EXPECT_EQ(ranking[0].name, "Anna");
    EXPECT_EQ(ranking[1].value, 10);
}

TEST(AccountStore, RefusesChangedCutAndOutdatedAccounts) {
    TestFolders folders;
    AccountStore annas(folders.User() + "a", Identity::Generate()), bens(folders.User() + "b", Identity::Generate());
    Rate(annas, "Anna", 40);
    const std::string old = annas.Export().at(0);
    Rate(annas, "Anna", 20);
    const std::string genuine = annas.Export().at(0);
    for (size_t i = 0; i < genuine.size(); i++) {
        std::string changed = genuine;
        changed[i] ^= 1;
        EXPECT_FALSE(bens.Import(changed)) << i;
        EXPECT_FALSE(bens.Import(genuine.substr(0, i))) << i;
    }
    EXPECT_TRUE(bens.Import(genuine));
    EXPECT_FALSE(bens.Import(old));
    EXPECT_EQ(bens.Rank("Rating").at(0).value, 20);
}

}  // namespace
