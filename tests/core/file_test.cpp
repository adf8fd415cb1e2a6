/*
 * Checks how files are found across layers, written, and refused when something is wrong. Each
 * test builds a TestFolders first, puts files straight into its data and user folders, and then
 * goes through FileStruct or the listing functions as the program would. Packs, mods and the
 * prefix list are shared state: they are opened or scanned again after their files change, and a
 * test that loads them lets them go at its end.
 */
#include "core/files/file.h"

#include <signal.h>
#include <sys/resource.h>

#include "core/failure.h"
#include "core/files/factions.h"
#include "core/files/mods.h"
#include "core/files/pack.h"
#include "core/files/settings.h"
#include "core/text/parser.h"
#include "core_folders.h"

// Gives the whole content, or "none" if the file can't be opened, so no test file may contain just
// that word.
static std::string Read(const char* name, const LayerChoice& choice = {}) {
    FileStruct file;
    if (!file.OpenLayer(name, choice)) return "none";
    std::string text(file.Size(), '\0');
    file.Read(text.data(), text.size());
    return text;
}

// Each step adds a stronger layer that holds the same file, so the text read back names the layer
// that won. The spelling of folders and names varies on purpose, since lookup must ignore case.
TEST(Files, AreFoundInTheOrderOfTheLayers) {
    const TestFolders folders;
    // From the weakest layer to the strongest.
    folders.Put(folders.Data() + "Units/a.txt", "data");
    EXPECT_EQ(Read("units\\A.TXT"), "data");

    folders.PutPack(folders.Data() + "Pack150", {{"units/a.TXT", "base pack"}});
    // A pack on disk has no effect until this call reads its index.
    OpenDataPacks();
    EXPECT_EQ(Read("Units/a.txt"), "base pack");

    folders.PutPack(folders.Data() + "Maps/Earth/map", {{"Units/A.txt", "map pack"}});
    OpenMapPack("maps/earth");
    EXPECT_EQ(Read("Units/a.txt"), "map pack");

    folders.Put(folders.Data() + "MODS/weak/info.txt", "MOD \"Weak\"");
    folders.Put(folders.Data() + "MODS/weak/UNITS/a.txt", "weak mod");
    folders.Put(folders.User() + "mods/strong/INFO.TXT", "MOD \"Strong\"");
    folders.Put(folders.User() + "mods/strong/units/A.txt", "strong mod");
    // The lower order number is the stronger one: Strong with 1 wins over Weak with 5.
    folders.Put(folders.User() + "mod_config.txt", "MOD \"Weak\" Order 5\nMOD \"Strong\"  Order 1\n");
    RescanMods();
    EXPECT_EQ(Read("Units/a.txt"), "strong mod");
    // Original passes over both mods. Previous starts below the named mod, so below Strong comes
    // Weak, and below Weak the map pack.
    EXPECT_EQ(Read("Units/a.txt", {LayerChoice::Original, ""}), "map pack");
    EXPECT_EQ(Read("Units/a.txt", {LayerChoice::Previous, "Strong"}), "weak mod");
    EXPECT_EQ(Read("Units/a.txt", {LayerChoice::Previous, "Weak"}), "map pack");
    EXPECT_EQ(Read("Units/a.txt", {LayerChoice::Mod, "Weak"}), "weak mod");

    // Within one mod the pack beats the loose file, but the pack of the weaker mod still doesn't
    // beat the stronger mod.
    folders.PutPack(folders.User() + "mods/strong/mod", {{"Units/A.txt", "mod pack"}});
    folders.PutPack(folders.Data() + "MODS/weak/mod", {{"Units/A.txt", "weak mod's pack"}});
    RescanMods();
    EXPECT_EQ(Read("Units/a.txt"), "mod pack");

    folders.Put(folders.User() + "Units/a.txt", "user");
    EXPECT_EQ(Read("Units/a.txt"), "user");

    ClearModelPrefixList();
    Parser prefixes = Parser::FromText("PREFIX \"RED\" [END]", "model_info.txt");
    ReadModelPrefixList(prefixes);
    folders.Put(folders.Data() + "red/units/a.txt", "faction");
    {
        // While the scope lives, the folder of the prefix comes before even the user folder;
        // afterwards the user's file is found again.
        const FactionScope scope(1);
        EXPECT_EQ(Read("Units/a.txt"), "faction");
    }
    EXPECT_EQ(Read("Units/a.txt"), "user");

    folders.Put(folders.Data() + "Units/b.txt", "");
    // A name found in several layers is listed once. Its case may come from any of them, hence the
    // comparison without case.
    EXPECT_THAT(ListDataFolderFiles("UNITS"), testing::ElementsAre(testing::StrCaseEq("a.txt"), "b.txt"));
    EXPECT_THAT(ListDataFolderFiles("", true), testing::Contains("Maps"));

    // Left loaded, these would still refer to this test's folders when the next test looks for
    // files.
    CloseDataPacks();
    FreeMods();
    ClearModelPrefixList();
}

