/*
 * Builds the tournament anew from the accounts at each refresh and writes the local player's part
 * of it into his own account. A refresh assigns the slots, reads the players' states, drops the
 * idle, settles matches against what other accounts say and grants byes; the later steps rely on
 * the earlier ones. At a game's start and end the slots of all who took part are changed in
 * memory, but just the local player's state is saved, so other programs learn of it from his
 * account. TournamentWatch starts a refresh whenever its question has been answered.
 */
#include "online/tournament_state.h"

#include <algorithm>
#include <cstdlib>
#include <ranges>
#include <span>
#include <tuple>
#include <utility>

#include "core/text/language.h"
#include "core/text/text.h"
#include "net/network_session.h"
#include "online/online_service.h"
#include "online/tournament.h"
#include "online/tournament_games.h"
#include "online/user_management.h"
#include "platform/whole_file.h"
#include "state/game_parameters.h"

namespace {

constexpr int StartNoticeShown = 1;
constexpr int StartNoticeText = 2867;
constexpr size_t LongestMatchName = 63;

std::string Item(const std::string& key, int value) { return key + "=" + std::to_string(value) + ";"; }

// Player "ab" hosting round 2 gives "ab_2". The accounts of all who played hold the same name, and
// a match is recognised by it. The caller fills in the entries.
TournamentMatch MakeMatch(const TournamentSlot& host, int round) {
    return {host.playerId + "_" + std::to_string(round), round, {}};
}

// The number at the end of its name.
int ReadRound(const Tournament& tournament, std::string_view name) {
    // Searched from the end, so that underscores in an id do no harm: "a_b_3" gives 3. Without an
    // underscore rfind + 1 is 0 and the whole name is read; what isn't a number gives 0 and is
    // raised to 1.
    const int round = std::atoi(std::string(name.substr(name.rfind('_') + 1)).c_str());
    return std::clamp(round, 1, std::max(tournament.rounds, 1));
}

void AddMatch(const Tournament& tournament, TournamentSlot& slot, TournamentMatch match) {
    // The number in the name is the host's. His third match may be the guest's first, which then
    // counts as round 1 for the guest.
    if (tournament.roundRobin) match.round = slot.MatchCount() + 1;
    slot.matches.push_back(std::move(match));
}

// Takes its items off the front.
TournamentMatch ReadTournamentMatch(const Tournament& tournament, std::span<const TournamentItem>& items) {
    // There must be an item: its key is the name, its value the number of entries. That number is
    // kept within 0 to 10 and to what is there: if it says 4 and two items follow, two are read.
    TournamentMatch match{
        std::string(CutText(items[0].key, LongestMatchName)), ReadRound(tournament, items[0].key), {}};
    size_t count = std::min<size_t>(std::clamp(items[0].Number(), 0, TournamentMatch::MostEntries), items.size() - 1);
    for (const TournamentItem& entry : items.subspan(1, count))
        match.entries.push_back({FindTournamentSlot(tournament, entry.key), entry.Number()});
    items = items.subspan(1 + count);
    return match;
}

// ---- The steps of a refresh ----

// Who has a place, in the order in which this program heard of them. Anybody can write an early date into his account,
// but nobody loses his place to him.
std::vector<std::string> AssignPlaces(const Tournament& tournament, const std::vector<RankedAccount>& registered) {
    constexpr size_t LargestFile = 65536;
    // The file holds the tournament's number and then the ids, as "7;ab;cd". The semicolon in head
    // keeps tournament 7 from taking over the list of 71.
    const std::string path = GetAccountFolder() + "/places", head = std::to_string(tournament.id) + ";";
    const std::string known = ReadSmallFile(path, LargestFile).value_or("");
    std::vector<std::string> places;
    if (known.starts_with(head))
        for (auto piece : std::views::split(std::string_view(known).substr(head.size()), ';'))
            places.emplace_back(piece.begin(), piece.end());
    // Who is no longer registered frees his place and those behind move up, so a slot's number
    // holds just until the next refresh: with ab, cd and ef, ef goes from slot 2 to 1 when cd
    // leaves.
    std::erase_if(places,
                  [&](const std::string& id) { return !std::ranges::count(registered, id, &RankedAccount::id); });
    for (const RankedAccount& account : registered)
        if (places.size() < tournament.slots.size() && !std::ranges::count(places, account.id))
            places.push_back(account.id);
    std::string text = head;
    for (const std::string& id : places) text += (text == head ? "" : ";") + id;
    if (text != known) ReplaceSmallFile(path, text);
    TreasureAccounts(places);
    return places;
}

void FillSlots(Tournament& tournament) {
    std::vector<RankedAccount> registered = GetOnlineRanking(TournamentStatistic);
    std::erase_if(registered, [&](const RankedAccount& account) { return account.value != tournament.id; });
    const std::vector<std::string> places = AssignPlaces(tournament, registered);
    for (size_t i = 0; i < tournament.slots.size(); i++) {
        // Forgets what the last refresh worked out, drops among it. What is neither in an account
        // nor in the file of places is lost here.
        TournamentSlot& slot = tournament.slots[i] = {};
        slot.updated = slot.registered = tournament.minStart;
        if (i >= places.size()) continue;
        slot.playerId = places[i];
        slot.displayName = std::ranges::find(registered, places[i], &RankedAccount::id)->name;
    }
    // A second loop, because the entries of a match are looked up by player id: all ids must be in
    // their slots first, or opponents further down would read as -1. Places fill from the front,
    // so the first slot without a player ends it.
    for (int i = 0; i < tournament.Players() && tournament.slots[i].IsActive(); i++)
        ReadTournamentState(tournament, i,
                            GetOnlineUserData(tournament.slots[i].playerId, TournamentStateKey).value_or(""));
}

// From when idleness counts, and whether that is because the tournament has begun.
struct ReferenceTime {
    std::time_t time;
    bool begun;
};

// With places still open, or when forced, the reference is now and nobody can be idle. When
// registration has closed with places free it is the end of registration; with all taken, the
// newest registration, but not before minStart.
ReferenceTime FindReferenceTime(const Tournament& tournament, bool forced, std::time_t now) {
    TournamentPhase phase = GetTournamentPhase(tournament, now);
    if (phase == TournamentPhase::NotBegun) return {tournament.minStart, false};
    if (phase == TournamentPhase::RegistrationClosed && tournament.HasEmptySlot()) return {tournament.maxStart, true};
    if (tournament.HasEmptySlot() || forced) return {now, false};
    std::time_t full = tournament.minStart;
    for (const TournamentSlot& slot : tournament.slots) full = std::max(full, slot.registered);
    return {full, true};
}

void DropIdlePlayers(Tournament& tournament, std::time_t since, std::time_t now) {
    for (int i = 0; i < tournament.Players(); i++) {
        TournamentSlot& slot = tournament.slots[i];
        slot.updated = std::max(slot.updated, since);
        // Twice as long once a round is completed. With the default of 596523 hours the doubled
        // limit is 4294965600 seconds, too many for 32 signed bits, hence int64_t.
        int64_t hours = int64_t{tournament.inactivityTimeoutHours} * (slot.CompletedRounds() > 0 ? 2 : 1);
        // Just the id changes: name and matches stay, so that he can still be shown and his
        // opponents' entries still have their slot.
        if (!slot.playerId.empty() && now - slot.updated > hours * 3600) slot.playerId = TournamentSlot::Dropped;
    }
}

// What the account says of a match that the player of another slot says he has played with its owner.
const TournamentMatch* FindWitness(const TournamentSlot& account, const std::string& match, int player) {
    const auto known = std::ranges::find(account.matches, match, &TournamentMatch::name);
    return known == account.matches.end() || known->PositionOf(player) == -1 ? nullptr : &*known;
}

// Anybody can write matches into his own account. Those count that somebody else who played them knows too; byes are
// worked out here. The local player needs no witness for what he has played himself.
void LeaveOutMatchesWithoutWitness(Tournament& tournament) {
    const int own = FindLocalTournamentSlot(tournament);
    // Witnesses are looked for in a copy, as the accounts were read. Erasing from the slots
    // themselves would take a witness away from those who come later in the loop.
    const std::vector<TournamentSlot> accounts = tournament.slots;
    for (int i = 0; i < tournament.Players(); i++) {
        TournamentSlot& slot = tournament.slots[i];
        if (i == own || slot.matches.empty()) continue;
        auto hasWitness = [&](const TournamentMatch& match) {
            return std::ranges::any_of(match.entries, [&](const TournamentMatch::Entry& entry) {
                return entry.slot != -1 && entry.slot != i && FindWitness(accounts[entry.slot], match.name, i);
            });
        };
        // The match in progress is the last one and stays; SettleMatch decides about it.
        const auto finished = slot.matches.end() - slot.inProgress;
        slot.matches.erase(std::remove_if(slot.matches.begin(), finished, std::not_fn(hasWitness)), finished);
    }
}

// An account may be older than what its player has done since: the matches that the local player has finished with him
// count.
void TakeOverOwnMatches(Tournament& tournament) {
    const int own = FindLocalTournamentSlot(tournament);
    if (own == -1) return;
    const TournamentSlot& witness = tournament.slots[own];
    for (auto match = witness.matches.begin(); match != witness.matches.end() - witness.inProgress; ++match)
        for (const TournamentMatch::Entry& entry : match->entries) {
            if (entry.slot == -1 || entry.slot == own) continue;
            TournamentSlot& named = tournament.slots[entry.slot];
            // A match may not go behind one that is in progress, since inProgress speaks of the
            // last. In a knock-out he also mustn't have reached that round already: at round 2 he
            // gets nothing for round 1. Where each meets all, the name alone shows whether he has
            // it.
            if (named.inProgress || (!tournament.roundRobin && named.Round() >= match->round)) continue;
            if (!std::ranges::count(named.matches, match->name, &TournamentMatch::name))
                AddMatch(tournament, named, *match);
        }
}

// That an opponent's account doesn't know the match says something only when it was written after the match began.
bool AreOpponentsHeardFrom(const Tournament& tournament, const TournamentSlot& slot) {
    // Needs a match in the slot. Unregistered and dropped players are not waited for, nor is the
    // slot itself. Since times are kept to the minute, an account written in the same minute
    // doesn't count as later.
    return std::ranges::all_of(slot.matches.back().entries, [&](const TournamentMatch::Entry& entry) {
        const TournamentSlot* other = entry.slot == -1 ? &slot : &tournament.slots[entry.slot];
        return other == &slot || !other->IsActive() || other->updated > slot.updated;
    });
}

// Takes the result from another who played the match, or forgets a match that nobody else knows. True when it is no
// longer in progress.
bool SettleMatch(Tournament& tournament, TournamentSlot& slot) {
    bool stillPlayed = false;
    const int player = static_cast<int>(&slot - tournament.slots.data());
    for (const TournamentMatch::Entry& entry : slot.matches.back().entries) {
        if (entry.slot == -1 || entry.slot == player) continue;
        const TournamentSlot& other = tournament.slots[entry.slot];
        const TournamentMatch* known = FindWitness(other, slot.matches.back().name, player);
        if (!known) continue;
        // For this player the match still goes on, so his entries are no result yet; another may
        // have finished it.
        if (other.inProgress && known == &other.matches.back()) {
            stillPlayed = true;
            continue;
        }
        // Overwrites the entries that the loop runs over, so the function must return straight
        // after.
        slot.matches.back().entries = known->entries;
        slot.inProgress = false;
        return true;
    }
    // Without a result the match waits while somebody still plays it or an opponent hasn't been
    // heard from. After that it is removed, which takes the player back to the round before.
    if (stillPlayed || !AreOpponentsHeardFrom(tournament, slot)) return false;
    slot.matches.pop_back();
    slot.inProgress = false;
    return true;
}

// Those who are left in the lowest round go on without a game when they are too few to lose one. Not where each meets
// all, nor past a last match that others have played. True when the local player was among them.
bool GrantTournamentByes(Tournament& tournament) {
    bool involvedLocal = false;
    // Each turn moves the lowest group up one round and looks again. With one winner and two
    // rounds: A has won against B, C is dropped, D has no match. D alone has completed 0 rounds
    // and gets a bye; then A and D are both at 1, and two are too many, so they have to play.
    while (!tournament.HasEmptySlot() && !tournament.roundRobin) {
        int round = tournament.rounds;
        bool decided = false;
        std::vector<TournamentMatch::Entry> group;
        for (int i = 0; i < tournament.Players(); i++) {
            const TournamentSlot& slot = tournament.slots[i];
            decided |= slot.CompletedRounds() >= tournament.rounds;
            if (!slot.IsActive() || LostNewestMatch(tournament, i) || slot.CompletedRounds() > round) continue;
            if (slot.CompletedRounds() < round) group.clear();
            round = slot.CompletedRounds();
            group.push_back({i, 0});
        }
        bool playing = std::ranges::any_of(group, [&](auto entry) { return tournament.slots[entry.slot].inProgress; });
        // An empty group leaves round at tournament.rounds, so this also ends the loop before
        // group.back() below.
        if (round >= tournament.rounds || playing || std::ssize(group) > tournament.winners) break;
        if (decided && round == tournament.rounds - 1) break;
        TournamentMatch bye = MakeMatch(tournament.slots[group.back().slot], round + 1);
        bye.entries = group;
        for (const TournamentMatch::Entry& entry : group) tournament.slots[entry.slot].matches.push_back(bye);
        involvedLocal |= bye.PositionOf(FindLocalTournamentSlot(tournament)) != -1;
    }
    return involvedLocal;
}

void SettleTournamentMatches(Tournament& tournament) {
    LeaveOutMatchesWithoutWitness(tournament);
    int own = FindLocalTournamentSlot(tournament);
    bool ownChanged = false;
    for (int i = 0; i < tournament.Players(); i++)
        if (tournament.slots[i].inProgress && SettleMatch(tournament, tournament.slots[i])) ownChanged |= i == own;
    TakeOverOwnMatches(tournament);
    // The byes stand before the ||, which would otherwise skip them when ownChanged is true.
    // Saving is needed just when the local player's own state has changed.
    if (GrantTournamentByes(tournament) || ownChanged) SaveTournamentState(tournament);
}

// His own program says so, also when the last match was one of others.
void TellOwnVictory(const Tournament& tournament) {
    const int champion = FindTournamentChampion(tournament);
    if (champion == -1 || champion != FindLocalTournamentSlot(tournament)) return;
    const std::vector<RankedAccount> winners = GetOnlineRanking(TournamentWinnersStatistic);
    const auto known = std::ranges::find(winners, tournament.slots[champion].playerId, &RankedAccount::id);
    // A champion comes here at each refresh, so nothing is posted when the ranking already has
    // this tournament's number for him.
    if (known == winners.end() || known->value != tournament.id) PostTournamentWinners(tournament.id);
}

// ---- Games ----

struct Participant {
    int slot;
    int side;
};

std::vector<Participant> ListParticipants(const Tournament& tournament) {
    PeerList peers = Session.connectedPeers;
    if (peers.empty()) peers.emplace_back(MakeOwnPeer()).slot = LocalPlayer;  // who was alone has left the session
    // Who left early played too and gets his entry in the result.
    peers.insert(peers.end(), Session.leftPeers.begin(), Session.leftPeers.end());
    std::vector<Participant> participants;
    for (const NetPeer& peer : peers) {
        int slot = FindTournamentSlot(tournament, peer.accountId), side = peer.KnownSlot();
        if (slot != -1 && side != -1 && !PlayerTable[side].AI) participants.push_back({slot, side});
    }
    return participants;
}

int ScoreOf(int side) { return static_cast<int>(PlayerTable[side].Score + PlayerTable[side].ScoreExtra); }

// Who gave up or left stands behind all others, whatever they have lost.
std::vector<TournamentMatch::Entry> CollectTournamentEntries(std::vector<Participant> participants) {
    // Greatest first: those still active, then by score. The side is negated so that the lower one
    // leads on a tie: with 300 points each, side 1 stands before side 2.
    std::ranges::sort(participants, std::greater(), [](const Participant& participant) {
        return std::tuple(PlayerTable[participant.side].Active, ScoreOf(participant.side), -participant.side);
    });
    std::vector<TournamentMatch::Entry> entries;
    for (auto [slot, side] : participants) entries.push_back({slot, ScoreOf(side)});
    return entries;
}

// They show that the match was played when their owners are gone.
void GatherWitnesses(const Tournament& tournament, const std::vector<Participant>& participants,
                     const TournamentMatch& match) {
    std::vector<std::string> accounts;
    for (const Participant& participant : participants) accounts.push_back(tournament.slots[participant.slot].playerId);
    // With the "=" the text is the start of the match's item in a state; "ab_1" alone would also
    // fit "ab_10".
    GatherAccounts(accounts, TournamentStateKey, match.name + "=");
}

TournamentSlot* FindHostOfGame() {
    // TournamentId is looked up as a player's id: it names the host, not the tournament's number.
    int host = CurrentTournament ? FindTournamentSlot(*CurrentTournament, GetSessionSetup().TournamentId) : -1;
    return host == -1 ? nullptr : &CurrentTournament->slots[host];
}

}  // namespace

