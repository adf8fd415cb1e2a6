#include <set>

#include "headless_game.h"
#include "net/messages/departure.h"
#include "net/messages/kinds.h"
#include "net/senders.h"
#include "online/room_messages.h"
#include "players/economy/production.h"
#include "players/offers.h"
#include "players/votes.h"
#include "remote_wire.h"
#include "rules/construction_items.h"
#include "rules/technologies/research.h"
#include "rules/units/availability.h"
#include "seams/units.h"
#include "session/game_speed.h"
#include "state/count_limits.h"
#include "state/map/city.h"
#include "state/relations.h"
#include "state/unit_type_list.h"
#include "state/units/dummy_units.h"
#include "state/units/unit_lookup.h"
#include "units/orders/new_orders.h"
#include "units/placement.h"
#include "units/selection_group.h"
#include "units/unit_life.h"
#include "units/unit_place.h"
#include "units/unit_placing.h"
#include "units/unit_queries.h"
#include "units/units_on_map.h"

// What the host refuses of a program that another player has changed: each kind of message has its place here.

namespace {

constexpr int HostSide = 0, PeerSide = 1;

struct Nation {
    int player;
    Unit& tank;
    GlobePoint capital;

    ConstructionItem Item() const { return InitUnitConstructionItem(tank.Type, player, false); }
};

struct Request {
    GameMessageId id;
    void (*ask)(const Nation& nation);  // as the nation's own program does it
};

void TakeFromReserve(const Nation& nation) {
    Ask(ReserveTaken{.unitType = nation.tank.Type, .player = nation.player, .taken = true});
}

// Nobody asks for these in another one's name, and who only watches asks for none of them.
const Request OfPlayers[] = {
    {ID_PLAYER_RESUMED, [](const Nation& nation) { SendPlayerResumed(nation.player, true, true); }},
    {ID_PLAYER_GAME_SPEED, [](const Nation& nation) { SendPlayerGameSpeed(nation.player, 1, true); }},
    {ID_UNIT_SET_ORDER, [](const Nation& nation) { GiveOrder(nation.tank, InitMoveOrder(nation.capital), true); }},
    {ID_CREATE_UNIT,
     [](const Nation& nation) {
         TakeFromReserve(nation);
         Ask(UnitComes{.unit = &nation.tank});
     }},
    {ID_CREATE_UNIT_GROUP,
     [](const Nation& nation) {
         TakeFromReserve(nation);
         Ask(UnitGroupComes{&nation.tank});
     }},
    {ID_UNIT_DEPLOY, [](const Nation& nation) { RequestDeploy(nation.tank); }},
    {ID_UNIT_SET_WEAPON_CONFIG,
     [](const Nation& nation) { RequestUnitWeaponConfig(nation.tank, nullptr, nation.tank.ConfigUsed); }},
    {ID_UNIT_REFILL_STORAGE,
     [](const Nation& nation) {
         Ask(RefillStores{false, &nation.tank});
     }},
    {ID_UNIT_REFILL, [](const Nation& nation) { Ask(RefillUnit{&nation.tank}); }},
    {ID_SWITCH_MISSILE,
     [](const Nation& nation) {
         Ask(EnableMissile{&nation.tank, MissileTypes().front(), true});
     }},
    {ID_SET_DEFAULT_MISSILE,
     [](const Nation& nation) {
         Ask(EnableMissileOfType{nation.player, nation.tank.Type, MissileTypes().front(), true});
     }},
    {ID_UNIT_PATROL_ENABLED_STATE,
     [](const Nation& nation) {
         Ask(EnablePatrols{&nation.tank, 1});
     }},
    {ID_UNIT_SET_AUTO_STATE,
     [](const Nation& nation) {
         Ask(SetAutoFlags{&nation.tank, 1});
     }},
    {ID_UNIT_UPDATE_STATE,
     [](const Nation& nation) {
         Ask(SetUnitState{&nation.tank, nation.tank.State});
     }},
    {ID_UNIT_SET_PATROL_POINTS,
     [](const Nation& nation) {
         Ask(WishPatrolPoint{&nation.tank, true});
     }},
    {ID_UNIT_SET_NAME,
     [](const Nation& nation) {
         Ask(NameUnit{&nation.tank, "Kiev"});
     }},
    {ID_UNIT_UPDATE_LAST_ATTACKED, [](const Nation& nation) { Ask(LastAttackers{&nation.tank}); }},
    {ID_CONSTRUCTION_QUEUE,
     [](const Nation& nation) { SendConstructionQueue(nation.player, {nation.Item()}, false, true); }},
    {ID_CONSTRUCTION_REQUEST,
     [](const Nation& nation) { RequestConstruction(nation.player, nation.Item(), false, 1); }},
    {ID_CONSTRUCTION_APPEND, [](const Nation& nation) { AppendConstructionItems({nation.Item()}); }},
    {ID_CONSTRUCTION_MOVE,
     [](const Nation& nation) {
         RequestConstructionMove(nation.player, referenceWorld->players[nation.player].Construction.front());
     }},
    {ID_CONSTRUCTION_REMOVE,
     [](const Nation& nation) {
         RequestConstructionRemove(nation.player, referenceWorld->players[nation.player].Construction.front());
     }},
    {ID_TAKE_RESERVE_UNIT, TakeFromReserve},
    {ID_SET_AP_SPLIT,
     [](const Nation& nation) {
         Ask(DivideOutput{nation.player, {1, 0, 0}});
     }},
    {ID_ESPIONAGE_SETTINGS, [](const Nation& nation) { Ask(ChooseEspionage{nation.player}); }},
    {ID_RESEARCH_UPDATE, [](const Nation& nation) { Ask(ResearchQueue{nation.player}); }},
    {ID_SET_TARGET_DEFCON,
     [](const Nation& nation) {
         Ask(TargetDefcon{nation.player, 1});
     }},
    {ID_RELATION_CHANGE,
     [](const Nation& nation) {
         Ask(RelationChange{nation.player, 2, RelationWar});
     }},
    {ID_PAYMENT,
     [](const Nation& nation) {
         Ask(Payment{nation.player, 2, 0});
     }},
    {ID_SET_AGREEMENT,
     [](const Nation& nation) {
         Ask(AgreementChange{nation.player, 2, 1, false});
     }},
    {ID_VOTE_START, [](const Nation& nation) { StartVote(VoteLengthenPeace, -1, 1, nullptr, nation.player, false); }},
    {ID_VOTE_CAST,
     [](const Nation& nation) {
         Ask(VoteAnswer{0, nation.player, true});
     }},
    {ID_EVENT_FILTER, [](const Nation& nation) { SendEventFilter(nation.player, 2101, true, true); }},
    {ID_EVENT_AUTOPAUSE, [](const Nation& nation) { SendEventAutopause(nation.player, true); }},
    {ID_SELECTION_GROUP, [](const Nation&) { Send(SelectionGroup{}); }},
    {ID_PLAYER_READY, [](const Nation&) { SendPlayerReady(true); }},
    {ID_ROOM_CHOOSE_MAP_SIDE, [](const Nation& nation) { RequestMapSide(nation.player, 3); }},
    {ID_ROOM_CHOOSE_PORTRAIT, [](const Nation& nation) { RequestLeaderPortrait(nation.player, 1); }},
    {ID_ROOM_SIDE_SETUP, [](const Nation& nation) { SendSideSetup(nation.player); }},
    {ID_PAUSE_REQUEST, [](const Nation&) { RequestPause(false); }},
    {ID_UNIT_DESTROY, [](const Nation& nation) { Ask(UnitEnds{&nation.tank}); }},
    {ID_PLAYER_SURRENDER, [](const Nation& nation) { BroadcastPlayerSurrender(nation.player); }},
};

// These count for their sender, whomever they name.
const std::set<int> OfAnybody = {ID_PONG,
                                 ID_GAME_INFO_REQUEST,
                                 ID_ROOM_CHANGE_REQUEST,
                                 ID_CLIENT_STARTED,
                                 ID_PAUSE_CONFIRM,
                                 ID_CLIENT_DISCONNECTED,
                                 ID_SAVE_REPLAY,
                                 ID_CHAT,
                                 ID_FULL_SYNC_REQUEST,
                                 ID_LEAVE_SLOT,
                                 ID_RECONNECT_REQUEST,
                                 ID_RECONNECT_FULL_SYNC,
                                 ID_PLAYER_RATING,
                                 ID_REPORT_MAXIMUM,
                                 ID_OFFER,
                                 ID_MISC_UPDATE,
                                 ID_OWNERSHIP_MAP_READY};

// No other program says these to a host.
const std::set<int> OfHostAlone = {ID_PING,
                                   ID_GAME_INFO,
                                   ID_ASSIGN_PLAYER_SLOT,
                                   ID_START_GAME,
                                   ID_PLAYER_PAUSED,
                                   ID_UNIT_SET_PATH,
                                   ID_UNIT_SET_PATH_AND_ORDER,
                                   ID_UNIT_LEAVE_HOST,
                                   ID_UNIT_ENTER_HOST,
                                   ID_UNIT_VISIBILITY,
                                   ID_UNIT_UPDATE_DELAYS,
                                   ID_UNIT_FIRE,
                                   ID_EXPLOSION_RESULT,
                                   ID_EVENT_NOTIFY,
                                   ID_EVENT_NOTIFY_TYPE,
                                   ID_EVENT_NOTIFY_CITY,
                                   ID_EVENT_NOTIFY_TECH,
                                   ID_TICK_HEARTBEAT,
                                   ID_PAUSE_REPLY,
                                   ID_ROLLBACK,
                                   ID_RESERVE_CHANGE,
                                   ID_BEAM_START,
                                   ID_UNIT_CHANGE_HOST,
                                   ID_PEER_LAGGING,
                                   ID_MAP_CELL_AREA,
                                   ID_ALLIANCE_UPDATE,
                                   ID_VOTE_END,
                                   ID_FULL_SYNC,
                                   ID_START_END_COUNTDOWN,
                                   ID_UNIT_SET_KNOWN_POSITION,
                                   ID_RECONNECT_ACCEPTED,
                                   ID_RECONNECT_REQUEST_DECLINED,
                                   ID_AI_SET_DISABLED_WEAPONS,
                                   ID_RATING_RESULT,
                                   ID_RATING_FLAGS,
                                   ID_INTELLIGENCE_UPDATE,
                                   ID_AI_SET_ATTACKERS,
                                   ID_BEAM_RESULT,
                                   ID_PLAYER_DISTRIBUTION,
                                   ID_AI_SET_FORCE_SETTING,
                                   ID_AI_SET_LIMITED_ATTACK,
                                   ID_IN_RANGE_CHANGE,
                                   ID_SIDE_CHANGE,
                                   ID_BLOCKER_CHANGE,
                                   ID_SCRIPT_STATE,
                                   ID_SCRIPT_ACTION,
                                   ID_SET_SESSION_WORD,
                                   ID_SCRIPT_SUSPEND,
                                   ID_MAP_REGION_UPDATE,
                                   ID_DESTROY_RETIRED_UNITS,
                                   ID_SCRIPT_SET_VARIABLE,
                                   ID_SCRIPT_VARIABLE_REFS,
                                   ID_SCRIPT_ADD_VARIABLES,
                                   ID_UNIT_CHANGE_OCCUPIED_SINCE,
                                   ID_UNIT_CHANGE_TYPE,
                                   ID_VOTE_RESOLUTION,
                                   ID_UNIT_UPDATE_HEALTH,
                                   ID_MAP_REBUILD,
                                   ID_SCRIPT_FLAGS,
                                   ID_UNIT_MISSILE_SETTING,
                                   ID_AI_SET_BLOCKED_ATTACK};

class Refusals : public testing::Test {
  protected:
    Refusals() {
        static const bool listening = (ListenForGameRoom(), true);
        EXPECT_TRUE(listening);
        HeadlessGame::Teach("Tank");
        for (int player : {HostSide, PeerSide}) {
            RequestConstruction(player, InitUnitConstructionItem(&Tank(), player, false), false, 2);
            Place(Tank(), player);
        }
        HeadlessGame::RunTo(60);
        for (int player : {HostSide, PeerSide})
            for (const UnitNode& node : referenceWorld->units)
                if (node.unit->Owner == player && node.unit->Type == &Tank())
                    nations.push_back({player, *node.unit, CapitalOf(player)});
    }

