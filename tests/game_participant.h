#pragma once

#include <optional>
#include <random>

#include "ai/threads.h"
#include "core/ui_clock.h"
#include "net/messages/events.h"
#include "net/messages/player_settings.h"
#include "net/messages/scripts.h"
#include "net/network_game.h"
#include "online/rejoining.h"
#include "players/land/ownership_jobs.h"
#include "rules_of_play.h"
#include "script/published_actions.h"
#include "scripted_person.h"
#include "seams/turns.h"
#include "session/game_end.h"
#include "session/host_change.h"
#include "session/journal/log.h"
#include "session/network_frame.h"
#include "session/peers.h"
#include "session/reference_step.h"
#include "session/simulation_thread.h"
#include "session/simulation_tick.h"
#include "state/awaited_answers.h"
#include "state/relations.h"
#include "state/units/unit_ids.h"
#include "turn_layer.h"
#include "waiting_copies.h"
#include "world_digest.h"

struct LongGameReport {
    std::string failure;  // the first one; empty when the game held
    int64_t tick = 0;
    int commands = 0, pauses = 0, rebuilds = 0;
    int comparisons = 0, clientComparisons = 0;
    int upheavals = 0;
    size_t units = 0;
    uint32_t fingerprint = 0;
};

// One process of a long game: it hosts the game or takes part in it, and may change from one to the other. Whoever
// leads a side does it as a scripted person.
class GameParticipant {
  public:
    static constexpr uint64_t FirstHost = 0x0110000100000001, FirstClient = 0x0110000100000002,
                              Watcher = 0x0110000100000003;

    explicit GameParticipant(unsigned seed) : m_seed(seed), m_random(seed) {}

    // Grows alike in all processes of a game: what a clock may go by that repeats from a seed.
    static inline int64_t rounds = 0;

    void BeginTrace() { m_traced = this; }
    // Before each tick of a world: what a game that is played again is watched by.
    static void NoteTick() {
        if (m_traced) m_traced->TraceWorld();
    }

  protected:
    static int64_t Tick() { return referenceWorld->tick; }
    bool OneIn(unsigned n) { return m_random() % n == 0; }

    void Fail(const std::string& why) {
        if (!m_report.failure.empty()) return;
        m_report.failure = "tick " + std::to_string(referenceWorld ? Tick() : -1) + ": " + why;
        m_roundOfFailure = rounds;
    }
    bool Holds() {
        if (m_person && !m_person->complaint.empty()) Fail(m_person->complaint);
        if (!headWorld && ResyncRequested) Fail("a message names a unit that is missing");
        constexpr int64_t RoundsToTrace = 60;
        return m_report.failure.empty() || (m_traced && rounds < m_roundOfFailure + RoundsToTrace);
    }

    // The steps of the game loop, in its order.
    void Frame() {
        const float countdown = AutoFlushCountdown;
        CurrentMap->GlobalPollution = 0;  // it would end the game
        UITick++;
        if (headWorld) RunHeadWorldBatch();
        StepOwnershipMapJobs();
        StepHandoff = MainTurn;
        ProcessNetworkFrame();
        if (m_person) m_person->Act();
        if (LocalPlayer >= 0 && OneIn(400)) ChooseWhatPauses();
        UpdateVotes();
        StepReferenceWorld();
        if (headWorld) RunAICyclesInTurn();
        m_report.rebuilds += AutoFlushCountdown > countdown;
    }

    void ChooseWhatPauses() {
        const EventCode& code = EventCodes()[m_random() % EventCodes().size()];
        SendEventFilter(LocalPlayer, code.code, OneIn(2), OneIn(8));
        SendEventAutopause(LocalPlayer, OneIn(2));
        m_roundOfChoice = rounds;
        m_tickOfChoice = Session.AllowedTick;
    }

    // ---- The host ----

