#pragma once

#include <cstdint>
#include <limits>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "core/memory/player_set.h"

constexpr int FirstPolicyText = 3176;

class BitExchange;

// The numbers are stored and sent. The first six are votes of an alliance, the others of all players.
enum VoteType : int32_t {
    VoteExpelMember = 0,  // subject: a player
    VoteAdmitPartner = 1,
    VoteMerger = 2,  // another alliance
    VoteAddPolicy = 3,
    VoteRemovePolicy = 4,
    VoteRename = 5,
    VoteBanMissiles = 6,  // a missile type, or less than 0: minus a category
    VoteReleaseMissiles = 7,
    VoteBanTechnology = 8,
    VoteReleaseTechnology = 9,
    VoteLengthenPeace = 10,  // one of VoteLengths by index, or WholeLength
    VoteShortenPeace = 11,
    VoteLengthenNoNukes = 12,
    VoteShortenNoNukes = 13,
    VoteOther = 14,
    VoteTypes = 15,
};
constexpr bool IsAllianceVote(int type) { return type < VoteBanMissiles; }
constexpr bool BringsPartners(int type) { return type == VoteAdmitPartner || type == VoteMerger; }
constexpr int32_t VoteLengths[] = {3600, 10800, 36000, 108000, 216000, 648000, 2160000};  // ticks
constexpr int32_t WholeLength = std::numeric_limits<int32_t>::max();

// What a player can put to the vote, in the calling thread's world, also while it is being voted on.
std::vector<int32_t> ListVoteSubjects(int type, int proposer);
bool CanBePutToVote(int type, int subject, int proposer);
int GetVotingAlliance(int type, int proposer);           // -1 where all players vote
std::string NameVoteSubject(int type, int32_t subject);  // empty for an unknown one

// Like offers, votes belong to no world.
struct DiplomaticVote {
    int32_t id = -1;
    int32_t type = 0;
    int32_t subject = 0;
    std::string name;  // proposed for an alliance
    int32_t alliance = -1;
    int32_t proposer = -1;
    int64_t deadline = 0;  // milliseconds of the local clock in a network game, else a world tick; once closed: until
                           // when it is shown
    bool closed = false;
    bool ended = false;  // its result has arrived
    bool passed = false;
    bool forced = false;  // computer players agree
    SlimPlayerSet yes{}, no{};

    bool IsWellFormed() const;  // its numbers can be used as what they stand for
    void Cast(int player, bool agrees);
    bool HasAnswered(int player) const { return (yes | no).Has(player); }
    bool Concerns(int player) const;
    bool Awaits(int player) const;  // an answer, which only members give in an alliance's vote
    int CountOutstanding() const;   // players yet to answer
    int SecondsLeft() const;        // to vote, or until it is hidden
    bool HasRunOut() const;         // the deadline has passed
    bool IsDecided() const;
    bool HasPassed() const;
    void Close();  // it is only shown from now on, for a moment
    struct Description {
        std::string headline, text;
    };
    Description Describe() const;
};
using VoteRef = std::shared_ptr<DiplomaticVote>;

std::vector<VoteRef> GetVotes();
void AppendVote(VoteRef vote);  // announces it
VoteRef FindVoteById(int id);
void ClearVotes();
void ExchangeVotes(BitExchange& form);
int NextVoteId();
void NoteVoteId(int id);  // later votes get higher ones
// The deadline here of a vote that began at a time of the session.
int64_t GetVoteDeadline(int type, int64_t startTimeMs);

// On the same matter: of two lengths of time one is voted on after the other. A vote counts as open for as long as it
// is shown, with its result too.
bool HasOpenVote(int type, int alliance, int subject);
bool HasUnendedVote(int type, int alliance, int subject);  // without its result
bool HasPendingPartnershipRequest(int player);
bool LocalAllianceVotePending();
bool LocalGlobalVotePending();
bool LocalVotePending();

// Each begins only what can be put to the vote and is not being voted on, and tells whether it did.
bool StartVoteIfNone(int type, int alliance, int subject, int proposer, bool forced);
bool StartLocalVote(int type, int alliance, int subject, std::string_view name);

void UpdateVotes();  // once in each frame of a game
