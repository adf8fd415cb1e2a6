#pragma once

// Who holds which region, who enters one, and who has nothing left; once in a while in the head world.
void CheckRegionControl();
void CheckRegionInvasions();
void ResetInvasionNotices();
