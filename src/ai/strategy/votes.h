#pragma once

struct AIStrategy;

// What computer players propose on their own: alliances, their policies, and votes of all players.

void ResetAIGlobals();  // the voting timers, and the map's switch for invasions
void CountDownVotingTimers();
void RunAIAllianceDecisions();
// By the rules of this game: whoever runs away with the score loses his partners.
bool IsTooStrongForPartners(int player);
// Against a player who runs away with the score.
void FormCoalitionAgainst(int leader);

// To lift a ban that stands in the strategy's way.
void ProposeTechnologyVote(const AIStrategy& strategy);
void ProposeWeaponVote(const AIStrategy& strategy);
