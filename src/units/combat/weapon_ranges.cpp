/*
 * Works out how far a unit strikes with its missiles and sees with its radars, alone or through
 * the units it carries, has launched or leads. EvaluateWeaponRange answers a RangeQuestion: the
 * unit's own load comes first, then its other configs, then guests and group members, which are
 * put through the same function with a narrower question. The other functions take the largest
 * value over a load, a config or a list of radars and, for units that fly out, add the radius
 * covered before firing. Searches start at -1 or 0, and that start value is also the answer when
 * nothing is found.
 */
#include "units/combat/weapon_ranges.h"

#include <algorithm>

#include "rules/missiles/targeting.h"
#include "rules/missiles/values.h"
#include "rules/technologies/research.h"
#include "rules/units/availability.h"
#include "rules/units/hosting.h"
#include "rules/units/reach.h"
#include "rules/visit_stamps.h"
#include "state/units/unit.h"
#include "state/units/unit_group.h"
#include "units/combat/weapon_choice.h"
#include "units/hosting/supply.h"
#include "units/movement/reach.h"
#include "units/unit_queries.h"

namespace {

// The weapon that reaches farthest; the first one among equals. Banned ones count where there is nothing else: they may
// be allowed again.
class LoadedMissileRangeSearch {
  public:
    LoadedMissileRangeSearch(const Unit& launcher, const Unit* target, const RangeQuestion& question)
        : m_launcher(launcher), m_target(target), m_question(question) {}

    // Results carry over from call to call, so one search can go through a load and then through
    // configs. The second pass admits banned types, and runs when the first left some out and
    // nothing has been found so far.
    void Search(const MissileList& weapons) {
        const bool anyBanned = Search(weapons, true);
        if (anyBanned && best < 0) Search(weapons, false);
    }

    float best = -1;
    bool precise = false;

  private:
    // Whether some were left out.
    bool Search(const MissileList& weapons, bool onlyAllowed) {
        bool anyBanned = false;
        for (const MissileLoadEntry& entry : weapons) {
            const MissileType& type = *entry.type;
            if (onlyAllowed && !IsMissileTypeAllowed(type)) {
                anyBanned = true;
                continue;
            }
            // These conditions hold in both passes; the second lifts nothing but the ban.
            if ((m_question.loadedOnly && entry.Count <= 0) || !IsKindAllowed(type) ||
                !IsLoadedMissileUsable(entry, m_launcher.Owner))
                continue;
            float range = GetEngagementRange(type, &m_launcher, m_target, false, true);
            // As the search starts from -1, a range of 0 still counts as a weapon, which matters
            // to callers that test for >= 0. Equal ranges leave the earlier weapon in place,
            // together with its need for precise targeting.
            if (range <= best || IsTooClose(type)) continue;
            best = range;
            precise = type.RequiresPreciseTargeting;
        }
        return anyBanned;
    }
    bool IsKindAllowed(const MissileType& type) const {
        return (m_question.nuclear || !HasNuclearExplosion(type)) &&
               (m_question.chemicalOrBiological || !HasChemicalOrBiologicalExplosion(type));
    }
    bool IsTooClose(const MissileType& type) const {
        // A distance of 0 or less, like the default -1, switches the check off. The limit itself
        // is too close: with a minimum range of 20, a target at 20 is refused and one at 21 is
        // not.
        return m_question.distance > 0 &&
               m_question.distance <= GetValueAgainstTarget(type, MinRangeProperty, m_launcher, m_target, false);
    }

