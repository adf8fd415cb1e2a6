#pragma once

#include <cstdint>

// What a statement does. The numbers are stored and sent.
enum class ScriptAction : int32_t {
    Dead,  // has run or was deleted
    Mission,
    Execute,
    ExecuteFor,
    AttackUnit,
    LimitedAttack,
    BlockAttack,
    AllowAttack,
    BlockInvasion,
    AllowInvasion,
    AttackFaction,
    StopAttack,
    GlobalAttack,
    Invasion,
    Defend,
    Move,
    Attack,
    DeleteOrders,
    MakeVisible,
    Board,
    Launch,
    Follow,
    WeaponUse,
    WeaponSwitch,
    Throw,
    ThrowTo,
    Message,
    Suspend,
    Resume,
    AutoAttack,
    If,
    Surrender,
    Nothing,
    Assign,
    Return,
    ForEach,
    Break,
    Select,
    Build,
    DeclareWar,
    CreateAlliance,
    CeaseFire,
    Peace,
    LeaveAlliance,
    While,
    SetGameSpeed,
    DisableMissiles,
    EnableMissiles,
    Clear,
    // These two come as messages alone.
    DisableCategories,
    EnableCategories,
    ShowPopulation,
    HidePopulation,
    Count
};

// Its subject is units, written in front of it.
constexpr bool IsUnitAction(ScriptAction action) {
    return action >= ScriptAction::Move && action <= ScriptAction::WeaponSwitch;
}

// The value that DEFEND sends: a region, perhaps to be given up.
constexpr int32_t DefendRegionBits = 0xFFFFF, DefendNoLongerBit = 1 << 30, DefendNothing = INT32_MIN;
