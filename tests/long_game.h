#pragma once

// A long war on the Middle Sea without a screen, with computer players and scripted persons, alone or with a client in
// a process of its own. A seed always gives the same game. It holds when every command took effect exactly once, all
// worlds agree whenever they stand at one tick, and nobody asks for a resynchronisation.
// Now and then copies of it live through what can happen to a game: it is saved and loaded elsewhere, somebody comes to
// watch, a player is cut off and returns, the host leaves and comes back as a guest. The game goes on as if nothing had
// been, in all that belongs to it.

#include <csignal>
#include <fstream>
#include <functional>
#include <map>

#include "core/files/folders.h"
#include "free_match.h"
#include "fresh_processes.h"
#include "game_participant.h"
#include "menus/save_games.h"
#include "online/room_messages.h"
#include "saved_digest.h"
#include "session/files/saved_games.h"
#include "session/head_world.h"
#include "session/replay.h"

struct LongGameChoice {
    unsigned seed = 1;
    int64_t ticks = 216000;
    bool withClient = false;
    int renewalTicks = 1500;
    bool explained = false;          // a failure is played again from where the worlds last agreed, and watched
    int64_t upheavalPeriod = 0;      // about so many ticks lie between two; 0 for none
    int64_t ticksAfterwards = 2000;  // for which all must agree
};

// The caller has set the data and the user folder.
class LongGame : public GameParticipant {
  public:
    explicit LongGame(const LongGameChoice& choice)
        : GameParticipant(choice.seed),
          m_choice(choice),
          m_fresh([choice](const std::string& order) { CarryOut(choice, order); }),
          m_match({.seed = choice.seed, .idlePerson = HostSide}) {
        ListenOnce();
        constexpr float TicksOfAMinute = 1200;  // as the setting counts them
        AutoFlushCountdown = AutoFlushPeriod = static_cast<float>(choice.renewalTicks) / TicksOfAMinute;
        if (choice.withClient) PlayerTable[ClientSide].AI = false;
        for (int side : {HostSide, ClientSide}) PlayerTable[side].NoSurrender = Player::SurrendersByOrder;
        GetSessionSetup().TimeToFinish = 0;
        GetSessionSetup().PeaceTimer = 0;
        GetSessionSetup().AllowObservers = true;
        for (int side : {HostSide, ClientSide})
            if (!PlayerTable[side].AI) UnitCommander::GiveForces(side);
        CurrentMap->TimeToFinish = 0;
        CurrentMap->PeaceTimer = 0;
        referenceWorld->peaceTimer = 0;
        RebuildHeadWorld();
        NoteStartOfReplay();
        m_nextUpheaval = choice.upheavalPeriod / 2 + int64_t(m_random() % 1000);
    }
    ~LongGame() { AutoFlushPeriod = m_usualFlushPeriod; }

    LongGameReport Play() {
        const pid_t client = m_choice.withClient ? StartClient() : 0;
        m_person.emplace(m_seed);
        PlayAsHostUntil(m_lastTick);
        DismissClients();
        if (client) waitpid(client, nullptr, 0);
        ReadLog();
        if (m_traced) EndTrace();
        if (!m_report.failure.empty() && !m_copyFailed) {
            if (m_choice.explained) Tell(m_report.failure);
            m_copies.PlayAgain();
        }
        m_report.tick = Tick();
        m_report.commands += m_person->commands;
        m_report.pauses += m_person->pauses;
        m_report.units = referenceWorld->units.size();
        m_report.fingerprint = WorldFingerprint(*referenceWorld);
        return m_report;
    }

    // Plays the recording. When it goes back and how far, the seed says. Gives what differs from the game, which is
    // over now.
    std::string DescribeReplayDifferences() {
        while (Tick() < headWorld->tick) StepReferenceTick(false);  // what he asked for last is answered by then
        ApplyDueMessages();
        const int64_t end = Tick();
        std::erase_if(m_landmarks,
                      [](const auto& landmark) { return HasChangedSince(landmark.first, landmark.second); });
        m_landmarks.insert_or_assign(end, Landmark());
        Session.replayRecorder->NoteEnd();  // it may be some ticks behind the last message
        if (!Session.replayRecorder->WriteFile("game.bin") || !LoadReplay("game.bin")) return "It can't be replayed";
        constexpr int Jumps = 3;
        std::string differences;
        for (int jumps = 0; jumps < Jumps && differences.empty(); jumps++) {
            differences = FollowReplayTo(1 + int64_t(m_random() % uint64_t(end)));
            if (!differences.empty()) break;
            Session.replayPlayer->GoBackTo(int64_t(m_random() % uint64_t(Tick() + 1)));
            m_tolerance = AfterSnapshot;
            differences = CompareWithLandmark();
        }
        return differences.empty() ? FollowReplayTo(end) : differences;
    }

