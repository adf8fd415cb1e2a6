// The HUD in a running game, worked with the mouse.
#include "core/text/text_format.h"
#include "core/ui_clock.h"
#include "hud/game_hud.h"
#include "hud/hud.h"
#include "hud/hud_parts.h"
#include "hud/score_panel.h"
#include "hud/unit_filter.h"
#include "hud/units/group_selection.h"
#include "hud/units/selection.h"
#include "net/messages/departure.h"
#include "net/messages/diplomacy.h"
#include "net/messages/unit_states.h"
#include "net/messages/votes.h"
#include "players/economy/research_effects.h"
#include "players/relation_changes.h"
#include "players/surrender.h"
#include "players/votes.h"
#include "remote_wire.h"
#include "render/map_camera.h"
#include "render/range_collection.h"
#include "render/unit_display.h"
#include "render/unit_view.h"
#include "running_game.h"
#include "session/view/event_log_panel.h"
#include "session/view/game_cursor.h"
#include "session/view/order_input.h"
#include "session/view/placement_cursor.h"
#include "state/alliance.h"
#include "state/relations.h"
#include "state/technology.h"
#include "state/world_events.h"
#include "ui/cursors.h"
#include "units/combat/weapon_choice.h"
#include "units/hosting/hosting.h"
#include "units/hosting/unit_stock.h"
#include "units/orders/cursor.h"
#include "units/placement.h"
#include "units/selection_group.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"
#include "units/unit_removal.h"
#include "warplan/view/plan_editing.h"
#include "world/scenario_info.h"

namespace {

// Places are given in the HUD's own 3200 x 1800 units.
constexpr Vec2 ResearchButton{1985, 1655}, ProductionButton{2160, 1655}, DiplomacyButton{2320, 1670},
    CloseButton{2530, 1710}, DialCentre{2985, 1590}, ThirdSpeed{2895, 1455};

// Gives each test a fresh running game in which the local player is nation 0. Tests mostly name a
// line across a panel and let the HUD itself say where on it the wanted thing lies, so a moved
// button breaks them only when it leaves its line.
class HudPlaying : public testing::Test {
  protected:
    // Sx and Sy turn HUD units into pixels of the present window, so the same constants serve
    // after the window has been resized.
    static ScreenPoint OnScreen(Vec2 place) { return {int(hudkit::Sx(place.x)), int(hudkit::Sy(place.y))}; }

    // Panels have arrived when it returns.
    void Click(Vec2 place) {
        // The panels are pushed to the end of their slide by hand instead of waiting for it. The
        // frames afterwards let the HUD draw, and note what is under the mouse, with the panels in
        // their final places.
        game.Click(OnScreen(place));
        GameHud& hud = TheHud();
        for (SlidePanel* panel : {&hud.leftPanel, &hud.rightPanel, &hud.bottomPanel, &hud.strip})
            while (panel->ticksLeft > 0) panel->Advance();
        game.Frames();
    }

    // The first place of the line at which the HUD notes what is wanted.
    static Vec2 FindAlong(Vec2 from, Vec2 to, const std::function<bool()>& wanted) {
        // Both ends are tried, so there are 41 places. From 300 to 700 they lie 10 units apart,
        // and something thinner than that could slip between two of them.
        constexpr int Steps = 40;
        const ScreenPoint mouse = Input.mouse;
        for (int step = 0; step <= Steps; step++) {
            const Vec2 place{std::lerp(from.x, to.x, float(step) / Steps),
                             std::lerp(from.y, to.y, float(step) / Steps)};
            // The mouse is moved in the input state alone, not in the window system, and put back
            // right after the draw. What the HUD noted in that draw stays, so the condition, and
            // the caller after it, can read it.
            Input.mouse = OnScreen(place);
            DrawHud(false);
            Input.mouse = mouse;
            if (wanted()) return place;
        }
        // An exception ends the test before it can click on a wrong place. Tests that want to see
        // that something is absent expect this exception.
        throw std::runtime_error(FormatText("nothing between %g,%g and %g,%g", from.x, from.y, to.x, to.y));
    }
    void ClickAlong(Vec2 from, Vec2 to, const std::function<bool()>& wanted) { Click(FindAlong(from, to, wanted)); }

    // In the middle of the screen. Its panel has arrived when it returns.
    Unit& AddAndSelect(const char* type) {
        // The view is centred where the unit will stand, so its place on the screen is known and
        // the click that selects it doesn't land on a side panel.
        game.LookAt(0.508f, 0.24f, 12);
        Unit& unit = *game.AddUnit(type, 0, 0.508f, 0.24f);
        Select(unit);
        return unit;
    }
    void Select(const Unit& unit) {
        // The 15 frames are for the unit's panel to slide in. Searching its buttons any sooner can
        // find nothing, as the test of the sliding panel shows.
        game.Click(game.OnScreen(unit));
        game.Frames(15);
        EXPECT_EQ(GetSelectedUnit(), &unit);
    }
    void OpenPageOf(int player) {
        // The button is pressed only while the panel is closed. From an open page the way to
        // another nation leads through the list at the left, which the search runs down.
        if (!TheHud().bottomPanel.open) Click(DiplomacyButton);
        ClickAlong({400, 100}, {400, 1700}, [&] { return TheHud().diplomacy.hover.player == player; });
    }

    // Where the mouse is over a city and over no water, but no troops could stand.
    std::optional<ScreenPoint> FindBeachOfACityNear(const Unit& ship) {
        for (const auto& city : CurrentMap->Cities) {
            // Distances between positions are angles in radians; the factor makes them kilometres.
            // Cities more than 400 km from the ship are passed over.
            if (city->Position.DistanceTo(ship.Position) * KmPerRadian > 400) continue;
            const ScreenPoint middle = RunningGame::OnScreen(city->Position.mapX, city->Position.mapY);
            for (int i = 0; i < 25 * 25; i++) {
                // A grid of 25 by 25 places, two pixels apart, around the city's middle: i = 0
                // lies 24 pixels left and above, i = 624 as many right and below.
                const ScreenPoint at{middle.x + 2 * (i % 25) - 24, middle.y + 2 * (i / 25) - 24};
                float x = 0, y = 0;
                // Keeps places on the map that are neither water nor part of a connected land
                // area. These cheap questions come first, so the real mouse moves only to the few
                // places that pass.
                if (!ScreenToMapInView(*CurrentMap, float(at.x), float(at.y), x, y) || IsWaterAt(x, y) ||
                    GetConnectionAreaAt(x, y, LandLayer) > 0)
                    continue;
                game.MoveMouse(at);
                const Unit* hovered = GetLiveHoveredHudUnit();
                if (hovered && hovered->City == city.get()) return at;
            }
        }
        return std::nullopt;
    }

    // How many pixels differ between two corners.
    static int CountChanges(const Pixels& before, const Pixels& after, ScreenPoint from, ScreenPoint to) {
        // The lower right corner is not included. A pixel counts once if one of its three colour
        // values differs, however small the difference is, and both pictures must be large enough
        // to hold the corners.
        int count = 0;
        for (int y = from.y; y < to.y; y++)
            for (int x = from.x; x < to.x; x++)
                count += !std::equal(before.At(x, y), before.At(x, y) + 3, after.At(x, y));
        return count;
    }

    RunningGame game{"Maps/earth_8.txt", 0, [](GameParameters& setup) { setup.SetTechLevel(3); }};
};

// Reads the reference world, which may come to an order later than the head world. Tests that
// count what was ordered therefore often run some ticks first.
PlayerWorldState& OwnState() { return referenceWorld->players[0]; }

}  // namespace

