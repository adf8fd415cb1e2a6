#pragma once

#include <cstdint>

struct GlobePoint;
struct Technology;
struct Unit;

// ---- Who sees whom ----
// What one look at a target finds out.
struct ContactSnapshot;
bool UpdateContacts(Unit& target);  // true when somebody sees a member of a group anew
void UpdateContactsSimplified(Unit& missile);
void Spot(Unit& target, Unit& spotter, bool precise, uint32_t launcherReveal);
void ExamineSpotter(Unit& target, Unit& spotter, ContactSnapshot& snapshot);
void ApplyVisibilityChanges(Unit& target, ContactSnapshot& snapshot, int32_t enemyCoverage, int32_t allyCoverage);

// ---- Who can shoot at whom, and who stands in whose way ----
void UpdateEngagementRangeContacts(Unit& unit);
void UpdateOccupationContacts(Unit& unit);
void UpdateCityCoverage(Unit& cityUnit);
void CoverageStep(Unit& unit, ContactSnapshot& snapshot);
void ExamineCoverage(Unit& unit, Unit& shooter, ContactSnapshot& snapshot);
void UpdateCoverageRequirements();
void ForgetCoverageEntries(Unit& unit);
void ResetContactsAfterResearch(const Technology* technology, int player);
