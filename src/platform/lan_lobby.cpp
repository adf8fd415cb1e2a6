#include "platform/lan_lobby.h"

#include <algorithm>
#include <cstring>
#include <ctime>
#include <deque>
#include <future>
#include <list>
#include <mutex>
#include <poll.h>
#include <thread>

#include "core/memory/bit_stream.h"
#include "platform/lan_discovery.h"
#include "platform/lan_line.h"
#include "platform/lan_link.h"
#include "platform/lan_search.h"
#include "platform/wire_form.h"

namespace {

using namespace std::chrono_literals;

constexpr size_t MostMembers = 16, MostMembersOfAMachine = 6;
constexpr size_t MostStrangers = 32, MostStrangersOfAMachine = 4, MostCallsOfAMachine = 20;  // the last in a second
constexpr size_t MostFormerMembers = 256;  // who need no password; beyond it the oldest are newcomers again
constexpr size_t MostUnreadBytes = size_t{16} << 20, MostUnreadOwnerBytes = size_t{256} << 20;
constexpr size_t MostWaitingBytes = 2 * LargestOwnerMessage;  // for one member
constexpr auto GreetingTime = 4s;                             // to be admitted
constexpr auto ReturnTime = 10s, RelinkTime = 5s;  // to find the new owner, and to come back after a broken link
constexpr size_t MostCalls = 4;                    // at once: packets get lost
constexpr LanClock::duration RecallPeriod = 200ms,
                             CallPeriod = 1s;  // between two calls, and while the last one is still open
constexpr auto SearchPeriod = 2s, SearchPeriodInCompany = 10s;  // for those who are missing
constexpr uint64_t LobbyIdBase = 0x0186000000000000;

// The caller says hello and is welcomed or turned away. From then on the two talk over their line, until one of them
// says farewell or the link ends.
enum FrameKind : char { HelloFrame = 1, WelcomeFrame, FarewellFrame };
enum MessageKind : char { StateMessage, PlainMessage };

struct Hello {
    std::string passwordProof;  // good for this link alone
    uint16_t port = 0;          // at which the caller would be the owner
    bool returning = false;     // a member whose owner has gone
    uint64_t line = 0;          // to go on with; 0 for a new one

    void Exchange(BitExchange& form) {
        form(passwordProof);
        form(port);
        form.Bit(returning);
        form.As<int64_t>(line);
    }
};

struct Welcome {
    uint64_t line = 0;

    void Exchange(BitExchange& form) { form.As<int64_t>(line); }
};

struct Member {
    Member() = default;
    Member(std::string key, LanAddress address) : key(std::move(key)), address(address), id(IdOfPublicKey(this->key)) {}

    void Exchange(BitExchange& form) {
        form(key);
        form(address.host);
        form(address.port);
        id = IdOfPublicKey(key);
    }

    std::string key;
    LanAddress address;
    uint64_t id = 0;
    LanClock::time_point since = LanClock::now();  // as this program knows
};

struct FormerMember {
    enum Way : uint8_t { Left, Missing, MissingOwner };  // the missing may have gone on without the others

    void Exchange(BitExchange& form) {
        form(key);
        form.As<uint8_t>(way);
    }

    std::string key;
    Way way = Left;
};

// All that a member needs to become the owner.
struct LobbyState {
    int64_t time = 0;
    LobbyData data;
    std::vector<Member> members;       // the owner, then the others from the oldest on
    std::vector<FormerMember> former;  // from the oldest on

    void Exchange(BitExchange& form) {
        form(time);
        ExchangeTexts(form, data);
        constexpr size_t LeastMemberBits = 64, LeastFormerBits = 24;
        form.List(
            members, [](BitExchange& form, Member& member) { member.Exchange(form); }, LeastMemberBits);
        form.List(
            former, [](BitExchange& form, FormerMember& one) { one.Exchange(form); }, LeastFormerBits);
    }

    auto FindFormer(const std::string& key) { return std::ranges::find(former, key, &FormerMember::key); }
};

struct Connection {
    enum Role { Stranger, ToMember, Calling, ToOwner };

    Connection(Socket socket, const SecureIdentity& own, Role role, LanAddress address)
        : link(std::move(socket), own, role == Calling ? SecureStream::Calls : SecureStream::IsCalled),
          role(role),
          address(address),
          lineAddress(role == Calling ? address : LanAddress()) {}

    bool IsAdmitted() const { return role == ToMember || role == ToOwner; }
    bool IsOpen() const { return !link.IsClosing() && !link.IsOver(); }