// Follows one unit from the order to its last command. Every stage needs what the former left
// behind, so most checks on the way are assertions that stop the test.
TEST_F(HudPlaying, AUnitIsOrderedBuiltDeployedAndCommanded) {
    GameHud& hud = TheHud();
    game.LookAt(0.52f, 0.27f, 8);
    Click(ProductionButton);
    ClickAlong({2540, 300}, {2540, 700}, [&] { return hud.production.hoveredType; });
    // Taken before the second click, which orders another entry from farther down the list. This
    // is the type that must survive when one of the two orders is withdrawn.
    const UnitType* ordered = hud.production.orderedType;
    ASSERT_TRUE(ordered);
    ClickAlong({2540, 700}, {2540, 1100}, [&] { return hud.production.hoveredType; });
    ASSERT_EQ(OwnState().Construction.size(), 2u);
    // The search runs upwards and so meets the lowest item of the queue first. A click there
    // withdraws the later order, and the one that is left must be the first.
    ClickAlong({900, 1000}, {900, 300}, [&] { return hud.production.hoveredItem >= 0; });
    ASSERT_EQ(OwnState().Construction.size(), 1u);
    EXPECT_EQ(OwnState().Construction.front().unitType, ordered);
    Click(CloseButton);
    EXPECT_FALSE(IsRightPanelOpen());

    Click(ThirdSpeed);
    Click(DialCentre);
    ASSERT_EQ(TheSpeedDial->speeds[0], 3);
    // A higher speed shortens the wait for the building; it has no part in what was checked on the
    // dial just above.
    game.SetSpeed(4);
    ASSERT_TRUE(game.RunUntil([] { return !OwnState().AvailableUnits.empty(); }));
    Click(DialCentre);
    EXPECT_TRUE(IsPlayerPausing(0));

    // The first place of the reserve. The click takes the finished unit in hand, and the unit must
    // be back there after the keys below, for the same click takes it a second time.
    Click({60, 220});
    ASSERT_TRUE(GetPlacementUnit());
    // With a unit in hand this key both puts the unit back and opens the panel at the right. The
    // second press closes the panel, which has to slide out before the reserve is clicked again.
    game.Press("p");
    EXPECT_FALSE(GetPlacementUnit());
    EXPECT_TRUE(IsRightPanelOpen());
    game.Press("p");
    ASSERT_TRUE(game.RunUntil([] { return !IsAnySidePanelShown(); }));
    Click({60, 220});
    ASSERT_TRUE(GetPlacementUnit());
    const ScreenPoint place = game.OnScreen(0.508f, 0.24f);
    game.MoveMouse(place);
    const Pixels inHand = game.Screenshot("in_hand");
    game.MoveMouse({place.x + 100, place.y});
    // The mouse has gone 100 pixels to the right, so the square of 40 by 40 around its old place
    // no longer shows the unit. More than 250 of its 1600 pixels must have changed.
    EXPECT_GT(CountChanges(inHand, game.Screenshot(), {place.x - 20, place.y - 20}, {place.x + 20, place.y + 20}), 250)
        << "more than a speck";
    game.Click(place);
    // The click merely asks for the unit; the worlds need some ticks to put it down. Then the game
    // is stopped, so that the steps below don't race against it.
    game.RunTicks(30);
    game.SetSpeed(0);
    EXPECT_FALSE(GetPlacementUnit());
    Unit* unit = GetSelectedUnit();
    ASSERT_TRUE(unit && unit->Type == ordered);

    game.Frames(15);
    // Once the move button is armed, an ordinary click on the map gives the order in place of
    // selecting something.
    ClickAlong({200, 1500}, {200, 1780}, [&] { return hud.toggles.hovered == MoveButton; });
    EXPECT_TRUE(hud.toggles.IsArmed(MoveButton));
    game.Click(game.OnScreen(0.515f, 0.245f));
    game.RunTicks(10);
    game.SetSpeed(0);
    game.Screenshot("ordered");
    EXPECT_FALSE(unit->CurrentOrder.empty());
    ClickAlong({780, 1500}, {780, 1780}, [&] { return hud.toggles.hovered == StopButton; });
    game.RunTicks(10);
    EXPECT_TRUE(unit->CurrentOrder.empty());
}

TEST_F(HudPlaying, AltOrdersFiveAtOnce) {
    Click(ProductionButton);
    // The place is found before the key goes down, so that alt is held for the one click that it
    // is meant for. That single click must leave five items in the queue.
    const Vec2 type = FindAlong({2540, 300}, {2540, 700}, [] { return TheHud().production.hoveredType; });
    game.Do("keydown alt");
    Click(type);
    game.Do("keyup alt");
    game.RunTicks(30);
    EXPECT_EQ(OwnState().Construction.size(), 5u);
}

TEST_F(HudPlaying, AUnitHasButtonsForItsWeaponsAndItsEnd) {
    const InfoPanelHover& hover = TheHud().info.hover;
    AddAndSelect("MissileTruck");
    // Nothing is clicked here: the search is the check. If the panel lacks the button, FindAlong
    // throws and the test fails.
    FindAlong({296, 900}, {296, 1030}, [&] { return hover.deleteButton; });
    FindAlong({50, 1170}, {50, 1300}, [&] { return hover.config; });
}

// Two units of one kind stand apart, one with supplies and one without. A load chosen for the
// first with shift held must not reach the second, whose panel doesn't even offer a choice.
TEST_F(HudPlaying, AnotherLoadBringsNoAmmunitionToTrucksWithoutSupplies) {
    const InfoPanelHover& hover = TheHud().info.hover;
    const auto findLoad = [&] { return FindAlong({50, 1170}, {50, 1450}, [&] { return hover.config; }); };
    const GlobePoint abroad(0.525f, 0.31f);
    const Unit& away = *game.AddUnit("MobileSam", 0, abroad.mapX, abroad.mapY);
    // Without this the test would prove nothing: a unit inside the supply area could rightly take
    // the new load.
    ASSERT_FALSE(IsInSupplyArea(away));
    const Unit& home = AddAndSelect("MobileSam");
    const WeaponConfig* before = home.ConfigUsed;
    Click(findLoad());
    game.Do("keydown shift");
    // The load in use may lie on this line too. Asking for a different one makes sure that the
    // click changes something.
    ClickAlong({50, 1300}, {50, 1500}, [&] { return hover.config && hover.config != before; });
    game.Do("keyup shift");
    game.RunTicks(10);
    EXPECT_NE(home.ConfigUsed, before);
    EXPECT_EQ(away.ConfigUsed, before);

    game.LookAt(abroad.mapX, abroad.mapY, 12);
    Select(away);
    // The same search that found the loads of the supplied unit has to come back with nothing.
    EXPECT_THROW(findLoad(), std::runtime_error);
}

TEST_F(HudPlaying, APanelThatSlidesInDismantlesNothingUnderAQuickClick) {
    AddAndSelect("Tank");
    GameHud& hud = TheHud();
    // Holds the panel at one frame of its slide while the line is searched. The value is set after
    // each draw and so counts from the next place on. The line goes down to 1700, so a button that
    // lies lower during the slide would be met too.
    const auto sweep = [&](int frame) {
        return FindAlong({296, 900}, {296, 1700}, [&] {
            hud.unitPanelSlide = frame;
            return hud.info.hover.deleteButton;
        });
    };
    // At frame 15 the button can be hit; at frame 7 it must not react anywhere on the line. The
    // first sweep shows that the second doesn't fail to find it for some other reason.
    EXPECT_NO_THROW(sweep(15));
    EXPECT_THROW(sweep(7), std::runtime_error);
}

TEST_F(HudPlaying, ADraggedMapFollowsAMouseThatCameFast) {
    // Tried in a low zoom and in the closest one, where the view is tilted and a pixel covers a
    // different stretch of map at each height.
    for (const float zoom : {4.0f, CurrentMap->MaxScale}) {
        game.LookAt(0.52f, 0.27f, zoom);
        game.MoveMouse({300, 300});
        float x = 0, y = 0, nowX = 0, nowY = 0;
        // Remembers which point of the map lies under the place where the button will go down.
        // After the drag the same point must lie under the mouse again.
        ScreenToMapInView(*CurrentMap, 700, 600, x, y);
        game.Do("mousemove --window " + GetWindowName() + " 700 600 mousedown 2");  // no frame between the two
        game.MoveMouse({900, 150});
        ScreenToMapInView(*CurrentMap, 900, 150, nowX, nowY);
        // Map coordinates are fractions of the map's size, so they are scaled up for the
        // comparison. Had the drag begun at 300, 300, where the last frame saw the mouse, the
        // error would be far more than 3.
        EXPECT_NEAR(nowX * CurrentMap->FlatMapWidth, x * CurrentMap->FlatMapWidth, 3) << zoom;
        EXPECT_NEAR(nowY * CurrentMap->FlatMapHeight, y * CurrentMap->FlatMapHeight, 3) << zoom;
        game.Do("mouseup 2");
    }
}

TEST_F(HudPlaying, BesideTheSelectedUnitTheNearestMiddleIsUnderTheMouse) {
    game.LookAt(0.508f, 0.24f, 12);
    const Unit &tank = *game.AddUnit("Tank", 0, 0.508f, 0.24f),
               &truck = *game.AddUnit("MissileTruck", 0, 0.509f, 0.241f);
    game.Frames(60);  // the view goes to the new units
    ASSERT_TRUE(tank.Selected);
    const ScreenPoint truckPlace = game.OnScreen(truck);
    // Makes sure of the conflict: the middle of the truck lies inside the label of the selected
    // tank. Only then does it matter that the nearer middle wins over the selection.
    ASSERT_TRUE(HitTestLabel(tank, float(truckPlace.x), float(truckPlace.y)));
    for (const Unit* unit : {&tank, &truck}) {
        game.MoveMouse(game.OnScreen(*unit));
        EXPECT_EQ(TheHud().hoveredUnit, unit);
    }
}

TEST_F(HudPlaying, AMarkOnTheNameOfACityIsUnderTheMouse) {
    const City& city = *FindCityByName("Madrid", true);
    const float x = city.Position.mapX, y = city.Position.mapY;
    game.AddUnit("RadarStation", 0, x - 0.006f, y + 0.004f);
    game.RunTicks(200);
    // Belongs to nation 1 and stands exactly on the city, so its mark is drawn over the start of
    // the city's name.
    const Unit* besieger = game.AddUnit("Tank", 1, x, y);
    game.RunTicks(100);
    game.SetSpeed(0);
    game.LookAt(x, y, 10);
    game.Frames(60);
    ClearUnitSelection();
    // Where the text of the name begins, behind the margin of its label. The two places tried
    // below lie at the same height, one on the mark and one just behind it.
    const float left = city.Marker.LabelX + city.Marker.LabelMargin;
    const int middle = int(BoxOf(*city.CityUnit.reference).CentreY());
    // The point four pixels into the name must lie under the mark as well, or the first check
    // would say nothing about which of the two wins.
    ASSERT_LT(left + 4, BoxOf(*besieger).Right());
    game.MoveMouse({int(left) + 4, middle});
    EXPECT_EQ(TheHud().hoveredUnit, besieger);
    // Four pixels beyond the mark's right edge the name is free again, and the city has to answer.
    game.MoveMouse({int(BoxOf(*besieger).Right()) + 4, middle});
    EXPECT_EQ(TheHud().hoveredUnit, city.CityUnit.reference);
}

