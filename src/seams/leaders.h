#pragma once

// "ai" answers, on offers and votes in ai/diplomacy. A nation may be led by a computer: it is told what happens to it,
// and asked what it wants. Who has no strategy learns nothing and says no.

#include <cstdint>
#include <memory>

struct DiplomaticOffer;
struct DiplomaticVote;
struct GlobePoint;
struct Technology;
struct Unit;

// ---- What it is told ----
void NoteResearchDone(int player);                            // the strategy looks at its weapons again
void NoteConstructionDone(int player);                        // it chooses its next production
void NoteTechnologySeen(int player, Technology* technology);  // it may want it too
void NoteAttackedWith(int player, Technology* technology);
void MarkAIStrategiesForReplan();  // the rules have changed
void RequestReplan(int player);    // plans are made anew, and the next thought begins, at once

void OnRelationChanged(int player, int other);  // it makes new plans
void ForgetPlayer(int player, int other);       // in peace: plans against that player go
void BeginWar(int player, int other);           // what happened before it counts as its first events
void ForgetLimitedAttack(int player, int other);
void EditForcedDefenceRegions(int player, int region, bool remove);

void OnRegionInvaded(int player, int region);  // by forces that can take it
void OnRegionWon(int player, int region);
void OnRegionLost(int player);
void ResetAIPlanPointReferences();  // before the places are sorted by new owners

void NoteAttackingPlayer(int player, int attacker, bool postEvent, int region);
void RecordDefenceKill(int player, const Unit& killer, const Unit& lost);
void RecordSightedDefence(int player, const Unit& unit);
void ClearBlockedZones(int player, uint32_t typeMask);  // its zones forget these types: bit n stands for number n + 1

// ---- What it is asked ----
void StampStrategyUnits(int player, int slot, int64_t stamp);  // marks the units that its plans and missions refer to
bool MayAttackPlayer(int player, int other);                   // whether the player's strategy allows it
// On an intruder with whom there is no war; the first time begins it.
bool RequestAttackApproval(int player, int target);
bool GetForceGroupDestination(const Unit& unit, GlobePoint& point);  // false when its force group has none
bool HasProductionBonus(int player);                                 // the strategy doubles its production

// ---- Offers and votes ----
void Decide(const std::shared_ptr<DiplomaticOffer>& offer);  // the computer player that receives it answers
void DrawConsequences(const DiplomaticOffer& offer);         // for who began the negotiation: a refusal may mean war
// Whoever decides the game lets them answer an open vote: when they have made up their minds, or now.
void LetComputerPlayersVote(DiplomaticVote& vote, bool now);
void ClearComputerVoteMemory();
void RememberPolicyVote(const DiplomaticVote& vote, bool passed);
void RollReleaseTimers(int voteType, int dueBelow);  // for those who may propose it sooner than in so many ticks
