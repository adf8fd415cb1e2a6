#pragma once

#include <chrono>
#include <string>
#include <thread>
#include <unistd.h>

#include "platform/lan_socket.h"

// Keeps this process, and those forked from it, off the network and apart from tests that run beside it.
inline std::string UseOwnLoopback() {
    static const std::string address = [pid = getpid()] {
        return "127." + std::to_string(100 + (pid >> 16 & 63)) + "." + std::to_string(pid >> 8 & 255) + "." +
               std::to_string(pid & 255);
    }();
    ConfineLanToLoopback(address.c_str());
    return address;
}

// False when the condition doesn't come true, however slow the machine is.
template <class Condition>
bool Eventually(Condition condition) {
    using namespace std::chrono_literals;
    for (auto end = LanClock::now() + 60s; LanClock::now() < end; std::this_thread::sleep_for(1ms))
        if (condition()) return true;
    return false;
}
