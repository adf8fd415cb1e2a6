/*
 * Remembers where enemy defences have destroyed a player's units and missiles, or could, and adds
 * up the kills that a new attack would have to fly past. Losses and sightings open or strengthen
 * zones in one of two lists of the strategy, one for missiles and one for everything else, and
 * UpdateBlockedZones later prunes and moves them. CountDefencesOnPath lays the great circle of an
 * attack over the list that fits what flies, and looks for a weapon with a longer reach when the
 * sum is too high. Zones that were read carry only a unit's number until ResolveBlockedZones finds
 * the unit, and threaten nobody before that.
 */
#include "ai/map/blocked_zones.h"

#include <string>

#include "ai/strategy/strategy_record.h"
#include "ai/strategy/tools.h"
#include "core/failure.h"
#include "core/files/file.h"
#include "core/geometry/great_circle.h"
#include "core/memory/bit_stream.h"
#include "core/text/parser.h"
#include "core/text/text.h"
#include "net/messages/kinds.h"
#include "net/messages/unit_settings.h"
#include "rules/blocked_zone_types.h"
#include "rules/missiles/values.h"
#include "rules/units/hosting.h"
#include "rules/units/reach.h"
#include "rules/units/states.h"
#include "rules/units/values.h"
#include "seams/leaders.h"
#include "seams/turns.h"
#include "state/units/unit_lookup.h"
#include "units/combat/loadout_choice.h"
#include "units/combat/weapon_choice.h"
#include "units/combat/weapon_ranges.h"
#include "units/contacts/contacts.h"
#include "units/unit_queries.h"

namespace {

// Kills are kept in eight bits, so the sum is capped before it is narrowed: 248 and 6 more give
// 250, where a wrapped counter could make a deadly zone look harmless.
constexpr int MostKills = 250;

std::array<BlockedZoneList*, 2> ListsOf(AIStrategy& strategy) {
    return {&strategy.airDefenceZones, &strategy.missileDefenceZones};
}

// ---- Learning ----

// Zones hold units of the reference world.
AIStrategy* GetLearner(int player) { return GetCurrentWorld()->isHead ? nullptr : GetStrategy(player); }

// Inserting at the front keeps the newest zone first, but invalidates references and iterators
// into the list. The returned reference holds only until the next insertion. A defence without a
// ghost for the player starts as unknown.
BlockedZone& OpenZone(BlockedZoneList& list, const Unit& defence, UnitType* type, int player) {
    return *list.insert(list.begin(), {.position = defence.Position,
                                       .unit = const_cast<Unit*>(&defence),
                                       .type = type,
                                       .known = defence.Visibility[player].ghost});
}

// Decoys count as well, since each of them can use up a shot: 3 heads and 2 fake ones make 5. A
// missile without separate heads counts as 1.
int CountWarheads(const MissileType& type) { return type.Heads < 1 ? 1 : type.Heads + type.FakeHeads; }
void AddKills(uint8_t& kills, int more) { kills = static_cast<uint8_t>(std::min(MostKills, kills + more)); }

// A dogfight that could have gone either way says nothing about the place.
bool IsLessonOfDefence(const Unit& killer, const UnitType& firing, const Unit& lost) {
    // A lost missile is always a lesson. For other losses the killer must be armed against the
    // victim's class, and a firing type that is a Slave counts only if the victim could not have
    // shot back at it.
    if (lost.MissileType) return true;
    return FindArmedTypeAgainstClass(killer, lost.Type->UnitClass, true) &&
           (!firing.Slave || !FindArmedTypeAgainstType(lost, firing, true, false, false));
}

// A base stops sending the patrols that get shot down.
void WithdrawPatrol(const Unit& lost) {
    constexpr size_t MostPatrols = 7;
    // Only a unit on an automatic order that still has a host is taken for a patrol. Without a
    // head world there is nobody to send the request to.
    if (lost.CurrentOrder.empty() || !lost.CurrentOrder.front().automatic || !lost.Host || !headWorld) return;
    Unit& host = *lost.Host;
    const UnitTypeCountList& patrols = host.Type->Patrol;
    for (size_t i = 0; i < std::min(patrols.size(), MostPatrols); i++)
        if (HasBit(host.PatrolEnabledBitscale, static_cast<int>(i)) && IsStateVariantOf(*patrols[i].type, *lost.Type)) {
            // The bit is cleared here at once, before the order is confirmed. With 7 enabled and 5
            // requested, patrol 1 is already on its way out; withdrawing patrol 0 leaves 4
            // requested, and 7 & 4 sends 4, so neither comes back.
            host.RequestedPatrolBitscale &= ~(1 << i);
            // Others may have been withdrawn and not be confirmed yet.
            const auto left = static_cast<uint8_t>(host.PatrolEnabledBitscale & host.RequestedPatrolBitscale);
            // The message is encoded now, while the host is at hand, and delivered later. Only the
            // first matching patrol is withdrawn for a loss.
            return WhenHeadWorldRests(
                [request = Encode(EnablePatrols{&host, left})]() mutable { DeliverMessage(request, true); });
        }
}

// Searches guests of guests too, so an aircraft on a carrier within a larger host is found. The
// type passed in must be a base state type, as guests are reduced to theirs before the comparison.
bool CarriesUnitOfType(const Unit& host, const UnitType* type) {
    return std::ranges::any_of(host.Hosted, [&](const HostedEntry& guest) {
        return GetBaseStateType(*guest.unit->Type) == type || CarriesUnitOfType(*guest.unit, type);
    });
}

// ---- The way of an attack ----

class AttackPath {
  public:
    // Starts from the outermost carrier, because a hosted attacker sets out from there.
    AttackPath(const Unit& attacker, const Unit& target, const UnitType& weapon)
        : m_arc(GetTopCarrier(attacker).Position.vector, target.Position.vector), m_km(m_arc.angle * KmPerRadian) {
        // Aircraft overshoot while they turn.
        if (weapon.CompanionMissile || !IsFlyingClass(weapon.UnitClass) || weapon.UnitClass == SatelliteClass) return;
        // Speed divided by turn speed gives the length of the turn, which is then taken as a share
        // of the path. A quotient of 30 km on a path of 300 km gives 1.1, so zones a little behind
        // the target count too.
        const float turnSpeed = GetTurnSpeed(weapon, attacker.Owner);
        if (turnSpeed > 0 && m_km > 0) m_overshoot = 1 + GetSpeed(weapon, attacker.Owner) / turnSpeed / m_km;
    }
    float Km() const { return m_km; }

