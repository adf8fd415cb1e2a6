#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <vector>

struct Unit;

// When two units must be looked at again: instead of comparing all pairs in every tick, each pair has an event at the
// earliest tick at which anything between the two can change. Only the thread that steps the head world comes here.

// An object's place in the table of those that events speak of. Raising the generation makes all events about it stale
// at once; a place that is given to another object goes on with the next generation.
struct ContactSubject {
    Unit* unit = nullptr;
    uint32_t generation = 0;
};

struct ContactEvent {
    ContactSubject* subject = nullptr;
    uint32_t generation = 0;  // of the subject, when the event was made
    int32_t parameter = 0;    // coverage: the checked missile types
    int64_t tick = 0;         // of the world
};

// Events about others, the next one in front; the rest as a heap has them.
struct ContactQueue {
    static constexpr int32_t Never = 0x7FFFFFFF;

    std::vector<ContactEvent> events;
    size_t purgeAt = 64;  // so many events make it worth looking for stale ones
};

enum ContactSlot {
    PreciseSpotters = 0,  // by owner: whose radar sees this object precisely
    Spotters = 10,        // by owner: the other ones
    FarSpotters = 20,     // out of range
    UnitsInRange,         // of this object's weapons
    UnitsOutOfRange,
    MissilesInRange,
    MissilesOutOfRange,
    CoveredByEnemies,  // shooters that have this object in range
    CoveredByAllies,
    NotCovered,
    Blockers,  // within the summed occupation radii
    FarBlockers,
    ContactSlotCount,
};

struct ContactSchedule {
    ContactSubject* subject = nullptr;
    std::array<ContactQueue, ContactSlotCount> queues;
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
