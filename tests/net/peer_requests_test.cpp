#include "ai/diplomacy/offer_outcomes.h"
#include "ai_match.h"
#include "core/clock.h"
#include "core/text/language.h"
#include "headless_game.h"
#include "net/messages/chat.h"
#include "net/messages/diplomacy.h"
#include "net/messages/heartbeat.h"
#include "net/messages/pause.h"
#include "net/messages/player_settings.h"
#include "net/messages/reconnect.h"
#include "net/messages/unit_settings.h"
#include "net/messages/unit_states.h"
#include "own_loopback.h"
#include "players/economy/production.h"
#include "players/offers.h"
#include "remote_wire.h"
#include "rules/construction_items.h"
#include "seams/units.h"
#include "session/view/event_log_panel.h"
#include "state/count_limits.h"
#include "state/map/city.h"
#include "state/map/region.h"
#include "state/tick_key.h"
#include "state/unit_type_list.h"
#include "state/units/dummy_units.h"
#include "state/units/unit_ids.h"
#include "units/unit_forms.h"
#include "units/unit_life.h"
#include "units/unit_queries.h"

// What the program of another player may ask of the host, and the host's of the others: nothing of it may stop the
// game or fill the memory.

namespace {

class PeerRequests : public testing::Test {
  protected:
    PeerRequests() { HeadlessGame::RunTo(20); }

    static UnitType& Tank() { return *FindUnitTypeByName("Tank", true); }
    static City& CityOf(int player) {
        return **std::ranges::find_if(CurrentMap->Cities, [=](const auto& city) { return city->Owner == player; });
    }
    static City& OwnCity() { return CityOf(1); }
    Unit& NewTank() {
        Unit& tank = *made.emplace_back(NewUnit(&Tank(), 1, nullptr, {.ranges = false, .contacts = false}));
        tank.Position = OwnCity().Position;
        return tank;
    }
    // As a player's program does it before it places them.
    static void TakeTanksFromReserve(int count) {
        AddUnitTypeCount(headWorld->players[1].AvailableUnits, &Tank(), count);
        for (; count > 0; count--) {
            BitStream stream;
            StartMessage(stream, ID_TAKE_RESERVE_UNIT);
            stream.WriteUInt32(uint32_t(Tank().Id));
            stream.WriteByte(1);
            stream.WriteBit(true);
            Receive(stream, WirePeer);
        }
    }
    static void ExpectGameGoesOn() { HeadlessGame::RunTo(referenceWorld->tick + 60); }
    ~PeerRequests() override {
        for (Unit* unit : made) FreeUnit(unit);
    }

