#pragma once

#include <cstdint>
#include <vector>

#include "core/memory/by_player.h"
#include "core/threads/relaxed.h"

class BitExchange;

// What the journal tells of. The number of an event is that of the UI text that names it; 100 further stands the format
// of its entries.
struct EventKind {
    // What can fill the placeholders. "Other" is its second unit.
    enum Word {
        Nothing,
        TechnologyName,
        CityName,
        Number,
        GroupedNumber,
        TypeName,
        TypeOrOtherName,
        UnitName,
        UnitOwner,
        OtherName,
        OtherType,
        OtherTypeAndOwner,
        OtherOwner,
        OtherOwnerIfKnown,
        PlayerName,
        PlayerNames,
        RegionName,
    };
    enum Manner {
        Quiet = 0,
        Pauses = 1,  // unless the player chooses otherwise
        Sounds = 2,  // also when it doesn't pause
        Alarm = Pauses | Sounds,
        Category = 4 | Pauses,
        Loss = 8,  // of the player's own
        Where = 16,
        ByWhom = 32,
        WithGuests = 64,
        Fallen = Loss | Where | ByWhom | WithGuests,
        WhoseDeed = 128,  // which of the player's own units did it
    };

    int32_t code = 0;
    int32_t sound = -1;
    int32_t manner = Quiet;
    Word first = Nothing, second = Nothing;
};

// And the players' choices.
struct EventCode : EventKind {
    static constexpr int First = 2100, Last = 2180;
    static constexpr int Silent = 2139;  // nobody hears of it

    EventCode(const EventKind& kind) : EventKind(kind) {}

    ByPlayer<Relaxed<bool>> pause{};
    ByPlayer<Relaxed<bool>> ignore{};
    int64_t lastSoundTime = 0;          // UI tick
    const EventCode* parent = nullptr;  // its category
};
extern ByPlayer<Relaxed<bool>> AutoPauseOff;  // nothing stops the game for that player

void BuildEventCodeTree();  // with the usual choices of what pauses the game; in a network game nothing does yet
void ClearEventCodes();
void ExchangePauseChoices(BitExchange& form);
std::vector<EventCode>& EventCodes();  // categories, each followed by its members; empty outside a game
EventCode* FindEventCode(int code);
