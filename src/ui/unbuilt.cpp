// Bodies that somebody calls but that nobody has built yet.
#include "core/unbuilt.h"

#include "ui/icon_button.h"
#include "ui/label_button.h"
#include "ui/message_popup.h"
#include "ui/numbered_files.h"
#include "ui/popup_dialog.h"
#include "ui/popup_list.h"
#include "ui/scroll_bar.h"
#include "ui/sprite_button.h"
#include "ui/text_field.h"
#include "ui/timed_message.h"

// The single instances of this shared state, which exist for the whole run of the program.
MessagePopup MessagePopupState;
PopupDialog MessagePopupDialog;
PopupDialog FileListDialog;
// The pulse starts switched off.
bool IconPulse = false;
// Starts at 1, which leaves whatever is multiplied by it as it was.
float IconAlphaMult = 1;

// popup_dialog.h
void ResetPopupDialog(PopupDialog&) { UNBUILT(); }
void SetPopupDialogLayout(PopupDialog&, std::string_view, const PopupDialogLayout&) { UNBUILT(); }
void SetPopupDialogText(PopupDialog&, std::string_view) { UNBUILT(); }
// An empty initialiser makes a float 0, so the caller gets a button measure of zero.
float SetDialogButton(DialogButton&, std::string_view, int, float) {
    UNBUILT();
    return {};
}
void FinishPopupDialogLayout(PopupDialog&) { UNBUILT(); }
// Gives 0, like SetDialogButton, and leaves the dialog as it is.
float LayoutPopupDialogButtons(PopupDialog&) {
    UNBUILT();
    return {};
}
void DrawPopupDialog(PopupDialog&) { UNBUILT(); }
void DrawDialogButton(const DialogButton&, bool) { UNBUILT(); }
// False for each dialog, wherever the mouse is, so a caller takes the close button as not pointed
// at.
bool IsMouseOverPopupCloseButton(const PopupDialog&) {
    UNBUILT();
    return {};
}
// The answer is 0 whatever the two flags say; the dialog isn't changed here.
int HandlePopupDialogClick(PopupDialog&, bool, bool) {
    UNBUILT();
    return {};
}

// scroll_bar.h
void InitScrollBar(ScrollBar&) { UNBUILT(); }
void SetScrollBarRect(ScrollBar&, float, float, float, float, bool) { UNBUILT(); }
void SetScrollBarSizes(ScrollBar&, float) { UNBUILT(); }
void StartScrollBarDrag(ScrollBar&) { UNBUILT(); }
void EndScrollBarDrag(ScrollBar&) { UNBUILT(); }
void SetScrollBarDragOrigin(ScrollBar&) { UNBUILT(); }
void BeginScrollBarDrag(ScrollBar&) { UNBUILT(); }
// Reports a drag of 0, whatever StartScrollBarDrag or SetScrollBarDragOrigin was called with
// before.
float GetScrollBarDrag(const ScrollBar&) {
    UNBUILT();
    return {};
}
// The offset comes in by reference but isn't assigned here, so the caller keeps the value it
// passed, even one out of range.
void ClampScrollOffset(const ScrollBar&, float&) { UNBUILT(); }
void UpdateScrollBar(ScrollBar&, float, float, float) { UNBUILT(); }
// As in ClampScrollOffset, the caller's offset stays as it was passed.
void ApplyScrollBarDrag(ScrollBar&, float&, float, float, float) { UNBUILT(); }
// False for each position, so the bar claims no clicks or wheel turns through this test.
bool IsMouseOverScrollBar(const ScrollBar&, float, float) {
    UNBUILT();
    return {};
}
void HideScrollBar(ScrollBar&) { UNBUILT(); }
void DrawScrollBar(ScrollBar&) { UNBUILT(); }

