// What a click on the map orders, and what the player is told when it orders nothing.
#include "core/text/language.h"
#include "core/text/text_format.h"
#include "hud/game_hud.h"
#include "hud/hud.h"
#include "hud/units/command_panel.h"
#include "hud/units/group_selection.h"
#include "hud/units/selection.h"
#include "net/messages/diplomacy.h"
#include "net/messages/unit_supply.h"
#include "players/land/ownership_jobs.h"
#include "rules/weapons/weapon_config.h"
#include "session/view/game_cursor.h"
#include "session/view/game_mouse.h"
#include "session/view/order_input.h"
#include "ui/cursors.h"
#include "ui/input.h"
#include "units/combat/weapon_choice.h"
#include "units/damage/unit_damage.h"
#include "units/hosting/hosting.h"
#include "units/hosting/unit_stock.h"
#include "units/movement/reach.h"
#include "units/orders/cursor.h"
#include "units/placement.h"
#include "units/selection_group.h"
#include "units/watched_war.h"

namespace {

// The tests work with real events: a test chooses units, PointAt brings a place under the mouse,
// and Click sends the event through HandleGameMouseEvent, reads the answer and lets time pass.
// Warnings are read the same way, without a click.
class Clicks : public WatchedWar {
  protected:
    Clicks() {
        LoadLanguageTables();
        DisplaySize = {1280, 720};
        if (!HudExists()) ResetHud();
        SetMouseCursor(CursorStandard);
    }
    // Runs before the destructor of WatchedWar, so the selection is emptied before the base class
    // is torn down.
    ~Clicks() override { ClearUnitSelection(); }

    // The selection is emptied first, so that just the given units are chosen, in the given order.
    // Some tests choose the same units both ways round to show that the order makes no difference.
    // UpdateHudSelection comes last, when the selection is complete.
    static void Choose(const std::vector<Unit*>& units) {
        ClearUnitSelection();
        for (Unit* unit : units) Select(*unit, false);
        UpdateHudSelection();
    }
    static void Choose(Unit& unit) { Choose(std::vector{&unit}); }
    // Needs a selected unit, which it dereferences to fill the command panel. The mouse stays in
    // the middle of the screen and the map is shifted under it. The hovered unit is set by hand,
    // so a test decides what lies under the pointer, even some way off the unit's own position.
    // The preview is built last, from all of this.
    static void PointAt(const GlobePoint& place, Unit* under) {
        FillCommandPanel(*GetSelectedUnit(), TheHud().toggles);
        MapStruct& map = *CurrentMap;
        map.GlobeView = map.TerrainView = false;
        map.FlatMapWidth = 40960;
        map.FlatMapHeight = 20480;
        map.GlobeRadius = 1000;
        Input.mouse = {DisplaySize.width / 2, DisplaySize.height / 2};
        // At 40960 by 20480 a pixel is one kilometre of Near's scale. For a place with mapX 0.5
        // the shift is 640 - 20480 = -19840, which draws the place at x 640, under the mouse.
        map.MapShiftX = float(Input.mouse.x) - place.mapX * map.FlatMapWidth;
        map.MapShiftY = float(Input.mouse.y) - place.mapY * map.FlatMapHeight - map.FlatMapOffsetY;
        TheHud().hoveredUnit = under;
        InitMouseCursors();  // forgets earlier answers
        BuildOrderPreview();
    }
    // The tooltip is cleared first, so that an old warning can't be taken for a new one. Only the
    // second line is returned; tests that want the first line or the hint read them from
    // CursorTooltip afterwards.
    static std::string ReadWarningAt(const GlobePoint& place, Unit* under) {
        PointAt(place, under);
        ClearCursorTooltip();
        ChooseCursor();
        return CursorTooltip.line2;
    }
    // The answer is copied before time runs, so it belongs to this click and not to something
    // later. With ticksAfter 0 the click is made as in a pause: no tick has run on its orders when
    // the next click is judged.
    ClickAnswer Click(uint32_t button, const GlobePoint& place, Unit* under = nullptr, int ticksAfter = 30) {
        PointAt(place, under);
        bool onHud = false;
        HandleGameMouseEvent({.flags = button, .x = int16_t(Input.mouse.x), .y = int16_t(Input.mouse.y)}, onHud);
        const ClickAnswer answer = GetClickAnswer();
        Play(ticksAfter);
        return answer;
    }
    // The guest may stand anywhere: it is put aboard directly in the head world, which is why
    // troops added near Madrid can start on ships off Algiers. Then the watched world has up to
    // 100 ticks to show it inside the host and off the map. A failed assertion leaves only this
    // helper, not the test.
    void PutAboard(Unit& host, Unit& guest) {
        {
            HeadWorldScope scope;
            ASSERT_TRUE(EnterHost(Deciding(host), Deciding(guest), true, 0));
        }
        ASSERT_TRUE(Play([&] { return guest.Host == &host && !guest.OnMap; }, 100));
    }
    // The first one leads.
    std::vector<Unit*> AddGroup(const std::vector<const char*>& types, const GlobePoint& place) {
        // Those after the first are told to follow it. The helper then lets time run until leader
        // and followers alike point to a group that the first one leads. It uses EXPECT because
        // ASSERT can't be used in a function that returns a value.
        std::vector<Unit*> units;
        for (const char* type : types) {
            units.push_back(&Add(type, LocalPlayer, place));
            if (units.size() > 1) GiveOrder(*units.back(), InitUnitOrder(otFollow, place, units.front()), true);
        }
        const auto follows = [&](const Unit* unit) { return unit->Group && unit->Group->leader == units.front(); };
        EXPECT_TRUE(Play([&] { return std::ranges::all_of(units, follows); }, 100));
        return units;
    }
};

}  // namespace

// Uses up the aircraft behind the first launch button, then clicks once more with either mouse
// button. The click too many must be refused as a launch. If it were taken as an order to the base
// itself, the base would pack up to move, which the check for otDisassemble would show.
TEST_F(Clicks, OneTooManyLeavesTheBaseWhereItIs) {
    Unit& base = AddReadyBase(Near("Madrid", -40, 60));
    Choose(base);
    const int count = ListCommandedHostedTypes(base).front().count;
    ASSERT_GT(count, 0);
    // The launch buttons follow the list from ListCommandedHostedTypes, so its first type belongs
    // to FirstLaunchButton. Other tests add the place of their type in that list.
    TheHud().toggles.open[FirstLaunchButton] = true;
    for (int click = 0; click < count; click++) EXPECT_TRUE(Click(RightUp, Near("Madrid", 100, 60)).accepted) << click;
    for (const uint32_t button : {RightUp, LeftUp}) {
        EXPECT_TRUE(Click(button, Near("Madrid", 100, 60)).refused);
        EXPECT_FALSE(HasOrderOfKind(base, otDisassemble));
    }
}

TEST_F(Clicks, QuickOnesLoseNoAircraft) {
    Unit& base = AddReadyBase(Near("Madrid", -40, 60));
    Choose(base);
    TheHud().toggles.open[FirstLaunchButton] = true;
    constexpr int clicks = 6;
    for (int click = 0; click < clicks; click++)
        EXPECT_TRUE(Click(RightUp, Near("Madrid", 100, 60), nullptr, 5).accepted);
    Play(30);
    // Some aircraft may be up while others still wait for their turn, so the two are added: with 2
    // launched, 4 launch orders must be left. A sum below six would mean that a click was lost. In
    // the end the launched ones alone must make six.
    const auto waiting = std::ranges::count(base.CurrentOrder, otLaunchAircraft, &UnitOrder::kind);
    EXPECT_EQ(waiting + std::ssize(base.LaunchedHosted), clicks);
    EXPECT_TRUE(Play([&] { return std::ssize(base.LaunchedHosted) == clicks; }, 2000));
}

// Over a place in its land, beside other warnings, and when several send their aircraft.
TEST_F(Clicks, OnWhoIsAtPeaceAreNotedAsWarBefore) {
    City& city = CityNamed("Algiers");
    SetRelationInBothWorlds(city.Owner, RelationPeace);
    // The warning must name the owner of Algiers, so the places used below have to concern that
    // same player, also those near Cairo. Returning an AssertionResult lets a failure print both
    // lines of the tooltip.
    auto warnsOfWar = [&](const GlobePoint& place, Unit* under) {
        const std::string words = ReadWarningAt(place, under);
        return words.find("war with " + PlayerTable[city.Owner].ResolvedName) != words.npos
                   ? testing::AssertionSuccess()
                   : testing::AssertionFailure() << CursorTooltip.line1 << " | " << words;
    };
    HudPanelToggles& toggles = TheHud().toggles;
    Unit& silo = Add("MissileSilo", LocalPlayer, Near("Madrid", 60, 0));
    Unit* bases[] = {&AddReadyBase(Near("Madrid", -40, 60)), &AddReadyBase(Near("Madrid", -200, 60))};
    ASSERT_TRUE(Play([&] { return HasUsableWeapon(silo, false); }, 300));
    Choose(silo);
    toggles.open[AttackButton] = true;
    EXPECT_TRUE(warnsOfWar(Near("Cairo", 0, 60), nullptr));
    toggles.open[AttackButton] = false;
    // A mine may be cleared, but not with a nuclear missile that its nation sees coming into its waters.
    Unit &mine = Add("SeaMine", city.Owner, Near("Cairo", 0, -250)),
         &sweeper = Add("Destroyer", LocalPlayer, Near("Cairo", -60, -250));
    ASSERT_TRUE(Play([&] { return mine.Visibility[size_t(LocalPlayer)].vis != 0; }, 300));
    EXPECT_TRUE(warnsOfWar(mine.Position, &mine));
    Choose(sweeper);
    EXPECT_FALSE(warnsOfWar(mine.Position, &mine));

    Unit* plane = FindHostedUnitOfType(*bases[0], *Type("AttackPlane"), true);
    ASSERT_TRUE(plane);
    GiveOrder(*bases[0], InitTargetOrder(Near("Madrid", 100, 60), plane, nullptr), true);
    ASSERT_TRUE(Play([&] { return plane->OnMap; }, 300));
    // The plane is moved by hand instead of flown there. No time runs between this and the reading
    // of the pointer, so nothing can move it on or use up the fuel.
    plane->Position = Near("Algiers", 0, -60);
    plane->RangeLeft = 300;  // there, but not back
    Choose(*plane);
    EXPECT_TRUE(warnsOfWar(city.Position, city.CityUnit.reference));

    const std::vector<HostedTypeCount> types = ListCommandedHostedTypes(*bases[0]);
    const auto armed = std::ranges::find(types, Type("AttackPlane"), &HostedTypeCount::type);
    ASSERT_NE(armed, types.end());
    Choose({bases[0], bases[1]});
    toggles.open[FirstLaunchButton + (armed - types.begin())] = true;
    EXPECT_TRUE(warnsOfWar(city.Position, city.CityUnit.reference));
}

