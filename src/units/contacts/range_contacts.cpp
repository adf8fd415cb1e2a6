/*
 * Works out how another unit stands to a given one (in range, covering it, in its way) and the
 * soonest time at which that could change if both moved at full speed straight towards or away
 * from each other. The result becomes a timed event in a queue of the given unit: the slot tells
 * the state, the time tells when to look again. A step first re-examines events that are due, then
 * new units, then what a search finds. Blockers and coverage masks are read back from the queues
 * and compared with what was last told.
 */
#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "net/messages/unit_states.h"
#include "rules/missiles/targeting.h"
#include "state/relations.h"
#include "state/world_state.h"
#include "units/combat/firing.h"
#include "units/combat/weapon_ranges.h"
#include "units/contacts/pass.h"
#include "units/contacts/schedule.h"
#include "units/orders/new_orders.h"
#include "units/owners.h"
#include "units/sieges/siege.h"
#include "units/tick/step_tools.h"
#include "units/traversal.h"

// Who can shoot at whom, and who stands in whose way.

namespace {

// GameTimeToContactTicks caps this at ContactQueue::Never, so the event stays in its slot as a
// record of the state and asks for no further look.
constexpr double NeverTime = std::numeric_limits<double>::infinity();

// The holder needs a schedule, because its queue takes the event. If the other unit has none,
// FileContactEvent drops the event.
void File(Unit& about, Unit& holder, int slot, double time, int32_t parameter = 0) {
    FileContactEvent(&about, *holder.ContactSchedule, slot, parameter, GameTimeToContactTicks(time));
}

// ---- Weapons of the unit and of its guests ----

// Fired at others, or before those whom it strikes were partners of its owner.
bool FliesAtPartners(const Unit& missile) {
    return missile.IsPardoned && !missile.CurrentOrder.empty() &&
           IsAlliedWith(missile.Owner, GetStruckPlayer(missile.CurrentOrder.front()));
}

// The time is the gap to the edge of the range divided by the sum of both speeds, so it is the
// earliest possible crossing. With a range of 500, a distance of 700 and speeds of 20 and 80, it
// is (700 - 500) / 100 = 2. At a distance of 300 it is 2 as well, but filed in the slot for
// targets in range.
void ExamineEngagementRange(Unit& unit, Unit& other) {
    if (&other == &unit || (IsAlliedWith(unit.Owner, other.Owner) && !FliesAtPartners(other))) return;
    bool missile = other.MissileType != nullptr;
    double distance = DistanceKmToUnit(unit, &other);
    double unitSpeed = GetSpeed(unit), speed = unitSpeed + GetSpeed(other);
    double range = GetDisplayedAttackRange(unit, &other);
    if (range <= 0) return;
    // A target in range is filed even if neither unit moves, since its event is what records that
    // it is in range. One out of range that cannot come closer needs no event.
    if (range >= distance) {
        double time = speed > 0 ? (range - distance) / speed : NeverTime;
        if (FliesCurve(other)) time *= CurveHaste;
        return File(other, unit, missile ? MissilesInRange : UnitsInRange, time, NoteDistance(unit, other, distance));
    }
    if (speed <= 0) return;
    double time = (distance - range) / speed;
    if (FliesCurve(other)) {
        std::optional<double> approach = GetApproachTime(other, unit, range, unitSpeed, time * CurveHaste);
        // Without an approach time a target on a curve is not filed at all.
        if (!approach) return;
        time = *approach;
    }
    // Fuel matters for targets still out of range. Those in range have been filed above without
    // this test.
    if (!IsBeyondFuel(unit, other, time)) File(other, unit, missile ? MissilesOutOfRange : UnitsOutOfRange, time);
}

// Those that belong to another unit look out for units only while they are free and armed.
bool LooksOut(const Unit& unit) {
    if (!unit.Type->Slave) return true;
    // A unit that is already attacking is not free, whatever it carries.
    if (!unit.CurrentOrder.empty() && unit.CurrentOrder.front().kind == otAttack) return false;
    // An empty load gives false, and so does one whose types are all used up or unavailable to the
    // owner.
    return std::ranges::any_of(unit.Missiles, [&](const MissileLoadEntry& entry) {
        return entry.Count > 0 && entry.type && IsMissileTypeAvailable(*entry.type, unit.Owner);
    });
}

// ---- Weapons that a unit is warned of ----

struct CheckedReach {
    uint32_t inRange = 0;     // the checked missile types
    // The start values stand for "none": 1 << 30 gives way to the first real range in std::min,
    // and a farthest of 0 tells ExamineCoverage that there is no weapon still to come into range.
    float nearest = 1 << 30;  // of those that reach the unit
    float farthest = 0;       // of those that don't
};

// Sorts the shooter's checked weapons into those that reach the unit and those that fall short. At
// a distance of 400, ranges of 300 and 600 set the bit of the second, with nearest 600 and
// farthest 300: the two edges where the mask can change next.
CheckedReach MeasureCheckedWeapons(const Unit& unit, const Unit& shooter, const ContactSnapshot& snapshot,
                                   double distance) {
    CheckedReach reach;
    for (const MissileType* type : shooter.Type->CheckedWeapons) {
        // The index must be tested before the shift, which is undefined for a negative count.
        if (type->CheckedIndex < 0 || !(snapshot.checkedWeapons >> type->CheckedIndex & 1)) continue;
        if (!IsMissileTypeAvailable(*type, shooter.Owner)) continue;
        for (const MissileLoadEntry& entry : shooter.Missiles) {
            // A switchable weapon that is turned off does not count, except for computer players.
            if (entry.type != type || (type->Switchable && !entry.Enabled && !IsComputerPlayer(shooter.Owner)))
                continue;
            float range = GetEngagementRange(*type, &shooter, &unit, false, false);
            if (range <= 0) continue;
            if (range >= distance) {
                reach.inRange |= 1u << type->CheckedIndex;
                reach.nearest = std::min(reach.nearest, range);
            } else {
                reach.farthest = std::max(reach.farthest, range);
            }
        }
    }
    return reach;
}

// ---- Occupation ----

void ExamineOccupation(Unit& unit, Unit& other) {
    if (&other == &unit || !Besieges(other) || IsPeaceTimerActive()) return;
    // Among units of one owner, one that is no city, cannot occupy and does not besiege has
    // nothing to be hindered in.
    if (!unit.City && other.Owner == unit.Owner && unit.Type->TimeToOccupyMult <= 0 && !Besieges(unit)) return;
    // Units without an owner are left out before the owners are used to look up relations.
    if (unit.Owner < 0 || other.Owner < 0) return;
    if (!IsAlliedWith(unit.Owner, other.Owner) && FindTaking(other.Owner, unit.Owner) != Taking::Free) return;
    double distance = DistanceKmToUnit(unit, &other);
    // A negative radius of the unit counts as 0, so that it cannot shrink the other's radius.
    double radius = std::max(0.0f, unit.Type->OccupationRadius) + other.Type->OccupationRadius;
    double speed = GetSpeed(unit) + GetSpeed(other);
    // Exactly on the edge is outside here, whereas a weapon still reaches at exactly its range.
    bool inside = distance < radius;
    if (speed <= 0) {
        if (inside) File(other, unit, Blockers, NeverTime);
        return;
    }
    // With radii of 50 and 150, a distance of 260 and a joint speed of 120, the edge at 200 is
    // reached after 60 / 120 = 0.5, which is 200 ticks.
    double time = std::fabs(distance - radius) / speed;
    if (inside || !IsBeyondFuel(unit, other, time)) File(other, unit, inside ? Blockers : FarBlockers, time);
}

}  // namespace

