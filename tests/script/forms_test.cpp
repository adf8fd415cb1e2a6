/*
 * Scripts are loaded into a game, written out as text or as bits, read back and compared with what
 * was written. The checks cover a script straight after loading, one that is half-way through its
 * waits, and data that has been damaged. ThroughText and ThroughBits do the two round trips, and
 * the longer tests put their result back in place of the running script. The head world runs ahead
 * of the reference world, so a test must choose by scope whose script it reads.
 */
#include <random>

#include "scripted_game.h"

namespace {

// Every kind of event, action and operand; all wait, so that they stay.
constexpr char EveryForm[] = R"(
DEFINE int n = 3  DEFINE float f = 0.5  DEFINE string t = "a \"b\"\n"  DEFINE coord c = @(0.5, 0.25)
DEFINE set s = {{1, 2}, {3}}  DEFINE unit u  DEFINE set units
BLOCK float half(REF int a, unit b) DEFINE float r = 2 RETURN a / r END
FOR BOTH
ON MISSION ANY PRIMARY FAIL TYPE 2 MISSION "m" SET n + 1
ON MISSION t SUCCESS MISSION t POINTS 5
ON MISSION ANYTHING MISSION "m" TIMER 100
ON TIME 900000 MISSION "m" FINAL_SUCCESS
ON TICK n * 100000 MISSION "m" ADD -1
ON DAMAGED ANY "Tank" -> (unit hit) BY ANYTHING -> (string weapon) ATTACKER ENEMY PLUS NEUTRAL EXECUTE "half" (n, hit) FOR ALLY
ON DESTROYED INACTIVE ALL "Fighter" BY ANY {NUKE, MASS, SPECIAL} ATTACKUNIT AGGRESSOR BY ANYONE ELSE
ON DESTROYED ANY {Ground, Naval} OF ANYONE BUT PERMANENT ALLY BY "Bombs" LIMITEDATTACK n
ON CASUALTIES "Paris" KILLED -> (int dead) ATTACKER 2 BLOCKATTACK PERMANENT ALLIES
ON VISIBLE 4096 OF NEUTRAL BY u ALLOWINVASION {1, 2}
ON TECH_AVAILABLE t BY ANYONE GLOBALATTACK
ON GLOBALWAR INVASION REGION t STOP
ON NUCLEARATTACK ON "Italy" BY ANYONE BUT ALLY INVASION CANCEL DELETE WHEN NUCLEARATTACK BY ME
ON "e" ANYTHING ANYTHING -> (coord where) DEFEND CITIES OF "France" FROM ENEMY BORDER "Italy" CANCEL
ON CUSTOM t DEFEND t
ON LAUNCHED ANY {} AT "Rome" TARGET REGION "Italy" UNIT u MOVE looped random {c, @(0.1, 0.2)}
ON LAUNCHED HOSTED ANYTHING BY u OF ME UNITS units ATTACK ANYTHING OF ENEMY BY AI_CATEGORY "Strategic"
ON EXPLODED t IN "Adria" BY ME UNIT 4096 DELETE ORDERS
ON ORDERS COMPLETED u UNIT u MAKE VISIBLE
ON INACTIVE u OR DEPLOYED units OR BUILT ANYTHING UNIT u BOARD ANY "Carrier"
ON (BOARDED u AND n > 5) THEN TICK 5 UNIT u LAUNCH ANY "Fighter" AT c ATTACK WITH CHEM
ON POPULATION LESS 10% UNIT u FOLLOW units
ON BESIEGED "Paris" OF ME BY ENEMY UNIT u WEAPON_USE ANYTHING WhenAttackedByNuke
ON DEOCCUPIED ANYTHING OF "France" UNIT "Tank" WEAPON_SWITCH t OFF BY DEFAULT
ON REGION_OCCUPIED ANY OF ENEMY BY ALLY THROW t PARM 1 PARM -f TO AGGRESSOR
ON REGION_LIBERATED "France" MESSAGE t + n Dim NoOK Portrait "p.png" Position BottomRight Justify Right
ON REGION_DESTROYED t MESSAGE CLEAR
ON SURRENDERED ANYONE -> (int who) SUSPEND AI FOR ANY "Tank" OF who
ON WAR_STARTED RESUME RESEARCH OF "Adria"
ON CEASEFIRE BETWEEN ME AND ENEMY AUTOATTACK DISABLE FOR u
ON ALLIANCE_FORMED FOR ME IF BLOCKED units OF ME OR NOT n SURRENDER ELSE DEFINE int k = 2 n = k END
ON GAME_FINISHED FOREACH unit e IN units WHILE HEALTH(e) > 0 KILL(e) BREAK END END
ON GLOBALWAR SELECT UNITS INACTIVE CITIES OWNER == 1 AND ENEMY(SELFID) SORT BY DISTANCE(c) DESC THEN ID INTO units
ON GLOBALWAR BUILD ANY "Tank" X n
ON GLOBALWAR BUILD "CruiseMissile"
ON GLOBALWAR PEACE TREATY WITH ENEMY FOR 100
ON GLOBALWAR CREATE ALLIANCE WITH 12
ON GLOBALWAR DISABLE MISSILES BIO FOR ANYONE
ON GLOBALWAR HIDE POPULATION ENEMY
ON EACH GLOBALWAR SETGAMESPEED 2 ORIGINAL EVENT GAME_FINISHED DELETE TIME 900000
FOR AI
ON TICK 5 LEAVE ALLIANCE
FOR PLAYER
ON GLOBALWAR CLEAR s
END)";

