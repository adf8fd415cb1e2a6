#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <thread>
#include <vector>

#include "platform/lan_socket.h"

// Programs on a local network find each other by asking everybody. Each beacon takes one port of a small range, so that
// several can run on one machine.

enum class LanService : char { Lobbies = 'L', Accounts = 'A' };

// Answers the questions for a service, on a thread of its own, as long as it lives.
class LanBeacon {
  public:
    using Answers = std::function<std::vector<std::string>(std::string_view wish)>;  // a datagram each
    LanBeacon(LanService service, Answers answers);
    ~LanBeacon();
    bool IsListening() const { return bool(m_socket); }

  private:
    Socket m_socket;
    Waker m_stop;
    std::thread m_thread;
};

struct LanAnswer {
    LanAddress from;
    std::string bytes;
};
// Takes half a second. Every answer comes once. The wish goes to the beacons as it is.
std::vector<LanAnswer> AskLan(LanService service, std::string_view wish = {});
