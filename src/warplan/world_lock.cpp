#include "warplan/world_lock.h"

std::mutex WarPlanWorldMutex;
