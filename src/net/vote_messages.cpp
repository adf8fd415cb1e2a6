/*
 * Gathers four vote message kinds into one constant family, in which only ID_VOTE_END carries the
 * AuthorityMessage flag.
 */
#include "net/message_kinds.h"

namespace {

constexpr MessageKind Kinds[] = {
    {.id = ID_VOTE_START, .name = "ID_VOTE_START"},
    {.id = ID_VOTE_CAST, .name = "ID_VOTE_CAST"},
    {.id = ID_VOTE_END, .name = "ID_VOTE_END", .flags = AuthorityMessage},
    {.id = ID_VOTE_RESOLUTION, .name = "ID_VOTE_RESOLUTION"},
};

}  // namespace

constexpr MessageFamily VoteMessages = Kinds;
