#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/identity.h"

class LanBeacon;

// What a player publishes about himself.
struct Account {
    struct Statistic {
        int32_t value = 0;
        int64_t since = 0;  // of two equal values the older ranks first
    };

    std::string id;
    int64_t version = 0;  // grows with every change
    std::string name;
    std::map<std::string, Statistic> statistics;
    std::map<std::string, std::string> data;

    void SetStatistic(const std::string& statistic, int32_t value);
};

struct RankedAccount {
    std::string id, name;
    int32_t value = 0;
    int position = 0;  // from 0
};

// The folder is made when it is missing. Gives what keeps accounts out of it.
std::error_code OpenAccountFolder(const std::string& folder);

// There is no server. Every program keeps the accounts that it has heard of in a folder, and hands them on to others on
// the local network. Each is signed by its player, who alone can change it. Any thread may use the store.
class AccountStore {
  public:
    AccountStore(std::string folder, const Identity& own);
    ~AccountStore();

    const std::string& OwnId() const { return m_ownId; }
    // False when it can't be stored; it then stays as it was.
    bool ChangeOwnAccount(const std::function<void(Account&)>& change);
    std::optional<Account> Find(const std::string& id) const;
    std::vector<RankedAccount> Rank(const std::string& statistic) const;  // the highest first

    // These matter to the own player, who has met them in a game: no others take their places when the store is full.
    void Treasure(const std::vector<std::string>& ids);

    // Nothing is sent or heard before one of these. Fetching takes half a second; who asks meanwhile
    // shares that fetch.
    void OfferToLan();
    void FetchFromLan();

    // What is known, as a question names it; the accounts that are newer, as they travel; and one that arrives: true
    // when it is genuine and newer than the known one.
    std::string ListVersions() const;
    std::vector<std::string> Export(std::string_view knownVersions = {}) const;
    bool Import(const std::string& signedAccount);

  private:
    struct Kept {
        Account account;
        std::string bytes;
        int64_t heard = 0;  // when it came, in milliseconds since 1970
    };
    static std::optional<Kept> Verify(const std::string& bytes);
    bool Keep(Kept kept);
    bool MakeRoom();

    const std::string m_folder;
    const Identity m_own;
    const std::string m_ownId;
    mutable std::mutex m_lock;
    std::map<std::string, Kept> m_accounts;
    std::vector<std::string> m_treasured;  // ids, the oldest first
    std::mutex m_fetchLock;
    std::atomic<int> m_fetches = 0;  // that have ended
    std::once_flag m_offered;
    std::unique_ptr<LanBeacon> m_beacon;
};
