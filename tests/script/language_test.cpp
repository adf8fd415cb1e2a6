/*
 * Plays short scripts in small games and checks what they leave behind. A test hands script text
 * to the game, lets ticks pass and then reads a script variable back as text, so most cases are
 * rows of a table with the script on one side and the expected value on the other. Events come
 * either from a THROW inside the script or from C++ through Post, and statements hear them when
 * the game next runs. The later tests turn to scripts that must be refused with a message naming
 * file and line, and to scripts that would use up memory or time.
 */
#include "core/files/folders.h"
#include "peak_memory.h"
#include "rules/technologies/registry.h"
#include "scripted_game.h"
#include "session/replay.h"
#include "state/map/region.h"

namespace {

// With 0 times the result is empty. The tables use it to build nested or chained expressions that
// would be too long to write out.
std::string Repeat(const std::string& text, int times) {
    std::string all;
    for (int i = 0; i < times; i++) all += text;
    return all;
}

using testing::HasSubstr;

// A case may give fewer than three values, or none; the rest of the array stays default
// ScriptValues.
void Post(int player, int type, std::array<ScriptValue, 3> values = {}) {
    PostScriptEvent(player, type, std::move(values));
}
// Posts to player 0 the same kind of event that ON "name" waits for in a script, with the name as
// the first value.
void Throw(const char* name) { Post(0, ScriptEventCustom, {ScriptValue::OfText(ScriptValueKind::StringValue, name)}); }

// Each case writes its outcome into the set s, whose text form is compared with the expected one.
// The order of the entries therefore counts too, which is how the loop and event cases show in
// what order things ran.
TEST(ScriptLanguage, StatementsComputeWhatTheySay) {
    const struct {
        // blocks is script text placed before FOR BOTH, statements the text inside it. To follow a
        // row, take the first: n goes 7, 10, 20, 2, 3, 2, 1, 1, giving {1}. In the set row, minus
        // removes one 1 from {1, 2, 1, 3, 3}, leaving {2, 1, 3, 3}; dividing by {3} removes both
        // threes, and adding to {0} gives {0, 2, 1}.
        const char *what, *blocks, *statements, *result;
    } cases[] = {
        {"compound assignments", "", "n = 7; n += 3; n *= 2; n %= 6; n++; n--; n -= 1; n /= 1; s = {n}", "{1}"},
        {"else", "", "IF n > 0 s += 1 ELSE s += 2 END  IF NOT n s += 3 END", "{2, 3}"},
        {"NOT covers all that follows", "", "IF NOT n == 1 AND n == 2 s += 1 END IF (NOT n == 1) AND n == 2 s += 2 END",
         "{1}"},
        {"while, its index and break", "", "WHILE true s += INDEX IF INDEX == 2 BREAK END END s += 9", "{0, 1, 2, 9}"},
        {"loops within loops", "", "FOREACH int a IN {1, 2} FOREACH n IN {10, 20} s += a + n END END",
         "{11, 21, 12, 22}"},
        {"four blocks deep", "", "IF true IF true IF true IF true DEFINE int deep = 4 s += deep END END END END",
         "{4}"},
        {"recursion", "BLOCK int fac(int k) IF k < 2 RETURN 1 END RETURN k * fac(k - 1) END", "s += fac(5)", "{120}"},
        {"return leaves the loop and the block",
         "BLOCK int first(set all) FOREACH int e IN all IF e > 1 RETURN e END END RETURN -1 END",
         "s += first({1, 5, 7}) s += first({0})", "{5, -1}"},
        {"references", "BLOCK twice(REF int a, int b) a *= 2 b *= 2 END", "n = 3 twice(n, n) twice(1, 1) s += n",
         "{6}"},
        {"missing arguments", "BLOCK few(int a, int b) DEFINE int c = 5 s = {a, b, c} END", "few(1)", "{1, 0, 5}"},
        {"a block that comes later", "BLOCK a s += b() END BLOCK int b RETURN 8 END", "EXECUTE \"A\" EXECUTE \"none\"",
         "{8}"},
        {"minus takes one, divide all", "", "s = {1, 2, 1, 3, 3} s -= {1} s = s / {3} s = {0} + s", "{0, 2, 1}"},
        {"clear", "", "s = {1} CLEAR s s += \"a\"", "{\"a\"}"},
        {"a test that is false when first made is dropped", "", "ON n == 1 s += 1  ON TICK 2 n = 1  s += 0", "{0}"},
        {"a waiting statement keeps the values of its call", "BLOCK later(int v) ON TICK v s += v v = 0 END",
         "later(4) later(2)", "{2, 4}"},
        {"thrown values", "",
         "ON EACH \"e\" -> (int a) -> (string b) s += b + a  THROW \"E\" PARM 1 PARM \"x\"  ON TICK 2 THROW \"e\" PARM "
         "2",
         "{\"x1\", \"2\"}"},
        {"an inner statement has embedded variables of its own", "",
         "ON \"a\" -> (int outer) IF true ON \"b\" -> (int inner) s = {outer, inner} END THROW \"a\" PARM 1 ON TICK 3 "
         "THROW \"b\" PARM 2",
         "{1, 2}"},
        {"return at the top ends the script", "", "s += 1 RETURN 0 s += 2", "{1}"},
        {"statements are for computer players unless they say so", "", "s += 1 FOR AI s += 2 FOR PLAYER s += 3",
         "{1, 3}"},
        {"words that end one statement don't take the next", "",
         "DEFINE int x BUILD \"Tank\" x = 4 CEASEFIRE WITH ENEMY FOR PLAYER s += x", "{4}"},
        {"an endless loop", "", "WHILE true n++ END IF n > 1000 s += 1 END", "{1}"},
        {"an endless call", "BLOCK down n++ down() down() END", "down() IF n < 1000 s += 1 END", "{1}"},
        {"a declaration of an unknown type in front of the blocks", "DEFINE number k = 3 DEFINE int m = 4", "s += m",
         "{4}"},
        {"an event that causes itself", "",
         "ON EACH \"e\" THROW \"e\" DELETE WHEN TIME 0 THEN TICK 1  THROW \"e\" s += 1", "{1}"},
    };
    // One game serves all the rows, so Load has to start each with fresh variables: the second row
    // needs n to be 0 again, although the first left it at 1.
    ScriptedGame game;
    for (const auto& c : cases) {
        game.Load(std::string("DEFINE int n DEFINE set s ") + c.blocks + " FOR BOTH " + c.statements + " END");
        // Eight ticks are enough for the longest wait in the table, the TICK 4 of later(4).
        game.Run(8);
        EXPECT_EQ(game.Value("s"), c.result) << c.what;
        const VariableArray& variables = GetScriptContext(0).Variables;
        // An ON EACH statement stays in the list after it has run, and a waiting one keeps the
        // values of its call. Only with the list empty must the variables have shrunk back to the
        // lowest index allowed, which shows that calls and inner blocks gave back their locals.
        if (GetScriptContext(0).Statements.empty()) {
            EXPECT_EQ(variables.LastUsedEmpty(), variables.MinRetractableIndex) << c.what;
        }
    }
}

// Player 0 is not a computer player, so the body must not run and n stays 0. ON EACH TIME 0 could
// come true again at once; after 20 ticks there must still be a single statement, not a pile of
// copies.
TEST(ScriptLanguage, AStatementForTheOtherKindOfPlayerDoesNotMultiply) {
    ScriptedGame game;
    game.Load("DEFINE int n FOR AI ON EACH TIME 0 n++ END");
    game.Run(20);
    EXPECT_EQ(GetScriptContext(0).Statements.size(), 1u);
    EXPECT_EQ(game.Value("n"), "0");
}

// A part of a condition that has come true stays true while the others are awaited: with "a" AND
// "b", b is still remembered ten ticks later when a arrives. THEN adds an order, so "ba" does not
// fulfil "a" THEN "b" but "bab" does. With EACH, two events thrown before the same tick count
// separately, hence 3 for "aa.a".
TEST(ScriptLanguage, ConditionsLatchTheirEvents) {
    const struct {
        const char* trigger;
        std::string events;  // letters are thrown, a dot lets ten ticks pass
        // How often the body must have run, counted by its n++.
        int runs;
    } cases[] = {
        {"ON \"a\" AND \"b\"", "b.a", 1},         {"ON \"a\" AND \"b\"", "a.a", 0},
        {"ON \"a\" OR \"b\"", "ba", 1},           {"ON \"a\" THEN \"b\"", "ba", 0},
        {"ON \"a\" THEN \"b\"", "bab", 1},        {"ON \"a\" THEN TICK 200", "...a..", 0},
        {"ON \"a\" THEN TICK 30", "a....", 1},    {"ON EACH \"a\"", "aa.a", 3},
        {"ON EACH \"a\" THEN \"b\"", "aab.b", 2}, {"ON EACH \"a\" AND \"b\"", "ab.ba.a", 2},
    };
    ScriptedGame game;
    for (const auto& c : cases) {
        game.Load(std::string("DEFINE int n FOR BOTH ") + c.trigger + " n++ END");
        // The temporary string lives to the end of the full expression, so its c_str() is valid
        // for the whole call of Throw.
        for (char event : c.events) event == '.' ? game.Run(10) : Throw(std::string(1, event).c_str());
        // Letters after the last dot have not met a tick yet; without this run a row such as "ba"
        // would be judged before its events were heard.
        game.Run();
        EXPECT_EQ(game.Value("n"), std::to_string(c.runs)) << c.trigger << " after " << c.events;
    }
    // All three events are thrown before one run, so their order must survive inside it: the first
    // a counts, b deletes the statement, and the second a finds nothing left to wake, leaving n at
    // 1.
    game.Load("DEFINE int n FOR BOTH ON EACH \"a\" n++ DELETE WHEN \"b\" END");
    for (const char* event : {"a", "b", "a"}) Throw(event);
    game.Run();
    EXPECT_EQ(game.Value("n"), "1");
    EXPECT_TRUE(GetScriptContext(0).Statements.empty());
}

// Each condition gets one set of values that must pass its filters and one that must not. The two
// mostly differ in a single value, so that a failure points to one filter.
TEST(ScriptLanguage, FiltersChooseAmongEvents) {
    ScriptedGame game;
    using V = ScriptValue;
    // The fixed index 4096 is the one that the row with the set {1, 4096} looks for; the other
    // unit rows depend on the type alone or on the owner passed beside it.
    auto unit = [](const char* type) {
        V value(ScriptValueKind::UnitValue);
        value.Index = 4096;
        value.UnitType = FindUnitTypeByName(type, true);
        return value;
    };
    auto weapon = [](const char* name) { return V::OfWeapon(FindMissileTypeByName(name, true), {}); };
    const int france = FindRegionByName("France")->Index;
    // The last two are the same player and differ only in the region they carry, so rows that use
    // them test nothing but the place.
    const V me = V::OfPlayer(0), other = V::OfPlayer(1), inFrance = V::OfPlayer(0, france),
            elsewhere = V::OfPlayer(0, france + 1);
    const struct {
        const char* condition;
        ScriptEventType type;
        // Values in the order in which the event carries them. In the POPULATION row, 49 passes
        // LESS 50% and 50 does not, so the limit itself is outside.
        std::array<V, 3> accepted, refused;
    } cases[] = {
        {"ATTACKED ANY \"MissileTruck\"", ScriptEventDamaged, {unit("MissileTruckReady")}, {unit("Tank")}},
        {"DESTROYED ANY {Naval, Airborne}", ScriptEventDestroyed, {unit("Bomber")}, {unit("Tank")}},
        {"DESTROYED {1, 4096} BY NUKE",
         ScriptEventDestroyed,
         {unit("Tank"), weapon("NuclearBomb")},
         {unit("Tank"), weapon("Bombs")}},
        {"DESTROYED ANYTHING OF NEUTRAL BY \"Bombs\"",
         ScriptEventDestroyedOf,
         {unit("Tank"), other, weapon("Bombs")},
         {unit("Tank"), me, weapon("Bombs")}},
        {"EXPLODED ANYTHING IN \"France\"",
         ScriptEventExploded,
         {weapon("Bombs"), inFrance},
         {weapon("Bombs"), elsewhere}},
        {"NUCLEARATTACK ON REGION REGION(\"Paris\")", ScriptEventNuclearAttack, {inFrance}, {elsewhere}},
        {"REGION_INVADED ANY OF ALLY PLUS ME", ScriptEventRegionInvaded, {V::OfRegion(0), me}, {V::OfRegion(0), other}},
        {"REGION_OCCUPIED {\"Italy\", \"France\"}",
         ScriptEventRegionOccupied,
         {V::OfRegion(france)},
         {V::OfRegion(FindRegionByName("Iberia")->Index)}},
        {"WAR_STARTED BETWEEN ME AND \"Adria\"", ScriptEventWarStarted, {other, me}, {other, V::OfPlayer(2)}},
        {"SURRENDERED {\"Adria\"}", ScriptEventSurrendered, {other}, {me}},
        {"POPULATION LESS 50%",
         ScriptEventPopulation,
         {V(ScriptValueKind::Percent, 49), me},
         {V(ScriptValueKind::Percent, 50), me}},
        {"RESEARCHED \"U_Tank\"",
         ScriptEventTechnologyResearched,
         {V::OfTechnology(FindTechnologyByName("U_Tank", true)), me},
         {V::OfTechnology(FindTechnologyByName("U_Tank", true)), other}},
    };
    for (const auto& c : cases) {
        game.Load(std::string("DEFINE int n FOR BOTH ON ") + c.condition + " n++ END");
        // Two posts must leave n at 0: wrong values sent to the right player, and right values
        // sent to player 1, whose events this script must not hear.
        Post(0, c.type, c.refused);
        Post(1, c.type, c.accepted);
        game.Run();
        EXPECT_EQ(game.Value("n"), "0") << c.condition;
        // The same statement is still waiting, so the right values now sent to everyone raise n to
        // exactly 1. This also proves that the refusals above were not due to a condition that can
        // never be met.
        Post(AllScriptPlayers, c.type, c.accepted);
        game.Run();
        EXPECT_EQ(game.Value("n"), "1") << c.condition;
    }
}

// A call and two events cross between players. take(40) runs in Anatolia's script, where after two
// ticks got becomes 40 + SELFID, which is 42 with an id of 2. The ping at tick 5 comes after that,
// and the pong carries 42 back into the first script. Were ping thrown before tick 2, got would
// still be 0.
TEST(ScriptLanguage, OnePlayersScriptCallsAndThrowsToAnothers) {
    ScriptedGame game;
    game.Load(
        "DEFINE int other = 99 DEFINE int got BLOCK take(int v) ON TICK 2 got = v + SELFID END "
        "FOR AI ON \"ping\" THROW \"pong\" PARM got TO \"Gallia\" END",
        ScriptedGame::Anatolia);
    game.Load(
        "DEFINE int mine = 40 DEFINE int back FOR BOTH EXECUTE \"take\" (mine) FOR \"Anatolia\" "
        "ON \"pong\" -> (int v) back = v ON TICK 5 THROW \"ping\" GLOBALLY END");
    game.Run(10);
    EXPECT_EQ(game.Value("back"), "42");
}

// The value 11 proves several things at once. late.txt adds its own k = 10 and one(), which is 2 -
// 1 through the nested inner.txt. bad.txt must be refused as a whole, since its n = 1000 stands
// before the unknown city, and the file that does not exist must not stop the others.
TEST(ScriptLanguage, FilesAreUsedAndExecuted) {
    ScriptedGame game;
    TestFolders::Put(UserPath("lib.txt"), "USE \"inner.txt\" BLOCK int one RETURN two() - 1 END");
    TestFolders::Put(UserPath("inner.txt"), "BLOCK int two RETURN 2 END");
    TestFolders::Put(UserPath("late.txt"), "DEFINE int k = 10 ON TICK 2 n += k + one() END");
    TestFolders::Put(UserPath("bad.txt"), "n = 1000 ON OCCUPIED \"Atlantis\" n = 0 END");
    game.Load(
        "DEFINE int n USE \"lib.txt\" FOR BOTH EXECUTE FILE \"bad.txt\" EXECUTE FILE \"late.txt\" EXECUTE FILE "
        "\"none.txt\" END");
    game.Run(6);
    EXPECT_EQ(game.Value("n"), "11");
    EXPECT_THAT(game.rules.Warnings(), HasSubstr("bad.txt, 1) City not found: Atlantis"));
    // A second USE in the text, such as the one inside lib.txt, would make the two positions
    // differ.
    EXPECT_EQ(game.Text().find("USE \"lib.txt\""), game.Text().rfind("USE")) << "once, in place of its blocks";
}

// Each pair is a faulty statement and a part of the message it must give. In the row with 299
// additions the right side has 300 operands, and the n that += itself reads makes 301, so a
// compound assignment counts towards the limit. The rows with 100000 brackets or 300000 additions
// must meet the limit instead of exhausting the stack.
TEST(ScriptLanguage, MistakesAreToldWithFileAndLine) {
    const std::pair<std::string, const char*> cases[] = {
        {"ON ASCENDING n = 1", "unknown event"},
        {"ON ORDERS 5 n = 1", "Expected COMPLETED, found 5"},
        {"ON (TIME 5 n = 1", "Expected ')'"},
        {"ON DESTROYED ANY \"Tnak\" n = 1", "Unit Type not found Tnak"},
        {"ON DESTROYED ANY {Flying} n = 1", "expected unit class"},
        {"ON DESTROYED INACTIVE ANYTHING OF ENEMY n = 1", "cannot be used"},
        {"ON DAMAGED ANYTHING BY ANY 3 n = 1", "expected '{' after ANY"},
        {"ON DAMAGED ANYTHING BY GENEVA \"Kind\" n = 1", "wrong Geneva category - Kind"},
        {"ON RESEARCHED \"Magic\" n = 1", "Technology not found Magic"},
        {"ON SURRENDERED ANYONE BUT ME n = 1", "expected ALLY"},
        {"ON \"e\" -> (set s) n = 1", "-> to set is not implemented"},
        {"ON \"e\" -> (int a) -> (int a) n = 1", "duplicated embedded variable: a"},
        {"ON \"e\" -> (nobody) n = 1", "error reading embedded parameter variable"},
        {"EMBEDDED int a ON \"e\" -> (int b) n = 1", "incorrect mix"},
        {"EMBEDDED int a = n n = 1", "Error in EMBEDDED statement"},
        {"n = 1 DELETE WHEN \"e\" -> (int a)", "not allowed here"},
        {"DEFINE number k", "Error in DEFINE statement"},
        {"m = 1", "Undefined variable: m"},
        {"n = SQRT(4)", "Undefined function: SQRT"},
        {"n = OWNER", "Undefined variable: OWNER"},
        {"MESAGE \"hello\"", "Unexpected ident found: MESAGE"},
        {"n = ;", "incorrect assignment"},
        {"MESSAGE \"open", "no closing quote"},
        {"MESSAGE \"a\" Position Middle", "expected window position"},
        {"THROW \"e\" PARM 1 PARM 2 PARM 3", "too many parameters for THROW"},
        {"EXECUTE block", "expected function name in quota"},
        {"SELECT OWNER == 1 INTO n", "must have UNITS, CITIES or TECHS"},
        {"SUSPEND ALL", "expected AI, PRODUCTION"},
        {"BUILD \"Castle\"", "expected unit type or missile type"},
        {"UNIT n WEAPON_SWITCH NUKE OFF BY DEFAULT", "requires unit_type"},
        {"] 5", "Error reading event"},
        {"DECLARE WAR \"Mars\"", "Wrong Player ID: Mars"},
        {"INVASION \"Mars\"", "Expected FactionID or Region name: Mars"},
        {"DEFEND \"Mars\"", "Region not found: Mars"},
        {"IF true ATTACKUNIT \"Atlantis\" END", "City not found: Atlantis"},
        {"IF " + std::string(100000, '(') + "GLOBALWAR", "more than 300 levels"},
        {"n = n" + Repeat(" + n", 300'000), "more than 300 levels"},
        {"n += n" + Repeat(" + n", 299), "more than 300 levels"},
        {"ON n" + Repeat(" + n", 300'000) + " n = 1", "more than 300 levels"},
    };
    ScriptedGame game;
    for (const auto& [statement, message] : cases) {
        const std::string error = game.TryLoad("DEFINE int n\nFOR BOTH\n" + statement + "\nEND\n");
        // Some statements are over a million characters long; only their beginning goes into the
        // failure text.
        EXPECT_THAT(error, HasSubstr(message)) << statement.substr(0, 80);
        EXPECT_THAT(error, HasSubstr("(test.txt, 3)")) << statement.substr(0, 80);
        // A script that fails to load must leave player 0 without a context, not with a half-read
        // one.
        EXPECT_EQ(FindScriptContext(0), nullptr);
    }
    EXPECT_THAT(game.TryLoad("FOR BOTH IF true\nSURRENDER END"), HasSubstr("(test.txt, 2) Expected END"));
}

// Each would take all memory, or all time, in a tick or in some.
TEST(ScriptLanguage, HostileScriptsEndAndTheGameGoesOn) {
    // The growth is what makes these dangerous: sixty doublings of a one-letter text would ask for
    // 2 to the power of 60 letters. Rows whose load builds up from tick to tick ask for more than
    // the default three ticks.
    const struct {
        const char* what;
        std::string blocks, statements;
        int ticks = 3;
    } cases[] = {
        {"a text that doubles", "", "WHILE n < 60 t = t + t n++ END"},
        {"a set that doubles in its place", "", "WHILE n < 60 s += s n++ END"},
        {"a set of itself twice", "", "WHILE n < 60 s = {s, s} n++ END"},
        {"a set in a set in a set", "", "WHILE true s = {s} END"},
        {"differences of long sets", "", "WHILE n < 15 w += w n++ END WHILE true w -= {\"b\"} s = w - w END"},
        {"types of types", "", "s = {" + Repeat("MIN(", 200) + "1" + Repeat(")", 200) + "}"},
        {"calls out of the depth of expressions",
         "BLOCK int f(int k) RETURN " + Repeat("1 + (", 250) + "f(k)" + Repeat(")", 250) + " END", "n = f(1)"},
        {"calls out of the depth of conditions",
         "BLOCK int f(int k) IF " + Repeat("NOT ", 90) + "f(k) == 1 n++ END RETURN 1 END", "n = f(1)"},
        {"events that bring forth two", "", "ON EACH \"e\" THROW \"e\" ON EACH \"e\" THROW \"e\" THROW \"e\"", 25},
        {"statements that wait", "BLOCK wait ON TICK 100000 n = 1 END", "ON EACH TICK 1 WHILE true wait() END", 10},
        {"goods without end", "", "ON EACH TICK 1 IF true n = 0 WHILE n < 900000 BUILD \"Tank\" n++ END END", 40},
        {"a long list that all hear of in each tick", "",
         "WHILE n < 16 t += t n++ END WHILE n < 500 w += t n++ END ON EACH TICK 1 w += \"b\"", 100},
        {"attacks without end", "",
         "WHILE n < 300 CREATE_UNIT(\"Tank\", @(0.49, 0.277)) n++ END SELECT UNITS WHERE true INTO s "
         "WHILE true UNITS s ATTACK ANYTHING OF ANYONE END",
         10},
    };
    // Taken once before all rows and compared once after them, so a single costly script is enough
    // to fail the test.
    const long before = PeakMemory();
    for (const auto& [what, blocks, statements, ticks] : cases) {
        SCOPED_TRACE(what);
        // Unlike the other tables, each row gets a game of its own, so nothing that one script
        // piled up burdens the next.
        ScriptedGame game;
        // With recording on, whatever the replay keeps of these scripts' doings counts towards the
        // memory limit as well.
        StartReplayRecording();
        // A new alarm replaces the pending one, so each row has its own 100 seconds. When it runs
        // out, the signal ends the whole process.
        alarm(100);  // a hang ends the test
        game.Load("DEFINE int n DEFINE string t = \"a\" DEFINE set s = {1} DEFINE set w = {\"a\"} " + blocks +
                  " FOR BOTH " + statements + " END");
        // A harmless script of another player. It must still reach its second tick and set alive,
        // which shows that the costly script took neither the tick nor the game with it.
        game.Load("DEFINE int alive FOR BOTH ON TICK 2 alive = 1 END", ScriptedGame::Adria);
        game.Run(ticks);
        EXPECT_EQ(game.Value("alive", ScriptedGame::Adria), "1");
    }
    // Cancels the last alarm, which would otherwise end the process during some later test.
    alarm(0);
    EXPECT_LT(PeakMemory() - before, 2 << 20);
}

}  // namespace
