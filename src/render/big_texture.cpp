#include "render/big_texture.h"

int GetReliefStartWidth(const BigTexture& set) {
    for (const BigTexture::Level& level : set.Levels)
        if (level.hasRelief) return level.width;
    return 1 << 26;
}

bool LevelHasRelief(const BigTexture& set, float width) {
    for (const BigTexture::Level& level : set.Levels)
        if (level.width >= width) return level.hasRelief;
    return !set.Levels.empty() && set.Levels.back().hasRelief;
}