TEST_F(HudPlaying, AModelIsUnderTheMouseAndNotTheSquareOfItsNeighbour) {
    // At the largest scale units are drawn as models. The four tanks stand so close that the
    // square around one can cover the body of the next.
    game.LookAt(0.508f, 0.24f, CurrentMap->MaxScale);
    std::vector<Unit*> units;
    for (const float step : {0.f, 1.f, 2.f, 3.f})
        units.push_back(game.AddUnit("Tank", 0, 0.507f + 0.0005f * step, 0.24f + 0.0003f * step));
    game.Frames(90);  // the view goes to the new units, and they make room for each other
    ClearUnitSelection();
    for (const Unit* unit : units) {
        // If a tank were still drawn as a flat mark, the middle of its body would not test what is
        // meant here.
        ASSERT_TRUE(unit->DrawState.modelShown);
        const Vec2 middle = BodyOf(*unit).Centre();
        game.MoveMouse({int(middle.x), int(middle.y)});
        EXPECT_EQ(TheHud().hoveredUnit, unit);
    }
}

TEST_F(HudPlaying, UnitsThatShareAFrameAreSelectedOneByOneAndFollowTheOthers) {
    game.LookAt(0.508f, 0.24f, 4);
    std::vector<Unit*> tanks;
    for (const float step : {0.f, 1.f, 2.f, 3.f, 4.f})
        tanks.push_back(game.AddUnit("Tank", 0, 0.508f + 0.0003f * step, 0.24f));
    game.Frames(60);  // the view goes to the new units
    // The view has gone to the new units, so it is brought back before the place of their common
    // frame is read.
    game.LookAt(0.508f, 0.24f, 4);
    ClearUnitSelection();
    const ScreenPoint frame = game.OnScreen(*tanks[2]);
    game.Do("keydown ctrl");
    for (const int count : {1, 2, 3}) {
        // The three clicks go 4 pixels left of the frame's middle, on it, and 4 pixels right of
        // it. With ctrl held, each must add one more tank from the same frame.
        game.Click({frame.x + 4 * count - 8, frame.y});  // no double clicks
        EXPECT_EQ(std::ranges::count_if(tanks, &Unit::Selected), count);
    }
    game.Do("keyup ctrl");

    ClearUnitSelection();
    // The two colons are needed because the fixture's own Select, which clicks with the mouse,
    // hides the free function.
    for (const size_t last : {3, 4}) ::Select(*tanks[last], false);
    game.Frames(2);
    // The mouse still rests on the frame from the last click. With f held, a click there must send
    // both selected tanks after the first of the frame, and not after one of themselves.
    game.Do("keydown f");
    game.Do("click 1");
    game.Do("keyup f");
    for (const size_t last : {3, 4})
        EXPECT_TRUE(HasOrderOfKind(GetLatestOrders(*tanks[last]), otFollow, tanks[0])) << last;
}

TEST_F(HudPlaying, AGroupIsSelectedAgainFromItsList) {
    game.LookAt(0.52f, 0.27f, 12);
    game.AddUnit("Tank", 0, 0.503f, 0.24f);
    game.AddUnit("Tank", 0, 0.512f, 0.24f);
    game.Frames(60);  // the view goes to the new units
    game.Drag(game.OnScreen(0.495f, 0.228f), game.OnScreen(0.52f, 0.25f));
    ASSERT_EQ(GetSelectedUnitList().size(), 2u);
    AssignSelectionGroup(0);
    game.Frames(15);
    game.Screenshot("group");
    // A click on empty ground drops the selection, so the two units counted at the end can have
    // come only from the group's entry in the list.
    game.Click(game.OnScreen(0.48f, 0.24f));
    EXPECT_FALSE(GetSelectedUnit());
    ClickAlong({120, 1500}, {120, 1790}, [] { return TheHud().hoveredGroup == 0; });
    EXPECT_EQ(GetSelectedUnitList().size(), 2u);
}

// A rectangle on the tilted screen is no rectangle on the map. The unit stands high in the
// picture, away from the centre, where the two differ clearly.
TEST_F(HudPlaying, ABoxInTheTiltedViewSelectsWhatItSurrounds) {
    const auto lookDown = [&] { game.LookAt(0.508f, 0.24f, CurrentMap->MaxScale); };
    lookDown();
    ASSERT_TRUE(CurrentMap->TerrainView);
    constexpr ScreenPoint Place{700, 150};
    float x = 0, y = 0;
    ScreenToMapInView(*CurrentMap, float(Place.x), float(Place.y), x, y);
    const Unit& tank = *game.AddUnit("Tank", 0, x, y);
    game.Frames(60);  // the view goes to the new unit
    // The view moved to the new unit in the meantime. Only the very same view brings the map point
    // computed above back to Place, around which the box is drawn.
    lookDown();
    game.Screenshot("tilted");
    game.Drag({Place.x - 40, Place.y - 40}, {Place.x + 40, Place.y + 40});
    EXPECT_TRUE(tank.Selected);
}

TEST_F(HudPlaying, ABoxThatIsDrawnBetweenTwoFramesSelectsToo) {
    game.LookAt(0.508f, 0.24f, 12);
    const Unit &tank = *game.AddUnit("Tank", 0, 0.508f, 0.24f), &other = *game.AddUnit("Tank", 0, 0.51f, 0.24f);
    game.Frames(60);  // the view goes to the new units
    // New units come selected. Without this click the check at the end could hold before a box was
    // drawn at all.
    game.Click(game.OnScreen(0.48f, 0.24f));
    ASSERT_FALSE(GetSelectedUnit());
    auto moveTo = [](ScreenPoint place) {
        return FormatText("mousemove --window %s %d %d", GetWindowName(), place.x, place.y);
    };
    const ScreenPoint from = game.OnScreen(0.495f, 0.228f), to = game.OnScreen(0.52f, 0.25f);
    // Move, press, move and release go out as one command, so the game may find them all waiting
    // in one frame. The box must come from the places of the events, not from where the mouse is
    // when the frame begins.
    game.Do(moveTo(from) + " mousedown 1 " + moveTo(to) + " mouseup 1");
    EXPECT_TRUE(tank.Selected && other.Selected);
}

TEST_F(HudPlaying, ResearchIsChosenAndGivenMoreOfTheOutput) {
    GameHud& hud = TheHud();
    Click(ResearchButton);
    ClickAlong({2020, 400}, {2020, 1600}, [&] { return hud.research.hovered; });
    // The click has drawn the HUD again with the mouse on the same row, so this is the technology
    // that was clicked. It must be the single one in research at the end.
    const Technology* chosen = hud.research.hovered;
    Click({2800, 95});
    game.RunTicks(20);
    game.Screenshot("research");
    // Jumps to a part of the tree that doesn't fit on the screen, so that there is something to
    // scroll.
    ClickAlong({250, 300}, {250, 1600}, [&] {
        return hud.research.hovered && hud.research.hovered->name == "Type_Weapons";  // higher than the screen
    });
    // Gives the uppermost row that can be hit, with its technology and its height. After
    // scrolling, a change in either of the two counts.
    const auto findFirstRow = [&] {
        const Vec2 place = FindAlong({2020, 300}, {2020, 1600}, [&] { return hud.research.hovered; });
        return std::pair(hud.research.hovered, place.y);
    };
    const auto firstRow = findFirstRow();
    game.MoveMouse(OnScreen({2020, firstRow.second}));
    // Button 5 is the wheel turned down, here by five notches.
    game.Do("click --repeat 5 --delay 50 5");
    game.Frames(10);
    EXPECT_NE(findFirstRow(), firstRow) << "the wheel scrolls the tree";
    ASSERT_EQ(OwnState().CurrentResearch.size(), 1u);
    EXPECT_EQ(OwnState().CurrentResearch.front(), chosen);
    // Follows from the click at the top of the panel: research must now get more than twice the
    // value of the first entry.
    EXPECT_GT(OwnState().APValue[2], 2 * OwnState().APValue[0]);
}

