#pragma once

#include "net/message_queue.h"
#include "players/offers.h"
#include "players/relation_changes.h"
#include "players/votes.h"
#include "small_map.h"
#include "state/player_world_state.h"
#include "state/relations.h"
#include "state/world_state.h"

// Both worlds of a process that decides its game, with players 0 to 4 at peace. All are computer players without a
// strategy unless a test says otherwise.
class Diplomacy : public testing::Test {
  protected:
    static constexpr int Players = 5;

    Diplomacy() {
        PlayerCount = Players;
        for (int i = 0; i < Players; i++) {
            PlayerTable[i].SlotIndex = i;
            PlayerTable[i].Id = PlayerTable[i].LocalizedName = std::string(1, static_cast<char>('A' + i));
            PlayerTable[i].AI = true;
            PlayerTable[i].AIStrategy.reset();
        }
        head.isHead = true;
        head.tick = map.world.tick = 1000;
        headWorld = &head;
        referenceWorld = &map.world;
    }
    ~Diplomacy() override {
        ClearOffers();
        ClearVotes();
        ClearMessageQueue();
        headWorld = referenceWorld = nullptr;
        LocalPlayer = -1;
    }

    // The reference world catches up with what the head world decided.
    void Follow() {
        map.world.tick = head.tick;
        ApplyDueMessages();
    }
    void Relate(int player, int other, int relation) {
        for (WorldState* world : {&head, &map.world}) {
            WorldScope scope(world);
            SetRelation(player, other, relation, 0, false);
        }
    }
    // The relations among the first players, a row each, as both worlds have them.
    std::string Relations(int count = Players) {
        auto of = [&](const WorldState& world) {
            std::string rows;
            for (int i = 0; i < count; i++) {
                if (i) rows += ' ';
                for (int j = 0; j < count; j++)
                    rows += i == j ? '-' : static_cast<char>('0' + world.players[i].Relations[j]);
            }
            return rows;
        };
        EXPECT_EQ(of(head), of(map.world));
        return of(map.world);
    }

    SmallMap map;
    WorldState head;
};
