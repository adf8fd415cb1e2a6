#pragma once

#include <string>

#include "menus/screen_parts.h"
#include "ui/input.h"

struct ModRecord;

// The main menu's list of installed mods: a click switches one on or off, dragging changes their order. It remembers
// mods by name, because every change builds their list anew.
class ModsPanel {
  public:
    void DrawModsPanel(float x, float y);
    bool Handle(const InputRecord& record);  // true when it was for the panel

  private:
    void DrawModEntry(const Box& row, const ModRecord& mod, bool hovered) const;

    std::string m_hovered, m_dragged;
    std::string m_dropTarget;  // the dragged one would come before it; empty: to the end
    ScreenPoint m_press;
    float m_dragOffsetY = 0;
    bool m_moved = false;
};

// Both keep a game in progress, write the configuration and reload the game's data.
void SwitchMod(const std::string& name);
void MoveModBefore(const std::string& name, const std::string& target);

void LogInstalledMods();
