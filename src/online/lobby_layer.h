#pragma once

#include <memory>
#include <mutex>
#include <string>
#include <string_view>

#include "net/message_delivery.h"
#include "net/network_layer.h"
#include "net/packet_inbox.h"
#include "net/packets.h"
#include "platform/lan_lobby.h"

// What a lobby tells about its game.
enum LobbyStatus {
    LobbyCreated = 1,
    LobbyOpen = 2,
    LobbyInGame = 3,
    LobbyStarting = 4,
    LobbyOfOtherVersion = 5,
    LobbyOfSavedGame = 6,  // for its own players alone
};

// The session's way to the other players: a lobby on the local network. A client reaches the host alone, and the host
// passes on what concerns all.
class LobbyLayer : public NetworkLayerLib {
  public:
    explicit LobbyLayer(std::string_view name);

    void SendToAll(const BitStream& message) override;
    void SendToPeer(const BitStream& message, uint64_t peerId) override;
    void ReceiveMessages() override;
    void ClosePeer(uint64_t peerId) override;
    void Disconnect() override;
    int64_t GetServerTime() override;
    float GetBacklog(uint64_t peerId) override;
    bool IsStillReceiving(uint64_t peerId) override;
    std::string GetAccount(uint64_t peerId) override;
    void BeginBatch() override;
    void EndBatch() override;

    void SetLobbyData(const std::string& key, const std::string& value);  // only the host's counts

    const std::string sessionName;

  private:
    friend bool HostLobby(std::unique_ptr<LanLobby> lobby, std::string_view name);
    friend bool JoinLobby(const LobbyListing& lobby, std::string_view name, std::string_view password);
    static bool Open(std::string_view name, std::unique_ptr<LanLobby> lobby, int waitText);

    std::optional<LobbyEvent> TakeEvent();
    void Handle(LobbyEvent event);
    void SendAwayBystanders();
    void OnMemberLeft(uint64_t member, uint64_t owner);
    void SendPacketToAll(const std::string& packet);
    void FlushBatch();

    std::mutex m_lock;  // keeps the order of what several threads send
    std::unique_ptr<LanLobby> m_lobby;
    bool m_entered = false;
    PacketInbox m_inbox;
    MessageBatch m_batch;
    bool m_batching[2] = {};  // the main thread, the others
};

LobbyLayer* GetLobbyLayer();  // the session's, or null

// A lobby of the local player that nobody finds yet. The session isn't touched. Null, and the player is told, when
// there can be none.
std::unique_ptr<LanLobby> CreateLobby();
// Both give the session a layer and wait for the lobby. On failure, or Escape, the session is left without one;
// after a failure to enter its state is LobbyFailed.
bool HostLobby(std::unique_ptr<LanLobby> lobby, std::string_view name);
bool JoinLobby(const LobbyListing& lobby, std::string_view name, std::string_view password = {});

// One pass of a wait for other players: the network, the text on the waiting screen, the input. False on Escape.
bool WaitForNetwork(const char* text);
