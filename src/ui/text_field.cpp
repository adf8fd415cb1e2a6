/*
 * Edits one line of UTF-8 text in a string and copies it to the caller's buffer after each record,
 * so the buffer keeps the changes even when the editing is cancelled. Records pass through
 * HandleTextFieldEvent to the key or mouse handler and then to the owner's callback; whichever
 * ends the editing calls Finish. The caret counts letters while the string works in bytes, and
 * FindLetter translates. Drawing and click lookup leave the same gap at the caret, so that they
 * agree.
 */
#include "ui/text_field.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include <allegro5/allegro.h>

#include "core/text/text.h"
#include "core/ui_clock.h"
#include "graph/batch2d.h"
#include "graph/fonts.h"
#include "graph/text.h"
#include "ui/input.h"
#include "ui/modal_loop.h"
#include "ui/popup_list.h"
#include "ui/sprite_button.h"

namespace {

// Repeats of a held Backspace after which one step erases everything before the caret; the letters
// behind it stay.
constexpr int RepeatsThatDeleteAll = 10;
constexpr int CaretTicks = 30;
constexpr Color CaretColor = Rgb(253, 190, 68);

// Where a letter begins.
size_t FindLetter(std::string_view text, int letter) {
    // Steps over whole UTF-8 sequences, so that a cut can't split a letter. In "aéb" letter 2
    // begins at byte 3; a count past the end gives the size of the text.
    std::string_view rest = text;
    while (letter-- > 0 && !rest.empty()) TakeUtf8(rest);
    return text.size() - rest.size();
}

void Finish(TextField& field, int result) {
    field.result = result;
    field.finished = true;
}

void EraseLetters(TextField& field, int from, int to) {
    size_t start = FindLetter(field.text, from);
    field.text.erase(start, FindLetter(field.text, to) - start);
    field.caret = from;
}

void InsertCharacter(TextField& field, char32_t character) {
    if (character < 32 || character == 127 || character == '"') return;
    std::string letter;
    AppendUtf8(letter, character);
    // Counts bytes and leaves one for the terminating zero: with a capacity of 8 and 6 bytes of
    // text, a two-byte letter is refused while a one-byte letter fits.
    if (letter.size() + field.text.size() >= size_t(field.capacity)) return;
    field.text.insert(FindLetter(field.text, field.caret), letter);
    field.caret++;
}

bool HandleKey(TextField& field, const InputRecord& record) {
    int length = CountLetters(field.text);
    bool toTheEnd = record.modifiers & (LeftCtrlHeld | RightCtrlHeld);
    switch (record.key) {
        case ALLEGRO_KEY_ESCAPE:
            Finish(field, field.result);
            return true;
        case ALLEGRO_KEY_ENTER:
        case ALLEGRO_KEY_PAD_ENTER:
            Finish(field, 1);
            return true;
        case ALLEGRO_KEY_BACKSPACE:
            if (Input.keyRepeats[ALLEGRO_KEY_BACKSPACE] >= RepeatsThatDeleteAll) {
                EraseLetters(field, 0, field.caret);
            } else if (field.caret > 0) {
                EraseLetters(field, field.caret - 1, field.caret);
            }
            return true;
        case ALLEGRO_KEY_DELETE:
        case ALLEGRO_KEY_PAD_DELETE:
            if (field.caret < length) EraseLetters(field, field.caret, field.caret + 1);
            return true;
        case ALLEGRO_KEY_HOME:
            field.caret = 0;
            return true;
        case ALLEGRO_KEY_END:
            field.caret = length;
            return true;
        case ALLEGRO_KEY_LEFT:
            field.caret = toTheEnd ? 0 : std::max(field.caret - 1, 0);
            return true;
        case ALLEGRO_KEY_RIGHT:
            field.caret = toTheEnd ? length : std::min(field.caret + 1, length);
            return true;
        default:
            return false;
    }
}

// A press or release over a button; it shows the press.
bool HitsButton(SpriteButton* button, bool release) { return button && UpdateSpriteButton(*button, !release, release); }

bool HandleMouse(TextField& field, const InputRecord& record) {
    // The dialog comes first: an answer of 0 or more becomes the result, and the field's own
    // buttons aren't tested then.
    if (field.dialogButtons && FileListDialog.laidOut) {
        int answer = HandlePopupDialogClick(FileListDialog, record.Is(LeftDown), record.Is(LeftUp));
        if (answer >= 0) {
            Finish(field, answer);
            return true;
        }
    }
    if (record.Is(RightUp)) {
        Finish(field, field.result);
        return true;
    }
    if (!record.Is(LeftDown | LeftUp)) return false;
    bool release = record.Is(LeftUp);
    // HitsButton stands before `release`, so that a press reaches the button too and shows; only
    // the release ends the editing.
    if (HitsButton(field.cancelButton, release) && release) Finish(field, field.result);
    if (HitsButton(field.okButton, release) && release) Finish(field, 1);
    int caret = release && field.clickIndex ? field.clickIndex(field.text.c_str(), field.caret) : -1;
    if (caret >= 0) field.caret = std::min(caret, CountLetters(field.text));
    return caret >= 0 || field.finished;
}

// Runs after the field's own handling, so with eventsAfterEnd the owner can still replace the
// result of a finished field. Its answers are one higher than the results: 1 becomes 0, cancelled,
// and 2 becomes 1, accepted. Without EventsOverButtons it isn't asked while the mouse is over
// either button, not even about keys.
bool AskOwner(TextField& field, const InputRecord& record) {
    if (!field.handleEvent || (field.finished && !field.eventsAfterEnd)) return false;
    auto isOver = [](const SpriteButton* button) { return button && IsMouseOverSpriteButton(*button); };
    if (!field.EventsOverButtons && (isOver(field.okButton) || isOver(field.cancelButton))) return false;
    int answer = field.handleEvent(record);
    if (answer == 1 || answer == 2) Finish(field, answer - 1);
    return answer == 1 || answer == 2;
}

bool HandleRecord(TextField& field, const InputRecord& record) {
    bool used = false;
    if (record.kind == MouseInput) {
        used = HandleMouse(field, record);
    } else if (record.Is(KeyCharacter)) {
        InsertCharacter(field, char32_t(record.character));
        // Counts as used even if InsertCharacter refused it, for instance because the buffer is
        // full.
        used = record.character >= 32;
    } else if (record.Is(KeyDown)) {
        used = HandleKey(field, record);
    }
    // AskOwner stands first, because `||` would otherwise skip it for a record that the field has
    // used.
    return AskOwner(field, record) || used;
}

// A quarter of the letter W: the room that the caret takes in the text.
float CaretGap(int size) { return float(GetFontEmWidth(size) / 4); }

// The queueing function decides whether the text is outlined.
void DrawAroundCaret(const char* before, const char* after, float x, float y, int size,
                     void (*queue)(float x, float y, std::string_view text, int size)) {
    // The gap stays while the caret is hidden, so that the text behind it doesn't jump with the
    // blinking. With a gap of 6 the bar covers 2 to 4 behind the first part.
    float gap = CaretGap(size), beforeWidth = float(GetTextWidth(before, size));
    queue(x, y, before, size);
    if (UITick / CaretTicks % 2) {
        float left = x + beforeWidth + gap / 3;
        BatchFilledRect(left, y, left + gap / 3, y + float(GetFontLineHeight(size)), CaretColor);
    }
    queue(x + beforeWidth + gap, y, after, size);
    FlushAllTextLayers();
}

}  // namespace

