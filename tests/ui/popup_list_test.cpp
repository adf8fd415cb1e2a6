/*
 * Checks how numbered files on disk turn into named entries and drop out again once marked
 * deleted, and how a popup list answers mouse and keys that come through the window system. The
 * first part only writes files and lists them. The second uses a fixture that runs the list's own
 * loop while steps such as a click or a key are played into it. Row 0 is a placeholder and row i
 * after it is named "Autumn war i", so the row clicked and the name returned can be compared
 * directly.
 */
#include "ui/popup_list.h"

#include <functional>

#include "core/files/file.h"
#include "core/text/language.h"
#include "core/text/text.h"
#include "graph/fonts.h"
#include "test_window.h"
#include "ui/numbered_files.h"

namespace {

std::vector<std::string> Names(const std::vector<SavedFileEntry>& entries) {
    std::vector<std::string> names;
    for (const SavedFileEntry& entry : entries) names.push_back(entry.displayName);
    return names;
}

TEST(NumberedFilesTest, DeletedFilesKeepTheirNumbers) {
    TestDisplay display(320, 200);
    using List = std::vector<std::string>;
    // On disk the inner quotes carry backslashes; the listed name comes back without them. The
    // line "more" after it isn't part of the name.
    display.Put("Plans/save1.wp", "SaveName \"First \\\"strike\\\"\"\nmore");
    display.Put("Plans/save2.wp", "deleted  \"Gone\"\n");
    display.Put("Plans/save3.wp", "SaveName \"Київ\"\n");
    // Number 4 is missing, so this file stays out of the list until something fills the gap.
    display.Put("Plans/save5.wp", "SaveName \"Behind a gap\"\n");
    std::vector<SavedFileEntry> plans = ListNumberedFiles("Plans/save", ".wp", true);
    EXPECT_EQ(Names(plans), (List{"First \"strike\"", "Київ"}));
    // Number 2 is deleted but still taken, so the first free number is 4, the gap, and not 2.
    EXPECT_EQ(FindFreeNumberedFile("Plans/save", ".wp"), 4);
    MarkSavedEntryDeleted(plans[0]);
    EXPECT_EQ(Names(ListNumberedFiles("Plans/save", ".wp", true)), List{"Київ"});

    // The name ends at the first zero byte, so the other 99 don't count.
    display.Put("Set/1.bin", std::string("Quick war").append(100, '\0'));
    display.Put("Set/2.bin", std::string(100, 'x'));  // a name that fills its place
    std::vector<SavedFileEntry> sets = ListNumberedFiles("Set/", ".bin", false);
    ASSERT_EQ(Names(sets), (List{"Quick war", std::string(64, 'x')}));
    MarkSavedEntryDeleted(sets[1]);
    std::vector<uint8_t> bytes;
    ASSERT_TRUE(ReadWholeFile("Set/2.bin", bytes));
    // Only the 64 bytes of the name are zeroed. The 36 bytes behind them stay, so the file keeps
    // its length.
    EXPECT_EQ(std::string(bytes.begin(), bytes.end()), std::string(64, '\0') + std::string(36, 'x'));

    display.Put("letter.txt", "SaveName \"Dear Anna\"");
    // The link fills gap 4, which brings save5 back within reach. Its target is relative to the
    // Plans folder, hence the two dots.
    symlink("../letter.txt", (UserFolder() + "Plans/save4.wp").c_str());
    plans = ListNumberedFiles("Plans/save", ".wp", true);
    ASSERT_EQ(Names(plans), (List{"Київ", "Dear Anna", "Behind a gap"}));
    MarkSavedEntryDeleted(plans[1]);
    // "Behind a gap" is still listed, which shows that number 4 remains taken after its entry is
    // deleted.
    EXPECT_EQ(Names(ListNumberedFiles("Plans/save", ".wp", true)), (List{"Київ", "Behind a gap"}));
    ASSERT_TRUE(ReadWholeFile("letter.txt", bytes));
    EXPECT_EQ(std::string(bytes.begin(), bytes.end()), "SaveName \"Dear Anna\"") << "only the link went";
}

class PopupListTest : public testing::Test {
  protected:
    PopupListTest() {
        LoadLanguageTables();
        InitPopupList(list);
        SetPopupListRect(list, 400, 200, 480, 240);
        AddPopupListItem(list, "New game").placeholder = true;
        for (int i = 1; i <= 20; i++) AddPopupListItem(list, "Autumn war " + std::to_string(i), "12:40");
        list.deletable = true;
    }
    ~PopupListTest() override { FreeLanguageTables(); }