TEST_F(HudPlaying, AnOfferIsSentAnotherAcceptedAndWarDeclared) {
    DiplomacyPanel& panel = TheHud().diplomacy;
    OpenPageOf(1);
    EXPECT_LT(std::stof(FormatOutputShare(1, 0)), 100);
    ClickAlong({1045, 150}, {1045, 900}, [&] { return panel.hover.itemType[GiveSide] == OfferIntelligence; });
    PlayerTable[1].AI = false;  // or it would answer at once
    ClickAlong({2370, 700}, {2370, 1200}, [&] { return panel.hover.offerButton == SendOfferButton; });
    const OfferRef sent = FindOpenOfferBetween(0, 1);
    ASSERT_TRUE(sent);
    EXPECT_TRUE(sent->FindOfferedItem(OfferIntelligence));
    game.Screenshot("offer");
    for (int partner : {1, 2}) {
        // Relations are changed in the head world, and the ticks that follow carry them over to
        // the reference world, where the checks at the end look.
        const HeadWorldScope scope;
        ChangeRelation(0, partner, RelationPartnership, 0);
    }
    game.RunTicks(5);
    // Nation 0 attacks one partner while nation 2 is a partner of 0 as well. At the end nation 2
    // must have left the partnership, although it has just signed an agreement with 0.
    ClickAlong({1700, 700}, {1700, 1200}, [&] { return panel.hover.declareWar; });  // without waiting for the answer

    const OfferItemList agreement{{OfferCooperationAgreement, 0}};
    SubmitOffer(MakeOffer(2, 0, agreement, agreement), SubmitNewOffer);
    OpenPageOf(2);
    ClickAlong({2160, 700}, {2160, 1200}, [&] { return panel.hover.offerButton == AcceptOfferButton; });
    game.RunTicks(20);
    EXPECT_TRUE(HasAgreementWith(0, 2, 0));
    // The agreement accepted a moment ago outlasts the end of the partnership, and the war holds
    // too; the journal may tell of the broken partnership once and no more.
    EXPECT_TRUE(IsAtWarWith(0, 1));
    EXPECT_FALSE(IsAlliedWith(0, 2)) << "it stands by the attacked";
    EXPECT_EQ(std::ranges::count(EventLog, "North America ends its partnership", &EventLogEntry::text), 1);
}

TEST_F(HudPlaying, AlliesAreAskedAboutANewPartnerWhateverElseIsAgreed) {
    const DiplomacyHover& hover = TheHud().diplomacy.hover;
    PlayerTable[1].AI = false;  // votes as it is told below
    const OfferItemList partnership{{OfferPartnership, -1}};
    // The order of these two calls matters. When nation 2 makes its offer, nation 0 has no ally to
    // ask; the partnership with nation 1 comes afterwards, so the offer that was simple to accept
    // now needs a vote.
    SubmitOffer(MakeOffer(2, 0, partnership, partnership), SubmitNewOffer);
    ChangeRelation(0, 1, RelationPartnership, 0);  // after the proposal
    game.RunTicks(20);
    OpenPageOf(2);
    // Stands where an Accept button would be. This search checks that it is there; the click comes
    // later, on the other button.
    FindAlong({2160, 700}, {2160, 1200}, [&] { return hover.offerButton == AskAlliesButton; });
    // Putting something else into the offer must not open a way around the allies: the button for
    // the changed offer asks them too.
    ClickAlong({1045, 150}, {1045, 900}, [&] { return hover.itemType[GiveSide] == OfferIntelligence; });
    ClickAlong({2370, 700}, {2370, 1200}, [&] { return hover.offerButton == AskAlliesButton; });
    ASSERT_TRUE(HasOpenVote(VoteAdmitPartner, GetAllianceIndex(0), 2));
    // Nation 1 is no longer played by the computer, so its vote is cast here by hand. With it the
    // admission can go through.
    for (const VoteRef& vote : GetVotes()) vote->Cast(1, true);
    game.RunTicks(20);
    const auto saysWhatIsLeft = [](const EventLogEntry& entry) { return entry.text.ends_with("your \"Accept\""); };
    EXPECT_EQ(std::ranges::count_if(EventLog, saysWhatIsLeft), 1);
    // After the vote the place that asked the allies holds Accept again, for the nation itself
    // still has to agree.
    FindAlong({2160, 700}, {2160, 1200}, [&] { return hover.offerButton == AcceptOfferButton; });
}

TEST_F(HudPlaying, EachAnswerToAnOfferIsShownBesideThePageOfAnotherNation) {
    constexpr int Answers = 4, NoticeTicks = 250;
    OpenPageOf(1);
    // The first picture is taken when the lambda is made, before there is an answer. Every later
    // picture is compared with that one, so the last check can demand that nothing at all is left.
    const auto countChanges = [&, before = game.Screenshot()] {
        game.Frames(2);
        return CountChanges(before, game.Screenshot("answer"), OnScreen({900, 1660}), OnScreen({2300, 1700}));
    };
    for (int nation = 2; nation < 2 + Answers; nation++) {
        // Each answer comes from another nation, 2 to 5, and is announced directly without a real
        // offer behind it. The open page belongs to nation 1, so none of them is about what is on
        // the screen.
        DiplomaticOffer offer = MakeOffer(0, nation, {}, {});
        offer.State = OfferDeclined;
        Happened.offerAnswered(offer);
    }
    // Advancing UITick by 250 lets one notice run out without waiting. All four answers came at
    // once, so each must get its own turn; after the fourth turn the strip looks as it did in the
    // beginning.
    for (int answer = 0; answer < Answers; answer++, UITick += NoticeTicks) EXPECT_GT(countChanges(), 100) << answer;
    EXPECT_EQ(countChanges(), 0);
}

TEST_F(HudPlaying, ARegionIsOffered) {
    const DiplomacyHover& hover = TheHud().diplomacy.hover;
    PlayerTable[1].AI = false;
    OpenPageOf(1);
    ClickAlong({1045, 150}, {1045, 900}, [&] { return hover.itemType[GiveSide] == OfferTerritory; });
    ClickAlong({1190, 150}, {1190, 900}, [] { return TheHud().diplomacy.chooser.hovered == 0; });
    // The second click comes without a move of the mouse. If the list had closed up, it would hit
    // the next region, and the offer would hold two items instead of one.
    game.Do("click 1");  // the next region hasn't moved up under the mouse
    EXPECT_EQ(std::ssize(TheHud().diplomacy.offer.lists[GiveSide]), 1);
    ClickAlong({2370, 700}, {2370, 1200}, [&] { return hover.offerButton == SendOfferButton; });
    EXPECT_TRUE(FindOpenOfferBetween(0, 1));
}

TEST_F(HudPlaying, ATreatyDoesNotPutLandWhereAgreementsWereOffered) {
    OpenPageOf(1);
    const auto findButtonForLand = [&] {
        return FindAlong({1045, 150}, {1045, 900},
                         [] { return TheHud().diplomacy.hover.itemType[GiveSide] == OfferTerritory; });
    };
    const Vec2 before = findButtonForLand();
    // The cease-fire is entered for both sides and in both worlds, since either world or either
    // nation could be asked for it.
    for (WorldState* world : {headWorld, referenceWorld})
        world->players[0].CeaseFire[1] = world->players[1].CeaseFire[0] = world->tick + 36000;
    // Goes to another nation and back, so that the page of nation 1 is opened anew with the treaty
    // in force. The button for land must then be found at the same height as before.
    for (int player : {2, 1}) OpenPageOf(player);
    EXPECT_EQ(findButtonForLand().y, before.y);
}

TEST_F(HudPlaying, TheSpeedDialAnswersWithAUnitInHand) {
    for (WorldState* world : {headWorld, referenceWorld})
        AddUnitTypeCount(world->players[0].AvailableUnits, FindUnitTypeByName("Tank", true), 1);
    // The game stands still, so the click on the dial has a pause to end. The unit must stay in
    // hand meanwhile.
    game.SetSpeed(0);
    StartPlacementGhost(FindUnitTypeByName("Tank", true));
    game.Frames(2);
    Click(DialCentre);
    EXPECT_TRUE(game.RunUntil([] { return !IsPlayerPausing(0); }, 50));
    EXPECT_TRUE(GetPlacementUnit());
    game.Press("o");
    EXPECT_FALSE(GetPlacementUnit()) << "the first Escape would put it back and leave the panel open";
}

TEST_F(HudPlaying, TheMapStaysInPlaceUntilTheLastBuildingIsPlaced) {
    for (WorldState* world : {headWorld, referenceWorld})
        AddUnitTypeCount(world->players[0].AvailableUnits, FindUnitTypeByName("AirBase", true), 2);
    // The view is centred well to the side of the building site. If it went to the new building,
    // the difference would be about 0.03, far above the tolerance.
    game.LookAt(0.54f, 0.24f, 12);
    const float before = CurrentMap->ViewCentre.mapX;
    StartPlacementGhost(FindUnitTypeByName("AirBase", true));
    // Shift keeps placing: of the two buildings in the reserve one goes down and the other must
    // still be in hand afterwards.
    game.Do("keydown shift");
    game.Click(game.OnScreen(0.508f, 0.24f));
    game.Do("keyup shift");
    const auto isPlaced = [] { return GetSelectedUnit() && GetSelectedUnit()->Type->Name == "AirBase"; };
    ASSERT_TRUE(game.RunUntil(isPlaced));
    // Time enough for a glide of the view to show, had one begun when the building was selected.
    game.Frames(40);
    EXPECT_TRUE(GetPlacementUnit());
    EXPECT_NEAR(CurrentMap->ViewCentre.mapX, before, 1e-4) << "where the next click goes";
}

TEST_F(HudPlaying, AUnitThatItsSuccessorReplacesLeavesTheHandToo) {
    UnitType &boat = *FindUnitTypeByName("MissileBoat", true), &successor = *boat.ChangeTypeOnTechTarget;
    for (WorldState* world : {headWorld, referenceWorld}) AddUnitTypeCount(world->players[0].AvailableUnits, &boat, 1);
    StartPlacementGhost(&boat);
    game.Frames(2);
    ASSERT_TRUE(GetPlacementUnit());
    {
        // The research is completed in the head world alone. The reference world comes to it while
        // the game runs, which is also when the unit in hand has to go.
        const WorldScope scope(headWorld);
        CompleteResearch(*boat.ChangeTypeOnTech, 0, false, false);
    }
    game.SetSpeed(1);
    EXPECT_TRUE(game.RunUntil([] { return !GetPlacementUnit(); }, 100));
    // The boat itself isn't lost: the reserve holds one of the new type in its place.
    EXPECT_EQ(SumUnitTypeCount(referenceWorld->players[0].AvailableUnits, &successor), 1);
}

