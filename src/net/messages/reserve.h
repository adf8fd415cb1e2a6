#pragma once

#include <cstdint>

#include "net/messages/message_form.h"

// Types that come into a player's reserve, or leave it with a count below 0. Or a unit that was withdrawn.
struct ReserveChange {
    static constexpr GameMessageId Id = ID_RESERVE_CHANGE;
    int player = 0;
    UnitType* unitType = nullptr;  // one of the two
    MissileType* missileType = nullptr;
    int32_t count = 0;
    Unit* unit = nullptr;

    void Form(MessageForm& form) {
        form.Player(player);
        if (form.IsUnitNext(unit)) return form(unit);
        form.Either(unitType, missileType);
        form(count);
    }
    void Apply();
    void Answer(const MessageSender& sender);
};

// One of the type leaves it.
struct ReserveTaken {
    static constexpr GameMessageId Id = ID_TAKE_RESERVE_UNIT;
    UnitType* unitType = nullptr;  // one of the two
    MissileType* missileType = nullptr;
    int player = 0;
    bool taken = false;  // by whoever has asked for it, and counts it as taken already

    void Form(MessageForm& form) {
        form.Either(unitType, missileType);
        form.Speaker(player);
        form(taken);
    }
    void Apply();
    void Answer(const MessageSender& sender);
};

void ChangeMissileReserve(int player, MissileType& type, int count);
void ChangeUnitReserve(int player, UnitType& type, int count);  // the current world has them already
// The caller takes it out of the current world's reserve. Gives the players who knew of it there. Others keep away from
// the place where it will stand, if it is given.
PlayerSet RequestTakeReserveUnit(int player, UnitType& type, const GlobePoint* place = nullptr);
