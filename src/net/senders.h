#pragma once

// All messages that change the game for everybody. As a request a change goes to whoever decides; without, the head
// world tells all that it has happened.

#include "net/ai_setting_messages.h"
#include "net/construction_messages.h"
#include "net/diplomacy_messages.h"
#include "net/event_messages.h"
#include "net/explosion_messages.h"
#include "net/map_messages.h"
#include "net/network_frame.h"
#include "net/pause_messages.h"
#include "net/player_setting_messages.h"
#include "net/reserve_messages.h"
#include "net/script_messages.h"
#include "net/unit_creation_messages.h"
#include "net/unit_order_messages.h"
#include "net/unit_setting_messages.h"
#include "net/unit_state_messages.h"
#include "net/unit_supply_messages.h"
#include "net/vote_messages.h"