    LanLink link;
    Role role;
    LanAddress address;
    LanAddress lineAddress;  // from where his newest datagram came; a caller knows it
    uint64_t member = 0;
    LanClock::time_point greetingEnd = LanClock::now() + GreetingTime;
    std::optional<Hello> hello;  // while the answer is open
    bool greeted = false;        // a call that has said hello
};

uint64_t RandomNumber() {
    uint64_t number = 0;
    std::memcpy(&number, RandomBytes(sizeof number).data(), sizeof number);
    return number | 1;
}

uint64_t MakeLobbyId() { return LobbyIdBase + static_cast<uint32_t>(RandomNumber() >> 32); }

}  // namespace

class LanLobby::Service {
  public:
    Service(const Identity& own, const LobbyListing* lobby, std::string_view password);
    ~Service();

    bool IsOwner() const { return !m_lost && Owner() == m_own.Id(); }
    bool IsLost() const { return m_lost; }
    bool Send(uint64_t member, std::string_view bytes);
    void SetData(const std::string& key, const std::string& value);
    void Remove(uint64_t member);
    std::optional<LobbyEvent> TakeEvent();
    LineState GetLineState(uint64_t member);
    std::string KeyOf(uint64_t member) const;
    std::vector<uint64_t> ListMembers(LanClock::duration time) const;

    std::mutex lock;
    const uint64_t lobbyId;
    int64_t timeOffset = 0;
    LanClock::duration longestSilence = 15s;

  private:
    uint64_t Owner() const { return m_state.members.front().id; }
    const Member* FindMember(uint64_t id) const;
    std::vector<Connection*> LinksTo(uint64_t member);
    void Report(LobbyEvent::Kind kind, uint64_t member = 0, std::string bytes = {});
    void Lose();

    void Run();
    void Wait(std::unique_lock<std::mutex>& held);
    void Step();
    void Serve(Connection& connection);
    void TakeFrame(Connection& connection, const LanFrame& frame);
    void TakeMessages(Connection& connection);
    void TakeMessage(Connection& connection, LanFrame& message);
    void EndFor(Connection& connection);
    void CheckLimits(Connection& connection);
    void Leave(Connection& connection);
    void OpenDoor();
    void ReceiveDatagrams();
    bool Receive(Connection& connection, LanAddress from, std::string_view datagram);
    void SendDatagrams();
    bool IsOverdue(const Connection& connection);
    void OnEnded(Connection& connection);

    // As the owner
    std::vector<std::string> Advertise(std::string_view wish);
    void AcceptStrangers();
    bool MayCall(LanAddress from);
    void MakeRoomForStranger();
    size_t CountMembersOf(uint32_t host) const;
    bool MayEnter(const Hello& hello, const Connection& connection) const;
    void AnswerHello(Connection& connection);
    void ForgetFormer(const std::string& key);
    void TurnAway(Connection& connection);
    void DropAbsentMembers();
    void SendState();
    void LookForTheMissing();
    bool IsPlayer(const std::string& key) const;
    bool YieldsTo(const LobbyListing& other) const;

    // As a member
    void CallOwner();
    void CallOwnerAgain();
    void OnCallFailed(bool refused);
    void Doubt();
    void SayHello(Connection& connection);
    void TakeWelcome(Connection& connection, std::string_view bytes);
    void TakeState(Connection& connection, std::string_view bytes);
    void WatchOwner();
    bool HasWitness() const;
    void FollowNextOwner(FormerMember::Way way = FormerMember::MissingOwner);

    const Identity m_own;
    const SecureIdentity m_secure;
    std::optional<Identity> m_passwordKey;
    LobbyState m_state;
    bool m_entered = false, m_lost = false, m_leaving = false, m_stateChanged = false;
    LanClock::time_point m_returnEnd, m_leavingEnd;

    // The link to the owner has ended, and it isn't known yet which of the two is gone.
    std::optional<LanClock::time_point> m_doubtEnd;
    LanClock::time_point m_lastCall;
    bool m_cutOff = false;  // perhaps: an owner was given up who never refused a call

    std::future<std::vector<LobbyListing>> m_search;  // for those who are missing
    LanClock::time_point m_nextSearch;

    Socket m_listener, m_datagrams;  // at the same port
    std::list<Connection> m_connections;
    std::deque<std::pair<LanClock::time_point, uint32_t>> m_calls;  // of the last second
    std::map<uint64_t, LanLine> m_lines;                            // also for members who are changing their owner
    std::deque<LobbyEvent> m_events;
    std::map<uint64_t, size_t> m_unreadBytes;

    Waker m_waker;
    std::thread m_thread;
    std::unique_ptr<LanBeacon> m_beacon;
};

