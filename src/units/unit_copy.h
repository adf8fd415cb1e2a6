#pragma once

struct Unit;
struct UnitType;

// Copying a world, and putting together what refers to each other.

// A copy for the calling thread's world, with its guests. It still refers to the units of its origin: once everything
// is copied, ApplyBackReferences leads all copies that were made since the last call to each other, and to nothing
// where there is no copy.
Unit* CopyUnit(Unit& source);
void SetUnitCopy(Unit& source, Unit* copy);  // of a unit that has its counterpart already
void ApplyBackReferences();
// With createDummy unknown units get stand-ins.
void ResolveUIDReferences(Unit& unit, bool createDummy);

// Back to how a unit is that no longer acts.
void ResetDerivedState(Unit& unit, bool placement);
void EndGuests(const Unit& lost);  // with theirs
void ResetPlacement(Unit& unit);
void RegisterWithHost(Unit& unit);  // puts it in front of its host's guests
void MarkPreferredHostedOfType(Unit& host, const UnitType& typeA, const UnitType& typeB);
