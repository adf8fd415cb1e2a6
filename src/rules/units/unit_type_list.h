#pragma once

struct UnitTypeCountNode;

// Whether units in stock deploy by themselves now, or within 12,000 ticks.
bool IsAutoDeployDue(const UnitTypeCountNode& node);
bool IsAutoDeployNear(const UnitTypeCountNode& node);