int CountLetters(std::string_view text) {
    int letters = 0;
    for (; !text.empty(); letters++) TakeUtf8(text);
    return letters;
}

void InitTextField(TextField& field, char* target, int capacity, TextFieldDraw draw, TextFieldClick clickIndex) {
    field = TextField();
    field.target = target;
    field.capacity = capacity;
    field.draw = std::move(draw);
    field.clickIndex = std::move(clickIndex);
    // Reads no further than the capacity, even without a terminating zero; a negative capacity
    // counts as 0.
    field.text.assign(target, strnlen(target, size_t(std::max(capacity, 0))));
    field.caret = CountLetters(field.text);
    field.lastTick = UITick;
}

// A null record is allowed and lets held keys repeat while nothing else happens. Repeats are
// fetched at most once per tick, however many records arrive in it.
bool HandleTextFieldEvent(TextField& field, const InputRecord* record) {
    InputRecord* repeated = nullptr;
    if (field.lastTick != UITick) {
        field.lastTick = UITick;
        ProcessKeyRepeat(repeated);
    }
    bool used = record && HandleRecord(field, *record);
    // The real record goes first; if it ended the editing, the repeat is dropped.
    if (repeated && !field.finished) used |= HandleRecord(field, *repeated);
    if (record || repeated) CopyStringBounded(field.target, field.text, size_t(field.capacity));
    return used;
}

