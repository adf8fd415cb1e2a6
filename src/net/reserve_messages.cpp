/*
 * Tabulates the two reserve message kinds as ReserveMessages; only taking a unit is a
 * BlockingMessage.
 */
#include "net/message_kinds.h"

namespace {

constexpr MessageKind Kinds[] = {
    {.id = ID_RESERVE_CHANGE, .name = "ID_RESERVE_CHANGE"},
    {.id = ID_TAKE_RESERVE_UNIT, .name = "ID_TAKE_RESERVE_UNIT", .flags = BlockingMessage},
};

}  // namespace

constexpr MessageFamily ReserveMessages = Kinds;
