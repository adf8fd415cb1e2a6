#include "net/message_kinds.h"

namespace {

constexpr MessageKind Kinds[] = {
    {.id = ID_RELATION_CHANGE, .name = "ID_RELATION_CHANGE", .flags = BlockingMessage},
    {.id = ID_ALLIANCE_UPDATE, .name = "ID_ALLIANCE_UPDATE"},
    {.id = ID_PAYMENT, .name = "ID_PAYMENT", .flags = BlockingMessage},
    {.id = ID_OFFER, .name = "ID_OFFER"},
    {.id = ID_SET_AGREEMENT, .name = "ID_SET_AGREEMENT"},
};

}  // namespace

constexpr MessageFamily DiplomacyMessages = Kinds;