// Half-way through chains of events, with calls whose variables live on, and units in variables and statements.
constexpr char Busy[] = R"(
DEFINE set log  DEFINE set tanks  DEFINE int total
BLOCK watch(unit tank, string region, int player, REF int sum)
  DEFINE set seen = {tank}
  DEFINE int rounds
  ON EACH TICK 7 log += ID_NAME(tank) + SIZE_OF(INTERSECTION(seen, tanks)) DELETE WHEN "stop" AND TIME 90
  ON EACH "count" WHILE rounds < CURRENT_TICK rounds++ sum++ END
  ON REGION_INVADED region BY player OR DESTROYED tank log += region
  ON TICK 50 FOREACH rounds IN {1} SELECT UNITS ID == tank INTO seen log += "found" + SIZE_OF(seen) END
END
FOR BOTH
  tanks += UNIT(CREATE_UNIT("Tank", @(0.49, 0.28)))
  watch(GET_FIRST(tanks), "France", 2, total)
  ON EACH TICK 11 THROW "count" PARM CURRENT_TICK
  ON EACH "count" -> (int when) THEN TICK 15 log += "then" + when
  ON TICK 30 THROW "stop"
  ON TICK 60 KILL(tanks)
END)";

// The bytes are copied out because the stream that owns them ends with this function.
std::vector<uint8_t> BitsOf(const Script& script) {
    BitStream stream;
    WriteScriptBits(script, stream);
    return {stream.Data(), stream.Data() + stream.ByteCount()};
}

Script ThroughText(const Script& script) {
    GuardedLoad guard;
    Parser reader = Parser::FromText(GetScriptText(script), "save");
    // The saved text opens with the word EVENTS, which is consumed here so that LoadScriptContext
    // starts at the first definition.
    reader.MatchKeyword("EVENTS");
    Script read = LoadScriptContext(reader, script.Player);
    read.ResolveNames();
    EXPECT_TRUE(reader.AtEnd());
    return read;
}

// The player is handed over beside the bits, before they are read. Writing the result again must
// give identical bytes, which also catches differences that the text would not show.
Script ThroughBits(const Script& script) {
    const std::vector<uint8_t> bytes = BitsOf(script);
    BitStream stream(bytes.data(), bytes.size());
    Script read;
    read.Player = script.Player;
    EXPECT_TRUE(ReadScriptBits(read, stream));
    // The bits are stored in whole bytes, so up to seven may be left over: 13 bits fill two bytes
    // and leave 3. Eight or more would mean that the reader stopped too early.
    EXPECT_LT(stream.BitsLeft(), 8u);
    EXPECT_EQ(BitsOf(read), bytes);
    return read;
}

TEST(ScriptForms, EveryStatementReadsBackTheSame) {
    ScriptedGame game;
    game.Load(EveryForm);
    const Script fresh = GetScriptContext(0);
    const Script reread = ThroughText(fresh);
    ASSERT_EQ(reread.Statements.size(), fresh.Statements.size());
    // The second list is walked in step with the first. The assertion on the sizes ends the test
    // beforehand if they differ, so this iterator cannot pass the end.
    auto same = reread.Statements.begin();
    for (ScriptStatement statement : fresh.Statements) {
        const ScriptStatement& other = *same++;
        SCOPED_TRACE(statement.Id);
        EXPECT_EQ(other.Action, statement.Action);
        EXPECT_EQ(other.Params.size(), statement.Params.size());
        EXPECT_TRUE(ScriptCondition::Equals(&other.Trigger, &statement.Trigger));
        for (size_t i = 0; i < statement.Params.size(); i++) EXPECT_EQ(other.Param(i).Kind, statement.Param(i).Kind);
    }
    // The first pass compares the script before it has run at all, the second after ten ticks,
    // when its waits and variables have state of their own to store.
    for (int ticks : {0, 10}) {
        if (ticks) game.Run(ticks);
        EXPECT_EQ(GetScriptText(ThroughText(GetScriptContext(0))), game.Text());
        EXPECT_EQ(GetScriptText(ThroughBits(GetScriptContext(0))), game.Text());
    }
}

