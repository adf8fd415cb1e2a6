#include <algorithm>
#include <cstring>
#include <ctime>

#include "platform/lan_lobby_service.h"

// The room: who comes in and stays, and what all in it know.

namespace {

using namespace std::chrono_literals;

constexpr size_t MostMembers = 16, MostMembersOfAMachine = 6;
constexpr size_t MostStrangers = 32, MostStrangersOfAMachine = 4, MostCallsOfAMachine = 20;  // the last in a second
constexpr size_t MostFormerMembers = 256;  // who need no password; beyond it the oldest are newcomers again
constexpr uint64_t LobbyIdBase = 0x0186000000000000;

uint64_t RandomNumber() {
    uint64_t number = 0;
    std::memcpy(&number, RandomBytes(sizeof number).data(), sizeof number);
    return number | 1;
}

uint64_t MakeLobbyId() { return LobbyIdBase + static_cast<uint32_t>(RandomNumber() >> 32); }

}  // namespace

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

const LanLobby::Service::Member* LanLobby::Service::FindMember(uint64_t id) const {
    const auto member = std::ranges::find(m_state.members, id, &Member::id);
    return member == m_state.members.end() ? nullptr : &*member;
}

std::vector<LanLobby::Service::Connection*> LanLobby::Service::LinksTo(uint64_t member) {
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

// ---- The door ----

// Where the whole range is taken, any port does.
void LanLobby::Service::OpenDoor() {
    for (uint16_t i = 0; i < 2 * LanPortCount && !m_datagrams; i++) {  // somebody may have the port for datagrams
        m_listener = Socket::Listen(i < LanPortCount ? FirstLanPort + i : 0);
        if (m_listener) m_datagrams = Socket::OpenDatagrams(m_listener.Port());
    }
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

// ---- As the owner ----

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

// ---- As a member ----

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
