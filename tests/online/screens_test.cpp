// The game itself is played, with mouse and keys, beside programs that do what they are told.
#include <chrono>
#include <thread>

#include "core/text/text_format.h"
#include "menus/played_program.h"
#include "online/lobby_layer.h"
#include "remote_player.h"

namespace {

using Place = PlayedProgram::Place;

// Some of these lie beyond 1280x720, the size of the screens opened below, so they aren't pixels
// of those. The host has his start button where a guest has the ready button.
constexpr Place TournamentTile{652, 995}, RegisterButton{852, 727}, HostButton{780, 820}, FindRoomButton{960, 820},
    FirstRoom{1050, 210}, FirstSide{450, 83}, SecondSide{450, 117}, ReadyButton{312, 1003},
    StartButton = ReadyButton, SecondOfThreeButtons{489, 1003}, ForcesButton{1191, 993}, OkButton{720, 525},
    SurrenderButton{871, 525}, FifthEntry{1590, 742};

// Ben's program is worked by mouse and keys, while Anna's answers what it sees of him, so most
// waits check that his input has crossed the network. Both are given the same cup, Ben by a file
// that must exist before he starts.
class OnlineScreens : public testing::Test {
  protected:
    OnlineScreens() {
        anna.Ask("hide");
        ben.Put("Online/TitleData.json", FormatText("{\"Tournament\": \"%s\"}", cup));
        // The game played below has to raise this to 13.
        ben.Put("statistics.txt", "stat_MP_GAMES_PLAYED 12\n");
        ben.Start();
    }

    // The screens come when the network has answered; before that the clicks go into the void.
    void ClickUntil(std::initializer_list<Place> places, const char* question, const std::string& answer) {
        // The state is asked before each click, so no click follows once it is reached; otherwise
        // the round begins again at the first place.
        ben.WaitFor(question, [&] {
            for (Place place : places) {
                if (anna.Ask(question) == answer) return true;
                ben.Click(place);
            }
            return false;
        });
    }

    void AwaitBenInTheGame(int speed) {
        const std::string level = std::to_string(speed);
        // The comma presses the key and yields false, so the key is repeated until Anna's program
        // reports that speed for player 1.
        ben.WaitFor("the game", [&] { return anna.Ask("speed_of 1") == level || (ben.Press("F" + level), false); });
    }

    void Register() {
        anna.Ask("register " + cup);
        ben.ChooseEntry(1);
        ben.Click(TournamentTile);
        // Anna has registered first, which gives the order of the names.
        ClickUntil({RegisterButton}, "bracket", "Anna Ben");
    }

    void StartTheMatch() {
        anna.Ask("host_match");
        anna.Ask("side 0");
        ClickUntil({OkButton, FindRoomButton, FirstRoom}, "peers", "2");
        ben.WaitFor("both to be ready", [&] {
            const std::string sides = anna.Ask("sides");
            // A plus marks who is ready. Ben clicks ready only when both have their sides and he
            // alone is missing; in any other state he clicks his side.
            if (sides == "0:Anna+ 1:Ben+") return true;
            ben.Click(sides == "0:Anna+ 1:Ben" ? ReadyButton : SecondSide);
            // A second click before this one has counted would take it back.
            for (int i = 0; i < 50 && anna.Ask("sides") == sides; i++)
                std::this_thread::sleep_for(std::chrono::milliseconds(100));
            return false;
        });
        anna.Ask("start 0");
        // A failed ASSERT leaves only this method, so the caller needs ASSERT_NO_FATAL_FAILURE to
        // stop as well.
        ASSERT_TRUE(anna.Comes("starting", "1"));
        ASSERT_EQ(anna.Ask("enter"), "playing");
        anna.Ask("resume");
        AwaitBenInTheGame(2);
        ben.Press("space");  // everybody begins with a pause
        ben.WaitFor("the first tick", [&] { return anna.Number("tick") > 10; });
    }

    const std::string cup = "ID=5;name=Cup;map=Maps/middle_sea.txt;players=2";
    RemotePlayer anna{"Anna"};
    PlayedProgram ben{"Ben"};
};

TEST_F(OnlineScreens, AFailedRejoinIsTriedAgainAndWhoGivesUpIsOutOfTheTournamentWithHisGameCounted) {
    Register();
    ASSERT_NO_FATAL_FAILURE(StartTheMatch());

    anna.Ask("status " + std::to_string(LobbyStarting));  // nobody gets in
    anna.Ask("cut_off 1");
    // Ben confirms whatever is shown until the menu is back, while Anna's lobby still keeps him
    // out; only then is it opened again.
    ben.WaitFor("the menu", [&] { return ben.ShowsMenu() || (ben.Click(OkButton), false); });
    anna.Ask("status " + std::to_string(LobbyInGame));
    anna.Ask("pollute");  // only a game that was fought out counts
    ben.ChooseEntry(0);
    ASSERT_TRUE(anna.Comes("sides", "0:Anna 1:Ben"));
    // Another speed than the 2 of before, which might still be reported and would end the wait at
    // once.
    AwaitBenInTheGame(3);

    ben.Press("Escape");
    ClickUntil({SurrenderButton}, "over", "1");
    ben.WaitFor("the count", [&] { return ben.Text("statistics.txt").find("GAMES_PLAYED 13") != std::string::npos; });
    ben.WaitFor("the achievement", [&] { return ben.Text("statistics.txt").find("ACH_64") != std::string::npos; });
    // The star marks the champion, the minus one who is out.
    EXPECT_TRUE(anna.Comes("bracket", "Anna* Ben-")) << "Anna's program has recorded nothing";
    ben.WaitFor("the menu", [&] { return ben.ShowsMenu() || (ben.Press("Escape"), false); });
    ben.WaitFor("the replay", [&] { return ben.ShowsSomethingAt(FifthEntry); });
}

// A player at a computer of his own.
class Person : public PlayedProgram {
  public:
    // The constructors hand the pipe on, because it carries two numbers that must be read in
    // order: first the process, then the display. As arguments of a single call they could be read
    // in either order.
    explicit Person(const std::string& name) : Person(name, popen(StartScreen, "r")) {}
    // The signal goes to timeout, which passes it on to Xvfb. This runs before the base class's
    // destructor, so the screen goes first.
    ~Person() { kill(m_screen, SIGTERM); }

