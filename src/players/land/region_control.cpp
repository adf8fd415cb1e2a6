/*
 * Decides when a region changes hands and when a player is out of the game, and reports forces
 * that enter or leave a region. CheckRegionControl counts each player's cities, queues new owners
 * for destroyed or conquered regions, then makes whoever has no city left surrender.
 * CheckRegionInvasions compares what FindInvaders sees now with the region's OccupationBitscale
 * from the pass before and reports the difference; NoteInvaders only refreshes that memory.
 */
#include "players/land/region_control.h"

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
constexpr int RegionInvadedEvent = 2171;

// By owner, the world tick after which he may be notified again; one limit for all his regions
// together.
ByPlayer<int64_t> NextInvasionNotice{};

// Dead cities count too.
float CountPeople(const City& city) { return float(city.Population[CurrentWorldHalf()] + 1); }

// Each city adds 1 to both sums, so `atFirst` is 0 only for a region without cities, which never
// counts as destroyed. Two cities of 999 people make 2000 at first; with 0 and 199 left they make
// 201, a ratio of about 0.1.
bool IsDestroyed(const Region& region) {
    float people = 0, atFirst = 0;
    for (const City* city : region.Cities) {
        people += CountPeople(*city);
        atFirst += float(city->OriginalPopulation + 1);
    }
    return atFirst > 0 && people / atFirst < CurrentMap->RegionDestructionThreshold;
}

// Both clocks must run out before the region is looked at again. Queued at world tick 1000, it is
// still held at 1600 and free at 1601, if 600 interface ticks have passed too.
bool WasChangeJustQueued(const Region& region) {
    return region.AutoOwner != -1 && (SimulationUiTick() - region.AutoOwnerUiTick < RequestTicks ||
                                      region.AutoOwnerTick + RequestTicks >= GetCurrentWorld()->tick);
}

// -1 when the region stays as it is.
int ChooseNewOwner(const Region& region) {
    if (!region.IsOwned() || WasChangeJustQueued(region)) return -1;
    return IsDestroyed(region) ? NoOwner : FindConquest(region.Cities, GetTakerMask).winner;
}

// By region, the players whose forces its owner knows to be there.
std::array<PlayerSet, MaxRegions> FindInvaders() {
    std::array<PlayerSet, MaxRegions> invaders{};
    for (const UnitNode& node : GetCurrentWorld()->units) {
        const Unit& unit = *node.unit;
        const Region* region = IsPlayer(unit.Owner) && CanOccupy(*unit.Type) ? GetRegion(unit) : nullptr;
        if (!region || !IsPlayer(region->Owner) || TouchesClosedBorder(unit)) continue;
        // Nothing here keeps out the owner's allies; ReportChangeOfInvaders takes his side out
        // before it reports newcomers.
        if (unit.Visibility[region->Owner].ghost || region->HasUnitsOf(unit.Owner))
            invaders[region->Index].Add(unit.Owner);
    }
    return invaders;
}

Unit* FindInvadingUnit(const Region& region, int player) {
    for (const UnitNode& node : GetCurrentWorld()->units)
        if (node.unit->Owner == player && CanOccupy(*node.unit->Type) && GetRegion(*node.unit) == &region)
            return node.unit;
    return nullptr;
}

void ReportInvasion(const Region& region, int invader) {
    const int owner = region.Owner;
    const int64_t tick = GetCurrentWorld()->tick;
    Unit* unit = FindInvadingUnit(region, invader);
    // Only this notice is rationed; the script event below goes out each time. After one sent at
    // tick 5000 the next waits until 6801.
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
    // Both passes are held against the enemies of today, so invaders who have made peace since
    // then don't count as driven out.
    if (PlayerSet enemies = GetEnemyMask(owner); before & enemies && !(now & enemies)) {
        PostRegionEvent(owner, ScriptEventRegionLiberated, region.Index, owner);
        RequestReplan(owner);
    }
}

}  // namespace

Conquest FindConquest(const std::vector<City*>& cities, PlayerSet (&getHolders)(const Unit& city, bool wantAll)) {
    float all = 0, held = 0;
    ByPlayer<std::pair<int, float>> holdings{};  // cities, and their people
    for (const City* city : cities) {
        const float people = CountPeople(*city);
        all += people;
        const int holder = getHolders(*city->CityUnit[CurrentWorldHalf()], false).First();
        if (holder < 0) continue;
        held += people;
        holdings[holder].first++;
        holdings[holder].second += people;
    }
    Conquest conquest{.share = held > 0 ? held / all : 0};
    // Pairs compare cities first: two cities with 2000 people beat one with 5000. A tie in both
    // goes to the lower slot.
    if (CurrentMap->AllowsConquest() && conquest.share >= CurrentMap->OccupationThreshold)
        conquest.winner = int(std::ranges::max_element(holdings) - holdings.begin());
    return conquest;
}

void CheckRegionControl() {
    const MapStruct& map = *CurrentMap;
    ByPlayer<int> cities{};
    ByPlayer<std::vector<City*>> nations;
    for (const auto& city : map.Cities) {
        if (!IsPlayer(city->Owner)) continue;
        if (!city->IsInUnownedRegion()) cities[city->Owner]++;
        if (map.Regions.empty()) nations[city->Owner].push_back(city.get());
    }

    // Without regions a nation falls as a whole.
    for (int player = 0; player < PlayerCount; player++)
        if (FindConquest(nations[player], GetTakerMask).winner >= 0) cities[player] = 0;
    for (const auto& region : map.Regions) {
        int owner = ChooseNewOwner(*region);
        if (owner < 0) continue;
        region->AutoOwner = owner;
        region->AutoOwnerUiTick = SimulationUiTick();
        region->AutoOwnerTick = GetCurrentWorld()->tick;
        // The loss is counted now, before the queued change takes effect, so that the fall of a
        // player's last region leads to his surrender in this same pass.
        for (const City* city : region->Cities)
            if (IsPlayer(city->Owner)) cities[city->Owner]--;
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
        // Stored after the report, which needs the old value. A region without an owner gets an
        // empty set, so foreign forces known there are newcomers once it has one.
        region->OccupationBitscale = now;
    }
}

void NoteInvaders() {
    const std::array<PlayerSet, MaxRegions> invaders = FindInvaders();
    for (const auto& region : CurrentMap->Regions) region->OccupationBitscale = invaders[region->Index];
}

// The table holds absolute ticks; kept for a world whose clock starts lower, they would silence
// its notices.
void ResetInvasionNotices() { NextInvasionNotice.fill(0); }