TEST(ScriptForms, TheTextOfSavedGamesKeepsItsLayout) {
    ScriptedGame game;
    game.Load(
        "DEFINE set s FOR BOTH IF (s == 5) CLEAR s ELSE WHILE (s == 6) BREAK END END "
        "ON TIME 7 SELECT UNITS OWNER == 8 INTO s DELETE WHEN GLOBALWAR  s = s END");
    // Spaces before line ends and blank lines count here. Only the beginning is compared, so what
    // follows the block's END is left open.
    EXPECT_THAT(game.Text(),
                testing::StartsWith("  EVENTS\n    DEFINE set s\n\n  FOR BOTH\n"
                                    "    IF (s == 5 )\n      CLEAR s \n    ELSE\n"
                                    "      WHILE (s == 6 )\n        BREAK \n      END \n    END \n\n"
                                    "    ON TIME 7 SELECT UNITS OWNER == 8  INTO s \n      DELETE WHEN GLOBALWAR \n\n"
                                    "    s = s \n\n\n  END\n\n"));
}

// Form 0 runs untouched, form 1 goes through text and form 2 through bits after each frame. Form 0
// also notes the head world's text by tick and compares it with the reference world's once that
// world gets there.
TEST(ScriptForms, AScriptThatIsStoredAtEveryTickRunsAsOneThatNeverIs) {
    std::string results[3];
    for (int form = 0; form < 3; form++) {
        ScriptedGame game;
        game.Load(Busy);
        std::map<int64_t, std::string> headTexts;
        // A failure ends the loop, so that one divergence is not reported again for the remaining
        // ticks.
        while (referenceWorld->tick < 120 && !testing::Test::HasFailure()) {
            game.Frame();
            // This must come before the scope below, while the text is still that of the reference
            // world. Its first ticks may have no entry yet, since the head world was already past
            // them.
            if (form == 0 && headTexts.contains(referenceWorld->tick)) {
                const std::string own = game.Text(), head = headTexts[referenceWorld->tick];
                EXPECT_EQ(own, head) << "the other worlds follow, at tick " << referenceWorld->tick;
            }
            WorldScope scope(headWorld);
            const std::string text = headTexts[headWorld->tick] = game.Text();
            if (form == 0) continue;
            Script& running = GetScriptContext(0);
            Script read = form == 1 ? ThroughText(running) : ThroughBits(running);
            EXPECT_EQ(GetScriptText(read), text);
            // The running script is overwritten in place, so the next frame continues from the
            // copy and a loss in storage adds up over the run.
            running = std::move(read);
        }
        WorldScope scope(headWorld);
        results[form] = game.Value("log") + game.Value("total");
    }
    // Equal results would prove little if nothing had happened. "found1" needs the selection at
    // tick 50 to find the one tank, before it is killed at tick 60, and "then12" needs a thrown
    // tick number to survive a further wait of 15 ticks.
    EXPECT_THAT(results[0], testing::AllOf(testing::HasSubstr("Tank1"), testing::HasSubstr("found1"),
                                           testing::HasSubstr("then12"), testing::HasSubstr("France")));
    EXPECT_EQ(results[1], results[0]);
    EXPECT_EQ(results[2], results[0]);
}

TEST(ScriptForms, AHeadWorldThatIsCopiedAnewGoesOnWhereTheScriptWas) {
    std::string results[2];
    for (bool rebuilt : {false, true}) {
        ScriptedGame game;
        game.Load(Busy);
        // The copy is made nine times, at ticks 13 to 117. As the script's own periods are 7, 11
        // and 15, it falls at changing points of their waits.
        for (int tick = 13; tick < 130; tick += 13) {
            game.RunTo(tick);
            if (rebuilt) game.CopyHeadWorldAnew();
        }
        game.RunTo(200);
        results[rebuilt] = game.Value("tanks") + game.Value("log").substr(0, 150);
    }
    EXPECT_EQ(results[1], results[0]);
}

TEST(ScriptForms, DamagedBitsAreRefusedOrMakeAScriptThatCanBeSaved) {
    ScriptedGame game;
    game.Load(EveryForm);
    const std::vector<uint8_t> whole = BitsOf(GetScriptContext(0));
    // The fixed seed gives the same damage in each run, so a failing round can be repeated.
    std::mt19937 random(1);
    int refused = 0;
    for (int round = 0; round < 600; round++) {
        std::vector<uint8_t> bytes = whole;
        const bool cut = round % 3 == 0;
        // A cut leaves from 0 to size - 2 bytes, so at least two are missing: of 100 bytes, at
        // most 98 stay. The other rounds flip exactly one bit and keep the length.
        if (cut)
            bytes.resize(random() % (bytes.size() - 1));
        else
            bytes[random() % bytes.size()] ^= uint8_t(1 << random() % 8);
        BitStream stream(bytes.data(), bytes.size());
        Script script;
        const bool read = ReadScriptBits(script, stream);
        // Shortened data must be refused. A flipped bit may still give a readable script, for
        // instance one with another number in it.
        EXPECT_FALSE(read && cut);
        // The text itself is not compared; writing it has to work for whatever the reader
        // accepted.
        if (read) GetScriptText(script);
        refused += !read;
    }
    // The cuts account for 200 of the 600 rounds, so more than 100 of the 400 flipped bits must be
    // refused as well.
    EXPECT_GT(refused, 300);
}

}  // namespace
