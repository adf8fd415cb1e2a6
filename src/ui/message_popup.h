#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "ui/popup_dialog.h"

struct InputRecord;
struct LazyImage;
struct SpriteButton;

// The program's one message box: notices, questions and the tutorial's hints. Owners set buttons, labels and callbacks
// right after ShowMessagePopup.

struct MessagePopup {
    std::string text;  // empty: no popup is shown
    std::string title;
    bool modal = false;      // darkens the screen and keeps the mouse from it
    int64_t blockUntil = 0;  // keys, and clicks on the active element, wait for this tick
    bool okButton = false;
    bool cancelButton = false;
    bool enterAccepts = true;
    bool cancelFirst = false;
    std::string okLabel, cancelLabel;     // empty: the usual words
    std::string thirdLabel, fourthLabel;  // empty: no such button
    std::function<void()> onOk, onCancel, onThird, onFourth;
    int sizeKind = 0;  // 0 normal, 1 wide, 2 narrow
    int anchor = 0;    // 0 centred, 1 top left, 2 bottom left, 3 top right, 4 bottom right, 5 left, 6 right
    bool compact = false;
    bool gameOnly = false;  // shown on the game screen alone
    bool keysPass = false;  // keys that it doesn't use reach the screen
    LazyImage* icon = nullptr;

    bool highlightOn = false;  // a rectangle that stays bright and free
    bool highlightFollowsPointer = false;
    int highlightLeft = 0, highlightTop = 0, highlightRight = 0, highlightBottom = 0;
    bool arrowOn = false;
    SpriteButton* arrowTarget = nullptr;
    int arrowTipX = 0, arrowTipY = 0;
    SpriteButton* activeElement = nullptr;  // takes the clicks in place of the popup's own buttons
    int textAlignment = 1;                  // 0 left, 1 centred, 2 right
};
extern MessagePopup MessagePopupState;
extern PopupDialog MessagePopupDialog;

// In place of an open one, whose question goes unanswered.
void ShowMessagePopup(std::string_view text, bool modal);
// With a title and an OK button, to which its creator may add more.
MessagePopup& ShowNoticePopup(std::string_view text, int titleText = 599);  // "Attention"
// Adds a line to a popup that has only just opened, else opens one.
void AppendMessagePopup(std::string_view text, bool modal);
// With an OK button. Before the interface stands it is a fatal error.
void ShowErrorPopup(const char* format, ...) __attribute__((format(printf, 1, 2)));
void CloseMessagePopup();
bool IsMessagePopupOpen();

void DrawMessagePopup();
bool IsMouseOverMessagePopup();
// A press here is none on the screen behind it.
bool DoesMessagePopupHoldMouse();
// The popup sees all input first. The mouse filter may take flags off the record; the key filter gives false for a key
// that the popup used or swallowed. Only a fresh press answers the popup.
void MessagePopupMouseFilter(InputRecord& record);
bool MessagePopupKeyFilter(int key, bool press);

// Finds a screen's controls by name, for the tutorial. The game screen has none and is null.
using ScreenFinder = SpriteButton* (*)(const char* name, int flags);
extern ScreenFinder CurrentScreenFinder;
// A screen's loop calls it when it ends, with the finder that was in force before it began.
void NotifyScreenFinder(ScreenFinder finder);

// A finder is in force while a screen's loop runs.
class ScreenFinderScope {
  public:
    explicit ScreenFinderScope(ScreenFinder finder) : m_outer(CurrentScreenFinder) { CurrentScreenFinder = finder; }
    ~ScreenFinderScope() { NotifyScreenFinder(CurrentScreenFinder = m_outer); }
    ScreenFinderScope(const ScreenFinderScope&) = delete;
    ScreenFinderScope& operator=(const ScreenFinderScope&) = delete;

  private:
    ScreenFinder m_outer;
};
