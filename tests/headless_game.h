/*
 * Builds a whole game without a window and can play it against a second process. The constructor
 * seeds the random numbers, loads rules and a map into the reference world and clones the head
 * world from it; frames then advance both worlds, and the destructor clears the state behind them.
 * Worlds, players, session and speed dial are globals, so two of these games can't live side by
 * side. To play together, the process forks once the game stands, so both sides begin with equal
 * worlds and exchange messages through a socket that takes the place of the network layer.
 */
#pragma once

#include <cstdlib>
#include <functional>
#include <memory>
#include <string>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include "core/files/settings.h"
#include "core/memory/bit_stream.h"
#include "core/random.h"
#include "core/text/parser.h"
#include "core/threads/world_slot.h"
#include "core/ui_clock.h"
#include "headless_steps.h"
#include "net/message_delivery.h"
#include "net/message_queue.h"
#include "net/network_layer.h"
#include "net/network_session.h"
#include "players/land/ownership_jobs.h"
#include "players/land/region_links.h"
#include "players/surrender.h"
#include "rule_data.h"
#include "rules/technologies/research.h"
#include "rules/units/unit_type.h"
#include "rules/units/values.h"
#include "script/script_steps.h"
#include "seams/turns.h"
#include "session/game_speed.h"
#include "session/game_speed_table.h"
#include "session/head_world.h"
#include "session/reference_step.h"
#include "session/worlds.h"
#include "state/game_parameters.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/technology.h"
#include "state/units/dummy_units.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "units/stand_ins.h"

// A game without a screen that always takes the same course: both worlds run in turns on one thread, from one seed.
class HeadlessGame {
  public:
    explicit HeadlessGame(const char* mapFile = "Maps/middle_sea.txt", unsigned seed = 1,
                          const RuleData::ModFiles& mod = {}) {
        if (!mod.empty()) rules.Mod(mod);
        EXPECT_EQ(rules.Load(), "");
        // Each of the three generators keeps a state of its own. If one were left out, two runs
        // from the same seed could part as soon as something drew from it.
        std::srand(seed);
        GetRandomEngine().seed(seed);
        SeedSimulationRandom(seed);
        KeepFPS = false;  // else the pace depends on the machine
        AutoSavePeriod = 0;
        ReadSpeedConfig();
        ResetTechnologyProgress();
        CreateReferenceWorld();
        {
            GuardedLoad guard;
            Parser reader;
            EXPECT_TRUE(reader.OpenFile(mapFile));
            map = std::make_unique<MapStruct>(reader, &setup, true);
        }
        BuildRegionLinks();
        TheSpeedDial = std::make_unique<SpeedDial>();
        TheSpeedDial->speeds.fill(1);  // a tick in each frame
        LocalPlayer = 0;
        PlayerTable[0].AI = false;
        Session.sessionState = InGame;
        Session.AllowedTick = 0;
        RecomputeProjectedValues(-1);
        // The clone waits until map, region links, players and projected values are ready, so both
        // worlds start equal. Whatever is changed later by hand has to be changed in both.
        headWorld = CloneWorldState(*referenceWorld);
        ResetSimulationPacing();
    }
    ~HeadlessGame() {
        DiscardDeferredScriptEvents();
        ForgetKnownPopulations();
        TeardownWorlds();
        FreeDummyUnits();
        TheSpeedDial.reset();
        map.reset();
        // The players are globals and outlive this object; without the reset the next game in the
        // process would inherit them.
        for (Player& player : PlayerTable) ResetPlayer(player);
        PlayerCount = 0;
        LocalPlayer = -1;
        InitNetworkSession();
    }

    static void Frame() { RunHeadlessFrame(); }
    // A frame may bring no tick, so frames are counted too: RunTo(50) gives up at frame 1050. The
    // failed assertion merely returns from here, and the caller goes on.
    static void RunTo(int64_t tick) {
        for (int frame = 0; referenceWorld->tick < tick; frame++) {
            ASSERT_LT(frame, tick + 1000) << "the game stands still at tick " << referenceWorld->tick;
            Frame();
        }
    }

