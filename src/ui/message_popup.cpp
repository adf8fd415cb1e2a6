/*
 * Holds one popup in two globals, what is asked and the dialog laid out from it; a text that isn't
 * empty is what makes it open. ShowMessagePopup resets both, its caller then fills in buttons and
 * callbacks, and the next DrawMessagePopup measures, lays out and places the box. The mouse and
 * key filters look at input before the screen does and turn it into an answer, which empties the
 * popup before its callback runs. A layout stays valid until the text grows or the screen changes
 * its size, while the place on the screen is worked out anew in every frame.
 */
#include "ui/message_popup.h"

#include <algorithm>
#include <cmath>
#include <cstdarg>
#include <numbers>
#include <utility>
#include <vector>

#include <allegro5/allegro.h>

#include "core/failure.h"
#include "core/log_line.h"
#include "core/text/language.h"
#include "core/text/text.h"
#include "core/ui_clock.h"
#include "graph/batch2d.h"
#include "graph/color.h"
#include "graph/display.h"
#include "graph/fonts.h"
#include "graph/lazy_image.h"
#include "graph/sound.h"
#include "graph/sprite.h"
#include "graph/text.h"
#include "menus/tutorial/tutorial.h"
#include "state/lesson.h"
#include "ui/box.h"
#include "ui/hud_skin.h"
#include "ui/input.h"
#include "ui/sprite_button.h"
#include "ui/texts.h"

MessagePopup MessagePopupState;
PopupDialog MessagePopupDialog;

