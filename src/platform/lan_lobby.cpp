#include "platform/lan_lobby.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <deque>
#include <list>
#include <mutex>
#include <poll.h>
#include <thread>

#include "core/memory/bit_stream.h"
#include "platform/lan_discovery.h"
#include "platform/lan_link.h"
#include "platform/wire_form.h"

namespace {

using namespace std::chrono_literals;

constexpr size_t MostMembers = 16, MostStrangers = 32;
constexpr size_t MostAdmitted = 256;  // who may return; beyond it those who have left are newcomers again
constexpr size_t MostUnreadBytes = size_t{16} << 20;  // of one member
constexpr auto GreetingTime = 4s;                     // to be admitted
constexpr auto ReturnTime = 10s;                      // to find the new owner
constexpr auto RecallPeriod = 200ms;                  // between two calls of an owner whose link has ended
constexpr uint64_t LobbyIdBase = 0x0186000000000000;

// The called side challenges, the caller answers with its hello and gets the state or is turned away.
enum FrameKind : char { ChallengeFrame = 1, HelloFrame, StateFrame, MessageFrame, TurnedAwayFrame };

struct Hello {
    std::string publicKey, signature, passwordKey;
    uint16_t port = 0;       // at which it would be the owner
    bool returning = false;  // a member whose owner has gone

    void Exchange(BitExchange& form) {
        form(publicKey);
        form(signature);
        form(passwordKey);
        form(port);
        form.Bit(returning);
    }
};

// What the caller signs: good for this challenge of this owner alone.
std::string HelloText(std::string_view challenge, uint64_t lobbyId, uint64_t ownerId) {
    return "lobby " + std::to_string(lobbyId) + " " + std::to_string(ownerId) + " " + std::string(challenge);
}

struct Member {
    uint64_t id = 0;
    LanAddress address;
};

// All that a member needs to become the owner.
struct LobbyState {
    int64_t time = 0;
    LobbyData data;
    std::vector<Member> members;  // the owner, then the others from the oldest on
    LobbyData admitted;           // the public key of everybody who has been in, by id

    void Exchange(BitExchange& form) {
        form(time);
        ExchangeTexts(form, data);
        ExchangeTexts(form, admitted);
        constexpr size_t MemberBits = 112;
        form.List(
            members,
            [](BitExchange& form, Member& member) {
                form.As<int64_t>(member.id);
                form(member.address.host);
                form(member.address.port);
            },
            MemberBits);
    }
};

struct Advertisement : LobbyListing {
    void Exchange(BitExchange& form) {
        form.As<int64_t>(lobbyId);
        form.As<int64_t>(ownerId);
        form(address.port);
        ExchangeTexts(form, data);
    }
};

struct SearchWish {
    std::vector<LobbyFilter> filters;

    void Exchange(BitExchange& form) {
        constexpr size_t LeastFilterBits = 64;
        form.List(
            filters,
            [](BitExchange& form, LobbyFilter& filter) {
                form(filter.key);
                form(filter.least);
                form(filter.most);
            },
            LeastFilterBits);
    }
    bool IsMetBy(const LobbyData& data) const {
        return std::ranges::all_of(filters, [&](const LobbyFilter& filter) {
            if (!data.contains(filter.key)) return false;
            long number = std::strtol(data.at(filter.key).c_str(), nullptr, 10);
            return number >= filter.least && number <= filter.most;
        });
    }
};

struct Connection {
    enum Role { Stranger, ToMember, Calling, ToOwner };

    Connection(Socket socket, Role role, LanAddress address) : link(std::move(socket)), role(role), address(address) {}

    LanLink link;
    Role role;
    LanAddress address;
    uint64_t member = 0;
    LanClock::time_point greetingEnd = LanClock::now() + GreetingTime;
    std::string challenge;
    std::optional<Hello> hello;  // while the answer is open
};

uint64_t MakeLobbyId() {
    uint32_t number = 0;
    std::memcpy(&number, RandomBytes(sizeof number).data(), sizeof number);
    return LobbyIdBase + number;
}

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

    std::mutex lock;
    const uint64_t lobbyId;
    int64_t timeOffset = 0;
    LanClock::duration longestSilence = 15s;

