#pragma once

#include <cstdint>

#include "net/messages/message_form.h"
#include "net/network_session.h"

class BitExchange;

// Peers in messages, and what the messages of the session itself share: those that carry no time stamp.

// As the game information lists it. False for one that can't be.
bool ExchangePeer(BitExchange& form, NetPeer& peer);

// What a process says about itself when it joins.
struct Introduction {
    static constexpr bool Timeless = true;
    NetPeer peer{};

    void Form(MessageForm& form);
    void Identify(const MessageSender& sender);  // who he is, whatever he names
};

struct JoinWish : Introduction {
    static constexpr GameMessageId Id = ID_GAME_INFO_REQUEST;

    void Answer(const MessageSender& sender);
};

struct RejoinWish : Introduction {
    static constexpr GameMessageId Id = ID_RECONNECT_REQUEST;

    void Answer(const MessageSender& sender);
};

void DeclineRequest(const MessageSender& sender);

constexpr size_t LongestPeerText = 255;
constexpr int32_t HighestRating = 1'000'000;  // far beyond what play can reach, and safe to calculate with
bool IsSlotOrNone(int slot);
