/*
 * Tabulates the message kinds for new units as UnitCreationMessages; the two that create are
 * BlockingMessage, deploying has no flag.
 */
#include "net/message_kinds.h"

namespace {

constexpr MessageKind Kinds[] = {
    {.id = ID_CREATE_UNIT, .name = "ID_CREATE_UNIT", .flags = BlockingMessage},
    {.id = ID_CREATE_UNIT_GROUP, .name = "ID_CREATE_UNIT_GROUP", .flags = BlockingMessage},
    {.id = ID_UNIT_DEPLOY, .name = "ID_UNIT_DEPLOY"},
};

}  // namespace

constexpr MessageFamily UnitCreationMessages = Kinds;