    // Whether the first so many kilometres lead through the zone.
    bool Crosses(const BlockedZone& zone, float exposedKm) const {
        // Works on a copy, since the same path is tested with many lengths. The share is at least
        // a tenth, even if the weapon outranges the whole distance and the exposed length is
        // negative: 50 km of 1000 are tested as 100. A path of no length is left unscaled to avoid
        // dividing by zero.
        GreatCircleArc arc = m_arc;
        if (m_km > 0) arc.ScaleLength(m_overshoot * std::clamp(exposedKm / m_km, 0.1f, 1.0f));
        return arc.DistanceToPoint(zone.position.vector) <= zone.radius;
    }

  private:
    // Must stay declared before the length, whose initialiser reads the arc's angle.
    GreatCircleArc m_arc;
    float m_km;
    float m_overshoot = 1;
};

int KillsOf(const BlockedZone& zone, const UnitType& weapon) {
    return weapon.CompanionMissile ? zone.missileKills : zone.unitKills;
}

// Never negative, so a loadout that cannot hit the target leaves the attacker exposed along the
// entire path.
float ReachOf(const WeaponChoice& choice, const Unit& attacker, const Unit& target) {
    const MissileList& missiles = GetMissilesForUnitType(*choice.config, attacker.Owner, *choice.type);
    return std::max(0.0f, GetMissileListReachAgainstUnit(*choice.type, attacker.Owner, missiles, target));
}

// A defence that has stopped only a few warheads is taken to be swamped once they part.
float GetExposedKm(const AttackPath& path, const BlockedZone& zone, const MissileType& missile) {
    // The limit is two and a half kills per warhead in whole numbers: for 3 warheads 15 / 2 gives
    // 7, so a zone with 7 kills endangers the whole flight and one with 6 only the part before the
    // split. A missile that does not split is exposed all the way.
    if (missile.Heads < 1 || zone.missileKills >= CountWarheads(missile) * 5 / 2) return path.Km();
    // The earlier of two split points ends the exposure. On 5000 km, with a share of 0.6 and a
    // least distance of 1000 km from the target, the smaller of 3000 and 4000 is taken.
    return std::max(0.0f,
                    std::min(path.Km() * missile.SplitPathPercent, path.Km() - missile.SplitMinDist * KmPerRadian));
}

// What flies to the target: an aircraft itself, or the missile that a unit on the surface fires. Null for none.
const UnitType* FindFlyingType(const Unit& attacker, const UnitType& weaponType, const Unit& target,
                               uint8_t attackTypes, const WeaponChoice* choice) {
    // A type other than the attacker's own, or an airborne attacker, flies itself. Otherwise the
    // loadout already chosen, or else the best one for the wish, decides which missile goes up,
    // and the unit type of that missile is returned.
    if (&weaponType != attacker.Type || weaponType.UnitClass == AirborneClass) return &weaponType;
    const WeaponConfig* config = choice ? choice->config : nullptr;
    const WeaponConfigWish wish{.conventional = bool(attackTypes & ConventionalAttackKind),
                                .nuclear = bool(attackTypes & NuclearAttackKind)};
    if (!config) config = ChooseBestWeaponConfig(attacker, wish, &target, -1, nullptr, nullptr);
    MissileType* missile = nullptr;
    int32_t count = 0;
    if (config) ChooseMissileFromConfig(attacker, target.Type, *config, missile, count, true, -1, true);
    return missile ? missile->CompanionUnitType : nullptr;
}

bool Threatens(const BlockedZone& zone, const UnitType& weapon, PlayerSet enemies) {
    // Zones that were read but whose unit is not found yet are skipped here, so callers may use
    // the unit and the type unchecked afterwards. A weapon without a zone type number is
    // threatened by any zone, one with number 3 only by zones with bit 2 set.
    if (!zone.unit || !zone.type || !enemies.Has(zone.unit->Owner)) return false;
    return !weapon.BlockedZoneTypeID || HasBit(zone.zoneTypes, weapon.BlockedZoneTypeID - 1);
}

// Heavy losses to defences that nobody has seen give the nearest of them away.
void RevealNearest(const std::vector<BlockedZone*>& zones, const Unit& attacker) {
    // Does nothing if one of the zones is known already, as the losses then have an explanation.
    // The list must not be empty, because the minimum of an empty range is undefined; the caller
    // ensures this by coming only with kills above the limit.
    if (std::ranges::any_of(zones, &BlockedZone::known)) return;
    std::ranges::min(zones, {}, [&](const BlockedZone* zone) {
        return AngleToLocation(attacker, zone->position);
    })->known = true;
}

// ---- In saved games ----

void WriteZone(const BlockedZone& zone, FileStruct& file) {
    // ReadZone takes the fields back in just this order, so the two must change together. Optional
    // parts have a keyword and are left out at their default.
    file.Printf("Block %f %f %f %s %d ", zone.position.mapX, zone.position.mapY, zone.radius,
                zone.known && zone.unit ? "vis" : "", static_cast<int>(GetUnitUIDOrZero(zone.unit)));
    // A type is written only where it differs from that of the unit; ResolveBlockedZones derives
    // it again otherwise.
    if (zone.type && (!zone.unit || zone.type != zone.unit->Type)) file.Printf("type \"%s\" ", zone.type->Name.c_str());
    if (zone.unitKills) file.Printf("u %d ", zone.unitKills);
    if (zone.missileKills) file.Printf("m %d ", zone.missileKills);
    // Written by name, as bit numbers depend on the order in which the types were registered.
    // ReadZone registers each name and sets the bit it has in the running game.
    const std::vector<std::string>& types = BlockedZoneTypes();
    for (size_t i = 0; i < types.size(); i++)
        if (HasBit(zone.zoneTypes, static_cast<int>(i))) file.Printf("zonetype \"%s\" ", types[i].c_str());
    if (!zone.confirmed) file.Printf("pot ");
}

BlockedZone ReadZone(Parser& reader) {
    BlockedZone zone;
    const float x = reader.ReadFloat(), y = reader.ReadFloat();
    zone.position.SetFromMapCoords(x, y);
    zone.radius = reader.ReadFloat();
    zone.known = reader.MatchKeyword("vis");
    zone.unitId = static_cast<uint32_t>(reader.ReadInt());
    if (reader.MatchKeyword("type")) zone.type = FindUnitTypeByName(reader.ReadString(), false);
    if (reader.MatchKeyword("u")) zone.unitKills = static_cast<uint8_t>(reader.ReadInt());
    if (reader.MatchKeyword("m")) zone.missileKills = static_cast<uint8_t>(reader.ReadInt());
    while (reader.MatchKeyword("zonetype")) zone.zoneTypes |= Bit(RegisterBlockedZoneType(reader.ReadString()) - 1);
    zone.confirmed = !reader.MatchKeyword("pot");
    return zone;
}

}  // namespace