LanLobby::Service::Service(const Identity& own, const LobbyListing* lobby, std::string_view password)
    : lobbyId(lobby ? lobby->lobbyId : MakeLobbyId()), m_own(own), m_secure(MakeSecureIdentity(own)) {
    std::lock_guard held(lock);
    OpenDoor();
    m_state.members = {lobby ? Member(lobby->ownerKey, lobby->address) : Member(own.PublicKey(), {})};
    m_beacon =
        std::make_unique<LanBeacon>(LanService::Lobbies, [this](std::string_view wish) { return Advertise(wish); });
    if (lobby) {
        auto passwordLock = lobby->data.find(LobbyPasswordKey);
        if (passwordLock != lobby->data.end()) m_passwordKey = MakePasswordKey(passwordLock->second, password);
        IsOwner() || !m_datagrams ? Lose() : CallOwner();
    } else {
        m_entered = m_datagrams && m_beacon->IsListening();
        m_entered ? Report(LobbyEvent::Entered) : Lose();
    }
    m_thread = std::thread(&Service::Run, this);
}

LanLobby::Service::~Service() {
    {
        std::lock_guard held(lock);
        m_leaving = true;
        m_leavingEnd = LanClock::now() + 1s;
        m_listener = {};
    }
    m_waker.Wake();
    m_thread.join();
}

const Member* LanLobby::Service::FindMember(uint64_t id) const {
    const auto member = std::ranges::find(m_state.members, id, &Member::id);
    return member == m_state.members.end() ? nullptr : &*member;
}

std::vector<Connection*> LanLobby::Service::LinksTo(uint64_t member) {
    std::vector<Connection*> links;
    for (Connection& connection : m_connections)
        if (connection.IsAdmitted() && connection.member == member && connection.IsOpen()) links.push_back(&connection);
    return links;
}

void LanLobby::Service::Report(LobbyEvent::Kind kind, uint64_t member, std::string bytes) {
    m_unreadBytes[member] += bytes.size() + sizeof(LobbyEvent);
    m_events.push_back({kind, member, Owner(), std::move(bytes)});
}

std::optional<LobbyEvent> LanLobby::Service::TakeEvent() {
    if (m_events.empty()) return std::nullopt;
    LobbyEvent event = std::move(m_events.front());
    m_events.pop_front();
    m_unreadBytes[event.member] -= event.bytes.size() + sizeof(LobbyEvent);
    return event;
}

void LanLobby::Service::Lose() {
    if (std::exchange(m_lost, true)) return;
    Report(LobbyEvent::Lost);
    for (Connection& connection : m_connections) connection.link.Close();
}

bool LanLobby::Service::Send(uint64_t member, std::string_view bytes) {
    const bool reachable = IsOwner() ? FindMember(member) && member != m_own.Id() : !m_lost && member == Owner();
    if (!reachable || bytes.size() > (IsOwner() ? LargestOwnerMessage : LargestMemberMessage)) return false;
    m_lines[member].Add(PlainMessage, bytes);
    m_waker.Wake();
    return true;
}

LanLobby::LineState LanLobby::Service::GetLineState(uint64_t member) {
    LineState state{
        .delay = m_lines[member].Delay(), .backlog = m_lines[member].Backlog(), .silence = LanClock::duration::max()};
    for (const Connection* one : LinksTo(member)) state.silence = std::min(state.silence, one->link.Silence());
    return state;
}

std::string LanLobby::Service::KeyOf(uint64_t id) const {
    if (const Member* member = FindMember(id)) return member->key;
    const auto former =
        std::ranges::find(m_state.former, id, [](const FormerMember& one) { return IdOfPublicKey(one.key); });
    return former == m_state.former.end() ? "" : former->key;
}

std::vector<uint64_t> LanLobby::Service::ListMembers(LanClock::duration time) const {
    std::vector<uint64_t> ids;
    for (const Member& member : m_state.members)
        if (member.id != m_own.Id() && LanClock::now() > member.since + time) ids.push_back(member.id);
    return ids;
}

// ---- The thread ----

void LanLobby::Service::Run() {
    std::unique_lock held(lock);
    while (!m_leaving || !m_connections.empty()) {
        Wait(held);
        Step();
    }
}

void LanLobby::Service::Wait(std::unique_lock<std::mutex>& held) {
    constexpr int LongestWaitMs = 50, LongestWaitToSendMs = 10;
    std::vector<pollfd> waits;
    for (int one : {m_waker.Descriptor(), m_listener.Descriptor(), m_datagrams.Descriptor()})
        waits.push_back({one, POLLIN, 0});
    for (const Connection& connection : m_connections)
        waits.push_back(
            {connection.link.GetSocket().Descriptor(), short(POLLIN | (connection.link.HasOutput() ? POLLOUT : 0)), 0});
    const bool busy = std::ranges::any_of(m_lines, [](const auto& line) { return line.second.WaitingBytes() > 0; });
    held.unlock();
    poll(waits.data(), waits.size(), busy ? LongestWaitToSendMs : LongestWaitMs);
    held.lock();
    m_waker.Reset();
}

