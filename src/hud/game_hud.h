#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "core/memory/player_set.h"
#include "hud/diplomacy/state.h"
#include "hud/hud_drawing.h"
#include "hud/slide_panel.h"
#include "hud/units/info_panel_context.h"
#include "hud/units/panel_toggles.h"
#include "ui/text_field.h"

struct PlayerWorldState;
struct Technology;

// The fixed buttons.
enum class HudButton { None, Journal, Chat, Diplomacy, Filter, Ownership, Coverage, Globe, Production, Research };

// The name of a unit or of a selection group while it is typed.
struct RenameBox {
    char text[256] = {};
    std::string original;
    TextField field;
    bool renamesUnit = false;
    uint32_t target = 0;  // the unit's UID or the group's number
    Box place;
    bool drawn = false;  // in this frame
};

// What a frame's drawing finds under the mouse stands in a part's struct ...Hover: each frame begins with a fresh one.

struct PlacementHover {
    UnitType* hoveredType = nullptr;  // in the reserve
    std::string refusal;              // why the type under the mouse can't be taken
    bool overBar = false;
    float barRight = 0, barBottom = 0;  // 0 while nothing waits in it
};
struct Placement : PlacementHover {
    Unit* ghost = nullptr;
    std::vector<Unit*> companions;
};

struct ProductionHover {
    Technology* hoveredClass = nullptr;
    UnitType* hoveredType = nullptr;  // one that can be ordered
    int hoveredItem = -1;             // of the queue
};
struct ProductionScreen : ProductionHover {
    Technology* chosenClass = nullptr;
    UnitType* orderedType = nullptr;  // flashes
    int64_t orderedTick = 0;
    float lastColumnX = 0;
    ScrolledList units;
    ScrolledList queue;
};

struct ResearchHover {
    Technology* hovered = nullptr;  // a branch or a technology
};
struct ResearchScreen : ResearchHover {
    Technology* chosenBranch = nullptr;
    Technology* hoveredInQueue = nullptr;  // until the queue is drawn again, with what hangs on it marked
    ScrolledList tree;
    ScrolledList queue;
    int64_t costsTick = -1;  // at which the costs of the technologies were worked out
};

// The pages of the results screen: the table, a chart for each series of the players' histories, and the cities.
constexpr int ResultsTableTab = 0, DestroyedCitiesTab = 9, ResultsTabCount = 10;
// In the order of their texts.
enum class CityOrder { Name, PopulationBefore, PopulationNow, Loss, ShareLeft, Strikes, Destruction, Count };

struct ResultsScreen {
    int tab = ResultsTableTab;
    PlayerSet shownPlayers = PlayerSet::Everybody;
    bool evaluated = false;        // the achievements know of the end
    bool outcomeReported = false;  // the scenario's result is written
    bool outcomeShown = false;     // its last words lie over the results
    int slidePage = 0;             // from 1 while they are a slide show

    CityOrder cityOrder = CityOrder::Loss;
    bool struckCitiesOnly = true;
    bool orderListOpen = false;
    ScrolledList cities;

    struct Hover {
        int tab = -1;
        int player = -1;
        int cityOrder = -1;
        bool checkBox = false;
        bool closeSign = false;
    } hover;
};

struct FilterDialogHover {
    enum Button { NoButton, AllTypes, NoTypes, Close };
    bool inside = false;
    UnitType* type = nullptr;
    int category = -1;
    Button button = NoButton;
    int player = -1;  // see DrawPlayerChooser
};

struct HudHover {
    bool closeHovered = false;  // of a sliding panel
    int hoveredGroup = -1;
    Unit* hoveredUnit = nullptr;
    Unit* highlightedUnit = nullptr;
    int hoveredScoreRow = -1;
    int offerCardOf = -1;      // the nation whose offer's card is under the mouse
    Box rightPanelPlace;       // names on the map keep clear of it
    float planMenuHeight = 0;  // from the foot of the screen
    bool objectivesHovered = false;
    bool briefingShown = false, briefingHovered = false;  // or the outcome
    bool continueHovered = false;                         // of the briefing
    int hoveredSnapshot = -1;                             // of a replay
    UnitType* tooltipUnitType = nullptr;
    Technology* tooltipTechnology = nullptr;
};

// All that the HUD keeps from frame to frame, and what its drawing tells its input about the mouse.
struct GameHud : HudHover {
    SlidePanel leftPanel, rightPanel, bottomPanel;
    SlidePanel strip;                   // the slider and the two queues, beside research or production
    bool pressedOnMovingPanel = false;  // then the release is no click
    bool pressedOnJournal = false;      // otherwise the release is none there

    Unit* selectedUnit = nullptr;
    std::vector<Unit*> selection;  // empty while only one unit is selected
    uint32_t shownUnitUID = 0;
    int unitPanelSlide = -1;  // frames since it began to slide in
    Vec2 unitPanelSize;
    ScrolledList selectionList;
    InfoPanelContext info;
    HudPanelToggles toggles;
    std::unique_ptr<RenameBox> rename;

    uint32_t rememberedHoverUID = 0;  // stays highlighted for a few frames
    int rememberedHoverFrames = 0;

    HudButton hoveredButton = HudButton::None;
    int hoveredMenuEntry = -1;  // of the menu above that button

    Placement placement;
    ProductionScreen production;
    ResearchScreen research;
    DiplomacyPanel diplomacy;
    ResultsScreen results;
    FilterDialogHover filter;
    std::vector<int64_t> radiationPulses;  // the UI ticks at which they end

    // How far the panels that slide in have pushed the small controls off the screen.
    float GetPush() const;
};

GameHud& TheHud();  // which must exist

PlayerWorldState& GetLocalPlayerState();  // in the displayed world; there must be a local player
bool IsBriefingPending();                 // the scenario's briefing waits for the local player

// What a button, a key and the border of the screen ask before they open a panel. With `tells` a refusal shows.
bool MayOpenProduction(bool tells = true);
bool MayOpenResearch(bool tells = true);
bool MayOpenDiplomacy(bool tells = true);
