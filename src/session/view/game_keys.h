#pragma once

struct InputRecord;

// The actions of the game screen, as they stand in Hotkeys.
enum GameHotkey {
    PauseHotkey = 0,
    FirstSpeedHotkey = 1,  // of four
    ZoomOutHotkey = 5,
    ZoomInHotkey = 6,
    StopHotkey = 7,
    CloseEventLogHotkey = 8,
    EventLogHotkey = 9,
    GlobeHotkey = 10,
    RegionValuesHotkey = 11,
    RadarCoverageHotkey = 12,
    ProductionHotkey = 13,
    DiplomacyHotkey = 14,
    QuickSaveHotkey = 15,
    FirstLaunchHotkey = 16,       // of five
    FirstUnitCommandHotkey = 21,  // of four
    MoveHotkey = 25,
    AttackHotkey = 26,
    FollowHotkey = 27,
    ScrollLeftHotkey = 28,
    ScrollRightHotkey = 29,
    ScrollUpHotkey = 30,
    ScrollDownHotkey = 31,
    ChatHotkey = 32,
    TerrainHotkey = 33,
    ResearchHotkey = 34,
    FirstSelectGroupHotkey = 35,  // of nine
    FirstAssignGroupHotkey = 44,  // of nine
    SelectAllHotkey = 53,
    TrackUnitHotkey = 54,
    UnitFilterHotkey = 55,
};

bool AreKeysFree();  // nothing that takes text or has keys of its own is open
bool IsHotkeyHeld(int binding);

bool HandleGameKey(int key);  // keys without a binding; true when it was one
void HandleGameHotkey(int action);
void HandleGameKeyEvent(const InputRecord& event);
void ArmHeldCommands();  // keys that choose the command at the cursor while they are held
