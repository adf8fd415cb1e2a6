#pragma once

#include "state/construction_item.h"

class BitStream;
class FileStruct;
class Parser;
struct AtlasSprite;

// The production queue's items: their price, and their form in files and messages.
ConstructionItem InitUnitConstructionItem(UnitType* type, int player, bool hold);
ConstructionItem InitMissileConstructionItem(MissileType* type, int player, bool hold);
ConstructionItem CopyConstructionItem(const ConstructionItem& source);  // with an id of its own

// A read gives false when the item names nothing that exists; such an item must not enter a queue.
bool ReadConstructionItem(ConstructionItem& item, Parser& reader, bool lenient);
void WriteConstructionItem(const ConstructionItem& item, FileStruct& file);
bool ReadConstructionItemStream(ConstructionItem& item, BitStream& stream);
void WriteConstructionItemStream(const ConstructionItem& item, BitStream& stream);

const AtlasSprite* GetIcon(const ConstructionItem& item);  // round, for the local player

// What the item costs now, which research may have changed since it was ordered.
float GetPresentCost(const ConstructionItem& item, int player);
