/*
 * Lists six message ids with their names, from ping and chat to the rating result, as the family
 * ChatMessages.
 */
#include "net/message_kinds.h"

namespace {

constexpr MessageKind Kinds[] = {
    {.id = ID_PING, .name = "ID_PING"},
    {.id = ID_PONG, .name = "ID_PONG"},
    {.id = ID_SAVE_REPLAY, .name = "ID_SAVE_REPLAY"},
    {.id = ID_MAP_CELL_AREA, .name = "ID_MAP_CELL_AREA"},
    {.id = ID_CHAT, .name = "ID_CHAT"},
    {.id = ID_RATING_RESULT, .name = "ID_RATING_RESULT"},
};

}  // namespace

constexpr MessageFamily ChatMessages = Kinds;
