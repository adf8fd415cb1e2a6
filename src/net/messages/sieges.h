#pragma once

#include <cstdint>

#include "net/messages/message_form.h"

struct Unit;

// What the other worlds are told of sieges: where one has begun or ended, and when a city is taken.

struct BesiegedSince {
    static constexpr GameMessageId Id = ID_UNIT_CHANGE_OCCUPIED_SINCE;
    Unit* unit = nullptr;
    int64_t tick = -1;

    void Form(MessageForm& form) {
        form(unit);
        form.Tick(tick);
    }
    void Apply();
};

// Further changes, by kind.
struct FurtherChange {
    static constexpr GameMessageId Id = ID_MISC_UPDATE;
    enum : int32_t { CityTaken = 1, ForceWithdraw = 2, ForcedDefenceRegion = 3 };
    int32_t kind = 0;
    Unit* unit = nullptr;  // of the city
    int player = 0;
    int other = 0;  // whose land the player leaves
    int32_t region = 0;
    bool remove = false;

    void Form(MessageForm& form);
    void Apply();
    void Answer(const MessageSender& sender);
};

void RequestForceWithdraw(int player, int other);
