/*
 * Turns reads and changes of accounts into work for a request queue and brings each result, or the
 * OnlineError that the work threw, back to the asking thread as a handler call. The work reaches
 * the accounts through one shared store, which SignIn puts in place and a logout takes away;
 * without it the work fails as NotAuthenticated. Requests with handlers return at once and rely on
 * the caller to pump, while the waiting ones pump for themselves until their own answer is in.
 * Fetching from the network also needs LanAllowed, which OfferAccountsToLan sets.
 */
#include "online/online_service.h"

#include <algorithm>
#include <atomic>
#include <ctime>
#include <functional>
#include <iomanip>
#include <memory>
#include <mutex>
#include <sstream>
#include <thread>

#include <json/json.h>

#include "core/failure.h"
#include "core/files/file.h"
#include "core/files/folders.h"
#include "core/log.h"
#include "platform/request_queue.h"

namespace {

constexpr char TitleDataFile[] = "Online/TitleData.json";
constexpr size_t TicketNonceBytes = 16;

// Guards the pointer, not the store behind it. Work takes a copy of the pointer, so a store in use
// outlives a logout.
std::mutex StoreLock;
std::shared_ptr<AccountStore> SignedInStore;
std::atomic<bool> LanAllowed = false;
RequestQueue Requests;  // last, so that its workers end first

// ---- The work; it fails by throwing an OnlineError ----

std::shared_ptr<AccountStore> FindStore() {
    std::lock_guard hold(StoreLock);
    return SignedInStore;
}

std::shared_ptr<AccountStore> Store() {
    std::shared_ptr<AccountStore> store = FindStore();
    if (!store) throw OnlineError{"NotAuthenticated", "Nobody is signed in"};
    return store;
}

Account FindAccount(const AccountStore& store, const std::string& id) {
    std::optional<Account> account = store.Find(id);
    if (!account) throw OnlineError{"AccountNotFound", "There is no account " + id};
    return *account;
}

// Reads the account back after the write, so that the caller gets it as the store now holds it.
Account ChangeAccount(AccountStore& store, const std::function<void(Account&)>& change) {
    if (!store.ChangeOwnAccount(change)) throw OnlineError{"AccountNotStored", "The account can't be written"};
    return FindAccount(store, store.OwnId());
}

// Undoes MakeSessionTicket: 16 bytes of nonce, then the signature over them. The size is tested
// first because substr throws out_of_range on a shorter text, and Request catches nothing but
// OnlineError.
bool IsTicketOf(const Identity& key, std::string ticket) {
    HexDecodeInPlace(ticket);
    return ticket.size() > TicketNonceBytes && IsSignedBy(key.PublicKey(), ticket.substr(TicketNonceBytes),
                                                          SignedAs::Ticket, ticket.substr(0, TicketNonceBytes));
}

Account SignIn(const Identity& key, const std::optional<std::string>& ticket) {
    if (ticket && !IsTicketOf(key, *ticket)) throw OnlineError{"InvalidTicket", "The ticket is another's"};
    auto store = std::make_shared<AccountStore>(GetAccountFolder(), key);
    // Runs without a ticket too, with a change that does nothing. The write has to succeed before
    // the store is published, so a failed sign-in leaves the earlier store in place.
    Account own = ChangeAccount(*store, [&](Account& account) {
        if (ticket) account.data[LinkedIdentityKey] = std::to_string(key.Id());
    });
    // Publishing the store and looking at LanAllowed happen under one lock, as do the two steps of
    // OfferAccountsToLan. Whichever comes second sees what the other has done and makes the offer.
    std::lock_guard hold(StoreLock);
    SignedInStore = store;
    if (LanAllowed) store->OfferToLan();
    return own;
}

Ranking Rank(const char* statistic, bool fresh) {
    if (fresh && LanAllowed) Store()->FetchFromLan();
    return Store()->Rank(statistic);
}

// As many as there are, from the first wanted or from as far before it as needed.
Ranking CutRanking(const Ranking& ranking, ptrdiff_t first, ptrdiff_t count) {
    // The count is cut first, or the upper bound of the clamp could fall below 0. Of 10 ranked,
    // first 8 and count 5 give the five from index 5; of 3 ranked, count 5 gives all three.
    count = std::min(count, std::ssize(ranking));
    first = std::clamp<ptrdiff_t>(first, 0, std::ssize(ranking) - count);
    return {ranking.begin() + first, ranking.begin() + first + count};
}

bool ParseJsonText(const std::vector<uint8_t>& text, Json::Value& value) {
    const char* begin = reinterpret_cast<const char*>(text.data());
    std::unique_ptr<Json::CharReader> reader(Json::CharReaderBuilder().newCharReader());
    try {
        return reader->parse(begin, begin + text.size(), &value, nullptr);
    } catch (const Json::Exception&) {  // nested too deeply
        return false;
    }
}

// Reads the file anew for each key. A missing file and a value that isn't a string both end as
// KeyNotFound. isObject is asked before data[key], which throws on an array.
std::string ReadTitleData(const char* key) {
    std::vector<uint8_t> text;
    Json::Value data;
    if (ReadWholeFile(TitleDataFile, text) && (!ParseJsonText(text, data) || !data.isObject()))
        LogWarning("%s is damaged\n", TitleDataFile);
    if (!data.isObject() || !data[key].isString()) throw OnlineError{"KeyNotFound", key};
    return data[key].asString();
}

// ---- Asking ----

template <class Result, class Work>
void Request(Work work, OnlineHandlers<Result> handlers) {
    // The outer function is the work, the returned one the delivery that the pump runs. `result =
    // work()` is evaluated while the delivery is being made, hence inside the try, and that is how
    // an OnlineError becomes a call of onError.
    Requests.Issue([work, handlers]() -> RequestQueue::Delivery {
        try {
            return [handlers, result = work()] { handlers.onResult(result); };
        } catch (const OnlineError& error) {
            return [handlers, error] {
                if (handlers.onError) handlers.onError(error);
            };
        }
    });
}

// It doesn't wait for the thread's other requests, which may be asking the network.
template <class Work, class Result = std::invoke_result_t<Work>>
std::optional<Result> RequestAndWait(Work work) {
    // The handlers write to these locals, so they mustn't run after the return; they can't, as the
    // loop ends early only when the program is exiting and nothing is delivered any more. Handlers
    // of the thread's other finished requests may run in here too. An empty answer means an error
    // or the exit.
    std::optional<Result> answer;
    bool failed = false;
    Request<Result>(work, {[&](const Result& result) { answer = result; }, [&](const OnlineError&) { failed = true; }});
    while (PumpOnlineService() && !answer && !failed) Requests.WaitForAnswer();
    return answer;
}

bool ChangeOwnAccount(std::function<void(Account&)> change) {
    return RequestAndWait([change] { return ChangeAccount(*Store(), change); }).has_value();
}

}  // namespace

