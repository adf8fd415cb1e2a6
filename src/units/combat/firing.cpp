/*
 * Carries out attacks: a unit's own weapons, the guests it sends, and the warheads a missile
 * splits into. FireAt shoots at a unit in sight with each weapon that is ready and bears, while
 * FireAtOrderTarget runs a Salvo for an order; both make a Shot for each weapon fired, which
 * starts its reloading and then launches a missile or draws a beam. LaunchHostedForOrder narrows
 * the guests down and leaves the choice and the release to LaunchBestHostedAt. SeparateWarheads
 * replaces one missile's flight with those of its warheads and decoys. The messages sent directly
 * from here go out only in the head world.
 */
#include "units/combat/firing.h"

#include <algorithm>
#include <cmath>

#include "core/geometry/near_places.h"
#include "core/random.h"
#include "effects/effect_steps.h"
#include "net/messages/construction.h"
#include "net/messages/events.h"
#include "net/messages/unit_orders.h"
#include "net/messages/unit_states.h"
#include "rules/construction_items.h"
#include "rules/missiles/missile_list.h"
#include "rules/missiles/targeting.h"
#include "rules/missiles/values.h"
#include "rules/models/unit_model.h"
#include "rules/units/availability.h"
#include "rules/units/hosting.h"
#include "rules/units/pictures.h"
#include "rules/units/states.h"
#include "rules/units/values.h"
#include "rules/visit_stamps.h"
#include "state/map/city.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/player_kind.h"
#include "state/relations.h"
#include "state/world_state.h"
#include "units/combat/beams.h"
#include "units/combat/target_search.h"
#include "units/combat/weapon_choice.h"
#include "units/combat/weapon_ranges.h"
#include "units/damage/city_strikes.h"
#include "units/hosting/hosting.h"
#include "units/hosting/launch.h"
#include "units/hosting/supply.h"
#include "units/hosting/unit_stock.h"
#include "units/movement/motion.h"
#include "units/movement/reach.h"
#include "units/orders/approach.h"
#include "units/tick/reactions.h"
#include "units/tick/step_tools.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"

// ---- The unit's own weapons ----

namespace {

// One launch of a loaded weapon. Making one starts the weapon's reloading.
class Shot {
  public:
    // Launch time and launch point come from the member initialisers below, which run before this
    // body, so both are known when the delay is put at the front of the list.
    Shot(Unit& unit, int index, const GlobePoint& point, Unit* target, Unit* city = nullptr)
        : m_unit(unit), m_index(index), m_point(point), m_target(target), m_aimed(target ? target : city) {
        unit.Delays.insert(unit.Delays.begin(), {WeaponDelay::WeaponKey(index), m_launchTime, int8_t(m_launchPoint)});
    }

    float LaunchTime() const { return m_launchTime; }

    // Whether a missile left. With `turn` it starts toward its target, not along the unit's heading.
    bool Fire(float distance, bool turn) {
        // Lasers never launch a missile, so they return false even though the weapon was used;
        // callers count the shot as fired all the same.
        if (m_type.DrawStyle != MissileType::DrawLaser) return Launch(distance, turn);
        if (InHeadWorld()) {
            AddBeam(m_type, m_unit, m_target, m_point);
            Tell(StartBeam{&m_unit, m_target, m_point, &m_type, m_index, m_launchTime,
                           static_cast<uint8_t>(m_launchPoint)});
        }
        return false;
    }

  private:
    MissileLoadEntry& Entry() const { return m_unit.Missiles[size_t(m_index)]; }

    // Spreads successive missiles over the weapon's attack angle. The counter belongs to the unit
    // and is shared by its weapons: with a launch count of 4 the places run 0, 1, 2, 3, 0. A
    // single missile flies without an offset.
    float NextSpread() {
        const int32_t count = GetLaunchCount(Entry(), &m_unit, m_aimed);
        if (count < 2) return 0;
        return GetSpreadOffset(m_unit.MissileLaunchIndex++ % count, count, Pi / 2 * m_type.AttackAngleFraction);
    }

