/*
 * Tabulates the message kinds for players who leave or lag, for ratings and for some neighbours
 * such as the selection group, under the name RatingMessages; all of them keep the default flags,
 * decoder and apply function.
 */
#include "net/message_kinds.h"

namespace {

constexpr MessageKind Kinds[] = {
    {.id = ID_CLIENT_DISCONNECTED, .name = "ID_CLIENT_DISCONNECTED"},
    {.id = ID_PEER_LAGGING, .name = "ID_PEER_LAGGING"},
    {.id = ID_RATING_FLAGS, .name = "ID_RATING_FLAGS"},
    {.id = ID_LEAVE_SLOT, .name = "ID_LEAVE_SLOT"},
    {.id = ID_PLAYER_RATING, .name = "ID_PLAYER_RATING"},
    {.id = ID_REPORT_MAXIMUM, .name = "ID_REPORT_MAXIMUM"},
    {.id = ID_SET_SESSION_WORD, .name = "ID_SET_SESSION_WORD"},
    {.id = ID_PLAYER_SURRENDER, .name = "ID_PLAYER_SURRENDER"},
    {.id = ID_DESTROY_RETIRED_UNITS, .name = "ID_DESTROY_RETIRED_UNITS"},
    {.id = ID_SELECTION_GROUP, .name = "ID_SELECTION_GROUP"},
};

}  // namespace

constexpr MessageFamily RatingMessages = Kinds;