std::string WriteTournamentState(const Tournament& tournament, int slot) {
    const TournamentSlot& own = tournament.slots[slot];
    // For example "7=1;in_progress=0;ab_1=2;ab=300;cd=120;" and then the dates: tournament 7, one
    // match, finished, with two entries. The newest match is written first, and
    // ReadTournamentState depends on this order.
    std::string text = Item(std::to_string(tournament.id), own.MatchCount()) + Item("in_progress", own.inProgress);
    for (auto match = own.matches.rbegin(); match != own.matches.rend(); ++match) {
        text += Item(match->name, static_cast<int>(match->entries.size()));
        for (const TournamentMatch::Entry& entry : match->entries)
            text += Item(entry.slot == -1 ? "???" : tournament.slots[entry.slot].playerId, entry.value);
    }
    text += "registered=" + FormatTournamentDate(own.registered, false) + ";";
    if (own.notifications) text += Item("notifications", own.notifications);
    return text + "updated=" + FormatTournamentDate(own.updated, false) + ";";
}

void ReadTournamentState(Tournament& tournament, int slot, std::string_view text) {
    const std::vector<TournamentItem> all = SplitTournamentItems(text);
    // A state of another tournament, or none, leaves the slot as FillSlots has set it.
    if (all.size() < 2 || std::strtol(all[0].key.c_str(), nullptr, 10) != tournament.id) return;
    TournamentSlot& own = tournament.slots[slot];
    std::span<const TournamentItem> items = std::span(all).subspan(2);
    own.matches.clear();
    // Inserting at the front turns the newest-first order of the text into oldest first. Ends
    // early when the items run out.
    while (own.MatchCount() < all[0].Number() && !items.empty())
        own.matches.insert(own.matches.begin(), ReadTournamentMatch(tournament, items));
    if (tournament.roundRobin)
        for (int i = 0; i < own.MatchCount(); i++) own.matches[i].round = i + 1;
    // Where inProgress is set, matches.back() is read, so it may not be true without a match.
    own.inProgress = all[1].Number() != 0 && !own.matches.empty();
    for (const TournamentItem& item : items) {
        if (EqualNoCase(item.key, "registered")) own.registered = ParseTournamentDate(item.value);
        if (EqualNoCase(item.key, "updated")) own.updated = ParseTournamentDate(item.value);
        if (EqualNoCase(item.key, "notifications")) own.notifications = item.Number();
    }
}

