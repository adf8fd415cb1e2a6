// What a click on the map orders, and what the player is told when it orders nothing.
#include "core/text/language.h"
#include "hud/game_hud.h"
#include "hud/hud.h"
#include "hud/hud_parts.h"
#include "hud/units/command_panel.h"
#include "hud/units/group_selection.h"
#include "hud/units/selection.h"
#include "session/view/game_mouse.h"
#include "session/view/order_input.h"
#include "ui/cursors.h"
#include "ui/input.h"
#include "units/hosting/hosting.h"
#include "units/hosting/unit_stock.h"
#include "units/orders/cursor.h"
#include "units/watched_war.h"

namespace {

class Clicks : public WatchedWar {
  protected:
    Clicks() {
        LoadLanguageTables();
        DisplaySize = {1280, 720};
        if (!HudExists()) ResetHud();
    }
    ~Clicks() override { ClearUnitSelection(); }

    static void Choose(Unit& unit) {
        ClearUnitSelection();
        Select(unit, false);
        AdoptSelectedUnit(TheHud());
        CollectSelection(TheHud());
    }
    ClickAnswer Click(uint32_t button, const GlobePoint& place, Unit* under = nullptr) {
        FillCommandPanel(*GetSelectedUnit(), TheHud().toggles);
        MapStruct& map = *CurrentMap;
        map.GlobeView = map.TerrainView = false;
        map.FlatMapWidth = 40960;
        map.FlatMapHeight = 20480;
        map.GlobeRadius = 1000;
        Input.mouse = {DisplaySize.width / 2, DisplaySize.height / 2};
        map.MapShiftX = float(Input.mouse.x) - place.mapX * map.FlatMapWidth;
        map.MapShiftY = float(Input.mouse.y) - place.mapY * map.FlatMapHeight - map.FlatMapOffsetY;
        TheHud().hoveredUnit = under;
        InitMouseCursors();  // forgets earlier answers
        BuildOrderPreview();
        bool onHud = false;
        HandleGameMouseEvent({.flags = button, .x = int16_t(Input.mouse.x), .y = int16_t(Input.mouse.y)}, onHud);
        const ClickAnswer answer = GetClickAnswer();
        Play(30);
        return answer;
    }
    void PutAboard(Unit& host, Unit& guest) {
        {
            HeadWorldScope scope;
            ASSERT_TRUE(EnterHost(Deciding(host), Deciding(guest), true, 0));
        }
        ASSERT_TRUE(Play([&] { return guest.Host == &host && !guest.OnMap; }, 100));
    }
};

}  // namespace

TEST_F(Clicks, OneTooManyLeavesTheBaseWhereItIs) {
    Unit& base = AddReadyBase(Near("Madrid", -40, 60));
    Choose(base);
    const int count = ListCommandedHostedTypes(base).front().count;
    ASSERT_GT(count, 0);
    TheHud().toggles.open[FirstLaunchButton] = true;
    for (int click = 0; click < count; click++) EXPECT_TRUE(Click(RightUp, Near("Madrid", 100, 60)).accepted) << click;
    for (const uint32_t button : {RightUp, LeftUp}) {
        EXPECT_TRUE(Click(button, Near("Madrid", 100, 60)).refused);
        EXPECT_FALSE(HasOrderOfKind(base, otDisassemble));
    }
}

TEST_F(Clicks, NobodyIsSentAshoreWherePeaceClosesTheLand) {
    Unit& ship = Add("LandingShip", LocalPlayer, Near("Algiers", 0, -60));
    PutAboard(ship, Add("Tank", LocalPlayer, Near("Madrid", -80, 60)));
    Choose(ship);
    const City& city = CityNamed("Algiers");
    for (WorldState* world : {referenceWorld, headWorld}) {
        WorldScope scope(world);
        SetRelation(LocalPlayer, city.Owner, RelationPeace, 0, false);
        ExtendCeaseFire(LocalPlayer, city.Owner, 36000);
    }
    for (const uint32_t button : {RightUp, LeftUp}) {
        TheHud().toggles.open[FirstLaunchButton] = button == LeftUp;
        const ClickAnswer answer = Click(button, city.Position);
        EXPECT_FALSE(answer.accepted);
        EXPECT_NE(answer.words.find(PlayerTable[city.Owner].ResolvedName), std::string::npos) << answer.words;
    }
}

TEST_F(Clicks, TroopsAreNotCalledAboardABaseBeyondTheWater) {
    Unit& base = Add("Airfield", LocalPlayer, Near("Madrid", -40, 60));
    Choose(Add("Infantry", LocalPlayer, Near("London", -60, -30)));
    EXPECT_TRUE(Click(RightUp, base.Position, &base).refused);
}

TEST_F(Clicks, OnlyACityThatNobodyHoldsAnyMoreIsSaidToBeLost) {
    const City& city = CityNamed("Minsk");
    SetRelationInBothWorlds(city.Owner, RelationWar);
    Unit& leader = Add("Tank", LocalPlayer, Near("Minsk", 10, 10));
    Unit& follower = Add("Infantry", LocalPlayer, Near("Minsk", -10, 10));
    GiveOrder(follower, InitUnitOrder(otFollow, leader.Position, &leader), true);
    ASSERT_TRUE(Play([&] { return city.Captured[0] && follower.Group; }, 6000));
    ASSERT_EQ(follower.Group->leader, &leader);
    Choose(leader);
    const GlobePoint away = Near("Minsk", 10, 200);
    EXPECT_EQ(Click(RightUp, away).words, "Nobody stays to hold Minsk. The city will be lost again");
    for (Unit* unit : {&leader, &follower}) CancelOrders(*unit, true);
    Play(30);
    EXPECT_EQ(Click(RightUp, away).words, "") << "the infantry stays";
}
