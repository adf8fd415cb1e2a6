#pragma once

// A long war on the Middle Sea without a screen, with computer players and scripted persons, alone or with a client in
// a process of its own. A seed always gives the same game. It holds when every command took effect exactly once, all
// worlds agree whenever they stand at one tick, and nobody asks for a resynchronisation.

#include <csignal>
#include <cstring>
#include <deque>
#include <fstream>
#include <map>
#include <sys/socket.h>
#include <sys/un.h>
#include <sys/wait.h>
#include <unistd.h>

#include "core/files/folders.h"
#include "free_match.h"
#include "net/message_queue.h"
#include "net/network_layer.h"
#include "players/relations.h"
#include "scripted_person.h"
#include "session/head_world.h"
#include "session/replay.h"
#include "session/simulation_tick.h"
#include "units/unit_ids.h"
#include "world_digest.h"

struct LongGameChoice {
    unsigned seed = 1;
    int64_t ticks = 216000;
    bool withClient = false;
    int renewalTicks = 1500;
    bool explained = false;  // a failure is played again from where the worlds last agreed, and watched at each tick
};

struct LongGameReport {
    std::string failure;  // the first one; empty when the game held
    int64_t tick = 0;
    int commands = 0, pauses = 0, rebuilds = 0;
    int comparisons = 0, clientComparisons = 0;
    size_t units = 0;
    uint32_t fingerprint = 0;
};

// Joins two processes that take turns, so that their game doesn't depend on the machine. What one has sent in its turn
// the other finds in its inbox.
class TurnLayer : public NetworkLayerLib {
  public:
    static constexpr uint64_t HostId = 0x0110000100000001, ClientId = 0x0110000100000002;
    enum Kind : char { Message, Digest, Farewell, Trace, Copy };
    struct Packet {
        Kind kind;
        std::string bytes;
    };

    TurnLayer(int socket, uint64_t own) : m_socket(socket) { ownSteamId = own; }
    ~TurnLayer() override { close(m_socket); }
    // What was written for the old connection is dropped.
    void Reconnect(int socket) {
        close(std::exchange(m_socket, socket));
        m_outbox.clear();
    }

    std::deque<Packet> inbox;
    std::deque<std::string> traces;
    std::string copy;      // the last word about one
    bool delayed = false;  // nothing arrives

    // What the client has taken out of its reserve before the host's answer took effect, by type.
    std::map<int32_t, int> takenAhead;
    void CountTakenUnit(BitStream message, int change) {
        constexpr size_t payload = 72;
        int32_t type = 0;
        uint8_t player = 0;
        message.SetReadPosition(payload);
        if (message.ReadInt32(type) && message.ReadByte(player) && player == LocalPlayer) takenAhead[type] += change;
    }

    void Send(Kind kind, const void* bytes, size_t size) {
        const auto length = static_cast<uint32_t>(size);
        m_outbox.append(1, kind).append(reinterpret_cast<const char*>(&length), sizeof length);
        m_outbox.append(static_cast<const char*>(bytes), size);
    }
    void Send(Kind kind, const WorldDigest& digest) {
        Send(kind, digest.numbers.data(), digest.numbers.size() * sizeof(double));
    }
    static WorldDigest ReadDigest(const std::string& bytes) {
        WorldDigest digest;
        digest.numbers.resize(bytes.size() / sizeof(double));
        std::memcpy(digest.numbers.data(), bytes.data(), bytes.size());
        return digest;
    }
    void EndTurn() {
        const auto length = static_cast<uint32_t>(m_outbox.size());
        m_outbox.insert(0, reinterpret_cast<const char*>(&length), sizeof length);
        send(m_socket, m_outbox.data(), m_outbox.size(), MSG_NOSIGNAL);
        m_outbox.clear();
    }
    // False when the other process is gone.
    bool AwaitTurn() {
        uint32_t length = 0;
        if (recv(m_socket, &length, sizeof length, MSG_WAITALL) != sizeof length) return false;
        std::string turn(length, '\0');
        if (length && recv(m_socket, turn.data(), length, MSG_WAITALL) != ssize_t(length)) return false;
        for (size_t at = 0; at < turn.size(); at += 1 + sizeof length + length) {
            std::memcpy(&length, &turn[at + 1], sizeof length);
            std::string bytes = turn.substr(at + 1 + sizeof length, length);
            if (turn[at] == Trace)
                traces.push_back(std::move(bytes));
            else if (turn[at] == Copy)
                copy = std::move(bytes);
            else
                inbox.push_back({Kind(turn[at]), std::move(bytes)});
        }
        return true;
    }