// text_field.h
void InitTextField(TextField&, char*, int, TextFieldDraw, TextFieldClick) { UNBUILT(); }
void FreeTextField(TextField&) { UNBUILT(); }
// Returns false without reading the record, so a null pointer makes no difference to this body.
bool HandleTextFieldEvent(TextField&, const InputRecord*) {
    UNBUILT();
    return {};
}
void RedrawTextField(TextField&) { UNBUILT(); }
// The callback isn't called from here, so a caller can't count on it for a redraw while the field
// is edited. The result is 0.
int RunTextFieldModal(TextField&, const std::function<void()>&) {
    UNBUILT();
    return {};
}
// Neither the buffer nor the callback is used: the caller's text stays as it was and the result is
// 0.
int EditTextModal(char*, int, TextFieldDraw, TextFieldClick, const std::function<void()>&, const TextEditOptions&) {
    UNBUILT();
    return {};
}
// False comes back with the buffer as the caller filled it, so the old text is still there to use.
bool RunTextInputDialog(char*, int, TextFieldDraw, TextFieldClick, const std::function<void()>&, TextFieldEvent) {
    UNBUILT();
    return {};
}
void DrawTextFieldContent(const char*, const char*, const char*, float, float, int) { UNBUILT(); }
void DrawTextFieldContentCentred(const char*, const char*, const char*, float, float, float, int) { UNBUILT(); }
// The result is index 0 for each click position; the text isn't read.
int GetTextFieldClickIndex(const char*, int, int, float, float) {
    UNBUILT();
    return {};
}
// Gives index 0 too, so both ways of laying out a field agree.
int GetTextFieldClickIndexCentred(const char*, int, int, float, float, float) {
    UNBUILT();
    return {};
}

// message_popup.h
SpriteButton* GetPopupOwnButtonsMarker() {
    // The marker is a null pointer, so it may be compared but not dereferenced.
    UNBUILT();
    return {};
}
void ShowMessagePopup(std::string_view, bool) { UNBUILT(); }
void AppendMessagePopup(std::string_view, bool) { UNBUILT(); }
// The arguments after the format aren't read, so no va_list is opened that would have to be
// closed.
void ShowErrorPopup(const char*, ...) { UNBUILT(); }
void CloseMessagePopup() { UNBUILT(); }
void DismissMessagePopup() { UNBUILT(); }
// False even after ShowMessagePopup, since neither of them touches MessagePopupState here.
bool IsMessagePopupOpen() {
    UNBUILT();
    return {};
}
void DrawMessagePopup() { UNBUILT(); }
// False as well, in step with IsMessagePopupOpen: a popup that isn't open can't be under the
// mouse.
bool IsMouseOverMessagePopup() {
    UNBUILT();
    return {};
}
// Has a plain empty body without the UNBUILT mark of its neighbours. The record goes on to the
// caller unchanged.
void MessagePopupMouseFilter(InputRecord&) {}
// Also without the mark: it answers true for each key and changes nothing.
bool MessagePopupKeyFilter(int) { return true; }
void NotifyScreenFinder(ScreenFinder) { UNBUILT(); }

// timed_message.h
TimedMessage* ShowTimedMessage(std::string_view, std::string_view, std::string_view, int) {
    // The result is a null pointer, so a caller must test it before setting anything on the
    // message.
    UNBUILT();
    return {};
}
void UpdateTimedMessages() { UNBUILT(); }
void DrawTimedMessage(const TimedMessage&, float) { UNBUILT(); }
void ClearTimedMessages() { UNBUILT(); }
HoverText* RequestHoverText(float, float, float, float, std::string_view, float, const SpriteButton*) {
    // Null here too, and the strings and the button aren't kept, so they need not outlive the
    // call.
    UNBUILT();
    return {};
}
void UpdateHoverTexts() { UNBUILT(); }
void DrawHoverText(const HoverText&) { UNBUILT(); }

// popup_list.h
void InitPopupListItem(PopupListItem&, std::string_view, std::string_view) { UNBUILT(); }
void InitPopupList(PopupList&) { UNBUILT(); }
void SetPopupListRect(PopupList&, float, float, float, float) { UNBUILT(); }
// Returns a reference, which can't be made from an empty initialiser as the pointers elsewhere
// are, so a real item has to exist. Each call adds one default item, which the list owns through
// its unique_ptr. The item has its own place on the heap, so the reference outlives a growth of
// the list but not the item's removal. The two strings aren't stored.
PopupListItem& AddPopupListItem(PopupList& list, std::string_view, std::string_view) {
    UNBUILT();
    return *list.items.emplace_back(std::make_unique<PopupListItem>());
}
// Leaves the items in place, so those from AddPopupListItem stay in the list after this call.
void ClearPopupListItems(PopupList&) { UNBUILT(); }
bool DrawPopupListItem(const PopupListItem&, float, float, float, float, float, int, int) {
    UNBUILT();
    return {};
}
void DrawPopupList(PopupList&, bool) { UNBUILT(); }
// Null stands for no item, also when AddPopupListItem has filled the list.
PopupListItem* UpdatePopupList(PopupList&) {
    UNBUILT();
    return {};
}

