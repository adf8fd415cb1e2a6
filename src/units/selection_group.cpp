#include "units/selection_group.h"

#include <algorithm>

#include "core/bit_stream.h"
#include "core/file.h"
#include "core/hotkeys.h"
#include "core/language.h"
#include "core/text_exchange.h"
#include "graph/batch2d.h"
#include "graph/color.h"
#include "graph/display.h"
#include "graph/fonts.h"
#include "graph/text.h"
#include "hud/hud.h"
#include "hud/selection.h"
#include "menus/tutorial.h"
#include "net/message_kinds.h"
#include "net/message_queue.h"
#include "net/network_frame.h"
#include "net/network_layer.h"
#include "net/network_session.h"
#include "net/unit_supply_messages.h"
#include "rules/missile_values.h"
#include "rules/weapon_config.h"
#include "session/game_keys.h"
#include "session/order_input.h"
#include "session/world_state.h"
#include "ui/input.h"
#include "units/supply.h"
#include "units/unit.h"
#include "units/unit_display.h"
#include "units/unit_queries.h"

namespace {

constexpr int GroupText = 3302;
constexpr int GroupsWithKeys = 9;
constexpr size_t MaxNameLength = 64;

std::array<SelectionGroupList, MaxPlayers> Groups;

uint32_t UidOf(const SelectionGroupMember& member) { return member.unit ? member.unit->UID : member.uid; }

std::vector<Unit*> OperationalOnes(std::vector<Unit*> units) {
    std::erase_if(units, [](const Unit* unit) { return !unit || !IsOperational(*unit); });
    return units;
}

std::vector<Unit*> GetOperationalMembers(SelectionGroup& group) {
    std::vector<Unit*> units;
    for (SelectionGroupMember& member : group.members) {
        if (!member.unit) member.unit = FindUnitByUID(member.uid);
        units.push_back(member.unit);
    }
    return OperationalOnes(std::move(units));
}

int32_t SignatureOf(const std::vector<Unit*>& units) {
    uint32_t sum = 0;
    for (const Unit* unit : units) sum += unit->UID >> 3;
    return static_cast<int32_t>(sum);
}

bool Matches(SelectionGroup& group, const std::vector<Unit*>& operational) {
    if (!group.signature) UpdateSignature(group);
    return group.signature == SignatureOf(operational) &&
           std::ranges::is_permutation(GetOperationalMembers(group), operational);
}

SelectionGroup& FindOrAddGroup(int player, int number) {
    if (SelectionGroup* group = FindSelectionGroup(player, number)) return *group;
    Groups[player].push_back(std::make_unique<SelectionGroup>());
    Groups[player].back()->number = static_cast<int16_t>(number);
    return *Groups[player].back();
}

void Clear(SelectionGroup& group) {
    group.members.clear();
    group.signature = 0;
    Send(group);
}

void Exchange(BitExchange form, SelectionGroup& group) {
    form.As<uint16_t>(group.number);
    form(group.Name);
    auto count = static_cast<uint16_t>(group.members.size());
    form(count);
    if (!form.Writing()) {
        group.Name.resize(std::min(group.Name.size(), MaxNameLength));
        group.members.assign(std::min<size_t>(count, form.Stream().BitsLeft() / 32), {});
        group.signature = 0;
    }
    for (SelectionGroupMember& member : group.members) {
        member.uid = UidOf(member);
        form(member.uid);
    }
}

void Exchange(TextExchange& form, int& player, SelectionGroup& group) {
    form.Line("Selection_Group % % ", player, group.number);
    form.Optional(!group.Name.empty(), "Name % ", group.Name);
    form.Items(group.members, "uid", [&](SelectionGroupMember& member) {
        member.uid = UidOf(member);
        form.Line(" uid %", member.uid);
    });
    form.Line("\n");
}

// The configuration has a weapon that must be built, of which the unit hasn't all.
bool LacksCostlyWeapon(const Unit& unit) {
    return std::ranges::any_of(GetMissilesForUnit(*unit.ConfigUsed, unit), [&](const MissileLoadEntry& wanted) {
        return GetProjectedValue(*wanted.type, ProductionCostProperty, unit.Owner) > 0 &&
               std::ranges::none_of(unit.Missiles, [&](const MissileLoadEntry& loaded) {
                   return loaded.type == wanted.type && loaded.Count == wanted.Count;
               });
    });
}

}  // namespace