// Whether FollowBlockers would find that somebody has come or gone.
static bool HasOtherBlockers(const Unit& unit) {
    // Compares both ways, so that arrivals and departures are both found. It has to skip the same
    // events as FollowBlockers: stale ones and those about units out of operation count as known
    // here, because they would add nobody there.
    const std::vector<ContactEvent>& near = unit.ContactSchedule->queues[Blockers].events;
    auto isNear = [&](const UnitRefNode& known) {
        return known.unit && IsOperational(*known.unit) && std::ranges::any_of(near, [&](const ContactEvent& event) {
                   return event.subject->unit == known.unit && IsCurrent(event);
               });
    };
    auto isKnown = [&](const ContactEvent& event) {
        const Unit* blocker = event.subject->unit;
        return !IsCurrent(event) || !IsOperational(*blocker) ||
               std::ranges::find(unit.PotentialBlockers, blocker, &UnitRefNode::unit) != unit.PotentialBlockers.end();
    };
    return !std::ranges::all_of(unit.PotentialBlockers, isNear) || !std::ranges::all_of(near, isKnown);
}

// Brings PotentialBlockers in line with the current events in the Blockers slot and tells of each
// difference. The unit must have a schedule.
void FollowBlockers(Unit& unit) {
    ContactQueue& near = unit.ContactSchedule->queues[Blockers];
    if (unit.PotentialBlockers.empty() && near.events.empty()) return;
    UnitWalk before, now;
    for (const UnitRefNode& node : unit.PotentialBlockers)
        if (node.unit && IsOperational(*node.unit)) before.Mark(*node.unit);
    for (const ContactEvent& event : near.events) {
        if (!IsCurrent(event) || !IsOperational(*event.subject->unit)) continue;
        Unit& blocker = *event.subject->unit;
        // Visit has to come first: it also marks blockers that were known before, and those left
        // unmarked are erased below. It also stops a second event about the same blocker from
        // adding it twice.
        if (!now.Visit(blocker) || before.IsMarked(blocker)) continue;
        unit.PotentialBlockers.insert(unit.PotentialBlockers.begin(), {&blocker});
        Tell(BlockerChange{&unit, &blocker, true});
    }
    erase_if(unit.PotentialBlockers, [&](const UnitRefNode& node) {
        // An entry whose unit is gone is dropped without a message, as there is nobody to name in
        // it.
        if (!node.unit) return true;
        if (now.IsMarked(*node.unit)) return false;
        Tell(BlockerChange{&unit, node.unit, false});
        return true;
    });
}

