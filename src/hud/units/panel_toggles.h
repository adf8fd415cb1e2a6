#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "ui/hud_skin.h"

struct UnitType;

// The buttons under the panel of the selected unit. The first ten are numbered like the commands at the cursor.
enum PanelButton {
    MoveButton = 0,
    AttackButton = 1,
    FollowButton = 2,
    FirstLaunchButton = 3,  // five, one for each type that the unit carries
    StateUpButton = 8,
    StateDownButton = 9,
    ResupplyButton = 10,
    FillHostedButton = 11,
    StopButton = 12,
    RecallButton = 13,
    PanelButtonCount
};
constexpr int LaunchButtonCount = StateUpButton - FirstLaunchButton;

// What a button offers for the unit; see FillCommandPanel.
struct PanelCommand {
    bool locked = true;
    void (*action)() = nullptr;  // null: the button arms a command at the cursor
    std::string label;
    std::string description;
    std::string refusal;  // what a click on the locked button is told
    const AtlasSprite* icon = nullptr;
    int sound = -1;  // of a launch button
};

struct HudPanelToggles {
    std::array<PanelCommand, PanelButtonCount> commands;
    std::array<bool, PanelButtonCount> open{};  // armed by a click
    std::array<bool, PanelButtonCount> held{};  // armed by its key; the game loop clears these in every frame
    int hovered = -1;
    uint32_t launcher = 0;  // whose launch buttons they are, and what these send
    std::array<const UnitType*, LaunchButtonCount> launchedTypes{};

    bool IsLocked(int button) const { return commands[button].locked; }
    bool IsArmed(int button) const { return open[button] || held[button]; }
};

HudPanelToggles& GetHudPanelToggles();  // the HUD must exist
bool CloseAllHudPanels();               // disarms the buttons; true when one was armed

// The strip inside a panel of this width.
void DrawUnitPanelToggles(HudPanelToggles& strip, float x, float y, float width, bool allowHover);
void DrawUnitPanelToggleTooltip(const HudPanelToggles& strip, float x, float y, float width);
bool HandleUnitPanelToggleClick(HudPanelToggles& strip, bool click);  // true with the mouse over a button