    void SendToAll(const BitStream& message) override {
        if (message.Data()[0] == ID_TAKE_RESERVE_UNIT) CountTakenUnit({message.Data(), message.ByteCount()}, 1);
        Send(Message, message.Data(), message.ByteCount());
    }
    void SendToPeer(const BitStream& message, uint64_t) override { SendToAll(message); }
    void ReceiveMessages() override {
        for (; !delayed && !inbox.empty() && inbox.front().kind == Message; inbox.pop_front())
            DispatchMessage(reinterpret_cast<const uint8_t*>(inbox.front().bytes.data()), inbox.front().bytes.size(),
                            ownSteamId == HostId ? ClientId : HostId);
    }
    int64_t GetServerTime() override { return 0; }

  private:
    int m_socket;
    std::string m_outbox;
};

// Copies of this process that wait until the game has failed, to play it again from there. Worlds may have parted a
// while before it shows, so the last but one counts.
class WaitingCopies {
  public:
    // Returns in the copy once it is needed, with the process that says so.
    pid_t Leave(pid_t watched, TurnLayer* layer) {
        End(SIGKILL);
        m_older = m_newer;
        sigset_t signals;
        sigemptyset(&signals);
        sigaddset(&signals, SIGUSR1);
        sigprocmask(SIG_BLOCK, &signals, nullptr);
        m_newer = fork();
        if (m_newer != 0) return 0;
        m_older = 0;
        if (layer) layer->Reconnect(-1);  // or the others wouldn't see its end
        const timespec patience{.tv_sec = 5, .tv_nsec = 0};
        siginfo_t signal;
        while (sigtimedwait(&signals, &signal, &patience) != SIGUSR1)
            if (kill(watched, 0) != 0) _exit(1);
        return signal.si_pid;
    }
    void PlayAgain() {
        if (!m_older) std::swap(m_older, m_newer);
        End(SIGUSR1);
    }
    pid_t Newest() const { return m_newer; }

  private:
    void End(int signal) {
        if (m_older == 0) return;
        kill(m_older, signal);
        waitpid(std::exchange(m_older, 0), nullptr, 0);
    }
    pid_t m_older = 0, m_newer = 0;
};

// Tells since when each fact differs between two worlds, of those that still do.
class DifferenceTrace {
  public:
    void Compare(const WorldDigest& one, const WorldDigest& other) {
        auto now = one.ListDifferences(other);
        std::erase_if(m_since, [&](const auto& entry) { return !now.contains(entry.first); });
        for (auto& [subject, text] : now) m_since.try_emplace(subject, one.Tick(), std::move(text));
    }
    void Print(const char* worlds) const {
        std::multimap<int64_t, const std::string*> byTick;
        for (const auto& [subject, entry] : m_since) byTick.emplace(entry.first, &entry.second);
        int left = 40;
        for (const auto& [tick, text] : byTick)
            if (left-- > 0)
                std::printf("%s, since tick %lld: %s\n", worlds, static_cast<long long>(tick), text->c_str());
    }

  private:
    std::map<WorldDigest::Subject, std::pair<int64_t, std::string>> m_since;
};

