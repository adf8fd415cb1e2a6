/*
 * Keeps heaps of dated events, each saying when one object has to be compared with another again.
 * An event is filed with a tick and the generation its subject has at that moment, and TakeDue
 * hands it out once the world has reached the tick. When a unit goes or starts over, nobody
 * searches the queues of others: its generation is raised, and readers skip or drop events whose
 * number no longer matches. The reset functions clear runs of neighbouring slots, so they depend
 * on the order of ContactSlot.
 */
#include "units/contact_schedule.h"

#include <algorithm>
#include <cmath>
#include <deque>
#include <mutex>

#include "session/world_state.h"
#include "units/step_tools.h"

namespace {

// Units may be made on any thread.
std::mutex subjectLock;
// A deque doesn't move its elements when it grows at the end, so the pointers in events and
// schedules stay valid.
std::deque<ContactSubject> subjects;
std::vector<ContactSubject*> freeSubjects;

ContactSubject* TakeSubject(Unit& unit) {
    std::lock_guard guard(subjectLock);
    if (freeSubjects.empty()) freeSubjects.push_back(&subjects.emplace_back());
    ContactSubject* subject = freeSubjects.back();
    freeSubjects.pop_back();
    subject->unit = &unit;
    return subject;
}

// The standard heap functions keep the greatest element in front; with "later" as the order, that
// is the earliest tick.
bool IsLater(const ContactEvent& a, const ContactEvent& b) { return a.tick > b.tick; }

void DropFirst(ContactQueue& queue) {
    std::ranges::pop_heap(queue.events, IsLater);
    queue.events.pop_back();
}

void Clear(ContactSchedule& schedule, int first, int last) {
    for (int slot = first; slot <= last; slot++) schedule.queues[slot] = {};
}

}  // namespace

void AttachContactSchedule(Unit& unit) {
    unit.ContactSchedule = MakeDeep<ContactSchedule>();
    unit.ContactSchedule->subject = TakeSubject(unit);
}

void DetachContactSchedule(Unit& unit) {
    if (!unit.ContactSchedule) return;
    ContactSubject* subject = unit.ContactSchedule->subject;
    unit.ContactSchedule.reset();
    std::lock_guard guard(subjectLock);
    subject->unit = nullptr;
    // Raised before the place can be taken again, so that old events about this unit don't pass
    // for events about the next one.
    subject->generation++;
    freeSubjects.push_back(subject);
}

bool IsCurrent(const ContactEvent& event) { return event.generation == event.subject->generation; }

void FileContactEvent(Unit* object, ContactQueue& queue, int32_t parameter, int32_t ticks) {
    if (!object || !object->ContactSchedule) return;
    ContactSubject* subject = object->ContactSchedule->subject;
    queue.events.push_back({subject, subject->generation, parameter, GetCurrentWorld()->tick + ticks});
    std::ranges::push_heap(queue.events, IsLater);
    if (queue.events.size() >= queue.purgeAt) PurgeStale(queue);
}

int32_t GameTimeToContactTicks(double time) {
    // Written as a negation so that NaN ends here too. Filed as it is, -1 gives a tick already
    // past, which is due at once.
    if (!(time > 0)) return -1;
    // A time of 0.011 gives 4.4 and is cut to 4, so the look comes early rather than late. The cap
    // keeps the conversion within int32_t.
    return int32_t(std::min(time / 0.0025, double(ContactQueue::Never)));
}

double ContactTicksToGameTime(int32_t ticks) { return ticks < 0 ? -1.0 : ticks * 0.0025; }

std::vector<ContactEvent> TakeDue(ContactQueue& queue) {
    std::vector<ContactEvent> due;
    int64_t now = GetCurrentWorld()->tick;
    while (!queue.events.empty()) {
        const ContactEvent& first = queue.events.front();
        bool current = IsCurrent(first);
        // Stale events go even when their tick lies ahead. The first current one that isn't due
        // ends the loop, as none behind it is earlier.
        if (current && first.tick > now) break;
        if (current) due.push_back(first);
        DropFirst(queue);
    }
    return due;
}

void PurgeStale(ContactQueue& queue) {
    std::erase_if(queue.events, [](const ContactEvent& event) { return !IsCurrent(event); });
    std::ranges::make_heap(queue.events, IsLater);
    // With 100 events left, the next purge comes at 200, so its cost is spread over many
    // additions.
    queue.purgeAt = std::max<size_t>(64, 2 * queue.events.size());
}

void PurgeStaleTargets(ContactSchedule& schedule) { PurgeStale(schedule.queues[UnitsInRange]); }

bool IsEmpty(const ContactQueue& queue) { return std::ranges::none_of(queue.events, IsCurrent); }

Unit* GetFirstObject(const ContactQueue& queue) {
    auto first = std::ranges::find_if(queue.events, IsCurrent);
    return first == queue.events.end() ? nullptr : first->subject->unit;
}

int32_t CollectParameters(const ContactQueue& queue) {
    int32_t parameters = 0;
    for (const ContactEvent& event : queue.events)
        if (IsCurrent(event)) parameters |= event.parameter;
    return parameters;
}

void ResetRadar(ContactSchedule& schedule) {
    Clear(schedule, PreciseSpotters, FarSpotters);
    schedule.LaunchRevealMask = 0;
    schedule.RadarReady = false;
}

void ResetProximity(ContactSchedule& schedule) {
    Clear(schedule, UnitsInRange, MissilesOutOfRange);
    schedule.ProximityReady = false;
}

void ResetCoverage(ContactSchedule& schedule) { Clear(schedule, CoveredByEnemies, NotCovered); }

void ResetOccupation(ContactSchedule& schedule) {
    Clear(schedule, Blockers, FarBlockers);
    schedule.OccupationReady = false;
}

void ResetAll(ContactSchedule& schedule) {
    ResetRadar(schedule);
    ResetProximity(schedule);
    ResetCoverage(schedule);
    ResetOccupation(schedule);
}

void ResetContacts(Unit& unit) {
    if (!unit.ContactSchedule || !InHeadWorld()) return;
    ResetAll(*unit.ContactSchedule);
    // The unit's own queues are empty by now; this makes the events about it in the queues of
    // others stale.
    unit.ContactSchedule->subject->generation++;
}

void ResetContactSchedules() {
    if (!InHeadWorld()) return;
    const WorldState& world = *GetCurrentWorld();
    for (const UnitList* list : {&world.units, &world.missiles})
        for (const UnitNode& node : *list)
            if (node.unit->ContactSchedule) ResetAll(*node.unit->ContactSchedule);
}
