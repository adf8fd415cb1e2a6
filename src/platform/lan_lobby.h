#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "platform/identity.h"
#include "platform/lan_socket.h"

// Players who have come together on a local network. Every member is connected to the lobby's owner alone, and each of
// the two has proved his identity to the other. When the owner goes, the oldest member takes his place and the others
// connect there. A member that merely can't reach the owner never takes it by itself. Where the network falls apart
// into groups that go on, each owner looks for those he misses: soon there is one lobby under an id again, not two.
// Everybody says for himself in which of them he is, so nobody can draw the others into his own.

using LobbyData = std::map<std::string, std::string>;  // set by the owner, read by everybody

// With a password lock under this key, newcomers need the password.
inline constexpr char LobbyPasswordKey[] = "PASSWORD";
// The ids of those who decide which of two groups goes on, each between blanks. Without it all do.
inline constexpr char LobbyPlayersKey[] = "PLAYERS";
constexpr size_t LargestOwnerMessage = size_t{64} << 20, LargestMemberMessage = size_t{1} << 20;

struct LobbyListing {
    uint64_t lobbyId = 0;
    std::string ownerKey;
    LanAddress address;
    LobbyData data;
    std::set<std::string> members{};  // the keys of those who have answered that they are in it

    // Anybody can name the lobby's id; only the owner can answer under his key.
    bool IsSame(const LobbyListing& other) const { return lobbyId == other.lobbyId && ownerKey == other.ownerKey; }
};

// The number under a key of the lobby's data lies between the two, or is one of them.
struct LobbyFilter {
    std::string key;
    int32_t least = 0, most = INT32_MAX;
};
// Only lobbies that pass all filters answer. Takes half a second.
constexpr size_t MostLobbiesOfASearch = 50;
std::vector<LobbyListing> SearchLanLobbies(const std::vector<LobbyFilter>& filters = {});

struct LobbyEvent {
    enum Kind {
        Entered,
        Lost,  // refused, removed or cut off; nothing follows
        Message,
        MemberLeft,
    };
    Kind kind = Lost;
    uint64_t member = 0;  // who sent or left
    uint64_t owner = 0;   // from this event on
    std::string bytes{};
};

// A thread of its own moves the bytes, so a member that is busy holds nobody up. Any thread may use it.
class LanLobby {
  public:
    // Both answer with the event Entered or Lost.
    explicit LanLobby(const Identity& own);
    LanLobby(const Identity& own, const LobbyListing& lobby, std::string_view password);
    ~LanLobby();  // leaves, after what was sent

    bool IsLost() const;  // of a new one it is known at once
    uint64_t Id() const;
    int64_t Time() const;  // the owner's, in seconds since 1970
    std::optional<LobbyEvent> TakeEvent();
    // So long a link may be silent; then a member calls the owner for as long again before it gives him up. He goes on
    // where he was when he gets through in time.
    void SetLongestSilence(LanClock::duration silence);
    struct LineState {
        LanClock::duration delay{};    // of the oldest that was sent to him and hasn't arrived
        LanClock::duration backlog{};  // of the oldest that still waits here, as his line takes no more
        LanClock::duration silence{};  // since anything came from him
    };
    LineState GetLineState(uint64_t member) const;
    std::string KeyOf(uint64_t member) const;  // his public key, also when he has left; empty for a stranger

    // The owner reaches every member, a member the owner.
    bool Send(uint64_t member, std::string_view bytes);

    std::vector<uint64_t> ListMembers(LanClock::duration time) const;  // the others, who have been in it for so long

    // For the owner.
    void SetData(const std::string& key, const std::string& value);
    void Remove(uint64_t member);

  private:
    class Service;
    std::unique_ptr<Service> m_service;
};
