#include <algorithm>
#include <array>
#include <bitset>
#include <limits>
#include <span>

#include "core/geometry/near_places.h"
#include "core/random.h"
#include "rules/missiles/targeting.h"
#include "rules/missiles/values.h"
#include "rules/units/reach.h"
#include "rules/units/states.h"
#include "rules/units/values.h"
#include "state/player.h"
#include "state/relations.h"
#include "state/units/unit_class.h"
#include "state/units/unit_fetch.h"
#include "state/units/unit_group.h"
#include "state/world_state.h"
#include "units/combat/firing.h"
#include "units/combat/target_search.h"
#include "units/combat/weapon_choice.h"
#include "units/combat/weapon_ranges.h"
#include "units/contacts/schedule.h"
#include "units/hosting/hosting.h"
#include "units/hosting/unit_stock.h"
#include "units/movement/reach.h"
#include "units/orders/new_orders.h"
#include "units/owners.h"
#include "units/tick/step_tools.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"

// Whom a unit fires at without being told.

namespace {

constexpr uint8_t EngagesFreely = 0x80;  // of PatrolEnabledBitscale

// What the attack orders need is not for other targets.
void ReserveWeaponsFor(Unit& unit, const UnitOrder& order, bool onlyInRange) {
    constexpr float margin = 1.05f;
    const float distance =
        order.target ? DistanceKmToUnit(unit, order.target) : DistanceKmToLocation(unit, order.point);
    for (MissileLoadEntry& entry : unit.Missiles)
        if (IsLoadedMissileUsable(entry, unit.Owner) && CanBeUsedAgainstUnit(*entry.type, unit, order.target) &&
            (!onlyInRange ||
             GetValueAgainstTarget(*entry.type, RangeProperty, unit, order.target, false) * margin > distance))
            entry.ReservedTick = int32_t(CurrentWorldTick());
}

// `mayCount` is told of the subject alone, since most units aren't in the caches.
template <class MayCount>
ScratchList<Unit*> ListCurrent(const std::vector<ContactEvent>& events, const MayCount& mayCount) {
    ScratchList<Unit*> units;
    for (const ContactEvent& event : events) {
        if (!IsCurrent(event) || !mayCount(*event.subject)) continue;
        units.items.push_back(event.subject->unit);
        Fetch(event.subject->unit);
    }
    std::erase_if(units.items, [](const Unit* unit) { return !IsOperational(*unit); });
    return units;
}
ScratchList<Unit*> ListCurrent(const std::vector<ContactEvent>& events) {
    return ListCurrent(events, [](const ContactSubject&) { return true; });
}

// The missiles that come into range soon, the least targeted first and then as the queue has them. More may take aim at
// one while units have their steps, never fewer: who looks for the least targeted one needn't ask them all.
class MissilesComing {
  public:
    static void List(const ContactQueue& queue, std::vector<ContactEvent>& coming) {
        constexpr int64_t soon = 60;
        const int64_t tick = CurrentWorldTick() + soon;
        const std::vector<ContactEvent>& events = queue.events;
        // Of a heap nothing stands in front of what is due earlier: most of it needn't be looked at.
        ScratchList<size_t> due;
        auto add = [&](size_t i) {
            if (i < events.size() && events[i].DueAt() < tick) due.items.push_back(i);
        };
        if (queue.next < tick) add(0);
        for (size_t next = 0; next < due.items.size(); next++) {
            const ContactEvent& event = events[due.items[next]];
            if (IsCurrent(event))
                coming.push_back({event.subject, event.generation,
                                  GetRank(CountTargeting(*event.subject), int32_t(next)), event.overdueAt});
            add(2 * due.items[next] + 1);
            add(2 * due.items[next] + 2);
        }
        std::ranges::sort(coming, {}, &ContactEvent::parameter);
    }

    // Null when none is on its way.
    static ContactSubject* FindLeastTargeted(const std::vector<ContactEvent>& coming) {
        ContactSubject* found = nullptr;
        int32_t lowest = std::numeric_limits<int32_t>::max();
        for (const ContactEvent& event : coming) {
            if (event.parameter > lowest) break;
            const int32_t rank = GetRank(CountTargeting(*event.subject), event.parameter % Places);
            if (rank >= lowest || !IsCurrent(event) || event.subject->hasEnded) continue;
            lowest = rank;
            found = &*event.subject;
        }
        return found;
    }
    static int CountTargeting(const ContactSubject& missile) {
        return int(missile.targetedCount + missile.expectedCount);
    }

