/*
 * Plays two scenes of the war in the running game and judges them by what is drawn or shown, not
 * only by the state of the world. The fixture owns the game and makes Moscow's owner the enemy in
 * both worlds. Its Play sets the speed and lets a watch look at the worlds whenever it checks the
 * condition. When a test ends, the fixture closes the tutorial and demands that the watch has seen
 * no difference.
 */
#include "core/text/language.h"
#include "menus/tutorial/tutorial.h"
#include "running_game.h"
#include "ui/message_popup.h"
#include "units/watched_war.h"

namespace {

// The same war with a window and the real threads.
class WarOnScreen : public testing::Test {
  protected:
    WarOnScreen() {
        CurrentMap->AIDisabled = true;
        enemy = CityNamed("Moscow").Owner;
        SetRelationInBothWorlds(enemy, RelationWar);
    }
    ~WarOnScreen() override {
        // The body of a destructor runs before the members go, so the tutorial ends while the game
        // still exists.
        EndTutorial();
        EXPECT_EQ(watch.FirstDifference(), "");
    }

    Unit& Add(const char* type, int owner, const GlobePoint& place) {
        return *game.AddUnit(type, owner, place.mapX, place.mapY);
    }
    bool Play(const std::function<bool()>& done, int mostFrames = 600) {
        // The comma operator runs the watch and the speed first; only done() decides whether to
        // stop.
        return game.RunUntil([&] { return watch.Look(), game.SetSpeed(1), done(); }, mostFrames);
    }

    RunningGame game{"Maps/earth_8.txt", 0, ArmEverybody};
    WorldWatch watch;
    int enemy = -1;
};

TEST_F(WarOnScreen, ATankTurnsItsTurretAndItsVictimFades) {
    Unit& tank = Add("Tank", LocalPlayer, Near("Madrid", 100, 100));
    game.LookAt(tank.Position.mapX, tank.Position.mapY, 100);
    Unit& victim = Add("SupplyColumn", enemy, Near("Madrid", 115, 111));
    auto offAim = [&] {
        return std::fabs(tank.DrawState.HeadTurnAngle - GetSignedHeadingAngleTo(tank, victim.Position.vector));
    };
    game.Screenshot("turret_before");
    // If the turret were on its aim from the start, the wait below would succeed without a turn.
    ASSERT_GT(offAim(), 0.5f);
    EXPECT_TRUE(Play([&] { return offAim() < 0.01f; }));
    game.Screenshot("turret_after");

    ASSERT_TRUE(Play([&] { return !IsAlive(victim); }));
    ASSERT_TRUE(Play([] { return !referenceWorld->fadingUnits.empty(); }, 5));
    game.Frames();
    const float first = victim.DrawState.deathFade;
    game.Screenshot("victim_dies");
    EXPECT_TRUE(Play([&] { return victim.DrawState.deathFade < first / 2; }));
    game.Screenshot("victim_fades");
    EXPECT_TRUE(Play([] { return referenceWorld->fadingUnits.empty(); }));
}

TEST_F(WarOnScreen, ALessonHearsOfTheFightersThatABaseSendsUp) {
    Parser lesson = Parser::FromText("Message 5100 NoOK Wait \"LAUNCHED [" + std::to_string(LocalPlayer) +
                                         "] [Fighter]\"\nMessage 5101 NoOK Wait \"NEVER\"\nEND",
                                     "tutorial.txt");
    // The second message waits for another event, so its text on the screen proves that the first
    // wait is over.
    LoadTutorialScript(lesson);
    Unit& base = Add("AirBase", LocalPlayer, Near("Madrid", -40, 60));
    ASSERT_TRUE(game.RunUntil([&] { return game.SetSpeed(4), GetLongestActivationDelay(base) == 0; }));
    Stock(enemy, "CruiseMissile", 16);
    Add("Bomber", enemy, Near("Madrid", -40, 260));
    game.LookAt(base.Position.mapX, base.Position.mapY, 12);
    EXPECT_TRUE(Play([] { return MessagePopupState.text == GetUIString(5101); }));
    EXPECT_FALSE(base.LaunchedHosted.empty());
}

}  // namespace