// Once the program is exiting no handler runs any more: who waited for it has gone on.
bool PumpOnlineService() { return !ProgramExiting && Requests.Update(); }

void AwaitOnlineRequests() {
    while (PumpOnlineService()) Requests.WaitForAnswer();
}

// The nonce has a fixed length, so the signature can follow it without a separator.
std::string MakeSessionTicket(const Identity& own) {
    const std::string nonce = RandomBytes(TicketNonceBytes), signature = own.Sign(SignedAs::Ticket, nonce);
    return signature.empty() ? "" : ToHex(nonce + signature);
}

void RequestLogin(const Identity& key, std::optional<std::string> ticket, OnlineHandlers<Account> handlers) {
    Request([=] { return SignIn(key, ticket); }, std::move(handlers));
}

void RequestOwnAccount(OnlineHandlers<Account> handlers) {
    Request([] { return FindAccount(*Store(), GetOnlinePlayerId()); }, std::move(handlers));
}

void RequestDisplayName(const std::string& name, OnlineHandlers<Account> handlers) {
    Request([=] { return ChangeAccount(*Store(), [&](Account& account) { account.name = name; }); },
            std::move(handlers));
}

// The work keeps the pointer `statistic`, not its text, so the text must live until the work has
// run, as the constants in the header do.
void RequestLeaderboard(const char* statistic, int count, bool fresh, OnlineHandlers<Ranking> handlers) {
    Request([=] { return CutRanking(Rank(statistic, fresh), 0, count); }, std::move(handlers));
}