    // Headings are kept as the axis of the great circle to be flown, here the one from the unit to
    // the point. A unit without speed, other than a satellite, is itself turned along with a
    // ballistic missile, unless its model has a part that can turn instead.
    void TurnToTarget(Unit& missile) {
        missile.HeadingNormal = missile.TargetHeadingNormal = PerpendicularAxis(m_unit.Position.vector, m_point.vector);
        const UnitModel* model = GetModelForUnit(*m_unit.Type, m_unit);
        if (m_unit.Type->Speed <= 0 && m_unit.Type->UnitClass != SatelliteClass && m_type.Ballistic &&
            !(model && HasTurningPart(*model)))
            m_unit.HeadingNormal = m_unit.TargetHeadingNormal = missile.HeadingNormal;
        if (InHeadWorld()) m_unit.NotifyFlags |= NotifyRoute;
    }

    bool Launch(float distance, bool turn) {
        // Taken before the launch, so the counter moves on even when no missile comes of it.
        const float spread = NextSpread();
        const int variant = Entry().LaunchPoint;
        Unit* missile = LaunchMissile(&m_unit, &m_type, m_point, m_aimed, m_aimed, distance, m_launchPoint, variant);
        if (!missile) return false;
        if (turn) TurnToTarget(*missile);
        // Must follow the turn, which would overwrite it. Only the current heading is rotated:
        // after a turn the target heading still leads to the point, and the missile starts off to
        // the side and has that line to come back to.
        RotateVec3AboutAxis(missile->HeadingNormal, missile->Position.vector, spread);
        Entry().Count--;
        if (IsCostly(m_type, m_unit.Owner)) {
            m_unit.LaunchedNuke = true;
            // Handed over as a copy, so the values hold even if restocking changes the unit's list
            // of missiles.
            RestockFromStockpile(m_unit, MissileLoadEntry(Entry()));
        }
        if (InHeadWorld()) {
            // The launcher's place has to go out before the message about the shot, which is read
            // against it.
            if (missile->MissileAnimationData) TellWhereItFired();
            SendUnitFire(m_unit, *missile, m_index, variant, m_launchPoint);
        }
        return true;
    }

    // A missile's way out of its launcher begins where that stands, and the other worlds may have moved it on already.
    void TellWhereItFired() {
        Tell(UnitPathAndOrders{&m_unit});
        m_unit.NotifyFlags |= NotifyRoute;  // and where the rest of its step leads
    }

    Unit& m_unit;
    int m_index;
    // Held by reference, so the order or target it belongs to must outlive the shot.
    const GlobePoint& m_point;
    Unit* m_target;
    Unit* m_aimed;  // the target, else the city at the point
    // Members are initialised in the order they are declared. These three read the unit, the index
    // and the aimed unit, so they must stay below them.
    MissileType& m_type = *Entry().type;
    float m_launchTime = GetLaunchTime(Entry(), &m_unit, m_aimed);
    int m_launchPoint = ChooseLaunchPoint(m_unit);
};

// One call for an order to fire.
class Salvo {
  public:
    Salvo(Unit& unit, UnitOrder& order, Unit* city, bool checkPermission)
        : m_unit(unit), m_order(order), m_target(order.target), m_city(city), m_checkPermission(checkPermission) {}