void ClearBlockedZones(int player, uint32_t typeMask) {
    // Only marks the types. UpdateBlockedZones takes the bits out of the zones on its next run.
    if (AIStrategy* strategy = GetStrategy(player)) strategy->obsoleteZoneTypes.SetBits(typeMask);
}

void RecordDefenceKill(int player, const Unit& killer, const Unit& lost) {
    AIStrategy* strategy = GetLearner(player);
    const Unit& defence = GetTopCarrier(killer);
    UnitType* firing = GetBaseStateType(*killer.Type);
    if (!strategy || defence.Type->Slave || !IsLessonOfDefence(killer, *firing, lost)) return;
    WithdrawPatrol(lost);

    BlockedZoneList& list = lost.MissileType ? strategy->missileDefenceZones : strategy->airDefenceZones;
    // One defence may have several zones, one for each type that fires, such as a ship and the
    // fighters it carries.
    auto known = std::ranges::find_if(
        list, [&](const BlockedZone& zone) { return zone.unit == &defence && zone.type == firing; });
    // Must be settled before OpenZone, whose insertion invalidates the iterator.
    const bool isNew = known == list.end();
    BlockedZone& zone = isNew ? OpenZone(list, defence, firing, player) : *known;
    zone.position = defence.Position;
    // Grows to the farthest kill seen and does not shrink, also when an estimate from a sighting
    // was larger.
    zone.radius = std::max(zone.radius, defence.Position.DistanceTo(lost.Position));
    zone.confirmed = true;
    if (!isNew) zone.zoneTypes |= Bit(lost.Type->BlockedZoneTypeID - 1);
    if (lost.MissileType) {
        AddKills(zone.missileKills, CountWarheads(*lost.MissileType));
        if (isNew) RevealNextTick(*zone.unit, PlayerSet(player));
    } else {
        // A loss on an attack weighs double. Two such losses give 4, which MostDefencesOnPath
        // still lets through; a third makes 6 and stops attacks through the zone.
        AddKills(zone.unitKills, HasOrderOfKind(lost, otAttack) ? 2 : 1);
        strategy->zonesChanged = true;
    }
}

