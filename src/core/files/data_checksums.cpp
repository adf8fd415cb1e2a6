/*
 * Holds the program's one set of data checksums, zero at first.
 */
#include "core/files/data_checksums.h"

DataChecksums LoadedChecksums{};
