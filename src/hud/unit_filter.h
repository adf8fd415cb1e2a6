#pragma once

struct FilterDialogHover;
struct Unit;
struct UnitFilter;
struct UnitType;

// Whether the map's unit filter lets the unit be seen.
bool PassesRangeDisplayFilter(const Unit& unit);

// Bits of UnitFilter::FilterBitscale. A type passes with one of each of the three groups.
enum FilterCategory {
    FilterImmobile = 0,
    FilterMobile = 1,
    FirstClassFilter = 2,   // ground, naval, under water, air, space
    FirstWeaponFilter = 7,  // by the kind of its weapons
    FilterUnarmed = 12,
    FilterCategoryCount
};
bool PassesCategories(const UnitType& type, int categories);
void SetCategory(UnitFilter& filter, int category, bool on);           // with the types that it concerns
bool HandleClick(UnitFilter& filter, const FilterDialogHover& hover);  // false when it hit nothing
