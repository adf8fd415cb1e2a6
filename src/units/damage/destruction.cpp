/*
 * Carries out the end of a unit or missile and tells those concerned. ResolveDirectHit settles
 * what a missile does to its target and leads to Explode, directly against another missile and
 * through ResolveExplosionDamage otherwise. Explode marks the unit dead, creates the explosions if
 * asked to, and in the head world alone reports the hits to scripts and other processes. The lists
 * of hits and of explosions share the index of the missile type's definitions. PostLossNotices
 * stands apart and reads what was noted before: who destroyed the unit, and its KillFlags.
 */
#include <algorithm>
#include <limits>

#include "core/random.h"
#include "effects/live_explosions.h"
#include "net/messages/events.h"
#include "net/messages/explosions.h"
#include "net/messages/unit_states.h"
#include "rules/explosions/explosion_type.h"
#include "rules/missiles/targeting.h"
#include "rules/missiles/values.h"
#include "rules/units/ground.h"
#include "seams/scripts.h"
#include "state/explosion.h"
#include "state/player.h"
#include "state/units/guest_changes.h"
#include "state/units/unit_lookup.h"
#include "state/world_state.h"
#include "units/contacts/schedule.h"
#include "units/damage/unit_damage.h"
#include "units/hosting/hosting.h"
#include "units/owners.h"
#include "units/tick/missile_steps.h"
#include "units/tick/outlook.h"
#include "units/tick/reactions.h"
#include "units/tick/step_tools.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"
#include "units/units_on_map.h"

// How units and missiles end.

// Who dies aboard blows up where its carrier is.
static void LeaveHost(Unit& unit) {
    // The place is taken while Host is still set, since RemoveHosted needs it as well; Host is
    // cleared last.
    const Unit* place = GetOperationalHost(unit);
    if (!place) place = &GetTopCarrier(unit);
    unit.Position = place->Position;
    ResetPlaceCache(unit);
    RemoveHosted(*unit.Host, unit);
    unit.OnMap = true;
    AddUnitToWorldList(unit);
    if (InHeadWorld()) Tell(MoveToHost{&unit, nullptr, true});
    unit.Host = nullptr;
}

// The explosions in the world, with a gap where the definition has one.
static std::vector<Explosion*> CreateExplosions(const Unit& unit) {
    std::vector<Explosion*> explosions;
    const GlobePoint& place = unit.Position;
    // Only a carrier that is itself a missile is named; otherwise 0 goes along.
    const int32_t carrier = unit.Host && unit.Host->MissileType ? int32_t(unit.Host->UID) : 0;
    const int variant = IsOnWater(place) ? WaterVariant : GroundVariant;
    if (!unit.MissileType) {
        if (unit.Type->Crash)
            explosions.push_back(
                CreateExplosion(carrier, place.mapX, place.mapY, place.height, unit.Type->Crash, variant));
        return explosions;
    }
    // For an attack on a target the explosion is lifted by the height of the ground there plus
    // 0.75, so ground of 0.2 gives 0.95.
    float lift = 0;
    if (!unit.CurrentOrder.empty()) {
        const UnitOrder& flight = unit.CurrentOrder.front();
        constexpr float aboveGround = 0.75f;
        if (flight.kind == otAttack && flight.target) lift = GetTerrainHeight(*flight.target) + aboveGround;
    }
    // No entry may be left out: Explode pairs entry i with the hits and the definition at i.
    for (ExplosionType* type : unit.MissileType->Explosions)
        explosions.push_back(CreateExplosion(carrier, place.mapX, place.mapY, place.height + lift, type, variant));
    return explosions;
}

// Null if nobody was hit; of two equally near ones the first stays.
static Unit* FindNearest(const Unit& unit, const std::vector<ExplosionHit>& hits) {
    Unit* nearest = nullptr;
    float best = std::numeric_limits<float>::max();
    for (const ExplosionHit& hit : hits) {
        const float distance = AngleToLocation(unit, hit.unit->Position);
        if (distance >= best) continue;
        best = distance;
        nearest = hit.unit;
    }
    return nearest;
}

// Ballistic ones fly to a place: the nearest one there, unless somebody else's unit was to be hit.
static Unit* FindWhomItWasMeantFor(const Unit& missile, const std::vector<ExplosionHit>& hits) {
    Unit* nearest = FindNearest(missile, hits);
    if (!nearest || missile.CurrentOrder.empty()) return nearest;
    const UnitOrder& flight = missile.CurrentOrder.front();
    Unit* aim = flight.target ? flight.target : flight.subject;
    // The aim replaces the nearest one if it is no city and has another owner than that one.
    // Without hits the answer is null, even with an aim.
    return aim && !aim->City && aim->Owner != nearest->Owner ? aim : nearest;
}

// Of a missile the base of the aircraft that fired it.
static const Unit& GetTopmostHost(const Unit& unit) { return unit.Host ? GetTopmostHost(*unit.Host) : unit; }

