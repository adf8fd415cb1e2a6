#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "net/messages/message_form.h"
#include "state/units/route.h"

// Bringing a process back in step with the others.

struct UnitSyncWish {
    static constexpr GameMessageId Id = ID_FULL_SYNC_REQUEST;
    static constexpr bool Timeless = true;
    uint64_t peerId = 0;  // whoever asks gets the answer, whatever id he names

    void Form(MessageForm& form) { form.Peer(peerId); }
    void Answer(const MessageSender& sender);
};

// Where a unit is and how it moves.
struct UnitStateRecord {
    uint32_t UID = 0;
    Vec3 heading{0, 0, 1};
    Vec3 targetHeading{0, 0, 1};
    float tilt = 0;
    bool isSatellite = false;
    float satelliteProgress = 0;
    Vec3 satelliteVector{0, 0, 1};
    Route route;  // without steps: a place to stand
    bool usedRange = false;
    float rangeLeft = -1;  // below 0: all
};

// All units that can move. Who says it names none: the current world tells them.
struct UnitSync {
    static constexpr GameMessageId Id = ID_FULL_SYNC;
    int64_t tick = 0;
    std::vector<UnitStateRecord> units{};

    void Form(MessageForm& form);
    void Arrive();
    void Apply();
};

void RequestFullSync();
void SendUnitSyncToPeer(uint64_t peerId);

// ---- Coming into a running game: the host accepts, and on request sends the whole world ----

struct RejoinAccepts {
    static constexpr GameMessageId Id = ID_RECONNECT_ACCEPTED;
    static constexpr bool Timeless = true;
    std::string idText{};  // under which he was known
    uint64_t peerId = 0;
    std::string name{};  // of one who is new, else none

    void Form(MessageForm& form);
    void Receive(const MessageSender& sender);
};

struct RejoinDeclines {
    static constexpr GameMessageId Id = ID_RECONNECT_REQUEST_DECLINED;
    static constexpr bool Timeless = true;

    void Form(MessageForm&) {}
    void Receive(const MessageSender& sender);
};

struct WorldWish {
    static constexpr GameMessageId Id = ID_RECONNECT_FULL_SYNC;
    static constexpr bool Timeless = true;

    void Form(MessageForm&) {}
    void Answer(const MessageSender& sender);
};

// The host tells itself: once its reference world has caught up with the head world, a newcomer gets it.
struct NewcomerWaits {
    static constexpr GameMessageId Id = ID_RECONNECT_FULL_SYNC;
    uint64_t peerId = 0;

    void Form(MessageForm& form);
    void Apply();
};

void RequestWorldFromHost();  // a client that has been accepted
