/*
 * Keeps numbered groups of units for each player and carries them between processes, saved text
 * and bit streams. One table indexed by player owns the groups, and their members point at units
 * directly or hold a UID until the unit is looked up. UIDs are what gets written, so pointers are
 * found again on first use after reading. A selection is matched to a group by a cheap signature
 * first and by the units themselves after that. A local change leaves through Send, and the
 * receiving process replaces its copy of the group.
 */
#include "units/selection_group.h"

#include <algorithm>

#include "core/files/file.h"
#include "core/memory/bit_stream.h"
#include "core/text/language.h"
#include "core/text/text.h"
#include "core/text/text_exchange.h"
#include "net/message_delivery.h"
#include "net/message_queue.h"
#include "net/messages/kinds.h"
#include "net/network_game.h"
#include "net/network_layer.h"
#include "net/network_session.h"
#include "state/count_limits.h"
#include "state/units/unit.h"
#include "state/units/unit_lookup.h"
#include "state/world_events.h"
#include "state/world_state.h"
#include "units/unit_queries.h"

namespace {

constexpr int GroupText = 3302;
constexpr size_t MaxNameLength = 64;

ByPlayer<SelectionGroupList> Groups;

std::vector<Unit*> OperationalOnes(std::vector<Unit*> units) {
    std::erase_if(units, [](const Unit* unit) { return !unit || !IsOperational(*unit); });
    return units;
}

// The sum doesn't depend on order, so the same units picked in another sequence give the same
// value. It is only a hint: UIDs 8 and 16 add up to 1 + 2 = 3, just as a single UID 24 does.
// Adding unsigned lets large sums wrap without undefined behaviour.
int32_t SignatureOf(const std::vector<Unit*>& units) {
    uint32_t sum = 0;
    for (const Unit* unit : units) sum += unit->UID >> 3;
    return static_cast<int32_t>(sum);
}

// A signature of 0 is worked out here before it is compared. Since different units can share a
// sum, equal signatures are confirmed by comparing the units, in any order.
bool Matches(SelectionGroup& group, const std::vector<Unit*>& operational) {
    if (!group.signature) UpdateSignature(group);
    return group.signature == SignatureOf(operational) &&
           std::ranges::is_permutation(GetOperationalMembers(group), operational);
}

// One routine serves both directions, so the order of fields is the format. When reading, the
// members are made from the count first, and the loop then fills them.
void Exchange(BitExchange form, SelectionGroup& group) {
    form.As<uint16_t>(group.number);
    form(group.Name);
    auto count = static_cast<uint16_t>(group.members.size());
    form(count);
    if (!form.Writing()) {
        group.Name = TakeLine(group.Name, MaxNameLength);
        // A member is counted as 32 bits, so a count beyond what the stream can still hold is cut.
        // With 96 bits left and a count of 500, three members are made.
        group.members.assign(std::min<size_t>(count, form.Stream().BitsLeft() / 32), {});
        group.signature = 0;
    }
    for (SelectionGroupMember& member : group.members) {
        member.uid = UidOf(member);
        form(member.uid);
    }
}

// The player is part of the text line here, whereas the bit stream tells players apart by position
// alone.
void Exchange(TextExchange& form, int& player, SelectionGroup& group) {
    form.Line("Selection_Group % % ", player, group.number);
    form.Optional(!group.Name.empty(), "Name % ", group.Name);
    form.Items(group.members, "uid", [&](SelectionGroupMember& member) {
        member.uid = UidOf(member);
        form.Line(" uid %", member.uid);
    });
    form.Line("\n");
}

}  // namespace

std::vector<Unit*> GetOperationalMembers(SelectionGroup& group) {
    std::vector<Unit*> units;
    for (SelectionGroupMember& member : group.members) {
        // The pointer is kept in the group, so later calls skip the lookup. A UID that isn't found
        // stays null, is left out of the result and is tried again next time.
        if (!member.unit) member.unit = FindUnitByUID(member.uid);
        units.push_back(member.unit);
    }
    return OperationalOnes(std::move(units));
}

uint32_t UidOf(const SelectionGroupMember& member) { return member.unit ? member.unit->UID : member.uid; }

SelectionGroupList& GetSelectionGroups(int player) {
    // Numbers outside the table, negative ones included, share this list, so callers get a valid
    // reference without checking.
    static SelectionGroupList ofSpectators;
    return player >= 0 && player < MaxPlayers ? Groups[player] : ofSpectators;
}

SelectionGroup* FindSelectionGroup(int player, int number) {
    for (const auto& group : GetSelectionGroups(player))
        if (group->number == static_cast<int16_t>(number)) return group.get();
    return nullptr;
}

