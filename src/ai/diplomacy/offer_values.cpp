/*
 * Puts a number on one item of a diplomatic offer, so that unlike things such as land, peace or
 * technology can be weighed against each other. The entry point bundles the item with the war
 * assessment and the global tension, then picks a formula by the item's type. Most formulas start
 * from the balance of power or a share of output, then add or multiply corrections for alliances,
 * enemies and the course of the war. Two signs are at work: a loss to the giver is negative, and
 * what touches both sides alike is turned over when the other side gives. Huge negative values
 * serve as refusals.
 */
#include "ai/diplomacy/offer_values.h"

#include <algorithm>
#include <cmath>

#include "ai/diplomacy/strength.h"
#include "ai/diplomacy/war_course.h"
#include "ai/strategy/strategy_record.h"
#include "ai/strategy/war_assessment.h"
#include "core/threads/world_slot.h"
#include "players/alliance_members.h"
#include "players/economy/economy.h"
#include "players/economy/statistics.h"
#include "players/forces.h"
#include "players/offers.h"
#include "players/surrender.h"
#include "rules/missiles/missile_type.h"
#include "rules/technologies/registry.h"
#include "rules/technologies/research.h"
#include "rules/units/hosting.h"
#include "rules/units/unit_type.h"
#include "state/map/map_struct.h"
#include "state/map/region.h"
#include "state/player.h"
#include "state/relations.h"
#include "state/war_stat.h"
#include "state/world_state.h"

// What things are worth to computer players.

namespace {

float ProductionOf(int player) { return CurrentStatistics().ownerOutputs[0][player]; }
float ScienceOf(int player) { return CurrentStatistics().ownerOutputs[1][player]; }
float EspionageOf(int player) { return CurrentStatistics().ownerOutputs[2][player]; }

// 1 for even forces, 55 when one side has everything.
float Steepness(float share) { return std::exp2(std::fabs(share - 0.5f) * 11.55f); }

// The assessment's trend is seen from the assessing player, so both of these mean that it is
// losing ground.
bool IsFallingTrend(int trend) { return trend == WarTurnsAgainstFast || trend == WarTurnsAgainst; }

// One item as the assessing player sees it.
struct Valuation {
    // The entry point fills these first five members by position, so their order must match its
    // initializer. Tension is then read once, and all balances of one item use the same figure.
    WarAssessment& assessment;
    int value;
    int giver, receiver;
    bool otherSideGives;
    float tension = GetGlobalTension();

    // Of what concerns both in the same way, seen from the assessing player.
    float Shared(float worth) const { return otherSideGives ? -worth : worth; }
    // Above 0.5 when the giver's side is the stronger one, allies included.
    float BalanceWith(int other) const { return GetPowerBalance(giver, other, true, tension); }
    float Balance() const { return BalanceWith(receiver); }

    // Who has forces deep in the other's land gives up the most.
    bool HasMoreToWithdraw(float& worth) const {
        // Sets the worth only when it returns true; otherwise the caller must work it out. With 3
        // units against 1 the exponent is 5 * 3 / 4 and the worth about -13.5; with nobody on the
        // other side it reaches -32.
        int own = CountStrongUnitsIn(giver, receiver), others = CountStrongUnitsIn(receiver, giver);
        if (own <= others) return false;
        worth = -std::exp2(5.0f * static_cast<float>(own) / static_cast<float>(own + others));
        return true;
    }
    float ForDuration(float worth) const {
        // Only the player's own promise is stretched, and only beyond the map's usual time: twice
        // that time gives a factor of about 1.26, whether the worth is a gain or a loss. A normal
        // time of 0 would divide by zero, so it leaves the worth alone.
        auto normal = static_cast<float>(CurrentMap->PeaceTreatyTimeout);
        if (otherSideGives || static_cast<float>(value) <= normal || normal <= 0) return worth;
        return worth * std::pow(static_cast<float>(value) / normal, 0.33f);
    }

