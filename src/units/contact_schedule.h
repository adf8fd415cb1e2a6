#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "core/locks.h"
#include "core/relaxed.h"

struct Unit;

// When two units must be looked at again: instead of comparing all pairs in every tick, each pair has an event at the
// earliest tick at which anything between the two can change.

// An object's place in the table of those that events speak of. Raising the generation makes all events about it stale
// at once; a place that is given to another object goes on with the next generation.
struct ContactSubject {
    Unit* unit = nullptr;
    Relaxed<uint32_t> generation = 0;
};

struct ContactEvent {
    ContactSubject* subject = nullptr;
    uint32_t generation = 0;  // of the subject, when the event was made
    int32_t ticks = 0;        // as the list that holds the event says
    int32_t parameter = 0;    // coverage: the checked missile types
};

struct ContactQueue {
    static constexpr int32_t Never = 0x7FFFFFFF;
    static constexpr int32_t NearTicks = 60;

    std::vector<ContactEvent> near;    // unsorted, due in less than NearTicks: the ticks left
    std::vector<ContactEvent> far;     // unsorted: ticks since the last sweep
    std::vector<ContactEvent> sorted;  // the next one last: the ticks after the one before it
    int32_t sinceSweep = 0;
};

enum ContactSlot {
    PreciseSpotters = 0,  // by owner: whose radar sees this object precisely
    Spotters = 10,        // by owner: the other ones
    FarSpotters = 20,     // out of range
    UnitsInRange = 21,    // of this object's weapons
    UnitsOutOfRange = 22,
    MissilesInRange = 24,
    MissilesOutOfRange = 25,
    CoveredByEnemies = 28,  // shooters that have this object in range
    CoveredByAllies = 29,
    NotCovered = 30,
    Blockers = 31,  // within the summed occupation radii
    FarBlockers = 32,
    ContactSlotCount = 33,
};

struct ContactSchedule {
    ContactSubject* subject = nullptr;
    std::array<ContactQueue, ContactSlotCount> queues;
    // For the queues that others read while the contacts advance.
    QueuingLock unitsInRangeLock;
    QueuingLock missilesInRangeLock;
    QueuingLock missilesOutOfRangeLock;
    uint16_t LaunchRevealMask = 0;  // players whose radar finds launch places and saw this object in this pass
    uint16_t LauncherNotifiedMask = 0;
    // Examined against all others; false marks a new object.
    bool RadarReady = false;
    bool ProximityReady = false;
    bool OccupationReady = false;
    bool RescanRequested = false;
};

void AttachContactSchedule(Unit& unit);
void DetachContactSchedule(Unit& unit);  // events about the unit turn stale
void FileContactEvent(Unit* object, ContactQueue& queue, int32_t parameter, int32_t ticks);
int32_t GameTimeToContactTicks(double time);  // -1: at once
double ContactTicksToGameTime(int32_t ticks);
bool IsCurrent(const ContactEvent& event);
std::vector<ContactEvent> TakeDue(ContactQueue& queue);
void PurgeStale(ContactQueue& queue);
void PurgeStaleTargets(ContactSchedule& schedule);
bool IsEmpty(const ContactQueue& queue);
Unit* GetFirstObject(const ContactQueue& queue);
int32_t CollectParameters(const ContactQueue& queue);

// Everything is looked at anew. Only the head world has contacts.
void ResetContacts(Unit& unit);
void ResetContactSchedules();
void ResetAll(ContactSchedule& schedule);
void ResetRadar(ContactSchedule& schedule);
void ResetProximity(ContactSchedule& schedule);
void ResetCoverage(ContactSchedule& schedule);
void ResetOccupation(ContactSchedule& schedule);