    // Held by reference, so the launcher and the question must outlive the search.
    const Unit& m_launcher;
    const Unit* m_target;
    const RangeQuestion& m_question;
};

// Starts from the defaults, so withHosted and withGroup are off: a guest or member isn't asked for
// guests or a group of its own, and the recursion ends after one level. The distance isn't passed
// on either, so no weapon of a guest counts as too close.
RangeQuestion AskGuest(const RangeQuestion& question) {
    RangeQuestion guest;
    guest.withLaunched = true;
    guest.nuclear = question.nuclear;
    guest.chemicalOrBiological = question.chemicalOrBiological;
    guest.tryOtherConfigs = question.tryOtherConfigs;
    guest.fullReachForGuests = question.fullReachForGuests;
    return guest;
}

bool HasLoadedWeapon(const Unit& unit) {
    return std::ranges::any_of(unit.Missiles, [](const MissileLoadEntry& entry) { return entry.Count > 0; });
}

// Calls the function with the first guest of each type that can fight; cargo stays aboard.
template <class Visit>
void ForEachGuestType(const Unit& unit, bool withCargo, Visit&& visit) {
    HeldVisitStamps seen;
    for (const HostedEntry& hosted : unit.Hosted) {
        // The type is marked before it is judged. That loses nothing, since the checks below
        // depend on the type and the owner alone and would turn out the same for the next guest of
        // that type.
        if (!hosted.unit || !seen->TestAndMarkUnitType(hosted.unit->Type)) continue;
        const UnitType& type = *hosted.unit->Type;
        if (IsAvailableToPlayer(type, unit.Owner) && (withCargo || !CanCarryType(*unit.Type, type)))
            visit(*hosted.unit);
    }
}

}  // namespace

// Returns -1 when nothing fits. A range of 0 can come from the unit's own weapons, while guests
// and members must have more than 0 to count.
float EvaluateWeaponRange(const Unit& unit, const Unit* target, const RangeQuestion& question, bool* precise) {
    LoadedMissileRangeSearch own(unit, target, question);
    own.Search(unit.Missiles);
    if (question.tryOtherConfigs && !question.loadedOnly)
        for (const WeaponConfig& config : unit.Type->WeaponConfigs) {
            // The first config with a positive range ends the search, and none is tried when the
            // current load already has one. The result is therefore not the farthest of all
            // configs.
            if (own.best > 0) break;
            if (&config != unit.ConfigUsed) own.Search(GetMissilesForUnit(config, unit));
        }

    float best = own.best;
    bool bestIsPrecise = own.precise;
    // The range and its need for precise targeting change together, so that `precise` describes
    // the weapon whose range is returned.
    auto raise = [&](float range, bool needsPrecise) {
        if (range <= best) return;
        best = range;
        bestIsPrecise = needsPrecise;
    };
    if (question.withHosted && !unit.Hosted.empty()) {
        const RangeQuestion ofGuest = AskGuest(question);
        auto askGuest = [&](const Unit& guest) {
            bool needsPrecise = false;
            float range = EvaluateWeaponRange(guest, target, ofGuest, &needsPrecise);
            if (range <= 0) return false;
            // A guest flies before it fires: a missile range of 100 and a combat radius of 700
            // give 800, which then beats an own range of 300.
            raise(range + (question.fullReachForGuests ? GetUsableFlightRange(guest) : GetCombatRadius(guest)),
                  needsPrecise);
            return true;
        };
        // A type is marked once its answer is final: it may not fight, a guest of it has reach, or
        // a guest without reach is loaded. A guest with nothing left leaves the type open for the
        // next one.
        HeldVisitStamps settled;
        for (const HostedEntry& hosted : unit.Hosted) {
            if (!hosted.unit || settled->IsUnitTypeMarked(hosted.unit->Type)) continue;
            const UnitType& type = *hosted.unit->Type;
            bool mayFight = IsAvailableToPlayer(type, unit.Owner) && !CanCarryType(*unit.Type, type);
            // Another guest of the type may still be armed when this one has shot its weapons off.
            if (!mayFight || askGuest(*hosted.unit) || HasLoadedWeapon(*hosted.unit)) settled->MarkUnitType(&type);
        }
        if (question.withLaunched)
            for (const UnitRefNode& away : unit.LaunchedHosted)
                if (away.unit) askGuest(*away.unit);
    }

    // The group is a last resort for its leader, when neither its own weapons nor its guests have
    // given a positive range. The first member with reach answers, not the farthest, and no flight
    // radius is added.
    if (question.withGroup && best <= 0 && unit.Group && unit.Group->leader == &unit) {
        RangeQuestion ofMember = AskGuest(question);
        for (const UnitGroupMember& member : unit.Group->members) {
            if (!member.unit || member.unit == &unit) continue;
            // A member can change its config only where it gets at the stockpile, so this is
            // decided anew for each one asked.
            ofMember.tryOtherConfigs = question.tryOtherConfigs && CanReachWeaponStockpile(*member.unit);
            bool needsPrecise = false;
            float range = EvaluateWeaponRange(*member.unit, target, ofMember, &needsPrecise);
            if (range <= 0) continue;
            raise(range, needsPrecise);
            break;
        }
    }
    if (precise) *precise = bestIsPrecise;
    return best;
}