    // Returns null when the list closes without a choice. The steps run inside the list's own
    // frames, so they must end with something that closes it, or the call won't return.
    PopupListItem* Choose(const std::vector<std::function<void()>>& steps) {
        PopupListItem* chosen = nullptr;
        window.Operate([&] { chosen = UpdatePopupList(list); }, steps);
        return chosen;
    }
    // Rows as they stand before any scrolling.
    std::function<void()> ClickRow(int row, float part = 0.5f) {
        // A row is two text lines high, so the middle of row 2 lies 2.5 rows below listY. The
        // place of the list is read only when the step runs.
        float height = 2 * float(GetFontLineHeight(list.size));
        return [=, this] {
            window.Click(int(list.listX + list.listWidth * part), int(list.listY + (float(row) + 0.5f) * height));
        };
    }
    static std::function<void()> Do(const std::string& command) {
        return [=] { TestWindow::Do(command); };
    }

    static std::function<void()> Photo(const char* name) {
        return [=] { TestWindow::Photograph(name); };
    }

    TestWindow window;
    PopupList list;
};

TEST_F(PopupListTest, ScrollsAndChooses) {
    PopupListItem* chosen = Choose({ClickRow(2)});
    ASSERT_TRUE(chosen);
    EXPECT_EQ(chosen->display, "Autumn war 2");
    // The wheel brings other rows under the mouse.
    chosen = Choose({Do("click 5 click 5 click 5 click 5 click 5 click 5"), ClickRow(2)});
    ASSERT_TRUE(chosen);
    EXPECT_GT(list.scrollOffset, 0);
    EXPECT_NE(chosen->display, "Autumn war 2");
    // Escape closes the list and gives null rather than the row chosen last.
    EXPECT_FALSE(Choose({Do("key Escape")}));
}

TEST_F(PopupListTest, AsksBeforeItDeletes) {
    // A click at 98 percent of the width meets the delete control instead of choosing the row.
    // Escape refuses the first question, Return confirms the second, and the last Escape closes
    // the list itself.
    EXPECT_FALSE(Choose({ClickRow(1, 0.98f), Photo("list_delete"), Do("key Escape"), Photo("list"), ClickRow(2, 0.98f),
                         Do("key Return"), Do("key Escape")}));
    EXPECT_FALSE(list.items[1]->hidden);
    // A deleted row is only hidden and keeps its place in items, so the indexes of the other rows
    // still hold.
    EXPECT_TRUE(list.items[2]->hidden);
}

TEST_F(PopupListTest, ANameIsAskedForWhenAGameIsSaved) {
    list.editable = true;
    // With editable set, a click opens the name of the row for editing. The first Escape leaves
    // only that and keeps the list open. BackSpace then takes the 2 from "Autumn war 2" before the
    // new word is typed.
    PopupListItem* chosen = Choose({ClickRow(1), Do("key Escape"), ClickRow(2), Do("key BackSpace"), Do("type 'Київ'"),
                                    Photo("list_rename"), Do("key Return")});
    ASSERT_TRUE(chosen);
    EXPECT_EQ(chosen->display, "Autumn war Київ");
    EXPECT_EQ(list.items[1]->display, "Autumn war 1");
    list.items[0]->placeholder = true;
    // Nothing of "New game" is left in the result: text typed into a placeholder replaces its name
    // instead of being added to it.
    chosen = Choose({Do("key Return"), Do("type spring"), Do("key Return")});
    ASSERT_TRUE(chosen);
    EXPECT_EQ(chosen->display, "spring");
}

}  // namespace
