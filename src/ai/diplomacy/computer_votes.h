#pragma once

#include <array>
#include <cstdint>

#include "players/votes.h"
#include "state/alliance.h"
#include "state/player.h"

class BitExchange;
class FileStruct;
class Parser;
struct Technology;

// When a computer player may propose something again, in ticks, and what its later waits are multiplied by.
struct VotingTimer {
    int32_t ticks = -1;
    float multiplier = 1;
};
struct VotingTimers {
    ByPlayer<VotingTimer> alliance;                    // towards a player
    std::array<VotingTimer, AlliancePolicies> policy;  // by policy
    std::array<VotingTimer, VoteTypes> geneva;         // by vote of all players
};
extern ByPlayer<VotingTimers> AIVoting;
void ReadAIVotingWeights(Parser& reader, int player);
void WriteAIVotingWeights(FileStruct& file, int player);
void ExchangeVotingTimers(BitExchange& form);

void RollAllianceVoteTimer(int player, int other);
void RollPolicyVoteTimer(int player, bool urgent, int policy);
void RollReleaseTimer(int player, int voteType);

bool DecideComputerVote(const DiplomaticVote& vote, int player);
void AgeComputerVoteMemory();  // before each tick of the reference world
// Whether the player's strategy has no use for the technology; if it has one, `low` tells whether it is a poor one.
bool TechnologyNotWanted(int player, const Technology* technology, bool& low);
