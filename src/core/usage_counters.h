#pragma once

// How often the player has used each control: its hint is shown until the counter reaches its limit. Kept in
// "VARN.CFG" as lines "Helper NAME COUNT"; the names are those below.
enum class UsageCounter {
    NewUnitShift,
    NewUnitAlt,
    CQShift,
    CQAlt,
    TechShift,
    DeployShift,
    Move,
    Attack,
    Follow,
    Launch1,
    Launch2,
    Launch3,
    Launch4,
    Launch5,
    DetectionSwitch,
    RangeSwitch,
    ExcludeFromPlan,
    LeftClickToAttack,
    LeftClickToFollow,
    LeftClickToLaunch,
    ShiftToMassReload,
    DoubleClickToRename,
    ShiftToMassAutoAttackSat,
    ShiftToMassSwitchMissile,
    DeleteUnitButton,
    DeleteTechFromQueue,
    MoveTechQueueHead,
    TechReplace,
    ShiftToMassPatrol,
    ShiftToMassSubmergedRanges,
    ShiftToMassShowRange,
    ShiftToMassDetectionSwitch,
    ShiftToMassRangeSwitch,
    ShiftToMassRefill,
    ShiftToMassReplenish,
    ShiftToMassExcludeFromPlan,
    ShiftInMultiselect,
    CtrlInMultiselect,
    CreateGroup,
    DeleteGroup,
    EditGroupName,
    EditUnitName,
    RightClickRemovePoint,
    RightClickRemoveRegion,
    RightClickRemoveUT,
    RightClickSwitchMissileOnOff,
    CtrlForContinousAttack,
};
constexpr int UsageCounterCount = 47;

// Main thread only.
extern int UsageCounters[UsageCounterCount];

struct UsageHint {
    const char* name;
    int limit;
};
extern const UsageHint UsageHints[UsageCounterCount];

inline bool IsHintShown(UsageCounter counter) {
    return UsageCounters[static_cast<int>(counter)] < UsageHints[static_cast<int>(counter)].limit;
}
inline void CountUsage(UsageCounter counter) { ++UsageCounters[static_cast<int>(counter)]; }
