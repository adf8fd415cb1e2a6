#pragma once

// The local player or, for one who has given up his side and watches on, the one that he led. -1 for neither.
int GetPlayerOfOwnAccount();

// From now on the local player's achievements count what happens in the world.
void ListenForAchievements();
