#pragma once

#include <string>
#include <vector>

#include "core/memory/player_set.h"
#include "hud/hud_drawing.h"

// Small controls that the diplomacy panel, the unit filter and the war planner share.

// Both tell whether the mouse is over them.
bool DrawCheckBox(float x, float y, bool checked, int text, int size);
bool DrawTextButton(float x, float y, float width, int text, float scale = 1);  // of the usual height

// A round mark that says yes or no, with a caption, in a row of GetMarkRowPitch. True with the mouse over either.
bool DrawMarkRow(float x, float y, bool on, const std::string& caption, const Color* square = nullptr);
float GetMarkRowPitch();

// The nations with a mark each, and under them buttons for all and for none.
struct PlayerChooser {
    // What the mouse is over, where it isn't a player. They are the numbers of the captions.
    static constexpr int Nothing = -1, All = 2905, None = 2906, ShowAllies = 2623, Enemies = 3315;

    PlayerSet chosen;
    bool withOwnSide = false;  // else the local player and its allies are left out
    // Two further switches, where they are given.
    const bool* hideAllies = nullptr;
    const bool* allEnemies = nullptr;  // marks whoever is at war with the local player

    bool IsEmpty() const;  // there is nobody to choose
    float Measure() const;
    int Draw(float x, float y, float width = hudkit::Sx(352)) const;
    void Apply(int hovered, PlayerSet& players) const;  // a click on a player or on one of the two buttons
};

// A window with a list of texts.
struct PickEntry {
    std::string text;
    int value = 0;
    bool taken = false;  // keeps its place, but can't be picked
};
struct PickList {
    ScrolledList list;
    // As of the last drawing.
    int hovered = -1;  // position of the entry
    bool closeHovered = false;

    // The box is that of the entries; a title above and a button under them make the window higher.
    void Draw(const Box& box, const std::vector<PickEntry>& entries, bool withClose, const char* title = nullptr);
};
