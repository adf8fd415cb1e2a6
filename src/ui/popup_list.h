#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "ui/popup_dialog.h"
#include "ui/scroll_bar.h"

// A modal list to choose from, with renaming and deleting.

struct PopupListItem {
    std::string display;       // "???" when made without a text
    std::string data;          // at the right of the row
    bool hidden = false;       // was deleted
    bool placeholder = false;  // stands for a new file
};

struct PopupList {
    std::string title;        // empty: the usual words
    std::string buttonLabel;  // of an editable list's extra button; empty: the usual word
    std::vector<std::unique_ptr<PopupListItem>> items;
    float x = 0, y = 0, width = 0, height = 0;
    float listX = 0, listY = 0, listWidth = 0, listHeight = 0;
    int size = 6;           // of the rows
    int dataSize = 2;       // the largest of the data texts
    bool editable = false;  // the chosen item's name is edited
    bool deletable = false;
    bool namesOptional = false;  // the item's new name may be empty
    int nameCapacity = 64;
    std::function<void(PopupList& list, bool dimmed)> drawBackground;
    std::function<void(PopupList& list)> place;  // gives it its rectangle anew when the display's size has changed
    PopupDialogLayout layout;
    ScrollBar scrollBar;
    float scrollOffset = 0;
};

extern PopupDialog FileListDialog;  // frames lists and file dialogs

void InitPopupListItem(PopupListItem& item, std::string_view text, std::string_view data = {});
void InitPopupList(PopupList& list);
void SetPopupListRect(PopupList& list, float x, float y, float width, float height);
PopupListItem& AddPopupListItem(PopupList& list, std::string_view text, std::string_view data = {});
void DrawPopupList(PopupList& list, bool dimmed);
// Runs a loop of its own; gives the chosen item or null.
PopupListItem* UpdatePopupList(PopupList& list);
