#pragma once

struct AtlasSprite;

// Images of paths and orders on the map.
struct PathImages {
    const AtlasSprite* direction = nullptr;
    const AtlasSprite* directionError = nullptr;
    const AtlasSprite* attack = nullptr;
    const AtlasSprite* nuclearAttack = nullptr;
    const AtlasSprite* follow = nullptr;
    const AtlasSprite* patrolPath = nullptr;
    const AtlasSprite* patrolPoint = nullptr;
    const AtlasSprite* landPatrolPoint = nullptr;
    const AtlasSprite* launch = nullptr;  // of types without one of their own
};
extern PathImages ThePathImages;
void LoadPathImages();
