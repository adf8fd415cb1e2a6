#pragma once
#include <cstdint>
#include <string>

#include "net/message_delivery.h"

class BitStream;

// How messages reach other players' processes. They arrive whole and in order, or the peer is gone.
class NetworkLayerLib {
  public:
    virtual ~NetworkLayerLib() = default;

    virtual void SendToAll(const BitStream& message) = 0;  // every connected peer; may wait for the end of a batch
    virtual void SendToPeer(const BitStream& message, uint64_t peerId) = 0;
    virtual void ReceiveMessages() = 0;  // hands what has come to DispatchMessage; main thread
    virtual void ClosePeer(uint64_t) {}
    virtual void Disconnect() {}
    virtual int64_t GetServerTime() = 0;  // seconds, the same for all
    // How many seconds what has been sent to the process has been waiting here, as its line takes no more.
    virtual float GetBacklog(uint64_t) { return 0; }
    // What was sent to the process is still on its way, and its line is alive: its silence means nothing.
    virtual bool IsStillReceiving(uint64_t) { return false; }
    // The account that this process has proved to be; empty for one that was never here.
    virtual std::string GetAccount(uint64_t) { return {}; }

    // What the calling thread sends between the two goes out together.
    virtual void BeginBatch() {}
    virtual void EndBatch() {}

    uint64_t ownPeerId = 0;
    uint64_t ownerPeerId = 0;  // of the host
};
