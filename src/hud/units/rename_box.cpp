// Typing the name of a unit or of a selection group.
#include "core/text/text.h"
#include "graph/fonts.h"
#include "hud/hud.h"
#include "hud/hud_parts.h"
#include "net/messages/unit_settings.h"
#include "render/unit_display.h"
#include "state/player.h"
#include "state/units/unit.h"
#include "ui/input.h"
#include "ui/texts.h"
#include "units/selection_group.h"
#include "units/unit_queries.h"

using namespace hudkit;

namespace {

constexpr int UnitNameBytes = 64, GroupNameBytes = 64, GroupNameLetters = 32;
constexpr int UnitNameSize = 3, GroupNameSize = 5;

// Must use the same font, size and place as DrawText, or a click would put the caret beside the
// letter it hit.
int RenameBoxTextHit(const RenameBox& box, const char* text, int caret) {
    FontFaceScope face(box.renamesUnit ? FontBasic : FontCondensed);
    const Box& place = box.place;
    return box.renamesUnit ? GetTextFieldClickIndex(text, caret, UnitNameSize, place.x, place.y)
                           : GetTextFieldClickIndexCentred(text, caret, GroupNameSize, place.x, place.y, place.width);
}

void DrawText(const RenameBox& box, const char* text, const char* before, const char* after) {
    FontFaceScope face(box.renamesUnit ? FontBasic : FontCondensed);
    const Box& place = box.place;
    SetDrawColor(PaletteTitle);
    if (box.renamesUnit)
        DrawTextFieldContent(text, before, after, place.x, place.y, UnitNameSize);
    else
        DrawTextFieldContentCentred(text, before, after, place.x, place.y, place.width, GroupNameSize);
}

// Replaces a box that is already open. The callbacks refer to the RenameBox on the heap, so they
// stay valid when the pointer to it is moved, but not beyond its life.
void OpenRenameBox(GameHud& hud, const std::string& name, bool renamesUnit, uint32_t target) {
    hud.rename = std::make_unique<RenameBox>();
    RenameBox& box = *hud.rename;
    CopyStringBounded(box.text, name);
    // Taken from the bounded copy, not from the name, so that a name cut short by copying doesn't
    // count as changed.
    box.original = box.text;
    box.renamesUnit = renamesUnit;
    box.target = target;
    // A longer name gets the room it needs plus its end mark: 80 bytes give a limit of 81 instead
    // of 64.
    InitTextField(
        box.field, box.text, std::max(renamesUnit ? UnitNameBytes : GroupNameBytes, int(box.original.size()) + 1),
        [&box](const char* text, const char* before, const char* after) { DrawText(box, text, before, after); },
        [&box](const char* text, int caret) { return RenameBoxTextHit(box, text, caret); });
}

// Counts letters, whereas the limit of the field is in bytes. Unit names have the byte limit
// alone.
bool IsFull(const RenameBox& box) { return !box.renamesUnit && CountLetters(box.text) >= GroupNameLetters; }

// The target is looked up again, because it may have changed while the player typed. If another
// unit is selected by now, or the group is gone, the new name is dropped.
void ApplyName(GameHud& hud, const RenameBox& box) {
    if (box.renamesUnit) {
        Unit* unit = hud.selectedUnit;
        if (!unit || unit->UID != box.target) return;
        // Typing the name of the type, in upper or lower case, takes the unit's own name away.
        unit->OwnName = EqualNoCase(box.text, NameOf(*unit->Type)) ? "" : box.text;
        RequestSetName(*unit);
    } else if (SelectionGroup* group = FindSelectionGroup(LocalPlayer, int(box.target))) {
        group->Name = box.text;
        Send(*group);
    }
}

}  // namespace

void OpenUnitRename(GameHud& hud, const Unit& unit) { OpenRenameBox(hud, GetDisplayName(unit), true, unit.UID); }

// Closes an open box even if the group doesn't exist, in which case it gives 0. The HUD must
// exist.
int OpenGroupRename(int number) {
    CloseRenameBox();
    const SelectionGroup* group = FindSelectionGroup(LocalPlayer, number);
    if (!group) return 0;
    OpenRenameBox(TheHud(), GetLabel(*group), false, uint32_t(number));
    return number;
}

bool IsRenameBoxOpen() { return HudExists() && TheHud().rename; }

// Drops what was typed without applying it. Unlike the next function it needs the HUD to exist.
void CloseRenameBox() { TheHud().rename.reset(); }

bool CloseRenameBoxIfOpen() {
    if (!IsRenameBoxOpen()) return false;
    CloseRenameBox();
    return true;
}

void CloseRenameForGroup(int number) {
    // The kind is tested too, because a unit's UID may equal the number of a group.
    if (IsRenameBoxOpen() && !TheHud().rename->renamesUnit && int(TheHud().rename->target) == number) CloseRenameBox();
}

void DrawRenameBox(RenameBox& box, const Box& place) {
    // Stored before the field is redrawn, since the callbacks for drawing and clicking read it.
    box.place = place;
    box.drawn = true;
    FinishLayer();
    RedrawTextField(box.field);
    WriteHint(place.x, place.y - 1.6f * LineHeight(0), NameOrEnterText, Left);
}

// Needs an open box. A full group name refuses further characters, while other events still reach
// the field.
void HandleRenameEvent(GameHud& hud, const InputRecord& event) {
    if (event.Is(KeyCharacter) && IsFull(*hud.rename)) return;
    HandleTextFieldEvent(hud.rename->field, &event);
    if (!hud.rename->field.finished) return;
    // Taken out of the HUD first, so the box counts as closed while the name is applied. It is
    // destroyed on return, whether or not the name was accepted.
    const std::unique_ptr<RenameBox> box = std::move(hud.rename);
    if (box->field.result == 1 && box->original != box->text) ApplyName(hud, *box);
}
