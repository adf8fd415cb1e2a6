/*
 * Defines the settings that hold for all unit types; ResetSettings repeats several of these values
 * and must agree with them.
 */
#include "rules/unit_type.h"

UnitType* CityUnitType = nullptr;
float GlobalSpeedModifier = 1;
float GlobalAircraftLaunchDelayModifier = 1;
float GlobalMissileLaunchDelayModifier = 1;
float GlobalCitySizeModifier = 1;
float MinTimeToOccupyCity = 0;
// In ticks, 60 to a second, so this is 900 seconds.
float MaxTimeToOccupyCity = 54000;
float MinTimeToOccupyUnit = 0;
float CityOccupationMultPerPercent = 3600;
bool UseAbsolutePopulationForOccupationTime = false;
int32_t MinMissilesPerTarget = 2;
int32_t MaxMissilesPerTarget = 1024;