    float CeaseFire() const {
        constexpr float Unthinkable = -1000000;
        constexpr int64_t YoungWar = 36000;
        const float balance = assessment.GetForceRatio();
        const int trend = assessment.warTrend;
        float worth;
        // While engaged, the worth comes from the player's prospects in the war; otherwise from
        // troops abroad or the balance of power. An even war gives a gain of 0, a wholly one-sided
        // one about 27.
        if (assessment.engaged) {
            float confidence = assessment.GetAdvantage();
            float gain = (Steepness(confidence) - 1) / 2;
            if (assessment.stopWar) {
                gain = std::max(gain, 1.0f);
            } else {
                // A player that is ahead wants peace only if the war turns against it; one that is
                // not ahead wants it unless the war quickly turns its way. In the other cases, or
                // with a force ratio above 0.85, the gain becomes a loss.
                bool mayNeedPeace = confidence > 0.5f ? IsFallingTrend(trend) : trend != WarTurnsForFast;
                if (balance > 0.85f || !mayNeedPeace) gain = -gain;
            }
            // The fourth power lets the force ratio dominate: 0.5 gives a factor of 1, 0.75 about
            // 5 and 1 gives 16.
            worth = Shared(std::pow(2 * balance, 4.0f) * gain);
        } else {
            // A war of at most 36000 ticks is not ended without an engagement; the sum is too
            // large for other items to make up for.
            if (GetTicksSinceWarStart(giver, receiver) <= YoungWar) return Shared(Unthinkable);
            if (!HasMoreToWithdraw(worth)) {
                float share = Balance();
                worth = (Steepness(share) - 1) / 2;
                if (share > 0.5f) worth = -worth;
            }
        }
        // A fast turn overrides the sign found so far and keeps only the size, tripled and capped
        // at 20. A worth of -4 becomes 12 for a player that is quickly losing and -12 for one that
        // is quickly winning.
        if (trend == WarTurnsAgainstFast && balance < 0.45f)
            worth = Shared(std::min(20.0f, 3 * std::fabs(worth)));
        else if (trend == WarTurnsForFast)
            worth = Shared(-std::min(20.0f, 3 * std::fabs(worth)));
        return ForDuration(worth);
    }

    float PeaceTreaty() const {
        float worth;
        if (assessment.engaged) {
            float confidence = assessment.GetAdvantage();
            if (assessment.stopWar) {
                // Both curves meet at 0.5 for even prospects, so the worth has no jump there. It
                // stays positive throughout: towards certain victory it sinks to about 0.05,
                // towards certain defeat it climbs to about 27.
                worth = confidence > 0.5f ? 0.5f * std::exp2(-6.6f * (confidence - 0.5f))
                                          : (std::exp2(11.55f * (0.5f - confidence)) - 1) / 2 + 0.5f;
            } else {
                worth = (Steepness(confidence) - 1) / 2;
                // The sign turns at 0.45 and not at 0.5, so a player that is just slightly behind
                // still prefers to fight on.
                if (confidence > 0.45f) worth = -worth;
            }
            worth = Shared(std::pow(2 * assessment.GetForceRatio(), 4.0f) * worth);
        } else if (otherSideGives || !HasMoreToWithdraw(worth)) {  // in peace nobody is paid for troops that he sent
            // The condition above has already set the worth if the player has more troops to
            // withdraw. Otherwise the balance decides, and the stronger side loses half of what
            // the weaker one gains: about -0.15 at 0.6, but 0.31 at 0.4.
            float share = Balance();
            worth = (Steepness(share) - 1) / 4;
            if (share > 0.5f) worth *= -0.5f;
        }
        return ForDuration(worth);
    }

    // Looks for a bloc that neither of the two belongs to, as a reason to join forces early.
    bool AnotherAllianceExists() const {
        for (int i = 0; i < PlayerCount; i++)
            if (PlayerTable[i].Active && !IsAlliedWith(i, giver) && !IsAlliedWith(i, receiver) && CountAllies(i) > 1)
                return true;
        return false;
    }