void UpdateEngagementRangeContacts(Unit& unit, const ContactField& field) {
    if (!unit.ContactSchedule || !IsOperational(unit)) return;
    ContactSchedule& schedule = *unit.ContactSchedule;
    auto examine = [&](Unit& other) { ExamineEngagementRange(unit, other); };
    auto examineKind = [&](bool& ready, ContactKind kind) {
        const bool missiles = kind == MissileTargets;
        // On the first pass after a reset there are no events to follow up, so it goes straight to
        // the search. Later passes take the due events and the newcomers first.
        if (std::exchange(ready, true)) {
            ExamineDue(schedule, kind, examine);
            if (field.HasNewTargetsNear(unit, missiles))
                for (Unit* other : field.FindTargets(unit, schedule.strike, missiles, ContactField::New))
                    examine(*other);
        }
        if (!field.BeginSearch(unit, kind)) return;
        // The reach is stored for later passes too, which look for newcomers with the value of the
        // last search.
        schedule.strike = field.GetStrikeReach(unit);
        for (Unit* other : field.FindTargets(unit, schedule.strike, missiles, ContactField::Unknown)) examine(*other);
    };
    // Once ready, a unit goes on following its targets even if LooksOut has become false.
    // ResetProximity ends that.
    if (schedule.ProximityReady || LooksOut(unit)) examineKind(schedule.ProximityReady, UnitTargets);
    if (unit.Type->HasAntiMissileWeapon) examineKind(schedule.MissilesReady, MissileTargets);
}

void ExamineCoverage(Unit& unit, Unit& shooter, ContactSnapshot& snapshot) {
    const UnitType& type = *unit.Type;
    if (!snapshot.checkedWeapons || shooter.Type->CheckedWeapons.empty()) return;
    bool own = shooter.Owner == unit.Owner, allied = own || IsAlliedWith(shooter.Owner, unit.Owner);
    // Coverage by one's own side counts if the type gains from it: HasInRangeImprovement decides
    // for units of the same owner, InfluencesAllies for those of other allies.
    if (allied && !(own ? type.HasInRangeImprovement : type.InfluencesAllies)) return;

    double distance = DistanceKmToUnit(unit, &shooter);
    CheckedReach reach = MeasureCheckedWeapons(unit, shooter, snapshot, distance);
    (allied ? snapshot.allyCoverage : snapshot.enemyCoverage) |= reach.inRange;
    int slot = !reach.inRange ? NotCovered : allied ? CoveredByAllies : CoveredByEnemies;
    double speed = snapshot.speed + GetSpeed(shooter);
    // A unit keeps its distance to itself, so its own coverage is filed without an end, like that
    // between two units that stand still.
    if (speed <= 0 || &shooter == &unit) {
        if (reach.inRange) File(shooter, unit, slot, NeverTime, int32_t(reach.inRange));
        return;
    }
    if (!reach.inRange && reach.farthest <= 0) return;
    double enters = (distance - reach.farthest) / speed, leaves = (reach.nearest - distance) / speed;
    // Takes whichever edge can be crossed first. At a distance of 400, a speed of 100 and ranges
    // of 300 and 600, enters is 1 and leaves is 2, so the next look is after 1. If no weapon falls
    // short, enters would measure the way to range 0 and is ignored.
    double time = !reach.inRange || (reach.farthest > 0 && enters < leaves) ? enters : leaves;
    if (FliesCurve(shooter)) time *= CurveHaste;
    if (!IsBeyondFuel(unit, shooter, time)) File(shooter, unit, slot, time, int32_t(reach.inRange));
}

