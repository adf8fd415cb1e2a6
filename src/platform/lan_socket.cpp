#include "platform/lan_socket.h"

#include <arpa/inet.h>
#include <atomic>
#include <cerrno>
#include <cstdlib>
#include <ifaddrs.h>
#include <net/if.h>
#include <netinet/tcp.h>
#include <sys/eventfd.h>
#include <sys/socket.h>
#include <unistd.h>

namespace {

constexpr size_t LargestDatagram = 65536;

uint32_t ParseLoopback(const char* text) {
    in_addr address{};
    bool loopback = inet_pton(AF_INET, text, &address) == 1 && LanAddress{ntohl(address.s_addr)}.IsLoopback();
    return loopback ? ntohl(address.s_addr) : INADDR_LOOPBACK;
}

// 0, which also means "every interface" to bind, while the program isn't confined.
std::atomic<uint32_t>& ConfinedHost() {
    static const char* const wish = std::getenv("GLOBALWAR_LOOPBACK");
    static std::atomic<uint32_t> host = wish ? ParseLoopback(wish) : 0;
    return host;
}

// Every address that the system gets passes through here.
struct SystemAddress {
    SystemAddress() = default;
    explicit SystemAddress(LanAddress address) {
        uint32_t confined = ConfinedHost();
        raw.sin_family = AF_INET;
        raw.sin_addr.s_addr = htonl(confined ? confined : address.host);
        raw.sin_port = htons(address.port);
    }
    sockaddr* Pointer() { return reinterpret_cast<sockaddr*>(&raw); }
    LanAddress Plain() const { return {ntohl(raw.sin_addr.s_addr), ntohs(raw.sin_port)}; }

    sockaddr_in raw{};
    socklen_t size = sizeof raw;
};

void SetOption(const Socket& socket, int level, int option, int value) {
    setsockopt(socket.Descriptor(), level, option, &value, sizeof value);
}

Socket OpenBound(int type, uint16_t port) {
    Socket opened(socket(AF_INET, type | SOCK_NONBLOCK | SOCK_CLOEXEC, 0));
    SystemAddress own({INADDR_ANY, port});
    return opened && bind(opened.Descriptor(), own.Pointer(), own.size) == 0 ? std::move(opened) : Socket();
}

}  // namespace

bool LanAddress::IsLocalNetwork() const {
    return IsLoopback() || host >> 24 == 10 || host >> 20 == (172 << 4 | 1) || host >> 16 == (192 << 8 | 168) ||
           host >> 16 == (169 << 8 | 254);
}

void ConfineLanToLoopback(const char* address) { ConfinedHost() = ParseLoopback(address); }

std::vector<uint32_t> ListLanBroadcastHosts() {
    if (ConfinedHost()) return {ConfinedHost()};
    std::vector<uint32_t> hosts{INADDR_LOOPBACK};
    ifaddrs* interfaces = nullptr;
    if (getifaddrs(&interfaces) != 0) return hosts;
    for (const ifaddrs* one = interfaces; one; one = one->ifa_next) {
        bool broadcasts = one->ifa_flags & IFF_UP && one->ifa_flags & IFF_BROADCAST && one->ifa_broadaddr;
        if (broadcasts && one->ifa_addr && one->ifa_addr->sa_family == AF_INET)
            hosts.push_back(ntohl(reinterpret_cast<const sockaddr_in*>(one->ifa_broadaddr)->sin_addr.s_addr));
    }
    freeifaddrs(interfaces);
    return hosts;
}

Socket::~Socket() {
    if (m_descriptor >= 0) close(m_descriptor);
}

Socket Socket::Listen() {
    Socket listener = OpenBound(SOCK_STREAM, 0);
    return listener && listen(listener.m_descriptor, SOMAXCONN) == 0 ? std::move(listener) : Socket();
}

Socket Socket::Connect(LanAddress address) {
    Socket link = OpenBound(SOCK_STREAM, 0);
    SystemAddress target(address);
    if (!link || (connect(link.m_descriptor, target.Pointer(), target.size) != 0 && errno != EINPROGRESS)) return {};
    SetOption(link, IPPROTO_TCP, TCP_NODELAY, 1);
    return link;
}

Socket Socket::Accept(LanAddress& from) const {
    SystemAddress other;
    Socket link(accept4(m_descriptor, other.Pointer(), &other.size, SOCK_NONBLOCK | SOCK_CLOEXEC));
    if (link) SetOption(link, IPPROTO_TCP, TCP_NODELAY, 1);
    from = other.Plain();
    return link;
}

Socket Socket::OpenDatagrams(uint16_t port) {
    Socket opened = OpenBound(SOCK_DGRAM, port);
    if (!opened) return opened;
    if (!ConfinedHost()) SetOption(opened, SOL_SOCKET, SO_BROADCAST, 1);
    SetOption(opened, SOL_SOCKET, SO_RCVBUF, 1 << 20);
    return opened;
}

void Socket::SendDatagram(LanAddress to, std::string_view bytes) const {
    SystemAddress target(to);
    sendto(m_descriptor, bytes.data(), bytes.size(), 0, target.Pointer(), target.size);
}

std::optional<std::string> Socket::ReceiveDatagram(LanAddress& from) const {
    char bytes[LargestDatagram];
    SystemAddress other;
    ssize_t size = recvfrom(m_descriptor, bytes, sizeof bytes, 0, other.Pointer(), &other.size);
    if (size < 0) return std::nullopt;
    from = other.Plain();
    return std::string(bytes, static_cast<size_t>(size));
}

uint16_t Socket::Port() const {
    SystemAddress own;
    getsockname(m_descriptor, own.Pointer(), &own.size);
    return own.Plain().port;
}

Waker::Waker() : m_event(eventfd(0, EFD_NONBLOCK | EFD_CLOEXEC)) {}
void Waker::Wake() const { eventfd_write(Descriptor(), 1); }
void Waker::Reset() const {
    eventfd_t count;
    eventfd_read(Descriptor(), &count);
}