void RecordSightedDefence(int player, const Unit& unit) {
    constexpr float OwnWeaponShare = 0.85f, OtherShare = 0.5f;
    AIStrategy* strategy = GetLearner(player);
    const Unit& defence = GetTopCarrier(unit);
    if (!strategy || defence.Type->Slave || !IsPlayer(defence.Owner)) return;
    // A defence with a zone in either list is left alone, so a guess from its ranges does not
    // overwrite what its kills have taught.
    for (const BlockedZoneList* list : ListsOf(*strategy))
        if (std::ranges::find(*list, &defence, &BlockedZone::unit) != list->end()) return;

    // Opens a zone from weapon range alone, or returns null if nothing aboard can hit these
    // classes. With a range of 100 km, aircraft are taken to be in danger within 85 km if the
    // defence fires itself and within 50 km if a guest does. Against missiles it is 50 km in both
    // cases.
    auto open = [&](BlockedZoneList& list, uint32_t classes, float ownShare) -> BlockedZone* {
        const UnitType* armed = nullptr;
        const float km = GetBestWeaponRange(*defence.Type, defence.Owner, classes, armed);
        if (km <= 0 || !armed) return nullptr;
        BlockedZone& zone = OpenZone(list, defence, GetBaseStateType(const_cast<UnitType&>(*armed)), player);
        zone.radius = km * RadiansPerKm * (zone.type == GetBaseStateType(*defence.Type) ? ownShare : OtherShare);
        return &zone;
    };
    if (BlockedZone* zone = open(strategy->airDefenceZones, ClassBit(AirborneClass), OwnWeaponShare)) {
        // One assumed kill makes the guess count a little on a path. The zone stays unconfirmed
        // until a real kill is recorded.
        zone->unitKills = 1;
        strategy->zonesChanged = true;
    }
    if (BlockedZone* zone =
            open(strategy->missileDefenceZones, ClassBit(MissileClass) | ClassBit(HighMissileClass), OtherShare))
        zone->missileKills = 1;
}

