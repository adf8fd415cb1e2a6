#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

struct InputRecord;
struct SpriteButton;

// Edits one line of UTF-8 text.

// Draws the field: the whole text, what stands before the caret and what stands behind it.
using TextFieldDraw = std::function<void(const char* text, const char* before, const char* after)>;
// Where a click puts the caret, in letters; -1 for elsewhere.
using TextFieldClick = std::function<int(const char* text, int caret)>;
// The owner's own handling of a record: 0 not used, 1 cancels, 2 accepts.
using TextFieldEvent = std::function<int(const InputRecord& record)>;

struct TextField {
    char* target = nullptr;  // the caller's buffer; follows every change
    int capacity = 0;        // of the target, in bytes
    TextFieldDraw draw;
    TextFieldClick clickIndex;
    SpriteButton* okButton = nullptr;
    SpriteButton* cancelButton = nullptr;
    bool dialogButtons = false;  // the buttons of FileListDialog end the editing
    TextFieldEvent handleEvent;
    bool EventsOverButtons = false;  // clicks on the buttons reach it too
    bool eventsAfterEnd = false;
    bool acceptEmpty = false;
    int64_t lastTick = 0;
    int result = 0;  // 0 cancelled, 1 accepted, or the id of a dialog button
    bool finished = false;
    int caret = 0;  // in letters
    std::string text;
    std::string beforeCaret;  // for drawing
};

int CountLetters(std::string_view text);

void InitTextField(TextField& field, char* target, int capacity, TextFieldDraw draw, TextFieldClick clickIndex);
// True when the record was used.
bool HandleTextFieldEvent(TextField& field, const InputRecord* record);
void RedrawTextField(TextField& field);
// Runs a loop of its own until the editing ends. The callback draws the screen behind it every frame.
int RunTextFieldModal(TextField& field, const std::function<void()>& drawFrame);

struct TextEditOptions {
    SpriteButton* okButton = nullptr;
    SpriteButton* cancelButton = nullptr;
    bool dialogButtons = false;
    TextFieldEvent handleEvent;
    bool EventsOverButtons = false;
    bool eventsAfterEnd = false;
    bool acceptEmpty = false;
};
int EditTextModal(char* target, int capacity, TextFieldDraw draw, TextFieldClick clickIndex,
                  const std::function<void()>& drawFrame, const TextEditOptions& options = {});
// The same with a plain answer: true when a text was accepted.
bool RunTextInputDialog(char* target, int capacity, TextFieldDraw draw, TextFieldClick clickIndex,
                        const std::function<void()>& drawFrame, TextFieldEvent handleEvent = nullptr);

// The usual look: the text with a blinking caret, at x or centred in a width.
void DrawTextFieldContent(const char* text, const char* before, const char* after, float x, float y, int size);
void DrawTextFieldContentCentred(const char* text, const char* before, const char* after, float x, float y, float width,
                                 int size);
int GetTextFieldClickIndex(const char* text, int caret, int size, float x, float y);
int GetTextFieldClickIndexCentred(const char* text, int caret, int size, float x, float y, float width);