  private:
    uint64_t Owner() const { return m_state.members.front().id; }
    bool IsMember(uint64_t id) const { return std::ranges::count(m_state.members, id, &Member::id); }
    Connection* FindConnection(uint64_t member);
    void Report(LobbyEvent::Kind kind, uint64_t member = 0, std::string bytes = {});
    void Lose();

    void Run();
    void Wait(std::unique_lock<std::mutex>& held);
    void Step();
    void Serve(Connection& connection);
    void OnEnded(Connection& connection);
    void Attach(Connection& connection, Connection::Role role, size_t largestFrame);

    // As the owner
    void BecomeOwner();
    std::vector<std::string> Advertise(std::string_view wish);
    void AcceptStrangers();
    bool IsProved(const Hello& hello, const Connection& connection) const;
    bool MayEnter(const Hello& hello, const Connection& connection) const;
    void AnswerHello(Connection& connection);
    void ForgetThoseWhoLeft();
    void TurnAway(Connection& connection);
    void DropAbsentMembers();
    void SendState();

    // As a member
    void CallOwner();
    void SayHello(Connection& connection, std::string_view challenge);
    void TakeState(Connection& connection, std::string_view bytes);
    void RecallOwner();
    bool HasWitness() const;
    void FollowNextOwner();

    const Identity m_own;
    std::string m_passwordKey;
    LobbyState m_state;
    bool m_entered = false, m_lost = false, m_leaving = false, m_stateChanged = false;
    LanClock::time_point m_returnEnd;

    // The link to the owner has ended, and it isn't known yet which of the two is gone.
    struct Doubt {
        LanClock::time_point end, nextCall;
    };
    std::optional<Doubt> m_doubt;
    bool m_cutOff = false;  // perhaps: an owner was given up who never refused a call

    Socket m_listener = Socket::Listen();
    std::list<Connection> m_connections;
    std::map<uint64_t, std::vector<std::string>> m_held;  // for members who are changing their owner
    std::deque<LobbyEvent> m_events;
    std::map<uint64_t, size_t> m_unreadBytes;

    Waker m_waker;
    std::thread m_thread;
    std::unique_ptr<LanBeacon> m_beacon;
};

LanLobby::Service::Service(const Identity& own, const LobbyListing* lobby, std::string_view password)
    : lobbyId(lobby ? lobby->lobbyId : MakeLobbyId()), m_own(own) {
    std::lock_guard held(lock);
    m_state.members = {lobby ? Member{lobby->ownerId, lobby->address} : Member{own.Id(), {}}};
    if (lobby) {
        auto passwordLock = lobby->data.find(LobbyPasswordKey);
        if (passwordLock != lobby->data.end()) m_passwordKey = MakePasswordKey(passwordLock->second, password);
        IsOwner() ? Lose() : CallOwner();
    } else {
        m_state.admitted[std::to_string(own.Id())] = own.PublicKey();
        BecomeOwner();
        m_entered = m_listener && m_beacon->IsListening();
        m_entered ? Report(LobbyEvent::Entered) : Lose();
    }
    m_thread = std::thread(&Service::Run, this);
}

LanLobby::Service::~Service() {
    {
        std::lock_guard held(lock);
        m_leaving = true;
        m_listener = {};
        for (Connection& connection : m_connections) connection.link.Close();
    }
    m_waker.Wake();
    m_thread.join();
}

Connection* LanLobby::Service::FindConnection(uint64_t member) {
    for (Connection& connection : m_connections) {
        bool admitted = connection.role == Connection::ToMember || connection.role == Connection::ToOwner;
        if (admitted && connection.member == member && !connection.link.IsClosing()) return &connection;
    }
    return nullptr;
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
    bool reachable = IsOwner() ? IsMember(member) && member != m_own.Id() : !m_lost && member == Owner();
    if (!reachable || bytes.size() > (IsOwner() ? LargestOwnerMessage : LargestMemberMessage)) return false;
    if (Connection* connection = FindConnection(member)) {
        connection->link.Send(MessageFrame, bytes);
        if (connection->link.HasOutput()) m_waker.Wake();
    } else {
        m_held[member].emplace_back(bytes);
    }
    return true;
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
    constexpr int LongestWaitMs = 100;
    std::vector<pollfd> waits{{m_waker.Descriptor(), POLLIN, 0}, {m_listener.Descriptor(), POLLIN, 0}};
    for (const Connection& connection : m_connections)
        waits.push_back({connection.link.Descriptor(), short(POLLIN | (connection.link.HasOutput() ? POLLOUT : 0)), 0});
    held.unlock();
    poll(waits.data(), waits.size(), LongestWaitMs);
    held.lock();
    m_waker.Reset();
}

