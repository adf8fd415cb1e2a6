/*
 * Defines the one set of events that tellers and listeners share.
 */
#include "session/world_events.h"

WorldEvents Happened;
