/*
 * Tabulates message kinds for a player's own settings as PlayerSettingMessages; only
 * ID_SET_TARGET_DEFCON is flagged, as a BlockingMessage, and decode and apply stay at their
 * defaults.
 */
#include "net/message_kinds.h"

namespace {

constexpr MessageKind Kinds[] = {
    {.id = ID_SET_AP_SPLIT, .name = "ID_SET_AP_SPLIT"},
    {.id = ID_ESPIONAGE_SETTINGS, .name = "ID_ESPIONAGE_SETTINGS"},
    {.id = ID_RESEARCH_UPDATE, .name = "ID_RESEARCH_UPDATE"},
    {.id = ID_INTELLIGENCE_UPDATE, .name = "ID_INTELLIGENCE_UPDATE"},
    {.id = ID_SET_TARGET_DEFCON, .name = "ID_SET_TARGET_DEFCON", .flags = BlockingMessage},
};

}  // namespace

constexpr MessageFamily PlayerSettingMessages = Kinds;
