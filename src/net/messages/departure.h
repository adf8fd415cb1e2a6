#pragma once

#include <cstdint>

#include "net/messages/message_form.h"

// Who leaves the game or gives up a side. A client speaks only about itself, whomever it names.

struct PeerLeaves {
    static constexpr GameMessageId Id = ID_CLIENT_DISCONNECTED;
    static constexpr bool Timeless = true;
    uint64_t peerId = 0;
    bool isHost = false;

    void Form(MessageForm& form) {
        form.Peer(peerId);
        form(isHost);
    }
    void Receive(const MessageSender& sender);
    void Answer(const MessageSender& sender);
};

struct PeerLags {
    static constexpr GameMessageId Id = ID_PEER_LAGGING;
    static constexpr bool Timeless = true;
    uint64_t peerId = 0;
    bool lags = false;

    void Form(MessageForm& form) {
        form.Peer(peerId);
        form(lags);
    }
    void Receive(const MessageSender& sender);
};

// The process gives up its side and watches.
struct SideGivenUp {
    static constexpr GameMessageId Id = ID_LEAVE_SLOT;
    static constexpr bool Timeless = true;
    uint64_t peerId = 0;

    void Form(MessageForm& form) { form.Peer(peerId); }
    void Receive(const MessageSender& sender);
    void Answer(const MessageSender& sender);
};

struct SideSurrenders {
    static constexpr GameMessageId Id = ID_PLAYER_SURRENDER;
    static constexpr bool Timeless = true;
    int player = 0;

    void Form(MessageForm& form) { form.LongSpeaker(player); }
    void Receive(const MessageSender& sender);
    void Answer(const MessageSender& sender);
};

// The worlds share who takes part, so it changes while they stand at one tick. The messages about it carry none: the
// host holds the head world before it sends one, and clients go by the tick of that heartbeat. Each process tells
// itself.
enum class SideChange : uint8_t { Surrenders, Leaves, Returns };
struct SideChanges {
    static constexpr GameMessageId Id = ID_SIDE_CHANGE;
    int player = 0;
    SideChange change = SideChange::Surrenders;

    void Form(MessageForm& form) {
        form.Player(player);
        form.As<uint8_t>(change);
    }
    void Apply();
    void Receive(const MessageSender&) {}  // nobody else says it
};

// Nobody says these two any more.
struct ReportedMaximum {
    static constexpr GameMessageId Id = ID_REPORT_MAXIMUM;
    static constexpr bool Timeless = true;
    float value = 0;

    void Form(MessageForm& form) { form(value); }
    void Answer(const MessageSender& sender);
};
struct SessionWord {
    static constexpr GameMessageId Id = ID_SET_SESSION_WORD;
    static constexpr bool Timeless = true;
    int64_t word = 0;

    void Form(MessageForm& form) { form(word); }
    void Receive(const MessageSender& sender);
};

struct RetiredUnitsGo {
    static constexpr GameMessageId Id = ID_DESTROY_RETIRED_UNITS;
    static constexpr bool Timeless = true;

    void Form(MessageForm&) {}
    void Receive(const MessageSender& sender);
};

void SendClientDisconnected();           // this process leaves
void RequestLeaveSlot(uint64_t peerId);  // the process gives up its side and watches
void BroadcastPlayerSurrender(int player);
void QueueSideChange(int player, SideChange change);
bool IsGivingUp(int player);  // or has; asked where the game is decided
