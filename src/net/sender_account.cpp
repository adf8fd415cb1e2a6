/*
 * Keeps an account for each other process that costs the host time, traffic or worlds, and tells
 * who has to wait. An OnAccountOf object names the payer for its thread: its destructor charges
 * the time, and CountWords charges what is sent meanwhile. Each budget is a single moment in the
 * future or the past, which Use pushes forward by the price; HasShareLeft and MayHaveWorld compare
 * it with the clock. Refused kinds are counted beside this and can lead to PutOut, which holds
 * until ForgetAccounts.
 */
#include "net/sender_account.h"

#include <algorithm>
#include <bitset>
#include <map>
#include <set>

#include "core/clock.h"
#include "core/log.h"
#include "core/text/language.h"
#include "core/text/text_format.h"
#include "net/messages/chat.h"
#include "net/network_layer.h"
#include "net/network_session.h"

namespace {

constexpr int64_t Second = 1'000'000'000;

// A process may use what it has saved at once, and then so much of each second.
constexpr int64_t TimeShare = 64, TimeSaved = 8 * Second;
// 65536 bytes cost one second, so 64 saved seconds allow 4 MiB at once.
constexpr int64_t WordsOfASecond = 65536, WordsSaved = 64 * Second;
constexpr int64_t WorldShare = 16;
constexpr int32_t MostRefusals = 10'000;

// The first three tell when there is something left again, in ns of the steady clock.
struct Account {
    int64_t timeFrom = 0, wordsFrom = 0, worldFrom = 0;
    int32_t refusals = 0;  // since the last keep-alive pass
    std::bitset<256> refusedKinds;
};
std::map<uint64_t, Account> Accounts;  // of the other processes, by their ids
std::set<uint64_t> GoneForGood;

thread_local const OnAccountOf* Paying = nullptr;

// An idle account never saves more than the given span, because its moment is first lifted to that
// far behind now. With 8 s saved, 10 ms of work at 64 times the price moves it from 8 s to 7.36 s
// behind now; 125 ms use everything up.
void Use(int64_t& from, int64_t price, int64_t saved) { from = std::max(from, SteadyClockNow() - saved) + price; }

const Account* FindAccount(uint64_t peerId) {
    const auto account = Accounts.find(peerId);
    return account == Accounts.end() ? nullptr : &account->second;
}

}  // namespace

OnAccountOf::OnAccountOf(uint64_t peerId) : m_outer(Paying), m_peerId(peerId), m_start(SteadyClockNow()) {
    Paying = this;
}

OnAccountOf::~OnAccountOf() {
    Paying = m_outer;
    if (!Session.isHost) return;
    // The time spent in a nested scope lies within the outer one too, so it is charged to both.
    Use(Accounts[m_peerId].timeFrom, TimeShare * (SteadyClockNow() - m_start), TimeSaved);
}

void CountWords(size_t bytes, uint64_t receiver) {
    if (!Paying || !Session.isHost || receiver == Paying->m_peerId) return;
    Use(Accounts[Paying->m_peerId].wordsFrom, static_cast<int64_t>(bytes) * Second / WordsOfASecond, WordsSaved);
}

bool HasShareLeft(uint64_t peerId) {
    const Account* account = Session.isHost ? FindAccount(peerId) : nullptr;
    return !account || std::max(account->timeFrom, account->wordsFrom) <= SteadyClockNow();
}

bool MayHaveWorld(uint64_t peerId) {
    const Account* account = FindAccount(peerId);
    return !account || account->worldFrom <= SteadyClockNow();
}

// Nothing can be saved up here: a world that took 0.5 s to make blocks the next one for 8 s.
void NoteWorldMade(uint64_t peerId, int64_t ns) { Use(Accounts[peerId].worldFrom, WorldShare * ns, 0); }

// ---- What nobody may have ----

bool NoteRefusedKind(uint64_t peerId, int id) {
    // The id indexes a set of 256 bits, so it must lie between 0 and 255.
    Account& account = Accounts[peerId];
    if (++account.refusals > MostRefusals) PutOut(peerId);
    const bool first = !account.refusedKinds[id];
    account.refusedKinds.set(id);
    return first;
}

int32_t CountRefusals(uint64_t peerId) { return Accounts[peerId].refusals; }

void PutOut(uint64_t peerId) {
    constexpr int PutOutText = 3885;
    // Only the first call logs and tells the others; later ones just close the connection again.
    if (GoneForGood.insert(peerId).second) {
        const std::string name = GetPeerName(peerId);
        LogWarning("%s is put out of the game\n", name.c_str());
        if (FindConnectedPeer(peerId)) SendSystemChat(FormatText(GetUIString(PutOutText), name));
    }
    if (Session.layer) Session.layer->ClosePeer(peerId);
}

bool IsPutOut(uint64_t peerId) { return GoneForGood.contains(peerId); }

void TidyAccounts() {
    const int64_t now = SteadyClockNow();
    std::erase_if(Accounts, [&](const auto& one) {
        const Account& account = one.second;
        // An account whose savings are full again acts like a new one, so it can go. Its refused
        // kinds go with it, and NoteRefusedKind then reports them as first once more.
        return std::max({account.timeFrom + TimeSaved, account.wordsFrom + WordsSaved, account.worldFrom}) < now;
    });
    for (auto& [peerId, account] : Accounts) account.refusals = 0;
}

void ForgetAccounts() {
    Accounts.clear();
    GoneForGood.clear();
}
