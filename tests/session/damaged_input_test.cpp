#include <set>

#include "ai_match.h"
#include "core/clock.h"
#include "core/failure.h"
#include "damage.h"
#include "net/messages/kinds.h"
#include "net/senders.h"
#include "online/hosted_game.h"
#include "online/room_messages.h"
#include "peak_memory.h"
#include "remote_wire.h"
#include "seams/units.h"
#include "session/distribution.h"
#include "session/files/saved_games.h"
#include "session/game_modes.h"
#include "session/head_world.h"
#include "session/loading.h"
#include "session/messages/game_info.h"
#include "state/map/city.h"
#include "state/relations.h"
#include "ui/message_popup.h"
#include "units/orders/new_orders.h"
#include "units/unit_life.h"
#include "units/unit_placing.h"

// Messages, saves and snapshots with random damage, in a war on the Middle Sea: whatever comes, the game goes on. A few
// rounds of it run with the other tests, always the same. DAMAGED_INPUT="SECONDS SEED" goes on as long as one likes,
// from a seed that an earlier run has named.

namespace {

constexpr char Save[] = "war.txt", DamagedSave[] = "damaged.txt", Owners[] = ".remap.txt";

class DamagedInput : public testing::Test {
  protected:
    DamagedInput() {
        Fight();
        GiveSidesToComputer();
        WriteWorldText(Save);
        m_text = TestFolders::Text(UserFolder() + Save);
        m_owners = TestFolders::Text(UserFolder() + Save + Owners);
        BitStream stream;
        WriteGameSnapshot(stream);
        m_snapshot.assign(reinterpret_cast<const char*>(stream.Data()), stream.ByteCount());
        RecordRoom();
    }
    ~DamagedInput() override {
        Session.layer.reset();
        UnmountGameMode();  // a message may have chosen one
    }

    // What the host tells while units of all kinds fight, which is also what others ask for.
    void Fight() {
        RemoteWire& wire = ConnectWire(0, 1);
        {
            HeadWorldScope scope;
            ChangeRelation(0, 1, RelationWar, 0);
        }
        const GlobePoint& madrid = FindCityByName("Madrid", true)->Position;
        int place = 0;
        for (const char* type : {"Tank", "Artillery", "Infantry", "AirBase", "Tank", "Tank"}) {
            Unit* unit = NewUnit(FindUnitTypeByName(type, true), place % 2, nullptr);
            PrepareUnitWithoutReserve(*unit, nullptr, madrid.mapX + 0.0005f * float(place++), madrid.mapY + 0.006f);
            unit->CurrentOrder = {InitMoveOrder(madrid)};
            RequestCreate(*unit, nullptr, false);
            FreeUnit(unit);
        }
        match.RunTo(600);
        m_messages = std::move(wire.sent);
    }

    void RecordRoom() {
        m_setup.MapPath = "Maps/middle_sea.txt";
        OpenRoom(false);
        auto& sent = static_cast<RemoteWire&>(*Session.layer).sent;
        SendGameInfoToAll(true);
        SendDistributionTo(WirePeer);
        m_hostInRoom = std::exchange(sent, {});
        OpenRoom(true);
        auto& asked = static_cast<RemoteWire&>(*Session.layer).sent;
        Session.layer->ownPeerId = WirePeer;
        LocalPlayer = 1;
        SendPlayerReady(true);
        SendSideSetup(1);
        RequestMapSide(1, 3);
        RequestLeaderPortrait(1, 2);
        LocalPlayer = -1;
        RequestPlayerSlot(2);
        m_peerInRoom = std::exchange(asked, {});
    }

    void OpenRoom(bool asPeer) {
        Session.sessionState = InGameRoom;
        Session.startReceived = Session.startPending = false;
        GetSessionSetup().MapPath = m_setup.MapPath;
        ASSERT_TRUE(LoadRoomMap());
        ResetRoomSides();
        ConnectWire(0, 1, asPeer);
    }

    static void GiveSidesToComputer() {
        Session.layer.reset();
        Session.connectedPeers.clear();
        Session.isHost = true;
        LocalPlayer = -1;
        for (Player& player : std::span(PlayerTable).first(PlayerCount)) player.AI = true;
    }
    // The computer players meet whatever the damage has left behind.
    void PlayOn() {
        constexpr int64_t Ticks = 400;
        GiveSidesToComputer();
        CurrentMap->NoPlayerGameSpeed = 4;
        TheSpeedDial = std::make_unique<SpeedDial>();
        TheSpeedDial->speeds.fill(4);
        Session.sessionState = InGame;
        ResetSimulationPacing();
        const int64_t start = referenceWorld->tick;
        for (int frame = 0; frame < Ticks && referenceWorld->tick < start + Ticks; frame++) AIMatch::Frame();
        ticksPlayed += referenceWorld->tick - start;
    }
    // As a peer whose host has left.
    void PlayOnAsHost() {
        Session.isHost = true;
        Session.AllowedTick = referenceWorld->tick;
        RollbackHeadWorld(referenceWorld->tick);
        PlayOn();
    }
    static void Frames(int count) {
        for (; count > 0 && referenceWorld; count--) AIMatch::Frame();
    }
    void Resume() {
        match.LoadSave(Save);
        Session.startReceived = Session.startPending = false;
    }

    // ---- What is tried ----

    void Requests(Damage& damage) {
        Resume();
        for (int i = 0; i < 60; i++) {
            ConnectWire(0, 1);
            std::string message = damage.OneOf(m_messages);
            if (damage.Below(4) == 0) {
                message.resize(1 + damage.Below(60));
                message[0] = char(damage.Below(256));
            }
            Receive(damage.Bytes(message), WirePeer);
            if (i % 10 == 0) Frames(1);
        }
        Frames(10);
        PlayOn();
    }

