/*
 * Carries a diplomatic vote between the processes, from its start through the single answers to
 * its end and what follows from it. Only the start holds the whole vote; answers and the end refer
 * to it by a number, so they mean something only where that vote is known. StartVote and CastVote
 * are the ways in for the rest of the game.
 */
#pragma once

#include <cstdint>

#include "core/memory/deep_ptr.h"
#include "net/messages/message_form.h"

struct DiplomaticVote;

struct VoteBegins {
    static constexpr GameMessageId Id = ID_VOTE_START;
    DeepPtr<DiplomaticVote> vote;  // its deadline is still the time at which it began, on the session's clock

    void Form(MessageForm& form);
    void Arrive();
    void Apply();
    void Answer(const MessageSender& sender);
    bool Allows(int player);
};

struct VoteAnswer {
    static constexpr GameMessageId Id = ID_VOTE_CAST;
    // No vote is named until Form or the sender fills this in.
    int32_t vote = -1;
    int player = 0;
    bool yes = false;

    void Form(MessageForm& form) {
        form(vote);
        form.Speaker(player);
        form(yes);
    }
    void Apply();
    void Answer(const MessageSender& sender);
};

// Carries just the outcome, so whoever gets it needn't count the answers.
struct VoteEnds {
    static constexpr GameMessageId Id = ID_VOTE_END;
    int32_t vote = -1;
    bool passed = false;

    void Form(MessageForm& form) { form(vote, passed); }
    void Apply();
};

// What all players have decided.
struct VoteResolution {
    static constexpr GameMessageId Id = ID_VOTE_RESOLUTION;
    int32_t type = 0;
    int32_t value = 0;

    void Form(MessageForm& form) { form(type, value); }
    void Apply();
    void Answer(const MessageSender& sender);
};

void StartVote(int type, int alliance, int subject, const char* text, int proposer, bool forced);
void CastVote(int vote, bool yes);  // by the local player
