/*
 * Relays streams and datagrams between members and an owner, so that a test can disturb the line
 * while they talk. Members use listing, which is the owner's entry with the cable's port in it.
 * One thread accepts them, opens a connection to the owner for each and passes the bytes both
 * ways. The test steers it through the atomic state alone.
 */
#pragma once

#include <array>
#include <atomic>
#include <cerrno>
#include <chrono>
#include <list>
#include <map>
#include <sys/socket.h>
#include <thread>

#include "platform/lan_lobby.h"

// Stands between members and the owner, as the network does.
class Cable {
  public:
    // Cut keeps streams open but moves nothing, and loses datagrams. Resets closes the streams
    // once and then turns back into Carries.
    enum State { Carries, Cut, Resets };
    std::atomic<State> state = Carries;

    explicit Cable(LobbyListing owner) : listing(owner) {
        listing.address.port = m_listener.Port();
        m_thread = std::jthread([this, owner](std::stop_token stop) {
            while (!stop.stop_requested()) Step(owner.address);
        });
    }
    LobbyListing listing;

  private:
    void Step(LanAddress owner) {
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
        PassDatagrams(owner);
        if (state == Cut) return;
        // Exchanged only if it is still Resets, so that a Cut set at the same moment isn't
        // overwritten.
        if (State resets = Resets; state.compare_exchange_strong(resets, Carries)) m_ends.clear();
        LanAddress from;
        if (Socket member = m_listener.Accept(from)) m_ends.push_back({std::move(member), Socket::Connect(owner)});
        std::erase_if(m_ends, [](auto& ends) { return !Pass(ends[0], ends[1]) || !Pass(ends[1], ends[0]); });
    }
    static bool Pass(const Socket& from, const Socket& to) {
        char bytes[65536];
        const ssize_t size = recv(from.Descriptor(), bytes, sizeof bytes, 0);
        // EAGAIN means that nothing is waiting, so the pair stays. A size of 0 is the other side's
        // close and ends it, as any other error does.
        if (size <= 0) return size < 0 && errno == EAGAIN;
        for (ssize_t sent = 0; sent < size;) {
            const ssize_t more = send(to.Descriptor(), bytes + sent, size_t(size - sent), MSG_NOSIGNAL);
            // A full buffer is waited out, since the bytes taken from the sender would otherwise
            // be lost.
            if (more < 0 && errno != EAGAIN) return false;
            more < 0 ? std::this_thread::sleep_for(std::chrono::milliseconds(1)) : void(sent += more);
        }
        return true;
    }

    // Each member has a socket here, at which the owner takes it for his.
    void PassDatagrams(LanAddress owner) {
        LanAddress from;
        while (auto datagram = m_datagrams.ReceiveDatagram(from)) {
            // Keyed by the member's port, which is how the owner's answers find their way back
            // below.
            Socket& member = m_members[from.port];
            if (!member) member = Socket::OpenDatagrams(0);
            // Datagrams are read even while cut, so they are lost rather than late.
            if (state != Cut) member.SendDatagram(owner, *datagram);
        }
        for (auto& [port, member] : m_members)
            while (auto datagram = member.ReceiveDatagram(from))
                if (state != Cut) m_datagrams.SendDatagram({owner.host, port}, *datagram);
    }

    Socket m_listener = Socket::Listen(), m_datagrams = Socket::OpenDatagrams(m_listener.Port());
    std::map<uint16_t, Socket> m_members;
    std::list<std::array<Socket, 2>> m_ends;
    // Declared last and so destroyed first: the thread is stopped and joined while its sockets
    // still exist.
    std::jthread m_thread;
};
