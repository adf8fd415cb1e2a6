/*
 * Runs sieges, from who may take a unit to who dominates the ground around it and who hears of the
 * outcome. SiegeTick drives a unit through start, change of besiegers, capture and end, and keeps
 * the state in BesiegedSince and BesiegedBy. Whether a unit is taken isn't stored but derived from
 * the start tick and the siege time. For cities, ToldAsTaken.head makes sure that a capture is
 * announced once per siege.
 */
#include "units/sieges/siege.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "net/messages/diplomacy.h"
#include "net/messages/events.h"
#include "rules/units/unit_type.h"
#include "seams/land.h"
#include "seams/scripts.h"
#include "state/map/city.h"
#include "state/player.h"
#include "state/relations.h"
#include "state/units/unit.h"
#include "state/world_events.h"
#include "state/world_state.h"
#include "units/owners.h"
#include "units/placement.h"
#include "units/tick/step_tools.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"

namespace {

enum SiegeNotice {
    CityBesieged = 2165,
    CityLost = 2166,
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
    // The question is put from the intruder's side, but the war is declared in the owner's name.
    // NeedsWar already rules out allies, the peace timer and a cease-fire, so none of these is
    // overridden here.
    const int owner = unit.Owner, other = blocker.Owner;
    if (FindTaking(other, owner) == Taking::NeedsWar && GetTerritoryOwner(blocker) == owner &&
        !IsAttackBlockedWith(owner, other))
        ChangeRelation(owner, other, RelationWar, 0);
}

}  // namespace

Taking FindTaking(int player, const Unit& target) {
    if (target.Type->TimeToOccupyMult <= 0 || (target.City && target.City->IsInUnownedRegion())) return Taking::Never;
    // While a friend's unit is under siege, allies may go there to win it back; otherwise the
    // relation to its owner decides.
    const bool isLost = target.BesiegedSince >= 0 && IsAlliedWith(player, target.Owner);
    return isLost ? Taking::Free : FindTaking(player, target.Owner);
}

Taking FindTaking(int player, int owner) {
    if (!IsPlayer(player) || !IsPlayer(owner) || IsAlliedWith(player, owner)) return Taking::Never;
    // Treaties are tested before war, so a cease-fire between players at war gives AfterTreaty and
    // not Free.
    if (IsPeaceTimerActive() || IsCeaseFireActive(player, owner)) return Taking::AfterTreaty;
    return IsAtWarWith(player, owner) || HasSurrendered(owner) ? Taking::Free : Taking::NeedsWar;
}

// For anything but a city the type's factor is itself the time in ticks, with a lower limit. A
// city counts by its share of the owner's population: 4 of 80 million is 5 percent, hence five
// times the multiplier, then times the factor and held between the two limits.
static int64_t GetSiegeTime(const Unit& unit) {
    float factor = unit.Type ? unit.Type->TimeToOccupyMult : 0;
    if (!unit.City) return std::llround(std::max(MinTimeToOccupyUnit, factor));
    float population = float(unit.City->Population[CurrentWorldHalf()]);
    int owners = unit.Owner >= 0 ? PlayerTable[unit.Owner].ReferencePopulation : 0;
    float time = UseAbsolutePopulationForOccupationTime || owners <= 0
                     ? population * CityOccupationMultPerPercent / 1000000
                     : CityOccupationMultPerPercent * 100 * population / float(owners);
    return std::llround(std::min(MaxTimeToOccupyCity, std::max(MinTimeToOccupyCity, time * factor)));
}

// Worked out anew at each call, so a change of population or owner during a siege moves the tick.
// It means something only while BesiegedSince isn't negative, which IsTaken tests first.
int64_t GetTickOfFall(const Unit& unit) { return unit.BesiegedSince + GetSiegeTime(unit); }
bool IsTaken(const Unit& unit) { return unit.BesiegedSince >= 0 && GetTickOfFall(unit) <= CurrentWorldTick(); }

PlayerSet GetTakerMask(const Unit& unit, bool wantAll) {
    return IsTaken(unit) ? GetBesiegerMask(unit, wantAll) : PlayerSet();
}

PlayerSet GetBesiegerMask(const Unit& unit, bool wantAll) {
    // Asks about the owner, not the unit, so the exception for winning back a friend's unit
    // doesn't apply and allies count as defenders even during a siege. Around a city, attackers
    // count only while they stand on its owner's territory.
    auto attacks = [&](const Unit& other) {
        return FindTaking(other.Owner, unit.Owner) == Taking::Free &&
               (!unit.City || GetTerritoryOwner(other) == unit.Owner);
    };
    std::vector<Unit*> defenders, attackers;
    for (const UnitRefNode& node : unit.PotentialBlockers)
        if (node.unit && attacks(*node.unit)) attackers.push_back(node.unit);
    if (attackers.empty()) return {};  // mostly only friends are near
    for (const UnitRefNode& node : unit.PotentialBlockers)
        if (node.unit && IsAlliedWith(unit.Owner, node.unit->Owner)) defenders.push_back(node.unit);
    return GetDominantSideAt(unit.Position, defenders, attackers, wantAll);
}

bool IsTakenBySideOf(const Unit& unit, int player) { return bool(GetTakerMask(unit, false) & GetSideMask(player)); }