TEST_F(HudPlaying, ThePointerSaysWhyAUnitCantBePlacedThere) {
    for (WorldState* world : {headWorld, referenceWorld})
        for (const char* type : {"AirBase", "Fighter"})
            AddUnitTypeCount(world->players[0].AvailableUnits, FindUnitTypeByName(type, true), 1);
    game.LookAt(0.508f, 0.24f, 12);
    const Unit& base = *game.AddUnit("AirBase", 0, 0.508f, 0.24f);
    StartPlacementGhost(FindUnitTypeByName("AirBase", true));
    auto explain = [&](float x, float y) {
        game.MoveMouse(game.OnScreen(x, y));
        EXPECT_EQ(GetPlacementCursorShape(), CursorDisabled);
        // Takes the text and leaves an empty one, so a reason from the former place can't pass for
        // the answer at the next.
        return std::exchange(CursorTooltip.line1, {});
    };
    EXPECT_EQ(explain(0.49f, 0.25f), "Only on land");
    EXPECT_EQ(explain(0.5085f, 0.2405f), "Keep 100 km away from the " + GetDisplayName(base));
    StartPlacementGhost(FindUnitTypeByName("Fighter", true));
    // The base must have no room for the fighter, or the pointer would rightly invite it in.
    ASSERT_FALSE(CanHostUnit(base, *GetPlacementUnit()));
    EXPECT_EQ(explain(0.508f, 0.24f), "There is no room aboard");
}

TEST_F(HudPlaying, TheMapShowsHowFarAUnitInHandWillReach) {
    const GlobePoint place(0.508f, 0.24f);
    game.LookAt(place.mapX, place.mapY, 12);
    game.MoveMouse(game.OnScreen(place.mapX, place.mapY));
    // Each type is known by the colour of its ring; the second entry picks the channel that has to
    // be strong enough.
    const struct {
        const char* type;
        float Color::*channel;
    } cases[] = {{"MobileSam", &Color::r}, {"AirBase", &Color::g}, {"RadarStation", &Color::b}};
    for (const auto& [type, channel] : cases) {
        StartPlacementGhost(FindUnitTypeByName(type, true));
        // Empties what earlier frames have collected, so that the rings taken below come from the
        // unit in hand.
        TakeCollectedRings();
        CollectMapRangeRings();
        UpdatePlacementGhost();
        float reach = 0;
        for (const std::vector<PlacedRing>& group : TakeCollectedRings())
            for (const auto& [ring, mapX, mapY] : group)
                if (place.DistanceKmToMapCoords(mapX, mapY) < 10 && ring.color.*channel >= 0.15f)
                    reach = std::max(reach, ring.radius);
        EXPECT_GT(reach, 200) << type;
    }
}

// Nobody can declare war on it any more, and its cities are open to all.
TEST_F(HudPlaying, ThePointerOffersTheCitiesOfANationThatGaveUp) {
    AddAndSelect("Tank");
    const auto& cities = CurrentMap->Cities;
    // An owner above 0 leaves out the player's own cities and those with a negative owner. The
    // distance keeps the city near the tank.
    const auto foreign = std::ranges::find_if(cities, [](const auto& city) {
        return city->Owner > 0 && city->Position.DistanceTo(GetSelectedUnit()->Position) * KmPerRadian < 2000;
    });
    ASSERT_NE(foreign, cities.end());
    const GlobePoint& place = (*foreign)->Position;
    game.LookAt(place.mapX, place.mapY, 12);
    const auto explain = [&] {
        game.MoveMouse(game.OnScreen(place.mapX, place.mapY));
        UpdateTargetHintText(*GetLiveHoveredHudUnit());
        // The second line is taken and cleared, so the hint after the surrender must have been
        // written anew.
        return std::exchange(CursorTooltip.line2, {});
    };
    EXPECT_NE(explain().find("declare war on"), std::string::npos);
    SurrenderPlayer((*foreign)->Owner);
    game.RunTicks(2);
    EXPECT_EQ(explain(), "Right click: your troops go there and take it");
}

TEST_F(HudPlaying, ThePointerRefusesToSendPlanesOverLandThatPeaceCloses) {
    constexpr float ForeignX = 0.525f, ForeignY = 0.31f;
    AddAndSelect("AirBase");
    game.Press("q");
    game.LookAt(0.52f, 0.28f, 6);
    game.MoveMouse(game.OnScreen(ForeignX, ForeignY));
    // First the launch must be allowed at this very place. Then the peace timer is the one thing
    // that changes, and the pointer has to refuse.
    EXPECT_EQ(GetMouseCursor(), CursorLaunch);
    for (WorldState* world : {headWorld, referenceWorld}) world->peaceTimer = world->tick + 216000;
    game.Frames(2);
    game.Screenshot("closed_land");
    EXPECT_EQ(GetMouseCursor(), CursorDisabled);
}

// Whatever the mouse comes from, and however few frames it has been there.
TEST_F(HudPlaying, AHastyClickOnAShipSendsTroopsAboard) {
    const GlobePoint port = FindCityByName("Barcelona", true)->Position;
    game.LookAt(port.mapX, port.mapY, 24);
    Unit& tank = *game.AddUnit("Tank", 0, port.mapX - 0.002f, port.mapY);
    const Unit& ship = *game.AddUnit("LandingShip", 0, port.mapX + 0.0015f, port.mapY + 0.002f);
    game.SetSpeed(0);
    Select(tank);
    for (int frames = 0; frames < 4; frames++) {
        // Every round starts on a button of the HUD, so that the map isn't what the mouse was last
        // over.
        game.MoveMouse(OnScreen(ResearchButton));
        game.MoveMouse(RunningGame::OnScreen(ship), false);
        // Rounds with 0, 1, 2 and 3 frames between arrival and click. With 0 the HUD has had no
        // frame to notice the ship.
        game.Frames(frames);
        game.Do("click 3");
        EXPECT_FALSE(GetClickAnswer().refused) << frames << " frames: " << GetClickAnswer().words;
    }
}

// While the first click waits until the player can see what lies there, the others come and wait behind it.
TEST_F(HudPlaying, AHastyPlayerChoosesAGroupAndSendsItOff) {
    Unit& tank = AddAndSelect("Tank");
    Unit& other = *game.AddUnit("Tank", 0, tank.Position.mapX + 0.002f, tank.Position.mapY);
    game.SetSpeed(0);
    other.Selected = true;
    game.Frames(2);
    AssignSelectionGroup(0);
    const ScreenPoint goal = game.OnScreen(tank.Position.mapX, tank.Position.mapY + 0.01f);
    game.MoveMouse(OnScreen(ResearchButton));
    // Click on empty ground, key 1, right click, all in one command. Were the key handled while
    // the first click still waits, that click would then drop the group again and the last one
    // would send nobody.
    game.Do("mousemove --window " + GetWindowName() + " " + std::to_string(goal.x) + " " + std::to_string(goal.y) +
            " click 1 key 1 click 3");
    game.Frames(5);
    EXPECT_TRUE(HasOrderOfKind(tank, otGoto) && HasOrderOfKind(other, otGoto));
}

// The keys are up again before the game comes to the click.
TEST_F(HudPlaying, AHastyPlayerLetsGoOfShiftAndCtrlAtOnce) {
    Unit& tank = AddAndSelect("Tank");
    Unit& other = *game.AddUnit("Tank", 0, tank.Position.mapX + 0.004f, tank.Position.mapY);
    const Unit& third = *game.AddUnit("Tank", 0, tank.Position.mapX - 0.004f, tank.Position.mapY);
    game.SetSpeed(0);
    // Press, click and release of the key travel together. The game must use the keys as they were
    // at the click, since asking for them later would find them up.
    const auto clickHolding = [&](const char* key, ScreenPoint at, const char* button) {
        game.MoveMouse(at);
        game.Do(std::string("keydown ") + key + " click " + button + " keyup " + key);
    };
    clickHolding("ctrl", RunningGame::OnScreen(other), "1");
    EXPECT_TRUE(tank.Selected && other.Selected);
    // Stores the two selected tanks as a group. Later shift+1 adds them to the third tank instead
    // of replacing it, hence three.
    game.Press("ctrl+1");
    Select(third);
    game.Press("shift+1");
    EXPECT_EQ(GetSelectedUnitList().size(), 3u);

    Select(tank);
    // With shift the second goal is appended to the first, so the tank has two orders to go
    // somewhere.
    for (const float south : {0.005f, 0.01f})
        clickHolding("shift", game.OnScreen(tank.Position.mapX, tank.Position.mapY + south), "3");
    EXPECT_EQ(std::ranges::count(GetLatestOrders(tank), otGoto, &UnitOrder::kind), 2);
    const ScreenPoint middle = RunningGame::OnScreen(other);
    // The box reaches 50 pixels from the other tank to each side. Held shift must add that tank to
    // the selection, even though the key is up when the box is worked through.
    game.MoveMouse({middle.x - 50, middle.y - 50});
    game.Do("keydown shift mousedown 1 mousemove --window " + GetWindowName() + " " + std::to_string(middle.x + 50) +
            " " + std::to_string(middle.y + 50) + " mouseup 1 keyup shift");
    EXPECT_TRUE(tank.Selected && other.Selected);
}

