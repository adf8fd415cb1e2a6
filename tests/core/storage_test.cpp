/*
 * Checks the small containers under the game: pools, pooled strings, tables and sets by player,
 * and keyword lookup. Each test stands alone and looks mainly at the edges, such as reused memory,
 * indices that mean nobody, and empty or repeated words.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "core/memory/player_set.h"
#include "core/memory/pool.h"
#include "core/text/keyword_table.h"
#include "core/text/pooled_string.h"

TEST(ObjectPool, GivesFreshRecordsAndTakesThemBack) {
    struct Record {
        std::string text = "new";
        int number = 0;
    };
    ObjectPool<Record> pool(3);
    std::vector<Record*> records;
    // Ten records are more than the 3 given to the pool, so it has to grow, and the earlier
    // pointers must stay good meanwhile.
    for (int i = 0; i < 10; ++i) records.push_back(pool.Alloc("x", i));
    for (int i = 0; i < 10; ++i) EXPECT_EQ(records[i]->number, i);
    Record* last = records.back();
    pool.Free(last);
    Record* again = pool.Alloc();
    EXPECT_EQ(again, last);
    // The memory is the same, but the record is built anew: "x" must not shine through.
    EXPECT_EQ(again->text, "new");
    records.back() = again;
    for (Record* record : records) pool.Free(record);

    struct alignas(64) Wide {
        int value;
    };
    ObjectPool<Wide> wide(4);
    for (int i = 0; i < 9; ++i) EXPECT_EQ(reinterpret_cast<uintptr_t>(wide.Alloc(i)) % 64, 0u);
}

TEST(ObjectPool, GivesSortedItemsInTheOrderOfMemory) {
    RawPool pool(24, 8, 4);
    std::vector<void*> items;
    for (int i = 0; i < 10; i++) items.push_back(pool.Take());
    for (int i : {7, 1, 9, 4, 0}) pool.Return(items[i]);
    std::vector<void*> free = {items[0], items[1], items[4], items[7], items[9]}, taken;
    std::ranges::sort(free);
    pool.SortFreeItems();
    for (size_t i = 0; i < free.size(); i++) taken.push_back(pool.Take());
    EXPECT_EQ(taken, free);
    // With the five returned items used up, the next one must not be memory that somebody still
    // holds.
    EXPECT_FALSE(std::ranges::count(items, pool.Take()));
}

TEST(PooledString, OwnsItsText) {
    PooledString text("harbour");
    PooledString copy = text;
    // The source lies inside the text being replaced, so it must be copied before the old memory
    // goes.
    text = text.View().substr(4);  // a part of itself
    EXPECT_EQ(text, "our");
    EXPECT_EQ(copy, "harbour");
    copy = std::string();
    EXPECT_EQ(copy.Text(), nullptr);
    EXPECT_STREQ(copy.c_str(), "");
}

TEST(ByPlayer, NobodyHasABlankEntryThatKeepsNothing) {
    // The strings on both sides would show a write that runs over either end of the table.
    struct {
        std::string before = "before";
        ByPlayer<std::string> names;
        std::string after = "after";
    } record;
    for (int nobody : {-1, MaxPlayers}) {
        record.names[nobody] = "somebody";
        EXPECT_EQ(record.names[nobody], "");
    }
    EXPECT_EQ(record.before + record.after, "beforeafter");
}

TEST(PlayerSet, HoldsPlayersAndNeverNobody) {
    PlayerSet players = PlayerSet(0) | PlayerSet(9);
    for (int nobody : {-1, MaxPlayers}) {
        players.Add(nobody);
        EXPECT_FALSE(PlayerSet::FromBits(~0u).Has(nobody));
    }
    // Bits 0 and 9 give 1 + 512, which is 0x201; adding nobody changed nothing.
    EXPECT_EQ(players.bits, 0x201);
    EXPECT_THAT(std::vector<int>(players.begin(), players.end()), testing::ElementsAre(0, 9));
    EXPECT_EQ((PlayerSet::Everybody - players).Count(), MaxPlayers - 2);
    // A number from outside may have bits that stand for no player.
    for (int player : PlayerSet::FromBits(~0u) - PlayerSet::Everybody) FAIL() << player;
}

TEST(KeywordTable, FindsWithoutRegardToCase) {
    KeywordTable table{"Range", "[UNIT]", "Größe", "range", "Speed"};
    // The first of equal keywords wins, but the repeated one keeps its place, so Speed is still 4.
    EXPECT_EQ(table.Find("RANGE"), 0);
    EXPECT_EQ(table.Find("[unit]"), 1);
    EXPECT_EQ(table.Find("GRÖßE"), 2);
    EXPECT_EQ(table.Find("speed"), 4);
    EXPECT_EQ(table.Find("Speeds"), -1);
    EXPECT_EQ(table.Find(""), -1);
}