    float Partnership() const {
        const AIStrategy &own = StrategyOf(giver), &others = StrategyOf(receiver);
        const bool bothComputers = PlayerTable[giver].AI && PlayerTable[receiver].AI;
        // Comes before the check for domination, so two computer players of whom one runs a
        // wartime economy join even when one of them dominates.
        if (bothComputers && (own.WartimeEconomy.active || others.WartimeEconomy.active)) return Shared(1);
        if (IsDominating(giver) || IsDominating(receiver)) return Shared(-100);

        // The weaker giver gains: a balance of 0.3 gives 4, one of 0.7 gives -4. The corrections
        // below are small beside that, so enmities mostly tip close cases.
        float worth = (0.5f - Balance()) * 20;
        if (GetAttackers(giver).Has(receiver)) worth -= 2;
        if (PlayerTable[giver].PreferredEnemyBitscale.Has(receiver)) worth -= 0.25f;
        const PlayerSet attackers = GetAttackers(giver) & GetAttackers(receiver);
        const PlayerSet preferred =
            PlayerTable[giver].PreferredEnemyBitscale & PlayerTable[receiver].PreferredEnemyBitscale;
        // The union visits a common enemy once, and one that is in both sets adds 0.55.
        for (int i : attackers | preferred) {
            if (attackers.Has(i)) worth += 0.5f;
            if (preferred.Has(i)) worth += 0.05f;
        }
        if (PlayerTable[receiver].AI) worth += 0.1f;
        // What follows are the assessing player's own scruples, which it does not ascribe to the
        // other side.
        if (otherSideGives) return worth;
        if (own.ForceGlobalAttackBitscale.Has(receiver) || others.ForceGlobalAttackBitscale.Has(giver)) worth -= 10;
        constexpr int64_t EarlyGame = 36000;
        // Before that time a partnership costs 1 more, unless both are computer players or a rival
        // bloc is already there.
        bool lateGame = !IsPeaceTimerActive() && GetCurrentWorld()->tick >= EarlyGame;
        return lateGame || bothComputers || AnotherAllianceExists() ? worth : worth - 1;
    }

    float Agreement() const {
        if (IsPermanentAllyOf(giver, receiver)) return Shared(1);
        float reluctance = GetAttackers(giver).Has(receiver) ? 0.06f : 0.01f;
        if (PlayerTable[giver].PreferredEnemyBitscale.Has(receiver)) reluctance += 0.02f;
        // The doubled value must outweigh a small dislike, so an agreement that is worth nothing
        // ends slightly negative for the assessing player. Radar data between strangers comes to 2
        // * 0.1 - 0.01 = 0.19.
        return 2 * ValueAgreement(value, giver, receiver, otherSideGives) - Shared(reluctance);
    }

    // Too few people would be left for the nation to go on.
    bool EndsTheGiver(const Region& region) const {
        // Population is taken from the statistics, so the answer is as recent as they are.
        const StatisticsTable& statistics = CurrentStatistics();
        const int64_t left = statistics.ownerPopulation[giver] - statistics.population[region.Index];
        return MustGiveUpWith(giver, left);
    }

    bool IsLastRegion(const Region& region) const {
        return std::ranges::none_of(CurrentMap->Regions,
                                    [&](const auto& other) { return other.get() != &region && other->Owner == giver; });
    }

    // Who gets land weighs it against his own: it adds no more to that because its giver has little else.
    float ShareOf(float yield, float (*outputOf)(int)) const {
        // With outputs of 10 for the giver and 90 for the receiver, a yield of 5 counts as 5 / 90
        // when the other side gives, not as 5 / 10. The small addend avoids a division by zero.
        const float givers = outputOf(giver);
        return yield / ((otherSideGives ? std::max(givers, outputOf(receiver)) : givers) + 0.001f);
    }

    float Territory() const {
        const Region* region = GetRegionByIndex(value);
        if (!region) return 0;
        // Applies to the player's own land alone; the other side may offer its last region.
        if (!otherSideGives && (IsLastRegion(*region) || EndsTheGiver(*region))) return -1000000;

        const StatisticsTable& statistics = CurrentStatistics();
        const int index = region->Index;
        // By what it yields once it is settled: right after a conquest that is nothing.
        float worth = (ShareOf(region->Science, ScienceOf) + ShareOf(region->Production, ProductionOf)) * 40 +
                      ShareOf(region->Espionage, EspionageOf) * 2 + 1;
        auto people = static_cast<float>(statistics.population[index]);
        auto peopleOnce = static_cast<float>(statistics.initialPopulation[index]);
        // A region that has lost people is discounted by the root of what is left: a quarter of
        // the people halves the worth. Growth adds nothing, and an initial population of 0 never
        // gets to the division.
        if (people < peopleOnce) worth *= std::sqrt(people / peopleOnce);
        float balance = assessment.GetForceRatio();
        // Neutral at a force ratio of 0.5, four times the worth at 1.
        worth *= 4 * balance * balance;

        if (assessment.engaged) {
            // A claim raises the worth only from an advantage of about 0.67 on; at 0.9 the factor
            // is 2.4.
            if (assessment.Claims()) worth *= std::max(6 * (assessment.GetAdvantage() - 0.5f), 1.0f);
            // What the player can't keep is worth next to nothing to it.
            if (assessment.IsRegionLost(index)) worth = Shared(worth * 0.001f);
        } else {
            // Compares the giver's side with everybody else on the spot. The added ones make an
            // empty region neutral, with a share of 1; full control brings the squared factor
            // close to 4.
            PlayerSet side = GetSideMask(giver);
            float own = RegionStrengthOf(side, index) + 1;
            float share = 2 * own / (RegionStrengthOf(PlayerSet::Everybody - side, index) + 1 + own);
            worth *= share * share;
        }
        // Land is given up at half its worth to a permanent ally, or by the player itself to an
        // enemy against whom the war goes badly.
        bool half = IsPermanentAllyOf(giver, receiver) ||
                    (!otherSideGives && IsAtWarWith(receiver, giver) && IsFallingTrend(assessment.warTrend));
        return half ? -worth / 2 : -worth;
    }