// Works without a target and doesn't look at how many missiles are left. Here 0 stands for none.
// Guests are computed by the same function, so their own guests are included.
WeaponRanges ComputeWeaponRanges(const Unit& unit) {
    WeaponRanges ranges;
    const bool operational = IsOperational(unit);
    auto raise = [](float& range, float value) { range = std::max(range, value); };
    for (const MissileLoadEntry& entry : unit.Missiles) {
        if (!IsLoadedMissileUsable(entry, unit.Owner)) continue;
        float range = GetProjectedValue(*entry.type, RangeProperty, &unit);
        raise(ranges.Own, range);
        if (CanHitAirborne(*entry.type)) {
            raise(ranges.Air, range);
            if (operational) raise(ranges.AirOnMap, range);
        }
        if (CanHitMissiles(*entry.type)) raise(ranges.AntiMissile, range);
    }
    if (ranges.Own > 0 && unit.Type->Range > 0) {
        float radius = GetCombatRadius(unit);
        // Added before the guests are merged in, because their values already contain their own
        // radius. Ranges of 0 stay 0: with a radius of 500, an own range of 80 becomes 580, but a
        // missing anti-missile range doesn't turn into 500.
        for (float* range : {&ranges.Own, &ranges.AirOnMap, &ranges.Air, &ranges.AntiMissile})
            if (*range > 0) *range += radius;
    }
    ranges.Total = ranges.Own;

    ForEachGuestType(unit, false, [&](const Unit& guest) {
        WeaponRanges ofGuest = ComputeWeaponRanges(guest);
        raise(ranges.Total, ofGuest.Total);
        raise(ranges.AirOnMap, ofGuest.AirOnMap);
        raise(ranges.Air, ofGuest.Air);
        raise(ranges.AntiMissile, ofGuest.AntiMissile);
    });
    // Launched units raise the total alone; the ranges against aircraft and missiles stay those of
    // the unit and the guests aboard.
    for (const UnitRefNode& away : unit.LaunchedHosted)
        if (away.unit) raise(ranges.Total, ComputeWeaponRanges(*away.unit).Total);
    return ranges;
}

// Takes any list, loaded or planned, and doesn't look at the counts in it. Returns -1 if no entry
// is usable.
float GetBestEngagementRange(const Unit& unit, const MissileList& weapons, const Unit* target) {
    float best = -1;
    for (const MissileLoadEntry& entry : weapons)
        if (IsLoadedMissileUsable(entry, unit.Owner))
            best = std::max(best, GetEngagementRange(*entry.type, &unit, target, false, true));
    return best;
}

// ---- With all that it can send out ----

// The farthest strike of the types that the unit launches, armed as it is set to arm them.
template <class RangeOf>
static float GetGuestStrikeRange(const Unit& unit, const RangeOf& rangeOf) {
    const UnitType& type = *unit.Type;
    float best = 0;
    // Goes by the types the unit can host, not by who is aboard, so an empty hangar gives the same
    // answer. The carry slot is left out.
    for (int slot = 0; slot < type.HostingSlotCount; slot++) {
        if (slot == type.CarrySlot) continue;
        for (const UnitTypeCountNode& node : type.HostingLists[slot]) {
            const WeaponConfig* config = GetHostedTypeConfig(unit, *node.type, true);
            if (!config) continue;
            float farthest = 0;
            for (const MissileLoadEntry& entry : GetMissilesForUnitType(*config, unit.Owner, *node.type))
                farthest = std::max(farthest, rangeOf(entry, *node.type));
            // The radius is added once, to the farthest weapon of the type: weapons of 60 and 100
            // with a radius of 400 give 500. Without a usable weapon the radius alone doesn't
            // count.
            if (farthest > 0) best = std::max(best, farthest + GetEffectiveAttackRadius(*node.type, unit.Owner));
        }
    }
    return best;
}

