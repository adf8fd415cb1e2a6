/*
 * Makes random but repeatable diplomacy among the active nations. Act mostly does nothing, and
 * otherwise asks for a change of relations, a vote or an offer, looking up in the world what is
 * open or possible at that moment. The generator is the only state, and all choices share it, so
 * one draw more or less changes everything that comes after.
 */
#pragma once

// Nations that deal with each other whether it is wise or not: wars, truces and alliances begin and end, everything
// that can be offered is offered, and everything that can be voted on is put to the vote.

#include <random>

#include "ai/diplomacy/offer_candidates.h"
#include "net/messages/diplomacy.h"
#include "net/messages/votes.h"
#include "players/offers.h"
#include "players/votes.h"
#include "state/relations.h"
#include "state/world_state.h"

class Statesmen {
  public:
    explicit Statesmen(unsigned seed) : m_random(seed) {}

    // Between two frames.
    void Act() {
        const int player = PickNation(), other = PickNation();
        if (player == other || Below(4) != 0) return;
        // A quarter of the acts change relations, a quarter call a vote, and half make an offer.
        switch (Below(4)) {
            case 0:
                return ChangeRelations(player, other);
            case 1:
                return Propose(player);
            default:
                return Offer(player, other);
        }
    }

  private:
    // n must not be 0, as it is the divisor.
    int Below(size_t n) { return int(m_random() % n); }
    // Often one of the first, so that they meet again.
    int PickNation() {
        // Half of the draws are among players 0 to 2. Inactive ones are drawn again, so at least
        // one player has to be active for this to end.
        for (;;)
            if (const int player = Below(Below(2) ? 3 : size_t(PlayerCount)); PlayerTable[player].Active) return player;
    }

    void ChangeRelations(int player, int other) {
        constexpr int Truce = 4, TruceTicks = 600;
        // Gives 0 to 5: up to Truce it is a relation, and 5 stands for leaving the alliance.
        const int level = Below(Truce + 2), alliance = GetAllianceIndex(player);
        // The policies are a random set of bits: three of them would give 0 to 7.
        if (alliance >= 0 && Below(2)) return RequestAllianceUpdate(alliance, Below(1 << AlliancePolicies), nullptr);
        if (level > Truce)
            ChangeRelation(player, -1, RelationPeace, 0);  // out of its alliance
        else if (level != RelationWar || !IsAlliedWith(player, other))
            ChangeRelation(player, other, level, level == Truce ? TruceTicks : 0);
    }

    OfferItemList PickItems(int giver, int taker) {
        OfferItemList items;
        for (int count = 1 + Below(2); count > 0; count--) {
            const int type = Below(OfferItemTypes);
            const OfferItemList possible = CollectCandidates(type, type, giver, taker, items);
            // A type without candidates adds nothing, so the list ends up with none, one or two
            // items.
            if (!possible.empty()) items.push_back(possible[m_random() % possible.size()]);
        }
        return items;
    }
    void Offer(int player, int other) {
        if (const OfferRef open = FindOpenOfferBetween(player, other)) {
            // Made before the open offer is marked as countered, because it is built from that
            // offer.
            const DiplomaticOffer answer = MakeCounterOffer(*open);
            SubmitOffer(*open, CounterOffer);
            return SubmitOffer(answer, SubmitNewOffer);
        }
        const OfferItemList gives = PickItems(player, other),
                            wants = Below(2) ? PickItems(other, player) : OfferItemList();
        if (!gives.empty()) SubmitOffer(MakeOffer(player, other, gives, wants), SubmitNewOffer);
    }

    void Propose(int player) {
        const int type = Below(VoteOther), alliance = GetVotingAlliance(type, player);
        const std::vector<int32_t> subjects = ListVoteSubjects(type, player);
        if (subjects.empty()) return;
        const int32_t subject = subjects[m_random() % subjects.size()];
        // Drawn before the check, so that a vote that is already open doesn't change how many
        // numbers are used.
        const bool passes = Below(2);
        if (!HasOpenVote(type, alliance, subject)) StartVote(type, alliance, subject, "The League", player, passes);
    }

    std::mt19937 m_random;
};
