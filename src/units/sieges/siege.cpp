#include "units/sieges/siege.h"

#include <algorithm>
#include <cmath>

#include "net/messages/diplomacy.h"
#include "net/messages/events.h"
#include "rules/units/unit_type.h"
#include "seams/land.h"
#include "seams/scripts.h"
#include "state/map/city.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/relations.h"
#include "state/units/unit.h"
#include "state/world_events.h"
#include "state/world_state.h"
#include "units/owners.h"
#include "units/placement.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"

namespace {

enum SiegeNotice {
    CityBesieged = CityBesiegedEvent,
    OwnCityTaken = 2166,
    AlliedCityTaken = 2167,
    EnemyCityTaken = 2168,
};

// Everybody hears of cities.
int GetSiegeAudience(const Unit& unit) { return unit.City ? -1 : unit.Owner; }

void PostBesieged(Unit& unit, PlayerSet besiegers) {
    PostSiegeEvent(GetSiegeAudience(unit), ScriptEventBesieged, unit, FirstPlayerOfMask(besiegers));
}

// Who stays in the owner's country without leave finds itself at war.
void DeclareWarOnIntruder(const Unit& unit, const Unit& blocker) {
    const int owner = unit.Owner, other = blocker.Owner;
    if (!IsPlayer(owner) || !IsPlayer(other) || owner == other || IsAlliedWith(owner, other) ||
        IsAtWarWith(owner, other) || GetCeaseFirePlayers(owner).Has(other) || IsPeaceTimerActive() ||
        GetTerritoryOwner(blocker) != owner || IsAttackBlockedWith(owner, other))
        return;
    ChangeRelation(owner, other, RelationWar, 0);
}

}  // namespace

int64_t GetSiegeTime(const Unit& unit) {
    float factor = unit.Type ? unit.Type->TimeToOccupyMult : 0;
    if (!unit.City) return std::llround(std::max(MinTimeToOccupyUnit, factor));
    float population = float(unit.City->Population[CurrentWorldHalf()]);
    int owners = unit.Owner >= 0 ? PlayerTable[unit.Owner].ReferencePopulation : 0;
    float time = UseAbsolutePopulationForOccupationTime || owners <= 0
                     ? population * CityOccupationMultPerPercent / 1000000
                     : CityOccupationMultPerPercent * 100 * population / float(owners);
    return std::llround(std::min(MaxTimeToOccupyCity, std::max(MinTimeToOccupyCity, time * factor)));
}

PlayerSet GetTakerMask(const Unit& unit, bool wantAll) {
    const WorldState* world = GetCurrentWorld();
    if (unit.BesiegedSince < 0 || !world || world->tick - unit.BesiegedSince < GetSiegeTime(unit)) return {};
    return GetBesiegerMask(unit, wantAll);
}

// Those who stand around it, whether they may take it or not.
static PlayerSet GetStrangersAround(const Unit& unit, bool wantAll, bool despiteDefenders) {
    auto defends = [&](const Unit& other) {
        const bool known = IsPlayer(other.Owner) && IsPlayer(unit.Owner);
        return other.Owner == unit.Owner || (known && IsAlliedWith(unit.Owner, other.Owner));
    };
    auto attacks = [&](const Unit& other) {
        if (unit.City) return GetTerritoryOwner(other) == unit.Owner;
        return IsPlayer(other.Owner) && IsPlayer(unit.Owner) && IsAtWarWith(unit.Owner, other.Owner);
    };
    std::vector<Unit*> defenders, attackers;
    for (const UnitRefNode& node : unit.PotentialBlockers)
        if (node.unit && !defends(*node.unit) && attacks(*node.unit)) attackers.push_back(node.unit);
    if (attackers.empty()) return {};  // mostly only friends are near
    for (const UnitRefNode& node : unit.PotentialBlockers)
        if (node.unit && defends(*node.unit) && !despiteDefenders) defenders.push_back(node.unit);
    return GetDominantSideAt(unit.Position, defenders, attackers, wantAll);
}

