#pragma once

#include <array>
#include <cstdint>
#include <list>
#include <memory>
#include <string>
#include <vector>

#include "core/memory/deep_ptr.h"
#include "core/threads/relaxed.h"
#include "net/chat_log.h"
#include "net/network_game.h"
#include "state/unit_type_list.h"

class NetworkLayerLib;
struct Replay;
struct GameParameters;

enum SessionState : int32_t {
    NoSession = 0,
    InGame = 1,
    LobbyFailed = 5,
    CreatingLobby = 6,
    InGameRoom = 7,
    BrowsingLobbies = 8,
    EnteringLobby = 9,
};

// How far a client has come in joining a game.
enum JoinPhase : int32_t {
    JoinedNormally = 0,
    RejoinRequested = 1,
    RejoinAccepted = 2,
    RejoinDeclined = 3,
    AwaitingWorld = 4,
    Rejoined = 5,
    JoinDeclined = 6,
};

// A player's process, or one that watches.
struct NetPeer {
    bool ready = false;    // in the game room
    bool started = false;  // its game runs
    uint64_t peerId = 0;
    int64_t confirmedTick = -1;  // of a pause
    int64_t reachedTick = -1;    // of its world; -1 until it tells
    int64_t lastFollowed = -1;   // real tick at which the game didn't stand still for it
    int32_t slot = -1;           // the player that it controls
    int32_t secondSlot = -1;     // the one reserved for it while it controls none
    std::string name;
    std::string idText;  // knows a player again in another connection
    std::string accountId = "none";
    int32_t baseRating = 0;
    int32_t gamesCount = 0;
    int32_t rating = 0;
    int32_t shownRating = 0;
    bool ratedInSave = false;  // these are the values of a saved game; the account may have gone on since
    // In real ticks.
    int64_t lastHeard = -1;  // of one that left: the end of its notice
    int64_t noticeUntil = -1;
    int64_t chatPaidUntil = 0;
    bool buildsLate = false;  // once the others waited in vain for it to follow the owners of the land
    bool left = false;
    // Units that the player took from the reserve and hasn't placed yet, and those of them that it no longer held: they
    // don't appear.
    UnitTypeCountList unitsToPlace, reserveCredits;

    int32_t KnownSlot() const { return slot != -1 ? slot : secondSlot; }
    // Who has no world yet, or only watches, holds nobody up.
    bool IsWaitedFor() const { return started && KnownSlot() != -1; }
};
using PeerList = std::list<NetPeer>;

// Stays when a process comes back into the same lobby.
struct OwnArrival {
    NetPeer self;  // what the process said of itself
    uint64_t lobbyId = 0;
    bool late = false;  // into a running game, which may have changed its rating before
};

// When somebody comes or goes.
constexpr int64_t PeerNoticeTicks = 120;
constexpr int PeerSound = 43;

// All that the process knows about who plays. In single player it is the host of a session without a network layer.
struct NetworkSession {
    NetworkSession();
    ~NetworkSession();
    NetworkSession& operator=(NetworkSession&&);

    Relaxed<uint8_t> isHost = 1;  // who decides, also in the game room; in a game he has the head world
    Relaxed<int32_t> joinPhase = JoinedNormally;
    std::unique_ptr<NetworkLayerLib> layer;
    std::unique_ptr<NetworkLayerLib> retiredLayer;  // goes with the next frame
    int64_t lastPingTick = -90;                     // real tick; on a client of the last message from the host
    bool keepAliveEnabled = false;

