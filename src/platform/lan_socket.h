#pragma once

#include <chrono>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

// All sockets of the program are made here, and none of them blocks.

using LanClock = std::chrono::steady_clock;

// What comes unasked comes to these, so that a firewall can let it in.
constexpr uint16_t FirstLanPort = 28810, LanPortCount = 32;

struct LanAddress {
    uint32_t host = 0;  // IPv4, in the machine's byte order
    uint16_t port = 0;

    bool IsLoopback() const { return host >> 24 == 127; }
    bool IsLocalNetwork() const;  // loopback, private, link-local, or in a subnet of this machine
};

// From now on the program listens at this loopback address alone and sends to no other. The environment variable
// GLOBALWAR_LOOPBACK does the same from the start. A text that names no loopback address counts as 127.0.0.1.
void ConfineLanToLoopback(const char* address);
std::vector<uint32_t> ListOwnHosts();  // the addresses at which neighbours can see this machine

class Socket {
  public:
    Socket() = default;
    explicit Socket(int descriptor) : m_descriptor(descriptor) {}
    Socket(Socket&& other) noexcept : m_descriptor(std::exchange(other.m_descriptor, -1)) {}
    Socket& operator=(Socket other) noexcept {
        std::swap(m_descriptor, other.m_descriptor);
        return *this;
    }
    ~Socket();

    // Port 0: any that is free. A socket that can't be made is false.
    static Socket Listen(uint16_t port = 0);
    static Socket Connect(LanAddress address);
    static Socket OpenDatagrams(uint16_t port);
    Socket Accept(LanAddress& from) const;

    // False when the system takes no more now. `from` is one of this machine's addresses, or 0 for any.
    bool SendDatagram(LanAddress to, std::string_view bytes, uint32_t from = 0) const;
    std::optional<std::string> ReceiveDatagram(LanAddress& from) const;

    explicit operator bool() const { return m_descriptor >= 0; }
    int Descriptor() const { return m_descriptor; }
    LanAddress Own() const;
    uint16_t Port() const { return Own().port; }

  private:
    int m_descriptor = -1;
};

// Ends another thread's wait for its sockets.
class Waker {
  public:
    Waker();
    void Wake() const;
    void Reset() const;
    int Descriptor() const { return m_event.Descriptor(); }

  private:
    Socket m_event;
};