TEST_F(HudPlaying, WhoGoesOnWhileTheMapGlidesToANewUnitMeansWhatHeHadBeforeHim) {
    for (WorldState* world : {headWorld, referenceWorld})
        AddUnitTypeCount(world->players[0].AvailableUnits, FindUnitTypeByName("Tank", true), 2);
    // Puts a tank down and clicks again while the view is still gliding to it. The second place
    // was computed in the view before the glide, which is what the player had before his eyes.
    const auto putDownAndGoOn = [&](const GlobePoint& wayside, ScreenPoint next, const char* button) {
        StartPlacementGhost(FindUnitTypeByName("Tank", true));
        game.MoveMouse(game.OnScreen(wayside.mapX, wayside.mapY));
        UseHands("click 1");
        EXPECT_TRUE(game.RunUntil([] { return CurrentMap->CameraFlight.Active; }, 60));
        // A longer flight guarantees that the next click falls into it.
        CurrentMap->CameraFlight.EndTick += 600;  // also where frames are slow
        game.Do("mousemove --window " + GetWindowName() + " " + std::to_string(next.x) + " " + std::to_string(next.y) +
                " click " + button);
        game.Frames(10);
    };
    game.LookAt(0.52f, 0.27f, 12);
    const GlobePoint goal(0.508f, 0.245f);
    putDownAndGoOn({0.503f, 0.24f}, game.OnScreen(goal.mapX, goal.mapY), "3");
    const OrderList& orders = GetLatestOrders(*GetSelectedUnit());
    ASSERT_FALSE(orders.empty());
    // The tank must be sent to the point that lay under the mouse before the glide began. The 30
    // km allow for the rounding to pixels.
    EXPECT_LT(orders.back().point.DistanceTo(goal) * KmPerRadian, 30);

    // Only a click on the map fetches the view back.
    game.LookAt(0.52f, 0.28f, 12);
    // The same haste, but the click goes to a button. The panel must open and the view must still
    // end up at the new unit.
    putDownAndGoOn({0.503f, 0.25f}, OnScreen(ResearchButton), "1");
    EXPECT_TRUE(TheHud().leftPanel.open);
    EXPECT_LT(CurrentMap->ViewCentre.DistanceTo(GetSelectedUnit()->Position) * KmPerRadian, 30);
}

// The worlds take a moment to put down what was placed.
TEST_F(HudPlaying, WhoGoesOnBeforeANewUnitHasArrivedCommandsWhomHeMeans) {
    for (WorldState* world : {headWorld, referenceWorld})
        AddUnitTypeCount(world->players[0].AvailableUnits, FindUnitTypeByName("Tank", true), 4);
    Unit& tank = AddAndSelect("Tank");
    const auto place = [&](float x) {
        StartPlacementGhost(FindUnitTypeByName("Tank", true));
        game.Click(game.OnScreen(x, 0.24f));
    };
    // Looks in the reference world, so a tank is found once it has really arrived there. The
    // places used here differ by 0.004 or more and the search allows 0.0005, so it can't confuse
    // two of them.
    const auto findTankAt = [](float x) -> const Unit* {
        for (const UnitNode& node : referenceWorld->units)
            if (node.unit->Owner == 0 && std::fabs(node.unit->Position.mapX - x) < 0.0005f) return node.unit;
        return nullptr;
    };
    const auto awaitTankAt = [&](float x) {
        ASSERT_TRUE(game.RunUntil([&] { return findTankAt(x); })) << x;
        game.Frames(2);
    };
    game.SetSpeed(1);
    // With the head world in front, something that was just placed takes a while to appear in the
    // reference world. The clicks below fall into that gap.
    game.Frames(40);  // the head world hurries ahead
    place(0.512f);
    // The order comes while the new tank is still on its way. It is meant for that one, so the
    // tank that was selected before must not move.
    game.Click(game.OnScreen(0.508f, 0.25f), RunningGame::Right);
    awaitTankAt(0.512f);
    EXPECT_TRUE(GetLatestOrders(tank).empty());
    EXPECT_EQ(GetSelectedUnit(), findTankAt(0.512f));

    place(0.516f);
    // Here the player picks the old tank in the gap. The arrival of the new one must not take the
    // selection away from it.
    game.Click(RunningGame::OnScreen(tank));
    awaitTankAt(0.516f);
    EXPECT_EQ(GetSelectedUnit(), &tank);

    // Two are placed one after the other, and the one placed last has to be selected when both are
    // there.
    place(0.504f);
    place(0.5f);
    awaitTankAt(0.504f);
    awaitTankAt(0.5f);
    EXPECT_EQ(GetSelectedUnit(), findTankAt(0.5f));
}

TEST_F(HudPlaying, TroopsThatAreSelectedBesideACityTakeTheOrders) {
    const Unit& tank = *game.AddUnit("Tank", 0, 0.508f, 0.24f);
    game.LookAt(0.508f, 0.24f, 12);
    // Selects the city by its own unit, which can't march. Tab then has to pass the selection on
    // to the tank beside it, or the order to go would find nobody.
    Select(*FindCityByName("Barcelona", true)->CityUnit.reference);
    game.Press("Tab");
    game.Click(game.OnScreen(0.508f, 0.25f), RunningGame::Right);
    EXPECT_TRUE(HasOrderOfKind(tank, otGoto));
}

TEST_F(HudPlaying, APatrolMayBeClickedQuickly) {
    const Unit& tank = AddAndSelect("Tank");
    game.SetSpeed(1);
    game.Frames(40);
    const ScreenPoint here = game.OnScreen(0.508f, 0.25f), there = game.OnScreen(0.508f, 0.26f);
    // Arms the button directly, as the test is about the clicks and not about finding it.
    GetHudPanelToggles().open[MoveButton] = true;
    game.Do("keydown shift");
    // Going back to the first point closes the patrol. The clicks follow each other so fast that
    // the game may not yet have carried out the earlier orders when the last one comes.
    for (const ScreenPoint place : {here, there, here}) game.Click(place);
    game.Do("keyup shift");
    EXPECT_TRUE(game.RunUntil([&] { return !tank.PatrolPoints.empty(); }, 60));
}

TEST_F(HudPlaying, OfAnArmyInHandTheFirstGoesAboard) {
    const GlobePoint sea(0.49f, 0.25f);
    game.LookAt(sea.mapX, sea.mapY, 12);
    const Unit& ship = *game.AddUnit("LandingShip", 0, sea.mapX, sea.mapY);
    for (WorldState* world : {headWorld, referenceWorld})
        for (const char* type : {"Infantry", "Tank"})
            AddUnitTypeCount(world->players[0].AvailableUnits, FindUnitTypeByName(type, true), 2);
    game.SetSpeed(4);
    // Placing aboard needs supplies at the ship, and these take some time to reach it.
    ASSERT_TRUE(game.RunUntil([&] { return IsInSupplyArea(ship); }, 300));
    const size_t before = ship.Hosted.size();
    StartPlacementGhost(FindUnitTypeByName("Infantry", true));
    // Together with the unit in hand this makes an army of four. One click on the ship may send
    // just one of them aboard.
    for (const char* type : {"Infantry", "Tank", "Tank"})
        TheHud().placement.companions.push_back(NewPlacementUnit(*FindUnitTypeByName(type, true)));
    game.Click(RunningGame::OnScreen(ship));
    EXPECT_TRUE(game.RunUntil([&] { return ship.Hosted.size() > before; }, 100));
    // Leaves time for others to follow by mistake before the count is made.
    game.RunTicks(30);
    EXPECT_EQ(ship.Hosted.size(), before + 1);

    // Who finds no room stays in the reserve, also when the room was lost on the way.
    UnitType& tank = *FindUnitTypeByName("Tank", true);
    for (WorldState* world : {headWorld, referenceWorld}) AddUnitTypeCount(world->players[0].AvailableUnits, &tank, 12);
    // Tanks in the reserve and tanks aboard together. Boarding moves one from the first count to
    // the second, so the sum must be the same at the end; a drop would mean that a tank without
    // room was lost.
    const auto countAll = [&] {
        int left = 0;
        for (const UnitTypeCountNode& node : GetCurrentWorld()->players[0].AvailableUnits)
            if (node.type == &tank) left += node.count;
        return left +
               int(std::ranges::count(ship.Hosted, &tank, [](const HostedEntry& guest) { return guest.unit->Type; }));
    };
    const int all = countAll();
    const size_t loaded = ship.Hosted.size();
    // While the game stands, none of the twelve is aboard yet, so every click finds the room still
    // free. When the game goes on, more come than fit, and the rest must return to the reserve.
    game.SetSpeed(0);
    for (int hand = 0; hand < 12; hand++) {
        StartPlacementGhost(&tank);
        game.Click(RunningGame::OnScreen(ship));
    }
    EndPlacement(true);
    game.SetSpeed(4);
    game.RunTicks(200);
    EXPECT_GT(ship.Hosted.size(), loaded);
    EXPECT_EQ(countAll(), all);

    // A city's picture reaches over the beach, where nobody can stand. The kind that was picked goes ashore in the
    // city.
    const std::optional<ScreenPoint> beach = FindBeachOfACityNear(ship);
    ASSERT_TRUE(beach);
    game.Click(RunningGame::OnScreen(ship));
    ASSERT_EQ(GetSelectedUnit(), &ship);
    const std::vector<HostedTypeCount> kinds = ListCommandedHostedTypes(ship);
    const auto tanks = std::ranges::find(kinds, &tank, &HostedTypeCount::type) - kinds.begin();
    // If tanks were the first kind, the check below would also pass when the choice was ignored.
    ASSERT_GT(tanks, 0);  // not the first kind
    // The launch buttons follow one another in the order of the kinds aboard, so the position in
    // the list gives the button.
    GetHudPanelToggles().open[FirstLaunchButton + tanks] = true;
    game.Click(*beach, RunningGame::Right);
    ASSERT_TRUE(game.RunUntil([&] { return FindOrderOfKind(ship, otLaunchAircraft); }, 60));
    // The order names the guest that leaves as its subject, and that must be a tank.
    EXPECT_EQ(FindOrderOfKind(ship, otLaunchAircraft)->subject->Type, &tank);
}

