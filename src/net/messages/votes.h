#pragma once

#include <cstdint>

// Times are those of the session's clock, in milliseconds.
void StartVote(int type, int alliance, int subject, const char* text, int proposer, bool forced);
void CastVote(int vote, bool yes);  // by the local player
void RequestVoteResolution(int type, int value);

void SendVoteStart(int vote, int type, int alliance, int subject, const char* text, int proposer, bool forced,
                   int64_t time, bool request);
void SendVoteCast(int vote, int player, bool yes, bool request);
void SendVoteEnd(int vote, bool passed);
void SendVoteResolution(int type, int value, bool request);
