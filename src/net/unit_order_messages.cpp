/*
 * Tabulates the kinds for paths and orders as UnitOrderMessages; those with a path carry
 * AuthorityMessage, the plain order BlockingMessage.
 */
#include "net/message_kinds.h"

namespace {

constexpr MessageKind Kinds[] = {
    {.id = ID_UNIT_SET_PATH, .name = "ID_UNIT_SET_PATH", .flags = AuthorityMessage},
    {.id = ID_UNIT_SET_ORDER, .name = "ID_UNIT_SET_ORDER", .flags = BlockingMessage},
    {.id = ID_UNIT_SET_PATH_AND_ORDER, .name = "ID_UNIT_SET_PATH_AND_ORDER", .flags = AuthorityMessage},
};

}  // namespace

constexpr MessageFamily UnitOrderMessages = Kinds;
