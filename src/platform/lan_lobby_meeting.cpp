#include <algorithm>

#include "platform/lan_lobby_service.h"
#include "platform/lan_search.h"

// How those who belong in a lobby find each other: members their owner, or the next one when he has gone, and an owner
// those who are missing.

namespace {

using namespace std::chrono_literals;

constexpr auto ReturnTime = 10s;  // to find the new owner
constexpr size_t MostCalls = 4;   // at once: packets get lost
constexpr LanClock::duration RecallPeriod = 200ms,
                             CallPeriod = 1s;  // between two calls, and while the last one is still open
constexpr auto SearchPeriod = 2s, SearchPeriodInCompany = 10s;  // for those who are missing

}  // namespace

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