    // Everybody can make such units.
    static void Teach(const char* unitType) {
        Technology& technology = *FindUnitTypeByName(unitType, true)->Tech;
        // Progress is written to the world of the current scope, and it is part of the
        // fingerprint, so teaching one world alone would make the two disagree.
        for (WorldState* world : {referenceWorld, headWorld}) {
            const WorldScope scope(world);
            for (int i = 0; i < PlayerCount; i++) SetTechnologyProgress(technology, i, technology.points);
        }
    }

    static uint32_t Fingerprint(const WorldState& world) { return WorldFingerprint(world); }

    RuleData rules;
    GameParameters setup;
    std::unique_ptr<MapStruct> map;
};

// Two processes of one game, joined by a socket. Packets are messages with their length in front.
class SocketLayer : public NetworkLayerLib {
  public:
    SocketLayer(int socket, uint64_t own, uint64_t other) : m_socket(socket), m_other(other) { ownPeerId = own; }
    ~SocketLayer() override { close(m_socket); }

    void SendToAll(const BitStream& message) override { Send(message); }
    void SendToPeer(const BitStream& message, uint64_t) override { Send(message); }
    // The length is peeked first, so one that has come in part stays in the socket for a later
    // call. For a message of 10 bytes the second read takes 14 and hands on the 10 behind the
    // length. It waits for a packet's missing rest.
    void ReceiveMessages() override {
        uint32_t length = 0;
        while (recv(m_socket, &length, sizeof length, MSG_PEEK | MSG_DONTWAIT) == sizeof length) {
            std::string packet(sizeof length + length, '\0');
            recv(m_socket, packet.data(), packet.size(), MSG_WAITALL);
            DispatchMessage(reinterpret_cast<const uint8_t*>(packet.data()) + sizeof length, length, m_other);
        }
    }
    int64_t GetServerTime() override { return 0; }

  private:
    void Send(const BitStream& message) {
        auto length = static_cast<uint32_t>(message.ByteCount());
        std::string packet(reinterpret_cast<const char*>(&length), sizeof length);
        packet.append(reinterpret_cast<const char*>(message.Data()), length);
        EXPECT_EQ(send(m_socket, packet.data(), packet.size(), MSG_NOSIGNAL), ssize_t(packet.size()));
    }
    int m_socket;
    uint64_t m_other;
};

// Runs `client` in a copy of this process that has joined the game, and `host` here. True when both were content.
inline bool PlayTogether(const std::function<void()>& host, const std::function<void()>& client, int clientSlot) {
    constexpr uint64_t HostId = 0x0110000100000001, ClientId = 0x0110000100000002;
    int sockets[2];
    if (socketpair(AF_UNIX, SOCK_STREAM, 0, sockets) != 0) return false;
    for (uint64_t id : {HostId, ClientId}) {
        NetPeer peer;
        peer.peerId = id;
        peer.started = true;
        peer.slot = id == HostId ? LocalPlayer : clientSlot;
        Session.connectedPeers.push_back(peer);
    }
    Session.hostPeerId = HostId;
    PlayerTable[clientSlot].AI = false;
    pid_t child = fork();
    if (child == 0) {
        close(sockets[0]);
        Session.layer = std::make_unique<SocketLayer>(sockets[1], ClientId, HostId);
        Session.isHost = false;
        LocalPlayer = clientSlot;
        // The client plays without a head world; a headless frame then skips the head world's
        // batch and steps the reference world.
        delete std::exchange(headWorld, nullptr);
        SetThreadWorldState(referenceWorld);
        client();
        // Leaves without running the destructors and exit handlers copied from the parent. A
        // failed check makes the exit status 1, which the parent sees in waitpid.
        _exit(testing::Test::HasFailure());
    }
    close(sockets[1]);
    Session.layer = std::make_unique<SocketLayer>(sockets[0], HostId, ClientId);
    host();
    int status = 1;
    waitpid(child, &status, 0);
    return status == 0;
}
