/*
 * Runs a list of rows as a modal loop inside the frame of FileListDialog. UpdatePopupList makes a
 * PopupListLoop, whose Run lays everything out, then draws and handles input until a handler gives
 * false. Row rectangles aren't stored: ForEachRow works them out for drawing and hit tests alike,
 * so the two agree. A deleted item is only hidden and stays in the list for the caller to see.
 * While a name is edited, the variable renamed links the drawing of its row with the text editor.
 */
#include "ui/popup_list.h"

#include <algorithm>

#include <allegro5/allegro.h>

#include "core/text/language.h"
#include "core/text/text.h"
#include "core/text/text_format.h"
#include "graph/batch2d.h"
#include "graph/color.h"
#include "graph/display.h"
#include "graph/fonts.h"
#include "graph/lazy_image.h"
#include "graph/sound.h"
#include "graph/sprite.h"
#include "graph/text.h"
#include "ui/box.h"
#include "ui/event_pump.h"
#include "ui/hud_skin.h"
#include "ui/input.h"
#include "ui/modal_loop.h"
#include "ui/scrolled_list.h"
#include "ui/skin_frame.h"
#include "ui/text_field.h"
#include "ui/texts.h"

// Opening a list overwrites what this holds, and Run clears it when the list closes.
PopupDialog FileListDialog;

namespace {

constexpr int ListOpenSound = 86, ChooseSound = 4;
constexpr int SaveTitle = 1165, SaveButton = 1166, LoadTitle = 1167;
constexpr int NameText = 3673;
constexpr int DeleteQuestion = 3082;
constexpr int ButtonWidth = 256;
constexpr int MaxNameBytes = 64;
constexpr Color QuietTrash = Rgb(47, 80, 100);

// No has to be 0, the answer HandlePopupDialogClick gives for the close button, so that closing
// and cancelling are one case.
enum { No = 0, Yes = 1 };

// Where the name of the item that is being renamed stands.
struct NamePlace {
    const PopupListItem* item = nullptr;
    float x = 0, y = 0;
    int size = 0;
};

float RowHeight(const PopupList& list) { return 2 * float(GetFontLineHeight(list.size)); }

// Calls the function with each row that isn't hidden and its rectangle.
template <class Function>
void ForEachRow(const PopupList& list, Function function) {
    // Hidden items take no room. With the list at 100, scrolled by 30, and rows 40 high, the rows
    // start at 70, 110 and 150.
    Box row{list.listX, list.listY - list.scrollOffset, list.listWidth, RowHeight(list)};
    for (const std::unique_ptr<PopupListItem>& item : list.items) {
        if (item->hidden) continue;
        function(*item, row);
        row.y += row.height;
    }
}

// Rows that are mostly scrolled out of sight don't count.
bool IsRowUnderMouse(const PopupList& list, const Box& row) {
    return row.HasMouse() && list.listY <= row.y + 0.2f * row.height &&
           list.listY + list.listHeight >= row.y + 0.75f * row.height;
}

LazyImage* TrashImage() {
    static LazyImage* image = GetLazyImage("Images/trash.png");
    return image;
}

Box MeasureTrash(const PopupList& list, const Box& row) {
    int width, height;
    GetLazyImageSize(TrashImage(), width, height);
    // One text line high with the image's proportions kept: 64 by 128 at a line height of 30
    // becomes 15 by 30. Drawing and hit test share this box.
    float iconHeight = float(GetFontLineHeight(list.size)), iconWidth = float(width) * iconHeight / float(height);
    return {row.x + row.width - iconWidth, row.y + (row.height - iconHeight) / 2, iconWidth, iconHeight};
}

bool HasTrash(const PopupList& list, const PopupListItem& item) { return list.deletable && !item.placeholder; }

PopupListItem* FindItemUnderMouse(const PopupList& list, bool& overTrash) {
    PopupListItem* found = nullptr;
    overTrash = false;
    ForEachRow(list, [&](PopupListItem& item, const Box& row) {
        if (!IsRowUnderMouse(list, row)) return;
        found = &item;
        overTrash = HasTrash(list, item) && MeasureTrash(list, row).HasMouse();
    });
    return found;
}

// One opening of a list. While toDelete is set, the question on top takes the clicks and the wheel
// does nothing. The field chosen stays null unless Choose accepts an item.
class PopupListLoop {
  public:
    explicit PopupListLoop(PopupList& popupList) : list(popupList) {}
    PopupListItem* Run();

