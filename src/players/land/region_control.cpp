#include "players/land/region_control.h"

// Who takes a region, who enters one, and who has nothing left. In the head world.
#include "net/messages/events.h"
#include "net/network_session.h"
#include "players/land/ownership_jobs.h"
#include "players/surrender.h"
#include "rules/units/unit_type.h"
#include "seams/leaders.h"
#include "seams/scripts.h"
#include "seams/turns.h"
#include "state/map/cell.h"
#include "state/map/map_struct.h"
#include "state/player_kind.h"
#include "state/relations.h"
#include "state/units/unit.h"
#include "state/world_events.h"
#include "state/world_state.h"
#include "units/sieges/siege.h"
#include "units/unit_place.h"

namespace {

constexpr int64_t RequestTicks = 600;  // of the world and of the interface
constexpr int64_t InvasionNoticeTicks = 1800;
constexpr float InvaderRadiusKm = 25;
constexpr int RegionInvadedEvent = 2171;

ByPlayer<int64_t> NextInvasionNotice{};

// Each city counts one more than its people, so that dead ones count too.
struct RegionPeople {
    float taken = 0, total = 0, base = 0;

    bool AreTaken(float threshold) const { return threshold > 0.5f && total > 0 && taken / total >= threshold; }
};

bool IsChangeUnderWay(const Region& region) {
    return region.AutoOwner != -1 && (SimulationUiTick() - region.AutoOwnerUiTick < RequestTicks ||
                                      region.AutoOwnerTick + RequestTicks >= GetCurrentWorld()->tick);
}

// Who holds most of its cities, then most of their people; -1 for nobody.
int ChooseTaker(const Region& region, float neededPeople) {
    int cities[MaxPlayers]{};
    float people[MaxPlayers]{}, alliancePeople[MaxPlayers]{};
    region.CountCityPresence(GetTakerMask, cities, people, alliancePeople);
    int best = -1;
    for (int player = 0; player < PlayerCount; player++)
        if (player != region.Owner && people[player] > 0 &&
            (best < 0 || std::pair(cities[player], people[player]) > std::pair(cities[best], people[best])))
            best = player;
    for (int player = 0; player < PlayerCount && best < 0; player++) {
        int alliance = GetAllianceIndex(player);
        if (player != region.Owner && alliance >= 0 && alliance < MaxPlayers &&
            alliancePeople[alliance] >= neededPeople)
            best = player;
    }
    return best;
}

// -1 when the region stays as it is.
int ChooseNewOwner(const Region& region, const RegionPeople& people) {
    const MapStruct& map = *CurrentMap;
    if (!region.IsOwned() || IsChangeUnderWay(region)) return -1;
    if (people.base > 0 && people.total / people.base < map.RegionDestructionThreshold) return NoOwner;
    if (!people.AreTaken(map.OccupationThreshold)) return -1;
    return ChooseTaker(region, people.total * map.OccupationThreshold);
}

bool CanInvade(const Unit& unit) { return unit.Type->OccupationRadius > InvaderRadiusKm && IsPlayer(unit.Owner); }

// By region, the players whose forces its owner knows to be there.
std::array<PlayerSet, MaxRegions> FindInvaders() {
    std::array<PlayerSet, MaxRegions> invaders{};
    for (const UnitNode& node : GetCurrentWorld()->units) {
        const Unit& unit = *node.unit;
        const Region* region = CanInvade(unit) ? GetRegion(unit) : nullptr;
        if (!region || !IsPlayer(region->Owner) || TouchesClosedBorder(unit)) continue;
        if (unit.Visibility[region->Owner].ghost || region->HasUnitsOf(unit.Owner))
            invaders[region->Index].Add(unit.Owner);
    }
    return invaders;
}

Unit* FindInvadingUnit(const Region& region, int player) {
    for (const UnitNode& node : GetCurrentWorld()->units)
        if (node.unit->Owner == player && CanInvade(*node.unit) && GetRegion(*node.unit) == &region) return node.unit;
    return nullptr;
}

void ReportInvasion(const Region& region, int invader) {
    const int owner = region.Owner;
    const int64_t tick = GetCurrentWorld()->tick;
    Unit* unit = FindInvadingUnit(region, invader);
    if (!PlayerTable[owner].AI && NextInvasionNotice[owner] < tick) {
        NextInvasionNotice[owner] = tick + InvasionNoticeTicks;
        const GlobePoint place = unit ? unit->Position : GlobePoint();
        SendEventNotify(owner, RegionInvadedEvent, place.mapX, place.mapY, nullptr, unit, region.Index);
    }
    for (int player = 0; player < PlayerCount; player++)
        if (PlayerTable[player].Active &&
            (player == owner || player == invader || (unit && unit->Visibility[player].vis)))
            PostRegionEvent(player, ScriptEventRegionInvaded, region.Index, owner, invader);
    Happened.regionInvaded(owner);
}

void ReportChangeOfInvaders(const Region& region, PlayerSet before, PlayerSet now) {
    const int owner = region.Owner;
    if (PlayerSet newcomers = now - before - GetSideMask(owner)) {
        ReportInvasion(region, newcomers.First());
        OnRegionInvaded(owner, region.Index);
    }
    if (PlayerSet enemies = GetEnemyMask(owner); before & enemies && !(now & enemies)) {
        PostRegionEvent(owner, ScriptEventRegionLiberated, region.Index, owner);
        RequestReplan(owner);
    }
}

}  // namespace

