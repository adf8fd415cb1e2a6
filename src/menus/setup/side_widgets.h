#pragma once

#include <optional>

#include "menus/screen_parts.h"

struct GameParameters;
struct LazyImage;

// The list of sides and the panel of the selected one, as the new-game screen and the game room show them. Drawing
// notes what the mouse is over; -1 is nothing.

struct SideListWidget {
    float x = 0, y = 0, width = 0, rowHeight = 16;
    int hoveredSide = -1;  // PlayerCount: the observers' row
    int hoveredInGameBox = -1;
    int hoveredColourBox = -1;
    int hoveredColour = -1;
    int hoveredRule = -1;       // the text that explains it
    float colourChooserY = -1;  // -1: closed

    bool IsColourChooserOpen() const { return colourChooserY >= 0; }
    // After a click: the chooser closes, or opens at the mouse when the click was on the colour box.
    void ToggleColourChooser();
};
// Gives its height.
float DrawSideList(SideListWidget& list, const GameParameters& setup, bool singlePlayer);
void DrawColourChooser(SideListWidget& list, const GameParameters& setup, bool singlePlayer);

class PortraitChooser {
  public:
    explicit PortraitChooser(int side) : m_side(side) {}
    void Draw();
    bool HandleClick();  // true: it closes
    MenuScrollList list;

  private:
    float DrawPortraits(Box area);

    int m_side;
    LazyImage* m_hoveredPortrait = nullptr;
    int m_hoveredButton = -1;
};

constexpr int EditDistributionText = 2407;

struct SetupScreenState {
    GameParameters* setup = nullptr;
    SideListWidget sideList;
    Box panel;  // inside its frame
    MenuScrollList panelList;
    int hoveredEditButton = -1;  // EditDistributionText
    bool portraitHovered = false;
    std::optional<PortraitChooser> portraitChooser;
};
void ResetSetupScreenState(SetupScreenState& state);  // closes the choosers, forgets hovering and scrolling
void DrawSidePanel(SetupScreenState& state, int side);
void DrawPortraitChooserIfOpen(SetupScreenState& state);

// The scroll bars, the wheel, and Escape for an open chooser. True when the record was used up.
bool HandleSetupWidgetInput(SetupScreenState& state, const InputRecord& record);
// True when the click opened the side's portrait chooser or was for the open one.
bool HandlePortraitClick(SetupScreenState& state, int side);

void ChooseSide(SetupScreenState& state, int side);
void ToggleSideInGame(SetupScreenState& state, int side);
// Sides without a region leave the game; with `add`, those with one join it.
void SyncSidesWithRegions(SetupScreenState& state, bool add);
// A game needs two sides, and they must not all be of one team.
bool MayLeaveGame(const GameParameters& setup, int side);
bool SideOwnsRegions(const GameParameters& setup, int side);  // true on a map without any
// Who has land and isn't in the game, then who is in it without land: the last two of these can leave once others
// joined.
std::vector<int> ListSidesAtOddsWithRegions(const GameParameters& setup);
// The selected side takes the own colour of `side`, which gets the selected side's.
void SwapColour(const GameParameters& setup, int side);
int FindSideByShownColour(const GameParameters& setup);  // whose own colour the selected side shows
// After the owners, the colours or the selection changed; -1 for all sides.
void RepaintSetupPreview(int side);
