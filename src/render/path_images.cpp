/*
 * Looks up the skin's images for paths and orders by name and keeps the pointers in one global
 * set, and in unit types that name an icon of their own.
 */
#include "render/path_images.h"

#include "rules/units/unit_type.h"
#include "ui/hud_skin.h"

PathImages ThePathImages;

void LoadPathImages() {
    PathImages& images = ThePathImages;
    images.direction = FindHudSkinElement("path/direction");
    images.directionError = FindHudSkinElement("path/direction_err");
    images.attack = FindHudSkinElement("path/attack");
    images.nuclearAttack = FindHudSkinElement("path/attack nuclear");
    images.follow = FindHudSkinElement("path/follow");
    images.patrolPath = FindHudSkinElement("path/patrol path");
    images.patrolPoint = FindHudSkinElement("path/PatrolPoints");
    images.landPatrolPoint = FindHudSkinElement("path/PatrolPointsLand");
    images.launch = FindHudSkinElement("path/launch STD");
    // Types must be listed before this runs: one added later would not get its icon.
    for (UnitType* type : UnitTypes())
        if (!type->LaunchMePathIcon.empty())
            type->LaunchMePathIconElement = FindHudSkinElement(type->LaunchMePathIcon.c_str());
}
