#pragma once

// What the player is told of the world, by texts over the map and by sounds.

void ListenForDiplomacyNotices();
void ListenForWorldNotices();
