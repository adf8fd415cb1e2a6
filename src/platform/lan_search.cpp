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
        constexpr size_t HostBits = 32;
        form.List(
            hosts, [](BitExchange& form, uint32_t& host) { form(host); }, HostBits);
    }
};

struct Membership {
    uint64_t lobbyId = 0;
    std::string ownerKey, key;

    void Exchange(BitExchange& form) {
        form.As<int64_t>(lobbyId);
        form(ownerKey);
        form(key);
    }
};

struct SearchWish {
    std::vector<LobbyFilter> filters;
    std::string number;  // of this search: what members answered to another one doesn't count

    void Exchange(BitExchange& form) {
        form(number);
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

std::pair<std::string, std::string> SplitSignature(const std::string& bytes) {
    const size_t size = bytes.size() - std::min(bytes.size(), LobbySignatureBytes);
    return {bytes.substr(0, size), bytes.substr(size)};
}

std::optional<LobbyListing> ReadAdvertisement(const LanAnswer& answer) {
    const auto [content, signature] = SplitSignature(answer.bytes);
    std::optional<Advertisement> found = FromBytes<Advertisement>(content);
    if (!found || !std::ranges::count(found->hosts, answer.from.host) ||
        !IsSignedBy(found->lobby.ownerKey, signature, SignedAs::Lobby, content))
        return std::nullopt;
    found->lobby.address.host = answer.from.host;
    return std::move(found->lobby);
}

void NoteMember(const LanAnswer& answer, const std::string& wish, std::vector<LobbyListing>& lobbies) {
    const auto [content, signature] = SplitSignature(answer.bytes);
    const std::optional<Membership> member = FromBytes<Membership>(content);
    if (!member) return;
    const auto lobby = std::ranges::find_if(lobbies, [&](const LobbyListing& one) {
        return one.lobbyId == member->lobbyId && one.ownerKey == member->ownerKey;
    });
    if (lobby != lobbies.end() && !lobby->members.contains(member->key) &&
        IsSignedBy(member->key, signature, SignedAs::Member, content, wish))
        lobby->members.insert(member->key);
}

}  // namespace

std::vector<std::string> AdvertiseLobby(std::string_view wish, const LobbyListing& lobby, const Identity& owner) {
    if (!FromBytes<SearchWish>(wish).value_or(SearchWish()).IsMetBy(lobby.data)) return {};
    const std::string content = ToBytes(Advertisement{lobby, ListOwnHosts()});
    return {content + owner.Sign(SignedAs::Lobby, content)};
}

std::string AdvertiseMember(std::string_view wish, uint64_t lobbyId, const std::string& ownerKey, const Identity& own) {
    const std::string content = ToBytes(Membership{lobbyId, ownerKey, own.PublicKey()});
    return content + own.Sign(SignedAs::Member, content, wish);
}

std::vector<LobbyListing> SearchLanLobbies(const std::vector<LobbyFilter>& filters) {
    const std::string wish = ToBytes(SearchWish{filters, RandomBytes(8)});
    std::vector<LanAnswer> answers = AskLan(LanService::Lobbies, wish);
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
    for (const LanAnswer& answer : answers) NoteMember(answer, wish, lobbies);
    return lobbies;
}