    // True means that something was fired or that the attack may not be made; false that nothing
    // could be fired yet. `finished` is set only by a weapon that ends the order, and `wait` is
    // filled in while weapons are chosen.
    bool Fire(bool& finished, float& wait) {
        ReleaseWeapons(m_unit);
        // The order of the arguments matters: a cosine rounded to just under -1, and also one that
        // is not a number, comes out as -1.
        const float aim = std::max(-1.0f, GetAim());
        m_distance = DistanceKmToLocation(m_unit, m_order.point);
        if (IsBeyondReach()) return false;
        bool fired = false;
        int index = -1;
        while (ChooseWeaponEntryAgainst(m_unit, aim, m_target, index, wait)) {
            MissileLoadEntry& entry = m_unit.Missiles[size_t(index)];
            // Set before the range tests, so a weapon that is then passed over is marked for this
            // tick too.
            entry.ReservedTick = int32_t(CurrentWorldTick());
            MissileType& type = *entry.type;
            if (IsTooNearFor(type)) continue;  // guns may still fire
            // Being too near passes on to the next weapon, but being too far ends the call with
            // whatever has been fired so far. The distance may by now be the one to the meeting
            // point, changed by IsTooNearFor.
            if (m_distance > GetEngagementRange(type, &m_unit, m_target, !m_target, m_target != nullptr)) return fired;
            if (!IsStraightMoveConnected(m_unit, m_order.point, type)) continue;
            Shot shot(m_unit, index, m_order.point, m_target, m_city);
            if (m_checkPermission && m_target && !MayAttack(m_unit, *m_target)) return true;
            // False for a beam, so lasers neither order a replacement nor bring word to the
            // landlord.
            if (shot.Fire(m_distance, false) && InHeadWorld()) {
                if (m_order.opt.rebuildsMissile) OrderAnother(type);
                TellAlliedLandlord();
            }
            fired = true;
            // Assigns and returns in one: a weapon without SingleAttack closes the order with this
            // shot, while after one with it the loop goes on to the next entry.
            if (!type.SingleAttack) return finished = true;
        }
        return fired;
    }

  private:
    // Whatever the weapon. Aircraft may come nearer until it meets them.
    bool IsBeyondReach() const {
        // The present distance says little about an aircraft, so it is left to the tests for each
        // weapon, made after the meeting point is worked out. A unit without missiles is beyond
        // reach of anything else, as none_of holds for an empty list.
        if (m_target && GetEffectiveClass(*m_target) == AirborneClass) return false;
        return std::ranges::none_of(
            m_unit.Missiles, [&](const MissileLoadEntry& entry) { return m_distance <= entry.type->FarthestRange; });
    }
    float GetAim() const {
        if (m_target) return GetHeadingCosineTo(m_unit, *m_target);
        return DotVec3(m_unit.HeadingNormal, PerpendicularAxis(m_unit.Position.vector, m_order.point.vector));
    }

    // Also changes m_distance, once per salvo: the first weapon that is not too near sets the
    // meeting point by its own speed, and later weapons are measured against that same distance.
    // The final test is made on the new value, so a weapon can become too near when the aircraft
    // is closing in.
    bool IsTooNearFor(const MissileType& type) {
        const float nearest = GetValueAgainstTarget(type, MinRangeProperty, m_unit, m_target, false);
        if (m_distance >= nearest && !m_intercepted) {
            m_intercepted = true;
            if (m_target && IsUnderway(*m_target) && GetEffectiveClass(*m_target) == AirborneClass) Intercept(type);
        }
        return m_distance < nearest;
    }

    // The distance to where the weapon would meet the aircraft.
    void Intercept(const MissileType& type) {
        const float speed = GetProjectedValue(type, SpeedProperty, &m_unit);
        if (speed <= 0) return;
        // Each round takes the flight time to the last place and asks where the aircraft will be
        // by then. From 100 km, with a weapon speed of 10 and an aircraft moving straight away at
        // 2, the distance goes 120, 124, 124.8, close to the true 125. Without speed the distance
        // stays as it was.
        for (int i = 0; i < 3; i++) {
            Vec3 place;
            PredictPositionVector(*m_target, m_distance / speed, place);
            m_distance = DistanceKmToPoint(m_unit, place);
        }
    }

    void OrderAnother(MissileType& type) const {
        if (IsCostly(type, m_unit.Owner) && CanBeBuilt(type, m_unit.Owner))
            RequestConstruction(m_unit.Owner, InitMissileConstructionItem(&type, m_unit.Owner, false), false, 1);
    }

    // An ally whose land is fired at hears of it once.
    void TellAlliedLandlord() const {
        const int owner = m_unit.Owner;
        // A city's owner comes before the owner of the ground. The range check on the result must
        // precede its use as an index into the players.
        const int landlord = m_city ? m_city->Owner : GetTerritoryOwnerAt(m_order.point.mapX, m_order.point.mapY);
        if (owner < 0 || landlord < 0 || landlord >= PlayerCount || landlord == owner || !IsAlliedWith(owner, landlord))
            return;
        bool& told = GetCurrentWorld()->players[size_t(landlord)].allyEntryReported[size_t(owner)];
        if (told) return;
        told = true;
        SendEventNotify(landlord, AllyFiresIntoTerritoryEvent, m_unit.Position.mapX, m_unit.Position.mapY, &m_unit,
                        nullptr, 0);
    }

