#pragma once

#include "state/units/unit.h"
#include "state/world_state.h"

// Hosts carry hundreds of aircraft that do nothing. A tick looks at them only after something has changed.

// To be said when a unit comes aboard, belongs to another host, dies aboard, or gets orders while it is there.
inline void NoteGuestChange() {
    if (WorldState* world = GetCurrentWorld()) world->guestChanges++;
}
// Of a unit or a missile. Most stand in no host's list of guests and have none.
inline void NoteEnd(const Unit& unit) {
    if (!unit.MissileType && (!unit.OnMap || !unit.Hosted.empty())) NoteGuestChange();
}
inline bool AreGuestsAsTidied(const Unit& host) { return host.GuestsTidiedAt == GetCurrentWorld()->guestChanges; }