  private:
    void Draw();
    void LayOut();
    void LayOutDialog();
    void LayOutScrollBar();
    bool Handle(const InputRecord& record);
    bool HandleKey(const InputRecord& record);
    bool HandleClick(const InputRecord& record);
    bool GoBack();
    void AskToDelete(PopupListItem& item);
    void LayOutConfirmation();
    void HandleConfirmation(const InputRecord& record);
    bool Choose(PopupListItem* item);
    bool ChooseNew();
    bool Rename(PopupListItem& item);

    PopupList& list;
    PopupListItem* chosen = nullptr;
    PopupListItem* toDelete = nullptr;  // the player is asked about it
    PopupDialog confirmation;
    Size2 displaySize;  // for which it is laid out
};

// Rename sets the item, and DrawRow fills in the place whenever it draws that row. A null item
// means that no name is being edited.
NamePlace renamed;

void DrawRow(const PopupList& list, const PopupListItem& item, const Box& row) {
    bool isRenamed = renamed.item == &item, hovered = !renamed.item && IsRowUnderMouse(list, row);
    float width = row.width - (HasTrash(list, item) ? 1.5f * MeasureTrash(list, row).width : 0), x = row.x;
    int size = list.size;
    if (isRenamed || !item.data.empty()) {
        // The name is fitted to 70% of the width and the data to 25%, which leaves a gap. A
        // renamed row is treated this way even without data, so that the typed text starts at the
        // left instead of being centred.
        size = FindFontSizeForWidth(item.display, 0.7f * width, size, 2);
    } else {
        size = FindFontSizeForWidth(item.display, width, size, 2);
        x += (width - float(GetTextWidth(item.display, size))) / 2;
    }
    float lineHeight = float(GetFontLineHeight(size)), top = row.y + (row.height - lineHeight) / 2;
    if (isRenamed) {
        // The row is left empty and only its place is noted, for Rename paints the typed text
        // there.
        renamed = {&item, x, top, size};
        return;
    }
    if (hovered) {
        DrawTitleBarFitted(row.x - 8 * UIScale.x, top - 0.1f * lineHeight, width + 16 * UIScale.x, 1.2f * lineHeight);
    }
    SetDrawColor(hovered ? PaletteText : PaletteFrame);
    QueueText(x, top, item.display, size);
    if (item.data.empty()) return;
    SetDrawColor(hovered ? PaletteSand : ScaledColor(PaletteSand, 0.7f));
    int dataSize = FindFontSizeForWidth(item.data, 0.25f * width, list.dataSize, 0);
    QueueText(row.x + width - float(GetTextWidth(item.data, dataSize)),
              row.y + (row.height - float(GetFontLineHeight(dataSize))) / 2, item.data, dataSize);
}

void DrawTrash(const PopupList& list, const Box& row) {
    Box trash = MeasureTrash(list, row);
    DrawLazyImageStretched(TrashImage(), trash.x, trash.y, 0, trash.width, trash.height,
                           trash.HasMouse() ? PaletteHovered : QuietTrash);
}

}  // namespace

void InitPopupListItem(PopupListItem& item, std::string_view text, std::string_view data) {
    item = {.display = std::string(text.empty() ? "???" : text), .data = std::string(data)};
}

void InitPopupList(PopupList& list) {
    list = PopupList();
    InitScrollBar(list.scrollBar);
    SetPopupListRect(list, 0, 0, float(DisplaySize.width), float(DisplaySize.height));
}