void CheckRegionControl() {
    const MapStruct& map = *CurrentMap;
    std::array<RegionPeople, MaxRegions> people{};
    ByPlayer<int> cities{};
    for (const auto& city : map.Cities) {
        if (IsPlayer(city->Owner) && !city->IsInUnownedRegion()) cities[city->Owner]++;
        int index = map.Regions.empty() ? city->Owner : city->RegionIndex;
        if (index < 0 || index >= NoRegion) continue;
        float count = static_cast<float>(city->Population.head + 1);
        people[index].total += count;
        people[index].base += static_cast<float>(city->OriginalPopulation + 1);
        if (GetTakerMask(*city->CityUnit.head, false)) people[index].taken += count;
    }

    // Without regions a nation falls as a whole.
    for (int player = 0; player < PlayerCount && map.Regions.empty(); player++)
        if (people[player].AreTaken(map.OccupationThreshold)) cities[player] = 0;
    for (const auto& region : map.Regions) {
        int owner = ChooseNewOwner(*region, people[region->Index]);
        if (owner < 0) continue;
        region->AutoOwner = owner;
        region->AutoOwnerUiTick = SimulationUiTick();
        region->AutoOwnerTick = GetCurrentWorld()->tick;
        for (const auto& city : map.Cities)
            if (city->RegionIndex == region->Index && IsPlayer(city->Owner)) cities[city->Owner]--;
        QueueRegionOwnerChange(region->Index, owner);
    }
    // Who has dropped out of a network game keeps his seat as long as there is something to come back to.
    for (int player = 0; player < PlayerCount; player++)
        if (cities[player] < 1 && (PlayerTable[player].Active || FindPeerOfSlot(player))) SurrenderPlayer(player);
}

void CheckRegionInvasions() {
    const std::array<PlayerSet, MaxRegions> invaders = FindInvaders();
    for (const auto& region : CurrentMap->Regions) {
        const PlayerSet before = region->OccupationBitscale, now = invaders[region->Index];
        if (before != now && IsPlayer(region->Owner)) ReportChangeOfInvaders(*region, before, now);
        region->OccupationBitscale = now;
    }
}

void NoteInvaders() {
    const std::array<PlayerSet, MaxRegions> invaders = FindInvaders();
    for (const auto& region : CurrentMap->Regions) region->OccupationBitscale = invaders[region->Index];
}

void ResetInvasionNotices() { NextInvasionNotice.fill(0); }
