/*
 * Tabulates the kinds that change a unit's settings as UnitSettingMessages; ID_UNIT_UPDATE_STATE
 * is a BlockingMessage, ID_UNIT_CHANGE_TYPE an AuthorityMessage, and the others have no flag.
 */
#include "net/message_kinds.h"

namespace {

constexpr MessageKind Kinds[] = {
    {.id = ID_UNIT_PATROL_ENABLED_STATE, .name = "ID_UNIT_PATROL_ENABLED_STATE"},
    {.id = ID_UNIT_SET_AUTO_STATE, .name = "ID_UNIT_SET_AUTO_STATE"},
    {.id = ID_UNIT_UPDATE_STATE, .name = "ID_UNIT_UPDATE_STATE", .flags = BlockingMessage},
    {.id = ID_UNIT_SET_PATROL_POINTS, .name = "ID_UNIT_SET_PATROL_POINTS"},
    {.id = ID_UNIT_CHANGE_TYPE, .name = "ID_UNIT_CHANGE_TYPE", .flags = AuthorityMessage},
    {.id = ID_UNIT_SET_NAME, .name = "ID_UNIT_SET_NAME"},
};

}  // namespace

constexpr MessageFamily UnitSettingMessages = Kinds;