// The caller has set the data and the user folder.
class LongGame {
  public:
    explicit LongGame(const LongGameChoice& choice)
        : m_choice(choice), m_match({.seed = choice.seed, .idlePerson = HostSide}), m_random(choice.seed) {
        constexpr float TicksOfAMinute = 1200;  // as the setting counts them
        AutoFlushCountdown = AutoFlushPeriod = static_cast<float>(choice.renewalTicks) / TicksOfAMinute;
        if (choice.withClient) PlayerTable[ClientSide].AI = false;
        for (int side : {HostSide, ClientSide}) PlayerTable[side].NoSurrender = Player::SurrendersByOrder;
        CurrentMap->TimeToFinish = 0;
        referenceWorld->peaceTimer = 0;
        RebuildHeadWorld();
        NoteStartOfReplay();
    }
    ~LongGame() { AutoFlushPeriod = m_usualFlushPeriod; }

    LongGameReport Play() {
        const pid_t client = m_choice.withClient ? StartClient() : 0;
        ScriptedPerson person(m_choice.seed);
        for (int idle = 0; Holds(person) && Tick() < m_lastTick;) {
            const int64_t before = Tick();
            KeepTheWarGoing();
            Frame(person);
            CompareWorlds();
            if (client) LetClientPlay();
            LeaveCopy();
            idle = Tick() == before ? idle + 1 : 0;
            if (idle > MostIdleFrames) Fail(referenceWorld->gameOver ? "the game is over" : "the game stands still");
        }
        if (client) EndClient(client);
        ReadLog();
        if (m_traced) EndTrace();
        if (!m_report.failure.empty()) m_copies.PlayAgain();
        m_report.tick = Tick();
        m_report.commands += person.commands;
        m_report.pauses += person.pauses;
        m_report.units = referenceWorld->units.size();
        m_report.fingerprint = WorldFingerprint(*referenceWorld);
        return m_report;
    }

    // Plays the recording, goes back to its middle and plays on. Gives what differs at the end; the game itself is
    // over.
    std::string DescribeReplayDifferences() {
        const int64_t end = Tick();
        ApplyDueMessages();
        const WorldDigest played(*referenceWorld);
        std::string differences;
        Session.replayRecorder->NoteEnd();  // it may be some ticks behind the last message
        if (!Session.replayRecorder->WriteFile("game.bin") || !LoadReplay("game.bin")) return "It can't be replayed";
        Replay& replay = *Session.replayPlayer;
        for (int showing = 0; showing < 2; showing++) {
            for (FeedReplay(); Tick() < end && CanAdvanceReferenceWorld(); FeedReplay()) StepReferenceTick();
            ApplyDueMessages();
            differences += played.DescribeDifferences(WorldDigest(*referenceWorld));
            replay.GoBackTo(end / 2);
        }
        return differences;
    }

    // Before each tick of a world: what a game that is played again is watched by.
    static void NoteTick() {
        if (m_traced) m_traced->TraceWorld();
    }

  private:
    static constexpr int HostSide = 0, ClientSide = 1;
    static constexpr int MostIdleFrames = 1000;

    static int64_t Tick() { return referenceWorld->tick; }
    bool OneIn(unsigned n) { return m_random() % n == 0; }

    void Fail(const std::string& why) {
        if (m_report.failure.empty()) m_report.failure = "tick " + std::to_string(Tick()) + ": " + why;
    }
    bool Holds(const ScriptedPerson& person) {
        if (!person.complaint.empty()) Fail(person.complaint);
        if (!headWorld && ResyncRequested) Fail("a message names a unit that is missing");
        return m_report.failure.empty();
    }

    void ReadLog() {
        std::ifstream log(UserPath("Fatal.txt"));
        for (std::string line; std::getline(log, line);)
            if (line.find("Resynchronisation") != line.npos || line.find("refused") != line.npos) Fail(line);
    }

    // The steps of the game loop, in its order.
    void Frame(ScriptedPerson& person) {
        const float countdown = AutoFlushCountdown;
        CurrentMap->GlobalPollution = 0;  // it would end the game
        UITick++;
        UpdateProducibleUnitTypes();
        if (headWorld) RunHeadWorldBatch();
        StepOwnershipMapJobs();
        StepHandoff = MainTurn;
        ProcessNetworkFrame();
        person.Act();
        UpdateVotes();
        StepReferenceWorld();
        if (headWorld) RunAICyclesInTurn();
        m_report.rebuilds += AutoFlushCountdown > countdown;
    }