PlayerSet GetBesiegerMask(const Unit& unit, bool wantAll) {
    const PlayerSet besiegers = GetStrangersAround(unit, wantAll, false);
    return IsPlayer(unit.Owner) ? besiegers - GetCeaseFirePlayers(unit.Owner) : besiegers;
}

bool IsTakenBySideOf(const Unit& unit, int player) { return bool(GetTakerMask(unit, false) & GetSideMask(player)); }

bool HasBeenTakenSince(const Unit& city, int64_t tick, int player) {
    if (city.BesiegedSince < 0) return false;
    const int64_t taken = city.BesiegedSince + GetSiegeTime(city) + 2;  // when the attackers hear of it
    return tick <= taken && taken <= CurrentWorldTick() && GetBesiegerMask(city, false) & GetSideMask(player);
}

static void NoteSiege(const Unit& unit, PlayerSet besiegers) {
    unit.City->OwnerInSiege = unit.Owner;
    unit.City->Besiegers = besiegers;
}

static int WhyIsRelieved(const Unit& unit, bool anyFell) {
    const PlayerSet treaties = GetCeaseFirePlayers(unit.Owner);
    const PlayerSet besiegers = unit.City->Besiegers;
    if (IsPeaceTimerActive() || (besiegers && !(besiegers - treaties))) return RelievedByPeace;
    if (GetStrangersAround(unit, true, true) - treaties) return RelievedByTroops;
    return anyFell ? RelievedByFire : RelievedByRetreat;
}

// Told once a further siege would be news again, so that one that breaks off for a moment isn't over.
static void PlanReliefNotice(const Unit& unit, bool anyFell) {
    constexpr int64_t quietTicks = 600;
    City& city = *unit.City;
    city.Relief = {std::max(GetCurrentWorld()->tick + quietTicks, city.NextSiegeNoticeTick + 1),
                   WhyIsRelieved(unit, anyFell)};
}

// The besiegers hear of it when theirs have fallen: others who stand a little farther off seem to hold it still.
void TellOfRelief(const Unit& unit) {
    const City& city = *unit.City;
    if (city.Relief.noticeTick != GetCurrentWorld()->tick || unit.BesiegedSince >= 0 || unit.Owner != city.OwnerInSiege)
        return;
    PlayerSet told(unit.Owner);
    if (city.Relief.reason == RelievedByFire) told |= city.Besiegers;
    for (int player : told)
        if (IsHuman(player)) SendEventNotifyCity(player, CityBesieged, unit.City, city.Relief.reason);
}

// Of several besiegers the strongest has the city; the others hear who that is.
static void TellBesiegers(const Unit& unit, PlayerSet taker, PlayerSet others) {
    if (!IsPlayer(unit.Owner)) return;
    for (int player : taker | others) {
        if (!IsActiveHuman(player)) continue;
        const bool hasIt = taker.Has(player);
        if (!hasIt && IsCeaseFireActive(player, unit.Owner))
            SendEventNotifyCity(player, OwnCityTaken, unit.City, CityLostToPeace);
        else if (IsAtWarWith(player, unit.Owner) || HasSurrendered(unit.Owner))
            SendEventNotifyCity(player, EnemyCityTaken, unit.City, hasIt ? 0 : ValueOfTakers(taker));
    }
}

void SiegeTick(Unit& unit, bool full) {
    bool anyFell = false;
    erase_if(unit.PotentialBlockers, [&](const UnitRefNode& node) {
        anyFell |= node.unit && !IsAlive(*node.unit) && node.unit->Owner != unit.Owner;
        return !node.unit || !IsOperational(*node.unit);
    });
    if (!full) return;
    for (const UnitRefNode& node : unit.PotentialBlockers) DeclareWarOnIntruder(unit, *node.unit);
    const bool besieged = unit.BesiegedSince != -1;
    if (unit.Type->TimeToOccupyMult <= 0 && !unit.PotentialBlockers.empty()) return;
    const PlayerSet besiegers = unit.PotentialBlockers.empty() ? PlayerSet() : GetBesiegerMask(unit, false);
    if (!besiegers) {
        if (!besieged) return;
        if (unit.City && IsPlayer(unit.Owner)) PlanReliefNotice(unit, anyFell);
        EndSiege(unit);
        return;
    }
    if (!besieged) {
        StartSiege(unit, besiegers);
        return;
    }
    if (unit.City) NoteSiege(unit, besiegers);
    if (besiegers != unit.BesiegedBy) {
        if (unit.BesiegedBy) {
            PostBesieged(unit, besiegers);
            if (unit.City && unit.City->ToldAsTaken) TellBesiegers(unit, besiegers, unit.BesiegedBy);
        }
        unit.BesiegedBy = besiegers;
    }
    if (unit.BesiegedSince + GetSiegeTime(unit) > GetCurrentWorld()->tick) return;
    if (unit.City)
        TakeCity(unit, besiegers);
    else
        unit.NotifyFlags |= NotifyTaken;
}

