/*
 * Defines the shared MixedWeaponConfig pointer, null until it is set.
 */
#include "rules/weapon_config.h"

WeaponConfig* MixedWeaponConfig = nullptr;