bool SaveTournamentState(Tournament& tournament) {
    int own = FindLocalTournamentSlot(tournament);
    if (own == -1) return false;
    // Others go by this time, for idleness and for whether this account has been heard from since
    // a match began.
    tournament.slots[own].updated = std::max(std::time(nullptr), tournament.minStart);
    return SetTournamentState(WriteTournamentState(tournament, own));
}

bool RefreshTournament(Tournament& tournament, bool forced, std::time_t now) {
    FillSlots(tournament);
    ReferenceTime reference = FindReferenceTime(tournament, forced, now);
    int own = FindLocalTournamentSlot(tournament);
    // Times are kept to the minute, in which all may have registered.
    bool notice = reference.begun && own != -1 && reference.time >= tournament.slots[own].updated &&
                  tournament.slots[own].matches.empty() && !(tournament.slots[own].notifications & StartNoticeShown);
    if (notice) {
        if (!forced) PendingMessageText = GetUIString(StartNoticeText);
        // Changed in memory alone: the caller has to save when this function returns true, or the
        // next refresh reads the old value.
        tournament.slots[own].notifications |= StartNoticeShown;
    }
    // Before the matches are settled, as dropped players aren't waited for and get no bye.
    DropIdlePlayers(tournament, reference.time, now);
    if (GetTournamentPhase(tournament, now) == TournamentPhase::RegistrationClosed)
        for (TournamentSlot& slot : tournament.slots)
            if (slot.playerId.empty()) slot.playerId = TournamentSlot::Dropped;
    SettleTournamentMatches(tournament);
    TellOwnVictory(tournament);
    return notice;
}