bool HasBeenTakenSince(const Unit& city, int64_t tick, int player) {
    // A siege begun at tick 1000 that takes 600 ticks gives 1602. From then on, orders given up to
    // 1602 are settled, while one given at 1603 is not.
    const int64_t heard = GetTickOfFall(city) + 2;  // by the attackers
    return tick <= heard && heard <= CurrentWorldTick() && IsTakenBySideOf(city, player);
}

// It may have been another's prey until now.
static void TellOfTaking(const Unit& unit, PlayerSet losers, PlayerSet takers) {
    for (int player : losers)
        if (IsHuman(player)) SendEventNotifyCity(player, CityLost, unit.City, int(takers.bits));
    for (int player : takers)
        if (IsActiveHuman(player) && FindTaking(player, unit.Owner) == Taking::Free)
            SendEventNotifyCity(player, EnemyCityTaken, unit.City, 0);
}

static void StartSiege(Unit& unit, PlayerSet players) {
    constexpr int64_t TicksBetweenNotices = 1800;
    const int64_t now = GetCurrentWorld()->tick;
    unit.BesiegedSince = now;
    unit.BesiegedBy = players;
    unit.NotifyFlags |= NotifySiege;
    PostBesieged(unit, players);
    if (!unit.City) return;
    int64_t& next = unit.City->NextSiegeNoticeTick;
    // A notice at tick 5000 sets the next to 6800. A new siege at 5600 stays silent, but one at
    // 4990 finds 6800 at least 1800 ahead, which can't come from an earlier tick, and tells again.
    const bool isUndone = next >= now + TicksBetweenNotices;  // a pause has taken back the tick that told of it
    if (IsHuman(unit.Owner) && (next < now || isUndone)) {
        next = now + TicksBetweenNotices;
        SendEventNotifyCity(unit.Owner, CityBesieged, unit.City, int(players.bits));
    }
    Happened.cityBesieged(unit);
}

// Those who had taken it, and whose side doesn't get it by treaty.
static void TellOfLiberation(const Unit& unit) {
    const int owner = FindNextOwner(unit.City->RegionIndex).value_or(unit.Owner);
    if (IsPlayer(owner)) TellOfTaking(unit, unit.BesiegedBy - GetSideMask(owner), PlayerSet(owner));
}

static void EndSiege(Unit& unit) {
    // Has to come first, as it reads BesiegedBy, which is cleared below.
    if (unit.City && unit.City->ToldAsTaken.head) TellOfLiberation(unit);
    unit.BesiegedSince = -1;
    unit.BesiegedBy = {};
    unit.NotifyFlags |= NotifySiege;
    if (unit.City) unit.City->ToldAsTaken.head = false;
    PostSiegeEvent(GetSiegeAudience(unit), ScriptEventDeoccupied, unit, unit.Owner);
}

// Its owner stays until its region changes hands (players/land/region_control.cpp).
static void AnnounceCityTaken(Unit& unit, PlayerSet players) {
    // SiegeTick calls this at every tick while the city is taken; the exchange lets only the first
    // call through until EndSiege resets the flag.
    if (std::exchange(unit.City->ToldAsTaken.head, true)) return;
    unit.NotifyFlags |= NotifyCityTaken;
    PostSiegeEvent(AllScriptPlayers, ScriptEventOccupied, unit, FirstPlayerOfMask(players));
    TellOfTaking(unit, PlayerSet(unit.Owner), players);
    for (int player = 0; player < PlayerCount; player++)
        if (player != unit.Owner && IsActiveHuman(player) && IsPlayer(unit.Owner) && IsAlliedWith(player, unit.Owner))
            SendEventNotifyCity(player, AlliedCityTaken, unit.City, 0);
}

void SiegeTick(Unit& unit) {
    // The loop below follows each node's pointer without a test and relies on this having run.
    TidyBlockers(unit);
    // Comes before the besiegers are worked out, so an intruder on whom war is declared now can
    // count as an attacker in the same tick.
    for (const UnitRefNode& node : unit.PotentialBlockers) DeclareWarOnIntruder(unit, *node.unit);
    const bool besieged = unit.BesiegedSince != -1;
    // With no blockers left the code goes on even for a type that can't be taken, so that a siege
    // still recorded gets ended.
    if (unit.Type->TimeToOccupyMult <= 0 && !unit.PotentialBlockers.empty()) return;
    const PlayerSet besiegers = unit.PotentialBlockers.empty() ? PlayerSet() : GetBesiegerMask(unit, false);
    if (!besiegers) {
        if (besieged) EndSiege(unit);
        return;
    }
    if (!besieged) {
        StartSiege(unit, besiegers);
        return;
    }
    // New besiegers inherit the running siege: BesiegedSince stays, so the time already passed
    // counts for them. If the city had been announced as taken, losers and takers are told of the
    // change.
    if (besiegers != unit.BesiegedBy) {
        if (unit.BesiegedBy) {
            PostBesieged(unit, besiegers);
            if (unit.City && unit.City->ToldAsTaken.head) TellOfTaking(unit, unit.BesiegedBy, besiegers);
        }
        unit.BesiegedBy = besiegers;
    }
    if (!IsTaken(unit)) return;
    if (unit.City)
        AnnounceCityTaken(unit, besiegers);
    else
        unit.NotifyFlags |= NotifyUnitTaken;
}
