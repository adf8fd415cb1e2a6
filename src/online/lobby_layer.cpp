#include "online/lobby_layer.h"

#include <algorithm>
#include <utility>

#include <allegro5/keycodes.h>

#include "core/clock.h"
#include "core/failure.h"
#include "core/files/settings.h"
#include "core/memory/bit_stream.h"
#include "core/text/language.h"
#include "core/text/text.h"
#include "core/threads/thread_settings.h"
#include "net/message_delivery.h"
#include "net/message_queue.h"
#include "net/network_session.h"
#include "online/lobby_list.h"
#include "online/online_screens.h"
#include "online/reconnect_file.h"
#include "online/user_management.h"
#include "seams/loading.h"
#include "session/host_change.h"
#include "session/network_frame.h"
#include "session/peers.h"
#include "session/view/loading_screen.h"
#include "state/world_state.h"
#include "ui/event_pump.h"
#include "ui/input.h"

namespace {

constexpr size_t LongestSessionName = 63;
constexpr int CreatingText = 2428, EnteringText = 2429;

std::string_view BytesOf(const BitStream& message) {
    return {reinterpret_cast<const char*>(message.Data()), message.ByteCount()};
}

// The session removes a silent peer at its first sweep after the configured time; the link outlasts that.
LanClock::duration GetLongestSilence() {
    constexpr int64_t SweepTicks = 240, TicksOfASecond = 60;
    const int64_t timeout = std::max<int64_t>({ConnectionTimeout, SpectatorConnectionTimeout, 0});
    return std::chrono::seconds((timeout + SweepTicks) / TicksOfASecond);
}

void OnDisconnected() {
    const bool underGame = Session.sessionState == InGame;
    LeaveNetworkSession();
    if (underGame) Session.connectionLost = true;
}

template <class Change>
void ChangePresentPeers(Change change) {
    for (PeerList* peers : {&Session.connectedPeers, &Session.laggingPeers})
        for (NetPeer& peer : *peers) change(peer);
}

}  // namespace

LobbyLayer::LobbyLayer(std::string_view name) : sessionName(CutText(name, LongestSessionName)) {
    ownPeerId = ownerPeerId = GetOwnIdentity().Id();
}

LobbyLayer* GetLobbyLayer() { return dynamic_cast<LobbyLayer*>(Session.layer.get()); }

// ---- Coming and going ----

bool WaitForNetwork(const char* text) {
    Session.lastPingTick = GetRealTick();
    ProcessNetworkFrame();
    SleepForMilliseconds(10);
    if (!InterfaceReady) return true;
    ShowNetworkWaitScreen(text);
    for (const InputRecord* record = RunEventLoopStep(true); record; record = TakeInput())
        if (record->IsKeyPress(ALLEGRO_KEY_ESCAPE)) return false;
    return true;
}

bool LobbyLayer::Open(std::string_view name, std::unique_ptr<LanLobby> lobby, int waitText) {
    auto layer = std::make_unique<LobbyLayer>(name);
    Session.lobbyId = lobby->Id();
    Session.connectionLost = false;
    lobby->SetLongestSilence(GetLongestSilence());
    layer->m_lobby = std::move(lobby);
    Session.layer = std::move(layer);
    ProcessNetworkFrame();
    while (GetLobbyLayer() && !GetLobbyLayer()->m_entered)
        if (!WaitForNetwork(GetUIString(waitText))) LeaveNetworkSession();
    return IsNetworkGame();
}

std::unique_ptr<LanLobby> CreateLobby() {
    auto lobby = std::make_unique<LanLobby>(GetOwnIdentity());
    if (!lobby->IsLost()) return lobby;
    ShowAttentionPopup(GetUIString(LobbyNotOpen));
    return nullptr;
}

bool HostLobby(std::unique_ptr<LanLobby> lobby, std::string_view name) {
    Session.sessionState = CreatingLobby;
    if (!LobbyLayer::Open(name, std::move(lobby), CreatingText)) return false;
    WriteNewLobbyData();
    return true;
}

bool JoinLobby(const LobbyListing& lobby, std::string_view name, std::string_view password) {
    Session.sessionState = LobbyFailed;
    if (!IsOwnVersionAccepted()) return false;
    Session.sessionState = EnteringLobby;
    Session.isHost = false;
    return LobbyLayer::Open(name, std::make_unique<LanLobby>(GetOwnIdentity(), lobby, password), EnteringText);
}

void LobbyLayer::Disconnect() {
    std::lock_guard lock(m_lock);
    FlushBatch();
    m_lobby.reset();
}

void LobbyLayer::ClosePeer(uint64_t peerId) {
    std::lock_guard lock(m_lock);
    if (m_lobby) m_lobby->Remove(peerId);
}

