#include "core/unbuilt.h"
