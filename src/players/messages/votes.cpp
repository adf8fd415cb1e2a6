#include "net/messages/votes.h"

#include <algorithm>

#include "core/threads/world_slot.h"
#include "net/network_session.h"
#include "players/vote_results.h"
#include "players/votes.h"
#include "state/count_limits.h"
#include "state/player.h"
#include "state/relations.h"
#include "state/world_events.h"
#include "state/world_state.h"

namespace {

constexpr MessageKind VoteKinds[] = {
    MessageRow<VoteBegins>("ID_VOTE_START"),
    MessageRow<VoteAnswer>("ID_VOTE_CAST"),
    MessageRow<VoteEnds>("ID_VOTE_END", AuthorityMessage),
    MessageRow<VoteResolution>("ID_VOTE_RESOLUTION", AuthorityMessage),
};

}  // namespace

constexpr MessageFamily VoteMessages = VoteKinds;

// ---- A vote begins ----

void VoteBegins::Form(MessageForm& form) {
    if (!vote) vote = MakeDeep<DiplomaticVote>();
    form(vote->id, vote->type);
    form.SignedByte(vote->alliance);
    form(vote->subject);
    form.Speaker(vote->proposer);
    form(vote->deadline, vote->forced);
    bool hasName = !vote->name.empty();
    form(hasName);
    if (hasName) form.Line(vote->name, Alliance::MaxNameLength);
    if (!form.Writing()) form.Require(vote->IsWellFormed());
}

void VoteBegins::Arrive() {
    if (!IsAllianceVote(vote->type) || GetAllianceIndex(vote->proposer) == vote->alliance)
        vote->yes = SlimPlayerSet(vote->proposer);
    if (vote->type == VoteExpelMember) vote->no = SlimPlayerSet(vote->subject);
    if (!InHeadWorld()) NoteVoteId(vote->id);  // not that of a request
}

// Both worlds of a process apply it; the first one counts.
void VoteBegins::Apply() {
    if (FindVoteById(vote->id)) return;
    auto begun = std::make_shared<DiplomaticVote>(*vote);
    begun->deadline = GetVoteDeadline(begun->type, begun->deadline);
    AppendVote(std::move(begun));
}

bool VoteBegins::Allows(int) {
    vote->deadline = GetSessionTimeMs();  // a vote dated back would close before anybody could refuse it
    const auto isOwn = [&](const VoteRef& other) { return other->proposer == vote->proposer; };
    return !vote->forced && vote->alliance == GetVotingAlliance(vote->type, vote->proposer) &&
           CanBePutToVote(vote->type, vote->subject, vote->proposer) &&
           std::ranges::count_if(GetVotes(), isOwn) < MostOpenVotes;
}

void VoteBegins::Answer(const MessageSender&) {
    // Who asks from afar no longer sees the last result, which may be shown here for a moment more.
    if (HasUnendedVote(vote->type, vote->alliance, vote->subject)) return;
    vote->id = NextVoteId();
    Apply();
    Happened.voteBegan(*vote);
    Tell(*this);
}

// Whoever decides the game gives every vote its number, so this is a request even there.
void StartVote(int type, int alliance, int subject, const char* text, int proposer, bool forced) {
    Ask(VoteBegins{MakeDeep<DiplomaticVote>(DiplomaticVote{.type = type,
                                                           .subject = subject,
                                                           .name = text ? text : "",
                                                           .alliance = alliance,
                                                           .proposer = proposer,
                                                           .deadline = GetSessionTimeMs(),
                                                           .forced = forced})});
}

// ---- Answers and results ----

void VoteAnswer::Apply() {
    if (VoteRef asked = FindVoteById(vote)) asked->Cast(player, yes);
}
// Who has taken over the game knows his own answer, which the others may not have heard.
void VoteAnswer::Answer(const MessageSender&) {
    VoteRef asked = FindVoteById(vote);
    if (asked && (player == LocalPlayer || asked->Awaits(player))) Tell(*this);
}

void CastVote(int vote, bool yes) {
    VoteAnswer answer{vote, LocalPlayer, yes};
    TellOrAsk(answer);
    if (!headWorld) answer.Apply();  // it may close before the answer comes
}

void VoteEnds::Apply() {
    VoteRef ended = FindVoteById(vote);
    if (!ended) return;
    ended->Close();
    ended->ended = true;
    ended->passed = passed;
    if (ended->Concerns(LocalPlayer)) Happened.voteEnded(*ended);
}

void VoteResolution::Apply() { ApplyVoteResult(type, value); }
void VoteResolution::Answer(const MessageSender&) {
    Apply();
    Tell(*this);
}
