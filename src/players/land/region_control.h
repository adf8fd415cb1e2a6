#pragma once

// Who holds which region, who enters one, and who has nothing left; once in a while in the head world.
void CheckRegionControl();
void CheckRegionInvasions();
// Guests, who have no head world, know whose forces are where as well: treaties ask, and a guest may become the host.
void NoteInvaders();
void ResetInvasionNotices();
