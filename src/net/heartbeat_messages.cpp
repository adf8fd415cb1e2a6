#include "net/message_kinds.h"

namespace {

constexpr MessageKind Kinds[] = {
    {.id = ID_TICK_HEARTBEAT, .name = "ID_TICK_HEARTBEAT", .flags = AuthorityMessage},
    {.id = ID_ROLLBACK, .name = "ID_ROLLBACK", .flags = AuthorityMessage},
    {.id = ID_START_END_COUNTDOWN, .name = "ID_START_END_COUNTDOWN", .flags = AuthorityMessage},
};

}  // namespace

constexpr MessageFamily HeartbeatMessages = Kinds;