void RegisterForTournament(Tournament& tournament) {
    PostStatistic(TournamentStatistic, tournament.id);
    // Shows whether he has got a place; without one nothing is saved. The time is set afterwards,
    // since the refresh builds the slots anew.
    RefreshTournament(tournament, true);
    int own = FindLocalTournamentSlot(tournament);
    if (own == -1) return;
    tournament.slots[own].registered = std::time(nullptr);
    SaveTournamentState(tournament);
}

bool TournamentWatch::Poll() {
    constexpr std::chrono::seconds Pause{2};
    PumpOnlineService();
    // The state goes from Resting to Asking to Answered and back. The pause of two seconds counts
    // from the answer, so a slow service isn't asked again while a question is open.
    if (*m_state == Answered) {
        *m_state = Resting;
        m_nextQuestion = std::chrono::steady_clock::now() + Pause;
        m_upToDate = true;
        if (CurrentTournament && RefreshTournament(*CurrentTournament, false)) SaveTournamentState(*CurrentTournament);
    } else if (*m_state == Resting && std::chrono::steady_clock::now() >= m_nextQuestion) {
        *m_state = Asking;
        auto answer = [state = m_state](const auto&) { *state = Answered; };
        RequestLeaderboard(TournamentStatistic, 0, true, {answer, answer});
    }
    return m_upToDate;
}

