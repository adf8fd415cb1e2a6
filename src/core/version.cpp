#include "core/version.h"

int LoadedSaveVersion = SaveVersion;

bool IsAcceptedSaveVersion(int version) { return version == SaveVersion || version == -1; }
