/*
 * Makes the items of a production queue and carries them through text files and binary streams. An
 * item points to either a unit type or a missile type, and most functions choose by whether
 * unitType is set. Files name the type by its name, streams by its id. Ids of items are local:
 * making, copying and reading each draw a new one, and neither form stores it.
 */
#include "rules/construction_items.h"

#include <atomic>

#include "core/files/file.h"
#include "core/memory/bit_stream.h"
#include "core/text/parser.h"
#include "core/text/text.h"
#include "rules/missiles/values.h"
#include "rules/units/hosting.h"
#include "rules/units/pictures.h"
#include "rules/units/unit_type.h"
#include "state/player.h"
#include "state/units/unit_ids.h"

namespace {

// A production cost of 250 makes an item of 2.5.
constexpr float ItemCostUnit = 0.01f;
constexpr float NoTypeCost = 2147483648.0f;

int32_t NewItemId() {
    // Atomic, so that threads making items at once get different ids. The first is 1.
    static std::atomic<int32_t> last{0};
    return ++last;
}

ConstructionItem MakeItem(float productionCost, bool hold) {
    ConstructionItem item;
    item.id = NewItemId();
    item.totalCost = item.remainingCost = productionCost;
    item.hold = hold;
    return item;
}

}  // namespace

// A null type is allowed and gets the price NoTypeCost, but such an item must not reach the
// writers, GetIcon or GetPresentCost, which follow the missile pointer when there is no unit.
ConstructionItem InitUnitConstructionItem(UnitType* type, int player, bool hold) {
    ConstructionItem item = MakeItem(type ? GetTotalProductionCost(*type, player) * ItemCostUnit : NoTypeCost, hold);
    item.unitType = type;
    return item;
}

ConstructionItem InitMissileConstructionItem(MissileType* type, int player, bool hold) {
    ConstructionItem item =
        MakeItem(type ? GetDisplayedProductionCost(*type, player) * ItemCostUnit : NoTypeCost, hold);
    item.missileType = type;
    return item;
}

// The remaining cost is copied as it stands, so a copy of a half-paid item is half paid too. A
// hold is not passed on.
ConstructionItem CopyConstructionItem(const ConstructionItem& source) {
    ConstructionItem item = source;
    item.id = NewItemId();
    item.hold = false;
    return item;
}

bool ReadConstructionItem(ConstructionItem& item, Parser& reader, bool lenient) {
    item = {};
    item.id = NewItemId();
    reader.ExpectKeyword("ci");
    if (reader.MatchKeyword("unit"))
        item.unitType = FindUnitTypeByName(reader.ReadString(), !lenient);
    else if (reader.MatchKeyword("missile"))
        item.missileType = FindMissileTypeByName(reader.ReadString(), !lenient);
    // Read even when the name was not found, so that the reader has passed the whole item and can
    // go on behind it.
    item.totalCost = reader.ReadFloat();
    item.remainingCost = reader.ReadFloat();
    if (reader.MatchKeyword("opt")) item.opt = static_cast<uint8_t>(reader.ReadInt());
    return item.unitType || item.missileType;
}

void WriteConstructionItem(const ConstructionItem& item, FileStruct& file) {
    const std::string& name = item.unitType ? item.unitType->Name : item.missileType->Name;
    // Gives a line such as: ci unit "Tank" 2.500000 1.000000. The hold is not stored.
    file.Printf("ci %s \"%s\" %f %f", item.unitType ? "unit" : "missile", EscapeQuotedText(name).c_str(),
                item.totalCost, item.remainingCost);
    // Left out when 0, which is why the reader treats it as optional.
    if (item.opt) file.Printf(" opt %d", item.opt);
    file.Printf("\n");
}

// The fields must come in the order of WriteConstructionItemStream. A stream that ends early gives
// false and leaves the item partly filled.
bool ReadConstructionItemStream(ConstructionItem& item, BitStream& stream) {
    item = {};
    item.id = NewItemId();
    int32_t typeId = 0;
    if (!stream.ReadInt32(typeId) || !stream.ReadFloat(item.totalCost) || !stream.ReadFloat(item.remainingCost) ||
        !stream.ReadByte(item.opt))
        return false;
    // Units and missiles share one range of ids, so the number alone tells which list to search.
    if (IsUnitTypeId(typeId))
        item.unitType = FindUnitTypeById(typeId);
    else
        item.missileType = FindMissileTypeById(typeId);
    return item.unitType || item.missileType;
}

void WriteConstructionItemStream(const ConstructionItem& item, BitStream& stream) {
    stream.WriteUInt32(item.unitType ? item.unitType->Id : item.missileType->Id);
    stream.WriteFloat(item.totalCost);
    stream.WriteFloat(item.remainingCost);
    stream.WriteByte(item.opt);
}

// Missiles show the picture of their companion, so the definitions must be loaded.
const AtlasSprite* GetIcon(const ConstructionItem& item) {
    const UnitType* type = item.unitType ? item.unitType : item.missileType->CompanionUnitType;
    return GetRoundIconForPlayer(*type, LocalPlayer);
}

// What the item costs now, which research may have changed since it was ordered.
float GetPresentCost(const ConstructionItem& item, int player) {
    // The same formula as when the item was made; the item's own totalCost stays as it was.
    return (item.unitType ? GetTotalProductionCost(*item.unitType, player)
                          : GetDisplayedProductionCost(*item.missileType, player)) *
           ItemCostUnit;
}