bool MayPlayAgainstHost(std::string_view accountId) {
    const TournamentSlot* host = FindHostOfGame();
    const int slot = host ? FindTournamentSlot(*CurrentTournament, accountId) : -1;
    return slot != -1 && IsSlotStillInTournament(*CurrentTournament, slot) &&
           MayMeet(*CurrentTournament, slot, static_cast<int>(host - CurrentTournament->slots.data()));
}

void StartTournamentMatch() {
    const TournamentSlot* host = FindHostOfGame();
    if (!host) return;
    std::vector<Participant> participants = ListParticipants(*CurrentTournament);
    // Made before the loop: AddMatch raises the host's own round, and all must get the same name.
    // The host's round decides, also where a guest's differs.
    TournamentMatch match = MakeMatch(*host, host->Round() + 1);
    match.entries = CollectTournamentEntries(participants);
    for (const Participant& participant : participants) {
        TournamentSlot& slot = CurrentTournament->slots[participant.slot];
        AddMatch(*CurrentTournament, slot, match);
        slot.inProgress = true;
    }
    SaveTournamentState(*CurrentTournament);
    GatherWitnesses(*CurrentTournament, participants, match);
}

void RecordTournamentResult() {
    if (!FindHostOfGame()) return;
    Tournament& tournament = *CurrentTournament;
    std::vector<Participant> participants = ListParticipants(tournament);
    for (const Participant& participant : participants) {
        TournamentSlot& slot = tournament.slots[participant.slot];
        // The session's set-up outlives its game: one that is played alone afterwards decides nothing.
        if (!slot.inProgress || (Session.connectedPeers.empty() && slot.matches.back().entries.size() > 1)) continue;
        // Replaces the entries from the start of the match, which showed who took part, with the
        // final order and scores.
        slot.matches.back().entries = CollectTournamentEntries(participants);
        slot.inProgress = false;
    }
    // Without a slot of the local player, or when saving fails, no victory is told here; a later
    // refresh can still do it.
    if (SaveTournamentState(tournament)) TellOwnVictory(tournament);
}