  private:
    static constexpr int32_t Places = 1 << 20;
    static int32_t GetRank(int targetedCount, int32_t place) { return targetedCount * Places + place % Places; }
};

bool IsAimedAtFriendsOf(int player, const Unit& missile) {
    if (missile.CurrentOrder.empty() || missile.CurrentOrder.front().kind != otAttack) return true;
    const UnitOrder& flight = missile.CurrentOrder.front();
    const Unit* aim = flight.target ? flight.target : flight.subject;  // warheads fly to the place of their subject
    if (!aim || aim->Owner == player || IsAlliedWith(player, aim->Owner)) return true;
    if (!aim->City || !CurrentMap || player < 0) return false;
    return bool(CurrentMap->GetRegionOwnerMaskAt(aim->Position.mapX, aim->Position.mapY) & GetSideMask(player));
}

void NoteMissilesToStop(Unit& unit, ContactSchedule& contacts);
void Raise(InterceptReach& reach, const MissileType& weapon) {
    reach.torpedoes = std::max(reach.torpedoes, weapon.FarthestRange);
    if (CanHitMissiles(weapon)) reach.others = std::max(reach.others, weapon.FarthestRange);
}
float GetReachTo(const ContactSubject& missile, const InterceptReach& reach) {
    return missile.unitClass == SubwaterMissileClass ? reach.torpedoes : reach.others;
}

class Engagement {
  public:
    explicit Engagement(Unit& unit) : unit(unit), contacts(*unit.ContactSchedule) {}

    bool Run() {
        if (IsPeaceTimerActive()) return StopMissiles();
        bool evaluates = TakeTurn();
        if (!evaluates && !unit.HasMissilesInRange) return false;
        if (evaluates && DefendHost()) fired = true;
        const bool freely = EngagesAnybody(), engages = Engages();
        if (!unit.MissileType && (engages || unit.Type->AutoAttackSub)) {
            CountSpareWeapons(freely);
            if (engages && interceptors > 0) Intercept();
            if (evaluates) AttackUnits(engages, freely);
            if (engages) AnswerAttackers();
        }
        if (!fired && MayChooseSatellites()) AttackSatellites();
        if (fired) return StayInPlace();
        if (unit.Group && unit.Group->leader == &unit && IsComputerPlayer(unit.Owner)) RespondAsGroup();
        if (freely && !unit.Type->MoveToTarget.empty() && unit.PatrolCountdown == 0) LookForTarget();
        return false;
    }

  private:
    // A peace that is agreed on in the middle of a war doesn't hold up what was fired before.
    bool StopMissiles() {
        if (!unit.HasMissilesInRange || unit.MissileType || !Engages()) return false;
        CountSpareWeapons(false);
        if (interceptors > 0) Intercept();
        return fired && StayInPlace();
    }

    bool EngagesAnybody() const { return unit.PatrolEnabledBitscale & EngagesFreely; }
    bool Engages() const { return unit.Type->AutoAttack || !unit.LastAttacked.empty() || EngagesAnybody(); }
    bool StayInPlace() {
        if (unit.CurrentOrder.remove_if([](const UnitOrder& order) { return order.kind == otDisassemble; }))
            unit.NotifyFlags |= NotifyOrders;
        return true;
    }

    // One call in 17, and whenever a moving unit has become ready to fire.
    bool TakeTurn() {
        constexpr uint8_t period = 17;
        if (unit.EngageCountdown == 0) {
            unit.EngageCountdown = period;
            return true;
        }
        unit.EngageCountdown--;
        return IsUnderway(unit) && unit.AttackReadiness > 0 &&
               unit.AttackReadiness >= GetAttackDelayForUnit(*unit.Type, unit);
    }

    bool HasFreeHand() const { return (unit.AutoFlags & AutoEngage) || IsComputerPlayer(unit.Owner); }
    bool MayChooseSatellites() const { return (unit.AutoFlags & AutoAttackSatellites) || IsComputerPlayer(unit.Owner); }
    bool MayAttackBoth(const Unit& target) const { return MayAttackUnit(unit, target) && MayAttack(unit, target); }