void StartSiege(Unit& unit, PlayerSet players) {
    constexpr int64_t TicksBetweenNotices = 1800;
    const int64_t now = GetCurrentWorld()->tick;
    unit.BesiegedSince = now;
    unit.BesiegedBy = players;
    unit.NotifyFlags |= NotifySiege;
    PostBesieged(unit, players);
    if (!unit.City) return;
    NoteSiege(unit, players);
    int64_t& next = unit.City->NextSiegeNoticeTick;
    const bool isUndone = next >= now + TicksBetweenNotices;  // a pause has taken back the tick that told of it
    if (IsHuman(unit.Owner) && (next < now || isUndone)) {
        next = now + TicksBetweenNotices;
        SendEventNotifyCity(unit.Owner, CityBesieged, unit.City, ValueOfTakers(players));
    }
    Happened.cityBesieged(unit);
}

static int WhyIsLostAgain(const City& city, int taker) {
    const Region* region = GetRegionByIndex(city.RegionIndex);
    if (!region || !IsPlayer(city.OwnerInSiege) || city.OwnerInSiege == city.Owner)
        return IsPeaceTimerActive() || IsCeaseFireActive(taker, city.Owner) ? CityLostToPeace : CityLostAgain;
    return region->AutoOwner == city.Owner ? CityLostAsRegionFell : CityLostAsRegionWasCeded;
}

// Those who had taken the city, and don't get it by treaty.
static void TellOfLiberation(const Unit& unit) {
    const int owner = FindNextOwner(unit.City->RegionIndex).value_or(unit.Owner);
    for (int player : unit.BesiegedBy)
        if (player != owner && IsHuman(player) && !(IsPlayer(owner) && IsAlliedWith(player, owner)))
            SendEventNotifyCity(player, OwnCityTaken, unit.City, WhyIsLostAgain(*unit.City, player));
}

void EndSiege(Unit& unit) {
    if (unit.City && unit.City->ToldAsTaken) {
        TellOfLiberation(unit);
        unit.City->Besiegers = {};  // they know
    }
    unit.BesiegedSince = -1;
    unit.BesiegedBy = {};
    unit.NotifyFlags |= NotifySiege;
    if (unit.City) unit.City->ToldAsTaken = unit.City->Taken[CurrentWorldHalf()] = false;
    PostSiegeEvent(GetSiegeAudience(unit), ScriptEventDeoccupied, unit, unit.Owner);
}

// Its owner stays until the whole region falls (players/land/region_control.cpp).
void TakeCity(Unit& unit, PlayerSet players) {
    if (unit.City->ToldAsTaken) return;
    unit.City->ToldAsTaken = true;
    unit.NotifyFlags |= NotifyCityTaken;
    PostSiegeEvent(AllScriptPlayers, ScriptEventOccupied, unit, FirstPlayerOfMask(players));
    if (IsHuman(unit.Owner)) SendEventNotifyCity(unit.Owner, OwnCityTaken, unit.City, ValueOfTakers(players));
    for (int player = 0; player < PlayerCount; player++)
        if (player != unit.Owner && IsActiveHuman(player) && IsPlayer(unit.Owner) && IsAlliedWith(player, unit.Owner))
            SendEventNotifyCity(player, AlliedCityTaken, unit.City, 0);
    TellBesiegers(unit, players, GetBesiegerMask(unit, true));
}