void SetPopupListRect(PopupList& list, float x, float y, float width, float height) {
    list.x = x;
    list.y = y;
    list.width = width;
    list.height = height;
    // The area of the rows: 600 by 400 at a scale of 1 leaves 557.5 by 390, with room for the
    // scroll bar at the right. The bar and the frame don't follow until LayOut runs.
    list.listX = x + 10 * UIScale.x;
    list.listY = y + 5 * UIScale.y;
    list.listWidth = width - 42.5f * UIScale.x;
    list.listHeight = height - 10 * UIScale.y;
}

PopupListItem& AddPopupListItem(PopupList& list, std::string_view text, std::string_view data) {
    // Each item has its own allocation, so references and pointers to it hold while the vector
    // grows.
    PopupListItem& item = *list.items.emplace_back(std::make_unique<PopupListItem>());
    InitPopupListItem(item, text, data);
    return item;
}

void DrawPopupList(PopupList& list, bool dimmed) {
    if (list.drawBackground) list.drawBackground(list, dimmed);
    // What the background queued has to be drawn before the darkening, or it would come out on top
    // of it.
    FlushSpriteBatch();
    FlushAllTextLayers();
    DrawSpriteSized(SkinSpriteTable[Chart_Darken], 0, 0, float(DisplaySize.width), float(DisplaySize.height));
    DrawPopupDialog(FileListDialog);

    // This adds just the movement since the last frame, because the drag origin is moved to the
    // mouse below. The clamp uses the content height of the frame before; right after LayOut that
    // equals the page, so the list starts at the top.
    list.scrollOffset -= GetScrollBarDrag(list.scrollBar);
    ClampScrollOffset(list.scrollBar, list.scrollOffset);
    SetClipRect(list.listX - 8 * UIScale.x, list.listY, list.listWidth + 16 * UIScale.x, list.listHeight);
    SelectBasicFont();
    float contentHeight = 0;
    ForEachRow(list, [&](const PopupListItem& item, const Box& row) {
        // Added before the visibility test, since the scroll bar needs the height of all rows that
        // aren't hidden, not just of the drawn ones.
        contentHeight += row.height;
        if (row.y + row.height < list.listY || row.y > list.listY + list.listHeight) return;
        DrawRow(list, item, row);
        if (!dimmed && !renamed.item && HasTrash(list, item) && IsRowUnderMouse(list, row)) DrawTrash(list, row);
        float bottom = row.y + row.height;
        BatchLine(row.x, bottom, row.x + row.width, bottom, PaletteFrame, PaletteFrame);
    });
    // Lines and texts are flushed while the clip rectangle is still set, so that rows cut by the
    // edge don't spill over the frame.
    FlushLineBatch();
    FlushAllTextLayers();
    SetClipRect();

    UpdateScrollBar(list.scrollBar, 0, contentHeight, list.scrollOffset);
    SetScrollBarDragOrigin(list.scrollBar);
    DrawScrollBar(list.scrollBar);
    FlushSpriteBatch();
}

