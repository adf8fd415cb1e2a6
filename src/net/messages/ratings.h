#pragma once

// What a game does to the players' ratings.

// The new rating of whoever leads the side. A provisional one counts every pairing as lost.
int ComputeRating(int slot, bool provisional);
// Host: works out all ratings and tells everybody; the provisional ones early in a game, the final ones at its end.
void SendRatingUpdates(bool provisional);
void SendLastPlayersRating();  // host: of whoever is left when a rated game is ended before it is decided
void AnnounceOwnRating(int rating);
void PublishOwnRating();  // when the session holds a newer one than the account

// For a peer of a saved game that is hosted again: what its account has won or lost since the save stays so.
struct NetPeer;
void FollowAccountRating(NetPeer& saved, const NetPeer& now);
