/*
 * Checks the marks that a walk over unit types leaves: a new generation voids them all at once,
 * and nested or later holders don't see them.
 */
#include "rules/visit_stamps.h"

#include <gtest/gtest.h>

#include "rules/units/unit_type.h"

TEST(VisitStamps, MarkATypeWithItsForms) {
    UnitType& surfaced = NewUnitType("surfaced");
    UnitType& submerged = NewUnitType("submerged");
    UnitType& other = NewUnitType("other");
    surfaced.LowState = &submerged;
    {
        HeldVisitStamps stamps;
        EXPECT_TRUE(stamps->TestAndMarkUnitType(&other));
        EXPECT_FALSE(stamps->TestAndMarkUnitType(&other));
        stamps->MarkUnitTypeFamily(&surfaced);
        EXPECT_TRUE(stamps->IsUnitTypeMarked(&submerged));
        HeldVisitStamps inner;
        EXPECT_FALSE(inner->IsUnitTypeMarked(&submerged));
        ++stamps->generation;
        EXPECT_FALSE(stamps->IsUnitTypeMarked(&submerged));
        stamps->SetUnitTypeFamilyStamp(&submerged, stamps->generation + 2);
        EXPECT_EQ(stamps->GetUnitTypeSlot(&submerged) - stamps->generation, 2);
    }
    HeldVisitStamps later;
    EXPECT_FALSE(later->IsUnitTypeMarked(&other));
    // The slot was stamped two generations ahead, so the next holder has to start beyond that, or
    // the old stamp could count as a mark.
    EXPECT_LT(later->GetUnitTypeSlot(&submerged), later->generation);
    FreeUnitTypes();
}