void CoverageStep(Unit& unit, ContactSnapshot& snapshot, ContactField& field) {
    if (!snapshot.checkedWeapons) return;
    ContactSchedule& schedule = *unit.ContactSchedule;
    auto examine = [&](Unit& shooter) { ExamineCoverage(unit, shooter, snapshot); };
    ExamineDue(schedule, CoverageContacts, examine);
    if (field.HasNewUnitsNear(unit))
        for (Unit* other : field.FindShooters(unit, ContactField::New)) examine(*other);
    if (field.BeginSearch(unit, CoverageContacts))
        for (Unit* other : field.FindShooters(unit, ContactField::Unknown)) examine(*other);
    // Shooters that were not examined in this pass are known from their events, whose parameters
    // are the masks filed earlier.
    const int32_t byEnemies = CollectParameters(schedule.queues[CoveredByEnemies]);
    const int32_t byAllies = CollectParameters(schedule.queues[CoveredByAllies]);
    // True if this pass found coverage for which the queues hold no current event.
    snapshot.tellsMore |= (snapshot.enemyCoverage & ~byEnemies) || (snapshot.allyCoverage & ~byAllies);
    snapshot.enemyCoverage |= byEnemies;
    snapshot.allyCoverage |= byAllies;
}

void SendCoverageChanges(Unit& unit, const ContactSnapshot& snapshot) {
    // Holds the bits that were gained or lost: from 0101 to 0110 gives 0011.
    uint32_t changed =
        (unit.InRangeBitscale ^ snapshot.enemyCoverage) | (unit.InRangeBitscaleAllies ^ snapshot.allyCoverage);
    if (!changed) return;
    unit.InRangeBitscale = snapshot.enemyCoverage;
    unit.InRangeBitscaleAllies = snapshot.allyCoverage;
    Tell(InRangeChange{&unit, unit.InRangeBitscale, unit.InRangeBitscaleAllies});
    if (changed & snapshot.checkedWeapons) unit.ContactSchedule->RescanRequested = true;
}

// Runs the coverage step for a city and sends the result straight away. The schedule is tested
// first because CoverageStep relies on it.
void UpdateCityCoverage(Unit& cityUnit, ContactField& field) {
    if (!cityUnit.ContactSchedule || cityUnit.Type->CheckTargeting.empty()) return;
    ContactSnapshot snapshot(cityUnit);
    if (!snapshot.checkedWeapons) return;
    CoverageStep(cityUnit, snapshot, field);
    SendCoverageChanges(cityUnit, snapshot);
}

// Tells whether FollowBlockers has something to do, but leaves PotentialBlockers as it is.
bool LookForBlockers(Unit& unit, const ContactField& field) {
    if (!unit.ContactSchedule) return false;
    ContactSchedule& schedule = *unit.ContactSchedule;
    bool examined = false;
    auto examine = [&](Unit& other) {
        examined = true;
        ExamineOccupation(unit, other);
    };
    if (std::exchange(schedule.OccupationReady, true)) {
        ExamineDue(schedule, OccupationContacts, examine);
        if (field.HasNewUnits())
            for (Unit* other : field.FindBlockers(unit, ContactField::New)) examine(*other);
    }
    if (field.BeginSearch(unit, OccupationContacts))
        for (Unit* other : field.FindBlockers(unit, ContactField::Unknown)) examine(*other);
    // Comparing the numbers is a cheap first test that also notices events gone stale without an
    // examination. The full comparison of both lists runs only if it or an examination gives
    // cause.
    const auto near =
        MayHoldEvents(schedule, Blockers) ? std::ranges::count_if(schedule.queues[Blockers].events, IsCurrent) : 0;
    return (examined || near != std::ssize(unit.PotentialBlockers)) && HasOtherBlockers(unit);
}