void LobbyLayer::SetLobbyData(const std::string& key, const std::string& value) {
    std::lock_guard lock(m_lock);
    if (m_lobby) m_lobby->SetData(key, value);
}

int64_t LobbyLayer::GetServerTime() {
    std::lock_guard lock(m_lock);
    return m_lobby ? m_lobby->Time() : 0;
}

float LobbyLayer::GetBacklog(uint64_t peerId) {
    std::lock_guard lock(m_lock);
    return m_lobby ? std::chrono::duration<float>(m_lobby->GetLineState(peerId).backlog).count() : 0;
}

bool LobbyLayer::IsStillReceiving(uint64_t peerId) {
    using namespace std::chrono_literals;
    std::lock_guard lock(m_lock);
    if (!m_lobby) return false;
    const LanLobby::LineState line = m_lobby->GetLineState(peerId);
    return line.delay > 1s && line.silence < 3s;
}

std::string LobbyLayer::GetAccount(uint64_t peerId) {
    std::lock_guard lock(m_lock);
    return m_lobby ? AccountIdOf(m_lobby->KeyOf(peerId)) : "";
}

void LobbyLayer::OnMemberLeft(uint64_t member, uint64_t owner) {
    ChangePresentPeers([&](NetPeer& peer) {
        if (peer.peerId != member) return;
        peer.lastHeard = 0;
        peer.left = true;
    });
    if (member == ownerPeerId) {
        if (Session.sessionState != InGame || !referenceWorld) return OnDisconnected();
        ChangePresentPeers([](NetPeer& peer) { peer.lastHeard = peer.left ? 0 : GetRealTick(); });
        ownerPeerId = owner;
        ChangeHost(owner);
        RenewAccountsOfReconnectFile();
    }
    if (Session.isHost) RemoveLeftPeers();
}

// ---- Receiving ----

std::optional<LobbyEvent> LobbyLayer::TakeEvent() {
    std::lock_guard lock(m_lock);
    return m_lobby ? m_lobby->TakeEvent() : std::nullopt;
}

// Once it is disconnected the layer has no more events, and it is deleted only between two calls.
void LobbyLayer::ReceiveMessages() {
    m_inbox.Hear();
    while (std::optional<LobbyEvent> event = TakeEvent()) Handle(std::move(*event));
    if (Session.isHost) SendAwayBystanders();
}

// Who enters asks for the game at once. Who doesn't only keeps a place from others.
void LobbyLayer::SendAwayBystanders() {
    constexpr std::chrono::seconds LongestWait{30};
    std::lock_guard lock(m_lock);
    for (uint64_t member : m_lobby ? m_lobby->ListMembers(LongestWait) : std::vector<uint64_t>())
        if (!FindConnectedPeer(member)) m_lobby->Remove(member);
}

void LobbyLayer::Handle(LobbyEvent event) {
    switch (event.kind) {
        case LobbyEvent::Entered:
            m_entered = true;
            Session.hostPeerId = ownerPeerId = event.owner;
            break;
        case LobbyEvent::Lost:
            OnDisconnected();
            Session.sessionState = LobbyFailed;
            break;
        case LobbyEvent::MemberLeft:
            m_inbox.Forget(event.member);
            OnMemberLeft(event.member, event.owner);
            break;
        case LobbyEvent::Message:
            m_inbox.Take(event.member, std::move(event.bytes),
                         event.member == ownerPeerId ? LargestOwnerMessage : LargestMemberMessage);
    }
}

// ---- Sending ----

void LobbyLayer::SendPacketToAll(const std::string& packet) {
    if (!m_lobby) return;
    for (const NetPeer& peer : Session.connectedPeers)
        if (!peer.left) m_lobby->Send(peer.peerId, packet);
}

void LobbyLayer::FlushBatch() {
    if (!m_batch.IsEmpty()) SendPacketToAll(m_batch.TakePacket());
}

void LobbyLayer::SendToAll(const BitStream& message) {
    std::string_view bytes = BytesOf(message);
    std::lock_guard lock(m_lock);
    bool batching = m_batching[!IsMainThread()];
    if (batching && m_batch.Add(bytes)) return;
    FlushBatch();
    if (!batching || !m_batch.Add(bytes)) SendPacketToAll(PackPacket(bytes, PacketTypeOf(bytes)));
}

void LobbyLayer::SendToPeer(const BitStream& message, uint64_t peerId) {
    std::string packet = PackPacket(BytesOf(message), MessagePacket);
    std::lock_guard lock(m_lock);
    FlushBatch();
    if (m_lobby) m_lobby->Send(peerId, packet);
}

void LobbyLayer::BeginBatch() {
    std::lock_guard lock(m_lock);
    m_batching[!IsMainThread()] = true;
}

void LobbyLayer::EndBatch() {
    std::lock_guard lock(m_lock);
    m_batching[!IsMainThread()] = false;
    FlushBatch();
}
