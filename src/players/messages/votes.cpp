#include "net/messages/votes.h"

#include <algorithm>

#include "core/memory/bit_stream.h"
#include "core/text/text.h"
#include "core/threads/world_slot.h"
#include "net/messages/game_message.h"
#include "net/messages/kinds.h"
#include "net/network_session.h"
#include "players/votes.h"
#include "state/count_limits.h"
#include "state/player.h"
#include "state/relations.h"
#include "state/world_events.h"
#include "state/world_state.h"

namespace {

// ---- A vote begins ----

void DecodeVoteStart(GameMessage& message, BitStream& stream) {
    message.vote = MakeDeep<DiplomaticVote>();
    DiplomaticVote& vote = *message.vote;
    uint8_t alliance = 0, proposer = 0;
    stream.ReadInt32(vote.id);
    stream.ReadInt32(vote.type);
    stream.ReadByte(alliance);
    stream.ReadInt32(vote.subject);
    stream.ReadByte(proposer);
    stream.ReadInt64(vote.deadline);  // still the time at which it began
    vote.forced = stream.ReadBit();
    if (stream.ReadBit()) stream.ReadString(vote.name);
    vote.name = TakeLine(vote.name, Alliance::MaxNameLength);
    vote.alliance = static_cast<int8_t>(alliance);
    vote.proposer = static_cast<int8_t>(proposer);
    if (!vote.IsWellFormed()) {
        message.valid = false;
        return;
    }
    if (!IsAllianceVote(vote.type) || GetAllianceIndex(vote.proposer) == vote.alliance)
        vote.yes = static_cast<uint16_t>(1u << vote.proposer);
    if (vote.type == VoteExpelMember) vote.no = static_cast<uint16_t>(1u << vote.subject);
    if (!InHeadWorld()) NoteVoteId(vote.id);  // not that of a request
}

// Both worlds of a process apply it; the first one counts.
void ApplyVoteStart(GameMessage& message) {
    if (!message.vote || FindVoteById(message.vote->id)) return;
    auto vote = std::make_shared<DiplomaticVote>(*message.vote);
    vote->deadline = GetVoteDeadline(vote->type, vote->deadline);
    AppendVote(std::move(vote));
}

bool MayStartVote(GameMessage& message, int) {
    message.vote->deadline = GetSessionTimeMs();  // a vote dated back would close before anybody could refuse it
    return message.vote->MayBeProposed() && std::ssize(GetVotes()) < MostOpenProposals;
}

void HandleVoteStartRequest(BitStream& stream, const MessageSender& sender) {
    auto message = TakeRequest(stream, sender);
    if (!message) return;
    DiplomaticVote& vote = *message->vote;
    // Who asks from afar no longer sees the last result, which may be shown here for a moment more.
    auto isHeld = sender.remote ? HasUnendedVote : HasOpenVote;
    if (isHeld(vote.type, vote.alliance, vote.subject)) return;
    vote.id = NextVoteId();
    ApplyVoteStart(*message);
    Happened.voteBegan(vote);
    SendVoteStart(vote.id, vote.type, vote.alliance, vote.subject, vote.name.empty() ? nullptr : vote.name.c_str(),
                  vote.proposer, vote.forced, vote.deadline, false);
}

// ---- Answers ----

void DecodeVoteCast(GameMessage& message, BitStream& stream) {
    stream.ReadInt32(message.int0);
    message.int1 = ReadMessagePlayer(message, stream);
    message.flag = stream.ReadBit();
}
void ApplyVoteCast(GameMessage& message) {
    if (VoteRef vote = FindVoteById(message.int0)) vote->Cast(message.int1, message.flag);
}
void HandleVoteCastRequest(BitStream& stream, const MessageSender& sender) {
    auto message = TakeRequest(stream, sender);
    if (!message) return;
    if (VoteRef vote = FindVoteById(message->int0); !vote || !vote->Concerns(message->int1)) return;
    SendVoteCast(message->int0, message->int1, message->flag, false);
}

// ---- The result ----

void DecodeVoteEnd(GameMessage& message, BitStream& stream) {
    stream.ReadInt32(message.int0);
    message.flag = stream.ReadBit();
}
void ApplyVoteEnd(GameMessage& message) { EndVote(message.int0, message.flag); }

void DecodeVoteResolution(GameMessage& message, BitStream& stream) {
    stream.ReadInt32(message.int0);
    stream.ReadInt32(message.int2);
}
void ApplyVoteResolution(GameMessage& message) { ApplyVoteResult(message.int0, message.int2); }
void HandleVoteResolutionRequest(BitStream& stream, const MessageSender& sender) {
    auto message = TakeRequest(stream, sender);
    if (!message) return;
    ApplyVoteResolution(*message);
    SendVoteResolution(message->int0, message->int2, false);
}

constexpr size_t BitsBeforeProposer = 32 + 32 + 8 + 32;

constexpr MessageKind VoteKinds[] = {
    {.id = ID_VOTE_START,
     .name = "ID_VOTE_START",
     .decode = DecodeVoteStart,
     .apply = ApplyVoteStart,
     .onHost = HandleVoteStartRequest,
     .speaker = PlayerBehind<BitsBeforeProposer>,
     .allows = MayStartVote},
    {.id = ID_VOTE_CAST,
     .name = "ID_VOTE_CAST",
     .decode = DecodeVoteCast,
     .apply = ApplyVoteCast,
     .onHost = HandleVoteCastRequest,
     .speaker = PlayerBehind<32>},
    {.id = ID_VOTE_END,
     .name = "ID_VOTE_END",
     .flags = AuthorityMessage,
     .decode = DecodeVoteEnd,
     .apply = ApplyVoteEnd},
    {.id = ID_VOTE_RESOLUTION,
     .name = "ID_VOTE_RESOLUTION",
     .flags = AuthorityMessage,
     .decode = DecodeVoteResolution,
     .apply = ApplyVoteResolution,
     .onHost = HandleVoteResolutionRequest},
};

}  // namespace

