#pragma once

#include "state/units/unit.h"
#include "state/world_state.h"

// Hosts carry hundreds of aircraft that do nothing. A tick looks at them only after something has changed.

constexpr uint32_t NeverTidied = 0;  // no count of changes

// To be said when a unit comes aboard, belongs to another host, dies aboard, or gets orders while it is there.
inline void NoteGuestChange() {
    if (WorldState* world = GetCurrentWorld()) world->guestChanges++;
}
// The same where it is known whose guests are concerned, and those who carry that one; null for nobody.
inline void NoteGuestChangeOf(Unit* host) {
    for (; host; host = host->Host) host->GuestsTidiedAt = NeverTidied;
}
// Of a unit or a missile. Most stand in no host's list of guests and have none.
inline void NoteEnd(const Unit& unit) {
    if (!unit.MissileType && (!unit.OnMap || !unit.Hosted.empty())) NoteGuestChange();
}
inline bool AreGuestsAsTidied(const Unit& host) { return host.GuestsTidiedAt == GetCurrentWorld()->guestChanges; }