// The head world tells scripts and the other processes what the explosion did.
static void ReportExplosion(Unit& unit, ExplosionType& type, const Explosion* explosion,
                            const std::vector<ExplosionHit>& hits, Unit* target) {
    const Unit& attacker = GetTopmostHost(unit);
    const bool isMassDestruction = type.Kilotons > 0 || type.PollutionSize > 0 || type.TriggerResponse;
    constexpr int64_t remembered = 8000;
    for (const ExplosionHit& hit : hits) {
        PostDamageEvent(*hit.unit, attacker, unit);
        // An attack at tick 1000 is remembered until 9000.
        if (isMassDestruction) hit.unit->AttackedByNukeCutoffTime = int32_t(CurrentWorldTick() + remembered);
    }
    // The owner's own units are spared the lasting effect unless the type has Collateral.
    if (GetProjectedValue(type, LastingEffectProperty, unit.Owner) > 0)
        for (const ExplosionHit& hit : hits)
            if (hit.unit->Owner != unit.Owner || type.Collateral)
                AddLastingExplosionEffect(*hit.unit, &unit, type, unit.Owner);
    if (!target && unit.MissileType) target = FindWhomItWasMeantFor(unit, hits);  // who crashes has aimed at nobody
    // Without an explosion object nothing is sent, though damage events and lasting effects have
    // had their turn above.
    if (explosion) SendExplosionResult(unit, *explosion, hits, target, false);
}

void Explode(Unit& unit, bool withExplosions, const std::vector<std::vector<ExplosionHit>>& hits, Unit* target) {
    // Comes before CreateExplosions, which takes the unit's position and host: a crash aboard then
    // happens at the carrier's place.
    if (!unit.MissileType && unit.Host && !IsOperational(unit)) LeaveHost(unit);
    // Whatever power was left is gone, so a missile that explodes unharmed counts as dead too.
    unit.power = -1;
    NoteEnd(unit);
    NoteLeaver(unit);
    DetachContactSchedule(unit);
    std::vector<Explosion*> explosions;
    if (withExplosions) explosions = CreateExplosions(unit);

    static const std::vector<ExplosionHit> nobody;
    // There may be fewer lists of hits than explosions, or none, as after one missile has met
    // another.
    auto hitsOf = [&](size_t i) -> const std::vector<ExplosionHit>& { return i < hits.size() ? hits[i] : nobody; };
    const Explosion* first = nullptr;
    for (size_t i = 0; i < explosions.size(); i++) {
        if (!explosions[i]) continue;
        if (!first) first = explosions[i];
        AddExplosionViewers(*explosions[i], &unit);
        AddExplosionViewers(*explosions[i], target);
        for (const ExplosionHit& hit : hitsOf(i)) AddExplosionViewers(*explosions[i], hit.unit);
    }
    if (!InHeadWorld()) return;
    if (target) TakeBackFlightsAfterHit(*target);
    for (const std::vector<ExplosionHit>& list : hits)
        for (const ExplosionHit& hit : list) TakeBackFlightsAfterHit(*hit.unit);

    if (unit.MissileType && first) PostExplodedEvents(GetTopmostHost(unit), unit.MissileType, *first);
    // Hits have to be reported even without explosions: with none of these and two lists of hits
    // the loop runs twice.
    const size_t count = std::max(explosions.size(), hits.size());
    for (size_t i = 0; i < count; i++) {
        ExplosionType* type = unit.MissileType
                                  ? i < unit.MissileType->Explosions.size() ? unit.MissileType->Explosions[i] : nullptr
                                  : unit.Type->Crash;
        const Explosion* explosion = i < explosions.size() ? explosions[i] : nullptr;
        if (explosion) type = explosion->type;  // what takes its place at sea, as the others are told
        if (type) ReportExplosion(unit, *type, explosion, hitsOf(i), target);
    }
    // Its removal in the next tick would be forgotten if the game went back to before it.
    if (!GetCurrentWorld()->tickInProgress) Tell(UnitEnds{&unit, unit.DestroyedByThisUnit});
}

void ResolveDirectHit(Unit& target, Unit& missile) {
    if (!InHeadWorld()) return;
    const MissileType& type = *missile.MissileType;
    if (target.MissileType) {
        const float chance =
            GetValueAgainstTarget(*target.MissileType, CanBeInterceptedProperty, target, &missile, false);
        // At a chance of 0.3 a draw of 0.3 or less hits.
        if (RandomUnitFloat() <= chance) {
            // The damage of all explosions is added up without regard to distance. The target
            // loses power here but is not made to explode.
            for (const ExplosionType* explosion : type.Explosions)
                if (explosion) target.power -= GetExplosionDamage(type, missile, &target, *explosion);
            if (target.power <= 0) {
                target.DestroyedByThisUnit = missile.Host;
                target.DestroyedByThisMissileType = missile.MissileType;
            }
        }
        // The attacking missile is spent whether it hit or not. No hits are handed on, so Explode
        // posts no damage event for the target.
        return Explode(missile, true, {}, &target);
    }
    const float precision = GetValueAgainstTarget(type, PrecisionProperty, missile, &target, false);
    // The start is passed as a copy, because the scattered place is written into the same
    // Position.
    if (precision > 0)
        RandomGlobePointNear(precision, Vec3(missile.Position.vector), missile.HeadingNormal, missile.Position);
    // The position has moved, and ResolveExplosionDamage measures distances from it.
    ResetPlaceCache(missile);
    ResolveExplosionDamage(missile, &target);
}

