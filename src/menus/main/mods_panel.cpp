#include "menus/main/mods_panel.h"

#include <algorithm>
#include <climits>
#include <cstdlib>
#include <utility>

#include "core/files/mods.h"
#include "core/log.h"
#include "core/text/language.h"
#include "core/text/text_format.h"
#include "graph/color.h"
#include "graph/fonts.h"
#include "menus/game_data.h"
#include "menus/single_player.h"
#include "ui/check_box.h"

namespace {

constexpr int TextSize = 3, ModNameText = 2657;
constexpr int DragPixels = 3;

bool IsListed(const ModRecord& mod) { return !mod.IsMounted && !mod.OwnerMap; }

std::string ShownName(const ModRecord& mod) {
    std::string name =
        HasUIString(mod.StaticSwitch) ? GetUIString(mod.StaticSwitch) : FormatText(GetUIString(ModNameText), mod.Name);
    return mod.Conflict.empty() ? name : FormatText("%s (%s)", name, mod.Conflict);
}

template <class Change>
void ChangeMod(const std::string& name, Change change) {
    if (!PutGameAside()) return;
    ForgetLastGame();
    ModRecord* mod = FindMod(name.c_str());
    if (!mod) return;
    WriteModConfig(ModBackupFile);
    change(*mod);
    WriteModConfig();
    RescanMods();
    ReloadGameData(true, true);
}

}  // namespace

void SwitchMod(const std::string& name) {
    ChangeMod(name, [](ModRecord& mod) { mod.Disabled = !mod.Disabled; });
}

void MoveModBefore(const std::string& name, const std::string& target) {
    ChangeMod(name, [&](ModRecord& moved) {
        int order = 0;
        moved.Order = INT_MAX;
        for (const auto& mod : ModList()) {
            if (!IsListed(*mod) || mod.get() == &moved) continue;
            if (mod->Name == target) moved.Order = order++;
            mod->Order = order++;
        }
    });
}

void LogInstalledMods() {
    LogInfo("Installed extra:\n");
    for (const auto& mod : ModList()) {
        if (!IsModActive(mod.get())) continue;
        LogInfo("+%s %s\n", mod->Kind.c_str(), mod->Name.c_str());
        LogInfo("     path \"%s\"\n", mod->Folder.c_str());
    }
}

void ModsPanel::DrawModEntry(const Box& row, const ModRecord& mod, bool hovered) const {
    Box rest = row;
    Box box = rest.TakeLeft(row.height, MenuUnits(8)).Inset(MenuUnits(8));
    if (mod.Conflict.empty()) BatchCheckBox(box, TickIf(!mod.Disabled));
    Color color = !mod.Conflict.empty() ? PaletteWarning
                  : hovered             ? PaletteHovered
                  : mod.Disabled        ? PaletteDim
                                        : PaletteText;
    rest.width = WholeScreen().width;
    DrawMenuText(rest, ShownName(mod), TextSize, color);
}

void ModsPanel::DrawModsPanel(float x, float y) {
    const float height = MenuUnits(56), mouseY = float(Input.mouse.y);
    m_moved = !m_dragged.empty() && (m_moved || std::abs(Input.mouse.x - m_press.x) > DragPixels ||
                                     std::abs(Input.mouse.y - m_press.y) > DragPixels);
    const float draggedTop = mouseY - m_dragOffsetY;
    m_hovered.clear();
    m_dropTarget.clear();
    for (const auto& mod : ModList()) {
        if (!IsListed(*mod)) continue;
        if (m_moved && mod->Name == m_dragged) {
            DrawModEntry({x + height, draggedTop, 0, height}, *mod, true);
            continue;
        }
        if (m_moved && m_dropTarget.empty() && draggedTop < y + height / 2) {
            m_dropTarget = mod->Name;
            y += height;
        }
        Box row{x, y, 1.5f * height + float(GetTextWidth(ShownName(*mod), TextSize)), height};
        if (row.HasMouse() && !m_moved) m_hovered = mod->Name;
        if (row.HasMouse() && m_dragged.empty()) m_dragOffsetY = mouseY - y;
        DrawModEntry(row, *mod, m_hovered == mod->Name);
        y += height;
    }
}

bool ModsPanel::Handle(const InputRecord& record) {
    if (record.Is(LeftDown) && !m_hovered.empty()) {
        m_dragged = m_hovered;
        m_press = Input.mouse;
        return true;
    }
    if (!record.Is(LeftUp) || m_dragged.empty()) return false;
    const std::string name = std::exchange(m_dragged, {}), target = m_dropTarget;
    PlayMenuSound(SelectSound);
    std::exchange(m_moved, false) ? MoveModBefore(name, target) : SwitchMod(name);
    return true;
}
