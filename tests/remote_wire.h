#pragma once

#include <string>
#include <vector>

#include "core/memory/bit_stream.h"
#include "net/message_delivery.h"
#include "net/message_queue.h"
#include "net/network_layer.h"
#include "net/network_session.h"
#include "net/packet_inbox.h"
#include "net/sender_account.h"
#include "session/journal/log.h"
#include "state/player.h"

constexpr uint64_t WireHost = 0x0110000100000001, WirePeer = 0x0110000100000002;

// Keeps what is sent; what another process sends is handed in by the test.
struct RemoteWire : NetworkLayerLib {
    std::vector<std::string> sent;
    size_t sentBytes = 0;
    std::string account;  // that the other one has proved
    std::vector<uint64_t> closed;
    PacketInbox inbox;

    void SendToAll(const BitStream& message) override {
        sentBytes += message.ByteCount();
        sent.emplace_back(reinterpret_cast<const char*>(message.Data()), message.ByteCount());
    }
    void SendToPeer(const BitStream& message, uint64_t) override { SendToAll(message); }
    void ReceiveMessages() override { inbox.Hear(); }
    int64_t GetServerTime() override { return 0; }
    std::string GetAccount(uint64_t) override { return account; }
    void ClosePeer(uint64_t peerId) override { closed.push_back(peerId); }
};

// The running game becomes that of two people, of whom this process is the host, or with `asPeer` the other one.
inline RemoteWire& ConnectWire(int hostSlot, int peerSlot, bool asPeer = false) {
    Session.connectedPeers.clear();
    ForgetAccounts();
    for (uint64_t id : {WireHost, WirePeer}) {
        NetPeer peer;
        peer.peerId = id;
        peer.started = true;
        peer.slot = id == WireHost ? hostSlot : peerSlot;
        PlayerTable[peer.slot].AI = false;
        Session.connectedPeers.push_back(peer);
    }
    auto wire = std::make_unique<RemoteWire>();
    RemoteWire& made = *wire;
    made.ownPeerId = asPeer ? WirePeer : WireHost;
    Session.layer = std::move(wire);
    Session.hostPeerId = WireHost;
    Session.isHost = !asPeer;
    AutoPauseOff.fill(true);  // as such a game begins
    return made;
}

inline void Receive(std::string_view bytes, uint64_t sender) {
    DispatchMessage(reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size(), sender);
}
inline void Receive(const BitStream& message, uint64_t sender) {
    DispatchMessage(message.Data(), message.ByteCount(), sender);
}
