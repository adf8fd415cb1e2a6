// What a player's strike plans make of his forces is known too.

#include "core/text/language.h"
#include "match_course.h"
#include "own_process.h"
#include "warplan/planning_game.h"

namespace {

// Sets up forces of the player near three cities and of the enemy near up to two, then lets a
// single strike plan run. After each frame the course takes a look, until five minutes have passed
// or the game is over.
class PlannedWar : public PlanningGame {
  public:
    void TestBody() override {
        MatchCourse course("strikes");
        const struct {
            const char* type;
            const char* city;
            float east, south;
        } forces[] = {{"MissileSilo", "Madrid", 60, 0}, {"MissileSilo", "Madrid", 60, 90},
                      {"AirBase", "Paris", 0, 100},     {"MissileSubmarine", "Madrid", -1200, 0},
                      {"Tank", "Berlin", 0, 60},        {"RadarStation", "Berlin", 60, 60}};
        for (const auto& [type, city, east, south] : forces) Add(type, LocalPlayer, Near(city, east, south));
        for (const char* type : {"RadarStation", "CommandPost", "AirBase", "MissileSilo", "Tank"})
            for (const char* city : {"Moscow", "Kyiv"})
                if (FindCityByName(city, false)) Add(type, enemy, Near(city, 80, 60));
        PlayerAISubPlan& strike =
            MakePlan({"MissileSilo", "MissileSubmarine", "AirBase"}, {"RadarStation", "MissileSilo", "VirtualCity"});
        // Set before the Restart, so that the plan begins with it.
        strike.RebuildWarhead = true;
        strike.Command(PlayerAISubPlan::Restart);
        // This is a tick of the match itself, not a time counted from the Restart.
        while (referenceWorld->tick < 5 * MatchCourse::Minute && !referenceWorld->gameOver) {
            Frame();
            course.Look();
        }
        course.Compare();
    }
};

}  // namespace

TEST(KnownStrikes, FollowTheirPlan) {
    RunApart([] {
        LoadLanguageTables();
        PlannedWar().TestBody();
    });
}