TEST(Files, NamesNeverLeaveTheFolders) {
    const TestFolders folders;
    // The file outside really exists, so a refusal below is due to the name and not to a missing
    // file.
    folders.Put(folders.User() + "../secret.txt", "secret");
    for (const char* name :
         {"../secret.txt", "Units/../../secret.txt", "..\\secret.txt", "/etc/passwd", "C:\\secret.txt", ""}) {
        EXPECT_FALSE(FileExists(name)) << name;
        FileStruct file;
        EXPECT_FALSE(file.Open(name, "w")) << name;
    }
    // Opening for writing must not have emptied it either.
    EXPECT_EQ(folders.Text(folders.User() + "../secret.txt"), "secret");
    folders.Put(folders.User() + "own.txt", "own");
    EXPECT_EQ(Read(UserPath("own.txt").c_str()), "own");
}

TEST(Files, WriteToTheUserFolderAndReplaceWhole) {
    const TestFolders folders;
    folders.Put(folders.User() + "SAVES/Save1/world.txt", "old");
    {
        FileStruct file;
        // The name differs in case from what is on disk, and must replace that file instead of
        // creating a second folder beside it.
        ASSERT_TRUE(file.Open("saves/save1/WORLD.txt", "wt"));
        file.Printf("%s %f\n", "new", 0.5);
        // Until Close, readers still get the old content, so a write that is cut short can't spoil
        // the file.
        EXPECT_EQ(Read("saves/save1/world.txt"), "old");
        file.Close();
    }
    EXPECT_EQ(folders.Text(folders.User() + "SAVES/Save1/world.txt"), "new 0.500000\n");
    // Nothing used while writing may stay behind in the folder.
    EXPECT_THAT(ListDataFolderFiles("Saves/Save1"), testing::ElementsAre("world.txt"));

    // The exception destroys the file object without a Close, and what was written so far must
    // then be dropped.
    try {
        FileStruct file;
        file.Open("SAVES/Save1/world.txt", "w");
        file.Printf("half");
        throw 1;
    } catch (int) {
    }
    EXPECT_EQ(Read("SAVES/Save1/world.txt"), "new 0.500000\n");

    FileStruct file;
    file.Open("log.txt", "at");
    file.Printf("a");
    // Opening again without a Close must first finish the earlier file, or the "a" would be lost.
    file.Open("log.txt", "at");
    file.Printf("b");
    file.Close();
    EXPECT_EQ(Read("log.txt"), "ab");
}

// As the system's own formatting would, whichever way they take.
TEST(Files, WriteNumbersAndTextsAsPrintf) {
    const TestFolders folders;
    FileStruct file;
    file.Open("numbers.txt", "w");
    std::string expected;
    char line[2048];
    // Sends the same arguments to Printf and snprintf. The buffer must hold the longest line, or
    // snprintf would cut the expected text short.
    auto write = [&](const char* format, auto... values) {
        file.Printf(format, values...);
        std::snprintf(line, sizeof line, format, values...);
        expected += line;
    };
    // Picks values where a formatter of its own could differ: negative zero, ties near the sixth
    // decimal, numbers beyond 64-bit integers, and infinities.
    for (double value : {0.0, -0.0, 0.5e-6, 1.5e-6, -2.5e-6, 0.1 + 0.2, 1e15 + 0.3, -1e300, 1 / 0.0, -1 / 0.0})
        write("%f %.3f|", value, value);
    for (double value = 1e-9; value < 1e9; value *= 1.37) write("%f %f;", value, -value);
    write("%d %lld %s %% %5d %x\n", INT_MIN, LLONG_MAX, "text", 3, 255);
    write("%s %d %f", std::string(1000, 'x').c_str(), 7, 0.25);
    file.Close();
    EXPECT_EQ(Read("numbers.txt"), expected);
}