void LanLobby::Service::Step() {
    if (m_listener) AcceptStrangers();
    for (auto connection = m_connections.begin(); connection != m_connections.end();) {
        Serve(*connection);
        bool greeting = connection->role == Connection::Stranger || connection->role == Connection::Calling;
        if (!connection->link.IsOver() && !(greeting && LanClock::now() > connection->greetingEnd + GreetingTime)) {
            ++connection;
            continue;
        }
        OnEnded(*connection);
        connection = m_connections.erase(connection);
    }
    if (m_doubt && !m_lost && !m_leaving) RecallOwner();
    if (!IsOwner() || m_leaving) return;
    DropAbsentMembers();
    SendState();
}

void LanLobby::Service::Serve(Connection& connection) {
    connection.link.longestSilence = longestSilence;
    connection.link.Transfer();
    while (std::optional<LanLink::Frame> frame = connection.link.TakeFrame()) {
        bool fromOwner = connection.role == Connection::Calling || connection.role == Connection::ToOwner;
        bool admitted = connection.role == Connection::ToMember || connection.role == Connection::ToOwner;
        if (frame->kind == MessageFrame && admitted)
            Report(LobbyEvent::Message, connection.member, std::move(frame->body));
        else if (frame->kind == ChallengeFrame && connection.role == Connection::Calling)
            m_doubt ? Lose()
                    : SayHello(connection, frame->body);  // he is still there, and has gone on without this one
        else if (frame->kind == StateFrame && fromOwner)
            TakeState(connection, frame->body);
        else if (frame->kind == HelloFrame && connection.role == Connection::Stranger && !connection.hello)
            connection.hello = FromBytes<Hello>(frame->body).value_or(Hello());
        else
            fromOwner ? Lose() : TurnAway(connection);
        if (connection.role == Connection::ToMember && m_unreadBytes[connection.member] > MostUnreadBytes)
            TurnAway(connection);
    }
    if (connection.hello && !connection.link.IsClosing()) AnswerHello(connection);
}

void LanLobby::Service::OnEnded(Connection& connection) {
    if (connection.link.IsClosing() || connection.role == Connection::Stranger) return;
    if (connection.role == Connection::ToMember) return Remove(connection.member);
    if (!m_entered) return Lose();
    if (connection.role == Connection::ToOwner) {
        m_doubt = {LanClock::now() + longestSilence, LanClock::now()};
    } else if (connection.link.WasRefused() || !m_doubt) {
        m_cutOff |= !connection.link.WasRefused();
        FollowNextOwner();
    }
}

void LanLobby::Service::Attach(Connection& connection, Connection::Role role, size_t largestFrame) {
    connection.role = role;
    connection.link.largestFrame = largestFrame;
    for (const std::string& bytes : m_held[connection.member]) connection.link.Send(MessageFrame, bytes);
    m_held.erase(connection.member);
}

// ---- As the owner ----

void LanLobby::Service::BecomeOwner() {
    m_returnEnd = LanClock::now() + ReturnTime;
    m_beacon =
        std::make_unique<LanBeacon>(LanService::Lobbies, [this](std::string_view wish) { return Advertise(wish); });
}

std::vector<std::string> LanLobby::Service::Advertise(std::string_view wish) {
    std::lock_guard held(lock);
    if (!IsOwner() || m_leaving || !FromBytes<SearchWish>(wish).value_or(SearchWish()).IsMetBy(m_state.data)) return {};
    return {ToBytes(Advertisement{{lobbyId, m_own.Id(), {0, m_listener.Port()}, m_state.data}})};
}

