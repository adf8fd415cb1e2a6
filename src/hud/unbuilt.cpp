#include "core/unbuilt.h"

#include "hud/hud_skin.h"

AtlasSprite* SkinSpriteTable[SkinElementCount];
SkinOffset SkinOffsetTable[SkinElementCount];

void LoadHudSkin(const char*) { UNBUILT(); }

AtlasSprite* FindHudSkinElement(const char*) {
    UNBUILT();
    return nullptr;
}

void RegisterHudSkinElementNames(Parser&) { UNBUILT(); }

void FreeHudSkinSprite(AtlasSprite*) { UNBUILT(); }
