#include "platform/lan_socket.h"

#include <algorithm>
#include <arpa/inet.h>
#include <atomic>
#include <cerrno>
#include <cstdlib>
#include <cstring>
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

// Between two tries to get through a second passes at most. A link that says nothing lasts however long the network is
// cut, and the system asks every second whether there is still a program at the other end.
void SetLinkOptions(const Socket& link) {
#ifndef TCP_RTO_MAX_MS
    constexpr int TCP_RTO_MAX_MS = 44;  // newer systems know it
#endif
    constexpr int MostQuestions = 127;
    SetOption(link, IPPROTO_TCP, TCP_NODELAY, 1);
    SetOption(link, IPPROTO_TCP, TCP_RTO_MAX_MS, 1000);
    SetOption(link, IPPROTO_TCP, TCP_KEEPIDLE, 1);
    SetOption(link, IPPROTO_TCP, TCP_KEEPINTVL, 1);
    SetOption(link, IPPROTO_TCP, TCP_KEEPCNT, MostQuestions);
    SetOption(link, SOL_SOCKET, SO_KEEPALIVE, 1);
}

Socket OpenBound(int type, uint16_t port) {
    Socket opened(socket(AF_INET, type | SOCK_NONBLOCK | SOCK_CLOEXEC, 0));
    // A listener's port is free at once, not a minute after its last link has ended.
    if (type == SOCK_STREAM && port) SetOption(opened, SOL_SOCKET, SO_REUSEADDR, 1);
    SystemAddress own({INADDR_ANY, port});
    return opened && bind(opened.Descriptor(), own.Pointer(), own.size) == 0 ? std::move(opened) : Socket();
}

struct Subnet {
    uint32_t host, mask;

    bool Holds(uint32_t other) const { return ((host ^ other) & mask) == 0; }
};

// Those in which this machine reaches its neighbours without a router.
std::vector<Subnet> ListOwnSubnets() {
    auto hostOf = [](const sockaddr* raw) { return ntohl(reinterpret_cast<const sockaddr_in*>(raw)->sin_addr.s_addr); };
    std::vector<Subnet> subnets;
    ifaddrs* interfaces = nullptr;
    if (getifaddrs(&interfaces) != 0) return subnets;
    for (const ifaddrs* one = interfaces; one; one = one->ifa_next) {
        bool broadcasts = one->ifa_flags & IFF_UP && one->ifa_flags & IFF_BROADCAST;
        if (broadcasts && one->ifa_addr && one->ifa_addr->sa_family == AF_INET && one->ifa_netmask)
            subnets.push_back({hostOf(one->ifa_addr), hostOf(one->ifa_netmask)});
    }
    freeifaddrs(interfaces);
    return subnets;
}

}  // namespace

bool LanAddress::IsLocalNetwork() const {
    constexpr Subnet Private[] = {
        {0x0A000000, 0xFF000000}, {0xAC100000, 0xFFF00000}, {0xC0A80000, 0xFFFF0000}, {0xA9FE0000, 0xFFFF0000}};
    auto holds = [this](const Subnet& subnet) { return subnet.Holds(host); };
    return IsLoopback() || std::ranges::any_of(Private, holds) || std::ranges::any_of(ListOwnSubnets(), holds);
}

void ConfineLanToLoopback(const char* address) { ConfinedHost() = ParseLoopback(address); }

std::vector<uint32_t> ListOwnHosts() {
    if (ConfinedHost()) return {ConfinedHost()};
    std::vector<uint32_t> hosts{INADDR_LOOPBACK};
    for (const Subnet& subnet : ListOwnSubnets()) hosts.push_back(subnet.host);
    return hosts;
}

Socket::~Socket() {
    if (m_descriptor >= 0) close(m_descriptor);
}

Socket Socket::Listen(uint16_t port) {
    Socket listener = OpenBound(SOCK_STREAM, port);
    return listener && listen(listener.m_descriptor, SOMAXCONN) == 0 ? std::move(listener) : Socket();
}

Socket Socket::Connect(LanAddress address) {
    Socket link = OpenBound(SOCK_STREAM, 0);
    SystemAddress target(address);
    if (!link || (connect(link.m_descriptor, target.Pointer(), target.size) != 0 && errno != EINPROGRESS)) return {};
    SetLinkOptions(link);
    return link;
}

Socket Socket::Accept(LanAddress& from) const {
    SystemAddress other;
    Socket link(accept4(m_descriptor, other.Pointer(), &other.size, SOCK_NONBLOCK | SOCK_CLOEXEC));
    if (link) SetLinkOptions(link);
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

bool Socket::SendDatagram(LanAddress to, std::string_view bytes, uint32_t from) const {
    SystemAddress target(to);
    iovec content{const_cast<char*>(bytes.data()), bytes.size()};
    alignas(cmsghdr) char options[CMSG_SPACE(sizeof(in_pktinfo))]{};
    msghdr message{target.Pointer(), target.size, &content, 1, options, sizeof options, 0};
    cmsghdr* const option = CMSG_FIRSTHDR(&message);
    *option = {CMSG_LEN(sizeof(in_pktinfo)), IPPROTO_IP, IP_PKTINFO};
    const in_pktinfo source{0, {htonl(from)}, {}};
    std::memcpy(CMSG_DATA(option), &source, sizeof source);
    if (!from) message.msg_controllen = 0;
    return sendmsg(m_descriptor, &message, 0) >= 0 || errno != EAGAIN;
}

std::optional<std::string> Socket::ReceiveDatagram(LanAddress& from) const {
    char bytes[LargestDatagram];
    SystemAddress other;
    ssize_t size = recvfrom(m_descriptor, bytes, sizeof bytes, 0, other.Pointer(), &other.size);
    if (size < 0) return std::nullopt;
    from = other.Plain();
    return std::string(bytes, static_cast<size_t>(size));
}

LanAddress Socket::Own() const {
    SystemAddress own;
    getsockname(m_descriptor, own.Pointer(), &own.size);
    return own.Plain();
}

Waker::Waker() : m_event(eventfd(0, EFD_NONBLOCK | EFD_CLOEXEC)) {}
void Waker::Wake() const { eventfd_write(Descriptor(), 1); }
void Waker::Reset() const {
    eventfd_t count;
    eventfd_read(Descriptor(), &count);
}