void LanLobby::Service::AcceptStrangers() {
    LanAddress from;
    while (Socket socket = m_listener.Accept(from)) {
        if (m_lost || !from.IsLocalNetwork() || m_connections.size() >= MostMembers + MostStrangers) continue;
        Connection& stranger = m_connections.emplace_back(std::move(socket), Connection::Stranger, from);
        stranger.challenge = RandomBytes(32);
        stranger.link.Send(ChallengeFrame, stranger.challenge);
    }
}

bool LanLobby::Service::IsProved(const Hello& hello, const Connection& connection) const {
    return IsSignedBy(hello.publicKey, HelloText(connection.challenge, lobbyId, m_own.Id()), hello.signature);
}

bool LanLobby::Service::MayEnter(const Hello& hello, const Connection& connection) const {
    uint64_t id = IdOfPublicKey(hello.publicKey);
    if (!IsOwner() || id == m_own.Id() || !IsProved(hello, connection)) return false;
    if (!IsMember(id) && (hello.returning || m_state.members.size() >= MostMembers)) return false;
    auto known = m_state.admitted.find(std::to_string(id));
    if (known != m_state.admitted.end()) return known->second == hello.publicKey;
    auto passwordLock = m_state.data.find(LobbyPasswordKey);
    return passwordLock == m_state.data.end() || KeyOpensLock(passwordLock->second, hello.passwordKey);
}

void LanLobby::Service::AnswerHello(Connection& connection) {
    // The caller may have noticed sooner that the owner has gone.
    if (!IsOwner() && LanClock::now() < connection.greetingEnd) return;
    Hello hello = *std::exchange(connection.hello, std::nullopt);
    if (!MayEnter(hello, connection)) return TurnAway(connection);
    connection.member = IdOfPublicKey(hello.publicKey);
    if (!hello.returning || FindConnection(connection.member)) Remove(connection.member);  // its former self
    if (!IsMember(connection.member))
        m_state.members.push_back({connection.member, {connection.address.host, hello.port}});
    m_state.admitted[std::to_string(connection.member)] = hello.publicKey;
    if (m_state.admitted.size() > MostAdmitted) ForgetThoseWhoLeft();
    m_state.time = std::time(nullptr) + timeOffset;
    connection.link.Send(StateFrame, ToBytes(m_state));
    Attach(connection, Connection::ToMember, LargestMemberMessage);
    m_stateChanged = true;
    SendState();
}

void LanLobby::Service::ForgetThoseWhoLeft() {
    LobbyData present;
    for (const Member& member : m_state.members) {
        const std::string id = std::to_string(member.id);
        present[id] = m_state.admitted[id];
    }
    m_state.admitted.swap(present);
}

void LanLobby::Service::TurnAway(Connection& connection) {
    bool member = connection.role == Connection::ToMember && !connection.link.IsClosing();
    connection.link.Send(TurnedAwayFrame);
    connection.link.Close();
    if (member) Remove(connection.member);
}

void LanLobby::Service::Remove(uint64_t member) {
    if (!IsOwner() || member == m_own.Id() || !IsMember(member)) return;
    std::erase_if(m_state.members, [&](const Member& one) { return one.id == member; });
    if (Connection* connection = FindConnection(member)) TurnAway(*connection);
    m_held.erase(member);
    Report(LobbyEvent::MemberLeft, member);
    m_stateChanged = true;
    m_waker.Wake();
}

void LanLobby::Service::DropAbsentMembers() {
    if (LanClock::now() < m_returnEnd) return;
    for (const Member& member : std::vector(m_state.members))
        if (!FindConnection(member.id)) Remove(member.id);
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
    std::string bytes = ToBytes(m_state);
    for (Connection& connection : m_connections)
        if (connection.role == Connection::ToMember) connection.link.Send(StateFrame, bytes);
}

// ---- As a member ----

void LanLobby::Service::CallOwner() {
    const Member& owner = m_state.members.front();
    Socket socket = owner.address.IsLocalNetwork() ? Socket::Connect(owner.address) : Socket();
    Connection& call = m_connections.emplace_back(std::move(socket), Connection::Calling, owner.address);
    call.member = owner.id;
    call.link.largestFrame = LargestMemberMessage;
}

