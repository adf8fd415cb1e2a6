/*
 * Tabulates the message kinds that report what becomes of a unit, such as its host, health,
 * visibility and shots, under the name UnitStateMessages.
 */
#include "net/message_kinds.h"

namespace {

// Nearly the whole table carries AuthorityMessage; ID_UNIT_DESTROY, ID_UNIT_UPDATE_LAST_ATTACKED,
// ID_UNIT_SET_KNOWN_POSITION and ID_MISC_UPDATE are the exceptions, and BlockingMessage doesn't
// occur. The name is a plain string beside the id, so whoever renames a kind has to change both.
constexpr MessageKind Kinds[] = {
    {.id = ID_UNIT_DESTROY, .name = "ID_UNIT_DESTROY"},
    {.id = ID_UNIT_LEAVE_HOST, .name = "ID_UNIT_LEAVE_HOST", .flags = AuthorityMessage},
    {.id = ID_UNIT_ENTER_HOST, .name = "ID_UNIT_ENTER_HOST", .flags = AuthorityMessage},
    {.id = ID_UNIT_VISIBILITY, .name = "ID_UNIT_VISIBILITY", .flags = AuthorityMessage},
    {.id = ID_UNIT_UPDATE_DELAYS, .name = "ID_UNIT_UPDATE_DELAYS", .flags = AuthorityMessage},
    {.id = ID_UNIT_UPDATE_LAST_ATTACKED, .name = "ID_UNIT_UPDATE_LAST_ATTACKED"},
    {.id = ID_UNIT_FIRE, .name = "ID_UNIT_FIRE", .flags = AuthorityMessage},
    {.id = ID_BEAM_START, .name = "ID_BEAM_START", .flags = AuthorityMessage},
    {.id = ID_UNIT_CHANGE_HOST, .name = "ID_UNIT_CHANGE_HOST", .flags = AuthorityMessage},
    {.id = ID_UNIT_SET_KNOWN_POSITION, .name = "ID_UNIT_SET_KNOWN_POSITION"},
    {.id = ID_IN_RANGE_CHANGE, .name = "ID_IN_RANGE_CHANGE", .flags = AuthorityMessage},
    {.id = ID_BLOCKER_CHANGE, .name = "ID_BLOCKER_CHANGE", .flags = AuthorityMessage},
    {.id = ID_UNIT_CHANGE_OCCUPIED_SINCE, .name = "ID_UNIT_CHANGE_OCCUPIED_SINCE", .flags = AuthorityMessage},
    {.id = ID_UNIT_UPDATE_HEALTH, .name = "ID_UNIT_UPDATE_HEALTH", .flags = AuthorityMessage},
    {.id = ID_UNIT_MISSILE_SETTING, .name = "ID_UNIT_MISSILE_SETTING", .flags = AuthorityMessage},
    {.id = ID_MISC_UPDATE, .name = "ID_MISC_UPDATE"},
};

}  // namespace

constexpr MessageFamily UnitStateMessages = Kinds;
