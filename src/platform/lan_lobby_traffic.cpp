#include <algorithm>
#include <poll.h>

#include "platform/lan_lobby_service.h"

// What is carried between the members of a lobby, and the thread that carries it.

namespace {

using namespace std::chrono_literals;

constexpr size_t MostUnreadBytes = size_t{16} << 20, MostUnreadOwnerBytes = size_t{256} << 20;
constexpr size_t MostWaitingBytes = 2 * LargestOwnerMessage;  // for one member

}  // namespace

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
