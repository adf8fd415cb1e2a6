#include "net/message_kinds.h"

namespace {

constexpr MessageKind Kinds[] = {
    {.id = ID_MAP_REGION_UPDATE, .name = "ID_MAP_REGION_UPDATE", .flags = BlockingMessage | AuthorityMessage},
    {.id = ID_OWNERSHIP_MAP_READY, .name = "ID_OWNERSHIP_MAP_READY", .flags = BlockingMessage},
    {.id = ID_MAP_REBUILD, .name = "ID_MAP_REBUILD", .flags = BlockingMessage | AuthorityMessage},
};

}  // namespace

constexpr MessageFamily MapMessages = Kinds;
