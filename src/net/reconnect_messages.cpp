/*
 * Tabulates the message kinds for a full sync and for coming back into a game as
 * ReconnectMessages.
 */
#include "net/message_kinds.h"

namespace {

// ID_FULL_SYNC and the two answers to a reconnect request carry AuthorityMessage; the requests and
// ID_RECONNECT_FULL_SYNC don't.
constexpr MessageKind Kinds[] = {
    {.id = ID_FULL_SYNC_REQUEST, .name = "ID_FULL_SYNC_REQUEST"},
    {.id = ID_FULL_SYNC, .name = "ID_FULL_SYNC", .flags = AuthorityMessage},
    {.id = ID_RECONNECT_REQUEST, .name = "ID_RECONNECT_REQUEST"},
    {.id = ID_RECONNECT_ACCEPTED, .name = "ID_RECONNECT_ACCEPTED", .flags = AuthorityMessage},
    {.id = ID_RECONNECT_REQUEST_DECLINED, .name = "ID_RECONNECT_REQUEST_DECLINED", .flags = AuthorityMessage},
    {.id = ID_RECONNECT_FULL_SYNC, .name = "ID_RECONNECT_FULL_SYNC"},
};

}  // namespace

constexpr MessageFamily ReconnectMessages = Kinds;
