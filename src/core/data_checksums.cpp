/*
 * Defines the program's one LoadedChecksums object, which starts value-initialised.
 */
#include "core/data_checksums.h"

DataChecksums LoadedChecksums{};