    HeadlessGame game;
    RemoteWire& wire = ConnectWire(0, 1);
    std::vector<Unit*> made;
};

TEST_F(PeerRequests, AUnitDoesNotCarryItself) {
    Unit future;
    Unit &tank = NewTank(), &guest = NewTank();
    tank.Hosted = {{&guest}};
    guest.Host = &tank;
    made.pop_back();
    TakeTanksFromReserve(2);
    for (int serial : {1, 2}) {  // the numbers that the host gives to the unit and to its guest
        const size_t before = headWorld->units.size();
        future.UID = uint32_t(headWorld->UnitCounter + serial) << 11 | (uint32_t(Tank().Id) & 0x7F8);
        tank.Host = &future;
        BitStream stream;
        StartMessage(stream, ID_CREATE_UNIT);
        stream.WriteBit(false);
        WriteMessageBits(tank, stream);
        stream.WriteUInt32(0);
        Receive(stream, WirePeer);
        ASSERT_EQ(headWorld->units.size(), before + 1);
        ASSERT_NO_FATAL_FAILURE(ExpectGameGoesOn());
    }
    tank.Host = nullptr;
}

TEST_F(PeerRequests, NothingIsToldAboutAUnitThatTheReserveLackedOrThatIsDead) {
    BitStream taken;
    StartMessage(taken, ID_TAKE_RESERVE_UNIT);
    taken.WriteUInt32(uint32_t(Tank().Id));
    taken.WriteByte(1);
    taken.WriteBit(true);
    headWorld->players[1].AvailableUnits.clear();
    Receive(taken, WirePeer);
    BitStream created;
    StartMessage(created, ID_CREATE_UNIT);
    created.WriteBit(false);
    WriteMessageBits(NewTank(), created);
    created.WriteUInt32(0);
    Receive(created, WirePeer);
    ASSERT_EQ(DummyUnits.head.size(), 1u);

    Unit& dead = *headWorld->killedUnits.emplace_front(UnitNode{NewUnit(&Tank(), 1, nullptr), 0}).unit;
    dead.power = -1;
    wire.sent.clear();
    for (const Unit* unit : {DummyUnits.head[0], &dead}) {
        BitStream named;
        StartMessage(named, ID_UNIT_SET_NAME);
        named.WriteUInt32(unit->UID);
        named.WriteString("Ghost");
        Receive(named, WirePeer);
    }
    EXPECT_TRUE(wire.sent.empty()) << "the others don't have them, and would join anew";
}

TEST_F(PeerRequests, ANewUnitBoardsNobodyElses) {
    TakeTanksFromReserve(1);
    const size_t before = headWorld->units.size();
    const Unit& stranger = *CityOf(0).CityUnit.head;
    BitStream stream;
    StartMessage(stream, ID_CREATE_UNIT);
    stream.WriteBit(false);
    WriteMessageBits(NewTank(), stream);
    stream.WriteUInt32(stranger.UID);
    Receive(stream, WirePeer);
    EXPECT_TRUE(stranger.Hosted.empty());
    EXPECT_EQ(headWorld->units.size(), before + 1);
}

TEST_F(PeerRequests, TheNameOfAUnitIsALineOfText) {
    const std::string longest = "Kiev\n\xFF" + std::string(60'000, '!');
    const size_t before = headWorld->units.size();
    TakeTanksFromReserve(1);
    Unit& future = NewTank();
    future.OwnName = longest;
    BitStream created;
    StartMessage(created, ID_CREATE_UNIT);
    created.WriteBit(false);
    WriteMessageBits(future, created);
    created.WriteUInt32(0);
    Receive(created, WirePeer);
    ASSERT_EQ(headWorld->units.size(), before + 1);
    const auto tank =
        std::ranges::find(headWorld->units, &Tank(), [](const UnitNode& node) { return node.unit->Type; });
    ASSERT_NE(tank, headWorld->units.end());
    const std::string name = GetDisplayName(*tank->unit);
    EXPECT_EQ(name.substr(0, 6), "Kiev !");
    EXPECT_LT(name.size(), 256u);
}

TEST_F(PeerRequests, ACityStaysWithTheMap) {
    BitStream stream;
    StartMessage(stream, ID_UNIT_DEPLOY);
    stream.WriteUInt32(OwnCity().UID);
    for (int i = 0; i < 3; i++) stream.WriteVec3({1, 0, 0});
    Receive(stream, WirePeer);
    for (const UnitNode& node : headWorld->units) EXPECT_FALSE(node.unit->City);
}

TEST_F(PeerRequests, AProductionQueueHasAnEndAndCostsWhatTheRulesSay) {
    const ConstructionQueue& queue = headWorld->players[1].Construction;
    HeadlessGame::Teach("Tank");
    auto sendQueue = [&](uint16_t count) {
        BitStream stream;
        StartMessage(stream, ID_CONSTRUCTION_QUEUE);
        stream.WriteBit(false);
        stream.WriteUInt16(count);
        stream.WriteByte(1);
        ConstructionItem item;
        item.unitType = &Tank();
        for (int i = 0; i < count; i++) WriteConstructionItemStream(item, stream);
        Receive(stream, WirePeer);
    };
    sendQueue(65535);
    EXPECT_TRUE(queue.empty());
    sendQueue(2);
    ASSERT_EQ(queue.size(), 2u);
    EXPECT_EQ(queue.back().remainingCost, InitUnitConstructionItem(&Tank(), 1, false).totalCost);

    wire.sentBytes = 0;
    for (int i = 0; i < 1000; i++) {
        BitStream stream;
        stream.WriteByte(ID_CONSTRUCTION_REQUEST);
        stream.WriteByte(1);
        stream.WriteUInt32(uint32_t(Tank().Id));
        stream.WriteBit(false);
        stream.WriteByte(255);
        Receive(stream, WirePeer);
    }
    EXPECT_LE(queue.size(), MostConstructionItems);
    HeadlessGame::Frame();
    EXPECT_LT(wire.sentBytes, size_t{1} << 20);
}

TEST_F(PeerRequests, AGroupComesFromTheReserve) {
    const size_t before = headWorld->units.size();
    Unit &tank = NewTank(), &guest = NewTank();
    tank.Hosted = {{&guest}};  // a tank has no hangar
    made.pop_back();
    auto countReserve = [] { return SumUnitTypeCount(headWorld->players[1].AvailableUnits, &Tank()); };
    const struct {
        int taken;
        uint16_t companions;
        size_t placed;
        bool lastAbroad = false;
    } cases[] = {{2, 2, 0}, {1, 10000, 0}, {3, 2, 3}, {3, 2, 5, true}};
    for (const auto& [taken, companions, placed, lastAbroad] : cases) {
        TakeTanksFromReserve(taken);
        const int reserve = countReserve();
        BitStream stream;
        StartMessage(stream, ID_CREATE_UNIT_GROUP);
        WriteMessageBits(tank, stream);
        stream.WriteUInt16(companions);
        for (int i = 0; i < companions; i++) {
            if (lastAbroad && i == companions - 1) tank.Position = CityOf(0).Position;
            WriteMessageBits(tank, stream);
        }
        Receive(stream, WirePeer);
        EXPECT_EQ(headWorld->units.size(), before + placed);
        EXPECT_EQ(countReserve(), reserve + lastAbroad);
    }
    for (const UnitNode& node : headWorld->units) EXPECT_TRUE(node.unit->Type != &Tank() || node.unit->Hosted.empty());
}

TEST_F(PeerRequests, ATechnologyStandsInTheQueueOnce) {
    BitStream stream;
    StartMessage(stream, ID_RESEARCH_UPDATE);
    stream.WriteByte(1);
    stream.WriteByte(0);
    stream.WriteUInt16(20);
    for (int i = 0; i < 20; i++) {
        stream.WriteByte(1);
        stream.WriteUInt16(Technologies.all.back()->uid);
        stream.WriteFloat(0);
    }
    Receive(stream, WirePeer);
    EXPECT_EQ(headWorld->players[1].CurrentResearch.size(), 1u);
}

TEST_F(PeerRequests, SharesOfTheOutputArePartsOfAWhole) {
    auto divide = [](std::array<float, 3> shares) {
        Receive(Encode(DivideOutput{1, shares}), WirePeer);
        return headWorld->players[1].APValue;
    };
    const std::array<float, 3> sound = divide({0.6f, 0.3f, 0.1f});
    EXPECT_GT(sound[0], sound[2]);
    for (float wrong : {1001.0f, -1.0f, std::nanf("")})
        for (int place = 0; place < 3; place++) {
            std::array<float, 3> shares{0.3f, 0.3f, 0.3f};
            shares[place] = wrong;
            EXPECT_EQ(divide(shares), sound) << wrong;
        }
}

// As many of it as a packet may hold.
std::string FillPacket(std::string_view message) {
    std::string batch;
    while (batch.size() + message.size() + 2 <= size_t{1} << 20)
        batch.append({char(message.size()), char(message.size() >> 8)}).append(message);
    return PackPacket(batch, BatchPacket);
}
std::string BytesOf(const BitStream& message) {
    return {reinterpret_cast<const char*>(message.Data()), message.ByteCount()};
}

TEST_F(PeerRequests, NobodyKeepsTheHostBusyWithoutEnd) {
    constexpr uint64_t Stranger = WirePeer + 1;
    ConstructionItem item;
    item.unitType = &Tank();
    headWorld->players[1].Construction.assign(MostConstructionItems, item);
    const std::string name = BytesOf(Encode(NameUnit{OwnCity().CityUnit.head, std::string(200, 'x')}));
    const struct {
        const char* what;
        uint64_t sender;
        std::string packet;
        int packets;
        bool started = true;
    } floods[] = {
        {"nothing that anybody knows", WirePeer, FillPacket("\x01"), 3000},
        {"words of one who isn't in the game", Stranger, FillPacket(std::string(1, char(ID_PONG))), 3000},
        {"packets that claim to be large", WirePeer, std::string("\x0d\0\0\x10\0\x0b\0", 7), 100'000},
        {"whole worlds", WirePeer, FillPacket(BytesOf(Encode(WorldWish{}))), 1, false},
        {"a name for a city", WirePeer, FillPacket(name), 20},
        {"shares of the output", WirePeer, FillPacket(BytesOf(Encode(DivideOutput{1, {0.3f, 0.3f, 0.3f}}))), 5},
        {"pauses", WirePeer, FillPacket(BytesOf(Encode(PauseWish{0, 1, true}))), 5},
    };
    for (const auto& flood : floods) {
        SCOPED_TRACE(flood.what);
        RemoteWire& line = ConnectWire(0, 1);
        FindConnectedPeer(WirePeer)->started = flood.started;
        for (int frame = 0; frame < 20; frame++) {
            const int64_t start = SteadyClockNow();
            for (int i = 0; i < flood.packets && frame == 0; i++)
                line.inbox.Take(flood.sender, flood.packet, size_t{1} << 20);
            HeadlessGame::Frame();
            EXPECT_LT(SteadyClockNow() - start, 1'000'000'000) << "frame " << frame;
        }
        EXPECT_LT(line.sentBytes, size_t{6} << 20);
        EXPECT_TRUE(IsPutOut(flood.sender) || flood.packets != 3000) << "no honest program says it";
    }
    // Of all the pauses one may wait behind the first, and another come from what was heard after it began.
    for (int pauses = 0; pauses < 3; pauses++) {
        for (int frame = 0; frame < 400; frame++) HeadlessGame::Frame();
        EXPECT_TRUE(IsPlayerPausing(1) || pauses > 0);
        ConnectWire(0, 1);
        SendPlayerResumed(1, true, true);
    }
    ASSERT_NO_FATAL_FAILURE(ExpectGameGoesOn());
}

TEST_F(PeerRequests, WhoOrdersAThousandThingsAtOnceGetsThemAll) {
    const Unit& city = *OwnCity().CityUnit.head;
    for (int i = 1; i <= 1000; i++)
        wire.inbox.Take(
            WirePeer, PackPacket(BytesOf(Encode(NameUnit{OwnCity().CityUnit.head, std::to_string(i)})), MessagePacket),
            size_t{1} << 20);
    EXPECT_TRUE(Eventually([&] { return HeadlessGame::Frame(), city.OwnName == "1000"; }));
    EXPECT_EQ(CountRefusals(WirePeer), 0);
    EXPECT_TRUE(wire.closed.empty());
}

TEST_F(PeerRequests, APauseComesAlsoWithoutTheConfirmationOfHimWhoAskedForIt) {
    Receive(Encode(PauseWish{0, 1, true}), WirePeer);
    for (int frame = 0; frame < 400; frame++) HeadlessGame::Frame();
    EXPECT_TRUE(IsPlayerPausing(1)) << "only then it costs him his time";
    EXPECT_FALSE(Session.pauseAwaited);
    SendPlayerResumed(1, true, true);
    ASSERT_NO_FATAL_FAILURE(ExpectGameGoesOn());
}

TEST_F(PeerRequests, WhoHasNoTimeLeftHoldsNobodyUp) {
    const std::pair<const char*, BitStream> wishes[] = {{"a pause", Encode(PauseWish{0, 1, false})},
                                                        {"a speed of nothing", Encode(GameSpeedWish{1, 0, 0})}};
    for (const auto& [what, wish] : wishes) {
        const int64_t before = referenceWorld->tick;
        for (int frame = 0; frame < 100; frame++) {
            SetPauseBudget(1, 60);  // he gets some again while the game goes on
            Receive(wish, WirePeer);
            HeadlessGame::Frame();
        }
        EXPECT_GT(referenceWorld->tick, before + 80) << what;
    }
}

TEST_F(PeerRequests, NoJournalHidesFromAGuestThatHisPauseIsOver) {
    ConnectWire(0, 1, true);
    delete std::exchange(headWorld, nullptr);
    LocalPlayer = 1;
    ToggleEventLog();
    SetPlayerPause(true, 1, true);
    Receive(Encode(PauseEnds{1, 0, false}, MakeTickKey(referenceWorld->tick, false)), WireHost);
    HeadlessGame::Frame();
    EXPECT_FALSE(IsPlayerPausing(1));
    EXPECT_FALSE(IsEventLogOpen());
}

TEST_F(PeerRequests, NeitherPausesNorLandWaitForThoseWhoHaveNoWorldYetOrOnlyWatch) {
    NetPeer& peer = *FindConnectedPeer(WirePeer);
    const Region& region = **std::ranges::find(CurrentMap->Regions, 0, [](const auto& one) { return one->Owner; });
    for (const bool watches : {false, true}) {
        peer.started = watches;
        peer.slot = watches ? -1 : 1;
        const int owner = region.Owner + 1;
        QueueRegionOwnerChange(region.Index, owner);
        for (int frame = 0; frame < 200 && region.Owner != owner; frame++) HeadlessGame::Frame();
        EXPECT_EQ(region.Owner, owner);
        RequestPause(false);
        for (int frame = 0; frame < 30; frame++) HeadlessGame::Frame();
        EXPECT_TRUE(IsPlayerPausing(0));
        RequestResume(false);
        ASSERT_NO_FATAL_FAILURE(ExpectGameGoesOn());
    }
}

TEST_F(PeerRequests, NobodyTakesTheChatFromTheOthers) {
    const BitStream line = Encode(ChatLine{WirePeer, "x"});
    wire.sent.clear();
    for (int i = 0; i < 1000; i++) Receive(line, WirePeer);
    EXPECT_GE(wire.sent.size(), 10u);
    EXPECT_LE(wire.sent.size(), 100u);
}

TEST(Demands, StandWhateverTheProgramOfHimWhoGotThemSays) {
    AIMatch match;
    ConnectWire(0, 1);
    AIDiplomacy& computer = *GetAIDiplomacy(2);
    computer.ApproveAttack(1, ApproveMissions, false);
    auto submit = [](DiplomaticOffer offer) {
        const int id = GetNextOfferId();
        Receive(Encode(OfferStep{.offer = MakeDeep<DiplomaticOffer>(std::move(offer))}), WirePeer);
        return id;
    };
    auto answer = [](int id, uint32_t action) {
        Receive(Encode(OfferStep{.action = action, .subject = id}), WirePeer);
        UpdateOffers();
    };
    DiplomaticOffer madeUp = MakeOffer(1, 2, {{OfferIntelligence, -1}}, {});
    madeUp.IsCounterOffer = true;
    madeUp.AllowsAttackIfRejected = ApproveMissions;
    answer(submit(madeUp), CancelOffer);
    EXPECT_EQ(computer.GetApproval(1, ApproveMissions), AttackApproved);

    DiplomaticOffer demand = MakeOffer(2, 1, {}, {{OfferIntelligence, -1}});
    demand.AllowsAttackIfRejected = ApproveMissions;
    const int id = GetNextOfferId();
    SubmitOffer(demand, SubmitNewOffer);
    answer(id, CancelOffer);
    ASSERT_TRUE(FindOfferById(id));
    answer(id, CounterOffer);
    const OfferRef countered = FindOfferById(submit(MakeOffer(1, 2, {{OfferIntelligence, -1}}, {})));
    ASSERT_TRUE(countered);
    EXPECT_TRUE(countered->IsCounterOffer);
    EXPECT_EQ(countered->AllowsAttackIfRejected, ApproveMissions);
}

TEST(Treaties, NobodyGetsMoreOfAComputerPlayerThanByTheOffersOfHisPanel) {
    AIMatch match;
    ConnectWire(0, 1);
    AIMatch::RunTo(60);
    UnitType& tank = *FindUnitTypeByName("Tank", true);
    constexpr int Many = 20;
    AddUnitTypeCount(headWorld->players[2].AvailableUnits, &tank, Many);
    const OfferItemList tanks{{OfferHardware, PackUnitTypeCount(GetGlobalTypeIndex(tank), Many)}};
    OfferItemList shares;  // of which the last would count
    for (int share = 100; share >= 0; share--) shares.push_back({OfferContributions, share});
    const struct {
        const char* what;
        OfferItemList gives, gets;
    } cases[] = {{"tanks for a hundred promises of one payment", shares, tanks},
                 {"tanks for all that he makes", {shares[0]}, tanks},
                 {"nuclear missiles of which he shares none", {}, {{OfferCooperationAgreement, PolicyNuclearAssets}}}};
    for (const auto& [what, gives, gets] : cases) {
        const int id = GetNextOfferId();
        Receive(Encode(OfferStep{.offer = MakeDeep<DiplomaticOffer>(MakeOffer(1, 2, gives, gets))}), WirePeer);
        const OfferRef offer = FindOfferById(id);
        ASSERT_TRUE(offer) << what;
        UpdateOffers();
        EXPECT_NE(offer->State, OfferOpen) << what;
        EXPECT_NE(offer->State, OfferAccepted) << what;
    }
}

TEST_F(PeerRequests, WhomAGuestsAgreementCostsAnOfferHearsOfIt) {
    for (const auto& [from, to] : {std::pair(0, 2), {2, 1}})
        SubmitOffer(MakeOffer(from, to, {{OfferIntelligence, -1}}, {}), SubmitNewOffer);
    const OfferRef ours = FindOfferFromTo(0, 2);
    wire.sent.clear();
    Receive(Encode(OfferStep{.action = AcceptOffer, .subject = FindOfferFromTo(2, 1)->GlobalOfferID}), WirePeer);
    EXPECT_EQ(ours->State, OfferCancelled);

    const std::vector<std::string> told = wire.sent;
    const auto elsewhere = std::make_shared<DiplomaticOffer>(MakeOffer(0, 2, ours->Offers, {}));
    elsewhere->GlobalOfferID = ours->GlobalOfferID;
    ForgetOffers();
    AppendOffer(elsewhere);
    ConnectWire(0, 1, true);
    delete std::exchange(headWorld, nullptr);
    for (const std::string& message : told) Receive(message, WireHost);
    EXPECT_EQ(elsewhere->State, OfferCancelled);
}

// The host's words may come together, and before the guest's world is as far as the host's.
TEST_F(PeerRequests, AGuestHearsWhoDeclinedAPartnershipAndWhatHasLapsed) {
    LoadLanguageTables();
    for (WorldState* world : {referenceWorld, headWorld}) {
        const WorldScope scope(world);
        for (const auto& [player, other] : {std::pair(0, 1), {1, 0}})
            world->players[player].Relations[other] = RelationPartnership;
    }
    SubmitOffer(MakeOffer(0, 2, {{OfferPartnership, 0}}, {{OfferPartnership, 2}}), SubmitNewOffer);
    SubmitOffer(*FindOfferFromTo(0, 2), DeclineOffer);
    DiplomaticOffer toGuest = MakeOffer(3, 1, {{OfferIntelligence, -1}}, {});
    toGuest.TimeoutTick = referenceWorld->tick - 1;
    SubmitOffer(toGuest, SubmitNewOffer);
    UpdateOffers();

    const std::vector<std::string> told = wire.sent;
    EXPECT_EQ(told.back().size(), 9u) << "an answer ends behind the offer's number";
    ForgetOffers();
    EventLog.clear();
    ConnectWire(0, 1, true);
    delete std::exchange(headWorld, nullptr);
    LocalPlayer = 1;
    referenceWorld->tick -= 10;
    for (const std::string& message : told) Receive(message, WireHost);
    UpdateOffers();
    auto name = [](int player) { return PlayerTable[player].ResolvedName; };
    std::vector<std::string> read;
    for (const EventLogEntry& entry : EventLog) read.push_back(entry.text);
    EXPECT_THAT(read,
                testing::UnorderedElementsAre(name(2) + " has declined the terms of " + name(0) + " for a partnership",
                                              testing::StartsWith("The offer of " + name(3) + " has lapsed")));
}

TEST_F(PeerRequests, AHostCannotTieAUnitToItself) {
    Unit* tank = NewUnit(&Tank(), 0, nullptr);
    tank->Position = OwnCity().Position;
    referenceWorld->units.push_back({tank, 0});
    HashUnit(*referenceWorld, tank);
    ConnectWire(0, 1, true);
    delete std::exchange(headWorld, nullptr);
    BitStream stream;
    StartMessage(stream, ID_UNIT_CHANGE_HOST);
    stream.WriteUInt32(tank->UID);
    stream.WriteUInt32(tank->UID);
    Receive(stream, WireHost);
    Session.AllowedTick = referenceWorld->tick + 100;
    ASSERT_NO_FATAL_FAILURE(ExpectGameGoesOn());
    EXPECT_FALSE(tank->Host);
}

TEST_F(PeerRequests, UnitsThatLeaveEachOtherHoldNoGuestUp) {
    Unit* const tanks[] = {NewUnit(&Tank(), 1, nullptr), NewUnit(&Tank(), 1, nullptr)};
    for (Unit* tank : tanks) {
        tank->Position = OwnCity().Position;
        tank->OnMap = true;
        referenceWorld->units.push_back({tank, 0});
        HashUnit(*referenceWorld, tank);
    }
    ConnectWire(0, 1, true);
    delete std::exchange(headWorld, nullptr);
    for (const auto& [host, guest] : {std::pair(0, 1), {1, 0}})
        Receive(Encode(GuestLeaves{tanks[host], tanks[guest], tanks[guest]->Position},
                       MakeTickKey(referenceWorld->tick + 1, true)),
                WireHost);
    Session.AllowedTick = referenceWorld->tick + 100;
    ASSERT_NO_FATAL_FAILURE(ExpectGameGoesOn());
}

TEST_F(PeerRequests, AGuestEndsAPatrol) {
    Unit* tank = NewUnit(&Tank(), 1, nullptr);
    tank->Position = OwnCity().Position;
    tank->PatrolPoints.emplace_back().point = tank->Position;
    referenceWorld->units.push_back({tank, 0});
    HashUnit(*referenceWorld, tank);
    ConnectWire(0, 1, true);
    delete std::exchange(headWorld, nullptr);
    LocalPlayer = 1;
    RequestPatrolPoints(*tank, nullptr);
    Receive(Encode(SetPatrolPoints{tank}), WireHost);
    Session.AllowedTick = referenceWorld->tick + 100;
    ASSERT_NO_FATAL_FAILURE(ExpectGameGoesOn());
    EXPECT_TRUE(tank->PatrolPoints.empty());
}

TEST_F(PeerRequests, ANewHostIsAskedOnceForWhatTheOldOneLeftUnanswered) {
    Unit* tank = NewUnit(&Tank(), 1, nullptr);
    referenceWorld->units.push_back({tank, 0});
    HashUnit(*referenceWorld, tank);
    const std::vector<std::string>& asked = ConnectWire(0, 1, true).sent;
    delete std::exchange(headWorld, nullptr);
    LocalPlayer = 1;
    for (const char* name : {"First", "Second"}) Ask(NameUnit{tank, name});
    for (int pauses = 0; pauses < 2; pauses++) RequestPause(false);
    ASSERT_EQ(asked.size(), 4u);
    Receive(std::string(asked[0]), WireHost);
    Receive(Encode(PauseBegins{1, false, 900}), WireHost);
    for (int hosts = 0; hosts < 2; hosts++) {
        Session.newHostAwaited = true;
        UITick += 400;  // while no host hears it, a request never counts as refused
        Receive(Encode(Rollback{MakeTickKey(referenceWorld->tick, false)}), WireHost);
        auto timesAsked = [&](size_t request) { return std::ranges::count(asked, asked[request]); };
        EXPECT_EQ(timesAsked(0), 1);
        EXPECT_EQ(timesAsked(1), 2);
        EXPECT_EQ(timesAsked(3), 3);  // both pauses look alike
    }
}

}  // namespace
