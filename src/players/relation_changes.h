#pragma once

#include <utility>

#include "core/memory/player_set.h"

// The one way between war, peace, partnership and permanent alliance, with all that follows. It runs once in each
// world: scripts hear of it from the head world; statistics, computer players and war plans from the reference world.
// The cease-fire after a war lasts `duration` ticks at least.
void SetRelation(int player, int other, int relation, int duration, bool tiedGoWithOther);
// Who goes with whom when a partnership breaks. Allies who are equally close to both go with `other` if tied to it,
// else they part in turn.
std::pair<PlayerSet, PlayerSet> PartSides(int player, int other, bool tiedGoWithOther);
void ExtendCeaseFire(int player, int other, int duration);  // a peace treaty
// The player's forces must leave the other's territory.
void OrderWithdrawal(int player, int other);
void LeaveAlliance(int player);
void Surrender(int player);
// Changes of relations that follow from a message wait for the end of the world's tick. Where the game isn't decided
// they come to nothing.
void QueueRelationChange(int player, int other, int relation, int parameter);
void ApplyQueuedRelationChanges();
void DiscardQueuedRelationChanges();
