/*
 * Tabulates the message kinds of the game room as ReadyMade entries of id, name and flags, under
 * the name RoomMessages.
 */
#include "net/message_kinds.h"

namespace {

// ID_GAME_INFO, ID_ASSIGN_PLAYER_SLOT and ID_START_GAME carry AuthorityMessage. The requests and
// choices that players make stay without it, so a new entry needs a decision about which side it
// comes from.
constexpr MessageKind Kinds[] = {
    {.id = ID_GAME_INFO_REQUEST, .name = "ID_GAME_INFO_REQUEST"},
    {.id = ID_GAME_INFO, .name = "ID_GAME_INFO", .flags = AuthorityMessage},
    {.id = ID_PLAYER_READY, .name = "ID_PLAYER_READY"},
    {.id = ID_ROOM_CHANGE_REQUEST, .name = "ID_ROOM_CHANGE_REQUEST"},
    {.id = ID_ASSIGN_PLAYER_SLOT, .name = "ID_ASSIGN_PLAYER_SLOT", .flags = AuthorityMessage},
    {.id = ID_START_GAME, .name = "ID_START_GAME", .flags = AuthorityMessage},
    {.id = ID_CLIENT_STARTED, .name = "ID_CLIENT_STARTED"},
    {.id = ID_ROOM_CHOOSE_MAP_SIDE, .name = "ID_ROOM_CHOOSE_MAP_SIDE"},
    {.id = ID_ROOM_SIDE_SETUP, .name = "ID_ROOM_SIDE_SETUP"},
    {.id = ID_PLAYER_DISTRIBUTION, .name = "ID_PLAYER_DISTRIBUTION"},
    {.id = ID_ROOM_CHOOSE_PORTRAIT, .name = "ID_ROOM_CHOOSE_PORTRAIT"},
};

}  // namespace

constexpr MessageFamily RoomMessages = Kinds;