  private:
    static constexpr int HostSide = 0, ClientSide = 1;

    static void ListenOnce() {
        static const bool listening = (ListenForGameRoom(), true);
        (void)listening;
    }

    // At once: what follows takes its time.
    static void Tell(const std::string& line) {
        std::printf("%s\n", line.c_str());
        std::fflush(stdout);
    }

    void ReadLog() {
        std::ifstream log(UserPath("Fatal.txt"));
        // The land where a unit is placed or loads, and the city that gets a name, may have changed hands by then, and
        // what is put to the vote may be settled.
        const auto tellsOfFault = [](const std::string& line) {
            const auto tells = [&](const char* text) { return line.find(text) != line.npos; };
            return tells("Resynchronisation") ||
                   (tells("refused") && !tells("ID_CREATE_UNIT") && !tells("ID_UNIT_SET_NAME") &&
                    !tells("ID_UNIT_REFILL") && !tells("ID_UNIT_SET_WEAPON_CONFIG") && !tells("ID_VOTE_START"));
        };
        for (std::string line; std::getline(log, line);)
            if (tellsOfFault(line)) Fail(line);
    }

    struct Landmark {
        WorldDigest digest{*referenceWorld, WorldDigest::OfRecording};
        size_t messages = Session.replayRecorder->blocks.size();
    };
    // More may have come for the same tick.
    static bool HasChangedSince(int64_t tick, const Landmark& landmark) {
        const auto& blocks = Session.replayRecorder->blocks;
        return std::any_of(blocks.begin() + ptrdiff_t(landmark.messages), blocks.end(), [=](const ReplayBlock& block) {
            BitStream message(block.data.data(), block.data.size());
            TickKey stamp = 0;
            message.SetReadPosition(8);
            return message.ReadInt64(stamp) && stamp == MakeTickKey(tick, false);
        });
    }

    // Landmarks are compared as they are passed.
    std::string FollowReplayTo(int64_t last) {
        std::string differences = CompareWithLandmark();
        for (FeedReplay(); differences.empty() && Tick() < last && CanAdvanceReferenceWorld(); FeedReplay()) {
            StepReferenceTick();
            differences = CompareWithLandmark();
        }
        return Tick() >= last || !differences.empty() ? differences : "the replay stands still";
    }
    // Where one can go back to, the first showing leaves one.
    std::string CompareWithLandmark() {
        auto landmark = m_landmarks.find(Tick());
        if (landmark == m_landmarks.end() && Tick() % Replay::SeekPeriod != 0) return {};
        FeedReplay();  // one that has gone back lacks what came at this tick until its next frame
        ApplyDueMessages();
        const WorldDigest shown(*referenceWorld, WorldDigest::OfRecording);
        if (landmark == m_landmarks.end()) landmark = m_landmarks.emplace(Tick(), Landmark{shown, 0}).first;
        const std::string differences = landmark->second.digest.DescribeDifferences(shown, m_tolerance);
        return differences.empty() ? differences : "the replay of tick " + std::to_string(Tick()) + ": " + differences;
    }

    pid_t StartClient() {
        for (auto [id, side] : {std::pair(FirstHost, HostSide), {FirstClient, ClientSide}}) {
            NetPeer& peer = Session.connectedPeers.emplace_back();
            peer.peerId = id;
            peer.idText = PeerIdToText(id);
            peer.slot = side;
            peer.started = true;
        }
        Session.hostPeerId = FirstHost;
        m_group = "long_game_" + std::to_string(getpid());
        const Line place = Line::MakePlace(m_group);
        const pid_t client = fork();
        Connect(client ? FirstHost : FirstClient);
        if (client) {
            m_layer->Add(FirstClient, place.AwaitOther());
            return client;
        }
        FreshProcesses::DieWithParent();
        m_layer->Add(FirstHost, Line::ComeTo(m_group));
        Session.isHost = false;
        LocalPlayer = ClientSide;
        delete std::exchange(headWorld, nullptr);
        SetThreadWorldState(referenceWorld);
        m_person.emplace(m_seed);
        TakePart();
        _exit(0);
    }

    void AfterEachRound() override {
        TraceClients();
        LeaveCopy();
        if (m_choice.upheavalPeriod == 0 || m_inUpheaval || m_traced) return;
        constexpr int64_t LandmarkPeriod = 5000;
        if (Tick() / LandmarkPeriod > m_landmarkNumber && headWorld->tick == Tick()) {
            m_landmarkNumber = Tick() / LandmarkPeriod;
            m_landmarks.emplace(Tick(), Landmark());
        }
        if (Tick() < m_nextUpheaval) return;
        m_nextUpheaval = Tick() + m_choice.upheavalPeriod / 2 + int64_t(m_random() % uint64_t(m_choice.upheavalPeriod));
        m_report.upheavals++;
        m_layer ? LetCopiesLiveThroughUpheavals() : SaveAndLoadElsewhere();
    }

