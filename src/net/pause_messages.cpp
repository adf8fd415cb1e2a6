/*
 * Tabulates the message kinds for pausing and game speed under the name PauseMessages;
 * ID_PAUSE_REPLY alone carries AuthorityMessage, and no entry sets a decoder or an apply function.
 */
#include "net/message_kinds.h"

namespace {

constexpr MessageKind Kinds[] = {
    {.id = ID_PLAYER_PAUSED, .name = "ID_PLAYER_PAUSED"},
    {.id = ID_PLAYER_RESUMED, .name = "ID_PLAYER_RESUMED"},
    {.id = ID_PLAYER_GAME_SPEED, .name = "ID_PLAYER_GAME_SPEED"},
    {.id = ID_PAUSE_REQUEST, .name = "ID_PAUSE_REQUEST"},
    {.id = ID_PAUSE_REPLY, .name = "ID_PAUSE_REPLY", .flags = AuthorityMessage},
    {.id = ID_PAUSE_CONFIRM, .name = "ID_PAUSE_CONFIRM"},
};

}  // namespace

constexpr MessageFamily PauseMessages = Kinds;
