#pragma once

#include <cstdint>

// Who leaves, and what a game does to the players' ratings.
void NotifyDeparture(uint64_t steamId, bool hostLeft, bool bySelf);
void SendClientDisconnected();
void SendPeerLagging(uint64_t steamId, bool lagging);
void PublishOwnRating();  // when the online service has a newer one
