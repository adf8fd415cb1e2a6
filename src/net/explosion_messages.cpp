#include "net/message_kinds.h"

namespace {

constexpr MessageKind Kinds[] = {
    {.id = ID_EXPLOSION_RESULT, .name = "ID_EXPLOSION_RESULT", .flags = AuthorityMessage},
    {.id = ID_BEAM_RESULT, .name = "ID_BEAM_RESULT", .flags = AuthorityMessage},
};

}  // namespace

constexpr MessageFamily ExplosionMessages = Kinds;