    // Neighbours in the list of players are at war, and the persons get gifts to accept.
    void KeepTheWarGoing() {
        if (Tick() >= m_nextDeclaration) {
            constexpr int64_t DeclarationPeriod = 20000;
            m_nextDeclaration = Tick() + DeclarationPeriod;
            for (int player = 0; player + 1 < PlayerCount; player++)
                if (PlayerTable[player].Active && PlayerTable[player + 1].Active && !IsAlliedWith(player, player + 1))
                    ChangeRelation(player, player + 1, RelationWar, 0);
        }
        const int giver = PlayerCount - 1, taker = m_choice.withClient && OneIn(2) ? ClientSide : HostSide;
        if (!OneIn(200) || !PlayerTable[giver].Active || FindOpenOfferBetween(giver, taker)) return;
        const int gift = GetGlobalTypeIndex(*FindUnitTypeByName(ScriptedPerson::Gift, true));
        SubmitOffer(MakeOffer(giver, taker, {{OfferHardware, PackUnitTypeCount(gift, 2)}}, {}), SubmitNewOffer);
    }

    // What the host's reference world shows of the computer players' requests before their answers is settled by then.
    void CompareWorlds() {
        if (headWorld->tick != Tick()) return;
        ApplyDueMessages();
        const WorldDigest reference(*referenceWorld);
        const std::string differences = reference.DescribeDifferences(WorldDigest(*headWorld));
        if (!differences.empty()) Fail("reference and head world differ in " + differences);
        for (const WorldState* world : {referenceWorld, headWorld}) CheckWhoKnowsUnits(*world);
        m_report.comparisons++;
        if (!m_layer || !OneIn(5)) return;
        m_layer->Send(TurnLayer::Digest, reference);
    }

    // Blasts take it that nobody else knows of a unit.
    void CheckWhoKnowsUnits(const WorldState& world) {
        for (const UnitList* list : {&world.units, &world.missiles})
            for (const UnitNode& node : *list)
                for (int player = 0; player < PlayerCount; player++) {
                    const VisibilityRecord& record = node.unit->Visibility[player];
                    if ((record.vis || record.ghost) && !(node.unit->KnownTo >> player & 1))
                        return Fail("player " + std::to_string(player) + " knows of a unit that keeps no note of him");
                }
    }

    // ---- The search for what differs first ----

    bool IsCopyDue() const { return m_choice.explained && !m_traced && Tick() >= m_nextCopy; }

    void LeaveCopy() {
        if (!IsCopyDue() || (m_layer && m_layer->copy.empty())) return;
        constexpr int64_t CopyPeriod = 4000;
        m_nextCopy = Tick() + CopyPeriod;
        std::printf("tick %lld: it holds\n", static_cast<long long>(Tick()));
        std::fflush(stdout);
        const std::string clientCopy = m_layer ? std::exchange(m_layer->copy, "") : "";
        if (!m_copies.Leave(getpid(), m_layer)) return;
        m_traced = this;
        m_lastTick = Tick() + 4 * CopyPeriod;
        if (!m_layer) return;
        const int listener = socket(AF_UNIX, SOCK_STREAM, 0);
        const sockaddr_un address = MeetingPlace(getpid());
        bind(listener, reinterpret_cast<const sockaddr*>(&address), sizeof address);
        listen(listener, 1);
        kill(std::stoi(clientCopy), SIGUSR1);
        m_layer->Reconnect(accept(listener, nullptr, nullptr));
        close(listener);
    }

    // The copies of both processes find each other by the host's.
    static sockaddr_un MeetingPlace(pid_t host) {
        sockaddr_un address{.sun_family = AF_UNIX, .sun_path = {}};
        std::snprintf(address.sun_path + 1, sizeof address.sun_path - 1, "long_game_%d", host);
        return address;
    }

