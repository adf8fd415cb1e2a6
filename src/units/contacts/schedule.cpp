/*
 * Keeps the queues of timed contact events, one heap per slot with the earliest event in front.
 * Events point to a pooled subject instead of the unit and carry its generation, so raising that
 * number makes them stale wherever they are filed, without a search through other units' queues.
 * Stale events are skipped by readers and removed when they come due or when a queue is purged.
 * The masks and nextDue in the schedule let callers pass over queues with nothing to do. One lock
 * guards the pool and the list of newcomers, but not the queues.
 */
#include "units/contacts/schedule.h"

#include <algorithm>
#include <cmath>
#include <mutex>
#include <utility>

#include "state/map/city.h"
#include "state/map/map_struct.h"
#include "state/world_state.h"
#include "units/tick/step_tools.h"

std::array<ContactSubject*, ContactSubjectRef::MostBlocks> ContactSubjectRef::Blocks;

namespace {

// Units may be made on any thread.
std::mutex subjectLock;
// Used under subjectLock, like both lists below. It does not go down, since subjects are reused
// through freeSubjects.
uint32_t subjectCount = 0;
std::vector<ContactSubject*> freeSubjects;
std::vector<ContactSubject*> newcomers;  // and some that are none any more

// The caller holds subjectLock. Were BlockSize 100, index 250 would be entry 50 of block 2. Blocks
// stay where they are, so pointers to subjects remain valid as the pool grows.
ContactSubject* MakeSubject() {
    using Ref = ContactSubjectRef;
    const uint32_t index = subjectCount++;
    ContactSubject*& block = Ref::Blocks.at(index / Ref::BlockSize);
    if (!block) block = new ContactSubject[Ref::BlockSize];  // never destroyed: events may outlast the war
    ContactSubject* subject = &block[index % Ref::BlockSize];
    subject->index = index;
    return subject;
}

ContactSubject* TakeSubject(Unit& unit) {
    std::lock_guard guard(subjectLock);
    if (freeSubjects.empty()) freeSubjects.push_back(MakeSubject());
    ContactSubject* subject = freeSubjects.back();
    freeSubjects.pop_back();
    // The generation is left as it is: starting again from an old number could make events about
    // an earlier unit current again.
    subject->unit = &unit;
    return subject;
}

// The standard heap functions put the greatest element in front, so the reversed comparison brings
// the earliest there.
constexpr auto IsLater = [](const ContactEvent& a, const ContactEvent& b) { return a.overdueAt > b.overdueAt; };

void NoteNext(ContactQueue& queue) {
    constexpr int64_t never = ContactQueue::Never;
    queue.next = int32_t(queue.events.empty() ? never : std::min(queue.events.front().DueAt(), never));
}

// The queue must not be empty. The caller has to call NoteNext afterwards.
void DropFirst(ContactQueue& queue) {
    std::ranges::pop_heap(queue.events, IsLater);
    queue.events.pop_back();
}

// The inverse of SlotsOfKind, so that filing an event finds the kind of its slot without a search.
constexpr std::array<uint8_t, ContactSlotCount> KindOfSlot = [] {
    std::array<uint8_t, ContactSlotCount> kinds{};
    for (uint8_t kind = 0; kind < ContactKindCount; kind++)
        for (int slot = SlotsOfKind[kind].first; slot <= SlotsOfKind[kind].last; slot++) kinds[size_t(slot)] = kind;
    return kinds;
}();

void Clear(ContactSchedule& schedule, ContactKind kind) {
    for (int slot = SlotsOfKind[kind].first; slot <= SlotsOfKind[kind].last; slot++) {
        if (schedule.filled >> slot & 1) schedule.queues[size_t(slot)] = {};
        schedule.holding &= ~(1u << slot);
    }
    // Zero makes the kind due at once, until UpdateNextDue sets a real tick.
    schedule.nextDue[kind] = schedule.nextSearch[kind] = 0;
}

}  // namespace

void AttachContactSchedule(Unit& unit) { AttachContactSchedule(unit, CurrentWorldHalf()); }
void AttachContactSchedule(Unit& unit, WorldHalf half) {
    if (half != WorldHalf::Head) return;
    unit.ContactSchedule = std::make_unique<ContactSchedule>();
    // The subject must be set before NoteNewcomer, which puts it on the list.
    unit.ContactSchedule->subject = unit.ContactSubject = TakeSubject(unit);
    unit.HasMissilesInRange = false;
    NoteNewcomer(unit);
}

