/*
 * Saves a hand-built border set and reads it back to compare the two. Then the same file is
 * overwritten with damaged content, and the reader has to throw DataError instead of returning a
 * set. Each read follows a write, as both share one file name.
 */
#include "small_map.h"

// Small borders of each form, and files that claim more than they hold.
TEST(BorderSet, KeepsTrianglesEdgesAndMarks) {
    TestFolders folders;
    BorderSet set;
    BorderLine line;
    line.Edges.resize(3);
    line.Edges[1].own = {1, 0};
    line.Edges[2].own = {0, 1};
    line.Marks = {2 | 5 << 21 | 7u << 24};
    line.EdgeLines[1].push_back(line);
    set.Lines = {line, line};
    FileStruct file;
    auto write = [&](auto&& content) {
        file.Open("borders", "wb", true);
        content();
        file.Close();
    };
    auto read = [&] {
        BorderSet result;
        GuardedLoad guard;
        FileStruct in;
        in.Open("borders", "rb", true);
        result.Read(in);
        return result;
    };
    write([&] { set.Write(file); });
    BorderSet back = read();
    ASSERT_EQ(back.Lines.size(), 2u);
    EXPECT_EQ(back.Lines[0].Marks, line.Marks);
    EXPECT_EQ(back.Lines[1].EdgeLines[1].size(), 1u);
    EXPECT_EQ(back.GetKind(), 3);
    EXPECT_EQ(back.MaxX, 1);
    // The slanting side joins (1, 0) and (0, 1), where x + y = 1: a sum of 0.4 lies inside, 1.6
    // beyond it.
    EXPECT_TRUE(back.ContainsPoint(0.2f, 0.2f, true));
    EXPECT_FALSE(back.ContainsPoint(0.8f, 0.8f, true));

    const std::vector<int32_t> damaged[] = {
        {1000000000},             // lines
        {1, 4, 0, 0},             // points
        {1, 0, 0, 1, 0x01000000}  // an index into nothing
    };
    for (const std::vector<int32_t>& numbers : damaged) {
        write([&] { file.Write(numbers.data(), numbers.size() * 4); });
        EXPECT_THROW(read(), DataError);
    }
    // Only this mark differs from the set that loaded well: it is 3, while the edges are numbered
    // 0 to 2.
    set.Lines[0].Marks = {3};
    write([&] { set.Write(file); });
    EXPECT_THROW(read(), DataError);
}