    bool gameInfoReceived = false;
    std::string lobbyName;
    std::string lobbyPassword;
    uint64_t lobbyId = 0;
    uint64_t hostPeerId = 0;
    OwnArrival arrival;               // as a client
    PeerList connectedPeers;          // newest first
    PeerList laggingPeers;            // copies
    PeerList leftPeers;               // their players stay reserved
    std::list<ChatLogEntry> chatLog;  // newest first
    int32_t gameMode = 0;             // 0 Conquest, 1 Blitz, 2 Standoff
    DeepPtr<GameParameters> setup;
    std::array<int32_t, 6> localChecksums{};
    std::array<int32_t, 6> loadedChecksums{};
    std::array<std::array<int32_t, 6>, 3> modeChecksums{};  // by game mode
    std::array<int32_t, 3> modeRuleChecksums{};             // likewise, of the small files that none of the six covers
    bool checksumMismatch = false;
    bool RatedGame = false;
    bool RatingResultsSent = false;
    float reportedMaximum = 0;
    bool startReceived = false;
    bool startPending = false;
    bool repaintRequested = false;  // of the game room's map
    bool connectionLost = false;    // the lobby went away under a game; the game loop clears it
    int32_t sessionState = NoSession;
    int64_t sessionWord = 0;

    // How far the reference worlds may go. The host holds the head world there while the barrier is up.
    Relaxed<int64_t> AllowedTick = 0;
    int64_t lastHeartbeatTick = 0;  // client: how far the host lets it go, while it may stand still for a pause
    Relaxed<uint8_t> PauseBarrierActive = 0;
    Relaxed<uint8_t> PausePending = 0;
    bool pauseAwaited = false;  // host: not every peer has confirmed it yet
    int32_t PauseRequester = -1;
    bool PauseLimited = true;
    Relaxed<float> SpeedMultiplier = 1;
    Relaxed<int64_t> LastSlowDownUiTick = -1;
    Relaxed<uint32_t> SlowingMissile = 0;  // by its UID, whose flight slowed the game then
    Relaxed<float> paceOfSlowest = 1;      // host: the part of the full speed at which all players can follow

    // The next heartbeat to compare with, -1 for none.
    Relaxed<int64_t> EarliestHeartbeatTick = -1;
    Relaxed<int32_t> EarliestHeartbeatChecksum = -1;
    int32_t DesyncCount = 0;  // mismatches in a row
    bool FullSyncRequested = false;
    bool newHostAwaited = false;             // client: it hasn't said yet at which tick it goes on
    std::vector<uint64_t> fullSyncRequests;  // processes that wait for the state of the units

    std::shared_ptr<Replay> replayRecorder;
    std::shared_ptr<Replay> replayPlayer;
};
extern NetworkSession Session;
void InitNetworkSession();  // as it is in single player
GameParameters& GetSessionSetup();

void ResetNetworkSession();  // forgets the peers and the game; the set-up and the checksums stay
void LeaveNetworkSession();  // leaves the lobby first
NetPeer MakeOwnPeer();
void BecomeHost();  // of the session as it is
void StartHosting();
void ResumeHosting();  // a saved game, which brings its peers
// Asks the host for the game room, or with a name to come back into its running game.
void JoinSession(uint64_t hostPeerId, const char* reconnectName = nullptr);

// A whole world is on its way from the host: what it names will come.
bool IsWorldBeingReceived();

// A message named a unit that isn't there, or the worlds drifted apart. A client joins anew, the host copies its head
// world anew.
extern Relaxed<uint8_t> ResyncRequested;

uint64_t GetOwnPeerId();
bool IsValidPeerId(uint64_t id);  // of a person or a game server
int64_t GetSessionTimeMs();       // the same for all processes

std::string PeerIdToText(uint64_t id);
std::string GetPeerName(uint64_t peerId);
bool IsSlotReady(int slot);
NetPeer* FindHostPeer();
NetPeer* FindConnectedPeer(uint64_t peerId);
NetPeer* FindPeerById(uint64_t peerId);  // also among those that left
NetPeer* FindPeerOfSlot(int slot);       // likewise
NetPeer* FindPeerOfSide(int side);       // likewise, and who has given it up
// Where the message came from, by what this process knows of it. False: nobody whose messages count.
struct MessageSender;
bool IdentifySender(int id, uint64_t peerId, MessageSender& sender);

void MarkPeerLagging(uint64_t peerId, bool lagging);
int GetSlotBaseRating(int slot);  // -1 without a peer
int CountSlotPeers();
int CountValidPeers();
int CountStartedPlayers();
bool ListWaitingPeerNames(std::string& names);  // true when nobody is waited for