    static void Place(UnitType& type, int player) { RequestUnit(NewUnit(&type, player, nullptr), CapitalOf(player)); }
    static UnitType& Tank() { return *FindUnitTypeByName("Tank", true); }
    static GlobePoint CapitalOf(int player) {
        return (*std::ranges::find_if(CurrentMap->Cities, [=](const auto& city) { return city->Owner == player; }))
            ->Position;
    }

    // What the program of the nation's player sends when he does it.
    template <class Act>
    std::vector<std::string> Record(const Nation& nation, Act act) {
        RemoteWire& wire = ConnectWire(HostSide, PeerSide, true);
        WorldState* const head = std::exchange(headWorld, nullptr);
        LocalPlayer = nation.player;
        act(nation);
        LocalPlayer = HostSide;
        headWorld = head;
        return std::move(wire.sent);
    }
    // By the program of another player, or of one who watches. Gives how much of it was refused.
    int Send(const std::vector<std::string>& messages, int sender) {
        RemoteWire& wire = ConnectWire(HostSide, PeerSide);
        FindConnectedPeer(WirePeer)->slot = sender;
        for (const std::string& message : messages) Receive(message, WirePeer);
        const int refusals = CountRefusals(WirePeer);
        EXPECT_TRUE(wire.sent.empty() || refusals < int(messages.size()));
        return refusals;
    }