    void PlayAsHostUntil(int64_t lastTick) {
        constexpr int MostIdleFrames = 1000;
        for (int idle = 0; Holds() && Tick() < lastTick;) {
            const int64_t before = Tick();
            rounds++;
            KeepTheWarGoing();
            Frame();
            CompareWorlds();
            if (std::string broken = m_rules.Look(*headWorld); !broken.empty()) Fail(broken);
            LetClientsPlay();
            AfterEachRound();
            idle = Tick() == before ? idle + 1 : 0;
            if (idle > MostIdleFrames) Fail(referenceWorld->gameOver ? "the game is over" : "the game stands still");
        }
    }
    virtual void AfterEachRound() {}

    // Neighbours in the list of players are at war, and the persons get gifts to accept.
    void KeepTheWarGoing() {
        if (Tick() >= m_nextDeclaration) {
            constexpr int64_t DeclarationPeriod = 20000;
            m_nextDeclaration = Tick() + DeclarationPeriod;
            for (int player = 0; player + 1 < PlayerCount; player++)
                if (PlayerTable[player].Active && PlayerTable[player + 1].Active && !IsAlliedWith(player, player + 1))
                    ChangeRelation(player, player + 1, RelationWar, 0);
        }
        if (OneIn(15)) ChangeTerms();
        const int giver = PlayerCount - 1, taker = PickPerson();
        if (taker < 0 || !OneIn(200) || !PlayerTable[giver].Active || FindOpenOfferBetween(giver, taker)) return;
        const int gift = GetGlobalTypeIndex(*FindUnitTypeByName(ScriptedPerson::Gift, true));
        SubmitOffer(MakeOffer(giver, taker, {{OfferHardware, PackUnitTypeCount(gift, 2)}}, {}), SubmitNewOffer);
    }
    // What votes, treaties, scripts and levels of alert change.
    void ChangeTerms() {
        const bool on = OneIn(2);
        switch (m_random() % 7) {
            case 0:
                return TellOrAsk(VoteResolution{on ? VoteBanTechnology : VoteReleaseTechnology, PickTechnology().uid});
            case 1:
                return TellOrAsk(VoteResolution{on ? VoteBanMissiles : VoteReleaseMissiles, PickMissile().Id});
            case 2:
                return TellOrAsk(VoteResolution{on ? VoteLengthenNoNukes : VoteLengthenPeace, 200});
            case 3: {
                const HeadWorldScope scope;
                MissileType& type = PickMissile();
                const PlayerSet player(int(m_random() % PlayerCount));
                if (SetMissileTypeDisabled(type, player, on))
                    Tell(MissileAvailability{&type, SlimPlayerSet(player), on});
                return;
            }
            case 4:
                SetOfferTypeDisabled(OfferContributions, on);
                return SendOfferTypeSwitch(OfferContributions, on ? DisableOfferType : EnableOfferType);
            case 5:
                return LocalPlayer < 0 ? void() : RequestTargetDefcon(int(m_random() % Technologies.defcon.size()));
            default:
                const Region& region = *CurrentMap->Regions[m_random() % CurrentMap->Regions.size()];
                return QueueRegionOwnerChanges({{region.Index, int(m_random() % PlayerCount)}}, OneIn(2));
        }
    }
    Technology& PickTechnology() {
        for (;;)
            if (Technology* technology = Technologies.all[m_random() % Technologies.all.size()]; technology->points > 0)
                return *technology;
    }
    MissileType& PickMissile() { return *MissileTypes()[m_random() % MissileTypes().size()]; }

    int PickPerson() {
        std::vector<int> persons;
        for (int player = 0; player < PlayerCount; player++)
            if (PlayerTable[player].Active && !PlayerTable[player].AI) persons.push_back(player);
        return persons.empty() ? -1 : persons[m_random() % persons.size()];
    }