namespace {

void PopupListLoop::LayOutDialog() {
    float titleHeight = float(GetFontLineHeight(list.size));
    list.layout.x = list.x;
    // The title goes above the rows: for a list at 100 that is 400 high, and a line of 40, the box
    // runs from 60 to 510. The owner's titleOffsetX and closeButton in list.layout are kept.
    list.layout.y = list.y - titleHeight;
    list.layout.width = list.width;
    list.layout.height = list.height + 1.25f * titleHeight;
    list.layout.titleSize = list.size;
    std::string title = list.title.empty() ? GetUIString(list.editable ? SaveTitle : LoadTitle) : list.title;
    SetPopupDialogLayout(FileListDialog, title, list.layout);
    if (list.editable) {
        SetDialogButton(FileListDialog.leftButtons[FileListDialog.leftButtonCount++],
                        list.buttonLabel.empty() ? GetUIString(SaveButton) : list.buttonLabel.c_str(), Yes,
                        ButtonWidth * UIScale.x);
    }
    SetDialogButton(FileListDialog.rightButtons[FileListDialog.rightButtonCount++], GetUIString(CancelText), No,
                    ButtonWidth * UIScale.x);
    FinishPopupDialogLayout(FileListDialog);
    LayoutPopupDialogButtons(FileListDialog);
}

void PopupListLoop::LayOutScrollBar() {
    ScrollBar& bar = list.scrollBar;
    // The values are scaled already, hence the false. The call also restores the usual colours and
    // ends a drag, so the look is set after it.
    SetScrollBarRect(bar, list.x + list.width - 7.5f * UIScale.x, list.listY, 15 * UIScale.x, list.listHeight, false);
    SetScrollBarSizes(bar, list.listHeight);
    SetListBarLook(bar);
}

void PopupListLoop::AskToDelete(PopupListItem& item) {
    toDelete = &item;
    LayOutConfirmation();
}

void PopupListLoop::LayOutConfirmation() {
    PopupDialogLayout layout{.width = 512 * UIScale.x};
    SetPopupDialogLayout(confirmation, GetUIString(AttentionText), layout);
    SetPopupDialogText(confirmation, FormatText(GetUIString(DeleteQuestion), toDelete->display));
    SetDialogButton(confirmation.leftButtons[confirmation.leftButtonCount++], GetUIString(NoText), No);
    SetDialogButton(confirmation.rightButtons[confirmation.rightButtonCount++], GetUIString(YesText), Yes);
    // The layout gave no height, so it comes from the text and the box can only be centred now. It
    // goes into the upper 80% of the list: one 200 high in a list at 100 that is 500 high starts
    // at 200. The buttons come last because they keep their first place.
    FinishPopupDialogLayout(confirmation);
    confirmation.x = list.x + (list.width - confirmation.width) / 2;
    confirmation.y = list.y + (0.8f * list.height - confirmation.height) / 2;
    LayoutPopupDialogButtons(confirmation);
}

void PopupListLoop::HandleConfirmation(const InputRecord& record) {
    // A left release ends the question wherever it lands, but only one that chooses Yes hides the
    // item.
    if (HandlePopupDialogClick(confirmation, record.Is(LeftDown), record.Is(LeftUp)) == Yes) toDelete->hidden = true;
    if (record.Is(LeftUp)) toDelete = nullptr;
}

// A question is left first, then the list. The loop's handlers give false to end it.
bool PopupListLoop::GoBack() {
    bool asked = toDelete;
    toDelete = nullptr;
    return asked;
}

bool PopupListLoop::Rename(PopupListItem& item) {
    char name[MaxNameBytes] = "";
    if (!item.placeholder) CopyStringBounded(name, item.display);
    renamed.item = &item;
    auto draw = [this](const char* text, const char* before, const char* after) {
        SetDrawColor(PaletteText);
        DrawTextFieldContent(text, before, after, renamed.x, renamed.y, renamed.size);
        if (*text) return;
        SetDrawColor(PaletteFrame);
        QueueText(renamed.x + 16 * UIScale.x, renamed.y, GetUIString(list.namesOptional ? NameOrEnterText : NameText),
                  renamed.size);
    };
    auto findCaret = [](const char* text, int caret) {
        return GetTextFieldClickIndex(text, caret, renamed.size, renamed.x, renamed.y);
    };
    int capacity = std::clamp(list.nameCapacity, 1, MaxNameBytes);
    TextEditOptions options;
    options.dialogButtons = true;
    options.acceptEmpty = list.namesOptional;
    bool accepted = EditTextModal(
                        name, capacity, draw, findCaret, [this] { Draw(); }, options) == 1;
    // Cleared even when the edit was given up; otherwise the row would stay empty and no row would
    // light up.
    renamed.item = nullptr;
    // The placeholder flag stays, so the owner can still tell a new file from an existing one.
    if (accepted) item.display = name;
    return accepted;
}

bool PopupListLoop::Choose(PopupListItem* item) {
    // ChooseNew passes null when the list has no placeholder, and the list then ends with nothing
    // chosen. In an editable list, a name that isn't accepted leads back to the rows.
    if (!item) return false;
    PlaySoundEffect(ChooseSound);
    if (list.editable && !Rename(*item)) return true;
    chosen = item;
    return false;
}

// The name of a new file is asked for.
bool PopupListLoop::ChooseNew() {
    list.scrollOffset = 0;  // it is typed into the first row
    auto isNew = [](const auto& item) { return item->placeholder; };
    // DrawRow notes the place for the typed name only if the row is in view, so the owner has to
    // put the placeholder near the top.
    auto found = std::find_if(list.items.begin(), list.items.end(), isNew);
    return Choose(found == list.items.end() ? nullptr : found->get());
}

bool PopupListLoop::HandleClick(const InputRecord& record) {
    int answer = HandlePopupDialogClick(FileListDialog, record.Is(LeftDown), record.Is(LeftUp));
    if (answer == No) return false;
    if (answer == Yes) return ChooseNew();
    bool overThumb = IsMouseOverScrollBar(list.scrollBar, 0, 0.5f);
    if (record.Is(LeftDown) && overThumb) BeginScrollBarDrag(list.scrollBar);
    if (!record.Is(LeftUp)) return true;
    // Read before the drag ends: the release that lets go of the thumb must not choose the row
    // under the mouse.
    bool dragged = list.scrollBar.dragging, overTrash;
    EndScrollBarDrag(list.scrollBar);
    PopupListItem* item = FindItemUnderMouse(list, overTrash);
    if (!item || overThumb || dragged) return true;
    if (!overTrash) return Choose(item);
    AskToDelete(*item);
    return true;
}

bool PopupListLoop::HandleKey(const InputRecord& record) {
    if (record.IsKeyPress(ALLEGRO_KEY_ESCAPE)) return GoBack();
    if (!record.IsKeyPress(ALLEGRO_KEY_ENTER) && !record.IsKeyPress(ALLEGRO_KEY_PAD_ENTER)) return true;
    // Enter asks for a new name in an editable list and leaves any other with nothing chosen. With
    // a question open it means yes, and GoBack then keeps the list open, as toDelete is still set.
    if (!toDelete) return list.editable ? ChooseNew() : false;
    toDelete->hidden = true;
    return GoBack();
}

bool PopupListLoop::Handle(const InputRecord& record) {
    if (record.kind == KeyInput) return HandleKey(record);
    if (record.Is(WheelTurned) && !toDelete) {
        list.scrollOffset += ScaleScrollDelta(record.wheelZ);
        ClampScrollOffset(list.scrollBar, list.scrollOffset);
    }
    if (record.Is(RightUp)) return GoBack();
    if (!record.Is(LeftDown | LeftUp)) return true;
    if (!toDelete) return HandleClick(record);
    HandleConfirmation(record);
    return true;
}

void PopupListLoop::LayOut() {
    displaySize = DisplaySize;
    LayOutDialog();
    LayOutScrollBar();
}

void PopupListLoop::Draw() {
    if (displaySize.width != DisplaySize.width || displaySize.height != DisplaySize.height) {
        // The owner moves the rectangle first, since both layouts are worked out from it. A rename
        // draws through here too, so a new display size is followed while typing.
        if (list.place) list.place(list);
        LayOut();
        if (toDelete) LayOutConfirmation();
    }
    DrawPopupList(list, toDelete);
    if (toDelete) DrawPopupDialog(confirmation);
}

PopupListItem* PopupListLoop::Run() {
    LayOut();
    list.scrollOffset = 0;
    PlaySoundEffect(ListOpenSound);
    RunModalLoop([&](const InputRecord* record) { return !record || Handle(*record); }, [&] { Draw(); });
    ResetPopupDialog(FileListDialog);
    return chosen;
}

}  // namespace

PopupListItem* UpdatePopupList(PopupList& list) { return PopupListLoop(list).Run(); }