constexpr MessageFamily VoteMessages = VoteKinds;

// Whoever decides the game gives every vote its number, so this is a request even there.
void StartVote(int type, int alliance, int subject, const char* text, int proposer, bool forced) {
    SendVoteStart(-1, type, alliance, subject, text, proposer, forced, GetSessionTimeMs(), true);
}
void CastVote(int vote, bool yes) {
    SendVoteCast(vote, LocalPlayer, yes, !InHeadWorld());
    if (headWorld) return;
    if (VoteRef asked = FindVoteById(vote)) asked->Cast(LocalPlayer, yes);  // it may close before the answer comes
}
void RequestVoteResolution(int type, int value) { SendVoteResolution(type, value, !InHeadWorld()); }

void SendVoteStart(int vote, int type, int alliance, int subject, const char* text, int proposer, bool forced,
                   int64_t time, bool request) {
    BitStream stream;
    StartMessage(stream, ID_VOTE_START);
    stream.WriteUInt32(static_cast<uint32_t>(vote));
    stream.WriteUInt32(static_cast<uint32_t>(type));
    stream.WriteByte(static_cast<uint8_t>(alliance));
    stream.WriteUInt32(static_cast<uint32_t>(subject));
    stream.WriteByte(static_cast<uint8_t>(proposer));
    stream.WriteInt64(time);
    stream.WriteBit(forced);
    stream.WriteBit(text);
    if (text) stream.WriteString(text);
    DeliverMessage(stream, request);
}

void SendVoteCast(int vote, int player, bool yes, bool request) {
    BitStream stream;
    StartMessage(stream, ID_VOTE_CAST);
    stream.WriteUInt32(static_cast<uint32_t>(vote));
    stream.WriteByte(static_cast<uint8_t>(player));
    stream.WriteBit(yes);
    DeliverMessage(stream, request);
}

void SendVoteEnd(int vote, bool passed) {
    BitStream stream;
    StartMessage(stream, ID_VOTE_END);
    stream.WriteUInt32(static_cast<uint32_t>(vote));
    stream.WriteBit(passed);
    DeliverMessage(stream, false);
}

void SendVoteResolution(int type, int value, bool request) {
    BitStream stream;
    StartMessage(stream, ID_VOTE_RESOLUTION);
    stream.WriteUInt32(static_cast<uint32_t>(type));
    stream.WriteUInt32(static_cast<uint32_t>(value));
    DeliverMessage(stream, request);
}
