#include "net/message_kinds.h"

namespace {

constexpr MessageKind Kinds[] = {
    {.id = ID_EVENT_NOTIFY, .name = "ID_EVENT_NOTIFY", .flags = AuthorityMessage},
    {.id = ID_EVENT_NOTIFY_TYPE, .name = "ID_EVENT_NOTIFY_TYPE", .flags = AuthorityMessage},
    {.id = ID_EVENT_NOTIFY_CITY, .name = "ID_EVENT_NOTIFY_CITY", .flags = AuthorityMessage},
    {.id = ID_EVENT_NOTIFY_TECH, .name = "ID_EVENT_NOTIFY_TECH", .flags = AuthorityMessage},
    {.id = ID_EVENT_FILTER, .name = "ID_EVENT_FILTER"},
    {.id = ID_EVENT_AUTOPAUSE, .name = "ID_EVENT_AUTOPAUSE"},
};

}  // namespace

constexpr MessageFamily EventMessages = Kinds;
