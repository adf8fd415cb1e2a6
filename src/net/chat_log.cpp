/*
 * Keeps the session's chat log, newest entry first, and tells which entries belong to a
 * conversation or are still unread.
 */
#include "net/chat_log.h"

#include <algorithm>

#include "core/text/language.h"
#include "core/ui_clock.h"
#include "net/network_session.h"
#include "state/count_limits.h"
#include "state/player.h"

uint32_t ChatChannelMask = AllChatChannels;

ChatLogEntry& AddChatLogEntry(int channel, int sender, std::string_view name, std::string_view text) {
    constexpr int GameSpeaksText = 2300;
    // Makes room at the back, where the oldest line is, so the log stays within MostChatLines.
    if (Session.chatLog.size() >= MostChatLines) Session.chatLog.pop_back();
    ChatLogEntry& entry = Session.chatLog.emplace_front();
    entry.sender = sender;
    entry.speaker = name;
    entry.prefix = name.empty() ? std::string(GetUIString(GameSpeaksText)) + " " : "[" + std::string(name) + "] ";
    entry.channel = channel;
    entry.text = text;
    entry.uiTick = UITick;
    return entry;
}

bool ChatEntryInChannel(const ChatLogEntry& entry, int channel) {
    if (channel < PrivateChat) return entry.channel == channel;
    // With PrivateChat at 4, channel 6 is the conversation with side 2, in either direction.
    int other = channel - PrivateChat;
    return entry.channel == PrivateChat && ((entry.recipient == other && entry.sender == LocalPlayer) ||
                                            (entry.recipient == LocalPlayer && entry.sender == other));
}

int CountUnreadChatEntries(int channel) {
    return static_cast<int>(std::ranges::count_if(Session.chatLog, [&](const ChatLogEntry& entry) {
        // A private entry has no bit of its own and counts when there is a local player.
        bool offered = entry.channel == PrivateChat ? LocalPlayer != -1 : ChatChannelMask >> entry.channel & 1;
        return entry.unread && offered && (channel == -1 || ChatEntryInChannel(entry, channel));
    }));
}