    // What the host's reference world shows of the computer players' requests before their answers is settled by then.
    void CompareWorlds() {
        if (headWorld->tick != Tick()) return;
        ApplyDueMessages();
        const std::string differences = WorldDigest(*referenceWorld).DescribeDifferences(WorldDigest(*headWorld));
        if (!differences.empty()) Fail("reference and head world differ in " + differences);
        for (const WorldState* world : {referenceWorld, headWorld}) CheckWhoKnowsUnits(*world);
        m_report.comparisons++;
        if (!m_layer || !OneIn(5)) return;
        const std::string digest = WorldDigest(*referenceWorld, WorldDigest::OfGame).Pack();
        for (TurnLayer::Link& link : m_layer->links)
            if (const NetPeer* peer = FindConnectedPeer(link.peer); peer && peer->started)
                link.Put(TurnLayer::Digest, digest);
    }

    // Blasts take it that nobody else knows of a unit.
    void CheckWhoKnowsUnits(const WorldState& world) {
        for (const UnitList* list : {&world.units, &world.missiles})
            for (const UnitNode& node : *list)
                for (int player = 0; player < PlayerCount; player++) {
                    const VisibilityRecord& record = node.unit->Visibility[player];
                    if ((record.vis || record.ghost) && !node.unit->KnownTo.Has(player))
                        return Fail("player " + std::to_string(player) + " knows of a unit that keeps no note of him");
                }
    }

    void LetClientsPlay() {
        if (!m_layer) return;
        for (TurnLayer::Link& link : m_layer->links) {
            link.EndTurn();
            AwaitClient(link);
        }
    }
    void AwaitClient(TurnLayer::Link& link) {
        if (!link.AwaitTurn())
            Fail("a client is gone");
        else if (link.HasFarewell())
            HearFarewell(link.inbox.back().bytes, "a client");
    }
    void DismissClients() {
        if (!m_layer) return;
        for (TurnLayer::Link& link : m_layer->links) link.Put(TurnLayer::Farewell, TellFarewell());
        LetClientsPlay();
    }

    // What was counted, then the failure.
    std::string TellFarewell() {
        const int counts[] = {m_report.commands + (m_person ? m_person->commands : 0),
                              m_report.pauses + (m_person ? m_person->pauses : 0), m_report.comparisons};
        return std::string(reinterpret_cast<const char*>(counts), sizeof counts) + m_report.failure;
    }
    void HearFarewell(const std::string& farewell, const char* whose) {
        int counts[3];
        std::memcpy(counts, farewell.data(), sizeof counts);
        m_report.commands += counts[0];
        m_report.pauses += counts[1];
        m_report.clientComparisons += counts[2];
        if (farewell.size() > sizeof counts) Fail(whose + (" at " + farewell.substr(sizeof counts)));
    }

    // ---- A client ----

    enum class Ending { Dismissed, LineCut, NewHost };

    // It lags by a few frames now and then, and its messages are late.
    Ending PlayAsClient() {
        TurnLayer::Link& host = m_layer->links.front();
        auto last = [&] { return host.inbox.empty() ? TurnLayer::Message : host.inbox.back().kind; };
        for (; host.AwaitTurn(); rounds++) {
            if (last() == TurnLayer::Farewell) {
                HearFarewell(host.inbox.back().bytes, "the host");
                host.Put(TurnLayer::Farewell, TellFarewell());
                host.EndTurn();
                return Ending::Dismissed;
            }
            m_layer->delayed = last() != TurnLayer::NewHost && OneIn(4);
            if (!OneIn(4)) Frame();
            // As a slow machine does it: the ticks that it owes, without frames.
            while (!m_layer->delayed && (CompareWithHost(host) || (OneIn(2) && CanAdvanceReferenceWorld()))) Follow();
            if (last() == TurnLayer::NewHost) {
                while (host.inbox.size() > 1) {
                    Follow();
                    CompareWithHost(host);
                }
                return Ending::NewHost;
            }
            if (!Holds()) host.Put(TurnLayer::Farewell, TellFarewell());
            if (EndsTurn(host)) host.EndTurn();
        }
        return Ending::LineCut;
    }
    virtual bool EndsTurn(TurnLayer::Link&) { return true; }

