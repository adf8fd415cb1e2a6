#pragma once

#include <cstdint>

#include "net/messages/message_form.h"

// Whom computer players attack, and where they land and defend. The first player is the one whose strategy it is.

struct AIDisabledWeapons {
    static constexpr GameMessageId Id = ID_AI_SET_DISABLED_WEAPONS;
    int player = 0;
    uint32_t categories = 0;
    int32_t index = 0;

    void Form(MessageForm& form) {
        form.Player(player);
        form(categories, index);
    }
    void Apply();
};

struct AIAttackers {
    static constexpr GameMessageId Id = ID_AI_SET_ATTACKERS;
    int player = 0;
    PlayerSet attackers{};

    void Form(MessageForm& form) {
        form.Player(player);
        form(attackers);
    }
    void Apply();
};

// Players to attack by all means, or a region to land in.
struct AIForcedAttack {
    static constexpr GameMessageId Id = ID_AI_SET_FORCE_SETTING;
    int player = 0;
    bool isRegion = false;
    int32_t value = 0;
    bool remove = false;  // the region

    void Form(MessageForm& form) {
        form.Player(player);
        form(isRegion, value, remove);
    }
    void Apply();
};

struct AILimitedAttack {
    static constexpr GameMessageId Id = ID_AI_SET_LIMITED_ATTACK;
    int player = 0;
    PlayerSet players{};

    void Form(MessageForm& form) {
        form.Player(player);
        form(players);
    }
    void Apply();
};

struct AIBlockedAttack {
    static constexpr GameMessageId Id = ID_AI_SET_BLOCKED_ATTACK;
    int player = 0;
    PlayerSet attacks{};
    PlayerSet invasions{};

    void Form(MessageForm& form) {
        form.Player(player);
        form(attacks, invasions);
    }
    void Apply();
};