    static Unit* FindInHeadWorld(const Unit& unit) {
        const WorldScope scope(headWorld);
        return FindUnitByUID(unit.UID);
    }

    HeadlessGame game;
    std::vector<Nation> nations;
};

TEST_F(Refusals, EachKindIsForTheHostOrForAnybodyOrForOnePlayer) {
    ASSERT_EQ(nations.size(), 2u);
    Place(*FindUnitTypeByName("CommandPost", true), PeerSide);
    HeadlessGame::RunTo(120);
    std::set<int> kinds;
    kinds.insert(OfHostAlone.begin(), OfHostAlone.end());
    kinds.insert(OfAnybody.begin(), OfAnybody.end());
    for (int id : OfHostAlone) {
        std::vector<std::string> message(1, std::string(20, '\0'));
        message[0][0] = char(id);
        EXPECT_EQ(Send(message, PeerSide), 1) << id;
    }
    for (const Request& request : OfPlayers) {
        const MessageKind& kind = *FindMessageKind(request.id);
        SCOPED_TRACE(kind.name);
        EXPECT_TRUE(kinds.insert(kind.id).second);
        const std::vector<std::string> ofHost = Record(nations[HostSide], request.ask);
        const std::vector<std::string> own = Record(nations[PeerSide], request.ask);
        ASSERT_FALSE(own.empty());
        EXPECT_EQ(uint8_t(own.back()[0]), kind.id);
        EXPECT_EQ(Send(ofHost, PeerSide), std::ssize(ofHost)) << "in the name of the host's player";
        EXPECT_EQ(Send(own, -1), std::ssize(own)) << "from one who only watches";
        EXPECT_EQ(Send(own, PeerSide), 0) << "his own";
    }
    for (int id = 0; id < 256; id++) EXPECT_EQ(kinds.contains(id), FindMessageKind(id) != nullptr) << id;
}

// In his own name he asks for what nobody may have.
TEST_F(Refusals, NobodyGetsMoreThanTheRulesAllow) {
    const Nation &own = nations[PeerSide], &enemy = nations[HostSide];
    PlayerWorldState& state = headWorld->players[PeerSide];
    Unit& tank = *FindInHeadWorld(own.tank);
    UnitType& unknown = **std::ranges::find_if(UnitTypes(), [](UnitType* type) {
        return !type->CompanionMissile && type->Tech && !MayUseTechnology(*type->Tech, PeerSide, WorldHalf::Head);
    });
    const ConstructionQueue wish{InitUnitConstructionItem(&unknown, PeerSide, false)};
    auto isOrdered = [&] { return std::ranges::count(state.Construction, &unknown, &ConstructionItem::unitType) > 0; };
    auto count = [] { return int(headWorld->units.size()); };
    AddUnitTypeCount(state.AvailableUnits, &Tank(), 5);
    Unit& ship = *NewUnit(FindUnitTypeByName("Destroyer", true), PeerSide, nullptr, {.contacts = false});
    ship.Position = enemy.capital;
    Unit& plane = *NewUnit(FindUnitTypeByName("Bomber", true), PeerSide, nullptr, {.contacts = false});
    plane.Position = own.capital;
    for (Unit* unit : {&ship, &plane}) {
        unit->Missiles.clear();
        headWorld->units.push_back({unit, 0});
        HashUnit(*headWorld, unit);
    }
    auto countTechnologies = [] {
        const WorldScope scope(headWorld);
        return std::ranges::count_if(Technologies.all,
                                     [](const Technology* one) { return IsTechnologyResearched(*one, PeerSide); });
    };
    const auto technologies = countTechnologies();
    const int units = count(), stock = SumUnitTypeCount(state.AvailableUnits, &Tank());
    state.CeaseFire[HostSide] = headWorld->players[HostSide].CeaseFire[PeerSide] = headWorld->tick + 1000;
    state.Reparations = {{.creditor = HostSide, .amount = 0.1f}};

    const struct {
        const char* what;
        std::function<void(const Nation&)> ask;
        std::function<bool()> gets;
    } cases[] = {
        {"a war during a cease-fire",
         [](const Nation&) {
             Ask(RelationChange{PeerSide, HostSide, RelationWar});
         },
         [&] { return state.Relations[HostSide] == RelationWar; }},
        {"an alliance without an offer",
         [](const Nation&) {
             Ask(RelationChange{PeerSide, HostSide, RelationAlliance});
         },
         [&] { return state.Relations[HostSide] == RelationAlliance; }},
        {"money that nobody has offered",
         [](const Nation&) {
             Ask(Payment{HostSide, PeerSide, 0.5f});
         },
         [] { return !headWorld->players[HostSide].Reparations.empty(); }},
        {"an end of what he pays for the treaty",
         [](const Nation&) {
             Ask(Payment{PeerSide, HostSide, 0});
         },
         [&] { return state.Reparations.empty(); }},
        {"an agreement that nobody has offered",
         [](const Nation&) {
             Ask(AgreementChange{PeerSide, HostSide, 1, true});
         },
         [] {
             const WorldScope scope(headWorld);
             return HasAgreementWith(PeerSide, HostSide, 1);
         }},
        {"a queue with what he can't build", [&](const Nation&) { SendConstructionQueue(PeerSide, wish, false, true); },
         isOrdered},
        {"more of what he can't build", [&](const Nation&) { AppendConstructionItems(wish); }, isOrdered},
        {"the technology that makes another player's units his own",
         [](const Nation&) {
             Ask(ResearchQueue{PeerSide, {Technologies.playerSlots[HostSide]}});
         },
         [&] { return !state.CurrentResearch.empty(); }},
        {"a unit in another's capital",
         [&](const Nation&) {
             Ask(ReserveTaken{.unitType = &Tank(), .player = PeerSide, .taken = true});
             const GlobePoint before = std::exchange(own.tank.Position, enemy.capital);
             Ask(UnitComes{.unit = &own.tank});
             own.tank.Position = before;
         },
         [&] { return count() != units || SumUnitTypeCount(state.AvailableUnits, &Tank()) != stock; }},
        {"a unit that turns to nowhere",
         [&](const Nation&) {
             Ask(ReserveTaken{.unitType = &Tank(), .player = PeerSide, .taken = true});
             const Vec3 before = std::exchange(own.tank.HeadingNormal, Vec3{3e38f, 0, 0});
             Ask(UnitComes{.unit = &own.tank});
             own.tank.HeadingNormal = before;
         },
         [&] { return count() != units; }},
        {"a ship on land",
         [&](const Nation&) {
             AddUnitTypeCount(state.AvailableUnits, ship.Type, 1);
             Ask(ReserveTaken{.unitType = ship.Type, .player = PeerSide, .taken = true});
             const GlobePoint before = std::exchange(ship.Position, own.capital);
             Ask(UnitComes{.unit = &ship});
             ship.Position = before;
         },
         [&] { return count() != units; }},
        {"a way off the globe, where nobody could reach the unit",
         [&](const Nation&) {
             own.tank.CurrentOrder = {InitMoveOrder(enemy.capital)};
             own.tank.CurrentOrder.front().point.vector = {0, 0, 0};
             Ask(UnitOrders{&own.tank});
             own.tank.CurrentOrder.clear();
         },
         [&] { return !tank.CurrentOrder.empty(); }},
        {"the form that a unit fights in, at once",
         [](const Nation& nation) {
             Ask(SetUnitState{&nation.tank, InAttackState});
         },
         [&] { return (tank.State & InAttackState) != 0; }},
        {"a move through the air",
         [&](const Nation&) {
             own.tank.CurrentOrder = {InitUnitOrder(otDisassemble, enemy.capital)};
             Ask(UnitOrders{&own.tank});
             own.tank.CurrentOrder.clear();
         },
         [&] { return !tank.CurrentOrder.empty(); }},
        {"a pause without time left for one",
         [](const Nation&) {
             SetPauseBudget(PeerSide, 0);
             RequestPause(false);
         },
         [] { return Session.pauseAwaited || IsPlayerPausing(PeerSide); }},
        {"an offer that takes long to look through",
         [](const Nation&) {
             const OfferItemList items(MostOfferItems, {OfferWar, HostSide});
             SubmitOffer(MakeOffer(PeerSide, HostSide, items, items), SubmitNewOffer);
         },
         [] { return !GetOffers().empty(); }},
        {"a unit that remembers one attack ten thousand times",
         [](const Nation& nation) {
             const UnitRefNode attack{.unit = &nation.tank, .value = int32_t(referenceWorld->tick), .uid = 0};
             const std::vector<UnitRefNode> attacks(10'000, attack);
             Ask(LastAttackers{&nation.tank, UnitRefList(attacks.begin(), attacks.end())});
         },
         [&] { return !tank.LastAttacked.empty(); }},
        {"selections without end",
         [](const Nation&) {
             for (SelectionGroup group; group.number < 2 * MostSelectionGroups; group.number++) ::Send(group);
         },
         [] { return GetSelectionGroups(PeerSide).size() > MostSelectionGroups; }},
        {"a selection through which everybody looks for each unit that ends",
         [](const Nation&) {
             SelectionGroup group;
             for (uint32_t uid = 1; uid < 60'000; uid++) group.members.push_back({nullptr, uid});
             ::Send(group);
         },
         [] {
             return std::ranges::any_of(GetSelectionGroups(PeerSide),
                                        [](const auto& group) { return group->members.size() > MostSelected; });
         }},
        {"units that nobody has, which leave no room for others",
         [](const Nation& nation) {
             for (int i = 0; i < 2 * MostHeldBack; i++) {
                 Ask(ReserveTaken{.unitType = &Tank(), .player = PeerSide, .taken = true});
                 Ask(UnitComes{.unit = &nation.tank});
             }
         },
         [] { return DummyUnits.head.size() > MostHeldBack; }},
        {"every technology, from himself",
         [](const Nation&) {
             OfferItemList wanted;
             for (const Technology* technology : Technologies.all)
                 if (wanted.size() < MostOfferItems) wanted.push_back({OfferTechnology, technology->uid});
             SubmitOffer(MakeOffer(PeerSide, PeerSide, {}, wanted), SubmitNewOffer);
             Ask(OfferStep{.action = AcceptOffer, .subject = GetNextOfferId()});
         },
         [&] { return countTechnologies() > technologies; }},
        {"a technology that the other doesn't have",
         [&](const Nation&) {
             SubmitOffer(MakeOffer(PeerSide, HostSide, {}, {{OfferTechnology, unknown.Tech->uid}}), SubmitNewOffer);
         },
         [] { return FindOfferRequesting(OfferTechnology, PeerSide, HostSide) != nullptr; }},
        {"another's unit out of its hangar",
         [&](const Nation&) {
             UnitOrder launch = InitUnitOrder(otLaunchAircraft, own.capital);
             launch.subject = &enemy.tank;
             own.tank.CurrentOrder = {launch};
             Ask(UnitOrders{&own.tank});
             own.tank.CurrentOrder.clear();
         },
         [&] { return !tank.CurrentOrder.empty(); }},
        {"a state of alert without a command post",
         [](const Nation&) {
             Ask(TargetDefcon{PeerSide, 2});
         },
         [&] { return state.TargetDEFCONLevel == 2; }},
        {"weapons far from where they lie", [&](const Nation&) { Ask(RefillUnit{&ship}); },
         [&] { return !ship.Missiles.empty(); }},
        {"weapons in flight", [&](const Nation&) { Ask(RefillUnit{&plane}); }, [&] { return !plane.Missiles.empty(); }},
        {"others in flight", [&](const Nation&) { Ask(ChooseWeapons{.unit = &plane, .config = 1}); },
         [&] { return !plane.Missiles.empty(); }},
    };
    for (const auto& one : cases) {
        ASSERT_FALSE(one.gets()) << one.what;
        Send(Record(own, one.ask), PeerSide);
        EXPECT_FALSE(one.gets()) << one.what;
        HeadlessGame::Frame();
        EXPECT_FALSE(one.gets()) << one.what << ", a moment later";
    }
}

// What a program says has begun counts only if it has.
TEST_F(Refusals, NobodyDisbandsOrJumpsAtOnce) {
    const Nation& own = nations[PeerSide];
    UnitTypeCountList& reserve = headWorld->players[PeerSide].AvailableUnits;
    const Unit& tank = *FindInHeadWorld(own.tank);
    auto ask = [&](OrderKind kind, float time, OrderOptions options, void (*send)(Unit & tank)) {
        UnitOrder order = InitUnitOrder(kind, own.tank.Position);
        order.compl_ = time;
        order.opt = options;
        own.tank.CurrentOrder = {order};
        Send(Record(own, [&](const Nation& nation) { send(nation.tank); }), PeerSide);
        own.tank.CurrentOrder.clear();
    };
    auto change = [](Unit& unit) { Ask(UnitOrders{&unit}); };
    ask(otDisassemble, 1e6f, {}, change);
    EXPECT_TRUE(tank.CurrentOrder.empty());

    AddUnitTypeCount(reserve, &Tank(), 5);
    const int before = SumUnitTypeCount(reserve, &Tank());
    ask(otSelfDestruct, 1000, {}, change);
    ask(otSelfDestruct, 0, {.disbands = true}, change);
    ask(otSelfDestruct, 0, {.disbands = true}, [](Unit& unit) {
        Ask(ReserveTaken{.unitType = unit.Type, .player = unit.Owner, .taken = true});
        Ask(UnitComes{.unit = &unit});
    });
    HeadlessGame::RunTo(headWorld->tick + 10);
    EXPECT_EQ(SumUnitTypeCount(reserve, &Tank()), before - 1);
}

// A program takes tanks from the reserve where the panel would refuse them, and then at home.
TEST_F(Refusals, TheReserveComesWhereThePanelPutsIt) {
    const Nation &own = nations[PeerSide], &partner = nations[HostSide];
    const int invader = 2;
    AddUnitTypeCount(headWorld->players[PeerSide].AvailableUnits, &Tank(), 5);
    headWorld->players[PeerSide].Relations[HostSide] = headWorld->players[HostSide].Relations[PeerSide] =
        RelationPartnership;
    auto add = [](const char* type, int player, const GlobePoint& place) -> Unit& {
        const WorldScope scope(headWorld);
        Unit& unit = *NewUnit(FindUnitTypeByName(type, true), player, nullptr, {.contacts = false});
        PutOnPoint(unit, place.mapX, place.mapY);
        AddUnitToWorldList(unit);
        return unit;
    };
    const auto city = std::ranges::find_if(CurrentMap->Cities, [&](const auto& one) {
        return one->Owner == PeerSide && one->Position.DistanceTo(own.capital) > 200 * RadiansPerKm;
    });
    ASSERT_NE(city, CurrentMap->Cities.end());
    const GlobePoint besieged = (*city)->Position;
    add("Tank", invader, besieged);
    Unit& ship = add("LandingShip", PeerSide, partner.capital);

    auto comes = [&](const GlobePoint& place, Unit* host) {
        const size_t units = headWorld->units.size(), guests = ship.Hosted.size();
        const GlobePoint before = own.tank.Position;
        own.tank.Position = place;
        Send(Record(own,
                    [&](const Nation& nation) {
                        TakeFromReserve(nation);
                        Ask(UnitComes{.unit = &nation.tank, .host = host});
                    }),
             PeerSide);
        own.tank.Position = before;
        return headWorld->units.size() + ship.Hosted.size() > units + guests;
    };
    EXPECT_FALSE(comes(partner.capital, nullptr)) << "who shares no land";
    EXPECT_FALSE(comes(besieged, nullptr)) << "it would end the siege";
    EXPECT_FALSE(comes(own.capital, &ship)) << "far from supplies";
    PutOnPoint(ship, own.capital.mapX, own.capital.mapY);
    EXPECT_TRUE(comes(own.capital, &ship));
    EXPECT_TRUE(comes(own.capital, nullptr));
}

TEST_F(Refusals, NewTroopsThatAPlayerSendsAfterHisFrontComeFromHome) {
    const Nation &own = nations[PeerSide], &enemy = nations[HostSide];
    for (WorldState* world : {headWorld, referenceWorld})
        AddUnitTypeCount(world->players[PeerSide].AvailableUnits, own.tank.Type, 1);
    PutOnPoint(own.tank, enemy.capital.mapX, enemy.capital.mapY);
    const std::vector<std::string> placing = Record(own, [](const Nation& nation) {
        Unit* recruit = NewUnit(nation.tank.Type, nation.player, nullptr);
        IssueMoveOrderForUnits(nation.capital.mapX, nation.capital.mapY, *recruit, {}, &nation.tank, nullptr);
        FreeUnit(recruit);
    });
    EXPECT_EQ(placing.size(), 2u);
    EXPECT_EQ(Send(placing, PeerSide), 0);
}

}  // namespace
