#pragma once

#include <cstdint>

#include "net/messages/message_form.h"

// How far every process may go, and what to forget when the head world starts anew.

struct Heartbeat {
    static constexpr GameMessageId Id = ID_TICK_HEARTBEAT;
    static constexpr bool Timeless = true;
    int64_t tick = 0;
    int32_t checksum = -1;  // of unit positions at the tick, -1 for none
    float speedMultiplier = 1;

    void Form(MessageForm& form) { form(tick, checksum, speedMultiplier); }
    void Receive(const MessageSender& sender);
};

struct Rollback {
    static constexpr GameMessageId Id = ID_ROLLBACK;
    static constexpr bool Timeless = true;
    TickKey key = 0;  // of the last message that stays

    void Form(MessageForm& form) { form(key); }
    void Receive(const MessageSender& sender);
};

struct EndCountdown {
    static constexpr GameMessageId Id = ID_START_END_COUNTDOWN;

    void Form(MessageForm&) {}
    void Apply();
};

void SendTickHeartbeat(int64_t tick, float speedMultiplier, int32_t checksum);
void SendStartEndCountdown();