namespace {

// Added to UITick when a popup opens or grows: one shown at tick 100 has blockUntil 145. The same
// span decides whether AppendMessagePopup still joins its text to the popup.
constexpr int BlockTicks = 45;
constexpr size_t TitleBytes = 127, TextBytes = 8191;
constexpr int OpenSound = 86;
constexpr int MessageTitle = 1242;
constexpr int TitleSize = 3;
constexpr uint32_t PopupButtonFlags = LeftDown | LeftUp | RightDown | RightUp;

// LayOut gives these numbers to the buttons and AnswerByMouse gets them back from the dialog. Any
// other number means that no button was chosen.
enum Answer { Ok = 0, Cancel = 1, Third = 2, Fourth = 3 };

MessagePopup& popup = MessagePopupState;
PopupDialog& dialog = MessagePopupDialog;

// The present layout, and the screen for which it was made.
Box body;
Size2 bodyScreen;
int64_t firstFrame = 0;  // that showed it; 0 before

// A gameOnly popup stays open on other screens, but there it is neither drawn nor given any input.
bool IsShown() { return IsMessagePopupOpen() && (!popup.gameOnly || ActiveScreen == ScreenGame); }

// A popup with neither buttons nor an active element lets every mouse record through, even if it
// is modal.
bool TakesClicks() {
    return IsShown() && (popup.activeElement || popup.okButton || popup.cancelButton || !popup.thirdLabel.empty() ||
                         !popup.fourthLabel.empty());
}

void ClearAnswers() {
    popup.okButton = popup.cancelButton = popup.cancelFirst = false;
    popup.okLabel.clear();
    popup.cancelLabel.clear();
    popup.thirdLabel.clear();
    popup.fourthLabel.clear();
    popup.onOk = popup.onCancel = popup.onThird = popup.onFourth = nullptr;
    popup.enterAccepts = true;
    popup.textAlignment = 1;
    // When ShowMessagePopup or CloseMessagePopup calls this, gameOnly still belongs to the popup
    // that is going away; both clear it only afterwards.
    if (!popup.gameOnly || IsTutorialRunning()) return;  // a lesson settles these for all its messages
    popup.anchor = 0;
    popup.keysPass = false;
}

// The popup goes first: what the answer does may open the next one.
void Dismiss(const std::function<void()>& callback) {
    // A copy, because callback refers to a member such as popup.onOk, which ClearAnswers sets to
    // null. It also keeps the captured values alive if the action opens another popup.
    std::function<void()> action = callback;
    ClearAnswers();
    popup.text.clear();
    popup.activeElement = nullptr;
    if (action) action();
}

// Confirmed, so that a tutorial may go on once nothing else is asked. A question isn't one of its messages.
void Confirm(const std::function<void()>& callback) {
    // Read before the callback, which may open a popup and so set gameOnly to false.
    const bool ofLesson = popup.gameOnly;
    Dismiss(callback);
    if (IsMessagePopupOpen()) return;
    RaiseTutorialEvent("ALLOWED CONTROL PRESSED");
    if (ofLesson) AdvanceTutorial();
}

// What doesn't fit the screen in the smallest letters is left out.
std::string CutToHeight(std::string_view text, float width, float height, int size) {
    std::vector<std::string_view> lines;
    SplitWrappedText(width, text, size, lines);
    // Whole lines only: a height of 100 with lines of 30 gives a room of 3. Of five lines the
    // first two then stay and the dots take the third. With room for fewer than two lines the text
    // is returned whole.
    size_t room = size_t(height / float(GetFontLineHeight(size)));
    if (lines.size() <= room || room < 2) return std::string(text);
    const std::string_view& last = lines[room - 2];
    // The lines are views into text itself, so the distance between the pointers is the number of
    // bytes up to the end of the last line kept.
    return std::string(text.substr(0, size_t(last.data() + last.size() - text.data()))) + "\n...";
}

// The text with its icon. A text that is too high for the screen gets a wider box and smaller letters.
Box MeasureBody(std::string& text, int& textSize) {
    constexpr int SmallestSize = 1;
    int iconWidth = 0, iconHeight = 0, size = popup.compact ? 5 : 6;
    if (popup.icon) GetLazyImageSize(popup.icon, iconWidth, iconHeight);
    float icon = float(iconWidth) * UIScale.x, margins = 96 * UIScale.x + icon;
    float width = (popup.sizeKind == 1 ? 1900 : popup.sizeKind == 2 ? 768 : 1024) * UIScale.x;
    // A text narrower than 500 units in one line gets the narrow box, whatever sizeKind says.
    if (float(GetTextWidth(popup.text, size)) < 500 * UIScale.x) width = 768 * UIScale.x;

    text = popup.text;
    float room = float(DisplaySize.height) - 400 * UIScale.y;
    // Both lambdas capture by reference, so each call measures with the present width, size and
    // text. The steps below rely on that: first the box is widened, then the letters shrink, and
    // only then is the text cut.
    auto wrapWidth = [&] { return std::max(300 * UIScale.x, width - margins); };
    auto height = [&] { return float(CountWrappedTextHeight(wrapWidth(), text, size)); };
    if (height() > room) width = 1900 * UIScale.x;
    while (size > SmallestSize && height() > room) size--;
    if (height() > room) text = CutToHeight(text, wrapWidth(), room, size);
    // Measuring may have been done in size 6, but the dialog gets 5 at most.
    textSize = std::min(size, 5);
    // The position stays 0 here, for PlaceAtAnchor sets it on a copy in each frame. An icon higher
    // than the text decides the height.
    return {0, 0, wrapWidth() + margins, std::max(float(iconHeight) * UIScale.y, height())};
}

void DarkenScreen() {
    constexpr Color Dark = {0, 0, 0, 0.65f};
    float width = float(DisplaySize.width), height = float(DisplaySize.height);
    // Four strips leave the highlight out: one above and one below over the full width, and one on
    // each side between them. They don't overlap, as the translucent black would be darker where
    // two met.
    if (popup.highlightOn) {
        float left = float(popup.highlightLeft), top = float(popup.highlightTop);
        float right = float(popup.highlightRight), bottom = float(popup.highlightBottom);
        BatchFilledRect(0, 0, width, top, Dark);
        BatchFilledRect(0, top, left, bottom, Dark);
        BatchFilledRect(right, top, width, bottom, Dark);
        BatchFilledRect(0, bottom, width, height, Dark);
    } else {
        BatchFilledRect(0, 0, width, height, Dark);
    }
    FlushSpriteBatch();
}

void PlaceAtAnchor(Box& box) {
    float width = float(DisplaySize.width), height = float(DisplaySize.height);
    float marginX = 2 * SkinWidth(Win_Back_Top_Left), marginY = 2 * SkinHeight(Win_Back_Top_Left);
    int anchor = popup.anchor;
    box.x = anchor == 1 || anchor == 2 || anchor == 5   ? marginX
            : anchor == 3 || anchor == 4 || anchor == 6 ? width - box.width - marginX
                                                        : (width - box.width) / 2;
    // Without a corner the middle of the box lies at 7/16 of the height, a little above the
    // screen's middle: on 1080 pixels at 472.5, so a box 200 high begins at 372.5.
    box.y = anchor == 1 || anchor == 3   ? marginY
            : anchor == 2 || anchor == 4 ? height - box.height - marginY
                                         : height * 7 / 16 - box.height / 2;
}

// Beside, below or above the highlight, where the way from the middle of the screen is shortest.
void KeepClearOfHighlight(Box& box) {
    float margin = 48 * UIScale.x, gap = 6 * margin;
    float left = float(popup.highlightLeft), top = float(popup.highlightTop);
    float right = float(popup.highlightRight), bottom = float(popup.highlightBottom);
    // The gap counts on all four sides, so a box that merely comes near the highlight is moved
    // too.
    if (box.x - gap < right && box.Right() + gap > left && box.y - gap < bottom && box.Bottom() + gap > top) {
        auto distance = [&](float x, float y) {
            return std::hypot(x + box.width / 2 - float(DisplaySize.width / 2),
                              y + box.height / 2 - float(DisplaySize.height / 2));
        };
        Box best = box;
        // The place to the right is the starting point, and another one must be strictly nearer to
        // replace it. At scale 1 on 1920 by 1080, take a box of 768 by 200 at 576, 372.5 and a
        // highlight from 100, 500 to 300, 560. The gap is 288, so the box goes to 588, only 12
        // pixels further; above would be 428 from the middle, and below doesn't fit.
        best.x = right + gap;
        float nearest = distance(best.x, box.y);
        auto consider = [&](float x, float y) {
            if (distance(x, y) >= nearest) return;
            nearest = distance(x, y);
            best.x = x;
            best.y = y;
        };
        consider(left - gap - box.width, box.y);
        if (bottom + gap + box.height <= float(DisplaySize.height) - margin) consider(box.x, bottom + gap);
        if (top - gap - box.height >= 0) consider(box.x, top - gap - box.height);
        box = best;
    }
    // Left and right were taken without asking whether they fit, so the box is pulled back here.
    // This also holds for a box that wasn't moved. If it is wider than the screen, the right
    // margin wins.
    box.x = std::max(margin, box.x);
    if (box.Right() + margin > float(DisplaySize.width)) box.x = float(DisplaySize.width) - box.width - margin;
}

void AddButton(bool left, const std::string& label, int defaultText, Answer answer) {
    // Takes the next slot of its row without comparing it with MaxButtons. LayOut adds three on
    // the left and one on the right at most, so a further button needs a look at that constant.
    DialogButton& button =
        left ? dialog.leftButtons[dialog.leftButtonCount++] : dialog.rightButtons[dialog.rightButtonCount++];
    SetDialogButton(button, label.empty() ? GetUIString(defaultText) : label.c_str(), answer);
}

void LayOut() {
    int textSize;
    std::string text;
    body = MeasureBody(text, textSize);
    bodyScreen = DisplaySize;
    float titleHeight = float(GetFontLineHeight(TitleSize));
    SetPopupDialogLayout(
        dialog, popup.title,
        {.width = body.width, .height = titleHeight * 1.25f + body.height + 20 * UIScale.y, .titleSize = TitleSize});
    // The order is OK, third, Cancel, or with cancelFirst Cancel, third, OK. Without a Cancel
    // button the flag has no effect.
    bool cancelFirst = popup.cancelFirst && popup.cancelButton;
    if (cancelFirst) AddButton(true, popup.cancelLabel, CancelText, Cancel);
    if (popup.okButton && !cancelFirst) AddButton(true, popup.okLabel, OkText, Ok);
    if (!popup.thirdLabel.empty()) AddButton(true, popup.thirdLabel, 0, Third);
    if (popup.okButton && cancelFirst) AddButton(true, popup.okLabel, OkText, Ok);
    if (popup.cancelButton && !cancelFirst) AddButton(true, popup.cancelLabel, CancelText, Cancel);
    if (!popup.fourthLabel.empty()) AddButton(false, popup.fourthLabel, 0, Fourth);

    // The buttons of both rows must fit side by side: two of 200 pixels need 60 + 2 * 226 = 512 at
    // scale 1. The slots not in use are passed over.
    float rowWidth = 60 * UIScale.x;
    for (const DialogButton* row : {dialog.leftButtons, dialog.rightButtons}) {
        for (int i = 0; i < PopupDialog::MaxButtons; i++) {
            if (row[i].inUse) rowWidth += row[i].width + 26 * UIScale.x;
        }
    }
    // The body takes over the dialog's width, so that anchoring and the highlight reckon with the
    // box as it is drawn.
    body.width = dialog.width = std::max(dialog.width, rowWidth);

    dialog.icon = popup.icon;
    dialog.textSize = textSize;
    dialog.textAlignment = popup.textAlignment;
    SetPopupDialogText(dialog, text);
    FinishPopupDialogLayout(dialog);
    LayoutPopupDialogButtons(dialog);
    // Text that was added or a new screen size brings us here again for the same popup; the sound
    // and the first frame belong to the first layout alone.
    if (firstFrame) return;
    firstFrame = FrameCounter;
    PlaySoundEffect(OpenSound, false, true);
}

// Keys wait as long where frames are slow, counted from when the player could see the popup.
void CountLostTicks() {
    // A frame that took 4 ticks brings the end of the wait 3 ticks nearer. The frame of the layout
    // and the one after it are left out.
    if (UITickAdvanced && FrameCounter > firstFrame + 1) popup.blockUntil -= GetTicksOfLastFrame() - 1;
}

// The buttons go along. Nothing of the dialog leaves the screen.
void MoveDialog(float x, float y) {
    float borderX = SkinWidth(Main2_WindowTop_Left), borderY = SkinHeight(Main2_WindowTop_Left);
    float height = dialog.height + LayoutPopupDialogButtons(dialog);
    // The upper left border is applied last and so wins when the dialog is larger than the screen.
    x = std::max(borderX, std::min(x, float(DisplaySize.width) - borderX - dialog.width));
    y = std::max(borderY, std::min(y, float(DisplaySize.height) - 2 * borderY - height));
    // Rounded to whole pixels. The buttons already have places of their own, so they are shifted
    // by the same difference as the dialog.
    float dx = std::round(x) - dialog.x, dy = std::round(y) - dialog.y;
    if (dx == 0 && dy == 0) return;
    dialog.x += dx;
    dialog.y += dy;
    for (DialogButton* row : {dialog.leftButtons, dialog.rightButtons}) {
        for (int i = 0; i < PopupDialog::MaxButtons; i++) {
            row[i].x += dx;
            row[i].y += dy;
        }
    }
}

// The point at which the line from the box's middle enters the target becomes the arrow's tip.
void FindArrowTip(int centreX, int centreY) {
    const SpriteButton& target = *popup.arrowTarget;
    float left = target.x - (target.centred ? target.width / 2 : 0);
    float top = target.y - (target.centred ? target.height / 2 : 0);
    float dx = left + target.width / 2 - float(centreX), dy = top + target.height / 2 - float(centreY);
    auto tryEdge = [&](float part, float low, float high, bool vertical) {
        float x = float(centreX) + dx * part, y = float(centreY) + dy * part, along = vertical ? y : x;
        // A dx or dy of 0 makes part infinite or not a number. Written as the negation of what
        // must hold, the test refuses both.
        if (!(part >= 0 && part <= 1 && along >= low && along <= high)) return false;
        popup.arrowTipX = int(std::lround(x));
        popup.arrowTipY = int(std::lround(y));
        return true;
    };
    float right = left + target.width, bottom = top + target.height;
    // The line ends in the target's middle, so the far edges would need a part above 1. From 500,
    // 300 to a target at 800, 280 of 100 by 40, dx is 350 and dy 0; the left edge gives 300 / 350
    // = 0.86 and the tip 800, 300. If the box's middle lies inside the target, no edge fits and
    // the old tip stays.
    if (tryEdge((left - float(centreX)) / dx, top, bottom, true)) return;
    if (tryEdge((top - float(centreY)) / dy, left, right, false)) return;
    if (tryEdge((right - float(centreX)) / dx, top, bottom, true)) return;
    tryEdge((bottom - float(centreY)) / dy, left, right, false);
}

void DrawArrow(const Box& box) {
    int centreX = int(std::lround(box.x + box.width / 2)), centreY = int(std::lround(box.y + box.height / 2));
    if (popup.arrowTarget) FindArrowTip(centreX, centreY);
    float dx = float(popup.arrowTipX - centreX), dy = float(popup.arrowTipY - centreY), length = std::hypot(dx, dy);
    // Without a direction there is no arrow, and the division below would fail.
    if (length == 0) return;
    // Goes from 1 at tick 0 to 0 at tick 45 and back to 1 at tick 90.
    float swing = (1 + std::cos(2 * std::numbers::pi_v<float> * float(UITick % 90) / 90)) / 2;
    SetBlendMode(BlendMode::Additive);
    SetDrawColor(PaletteText);
    BatchPointerArrow(float(popup.arrowTipX), float(popup.arrowTipY), dx / length, dy / length, 200 * UIScale.y,
                      128.f / 6 * UIScale.y, 64 * UIScale.y * swing);
    SetBlendMode(BlendMode::Normal);
}

// Whether a button of the popup was chosen.
bool AnswerByMouse(const InputRecord& record) {
    // Only OK goes through Confirm and so tells the tutorial; the other three just close the popup
    // and run their callback.
    switch (HandlePopupDialogClick(dialog, record.Is(LeftDown), record.Is(LeftUp))) {
        case Ok:
            Confirm(popup.onOk);
            return true;
        case Cancel:
            Dismiss(popup.onCancel);
            return true;
        case Third:
            Dismiss(popup.onThird);
            return true;
        case Fourth:
            Dismiss(popup.onFourth);
            return true;
        default:
            return false;
    }
}

// Taken and Answered both keep the record from the screen, but only Taken can bring up the
// tutorial's message about blocked input. Free lets it through.
enum class PopupClick { Taken, Answered, Free };

// Whom a click belongs to.
PopupClick HandleClick(const InputRecord& record) {
    if (!popup.activeElement) {
        if (AnswerByMouse(record)) return PopupClick::Answered;
    } else if (UITick >= popup.blockUntil) {
        // The record stays free, so the element itself gets the click as well. The release also
        // confirms the popup, without onOk.
        if (IsMouseOverSpriteButton(*popup.activeElement)) {
            if (record.Is(LeftUp)) Confirm(nullptr);
            return PopupClick::Free;
        }
        popup.activeElement->pressed = false;
    }
    return DoesMessagePopupHoldMouse() ? PopupClick::Taken : PopupClick::Free;
}

}  // namespace

