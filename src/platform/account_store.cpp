/*
 * Keeps signed accounts in memory and as one file each, and trades newer ones over the local
 * network. An own change is packed, signed, verified and kept; a foreign account is verified,
 * compared by version and kept the same way. Verify is thus the one gate into the store, for files
 * at the start as well. m_lock guards the accounts and the treasured ids, while m_fetchLock only
 * makes fetches queue up.
 */
#include "platform/account_store.h"

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <tuple>
#include <unistd.h>

#include "core/memory/bit_stream.h"
#include "core/text/text.h"
#include "platform/lan_discovery.h"
#include "platform/whole_file.h"
#include "platform/wire_form.h"

namespace {

// MostTreasured has to stay well below MostAccounts: the treasured and the own account can't be
// dropped, so at most 513 of 1024 places are fixed and MakeRoom still finds one to free.
constexpr size_t LargestAccount = 16384, MostAccounts = 1024, MostTreasured = 512, LongestName = 255;
constexpr size_t AccountIdLetters = 24;
constexpr char Extension[] = ".account";
// Has no extension, so the constructor's search for accounts passes over it. With nothing between
// the ids, their fixed length alone parts them.
constexpr char TreasuredFile[] = "/met";  // ids, one behind the other

// The order of the calls is the layout of the signed content; changing it makes accounts from
// other programs unreadable. The id is left out, because Verify derives it from the key.
struct AccountForm {
    Account account;

    void Exchange(BitExchange& form) {
        form(account.version);
        form(account.name);
        ExchangeMap(form, account.statistics, [&](std::string& name, Account::Statistic& statistic) {
            form(name);
            form(statistic.value);
            form(statistic.since);
        });
        ExchangeTexts(form, account.data);
    }
};

// The content travels as finished bytes, so the signature is checked over exactly what was signed.
struct SignedAccount {
    std::string publicKey, signature, content;

    void Exchange(BitExchange& form) {
        form(publicKey);
        form(signature);
        form(content);
    }
};

// By the first half of the ids: a question has to be short.
struct KnownVersions {
    std::map<uint64_t, int64_t> versions;

    // 16 hexadecimal letters fill the 64 bits: an id that starts with 00000000000000ff becomes
    // 255.
    static uint64_t Short(const std::string& id) { return std::strtoull(id.substr(0, 16).c_str(), nullptr, 16); }
    void Exchange(BitExchange& form) {
        ExchangeMap(form, versions, [&](uint64_t& id, int64_t& version) {
            form.As<int64_t>(id);
            form(version);
        });
    }
};

template <class Time>
int64_t MillisecondsOf(Time time) {
    return std::chrono::duration_cast<std::chrono::milliseconds>(time.time_since_epoch()).count();
}
int64_t NowMs() { return MillisecondsOf(std::chrono::system_clock::now()); }

}  // namespace

void Account::SetStatistic(const std::string& statistic, int32_t value) {
    auto old = statistics.find(statistic);
    // An unchanged value keeps its time. Storing 5 again an hour later doesn't cost the player his
    // place among equals; storing 6 starts a new time.
    if (old == statistics.end() || old->second.value != value) statistics[statistic] = {value, NowMs()};
}

std::error_code OpenAccountFolder(const std::string& folder) {
    std::error_code error;
    std::filesystem::create_directories(folder, error);
    // Making a folder that already exists is no error, even if it can't be used, hence the
    // separate question about access.
    if (!error && access(folder.c_str(), R_OK | W_OK | X_OK) != 0) error = {errno, std::generic_category()};
    return error;
}