void Select(Unit& unit, bool refill) {
    unit.Selected = true;
    if (refill && unit.Owner == LocalPlayer && !unit.City && !unit.MissileType && unit.ConfigUsed &&
        !IsApplyingMessages() && CanReachWeaponStockpile(unit) && LacksCostlyWeapon(unit))
        RequestRefill(unit, false, false);
    const auto uid = static_cast<int32_t>(unit.UID);
    RaiseTutorialEvent("SELECTED", uid);
    RaiseTutorialEventInt("SELECTED", uid, uid);
}

bool SelectAllUnits() {
    bool any = false;
    for (const UnitNode& node : GetCurrentWorld()->units)
        if (node.unit->Owner == LocalPlayer && IsOperational(*node.unit)) any = node.unit->Selected = true;
    return any;
}

SelectionGroupList& GetSelectionGroups(int player) {
    static SelectionGroupList ofSpectators;
    return player >= 0 && player < MaxPlayers ? Groups[player] : ofSpectators;
}

SelectionGroup* FindSelectionGroup(int player, int number) {
    for (const auto& group : GetSelectionGroups(player))
        if (group->number == static_cast<int16_t>(number)) return group.get();
    return nullptr;
}

SelectionGroup* FindSelectionGroupForUnits(const std::vector<Unit*>& units) {
    const std::vector<Unit*> operational = OperationalOnes(units);
    for (const auto& group : GetSelectionGroups(LocalPlayer))
        if (!operational.empty() && Matches(*group, operational)) return group.get();
    return nullptr;
}

int AssignSelectionGroup(int number) {
    if (LocalPlayer < 0) return number;
    if (number == -1)
        for (number = 0; FindSelectionGroup(LocalPlayer, number);) number++;
    const std::vector<Unit*> selection = GetSelectedUnitList();
    SelectionGroup& group = FindOrAddGroup(LocalPlayer, number);
    const SelectionGroup before = group;
    group.members.clear();
    group.signature = 0;
    if (SelectionGroup* same = FindSelectionGroupForUnits(selection)) {
        group.Name = same->Name;
        Clear(*same);
    }
    for (Unit* unit : selection) group.members.push_back({unit, unit->UID});
    if (group.Name != before.Name || !std::ranges::equal(group.members, before.members, {}, UidOf, UidOf)) Send(group);
    return number;
}

bool SelectSelectionGroup(int number) {
    SelectionGroup* group = FindSelectionGroup(LocalPlayer, number);
    if (!group) return false;
    if (!IsShiftDown()) ClearUnitSelection();
    for (Unit* unit : GetOperationalMembers(*group)) unit->Selected = true;
    return true;
}

void ClearSelectionGroupByNumber(int number) {
    if (SelectionGroup* group = FindSelectionGroup(LocalPlayer, number)) Clear(*group);
}

std::string GetLabel(const SelectionGroup& group) {
    return group.Name.empty() ? GetUIString(GroupText) + (" " + std::to_string(group.number + 1)) : group.Name;
}

std::string GetLabelWithKey(const SelectionGroup& group) {
    if (group.number < 0 || group.number >= GroupsWithKeys) return GetLabel(group);
    return GetLabel(group) + " (" + GetHotkeyText(FirstSelectGroupHotkey + group.number) + ")";
}

void UpdateSignature(SelectionGroup& group) { group.signature = SignatureOf(GetOperationalMembers(group)); }

void Send(const SelectionGroup& group) {
    if (!IsNetworkGame() || LocalPlayer < 0) return;
    BitStream stream;
    stream.WriteByte(ID_SELECTION_GROUP);
    stream.WriteUInt32(static_cast<uint32_t>(LocalPlayer));
    stream.WriteUInt32(static_cast<uint32_t>(group.number));
    WriteBits(group, stream);
    Session.isHost ? Session.layer->SendToAll(stream) : SendToHost(stream);
}

