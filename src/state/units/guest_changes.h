#pragma once

#include "state/units/unit.h"
#include "state/world_state.h"

// Hosts carry hundreds of aircraft that do nothing. A tick looks at them only after something has changed.

// To be said when a unit comes aboard, belongs to another host, dies, or gets orders while it is aboard.
inline void NoteGuestChange() {
    if (WorldState* world = GetCurrentWorld()) world->guestChanges++;
}
inline bool AreGuestsAsTidied(const Unit& host) { return host.GuestsTidiedAt == GetCurrentWorld()->guestChanges; }
