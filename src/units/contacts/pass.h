#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "core/memory/fetch.h"
#include "rules/missiles/missile_type.h"
#include "state/player.h"
#include "state/units/unit.h"
#include "units/contacts/field.h"
#include "units/contacts/schedule.h"
#include "units/unit_queries.h"

// What the passes over contacts share.

// What one look at a target finds out.
struct ContactSnapshot {
    explicit ContactSnapshot(const Unit& target);

    struct Known {
        int32_t vis = 0;
        bool ghost = false;
        uint8_t precise = 0;
    };
    ByPlayer<Known> before;       // what the players knew
    ByPlayer<Known> after;        // what they know now, while the target doesn't show it yet
    std::vector<Unit*> betrayed;  // aircraft on their way out that would fly on into the weapons of the target
    // An examination told something: the next look, without one, may tell it otherwise.
    bool tellsMore = false;
    bool isAwaited = true;  // perhaps: somebody lost it from sight and waits for it to show up again
    PlayerSet revealedTo, hiddenFrom;
    ByPlayer<Unit*> spotters{};  // by owner
    PlayerSet firstSeenBy;       // to whom a missile's way may tell where its launcher is
    PlayerSet launcherReveal;    // of them those who learn it
    bool hasOtherNews = false;
    float speed = 0;
    bool submerged = false;
    float distance = -1;                          // to the spotter
    uint32_t checkedWeapons = 0;                  // whose reach the target asks for
    int32_t enemyCoverage = 0, allyCoverage = 0;  // of them those in reach now, which the target doesn't show yet
};

// Examines what is due of a queue.
template <class Examine>
void ExamineDue(ContactQueue& queue, Examine&& examine) {
    if (queue.next > CurrentWorldTick()) return;
    const ScratchList<ContactEvent> due = TakeDue(queue);
    for (const ContactEvent& event : due) Fetch(event.subject->unit);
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
// A look changes nothing but what is known of the target and when it is due again, so that many may be looked at side
// by side. It gives what others must be told of, one target after the other; null when there is nothing.
using ContactNews = std::unique_ptr<ContactSnapshot>;
ContactNews LookAtContacts(Unit& target, ContactField& field);
// What a missile's way tells of its launcher depends on what is known of that one: it is worked out when all units have
// been told of, and before the missiles. False when there is nothing left to tell.
bool TraceLauncher(Unit& missile, ContactSnapshot& news);
// Orders that change while units are told of may matter to the look at a missile: then it has to wait for them.
bool MayBeLostFromSight(const Unit& missile);
bool TellOfContacts(Unit& target, ContactSnapshot& news);  // true when somebody sees a member of a group anew
struct ContactFinding {
    ContactNews news;
    Unit* attacked = nullptr;  // of its first order to attack somebody
    bool attacksMore = false;
    bool isSeenWithLauncher = false, asksForRescan = false;
    bool mustWait = false;  // for what is told of the units
    // Of a missile whose look has no news: who may want to stop it is noted.
    bool isSettled = false;
};
// While unit `i` has its turn, what telling of those behind it touches is on its way.
void FetchToTell(const std::vector<Unit*>& units, const std::vector<ContactFinding>& findings, size_t i);
void UpdateContactsSimplified(Unit& missile, ContactField& field);

// ---- Weapons ----
void CoverageStep(Unit& unit, ContactSnapshot& snapshot, ContactField& field);
void SendCoverageChanges(Unit& unit, const ContactSnapshot& snapshot);
void UpdateCityCoverage(Unit& cityUnit, ContactField& field);
void UpdateEngagementRangeContacts(Unit& unit, const ContactField& field);  // many may have their turn at once

// ---- Occupation ----
bool LookForBlockers(Unit& unit, const ContactField& field);  // likewise; whether there is something to follow
void FollowBlockers(Unit& unit);