    const std::string name;

  private:
    // The shell prints its process number and exec keeps it, so that number is the one to kill
    // later. With -displayfd 1 Xvfb picks a free display and prints its number, so four screens
    // can't collide. The hour ends a screen whose test has died.
    static constexpr const char* StartScreen =
        "echo $$; exec timeout 1h Xvfb -displayfd 1 -noreset -screen 0 1280x720x24 -nolisten tcp 2>/dev/null";

    Person(const std::string& name, FILE* screen) : Person(name, ReadNumber(screen), screen) {}
    Person(const std::string& name, pid_t screen, FILE* pipe)
        : PlayedProgram(name, ":" + std::to_string(ReadNumber(pipe)), 10), name(name), m_screen(screen) {}
    static int ReadNumber(FILE* pipe) {
        int number = 0;
        if (std::fscanf(pipe, "%d", &number) != 1) throw std::runtime_error("no screen");
        return number;
    }

    const pid_t m_screen;
};

// Four programs are worked by mouse and keys, each on its own screen, while the umpire only
// follows the cup and answers how room and bracket stand.
class FourPlayers : public testing::Test {
  protected:
    FourPlayers() {
        umpire.Ask("follow " + cup);
        // All are launched before any is awaited, so that their loading times overlap.
        for (Person* person : {&anna, &ben, &carl, &dora}) {
            person->Put("Online/TitleData.json", FormatText("{\"Tournament\": \"%s\"}", cup));
            person->Launch();
        }
        // Grows to "Anna", "Anna Ben" and so on. Each waits until the one before is seen, which
        // fixes the slots and with them the first pairs.
        std::string registered;
        for (Person* person : {&anna, &ben, &carl, &dora}) {
            person->WaitForMenu();
            OpenCup(*person);
            registered += (registered.empty() ? "" : " ") + person->name;
            ClickUntil(*person, {RegisterButton}, "bracket", registered);
        }
    }

    static void OpenCup(Person& person) {
        person.ChooseEntry(1);
        person.Click(TournamentTile);
    }
    void ClickUntil(Person& person, std::initializer_list<Place> places, const char* question,
                    const std::string& answer) {
        person.WaitFor(answer.c_str(), [&] {
            for (Place place : places) {
                if (umpire.Ask(question) == answer) return true;
                person.Click(place);
            }
            return false;
        });
    }
    static void TakeSide(Person& person, Place side) {
        // Clicks only while nothing shows at the forces button, which is the sign that a side is
        // taken.
        person.WaitFor("a side", [&] { return person.ShowsSomethingAt(ForcesButton) || (person.Click(side), false); });
    }

    // Leads two players from the cup's screen through room and game back to the menu. The bracket
    // is the umpire's answer expected afterwards, and must therefore include the results of
    // earlier matches.
    void Play(Person& host, Person& guest, Person& loser, const std::string& bracket) {
        ClickUntil(host, {OkButton, HostButton}, "room", "1");
        TakeSide(host, FirstSide);
        ClickUntil(guest, {OkButton, FindRoomButton, FirstRoom}, "room", "2");
        TakeSide(guest, SecondSide);
        guest.Click(ReadyButton);
        host.WaitFor("the start button", [&] { return host.ShowsSomethingAt(SecondOfThreeButtons); });
        host.Click(StartButton);
        host.WaitFor("the game", [&] { return umpire.Ask("room") == "2+"; });
        for (Person* person : {&host, &guest}) person->Press("space");  // everybody begins with a pause
        // The bracket is asked before each attempt, so the loser stops giving up once his defeat
        // is recorded.
        loser.WaitFor(bracket.c_str(), [&] {
            if (umpire.Ask("bracket") == bracket) return true;
            loser.Press("Escape");
            loser.Click(SurrenderButton);
            return false;
        });
        for (Person* person : {&host, &guest})
            person->WaitFor("the menu", [&] { return person->ShowsMenu() || (person->Press("Escape"), false); });
    }

    const std::string cup = "ID=5;name=Cup;map=Maps/middle_sea.txt;players=4";
    RemotePlayer umpire{"Umpire"};
    Person anna{"Anna"}, ben{"Ben"}, carl{"Carl"}, dora{"Dora"};
};

TEST_F(FourPlayers, ATournamentIsPlayedToItsFinal) {
    Play(anna, ben, ben, "Anna Ben- Carl Dora");
    // Here the host loses, where in the first match it was the guest.
    Play(carl, dora, carl, "Anna Ben- Carl- Dora");
    // Play ends in the menu, so both must open the cup again before the final.
    for (Person* finalist : {&anna, &dora}) OpenCup(*finalist);
    Play(dora, anna, anna, "Anna- Ben- Carl- Dora*");
}

}  // namespace
