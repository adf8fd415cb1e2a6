/*
 * Lets the player change hotkeys in a table with one row for each action and three cells for its
 * keys. A click stores the cell in m_waiting, and from then on Intercept takes the keyboard until
 * Bind accepts a key or Escape ends the wait. Bind writes straight into the global Hotkeys, so
 * collisions show at once. RunHotkeysDialog keeps a copy to put back if the dialog is cancelled.
 */
#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>

#include <allegro5/keycodes.h>

#include "core/files/settings.h"
#include "core/hotkeys.h"
#include "core/text/language.h"
#include "core/ui_clock.h"
#include "graph/color.h"
#include "menus/menu_screen.h"
#include "menus/options/options_screen.h"
#include "menus/user_files.h"
#include "ui/input.h"
#include "ui/modal_loop.h"

namespace {

enum { ChooseKeyText = 2761, PressKeyText = 2762, TitleText = 2763 };
constexpr int SlotCount = 3;

struct Cell {
    int action, slot;
    bool operator==(const Cell&) const = default;
};

// A modifier that had to be up, to tell the action from its neighbour, still has to be.
void SetSlot(HotkeySlot& slot, int key, uint16_t modifiers) {
    auto rule = [modifiers](int mask, KeyRule before) {
        // With Shift down the rule becomes Held. With Shift up, NotHeld stays as it was, while
        // Held turns into Any.
        return modifiers & mask ? KeyRule::Held : before == KeyRule::NotHeld ? before : KeyRule::Any;
    };
    slot = {key, rule(LeftShiftHeld | RightShiftHeld, slot.Shift), rule(AltHeld, slot.Alt),
            rule(LeftCtrlHeld | RightCtrlHeld, slot.Ctrl)};
}

// False while the key doesn't make a binding yet.
bool Bind(Cell cell, const InputRecord& press) {
    auto& slots = Hotkeys[cell.action].Slots;
    if (slots[0].Key < 0) {  // the action is one of modifiers alone
        SetSlot(slots[cell.slot], -1, press.modifiers);
    } else {
        // Codes from here on are the modifier keys themselves. Pressing Ctrl on the way to Ctrl+A
        // therefore doesn't end the wait.
        if (press.key >= ALLEGRO_KEY_MODIFIERS) return false;
        // A cell that has a key gets the new one in its place. An empty cell leads to the first
        // free slot, so a click on the third while the second is empty fills the second and leaves
        // no gap.
        int slot = slots[cell.slot].Key >= 0 ? cell.slot : slots[1].Key < 0 ? 1 : 2;
        SetSlot(slots[slot], press.key, press.modifiers);
    }
    UpdateHotkeyConflicts(cell.action);
    return true;
}

class HotkeysDialog : public MenuScreen {
    void Draw() override;
    bool Intercept(const InputRecord& record) override;
    void DrawRow(Box row, int action);
    void DrawCell(const Box& place, Cell cell, const Color& color);

    std::optional<Cell> m_waiting;
    MenuScrollList m_list;
};

bool HotkeysDialog::Intercept(const InputRecord& record) {
    if (!m_waiting || record.kind != KeyInput) return false;
    // Escape ends only the wait here; since the record is used up, it doesn't close the dialog as
    // well. For the same reason Enter can be bound without accepting the screen.
    if (record.IsKeyPress(ALLEGRO_KEY_ESCAPE) || (record.Is(KeyDown) && Bind(*m_waiting, record))) m_waiting.reset();
    return true;
}

void HotkeysDialog::DrawCell(const Box& place, Cell cell, const Color& color) {
    constexpr int PulseTicks = 120;
    // While one cell waits for a key, the others take no clicks.
    bool hovered = OnClick(!m_waiting && place.HasMouse(), ClickSound, [this, cell] { m_waiting = cell; });
    DrawMenuRowMark(place, false, hovered || m_waiting == cell);
    const Box label = place.Inset(MenuUnits(16), 0);
    if (m_waiting == cell) {
        // Brightness swings twice in 120 ticks: it is 0.35 at tick 0, full at 30, 0.35 again at 60
        // and full at 90.
        float pulse = std::fabs(std::sin(2 * std::numbers::pi_v<float> * float(UITick % PulseTicks) / PulseTicks));
        return DrawMenuText(label, GetUIString(PressKeyText), 3, ScaledColor(PaletteTitle, 0.35f + 0.65f * pulse));
    }
    std::string keys = FormatHotkeySlot(cell.action, cell.slot);
    DrawMenuText(label, keys.empty() && hovered ? GetUIString(ChooseKeyText) : keys, 3,
                 hovered ? PaletteHovered : color);
}

void HotkeysDialog::DrawRow(Box row, int action) {
    const HotkeyBinding& binding = Hotkeys[action];
    // A row is marked when its keys collide with another action or when it has no first key.
    const bool troubled = binding.CollidingIndex != -1 || binding.Slots[0].IsEmpty();
    DrawMenuRowMark(row, !m_waiting && row.HasMouse(), false);
    // The name stands for the first key.
    const Box name = row.TakeLeft(row.width / 2.35f);
    const bool hovered = OnClick(!m_waiting && name.HasMouse(), ClickSound, [this, action] {
        m_waiting = {action, 0};
    });
    DrawMenuText(name.Inset(MenuUnits(16), 0), GetUIString(binding.TextNumber), 3,
                 hovered    ? PaletteHovered
                 : troubled ? PaletteWarning
                            : PaletteText);
    // The name has already been cut off the row, so only the rest is shared out. A row 1175 wide
    // gives 500 to the name and 225 to each of the three cells.
    const float width = row.width / SlotCount;
    for (int slot = 0; slot < SlotCount; slot++)
        DrawCell(row.TakeLeft(width), {action, slot}, troubled ? PaletteWarning : PaletteSand);
}

void HotkeysDialog::Draw() {
    Box window = BeginWindow(MenuUnits(1400), MenuUnits(1400), GetUIString(TitleText));
    // Asked for again in each frame for as long as a cell waits.
    if (m_waiting) LeaveOutCursorOnce();
    AcceptCancelButtons(window);
    DrawMenuInset(window);
    Scrolled(m_list, window.Inset(MenuUnits(8)), [this](Box area) {
        const float row = MenuUnits(52);
        for (int action = 0; action < HotkeyCount; action++) DrawRow(area.TakeTop(row), action);
        return row * HotkeyCount;
    });
}

}  // namespace

void RunHotkeysDialog() {
    // Copies the whole table, collisions included, so that cancelling restores all of it. If only
    // the writing fails, the player is told and the new keys stay in force.
    const auto before = std::to_array(Hotkeys);
    if (!HotkeysDialog().Run())
        std::ranges::copy(before, Hotkeys);
    else if (!WriteConfigFile())
        ShowWriteFailure("hotkeys.txt");
}
