#pragma once

// All messages that change the game for everybody. As a request a change goes to whoever decides; without, the head
// world tells all that it has happened.

#include "net/messages/ai_settings.h"
#include "net/messages/construction.h"
#include "net/messages/diplomacy.h"
#include "net/messages/events.h"
#include "net/messages/explosions.h"
#include "net/messages/map.h"
#include "net/messages/pause.h"
#include "net/messages/player_settings.h"
#include "net/messages/reserve.h"
#include "net/messages/scripts.h"
#include "net/messages/sight.h"
#include "net/messages/unit_creation.h"
#include "net/messages/unit_orders.h"
#include "net/messages/unit_settings.h"
#include "net/messages/unit_states.h"
#include "net/messages/unit_supply.h"
#include "net/messages/votes.h"
#include "net/network_game.h"