    // Those in range; most that the owner doesn't know or that are too far for its own weapons are left out already.
    ScratchList<Unit*> ListKnownTargets() const {
        if (contacts.knownTargetsTick == CurrentWorldTick()) return ListCurrent(contacts.knownTargets);
        return ListCurrent(contacts.queues[UnitsInRange].events);
    }

    // Its aircraft go for intruders: those that are out, else one from aboard.
    bool DefendHost() {
        if (!HasFreeHand() || (unit.Hosted.empty() && unit.LaunchedHosted.empty())) return false;
        std::vector<Unit*> attacked, aircraft, intruders;
        for (const UnitRefNode& node : unit.LaunchedHosted) {
            if (!node.unit || !IsOperational(*node.unit)) continue;
            const size_t before = attacked.size();
            for (const UnitOrder& order : node.unit->CurrentOrder)
                if (order.kind == otAttack && order.target && !order.opt.queued) attacked.push_back(order.target);
            if (attacked.size() == before && CanReachAndReturnWithExtra(*node.unit, 0) && !IsSentToLand(*node.unit))
                aircraft.push_back(node.unit);
        }
        // Bombers and transports are worth a second aircraft.
        auto isDealtWith = [&](Unit* other) {
            const bool armed = !other->Hosted.empty() || HasSurfaceAttackMissile(*other);
            return std::ranges::count(attacked, other) > (armed ? 1 : 0);
        };
        // On the ground of others every aircraft is a threat.
        const int landlord = GetTerritoryOwner(unit);
        const bool abroad = landlord != unit.Owner && landlord >= 0 && landlord < PlayerCount;
        const bool patrols = (unit.PatrolEnabledBitscale & ~EngagesFreely) || landlord != unit.Owner;
        auto isThreat = [&](const Unit& other) {
            return abroad || IsThreatTo(unit, GetAttackableMask(unit.Owner), other, patrols);
        };
        for (Unit* other : ListKnownTargets())
            if (other->Type->UnitClass == AirborneClass && OwnerKnows(unit, *other) && !isDealtWith(other) &&
                isThreat(*other) && MayAttackBoth(*other))
                intruders.push_back(other);
        Unit* target = ChooseAirTarget(unit, intruders, true);
        return target && SendAgainst(*target, aircraft);
    }

    static bool IsSentToLand(const Unit& aircraft) {
        if (aircraft.CurrentOrder.empty()) return false;
        const UnitOrder& order = aircraft.CurrentOrder.front();
        return order.kind == otGoto && order.target && order.opt.beyondReturnRange;
    }

    // Of those that have something to shoot at it, get there and come back.
    static Unit* ChooseInterceptor(const Unit& target, std::vector<Unit*> aircraft) {
        constexpr RangeQuestion conventional{.loadedOnly = true, .nuclear = false, .chemicalOrBiological = false};
        std::erase_if(aircraft, [&](const Unit* one) {
            return EvaluateWeaponRange(*one, &target, conventional) < 0 ||
                   AreWeaponsBanned(*one, one->Missiles, &target);
        });
        return ChooseBestAttacker(&target, aircraft, true, true);
    }

    bool SendAgainst(Unit& target, const std::vector<Unit*>& aircraft) {
        if (Unit* best = ChooseInterceptor(target, aircraft)) {
            AttackUnasked(*best, target);
            return true;
        }
        Unit* guest = ChooseInterceptor(target, ListLaunchableHosted(unit));
        if (!guest) return false;
        GlobePoint point = target.Position;
        Release release;
        release.point = &point;
        release.target = &target;
        release.autoOrders = true;
        return ReleaseHosted(unit, *guest, release);
    }

    void CountSpareWeapons(bool freely) {
        ReleaseWeapons(unit);
        if (unit.CurrentOrder.MayHold(otAttack))
            for (const UnitOrder& order : unit.CurrentOrder) {
                if (order.kind == otWait) break;
                if (order.kind == otAttack) ReserveWeaponsFor(unit, order, true);
            }
        for (int index = 0; index < std::ssize(unit.Missiles); index++) {
            const MissileLoadEntry& entry = unit.Missiles[size_t(index)];
            if (!IsFreeToFire(unit, entry)) continue;
            const bool isAutomatic = IsAutoLaunchAllowed(unit, entry);
            weapons += isAutomatic;
            interceptors += isAutomatic && CanHitMissiles(*entry.type);
            if (!(isAutomatic || freely) || IsReloading(unit, index)) continue;
            readyReach = std::max(readyReach, entry.type->FarthestRange);
            if (isAutomatic) Raise(interceptReach, *entry.type);
        }
    }

