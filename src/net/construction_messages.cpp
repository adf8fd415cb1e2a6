#include "net/message_kinds.h"

namespace {

constexpr MessageKind Kinds[] = {
    {.id = ID_CONSTRUCTION_QUEUE, .name = "ID_CONSTRUCTION_QUEUE"},
    {.id = ID_CONSTRUCTION_REMOVE, .name = "ID_CONSTRUCTION_REMOVE"},
    {.id = ID_CONSTRUCTION_REQUEST, .name = "ID_CONSTRUCTION_REQUEST"},
    {.id = ID_CONSTRUCTION_MOVE, .name = "ID_CONSTRUCTION_MOVE"},
    {.id = ID_CONSTRUCTION_APPEND, .name = "ID_CONSTRUCTION_APPEND"},
};

}  // namespace

constexpr MessageFamily ConstructionMessages = Kinds;
