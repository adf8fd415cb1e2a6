#include "battle.h"
#include "core/hotkeys.h"
#include "hud/hud.h"
#include "session/view/event_log_panel.h"
#include "session/view/game_keys.h"

static bool ShowsOverlay(MapOverlay overlay) {
    return CurrentMap->DrawOwnershipOverlay & OverlayViewBit && CurrentMap->DrawOverlayType == overlay;
}

TEST(GameKeys, DoWhatTheyAreCalled) {
    RunningGame game(MiddleSea);
    ResetHotkeys();
    const struct {
        const char* key;
        std::function<bool()> isOn;
    } switches[] = {
        {"g", [] { return CurrentMap->GlobeView; }},
        {"r", [] { return CurrentMap->DrawRadarCoverage; }},
        {"h", [] { return CurrentMap->FilterDialog; }},
        {"j", IsEventLogOpen},
        {"p", IsRightPanelOpen},
        {"s", IsLeftPanelOpen},
        {"t", [] { return ShowsOverlay(ProductionOverlay); }},
        {"y", [] { return ShowsOverlay(TerrainOverlay); }},
    };
    for (const auto& [key, isOn] : switches) {
        EXPECT_FALSE(isOn()) << key;
        game.Press(key);
        EXPECT_TRUE(isOn()) << key;
    }
    game.Press("y");
    EXPECT_FALSE(CurrentMap->DrawOwnershipOverlay & OverlayViewBit);
    CurrentMap->DrawOverlayType = ScienceOverlay;  // chosen in the menu
    game.Press("t");
    EXPECT_TRUE(ShowsOverlay(ScienceOverlay));

    // "G" alone is the globe's.
    Hotkeys[DiplomacyHotkey].Slots[0] = {ALLEGRO_KEY_G, KeyRule::Held};
    game.Press("shift+g");
    EXPECT_TRUE(IsBottomPanelOpen());
    EXPECT_TRUE(CurrentMap->GlobeView);
    ResetHotkeys();
}
