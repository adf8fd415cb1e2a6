/*
 * Keeps the votes of this process and moves them through their life. A vote is appended, collects
 * answers through Cast, and is handed to CloseVote by UpdateVotes once IsDecided holds. Closing
 * gives it a second, short deadline during which it is still shown, and after that UpdateVotes
 * erases it. The list sits behind a lock, and callers work on copies of it that share the votes
 * themselves. The rest decides who may answer, when a count is final, and how votes are described,
 * transferred and kept from being started twice.
 */
#include "players/votes.h"

#include <algorithm>
#include <mutex>

#include "core/clock.h"
#include "core/memory/bit_stream.h"
#include "core/text/language.h"
#include "core/text/text_format.h"
#include "core/threads/world_slot.h"
#include "net/messages/votes.h"
#include "net/network_game.h"
#include "net/network_session.h"
#include "players/alliance_members.h"
#include "players/offers.h"
#include "players/player_names.h"
#include "players/vote_results.h"
#include "seams/leaders.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/relations.h"
#include "state/world_events.h"
#include "state/world_state.h"

namespace {

enum {
    // The offsets rely on the order of VoteType: a rename, type 5, uses 3195 + 5 = 3200, and a
    // technology ban, type 8, uses 3210 + 8 - 6 = 3212.
    ProposesText = 3194,
    FirstAllianceText = 3195,  // these and the treaties stand in the order of the types of votes
    FirstTreatyText = 3210,
    ConsultationText = 3219,
    EndPeaceText = 3224,
    EndNoNukesText = 3225,
    GiveUpSharingText = 3887,
};

// Computer players look at the votes from threads of their own. What changes in a vote belongs to the main thread.
struct {
    // Covers the list, not the contents of the votes in it.
    std::mutex lock;
    std::vector<VoteRef> votes;
    int32_t lastId = 11;
} voteBook;

template <class Test>
VoteRef FindVote(Test&& test) {
    // The test runs while the lock is held, and the mutex isn't recursive, so a test must not call
    // GetVotes or another function that locks. The returned reference keeps the vote alive even if
    // it is erased meanwhile.
    std::lock_guard hold(voteBook.lock);
    auto found = std::ranges::find_if(voteBook.votes, [&](const VoteRef& vote) { return test(*vote); });
    return found == voteBook.votes.end() ? nullptr : *found;
}

// Deadlines follow the real time where players far apart wait for one another, else the game's.
int64_t Now() { return IsNetworkGame() ? GetMicroseconds() / 1000 : GetCurrentWorld()->tick; }

// Alliances decide by majority. Votes of all players need consensus if the map says so, or if
// there is no map.
bool NeedsConsensus(int type) { return !IsAllianceVote(type) && (!CurrentMap || CurrentMap->GenevaRequiresConsensus); }

bool AwaitsLocalPlayer(const DiplomaticVote& vote) { return !vote.ended && vote.Awaits(LocalPlayer); }

}  // namespace

bool DiplomaticVote::IsWellFormed() const {
    auto isPlayer = [](int player) { return player >= 0 && player < PlayerCount; };
    if (type < 0 || type >= VoteTypes || !isPlayer(proposer)) return false;
    switch (type) {
        case VoteExpelMember:
        case VoteAdmitPartner:
            return isPlayer(subject) && subject != proposer;
        case VoteMerger:
            return subject >= 0 && subject != alliance;
        case VoteAddPolicy:
        case VoteRemovePolicy:
            return subject >= 0 && subject < AlliancePolicies;
        default:
            // Rules out the lowest 32-bit number, which has no positive counterpart to turn into.
            return subject >= -WholeLength;  // a category is found by turning the sign
    }
}

void DiplomaticVote::Cast(int player, bool agrees) {
    // The first answer stands, so an answer that arrives twice neither counts again nor raises the
    // event again.
    if (player < 0 || player >= MaxPlayers || HasAnswered(player)) return;
    (agrees ? yes : no).Add(player);
    Happened.voteCast(player, agrees);
}

bool DiplomaticVote::Concerns(int player) const {
    if (player < 0) return false;
    if (!IsAllianceVote(type)) return true;
    bool isMember = alliance >= 0 && GetAllianceIndex(player) == alliance;
    // The member to be expelled has no say in it.
    if (type == VoteExpelMember) return isMember && player != subject;
    // The proposer may be outside the alliance that votes, as in the second step of a merger. He
    // is concerned, but Awaits doesn't ask him for an answer.
    return isMember || (BringsPartners(type) && player == proposer);
}

bool DiplomaticVote::Awaits(int player) const {
    return Concerns(player) && !HasAnswered(player) && (!IsAllianceVote(type) || GetAllianceIndex(player) == alliance);
}

int DiplomaticVote::CountOutstanding() const {
    PlayerSet voters = IsAllianceVote(type) ? GetAllianceMemberMask(alliance) : GetActivePlayerMask();
    // Starts from the present members or active players, so someone who leaves without answering
    // no longer holds up the vote.
    return (voters - (yes | no)).Count();
}