    // ---- Missiles ----

    void FireInterceptor(Unit& missile) {
        if (interceptors > 0 && Fire(missile, MovesByItself(*unit.Type), false)) interceptors--;
    }

    bool CanBeIntercepted(const Unit& missile) const {
        const MissileType& type = *missile.MissileType;
        if (!type.Modifiers || type.Modifiers->kinds[CanBeInterceptedProperty] == NoModifiers)
            return type.CanBeIntercepted > 0;  // most, and there is no need to look at the launcher
        return GetProjectedValue(type, CanBeInterceptedProperty, missile, &unit) > 0;
    }

    // Missiles fly on when all units have had their steps.
    bool MayReach(const ContactSubject& missile) const {
        return MayBeWithinKm(unit.Position.vector, missile.place, GetReachTo(missile, interceptReach));
    }

    void InterceptInRange(std::vector<Unit*>& covered) {
        if (interceptReach.Exceeds(contacts.interceptReach))
            NoteMissilesToStop(unit, contacts);  // it has just been armed
        auto mayReach = [&](const ContactSubject& missile) { return MayReach(missile); };
        for (Unit* missile : ListCurrent(contacts.missilesToStop, mayReach)) {
            if (missile->TargetedCount >= MaxMissilesPerTarget || !CanBeIntercepted(*missile)) continue;
            if (missile->TargetedCount < MinMissilesPerTarget)
                FireInterceptor(*missile);
            else
                covered.push_back(missile);
        }
    }

    void Intercept() {
        std::vector<Unit*> covered;  // by enough interceptors, for now
        if (interceptReach.IsAny()) InterceptInRange(covered);
        if (interceptors == 0) return;

        // Those that are covered wait while others approach that nobody has taken on.
        constexpr int many = 1024;
        ContactSubject* next = MissilesComing::FindLeastTargeted(contacts.missilesComing);
        const int fewest = next ? MissilesComing::CountTargeting(*next) : many;
        for (Unit* missile : covered)
            if (missile->TargetedCount < fewest + MinMissilesPerTarget) FireInterceptor(*missile);
        if (!fired && next && next->expectedCount < 255) next->expectedCount++;
    }

    // ---- Units ----

    void AttackUnits(bool engages, bool freely) {
        if (weapons <= 0 && (fired || !freely)) return;
        for (Unit* target : ListKnownTargets()) {
            if (weapons <= 0 && (fired || !freely)) return;
            // About those who are no enemies somebody may have to be asked.
            if (!MayBeWithinKm(unit.Position.vector, target->Position.vector, readyReach) &&
                IsAtWarWith(unit.Owner, target->Owner))
                continue;
            if (target->Type->UnitClass == SatelliteClass && !MayChooseSatellites()) continue;
            bool submarine = target->Type->UnitClass == SubwaterClass;
            if (OwnerSees(unit, *target) && (engages || submarine) && MayAttackBoth(*target))
                Fire(*target, MovesByItself(*unit.Type), freely);
        }
    }

    void AttackSatellites() {
        auto hitsSatellites = [](const MissileLoadEntry& entry) {
            return CanBeUsedAgainstClass(*entry.type, SatelliteClass);
        };
        if (std::ranges::none_of(unit.Missiles, hitsSatellites)) return;
        for (const UnitOrder& order : unit.CurrentOrder)
            if (order.kind == otAttack) ReserveWeaponsFor(unit, order, false);
        for (Unit* target : ListKnownTargets())
            if (target->Type->UnitClass == SatelliteClass && OwnerSees(unit, *target) && MayAttackBoth(*target))
                Fire(*target, MovesByItself(*unit.Type), true);
    }

    // A human's carrier answers aircraft and missiles, and ships only when it is alone and in their reach.
    bool IsWorthAnswering(const Unit& attacker) const {
        if (!OwnerKnows(unit, attacker) || !MayAttackUnit(unit, attacker)) return false;
        const int unitClass = attacker.Type->UnitClass;
        if (IsComputerPlayer(unit.Owner) || IsFlyingClass(unitClass)) return true;
        const bool leads = unit.Group && unit.Group->leader == &unit;
        return !leads && IsShipClass(unitClass) &&
               GetBestEngagementRange(attacker, attacker.Missiles, &unit) >= DistanceKmToUnit(attacker, &unit);
    }

