#include <cstdlib>
#include <sys/syscall.h>
#include <sys/wait.h>

#include "core/files/folders.h"
#include "core/version.h"
#include "core_folders.h"

// The game itself, with a user folder of its own.
class ProgramTest : public testing::Test {
  protected:
    ~ProgramTest() override { std::filesystem::remove_all(m_home); }

    // Starts the game and, once its window stands, does something again and again until the game ends; $window and
    // $game name the two. Gives the game's exit code.
    int Play(const std::string& title, const std::string& action) {
        return Run("timeout 150 '" + Program() + "' >output 2>&1 & game=$!\n" +
                   "window=$(timeout 100 xdotool search --sync --onlyvisible --name '" + title + "' | head -1)\n" +
                   "while kill -0 $game 2>/dev/null; do " + action + "; sleep 0.3; done >/dev/null 2>&1\nwait $game");
    }
    int Run(const std::string& commands) {
        TestFolders::Put(m_home + "/run.sh", "cd '" + m_home + "'; export XDG_DATA_HOME=$PWD\n" + commands + "\n");
        const int status = std::system(("bash " + m_home + "/run.sh").c_str());
        return WIFEXITED(status) ? WEXITSTATUS(status) : -WTERMSIG(status);
    }
    static std::string Program() { return ProgramFolder() + "globalwar"; }
    std::string User() const { return m_home + "/VARN-Dovremarch/"; }
    std::string Log() const { return TestFolders::Text(User() + "Fatal.txt"); }

  private:
    static std::string MakeHome() {
        std::string pattern = testing::TempDir() + "homeXXXXXX";
        return mkdtemp(pattern.data());
    }
    const std::string m_home = MakeHome();
};

static const char ClickExit[] = "xdotool mousemove --window $window 330 1042 click 1";

TEST_F(ProgramTest, QuitsNormallyAndKeepsItsSettings) {
    ASSERT_EQ(Play("Global War", ClickExit), 0) << Log();
    EXPECT_THAT(Log(), testing::HasSubstr(std::string(" INFO:: Starting, ") + VersionText + ", Steam none\n"));
    EXPECT_THAT(Log(), testing::HasSubstr(" INFO:: Closing tasks...  \n"));
    EXPECT_THAT(Log(), testing::EndsWith(" INFO:: Normal exit\n\n"));
    EXPECT_THAT(TestFolders::Text(User() + "VARN.CFG"), testing::HasSubstr("\nLocale \"English\"\n"));
}

TEST_F(ProgramTest, ClosingTheWindowEndsWithCode3) {
    // A window manager turns the closing into a question to the program.
    ASSERT_EQ(Play("Global War", "[ -n \"$manager\" ] || { openbox & manager=$!; }; wmctrl -i -c $window"), 3) << Log();
    EXPECT_THAT(Log(), testing::EndsWith(" INFO:: Display close exit\n\n"));
}

TEST_F(ProgramTest, AFatalErrorEndsWithCode3) {
    ASSERT_EQ(Run("DISPLAY= timeout 40 '" + Program() + "' >output 2>&1"), 3) << Log();
    EXPECT_THAT(Log(), testing::ContainsRegex("\nLatestAllocID :: [0-9]+\n[0-9/: ]+ :: Cannot initialize display!"));
}

TEST_F(ProgramTest, ACrashLeavesAReport) {
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
    GTEST_SKIP() << "The sanitiser reports crashes itself";
#endif
    // A signal for the whole process may meet any of its threads. The main one is met while it waits: nobody can tell
    // who called the assembler that unpacks pictures.
    Play("Global War",
         "perl -e 'for my $id (map int, @ARGV) {"
         "  do { $at = \"\"; open F, \"/proc/$id/stat\" and $at = <F> } while $at =~ /\\) [^S]/;"
         "  syscall(" +
             std::to_string(SYS_tgkill) + ", $id, $id, 11) }' $(pgrep -P $game)");
    std::string report;
    for (const auto& file : std::filesystem::directory_iterator(User()))
        if (file.path().filename().string().starts_with("crashinfo_")) report = TestFolders::Text(file.path());
    EXPECT_THAT(report, testing::StartsWith("The program crashed: Segmentation fault\n"));
    EXPECT_THAT(report, testing::HasSubstr("RunProgram"));  // as the linker spells it when memory was locked
}

TEST_F(ProgramTest, AModInTheUserFolderChangesATextOnScreen) {
    TestFolders::Put(User() + "Mods/Peace/info.txt", "MOD \"Peace\"\n");
    TestFolders::Put(User() + "Mods/Peace/lang/english/ui.lng", "4056 \"Global Peace\"\n");
    EXPECT_EQ(Play("Global Peace", ClickExit), 0) << Log();
}

TEST_F(ProgramTest, ATranslationInAUserFolderOfThePlayersChoiceShowsOnScreen) {
    TestFolders::Put(User() + "VARN.CFG", "DataPath \"" + User() + "Own\"\n");
    TestFolders::Put(User() + "Own/VARN.CFG", "Locale \"Deutsch\"\nScreenSize 99999 99999\n");
    TestFolders::Put(User() + "Own/Lang/Deutsch/UI.lng", "4056 \"Weltkrieg\"\n");
    EXPECT_EQ(Play("Weltkrieg", ClickExit), 0) << Log();
    EXPECT_THAT(TestFolders::Text(User() + "Own/Fatal.txt"), testing::EndsWith(" INFO:: Normal exit\n\n"));
}

TEST_F(ProgramTest, RunningOutOfMemoryEndsLikeAFatalError) {
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
    GTEST_SKIP() << "The sanitiser has an allocator of its own";
#endif
    // A file that takes no room on the disk, but more memory than the program may have.
    const std::string file = User() + "Mods/Huge/tech.txt";
    TestFolders::Put(User() + "Mods/Huge/info.txt", "MOD \"Huge\"\n");
    TestFolders::Put(file, "");
    std::filesystem::resize_file(file, uintmax_t(40) << 30);
    ASSERT_EQ(Run("ulimit -v 30000000; timeout 150 '" + Program() + "' >output 2>&1"), 3) << Log();
    EXPECT_THAT(Log(), testing::ContainsRegex("\nLatestAllocID :: [0-9]+\n[0-9/: ]+ :: Out of memory\n"));
}

TEST_F(ProgramTest, AMistakeInTheDataIsShownAndMendedWithoutLeaving) {
    const std::string file = User() + "Mods/Bad/tech.txt";
    TestFolders::Put(User() + "Mods/Bad/info.txt", "MOD \"Bad\"\n");
    TestFolders::Put(file, "[TECHNOLOGY] \"Nothing\"\n");
    // The file goes once the log names the mistake; then Enter reads the data again and the menu can be left.
    EXPECT_EQ(Play("Global War", "if grep -q ' :: ' VARN*/Fatal.txt && rm '" + file +
                                     "'; then xdotool windowfocus $window key Return; "
                                     "elif grep -q 'Installed extra' VARN*/Fatal.txt; then " +
                                     ClickExit + "; fi"),
              0)
        << Log();
    EXPECT_THAT(Log(), testing::EndsWith(" INFO:: Normal exit\n\n"));
}
