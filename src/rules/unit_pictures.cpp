/*
 * Holds the one shared set of map images, null until they are loaded.
 */
#include "rules/unit_pictures.h"

PathImages ThePathImages;