void NoteNewcomer(const Unit& unit) {
    if (!unit.ContactSchedule || unit.ContactSchedule->RadarReady) return;
    std::lock_guard guard(subjectLock);
    newcomers.push_back(unit.ContactSubject);
}

// A unit stays on the list, and is returned again, until its radar contacts are ready or it drops
// out for another reason.
std::vector<const Unit*> ListNewcomers() {
    std::lock_guard guard(subjectLock);
    std::erase_if(newcomers, [](const ContactSubject* subject) {
        const Unit* unit = subject->unit;
        // Who is aboard another unit is noted when it comes back, the lost never do, and cities are no contacts.
        return !unit || !IsOperational(*unit) || unit->City || unit->ContactSchedule->RadarReady;
    });
    std::vector<const Unit*> units;
    for (const ContactSubject* subject : newcomers) units.push_back(subject->unit);
    std::ranges::sort(units);
    return units;
}

void DetachContactSchedule(Unit& unit) {
    if (!unit.ContactSchedule) return;
    // Taken before the schedule goes, as the subject is still needed to make the events stale.
    ContactSubject* subject = std::exchange(unit.ContactSubject, nullptr);
    unit.ContactSchedule.reset();
    std::lock_guard guard(subjectLock);
    subject->unit = nullptr;
    // Without this, old events would seem to be about the next unit that takes the subject.
    subject->generation++;
    freeSubjects.push_back(subject);
}

void Unsettle(Unit& unit) {
    unit.MayBeAwaited = true;
    if (unit.ContactSchedule) unit.ContactSchedule->isSettled = false;
}

// At tick 1000, 200 ticks give an event due at 1200, stored as 1201. An object without a schedule
// is ignored, since it has no subject to refer to.
void FileContactEvent(Unit* object, ContactSchedule& holder, int slot, int32_t parameter, int32_t ticks) {
    if (!object || !object->ContactSchedule) return;
    ContactQueue& queue = holder.queues[size_t(slot)];
    ContactSubject* subject = object->ContactSubject;
    const int64_t tick = GetCurrentWorld()->tick + ticks;
    // Adding 1 keeps the unsigned value from wrapping: at tick 0, -1 ticks are stored as 0.
    queue.events.push_back({subject, subject->generation, parameter, uint32_t(tick + 1)});
    holder.filled |= 1u << slot;
    holder.holding |= 1u << slot;
    int32_t& nextDue = holder.nextDue[KindOfSlot[size_t(slot)]];
    // Filing can only bring nextDue forward. UpdateNextDue moves it back once due events have been
    // taken.
    nextDue = int32_t(std::min<int64_t>(nextDue, tick));
    std::ranges::push_heap(queue.events, IsLater);
    NoteNext(queue);
    if (queue.events.size() >= queue.purgeAt) PurgeStale(queue);
}

int32_t GameTimeToContactTicks(double time) {
    // Written this way round so that NaN, too, means at once.
    if (!(time > 0)) return -1;
    // The cap comes before the cast, which could not hold infinity. Fractions are cut off, so a
    // look comes early rather than late: 0.009 / 0.0025 = 3.6 gives 3 ticks.
    return int32_t(std::min(time / 0.0025, double(ContactQueue::Never)));
}

// Takes the due events out of the queue, so a pair that is not filed again is forgotten. What is
// filed while the caller goes through the list lands in the queue, not in the list.
ScratchList<ContactEvent> TakeDue(ContactQueue& queue) {
    ScratchList<ContactEvent> due;
    const int64_t now = GetCurrentWorld()->tick;
    while (!queue.events.empty() && queue.events.front().DueAt() <= now) {
        if (IsCurrent(queue.events.front())) due.items.push_back(queue.events.front());
        DropFirst(queue);
    }
    NoteNext(queue);
    return due;
}

bool IsDue(const ContactSchedule& schedule, ContactKind kind) {
    return schedule.nextDue[kind] <= GetCurrentWorld()->tick;
}