    Unit& m_unit;
    UnitOrder& m_order;
    Unit* m_target;
    Unit* m_city;
    bool m_checkPermission;
    float m_distance = 0;
    bool m_intercepted = false;
};

bool IsCeaseFireWithTarget(const Unit& unit, const UnitOrder& order) {
    // An order at a bare point has no target and is never held back by a cease-fire.
    return order.target && IsCeaseFireActive(unit.Owner, order.target->Owner);
}

bool IsInSights(const MissileType& type, const Unit& unit, const Unit& target, float distance, bool engagementRange) {
    const float range = engagementRange ? GetEngagementRange(type, &unit, &target, false, true)
                                        : GetValueAgainstTarget(type, RangeProperty, unit, &target, true);
    // Too near is as bad as too far. The clamp matters for a weapon that fires all round: its half
    // angle of 180 degrees has the cosine -1, and a rounding error below that would shut it out.
    return distance <= range && distance >= GetValueAgainstTarget(type, MinRangeProperty, unit, &target, false) &&
           std::max(-1.0f, GetHeadingCosineTo(unit, target)) >= type.AttackAngleHalfCos;
}

}  // namespace

// Fires every weapon that passes the tests, not just the best one. A unit without an owner skips
// the visibility test, since there is no player to look it up for.
bool FireAt(Unit& unit, Unit& target, bool useEngagementRange, bool skipAutoLaunchTest) {
    if (unit.Owner >= 0 && !target.Visibility[unit.Owner].vis) return false;
    const float reach = unit.Type->ClassReach[size_t(GetEffectiveClass(target))];
    // A first test on the outermost carriers' positions, made before the distance proper is worked
    // out. Both this and the next test use the reach against the target's class, so most of the
    // work is spared for targets no weapon could hit.
    if (!MayBeWithinKm(GetTopCarrier(unit).Position.vector, GetTopCarrier(target).Position.vector, reach)) return false;
    const float distance = DistanceKmToUnit(unit, &target);
    if (distance > reach) return false;
    bool fired = false;
    for (int index = 0; index < std::ssize(unit.Missiles); index++) {
        const MissileLoadEntry& entry = unit.Missiles[size_t(index)];
        if (distance > entry.type->FarthestRange || !IsFreeToFire(unit, entry) ||
            !(skipAutoLaunchTest || IsAutoLaunchAllowed(unit, entry)) || !IsWeaponReadyAgainst(unit, index, &target) ||
            !IsInSights(*entry.type, unit, target, distance, useEngagementRange) ||
            !IsStraightMoveConnected(unit, target.Position, *entry.type))
            continue;
        // Asked only once a weapon could really fire, so the flag is not raised for a target out
        // of sights. A unit that is not ready holds back its other weapons as well.
        if (GetAttackDelayForUnit(*unit.Type, unit) > unit.AttackReadiness) {
            if (InHeadWorld()) unit.KillFlags |= ReadyForAttack;
            return false;
        }
        Shot shot(unit, index, target.Position, &target);
        // Can only shorten the countdown, and so fits the byte: with 200 left, a launch time of
        // 1.5 gives 90, while 5 would give 300 and leaves it at 200.
        unit.EngageCountdown = uint8_t(std::min<long>(unit.EngageCountdown, std::lround(shot.LaunchTime() * 60)));
        // The missile starts straight toward the target if the unit cannot move by itself or if
        // plain range was used; otherwise it leaves along the unit's heading.
        const bool launched = shot.Fire(distance, !MovesByItself(*unit.Type) || !useEngagementRange);
        if (launched && InHeadWorld() && !target.MissileType && target.Owner >= 0 &&
            IsAlliedWith(unit.Owner, target.Owner))
            SendEventNotify(target.Owner, AllyFiresIntoTerritoryEvent, unit.Position.mapX, unit.Position.mapY, &unit,
                            nullptr, 0);
        fired = true;
    }
    return fired;
}

