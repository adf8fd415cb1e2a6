#include "core/unbuilt.h"


