#include "net/messages/ratings.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "net/message_delivery.h"
#include "net/message_queue.h"
#include "net/messages/peer_forms.h"
#include "net/own_account.h"
#include "state/game_parameters.h"
#include "state/relations.h"
#include "state/world_events.h"

namespace {

constexpr double DecisiveLead = 500;  // in score
constexpr int GamesThatProtect = 200;
constexpr double MostOdds = 10, MostOddsOfLoss = 5;  // of a small team against a large one, and the other way round

std::vector<NetPeer*> AllPeers() {
    std::vector<NetPeer*> all;
    for (PeerList* peers : {&Session.connectedPeers, &Session.leftPeers})
        for (NetPeer& peer : *peers) all.push_back(&peer);
    return all;
}

// ---- The calculation ----

bool IsHumanSide(int slot) { return slot != -1 && !PlayerTable[slot].AI; }
double ScoreOf(int slot) { return double{PlayerTable[slot].Score} + PlayerTable[slot].ScoreExtra; }

// The human players by their teams, and how much the whole field weighs.
struct PlayedField {
    struct Team {
        int members = 0;
        double scoreSum = 0, ratingSum = 0;
    };
    std::array<Team, MaxPlayers> teams;
    int humans = 0;
    double weight = 0;  // players without a rating and computer players count half

    PlayedField() {
        for (const NetPeer* peer : AllPeers()) {
            if (!IsHumanSide(peer->KnownSlot())) continue;
            Team& team = teams[GetLowestPartner(peer->KnownSlot())];
            humans++;
            weight += peer->baseRating < 0 ? 0.5 : 1;
            team.members++;
            team.scoreSum += ScoreOf(peer->KnownSlot());
            team.ratingSum += std::max(peer->baseRating, 0);
        }
        for (int i = 0; i < PlayerCount; i++) weight += PlayerTable[i].Active && PlayerTable[i].AI ? 0.5 : 0;
    }
    int CountTeams() const {
        return int(std::ranges::count_if(teams, [](const Team& team) { return team.members; }));
    }
};

struct Contender {
    double score, rating;
    int members = 1;
};

Contender ContenderOf(const NetPeer& peer, const PlayedField& field, bool teamPlay) {
    const PlayedField::Team& team = field.teams[GetLowestPartner(peer.KnownSlot())];
    if (!teamPlay || !team.members) return {ScoreOf(peer.KnownSlot()), double(peer.baseRating)};
    return {team.scoreSum / team.members, team.ratingSum / team.members, team.members};
}

// How much better than expected it went; more when the smaller team did well, or the larger one badly.
double RatePairing(const Contender& own, const Contender& other, bool provisional) {
    double result = provisional ? 0 : std::clamp((own.score - other.score) * 0.5 / DecisiveLead + 0.5, 0.0, 1.0);
    double surprise = result - 1 / (std::pow(10, (other.rating - own.rating) / 400) + 1);
    double odds = std::pow(double(other.members) / own.members, 2);
    return surprise * (surprise > 0 ? std::min(MostOdds, odds) : std::min(MostOddsOfLoss, 1 / odds));
}

double LargestChange(const NetPeer& peer) {
    return peer.baseRating >= 1000 ? 10 : peer.gamesCount > 50 ? 25 : peer.gamesCount > 10 ? 50 : 100;
}

// Beginners lose less.
double ShareOfLoss(int games) { return games <= 10 ? 0.25 : games <= 25 ? 0.5 : games <= 50 ? 0.75 : 1; }

// ---- The messages ----

// The own account is signed here: no host changes it by more than a rated game can, however often the player comes back
// into it. Who has come late brings a rating that may hold the provisional result already.
bool MayBecomeOwnRating(int rating, int games) {
    if (Session.isHost) return true;
    const NetPeer& brought = Session.arrival.self;
    if (!GetSessionSetup().RatedMatch || Session.sessionState != InGame || brought.baseRating < 0) return false;
    if (games < brought.gamesCount || games > brought.gamesCount + 1) return false;
    const bool falls = rating < brought.baseRating;
    double most = LargestChange(brought) * (Session.arrival.late ? 2 : 1);
    if (GetSessionSetup().PredefinedTeams) most *= falls ? MostOddsOfLoss : MostOdds;
    if (falls) most *= ShareOfLoss(games);
    return std::abs(rating - brought.baseRating) <= std::ceil(most);
}

void TakeRatingResult(NetPeer& peer, int rating, int games) {
    const bool own = peer.peerId == GetOwnPeerId();
    if (own && !MayBecomeOwnRating(rating, games)) return;
    peer.rating = rating;
    peer.gamesCount = std::max(games, 0);
    if (!own || peer.slot == -1) return;
    peer.shownRating = rating;
    Happened.ratingEarned(rating, peer.gamesCount);
}

void SendRatingResult(NetPeer& peer, int rating, int games) {
    Tell(RatingResult{peer.peerId, rating, games});
    TakeRatingResult(peer, rating, games);
}

bool LeadsASide(const NetPeer& peer) { return peer.slot != -1; }

void SendRatingFlags() { Tell(RatingFlags{Session.RatedGame, Session.RatingResultsSent}); }

constexpr MessageKind RatingKinds[] = {
    MessageRow<RatingResult>("ID_RATING_RESULT", AuthorityMessage),
    MessageRow<RatingFlags>("ID_RATING_FLAGS", AuthorityMessage),
    MessageRow<ShownRating>("ID_PLAYER_RATING", MemberMessage),
};

}  // namespace

