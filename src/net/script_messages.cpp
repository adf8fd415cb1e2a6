#include "net/message_kinds.h"

namespace {

constexpr MessageKind Kinds[] = {
    {.id = ID_SCRIPT_STATE, .name = "ID_SCRIPT_STATE", .flags = BlockingMessage | AuthorityMessage},
    {.id = ID_SCRIPT_ACTION, .name = "ID_SCRIPT_ACTION", .flags = BlockingMessage | AuthorityMessage},
    {.id = ID_SCRIPT_SUSPEND, .name = "ID_SCRIPT_SUSPEND", .flags = AuthorityMessage},
    {.id = ID_SCRIPT_SET_VARIABLE, .name = "ID_SCRIPT_SET_VARIABLE", .flags = BlockingMessage | AuthorityMessage},
    {.id = ID_SCRIPT_VARIABLE_REFS, .name = "ID_SCRIPT_VARIABLE_REFS", .flags = BlockingMessage | AuthorityMessage},
    {.id = ID_SCRIPT_ADD_VARIABLES, .name = "ID_SCRIPT_ADD_VARIABLES", .flags = BlockingMessage | AuthorityMessage},
    {.id = ID_SCRIPT_FLAGS, .name = "ID_SCRIPT_FLAGS", .flags = AuthorityMessage},
};

}  // namespace

constexpr MessageFamily ScriptMessages = Kinds;