void ApplyReceivedSelectionGroup(int player, int number, BitStream& stream) {
    if (player >= 0 && player < MaxPlayers && player != LocalPlayer) ReadBits(FindOrAddGroup(player, number), stream);
}

void UpkeepSelectionGroups() {
    std::erase_if(GetSelectionGroups(LocalPlayer), [](const auto& group) {
        UpdateSignature(*group);
        std::erase_if(group->members, [](const auto& member) { return !member.unit || !IsAlive(*member.unit); });
        if (group->members.size() >= 2) return false;
        CloseRenameForGroup(group->number);
        return true;
    });
}

void ForgetUnitInSelectionGroups(const Unit& unit) {
    for (const SelectionGroupList& groups : Groups)
        for (const auto& group : groups)
            std::erase_if(group->members, [&](const SelectionGroupMember& member) { return member.unit == &unit; });
}

void FreeAllSelectionGroups() { Groups = {}; }

void WriteSelectionGroups(FileStruct& file) {
    TextExchange form(file);
    for (int player = 0; player < MaxPlayers; player++)
        for (const auto& group : Groups[player]) Exchange(form, player, *group);
}

void ReadSelectionGroups(Parser& reader) {
    FreeAllSelectionGroups();
    TextExchange form(reader);
    while (form.Begins("Selection_Group")) {
        int player = -1;
        auto group = std::make_unique<SelectionGroup>();
        Exchange(form, player, *group);
        group->Name.resize(std::min(group->Name.size(), MaxNameLength));
        UpdateSignature(*group);
        if (player >= 0 && player < MaxPlayers) Groups[player].push_back(std::move(group));
    }
}

void WriteBits(const SelectionGroup& group, BitStream& stream) {
    SelectionGroup copy = group;
    Exchange(BitExchange::Writer(stream), copy);
}

void ReadBits(SelectionGroup& group, BitStream& stream) { Exchange(BitExchange::Reader(stream), group); }

void WriteSelectionGroupsBits(BitStream& stream) {
    for (const SelectionGroupList& groups : Groups) {
        stream.WriteUInt16(static_cast<uint16_t>(groups.size()));
        for (const auto& group : groups) WriteBits(*group, stream);
    }
}

void ReadSelectionGroupsBits(BitStream& stream) {
    FreeAllSelectionGroups();
    for (SelectionGroupList& groups : Groups) {
        uint16_t count = 0;
        stream.ReadUInt16(count);
        while (groups.size() < count && !stream.Exhausted())
            ReadBits(*groups.emplace_back(std::make_unique<SelectionGroup>()), stream);
    }
}

float DrawSelectionGroupList(float left, float bottomOffset) {
    const float bottom = GetDiplomacyPanelTop() + bottomOffset;
    const SelectionGroupList& groups = GetSelectionGroups(LocalPlayer);
    int size = 4;
    auto rowHeight = [&] { return 1.5f * static_cast<float>(GetFontLineHeight(size)); };
    auto top = [&] { return bottom - static_cast<float>(groups.size()) * rowHeight() - 64 * UIScale.y; };
    while (size > 0 && top() < 0.6f * static_cast<float>(DisplaySize.height)) size--;

    int hovered = -1;
    float y = top();
    for (const auto& group : groups) {
        const std::string label = GetLabelWithKey(*group);
        const float line = static_cast<float>(GetFontLineHeight(size)), middle = y + rowHeight() / 2;
        if (IsMouseOverRect(left, y, line + static_cast<float>(GetTextWidth(label, size)), rowHeight())) {
            hovered = group->number;
            BatchTriangle(left + 0.2f * line, middle - 0.3f * line, left + 0.2f * line, middle + 0.3f * line,
                          left + 0.7f * line, middle, PaletteHovered);
        }
        SetDrawColor(hovered == group->number ? PaletteHovered : PaletteText);
        QueueOutlinedText(left + line, middle - line / 2, label, size);
        y += rowHeight();
    }
    SetHoveredSelectionGroup(hovered);
    const float listTop = top();
    if (std::ranges::any_of(groups, [](const auto& group) { return group->members.empty(); })) UpkeepSelectionGroups();
    return listTop;
}
