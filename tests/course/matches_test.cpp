// Matches whose course is known. Whatever changes what happens in a war changes one of them.

#include <gtest/gtest.h>

#include "core/text/language.h"
#include "core/text/parser.h"
#include "core_folders.h"
#include "free_match.h"
#include "game_participant.h"
#include "match_course.h"
#include "own_process.h"
#include "players/surrender.h"
#include "script/player_events.h"
#include "script/script_steps.h"
#include "second_lives.h"
#include "session/head_world.h"
#include "statesmen.h"

// The clock counts frames. The linker sends this program's calls here.
extern "C" {
// Round 90 is 1'500'000'000 here and 1'500'000 below, however long the machine took for it, so a
// course doesn't depend on the speed of the computer. Multiplying before dividing keeps the
// fractions of a second.
int64_t __wrap__Z14SteadyClockNowv() { return GameParticipant::rounds * 1'000'000'000 / 60; }
int64_t __wrap__Z15GetMicrosecondsv() { return GameParticipant::rounds * 1'000'000 / 60; }
}

namespace {

// So that some minutes lead from the first tank to the last warhead.
void Hasten(GameParameters& setup) {
    // The changes are made in a copy, which ApplyAdvancedSettings carries back into setup. Without
    // that call they would be lost.
    GameRules rules = setup;
    rules.GlobalScienceBoost = 30;
    rules.GlobalProductionBoost = 6;
    rules.PeaceTimer = rules.NoNukesTimer = 0;
    ApplyAdvancedSettings(rules, setup);
}

void Harden(GameParameters& setup) { setup.AIDifficulty = 5; }

// One row of the list below: how the match is set up, how many minutes of it are played and who
// takes part.
struct KnownMatch {
    const char* name;
    MatchChoice choice;
    double minutes;
    enum Person {
        None,
        Leads,          // by chance, with every command that there is
        HasEverything,  // so does he, and much of it
        IsAttacked,     // he does nothing, while the others have all that there is
        Statesman,      // of all nations
    } person = None;
    bool isSecond = false;  // in its program, where the first one leaves nothing behind
    // The player who is given the events of busy_nation.txt, or -1 for nobody.
    int busyNation = -1;
};

// GoogleTest finds this by its name when it prints a parameter. Without it a failure would show
// the raw bytes of the struct.
void PrintTo(const KnownMatch& match, std::ostream* out) { *out << match.name; }

// The constructor brings the match into the state that its row asks for, and Play runs it, saves
// and loads it, lets somebody join and compares the course. PlayFor raises rounds with each frame,
// and since the clock above is computed from rounds, it moves the time along too.
class Match : public GameParticipant {
  public:
    explicit Match(const KnownMatch& known)
        : GameParticipant(known.choice.seed), m_known(known), m_match(known.choice) {
        // The counter is static, so a second match in the same program would otherwise begin at
        // the time where the first one stopped.
        rounds = 0;
        if (known.busyNation >= 0) {
            const GuardedLoad guard;
            std::ifstream file(std::string(SourceFolder) + "/tests/course/busy_nation.txt");
            const std::string script(std::istreambuf_iterator<char>(file), {});
            Parser reader = Parser::FromText(script, "busy_nation.txt");
            // Takes the opening word of the file, so that ReadPlayerEvents starts with what
            // follows it.
            reader.MatchKeyword("EVENTS");
            ReadPlayerEvents(referenceWorld->players[known.busyNation], reader, known.busyNation);
            ResolveAllScriptNames();
            // The events were read into referenceWorld alone. The head world gets them by being
            // built anew, once the names are resolved.
            RebuildHeadWorld();
        }
        if (known.person == KnownMatch::Statesman) m_statesmen.emplace(known.choice.seed);
        if (known.person == KnownMatch::None || known.person == KnownMatch::Statesman) return;
        if (known.person == KnownMatch::IsAttacked) {
            // The forces are handed out before the head world is rebuilt and the start of the
            // replay is noted, so both begin with them. The declarations of war come after that
            // start.
            for (int player = 0; player < PlayerCount; player++)
                if (player != LocalPlayer) UnitCommander::GiveForces(player);
            RebuildHeadWorld();
            NoteStartOfReplay();
            AutoPauseOff.fill(true);  // nobody would go on
            for (int player = 0; player < PlayerCount; player++)
                if (player != LocalPlayer) ChangeRelation(player, LocalPlayer, RelationWar, 0);
            return;
        }
        if (known.person == KnownMatch::HasEverything) {
            UnitCommander::GiveForces(LocalPlayer);
            RebuildHeadWorld();
        }
        NoteStartOfReplay();
        m_person.emplace(known.choice.seed);
    }

    void Play() {
        MatchCourse course(m_known.name);
        PlayFor(m_known.minutes, course);
        if (m_known.person == KnownMatch::IsAttacked) {
            // The braces end this scope before any frame is played: the surrender happens in the
            // head world, the short stretch after it outside the scope.
            const HeadWorldScope scope;
            SurrenderPlayer(PlayerCount - 1);
        }
        if (m_known.person == KnownMatch::IsAttacked) PlayFor(0.05, course);
        // A match that is already over is neither saved nor joined, but goes straight to the
        // comparison.
        if (!FreeMatch::IsOver()) {
            // Without the person PlayFor uses FreeMatch::Frame, so what follows the save is played
            // without him.
            m_person.reset();
            SaveAndLoad(course, FreeMatch::LoadSave);
            AutoPauseOff.fill(true);  // nobody would go on
            PlayFor(0.25, course);
            LetSomebodyJoin(course);
            PlayFor(0.1, course);
        }
        course.Compare();
    }
    // No course is kept here: this match only has to leave traces that the next one must not
    // notice.
    void PlayAMoment() {
        for (int frame = 0; frame < 200; frame++) FreeMatch::Frame();
    }

  private:
    void PlayFor(double minutes, MatchCourse& course) {
        const int64_t ticks = std::llround(minutes * MatchCourse::Minute);
        // The limit on rounds ends a stretch whose ticks stand still, for example in a pause: 1000
        // ticks may take 4000 rounds at most.
        const int64_t end = FreeMatch::Tick() + ticks, lastRound = rounds + 4 * ticks;
        for (; FreeMatch::Tick() < end && !FreeMatch::IsOver() && rounds < lastRound; rounds++) {
            if (m_statesmen) m_statesmen->Act();
            if (m_person && m_known.person == KnownMatch::HasEverything) KeepTheWarGoing();
            m_person ? Frame() : FreeMatch::Frame();
            course.Look();
        }
    }

    // Only a reference, so the row must outlive the match. The temporary row in TakeTheirCourse
    // does, as it lasts to the end of its full expression.
    const KnownMatch& m_known;
    FreeMatch m_match;
    std::optional<Statesmen> m_statesmen;
};

// The number after the choice is the minutes to play. Each name becomes part of a test's name, so
// it must be unique and made of letters, digits and underscores.
std::vector<KnownMatch> ListMatches() {
    const std::string scenarios = "Scenario/NarrowSea/";
    return {
        {"conquest", {.mode = "Conquest", .seed = 2, .setUp = Hasten}, 5, KnownMatch::None, false, 1},
        {"blitz", {.mode = "Blitz", .map = "Maps/two_blocs.txt", .setUp = Hasten}, 1.2},
        {"standoff", {.mode = "Standoff", .map = "Maps/earth_8.txt", .seed = 3, .setUp = Hasten}, 2},
        {"opening", {.mode = "Conquest", .map = "Maps/earth_8.txt", .seed = 4}, 4},
        {"person", {.seed = 5, .idlePerson = 0}, 2, KnownMatch::HasEverything},
        {"person_on_earth",
         {.mode = "Blitz", .map = "Maps/earth_8.txt", .seed = 6, .idlePerson = 3, .setUp = Harden},
         1.5,
         KnownMatch::HasEverything},
        {"attacked", {.seed = 7, .idlePerson = 0, .setUp = Hasten}, 3, KnownMatch::IsAttacked},
        {"alliances", {.map = "Maps/earth_8.txt", .seed = 8, .setUp = Hasten}, 1, KnownMatch::Statesman},
        {"gibraltar", {.mode = "", .map = scenarios + "gibraltar.txt", .idlePerson = 0}, 3, KnownMatch::Leads},
        {"tripoli", {.mode = "", .map = scenarios + "tripoli.txt", .idlePerson = 0}, 3, KnownMatch::Leads},
        {"alexandria", {.mode = "", .map = scenarios + "alexandria.txt", .idlePerson = 0}, 3, KnownMatch::Leads, true},
    };
}

class KnownMatches : public testing::TestWithParam<KnownMatch> {};

TEST_P(KnownMatches, TakeTheirCourse) {
    RunApart([] {
        const TestFolders folders;
        // Comes after TestFolders, which has just pointed the data folder at an empty one. The
        // user folder stays the test's own.
        SetDataFolder(BuiltDataFolder);
        LoadLanguageTables();
        // This match is destroyed at the end of the statement, so the two never exist at the same
        // time.
        if (GetParam().isSecond)
            Match({"before", {.seed = 7, .idlePerson = 0}, 0, KnownMatch::IsAttacked}).PlayAMoment();
        Match(GetParam()).Play();
        FreeLanguageTables();
    });
}

// With the empty prefix a test is called KnownMatches.TakeTheirCourse/conquest, for example.
INSTANTIATE_TEST_SUITE_P(, KnownMatches, testing::ValuesIn(ListMatches()),
                         [](const auto& info) { return std::string(info.param.name); });

}  // namespace