// Both results are reset first, so they hold even when nothing is tried. Under a cease-fire it
// returns true with `finished` still false, though nothing was fired; while the peace timer runs
// it returns false.
bool FireAtOrderTarget(Unit& unit, UnitOrder& order, bool& finished, Unit* cityUnit, bool checkPermission,
                       float& wait) {
    wait = NoWeaponWait;
    finished = false;
    if (IsPeaceTimerActive()) return false;
    if (IsCeaseFireWithTarget(unit, order)) return true;
    return Salvo(unit, order, cityUnit, checkPermission).Fire(finished, wait);
}

// ---- Guests ----

static WeaponConfig* GetOrderedConfig(const UnitOrder& order, UnitType& type) {
    // ConfigID counts from 1 and 0 stands for none: 2 picks WeaponConfigs[1], and a number past
    // the end gives null.
    const bool named = order.HostedTypeID && order.ConfigID && order.ConfigID <= type.WeaponConfigs.size();
    return named ? &type.WeaponConfigs[size_t(order.ConfigID) - 1] : nullptr;
}

// What the guest is given as it leaves, if that is something else than it has. Costly missiles must be aboard already.
static const MissileList* FindNewWeapons(const UnitOrder& order, const Unit& guest) {
    const WeaponConfig* config = GetOrderedConfig(order, *guest.Type);
    const bool isGiven = config && config != guest.ConfigUsed && !FindBuildableMissile(*config, guest.Owner);
    return isGiven ? &GetMissilesForUnit(*config, guest) : nullptr;
}

// An order that names both a guest type and a configuration allows guests of that type alone;
// otherwise any launchable guest is a candidate. A type number that leads nowhere launches
// nothing.
bool LaunchHostedForOrder(Unit& unit, UnitOrder& order) {
    if (IsPeaceTimerActive()) return false;
    if (IsCeaseFireWithTarget(unit, order)) return true;
    if (unit.Hosted.empty()) return false;
    const UnitType* wanted = nullptr;
    if (order.HostedTypeID && order.ConfigID) {
        wanted = GetNthHostedType(*unit.Type, order.HostedTypeID);
        if (!wanted) return false;
    }
    HostedList candidates;
    for (Unit* guest : ListLaunchableHosted(unit))
        if (!wanted || guest->Type == wanted) candidates.push_back({guest});
    return LaunchBestHostedAt(unit, order, candidates, false);
}

// Weighs one guest of each type, lets ChooseBestAttacker pick among those that can reach the
// point, and releases that one. Returns false when none is fit.
bool LaunchBestHostedAt(Unit& unit, UnitOrder& order, const HostedList& candidates, bool checkEngageRange) {
    const float distance = DistanceKmToLocation(unit, order.point);
    const UnitType* targetType = order.target ? order.target->Type : nullptr;
    HeldVisitStamps seen;
    std::vector<Unit*> eligible;
    for (const HostedEntry& candidate : candidates) {
        Unit* guest = candidate.unit;
        if (!guest || seen->IsUnitTypeMarked(guest->Type)) continue;
        UnitType& type = *guest->Type;
        if (checkEngageRange && type.MaxAutoEngageRange < distance) continue;
        const MissileList* given = FindNewWeapons(order, *guest);
        // Judges the weapons the guest would leave with, not those it has now if the order gives
        // it others. Without a target any allowed missile that is loaded will do.
        const bool armed = std::ranges::any_of(given ? *given : guest->Missiles, [&](const MissileLoadEntry& entry) {
            return entry.Count > 0 && IsMissileTypeAllowed(*entry.type) &&
                   (!targetType || CanBeUsedAgainstType(*entry.type, targetType));
        });
        if (!armed || !StaysArmedAgainst(order.target, *guest, GetOrderedConfig(order, type))) continue;
        // Of its own accord it would only fly there and back.
        if (order.automatic && order.target && !HasConventionalWeaponAgainst(*guest, *order.target)) continue;
        // Marked only after the weapon tests, so an unarmed guest does not shut out an armed one
        // of its type. From here on a refusal holds for the whole type, and later guests of it are
        // not looked at.
        seen->MarkUnitType(&type);
        if (!UnitCanEnterTerritoryHere(unit, type)) continue;
        float range = given ? GetBestEngagementRange(*guest, *given, order.target)
                            : EvaluateWeaponRange(*guest, order.target, ReadyWeapons);
        // The guest flies out before it fires: a weapon range of 80 and a combat radius of 600
        // reach 680. Without a weapon range the radius is not added, so flying far does not make
        // up for weapons that do not serve.
        if (range > 0) range += GetCombatRadius(*guest);
        if (distance <= range) eligible.push_back(guest);
    }
    Unit* best = ChooseBestAttacker(order.target, eligible, false, false);
    if (!best) return false;
    Release release;
    release.weaponConfig = GetOrderedConfig(order, *best->Type);
    // Points into the order, which must last until the release is done.
    release.point = &order.point;
    release.target = order.target;
    release.autoOrders = order.automatic;
    release.attackFirst = !order.automatic;
    release.rebuildsMissile = order.opt.rebuildsMissile;
    return ReleaseHosted(unit, *best, release);
}