    // The loaded ones of the guests, each once. Most attackers are none that these are for.
    using Weapons = ScratchList<const MissileType*>;
    static Weapons ListWeaponsOf(const HostedList& guests) {
        Weapons weapons;
        for (const HostedEntry& guest : guests) Fetch(&guest.unit->Missiles);
        for (const HostedEntry& guest : guests)
            for (const MissileLoadEntry& entry : guest.unit->Missiles)
                if (entry.Count > 0 && !std::ranges::count(weapons, entry.type)) weapons.items.push_back(entry.type);
        return weapons;
    }
    static bool MayHit(const Weapons& weapons, const Unit& target) {
        return std::ranges::any_of(
            weapons, [&](const MissileType* weapon) { return CanBeUsedAgainstType(*weapon, target.Type); });
    }

    // Its guests left aside.
    bool IsDefencelessAgainstUnit(const Unit& attacker) const {
        return std::ranges::none_of(attacker.Missiles, [&](const MissileLoadEntry& entry) {
            return entry.Count > 0 && CanBeUsedAgainstType(*entry.type, unit.Type);
        });
    }

    // Whoever fires back is worth much less: what the guests can do to each needn't be known.
    bool OutweighsAll(Unit& defenceless, std::span<Unit* const> targets, const HostedList& guests) const {
        TargetChoice atLeast;
        ConsiderTarget(unit, defenceless, {}, atLeast);
        if (atLeast.score <= 0) return false;
        const float most = GetMostFirepowerWithGuests(unit, guests);
        return std::ranges::none_of(targets, [&](const Unit* target) {
            return CompareFirepower(most, unit, target, true, atLeast.score) >= atLeast.score;
        });
    }

    // The best target of all, if the guests have something for it; else they stay, and it doesn't matter which one it
    // is. Mostly it is one that has shot its weapons off, so the first such one is what the others must beat.
    Unit* ChooseTargetFor(const HostedList& guests, const Weapons& weapons, std::vector<Unit*> attackers) const {
        if (attackers.empty() || !CanReachAndReturnWithExtra(unit, 0)) return nullptr;
        auto mayHit = [&](const Unit* attacker) { return MayHit(weapons, *attacker); };
        const auto others = std::ranges::stable_partition(attackers, mayHit);
        const std::span targets(attackers.begin(), others.begin());
        TargetChoice best;
        const auto defenceless =
            std::ranges::find_if(others, [&](const Unit* one) { return IsDefencelessAgainstUnit(*one); });
        if (defenceless != others.end()) {
            if (OutweighsAll(**defenceless, targets, guests)) return nullptr;
            ConsiderTarget(unit, **defenceless, guests, best);
        }
        for (Unit* target : targets) ConsiderTarget(unit, *target, guests, best);
        for (Unit* other : others) {
            if (!best.unit || !mayHit(best.unit)) return nullptr;
            ConsiderTarget(unit, *other, guests, best);
        }
        return best.unit && mayHit(best.unit) ? best.unit : nullptr;
    }

    std::vector<Unit*> ListAttackersInRange() const {
        std::vector<Unit*> attackers;
        if (!MayHoldEvents(contacts, UnitsInRange)) return attackers;
        // Both lists may be long: nearly all contacts are told from the attackers by a bit of their number.
        std::bitset<1024> bits;
        auto bitOf = [&](ContactSubjectRef subject) { return subject.GetIndex() % bits.size(); };
        std::vector<ContactSubjectRef> sought;
        FetchListed(unit.LastAttacked);
        for (const UnitRefNode& node : unit.LastAttacked)
            if (node.unit) Fetch(node.unit->ContactSubject);
        for (const UnitRefNode& node : unit.LastAttacked) {
            if (!node.unit || !node.unit->ContactSchedule || !IsOperational(*node.unit)) continue;
            sought.emplace_back(node.unit->ContactSubject);
            bits.set(bitOf(sought.back()));
        }
        std::vector<char> isInRange(sought.size());
        for (const ContactEvent& event : contacts.queues[UnitsInRange].events) {
            if (!bits[bitOf(event.subject)]) continue;
            const auto found = std::ranges::find(sought, event.subject);
            if (found != sought.end() && IsCurrent(event)) isInRange[size_t(found - sought.begin())] = true;
        }
        for (size_t i = 0; i < sought.size(); i++)
            if (isInRange[i]) attackers.push_back(sought[i]->unit);
        return attackers;
    }

