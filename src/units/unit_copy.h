#pragma once

struct Unit;
struct UnitType;

// Copying a world, and putting together what refers to each other.

// A copy in another world. Objects of the world's lists are copied in full, guests inside their hosts are not.
Unit* CopyUnit(const Unit& source, bool full);
void ApplyBackReferences(Unit& source);  // once everything is copied
// With createDummy unknown units get stand-ins.
void ResolveUIDReferences(Unit& unit, bool createDummy);

// Back to how a unit is that no longer acts.
void ResetDerivedState(Unit& unit, bool placement);
void ResetPlacement(Unit& unit);
void RegisterWithHost(Unit& unit);  // puts it in front of its host's guests
void ResetWarPlanState(Unit& unit, bool attach);
void MarkPreferredHostedOfType(Unit& host, const UnitType& typeA, const UnitType& typeB);
