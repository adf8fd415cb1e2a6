#pragma once

#include <cstdint>

#include "net/messages/message_form.h"

// Pausing and the speed of the game. A pause begins at a tick that every process can still reach. With each change goes
// what is left of the player's budget of pauses.

struct PauseBegins {
    static constexpr GameMessageId Id = ID_PLAYER_PAUSED;
    int player = 0;
    bool limited = false;  // costs the budget
    int32_t budget = 0;

    void Form(MessageForm& form) {
        form.Speaker(player);
        form(limited, budget);
    }
    void Arrive();
    void Apply();
};

struct PauseEnds {
    static constexpr GameMessageId Id = ID_PLAYER_RESUMED;
    int player = 0;
    int32_t budget = 0;
    bool limited = false;

    void Form(MessageForm& form) {
        form.Speaker(player);
        form(budget, limited);
    }
    void Arrive();
    void Apply();
    void Answer(const MessageSender& sender);
};

struct GameSpeedWish {
    static constexpr GameMessageId Id = ID_PLAYER_GAME_SPEED;
    int player = 0;
    uint8_t speed = 0;
    int32_t budget = 0;

    void Form(MessageForm& form) {
        form.Speaker(player);
        form(speed, budget);
    }
    void Arrive();
    void Apply();
    void Answer(const MessageSender& sender);
};

// ---- Agreeing on its tick: asked for, named to all, confirmed by each ----

struct PauseWish {
    static constexpr GameMessageId Id = ID_PAUSE_REQUEST;
    static constexpr bool Timeless = true;
    int64_t tick = 0;
    int player = 0;
    bool limited = false;

    void Form(MessageForm& form) {
        form(tick);
        form.LongSpeaker(player);
        form(limited);
    }
    void Answer(const MessageSender& sender);
};

struct PauseTick {
    static constexpr GameMessageId Id = ID_PAUSE_REPLY;
    static constexpr bool Timeless = true;
    int64_t tick = 0;

    void Form(MessageForm& form) { form(tick); }
    void Receive(const MessageSender& sender);
};

struct PauseConfirmed {
    static constexpr GameMessageId Id = ID_PAUSE_CONFIRM;
    static constexpr bool Timeless = true;
    uint64_t peerId = 0;  // the sender counts, not whom the message names
    int64_t tick = 0;

    void Form(MessageForm& form) {
        form.Peer(peerId);
        form(tick);
    }
    void Answer(const MessageSender& sender);
};

void RequestPause(bool limited);  // limited: costs the player's budget
void RequestResume(bool limited);
void RequestGameSpeed(int speed);

// The change is made on behalf of the player; as a request it goes to whoever decides first.
void SendPlayerPaused(int player, int64_t tick, bool limited);
void SendPlayerResumed(int player, bool limited, bool request);
void SendPlayerGameSpeed(int player, int speed, bool request);

// Announces the pause that was asked for once every process has confirmed its tick. Also to call when one leaves.
void CompletePauseIfConfirmed();
void EndPauseWait();  // in each frame: no process holds the others up for longer than some seconds