// As on a full disk: from some point on, writing fails.
class SmallDisk {
  public:
    explicit SmallDisk(rlim_t bytes) {
        getrlimit(RLIMIT_FSIZE, &m_before);
        // Going over the limit raises SIGXFSZ, which would end the process by default. Ignored, it
        // lets the write fail with an error instead.
        m_handler = signal(SIGXFSZ, SIG_IGN);
        // Lowers just the soft limit. The hard one stays, as an ordinary process could not raise
        // it again in the destructor.
        const rlimit limit{bytes, m_before.rlim_max};
        setrlimit(RLIMIT_FSIZE, &limit);
    }
    ~SmallDisk() {
        setrlimit(RLIMIT_FSIZE, &m_before);
        signal(SIGXFSZ, m_handler);
    }

  private:
    rlimit m_before;
    sighandler_t m_handler;
};

TEST(Files, KeepTheOldOneWhenTheDiskIsFull) {
    const TestFolders folders;
    folders.Put(folders.User() + "save.txt", "old");
    {
        // Declared before the file, so the limit is still in force when the file is destroyed, and
        // is gone before the checks below.
        const SmallDisk disk(50000);
        // Under a guard a fatal error is thrown as DataError instead of ending the program.
        const GuardedLoad guard;
        FileStruct file;
        file.Open("save.txt", "w", true);
        const std::string text(100000, 'x');
        EXPECT_THROW(file.Write(text.data(), text.size()), DataError);
    }
    EXPECT_EQ(Read("save.txt"), "old");
    EXPECT_THAT(ListDataFolderFiles(""), testing::ElementsAre("Fatal.txt", "save.txt"));
    EXPECT_THAT(folders.Log(), testing::HasSubstr(":: Error writing file save.txt - File too large\n"));
}

TEST(Files, MissingAndShortOnesAreErrorsOfTheLoad) {
    const TestFolders folders;
    folders.Put(folders.Data() + "four.bin", "1234");
    const GuardedLoad guard;
    FileStruct file;
    EXPECT_FALSE(file.Open("none.txt", "rb"));
    // The third argument makes a missing file an error rather than a false result.
    EXPECT_THROW(file.Open("none.txt", "rb", true), DataError);
    ASSERT_TRUE(file.Open("four.bin", "rb"));
    char buffer[8];
    // Read wants exactly the bytes asked for, and 5 of 4 is an error. ReadUpTo takes what is left:
    // 4 - 2 = 2.
    EXPECT_THROW(file.Read(buffer, 5), DataError);
    file.Seek(2);
    EXPECT_EQ(file.ReadUpTo(buffer, 8), 2u);
}

TEST(Packs, DamageIsNoticed) {
    const TestFolders folders;
    const std::string archive = folders.Data() + "Pack150";
    folders.PutPack(archive, {{"a.txt", std::string(1000, 'a')}});
    const std::string index = folders.Text(archive + ".k9i"), data = folders.Text(archive + ".k9p");
    EXPECT_LT(data.size(), 100u);

    // Changes the lowest bit of one byte in a copy, so the intact index and data remain for the
    // next case.
    const auto flipped = [](std::string text, size_t at) {
        text[at] ^= 1;
        return text;
    };
    const struct {
        std::string index, data;
        const char* message;
    } cases[] = {
        {index.substr(0, 20), data, "the index is cut off"}, {flipped(index, 40), data, "the index is damaged"},
        {flipped(index, 3), data, "the index is damaged"},   {index, data.substr(0, 5), "its data file is cut off"},
        {index, flipped(data, 5), "A file in the archive"},
    };
    for (const auto& damaged : cases) {
        // Empties the log, so that a message from an earlier case can't satisfy this one.
        folders.Put(folders.User() + "Fatal.txt", "");
        folders.Put(archive + ".k9i", damaged.index);
        folders.Put(archive + ".k9p", damaged.data);
        OpenDataPacks();
        EXPECT_EQ(Read("a.txt"), "none") << damaged.message;
        EXPECT_THAT(folders.Log(), testing::HasSubstr(damaged.message));
    }
    PackKey = "00000000000000000000000000000000";
    folders.Put(archive + ".k9i", index);
    OpenDataPacks();
    EXPECT_EQ(DataPack(), nullptr);
    // PackKey outlives the test and must be put back before others open packs.
    PackKey.Reset();
    CloseDataPacks();
}