    void AnswerAttackers() {
        if (unit.LastAttacked.empty() || unit.Hosted.empty() || !HasFreeHand()) return;
        HostedList guests;
        for (Unit* guest : ListLaunchableHosted(unit)) guests.push_back({guest});
        if (guests.empty()) return;
        const Weapons weapons = ListWeaponsOf(guests);
        auto mayHit = [&](const UnitRefNode& node) { return node.unit && MayHit(weapons, *node.unit); };
        if (std::ranges::none_of(unit.LastAttacked, mayHit)) return;
        std::vector<Unit*> attackers = ListAttackersInRange();
        std::erase_if(attackers, [&](const Unit* attacker) { return !IsWorthAnswering(*attacker); });
        Unit* target = ChooseTargetFor(guests, weapons, attackers);
        if (!target) return;
        UnitOrder order = InitUnitOrder(otAttack, target->Position, target);
        order.automatic = true;
        fired |= LaunchBestHostedAt(unit, order, guests, true);
    }

    // A ship that fires at the group gets a visit from whoever is nearest and not already near it.
    void RespondAsGroup() {
        constexpr int64_t recently = 5;
        int64_t now = GetCurrentWorld()->tick;
        for (const UnitRefNode& node : UnitRefList(unit.LastAttacked)) {
            if (!node.unit || now - node.value > recently) continue;
            int unitClass = node.unit->Type->UnitClass;
            bool hasAirways = node.unit->Type->HostingSlotCount > (node.unit->Type->CarrySlot >= 0 ? 1 : 0);
            if (IsShipClass(unitClass) && !hasAirways) SendMemberTo(*node.unit);
        }
    }

    void SendMemberTo(Unit& attacker) {
        constexpr float dealtWithKm = 50, farthestKm = 500;
        Unit* nearest = nullptr;
        float best = farthestKm;
        for (const UnitGroupMember& member : unit.Group->members) {
            const OrderList& orders = member.unit->CurrentOrder;
            if (!orders.empty() && (orders.front().kind == otGoto || orders.front().kind == otAttack)) {
                if (DistanceKmToLocation(attacker, orders.front().point) <= dealtWithKm) return;
                continue;
            }
            float distance = DistanceKmToUnit(*member.unit, &attacker);
            if (distance >= best || GetBestEngagementRange(*member.unit, member.unit->Missiles, &attacker) <= 0)
                continue;
            best = distance;
            nearest = member.unit;
        }
        if (nearest) GiveOrder(*nearest, InitMoveOrder(attacker.Position), false);
    }

    void LookForTarget() {
        constexpr int shortest = 128, spread = 127;
        if (HasOrderOfKind(unit, otAttack)) return;
        ChooseNearbyTarget(unit, nullptr);
        unit.PatrolCountdown = uint8_t(shortest + (RandomShort() & spread));
    }

    bool Fire(Unit& target, bool useEngagementRange, bool anyWeapon) {
        if (!FireAt(unit, target, useEngagementRange, anyWeapon)) return false;
        weapons--;
        return fired = true;
    }

    Unit& unit;
    ContactSchedule& contacts;
    int weapons = 0, interceptors = 0;  // that no order needs and that have not fired yet
    // Of the free weapons that aren't reloading: mostly few are left, and nearly all targets are out of their reach.
    float readyReach = -1;
    InterceptReach interceptReach;
    bool fired = false;
};

}  // namespace

// False when its step may make something else of the unit, or put it elsewhere.
static bool StaysAsItIs(const Unit& unit) {
    const UnitType& type = *unit.Type;
    const bool mayChange = type.LowState || type.HighState || GetDisassembleTime(type, unit.Owner) > 0;
    return !mayChange || std::ranges::none_of(std::array{otStateUp, otStateDown, otDisassemble},
                                              [&](OrderKind kind) { return HasOrderOfKind(unit, kind); });
}

void CountAsTarget(Unit& target) {
    if (target.TargetedCount == std::numeric_limits<uint8_t>::max()) return;
    target.TargetedCount++;
    if (target.MissileType && target.ContactSubject) target.ContactSubject->targetedCount = target.TargetedCount;
}