AccountStore::AccountStore(std::string folder, const Identity& own)
    : m_folder(std::move(folder)), m_own(own), m_ownId(AccountIdOf(own.PublicKey())) {
    std::error_code error;
    std::filesystem::create_directories(m_folder, error);
    for (const auto& file : std::filesystem::directory_iterator(m_folder, error)) {
        if (file.path().extension() != Extension) continue;
        std::optional<Kept> kept = Verify(ReadSmallFile(file.path(), LargestAccount).value_or(""));
        // The file's name must match the id of the key inside, so a copy under another name is
        // passed over.
        if (!kept || file.path().stem() != kept->account.id) continue;
        // Keep writes the file when an account arrives, so the file's time carries the order of
        // arrival over a restart.
        kept->heard = MillisecondsOf(std::chrono::file_clock::to_sys(file.last_write_time(error)));
        m_accounts[kept->account.id] = *kept;
    }
    const std::string treasured =
        ReadSmallFile(m_folder + TreasuredFile, MostTreasured * AccountIdLetters).value_or("");
    // Takes whole ids only: 50 letters give the ids at 0 and 24, and the last two letters are
    // ignored.
    for (size_t i = 0; i + AccountIdLetters <= treasured.size(); i += AccountIdLetters)
        m_treasured.push_back(treasured.substr(i, AccountIdLetters));
}

// Stands here because deleting the beacon needs the complete LanBeacon, which the header only
// declares.
AccountStore::~AccountStore() = default;

std::optional<AccountStore::Kept> AccountStore::Verify(const std::string& bytes) {
    std::optional<SignedAccount> outer = FromBytes<SignedAccount>(bytes);
    if (bytes.size() > LargestAccount || !outer) return std::nullopt;
    if (!IsSignedBy(outer->publicKey, outer->signature, SignedAs::Account, outer->content)) return std::nullopt;
    std::optional<AccountForm> inner = FromBytes<AccountForm>(outer->content);
    if (!inner || inner->account.name.size() > LongestName) return std::nullopt;
    // Only the name in memory is cut to a line. The bytes stay as they came, or the signature
    // would no longer fit when they are passed on.
    inner->account.name = TakeLine(inner->account.name, LongestName);
    inner->account.id = AccountIdOf(outer->publicKey);
    return Kept{std::move(inner->account), bytes};
}

// The caller holds m_lock. The file is written before the map changes, so after a failure the old
// account still stands in memory.
bool AccountStore::Keep(Kept kept) {
    std::string id = kept.account.id;
    if (!ReplaceSmallFile(m_folder + "/" + id + Extension, kept.bytes)) return false;
    kept.heard = NowMs();
    m_accounts[id] = std::move(kept);
    return true;
}

bool AccountStore::ChangeOwnAccount(const std::function<void(Account&)>& change) {
    std::lock_guard lock(m_lock);
    auto old = m_accounts.find(m_ownId);
    AccountForm form;
    if (old != m_accounts.end()) form.account = old->second.account;
    // Works on a copy, but under m_lock: the callback must not call the store, whose mutex can't
    // be locked twice by one thread.
    change(form.account);
    // Grows even if the clock has been set back: from version 1000 the next is 5000 at time 5000,
    // but 1001 at time 800.
    form.account.version = std::max(form.account.version + 1, NowMs());  // also above what others kept of a lost file
    std::string content = ToBytes(form);
    // The own account passes the same check as foreign ones, so one that has grown too large is
    // refused here and the old one stays.
    auto kept = Verify(ToBytes(SignedAccount{m_own.PublicKey(), m_own.Sign(SignedAs::Account, content), content}));
    return kept && Keep(std::move(*kept));
}

std::optional<Account> AccountStore::Find(const std::string& id) const {
    std::lock_guard lock(m_lock);
    auto found = m_accounts.find(id);
    return found == m_accounts.end() ? std::nullopt : std::optional(found->second.account);
}

std::vector<RankedAccount> AccountStore::Rank(const std::string& statistic) const {
    std::lock_guard lock(m_lock);
    std::vector<const Account*> holders;
    for (const auto& [id, kept] : m_accounts)
        if (kept.account.statistics.contains(statistic)) holders.push_back(&kept.account);
    std::ranges::stable_sort(holders, {}, [&](const Account* account) {
        const Account::Statistic& own = account->statistics.at(statistic);
        // Negated to put the highest first, in 64 bits because the lowest 32-bit value has no
        // positive counterpart. Values 10 since 200, 10 since 100 and 12 since 300 rank as 12, 10
        // since 100, 10 since 200.
        return std::tuple(-int64_t{own.value}, own.since);
    });
    std::vector<RankedAccount> ranking;
    for (const Account* account : holders)
        ranking.push_back(
            {account->id, account->name, account->statistics.at(statistic).value, static_cast<int>(ranking.size())});
    return ranking;
}