void LanLobby::Service::Step() {
    if (m_listener) AcceptStrangers();
    ReceiveDatagrams();
    for (auto connection = m_connections.begin(); connection != m_connections.end();) {
        Serve(*connection);
        if (!connection->link.IsOver() && !IsOverdue(*connection)) {
            ++connection;
            continue;
        }
        OnEnded(*connection);
        connection = m_connections.erase(connection);
    }
    SendDatagrams();
    if (m_lost || m_leaving) return;
    if (!IsOwner()) return WatchOwner();
    DropAbsentMembers();
    SendState();
    LookForTheMissing();
}

void LanLobby::Service::Serve(Connection& connection) {
    LanLink& link = connection.link;
    link.longestSilence = longestSilence;
    link.Transfer();
    if (connection.role == Connection::Calling && !link.OtherKey().empty()) SayHello(connection);
    while (std::optional<LanFrame> frame = link.TakeFrame()) TakeFrame(connection, *frame);
    if (connection.hello && connection.IsOpen()) AnswerHello(connection);
    if (connection.IsAdmitted() && !link.IsClosing()) {
        m_lines[connection.member].lastLinked = LanClock::now();
        CheckLimits(connection);
    }
    if (m_leaving) Leave(connection);
}

void LanLobby::Service::TakeFrame(Connection& connection, const LanFrame& frame) {
    if (frame.kind == HelloFrame && connection.role == Connection::Stranger && !connection.hello) {
        connection.hello = FromBytes<Hello>(frame.body);
        if (!connection.hello) TurnAway(connection);
    } else if (frame.kind == WelcomeFrame && connection.role == Connection::Calling) {
        TakeWelcome(connection, frame.body);
    } else {
        EndFor(connection);
        const auto former = m_state.FindFormer(connection.link.OtherKey());
        if (frame.kind == FarewellFrame && former != m_state.former.end()) former->way = FormerMember::Left;
    }
}

// He has said farewell, or what no honest program says.
void LanLobby::Service::EndFor(Connection& connection) {
    connection.role == Connection::Calling || connection.role == Connection::ToOwner ? Lose() : TurnAway(connection);
}

void LanLobby::Service::TakeMessages(Connection& connection) {
    const size_t largest = connection.role == Connection::ToOwner ? LargestOwnerMessage : LargestMemberMessage;
    while (!connection.link.IsClosing()) {
        std::optional<LanFrame> message = m_lines[connection.member].TakeMessage(largest);
        if (m_lines[connection.member].IsDamaged()) return EndFor(connection);
        if (!message) return;
        TakeMessage(connection, *message);
    }
}

void LanLobby::Service::TakeMessage(Connection& connection, LanFrame& message) {
    if (message.kind == PlainMessage)
        Report(LobbyEvent::Message, connection.member, std::move(message.body));
    else if (connection.role == Connection::ToOwner)
        TakeState(connection, message.body);
    else
        TurnAway(connection);
}

void LanLobby::Service::CheckLimits(Connection& connection) {
    const size_t unread = m_unreadBytes[connection.member];
    const LanLine& line = m_lines[connection.member];
    if (connection.role == Connection::ToOwner) {
        if (unread > MostUnreadOwnerBytes) Lose();
    } else if (unread > MostUnreadBytes || line.WaitingBytes() > MostWaitingBytes ||
               line.Standstill() > longestSilence + RelinkTime) {  // he says that he lives, but reads nothing
        TurnAway(connection);
    }
}

// Only when all that was said has arrived.
void LanLobby::Service::Leave(Connection& connection) {
    if (connection.link.IsClosing()) return;
    if (connection.IsAdmitted() && m_lines[connection.member].WaitingBytes() && LanClock::now() < m_leavingEnd) return;
    if (connection.role == Connection::ToOwner) connection.link.Send(FarewellFrame);
    connection.link.Close();
}

// Where the whole range is taken, any port does.
void LanLobby::Service::OpenDoor() {
    for (uint16_t i = 0; i < 2 * LanPortCount && !m_datagrams; i++) {  // somebody may have the port for datagrams
        m_listener = Socket::Listen(i < LanPortCount ? FirstLanPort + i : 0);
        if (m_listener) m_datagrams = Socket::OpenDatagrams(m_listener.Port());
    }
}

