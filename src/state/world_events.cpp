/*
 * Defines the one WorldEvents object that tellers and listeners share.
 */
#include "state/world_events.h"

WorldEvents Happened;