TEST_F(HudPlaying, LaunchKeysKeepTheirTypesUntilTheseHaveLeft) {
    const GlobePoint sea(0.49f, 0.25f);
    game.LookAt(sea.mapX, sea.mapY, 12);
    Unit& ship = *game.AddUnit("LandingShip", 0, sea.mapX, sea.mapY);
    for (const char* type : {"Infantry", "Infantry", "Tank"}) {
        Unit* guest = NewUnit(FindUnitTypeByName(type, true), 0, nullptr);
        PrepareUnitWithoutReserve(*guest, nullptr, sea.mapX, sea.mapY);
        // The guests are created aboard the ship. The unit handed in is merely the pattern and is
        // freed here, as the worlds make their own from it.
        RequestCreate(*guest, &ship, false);
        FreeUnit(guest);
    }
    ASSERT_TRUE(game.RunUntil([&] { return ship.Hosted.size() == 3; }, 100));
    const std::optional<ScreenPoint> shore = FindBeachOfACityNear(ship);
    ASSERT_TRUE(shore);
    Select(ship);
    // The first key sends both infantry ashore, one for each click. The second key must go on
    // meaning the tank, although the kind before it is already on its way.
    game.Press("q");
    for (int click = 0; click < 2; click++) game.Click(*shore);
    game.Frames(30);
    game.Press("w");
    game.Click(*shore);
    const auto isSent = [&](const HostedEntry& guest) {
        return std::ranges::count(GetLatestOrders(ship), guest.unit, &UnitOrder::subject) > 0;
    };
    // Every guest that is still aboard must be the subject of one of the ship's orders.
    EXPECT_TRUE(game.RunUntil([&] { return std::ranges::all_of(ship.Hosted, isSent); }, 60));
}

TEST_F(HudPlaying, TheReserveKeepsItsPlaces) {
    for (WorldState* world : {headWorld, referenceWorld})
        for (const char* type : {"Tank", "Infantry", "Artillery", "SupplyColumn", "Frigate"})
            AddUnitTypeCount(world->players[0].AvailableUnits, FindUnitTypeByName(type, true), 1);
    GameHud& hud = TheHud();
    // Makes a condition for the search: true while the mouse is over the entry of the given type.
    const auto isOver = [&](const char* type) {
        return [&hud, type] { return hud.placement.hoveredType && hud.placement.hoveredType->Name == type; };
    };
    game.Frames(2);
    const Vec2 ship = FindAlong({60, 150}, {500, 600}, isOver("Frigate"));
    AddAndSelect("Tank");  // its panel needs room
    for (WorldState* world : {headWorld, referenceWorld})
        RemoveUnitTypeCount(world->players[0].AvailableUnits, FindUnitTypeByName("Infantry", true), 1);
    game.Frames(2);
    // Both ends are the same place, so this asks whether the frigate is still exactly there. The
    // entry of the infantry has gone, and the others may not close the gap.
    FindAlong(ship, ship, isOver("Frigate"));

    OpenEventLogForPause(nullptr);
    game.Frames(30);
    // The open journal must not push the entry away either: a click at the old place still takes
    // the frigate.
    ClickAlong(ship, ship, isOver("Frigate"));
    EXPECT_TRUE(GetPlacementUnit());
}

// The mouse jumps there and clicks faster than pictures come: each click takes one.
TEST_F(HudPlaying, HastyClicksTakeUnitsFromTheReserve) {
    for (WorldState* world : {headWorld, referenceWorld})
        AddUnitTypeCount(world->players[0].AvailableUnits, FindUnitTypeByName("Tank", true), 4);
    game.Frames(2);
    const ScreenPoint tanks = OnScreen(FindAlong({60, 150}, {500, 600}, [] {
        const UnitType* type = TheHud().placement.hoveredType;
        return type && type->Name == "Tank";
    }));
    // Takes the mouse off the reserve, so the clicks come before the HUD has noticed that it is
    // over the tanks again.
    game.MoveMouse({640, 360});
    game.Do(FormatText("mousemove --window %s %d %d click --repeat 4 --delay 1 1", GetWindowName(), tanks.x, tanks.y));
    ASSERT_TRUE(GetPlacementUnit());
    // Four clicks take four tanks: one is the unit in hand and the other three come along with it.
    EXPECT_EQ(GetPlacementUnitList().size(), 3u);
}

TEST_F(HudPlaying, TheLatestNewsMayCountIntoAnOlderEntry) {
    constexpr int CityBesieged = 2165;
    for (const char* name : {"Madrid", "Barcelona", "Madrid"}) {
        City* city = FindCityByName(name, true);
        PostEvent(CityBesieged, city->Position, {.city = city});
    }
    // Three events but two entries, for the second one about Madrid is counted into the entry that
    // is already there.
    ASSERT_EQ(EventLog.size(), 2u);
    EXPECT_EQ(&GetLatestNews(), &EventLog.back());
}

TEST_F(HudPlaying, TheWheelScrollsTheJournalToOlderEntriesWhileNewOnesCome) {
    auto complete = [](Technology* technology) {
        constexpr int ResearchCompleted = 2101;
        PostEvent(ResearchCompleted, {}, {.technology = technology});
    };
    const auto& all = Technologies.all;
    complete(all[0]);
    game.Press("j");
    game.Frames(30);
    game.MoveMouse(OnScreen({300, 900}));
    // Fills the journal until it can be scrolled. Number 1 is left out and kept for later, when
    // something new has to arrive during reading.
    for (size_t i = 2; i < all.size(); i++) complete(all[i]);
    game.Frames(2);
    // Scrolling by 0 just reads the position. New entries must not have moved a journal that shows
    // its newest end.
    ASSERT_EQ(ScrollEventLog(0), 0);
    game.Do("click 5");
    const float scrolled = ScrollEventLog(0);
    ASSERT_GT(scrolled, 0);
    complete(all[1]);
    game.Frames(2);
    // A new entry adds to the length in front of what is being read, so the offset has to grow
    // along with it.
    EXPECT_GT(ScrollEventLog(0), scrolled) << "what is read stays in its place";

    game.Press("j");
    game.Frames(30);
    const float scale = CurrentMap->MapScale;
    // The mouse hasn't moved. With the journal closed, the wheel there must zoom the map instead
    // of scrolling a list that nobody sees.
    game.Do("click 4");
    game.Frames(10);
    EXPECT_GT(CurrentMap->MapScale, scale) << "the map lies there now";
}

TEST_F(HudPlaying, AnUltimatumShowsWhatItDemands) {
    std::vector<int> own;
    for (const auto& region : CurrentMap->Regions)
        if (region->Owner == 0) own.push_back(region->Index);
    auto showDemand = [&](int region) {
        SubmitOffer(MakeOffer(2, 0, {}, {{OfferTerritory, region}}), SubmitNewOffer);
        // This lambda returns a picture, and googletest's fatal assertions work only in functions
        // that return nothing, so it throws instead.
        if (!game.RunUntil([] { return FindOpenOfferBetween(2, 0) != nullptr; })) throw std::runtime_error("no offer");
        game.Frames(60);  // the card grows
        const Pixels shown = game.Screenshot("ultimatum");
        SubmitOffer(*FindOpenOfferBetween(2, 0), DeclineOffer);
        // The offer has to be gone before the next one is made, or the second picture could still
        // show the first demand.
        EXPECT_TRUE(game.RunUntil([] { return !FindOpenOfferBetween(2, 0); }));
        return shown;
    };
    const Pixels first = showDemand(own.at(0)), second = showDemand(own.at(1));
    // The two demands differ in the region alone, so the pictures can differ inside the card only
    // if it shows which region is wanted.
    EXPECT_GT(CountChanges(first, second, OnScreen({1900, 1200}), OnScreen({2800, 1560})), 50);
}

