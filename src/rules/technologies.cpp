/*
 * Defines the global technology table that LoadTechnologies fills.
 */
#include "rules/technology.h"

TechnologyTable Technologies;
