#pragma once

#include <cstdint>

#include "net/messages/message_form.h"

// What a game does to the players' ratings.

struct RatingResult {
    static constexpr GameMessageId Id = ID_RATING_RESULT;
    static constexpr bool Timeless = true;
    uint64_t peerId = 0;
    int32_t rating = 0;
    int32_t games = 0;

    void Form(MessageForm& form) {
        form.Peer(peerId);
        form(rating, games);
    }
    void Receive(const MessageSender& sender);
};

// Whether the game has been rated for now, and for good.
struct RatingFlags {
    static constexpr GameMessageId Id = ID_RATING_FLAGS;
    static constexpr bool Timeless = true;
    bool rated = false;
    bool final = false;

    void Form(MessageForm& form) { form(rated, final); }
    void Receive(const MessageSender& sender);
};

// Which others see beside the player's name. On the host it counts for its sender, whomever it names.
struct ShownRating {
    static constexpr GameMessageId Id = ID_PLAYER_RATING;
    static constexpr bool Timeless = true;
    uint64_t peerId = 0;
    int32_t rating = 0;

    void Form(MessageForm& form) {
        form.Peer(peerId);
        form(rating);
    }
    void Receive(const MessageSender& sender);
    void Answer(const MessageSender& sender);
};

// The new rating of whoever leads the side. A provisional one counts every pairing as lost.
int ComputeRating(int slot, bool provisional);
// Host: works out all ratings and tells everybody; the provisional ones early in a game, the final ones at its end.
void SendRatingUpdates(bool provisional);
void SendLastPlayersRating();  // host: of the only one left, who never loses
void AnnounceOwnRating(int rating);
void PublishOwnRating();  // when the session holds a newer one than the account

// For a peer of a saved game that is hosted again: what its account has won or lost since the save stays so.
struct NetPeer;
void FollowAccountRating(NetPeer& saved, const NetPeer& now);