// numbered_files.h
std::vector<SavedFileEntry> ListNumberedFiles(const char*, const char*, bool) {
    // The empty initialiser makes an empty vector, which callers can loop over without a special
    // case.
    UNBUILT();
    return {};
}
void InitSavedFileEntry(SavedFileEntry&, const std::string&, bool) { UNBUILT(); }
void MarkSavedEntryDeleted(SavedFileEntry&) { UNBUILT(); }
// Gives 0 for each pair of names, without a look at the disk.
int FindFreeNumberedFile(const char*, const char*) {
    UNBUILT();
    return {};
}

// sprite_button.h
void InitSpriteButton(SpriteButton&, const char*, const char*, float, float, float, float, float, const char*) {
    UNBUILT();
}
void FreeSpriteButton(SpriteButton&) { UNBUILT(); }
void SetSpriteButtonSize(SpriteButton&, float, float) { UNBUILT(); }
void SetSpriteButtonLabel(SpriteButton&, std::string_view, int) { UNBUILT(); }
void SetSpriteButtonPosition(SpriteButton&, float, float) { UNBUILT(); }
// False on each call, whichever flags are passed.
bool UpdateSpriteButton(SpriteButton&, bool, bool) {
    UNBUILT();
    return {};
}
void DrawSpriteButton(SpriteButton&, float, float) { UNBUILT(); }
// False for each button, so this test holds none of them back.
bool IsSpriteButtonTutorialBlocked(const SpriteButton&, bool) {
    UNBUILT();
    return {};
}
void MakeSpriteButtonFullyClickable(SpriteButton&) { UNBUILT(); }

// label_button.h
void DrawLabelButton(float, float, float, int, int, int, int&, int, float) { UNBUILT(); }
void DrawMenuButton(float, float, float, int, bool, int&, int) { UNBUILT(); }
void DrawLabelButtonScaled(float, float, float, float, int, int&, int) { UNBUILT(); }
void DrawLabelButtonPlain(float, float, float, int, int, int, int&, int) { UNBUILT(); }
void DrawColouredTextButton(float, float, float, float, int, int, const Color&, const Color&, int&) { UNBUILT(); }
void DrawSmallLabelButton(float, float, int, int&) { UNBUILT(); }

// icon_button.h
bool DrawIconButton(float, float, const AtlasSprite*, const AtlasSprite*, const AtlasSprite*, float, bool, bool) {
    // None of the sprites is read, so null pointers make no difference to this body.
    UNBUILT();
    return {};
}
bool DrawIconButtonCore(float, float, float, const AtlasSprite*, const AtlasSprite*, const AtlasSprite*, float, bool,
                        bool) {
    UNBUILT();
    return {};
}
void DrawIconButtonTinted(float, float, float, float, const AtlasSprite*, const AtlasSprite*, const AtlasSprite*, float,
                          bool, bool) {
    UNBUILT();
}
void DrawIconButtonTwoIcons(float, float, float, float, const AtlasSprite*, const AtlasSprite*, const AtlasSprite*,
                            float, bool, bool) {
    UNBUILT();
}
void DrawIconButtonSized(float, float, const AtlasSprite*, const AtlasSprite*, const AtlasSprite*, float, float,
                         float) {
    UNBUILT();
}
void DrawIconButtonTintedFit(float, float, float, float, const AtlasSprite*, const AtlasSprite*, const AtlasSprite*,
                             float, float, float) {
    UNBUILT();
}
bool DrawIconInFrame(float, float, float, const AtlasSprite*, int, float, float, const AtlasSprite*) {
    UNBUILT();
    return {};
}
void DrawIconOnBackground(float, float, float, const AtlasSprite*, const AtlasSprite*, bool, float, bool) { UNBUILT(); }
// A bar of width 0 is reported, so a caller that lays out by the result doesn't move on.
float DrawIconTextBar(float, float, float, float, float, const AtlasSprite*, std::string_view, int, int) {
    UNBUILT();
    return {};
}
void DrawTintedNumberLabel(float, float, std::string_view, bool, float, int) { UNBUILT(); }
void DrawTintedFramedLabel(float, float, std::string_view, int, int, float) { UNBUILT(); }
void DrawUsageHint(float, float) { UNBUILT(); }
