#pragma once

#include <vector>

#include "state/construction_item.h"

std::vector<const void*> ListTypes(const ConstructionQueue& queue);

// What a player lets be built shows at once.
bool AppendConstructionItem(int player, ConstructionItem item);  // false when the queue is full
// Both take the item by its id, and give the one that it stood before when the two could be merged, else null.
ConstructionItem* RemoveConstructionItem(int player, int item);
ConstructionItem* MoveConstructionItemToFront(int player, int item);