    void TraceWorld() {
        const WorldState& world = *GetCurrentWorld();
        WorldDigest digest(*GetCurrentWorld(), true);
        if (!headWorld) return m_layer->Send(TurnLayer::Trace, digest);
        if (world.isHead) {
            m_headTicks[world.tick] = std::move(digest);
            return;
        }
        m_headTrace.Compare(digest, m_headTicks[world.tick]);
        m_headTicks.erase(m_headTicks.begin(), m_headTicks.upper_bound(world.tick));
        if (m_layer) m_hostTicks[world.tick] = std::move(digest);
    }
    void TraceClient() {
        for (; !m_layer->traces.empty(); m_layer->traces.pop_front()) {
            const WorldDigest digest = TurnLayer::ReadDigest(m_layer->traces.front());
            m_clientTrace.Compare(digest, m_hostTicks[digest.Tick()]);
            m_hostTicks.erase(m_hostTicks.begin(), m_hostTicks.upper_bound(digest.Tick()));
        }
    }
    [[noreturn]] void EndTrace() {
        std::printf("Played again: %s\n", m_report.failure.c_str());
        m_headTrace.Print("reference and head");
        m_clientTrace.Print("client and host");
        std::fflush(stdout);
        _exit(0);
    }

    // ---- The host's side of the client ----

    void Connect(int socket, uint64_t own) {
        auto layer = std::make_unique<TurnLayer>(socket, own);
        m_layer = layer.get();
        Session.layer = std::move(layer);
    }

    pid_t StartClient() {
        for (auto [id, side] : {std::pair(TurnLayer::HostId, HostSide), {TurnLayer::ClientId, ClientSide}}) {
            NetPeer& peer = Session.connectedPeers.emplace_back();
            peer.steamId = id;
            peer.slot = side;
            peer.started = true;
        }
        Session.hostSteamId = TurnLayer::HostId;
        int sockets[2];
        socketpair(AF_UNIX, SOCK_STREAM, 0, sockets);
        const pid_t client = fork();
        close(sockets[client == 0 ? 0 : 1]);
        Connect(sockets[client == 0 ? 1 : 0], client == 0 ? TurnLayer::ClientId : TurnLayer::HostId);
        if (client == 0) PlayAsClient();
        return client;
    }

    // Its farewell is what it counted, then its failure.
    void LetClientPlay() {
        if (IsCopyDue()) m_layer->Send(TurnLayer::Copy, "?", 1);
        m_layer->EndTurn();
        if (!m_layer->AwaitTurn()) return Fail("the client is gone");
        TraceClient();
        if (m_layer->inbox.empty() || m_layer->inbox.back().kind != TurnLayer::Farewell) return;
        const std::string& farewell = m_layer->inbox.back().bytes;
        int counts[3];
        std::memcpy(counts, farewell.data(), sizeof counts);
        m_report.commands += counts[0];
        m_report.pauses += counts[1];
        m_report.clientComparisons = counts[2];
        if (farewell.size() > sizeof counts) Fail("the client, at " + farewell.substr(sizeof counts));
    }

    void EndClient(pid_t client) {
        m_layer->Send(TurnLayer::Farewell, "", 0);
        LetClientPlay();
        waitpid(client, nullptr, 0);
    }

    // ---- The client ----