    float TechnologyItem() const {
        // The range is checked before the cast, which would otherwise wrap 65537 round to the
        // valid-looking number 1.
        const Technology* technology =
            value > 0 && value <= 0xFFFF ? FindTechnologyByUID(static_cast<uint16_t>(value), false) : nullptr;
        if (!technology || IsTechnologyResearched(*technology, receiver)) return 0;
        // Measured by the research that the receiver would be spared. A value of 2 costs 3 towards
        // an ally, 0.5 towards a permanent one and 6 towards others, or 5.1 when such a player is
        // the one who gives.
        float worth = -GetTechnologyValue(*technology, receiver);
        if (IsAlliedWith(giver, receiver)) return worth * (IsPermanentAllyOf(giver, receiver) ? 0.25f : 1.5f);
        return worth * 3 * (otherSideGives ? 0.85f : 1);
    }

    float Intelligence() const {
        float worth = 0;
        for (int i = 0; i < PlayerCount; i++) {
            // Only news about third players counts. Each of the four kinds adds 0.02 where the
            // giver's entry is lower than the receiver's, so one third player can bring at most
            // 0.08.
            if (i == giver || i == receiver) continue;
            const auto& age = GetCurrentWorld()->players[i].SpyUpdateOnMeOrder;
            for (int kind = 0; kind < 4; kind++)
                if (age[giver][kind] < age[receiver][kind]) worth -= 0.02f;
        }
        return worth;
    }

    float HardwareItem() const {
        // The value packs a type index and a count. Four units that cost 100 each come to -2, or
        // -1.7 from a giver who is no ally.
        const UnitType* type = FindUnitTypeById(TypeIdFromGlobalIndex(UnpackTypeIndex(value)));
        if (!type) return 0;
        // Its missiles stay in the giver's stock.
        float worth = -GetCostWithoutMissiles(*type, giver) * static_cast<float>(UnpackCount(value)) * 0.005f;
        return otherSideGives && !IsAlliedWith(receiver, giver) ? worth * 0.85f : worth;
    }

    float War() const {
        const int enemy = value;
        if (enemy < 0 || enemy >= PlayerCount) return 0;
        if (otherSideGives && IsAlliedWith(receiver, enemy)) return 0;  // nobody gains by a war on its own partner
        const AIStrategy& own = StrategyOf(giver);
        // The cost climbs steeply with the enemy's strength: 2 against a powerless one, about 12
        // against an equal, 129 against an overwhelming one. The giver's allies count in this
        // balance.
        float cost = std::exp2(7 * (1 - BalanceWith(enemy))) + 1;
        if (IsAlliedWith(giver, enemy)) cost *= 2;
        if (GetAttackers(giver).Has(enemy)) cost -= 1;
        if (PlayerTable[giver].PreferredEnemyBitscale.Has(enemy)) cost -= 0.1f;
        if (!PlayerTable[enemy].AI) cost += 2;
        if (own.ForceGlobalAttackBitscale.Has(enemy)) cost -= 10;
        // The deductions for enmity can exceed the cost, but going to war is at best free and
        // never a gain.
        cost = std::max(cost, 0.0f);
        return IsAlliedWith(receiver, giver) ? -cost / 2 : -cost;
    }

    float Contributions() const {
        // A negative value would give no number in the power of 1.5 below, so it counts as 0.
        auto share = static_cast<float>(std::max(value, 0));
        float own = ProductionOf(giver), both = own + ProductionOf(receiver);
        // What the other side pays is scaled by its part of both productions: 10 from a giver with
        // 30 against 10 counts as -7.5. The player's own payments grow faster than the share: 3
        // costs 1, 12 costs 8.
        return otherSideGives && both > 0 ? -share * own / both : -std::pow(share / 3, 1.5f);
    }