// For position 20 and count 11 the cut is asked to begin at index 15, and CutRanking moves it
// inwards near either end. A player who isn't ranked gets an empty ranking through onResult, not
// an error.
void RequestLeaderboardAroundPlayer(const char* statistic, int count, bool fresh, OnlineHandlers<Ranking> handlers) {
    auto work = [=] {
        const Ranking ranking = Rank(statistic, fresh);
        auto own = std::ranges::find(ranking, GetOnlinePlayerId(), &RankedAccount::id);
        return own == ranking.end() ? Ranking() : CutRanking(ranking, own->position - count / 2, count);
    };
    Request(work, std::move(handlers));
}

std::optional<std::string> GetOnlineTitleData(const char* key) {
    return RequestAndWait([=] { return ReadTitleData(key); });
}

// An unknown account, one no newer than knownVersion and a missing key all look the same to the
// caller.
std::optional<std::string> GetOnlineUserData(const std::string& playerId, const char* key, int64_t knownVersion) {
    std::optional<Account> account = RequestAndWait([=] { return FindAccount(*Store(), playerId); });
    if (!account || account->version <= knownVersion || !account->data.contains(key)) return std::nullopt;
    return account->data[key];
}

bool SetOnlineUserData(const char* key, const std::string& value) {
    return ChangeOwnAccount([=](Account& account) { account.data[key] = value; });
}

bool RemoveOnlineUserData(const char* key) {
    return ChangeOwnAccount([=](Account& account) { account.data.erase(key); });
}

bool PostStatistic(const char* statistic, int32_t value) {
    return ChangeOwnAccount([=](Account& account) { account.SetStatistic(statistic, value); });
}

// Empty when the request fails as well as when nobody is ranked.
Ranking GetOnlineRanking(const char* statistic, bool fresh) {
    return RequestAndWait([=] { return Rank(statistic, fresh); }).value_or(Ranking());
}

void GatherAccounts(const std::vector<std::string>& ids, const char* key, const std::string& word) {
    constexpr int Tries = 10;
    // A missing key reads as empty text; the entry that data[key] then makes is in a copy that is
    // dropped.
    auto tells = [=](const AccountStore& store, const std::string& id) {
        std::optional<Account> account = store.Find(id);
        return account && account->data[key].find(word) != std::string::npos;
    };
    auto work = [=] {
        const std::shared_ptr<AccountStore> store = Store();
        auto isComplete = [&] { return std::ranges::all_of(ids, std::bind_front(tells, std::cref(*store))); };
        // Completeness is tested before each fetch, so nothing is asked when the accounts already
        // tell. The pauses alone add up to five seconds at most, and a logout or the program's
        // exit ends the loop at the next test.
        for (int i = 0; i < Tries && LanAllowed && !ProgramExiting && !isComplete(); i++) {
            store->FetchFromLan();
            std::this_thread::sleep_for(std::chrono::milliseconds(500));
        }
        return true;
    };
    Request<bool>(work, {[](bool) {}});
}

void TreasureAccounts(const std::vector<std::string>& ids) {
    if (std::shared_ptr<AccountStore> store = FindStore()) store->Treasure(ids);
}

std::string GetAccountFolder() { return UserPath("Accounts"); }

std::string GetOnlinePlayerId() {
    std::shared_ptr<AccountStore> store = FindStore();
    return store ? store->OwnId() : "";
}

void OfferAccountsToLan() {
    std::lock_guard hold(StoreLock);
    LanAllowed = true;
    if (SignedInStore) SignedInStore->OfferToLan();
}

// LanAllowed falls first, so that a running GatherAccounts stops asking. The lock is taken only
// after Drop, since work may need it to find the store.
void LogOutOfOnlineService() {
    LanAllowed = false;
    Requests.Drop();
    std::lock_guard hold(StoreLock);
    SignedInStore.reset();
}

// The classic locale makes the English day and month names readable whatever the global one is,
// and timegm takes the fields as UTC. One minute past the start of 1970 gives 600,000,000.
std::optional<int64_t> ParseHttpDate(const std::string& text) {
    constexpr int64_t UnitsOfASecond = 10'000'000;
    std::tm date{};
    std::istringstream words(text);
    words.imbue(std::locale::classic());
    if (!(words >> std::get_time(&date, "%a, %d %b %Y %H:%M:%S GMT"))) return std::nullopt;
    return timegm(&date) * UnitsOfASecond;
}