constexpr MessageFamily RatingMessages = RatingKinds;

void RatingResult::Receive(const MessageSender&) {
    if (NetPeer* peer = FindPeerById(peerId))
        TakeRatingResult(*peer, std::clamp(rating, -1, HighestRating), std::min(games, HighestRating));
}

void RatingFlags::Receive(const MessageSender&) {
    Session.RatedGame = rated;
    Session.RatingResultsSent = final;
}

void ShownRating::Receive(const MessageSender&) {
    if (NetPeer* peer = FindPeerById(peerId)) peer->shownRating = std::clamp(rating, -1, HighestRating);
}

void ShownRating::Answer(const MessageSender& sender) {
    peerId = sender.peerId;
    Receive(sender);
    Tell(*this);
}

int ComputeRating(int slot, bool provisional) {
    const NetPeer* own = FindPeerOfSide(slot);
    if (!own) return -1;
    const GameParameters& setup = GetSessionSetup();
    const PlayedField field;
    bool teamPlay = setup.PredefinedTeams;
    int sides = teamPlay ? field.CountTeams() : field.humans;
    if (!setup.RatedMatch || sides <= 1 || field.weight <= 1 || own->baseRating == -1) return own->baseRating;

    double change = 0;
    for (const NetPeer* peer : AllPeers()) {
        int other = peer->KnownSlot();
        if (other == slot || peer->baseRating < 0 || !IsHumanSide(other)) continue;
        if (teamPlay && (IsAlliedWith(slot, other) || GetLowestPartner(other) == GetLowestPartner(slot))) continue;
        change += RatePairing(ContenderOf(*own, field, teamPlay), ContenderOf(*peer, field, teamPlay), provisional);
    }
    change *= LargestChange(*own) / (field.weight - 1);
    if (change < 0) change *= ShareOfLoss(own->gamesCount);
    return std::max(own->baseRating + int(std::lround(change)), std::min(own->gamesCount, GamesThatProtect));
}

void SendRatingUpdates(bool provisional) {
    if (!Session.isHost || !Session.layer) return;
    if (!provisional && std::ranges::count_if(Session.connectedPeers, LeadsASide) == 1) return SendLastPlayersRating();
    (provisional ? Session.RatedGame : Session.RatingResultsSent) = true;
    bool countsAsPlayed = provisional && GetSessionSetup().RatedMatch;
    for (NetPeer* peer : AllPeers())
        if (peer->baseRating >= 0 && IsHumanSide(peer->slot))
            SendRatingResult(*peer, ComputeRating(peer->slot, provisional), peer->gamesCount + countsAsPlayed);
    SendRatingFlags();
}

void SendLastPlayersRating() {
    if (Session.RatingResultsSent || !Session.RatedGame) return;
    auto last = std::ranges::find_if(Session.connectedPeers, LeadsASide);
    if (last != Session.connectedPeers.end())
        SendRatingResult(*last, std::max(ComputeRating(last->slot, false), last->baseRating), last->gamesCount);
    Session.RatingResultsSent = true;
    SendRatingFlags();
}

void AnnounceOwnRating(int rating) {
    if (!IsNetworkGame()) return;
    const ShownRating own{GetOwnPeerId(), rating};
    Session.isHost ? Tell(own) : SendToHost(Encode(own));
}

void PublishOwnRating() {
    NetPeer* own = FindConnectedPeer(GetOwnPeerId());
    // Before the game has been rated its values are only those with which the player came.
    if (!own || !ThisAccount.signedIn || !Session.RatedGame || own->rating == -1 || own->slot == -1) return;
    if (own->rating == ThisAccount.rating && own->gamesCount == ThisAccount.games) return;
    if (!MayBecomeOwnRating(own->rating, own->gamesCount)) return;
    own->shownRating = own->rating;
    Happened.ratingEarned(own->rating, own->gamesCount);
}

void FollowAccountRating(NetPeer& saved, const NetPeer& now) {
    if (!std::exchange(saved.ratedInSave, false)) return;
    const bool rated = saved.baseRating >= 0 && saved.rating >= 0 && now.rating >= 0;
    saved.baseRating = rated ? std::max(0, saved.baseRating + now.rating - saved.rating) : now.rating;
    saved.rating = saved.shownRating = now.rating;
    saved.gamesCount = now.gamesCount;
}