int DiplomaticVote::SecondsLeft() const {
    // Milliseconds or ticks, at 60 ticks to the second. Never below 0, and rounded down.
    return static_cast<int>(std::max<int64_t>(deadline - Now(), 0) / (IsNetworkGame() ? 1000 : 60));
}

bool DiplomaticVote::HasRunOut() const { return Now() >= deadline; }

bool DiplomaticVote::IsDecided() const {
    if (HasRunOut()) return true;
    // A closed vote is reported as decided only through its deadline, checked above.
    if (closed) return false;
    int outstanding = CountOutstanding();
    // A consultation doesn't wait for computer players.
    if (type == VoteOther) outstanding -= (GetActiveAIPlayerMask() - (yes | no)).Count();
    // Under consensus a single no settles it at once.
    if (NeedsConsensus(type)) return no || outstanding == 0;
    int agree = yes.Count(), refuse = no.Count();
    // Final once the outstanding answers can't change the outcome. Of five voters, three yes are
    // enough, since 3 > 0 + 2. Of four, two no are enough, since 2 >= 0 + 2: a tie counts as
    // refused.
    return agree > refuse + outstanding || refuse >= agree + outstanding;
}

// Under consensus a vote without any no passes, even if answers are missing. That is why CloseVote
// first counts silent people as no.
bool DiplomaticVote::HasPassed() const { return NeedsConsensus(type) ? !no : yes.Count() > no.Count(); }

void DiplomaticVote::Close() {
    closed = true;
    // Three seconds either way. The field now says when to hide the vote, so whether voting time
    // ran out must be asked before.
    deadline = Now() + (IsNetworkGame() ? 3000 : 180);
}

static std::string DescribeMatter(const DiplomaticVote& vote) {
    const int type = vote.type;
    if (type == VoteOther) return GetUIString(ConsultationText);
    // Needed before the naming below, as a whole length has sentences of its own.
    if (type >= VoteLengthenPeace && vote.subject == WholeLength)
        return GetUIString(type == VoteShortenNoNukes ? EndNoNukesText : EndPeaceText);
    const std::string subject = type == VoteRename ? vote.name : NameVoteSubject(type, vote.subject);
    // An unknown subject gives an empty text instead of a heading with nothing behind it.
    if (!IsAllianceVote(type))
        return subject.empty() ? "" : GetUIString(FirstTreatyText + type - VoteBanMissiles) + (": " + subject);
    const bool endsSharing = type == VoteRemovePolicy && vote.subject < AgreementKinds;
    return FormatText(GetUIString(endsSharing ? GiveUpSharingText : FirstAllianceText + type), subject);
}

DiplomaticVote::Description DiplomaticVote::Describe() const {
    const std::string proposerName = proposer >= 0 ? GetNameInTexts(PlayerTable[proposer]) : std::string();
    return {FormatText(GetUIString(ProposesText), proposerName), DescribeMatter(*this)};
}

std::vector<VoteRef> GetVotes() {
    std::lock_guard hold(voteBook.lock);
    // A copy, so that callers can go through it without the lock while votes are added or erased.
    return voteBook.votes;
}

void AppendVote(VoteRef vote) {
    {
        std::lock_guard hold(voteBook.lock);
        voteBook.votes.push_back(vote);
    }
    // Raised after the lock is released, because a listener that asks for the votes would
    // otherwise block on it.
    if (AwaitsLocalPlayer(*vote)) Happened.voteAwaited(*vote);
}

VoteRef FindVoteById(int id) {
    return FindVote([&](const DiplomaticVote& vote) { return vote.id == id; });
}

void ClearVotes() {
    {
        std::lock_guard hold(voteBook.lock);
        voteBook.votes.clear();
        voteBook.lastId = 11;
    }
    ClearComputerVoteMemory();
}

// Clocks differ, so the time that is left counts.
static void ExchangeVote(BitExchange& form, DiplomaticVote& vote) {
    // Only the remainder is sent: with a deadline of 50000 at 20000 it is 30000, and a reader
    // whose clock shows 5000 sets 35000. Reading and writing share this code, so the order of the
    // fields is the format.
    int64_t left = vote.deadline - Now();
    for (int32_t* number : {&vote.id, &vote.type, &vote.subject, &vote.alliance, &vote.proposer}) form(*number);
    form(vote.name);
    form(left);
    for (bool* mark : {&vote.closed, &vote.ended, &vote.passed, &vote.forced}) form.Bit(*mark);
    form(vote.yes);
    form(vote.no);
    vote.deadline = Now() + left;
}

