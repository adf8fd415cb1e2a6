/*
 * Shows a popup list made from a ListDialog and reports what was chosen and what was deleted.
 * RunListDialog itself touches no files; ChoosePresetFile feeds it the numbered files, carries out
 * the deletions and turns the choice into a path.
 */
#include "menus/list_dialog.h"

#include "core/text/text_format.h"
#include "menus/screen_parts.h"
#include "menus/user_files.h"
#include "ui/numbered_files.h"
#include "ui/popup_list.h"

ListChoice RunListDialog(const ListDialog& dialog) {
    PopupList list;
    InitPopupList(list);
    list.place = [&](PopupList& placed) {
        const Box place = WholeScreen().Centred(MenuUnits(dialog.width), MenuUnits(dialog.height));
        SetPopupListRect(placed, place.x, place.y, place.width, place.height);
    };
    list.place(list);
    list.title = dialog.title;
    list.editable = dialog.asksForName;
    list.deletable = true;
    list.namesOptional = dialog.namesOptional;
    list.drawBackground = [&](PopupList&, bool) { DrawWithoutMouse(dialog.drawBehind); };
    if (!dialog.firstEntry.empty()) AddPopupListItem(list, dialog.firstEntry).placeholder = true;
    // Skips what stands before the entries: if the placeholder is the only such item, first is 1
    // and dialog entry 2 is items[3].
    const size_t first = list.items.size();
    for (const ListDialog::Entry& entry : dialog.entries) AddPopupListItem(list, entry.name, entry.detail);

    const PopupListItem* chosen = UpdatePopupList(list);
    ListChoice choice;
    choice.made = chosen;
    if (chosen) choice.name = chosen->display;
    for (size_t entry = 0; entry < dialog.entries.size(); entry++) {
        const PopupListItem* item = list.items[first + entry].get();
        // A deleted item is only hidden and keeps its place, so the indices still fit. Deletions
        // are reported even if nothing was chosen.
        if (item->hidden) choice.deleted.push_back(entry);
        if (item == chosen) choice.entry = entry;
    }
    return choice;
}

std::optional<PresetChoice> ChoosePresetFile(ListDialog dialog, const std::string& prefix, const char* suffix,
                                             bool textFiles) {
    std::vector<SavedFileEntry> files = ListNumberedFiles(prefix.c_str(), suffix, textFiles);
    // The indices in choice count dialog.entries but are used on files, so the dialog must come
    // without entries of its own.
    for (const SavedFileEntry& file : files) dialog.entries.push_back({file.displayName});
    ListChoice choice = RunListDialog(dialog);
    for (size_t deleted : choice.deleted)
        if (!TryWriting([&] { MarkSavedEntryDeleted(files[deleted]); })) ShowWriteFailure(files[deleted].path);
    if (!choice.made) return std::nullopt;
    if (choice.entry) return PresetChoice{files[*choice.entry].path, choice.name};
    // An item was chosen that is no file, and no name was asked for: the empty result stands for
    // the first entry, unlike nullopt, which means no choice.
    if (!dialog.asksForName) return PresetChoice();
    return PresetChoice{FormatText("%s%d%s", prefix, FindFreeNumberedFile(prefix.c_str(), suffix), suffix),
                        choice.name};
}
