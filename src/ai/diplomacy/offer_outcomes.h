#pragma once

#include <array>
#include <cstdint>
#include <mutex>
#include <optional>
#include <vector>

#include "players/offers.h"
#include "state/player.h"

class BitExchange;
class FileStruct;
class Parser;
struct OfferObjections;
struct WarAssessment;

// Attacks on players with whom there is no war need a reason: a demand that was refused or not answered.
enum AttackApprovalKind {
    ApproveAgainstIntruders = 0,  // units in the own territory
    ApproveMissions = 1,          // against regions
    ApproveBoth = 2,
};
enum AttackApproval : int32_t { NotApproved = 0, ApprovalRequested = 1, AttackApproved = 2, ApprovalSettled = 3 };

// A computer player's memory of how its offers fared. Its own thread and the main thread use it.
class AIDiplomacy {
  public:
    AIDiplomacy() = default;
    AIDiplomacy(const AIDiplomacy& other);
    AIDiplomacy& operator=(const AIDiplomacy& other);

    void Init(int player);  // with the times of the definition file

    void RecordOutcome(const DiplomaticOffer& offer, int proposer, int other, bool accepted);
    bool RecentlyAccepted(int other, int type) const;
    bool RecentlyDeclined(int other, int type) const;

    // Whether an attack may begin; the first request prepares it.
    bool RequestAttackApproval(int target, int kind);
    void ApproveAttack(int target, int kind, bool declareWar);
    void SettleApproval(int target, int kind);
    void ResetApproval(int target, int kind);
    int GetApproval(int target, int kind) const;

    // Makes the player's own proposals.
    void Step();
    bool DemandWithdrawal(WarAssessment& assessment);
    void WarDiplomacy(WarAssessment& assessment);

    // What the player has against an offer that it got.
    void ReviewOffer(const DiplomaticOffer& offer, WarAssessment& assessment, OfferObjections& objections) const;

    void Write(FileStruct& file) const;
    void Read(Parser& reader);
    void Exchange(BitExchange& form);

    float WithdrawalMargin = 0.5f;

  private:
    struct Outcome {
        bool accepted = false;
        int64_t tick = 0;
        int32_t proposer = -1;
        int32_t other = -1;
        bool expired = false;
        bool superseded = false;
        float WaitMultiplier = 1;  // grows with each repetition
        OfferItemList received;    // by the proposer
        OfferItemList given;
    };
    struct Event {
        int32_t kind = 13;  // none in particular
        int64_t tick = 0;
        int32_t value = -1;
    };
    struct Approval {
        std::array<int32_t, 2> state{};
        std::array<int64_t, 2> tick{};
    };

    const Outcome* FindOutcome(int other, int type) const;
    void ReadTimes();
    void ForgetOldOutcomes();
    bool IsResting() const;
    std::optional<int64_t> FindAgreement(int target, int kind) const;  // its tick, as long as it holds
    bool MustWaitWithDemand(int other);
    void SetApproval(int target, int kind, int32_t state, int64_t tick);

    mutable std::mutex m_lock;  // of what follows; never held while something is sent
    int32_t m_player = -1;
    std::vector<Outcome> m_outcomes;
    std::vector<Event> m_events;
    ByPlayer<Approval> m_approvals;
    ByPlayer<int64_t> m_heldUpSince{};  // by proposals that are left open; 0: not at all. Neither sent nor stored.
    std::array<int64_t, OfferItemTypes> m_acceptedTimes{};  // how long an outcome is remembered
    std::array<int64_t, OfferItemTypes> m_declinedTimes{};
};

// What the strategy of a player remembers, also that of a person; null without a strategy.
AIDiplomacy* GetAIDiplomacy(int player);
// What the units cost that are on missions against the other player.
float MissionValueAgainst(int player, int other);
// In peace, to a demand of the player's: the other one has his time before an attack.
bool AwaitsAnswer(int player, int other);