void UpdateBlockedZones(AIStrategy& strategy) {
    const uint32_t obsolete = strategy.obsoleteZoneTypes;
    // Clears just the bits copied above, so types that are marked after the copy wait for the next
    // run.
    strategy.obsoleteZoneTypes.ClearBits(obsolete);
    for (BlockedZoneList* list : ListsOf(strategy)) {
        std::erase_if(*list, [&](const BlockedZone& zone) {
            if (!zone.unit || !IsOperational(*zone.unit)) return true;
            // A known zone goes when the player's ghost of the defence is gone. An unknown one
            // stays without a ghost, so losses to an unseen defence go on counting.
            if (zone.known && !zone.unit->Visibility[strategy.player].ghost) return true;
            // The firing type may have left the defence, as when its fighters move to another
            // base, and the zone then loses its ground.
            return GetBaseStateType(*zone.unit->Type) != zone.type && !CarriesUnitOfType(*zone.unit, zone.type);
        });
        for (BlockedZone& zone : *list) {
            zone.zoneTypes &= ~obsolete;
            // Needs no null check, as the zones without a unit were erased above. Out of sight, a
            // zone keeps the last position it was given.
            const VisibilityRecord& sight = zone.unit->Visibility[strategy.player];
            if (!sight.vis) continue;
            zone.known = true;
            zone.position = zone.unit->Position;
        }
    }
}

void WriteBlockedZones(const AIStrategy& strategy, FileStruct& file) {
    for (const BlockedZone& zone : strategy.airDefenceZones) WriteZone(zone, file);
    for (const BlockedZone& zone : strategy.missileDefenceZones) WriteZone(zone, file);
}

void ReadBlockedZones(AIStrategy& strategy, Parser& reader) {
    // The list is not stored but told from the missile kills, which any zone for missiles has from
    // the start. Appending keeps the order of the file, newest first. Zones without a radius or a
    // unit number are dropped.
    while (reader.MatchKeyword("Block"))
        if (BlockedZone zone = ReadZone(reader); zone.radius > 0 && zone.unitId)
            (zone.missileKills ? strategy.missileDefenceZones : strategy.airDefenceZones).push_back(zone);
}

void ExchangeBlockedZones(AIStrategy& strategy, BitExchange& form) {
    constexpr size_t LeastBits = 200;
    for (BlockedZoneList* list : ListsOf(strategy))
        form.List(
            *list,
            [](BitExchange& form, BlockedZone& zone) {
                // The same code writes and reads. When reading, these copies hold defaults that
                // the calls below replace, and only then are position and type set from them. The
                // order of the calls is the format.
                float x = zone.position.mapX, y = zone.position.mapY;
                int32_t type = zone.type ? zone.type->Id : 0;
                zone.unitId = GetUnitUIDOrZero(zone.unit);
                form(x);
                form(y);
                form(zone.radius);
                form(zone.unitId);
                form(type);
                form(zone.unitKills);
                form(zone.missileKills);
                form(zone.zoneTypes);
                form.Bit(zone.known);
                form.Bit(zone.confirmed);
                if (form.Writing()) return;
                zone.position.SetFromMapCoords(x, y);
                zone.type = FindUnitTypeById(type);
            },
            LeastBits);
    if (!form.Writing()) ResolveBlockedZones(strategy);
}

void ResolveBlockedZones(AIStrategy& strategy) {
    for (BlockedZoneList* list : ListsOf(strategy))
        for (BlockedZone& zone : *list) {
            // Fills only what is empty, so it may run again. A zone whose unit cannot be found
            // keeps a null and is erased by the next update.
            if (!zone.unit) zone.unit = FindUnitByUID(zone.unitId);
            if (zone.unit && !zone.type) zone.type = GetBaseStateType(*zone.unit->Type);
        }
}