void RedrawTextField(TextField& field) {
    size_t caret = FindLetter(field.text, field.caret);
    field.beforeCaret.assign(field.text, 0, caret);
    if (field.draw) field.draw(field.text.c_str(), field.beforeCaret.c_str(), field.text.c_str() + caret);
    FlushAllTextLayers();
}

int RunTextFieldModal(TextField& field, const std::function<void()>& drawFrame) {
    field.lastTick = UITick;
    RunModalLoop(
        [&](const InputRecord* record) {
            HandleTextFieldEvent(field, record);
            return !field.finished;
        },
        [&] {
            if (drawFrame) drawFrame();
            RedrawTextField(field);
        });
    // An empty text turns any result into 0, a dialog button's id included, unless acceptEmpty is
    // set.
    if (field.text.empty() && !field.acceptEmpty) field.result = 0;
    return field.result;
}

int EditTextModal(char* target, int capacity, TextFieldDraw draw, TextFieldClick clickIndex,
                  const std::function<void()>& drawFrame, const TextEditOptions& options) {
    TextField field;
    // Has to come before the options are set, because it resets the whole field.
    InitTextField(field, target, capacity, std::move(draw), std::move(clickIndex));
    field.okButton = options.okButton;
    field.cancelButton = options.cancelButton;
    field.dialogButtons = options.dialogButtons;
    field.handleEvent = options.handleEvent;
    field.EventsOverButtons = options.EventsOverButtons;
    field.eventsAfterEnd = options.eventsAfterEnd;
    field.acceptEmpty = options.acceptEmpty;
    return RunTextFieldModal(field, drawFrame);
}

bool RunTextInputDialog(char* target, int capacity, TextFieldDraw draw, TextFieldClick clickIndex,
                        const std::function<void()>& drawFrame, TextFieldEvent handleEvent) {
    TextEditOptions options;
    options.handleEvent = std::move(handleEvent);
    return EditTextModal(target, capacity, std::move(draw), std::move(clickIndex), drawFrame, options) == 1;
}

void DrawTextFieldContent(const char*, const char* before, const char* after, float x, float y, int size) {
    DrawAroundCaret(before, after, x, y, size, QueueOutlinedText);
}

void DrawTextFieldContentCentred(const char*, const char* before, const char* after, float x, float y, float width,
                                 int size) {
    float textWidth = float(GetTextWidth(before, size) + GetTextWidth(after, size)) + CaretGap(size);
    DrawAroundCaret(before, after, x + (width - textWidth) / 2, y, size, QueueText);
}

// Finds the first letter whose middle isn't left of the mouse and puts the caret before it, or
// behind the last letter if there is none. Letters from the caret on lie further right by the gap,
// as drawn. With letters 10 wide, a gap of 6 and the caret at 1, the middles are at 5, 21 and 31,
// so a click at 24 gives 2.
int GetTextFieldClickIndex(const char* text, int caret, int size, float x, float y) {
    float gap = CaretGap(size), width = float(GetTextWidth(text, size)) + gap;
    float mouseX = float(Input.mouse.x) - x, mouseY = float(Input.mouse.y) - y;
    if (mouseX < 0 || mouseX > width || mouseY < 0 || mouseY > float(GetFontLineHeight(size))) return -1;
    int letters = CountLetters(text);
    float left = 0;
    for (int letter = 0; letter < letters; letter++) {
        float right = float(GetTextPrefixWidth(text, letter + 1, size)) + (letter >= caret ? gap : 0);
        if (letter == caret) left += gap;
        if ((left + right) / 2 >= mouseX) return letter;
        left = right;
    }
    return letters;
}

// Has to work out the left edge as DrawTextFieldContentCentred does, gap included, or clicks would
// miss the drawn letters.
int GetTextFieldClickIndexCentred(const char* text, int caret, int size, float x, float y, float width) {
    float textWidth = float(GetTextWidth(text, size)) + CaretGap(size);
    return GetTextFieldClickIndex(text, caret, size, x + (width - textWidth) / 2, y);
}
