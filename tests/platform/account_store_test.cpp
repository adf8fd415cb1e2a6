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

TEST(AccountStore, MadeUpAccountsDisplaceNobodyWhomThePlayerHasMet) {
    TestFolders folders;
    AccountStore bens(folders.User() + "b", Identity::Generate());
    Rate(bens, "Ben", 10);
    auto meet = [&](const char* name) {
        AccountStore other(folders.User() + name, Identity::Generate());
        Rate(other, name, 1);
        return other.Export().at(0);
    };
    ASSERT_TRUE(bens.Import(meet("Anna")));
    bens.Treasure({bens.Rank("Rating").at(1).id});
    const std::string folder = folders.User() + "x";
    for (int i = 0; i < 1100; i++) {
        std::filesystem::remove_all(folder);
        AccountStore madeUp(folder, Identity::Generate());
        Rate(madeUp, "x", 0);
        ASSERT_TRUE(bens.Import(madeUp.Export().at(0))) << "one who is new is always taken in";
    }
    const std::vector<RankedAccount> known = bens.Rank("Rating");
    EXPECT_EQ(known.size(), 1024u);
    EXPECT_EQ(known.at(0).name, "Ben");
    EXPECT_EQ(known.at(1).name, "Anna");
}

TEST(AccountStore, TellsOnlyWhatIsNewerThanTheOtherKnows) {
    TestFolders folders;
    AccountStore annas(folders.User() + "a", Identity::Generate()), bens(folders.User() + "b", Identity::Generate());
    Rate(annas, "Anna", 40);
    ASSERT_TRUE(bens.Import(annas.Export(bens.ListVersions()).at(0)));
    EXPECT_TRUE(annas.Export(bens.ListVersions()).empty());
    Rate(annas, "Anna", 50);
    EXPECT_EQ(annas.Export(bens.ListVersions()).size(), 1u);
}

TEST(AccountStore, KnowsTheAccountsThatPlayersHaveInTheirFolders) {
    std::string account =
        "0020F4CD0C5D50920E38C547618AA65CC6BD5AF5D9ECAC0DBF2F8EE437ED0AA3322500407A86BD24DD9AA6BF6169C196CB94A814DDF748"
        "5A140F2802FBC3AE48737A7492659464886EFA797669E163D2451D0A82E4678A4977D2D6D48068BCAC42DA950600160000000000000007"
        "0004416E6E610000000000000000";
    HexDecodeInPlace(account);
    TestFolders folders;
    AccountStore store(folders.User(), Identity::Generate());
    ASSERT_TRUE(store.Import(account));
    EXPECT_EQ(store.Find("F4CD0C5D50920E38C547618A")->name, "Anna");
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
