#pragma once

#include "state/construction_item.h"

// The production queue. Whoever decides changes it and sends the whole queue to all.
void SendConstructionQueue(int player, const ConstructionQueue& items, bool answer, bool request);
void RequestConstruction(int player, const ConstructionItem& item, bool front, int count);
void RequestConstructionRemove(int player, const ConstructionItem& item);  // one of the player's queue
void RequestConstructionMove(int player, const ConstructionItem& item);    // to the front
// Items that the local player's queue has got already.
void AppendConstructionItems(const ConstructionQueue& items);
void AnswerConstructionRequests();  // of other players' programs, after all that they sent
