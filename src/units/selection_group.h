/*
 * Declares the numbered unit groups of all players, the message that carries one changed group,
 * and their text and bit stream forms. Members find their units late, by UID, which is why
 * functions that look at the units need a group they can change. Since members don't own units,
 * ForgetUnitInSelectionGroups has to run before a unit is freed.
 */
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "net/messages/message_form.h"

class BitStream;
class FileStruct;
class Parser;
struct Unit;

// Once the unit is known its own UID counts, and the stored one may lag until the group is next
// written.
struct SelectionGroupMember {
    Unit* unit = nullptr;
    uint32_t uid = 0;  // while the unit isn't known
};

uint32_t UidOf(const SelectionGroupMember& member);

// Units that a player selects by a number. Every process keeps those of all players.
struct SelectionGroup {
    int16_t number = 0;     // 0 to 8 have hotkeys
    // Covers operational members only, so it ages as units come and go; setting it to 0 makes the
    // next comparison work it out again.
    int32_t signature = 0;  // tells selections apart; 0 not worked out
    std::string Name;
    std::vector<SelectionGroupMember> members;
};
using SelectionGroupList = std::vector<std::unique_ptr<SelectionGroup>>;
SelectionGroupList& GetSelectionGroups(int player);

void ClearSelectionGroupByNumber(int number);
SelectionGroup* FindSelectionGroup(int player, int number);
SelectionGroup& FindOrAddGroup(int player, int number);
std::vector<Unit*> GetOperationalMembers(SelectionGroup& group);
void Clear(SelectionGroup& group);
SelectionGroup* FindSelectionGroupForUnits(const std::vector<Unit*>& units);
std::string GetLabel(const SelectionGroup& group);
void UpdateSignature(SelectionGroup& group);

// Every other process keeps it too.
struct SelectionGroupChanges {
    static constexpr GameMessageId Id = ID_SELECTION_GROUP;
    static constexpr bool Timeless = true;
    int player = 0;
    SelectionGroup group{};

    void Form(MessageForm& form);
    void Receive(const MessageSender& sender);
    void Answer(const MessageSender& sender);
};
void Send(const SelectionGroup& group);

void UpkeepSelectionGroups();
void ForgetUnitInSelectionGroups(const Unit& unit);
void FreeAllSelectionGroups();

void WriteSelectionGroups(FileStruct& file);
void ReadSelectionGroups(Parser& reader);
void WriteBits(const SelectionGroup& group, BitStream& stream);
void ReadBits(SelectionGroup& group, BitStream& stream);
void WriteSelectionGroupsBits(BitStream& stream);
void ReadSelectionGroupsBits(BitStream& stream);
