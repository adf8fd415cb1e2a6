// Matches whose course is known. Whatever changes what happens in a war changes one of them.

#include <gtest/gtest.h>

#include "core/text/language.h"
#include "core_folders.h"
#include "free_match.h"
#include "game_participant.h"
#include "match_course.h"

// The clock counts frames. The linker sends this program's calls here.
extern "C" {
int64_t __wrap__Z14SteadyClockNowv() { return GameParticipant::rounds * 1'000'000'000 / 60; }
int64_t __wrap__Z15GetMicrosecondsv() { return GameParticipant::rounds * 1'000'000 / 60; }
}

namespace {

// Sanitisers look for other faults, and take long.
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
constexpr int Slowness = 6;
#else
constexpr int Slowness = 1;
#endif

// So that some minutes lead from the first tank to the last warhead.
void Hasten(GameParameters& setup) {
    GameRules rules = setup;
    rules.GlobalScienceBoost = 30;
    rules.GlobalProductionBoost = 6;
    rules.PeaceTimer = rules.NoNukesTimer = 0;
    ApplyAdvancedSettings(rules, setup);
}

struct KnownMatch {
    const char* name;
    MatchChoice choice;
    double minutes;
    enum Person { None, Leads, HasEverything } person = None;  // by chance, with every command that there is
};

class Match : public GameParticipant {
  public:
    explicit Match(const KnownMatch& known)
        : GameParticipant(known.choice.seed), m_known(known), m_match(known.choice) {
        rounds = 0;
        if (known.person == KnownMatch::None) return;
        if (known.person == KnownMatch::HasEverything) {
            UnitCommander::GiveForces(LocalPlayer);
            RebuildHeadWorld();
        }
        NoteStartOfReplay();
        m_person.emplace(known.choice.seed);
    }

    void Play() {
        MatchCourse course(m_known.name);
        const int64_t end = std::llround(m_known.minutes * MatchCourse::Minute / Slowness), mostRounds = 4 * end;
        for (; FreeMatch::Tick() < end && !FreeMatch::IsOver() && rounds < mostRounds; rounds++) {
            if (m_known.person == KnownMatch::HasEverything) KeepTheWarGoing();
            m_known.person == KnownMatch::None ? FreeMatch::Frame() : Frame();
            course.Look();
        }
        if (Slowness == 1) course.Compare();
    }

  private:
    const KnownMatch& m_known;
    FreeMatch m_match;
};

std::vector<KnownMatch> ListMatches() {
    const std::string scenarios = "Scenario/NarrowSea/";
    return {
        {"conquest", {.mode = "Conquest", .seed = 2, .setUp = Hasten}, 5},
        {"blitz", {.mode = "Blitz", .map = "Maps/two_blocs.txt", .setUp = Hasten}, 2},
        {"standoff", {.mode = "Standoff", .map = "Maps/earth_8.txt", .seed = 3, .setUp = Hasten}, 3},
        {"opening", {.mode = "Conquest", .map = "Maps/earth_8.txt", .seed = 4}, 6},
        {"person", {.seed = 5, .idlePerson = 0}, 2, KnownMatch::HasEverything},
        {"person_on_earth",
         {.mode = "Blitz", .map = "Maps/earth_8.txt", .seed = 6, .idlePerson = 3},
         2,
         KnownMatch::HasEverything},
        {"gibraltar", {.mode = "", .map = scenarios + "gibraltar.txt", .idlePerson = 0}, 3, KnownMatch::Leads},
        {"tripoli", {.mode = "", .map = scenarios + "tripoli.txt", .idlePerson = 0}, 3, KnownMatch::Leads},
        {"alexandria", {.mode = "", .map = scenarios + "alexandria.txt", .idlePerson = 0}, 3, KnownMatch::Leads},
    };
}

class KnownMatches : public testing::TestWithParam<KnownMatch> {};

TEST_P(KnownMatches, TakeTheirCourse) {
    const TestFolders folders;
    SetDataFolder(BuiltDataFolder);
    LoadLanguageTables();
    Match(GetParam()).Play();
    FreeLanguageTables();
}

INSTANTIATE_TEST_SUITE_P(, KnownMatches, testing::ValuesIn(ListMatches()),
                         [](const auto& info) { return std::string(info.param.name); });

}  // namespace