WeaponChoice ChooseWeapon(const std::vector<WeaponChoice>& weapons, int player, uint8_t attackTypes,
                          const Unit& target) {
    std::vector<WeaponCandidate> candidates;
    for (const WeaponChoice& weapon : weapons) candidates.push_back({weapon.type, weapon.config});
    // The result points into the local list, so its members are copied out before returning. Their
    // order differs: a candidate names the type first, a choice the loadout.
    const WeaponCandidate* best =
        ChooseBestWeaponCandidate(player, attackTypes & ConventionalAttackKind, attackTypes & NuclearAttackKind,
                                  attackTypes & SpecialAttackKind, target.Type, target.Owner, candidates);
    return best ? WeaponChoice{best->config, best->type} : WeaponChoice{};
}

int CountDefencesOnPath(AIStrategy& strategy, const Unit& attacker, const UnitType& weaponType, const Unit& target,
                        uint8_t attackTypes, PlayerSet enemies, const std::vector<WeaponChoice>* alternatives,
                        WeaponChoice* choice) {
    if (strategy.airDefenceZones.empty() && strategy.missileDefenceZones.empty()) return 0;
    const UnitType* weapon = FindFlyingType(attacker, weaponType, target, attackTypes, choice);
    if (!weapon) return 0;
    const AttackPath path(attacker, target, *weapon);
    const bool hasChoice = choice && choice->config;
    // A missile is exposed until it splits, an aircraft until its weapon reaches the target: with
    // 500 km to go and a reach of 50 km, for 450 km.
    auto exposedKm = [&](const BlockedZone& zone) {
        if (weapon->CompanionMissile) return GetExposedKm(path, zone, *weapon->CompanionMissile);
        return path.Km() - (hasChoice ? ReachOf(*choice, attacker, target)
                                      : std::max(0.0f, GetBestEngagementRange(attacker, attacker.Missiles, &target)));
    };

    std::vector<BlockedZone*> crossed;
    float exposed = -Unlimited;
    for (BlockedZone& zone : weapon->CompanionMissile ? strategy.missileDefenceZones : strategy.airDefenceZones) {
        // The full path is tested first, so the exposed length, which may need a weapon search, is
        // worked out only once a zone lies on the way at all. It is then kept for the remaining
        // zones.
        if (!Threatens(zone, *weapon, enemies) || !path.Crosses(zone, path.Km())) continue;
        if (exposed == -Unlimited) exposed = exposedKm(zone);
        if (path.Crosses(zone, exposed) && FindArmedTypeAgainstType(*zone.type, zone.unit->Owner, *weapon, true))
            crossed.push_back(&zone);
    }
    auto countUpTo = [&](float km) {
        int kills = 0;
        for (const BlockedZone* zone : crossed) kills += path.Crosses(*zone, km) ? KillsOf(*zone, *weapon) : 0;
        return kills;
    };
    const int kills = countUpTo(exposed);
    if (kills <= MostDefencesOnPath) return kills;
    RevealNearest(crossed, attacker);
    // A swap makes sense only if a loadout was chosen and the given type itself flies; for a
    // missile fired from the surface the count stands.
    if (!hasChoice || !alternatives || weapon != &weaponType) return kills;

    // A longer reach shortens the exposed part. A zone of 60 km radius centred 400 km along a path
    // of 500 km is met with a reach of 50 km, which exposes 450, but not with one of 200 km, which
    // exposes 300.
    auto countWith = [&](const WeaponChoice& other) { return countUpTo(path.Km() - ReachOf(other, attacker, target)); };
    std::vector<WeaponChoice> safe = *alternatives;
    std::erase_if(safe, [&](const WeaponChoice& other) { return countWith(other) > MostDefencesOnPath; });
    const WeaponChoice better = ChooseWeapon(safe, strategy.player, attackTypes, target);
    // The caller's choice is replaced only if a suitable alternative remains, and the new count is
    // returned with it. Otherwise the choice is untouched and the count stays above the limit.
    return better.config ? countWith(*choice = better) : kills;
}