// Highlight and arrow aren't touched, so they carry over from the popup before. An empty text
// leaves no popup open.
void ShowMessagePopup(std::string_view text, bool modal) {
    ResetPopupDialog(dialog);
    ClearAnswers();
    popup.activeElement = nullptr;
    popup.title = CutText(GetUIString(MessageTitle), TitleBytes);
    popup.icon = nullptr;
    popup.text = CutText(text, TextBytes);
    popup.modal = modal;
    popup.blockUntil = UITick + BlockTicks;
    popup.compact = popup.gameOnly = false;
    if (!IsTutorialRunning()) popup.sizeKind = 0;  // a lesson chooses it for all its messages
    firstFrame = 0;
}

// The result is the shared popup itself, so buttons and callbacks must be set before another one
// is shown.
MessagePopup& ShowNoticePopup(std::string_view text, int titleText) {
    ShowMessagePopup(text, true);
    popup.title = GetUIString(titleText);
    popup.okButton = true;
    return popup;
}

void AppendMessagePopup(std::string_view text, bool modal) {
    // Shown at tick 100, a popup takes further lines up to its blockUntil, and each of them starts
    // the wait again. The modal argument counts only when a new popup is opened.
    if (!IsMessagePopupOpen() || UITick > popup.blockUntil) return ShowMessagePopup(text, modal);
    popup.text += '\n';
    popup.text += text;
    // Only the size of the cut text is used, to shorten the string in place.
    popup.text.resize(CutText(popup.text, TextBytes).size());
    popup.blockUntil = UITick + BlockTicks;
    dialog.laidOut = false;  // the box grows with it
}