// ---- Notices ----

namespace {

constexpr int NoNotice = 0;

// The values serve as indexes into the tables of GetKillNotice and GetLossNotice; a new one needs
// an entry at the same place in both.
enum DestructionMessages {
    DefaultMessage,
    NoMessage,
    GroundMobileMessage,
    GroundMessage,
    NavalMessage,
    SubwaterMessage,
    AirborneMessage,
    MissileMessage,
    SatelliteMessage,
    CityMessage,
};

int GetDestructionMessage(const Unit& unit) {
    const UnitType& type = *unit.Type;
    // What the type names wins over its class, so NoMessage can keep a single type silent.
    if (type.DestructionMessage != DefaultMessage) return type.DestructionMessage;
    switch (type.UnitClass) {
        case GroundClass: {
            // Ground units that can be taken down or that drive count as mobile.
            const bool moves = GetDisassembleTime(type, unit.Owner) > 0 || GetSpeed(type, unit.Owner) > 0;
            return moves ? GroundMobileMessage : GroundMessage;
        }
        case NavalClass:
            return NavalMessage;
        case SubwaterClass:
            return SubwaterMessage;
        case AirborneClass:
            return AirborneMessage;
        case MissileClass:
        case HighMissileClass:
        case SubwaterMissileClass:
            return MissileMessage;
        case SatelliteClass:
            return SatelliteMessage;
        default:
            return NoMessage;
    }
}

int GetKillNotice(const Unit& unit) {
    constexpr int notices[] = {NoNotice, NoNotice, 2161, 2128, 2129, 2130, 2131, 2132, 2133, 2134};
    return notices[GetDestructionMessage(unit)];
}

int GetLossNotice(const Unit& unit) {
    constexpr int notices[] = {NoNotice, NoNotice, 2160, 2120, 2121, 2122, 2123, 2125, 2126, 2127};
    constexpr int aircraftLostByItself = 2124;
    const int message = GetDestructionMessage(unit);
    const Unit* killer = unit.DestroyedByThisUnit;
    // Without a killer an aircraft has a text of its own, and a missile gets none.
    if (!killer && message == AirborneMessage) return aircraftLostByItself;
    if (!killer && message == MissileMessage) return NoNotice;
    // One of a salvo may catch the next.
    const bool byOwnFire = killer && killer->Owner == unit.Owner;
    // A cheap missile lost to its owner's fire is passed over; a costly one is still reported.
    if (byOwnFire && unit.MissileType && !IsCostly(*unit.MissileType, unit.Owner)) return NoNotice;
    return notices[message];
}

// Who did it, as far as the loser knows of him. Nobody keeps where he saw the dead, and a killer may be one.
int GetKillerForNews(const Unit& unit) {
    const Unit* killer = unit.DestroyedByThisUnit;
    // Lacking a killer, the number tells instead whether an aircraft had no range left.
    if (!killer) return unit.Type->UnitClass == AirborneClass && unit.RangeLeft <= 0 ? FuelSpent : 0;
    // Owners below 0 have no visibility record to look up.
    if (unit.Owner < 0 || killer->Owner < 0) return 0;
    const VisibilityRecord& known = killer->Visibility[size_t(unit.Owner)];
    return known.ghost || (!IsAlive(*killer) && known.know_exists) ? int(killer->UID) : 0;
}

}  // namespace

void PostLossNotices(const Unit& unit) {
    if (!InHeadWorld() || unit.KillFlags & ChangesHands) return;
    constexpr int backInReserve = 2141;
    // destroyer holds a killer's UID or FuelSpent, or for a dismantled unit 1 if it disbands.
    auto post = [&](int player, int notice, Unit* killer, int destroyer = 0) {
        if (notice != NoNotice && IsHuman(player))
            SendEventNotify(player, notice, unit.Position.mapX, unit.Position.mapY, killer, const_cast<Unit*>(&unit),
                            destroyer);
    };
    if (unit.Withdrawn && unit.power > 0) return post(unit.Owner, backInReserve, nullptr);
    Unit* killer = unit.DestroyedByThisUnit;
    // The killer's player hears of it if he has a ghost of the unit, and not when it was his own.
    if (killer && killer->Owner != unit.Owner && killer->Owner >= 0 && unit.Visibility[size_t(killer->Owner)].ghost)
        post(killer->Owner, GetKillNotice(unit), killer);
    const bool byOrder = unit.KillFlags & EndsByOrder;
    if (byOrder) return post(unit.Owner, UnitDismantledEvent, nullptr, bool(unit.KillFlags & Disbands));
    // A city's notice counts the dead there.
    const bool namesKiller = GetDestructionMessage(unit) != CityMessage;
    post(unit.Owner, GetLossNotice(unit), nullptr, namesKiller ? GetKillerForNews(unit) : 0);
}