// ---- Warheads ----

namespace {

// Heads come first, then decoys, each number cut to a whole one between 0 and 255. A missing type
// contributes none, so the list holds no null.
std::vector<MissileType*> ListWarheads(const Unit& missile) {
    const MissileType& type = *missile.MissileType;
    constexpr int most = 255;
    auto countOf = [&](int property) {
        return size_t(std::clamp(int(GetProjectedValue(type, property, &missile)), 0, most));
    };
    std::vector<MissileType*> warheads(type.HeadsType ? countOf(HeadsProperty) : 0, type.HeadsType);
    const size_t decoys = type.FakeHeadsType ? countOf(FakeHeadsProperty) : 0;
    warheads.insert(warheads.end(), decoys, type.FakeHeadsType);
    const int count = int(warheads.size());
    // The indexes stay below count - 1: with two entries both would be 0 and nothing would move,
    // and with one the remainder would divide by zero.
    if (decoys > 0 && count > 2)
        for (int i = 0; i < count; i++) {
            const size_t a = size_t(RandomShort() % (count - 1)), b = size_t(RandomShort() % (count - 1));
            std::swap(warheads[a], warheads[b]);
        }
    return warheads;
}

std::vector<Unit*> ListOwnTargets(const Unit& missile, const UnitOrder& order, float distance) {
    const MissileType& type = *missile.MissileType;
    std::vector<Unit*> targets;
    // Without independent targeting, a target that is not a city, a head type and an owner there
    // are no own targets. PickOwnTarget relies on this, since it looks into HeadsType, and the
    // loop below uses the owner as an index.
    if (!type.IndependentTargeting || !order.target || order.target->City || !type.HeadsType || missile.Owner < 0)
        return targets;
    auto isEnemy = [&](int player) { return player == order.target->Owner || IsAtWarWith(missile.Owner, player); };
    // On land where there is no war the blast would strike those who live there.
    auto isOnOpenLand = [&](const Unit& unit) {
        const int landlord = GetTerritoryOwner(unit);
        return &unit == order.target || !IsPlayer(landlord) || isEnemy(landlord);
    };
    for (const UnitNode& node : GetCurrentWorld()->units) {
        const Unit& unit = *node.unit;
        // The circle lies around the ordered target, not the missile: with 1000 km still to fly,
        // units up to 750 km from that target count. The target itself is among them if it passes
        // the other tests.
        if (unit.Visibility[size_t(missile.Owner)].vis && unit.Owner >= 0 && isEnemy(unit.Owner) &&
            isOnOpenLand(unit) && DistanceKmToLocation(*order.target, unit.Position) <= 0.75f * distance &&
            CanBeUsedAgainstUnit(*type.HeadsType, missile, &unit))
            targets.push_back(node.unit);
    }
    return targets;
}

// Needs a missile with a HeadsType. Cities count by their edge: their radius is added to the
// blast's reach.
bool WouldStrikeOwnSide(const Unit& missile, const GlobePoint& point) {
    const MissileType& warhead = *missile.MissileType->HeadsType;
    const float reach = GetBlastRange(warhead, missile);
    const PlayerSet side = GetSideMask(missile.Owner);
    auto isStruck = [&](const UnitNode& node) {
        return side.Has(node.unit->Owner) && CanAffectUnit(warhead, node.unit) &&
               DistanceKmToLocation(*node.unit, point) <= reach;
    };
    auto isCityStruck = [&](const std::unique_ptr<City>& city) {
        return side.Has(city->Owner) &&
               city->GetRangeDistanceTo(point) <= reach + GetCityRadius(GetPopulationScale(city->Population.head));
    };
    return std::ranges::any_of(GetCurrentWorld()->units, isStruck) ||
           std::ranges::any_of(CurrentMap->Cities, isCityStruck);
}

// Null when none is left. Those beside whom the missile's own side stands are dropped, unless it was sent at them.
Unit* PickOwnTarget(const Unit& missile, const Unit* sentAt, std::vector<Unit*>& targets) {
    while (!targets.empty()) {
        // A target found unfit is erased for the later warheads too, while a picked one stays in
        // the list, so several warheads may go for the same unit.
        const auto picked = targets.begin() + RandomShort() % std::ssize(targets);
        if (*picked == sentAt || !WouldStrikeOwnSide(missile, GetSeenPosition(**picked, missile.Owner))) return *picked;
        targets.erase(picked);
    }
    return nullptr;
}

}  // namespace

