#pragma once

#include <cstdint>
#include <deque>
#include <map>
#include <string>

#include "core/ui_clock.h"
#include "net/packets.h"

// What other players' processes have sent and this one hasn't heard yet. The host hears each of them as far as its
// share goes; who sends far more than that has to leave.
class PacketInbox {
  public:
    void Take(uint64_t sender, std::string packet, size_t largestBody);  // and hears it, if it may
    void Hear();                                                         // what has waited since the last frame
    void Forget(uint64_t sender) { m_senders.erase(sender); }

  private:
    struct Unheard {
        std::deque<PacketReader> packets;
        size_t bytes = 0;
        int64_t emptyAt = UITick;  // for the last time
    };
    void HearFrom(uint64_t sender, Unheard& unheard);

    std::map<uint64_t, Unheard> m_senders;
};