// Reads the config instead of the current load, so the result doesn't shrink as missiles are
// fired.
float GetConfiguredStrikeRange(const Unit& unit) {
    float own = 0;
    if (unit.ConfigUsed)
        for (const MissileLoadEntry& entry : GetMissilesForUnit(*unit.ConfigUsed, unit))
            if (IsLoadedMissileUsable(entry, unit.Owner))
                own = std::max(own, GetProjectedValue(*entry.type, RangeProperty, &unit));
    if (own > 0 && unit.Type->Range > 0) own += GetCombatRadius(unit);
    return std::max(own, GetGuestStrikeRange(unit, [&](const MissileLoadEntry& entry, const UnitType& guest) {
                        if (!IsLoadedMissileUsable(entry, unit.Owner) || !IsAvailableToPlayer(guest, unit.Owner))
                            return 0.0f;
                        return GetProjectedValue(*entry.type, RangeProperty, &guest, unit.Owner);
                    }));
}

float GetDisplayedAttackRange(const Unit& unit, const Unit* target) {
    // Must stay in scope until the return, as the ranges of the guests are worked out there too.
    AnyElevation anyElevation;
    // Most weapons are for others, which is told sooner than whether they may be used.
    auto rangeOf = [&](const MissileLoadEntry& entry) {
        const bool mayHit = CanBeUsedAgainstUnit(*entry.type, unit, target) && IsLoadedMissileUsable(entry, unit.Owner);
        return mayHit ? GetEngagementRange(*entry.type, &unit, target, false, false) : 0;
    };
    float own = 0;
    for (const MissileLoadEntry& entry : unit.Missiles)
        if (entry.Count > 0) own = std::max(own, rangeOf(entry));
    if (own > 0 && unit.Type->Range > 0) own += GetEffectiveAttackRadius(*unit.Type, unit.Owner);
    return std::max(
        own, GetGuestStrikeRange(unit, [&](const MissileLoadEntry& entry, const UnitType&) { return rangeOf(entry); }));
}

// ---- Radars ----

// The largest value of the unit's working radars, -1 without one.
template <class ValueOf>
static float GetBestOfRadars(const Unit& unit, const ValueOf& valueOf) {
    float best = -1;
    if (const RadarReferenceList* radars = GetRadarTypeForUnit(&unit))
        for (const RadarReference& reference : *radars)
            if (!reference.radar->Tech || IsTechnologyResearched(*reference.radar->Tech, unit.Owner))
                best = std::max(best, valueOf(*reference.radar));
    return best;
}

float GetRadarRange(const Unit& unit) {
    return GetBestOfRadars(unit,
                           [&](const RadarType& radar) { return GetProjectedValue(radar, RangeProperty, &unit); });
}

// The unit's own range, or that of those whom it can send out.
template <class RangeOf>
static float GetRangeWithGuests(const Unit& unit, bool withGuests, const RangeOf& rangeOf) {
    float best = rangeOf(unit);
    if (!withGuests) return best;
    auto ask = [&](const Unit& guest) {
        float range = rangeOf(guest);
        // A guest without a radar answers -1 and must not get the radius: with 600 it would seem
        // to detect at 599.
        best = std::max(best, range > 0 ? range + GetCombatRadius(guest) : range);
    };
    // Cargo is included here, unlike in the weapon ranges, since a carried unit can have a radar
    // as well.
    ForEachGuestType(unit, true, ask);
    for (const UnitRefNode& away : unit.LaunchedHosted)
        if (away.unit) ask(*away.unit);
    return best;
}

float GetDetectionRangeAgainst(const Unit& unit, const Unit& target, bool withGuests) {
    return GetRangeWithGuests(unit, withGuests, [&](const Unit& observer) {
        return GetBestOfRadars(observer, [&](const RadarType& radar) {
            return GetProjectedValue(radar, RangeProperty, observer, target);
        });
    });
}

// Needs the type and owner of the target but no unit, so it can be asked about a target that isn't
// there yet.
float GetDetectionRangeAgainstType(const Unit& unit, const UnitType& target, int targetOwner, bool withGuests) {
    return GetRangeWithGuests(unit, withGuests, [&](const Unit& observer) {
        return GetBestOfRadars(observer, [&](const RadarType& radar) {
            return GetProjectedValue(radar, RangeProperty, observer.Type, observer.Owner, &target, targetOwner);
        });
    });
}
