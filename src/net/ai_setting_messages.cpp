/*
 * Pairs the ids of five ID_AI_SET messages with their names in a constant table, offered to other
 * code as the message family AISettingMessages.
 */
#include "net/message_kinds.h"

namespace {

constexpr MessageKind Kinds[] = {
    {.id = ID_AI_SET_DISABLED_WEAPONS, .name = "ID_AI_SET_DISABLED_WEAPONS"},
    {.id = ID_AI_SET_ATTACKERS, .name = "ID_AI_SET_ATTACKERS"},
    {.id = ID_AI_SET_FORCE_SETTING, .name = "ID_AI_SET_FORCE_SETTING"},
    {.id = ID_AI_SET_LIMITED_ATTACK, .name = "ID_AI_SET_LIMITED_ATTACK"},
    {.id = ID_AI_SET_BLOCKED_ATTACK, .name = "ID_AI_SET_BLOCKED_ATTACK"},
};

}  // namespace

constexpr MessageFamily AISettingMessages = Kinds;