void LanLobby::Service::SayHello(Connection& connection, std::string_view challenge) {
    connection.link.Send(HelloFrame, ToBytes(Hello{.publicKey = m_own.PublicKey(),
                                                   .signature = m_own.Sign(HelloText(challenge, lobbyId, Owner())),
                                                   .passwordKey = m_passwordKey,
                                                   .port = m_listener.Port(),
                                                   .returning = m_entered}));
}

void LanLobby::Service::TakeState(Connection& connection, std::string_view bytes) {
    std::optional<LobbyState> state = FromBytes<LobbyState>(bytes);
    if (!state || std::ranges::count(state->members, m_own.Id(), &Member::id) != 1 ||
        state->members.front().id != Owner())
        return Lose();
    state->members.front().address = connection.address;  // he doesn't know it himself
    for (Member& member : state->members)
        if (member.address.IsLoopback()) member.address.host = connection.address.host;  // on the owner's machine
    std::vector<Member> before = std::exchange(m_state, std::move(*state)).members;
    constexpr int64_t LatestTime = int64_t{1} << 40;
    timeOffset = std::clamp<int64_t>(m_state.time, 0, LatestTime) - std::time(nullptr);
    if (connection.role == Connection::Calling) Attach(connection, Connection::ToOwner, LargestOwnerMessage);
    m_cutOff = false;
    if (!std::exchange(m_entered, true)) Report(LobbyEvent::Entered);
    for (const Member& member : before)
        if (!IsMember(member.id)) Report(LobbyEvent::MemberLeft, member.id);
}

// Another member has given up all who come before this one.
bool LanLobby::Service::HasWitness() const {
    return std::ranges::any_of(m_connections, [&](const Connection& caller) {
        const std::optional<Hello>& hello = caller.hello;
        return hello && hello->returning && IsMember(IdOfPublicKey(hello->publicKey)) && IsProved(*hello, caller);
    });
}

// A refused call shows that the owner has gone, an answered one that he hasn't. Silence shows nothing.
void LanLobby::Service::RecallOwner() {
    const LanClock::time_point now = LanClock::now();
    const bool isNext = m_state.members[1].id == m_own.Id();
    if (isNext ? HasWitness() : now > m_doubt->end) {
        m_cutOff = !isNext;
        return FollowNextOwner();
    }
    if (now > m_doubt->end + (m_state.members.size() > 2 ? ReturnTime : 0s)) return Lose();
    if (now < m_doubt->nextCall || std::ranges::count(m_connections, Connection::Calling, &Connection::role)) return;
    m_doubt->nextCall = now + RecallPeriod;
    CallOwner();
}

void LanLobby::Service::FollowNextOwner() {
    if (m_cutOff && m_state.members[1].id == m_own.Id()) {
        // Only a witness ends this doubt.
        if (!m_doubt) m_doubt = {LanClock::now(), LanClock::now()};
        return;
    }
    m_doubt.reset();
    for (Connection& connection : m_connections)
        if (connection.role == Connection::Calling) connection.link.Close();
    uint64_t gone = Owner();
    m_state.members.erase(m_state.members.begin());
    m_held.erase(gone);
    Report(LobbyEvent::MemberLeft, gone);
    IsOwner() ? BecomeOwner() : CallOwner();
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

std::vector<LobbyListing> SearchLanLobbies(const std::vector<LobbyFilter>& filters) {
    std::vector<LobbyListing> lobbies;
    for (const LanAnswer& answer : AskLan(LanService::Lobbies, ToBytes(SearchWish{filters}))) {
        if (lobbies.size() == MostLobbiesOfASearch) break;
        std::optional<Advertisement> lobby = FromBytes<Advertisement>(answer.bytes);
        if (!lobby || std::ranges::count(lobbies, lobby->lobbyId, &LobbyListing::lobbyId)) continue;
        lobby->address.host = answer.from.host;
        lobbies.push_back(std::move(*lobby));
    }
    return lobbies;
}
