#pragma once

#include <vector>

#include "core/memory/player_set.h"

struct City;
struct Unit;

// Who holds which region, who enters one, and who has nothing left; once in a while in the head world.
void CheckRegionControl();
void CheckRegionInvasions();
// Clients, who have no head world, know whose forces are where as well: treaties ask, and a client may become the host.
void NoteInvaders();
void ResetInvasionNotices();

// What becomes of the cities of a region when those who hold them stay, in the calling thread's world. `getHolders`
// says whether besiegers hold a city, or only those who have taken it.
struct Conquest {
    float share = 0;  // of the people, in cities that are held
    int winner = -1;  // who holds most cities, then most people, once the share is large enough
};
Conquest FindConquest(const std::vector<City*>& cities, PlayerSet (&getHolders)(const Unit& city, bool wantAll));