// Each member is heard from the machine of his link alone, and only he can make datagrams for his line.
void LanLobby::Service::ReceiveDatagrams() {
    constexpr int MostAtOnce = 1024;  // then the others have their turn
    LanAddress from;
    for (int i = 0; i < MostAtOnce; i++) {
        const std::optional<std::string> datagram = m_datagrams.ReceiveDatagram(from);
        if (!datagram) return;
        for (Connection& one : m_connections)
            if (one.IsAdmitted() && one.IsOpen() && one.address.host == from.host && Receive(one, from, *datagram))
                break;
    }
}

bool LanLobby::Service::Receive(Connection& connection, LanAddress from, std::string_view datagram) {
    const LanLine::Origin origin = m_lines[connection.member].Receive(datagram);
    if (origin == LanLine::Stranger) return false;
    if (origin == LanLine::OtherEndNow) {
        connection.link.NoteSignOfLife();
        connection.lineAddress = from;
    }
    TakeMessages(connection);
    if (connection.IsOpen()) CheckLimits(connection);
    return true;
}

void LanLobby::Service::SendDatagrams() {
    for (const Connection& one : m_connections) {
        if (!one.IsAdmitted() || !one.IsOpen() || !one.lineAddress.port) continue;
        const uint32_t own = one.link.GetSocket().Own().host;  // at which the other one knows this machine
        for (bool goesOn = true; goesOn;) {
            const std::string datagram = m_lines[one.member].TakeDatagram();
            goesOn = !datagram.empty() && m_datagrams.SendDatagram(one.lineAddress, datagram, own);
        }
    }
}

// Nobody has to be given long to say who he is.
bool LanLobby::Service::IsOverdue(const Connection& connection) {
    if (connection.IsAdmitted() || connection.link.IsClosing()) return false;
    const bool another = connection.role == Connection::Calling && (m_doubtEnd || !LinksTo(Owner()).empty());
    const bool unheard = another && connection.link.OtherKey().empty();
    return LanClock::now() > connection.greetingEnd + (unheard ? 0s : GreetingTime);
}

void LanLobby::Service::OnEnded(Connection& connection) {
    if (connection.link.IsClosing() || m_lost) return;
    if (connection.role == Connection::Calling) OnCallFailed(connection.link.WasRefused());
    if (connection.role == Connection::ToOwner && LinksTo(Owner()).empty()) Doubt();
}

// ---- As the owner ----

std::vector<std::string> LanLobby::Service::Advertise(std::string_view wish) {
    std::unique_lock held(lock);
    if (!m_entered || m_lost || m_leaving) return {};
    const LobbyListing listing{.lobbyId = lobbyId,
                               .ownerKey = m_state.members.front().key,
                               .address = {0, m_listener.Port()},
                               .data = m_state.data};
    const bool owner = IsOwner();
    held.unlock();
    std::vector<std::string> answers;
    if (owner) answers = AdvertiseLobby(wish, listing, m_own);
    answers.push_back(AdvertiseMember(wish, lobbyId, listing.ownerKey, m_own));
    return answers;
}

size_t LanLobby::Service::CountMembersOf(uint32_t host) const {
    return std::ranges::count(m_state.members, host, [](const Member& member) { return member.address.host; });
}

// A machine can neither take up the places of others nor keep this one busy.
bool LanLobby::Service::MayCall(LanAddress from) {
    while (!m_calls.empty() && LanClock::now() > m_calls.front().first + 1s) m_calls.pop_front();
    size_t calls = 0, open = 0;
    for (const auto& [time, host] : m_calls) calls += host == from.host;
    for (const Connection& one : m_connections)
        open += one.role == Connection::Stranger && !one.link.IsClosing() && one.address.host == from.host;
    if (calls >= MostCallsOfAMachine || open >= MostStrangersOfAMachine + CountMembersOf(from.host)) return false;
    m_calls.emplace_back(LanClock::now(), from.host);
    return true;
}

// An honest program says at once who it is: of too many strangers the one who has been silent for longest goes. Members
// get in again beside them.
void LanLobby::Service::MakeRoomForStranger() {
    std::vector<Connection*> strangers;
    for (Connection& one : m_connections)
        if (one.role == Connection::Stranger && !one.link.IsClosing() && !CountMembersOf(one.address.host))
            strangers.push_back(&one);
    if (strangers.size() >= MostStrangers) strangers.front()->link.Close();
}

void LanLobby::Service::AcceptStrangers() {
    LanAddress from;
    while (Socket socket = m_listener.Accept(from))
        if (!m_lost && from.IsLocalNetwork() && MayCall(from)) {
            MakeRoomForStranger();
            m_connections.emplace_back(std::move(socket), m_secure, Connection::Stranger, from);
        }
}