// Nobody knows whose they are, and the pointer doesn't tell.
TEST_F(Clicks, CommandosAreNotedAsNoReasonForWar) {
    const int neutral = CityNamed("Algiers").Owner;
    SetRelationInBothWorlds(neutral, RelationPeace);
    Unit &commandos = Add("Commandos", LocalPlayer, Near("Algiers", 0, 150)),
         &tank = Add("Tank", LocalPlayer, Near("Algiers", 0, 250)),
         &truck = Add("RadarTruck", neutral, Near("Algiers", 10, 150)),
         &raiders = Add("Commandos", neutral, Near("Algiers", 0, 155));
    auto isSeen = [](const Unit& unit) { return unit.Visibility[size_t(LocalPlayer)].vis != 0; };
    ASSERT_TRUE(Play([&] { return isSeen(truck) && isSeen(raiders); }, 300));
    // Takes a list because the result must not hang on who is chosen first: commandos with a tank
    // are tried both ways round, and the tank brings the warning each time. Commandos alone bring
    // none.
    auto warnsOfWar = [&](std::initializer_list<Unit*> chosen, Unit& target) {
        Choose(chosen);
        return ReadWarningAt(target.Position, &target).find("war with") != std::string::npos;
    };
    EXPECT_FALSE(warnsOfWar({&commandos}, truck));
    EXPECT_TRUE(warnsOfWar({&commandos, &tank}, truck) && warnsOfWar({&tank, &commandos}, truck));
    EXPECT_FALSE(warnsOfWar({&tank}, raiders));

    Attack(commandos, truck);
    EXPECT_TRUE(Play([&] { return !IsAlive(truck); }, 4000));
    EXPECT_TRUE(IsAtPeaceWith(LocalPlayer, neutral));

    // War and then peace again leaves a treaty, and now the tank gets a reason instead of a
    // preview. That reason must not name the owner of the raiders, as it would give away whose
    // they are. It is first checked not to be empty, since an empty text would pass the search for
    // the name.
    for (const PlayerRelation relation : {RelationWar, RelationPeace}) SetRelationInBothWorlds(neutral, relation);
    Choose(tank);
    PointAt(raiders.Position, &raiders);
    ASSERT_NE(ExplainNoPreview(), "");  // there is a treaty now
    EXPECT_EQ(ExplainNoPreview().find(PlayerTable[neutral].ResolvedName), std::string::npos) << ExplainNoPreview();
}

// The test rules out only the certain words, "means war"; a milder warning may still appear. The
// bomber is then really shot down, and the peace has to survive that.
TEST_F(Clicks, AnAircraftFarFromHomeIsNotedAsNoCertainWar) {
    const int neutral = CityNamed("Algiers").Owner;
    SetRelationInBothWorlds(neutral, RelationPeace);
    Unit &destroyer = Add("Destroyer", LocalPlayer, AtSea(0)), &plane = Add("Bomber", neutral, AtSea(60));
    ASSERT_TRUE(Play([&] { return plane.Visibility[size_t(LocalPlayer)].vis != 0; }, 300));
    Choose(destroyer);
    const std::string words = ReadWarningAt(plane.Position, &plane);
    EXPECT_EQ(words.find("means war"), std::string::npos) << words;
    Attack(destroyer, plane);
    EXPECT_TRUE(Play([&] { return !IsAlive(plane); }, 2000));
    EXPECT_TRUE(IsAtPeaceWith(LocalPlayer, neutral));
}

// An order to land is no attack, yet the tank would come ashore beside infantry of a nation at
// peace. So the click is accepted, and the warning is found in the words of the answer.
TEST_F(Clicks, TroopsThatLandBeforeWhoIsAtPeaceAreNotedAsWar) {
    const int neutral = CityNamed("Algiers").Owner;
    SetRelationInBothWorlds(neutral, RelationPeace);
    Unit& ship = Add("LandingShip", LocalPlayer, Near("Lisbon", -120, 0));
    PutAboard(ship, Add("Tank", LocalPlayer, Near("Madrid", -80, 60)));
    Unit& guest = Add("Infantry", neutral, Near("Lisbon", 60, 0));
    ASSERT_TRUE(Play([&] { return guest.Visibility[size_t(LocalPlayer)].vis != 0; }, 300));
    Choose(ship);
    const ClickAnswer answer = Click(RightUp, guest.Position, &guest);
    EXPECT_TRUE(answer.accepted);
    EXPECT_NE(answer.words.find("war with"), std::string::npos) << answer.words;
}