void ShowErrorPopup(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    std::string text = FormatList(format, arguments);
    va_end(arguments);
    // The text is already formatted, so it goes through "%s", lest a percent sign in it be read as
    // a format.
    if (!InterfaceReady) FatalError("%s", text.c_str());
    ShowMessagePopup(text, true);
    popup.title = CutText(GetUIString(ErrorText), TitleBytes);
    popup.okButton = true;
    popup.sizeKind = 0;
}

// None of the callbacks runs: the question is withdrawn, not answered.
void CloseMessagePopup() {
    ClearAnswers();
    popup.text.clear();
    popup.icon = nullptr;
    popup.gameOnly = false;
    ResetPopupDialog(dialog);
}

bool IsMessagePopupOpen() { return !popup.text.empty(); }

void DrawMessagePopup() {
    if (!IsShown()) return;
    if (popup.highlightFollowsPointer) {
        popup.highlightLeft = Input.mouse.x - 5;
        popup.highlightTop = Input.mouse.y - 5;
        popup.highlightRight = Input.mouse.x + 5;
        popup.highlightBottom = Input.mouse.y + 5;
    }
    SelectBasicFont();
    if (!dialog.laidOut || bodyScreen.width != DisplaySize.width || bodyScreen.height != DisplaySize.height) LayOut();
    CountLostTicks();
    if (popup.modal) DarkenScreen();
    // A copy, since the steps below move it, and the next frame must start again from the measured
    // body.
    Box box = body;
    PlaceAtAnchor(box);
    if (popup.highlightOn) KeepClearOfHighlight(box);
    MoveDialog(box.x - 20 * UIScale.y, box.y - 60 * UIScale.y);
    DrawPopupDialog(dialog);
    if (popup.arrowOn) DrawArrow(box);
}

