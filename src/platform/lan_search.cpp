#include "platform/lan_search.h"

#include <algorithm>
#include <cstdlib>
#include <map>
#include <random>

#include "core/memory/bit_stream.h"
#include "platform/lan_discovery.h"
#include "platform/wire_form.h"

namespace {

constexpr size_t LobbySignatureBytes = 64;
constexpr size_t MostLobbiesOfAMachine = 4;  // nobody fills a search alone
constexpr char SignedLobbyHead[] = "lobby ";

struct Advertisement {
    LobbyListing lobby;
    std::vector<uint32_t> hosts;  // where the owner can be: nobody else can pass off the answer as his own

    void Exchange(BitExchange& form) {
        uint64_t ownerId = IdOfPublicKey(lobby.ownerKey);
        form.As<int64_t>(lobby.lobbyId);
        form.As<int64_t>(ownerId);
        form(lobby.address.port);
        ExchangeTexts(form, lobby.data);
        form(lobby.ownerKey);
        form(lobby.ownersBefore);
        form(lobby.members);
        constexpr size_t HostBits = 32;
        form.List(
            hosts, [](BitExchange& form, uint32_t& host) { form(host); }, HostBits);
    }
};

struct SearchWish {
    std::vector<LobbyFilter> filters;

    void Exchange(BitExchange& form) {
        constexpr size_t LeastFilterBits = 64;
        form.List(
            filters,
            [](BitExchange& form, LobbyFilter& filter) {
                form(filter.key);
                form(filter.least);
                form(filter.most);
            },
            LeastFilterBits);
    }
    bool IsMetBy(const LobbyData& data) const {
        return std::ranges::all_of(filters, [&](const LobbyFilter& filter) {
            if (!data.contains(filter.key)) return false;
            long number = std::strtol(data.at(filter.key).c_str(), nullptr, 10);
            return number >= filter.least && number <= filter.most;
        });
    }
};

std::optional<LobbyListing> ReadAdvertisement(const LanAnswer& answer) {
    if (answer.bytes.size() < LobbySignatureBytes) return std::nullopt;
    const std::string content = answer.bytes.substr(0, answer.bytes.size() - LobbySignatureBytes);
    std::optional<Advertisement> found = FromBytes<Advertisement>(content);
    if (!found || !std::ranges::count(found->hosts, answer.from.host) ||
        !IsSignedBy(found->lobby.ownerKey, SignedLobbyHead + content, answer.bytes.substr(content.size())))
        return std::nullopt;
    found->lobby.address.host = answer.from.host;
    return std::move(found->lobby);
}

}  // namespace

std::vector<std::string> AdvertiseLobby(std::string_view wish, const LobbyListing& lobby, const Identity& owner) {
    if (!FromBytes<SearchWish>(wish).value_or(SearchWish()).IsMetBy(lobby.data)) return {};
    const std::string content = ToBytes(Advertisement{lobby, ListOwnHosts()});
    return {content + owner.Sign(SignedLobbyHead + content)};
}

std::vector<LobbyListing> SearchLanLobbies(const std::vector<LobbyFilter>& filters) {
    std::vector<LanAnswer> answers = AskLan(LanService::Lobbies, ToBytes(SearchWish{filters}));
    std::ranges::shuffle(answers, std::mt19937(std::random_device()()));  // who answers faster has no better chance
    std::vector<LobbyListing> lobbies;
    std::map<uint32_t, size_t> counts;  // of each machine
    for (const LanAnswer& answer : answers) {
        if (lobbies.size() == MostLobbiesOfASearch) break;
        if (counts[answer.from.host] == MostLobbiesOfAMachine) continue;
        std::optional<LobbyListing> lobby = ReadAdvertisement(answer);
        if (!lobby || std::ranges::count_if(lobbies, [&](const LobbyListing& one) { return one.IsSame(*lobby); }))
            continue;
        lobbies.push_back(std::move(*lobby));
        counts[answer.from.host]++;
    }
    return lobbies;
}
