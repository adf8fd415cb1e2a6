// Where computer players put their forces follows from the map alone: on a small one it is known.

#include <gtest/gtest.h>

#include "ai/map/points.h"
#include "core/random.h"
#include "known_course.h"
#include "own_process.h"
#include "small_map.h"

namespace {

std::string DescribeList(const AIPointList& points) {
    std::string text;
    for (const AIPoint* point : points) {
        char words[96];
        // Places are told in whole thousandths and the worth with two decimals, so that tiny
        // differences in floats rarely change the text: an X of 0.1234 becomes 123.
        std::snprintf(words, sizeof words, " %d;%d worth %.2f reach %d links %zu,", int(std::lround(point->X * 1000)),
                      int(std::lround(point->Y * 1000)), double(point->OwnScore), int(point->ReachDistance),
                      point->Links.size());
        text += words;
    }
    return text;
}

void TellPlaces() {
    // Seeded before the map is made, so that numbers drawn from this engine on the way are the
    // same in each run.
    GetRandomEngine().seed(1);
    SmallMap map("", true, false);
    std::ifstream rules(std::string(SourceFolder) + "/data/Maps/earth_8/place_rules.txt");
    // Must be there before Read, as the AICache line asks for the rules by this name.
    map.Put("rules.txt", std::string(std::istreambuf_iterator<char>(rules), {}));
    map.Read(SmallMap::Text(R"(AICache "places" generate from "rules.txt")"));
    KnownCourse course("course/places");
    course.Begin("by category, region and the region that they face");
    for (const auto& [id, list] : AIRegionPointTable.Lists())
        if (!list.empty())
            course.Say(std::to_string(id.category) + " " + std::to_string(id.first) + "/" + std::to_string(id.second) +
                       ":" + DescribeList(list));
    course.Compare();
}

}  // namespace

TEST(KnownPlaces, FollowFromTheMap) { RunApart(TellPlaces); }