// To be called after events were taken: it finds the earliest tick left in the slots of the kind
// and clears the holding bit of emptied queues.
void UpdateNextDue(ContactSchedule& schedule, ContactKind kind) {
    int32_t next = ContactQueue::Never;
    for (int slot = SlotsOfKind[kind].first; slot <= SlotsOfKind[kind].last; slot++) {
        if (!MayHoldEvents(schedule, slot)) continue;
        const ContactQueue& queue = schedule.queues[size_t(slot)];
        next = std::min(next, queue.next);
        if (queue.events.empty()) schedule.holding &= ~(1u << slot);
    }
    schedule.nextDue[kind] = next;
}

void PurgeStale(ContactQueue& queue) {
    std::erase_if(queue.events, [](const ContactEvent& event) { return !IsCurrent(event); });
    // Erasing breaks the order of the heap, so it is built anew.
    std::ranges::make_heap(queue.events, IsLater);
    NoteNext(queue);
    // Waiting until the queue has doubled keeps purges rare: 100 events left give a limit of 200,
    // 10 give the minimum of 64.
    queue.purgeAt = uint32_t(std::max<size_t>(64, 2 * queue.events.size()));
}

bool IsEmpty(const ContactQueue& queue) { return std::ranges::none_of(queue.events, IsCurrent); }

// Searches in the order of the heap, where only the front is sure to be the earliest. The pointer
// is good until the queue changes.
const ContactEvent* GetFirst(const ContactQueue& queue) {
    // Who waits for others has a parameter.
    auto first = std::ranges::find_if(
        queue.events, [](const ContactEvent& event) { return event.parameter == 0 && IsCurrent(event); });
    return first == queue.events.end() ? nullptr : &*first;
}

// Joins the masks of current events: 01 and 10 give 11, and an empty queue gives 0.
int32_t CollectParameters(const ContactQueue& queue) {
    int32_t parameters = 0;
    for (const ContactEvent& event : queue.events)
        if (IsCurrent(event)) parameters |= event.parameter;
    return parameters;
}

void ResetRadar(ContactSchedule& schedule) {
    Clear(schedule, RadarContacts);
    schedule.LaunchRevealMask = {};
    schedule.isSettled = false;
    // RadarReady must be false before NoteNewcomer is called, which otherwise turns the unit away.
    // A unit that was not ready is not noted a second time.
    if (std::exchange(schedule.RadarReady, false) && schedule.subject->unit) NoteNewcomer(*schedule.subject->unit);
}

void ResetProximity(ContactSchedule& schedule) {
    Clear(schedule, UnitTargets);
    Clear(schedule, MissileTargets);
    schedule.ProximityReady = schedule.MissilesReady = false;
    schedule.missilesToStop.clear();
    schedule.missilesComing.clear();
    schedule.hasMissilesComing = false;
    if (Unit* unit = schedule.subject->unit) unit->HasMissilesInRange = false;
    schedule.knownTargetsTick = -1;
}

void ResetCoverage(ContactSchedule& schedule) { Clear(schedule, CoverageContacts); }

// Only grows, so two readings show whether a city was reset in between.
static int64_t cityResets = 0;
int64_t CountCityResets() { return cityResets; }

void ResetOccupation(ContactSchedule& schedule) {
    if (const Unit* unit = schedule.subject->unit; unit && unit->City) cityResets++;
    Clear(schedule, OccupationContacts);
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
    // Clearing reaches the unit's own queues. The new generation also voids the events about it in
    // the queues of others.
    unit.ContactSchedule->subject->generation++;
}

void ResetContactSchedules() {
    if (!InHeadWorld()) return;
    const WorldState& world = *GetCurrentWorld();
    for (const UnitList* list : {&world.units, &world.missiles})
        for (const UnitNode& node : *list)
            if (node.unit->ContactSchedule) ResetAll(*node.unit->ContactSchedule);
}

void ResetOccupationContacts() {
    if (!InHeadWorld()) return;
    auto reset = [](Unit* unit) {
        if (unit && unit->ContactSchedule) ResetOccupation(*unit->ContactSchedule);
    };
    for (const UnitNode& node : GetCurrentWorld()->units) reset(node.unit);
    if (CurrentMap)
        for (const auto& city : CurrentMap->Cities) reset(city->CityUnit.head);
}