    void Follow() {
        UITick++;
        ProcessNetworkFrame();
        StepReferenceWorld();
    }

    // What the host sent after a digest waits behind it. True when one has left the inbox.
    bool CompareWithHost(TurnLayer::Link& host) {
        if (host.inbox.empty() || host.inbox.front().kind != TurnLayer::Digest) return false;
        if (CanAdvanceReferenceWorld()) return false;
        const WorldDigest theirs = WorldDigest::Unpack(host.inbox.front().bytes);
        if (theirs.Tick() == Tick()) {  // else this process has asked for a pause before it
            ApplyDueMessages();
            const AnsweredReserveScope answered(*referenceWorld);
            auto differences = WorldDigest(*referenceWorld, WorldDigest::OfGame).ListDifferences(theirs, m_tolerance);
            // The host alone knows of the others' choices, and the own answer to a vote shows at once.
            std::erase_if(differences, [&](const auto& difference) {
                const auto [subject, topic] = difference.first;
                constexpr int64_t RoundsOfTheWay = 10, TicksOfTheWay = 200;  // the host is ahead
                if (topic == WorldDigest::Votes) {
                    const VoteRef vote = FindVoteById(int(subject));
                    return !m_justJoined || (vote && vote->HasAnswered(LocalPlayer));
                }
                return topic == WorldDigest::Choices &&
                       (int(subject) != LocalPlayer || rounds < m_roundOfChoice + RoundsOfTheWay ||
                        theirs.Tick() <= m_tickOfChoice + TicksOfTheWay);
            });
            m_justJoined = false;
            if (!differences.empty()) Fail("it differs from the host in " + WorldDigest::Describe(differences));
            m_report.comparisons++;
        }
        host.inbox.pop_front();
        return true;
    }

    // ---- What happens to a game ----

    void Connect(uint64_t own) {
        auto layer = std::make_unique<TurnLayer>(own);
        m_layer = layer.get();
        Session.layer = std::move(layer);
    }
    std::string PlaceOf(uint64_t process) const { return m_group + "_" + std::to_string(process & 0xFF); }
    Line Visit(uint64_t host, uint64_t own) const {
        Line line = Line::ComeTo(PlaceOf(host));
        line.Send(std::to_string(own));
        return line;
    }
    // Others may come before him.
    Line AwaitVisitOf(uint64_t peer) {
        while (!m_visitors.contains(peer)) {
            Line line = m_place.AwaitOther();
            std::string name;
            if (line.Receive(name)) m_visitors[std::stoull(name)] = std::move(line);
        }
        return std::move(m_visitors.extract(peer).mapped());
    }
    void Admit(uint64_t peer) { m_layer->Add(peer, AwaitVisitOf(peer)); }

    void CutLineOf(uint64_t peer) {
        m_layer->links.remove_if([&](const TurnLayer::Link& link) { return link.peer == peer; });
        FindConnectedPeer(peer)->left = true;
        RemoveLeftPeers();
    }

    // Into a running game, as the menu does it.
    bool JoinGameOf(uint64_t host, uint64_t own) {
        if (m_person) {
            m_report.commands += m_person->commands;
            m_report.pauses += m_person->pauses;
            m_person.reset();
        }
        if (IsNetworkGame()) LeaveNetworkSession();
        Connect(own);
        m_layer->Add(host, Visit(host, own));
        m_layer->turnsWhileReceiving = true;
        Session.hostPeerId = host;
        Session.sessionState = EnteringLobby;
        try {
            if (FetchRunningGame(PeerIdToText(own)) != RejoinResult::Rejoined) Fail("it can't come into the game");
        } catch (const std::runtime_error& error) {
            TurnLayer::Link& link = m_layer->links.front();
            if (link.HasFarewell()) HearFarewell(link.inbox.back().bytes, "the host");
            Fail(error.what());
            return false;
        }
        m_layer->turnsWhileReceiving = false;
        ResetSimulationPacing();
        m_tolerance = AfterSnapshot;
        m_justJoined = true;
        if (LocalPlayer >= 0) m_person.emplace(m_seed, Tick() * 10);
        return true;
    }

