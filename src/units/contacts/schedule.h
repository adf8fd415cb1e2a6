#pragma once

#include <cstdint>
#include <vector>

#include "core/memory/by_world.h"
#include "core/memory/scratch_list.h"
#include "state/units/schedule.h"

struct Unit;

// Only the head world has contacts: others' units get none.
void AttachContactSchedule(Unit& unit);
void AttachContactSchedule(Unit& unit, WorldHalf half);
// Who has not been looked at since it came onto the map or since its radar contacts were reset is new to all others.
void NoteNewcomer(const Unit& unit);
std::vector<const Unit*> ListNewcomers();  // by address
void DetachContactSchedule(Unit& unit);    // events about the unit turn stale
void Unsettle(Unit& unit);                 // somebody waits for it to show up again
void FileContactEvent(Unit* object, ContactSchedule& holder, int slot, int32_t parameter, int32_t ticks);
int32_t GameTimeToContactTicks(double time);  // -1: at once
inline bool IsCurrent(const ContactEvent& event) { return event.generation == event.subject->generation; }
ScratchList<ContactEvent> TakeDue(ContactQueue& queue);
bool IsDue(const ContactSchedule& schedule, ContactKind kind);
void UpdateNextDue(ContactSchedule& schedule, ContactKind kind);
inline bool MayHoldEvents(const ContactSchedule& schedule, int slot) { return schedule.holding >> slot & 1; }
void PurgeStale(ContactQueue& queue);
bool IsEmpty(const ContactQueue& queue);
const ContactEvent* GetFirst(const ContactQueue& queue);
int32_t CollectParameters(const ContactQueue& queue);

// Everything is looked at anew. Only the head world has contacts.
void ResetContacts(Unit& unit);
void ResetContactSchedules();
void ResetOccupationContacts();  // of units and cities: only who stands in whose way
void ResetAll(ContactSchedule& schedule);
void ResetRadar(ContactSchedule& schedule);
void ResetProximity(ContactSchedule& schedule);
void ResetCoverage(ContactSchedule& schedule);
void ResetOccupation(ContactSchedule& schedule);
int64_t CountCityResets();  // of occupation