static uint16_t DefenderBit(int player) { return uint16_t(1 << (player < 0 ? MaxPlayers : player)); }

void NoteDefenders(const Unit& missile) {
    if (!missile.ContactSubject) return;
    ContactSubject& subject = *missile.ContactSubject;
    subject.place = missile.Position.vector;
    subject.unitClass = uint32_t(GetEffectiveClass(missile)) & 15;
    subject.targetedCount = missile.TargetedCount;
    subject.expectedCount = 0;
    subject.hasEnded = !IsOperational(missile);
    subject.defenders = 0;
    auto note = [&](int player) {
        if (IsAimedAtFriendsOf(player, missile)) subject.defenders |= DefenderBit(player);
    };
    note(-1);
    for (int player : missile.KnownTo)
        if (missile.Visibility[player].vis) note(player);
}

static bool StaysCurrent(const ContactEvent& event) { return IsCurrent(event) && !event.subject->isLookedAtAnew; }

// The contacts are within the reach of a unit's guests. Its own weapons reach fewer, wherever it goes in a tick.
constexpr float WayKm = 50;

static bool IsForGuests(int unitClass) { return unitClass == AirborneClass || unitClass == SatelliteClass; }

// Of its own weapons, whatever the other one does.
static float GetReachTo(const Unit& unit, const Unit& other) {
    const auto& reach = unit.Type->ClassReach;
    if (other.MissileType) return std::max({reach[MissileClass], reach[HighMissileClass], reach[SubwaterMissileClass]});
    return std::max({0.0f, reach[size_t(other.Type->UnitClass)],
                     reach[size_t(ResolveStateForSituation(*other.Type, AttackShift)->UnitClass)]});
}

// Air bases and carriers have thousands in range, nearly all for their guests: what the event tells of those spares a
// look at them. Who gets another type, owner or place gets a new event too.
namespace {
struct Distant {
    static constexpr int32_t Owners = 16;

    static int32_t Note(int64_t until, int owner) {
        const bool fits = owner >= 0 && owner < Owners && until < std::numeric_limits<int32_t>::max() / Owners;
        return fits ? int32_t(until) * Owners + owner : 0;
    }
    explicit Distant(const ContactEvent& event) : until(event.parameter / Owners), owner(event.parameter % Owners) {}

    int32_t until;  // the tick in which the unit's own weapons may reach it, at the earliest
    int32_t owner;
};
}  // namespace

// The gap is what the other one is out of reach by.
static int32_t NoteGap(const Unit& unit, const Unit& other, double gap) {
    if (gap <= 0) return 0;
    constexpr double longest = 1 << 20;
    double kmPerTick = double(GetSpeed(unit) + GetSpeed(other)) * TickTime;
    if (other.MissileType) kmPerTick *= 2;  // on its curve it is nearer in time
    return Distant::Note(CurrentWorldTick() + int64_t(std::min(gap / std::max(kmPerTick, 1e-6), longest)), other.Owner);
}

int32_t NoteDistance(const Unit& unit, const Unit& other, double km) {
    if (IsForGuests(other.Type->UnitClass)) return 0;
    return NoteGap(unit, other, km - double(GetReachTo(unit, other) + 2 * WayKm));
}