void SeparateWarheads(Unit& missile) {
    if (missile.CurrentOrder.empty()) return;
    // A copy, so that it stays whole whatever launching does to the missile's orders.
    const UnitOrder order = missile.CurrentOrder.front();
    const float distance = DistanceKmToLocation(missile, order.point);
    const std::vector<MissileType*> warheads = ListWarheads(missile);
    std::vector<Unit*> targets = ListOwnTargets(missile, order, distance);
    const int count = int(warheads.size());
    // The first that explodes goes where the missile was sent, wherever it flies among the decoys.
    const auto first = std::ranges::find(warheads, missile.MissileType->HeadsType);
    // With decoys alone the first of them takes the place of the one sent to the ordered point.
    const int sent = first == warheads.end() ? 0 : int(first - warheads.begin());
    constexpr float scatterKm = 25, heightSpread = 50, outermost = Pi / 6;
    for (int i = 0; i < count; i++) {
        MissileType& type = *warheads[size_t(i)];
        GlobePoint point = order.point;
        // Every other warhead first gets a place scattered around the ordered point; an own target
        // replaces it below.
        if (i != sent) RandomGlobePointNear(scatterKm, order.point.vector, missile.HeadingNormal, point);
        float way = distance;
        Unit* aimed = order.subject ? order.subject : order.target;
        Unit* followed = nullptr;
        if (Unit* own = i == sent ? nullptr : PickOwnTarget(missile, order.target, targets)) {
            aimed = followed = own;
            point = GetSeenPosition(*followed, missile.Owner);
            way = DistanceKmToLocation(missile, point);
        } else if (order.target && !order.target->City && MovesByItself(*order.target->Type) && !type.Ballistic) {
            followed = order.target;
        }
        Unit* warhead = LaunchMissile(&missile, &type, point, followed, aimed, way, -1, -1);
        if (!warhead) continue;
        warhead->IsPardoned = missile.IsPardoned;
        RotateVec3AboutAxis(warhead->HeadingNormal, warhead->Position.vector, GetSpreadOffset(i, count, outermost));
        // Overrides the sideways spread just applied: where the test fails, both headings are set
        // straight at the warhead's own point.
        if (!IsInTurnCircle(*warhead, point.vector, way * RadiansPerKm))
            warhead->HeadingNormal = warhead->TargetHeadingNormal =
                PerpendicularAxis(warhead->Position.vector, point.vector);
        // Works in pairs, the odd one mirrored below the even. Six warheads get 50, -50, 25, -25,
        // -25, 25. The lower limit of 1 keeps a single warhead from dividing zero by zero.
        const float lift = heightSpread * std::cos(float(i / 2) * Pi / float(std::max(1, count / 2)));
        warhead->Position.height += i % 2 ? -lift : lift;
        constexpr int none = 255;
        if (InHeadWorld()) SendUnitFire(missile, *warhead, i, none, none);
    }
}