void AccountStore::Treasure(const std::vector<std::string>& ids) {
    std::lock_guard lock(m_lock);
    const std::vector<std::string> before = m_treasured;
    for (const std::string& id : ids)
        if (id.size() == AccountIdLetters && !std::ranges::count(m_treasured, id)) m_treasured.push_back(id);
    if (m_treasured == before) return;
    // The oldest go first: two new ids on top of 512 push out the first two.
    if (m_treasured.size() > MostTreasured) m_treasured.erase(m_treasured.begin(), m_treasured.end() - MostTreasured);
    std::string text;
    for (const std::string& id : m_treasured) text += id;
    ReplaceSmallFile(m_folder + TreasuredFile, text);  // a failure costs a stranger's protection at most
}

// Drops the account that nobody here has met and that has been silent for longest.
bool AccountStore::MakeRoom() {
    // The caller holds m_lock. False, further down, means that each account is the own or a
    // treasured one.
    if (m_accounts.size() < MostAccounts) return true;
    auto oldest = m_accounts.end();
    for (auto one = m_accounts.begin(); one != m_accounts.end(); ++one)
        if (one->first != m_ownId && !std::ranges::count(m_treasured, one->first) &&
            (oldest == m_accounts.end() || one->second.heard < oldest->second.heard))
            oldest = one;
    if (oldest == m_accounts.end()) return false;
    std::error_code error;
    std::filesystem::remove(m_folder + "/" + oldest->first + Extension, error);
    m_accounts.erase(oldest);
    return true;
}

std::string AccountStore::ListVersions() const {
    std::lock_guard lock(m_lock);
    KnownVersions known;
    for (const auto& [id, kept] : m_accounts) known.versions[KnownVersions::Short(id)] = kept.account.version;
    return ToBytes(known);
}

std::vector<std::string> AccountStore::Export(std::string_view knownVersions) const {
    // A list that can't be read counts as empty, and then all accounts are sent.
    const KnownVersions known = FromBytes<KnownVersions>(knownVersions).value_or(KnownVersions());
    std::lock_guard lock(m_lock);
    std::vector<std::string> accounts;
    for (const auto& [id, kept] : m_accounts) {
        const auto theirs = known.versions.find(KnownVersions::Short(id));
        // Equal versions aren't sent: a 7 goes to someone who has 5, but not to someone who has 7.
        if (theirs == known.versions.end() || theirs->second < kept.account.version) accounts.push_back(kept.bytes);
    }
    return accounts;
}

bool AccountStore::Import(const std::string& signedAccount) {
    std::optional<Kept> kept = Verify(signedAccount);
    if (!kept) return false;
    std::lock_guard lock(m_lock);
    auto old = m_accounts.find(kept->account.id);
    // Room is made only for an unknown id, as a newer version replaces its old one. The own
    // account may arrive this way too, which brings it back after its file is lost.
    const bool wanted = old == m_accounts.end() ? MakeRoom() : kept->account.version > old->second.account.version;
    return wanted && Keep(std::move(*kept));
}

void AccountStore::OfferToLan() {
    std::call_once(m_offered, [&] {
        // The beacon's questions go through Export, which takes m_lock itself.
        m_beacon =
            std::make_unique<LanBeacon>(LanService::Accounts, [this](std::string_view known) { return Export(known); });
    });
}

void AccountStore::FetchFromLan() {
    OfferToLan();
    // Read before waiting for the lock. If two callers both read 4, the first fetches and counts
    // to 5; the second then sees 5 and returns with the first one's results.
    const int before = m_fetches;
    std::lock_guard lock(m_fetchLock);
    if (m_fetches != before) return;
    // m_lock is taken only inside ListVersions and Import, so the store stays usable while the
    // network is asked.
    for (const LanAnswer& answer : AskLan(LanService::Accounts, ListVersions())) Import(answer.bytes);
    // Counted after the imports, so that whoever shares this fetch finds its accounts in place.
    m_fetches++;
}
