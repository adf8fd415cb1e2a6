#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "core/memory/by_player.h"
#include "net/messages/message_form.h"

// ---- Keeping alive ----

// The host asks, with what is left of each person's budget of pauses.
struct Ping {
    static constexpr GameMessageId Id = ID_PING;
    static constexpr bool Timeless = true;
    SlimPlayerSet humans{};
    ByPlayer<int32_t> budgets{};

    void Form(MessageForm& form);
    void Receive(const MessageSender& sender);
};

// Having come is all that it says, unless it names the tick that its sender's world has reached.
struct Pong {
    static constexpr GameMessageId Id = ID_PONG;
    static constexpr bool Timeless = true;
    int64_t tick = -1;

    void Form(MessageForm& form);
    void Answer(const MessageSender& sender);
};

// ---- Chat ----

constexpr size_t LongestChatText = 511;

struct ChatLine {
    static constexpr GameMessageId Id = ID_CHAT;
    static constexpr bool Timeless = true;
    uint64_t senderId = 0;
    std::string text{};
    int32_t channel = 0;
    uint8_t target = 0;  // the side that a private line goes to

    void Form(MessageForm& form);
    void Receive(const MessageSender& sender);
    void Answer(const MessageSender& sender);
};

void SendChat(int channel, int target, std::string_view text);  // what the local player typed
void SendSystemChat(std::string_view text);                     // the host tells everybody

// ---- The end of the game ----

struct GameEnds {
    static constexpr GameMessageId Id = ID_SAVE_REPLAY;
    int32_t decided = 0;  // whether the scenario was; nobody asks
    int64_t tick = 0;     // at which it ends; not said

    void Form(MessageForm& form);
    void Arrive();
    void Apply();
};

// A client asks for it.
struct GameEndWish {
    static constexpr GameMessageId Id = ID_SAVE_REPLAY;
    int32_t decided = 0;

    void Form(MessageForm& form) { form(decided); }
    void Answer(const MessageSender& sender);
};

void SendKeepAlive();  // host: pings the peers, and removes those who have been silent for too long
void SendGameOver(bool decided);
void RequestGameEnd();
void EndNetworkGame();

// ---- The map ----

// Two places of a path graph are joined.
struct MapCellArea {
    static constexpr GameMessageId Id = ID_MAP_CELL_AREA;
    static constexpr bool Timeless = true;
    int32_t sourceX = 0, sourceY = 0, targetX = 0, targetY = 0;
    int32_t layer = 0;

    void Form(MessageForm& form) { form(sourceX, sourceY, targetX, targetY, layer); }
    void Receive(const MessageSender& sender);
};
