/*
 * Defines the two weapon category tables that reading the missile definitions fills.
 */
#include "rules/missile_type.h"

std::vector<WeaponCategory> GenevaCategories;
std::vector<WeaponCategory> AICategories;
