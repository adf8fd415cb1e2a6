/*
 * Marks units as selected, keeps the local player's numbered selection groups, and draws the list
 * of them on the HUD. The selection itself is the Selected flag on each unit: AssignSelectionGroup
 * turns the flagged units into a group's members, and SelectSelectionGroup goes the other way and
 * sets the flags from the members. Both layouts of the list test the mouse while they draw and
 * pass the number under it to SetHoveredSelectionGroup, with -1 for none.
 */
#include "hud/units/group_selection.h"

#include <algorithm>

#include "core/hotkeys.h"
#include "core/text/language.h"
#include "core/text/text_format.h"
#include "graph/batch2d.h"
#include "graph/color.h"
#include "graph/display.h"
#include "graph/fonts.h"
#include "graph/text.h"
#include "hud/hud.h"
#include "hud/units/selection.h"
#include "menus/tutorial/tutorial.h"
#include "net/message_queue.h"
#include "net/messages/unit_supply.h"
#include "rules/missiles/values.h"
#include "rules/weapons/weapon_config.h"
#include "session/view/game_keys.h"
#include "session/view/order_input.h"
#include "state/units/unit.h"
#include "state/units/unit_group.h"
#include "state/world_state.h"
#include "ui/cursors.h"
#include "ui/input.h"
#include "units/hosting/supply.h"
#include "units/selection_group.h"
#include "units/unit_queries.h"
#include "warplan/strategic_plan.h"

// The configuration has a weapon that must be built, of which the unit hasn't all.
static bool LacksCostlyWeapon(const Unit& unit) {
    // A count that differs at all is a lack: if the configuration wants 4 of a costly type and the
    // unit's entry holds 3, the result is true. ConfigUsed is dereferenced here, so the caller
    // must have tested it.
    return std::ranges::any_of(GetMissilesForUnit(*unit.ConfigUsed, unit), [&](const MissileLoadEntry& wanted) {
        return GetProjectedValue(*wanted.type, ProductionCostProperty, unit.Owner) > 0 &&
               std::ranges::none_of(unit.Missiles, [&](const MissileLoadEntry& loaded) {
                   return loaded.type == wanted.type && loaded.Count == wanted.Count;
               });
    });
}

void Select(Unit& unit, bool refill) {
    unit.Selected = true;
    // The test of ConfigUsed has to stay before LacksCostlyWeapon, which reads through it.
    if (refill && unit.Owner == LocalPlayer && !unit.City && !unit.MissileType && unit.ConfigUsed &&
        !IsApplyingMessages() && CanReachWeaponStockpile(unit) && LacksCostlyWeapon(unit))
        RequestRefill(unit, false, false);
    const auto uid = static_cast<int32_t>(unit.UID);
    RaiseTutorialEvent("SELECTED", uid);
    RaiseTutorialEventInt("SELECTED", uid, uid);
}

bool SelectAllUnits() {
    bool any = false;
    // The flag is set directly and not through Select, so this raises no tutorial event and asks
    // for no refill. Units selected before stay selected.
    for (const UnitNode& node : GetCurrentWorld()->units)
        if (node.unit->Owner == LocalPlayer && IsOperational(*node.unit)) any = node.unit->Selected = true;
    return any;
}

void SelectMembers(const UnitGroup& group) {
    if (group.leader) Select(*group.leader, true);
    for (const UnitGroupMember& member : group.members) Select(*member.unit, true);
}

int AssignSelectionGroup(int number) {
    if (LocalPlayer < 0) return number;
    // If groups 0 and 1 exist and a plan still names 2, the loop ends at 3.
    if (number == -1)  // a plan for a group that is gone isn't meant for the new one
        for (number = 0; FindSelectionGroup(LocalPlayer, number) || IsSelectionGroupInPlan(number);) number++;
    const std::vector<Unit*> selection = GetSelectedUnitList();
    SelectionGroup& group = FindOrAddGroup(LocalPlayer, number);
    // A copy and not a reference: the old name and members are compared at the end, after the
    // group has been refilled.
    const SelectionGroup before = group;
    group.members.clear();
    group.signature = 0;
    SelectionGroup* same = FindSelectionGroupForUnits(selection);
    // A group of just these units exists already, so this one takes its place: it gets the name,
    // and plans that named the old number now name the new one. The old group is cleared last,
    // because its name and number are read first.
    if (same && same->members.size() == selection.size()) {
        group.Name = same->Name;
        RenumberSelectionGroupInPlans(same->number, number);
        Clear(*same);
    }
    for (Unit* unit : selection) group.members.push_back({unit, unit->UID});
    // Storing the same selection again under its number changes neither the name nor the UIDs, so
    // it sends no message here.
    if (group.Name != before.Name || !std::ranges::equal(group.members, before.members, {}, UidOf, UidOf)) Send(group);
    return number;
}