    float WithdrawForces() const {
        if (HasForeignUnitsInTerritory(receiver, giver, false)) {
            if (!assessment.engaged) return 0.5f - assessment.GetForceRatio();
            float confidence = assessment.GetAdvantage();
            // With a key region at stake, withdrawal is all but refused when the player is ahead,
            // and otherwise costs more the better its chances are: -1.6 at 0.4.
            if (!otherSideGives && assessment.keyRegion >= 0) return confidence > 0.5f ? -100 : -4 * confidence;
            if (!IsAlliedWith(giver, receiver)) return 0.5f - confidence;
        }
        // Next to nothing, but not 0, so the sign still shows whom it favours. Engaged allies
        // without a key region to hold end here too.
        return Shared(0.00001f);
    }
};

}  // namespace

float GetTechnologyValue(const Technology& technology, int player) {
    // The same scale holds for all technologies, so their order by worth is the order of their
    // remaining cost.
    constexpr float ValueOfPoint = 0.1f;  // which is a hundred in the data's files
    return GetTotalResearchCost(technology, player) * ValueOfPoint;
}

float ValueOfferItem(WarAssessment& assessment, int type, int value, int giver, int receiver, bool otherSideGives) {
    if (!CurrentMap) return 0;
    const Valuation item{assessment, value, giver, receiver, otherSideGives};
    // A player bent on a global attack does not talk about peace, whatever the war looks like.
    const bool talks = !assessment.globalAttack;
    switch (type) {
        case OfferCeaseFire:
            return talks ? item.CeaseFire() : item.Shared(-10000);
        case OfferPeaceTreaty:
            return talks ? item.PeaceTreaty() : item.Shared(-10000);
        case OfferPartnership:
            return item.Partnership();
        case OfferAlliance:
            // Breaks even at a balance of 0.4, so equals already lose a little, -0.6.
            return (0.4f - item.Balance()) * 6;
        case OfferCooperationAgreement:
            return item.Agreement();
        case OfferTerritory:
            return item.Territory();
        case OfferTechnology:
            return item.TechnologyItem();
        case OfferIntelligence:
            return item.Intelligence();
        case OfferHardware:
            return item.HardwareItem();
        case OfferWar:
            return item.War();
        case OfferContributions:
            return item.Contributions();
        case OfferWithdrawForces:
            return item.WithdrawForces();
        default:
            return 0;
    }
}

float ValueAgreement(int kind, int giver, int receiver, bool otherSideGives) {
    auto shared = [&](float worth) { return otherSideGives ? -worth : worth; };
    // Direct callers get this small gain; for an agreement offered as an item, permanent allies
    // have been dealt with before.
    if (IsPermanentAllyOf(giver, receiver)) return shared(0.1f);
    switch (kind) {
        case PolicyConstruction:
            // Differences of output need no turning of the sign, because giver and receiver change
            // places when the other side gives: 8 - 5 becomes 5 - 8.
            return ProductionOf(receiver) - ProductionOf(giver);
        case PolicyEspionage:
            return 0.2f * (EspionageOf(receiver) - EspionageOf(giver));
        case PolicyScience:
            return 1.2f * (ScienceOf(receiver) - ScienceOf(giver));
        case PolicyRadarData:
            return shared(0.1f);
        case PolicyNuclearAssets: {
            const StrategyTraits traits = GetStrategyTraits(giver);
            // The block outranks the wish if a strategy has both traits.
            float worth = traits.BlockShareNuclear ? -5 : traits.WantShareNuclear ? 1 : 0.1f;
            if (IsInAttackersBitscale(giver, receiver)) worth -= 0.2f;
            if (IsPreferredEnemy(giver, receiver)) worth -= 0.05f;
            return shared(worth);
        }
        case PolicyMutualDefence: {
            // Who is weaker gains.
            auto need = [&](int which) {
                // With strengths of 1 and 3 the need is 0.25. If both are 0 there is no share to
                // work out, and the need is 0. Strategic need weighs four times as much as
                // conventional need.
                float own = GetCachedStrength(giver, receiver, which),
                      others = GetCachedStrength(receiver, giver, which);
                return own + others > 0 ? 0.5f - own / (own + others) : 0;
            };
            return need(0) * 0.5f + need(1) * 2;
        }
        case PolicyInstantResearchSharing:
            // If no alliance shares in this way, the policy is valued as a refusal instead of by
            // science.
            return AnyAllianceSharesResearchInstantly() ? 3 * (ScienceOf(receiver) - ScienceOf(giver)) : shared(-100);
        default:
            return 0;
    }
}
