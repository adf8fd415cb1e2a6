#pragma once

#include <bitset>

// Fields that the snapshot being read does not have yet, because an older version of the game wrote it. All clear
// outside a load.
enum SnapshotField {
    SnapshotFourStateBits = 0,  // of a unit; the fourth told of a height
    SnapshotUnitAutoFlags = 1,
    SnapshotBannedTechnologies = 2,
    SnapshotMissileSwitches = 3,         // of players
    SnapshotWideQueueCount = 4,          // 32 bits instead of 8
    SnapshotLaterStrategyValues = 5,     //
    SnapshotNoDroppedStrategyValue = 6,  // while absent, a value more stands among a strategy's masks
    SnapshotSetupOriginalOwners = 7,
    SnapshotSetupTechSharing = 8,   // and the computer players' aggression
    SnapshotWideLaunchedCount = 9,  // of a unit's launched guests: 16 bits instead of 8
    SnapshotNoSurrender = 10,       //
    SnapshotLastingMinHealth = 11,  // of explosion effects
    SnapshotWideStockCounts = 12,   // 32 bits instead of 8
    SnapshotOrderHostedType = 15,
    SnapshotTwoLaunchIndexes = 16,  // of a unit, instead of one
    SnapshotOrderOfPlan = 17,
    SnapshotSurrenderKinds = 18,      // instead of a bit
    SnapshotSetupConsensus = 19,      // and the threshold of a region's destruction
    SnapshotEventsForNonActive = 20,  //
    SnapshotStatementIds = 21,        // of scripts
    SnapshotWideRegionIndexes = 22,   // 16 bits instead of 8
    SnapshotDiplomacySuspended = 23,  //
    SnapshotWideStockTicks = 24,      // 64 bits instead of 32
    SnapshotOfferConsequences = 25,   //
    SnapshotWithdrawals = 26,         //
    SnapshotSetupLimitedExpansion = 27,
    SnapshotBlockedInvasion = 28,     //
    SnapshotTransportSuspended = 29,  //
    SnapshotDisabledCategories = 30,  //
    SnapshotScriptDetails = 31,       // which parameters are references; what missions are set to
    SnapshotSetupBoosts = 31,
};
extern std::bitset<32> AbsentSnapshotFields;

void SetSnapshotVersionFlags(int version);
void ClearSnapshotVersionFlags();
