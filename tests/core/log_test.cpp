/*
 * Checks what the log writes, how it limits its own size, and how fatal errors end. Log output
 * goes to the user folder of a TestFolders, so each test that logs builds one first and then reads
 * the text back. A fatal error is thrown as DataError under a GuardedLoad and otherwise ends the
 * process.
 */
#include "core/log.h"

#include <thread>

#include "core/failure.h"
#include "core/text/text_format.h"
#include "core_folders.h"

constexpr char Stamp[] = "[0-9]{4}/[0-9]{2}/[0-9]{2}  [0-9]{2}:[0-9]{2}:[0-9]{2} ";

TEST(Log, LinesHaveTheirForms) {
    const TestFolders folders;
    LogInfo("Starting, %s", "ver. 1");
    // One message comes with a line break and the other without, yet each must end in exactly one.
    LogWarning("%d files\n", 3);
    EXPECT_THROW(
        {
            const GuardedLoad guard;
            FatalError("No %s\n", "unit");
        },
        DataError);
    EXPECT_THAT(folders.Log(),
                testing::MatchesRegex(FormatText(
                    "%sINFO:: Starting, ver\\. 1\n%sWARNING:: 3 files\nLatestAllocID :: [0-9]+\n%s:: No unit\n", Stamp,
                    Stamp, Stamp)));
}

TEST(Log, LinesOfManyThreadsStayWhole) {
    const TestFolders folders;
    std::vector<std::thread> threads;
    for (int i = 0; i < 8; ++i)
        threads.emplace_back([] {
            for (int j = 0; j < 50; ++j) LogInfo("%s", std::string(200, 'x').c_str());
        });
    for (std::thread& thread : threads) thread.join();
    std::istringstream log(folders.Log());
    int lines = 0;
    // The stamp takes 21 characters and "INFO:: " takes 7, which makes 28 before the text. A line
    // mixed with another thread's would have a different length.
    for (std::string line; std::getline(log, line); ++lines) ASSERT_EQ(line.size(), 200u + 28);
    EXPECT_EQ(lines, 400);
}

TEST(Log, NobodyFillsTheDisk) {
    const TestFolders folders;
    // Written in full this would be over 400,000 bytes. The first of the repeated lines must be
    // kept, and a different message must still get through afterwards.
    for (int i = 0; i < 10000; ++i) LogWarning("refused %d\n", i);
    LogWarning("Another\n");
    const std::string log = folders.Log();
    EXPECT_LT(log.size(), 100'000u);
    EXPECT_THAT(log, testing::HasSubstr("refused 0\n"));
    EXPECT_THAT(log, testing::EndsWith("Another\n"));

    // The log is already 9 MiB here. One more line goes to the old file, and the next starts a new
    // one.
    folders.Put(folders.User() + "Fatal.txt", std::string(9 << 20, 'x'));
    for (const char* line : {"Last of the old\n", "First of the new\n"}) LogInfo("%s", line);
    EXPECT_THAT(folders.Log(), testing::MatchesRegex(FormatText("%sINFO:: First of the new\n", Stamp)));
    EXPECT_THAT(folders.Text(folders.User() + "Fatal_old.txt"), testing::EndsWith("Last of the old\n"));
}

TEST(Failure, GuardsAreOfTheirThread) {
    const GuardedLoad guard;
    bool other = true;
    // The join comes before the check, so the other thread has written its answer by then.
    std::thread([&other] { other = IsLoadGuarded(); }).join();
    EXPECT_FALSE(other);
    {
        // A guard can also lift the one around it, and its end brings the outer state back.
        const GuardedLoad lifted(false);
        EXPECT_FALSE(IsLoadGuarded());
    }
    EXPECT_TRUE(IsLoadGuarded());
}

TEST(FailureDeathTest, EndsTheProgramWithCode3) {
    // This style runs the test program anew for the child instead of just forking, which matters
    // when threads are used.
    testing::FLAGS_gtest_death_test_style = "threadsafe";
    const TestFolders folders;
    SetCrashReplayWriter([](const char* path) { return std::string(path).starts_with("Crash_Replay_"); });
    // On a thread of its own that the main thread waits for: the two must not wait for each other.
    EXPECT_EXIT(std::thread([] { FatalError("Broken\n"); }).join(), testing::ExitedWithCode(3), "");
    SetCrashReplayWriter(nullptr);
}

TEST(Failure, InfoDumpHoldsAStackTrace) {
    const TestFolders folders;
    // The slash and dots must survive in the dump's first line without hindering the creation of
    // its file.
    WriteInfoDump("Wrong Player ID/../x");
    const std::string log = folders.Log(), mark = "Info dump created: ";
    const size_t start = log.find(mark) + mark.size();
    // The log names the dump's path up to the end of the line.
    const std::string dump = folders.Text(log.substr(start, log.find('\n', start) - start));
    EXPECT_THAT(dump, testing::StartsWith("Wrong Player ID/../x\n"));
    EXPECT_THAT(dump, testing::HasSubstr("WriteInfoDump(char const*)"));
}
