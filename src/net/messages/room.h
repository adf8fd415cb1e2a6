#pragma once

#include <cstdint>
#include <vector>

#include "net/messages/message_form.h"
#include "state/game_parameters.h"

// The game room: who plays whom, and with what. A client asks, the host changes it and tells all.

struct SeatWish {
    static constexpr GameMessageId Id = ID_ROOM_CHANGE_REQUEST;
    static constexpr bool Timeless = true;
    uint64_t peerId = 0;  // the sender moves, not whom the message names
    int32_t slot = -1;    // -1: to watch

    void Form(MessageForm& form) {
        form.Peer(peerId);
        form(slot);
    }
    void Answer(const MessageSender& sender);
};

struct SeatAssigned {
    static constexpr GameMessageId Id = ID_ASSIGN_PLAYER_SLOT;
    static constexpr bool Timeless = true;
    int32_t slot = -1;

    void Form(MessageForm& form) { form(slot); }
    void Receive(const MessageSender& sender);
};

struct PortraitWish {
    static constexpr GameMessageId Id = ID_ROOM_CHOOSE_PORTRAIT;
    static constexpr bool Timeless = true;
    int player = 0;
    int32_t portrait = 0;

    void Form(MessageForm& form) {
        form.LongSpeaker(player);
        form(portrait);
    }
    void Answer(const MessageSender& sender);
};

struct ColourWish {
    static constexpr GameMessageId Id = ID_ROOM_CHOOSE_MAP_SIDE;
    static constexpr bool Timeless = true;
    int player = 0;
    int32_t side = 0;  // whose colour it is

    void Form(MessageForm& form) {
        form.LongSpeaker(player);
        form(side);
    }
    void Answer(const MessageSender& sender);
};

// What the player has distributed for his side.
struct SideSetup {
    static constexpr GameMessageId Id = ID_ROOM_SIDE_SETUP;
    static constexpr bool Timeless = true;
    int player = 0;
    DistributionLists lists{};

    void Form(MessageForm& form);
    void Answer(const MessageSender& sender);
};

// What the host makes of it: of one side, or of all.
struct SideSetups {
    static constexpr GameMessageId Id = ID_PLAYER_DISTRIBUTION;
    static constexpr bool Timeless = true;
    static constexpr int32_t AllSides = -1;
    int32_t side = AllSides;
    std::vector<DistributionLists> lists{};

    void Form(MessageForm& form);
    void Receive(const MessageSender& sender);
};

struct ReadyForGame {
    static constexpr GameMessageId Id = ID_PLAYER_READY;
    static constexpr bool Timeless = true;
    int player = 0;
    bool ready = false;

    void Form(MessageForm& form) {
        form.LongSpeaker(player);
        form(ready);
    }
    void Answer(const MessageSender& sender);
};

// The first one has the worlds built, the second begins.
struct GameStarts {
    static constexpr GameMessageId Id = ID_START_GAME;
    static constexpr bool Timeless = true;

    void Form(MessageForm&) {}
    void Receive(const MessageSender& sender);
};

// The process has built its world.
struct PeerStarted {
    static constexpr GameMessageId Id = ID_CLIENT_STARTED;
    static constexpr bool Timeless = true;
    uint64_t peerId = 0;

    void Form(MessageForm& form) { form.Peer(peerId); }
    void Receive(const MessageSender& sender);
    void Answer(const MessageSender& sender);
};
