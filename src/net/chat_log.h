#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// The panel's tabs have the same numbers; PrivateChat + side is the conversation with that side.
enum ChatChannel { ChatToAll = 0, ChatToAllies = 1, ChatToPlayers = 2, ChatToSpectators = 3, PrivateChat = 4 };

constexpr uint32_t AllChatChannels = 0xFFFF;
extern uint32_t ChatChannelMask;  // a bit for each channel that is offered and counted

struct ChatLogEntry {
    int sender = -1;      // the side; -1 for a spectator and for the game itself
    std::string speaker;  // the peer's name; empty for the game itself
    std::string prefix;
    int channel = ChatToAll;
    int recipient = -1;  // of a private entry
    std::string text;
    int64_t uiTick = 0;
    bool unread = true;
    // Whoever draws it wraps it.
    std::vector<std::string> lines;
    float wrapWidth = 0;
};

// At the head of the session's log. Without a name the game itself speaks.
ChatLogEntry& AddChatLogEntry(int channel, int sender, std::string_view name, std::string_view text);
bool ChatEntryInChannel(const ChatLogEntry& entry, int channel);
int CountUnreadChatEntries(int channel = -1);  // -1: of all
