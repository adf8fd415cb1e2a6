#pragma once

struct MissileType;
struct RadarType;
struct Unit;
struct UnitType;
struct WeaponConfig;

// What the mouse is over in the panel of the selected unit. Forgotten before the panel is drawn again.
struct InfoPanelHover {
    static constexpr int None = -1;
    static constexpr int NewGroup = 0x7FFFFFFF;
    enum ListPart { OffList, OnList, OnUpArrow, OnDownArrow };

    Unit* panelUnit = nullptr;  // the mouse is somewhere over the panel of this unit
    int radarEntry = None;      // ids of range rings
    int weaponEntry = None;
    const MissileType* missileType = nullptr;
    int missileState = 0;                        // the text that says why its picture is dim
    const MissileType* switchMissile = nullptr;  // one that can be switched on and off
    const RadarType* radarType = nullptr;
    UnitType* unitType = nullptr;
    Unit* hostedUnit = nullptr;
    WeaponConfig* config = nullptr;

    bool deleteButton = false;
    bool unitWindow = false;
    bool nameRow = false;
    bool showRange = false;
    bool submergedRanges = false;
    int patrol = None;  // position in the type's list of patrols
    int option = 0;     // a UnitAutoFlag
    int warPlan = None;

    ListPart listPart = OffList;
    Unit* listUnit = nullptr;
    int groupRow = None;  // numbers of selection groups
    int groupDelete = None;
};

struct InfoPanelContext {
    InfoPanelHover hover;
    float anchorY = 0;         // of what is hovered; its tooltip stands beside it
    bool deleteLatch = false;  // the button went down over the delete button

    UnitType* expandedConfigType = nullptr;  // all its weapon configurations are offered
    UnitType* expandedHostedType = nullptr;  // all its differently loaded units are offered
    // Too many configurations are offered in a panel of their own, which stays while the mouse is over it.
    UnitType* dropdownConfigType = nullptr;
    float dropdownX = 0, dropdownY = 0, dropdownWidth = 0;
};

InfoPanelContext& GetHudInfoPanelContext();
inline InfoPanelHover& GetPanelHover() { return GetHudInfoPanelContext().hover; }