bool SelectSelectionGroup(int number) {
    SelectionGroup* group = FindSelectionGroup(LocalPlayer, number);
    if (!group) return false;
    // The old selection goes even if no member turns out to be operational. The player then gets a
    // text with the group's label, and the result is still true, because the group exists.
    if (!IsShiftDown()) ClearUnitSelection();
    const std::vector<Unit*> units = GetOperationalMembers(*group);
    for (Unit* unit : units) unit->Selected = true;
    constexpr int AllAboardText = 4894;
    if (units.empty()) CommentClick(FormatText(GetUIString(AllAboardText), GetLabel(*group)));
    return true;
}

static std::string GetKey(const SelectionGroup& group) {
    constexpr int GroupsWithKeys = 9;
    // Numbers 0 to 8 have a key, which needs the nine hotkeys to follow one another from
    // FirstSelectGroupHotkey.
    const bool hasKey = group.number >= 0 && group.number < GroupsWithKeys;
    return hasKey ? GetHotkeyText(FirstSelectGroupHotkey + group.number) : "";
}

// The key stands before the name: behind it, it would look like a number of units.
static std::string GetLabelWithKey(const SelectionGroup& group) {
    const std::string label = GetLabel(group), key = GetKey(group);
    // With the key 3, "Tanks" becomes "3: Tanks", while "Group 3" stays as it is. The space in the
    // test keeps "Group 13" from passing as a label that ends with the key.
    return key.empty() || label.ends_with(" " + key) ? label : key + ": " + label;
}

// While units wait for orders the map is needed: a row of keys, with the name of the one under the mouse.
static float DrawGroupKeys(float left, float bottom) {
    constexpr int size = 4;
    std::vector<const SelectionGroup*> groups;
    for (const auto& group : GetSelectionGroups(LocalPlayer)) groups.push_back(group.get());
    std::ranges::sort(groups, {}, &SelectionGroup::number);
    const float line = static_cast<float>(GetFontLineHeight(size)), side = 1.4f * line, top = bottom - side;
    int hovered = -1;
    float x = left;
    for (const SelectionGroup* group : groups) {
        // Without a key the number is shown counted from one, so group 9 reads 10.
        const std::string key = GetKey(*group), text = key.empty() ? std::to_string(group->number + 1) : key;
        const float textWidth = static_cast<float>(GetTextWidth(text, size)), width = std::max(side, textWidth + line);
        const bool isHovered = IsMouseOverRect(x, top, width, side);
        BatchFilledRect(x, top, x + width - 1, bottom, ScaledColor(PaletteInk, 0.85f));
        SetDrawColor(isHovered ? PaletteHovered : PaletteText);
        QueueOutlinedText(x + (width - textWidth) / 2, top + 0.2f * line, text, size);
        if (isHovered) {
            hovered = group->number;
            QueueOutlinedText(x, top - 1.1f * line, GetLabel(*group), size);
        }
        x += width;
    }
    SetHoveredSelectionGroup(hovered);
    return top;
}

float DrawSelectionGroupList(float left, float bottomOffset) {
    const float bottom = GetDiplomacyPanelTop() + bottomOffset;
    const SelectionGroupList& groups = GetSelectionGroups(LocalPlayer);
    if (std::ranges::any_of(groups, [](const auto& group) { return group->members.empty(); })) UpkeepSelectionGroups();
    if (GetSelectedUnit() && !groups.empty()) return DrawGroupKeys(left, bottom - 64 * UIScale.y);
    int size = 4;
    auto rowHeight = [&] { return 1.5f * static_cast<float>(GetFontLineHeight(size)); };
    // Both lambdas read size when they are called, so each step down in the loop moves the top. On
    // a display 1000 high the font shrinks until the list starts at 600 or lower, or size 0 is
    // reached.
    auto top = [&] { return bottom - static_cast<float>(groups.size()) * rowHeight() - 64 * UIScale.y; };
    while (size > 0 && top() < 0.6f * static_cast<float>(DisplaySize.height)) size--;

    int hovered = -1;
    float y = top();
    for (const auto& group : groups) {
        const std::string label = GetLabelWithKey(*group);
        const float line = static_cast<float>(GetFontLineHeight(size)), middle = y + rowHeight() / 2;
        const float width = 1.3f * line + static_cast<float>(GetTextWidth(label, size));
        BatchFilledRect(left, y, left + width, y + rowHeight() - 1, ScaledColor(PaletteInk, 0.85f));
        if (IsMouseOverRect(left, y, width, rowHeight())) {
            hovered = group->number;
            BatchTriangle(left + 0.2f * line, middle - 0.3f * line, left + 0.2f * line, middle + 0.3f * line,
                          left + 0.7f * line, middle, PaletteHovered);
        }
        SetDrawColor(hovered == group->number ? PaletteHovered : PaletteText);
        QueueOutlinedText(left + line, middle - line / 2, label, size);
        y += rowHeight();
    }
    SetHoveredSelectionGroup(hovered);
    return top();
}