TEST_F(Clicks, NobodyIsSentAshoreWherePeaceClosesTheLand) {
    Unit& ship = Add("LandingShip", LocalPlayer, Near("Algiers", 0, -60));
    PutAboard(ship, Add("Tank", LocalPlayer, Near("Madrid", -80, 60)));
    Choose(ship);
    const City& city = CityNamed("Algiers");
    // Peace and cease-fire are written into both worlds directly, so the clicks can follow without
    // time passing. Peace alone would not do: in the test of the frigate below, the launch is
    // accepted in peace and refused only after the same two calls.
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

// On the open sea no land says so.
TEST_F(Clicks, SendNoAircraftAgainstAShipThatATreatyProtects) {
    Unit& base = AddReadyBase(Near("Lisbon", 60, 0));
    const int owner = CityNamed("Algiers").Owner;
    SetRelationInBothWorlds(owner, RelationPeace);
    Add("Frigate", LocalPlayer, Near("Lisbon", -170, 0));
    Unit& ship = Add("Frigate", owner, Near("Lisbon", -200, 0));
    ASSERT_TRUE(Play([&] { return ship.Visibility[size_t(LocalPlayer)].vis != 0; }, 300));
    const std::vector<HostedTypeCount> types = ListCommandedHostedTypes(base);
    const auto bombers = std::ranges::find(types, Type("Bomber"), &HostedTypeCount::type);
    ASSERT_NE(bombers, types.end());
    Choose(base);
    TheHud().toggles.open[FirstLaunchButton + (bombers - types.begin())] = true;
    // The same click is made twice, and the treaty makes the difference. In plain peace the launch
    // is accepted; after the cease-fire is entered in both worlds it is refused, and the answer
    // names the protected owner.
    EXPECT_TRUE(Click(RightUp, ship.Position, &ship).accepted);
    for (WorldState* world : {referenceWorld, headWorld}) {
        WorldScope scope(world);
        SetRelation(LocalPlayer, owner, RelationPeace, 0, false);
        ExtendCeaseFire(LocalPlayer, owner, 36000);
    }
    const ClickAnswer answer = Click(RightUp, ship.Position, &ship);
    EXPECT_TRUE(answer.refused);
    EXPECT_NE(answer.words.find(PlayerTable[owner].ResolvedName), std::string::npos) << answer.words;
}

TEST_F(Clicks, ABomberHasFuelForWhatItsMissilesReachOnTheWay) {
    Stock(LocalPlayer, "NuclearCruiseMissile", 16);
    Unit& base = AddReadyBase(Near("Madrid", -40, 60));
    UnitType& type = *Type("Bomber");
    RequestUnitWeaponConfig(base, &type, FindWeaponConfig(type, "Nuclear"));
    Play(30);
    const GlobePoint place = CityNamed("Krasnoyarsk").Position;
    Unit* city = CityNamed("Krasnoyarsk").CityUnit.reference;
    ASSERT_EQ(city->Owner, enemy);
    Choose(base);
    const std::vector<HostedTypeCount> types = ListCommandedHostedTypes(base);
    const auto bombers = std::ranges::find(types, &type, &HostedTypeCount::type);
    TheHud().toggles.open[FirstLaunchButton + (bombers - types.begin())] = true;
    // Two questions about the same spot. Without a unit under the pointer the bomber would have to
    // fly to the place itself, too far for its fuel. With the city as target it need only come
    // within reach of its missiles, so the word "fuel" must be gone.
    EXPECT_NE(ReadWarningAt(place, nullptr).find("fuel"), std::string::npos) << "it would go there";
    EXPECT_EQ(ReadWarningAt(place, city).find("fuel"), std::string::npos);

    Unit& bomber = *FindHostedUnitOfType(base, type, true);
    GiveOrder(base, InitTargetOrder(place, &bomber, city), true);
    TheSpeedDial->speeds.fill(4);
    // The order of the waits matters. OnMap is false before the launch as well as after the
    // landing, so the test first waits for a missile in the air, which shows that the bomber has
    // been out. Being alive at the end tells a landing from a crash.
    EXPECT_TRUE(Play([&] { return !referenceWorld->missiles.empty(); }, 20'000));
    EXPECT_TRUE(Play([&] { return !bomber.OnMap; }, 20'000));
    EXPECT_TRUE(IsAlive(bomber));
}

// Bombs fall on the side of the city where the click was, guided weapons on its middle.
TEST_F(Clicks, ThatSendBombersToACityTellWhomOfTheBesiegersTheyHit) {
    Stock(LocalPlayer, "NuclearBomb", 16);
    const GlobePoint middle = CityNamed("Kyiv").Position, edge = Near("Kyiv", -12, 0);
    Unit& city = *CityNamed("Kyiv").CityUnit.reference;
    Unit& base = AddReadyBase(Near("Warsaw", 0, 60));
    Unit& tank = Add("Tank", LocalPlayer, edge);
    UnitType& type = *Type("Bomber");
    Choose(base);
    const std::vector<HostedTypeCount> types = ListCommandedHostedTypes(base);
    const auto bombers = std::ranges::find(types, &type, &HostedTypeCount::type);
    bool& armed = TheHud().toggles.open[FirstLaunchButton + (bombers - types.begin())];
    armed = true;
    const std::string hitsOwn = FormatText(GetUIString(3814), GetDisplayName(tank));
    // The tank stands 12 km west of the middle. Bombs hit it only if the click is at the edge,
    // guided bombs go for the middle wherever the click is and spare it, and nuclear bombs reach
    // it from both places.
    for (const auto& [load, hitsInMiddle, hitsAtEdge] :
         {std::tuple("Bombs", false, true), {"Guided bombs", false, false}, {"Nuclear bombs", true, true}}) {
        SCOPED_TRACE(load);
        WeaponConfig* config = FindWeaponConfig(type, load);
        RequestUnitWeaponConfig(base, &type, config);
        ASSERT_TRUE(Play([&] { return FindHostedUnitOfType(base, type, true)->ConfigUsed == config; }, 50));
        EXPECT_EQ(ReadWarningAt(middle, &city).find(hitsOwn) != std::string::npos, hitsInMiddle);
        EXPECT_EQ(ReadWarningAt(edge, &city).find(hitsOwn) != std::string::npos, hitsAtEdge);
    }
    // People, too.
    const std::string hitsCity = FormatText(GetUIString(3814), CityNamed("Prague").ShownName);
    // The bombers still carry the nuclear bombs of the last row. An attack on a besieger 15 km
    // from Prague would hit the city, one at 150 km would not; the 100 in the check merely
    // separates the two. The drone is there so that the besieger is seen.
    for (const float km : {15.0f, 150.0f}) {
        Unit& besieger = Add("Tank", enemy, Near("Prague", km, 0));
        Add("Drone", LocalPlayer, besieger.Position);
        ASSERT_TRUE(Play([&] { return besieger.Visibility[LocalPlayer].vis > 0; }, 200));
        EXPECT_EQ(ReadWarningAt(besieger.Position, &besieger).find(hitsCity) != std::string::npos, km < 100);
    }
    armed = false;

    Stock(LocalPlayer, "PulseMissile", 4);  // reaches far and hurts nobody
    Unit& truck = Add("MissileTruck", LocalPlayer, Near("Warsaw", 60, 60));
    RequestUnitWeaponConfig(truck, nullptr, FindWeaponConfig(*truck.Type, "Pulse"));
    ASSERT_TRUE(Play([&] { return HasUsableWeapon(truck, false); }, 300));
    Choose(truck);
    EXPECT_EQ(ReadWarningAt(middle, &city).find("our own"), std::string::npos) << CursorTooltip.line2;
    // A missing warning proves little by itself. There must also be a preview, which shows that
    // the truck does have an order to offer here.
    EXPECT_FALSE(GetOrderPreviews().empty());
}

// The base itself is sent against the infantry; the test opens no launch button. The pointer is
// read before and after the bombers are loaded with nuclear bombs, and may mention them only the
// second time. The click then has to keep that word: a bomber must be among the aircraft that
// leave.
TEST_F(Clicks, ThatSendABaseAgainstAUnitTellOfItsNuclearBombers) {
    Stock(LocalPlayer, "NuclearBomb", 16);
    Unit &base = AddReadyBase(Near("Lisbon", 100, 60)), &target = Add("Infantry", enemy, Near("Lisbon", 350, 60));
    Add("Drone", LocalPlayer, target.Position);
    ASSERT_TRUE(Play([&] { return target.Visibility[LocalPlayer].vis > 0; }, 200));
    Choose(base);
    const std::string nuclearToo = GetUIString(4862);
    EXPECT_EQ(ReadWarningAt(target.Position, &target).find(nuclearToo), std::string::npos);
    RequestUnitWeaponConfig(base, Type("Bomber"), FindWeaponConfig(*Type("Bomber"), "Nuclear bombs"));
    Play(50);
    EXPECT_NE(ReadWarningAt(target.Position, &target).find(nuclearToo), std::string::npos) << CursorTooltip.line2;
    EXPECT_TRUE(Click(LeftUp, target.Position, &target).accepted);
    auto isBomber = [](const UnitRefNode& away) { return away.unit->Type == Type("Bomber"); };
    EXPECT_TRUE(Play([&] { return std::ranges::any_of(base.LaunchedHosted, isBomber); }, 100));
}

// Cruiser and missile boat are compared over the same city in peace. The cruiser's attack is
// announced as war; the boat's is accepted with other words, and must then turn out as harmless as
// it was called.
TEST_F(Clicks, ShipsWhoseGunsHarmNoCityAreNotedAsHarmless) {
    City& city = CityNamed("Algiers");
    Unit& target = *city.CityUnit.reference;
    SetRelationInBothWorlds(city.Owner, RelationPeace);
    Stock(LocalPlayer, "CruiseMissile", 12);
    Unit &boat = Add("MissileBoat", LocalPlayer, Near("Algiers", 0, -60)),
         &cruiser = Add("Cruiser", LocalPlayer, Near("Algiers", 40, -100));
    const std::string meansWar = "means war";
    Choose(cruiser);
    EXPECT_NE(ReadWarningAt(city.Position, &target).find(meansWar), std::string::npos) << CursorTooltip.line2;
    Choose(boat);
    EXPECT_EQ(ReadWarningAt(city.Position, &target).find(meansWar), std::string::npos) << CursorTooltip.line2;
    const int32_t people = city.Population.reference;
    const ClickAnswer answer = Click(LeftUp, city.Position, &target);
    EXPECT_TRUE(answer.accepted);
    EXPECT_NE(answer.words, "");
    int shells = 0;
    // The condition adds up the missiles in flight and, after the comma, returns false, so Play
    // runs the full 2000 ticks. A shell that flies for 10 ticks is counted 10 times; the sum only
    // tells whether anything was fired. Without that, the unchanged population would prove
    // nothing.
    Play([&] { return shells += int(referenceWorld->missiles.size()), false; }, 2000);
    EXPECT_GT(shells, 0);
    EXPECT_EQ(city.Population.reference, people);
    EXPECT_TRUE(IsAtPeaceWith(LocalPlayer, city.Owner));
    EXPECT_TRUE(HasOrderOfKind(boat, otAttack, &target));

    // With a partner it is different: the missile boat is still the one chosen, but with the
    // attack button open the pointer must now warn of war.
    SetRelationInBothWorlds(city.Owner, RelationPartnership);
    TheHud().toggles.open[AttackButton] = true;
    EXPECT_NE(ReadWarningAt(city.Position, &target).find("war with"), std::string::npos) << CursorTooltip.line2;
}

TEST_F(Clicks, BeyondTheLastCruiseMissileLeaveTheShipWhereItIs) {
    City& city = CityNamed("Algiers");
    SetRelationInBothWorlds(city.Owner, RelationWar);
    Stock(LocalPlayer, "CruiseMissile", 2);
    Unit& cruiser = Add("Cruiser", LocalPlayer, Near("Algiers", 450, -200));
    const GlobePoint place = cruiser.Position;
    Choose(cruiser);
    // Two missiles in stock, three clicks with no time between them, and the third is accepted as
    // well. Once the missiles are spent, the ship must not sail nearer to go on with the attack:
    // it has to end without an attack order and within 10 km of where it began.
    for (int click = 0; click < 3; click++)
        EXPECT_TRUE(Click(LeftUp, city.Position, city.CityUnit.reference, 0).accepted);
    const auto isSpent = [](const MissileLoadEntry& entry) {
        return entry.type->Name == "CruiseMissile" && entry.Count == 0;
    };
    EXPECT_TRUE(Play([&] { return std::ranges::any_of(cruiser.Missiles, isSpent); }, 1000));
    Play(1000);
    EXPECT_FALSE(HasOrderOfKind(cruiser, otAttack));
    EXPECT_LT(DistanceKmToLocation(cruiser, place), 10);
}

TEST_F(Clicks, MissilesThatHarmNoSubmarineAreNotedAsHarmless) {
    Stock(LocalPlayer, "CruiseMissile", 12);
    Unit& cruiser = Add("Cruiser", LocalPlayer, Near("Algiers", 40, -300));
    Unit& frigate = Add("Frigate", LocalPlayer, Near("Algiers", 40, -100));
    Unit& boat = Add("AttackSubmarine", enemy, Near("Algiers", 40, -85));
    ASSERT_TRUE(Play([&] { return boat.Visibility[LocalPlayer].vis && HasUsableWeapon(cruiser, false); }, 3000));
    const std::string harmless = GetUIString(4907) + 2;
    SetRelationInBothWorlds(CityNamed("Algiers").Owner, RelationWar);
    Choose(frigate);
    // The frigate, 15 km from the boat, gets no such remark. This shows that the words depend on
    // the ship that is chosen and aren't simply said over a submarine.
    EXPECT_EQ(ReadWarningAt(boat.Position, &boat).find(harmless), std::string::npos);
    Choose(cruiser);
    EXPECT_NE(ReadWarningAt(boat.Position, &boat).find(harmless), std::string::npos) << CursorTooltip.line2;
    Play(200);
}

TEST_F(Clicks, WithShiftTellWhenTheLastOfTheWayIsDone) {
    Unit& tank = Add("Tank", LocalPlayer, Near("Madrid", 60, 100));
    Play(30);
    Choose(tank);
    TheHud().toggles.open[MoveButton] = true;
    const GlobePoint goal = Near("Madrid", 300, 100);
    // Reads the seconds out of the tooltip's first line. If that line has another form, sscanf
    // leaves the 0, and the check that the direct way takes more than 10 seconds fails.
    auto readSeconds = [&] {
        ReadWarningAt(goal, nullptr);
        int seconds = 0;
        std::sscanf(CursorTooltip.line1.c_str(), "Arrives in: %d s", &seconds);
        return seconds;
    };
    const int direct = readSeconds();
    EXPECT_GT(direct, 10);
    EXPECT_TRUE(Click(LeftUp, Near("Madrid", 200, 100)).accepted);
    // A value other than 0 stands for a key that is held; it is set back at the end. The way from
    // 60 by 200 to 300 km is 140 + 100 = 240 km, as long as the direct one, so the times must
    // nearly agree. The 30 ticks after the click may take a little off.
    Input.keyDownTick[ALLEGRO_KEY_LSHIFT] = 1;
    EXPECT_NEAR(readSeconds(), direct, 2);
    Input.keyDownTick[ALLEGRO_KEY_LSHIFT] = 0;
}

// The pointer has said why, but is over what is chosen now.
TEST_F(Clicks, OnWhatCantBeAttackedSayWhy) {
    Stock(LocalPlayer, "CruiseMissile", 12);
    Unit& cruiser = Add("Cruiser", LocalPlayer, Near("Algiers", 40, -300));
    Unit& silo = Add("MissileSilo", enemy, Near("Algiers", 0, 60));
    Add("Tank", LocalPlayer, Near("Algiers", 0, 90));
    ASSERT_TRUE(Play([&] { return silo.Visibility[LocalPlayer].vis && HasUsableWeapon(cruiser, false); }, 3000));
    Technology& missiles = *FindMissileTypeByName("CruiseMissile", true)->Tech;
    SetTechnologyProgress(missiles, LocalPlayer, 0);
    Choose(cruiser);
    const std::string reason = FormatText(GetUIString(4720), missiles.localizedName);
    ReadWarningAt(silo.Position, &silo);
    EXPECT_EQ(CursorTooltip.line1, reason);
    bool onHud = false;
    // Sent directly and not through Click, which would call PointAt and make the pointer forget
    // what it has found out. With no attack possible, the left click chooses the silo instead. The
    // selection has changed by then, but the answer must still give the cruiser's reason.
    HandleGameMouseEvent({.flags = LeftUp, .x = int16_t(Input.mouse.x), .y = int16_t(Input.mouse.y)}, onHud);
    EXPECT_EQ(GetClickAnswer().words, reason);
    EXPECT_TRUE(silo.Selected);
    Play(30);
}

// The refusal must leave things as they were: the troop keeps its order to follow, and the leader
// gets no order towards Tokyo.
TEST_F(Clicks, ARefusedOneLeavesTheArmyItsLeader) {
    City& city = CityNamed("Tokyo");
    SetRelationInBothWorlds(city.Owner, RelationWar);
    Unit& leader = Add("Artillery", LocalPlayer, Near("Madrid", -40, 60));
    Unit& troop = Add("Infantry", LocalPlayer, Near("Madrid", -80, 60));
    GiveOrder(troop, InitUnitOrder(otFollow, leader.Position, &leader), true);
    ASSERT_TRUE(Play([&] { return troop.Group && troop.Group == leader.Group; }, 100));
    Choose(leader);
    EXPECT_TRUE(Click(RightUp, city.Position, city.CityUnit.reference).refused);
    EXPECT_TRUE(HasOrderOfKind(troop, otFollow, &leader));
    EXPECT_TRUE(leader.CurrentOrder.empty());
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
    ASSERT_TRUE(Play([&] { return city.ToldAsTaken.reference && follower.Group; }, 6000));
    ASSERT_EQ(follower.Group->leader, &leader);
    Choose(leader);
    const GlobePoint away = Near("Minsk", 10, 200);
    EXPECT_EQ(Click(RightUp, away).words, "Nobody stays: Minsk will be lost again");
    // Cancelling the orders ends the infantry's following, and no tick runs before the next click,
    // so its group may not have changed yet. Now the tank alone would go, and the answer has to be
    // empty.
    for (Unit* unit : {&leader, &follower}) CancelOrders(*unit, true);  // as in a pause: nothing has come of it yet
    EXPECT_EQ(Click(RightUp, away).words, "") << "the infantry stays";
}

TEST_F(Clicks, OnlyShipsThatLackMissilesSailForThemEachToItsOwnPort) {
    EmptyStockpile();
    Unit &frigate = Add("Frigate", LocalPlayer, AtSea(0)), &cruiser = Add("Cruiser", LocalPlayer, AtSea(40)),
         &second = Add("Cruiser", LocalPlayer, AtSea(80));
    Choose({&frigate, &cruiser, &second});
    // The HUD shows the frigate, which lacks nothing, and the command is given from its panel. It
    // must still reach the two cruisers, while the frigate itself gets no order.
    SetHudSelectedUnit(&frigate);
    HudPanelToggles& toggles = TheHud().toggles;
    FillCommandPanel(frigate, toggles);
    ASSERT_FALSE(toggles.IsLocked(ResupplyButton));
    toggles.commands[ResupplyButton].action();
    ASSERT_TRUE(Play([&] { return !cruiser.CurrentOrder.empty() && !second.CurrentOrder.empty(); }, 100));
    EXPECT_TRUE(frigate.CurrentOrder.empty());
    EXPECT_GT(cruiser.CurrentOrder.front().point.DistanceTo(second.CurrentOrder.front().point), 0);
}

TEST_F(Clicks, EveryBaseThatIsToldToLoadGetsWhatItLacks) {
    Unit &first = Add("AirBase", LocalPlayer, Near("Madrid", -60, 0)),
         &second = Add("AirBase", LocalPlayer, Near("Madrid", 60, 0));
    UnitType* type = first.Hosted.back().unit->Type;
    // The first base loses two guests and the second one, three in all, while the reserve is cut
    // down to a single unit of that type in both worlds. A command that merely shared out the
    // reserve could not fill the two bases.
    for (const Unit* base : {&first, &first, &second}) LoseGuest(*base);
    for (WorldState* world : {referenceWorld, headWorld}) {
        UnitTypeCountList& reserve = world->players[LocalPlayer].AvailableUnits;
        reserve.clear();
        AddUnitTypeCount(reserve, type, 1);
    }
    Choose({&first, &second});
    HudPanelToggles& toggles = TheHud().toggles;
    FillCommandPanel(first, toggles);
    toggles.commands[FillHostedButton].action();
    TheSpeedDial->speeds.fill(4);
    EXPECT_TRUE(Play([&] { return !HasFreeHangarSpace(first) && !HasFreeHangarSpace(second); }, 6000));
    EXPECT_TRUE(Play([&] { return !((first.State | second.State) & WaitsForGuests); }, 30));
}

TEST_F(Clicks, SendNobodyAshoreButWhoWasPicked) {
    Unit& ship = Add("LandingShip", LocalPlayer, Near("Algiers", 0, -60));
    for (const char* type : {"Infantry", "Tank"}) PutAboard(ship, Add(type, LocalPlayer, Near("Madrid", -80, 60)));
    Choose(ship);
    // The first launch button must stand for the infantry, or the test would pick the wrong
    // troops. The first click sends it ashore. The second, with the same button open, must not
    // take the tank in its place, so one unit stays aboard.
    ASSERT_EQ(ListCommandedHostedTypes(ship).front().type, Type("Infantry"));
    TheHud().toggles.open[FirstLaunchButton] = true;
    EXPECT_TRUE(Click(LeftUp, Near("Algiers", 0, 30)).accepted);
    EXPECT_FALSE(Click(LeftUp, Near("Algiers", 0, 30)).accepted);
    EXPECT_EQ(ship.Hosted.size(), 1u);
}

TEST_F(Clicks, QuickOnesEmptyTheShip) {
    Unit& ship = Add("LandingShip", LocalPlayer, Near("Algiers", 0, -60));
    SetRelationInBothWorlds(CityNamed("Algiers").Owner, RelationWar);
    for (const char* type : {"Infantry", "Tank"}) PutAboard(ship, Add(type, LocalPlayer, Near("Madrid", -80, 60)));
    Choose(ship);
    // No tick runs between the clicks, so the ship hasn't begun to empty when the third one comes.
    // It must not be accepted nevertheless: the two orders already given count, not the number
    // still aboard.
    for (const bool accepted : {true, true, false})
        EXPECT_EQ(Click(RightUp, Near("Algiers", 0, 30), nullptr, 0).accepted, accepted);
    EXPECT_TRUE(Play([&] { return ship.Hosted.empty(); }, 2000));
}

// The others have another type at the same place of their lists, or follow a leader who has.
TEST_F(Clicks, OnTheFightersOfACarrierLandNoTroopsOfItsFleet) {
    Unit& carrier = Add("Carrier", LocalPlayer, Near("Algiers", -30, -60));
    Unit& ship = Add("LandingShip", LocalPlayer, Near("Algiers", 0, -60));
    PutAboard(ship, Add("Infantry", LocalPlayer, Near("Madrid", -80, 60)));
    ASSERT_TRUE(Play([&] { return GetLongestActivationDelay(carrier) == 0; }, 2000));
    ASSERT_EQ(ListCommandedHostedTypes(carrier).front().type, Type("Fighter"));
    size_t sent = 0;
    for (const bool follows : {false, true}) {
        if (follows) GiveOrder(carrier, InitUnitOrder(otFollow, carrier.Position, &ship), true);
        ASSERT_TRUE(Play([&] { return !follows || (carrier.Group && carrier.Group->leader == &ship); }, 100));
        for (const uint32_t button : {LeftUp, RightUp}) {
            Choose({&carrier, &ship});
            SetHudSelectedUnit(&carrier);
            TheHud().toggles.open[FirstLaunchButton] = true;
            EXPECT_TRUE(Click(button, Near("Algiers", 0, 30)).accepted);
            sent++;
            // The count runs on over both rounds: after the four clicks four fighters must be out
            // at the same time. The infantry must still be aboard after each of them.
            EXPECT_TRUE(Play([&] { return carrier.LaunchedHosted.size() == sent; }, 2000)) << follows << button;
            EXPECT_EQ(ship.Hosted.size(), 1u) << follows << button;
        }
    }
}

// They were to drive off, and are needed where they stand: while time stands still, or when they pack up already.
TEST_F(Clicks, TakeBackAChangeOfFormForAllThatAreChosen) {
    Unit* trucks[] = {&Add("MissileTruckReady", LocalPlayer, Near("Madrid", 60, 100)),
                      &Add("MissileTruckReady", LocalPlayer, Near("Madrid", 90, 100))};
    Play(30);
    HudPanelToggles& toggles = TheHud().toggles;
    // With 0 ticks the trucks have only been told to go, with 30 they may be changing their form
    // for the drive. Either way one press of the button, on the panel of one truck, must hold them
    // both: still MissileTruckReady, and with no order left that would make them pack up again.
    for (const int ticks : {0, 30}) {
        for (Unit* truck : trucks) GiveOrder(*truck, InitMoveOrder(Near("Madrid", 60, 250)), true);
        Play(ticks);
        Choose({trucks[0], trucks[1]});
        FillCommandPanel(*GetSelectedUnit(), toggles);
        ASSERT_FALSE(toggles.IsLocked(StateUpButton)) << ticks;
        toggles.commands[StateUpButton].action();
        Play(30);
        for (const Unit* truck : trucks) {
            EXPECT_EQ(truck->Type, Type("MissileTruckReady"));
            EXPECT_TRUE(truck->CurrentOrder.empty()) << ticks;
        }
    }
}

// The rest of the army follows into the room that they leave.
TEST_F(Clicks, WhoIsSentAboardWithHisLeaderGoesToo) {
    for (const float kmToShip : {80.0f, 400.0f}) {
        Unit& ship = Add("LandingShip", LocalPlayer, Near("Algiers", 0, 20 - kmToShip));
        std::vector<Unit*> tanks, infantry;
        for (int i = 0; i < 4; i++) tanks.push_back(&Add("Tank", LocalPlayer, Near("Algiers", 5.0f * i, 20)));
        for (int i = 0; i < 8; i++) infantry.push_back(&Add("Infantry", LocalPlayer, Near("Algiers", 5.0f * i, 25)));
        Unit& leader = *tanks.front();
        for (const std::vector<Unit*>& troops : {tanks, infantry})
            for (Unit* unit : troops)
                if (unit != &leader) GiveOrder(*unit, InitUnitOrder(otFollow, leader.Position, &leader), true);
        // Four tanks and eight infantry are twelve units, but the group has 11 members: the leader
        // isn't counted among them.
        ASSERT_TRUE(Play([&] { return leader.Group && leader.Group->members.size() == 11; }, 100));
        Choose({tanks[0], tanks[1], tanks[2], tanks[3]});
        EXPECT_TRUE(Click(RightUp, ship.Position, &ship).accepted);
        auto areAboard = [&](const std::vector<Unit*>& troops) {
            return std::ranges::count(troops, &ship, [](const Unit* unit) { return unit->Host; });
        };
        // The four chosen tanks must all get in, and what room is left is enough for two of the
        // eight infantry. Those were not chosen; they come because their leader was sent aboard.
        // Fewer than four tanks would mean that infantry had taken their room.
        EXPECT_TRUE(Play([&] { return areAboard(tanks) == 4 && areAboard(infantry) == 2; }, 6000))
            << kmToShip << ": " << areAboard(tanks) << " tanks, " << areAboard(infantry) << " infantry";
    }
}

// Also when it isn't the first of them, when it has to come nearer, and when its picture reaches over the shore.
TEST_F(Clicks, OnAShipAmongThoseWhoAreChosenBringTheTroopsAboard) {
    for (const uint32_t button : {RightUp, LeftUp})
        for (const float km : {40.0f, 90.0f, 400.0f}) {
            std::vector<Unit*> all;
            for (const float east : {0.0f, 40.0f})
                all.push_back(&Add("LandingShip", LocalPlayer, Near("Algiers", east, 20 - km)));
            Unit& host = *all.back();
            for (Unit* ship : all) PutAboard(*ship, Add("Infantry", LocalPlayer, Near("Madrid", -80, 60)));
            for (int i = 0; i < 8; i++)
                all.push_back(&Add("Infantry", LocalPlayer, Near("Algiers", 5.0f * float(i), 20)));
            Choose(all);
            TheHud().toggles.open[MoveButton] = button == LeftUp;
            // The click goes 30 km south of the ship's position. In the round with 40 km that is
            // 10 km south of the city, on land, though the ship is at sea. The unit under the
            // pointer has to decide, not the ground.
            EXPECT_TRUE(Click(button, Near("Algiers", 40, 50 - km), &host).accepted);
            TheHud().toggles.open[MoveButton] = false;
            // Nine are the host's own infantry and the eight from the shore. The other ship,
            // though chosen too, must keep the one it had and take none of them.
            EXPECT_TRUE(Play([&] { return host.Hosted.size() == 9; }, 4000))
                << button << ", " << km << " km: " << host.Hosted.size();
            EXPECT_EQ(all.front()->Hosted.size(), 1u);
        }
}

// Else nobody besieges it any more once the first of them has fallen. A base falls to them like a city. Those who are
// already on their way when war is declared take it too. A city of one's own is relieved from as near.
TEST_F(Clicks, BringEveryArmyNearEnoughToWhatItIsToTake) {
    // A row with south above 0 adds an airfield that far south of the city and makes it the
    // target; otherwise it is the city itself. In rows with inPeace the click is made in peace,
    // and war comes only after it.
    const struct {
        uint32_t button;
        const char* name;
        float south = 0;
        bool inPeace = false;
    } rows[] = {{RightUp, "Minsk", 300, true},
                {LeftUp, "Luanda", 0, true},
                {RightUp, "Minsk"},
                {RightUp, "Luanda"},
                {RightUp, "Minsk", 300},
                {LeftUp, "Minsk"},
                {LeftUp, "Luanda"},
                {LeftUp, "Minsk", 300},
                {RightUp, "Berlin"},
                {LeftUp, "Paris"}};
    for (const auto& [button, name, south, inPeace] : rows) {
        const City& city = CityNamed(name);
        const bool isOwn = city.Owner == LocalPlayer;
        if (!isOwn) SetRelationInBothWorlds(city.Owner, inPeace ? RelationPeace : RelationWar);
        Unit& target = south > 0 ? Add("Airfield", city.Owner, Near(name, 0, south)) : *city.CityUnit.reference;
        Add("Drone", LocalPlayer, target.Position);  // sees it
        std::vector<std::vector<Unit*>> armies;
        // Four armies, set 40 km apart from north to south. The first, of Artillery and MobileSam,
        // is expected not to hold the place in the end; the other three have a tank or infantry
        // that must.
        for (const std::vector<const char*>& types : std::vector<std::vector<const char*>>{{"Artillery", "MobileSam"},
                                                                                           {"Tank", "Artillery"},
                                                                                           {"Infantry", "MobileSam"},
                                                                                           {"Infantry", "Infantry"}})
            armies.push_back(AddGroup(types, Near(name, 100, south + 40.0f * float(armies.size()))));
        std::vector<Unit*> all;
        for (const std::vector<Unit*>& army : armies) all.insert(all.end(), army.begin(), army.end());
        ASSERT_TRUE(Play([&] { return target.City || target.Visibility[size_t(LocalPlayer)].vis != 0; }, 300));
        if (isOwn) Add("Infantry", enemy, target.Position);
        ASSERT_TRUE(Play([&] { return !isOwn || target.BesiegedSince >= 0; }, 300));
        Choose(all);
        TheHud().toggles.open[MoveButton] = button == LeftUp;
        EXPECT_TRUE(Click(button, Near(name, 12, south), &target).accepted);
        TheHud().toggles.open[MoveButton] = false;
        if (!isOwn) SetRelationInBothWorlds(city.Owner, RelationWar);
        const auto goes = [](const Unit* unit) { return HasOrderOfKind(*unit, otGoto); };
        // The armies have arrived when nobody has an otGoto any more. An army holds the place if
        // at least one of its units stands within the occupation radius of its own type; the
        // others may stand farther off. The comparison with the front army gives false for that
        // one and true for the rest.
        EXPECT_TRUE(Play([&] { return std::ranges::none_of(all, goes); }, 6000));
        Play(300);
        for (const std::vector<Unit*>& army : armies) {
            const bool holds = std::ranges::any_of(army, [&](const Unit* unit) {
                return DistanceKmToUnit(*unit, &target) < unit->Type->OccupationRadius;
            });
            EXPECT_EQ(holds, army != armies.front())
                << target.Type->Name << ' ' << button << inPeace << ' ' << army.front()->Type->Name << ' '
                << DistanceKmToUnit(*army.front(), &target);
        }
    }
}

// Its ring is nearly as wide as the siege reaches.
TEST_F(Clicks, BesideACityLetAnArmyTakeItThatAGunLeads) {
    for (const auto& [button, name] : {std::pair(RightUp, "Minsk"), {LeftUp, "Luanda"}}) {
        const City& city = CityNamed(name);
        SetRelationInBothWorlds(city.Owner, RelationWar);
        // The gun leads, and the tank behind it has to do the taking. If the gun stopped too far
        // out, the tank would stand beyond the reach of the siege, and the city would not fall.
        Choose(AddGroup({"Artillery", "Tank"}, Near(name, 80, 0)));
        TheHud().toggles.open[MoveButton] = button == LeftUp;
        EXPECT_TRUE(Click(button, Near(name, 12, 0), city.CityUnit.reference).accepted);
        TheHud().toggles.open[MoveButton] = false;
        EXPECT_TRUE(Play([&] { return city.ToldAsTaken.reference; }, 6000)) << name;
    }
}

// The player may also change his mind in a pause.
TEST_F(Clicks, SendAllOfAnArmyElsewhereThatIsOnItsWayToACity) {
    const City& city = CityNamed("Minsk");
    SetRelationInBothWorlds(city.Owner, RelationWar);
    // The army starts 300 km south of Minsk, 100 km from this place. So nobody can come within 80
    // km of it without having obeyed the second click, which leads away from the city.
    const GlobePoint elsewhere = Near("Minsk", 0, 400);
    for (const int ticksBetween : {30, 0}) {
        const std::vector<Unit*> army = AddGroup({"Artillery", "Tank", "Infantry"}, Near("Minsk", 0, 300));
        Choose(*army.front());
        EXPECT_TRUE(Click(RightUp, city.Position, city.CityUnit.reference, ticksBetween).accepted);
        // Only the leader is chosen, but the first click was for the army as a whole. The second
        // must turn all three round, also with 0 ticks between them, when no time has run on the
        // first orders.
        UpdateHudSelection();
        EXPECT_TRUE(Click(RightUp, elsewhere).accepted);
        for (const Unit* unit : army)
            EXPECT_TRUE(Play([&] { return DistanceKmToLocation(*unit, elsewhere) < 80; }, 3000))
                << ticksBetween << ' ' << unit->Type->Name;
    }
}

TEST_F(Clicks, SendTheBombersOfAllBasesToTheCityItself) {
    const City& city = CityNamed("Algiers");
    SetRelationInBothWorlds(city.Owner, RelationWar);
    Unit* bases[] = {&AddReadyBase(Near("Madrid", -40, 60)), &AddReadyBase(Near("Madrid", -200, 60))};
    Choose({bases[0], bases[1]});
    const std::vector<HostedTypeCount> types = ListCommandedHostedTypes(*bases[0]);
    const auto bombers = std::ranges::find(types, Type("Bomber"), &HostedTypeCount::type);
    TheHud().toggles.open[FirstLaunchButton + (bombers - types.begin())] = true;
    EXPECT_TRUE(Click(RightUp, city.Position, city.CityUnit.reference).accepted);
    for (const Unit* base : bases) {
        ASSERT_TRUE(Play([&] { return !base->LaunchedHosted.empty(); }, 2000));
        const UnitOrder* attack = FindOrderOfKind(*base->LaunchedHosted.front().unit, otAttack);
        ASSERT_TRUE(attack);
        // DistanceTo gives radians, so the result is turned into kilometres. A few are allowed,
        // but neither base may send its bomber to a point of its own beside the city.
        EXPECT_LT(attack->point.DistanceTo(city.Position) * KmPerRadian, 5);
    }
}

// Alone or together, with either button.
TEST_F(Clicks, SendAircraftHomeWithTheLastOfTheirFuel) {
    Unit& base = AddReadyBase(Near("Madrid", -40, 60));
    std::vector<Unit*> bombers;
    for (const HostedEntry& guest : base.Hosted)
        if (guest.unit->Type == Type("Bomber") && bombers.size() < 2) bombers.push_back(guest.unit);
    ASSERT_EQ(bombers.size(), 2);
    for (Unit* bomber : bombers) GiveOrder(base, InitTargetOrder(Near("Madrid", 900, 60), bomber, nullptr), true);
    auto isFarOut = [&](const Unit* bomber) { return bomber->OnMap && DistanceKmToUnit(*bomber, &base) > 400; };
    ASSERT_TRUE(Play([&] { return std::ranges::all_of(bombers, isFarOut); }, 4000));
    for (Unit* bomber : bombers) {
        // Takes off what goes beyond 1.6 times the way home. At 500 km from the base with 3000 km
        // usable, that is 3000 - 800 = 2200 km. The bomber and its deciding copy are both changed,
        // so that the two worlds reckon with the same fuel.
        const float spare = GetUsableFlightRange(*bomber) - 1.6f * DistanceKmToUnit(*bomber, &base);
        for (Unit* unit : {bomber, &Deciding(*bomber)}) unit->RangeLeft -= spare;
    }
    Choose(bombers);
    for (const uint32_t button : {LeftUp, RightUp}) {
        TheHud().toggles.open[MoveButton] = button == LeftUp;
        const ClickAnswer answer = Click(button, base.Position, &base);
        EXPECT_TRUE(answer.accepted) << answer.words;
    }
    EXPECT_TRUE(Play([&] { return std::ranges::none_of(bombers, &Unit::OnMap); }, 4000));
    // A bomber that crashed would be off the map as well, so being alive is checked separately.
    EXPECT_TRUE(std::ranges::all_of(bombers, [](const Unit* bomber) { return IsAlive(*bomber); }));
}

TEST_F(Clicks, SendHelicoptersToAnotherShipFromWhereTheyCouldNotComeBack) {
    Unit &base = AddReadyBase(Near("Madrid", -40, 60)), &ship = Add("Carrier", LocalPlayer, AtSea(500));
    Play(30);
    auto listTwoAboard = [](const Unit& host) {
        std::vector<Unit*> found;
        for (const HostedEntry& guest : host.Hosted)
            if (guest.unit->Type == Type("Helicopter") && found.size() < 2) found.push_back(guest.unit);
        return found;
    };
    // The carrier needs room for the two that will come, so two of its own helicopters are
    // destroyed first. They are collected beforehand, so that the loop doesn't run over the
    // carrier's own list while it changes.
    for (Unit* unit : listTwoAboard(ship)) {
        HeadWorldScope scope;
        Explode(Deciding(*unit), true, {}, nullptr);
    }
    const std::vector<Unit*> helicopters = listTwoAboard(base);
    ASSERT_EQ(helicopters.size(), 2);
    for (Unit* unit : helicopters) GiveOrder(base, InitTargetOrder(Near("Madrid", -300, 60), unit, nullptr), true);
    auto isFarOut = [&](const Unit* unit) { return unit->OnMap && DistanceKmToUnit(*unit, &base) > 200; };
    ASSERT_TRUE(Play([&] { return std::ranges::all_of(helicopters, isFarOut); }, 8000));
    // The point of the test: from here the ship lies beyond the combat radius, which counts the
    // way back. A flight one way is still possible and must be accepted.
    ASSERT_LT(GetCombatRadius(*helicopters.front()), DistanceKmToUnit(*helicopters.front(), &ship));

    Unit& alone = *helicopters.front();
    const float fuel = alone.RangeLeft;
    auto fill = [&](float km) { alone.RangeLeft = Deciding(alone).RangeLeft = km; };
    // Nine tenths of the distance isn't enough even for one way. The refusal must be the same
    // whether the helicopter is sent to the ship or the ship calls it. The clicks let no time
    // pass, so the fuel stays as set until the real amount is put back.
    fill(0.9f * DistanceKmToUnit(alone, &ship));
    for (Unit* chosen : {&alone, &ship}) {
        Unit& other = chosen == &ship ? alone : ship;
        Choose(*chosen);
        const ClickAnswer answer = Click(RightUp, other.Position, &other, 0);
        EXPECT_TRUE(answer.refused);
        EXPECT_EQ(answer.words, "Too far for the " + GetDisplayName(alone));
    }
    fill(fuel);

    Choose(helicopters);
    const ClickAnswer answer = Click(RightUp, ship.Position, &ship);
    EXPECT_TRUE(answer.accepted) << answer.words;
    auto isAboard = [&](const Unit* unit) { return unit->Host == &ship && !unit->OnMap; };
    EXPECT_TRUE(Play([&] { return std::ranges::all_of(helicopters, isAboard); }, 8000));
}

TEST_F(Clicks, OnAFullBaseTellAircraftWithoutAHomeThatThereIsNoRoom) {
    Unit& base = AddReadyBase(Near("Madrid", -40, 60));
    std::vector<Unit*> bombers;
    for (const float south : {0.0f, 60.0f}) bombers.push_back(&Add("Bomber", LocalPlayer, Near("Madrid", 700, south)));
    Play(30);
    for (Unit* bomber : bombers) {
        ASSERT_FALSE(bomber->Host);
        const float spare = GetUsableFlightRange(*bomber) - 1.6f * DistanceKmToUnit(*bomber, &base);
        for (Unit* unit : {bomber, &Deciding(*bomber)}) unit->RangeLeft -= spare;
    }
    // One bomber and then both, with either button. That the base is full is no reason to refuse
    // here: the click is accepted, but pointer and answer must both say that there is no room.
    for (const std::vector<Unit*>& chosen : {std::vector{bombers[0]}, bombers}) {
        Choose(chosen);
        TheHud().toggles.open[MoveButton] = true;
        EXPECT_NE(ReadWarningAt(base.Position, &base).find("no room"), std::string::npos);
        for (const uint32_t button : {LeftUp, RightUp}) {
            TheHud().toggles.open[MoveButton] = button == LeftUp;
            const ClickAnswer answer = Click(button, base.Position, &base, 5);
            EXPECT_TRUE(answer.accepted) << chosen.size();
            EXPECT_NE(answer.words.find("no room"), std::string::npos) << answer.words;
        }
    }
}

TEST_F(Clicks, ThatMoveAircraftToAnotherBaseWarnOnlyWhereItIsFull) {
    Unit &base = AddReadyBase(Near("Madrid", -40, 60)), &other = AddReadyBase(Near("Madrid", 1900, 60));
    ASSERT_EQ(ListCommandedHostedTypes(base).front().type, Type("Fighter"));
    ASSERT_LT(GetCombatRadius(*FindHostedUnitOfType(base, *Type("Fighter"), true)), DistanceKmToUnit(base, &other));
    auto hasLaunched = [&] { return !HasOrderOfKind(GetLatestOrders(base), otLaunchAircraft); };
    // The full base comes first, as AddReadyBase made it. For the second round guests are removed
    // one by one until a fighter fits, and no further, so that the next one takes the last place.
    for (const bool isFull : {true, false}) {
        ASSERT_TRUE(Play(hasLaunched, 2000));
        while (!isFull && !CanHostUnitType(other, *Type("Fighter"), false, false)) LoseGuest(other);
        Choose(base);
        TheHud().toggles.open[FirstLaunchButton] = true;
        const std::string warning = ReadWarningAt(other.Position, &other);
        const std::string answer = Click(LeftUp, other.Position, &other, 0).words;
        EXPECT_EQ(warning.find("no room") != warning.npos, isFull) << warning;
        EXPECT_EQ(answer.find("no room") != answer.npos, isFull) << answer;
    }
    // That place now belongs to the fighter of the last click. The warning must come back while it
    // still waits for its launch, and also when it is in the air, though it hasn't landed there
    // yet.
    for (const bool flies : {false, true}) {  // the one who has the only place
        ASSERT_TRUE(Play([&] { return !flies || hasLaunched(); }, 2000));
        const std::string warning = ReadWarningAt(other.Position, &other);
        EXPECT_NE(warning.find("no room"), warning.npos) << flies << warning;
    }
}

// Also those of a fleet, where the city's picture hangs over the water, and for the relief of a city of one's own.
TEST_F(Clicks, LandTheTroopsOfAllShipsWhereTheyCanBesiegeTheCity) {
    const struct {
        const char* name;
        bool fleet;
        float north = 0;
    } rows[] = {{"Algiers", false}, {"Algiers", true}, {"Algiers", true, 25}, {"Palermo", false, 25}};
    for (const auto& [name, fleet, north] : rows) {
        SCOPED_TRACE(testing::Message() << name << ", fleet " << fleet << ", north " << north);
        const City& city = CityNamed(name);
        const bool isOwn = city.Owner == LocalPlayer;
        if (isOwn)
            Add("Infantry", enemy, city.Position);
        else
            SetRelationInBothWorlds(city.Owner, RelationWar);
        std::vector<Unit*> ships = fleet ? AddGroup({"Frigate", "LandingShip", "LandingShip"}, Near(name, 0, -90))
                                         : std::vector{&Add("LandingShip", LocalPlayer, Near(name, 0, -60)),
                                                       &Add("LandingShip", LocalPlayer, Near(name, 30, -60))};
        // Only the landing ships are chosen; the frigate was needed as leader of the fleet. The
        // click must therefore work for ships that follow somebody who isn't chosen.
        if (fleet) ships.erase(ships.begin());
        std::vector<Unit*> troops;
        for (Unit* ship : ships) {
            troops.push_back(&Add("Infantry", LocalPlayer, Near("Madrid", -80, 60)));
            PutAboard(*ship, *troops.back());
        }
        ASSERT_TRUE(Play([&] { return !isOwn || city.CityUnit.reference->BesiegedSince >= 0; }, 300));
        Choose(ships);
        // North is negative, so 25 puts the pointer 25 km north of the city. The check below makes
        // sure that this is really water and that the other rows point at land; without it a row
        // could lose its meaning unnoticed.
        const GlobePoint cursor = Near(name, 0, -north);
        ASSERT_EQ(IsWaterAt(cursor.mapX, cursor.mapY), north > 0);
        const ClickAnswer answer = Click(RightUp, cursor, city.CityUnit.reference);
        EXPECT_TRUE(answer.accepted) << answer.words;
        for (const Unit* unit : troops) {
            EXPECT_TRUE(Play([&] { return unit->OnMap && unit->CurrentOrder.empty(); }, 6000));
            EXPECT_LT(DistanceKmToLocation(*unit, city.Position), unit->Type->OccupationRadius);
        }
    }
}

// They came to shell the place itself, from its very middle, and kept their shells for that.
TEST_F(Clicks, LandGunsThatFireAtWhoComesToTakeTheCityOrTheBaseBack) {
    const City& city = CityNamed("Algiers");
    SetRelationInBothWorlds(city.Owner, RelationWar);
    for (const bool atBase : {false, true}) {
        Unit& target = atBase ? Add("Airfield", city.Owner, Near("Algiers", 200, 0)) : *city.CityUnit.reference;
        const float east = atBase ? 200 : 0;
        Unit &ship = Add("LandingShip", LocalPlayer, Near("Algiers", east, -60)),
             &gun = Add("Artillery", LocalPlayer, Near("Madrid", -80, 60));
        PutAboard(ship, gun);
        Add("Drone", LocalPlayer, Near("Algiers", east, 45));  // sees for it
        ASSERT_TRUE(Play([&] { return target.City || target.Visibility[size_t(LocalPlayer)].vis != 0; }, 300));
        Choose(ship);
        EXPECT_TRUE(Click(RightUp, target.Position, &target).accepted);
        ASSERT_TRUE(Play([&] { return gun.OnMap; }, 3000));
        // The tank appears only when the gun is ashore, 45 km south of the target, where the drone
        // was sent to see. Its loss of power shows that it is under fire there, so the gun may
        // neither stand out of reach nor hold its shells back.
        const Unit& tank = Add("Tank", city.Owner, Near("Algiers", east, 45));
        const float power = tank.power;
        EXPECT_TRUE(Play([&] { return tank.power < power; }, 1000)) << target.Type->Name;
    }
}

// In the middle they would never fire. Once troops of their own stand there, they mustn't.
TEST_F(Clicks, LandMissilesThatAreFiredAtTheCityOrTheBaseInland) {
    const City& coast = CityNamed("Algiers");
    SetRelationInBothWorlds(coast.Owner, RelationWar);
    Stock(LocalPlayer, "TacticalMissile", 10);
    Unit &city = *CityNamed("Marrakesh").CityUnit.reference,
         &base = Add("Airfield", coast.Owner, Near("Algiers", 0, 250));
    Add("Drone", LocalPlayer, base.Position);  // sees for them
    ASSERT_TRUE(Play([&] { return base.Visibility[size_t(LocalPlayer)].vis != 0; }, 300));
    auto landAt = [&](Unit& target) -> Unit& {
        Unit &ship = Add("LandingShip", LocalPlayer, Near(target.City ? "Casablanca" : "Algiers", -40, -60)),
             &lorry = Add("MissileTruck", LocalPlayer, Near("Madrid", -80, 60));
        PutAboard(ship, lorry);
        Choose(ship);
        EXPECT_TRUE(Click(RightUp, target.Position, &target).accepted);
        return lorry;
    };
    for (Unit* target : {&base, &city}) {
        const Unit& lorry = landAt(*target);
        // The unit of a missile has the one that fired it as its Host. Asking for this lorry keeps
        // the missiles of others out of the result.
        const auto isItsOwn = [&](const UnitNode& node) { return node.unit->Host == &lorry; };
        EXPECT_TRUE(Play([&] { return std::ranges::any_of(referenceWorld->missiles, isItsOwn); }, 6000));
    }
    // Now infantry of the player's own stands in the city. The last lorry must not stay back to
    // fire, but drive on to within 10 km of the middle.
    Add("Infantry", LocalPlayer, city.Position);
    ASSERT_TRUE(Play([&] { return city.BesiegedSince >= 0; }, 300));
    const Unit& lorry = landAt(city);
    EXPECT_TRUE(Play([&] { return DistanceKmToUnit(lorry, &city) < 10; }, 6000));
}

// The rest of its region falls while they are at sea, and enemies may still stand there.
TEST_F(Clicks, LandTheTroopsAlsoWhenTheCityHasFallenToTheirOwnSide) {
    const City& city = CityNamed("Algiers");
    SetRelationInBothWorlds(city.Owner, RelationWar);
    Unit &ship = Add("LandingShip", LocalPlayer, Near("Algiers", 0, -120)),
         &troop = Add("Infantry", LocalPlayer, Near("Madrid", -80, 60));
    PutAboard(ship, troop);
    Choose(ship);
    EXPECT_TRUE(Click(RightUp, city.Position, city.CityUnit.reference).accepted);
    // The region changes hands after the click, while the ship is on its way. The assertion that
    // the troop isn't on the map yet guards this order: had it landed before, the test would show
    // nothing about the change.
    QueueRegionOwnerChange(city.RegionIndex, LocalPlayer);
    ASSERT_TRUE(Play([&] { return city.Owner == LocalPlayer; }, 2000));
    ASSERT_FALSE(troop.OnMap);
    EXPECT_TRUE(Play([&] { return troop.OnMap && troop.CurrentOrder.empty(); }, 6000));
    EXPECT_LT(DistanceKmToLocation(troop, city.Position), troop.Type->OccupationRadius);
}

// They leave two at a time, and the ship was sent on before, or is sent on after them.
TEST_F(Clicks, LandAllTroopsBeforeTheShipSailsOn) {
    SetRelationInBothWorlds(CityNamed("Algiers").Owner, RelationWar);
    const GlobePoint shore = Near("Algiers", 0, 15), away = Near("Algiers", 0, -400);
    for (const bool sentBefore : {false, true}) {
        Unit& ship = Add("LandingShip", LocalPlayer, Near("Algiers", 0, -70));
        for (int i = 0; i < 10; i++) PutAboard(ship, Add("Infantry", LocalPlayer, Near("Madrid", -80, 60)));
        ASSERT_EQ(ship.Hosted.size(), 10u);
        if (sentBefore) GiveOrder(ship, InitMoveOrder(away), true);
        Play(30);
        Choose(ship);
        // One click for each of the ten aboard. In the first round the move comes after them, with
        // the queued flag so that it waits behind the landings; in the second the ship already has
        // its move when the clicks come.
        for (int i = 0; i < 10; i++) EXPECT_TRUE(Click(RightUp, shore, nullptr, 5).accepted) << i;
        UnitOrder move = InitMoveOrder(away);
        move.opt.queued = true;
        if (!sentBefore) GiveOrder(ship, move, true);
        EXPECT_TRUE(Play([&] { return ship.CurrentOrder.empty(); }, 20000));
        EXPECT_EQ(ship.Hosted.size(), 0u) << sentBefore;
        EXPECT_LT(DistanceKmToLocation(ship, away), 20) << sentBefore;
    }
}

TEST_F(Clicks, PutALaunchButtonBackOnceAllAboardHaveTheirOrders) {
    SetRelationInBothWorlds(CityNamed("Algiers").Owner, RelationWar);
    Unit& ship = Add("LandingShip", LocalPlayer, Near("Algiers", 0, -70));
    Unit& other = Add("Frigate", LocalPlayer, Near("Algiers", 0, -120));
    PutAboard(ship, Add("Infantry", LocalPlayer, Near("Madrid", -80, 60)));
    Play(30);
    Choose(ship);
    TheHud().toggles.open[FirstLaunchButton] = true;
    // No time passes after this click, so the infantry hasn't left but has its order, and the
    // button has nobody more to send. The next left click must therefore choose the frigate under
    // the pointer, and the button must be closed afterwards.
    EXPECT_TRUE(Click(LeftUp, Near("Algiers", 0, 15), nullptr, 0).accepted);
    Click(LeftUp, other.Position, &other);
    EXPECT_TRUE(other.Selected);
    EXPECT_FALSE(TheHud().toggles.open[FirstLaunchButton]);
}

TEST_F(Clicks, SendOnlyTheLeaderWhomTheOtherHasJustBeenToldToFollow) {
    Unit& leader = Add("Destroyer", LocalPlayer, Near("Algiers", 0, -120));
    Unit& follower = Add("Frigate", LocalPlayer, Near("Algiers", 60, -120));
    Play(30);
    Choose(follower);
    TheHud().toggles.open[FollowButton] = true;
    EXPECT_TRUE(Click(LeftUp, leader.Position, &leader, 0).accepted);
    EXPECT_TRUE(leader.Selected && follower.Selected);
    Choose({&leader, &follower});
    EXPECT_TRUE(Click(RightUp, Near("Algiers", 0, -200), nullptr, 0).accepted);
    // No tick has run since the clicks, so the orders are read with GetLatestOrders and not from
    // the units themselves. The follower was chosen too, but it has just been told to follow the
    // leader and must get no move of its own.
    EXPECT_TRUE(HasOrderOfKind(GetLatestOrders(leader), otGoto));
    EXPECT_FALSE(HasOrderOfKind(GetLatestOrders(follower), otGoto));
}

// Also when the one who leads them can't or is too far away, or doesn't share his attack: at cities, and with most
// missiles.
TEST_F(Clicks, SendAllOfAnArmyWhoCanFire) {
    const City& city = CityNamed("Algiers");
    SetRelationInBothWorlds(city.Owner, RelationWar);
    Stock(LocalPlayer, "TacticalMissile", 6);
    Stock(LocalPlayer, "CruiseMissile", 12);
    Unit& tank = Add("Tank", city.Owner, Near("Algiers", 0, 60));
    Unit& base = Add("AirBase", city.Owner, Near("Algiers", 60, 100));
    // The attack list says for each unit, in the order of the types, whether it must get an attack
    // order. In the first row the radar truck leads and gets none, but its two tanks must. In the
    // last, at sea, the cruiser attacks the base and the missile boat doesn't.
    const struct {
        std::vector<const char*> types;
        Unit& target;
        std::vector<bool> attack;
        float south = 130;
    } rows[] = {
        {{"RadarTruck", "Tank", "Tank"}, tank, {false, true, true}},
        {{"RocketArtillery", "RocketArtillery", "Tank", "Infantry"},
         *city.CityUnit.reference,
         {true, true, false, false}},
        {{"Tank", "Infantry", "RocketArtillery"}, *city.CityUnit.reference, {false, false, true}},
        {{"MissileTruck", "MissileTruck", "MissileTruck"}, base, {true, true, true}},
        {{"MissileBoat", "Cruiser"}, base, {false, true}, -100},
    };
    for (const auto& row : rows) {
        const std::vector<Unit*> army = AddGroup(row.types, Near("Algiers", 0, row.south));
        ASSERT_TRUE(Play([&] { return row.target.Visibility[size_t(LocalPlayer)].vis != 0; }, 300));
        Choose(army);
        const ClickAnswer answer = Click(LeftUp, row.target.Position, &row.target, 0);
        std::vector<bool> attack;
        for (const Unit* unit : army) {
            attack.push_back(HasOrderOfKind(GetLatestOrders(*unit), otAttack, &row.target));
            EXPECT_TRUE(unit->Selected);
        }
        EXPECT_EQ(attack, row.attack) << &row - rows << answer.words;
    }
}

TEST_F(Clicks, ThatSendAnArmyAfterSomebodyOrAboardEndTheAttacksOfAll) {
    auto& armed = TheHud().toggles.open;
    for (const bool aboard : {false, true}) {
        const std::vector<Unit*> army = AddGroup({"Tank", "Artillery", "Infantry"}, Near("Algiers", 0, 20));
        Unit &ship = Add("LandingShip", LocalPlayer, Near("Algiers", 0, -40)),
             &own = Add("MobileSam", LocalPlayer, Near("Algiers", 0, 220));
        auto countAttacks = [&] {
            return std::ranges::count_if(
                army, [](const Unit* unit) { return HasOrderOfKind(GetLatestOrders(*unit), otAttack); });
        };
        Choose(army);
        armed[AttackButton] = true;
        // With the attack button open even a unit of one's own can be attacked, which gives the
        // three something to be called off from. The count of 3 makes sure that the later 0 means
        // something.
        Click(LeftUp, own.Position, &own);
        armed[AttackButton] = false;
        EXPECT_EQ(countAttacks(), 3);

        Choose(army);
        armed[FollowButton] = !aboard;
        EXPECT_TRUE((aboard ? Click(RightUp, ship.Position, &ship) : Click(LeftUp, own.Position, &own)).accepted);
        armed[FollowButton] = false;
        EXPECT_EQ(countAttacks(), 0) << aboard;
    }
}

TEST_F(Clicks, ThatCallAHelicopterBackLeaveTheFleetItsAttacks) {
    const std::vector<Unit*> fleet = AddGroup({"Carrier", "Destroyer"}, AtSea(0));
    Unit &carrier = *fleet[0], &destroyer = *fleet[1];
    Unit& helicopter = *FindHostedUnitOfType(carrier, *Type("Helicopter"), true);
    GiveOrder(carrier, InitTargetOrder(AtSea(-250), &helicopter, nullptr), true);
    ASSERT_TRUE(Play([&] { return helicopter.OnMap && DistanceKmToUnit(helicopter, &carrier) > 150; }, 8000));

    Unit& foe = Add("LandingShip", enemy, AtSea(0, 300));
    ASSERT_TRUE(Play([&] { return foe.Visibility[size_t(LocalPlayer)].vis != 0; }, 300));
    Choose(fleet);
    EXPECT_TRUE(Click(LeftUp, foe.Position, &foe).accepted);
    ASSERT_TRUE(HasOrderOfKind(destroyer, otAttack));
    Choose(helicopter);
    // The click falls on the carrier, the leader of the fleet, but it is an order to the
    // helicopter alone. The destroyer wasn't chosen, and its attack must go on.
    EXPECT_TRUE(Click(RightUp, carrier.Position, &carrier).accepted);
    EXPECT_TRUE(HasOrderOfKind(helicopter, otBoard));
    EXPECT_TRUE(HasOrderOfKind(destroyer, otAttack));
}

TEST_F(Clicks, TwiceOnALeaderTakeHisGroupWhoseMoveCallsItsAircraftBack) {
    constexpr int CalledBackText = 3812;
    const std::vector<Unit*> fleet = AddGroup({"Carrier", "Destroyer"}, AtSea(0));
    Unit &carrier = *fleet[0], &destroyer = *fleet[1], &foe = Add("LandingShip", enemy, AtSea(0, 600));
    Add("Drone", LocalPlayer, foe.Position);
    ASSERT_TRUE(Play([&] { return foe.Visibility[size_t(LocalPlayer)].vis != 0; }, 300));
    Unit& plane = *FindHostedUnitOfType(carrier, *Type("AttackPlane"), true);
    GiveOrder(carrier, InitTargetOrder(foe.Position, &plane, &foe), true);
    ASSERT_TRUE(Play([&] { return plane.OnMap && HasOrderOfKind(plane, otAttack); }, 3000));

    Choose(destroyer);
    // The first click chooses the carrier in place of the destroyer; the second, with no tick
    // between them, takes its group as well. Whether the destroyer is selected tells the two
    // apart.
    for (const bool groupGoesToo : {false, true}) {
        Click(LeftUp, carrier.Position, &carrier, 0);
        UpdateHudSelection();
        EXPECT_TRUE(carrier.Selected);
        EXPECT_EQ(destroyer.Selected, groupGoesToo);
    }
    EXPECT_EQ(Click(RightUp, AtSea(-300)).words, GetUIString(CalledBackText));
    EXPECT_FALSE(HasOrderOfKind(plane, otAttack));
}

// A plane that can't come back goes alone, and neither the pointer nor the click's answer promises more.
TEST_F(Clicks, WithCtrlSendAllAttackPlanesWhereThePointerSaysSo) {
    constexpr int TheyAllGoText = 3430, NotEnoughFuelText = 2028;
    for (const auto& [km, wanted] : {std::pair(700.0f, 6), std::pair(1600.0f, 1)}) {
        // A tenth of the distance is added to both places: for 700 km the base lies at 70 and the
        // target at 770, for 1600 km at 160 and 1760. The distance between them is as wanted, and
        // the second pair stands apart from the first.
        Unit& base = AddReadyBase(Near("Madrid", -40, km / 10));
        Unit& target = Add("Airfield", enemy, Near("Madrid", -40, km * 1.1f));
        Add("Drone", LocalPlayer, target.Position);
        ASSERT_TRUE(Play([&] { return target.Visibility[LocalPlayer].vis > 0; }, 200));
        Choose(base);
        const std::vector<HostedTypeCount> types = ListCommandedHostedTypes(base);
        const auto planes = std::ranges::find(types, Type("AttackPlane"), &HostedTypeCount::type);
        ASSERT_NE(planes, types.end());
        bool& armed = TheHud().toggles.open[FirstLaunchButton + (planes - types.begin())];
        armed = true;
        // Ctrl is held for pointer and click, and let go before time runs. Where six planes can
        // go, the hint must say so; where one goes alone, the answer must speak of the fuel
        // instead.
        Input.keyDownTick[ALLEGRO_KEY_LCTRL] = 1;
        ReadWarningAt(target.Position, &target);
        EXPECT_EQ(CursorTooltip.hint == GetUIString(TheyAllGoText), wanted > 1) << CursorTooltip.hint;
        const ClickAnswer answer = Click(LeftUp, target.Position, &target, 0);
        EXPECT_TRUE(answer.accepted);
        EXPECT_EQ(answer.words == GetUIString(NotEnoughFuelText), wanted == 1) << answer.words;
        Input.keyDownTick[ALLEGRO_KEY_LCTRL] = 0;
        armed = false;
        Play(450);
        EXPECT_EQ(std::ranges::count_if(base.LaunchedHosted,
                                        [](const UnitRefNode& away) { return away.unit->Type == Type("AttackPlane"); }),
                  wanted);
    }
}

TEST_F(Clicks, SendNoAircraftAfterPeaceNorToWhereNobodyReaches) {
    constexpr int TooFarText = 2387;
    Unit& base = AddReadyBase(Near("Madrid", -40, 60));
    Unit& target = Add("Airfield", enemy, Near("Madrid", -40, 760));
    Add("Drone", LocalPlayer, target.Position);
    ASSERT_TRUE(Play([&] { return target.Visibility[LocalPlayer].vis > 0; }, 200));
    Choose(base);
    const City& city = CityNamed("Vladivostok");
    ASSERT_EQ(city.Owner, enemy);
    ReadWarningAt(city.Position, city.CityUnit.reference);
    EXPECT_EQ(CursorTooltip.line1, FormatText(GetUIString(TooFarText), GetDisplayName(base)));

    const std::vector<HostedTypeCount> types = ListCommandedHostedTypes(base);
    const auto planes = std::ranges::find(types, Type("AttackPlane"), &HostedTypeCount::type);
    ASSERT_NE(planes, types.end());
    TheHud().toggles.open[FirstLaunchButton + (planes - types.begin())] = true;
    // A click for each plane with no time between them, so the launches must all be waiting at
    // once. Peace then comes as soon as the first is up.
    for (int plane = 0; plane < planes->count; plane++) Click(LeftUp, target.Position, &target, 0);
    EXPECT_EQ(std::ranges::count(GetLatestOrders(base), otLaunchAircraft, &UnitOrder::kind), planes->count);
    ASSERT_TRUE(Play([&] { return !base.LaunchedHosted.empty(); }, 300));
    {
        const HeadWorldScope scope;
        ChangeRelation(LocalPlayer, enemy, RelationPeace, 0);
    }
    ASSERT_TRUE(Play([&] { return IsAtPeaceWith(LocalPlayer, enemy); }, 100));
    // A copy, since the list changes as time runs. Some planes must still be in the base at this
    // moment, or there would be nobody to hold back. During the next 450 ticks nobody may appear
    // who isn't in the copy.
    const auto away = base.LaunchedHosted;
    EXPECT_LT(std::ssize(away), planes->count);
    auto follows = [&](const UnitRefNode& other) { return !std::ranges::count(away, other.unit, &UnitRefNode::unit); };
    EXPECT_FALSE(Play([&] { return std::ranges::any_of(base.LaunchedHosted, follows); }, 450));
}

TEST_F(Clicks, CountWeaponsThatWereChosenWhileTimeStandsStill) {
    Unit &base = AddReadyBase(Near("Madrid", -40, 60)), &target = Add("Tank", enemy, Near("Madrid", -40, 600));
    Add("Drone", LocalPlayer, target.Position);
    ASSERT_TRUE(Play([&] { return target.Visibility[LocalPlayer].vis > 0; }, 200));
    Choose(base);
    UnitType* fighter = Type("Fighter");
    const std::vector<HostedTypeCount> types = ListCommandedHostedTypes(base);
    const auto place = std::ranges::find(types, fighter, &HostedTypeCount::type) - types.begin();
    bool& armed = TheHud().toggles.open[FirstLaunchButton + place];
    armed = true;
    // No tick runs between the two clicks, so the fighters can't have been rearmed. The first
    // answer must object to something and the second be silent, because the choice made in between
    // is what counts.
    EXPECT_NE(Click(LeftUp, target.Position, &target, 0).words, "");
    SetHostedTypeConfigChoice(base, fighter, &fighter->WeaponConfigs.back());  // against the ground
    EXPECT_EQ(Click(LeftUp, target.Position, &target, 0).words, "");
    armed = false;
}

TEST_F(Clicks, WhoIsLeftBehindAsAGuardMustBeFreedAndThenStays) {
    const std::vector<Unit*> army = AddGroup({"Tank", "Tank", "Infantry"}, Near("Madrid", 0, 60));
    Unit& guard = *army.back();
    const GlobePoint away = Near("Madrid", 0, -150);
    Choose(*army[0]);
    EXPECT_EQ(Click(RightUp, away).words, "") << "all go with their leader, as usual";
    Choose({army[0], army[1]});
    Click(RightUp, away);

    Choose(guard);
    // The guard is on the march with the others when it is stopped, and the command is given
    // twice. In the test of the freed infantry below, whose group has no march order, once is
    // enough.
    for (int press = 0; press < 2; press++) {
        StopSelectedUnits();
        Play(5);
    }
    const GlobePoint post = guard.Position;
    Choose({army[0], army[1]});
    // 500 ticks are time enough for the guard to be drawn along if it were still bound to the
    // tanks. Its place is measured against the post it had after the stops.
    EXPECT_EQ(Click(RightUp, away, nullptr, 500).words, "");
    EXPECT_LT(guard.Position.DistanceTo(post) * KmPerRadian, 5);
}

TEST_F(Clicks, WhoIsToldToFollowAnotherArmyLeavesItsOwnUnselected) {
    const std::vector<Unit*> army = AddGroup({"Tank", "Artillery", "Infantry"}, Near("Madrid", 0, 60)),
                             other = AddGroup({"Tank", "Infantry"}, Near("Madrid", 0, 200));
    Choose(*army[1]);
    bool& armed = TheHud().toggles.open[FollowButton];
    armed = true;
    // The selection has to follow the order: the artillery and its new leader are chosen
    // afterwards. The two it leaves behind must not be, though they were in its group until now.
    EXPECT_TRUE(Click(LeftUp, other[0]->Position, other[0]).accepted);
    armed = false;
    EXPECT_TRUE(army[1]->Selected && other[0]->Selected);
    EXPECT_FALSE(army[0]->Selected || army[2]->Selected);
}

// While time stands still it is still in the group.
TEST_F(Clicks, WhoHasJustBeenFreedTakesNoPartInWhatItsGroupDoesNext) {
    const std::vector<Unit*> army = AddGroup({"Tank", "Infantry", "Tank"}, Near("Moscow", 300, 0));
    Unit &leader = *army[0], &freed = *army[1], &follower = *army[2];
    Unit& target = Add("Tank", enemy, Near("Moscow", 380, 0));
    ASSERT_TRUE(Play([&] { return target.Visibility[size_t(LocalPlayer)].vis != 0; }, 300));
    auto attacks = [&](const Unit& unit) { return HasOrderOfKind(GetLatestOrders(unit), otAttack); };
    // An attack goes with the left button on a target, a move with the right one on the ground. No
    // tick runs from the stop to the end of the test, so what tells the freed infantry from the
    // follower is found in the latest orders.
    auto click = [&](Unit& unit, const GlobePoint& place, Unit* under) {
        Choose(unit);
        EXPECT_TRUE(Click(under ? LeftUp : RightUp, place, under, 0).accepted);
    };
    Choose(freed);
    StopSelectedUnits();
    click(leader, target.Position, &target);
    EXPECT_TRUE(attacks(follower));
    EXPECT_FALSE(attacks(freed));

    click(freed, target.Position, &target);
    click(leader, Near("Moscow", 200, 0), nullptr);
    EXPECT_FALSE(attacks(follower));
    EXPECT_TRUE(attacks(freed));
}

TEST_F(Clicks, WhoIsAboardStaysInHisGroupWhenTheOthersGetOneOfTheirOwn) {
    Unit& ship = Add("LandingShip", LocalPlayer, Near("Algiers", 0, 60));
    std::vector<Unit*> troops;
    for (const float east : {0.f, 20.f, 40.f, 60.f})
        troops.push_back(&Add("Infantry", LocalPlayer, Near("Madrid", east, 60)));
    Choose(troops);
    AssignSelectionGroup(0);
    for (int i = 0; i < 2; i++) PutAboard(ship, *troops[size_t(i)]);
    Play(5);
    Choose({troops[2], troops[3]});
    AssignSelectionGroup(1);
    Play(5);
    const SelectionGroup *army = FindSelectionGroup(LocalPlayer, 0), *ashore = FindSelectionGroup(LocalPlayer, 1);
    ASSERT_TRUE(army && ashore);
    // Group 0 keeps its four members, the two aboard and the two that were put into group 1 as
    // well. The selected units are thus in both groups, and the one that consists of just these
    // two must be found.
    EXPECT_EQ(army->members.size(), troops.size());
    EXPECT_EQ(FindSelectionGroupForUnits(GetSelectedUnitList()), ashore) << "whose name the panel shows";
}
