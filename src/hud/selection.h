#pragma once

struct Unit;

// The one unit that is selected, whose orders and weapons the panels show; null without one.
Unit* GetSelectedUnit();