bool LanLobby::Service::MayEnter(const Hello& hello, const Connection& connection) const {
    const std::string& key = connection.link.OtherKey();
    const std::string known = KeyOf(IdOfPublicKey(key));  // an id is short enough to be hit by trying keys
    if (!IsOwner() || key == m_own.PublicKey() || (!known.empty() && known != key)) return false;
    if (FindMember(IdOfPublicKey(key))) return true;
    if (hello.returning || hello.line) return false;
    // Strangers don't take the place of a player who has lost his connection.
    const bool hasPlace = m_state.data.contains(LobbyPlayersKey) && IsPlayer(key);
    if (!hasPlace &&
        (m_state.members.size() >= MostMembers || CountMembersOf(connection.address.host) >= MostMembersOfAMachine))
        return false;
    const auto passwordLock = m_state.data.find(LobbyPasswordKey);
    return passwordLock == m_state.data.end() || std::ranges::count(m_state.former, key, &FormerMember::key) ||
           OpensLock(passwordLock->second, connection.link.Name(), hello.passwordProof);
}

void LanLobby::Service::AnswerHello(Connection& connection) {
    // The caller may have noticed sooner that the owner has gone.
    if (!IsOwner() && LanClock::now() < connection.greetingEnd) return;
    const Hello hello = *std::exchange(connection.hello, std::nullopt);
    if (!MayEnter(hello, connection)) return TurnAway(connection);
    const std::string& key = connection.link.OtherKey();
    connection.member = IdOfPublicKey(key);
    if (hello.line) {
        if (hello.line != m_lines[connection.member].Id()) return TurnAway(connection);
        for (Connection* old : LinksTo(connection.member)) old->link.Close();
    } else {
        if (!hello.returning || !LinksTo(connection.member).empty()) Remove(connection.member);  // his former self
        if (!FindMember(connection.member))
            m_state.members.emplace_back(key, LanAddress{connection.address.host, hello.port});
        ForgetFormer(key);
        m_state.time = std::time(nullptr) + timeOffset;
        m_lines[connection.member].Begin(RandomNumber(), connection.link.Name(), SecureDatagrams::IsCalled);
        m_lines[connection.member].Add(StateMessage, ToBytes(m_state));
        m_stateChanged = true;
    }
    connection.link.Send(WelcomeFrame, ToBytes(Welcome{m_lines[connection.member].Id()}));
    connection.role = Connection::ToMember;
}

void LanLobby::Service::ForgetFormer(const std::string& key) {
    std::erase_if(m_state.former, [&](const FormerMember& one) { return one.key == key; });
    if (m_state.former.size() > MostFormerMembers) m_state.former.erase(m_state.former.begin());
}

void LanLobby::Service::TurnAway(Connection& connection) {
    const bool member = connection.role == Connection::ToMember && !connection.link.IsClosing();
    connection.link.Send(FarewellFrame);
    connection.link.Close();
    if (member) Remove(connection.member);
}

void LanLobby::Service::Remove(uint64_t id) {
    const Member* member = FindMember(id);
    if (!IsOwner() || id == m_own.Id() || !member) return;
    m_state.former.push_back({member->key, FormerMember::Missing});
    std::erase_if(m_state.members, [&](const Member& one) { return one.id == id; });
    for (Connection* connection : LinksTo(id)) TurnAway(*connection);
    m_lines.erase(id);
    Report(LobbyEvent::MemberLeft, id);
    m_stateChanged = true;
    m_waker.Wake();
}

void LanLobby::Service::DropAbsentMembers() {
    for (const Member& member : std::vector(m_state.members))
        if (member.id != m_own.Id() && LinksTo(member.id).empty() &&
            LanClock::now() > std::max(m_returnEnd, m_lines[member.id].lastLinked + RelinkTime))
            Remove(member.id);
}

void LanLobby::Service::SetData(const std::string& key, const std::string& value) {
    auto old = m_state.data.find(key);
    if (!IsOwner() || (old != m_state.data.end() && old->second == value)) return;
    m_state.data[key] = value;
    m_stateChanged = true;
    m_waker.Wake();
}

void LanLobby::Service::SendState() {
    if (!std::exchange(m_stateChanged, false)) return;
    m_state.time = std::time(nullptr) + timeOffset;
    const std::string bytes = ToBytes(m_state);
    for (const Member& member : m_state.members)
        if (m_lines[member.id].Id()) m_lines[member.id].Add(StateMessage, bytes);
    m_waker.Wake();
}

bool LanLobby::Service::IsPlayer(const std::string& key) const {
    const auto players = m_state.data.find(LobbyPlayersKey);
    const std::string id = " " + std::to_string(IdOfPublicKey(key)) + " ";
    return players == m_state.data.end() || players->second.find(id) != std::string::npos;
}