namespace {

// Events about missiles that are gone stay in the queues for long: each is asked once.
bool IsStale(ContactEvent& event) {
    constexpr int32_t stale = std::numeric_limits<int32_t>::max();  // as distant as can be
    if (event.parameter != stale && !IsCurrent(event)) event.parameter = stale;
    return event.parameter == stale;
}

void NoteMissilesToStop(Unit& unit, ContactSchedule& contacts) {
    if (unit.HasMissilesInRange) contacts.missilesToStop.clear();
    const bool holds = MayHoldEvents(contacts, MissilesInRange);
    std::vector<ContactEvent>& inRange = contacts.queues[MissilesInRange].events;
    auto isThere = [](ContactEvent& event) { return !IsStale(event) && !event.subject->isLookedAtAnew; };
    if (const bool has = holds && std::ranges::any_of(inRange, isThere); unit.HasMissilesInRange != has)
        unit.HasMissilesInRange = has;
    if (!holds) return;
    InterceptReach reach;
    for (const MissileLoadEntry& entry : unit.Missiles)
        if (entry.Count > 0 && IsLoadedMissileUsable(entry, unit.Owner)) Raise(reach, *entry.type);
    // What the events tell of distances was noted for the weapons that could be used then.
    const bool reachesFarther = reach.Exceeds(std::exchange(contacts.interceptReach, reach));
    if (reach.others < 0) return;
    const bool stays = StaysAsItIs(unit);
    const uint16_t defender = DefenderBit(unit.Owner);
    const int64_t now = CurrentWorldTick();
    for (ContactEvent& event : inRange) {
        if ((Distant(event).until > now && !reachesFarther) || !isThere(event)) continue;
        const ContactSubject& missile = *event.subject;
        float km = GetReachTo(missile, reach);
        if (stays) km = std::min(km, unit.Type->ClassReach[size_t(missile.unitClass)]);
        if (MayBeWithinKm(unit.Position.vector, missile.place, km + WayKm)) {
            if (missile.defenders & defender) contacts.missilesToStop.push_back(event);
            continue;
        }
        // Until it may have come nearer it needn't be asked again.
        const Unit& other = *missile.unit;
        const float farthest = std::min(reach.torpedoes, GetReachTo(unit, other));
        event.parameter = NoteGap(unit, other, DistanceKmToUnit(unit, &other) - (farthest + WayKm));
    }
}

}  // namespace

// An enemy that the unit won't fire at in this tick. Against aircraft its guests may go; and about those who are no
// enemies somebody may have to be asked.
static bool StaysOutOfReach(const Unit& unit, const Unit& target) {
    if (IsForGuests(target.Type->UnitClass) || !IsAtWarWith(unit.Owner, target.Owner)) return false;
    return !MayBeWithinKm(unit.Position.vector, target.Position.vector, GetReachTo(unit, target) + 2 * WayKm) &&
           StaysAsItIs(target);
}

static void NoteKnownTargets(const Unit& unit, ContactSchedule& contacts) {
    contacts.knownTargets.clear();
    contacts.knownTargetsTick = CurrentWorldTick();
    if (!MayHoldEvents(contacts, UnitsInRange)) return;
    const bool stays = StaysAsItIs(unit);
    const PlayerSet enemies = GetEnemyMask(unit.Owner);
    const int64_t now = CurrentWorldTick();
    auto isDistantEnemy = [&](const ContactEvent& event) {
        const Distant distant(event);
        return distant.until > now && enemies.Has(distant.owner);
    };
    const std::vector<ContactEvent>& events = contacts.queues[UnitsInRange].events;
    constexpr size_t lead = 8;
    for (size_t i = 0; i < events.size(); i++) {
        if (i + lead < events.size() && !isDistantEnemy(events[i + lead]) && IsCurrent(events[i + lead]))
            FetchMemory<2 * LineOfCache>(events[i + lead].subject->unit);
        if ((stays && isDistantEnemy(events[i])) || !StaysCurrent(events[i])) continue;
        const Unit& target = *events[i].subject->unit;
        if (stays && StaysOutOfReach(unit, target)) continue;
        if (OwnerKnows(unit, target) || OwnerSees(unit, target)) contacts.knownTargets.push_back(events[i]);
    }
}

// What players know, and whom missiles are aimed at, stays the same until all units have had their steps.
void PrepareEngagement(Unit& unit) {
    if (!unit.ContactSchedule || !IsOperational(unit)) return;
    ContactSchedule& contacts = *unit.ContactSchedule;
    NoteMissilesToStop(unit, contacts);
    if (contacts.hasMissilesComing) contacts.missilesComing.clear();
    contacts.hasMissilesComing = false;
    // Most have nobody to fire at: their routes needn't be looked at.
    if (!MayHoldEvents(contacts, UnitsInRange) && !MayHoldEvents(contacts, MissilesOutOfRange)) return;
    const bool mayEvaluate = unit.EngageCountdown == 0 || (IsUnderway(unit) && unit.AttackReadiness > 0);
    if ((mayEvaluate || unit.HasMissilesInRange) && MayHoldEvents(contacts, MissilesOutOfRange)) {
        MissilesComing::List(contacts.queues[MissilesOutOfRange], contacts.missilesComing);
        contacts.hasMissilesComing = !contacts.missilesComing.empty();
    }
    if (mayEvaluate) NoteKnownTargets(unit, contacts);
}

bool EngageAutomatically(Unit& unit) { return unit.ContactSchedule && Engagement(unit).Run(); }
