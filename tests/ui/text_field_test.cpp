/*
 * Types into text fields through the window system and checks what ends up in the caller's buffer.
 * Two tests run the modal editor through the helper Edit, which plays a list of commands and
 * returns the editor's result. The third feeds a field frame by frame, to watch how its length
 * changes while a key is held down.
 */
#include "ui/text_field.h"

#include "graph/color.h"
#include "graph/fonts.h"
#include "test_window.h"
#include "ui/skin_frame.h"

namespace {

constexpr float X = 200, Y = 100;
constexpr int Size = 6;

// Edits with what the commands of xdotool type, one after the other.
int Edit(TestWindow& window, char* text, int capacity, const std::vector<std::string>& commands,
         const char* picture = nullptr) {
    std::vector<std::function<void()>> steps;
    // Each command is a step of its own, so it is played only after the one before it has been
    // handled and drawn.
    for (const std::string& command : commands) steps.push_back([=] { TestWindow::Do(command); });
    auto draw = [&](const char* whole, const char* before, const char* after) {
        SetDrawColor(PaletteText);
        DrawTextFieldContent(whole, before, after, X, Y, Size);
        if (picture) window.Screen(picture);
    };
    // Uses the same place and size as the drawing; otherwise a click would find the wrong letter.
    auto click = [](const char* whole, int caret) { return GetTextFieldClickIndex(whole, caret, Size, X, Y); };
    auto frame = [] { DrawInsetFrame(X - 10, Y - 6, 400, 40); };
    int result = 0;
    window.Operate([&] { result = EditTextModal(text, capacity, draw, click, frame); }, steps);
    // The result is 1 when Return accepts a text, and 0 when the player gives up or the text is
    // empty.
    return result;
}

TEST(TextFieldTest, TakesWholeAlphabetsAndEditsAnywhere) {
    TestWindow window;
    char text[64] = "Fleet";
    // Two pixels past the first letter, so that the caret lands behind it and not in front.
    std::string clickBehindFirst =
        window.MoveCommand(int(X) + GetTextPrefixWidth("Київ", 1, Size) + 2, int(Y) + 8) + "click 1";
    // The first step empties "Fleet": one letter from the front, one from the end, then the other
    // three. The quotes typed next are not taken. After the click and "1ß" the text starts with
    // "К1ß", and the last Delete removes the К, which leaves "1ßиїв Αθήνα".
    EXPECT_EQ(Edit(window, text, sizeof text,
                   {"key ctrl+Left Delete End BackSpace Home Delete Delete Delete", "type 'Київ \"Αθήνα\"'",
                    clickBehindFirst, "type '1ß'", "key Home Right Left Delete", "key Return"},
                   "text_field"),
              1);
    EXPECT_STREQ(text, "1ßиїв Αθήνα");
}

TEST(TextFieldTest, EndsAsThePlayerWants) {
    TestWindow window;
    struct {
        const char* before;
        std::string command;
        // A minus sign means that the command leaves the editor open and Return must follow; the
        // result expected is the number without its sign.
        int result;
        const char* after;
    } cases[] = {
        {"abc", "type 'дefgh'", -1, "abcдe"},  // full: 7 bytes with the end
        {"abc", "key Escape", 0, "abc"},
        {"abc", "click 3", 0, "abc"},
        {"a", "key BackSpace Return", 0, ""},  // nothing is no name
    };
    for (auto& c : cases) {
        // Three letters, two bytes of д, one of e and the closing zero fill the seven bytes, so f,
        // g and h are refused.
        char text[7];
        snprintf(text, sizeof text, "%s", c.before);
        std::vector<std::string> commands{c.command};
        if (c.result < 0) commands.push_back("key Return");
        // Giving up leaves "abc" in the buffer as it was.
        EXPECT_EQ(Edit(window, text, sizeof text, commands), std::abs(c.result)) << c.command;
        EXPECT_STREQ(text, c.after);
    }
}

TEST(TextFieldTest, AHeldBackspaceDeletesEvenlyAndThenAll) {
    TestWindow window;
    char text[64] = "0123456789012345678901234567890123456789";
    TextField field;
    InitTextField(field, text, sizeof text, {}, {});
    // The caret goes in front of the last two digits, and BackSpace is then held without being
    // released.
    window.Do("key Left Left keydown BackSpace");
    std::vector<size_t> lengths;
    auto screen = [&](InputRecord* record) {
        // Called in each frame, even with a null record, because a held key must go on deleting
        // without new events.
        HandleTextFieldEvent(field, record);
        // Notes a length only when it has changed, so the list shows the steps and not the frames.
        if (lengths.empty() || field.text.size() != lengths.back()) lengths.push_back(field.text.size());
    };
    for (const int64_t end = UITick + 90; UITick < end;) window.Frame(screen);
    // Released before the test ends, so that the key isn't left down for what comes after.
    window.Do("keyup BackSpace");
    window.RunFrames(3, screen);
    // The press, nine repeats, and then the rest at once; what stands behind the caret stays.
    EXPECT_EQ(lengths, (std::vector<size_t>{40, 39, 38, 37, 36, 35, 34, 33, 32, 31, 30, 2}));
    // Reads the caller's buffer and not field.text: the edits must have reached it as well.
    EXPECT_STREQ(text, "89");
}

}  // namespace
