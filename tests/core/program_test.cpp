#include "platform/program.h"

#include <cstdlib>
#include <sys/wait.h>

#include "core_folders.h"

// The game itself, with a user folder of its own.
class ProgramTest : public testing::Test {
  protected:
    ~ProgramTest() override { std::filesystem::remove_all(m_home); }

    // Gives the exit code, or minus the signal that ended it.
    int Run(const std::string& arguments = "") {
        const std::string command = "XDG_DATA_HOME=" + m_home + " '" + ProgramFolder() + "globalwar' " + arguments +
                                    " >" + m_home + "/output 2>&1";
        const int status = std::system(command.c_str());
        return WIFEXITED(status) ? WEXITSTATUS(status) : -WTERMSIG(status);
    }
    std::string User() const { return m_home + "/VARN-Dovremarch/"; }
    std::string Log() const { return TestFolders::Text(User() + "Fatal.txt"); }

  private:
    static std::string MakeHome() {
        std::string pattern = testing::TempDir() + "homeXXXXXX";
        return mkdtemp(pattern.data());
    }
    const std::string m_home = MakeHome();
};

TEST_F(ProgramTest, EndsNormallyWithItsLogLines) {
    ASSERT_EQ(Run(), 0) << Log();
    EXPECT_THAT(Log(), testing::ContainsRegex("\n[^\n]* INFO:: Starting, ver\\. 1\\.1\\.3, Steam none\n"));
    EXPECT_THAT(Log(),
                testing::ContainsRegex("INFO:: Closing tasks\\.\\.\\.  \n(.*\n)*[^\n]* INFO:: Normal exit\n\n$"));
    EXPECT_THAT(TestFolders::Text(User() + "VARN.CFG"), testing::HasSubstr("\nLocale \"English\"\n"));
}