bool IsMouseOverMessagePopup() {
    float left = SkinWidth(Win_Back_Top_Left), top = SkinHeight(Win_Back_Top_Left);
    float height = dialog.height + LayoutPopupDialogButtons(dialog);
    return IsMouseOverRect(dialog.x - left, dialog.y - top, left + dialog.width + SkinWidth(Win_Back_Top_Right),
                           top + height + SkinHeight(Win_Back_Bottom_Right));
}

bool DoesMessagePopupHoldMouse() { return TakesClicks() && (popup.modal || IsMouseOverMessagePopup()); }

void MessagePopupMouseFilter(InputRecord& record) {
    if (!record.flags || !TakesClicks()) return;
    // A record without a press or release, such as a turn of the wheel, counts as taken wherever
    // the pointer is.
    PopupClick click = record.Is(PopupButtonFlags) ? HandleClick(record) : PopupClick::Taken;
    if (click == PopupClick::Free) return;
    // The press is swallowed silently and the release brings the message, so one click doesn't
    // bring it twice.
    if (click == PopupClick::Taken && record.Is(LeftUp | RightUp | WheelTurned) && popup.modal &&
        !IsMouseOverMessagePopup()) {
        ShowTutorialBlockedMessage();
    }
    record.flags = 0;
}

bool MessagePopupKeyFilter(int key, bool press) {
    if (!IsShown()) return true;
    bool confirms = popup.okButton && popup.enterAccepts && (key == ALLEGRO_KEY_ENTER || key == ALLEGRO_KEY_PAD_ENTER);
    bool cancels = popup.cancelButton && key == ALLEGRO_KEY_ESCAPE;
    if (!confirms && !cancels) return popup.keysPass;
    // A release, or a press that comes too early, is swallowed all the same, so the screen behind
    // never sees a key meant for the popup.
    if (press && UITick >= popup.blockUntil) {
        if (confirms) {
            Confirm(popup.onOk);
        } else {
            Dismiss(popup.onCancel);
            if (!IsMessagePopupOpen()) RaiseTutorialEvent("ALLOWED CONTROL PRESSED");
        }
    }
    return false;
}

ScreenFinder CurrentScreenFinder = nullptr;

void NotifyScreenFinder(ScreenFinder finder) {
    // Null stands for the game screen, so the event is raised on the return to it.
    if (!finder) RaiseTutorialEvent("GLOBAL SCREEN");
}
