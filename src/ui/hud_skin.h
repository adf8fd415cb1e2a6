#pragma once

#include <string>

// clang-format off
// The numbered elements of the interface skin. The skin file may give a name for its number.
enum SkinElement : int {
#define SKIN(name) name,
#include "ui/skin_elements.inc"
#undef SKIN
    SkinElementCount
};
// clang-format on

struct AtlasSprite;
class Parser;

// A layout constant that the skin file gives for an element, in unscaled pixels.
struct SkinOffset {
    int x = 0, y = 0;
};

// The skin by element number. A slot without a sprite draws nothing.
extern AtlasSprite* SkinSpriteTable[SkinElementCount];
extern SkinOffset SkinOffsetTable[SkinElementCount];
inline const AtlasSprite* Skin(int element) { return SkinSpriteTable[element]; }
float SkinWidth(int element);  // in pixels
float SkinHeight(int element);

// Reads a skin file over what earlier files brought: elements that it does not mention keep what they have, but
// elements with a free name all go first. Then the mouse cursors take their new sprites.
// In place of one that is missing the usual one is read, and the player is told as soon as there is a screen to do it.
void LoadHudSkin(const char* path);
void TellMissingSkin();

// Puts a map's own skin in force over the player's usual one, or with no name that one alone.
void UseHudSkin(const std::string& ownOfMap);

// The sprite that the skin file defines under a free name, in any case, or none. The sprite stays where it is for the
// whole run; it draws nothing while the current skin lacks it.
AtlasSprite* FindHudSkinElement(const char* name);

void RegisterHudSkinElementNames(Parser& reader);
