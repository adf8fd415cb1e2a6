// Other programs and old replays read these bytes.

#include "headless_game.h"
#include "net/message_delivery.h"
#include "net/messages/chat.h"
#include "net/messages/departure.h"
#include "net/messages/heartbeat.h"
#include "net/messages/pause.h"
#include "net/messages/sieges.h"
#include "net/senders.h"
#include "players/economy/production.h"
#include "players/votes.h"
#include "rules/missiles/missile_type.h"
#include "session/journal/log.h"
#include "state/map/city.h"

namespace {

struct Wire : NetworkLayerLib {
    std::string last;

    void SendToAll(const BitStream& message) override {
        last.clear();
        for (uint8_t byte : std::span(message.Data(), message.ByteCount()))
            last += {"0123456789abcdef"[byte >> 4], "0123456789abcdef"[byte & 15]};
    }
    void SendToPeer(const BitStream& message, uint64_t) override { SendToAll(message); }
    void ReceiveMessages() override {}
    int64_t GetServerTime() override { return 0; }
};

template <class Message>
std::function<void()> Asked(Message message) {
    return [message] { Ask(message); };
}

TEST(Messages, HaveTheirBytes) {
    HeadlessGame game;
    BuildEventCodeTree();
    delete std::exchange(headWorld, nullptr);  // so that requests go out too
    Wire& wire = static_cast<Wire&>(*(Session.layer = std::make_unique<Wire>()));
    wire.ownPeerId = 0x0110000100000002;
    Session.hostPeerId = 0x0110000100000001;
    referenceWorld->tick = 5;
    TheSpeedDial->budgets.fill(0x01020304);
    UnitType type;
    type.Id = 0x1803;
    Unit unit;
    unit.UID = 0x5800;
    unit.Type = &type;
    unit.OwnName = "Ab";
    unit.Position.vector = {1, 0, 0};
    unit.Position.height = 2;
    unit.HeadingNormal = {0, 1, 0};
    unit.TargetHeadingNormal = {0, 0, 1};
    unit.Visibility[3].vis = 2;
    unit.Visibility[3].ghost = unit.Visibility[3].know_exists = true;
    unit.Visibility[3].precise = 0;
    MissileType missile;
    missile.Id = 0x2804;
    ConstructionItem item;
    item.unitType = &type;

    // "T" is the time stamp of tick 5.
    const std::pair<std::function<void()>, std::string> messages[] = {
        {[] { SendPlayerPaused(2, 5, true); }, "8e T 02 8081018200"},
        {[] { SendPlayerResumed(2, true, true); }, "8f T 02 01020304 80"},
        {[] { SendPlayerGameSpeed(2, 3, true); }, "90 T 02 03 01020304"},
        {[] { RequestPause(false); }, "a3 0000000000000005 00000000 00"},
        {[] { SendTickHeartbeat(7, 0.5f, -1); }, "a2 0000000000000007 ffffffff 3f000000"},
        {Asked(PeerLags{9, true}), "b8 0000000000000009 80"},
        {[] { RequestGameEnd(); }, "b6 T 00000000"},
        {Asked(UnitOrders{&unit, true}),
         "94 T 00005800 80 00000000 00000000 1fc00000 20000000 00000000 1fc00000 00000000 1fc00000 00000000 00000000 "
         "00"},
        {[&] { RequestDeploy(unit); },
         "af T 00005800 00000000 00000000 3f800000 00000000 3f800000 00000000 3f800000 00000000 00000000"},
        {Asked(NameUnit{&unit, "Ab"}), "f6 T 00005800 0002 4162"},
        {Asked(SetPatrolPoints{&unit, {{unit.Position}}}), "d6 T 00005800 0001 00000000 00000000 3f800000"},
        {Asked(WishPatrolPoint{&unit, true}), "d6 T 00005800 80"},
        {Asked(MissileEngagement{&unit, &missile, 2}), "fb T 00005800 00002804 00000002"},
        {Asked(RefillStores{true, &unit}), "ae T 80002c00 00"},
        {[&] { SendUnitVisibility(unit, 3); }, "98 T 00005800 d3 00000002"},
        {Asked(MoveToHost{&unit, nullptr, true}), "b7 T 00005800 00000000 80"},
        {Asked(FurtherChange{.kind = FurtherChange::ForceWithdraw, .player = 1, .other = 2}), "fe T 00000002 01 02"},
        {Asked(PrepareNewOwners{.changes = {{7, 2}}, .alsoOriginal = true}), "e6 T ffffffff 00000001 00000007 02 80"},
        {[&] { RequestConstruction(1, item, true, 5); }, "d8 01 00001803 8280"},
        {Asked(ReserveChange{.player = 3, .unit = &unit}), "a8 T 03 00005800"},
        {Asked(ReserveTaken{&type, nullptr, 1, true}), "b4 T 00001803 01 80"},
        {Asked(Intelligence{.receiver = 1, .target = 2, .kind = 3, .source = 0}), "d1 T 01 02 03 8080"},
        {Asked(RelationChange{1, -1, 1}), "bb T 01 ff 00000001 00000000"},
        {Asked(AllianceUpdate{1, 0x22, true, "Ab"}), "bc T 0001 0022 800100 4162"},
        {Asked(VoteBegins{MakeDeep<DiplomaticVote>(
             DiplomaticVote{.type = 6, .subject = 2, .name = {}, .proposer = 1, .deadline = 9, .forced = true})}),
         "bd T ffffffff 00000006 ff 00000002 01 0000000000000009 80"},
        {Asked(AILimitedAttack{2, PlayerSet::FromBits(0x77)}), "dc T 02 00000077"},
        {Asked(AIForcedAttack{1, false, 6, true}), "db T 01 00000003 40"},
        {[] { SendEventNotifyCity(1, 2165, nullptr, 3); }, "a0 T 01 00000875 00000000 00000003"},
        {[] { SendEventFilter(1, 2165, true, false); }, "c3 00000001 00000875 80"},
    };
    for (auto [send, expected] : messages) {
        if (size_t stamp = expected.find('T'); stamp != expected.npos) expected.replace(stamp, 1, "000000000000000a");
        std::erase(expected, ' ');
        send();
        EXPECT_EQ(wire.last, expected);
    }
    ClearEventMonitor();
}

}  // namespace
