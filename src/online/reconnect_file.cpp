/*
 * Keeps on disk what is needed to return to a lobby: its id, who joined, a label, the game mode
 * and the accounts of the session. Each text is stored as a length of four bytes and then its own
 * bytes; the accounts come last and run to the end of the file, so their number isn't stored. The
 * record comes from the running session or from an entry of the lobby list, and each write
 * replaces the whole file.
 */
#include "online/reconnect_file.h"

#include "core/files/folders.h"
#include "core/log.h"
#include "net/network_session.h"
#include "online/lobby_data.h"
#include "online/lobby_list.h"
#include "online/multiplayer.h"
#include "online/user_management.h"
#include "platform/whole_file.h"

namespace {

// Reading refuses longer texts but Write doesn't measure them, so a record must keep to these
// limits to be readable again.
constexpr uint32_t LongestId = 16383, LongestLabel = 63;

// Lowest byte first, whatever the machine: 258 becomes 2, 1, 0, 0.
void AppendInt(std::string& bytes, uint32_t value) {
    for (int shift = 0; shift < 32; shift += 8) bytes += static_cast<char>(value >> shift);
}

bool TakeInt(std::string_view& bytes, uint32_t& value) {
    if (bytes.size() < 4) return false;
    value = 0;
    // Without the cast a byte above 127 could be widened as a negative number and spoil the higher
    // bits.
    for (int i = 3; i >= 0; i--) value = value << 8 | static_cast<uint8_t>(bytes[i]);
    bytes.remove_prefix(4);
    return true;
}

// The length is checked against what is left, since remove_prefix must not go past the end. After
// a failure the length may already be taken, so the caller has to give up.
bool TakeText(std::string_view& bytes, std::string& text, uint32_t longest) {
    uint32_t length = 0;
    if (!TakeInt(bytes, length) || length > longest || length > bytes.size()) return false;
    text = bytes.substr(0, length);
    bytes.remove_prefix(length);
    return true;
}

void Write(const ReconnectRecord& record) {
    std::string bytes;
    for (const std::string& text : {record.lobbyId, record.joiner, record.label}) {
        AppendInt(bytes, static_cast<uint32_t>(text.size()));
        bytes += text;
    }
    AppendInt(bytes, static_cast<uint32_t>(record.gameMode));
    for (const std::string& account : record.accounts) {
        AppendInt(bytes, static_cast<uint32_t>(account.size()));
        bytes += account;
    }
    if (!ReplaceSmallFile(UserPath(ReconnectFileName), bytes)) LogWarning("%s can't be written\n", ReconnectFileName);
    ForgetReconnectState();
}

// The host comes first, with or without a slot, and is skipped in the loop so as not to appear
// twice. Players who have left are listed too.
std::vector<std::string> ListAccountsOfSession() {
    std::vector<std::string> accounts{Session.layer->GetAccount(Session.hostPeerId)};
    for (const PeerList* peers : {&Session.connectedPeers, &Session.leftPeers})
        for (const NetPeer& peer : *peers)
            if (peer.slot != -1 && peer.peerId != Session.hostPeerId)
                accounts.push_back(Session.layer->GetAccount(peer.peerId));
    return accounts;
}

}  // namespace

std::optional<ReconnectRecord> ReadReconnectFile() {
    // A missing file becomes empty text, on which the first TakeText fails.
    std::string whole = ReadSmallFile(UserPath(ReconnectFileName), 3 * LongestId).value_or("");
    std::string_view bytes = whole;
    ReconnectRecord record;
    uint32_t mode = 0;
    if (!TakeText(bytes, record.lobbyId, LongestId) || !TakeText(bytes, record.joiner, LongestId) ||
        !TakeText(bytes, record.label, LongestLabel) || !TakeInt(bytes, mode))
        return std::nullopt;
    record.gameMode = static_cast<int32_t>(mode);
    // Ends because each account takes at least the four bytes of its length.
    while (!bytes.empty())
        if (!TakeText(bytes, record.accounts.emplace_back(), LongestLabel)) return std::nullopt;
    return record;
}

void WriteReconnectFile() {
    if (const LobbyLayer* layer = GetLobbyLayer())
        Write({PeerIdToText(Session.lobbyId), PeerIdToText(layer->ownPeerId), layer->sessionName, Session.gameMode,
               ListAccountsOfSession()});
}

// A record of another lobby is left alone.
void RenewAccountsOfReconnectFile() {
    std::optional<ReconnectRecord> record = ReadReconnectFile();
    if (!Session.layer || !record || record->lobbyId != PeerIdToText(Session.lobbyId)) return;
    record->accounts = ListAccountsOfSession();
    Write(*record);
}

void WriteReconnectFileForEntry(const LobbyEntry& entry) {
    // A spectator doesn't overwrite a record of the same lobby, which may name him as a player.
    // Whoever has a seat or resumes a saved game gets a new record in any case.
    const bool asPlayer = entry.Status == LobbyOfSavedGame || HasSeatInLobby(entry);
    if (!asPlayer && IsReconnectFileForLobby(entry)) return;
    // Lists just the owner's account; RenewAccountsOfReconnectFile can later put the session's in
    // its place.
    Write({PeerIdToText(entry.listing.lobbyId),
           asPlayer ? PeerIdToText(GetOwnIdentity().Id()) : "spectator",
           entry.Label,
           entry.GameMode,
           {AccountIdOf(entry.listing.ownerKey)}});
}

bool IsReconnectFileForLobby(const LobbyEntry& entry) {
    std::optional<ReconnectRecord> record = ReadReconnectFile();
    return record && record->lobbyId == PeerIdToText(entry.listing.lobbyId);
}
