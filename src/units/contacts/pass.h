#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <vector>

#include "players/player.h"
#include "rules/missiles/missile_type.h"
#include "units/contacts/field.h"
#include "units/contacts/schedule.h"
#include "units/unit.h"
#include "units/unit_queries.h"

// What the passes over contacts share.

// What one look at a target finds out.
struct ContactSnapshot {
    explicit ContactSnapshot(const Unit& target);

    struct Known {
        int32_t vis = 0;
        bool ghost = false, precise = false;
    };
    ByPlayer<Known> before;       // what the players knew
    ByPlayer<Unit*> spotters{};   // by owner
    uint32_t launcherReveal = 0;  // players who learn from where a missile came
    float speed = 0;
    bool submerged = false;
    float distance = -1;          // to the spotter
    uint32_t checkedWeapons = 0;  // whose reach the target asks for
    int32_t enemyCoverage = 0, allyCoverage = 0;
};

// Examines what is due of a queue.
template <class Examine>
void ExamineDue(ContactQueue& queue, Examine&& examine) {
    if (queue.events.empty() || queue.events.front().tick > CurrentWorldTick()) return;
    const ScratchList<ContactEvent> due = TakeDue(queue);
    for (const ContactEvent& event : due) __builtin_prefetch(event.subject->unit);
    for (const ContactEvent& event : due)
        if (IsCurrent(event) && IsOperational(*event.subject->unit)) examine(*event.subject->unit);
}
template <class Examine>
void ExamineDue(ContactSchedule& schedule, ContactKind kind, Examine&& examine) {
    if (!IsDue(schedule, kind)) return;
    for (int slot = SlotsOfKind[kind].first; slot <= SlotsOfKind[kind].last; slot++)
        if (MayHoldEvents(schedule, slot)) ExamineDue(schedule.queues[size_t(slot)], examine);
    UpdateNextDue(schedule, kind);
}

inline bool FliesCurve(const Unit& unit) { return unit.MissileType && unit.MissileType->Ballistic && unit.BBez; }
// A missile on its curve is nearer in time than its way tells.
constexpr double CurveHaste = 0.6;
// When a missile comes within the radius of a place, at the earliest; nothing when its way doesn't lead there.
std::optional<double> GetApproachTime(const Unit& missile, const Unit& from, double radius, double fromSpeed,
                                      double time);
// One of the two runs out of fuel before.
bool IsBeyondFuel(const Unit& a, const Unit& b, double time);

// ---- Radar ----
bool UpdateContacts(Unit& target, ContactField& field);  // true when somebody sees a member of a group anew
void UpdateContactsSimplified(Unit& missile, ContactField& field);

// ---- Weapons ----
void CoverageStep(Unit& unit, ContactSnapshot& snapshot, ContactField& field);
void SendCoverageChanges(Unit& unit, const ContactSnapshot& snapshot);
void UpdateCityCoverage(Unit& cityUnit, ContactField& field);
void UpdateEngagementRangeContacts(Unit& unit, ContactField& field);

// ---- Occupation ----
void UpdateOccupationContacts(Unit& unit, ContactField& field);