    // The host hangs for a while, and is gone.
    void LeaveGameTo(uint64_t newHost) {
        constexpr int SilentTurns = 6;
        for (int turn = 0; turn < SilentTurns; turn++) LetClientsPlay();
        for (TurnLayer::Link& link : m_layer->links) link.Put(TurnLayer::NewHost, std::to_string(newHost));
        for (TurnLayer::Link& link : m_layer->links) link.EndTurn();
        LeaveNetworkSession();
    }
    void FollowNewHost(std::initializer_list<uint64_t> others) {
        const uint64_t host = std::stoull(m_layer->links.front().inbox.back().bytes);
        m_layer->links.clear();
        if (host == GetOwnPeerId())
            for (uint64_t other : others) Admit(other);
        else
            m_layer->Add(host, Visit(host, GetOwnPeerId()));
        FindConnectedPeer(Session.hostPeerId)->left = true;
        ChangeHost(host);
        if (Session.isHost) RemoveLeftPeers();
    }

    // ---- What differs first ----

    void TraceWorld() {
        const WorldState& world = *GetCurrentWorld();
        WorldDigest digest(*GetCurrentWorld(), WorldDigest::InDetail);
        if (!headWorld) return m_layer->links.front().Put(TurnLayer::Trace, digest.Pack());
        if (world.isHead) {
            m_headTicks[world.tick] = std::move(digest);
            return;
        }
        m_headTrace.Compare(digest, m_headTicks[world.tick]);
        m_headTicks.erase(m_headTicks.begin(), m_headTicks.upper_bound(world.tick));
        if (!m_layer) return;
        constexpr size_t MostTicksBehind = 500;
        m_hostTicks[world.tick] = std::move(digest);
        if (m_hostTicks.size() > MostTicksBehind) m_hostTicks.erase(m_hostTicks.begin());
    }
    void TraceClients() {
        if (!m_layer || !m_traced) return;
        for (TurnLayer::Link& link : m_layer->links)
            for (; !link.asides.empty(); link.asides.pop_front()) {
                const WorldDigest digest = WorldDigest::Unpack(link.asides.front().bytes);
                const auto own = m_hostTicks.find(digest.Tick());
                if (own != m_hostTicks.end()) m_clientTraces[link.peer].Compare(digest, own->second);
            }
    }
    void PrintTraces() const {
        m_headTrace.Print("reference and head");
        for (const auto& [client, trace] : m_clientTraces)
            trace.Print(client == Watcher ? "watcher and host" : "client and host");
        std::fflush(stdout);
    }

    static constexpr double AfterSnapshot = 1e-4;  // which rounds the routes of moving units

    const unsigned m_seed;
    std::mt19937 m_random;
    LongGameReport m_report;
    std::optional<ScriptedPerson> m_person;
    TurnLayer* m_layer = nullptr;
    std::string m_group;  // names the places where its processes meet
    Line m_place;         // where others come to this one
    std::map<uint64_t, Line> m_visitors;
    double m_tolerance = 0;
    bool m_justJoined = false;
    static inline GameParticipant* m_traced = nullptr;

  private:
    std::map<int64_t, WorldDigest> m_headTicks, m_hostTicks;
    DifferenceTrace m_headTrace;
    std::map<uint64_t, DifferenceTrace> m_clientTraces;

    int64_t m_nextDeclaration = 0, m_roundOfChoice = 0, m_tickOfChoice = 0, m_roundOfFailure = 0;
    RulesOfPlay m_rules;
};