// The missing may have gone on together. Of two games the one with more players stays, of equal ones that of the older
// owner: the other one has given him up and followed the next.
bool LanLobby::Service::YieldsTo(const LobbyListing& other) const {
    // Whoever was given up may still count himself here, until he hears of it.
    if (other.lobbyId != lobbyId || other.ownerKey == m_own.PublicKey()) return false;
    const auto ours = std::ranges::count_if(m_state.members, [&](const Member& one) { return IsPlayer(one.key); });
    ptrdiff_t theirs = 0;
    bool older = false;
    for (const FormerMember& one : m_state.former) {
        if (one.way == FormerMember::Left || !other.members.contains(one.key) || !IsPlayer(one.key)) continue;
        theirs++;
        older |= one.way == FormerMember::MissingOwner;
    }
    return theirs > ours || (theirs == ours && older);
}

void LanLobby::Service::LookForTheMissing() {
    const auto isMissed = [this](const FormerMember& one) {
        return one.way != FormerMember::Left && IsPlayer(one.key);
    };
    if (std::ranges::none_of(m_state.former, isMissed)) return;
    if (!m_search.valid()) {
        if (LanClock::now() < m_nextSearch) return;
        m_search = std::async(std::launch::async, [] { return SearchLanLobbies(); });
    } else if (m_search.wait_for(0s) == std::future_status::ready) {
        m_nextSearch = LanClock::now() + (m_state.members.size() > 1 ? SearchPeriodInCompany : SearchPeriod);
        const std::vector<LobbyListing> found = m_search.get();
        if (std::ranges::none_of(found, [this](const LobbyListing& other) { return YieldsTo(other); })) return;
        for (Connection& connection : m_connections)
            if (connection.role == Connection::ToMember) connection.link.Send(FarewellFrame);
        Lose();
    }
}

// ---- As a member ----

void LanLobby::Service::CallOwner() {
    const Member& owner = m_state.members.front();
    Socket socket = owner.address.IsLocalNetwork() ? Socket::Connect(owner.address) : Socket();
    m_connections.emplace_back(std::move(socket), m_secure, Connection::Calling, owner.address).member = owner.id;
    m_lastCall = LanClock::now();
}

void LanLobby::Service::CallOwnerAgain() {
    const auto isCall = [](const Connection& one) { return one.role == Connection::Calling && one.IsOpen(); };
    const auto open = static_cast<size_t>(std::ranges::count_if(m_connections, isCall));
    const bool soon = !open && LinksTo(Owner()).empty();
    if (open < MostCalls && LanClock::now() > m_lastCall + (soon ? RecallPeriod : CallPeriod)) CallOwner();
}

void LanLobby::Service::OnCallFailed(bool refused) {
    if (!m_entered) return Lose();
    if (m_doubtEnd ? !refused : !LinksTo(Owner()).empty()) return;
    m_cutOff |= !refused;
    FollowNextOwner(refused ? FormerMember::Left : FormerMember::MissingOwner);
}

void LanLobby::Service::Doubt() {
    if (!m_entered) return Lose();
    if (!m_doubtEnd) m_doubtEnd = LanClock::now() + longestSilence;
}

void LanLobby::Service::SayHello(Connection& connection) {
    if (connection.link.IsClosing() || std::exchange(connection.greeted, true)) return;
    if (!LinksTo(connection.member).empty()) return connection.link.Close();  // another call was answered sooner
    if (connection.link.OtherKey() != m_state.members.front().key) {
        connection.link.Close();
        return OnCallFailed(true);  // somebody else is there now
    }
    const uint64_t line = m_lines[connection.member].Id();
    connection.link.Send(
        HelloFrame,
        ToBytes(Hello{.passwordProof = m_passwordKey ? AnswerLock(*m_passwordKey, connection.link.Name()) : "",
                      .port = m_listener.Port(),
                      .returning = m_entered && !line,
                      .line = line}));
}

void LanLobby::Service::TakeWelcome(Connection& connection, std::string_view bytes) {
    const std::optional<Welcome> welcome = FromBytes<Welcome>(bytes);
    LanLine& line = m_lines[connection.member];
    if (!welcome || connection.member != Owner() || (line.Id() && line.Id() != welcome->line)) return Lose();
    if (!line.Id()) line.Begin(welcome->line, connection.link.Name(), SecureDatagrams::Calls);
    connection.role = Connection::ToOwner;
    m_doubtEnd.reset();
    m_cutOff = false;
}