    void Announcements(Damage& damage) {
        Resume();
        delete std::exchange(headWorld, nullptr);
        ConnectWire(0, 1, true);
        for (int i = 0; i < 60; i++) {
            Receive(damage.Bytes(damage.OneOf(m_messages)), WireHost);
            Session.AllowedTick = referenceWorld->tick + 2;
            if (i % 3 == 0) Frames(1);
        }
        Frames(10);
        PlayOnAsHost();
    }

    void Snapshots(Damage& damage) {
        Resume();
        ConnectWire(0, 1, true);
        ResetWorldToEmpty();
        const std::string bytes = damage.Bytes(m_snapshot);
        BitStream stream(bytes.data(), bytes.size());
        if (ReadGameSnapshot(stream)) PlayOnAsHost();
    }

    void Saves(Damage& damage) {
        Session.layer.reset();
        TestFolders::Put(UserFolder() + DamagedSave, damage.Text(m_text));
        TestFolders::Put(UserFolder() + DamagedSave + Owners, damage.Below(4) ? m_owners : damage.Text(m_owners));
        GameParameters setup;
        setup.MapPath = DamagedSave;
        if (LoadGameWorld(setup, {})) PlayOn();
    }

    void Rooms(Damage& damage) {
        for (const bool asPeer : {false, true}) {
            OpenRoom(asPeer);
            for (int i = 0; i < 30 && Session.layer && CurrentMap; i++) {
                const std::string message = damage.Bytes(damage.OneOf(asPeer ? m_hostInRoom : m_peerInRoom));
                Receive(message, asPeer ? WireHost : WirePeer);
            }
        }
        Session.sessionState = InGame;
    }

    AIMatch match;
    std::string m_text, m_owners;
    int64_t ticksPlayed = 0;

  private:
    GameParameters m_setup;
    std::vector<std::string> m_messages, m_hostInRoom, m_peerInRoom;
    std::string m_snapshot;
};

// A disk or an editor may have changed the text. What can't be played is refused, and the player hears why.
TEST_F(DamagedInput, ASaveIsRefusedOrPlayable) {
    Session.layer.reset();
    auto replaced = [&](const std::string& old, const std::string& fresh, const char* behind = "[UNITS]") {
        const size_t place = m_text.find(old, m_text.find(behind));
        return place == m_text.npos ? "" : std::string(m_text).replace(place, old.size(), fresh);
    };
    const char *tank = "\nunit \"Tank\"", *owner = "\n  Owner";
    const size_t idPlace = m_text.find("UID ", m_text.find(tank)) + 4;
    const std::string id = m_text.substr(idPlace, m_text.find('\n', idPlace) - idPlace);
    const std::string twin =
        m_text.substr(m_text.find(tank), m_text.find("\nunit ", m_text.find(tank) + 1) - m_text.find(tank));
    const struct {
        const char* what;
        std::string text;
        bool loads;
        std::string owners;
    } cases[] = {
        {"cut at the end of a block", m_text.substr(0, m_text.find("PlayerRace")), false, m_owners},
        {"an unknown order", replaced("uo 0 pos", "uo 100000 pos"), false, m_owners},
        {"too large a reserve", replaced("AvailableUnits", "AvailableUnits ut \"Tank\" 2147483648", "MAP"), false,
         m_owners},
        {"owners of regions that are cut short", m_text, false, m_owners.substr(0, m_owners.size() / 2)},
        {"a unit that carries itself", replaced(owner, "\n  Host " + id + owner, tank), true, m_owners},
        {"a unit that stands there twice", replaced(tank, twin + tank), true, m_owners},
    };
    for (const auto& [what, text, loads, owners] : cases) {
        SCOPED_TRACE(what);
        ASSERT_NE(text, "");
        TestFolders::Put(UserFolder() + DamagedSave, text);
        TestFolders::Put(UserFolder() + DamagedSave + Owners, owners);
        GameParameters setup;
        setup.MapPath = DamagedSave;
        CloseMessagePopup();
        ASSERT_EQ(LoadGameWorld(setup, {}), loads);
        EXPECT_EQ(IsMessagePopupOpen(), !loads);
        if (!loads) continue;
        std::set<uint32_t> ids;
        for (const UnitNode& node : referenceWorld->units) {
            EXPECT_NE(node.unit->Host, node.unit);
            EXPECT_TRUE(ids.insert(node.unit->UID).second);
        }
        PlayOn();
    }
}

TEST_F(DamagedInput, NeverEndsTheGame) {
    const char* wish = getenv("DAMAGED_INPUT");
    int64_t seconds = 0;
    unsigned seed = 1;
    if (wish) std::istringstream(wish) >> seconds >> seed;
    constexpr int64_t Second = 1'000'000'000;
    constexpr unsigned LongestRound = 120, Rounds = 6;
    const int64_t end = SteadyClockNow() + seconds * Second;
    const long before = PeakMemory();
    for (; wish ? SteadyClockNow() < end : seed <= Rounds; seed++) {
        if (wish) std::printf("seed %u\n", seed), std::fflush(stdout);
        alarm(LongestRound * (wish ? 30 : 1));  // a hang ends the test
        Damage damage(seed);
        Requests(damage);
        Announcements(damage);
        Snapshots(damage);
        Saves(damage);
        Rooms(damage);
    }
    alarm(0);
    EXPECT_GT(ticksPlayed, 500);
    if (wish) std::printf("%lld ticks were played\n", static_cast<long long>(ticksPlayed));
    EXPECT_LT(PeakMemory() - before, 4 << 20);
}

}  // namespace
