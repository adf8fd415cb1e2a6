#include <map>

#include "../rule_data.h"
#include "core/files/crc32.h"
#include "core/memory/bit_stream.h"
#include "core/text/parser.h"
#include "core/threads/world_slot.h"
#include "players/economy/economy.h"
#include "players/economy/production.h"
#include "rules/construction_items.h"
#include "rules/missiles/missile_type.h"
#include "rules/technologies/registry.h"
#include "session/files/player_block.h"
#include "session/files/player_stream.h"
#include "state/construction_queue.h"
#include "state/map/map_settings.h"
#include "state/player.h"
#include "state/scores.h"
#include "state/units/dummy_units.h"
#include "state/units/unit.h"
#include "state/units/unit_ids.h"
#include "state/world_state.h"

class PlayerState : public testing::Test {
  protected:
    PlayerState() {
        EXPECT_EQ(data.Load(), "");
        SetThreadWorldState(&world);
        PlayerCount = 3;
        for (int i = 0; i < PlayerCount; i++) PlayerTable[i].SlotIndex = i;
    }
    ~PlayerState() override {
        for (Player& player : PlayerTable) ResetPlayer(player);
        PlayerCount = 0;
        SetThreadWorldState(nullptr);
    }

    RuleData data;
    WorldState world;
};

TEST_F(PlayerState, ASnapshotKeepsIt) {
    Player& player = PlayerTable[1];
    PlayerWorldState& state = world.players[1];
    world.tick = 500;
    UnitType* tank = UnitTypes()[0];
    MissileType* missile = MissileTypes()[0];
    Technology* technology = FindTechnologyByName("Type_Land", true);
    player.SecondName = "Ann";
    player.AI = false;
    player.NoSurrender = Player::SurrendersByOrder;
    player.Stats.kills = int64_t(1) << 40;
    player.Stats.achievementFlags[2] = true;
    player.b_c[9] = 3;
    player.History[4] = {{10, 20}, {30, 40}};
    state.APValue = {0.5f, 0.3f, 0.2f};
    AppendConstructionItem(1, InitUnitConstructionItem(tank, 1, false));
    state.AvailableUnits = {{tank, 70000, 5}};
    state.AvailableMissiles = {MissileLoadEntry(missile, 8)};
    state.MTSwitchOverride = {{tank, missile}};
    state.SpyUnit[2] = {{tank, 4, 1}};
    state.SpyTech[0] = {{technology, 1}};
    state.LastKnownResearch[2] = technology;
    state.Relations = {RelationPartnership, RelationPeace, RelationWar};
    state.PartnershipFrom = {101, 77, -300};
    state.CeaseFire[0] = 900;
    state.Reparations = {{2, 0.1f, 700}};
    state.SpecificTechToSpy = technology;

    BitStream stream;
    WritePlayerStream(player, stream);
    EXPECT_EQ(state.AvailableUnits[0].count, 70000);  // writing changes nothing
    WorldState copy;
    copy.tick = 500;
    PlayerWorldState& read = copy.players[1];
    ResetPlayer(player);
    player.SlotIndex = 1;
    {
        WorldScope scope(&copy);
        ReadPlayerStream(player, stream);
    }
    EXPECT_TRUE(!stream.Exhausted() && stream.BitsLeft() < 8);
    EXPECT_TRUE(player.SecondName == "Ann" && !player.AI && player.NoSurrender == Player::SurrendersByOrder);
    EXPECT_TRUE(player.Stats.kills == int64_t(1) << 40 && player.Stats.achievementFlags[2] && player.b_c[9] == 3);
    EXPECT_TRUE(player.History[4].size() == 2 && player.History[4][1].value == 40);
    EXPECT_NEAR(read.APValue[2], 0.2f, 1e-6f);
    ASSERT_TRUE(read.Construction.size() == 1 && read.AvailableUnits.size() == 1 && read.SpyUnit[2].size() == 1);
    EXPECT_TRUE(read.Construction.front().unitType == tank && read.AvailableUnits[0].tick == 5);
    EXPECT_TRUE(read.AvailableMissiles[0].Count == 8 && read.MTSwitchOverride == state.MTSwitchOverride);
    EXPECT_TRUE(read.SpyTech[0][0].technology == technology && read.LastKnownResearch[2] == technology);
    EXPECT_TRUE(read.Relations[0] == RelationPartnership && read.Relations[2] == RelationWar &&
                read.PartnershipFrom[0] == 101 && read.PartnershipFrom[2] == -300);
    EXPECT_TRUE(read.PartnershipFrom[1] == PlayerWorldState::NoPartnership && read.CeaseFire[0] == 900);
    EXPECT_TRUE(read.Reparations[0].creditor == 2 && read.SpecificTechToSpy == technology);

    for (size_t bytes : {5, 60, 150}) {  // cut short
        BitStream part(stream.Data(), bytes);
        WorldScope scope(&copy);
        ReadPlayerStream(player, part);
        EXPECT_TRUE(part.Exhausted());
    }
}

