#pragma once

#include <cstring>
#include <deque>
#include <list>
#include <stdexcept>
#include <string>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include "core/memory/bit_stream.h"
#include "net/message_delivery.h"
#include "net/message_queue.h"
#include "net/network_layer.h"
#include "net/network_session.h"

// A line between two processes, which find each other by the name of a meeting place.
class Line {
  public:
    explicit Line(int socket = -1) : m_socket(socket) {}
    Line(Line&& other) noexcept : m_socket(std::exchange(other.m_socket, -1)) {}
    Line& operator=(Line&& other) noexcept {
        std::swap(m_socket, other.m_socket);
        return *this;
    }
    ~Line() {
        if (m_socket >= 0) close(m_socket);
    }

    // Whoever waits must have begun to before the other one comes, so the place is made first.
    static Line MakePlace(const std::string& name) {
        Line place(socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0));
        const sockaddr_un address = AddressOf(name);
        if (bind(place.m_socket, reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0 ||
            listen(place.m_socket, 8) != 0)
            throw std::runtime_error("no meeting place " + name);
        return place;
    }
    Line AwaitOther() const { return Line(accept4(m_socket, nullptr, nullptr, SOCK_CLOEXEC)); }
    static Line ComeTo(const std::string& name) {
        Line line(socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0));
        const sockaddr_un address = AddressOf(name);
        if (connect(line.m_socket, reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0)
            throw std::runtime_error("nobody waits at " + name);
        return line;
    }

    void Send(const std::string& text) const {
        const auto length = static_cast<uint32_t>(text.size());
        const std::string bytes = std::string(reinterpret_cast<const char*>(&length), sizeof length) + text;
        for (size_t sent = 0; sent < bytes.size();) {
            const ssize_t now = send(m_socket, bytes.data() + sent, bytes.size() - sent, MSG_NOSIGNAL);
            if (now <= 0) return;  // the other one is gone, which shows when it is waited for
            sent += size_t(now);
        }
    }
    // False when the other one is gone.
    bool Receive(std::string& text) const {
        uint32_t length = 0;
        if (recv(m_socket, &length, sizeof length, MSG_WAITALL) != sizeof length) return false;
        text.resize(length);
        return length == 0 || recv(m_socket, text.data(), length, MSG_WAITALL) == ssize_t(length);
    }

  private:
    static sockaddr_un AddressOf(const std::string& name) {
        sockaddr_un address{.sun_family = AF_UNIX, .sun_path = {}};
        std::snprintf(address.sun_path + 1, sizeof address.sun_path - 1, "%s", name.c_str());
        return address;
    }
    int m_socket;
};

// Joins processes that take turns, so that their game doesn't depend on the machine. Clients talk to the host alone.
// What one has sent in its turn the other finds in its inbox.
class TurnLayer : public NetworkLayerLib {
  public:
    // The last three are asides, which wait for nothing.
    enum Kind : char { Message, Digest, Farewell, NewHost, Trace, Copy, Twin };
    struct Packet {
        Kind kind;
        std::string bytes;
    };
    struct Link {
        uint64_t peer;
        Line line;
        std::string outbox{};
        std::deque<Packet> inbox{}, asides{};

        void Put(Kind kind, const void* bytes, size_t size) {
            const auto length = static_cast<uint32_t>(size);
            outbox.append(1, kind).append(reinterpret_cast<const char*>(&length), sizeof length);
            outbox.append(static_cast<const char*>(bytes), size);
        }
        void Put(Kind kind, const std::string& bytes) { Put(kind, bytes.data(), bytes.size()); }
        bool HasFarewell() const { return !inbox.empty() && inbox.back().kind == Farewell; }
        void EndTurn() { line.Send(std::exchange(outbox, {})); }
        // False when the other process is gone.
        bool AwaitTurn() {
            std::string turn;
            if (!line.Receive(turn)) return false;
            uint32_t length = 0;
            for (size_t at = 0; at < turn.size(); at += 1 + sizeof length + length) {
                std::memcpy(&length, &turn[at + 1], sizeof length);
                Packet packet{Kind(turn[at]), turn.substr(at + 1 + sizeof length, length)};
                (packet.kind >= Trace ? asides : inbox).push_back(std::move(packet));
            }
            return true;
        }
    };

    explicit TurnLayer(uint64_t own) { ownPeerId = own; }

    std::list<Link> links;
    bool delayed = false;              // nothing arrives
    bool turnsWhileReceiving = false;  // a client waits for the host's answer

    Link& Add(uint64_t peer, Line line) { return links.emplace_back(Link{peer, std::move(line)}); }
    Link* Find(uint64_t peer) {
        auto link = std::ranges::find(links, peer, &Link::peer);
        return link == links.end() ? nullptr : &*link;
    }

    void SendToAll(const BitStream& message) override {
        for (Link& link : links) link.Put(Message, message.Data(), message.ByteCount());
    }
    void SendToPeer(const BitStream& message, uint64_t peer) override {
        if (Link* link = Find(peer)) link->Put(Message, message.Data(), message.ByteCount());
    }
    void ReceiveMessages() override {
        if (turnsWhileReceiving && !links.front().AwaitTurn()) throw std::runtime_error("the host is gone");
        if (turnsWhileReceiving && links.front().HasFarewell()) throw std::runtime_error("the host can't go on");
        for (Link& link : links)
            for (; !delayed && !link.inbox.empty() && link.inbox.front().kind == Message; link.inbox.pop_front()) {
                const std::string& bytes = link.inbox.front().bytes;
                DispatchMessage(reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size(), link.peer);
            }
        if (turnsWhileReceiving) links.front().EndTurn();
    }
    int64_t GetServerTime() override { return 0; }
};
