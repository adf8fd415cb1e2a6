#include "core/unbuilt.h"

#include "effects/explosion_type.h"

ExplosionType* FindExplosionTypeByName(std::string_view) {
    UNBUILT();
    return {};
}