TEST_F(PlayerState, TheChecksumOfAMapTellsScriptsAndReservesApart) {
    auto sumOf = [](const std::string& keys) {
        Parser reader = Parser::FromText("\"RED\" " + keys, "map.txt");
        Player temporary;
        BitStream stream;
        EXPECT_TRUE(ChecksumPlayerBlock(temporary, reader, stream, 0)) << keys;
        return ComputeCrc32(stream.Data(), stream.ByteCount());
    };
    std::map<uint32_t, std::string> sums;
    for (const char* keys :
         {"", "DisassembledUnits du 5", "DisassembledUnits du 6", "Events DEFINE int a = 1 END",
          "Events DEFINE int a = 2 END", R"(Events FromFile "Scenario/NarrowSea/tripoli_gallia.txt")"})
        EXPECT_TRUE(sums.emplace(sumOf(keys), keys).second) << keys;
    for (const auto& [sum, keys] : sums) EXPECT_EQ(sumOf(keys), sum) << "whatever was read before: " << keys;
}

TEST_F(PlayerState, UnitsInReserveBelongToItAlone) {
    const std::string uid = std::to_string(MakeUnitUID(UnitTypes()[0]->Id));
    Parser reader = Parser::FromText("\"RED\" DisassembledUnits du " + uid + " du " + uid, "save.txt");
    ReadPlayerBlock(PlayerTable[1], reader, nullptr, ScoringDefault, true, 0);
    ASSERT_EQ(world.players[1].DisassembledUnits.size(), 1u);
    EXPECT_EQ(world.players[1].DisassembledUnits[0]->Owner, 1);
    EXPECT_TRUE(DummyUnits.reference.empty());
}

TEST_F(PlayerState, SharesAreWorkedOutFromWeights) {
    struct {
        std::array<float, 3> weights;
        bool snap;
        std::array<float, 3> shares;
    } cases[] = {{{1, 1, 1}, true, {1 / 3.0f, 1 / 3.0f, 1 / 3.0f}},
                 {{1, 0, 0}, true, {2 / 3.0f, 1 / 3.0f, 0}},
                 {{0, 0, 0}, false, {0, 0, 0}},
                 {{0.6f, 0.3f, 0.1f}, false, {0.5714f, 0.3333f, 0.0952f}}};
    for (const auto& entry : cases) {
        SetAPDistribution(0, entry.weights[0], entry.weights[1], entry.weights[2], entry.snap);
        for (int i = 0; i < 3; i++) EXPECT_NEAR(world.players[0].APValue[i], entry.shares[i], 1e-3f) << i;
    }
}

TEST_F(PlayerState, TheQueueMovesItsItems) {
    UnitType *tank = UnitTypes()[0], *other = UnitTypes()[1];
    ConstructionQueue& queue = world.players[0].Construction;
    for (UnitType* type : {tank, other, tank, tank})
        AppendConstructionItem(0, InitUnitConstructionItem(type, 0, false));
    std::vector<int> ids;
    for (const ConstructionItem& item : queue) ids.push_back(item.id);
    auto order = [&] {
        std::string text;
        for (const ConstructionItem& item : queue)
            text += static_cast<char>('0' + (std::ranges::find(ids, item.id) - ids.begin()));
        return text;
    };
    // What follows a removed item could join it.
    ConstructionItem* follower = MoveConstructionItemToFront(0, ids[2]);
    EXPECT_TRUE(follower && follower->id == ids[3]);
    EXPECT_EQ(order(), "2013");
    queue.front().remainingCost /= 2;
    MoveConstructionItemToFront(0, ids[3]);  // behind the one that is nearly done
    EXPECT_EQ(order(), "2301");
    EXPECT_FALSE(RemoveConstructionItem(0, ids[0]));
    EXPECT_EQ(order(), "231");
    EXPECT_FALSE(RemoveConstructionItem(0, 12345));
}

TEST_F(PlayerState, HistoriesNoteChanges) {
    PlayerTable[0].Score = 5;
    UpdateStatHistories();
    UpdateStatHistories();
    world.tick = 60;
    AddScoreExtra(0, 2);
    UpdateStatHistories();
    const std::vector<HistoryPoint>& score = PlayerTable[0].History[1];
    ASSERT_EQ(score.size(), 2u);
    EXPECT_TRUE(score[1].tick == 60 && score[1].value == 7 && PlayerTable[0].History[3].size() == 1);

    // A second time he is gone for good.
    for (const auto& [tick, active] : {std::pair(70, false), {80, true}, {90, false}, {100, false}}) {
        world.tick = tick;
        PlayerTable[0].Active = active;
        UpdateStatHistories();
    }
    EXPECT_TRUE(score.size() == 3 && score[2].tick == 90 && score[2].value == 7) << "his curve ends there";
}
