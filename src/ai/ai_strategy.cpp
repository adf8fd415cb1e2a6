/*
 * Defines a mask of categories that each thread has for itself, starting at zero.
 */
#include "ai/ai_strategy.h"

thread_local uint32_t ExcludedAICategories = 0;
