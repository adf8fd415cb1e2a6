#pragma once

#include <cstdint>
#include <optional>

#include "net/messages/kinds.h"
#include "net/network_session.h"

class BitExchange;

// Peers in messages, and what the messages of the session itself share: those that carry no time stamp.

// As the game information lists it. False for one that can't be.
bool ExchangePeer(BitExchange& form, NetPeer& peer);

// What a process says about itself when it joins, behind the message's number.
void WriteJoinRequest(BitStream& stream, NetPeer peer);
std::optional<NetPeer> ReadJoinRequest(BitStream& stream, const MessageSender& sender);
void DeclineRequest(const MessageSender& sender);

constexpr size_t LongestPeerText = 255;
constexpr int32_t HighestRating = 1'000'000;  // far beyond what play can reach, and safe to calculate with
bool IsSlotOrNone(int slot);

void SkipMessageId(BitStream& stream);
void IgnoreMessage(BitStream& stream, const MessageSender& sender);
// For messages whose first field is the number of the player in whose name they speak.
int LeadingSlot(BitStream& stream);
