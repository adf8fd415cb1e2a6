/*
 * Tabulates the kinds for weapons and stores as UnitSupplyMessages; the weapon configuration and
 * both refills are BlockingMessage, the two that choose a missile have no flag.
 */
#include "net/message_kinds.h"

namespace {

constexpr MessageKind Kinds[] = {
    {.id = ID_UNIT_SET_WEAPON_CONFIG, .name = "ID_UNIT_SET_WEAPON_CONFIG", .flags = BlockingMessage},
    {.id = ID_UNIT_REFILL_STORAGE, .name = "ID_UNIT_REFILL_STORAGE", .flags = BlockingMessage},
    {.id = ID_UNIT_REFILL, .name = "ID_UNIT_REFILL", .flags = BlockingMessage},
    {.id = ID_SWITCH_MISSILE, .name = "ID_SWITCH_MISSILE"},
    {.id = ID_SET_DEFAULT_MISSILE, .name = "ID_SET_DEFAULT_MISSILE"},
};

}  // namespace

constexpr MessageFamily UnitSupplyMessages = Kinds;