    // ---- What can happen to a game of several ----

    // This process and its client go on as if nothing had been; their copies go through it all. When they fail, others
    // do the same again, and are watched.
    void LetCopiesLiveThroughUpheavals() {
        const std::string name = std::to_string(getpid()) + "_" + std::to_string(m_report.upheavals);
        const std::string failure = LiveThroughUpheavals("upheaval_" + name);
        if (failure.empty()) return;
        Tell("What happens to a copy: " + failure);
        if (m_choice.explained) LiveThroughUpheavals(Watched + name);
        Fail("what happens to a copy: " + failure);
        m_copyFailed = true;
    }
    // Gives the copies' failure.
    std::string LiveThroughUpheavals(const std::string& group) {
        m_group = group;
        Line place = Line::MakePlace(PlaceOf(FirstHost));
        int verdict[2];
        if (pipe(verdict) != 0) return "no pipe";
        TurnLayer::Link& client = m_layer->links.front();
        client.Put(TurnLayer::Twin, m_group);
        client.EndTurn();
        const pid_t twin = fork();
        if (twin == 0) {
            FreshProcesses::DieWithParent();
            m_place = std::move(place);
            client.line = AwaitVisitOf(FirstClient);
        }
        AwaitClient(client);
        if (twin == 0) {
            m_inUpheaval = true;
            if (m_group.starts_with(Watched)) BeginTrace();
            HostThroughUpheavals();
            if (m_traced) PrintTraces();
            (void)!write(verdict[1], m_report.failure.data(), m_report.failure.size());
            _exit(0);
        }
        close(verdict[1]);
        std::string failure;
        char part[1024];
        for (ssize_t size; (size = read(verdict[0], part, sizeof part)) > 0;) failure.append(part, size_t(size));
        close(verdict[0]);
        int status = 0;
        waitpid(twin, &status, 0);
        if (status != 0) failure += " the host crashed";
        return failure;
    }
    void PlayOn(int64_t ticks) { PlayAsHostUntil(Tick() + ticks); }

    void HostThroughUpheavals() {
        m_fresh.Start("watch " + m_group);
        Admit(Watcher);
        PlayOn(m_choice.ticksAfterwards);
        constexpr int64_t TicksOfAbsence = 100;
        CutLineOf(FirstClient);
        PlayOn(TicksOfAbsence);
        Admit(FirstClient);
        PlayOn(m_choice.ticksAfterwards);
        if (!Holds()) return DismissClients();
        LeaveGameTo(FirstClient);
        if (JoinGameOf(FirstClient, FirstHost)) TakePart();
    }

    // As long as the game lasts for this process, which may have to lead it in the end.
    void TakePart() {
        for (;;) switch (PlayAsClient()) {
                case Ending::Dismissed:
                    return;
                case Ending::LineCut:
                    if (!m_inUpheaval) return;
                    if (!JoinGameOf(FirstHost, GetOwnPeerId())) return;
                    break;
                case Ending::NewHost:
                    FollowNewHost({Watcher});
                    if (!Session.isHost) break;
                    PlayOn(m_choice.ticksAfterwards);
                    Admit(FirstHost);
                    PlayOn(m_choice.ticksAfterwards);
                    if (m_traced) PrintTraces();
                    return DismissClients();
            }
    }

    bool EndsTurn(TurnLayer::Link& host) override {
        if (host.asides.empty()) return true;
        const TurnLayer::Packet aside = host.asides.front();
        host.asides.pop_front();
        if (aside.kind == TurnLayer::Copy) return !LeaveClientCopy(host);
        if (fork() != 0) return true;
        FreshProcesses::DieWithParent();
        m_inUpheaval = true;
        m_group = aside.bytes;
        if (m_group.starts_with(Watched)) BeginTrace();
        m_place = Line::MakePlace(PlaceOf(GetOwnPeerId()));
        host.line = Visit(FirstHost, GetOwnPeerId());
        return true;
    }

    // ---- What can happen to a game of one's own ----