void LanLobby::Service::TakeState(Connection& connection, std::string_view bytes) {
    std::optional<LobbyState> state = FromBytes<LobbyState>(bytes);
    if (!state || std::ranges::count(state->members, m_own.PublicKey(), &Member::key) != 1 ||
        state->members.front().key != connection.link.OtherKey())
        return Lose();
    state->members.front().address = connection.address;  // he doesn't know it himself
    for (Member& member : state->members)
        if (member.address.IsLoopback()) member.address.host = connection.address.host;  // on the owner's machine
    const std::vector<Member> before = std::exchange(m_state, std::move(*state)).members;
    constexpr int64_t LatestTime = int64_t{1} << 40;
    timeOffset = std::clamp<int64_t>(m_state.time, 0, LatestTime) - std::time(nullptr);
    if (!std::exchange(m_entered, true)) Report(LobbyEvent::Entered);
    for (const Member& member : before)
        if (!FindMember(member.id)) Report(LobbyEvent::MemberLeft, member.id);
}

// Another member has given up all who come before this one.
bool LanLobby::Service::HasWitness() const {
    return std::ranges::any_of(m_connections, [&](const Connection& caller) {
        const Member* member = FindMember(IdOfPublicKey(caller.link.OtherKey()));
        return caller.hello && caller.hello->returning && member && member->key == caller.link.OtherKey();
    });
}

// Sees to what follows when the link to the owner has ended. A refused call then shows that he has gone, an answered
// one that he hasn't. Silence shows nothing.
void LanLobby::Service::WatchOwner() {
    if (!m_doubtEnd) return;
    const LanClock::time_point now = LanClock::now();
    const bool isNext = m_state.members[1].id == m_own.Id();
    if (isNext ? HasWitness() : now > *m_doubtEnd) {
        m_cutOff = !isNext;
        return FollowNextOwner();
    }
    if (now > *m_doubtEnd + (m_state.members.size() > 2 ? ReturnTime : 0s)) return Lose();
    CallOwnerAgain();
}

void LanLobby::Service::FollowNextOwner(FormerMember::Way way) {
    if (m_cutOff && m_state.members[1].id == m_own.Id()) {
        // Only a witness ends this doubt.
        if (!m_doubtEnd) m_doubtEnd = LanClock::now();
        return;
    }
    m_doubtEnd.reset();
    for (Connection& connection : m_connections)
        if (connection.role == Connection::Calling) connection.link.Close();
    const uint64_t gone = Owner();
    m_state.former.push_back({m_state.members.front().key, way});
    m_state.members.erase(m_state.members.begin());
    m_lines.erase(gone);
    Report(LobbyEvent::MemberLeft, gone);
    IsOwner() ? void(m_returnEnd = LanClock::now() + ReturnTime) : CallOwner();
}

// ---- The handle ----

LanLobby::LanLobby(const Identity& own) : m_service(std::make_unique<Service>(own, nullptr, "")) {}
LanLobby::LanLobby(const Identity& own, const LobbyListing& lobby, std::string_view password)
    : m_service(std::make_unique<Service>(own, &lobby, password)) {}
LanLobby::~LanLobby() = default;

bool LanLobby::IsLost() const {
    std::lock_guard held(m_service->lock);
    return m_service->IsLost();
}

uint64_t LanLobby::Id() const { return m_service->lobbyId; }

int64_t LanLobby::Time() const {
    std::lock_guard held(m_service->lock);
    return std::time(nullptr) + m_service->timeOffset;
}

std::optional<LobbyEvent> LanLobby::TakeEvent() {
    std::lock_guard held(m_service->lock);
    return m_service->TakeEvent();
}

void LanLobby::SetLongestSilence(LanClock::duration silence) {
    std::lock_guard held(m_service->lock);
    m_service->longestSilence = silence;
}

LanLobby::LineState LanLobby::GetLineState(uint64_t member) const {
    std::lock_guard held(m_service->lock);
    return m_service->GetLineState(member);
}

std::string LanLobby::KeyOf(uint64_t member) const {
    std::lock_guard held(m_service->lock);
    return m_service->KeyOf(member);
}

std::vector<uint64_t> LanLobby::ListMembers(LanClock::duration time) const {
    std::lock_guard held(m_service->lock);
    return m_service->ListMembers(time);
}

bool LanLobby::Send(uint64_t member, std::string_view bytes) {
    std::lock_guard held(m_service->lock);
    return m_service->Send(member, bytes);
}

void LanLobby::SetData(const std::string& key, const std::string& value) {
    std::lock_guard held(m_service->lock);
    m_service->SetData(key, value);
}

void LanLobby::Remove(uint64_t member) {
    std::lock_guard held(m_service->lock);
    m_service->Remove(member);
}