TEST_F(HudPlaying, SpiesAreDirectedAndAnAllianceVotes) {
    const DiplomacyHover& hover = TheHud().diplomacy.hover;
    const OfferItemList partnership{{OfferPartnership, 0}};
    // The partnership must stand before the spies are directed, as it brings both the alliance
    // page and a partner who may not be spied on.
    SubmitOffer(MakeOffer(1, 0, partnership, partnership), SubmitNewOffer);
    OpenPageOf(1);
    ClickAlong({2160, 700}, {2160, 1200}, [&] { return hover.offerButton == AcceptOfferButton; });
    game.RunTicks(10);
    game.SetSpeed(0);
    PlayerTable[1].AI = false;  // or it would vote too

    OpenPageOf(0);
    const int spiedOn = int(OwnState().SpyingOn.bits), soughtFor = OwnState().SpyingTypeEnabledBitscale;
    ClickAlong({1000, 150}, {1000, 500}, [&] { return hover.spyTarget == 2; });
    ClickAlong({1570, 150}, {1570, 600}, [&] { return hover.spyOption == 1; });
    ClickAlong({950, 720}, {1800, 720}, [&] { return hover.tab == AllianceTab; });
    ClickAlong({970, 850}, {970, 1400}, [&] { return hover.policy == PolicyScience; });
    game.RunTicks(10);
    // The click flips the bit of nation 2, and the partnership clears that of nation 1. From 14,
    // binary 1110, the first step makes 10 and the second 8.
    EXPECT_EQ(headWorld->players[0].SpyingOn.bits, (spiedOn ^ 1 << 2) & ~(1 << 1)) << "without the partner";
    // The same with the second kind of information: bit 1 is flipped and the others stay as they
    // were.
    EXPECT_EQ(headWorld->players[0].SpyingTypeEnabledBitscale, soughtFor ^ 1 << 1);
    game.SetSpeed(0);

    StartVote(VoteAddPolicy, GetAllianceIndex(0), PolicyRadarData, "", 1, false);
    ASSERT_TRUE(game.RunUntil(LocalAllianceVotePending));
    // Searches upwards from the bottom of the page for a button that casts a vote. Once it is
    // clicked, no vote may be waiting for the player.
    ClickAlong({2300, 1600}, {2300, 800}, [&] { return hover.vote > 0; });
    game.RunTicks(10);
    EXPECT_FALSE(LocalAllianceVotePending());
}

TEST_F(HudPlaying, ABaseChangesItsPatrolAndItsPlanesLoadAndIsFilteredAway) {
    GameHud& hud = TheHud();
    const InfoPanelHover& hover = hud.info.hover;
    Unit& base = AddAndSelect("AirBase");
    const int patrols = base.RequestedPatrolBitscale;
    ClickAlong({65, 900}, {65, 1400}, [&] { return hover.patrol == 0; });
    // Patrol 0 is the lowest bit, so a click turns 5 into 4 or 4 into 5 and leaves the other
    // patrols alone.
    EXPECT_EQ(base.RequestedPatrolBitscale, patrols ^ 1);

    UnitType& bomber = *FindUnitTypeByName("Bomber", true);
    const WeaponConfig* before = GetHostedTypeConfig(base, bomber, true);
    // The base may hold several kinds of planes. Asking for the bomber as well keeps the click
    // from opening the loads of another kind.
    const Vec2 load = FindAlong({60, 1450}, {900, 1450}, [&] { return hover.config && hover.unitType == &bomber; });
    Click(load);
    game.Screenshot("loads");
    // The choice opens above or below the row, in line with it. The search goes upwards and skips
    // the load that is in use.
    ClickAlong({load.x, 1600}, {load.x, 1000}, [&] { return hover.config && hover.config != before; });
    game.RunTicks(10);
    EXPECT_NE(GetHostedTypeConfig(base, bomber, true), before);
    game.SetSpeed(0);

    ClickAlong({2300, 1655}, {2800, 1655}, [&] { return hud.hoveredButton == HudButton::Filter; });
    ClickAlong({1707, 1400}, {1707, 1000}, [&] { return hud.filter.button == FilterDialogHover::NoTypes; });
    EXPECT_FALSE(PassesRangeDisplayFilter(base));
}

TEST_F(HudPlaying, AnObserverLooksAtUnitsAndNations) {
    game.LookAt(0.508f, 0.24f, 12);
    const Unit* tank = game.AddUnit("Tank", 0, 0.508f, 0.24f);
    // The new unit comes selected, and an observer should find it by the mouse alone.
    Deselect(*GetSelectedUnit());
    // From here on there is no local player. Hovering a unit and turning to the page of a nation
    // must work all the same.
    LocalPlayer = -1;
    game.MoveMouse(game.OnScreen(*tank));
    game.Frames(15);
    game.Screenshot("observer");
    EXPECT_EQ(GetHoveredHudUnit(), tank);
    OpenPageOf(3);
    game.Screenshot("observed nation");
    EXPECT_EQ(TheHud().diplomacy.player, 3);
}

TEST_F(HudPlaying, AFallenNationLeavesNothingOpenThatAnObserverDoesNotSee) {
    // The surrender is broadcast, so a wire has to be there to carry it.
    ConnectWire(0, 1);
    Click(ProductionButton);
    StartPlacementGhost(FindUnitTypeByName("Tank", true));
    OpenNewPlan();
    BroadcastPlayerSurrender(0);
    // The player becomes an observer only when the surrender takes effect. What was opened above,
    // a panel, a unit in hand and a plan, must go with the change.
    ASSERT_TRUE(game.RunUntil([] { return LocalPlayer == -1; }));
    EXPECT_FALSE(GetPlacementUnit() || IsPlanOpen());
    EXPECT_TRUE(game.RunUntil([] { return !IsAnySidePanelShown(); }));
    // The session is a global and stays when the test ends, so its layer is dropped here.
    Session.layer.reset();
}

TEST_F(HudPlaying, AScenarioRunsFromItsBriefingToItsResults) {
    // Replaces the fixture's game by a scenario, again with the player as nation 0.
    game.Start("Scenario/NarrowSea/gibraltar.txt", 0);
    GameHud& hud = TheHud();
    EXPECT_TRUE(IsBriefingPending());
    for (const char* key : {"p", "s", "o"}) game.Press(key);
    EXPECT_FALSE(IsAnySidePanelShown()) << "it would lie under the briefing, out of sight";
    ClickAlong({1600, 800}, {1600, 1600}, [&] { return hud.continueHovered; });
    EXPECT_FALSE(IsBriefingPending());
    CurrentMap->ScenarioInfo->Shown = false;  // to read it again
    game.Frames();
    game.Press("Escape");
    // Escape closes the briefing and is used up by that; it must not go on to leave the game.
    EXPECT_FALSE(IsBriefingPending() || GameLoop.exitRequested);

    // The end is brought about by hand, with a mission marked as completed before the game is
    // declared over.
    CurrentMap->ScenarioInfo->PrimaryMissions[0].Status = MissionCompleted;
    referenceWorld->gameOver = true;
    ASSERT_TRUE(game.RunUntil([&] { return hud.results.outcomeShown; }));
    game.Press("Return");
    EXPECT_FALSE(hud.results.outcomeShown);
    for (int tab : {1, DestroyedCitiesTab}) {
        ClickAlong({800, 1690}, {2400, 1690}, [&] { return hud.results.hover.tab == tab; });
        EXPECT_EQ(hud.results.tab, tab);
    }
}

TEST_F(HudPlaying, TheRenameBoxTakesTheMouseAndClosesWithTheSelection) {
    Unit& tank = AddAndSelect("Tank");
    const Vec2 name = FindAlong({300, 1000}, {300, 1780}, [] { return TheHud().info.hover.nameRow; });
    // A double click on the name opens the box, and the letter goes into it. The assertion inside
    // returns from the lambda alone, so the test itself would go on.
    auto beginTyping = [&] {
        game.MoveMouse(OnScreen(name));
        game.Do("click --repeat 2 --delay 20 1");
        ASSERT_TRUE(IsRenameBoxOpen());
        game.Do("type X");
    };
    beginTyping();
    game.Screenshot("rename");
    const Box field = TheHud().rename->place;
    // Just inside the left edge of the field, so the caret must jump from behind the typed letter
    // to the very beginning.
    game.Click({int(field.x) + 1, int(field.y) + 5});
    EXPECT_EQ(TheHud().rename->field.caret, 0);
    // A click on the map, far from the tank, would normally drop the selection. While the box is
    // open it must not, and the name can still be confirmed.
    game.Click(game.OnScreen(0.49f, 0.23f));
    EXPECT_EQ(GetSelectedUnit(), &tank);
    game.Press("Return");
    EXPECT_THAT(GetDisplayName(tank), testing::EndsWith("X"));

    beginTyping();
    Deselect(tank);
    game.Frames();
    EXPECT_FALSE(IsRenameBoxOpen());

    Select(tank);
    beginTyping();
    // The unit vanishes while its name is being typed. The box has to close with it, for there is
    // nobody left to rename.
    RequestDestroy(tank);
    game.RunTicks(30);
    EXPECT_FALSE(IsRenameBoxOpen());
}

TEST_F(HudPlaying, PanelsFollowAWindowDrawnLarger) {
    game.Do("windowsize " + GetWindowName() + " 1600 900");
    // The window system resizes in its own time, so the clicks wait until the game has the new
    // size.
    ASSERT_TRUE(game.RunUntil([] { return DisplaySize.width == 1600; }));
    Click(ResearchButton);
    ASSERT_TRUE(IsLeftPanelOpen());
    Click(CloseButton);
    EXPECT_FALSE(IsSidePanelOpen());
    // Half of the HUD's width of 3200, to the left of its middle or edge, and in HUD units: it
    // equals the window's width in pixels here by chance.
    EXPECT_EQ(TheHud().leftPanel.position.x, -1600);
}
