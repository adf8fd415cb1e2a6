#include "core/unbuilt.h"

#include "ui/cursors.h"

void InitMouseCursors() { UNBUILT(); }