    void SaveAndLoadElsewhere() {
        ApplyDueMessages();
        const AnsweredReserveScope answered(*referenceWorld);
        if (!WriteSave("SAVES/SAVE1/", "Test", false)) return Fail("it can't be saved");
        m_group = "save_" + std::to_string(getpid()) + "_" + std::to_string(m_report.upheavals);
        const Line place = Line::MakePlace(m_group);
        m_fresh.Start("load " + m_group);
        const Line other = place.AwaitOther();
        std::string digest, failure;
        if (!other.Receive(digest) || !other.Receive(failure)) return Fail("a save can't be loaded elsewhere");
        const std::string differences = SavedDigest().DescribeDifferences(WorldDigest::Unpack(digest));
        if (!differences.empty()) Fail("the loaded game differs in " + differences);
        if (!failure.empty()) Fail("a loaded game at " + failure);
        m_copyFailed = !differences.empty() || !failure.empty();
    }

    // ---- In a process without a past ----

    class Guest : public GameParticipant {
      public:
        using GameParticipant::GameParticipant;

        void Watch(const std::string& group) {
            m_group = group;
            if (!JoinGameOf(FirstHost, Watcher)) return;
            for (;;) switch (PlayAsClient()) {
                    case Ending::NewHost:
                        FollowNewHost({});
                        break;
                    default:
                        return;
                }
        }
        void Load(const std::string& place, int64_t ticks) {
            const Line line = Line::ComeTo(place);
            if (!LoadSinglePlayerSave("SAVES/SAVE1/")) return;
            TheSpeedDial->speeds.fill(SpeedDial::Steps);
            Session.sessionState = InGame;
            NoteStartOfReplay();
            ResetSimulationPacing();
            line.Send(WorldDigest(*referenceWorld, WorldDigest::OfSave).Pack());
            m_person.emplace(m_seed, Tick() * 10);
            PlayAsHostUntil(Tick() + ticks);
            line.Send(m_report.failure);
        }
    };

    static void CarryOut(const LongGameChoice& choice, const std::string& order) {
        const ModeRules rules("Conquest");
        ListenOnce();
        KeepFPS = false;
        AutoSavePeriod = 0;
        const size_t space = order.find(' ');
        const std::string what = order.substr(0, space), place = order.substr(space + 1);
        Guest guest(choice.seed);
        if (place.starts_with(Watched)) guest.BeginTrace();
        what == "watch" ? guest.Watch(place) : guest.Load(place, choice.ticksAfterwards);
        std::fflush(stdout);
        _exit(0);
    }

    // ---- The search for what differs first ----

    bool IsCopyDue() const { return m_choice.explained && !m_traced && !m_inUpheaval && Tick() >= m_nextCopy; }

    // With a client, its copy comes first.
    void LeaveCopy() {
        if (!IsCopyDue()) return;
        std::string clientCopy;
        if (m_layer) {
            TurnLayer::Link& client = m_layer->links.front();
            client.Put(TurnLayer::Copy, "");
            client.EndTurn();
            AwaitClient(client);
            if (client.asides.empty()) return;
            clientCopy = client.asides.front().bytes;
            client.asides.pop_front();
        }
        constexpr int64_t CopyPeriod = 4000;
        m_nextCopy = Tick() + CopyPeriod;
        Tell("tick " + std::to_string(Tick()) + ": it holds");
        if (!m_copies.Leave(getpid(), m_layer)) return;
        BeginTrace();
        m_lastTick = Tick() + 4 * CopyPeriod;
        if (!m_layer) return;
        const Line place = Line::MakePlace(PlaceOfCopy(getpid()));
        kill(std::stoi(clientCopy), SIGUSR1);
        m_layer->links.front().line = place.AwaitOther();
    }
    // True in the copy: the turn that it was left in is over.
    bool LeaveClientCopy(TurnLayer::Link& host) {
        const pid_t hostCopy = m_copies.Leave(getppid(), m_layer);
        if (!hostCopy) {
            host.Put(TurnLayer::Copy, std::to_string(m_copies.Newest()));
            return false;
        }
        BeginTrace();
        host.outbox.clear();
        host.line = Line::ComeTo(PlaceOfCopy(hostCopy));
        return true;
    }
    static std::string PlaceOfCopy(pid_t host) { return "long_game_copy_" + std::to_string(host); }

    [[noreturn]] void EndTrace() {
        std::printf("Played again: %s\n", m_report.failure.c_str());
        PrintTraces();
        _exit(0);
    }

    const LongGameChoice m_choice;
    const float m_usualFlushPeriod = AutoFlushPeriod;
    const FreshProcesses m_fresh;
    FreeMatch m_match;

    int64_t m_nextUpheaval = 0, m_landmarkNumber = 0;
    static constexpr char Watched[] = "watched_";  // begins the name of a group whose worlds are traced
    bool m_inUpheaval = false, m_copyFailed = false;
    std::map<int64_t, Landmark> m_landmarks;

    WaitingCopies m_copies;
    int64_t m_nextCopy = 0, m_lastTick = m_choice.ticks;
};
