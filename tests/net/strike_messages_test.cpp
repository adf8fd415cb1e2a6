#include "ai/strategy/settings.h"
#include "ai/strategy/strategy_record.h"
#include "ai_match.h"
#include "net/messages/diplomacy.h"
#include "net/messages/unit_creation.h"
#include "net/messages/unit_states.h"
#include "remote_wire.h"
#include "seams/units.h"
#include "session/achievements.h"
#include "session/head_world.h"
#include "session/peers.h"
#include "state/map/city.h"
#include "state/relations.h"
#include "units/damage/unit_damage.h"
#include "units/hosting/launch.h"
#include "units/unit_life.h"
#include "units/unit_place.h"
#include "units/unit_placing.h"
#include "units/unit_queries.h"

namespace {

// The player leads the first nation; the computer players don't think.
class Strikes : public testing::Test {
  protected:
    Strikes() {
        LocalPlayer = 0;
        PlayerTable[0].AI = false;
        CurrentMap->AIDisabled = true;
        referenceWorld->peaceTimer = 1000;  // so they declare no war of their own accord
        RebuildHeadWorld();
    }

    static void Settle() {
        for (int frame = 0; frame < 4; frame++) HeadlessGame::Frame();
    }
    static City& CityOf(int player) {
        return *(*std::ranges::find(CurrentMap->Regions, player, &Region::Owner))->Cities.front();
    }

    static void Strike(const char* weapon, const GlobePoint& place, int attacker = 0) {
        {
            HeadWorldScope head;
            Unit& launcher = *CityOf(attacker).CityUnit.head;
            Unit* missile =
                LaunchMissile(&launcher, FindMissileTypeByName(weapon, true), place, nullptr, nullptr, 1, -1, -1);
            SendUnitFire(launcher, *missile, 0, -1, -1);
            missile->Position = place;
            ResolveExplosionDamage(*missile, nullptr);
            missile->power = -1;
        }
        Settle();
    }

    AIMatch game;
};

TEST_F(Strikes, ABlastOnAComputerPlayersLandIsNotedButBeginsNoWar) {
    PlayerTable[0].AI = true;
    const GlobePoint& madrid = FindCityByName("Madrid", true)->Position;
    const GlobePoint country(madrid.mapX, madrid.mapY + 0.007f);
    ASSERT_EQ(GetTerritoryOwnerAt(country.mapX, country.mapY), 0);
    Strike("NuclearWarhead", country, 1);
    EXPECT_TRUE(IsInAttackersBitscale(0, 1));
    EXPECT_FALSE(IsAtWarWith(0, 1));
}

TEST_F(Strikes, AChemicalLaunchCountsForThePlayer) {
    Strike("NuclearWarhead", CityOf(1).Position);
    EXPECT_EQ(AddPackedAchievementCounters(0, 0, 0), 0);
    Strike("ChemicalMissile", CityOf(1).Position);
    EXPECT_EQ(AddPackedAchievementCounters(0, 0, 0), 1);
    EXPECT_GT(PlayerTable[0].Score, 0);
    EXPECT_LT(PlayerTable[1].Score, 0);
}

// Else he could drop out before the warheads come, and come back after them.
TEST_F(Strikes, WhoHasLeftTheGameLosesPointsForHisCities) {
    ConnectWire(0, 1);
    HandlePeerDeparture(WirePeer, false);
    Settle();
    ASSERT_FALSE(PlayerTable[1].Active);
    Strike("NuclearWarhead", CityOf(1).Position);
    EXPECT_GT(PlayerTable[0].Score, 50);
    EXPECT_LT(PlayerTable[1].Score, -50);
    EXPECT_TRUE(IsAtWarWith(0, 1));
}

TEST_F(Strikes, AUnitThatDiesInSightFades) {
    const GlobePoint& place = CityOf(0).Position;
    Unit* truck = NewUnit(FindUnitTypeByName("RadarTruck", true), 0, nullptr);
    PrepareUnitWithoutReserve(*truck, nullptr, place.mapX, place.mapY);
    RequestCreate(*truck, nullptr, false);
    FreeUnit(truck);
    Settle();
    Strike("NuclearWarhead", place);
    ASSERT_EQ(referenceWorld->fadingUnits.size(), 1u);
    EXPECT_EQ(referenceWorld->fadingUnits.front().unit->Type->Name, "RadarTruck");
}

}  // namespace