    // It lags by a few frames now and then, and its messages are late.
    [[noreturn]] void PlayAsClient() {
        Session.isHost = false;
        LocalPlayer = ClientSide;
        delete std::exchange(headWorld, nullptr);
        SetThreadWorldState(referenceWorld);
        ScriptedPerson person(m_choice.seed);
        auto dismissed = [&] { return !m_layer->inbox.empty() && m_layer->inbox.back().kind == TurnLayer::Farewell; };
        while (m_layer->AwaitTurn() && !dismissed() && Holds(person)) {
            m_layer->delayed = OneIn(4);
            if (!OneIn(4)) Frame(person);
            // As a slow machine does it: the ticks that it owes, without frames.
            while (!m_layer->delayed && (CompareWithHost() || (OneIn(2) && CanAdvanceReferenceWorld()))) {
                UITick++;
                ProcessNetworkFrame();
                StepReferenceWorld();
            }
            if (m_layer->copy.empty() || !LeaveClientCopy()) m_layer->EndTurn();
        }
        const int counts[3] = {person.commands, person.pauses, m_report.comparisons};
        const std::string farewell =
            std::string(reinterpret_cast<const char*>(counts), sizeof counts) + m_report.failure;
        m_layer->Send(TurnLayer::Farewell, farewell.data(), farewell.size());
        m_layer->EndTurn();
        _exit(0);
    }

    // True in the copy: the turn that it was left in is over.
    bool LeaveClientCopy() {
        m_layer->copy.clear();
        const pid_t host = m_copies.Leave(getppid(), m_layer);
        if (!host) {
            const std::string copy = std::to_string(m_copies.Newest());
            m_layer->Send(TurnLayer::Copy, copy.data(), copy.size());
            return false;
        }
        m_traced = this;
        const int connection = socket(AF_UNIX, SOCK_STREAM, 0);
        const sockaddr_un address = MeetingPlace(host);
        connect(connection, reinterpret_cast<const sockaddr*>(&address), sizeof address);
        m_layer->Reconnect(connection);
        return true;
    }

    // With the units in the reserve whose removal the host doesn't know of yet.
    WorldDigest DigestAsAnswered() {
        const auto& blocks = Session.replayRecorder->blocks;
        for (; m_nextBlock < blocks.size(); m_nextBlock++)
            if (blocks[m_nextBlock].data[0] == ID_TAKE_RESERVE_UNIT) m_answers.push_back(m_nextBlock);
        std::erase_if(m_answers, [&](size_t block) {
            if (blocks[block].tick == ReplayBlock::NotApplied) return false;
            m_layer->CountTakenUnit({blocks[block].data.data(), blocks[block].data.size()}, -1);
            return true;
        });
        UnitTypeCountList& reserve = referenceWorld->players[ClientSide].AvailableUnits;
        const UnitTypeCountList shown = reserve;
        for (const auto& [type, count] : m_layer->takenAhead)
            if (count > 0) AddUnitTypeCount(reserve, FindUnitTypeById(type), count);
        WorldDigest digest(*referenceWorld);
        reserve = shown;
        return digest;
    }

    // What the host sent after a digest waits behind it. True when one has left the inbox.
    bool CompareWithHost() {
        if (m_layer->inbox.empty() || m_layer->inbox.front().kind != TurnLayer::Digest) return false;
        if (CanAdvanceReferenceWorld()) return false;
        const WorldDigest host = TurnLayer::ReadDigest(m_layer->inbox.front().bytes);
        if (host.Tick() == Tick()) {  // else this process has asked for a pause before it
            ApplyDueMessages();
            const std::string differences = DigestAsAnswered().DescribeDifferences(host);
            if (!differences.empty()) Fail("it differs from the host in " + differences);
            m_report.comparisons++;
        }
        m_layer->inbox.pop_front();
        return true;
    }

    const LongGameChoice m_choice;
    const float m_usualFlushPeriod = AutoFlushPeriod;
    FreeMatch m_match;
    std::mt19937 m_random;
    LongGameReport m_report;
    TurnLayer* m_layer = nullptr;
    int64_t m_nextDeclaration = 0;
    std::vector<size_t> m_answers;  // of those, which may not have taken effect yet
    size_t m_nextBlock = 0;

    WaitingCopies m_copies;
    int64_t m_nextCopy = 0, m_lastTick = m_choice.ticks;
    static inline LongGame* m_traced = nullptr;
    std::map<int64_t, WorldDigest> m_headTicks, m_hostTicks;
    DifferenceTrace m_headTrace, m_clientTrace;
};