SelectionGroup& FindOrAddGroup(int player, int number) {
    if (SelectionGroup* group = FindSelectionGroup(player, number)) return *group;
    // Groups live on the heap, so references to them survive when the list grows.
    Groups[player].push_back(std::make_unique<SelectionGroup>());
    Groups[player].back()->number = static_cast<int16_t>(number);
    return *Groups[player].back();
}

// A group of five with two not operational matches a selection of the other three. A group whose
// member count equals the selection's is preferred, even if it comes later; otherwise the first
// match is returned. An empty selection matches nothing.
SelectionGroup* FindSelectionGroupForUnits(const std::vector<Unit*>& units) {
    const std::vector<Unit*> operational = OperationalOnes(units);
    SelectionGroup* found = nullptr;
    for (const auto& group : GetSelectionGroups(LocalPlayer)) {
        if (operational.empty() || !Matches(*group, operational)) continue;
        if (group->members.size() == operational.size()) return group.get();
        if (!found) found = group.get();  // some of it are aboard
    }
    return found;
}

void Clear(SelectionGroup& group) {
    group.members.clear();
    group.signature = 0;
    Send(group);
}

void ClearSelectionGroupByNumber(int number) {
    if (SelectionGroup* group = FindSelectionGroup(LocalPlayer, number)) Clear(*group);
}

std::string GetLabel(const SelectionGroup& group) {
    return group.Name.empty() ? GetUIString(GroupText) + (" " + std::to_string(group.number + 1)) : group.Name;
}

void UpdateSignature(SelectionGroup& group) { group.signature = SignatureOf(GetOperationalMembers(group)); }

void SelectionGroupChanges::Form(MessageForm& form) {
    int32_t number = group.number;
    form.LongSpeaker(player);
    // The number travels ahead of the fields at full width and replaces the one in the group. The
    // range test uses this wide value, so 65536 can't pass as group 0 after the cast.
    form(number);
    if (form.Glances()) return;
    Exchange(form.Fields(), group);
    if (!form.Writing()) group.members.resize(std::min(group.members.size(), MostSelected));
    group.number = static_cast<int16_t>(number);
    form.Require(number >= 0 && number < MostSelectionGroups);
}
void SelectionGroupChanges::Receive(const MessageSender&) {
    // The local player's own groups are left alone, so a change that comes back can't undo a newer
    // local one.
    if (player != LocalPlayer) FindOrAddGroup(player, group.number) = group;
}
void SelectionGroupChanges::Answer(const MessageSender& sender) {
    Receive(sender);
    Tell(*this);
}

void Send(const SelectionGroup& group) {
    if (!IsNetworkGame() || LocalPlayer < 0) return;
    const SelectionGroupChanges change{LocalPlayer, group};
    Session.isHost ? Tell(change) : SendToHost(Encode(change));
}

void UpkeepSelectionGroups() {
    std::erase_if(GetSelectionGroups(LocalPlayer), [](const auto& group) {
        // This must come before members are removed, because it also looks up the units of members
        // that have only a UID. In the other order, groups just read would lose all their members.
        UpdateSignature(*group);
        std::erase_if(group->members, [](const auto& member) { return !member.unit || !IsAlive(*member.unit); });
        if (group->members.size() >= 2) return false;
        // The number is reported while the group still exists; erase_if destroys it after the
        // lambda returns true.
        Happened.selectionGroupGone(group->number);
        return true;
    });
}

// Members hold plain pointers, so the unit has to leave the groups of all players before its
// memory goes.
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
        group->Name = TakeLine(group->Name, MaxNameLength);
        UpdateSignature(*group);
        // A group with a player outside the table is still read to its end, so that the next one
        // parses, and is then dropped.
        if (player >= 0 && player < MaxPlayers) Groups[player].push_back(std::move(group));
    }
}

void WriteBits(const SelectionGroup& group, BitStream& stream) {
    // Exchange needs a group it can change, as it refreshes the UIDs even when writing.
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

// The stream holds a count for each player but no player number, so writer and reader must go
// through the table in the same order. The loop also ends when the stream runs out, whatever the
// count says.
void ReadSelectionGroupsBits(BitStream& stream) {
    FreeAllSelectionGroups();
    for (SelectionGroupList& groups : Groups) {
        uint16_t count = 0;
        stream.ReadUInt16(count);
        while (groups.size() < count && !stream.Exhausted())
            ReadBits(*groups.emplace_back(std::make_unique<SelectionGroup>()), stream);
    }
}