void ExchangeVotes(BitExchange& form) {
    // Votes are written from copies, so recomputing the deadline doesn't touch the live ones.
    std::vector<DiplomaticVote> votes;
    if (form.Writing())
        for (const VoteRef& vote : GetVotes()) votes.push_back(*vote);
    constexpr size_t LeastBits = 230;
    form.List(votes, ExchangeVote, LeastBits);
    int32_t lastId = voteBook.lastId;
    form(lastId);
    // A failed read leaves the present votes as they are.
    if (form.Writing() || form.Failed()) return;
    ClearVotes();
    for (DiplomaticVote& vote : votes)
        if (vote.IsWellFormed()) AppendVote(std::make_shared<DiplomaticVote>(std::move(vote)));
    // Has to follow ClearVotes, which sets the last id back to 11.
    NoteVoteId(lastId);
}

int NextVoteId() {
    std::lock_guard hold(voteBook.lock);
    return ++voteBook.lastId;
}
void NoteVoteId(int id) {
    std::lock_guard hold(voteBook.lock);
    // Never goes back, so an older id that arrives late can't cause numbers to be given out again.
    voteBook.lastId = std::max(voteBook.lastId, id);
}

int64_t GetVoteDeadline(int type, int64_t startTimeMs) {
    if (!IsNetworkGame()) return GetCurrentWorld()->tick + (IsAllianceVote(type) ? 2700 : 7200);
    const int64_t duration = IsAllianceVote(type) ? 45000 : 120000, sessionNow = GetSessionTimeMs();
    // An alliance vote that began 5000 ms ago has 40000 ms left here. The start is held within one
    // duration of the present, so the deadline lies between now and two durations ahead, whatever
    // time was passed in.
    return std::clamp(startTimeMs, sessionNow - duration, sessionNow + duration) - sessionNow + Now() + duration;
}

static bool IsOnMatter(const DiplomaticVote& vote, int type, int alliance, int subject) {
    if (vote.type != type) return false;
    // For the timers the type alone counts, so two lengths of the same kind are never voted on
    // side by side.
    if (type >= VoteLengthenPeace) return true;
    return vote.subject == subject && (!IsAllianceVote(type) || vote.alliance == alliance);
}
bool HasOpenVote(int type, int alliance, int subject) {
    return FindVote([&](const DiplomaticVote& vote) { return IsOnMatter(vote, type, alliance, subject); }) != nullptr;
}
bool HasUnendedVote(int type, int alliance, int subject) {
    return FindVote([&](const DiplomaticVote& vote) {
               return !vote.ended && IsOnMatter(vote, type, alliance, subject);
           }) != nullptr;
}

bool HasPendingPartnershipRequest(int player) {
    bool asks = std::ranges::any_of(GetOffers(), [&](const OfferRef& offer) {
        return offer->OfferingSide == player && PlayerTable[offer->ReceivingSide].Active &&
               offer->RequestsItem(OfferPartnership);
    });
    // A vote on admitting the player counts as well, for as long as it is in the list.
    return asks || FindVote([&](const DiplomaticVote& vote) {
               return vote.type == VoteAdmitPartner && vote.subject == player;
           });
}

bool LocalAllianceVotePending() {
    return FindVote([](const DiplomaticVote& vote) { return IsAllianceVote(vote.type) && AwaitsLocalPlayer(vote); }) !=
           nullptr;
}
bool LocalGlobalVotePending() {
    return FindVote([](const DiplomaticVote& vote) { return !IsAllianceVote(vote.type) && AwaitsLocalPlayer(vote); }) !=
           nullptr;
}
bool LocalVotePending() { return LocalAllianceVotePending() || LocalGlobalVotePending(); }

static bool CanBegin(int type, int alliance, int subject, int proposer) {
    return !HasOpenVote(type, alliance, subject) && CanBePutToVote(type, subject, proposer);
}
bool StartVoteIfNone(int type, int alliance, int subject, int proposer, bool forced) {
    if (!CanBegin(type, alliance, subject, proposer)) return false;
    StartVote(type, alliance, subject, nullptr, proposer, forced);
    return true;
}
bool StartLocalVote(int type, int alliance, int subject, std::string_view name) {
    if (LocalPlayer < 0 || !CanBegin(type, alliance, subject, LocalPlayer)) return false;
    // The view need not end in a zero, so a string is made of it. That temporary lives until
    // StartVote returns, and the pointer must not be kept longer.
    StartVote(type, alliance, subject, name.empty() ? nullptr : std::string(name).c_str(), LocalPlayer, false);
    return true;
}

void UpdateVotes() {
    // Goes through a copy, so votes can be erased or started on the way. The lock is taken only
    // for the erasing, as CloseVote calls functions that may need it.
    for (const VoteRef& vote : GetVotes()) {
        if (!vote->closed && vote->IsDecided()) {
            CloseVote(*vote);
        } else if (vote->closed && vote->HasRunOut()) {
            std::lock_guard hold(voteBook.lock);
            std::erase(voteBook.votes, vote);
        } else if (headWorld) {
            LetComputerPlayersVote(*vote, false);
        }
    }
}
