#pragma once

// What the local player is told when others' relations to it change. Each is called before the change, in the world
// where it happens; the head world shows nothing.

constexpr int LeavingAllianceNotice = 4;  // in place of a relation
void RelationChangeNotice(int relation, int player, int other);
void AgreementMadeNotice(int kind, int player, int other);
void AgreementEndedNotice(int kind, int player, int other);
void ContributionNotice(int payer, int payee, float share);
void ContributionEndedNotice(int payer, int payee);

// Changes of relations that follow from a message wait for the end of the world's tick.
void QueueRelationChange(int player, int other, int relation, int parameter);
void ApplyQueuedRelationChanges();
