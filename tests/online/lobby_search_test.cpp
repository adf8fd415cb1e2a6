#include "online/lobby_search.h"

#include <gtest/gtest.h>

#include "own_loopback.h"
#include "platform/lan_discovery.h"

namespace {

size_t CountFound() {
    LobbySearch search;
    EXPECT_TRUE(Eventually([&] { return search.Poll(), !search.IsRunning(); }));
    return search.Found().size();
}

TEST(LobbySearch, LobbiesAnswerWhenTheyPassTheFilters) {
    UseOwnLoopback();
    LanLobby fresh(Identity::Generate()), open(Identity::Generate());
    fresh.SetData("STATUS", "1");
    open.SetData("STATUS", "2");
    open.SetData("Q_STAGE", "4");
    EXPECT_TRUE(Eventually([] { return CountFound() == 1; }));
    EXPECT_TRUE(Eventually([] { return SearchLanLobbies({{"Q_STAGE", 4, 4}}).size() == 1; }));
    EXPECT_TRUE(SearchLanLobbies({{"Q_STAGE", 3, 3}}).empty());
}

// One machine has too few ports for so many lobbies: a beacon repeats what they said, a tenth to each further question.
TEST(LobbySearch, MoreLobbiesThanOneSearchBringsAreFoundInStages) {
    UseOwnLoopback();
    constexpr size_t Count = 60, Tenth = Count / 10;
    std::vector<std::string> answers;
    while (answers.size() < Count) {
        std::list<LanLobby> lobbies;
        while (lobbies.size() < Count / 2) lobbies.emplace_back(Identity::Generate());
        for (const LanAnswer& answer : AskLan(LanService::Lobbies)) answers.push_back(answer.bytes);
    }
    std::vector<std::string> wishes;
    LanBeacon beacon(LanService::Lobbies, [&](std::string_view wish) {
        if (wishes.empty() || wishes.back() != wish) wishes.emplace_back(wish);
        const size_t stage = wishes.size() - 1, first = stage ? (stage - 1) * Tenth : 0;
        return std::vector(&answers[first], &answers[first] + (stage ? Tenth : Count));
    });
    EXPECT_EQ(CountFound(), Count);
}

}  // namespace
