/*
 * Decides which units of a computer player attack which targets, in two steps. Preselection
 * gathers known foreign units and cities as seeds, has the plans score the seeds they may take,
 * then raises the scores of dangerous targets and lowers those of targets already under attack.
 * SelectTargets works through the resulting candidates, best score first, and files each chosen
 * one in its plan's PrimaryCandidates or SecondaryCandidates. It relies on the first step for the
 * scores, flags and timesTargeted, and for having emptied those two lists.
 */
#include <cmath>
#include <optional>
#include <unordered_map>
#include <unordered_set>

#include "ai/plans/targets.h"
#include "ai/plans/tools.h"
#include "ai/strategy/steps.h"
#include "ai/strategy/strategy_record.h"
#include "ai/strategy/tools.h"
#include "ai/threads.h"
#include "nav/path_search.h"
#include "rules/missiles/values.h"
#include "rules/units/ground.h"
#include "rules/units/hosting.h"
#include "rules/units/reach.h"
#include "rules/units/states.h"
#include "state/map/map_struct.h"
#include "state/relations.h"
#include "state/units/unit_class.h"
#include "state/world_state.h"
#include "units/combat/weapon_choice.h"
#include "units/movement/reach.h"
#include "units/sieges/siege.h"
#include "units/unit_queries.h"

namespace {

// Beside the kinds of attack, a candidate's flags tell the class of a guest that carries the weapon.
enum CarrierFlag : uint8_t { CarriedByAircraft = 0x04, CarriedOnLand = 0x08, CarriedAtSea = 0x10 };

// Only looked up, never walked.
using CountsByUnit = std::unordered_map<const Unit*, int>;
using UnitSet = std::unordered_set<const Unit*>;

bool IsKnown(const Unit& unit, int player) { return unit.Visibility[player].ghost; }
// The rule comes from the candidate's own plan, so one target can have a different Fade, CutOff
// and Max in two plans.
const AITargetRule& RuleOf(const TargetCandidate& candidate) {
    return candidate.plan->Composition->Target(*candidate.target->Type);
}

// An enemy whose place is certain, or anybody who has come in.
bool IsInEngagementZone(const Unit& target, int player) {
    // An enemy at war qualifies wherever it stands if it is visible or can't move. A mobile enemy
    // out of sight, or anybody with whom there is no war, must pass the territory test below.
    if (IsAtWarWith(player, target.Owner) && (target.Visibility[player].vis || !IsMobile(*target.Type))) return true;
    return IsInTerritoryAccessibleTo(target, player);
}

bool DefendsAgainst(const AIPlan& plan, const Unit& target) {
    // A plan of another type can defend too, if its composition's rule for this target type says
    // Defence. Either way the target must be in the engagement zone.
    bool defends =
        plan.plan_type == DefencePlan || plan.Composition->Target(*target.Type).strategy == AttackStrategy::Defence;
    return defends && IsInEngagementZone(target, plan.Player);
}

// In peace only those attack whose shots begin no war.
bool AttacksInPeace(const AIPlan& plan, const Unit& target) {
    return MayAttack(plan, target, nullptr) &&
           (plan.Composition->Target(*target.Type).strategy == AttackStrategy::Immediate ||
            DefendsAgainst(plan, target));
}

// ---- Pre-selection ----

struct TargetSeed {
    // The origin sets how strict MayTake is. Explicit skips the check of the rule's strategy,
    // OfInterest must pass AttacksInPeace, and Enemy fails only for a Defence rule with the target
    // outside the zone.
    enum Origin { Enemy, OfInterest, Explicit };
    Unit* target;
    Origin origin;
};

// Holds the working state of one run. The player sets are taken once, in the constructor, so all
// steps judge by the same relations even though the thread yields in between. Run moves the
// candidates out, so each run needs a new object.
class Preselection {
  public:
    explicit Preselection(AIStrategy& strategy)
        : m_strategy(strategy),
          m_job(strategy.job),
          m_player(strategy.player),
          m_enemies(GetLiveEnemyMask(m_player)),
          m_attackable(m_job.attackers | m_enemies),
          m_ceaseFire(GetCeaseFirePlayers(m_player)),
          m_friends(GetPermanentSideMask(m_player)) {}

    std::vector<TargetCandidate> Run();

  private:
    void Seed(Unit& unit, TargetSeed::Origin origin) {
        // The first origin wins: a unit already seeded as Explicit stays so when SeedUnits meets
        // it again as a plain enemy. Run therefore seeds the explicit kinds first.
        if (m_seeded.insert(&unit).second) m_seeds.push_back({&unit, origin});
    }
    void SeedNamedTargets();
    void SeedThreats();
    void SeedAttackers();
    bool IsOfInterest(const Unit& unit) const;
    void SeedUnits();
    void SeedCities();

    bool MayTake(const AIPlan& plan, const TargetSeed& seed) const;
    std::optional<TargetCandidate> Score(AIPlan& plan, const TargetSeed& seed) const;
    void ScoreTargets();
    void FavourThreats();
    void DiscountTargetsOfPlans();
    void DiscountTargetsOfMissiles();

    AIStrategy& m_strategy;
    const AIStrategyJob& m_job;
    const int m_player;
    // Members are initialised in the order of their declaration, and m_attackable is built from
    // m_job and m_enemies, so it must stay behind both.
    const PlayerSet m_enemies, m_attackable, m_ceaseFire, m_friends;
    std::vector<TargetSeed> m_seeds;
    UnitSet m_seeded;
    // Kills credited to the unit behind a blocked zone; SeedThreats fills it and FavourThreats
    // reads it.
    CountsByUnit m_threats;
    std::vector<TargetCandidate> m_candidates;
};

void Preselection::SeedNamedTargets() {
    // The exchange leaves the job's list empty, so a named target counts for one preselection
    // only, even if it is passed over here.
    for (Unit* unit : std::exchange(m_strategy.job.priorityTargets, {}))
        if (IsKnown(*unit, m_player) && !m_ceaseFire.Has(unit->Owner)) Seed(*unit, TargetSeed::Explicit);
}

void Preselection::SeedThreats() {
    constexpr int GreatestThreat = 99;
    for (const BlockedZoneList* zones : {&m_strategy.airDefenceZones, &m_strategy.missileDefenceZones})
        for (const BlockedZone& zone : *zones) {
            if (!zone.confirmed || !zone.unit || !IsOperational(*zone.unit) || !IsKnown(*zone.unit, m_player)) continue;
            // A unit may stand behind several zones, in both lists, and their kills add up: 3 unit
            // kills in one and 2 missile kills in another make 5, up to the limit of 99. The sum
            // is kept even if the owner is no enemy and the unit isn't seeded here.
            int& threat = m_threats[zone.unit];
            threat = std::min(GreatestThreat, threat + zone.unitKills + zone.missileKills);
            if (threat > 0 && (m_enemies - m_friends).Has(zone.unit->Owner)) Seed(*zone.unit, TargetSeed::Explicit);
        }
}

void Preselection::SeedAttackers() {
    for (const Unit* own : ListUnitsOf(m_player))
        for (const UnitRefNode& attacker : own->LastAttacked) {
            if (!attacker.unit) continue;
            // The seed is what GetTopCarrier returns, not the attacker itself, so the checks of
            // owner, state and visibility are made on that carrier.
            Unit& carrier = const_cast<Unit&>(GetTopCarrier(*attacker.unit));
            if ((m_attackable - m_friends - m_ceaseFire).Has(carrier.Owner) && IsOperational(carrier) &&
                IsKnown(carrier, m_player))
                Seed(carrier, TargetSeed::Explicit);
        }
}

bool Preselection::IsOfInterest(const Unit& unit) const {
    // One willing plan is enough for a seed. MayTake asks the same question again for each plan,
    // so the unwilling ones still leave the target alone.
    return std::ranges::any_of(m_strategy.Plans, [&](const auto& plan) { return AttacksInPeace(*plan, unit); });
}

void Preselection::SeedUnits() {
    const PlayerSet spared = m_ceaseFire | GetSideMask(m_player);
    // Collected first, so the walk over the world's unit list is finished before the second loop
    // begins to yield.
    std::vector<Unit*> foreign;
    for (const UnitNode& node : GetCurrentWorld()->units) {
        Unit& unit = *node.unit;
        if (unit.Owner == m_player) HasUsableWeapon(unit, true);
        if (IsPlayer(unit.Owner) && !spared.Has(unit.Owner) && IsKnown(unit, m_player) && !unit.Type->Slave)
            foreign.push_back(&unit);
    }
    for (Unit* unit : foreign) {
        if (m_attackable.Has(unit->Owner))
            Seed(*unit, TargetSeed::Enemy);
        else if (IsOfInterest(*unit))
            Seed(*unit, TargetSeed::OfInterest);
        YieldAIThread();
    }
}

// Not those that the own side is about to take.
void Preselection::SeedCities() {
    for (const auto& city : CurrentMap->Cities) {
        // The owner must be open to city attacks and to attacks at all, and have no cease-fire.
        if (!((m_job.cityAttackMask & m_attackable) - m_ceaseFire).Has(city->Owner)) continue;
        Unit* unit = city->CityUnit[CurrentWorldHalf()];
        const Region* region = GetRegionByIndex(city->RegionIndex);
        if (!unit || !region || !region->IsOwned() || city->Population[CurrentWorldHalf()] <= 0) continue;
        // The region's owner can differ from the city's, so the city is also left out when a
        // friend owns the region or has a part in its occupation.
        if (!IsTakenBySideOf(*unit, m_player) && !((PlayerSet(region->Owner) | region->OccupationBitscale) & m_friends))
            Seed(*unit, TargetSeed::Enemy);
    }
}

bool Preselection::MayTake(const AIPlan& plan, const TargetSeed& seed) const {
    const Unit& target = *seed.target;
    const int region = plan.MissionDestination.Region;
    if (plan.Members.empty() || plan.RetreatingToRegion >= 0 || region < 0) return false;
    // Below NotAssigned the value is a real region, and the plan takes only targets inside it.
    // From NotAssigned upwards the plan isn't tied to a region. This holds for explicit targets
    // too.
    if (region < PlanDestination::NotAssigned && region != GetRegionIndex(target)) return false;
    if (seed.origin == TargetSeed::Explicit) return true;
    if (seed.origin == TargetSeed::OfInterest) return AttacksInPeace(plan, target);
    return plan.Composition->Target(*target.Type).strategy != AttackStrategy::Defence || DefendsAgainst(plan, target);
}

std::vector<WeaponChoice> ListGuestWeapons(const Unit& host, const Unit& target) {
    // Asks a second time, with the last argument false, only if the first list is empty. Options
    // without a config are dropped, so the result can be empty even when options were found.
    std::vector<HostedStrikeOption> options = ListHostedStrikeOptions(host, &target, 0, true, true);
    if (options.empty()) options = ListHostedStrikeOptions(host, &target, 0, true, false);
    std::vector<WeaponChoice> weapons;
    for (const HostedStrikeOption& option : options)
        if (option.config) weapons.push_back({option.config, option.type});
    return weapons;
}

// Other classes give 0, and DomainOf then goes by the class of the attacker itself.
uint8_t CarrierFlagOf(const UnitType& guest) {
    return IsShipClass(guest.UnitClass)       ? CarriedAtSea
           : guest.UnitClass == GroundClass   ? CarriedOnLand
           : guest.UnitClass == AirborneClass ? CarriedByAircraft
                                              : 0;
}

std::optional<TargetCandidate> Preselection::Score(AIPlan& plan, const TargetSeed& seed) const {
    constexpr float LeastScore = 0.01f;
    const Unit& target = *seed.target;
    const AttackChoice estimate = ScoreTarget(plan, target);
    // An attacker that already has an attack order against this target is no candidate for it
    // again.
    if (estimate.score <= LeastScore || !estimate.attacker || HasOrderOfKind(*estimate.attacker, otAttack, &target))
        return {};
    const Unit& attacker = *estimate.attacker;

    // If the armed type isn't the attacker's own, the weapon belongs to a guest aboard, and a
    // concrete one must be chosen from the guests' weapons.
    const bool byGuest = estimate.armedType && estimate.armedType != attacker.Type;
    std::vector<WeaponChoice> weapons;
    WeaponChoice weapon;
    if (byGuest) {
        weapons = ListGuestWeapons(attacker, target);
        weapon = ChooseWeapon(weapons, m_player, estimate.attackKinds, target);
        // An aircraft using its own weapon must have the target within its effective attack
        // radius. With a guest's weapon this test doesn't apply.
        if (!weapon.config) return {};
    } else if (attacker.Type->UnitClass == AirborneClass &&
               DistanceKmToUnit(attacker, &target) > GetEffectiveAttackRadius(*attacker.Type, m_player)) {
        return {};
    }

    int defences = 0;
    if (estimate.armedType)
        defences = CountDefencesOnPath(m_strategy, attacker, byGuest ? *weapon.type : *estimate.armedType, target,
                                       estimate.attackKinds, m_enemies, &weapons, &weapon);
    if (defences > MostDefencesOnPath) return {};

    TargetCandidate candidate{
        {.target = seed.target, .attacker = estimate.attacker, .config = weapon.config, .plan = &plan}};
    // The divisor grows steeply with the defences on the path: none or a divisor of 0 counts as 1,
    // one defence gives 2, two give 12, three give 36.
    candidate.score = estimate.score / static_cast<float>(std::max(1, defences * defences * (defences + 1)));
    candidate.isExplicit = seed.origin == TargetSeed::Explicit;
    // Explicit targets permit nuclear attack even if the estimate didn't include it.
    candidate.flags = estimate.attackKinds | (candidate.isExplicit ? NuclearAttackKind : 0);
    if (byGuest) {
        candidate.flags |= CarrierFlagOf(*weapon.type);
        candidate.hostedType = GetHostedTypeOrdinal(*attacker.Type, weapon.type);
    }
    return candidate;
}

// Whoever touches the enemy's means of retaliation starts the last war.
void Preselection::ScoreTargets() {
    for (const TargetSeed& seed : m_seeds) {
        const Unit& target = *seed.target;
        // Such targets need their owner in one of the two masks, however they were seeded; being
        // named or having attacked isn't enough.
        if (target.Type->AttackIfDestroyed && !(m_job.globalAttackMask | m_job.cityAttackMask).Has(target.Owner))
            continue;
        if (!target.City && !IsOperational(target)) continue;
        // Each plan may add its own candidate for the same target. They compete later in
        // SelectTargets.
        for (const auto& plan : m_strategy.Plans)
            if (MayTake(*plan, seed))
                if (std::optional<TargetCandidate> candidate = Score(*plan, seed)) m_candidates.push_back(*candidate);
        YieldAIThread();
    }
}

void Preselection::FavourThreats() {
    for (TargetCandidate& candidate : m_candidates) {
        auto threat = m_threats.find(candidate.target);
        if (threat == m_threats.end() || threat->second == 0) continue;
        // With 5 kills the score is multiplied by 5 * 6 = 30. Dividing by a Fade of 0.5 makes that
        // 60, which makes up for one of the discounts that DiscountTargetsOfPlans applies next.
        candidate.score *= static_cast<float>(threat->second * (threat->second + 1));
        if (RuleOf(candidate).Fade > 0) candidate.score /= RuleOf(candidate).Fade;
    }
}

void Discount(TargetCandidate& candidate, float factor, int times) {
    // With a factor of 0.5 and 3 attacks under way the score falls to an eighth. A target with
    // none keeps its score even if the factor is 0, since the power is then 1. The count adds up
    // over both discounts and stops at 255 rather than wrapping.
    candidate.score *= std::pow(factor, static_cast<float>(times));
    candidate.timesTargeted = static_cast<uint8_t>(std::min<int>(UINT8_MAX, candidate.timesTargeted + times));
}

void Preselection::DiscountTargetsOfPlans() {
    CountsByUnit plans;
    for (const auto& plan : m_strategy.Plans)
        for (const AITargetEntry& entry : plan->AttackTargets) plans[entry.target]++;
    // The count covers the entries of all plans, while the factor is the Fade of the candidate's
    // own plan.
    for (TargetCandidate& candidate : m_candidates)
        Discount(candidate, RuleOf(candidate).Fade, plans[candidate.target]);
}

// Only costly ones count, and the warheads of one carrier count once.
void Preselection::DiscountTargetsOfMissiles() {
    constexpr float OnCity = 0.4f, OnUnit = 0.02f;
    auto isCostly = [](const Unit* missile) {
        return missile && missile->MissileType &&
               GetProjectedValue(*missile->MissileType, ProductionCostProperty, missile->Owner) > 0;
    };
    CountsByUnit missiles;
    UnitSet carriers;
    for (const UnitNode& node : GetCurrentWorld()->missiles) {
        // A costly missile counts by itself. A cheap one counts only if its host is costly and no
        // earlier cheap missile of that host was counted, so the first one met speaks for the
        // rest.
        if (!isCostly(node.unit) && !(isCostly(node.unit->Host) && carriers.insert(node.unit->Host).second)) continue;
        for (const UnitOrder& order : node.unit->CurrentOrder) missiles[order.target]++;
    }
    // One missile under way leaves a city 0.4 of its score and a unit 0.02; two leave a city 0.16.
    for (TargetCandidate& candidate : m_candidates)
        Discount(candidate, candidate.target->City ? OnCity : OnUnit, missiles[candidate.target]);
}

std::vector<TargetCandidate> Preselection::Run() {
    SeedNamedTargets();
    SeedThreats();
    SeedAttackers();
    SeedUnits();
    SeedCities();
    for (const auto& plan : m_strategy.Plans) {
        CollectAttackTargets(*plan);
        // SelectTargets only adds to the candidate lists, so they have to be emptied here.
        plan->PrimaryCandidates.clear();
        plan->SecondaryCandidates.clear();
        plan->ChosenTargets.clear();
    }
    ScoreTargets();
    FavourThreats();
    DiscountTargetsOfPlans();
    DiscountTargetsOfMissiles();
    // A member isn't moved by a plain return, so without the move the whole list would be copied.
    return std::move(m_candidates);
}

// ---- Final selection ----

bool IsImmediate(const TargetCandidate& candidate) {
    // Immediate candidates must pass CanReach and go to the secondary list, the others to the
    // primary one.
    return candidate.isExplicit || RuleOf(candidate).strategy == AttackStrategy::Immediate ||
           DefendsAgainst(*candidate.plan, *candidate.target);
}

int DomainOf(const TargetCandidate& candidate) {
    const int own = candidate.attacker->Type->UnitClass;
    // The guest's class comes before the attacker's: an aircraft launched from a ship is judged as
    // airborne, not as naval.
    if (candidate.flags & CarriedAtSea) return NavalClass;
    if (candidate.flags & CarriedOnLand) return GroundClass;
    if (candidate.flags & CarriedByAircraft) return AirborneClass;
    return IsShipClass(own) ? NavalClass : own == GroundClass ? GroundClass : AirborneClass;
}

bool CanReach(const TargetCandidate& candidate) {
    const Unit &attacker = *candidate.attacker, &target = *candidate.target;
    const GlobePoint& place = GetSeenPosition(target, candidate.plan->Player);
    const int domain = DomainOf(candidate), targetClass = target.Type->UnitClass;
    if (IsMobile(*attacker.Type)) {
        if (domain == AirborneClass) return true;
        if (domain == GroundClass && targetClass == GroundClass)
            return GetConnectionAreaId(attacker) == GetConnectionAreaId(target);
        if (domain == NavalClass && IsShipClass(targetClass))
            return candidate.isExplicit ||
                   !FindBlockingSegmentBetweenForUnit(*CurrentMap, attacker.Position, place, &attacker);
    }
    // Reached by immobile attackers and by pairs without a common way, such as a ship against a
    // ground unit. Then some type must be able to strike at the place where the player sees the
    // target.
    return FindStrikeCapableType(attacker, &target, place, {});
}

}  // namespace

std::vector<TargetCandidate> PreselectTargets(AIStrategy& strategy) { return Preselection(strategy).Run(); }

// Each turn takes the best candidate left and removes at least that one, so the loop ends with the
// list empty.
void SelectTargets(AIStrategy& strategy, std::vector<TargetCandidate>& candidates) {
    CountsByUnit taken;
    // Candidates for the same target carry the same count, so it doesn't matter which of them
    // writes last.
    for (const TargetCandidate& candidate : candidates) taken[candidate.target] = candidate.timesTargeted;
    for (const auto& plan : strategy.Plans) plan->AttackingCity = false;
    auto isOut = [&](const TargetCandidate& candidate) {
        const AITargetRule& rule = RuleOf(candidate);
        // With a Max of 2 and one attack under way, one more attacker can be chosen; then the
        // count is 2 and the rest are out. A score of 0 is out even if CutOff is negative.
        return candidate.score <= std::max(0.0f, rule.CutOff) || taken[candidate.target] >= rule.Max;
    };
    for (std::erase_if(candidates, isOut); !candidates.empty();) {
        auto best = std::ranges::max_element(candidates, {}, &TargetCandidate::score);
        // A copy, because the erasing below shifts the elements while the chosen one is still
        // being compared.
        const TargetCandidate chosen = *best;
        AIPlan& plan = *chosen.plan;
        if (chosen.target->City) plan.AttackingCity = true;
        const bool immediate = IsImmediate(chosen);
        if (immediate && !CanReach(chosen)) {
            // Only this pairing is dropped. The attacker may still get another target, and the
            // target another attacker.
            candidates.erase(best);
            continue;
        }
        std::vector<AITargetEntry>& list = immediate ? plan.SecondaryCandidates : plan.PrimaryCandidates;
        // Only the AITargetEntry part is stored. Inserting at the front puts the latest choice
        // first.
        list.insert(list.begin(), chosen);
        taken[chosen.target]++;
        // The Fade of the chosen plan applies to rivals from all plans: at 0.5 a rival's score of
        // 8 becomes 4, and another target may now come before it.
        for (TargetCandidate& other : candidates)
            if (other.target == chosen.target) other.score *= RuleOf(chosen).Fade;
        // An attacker gets one target per selection. The limits are checked again just for the
        // chosen target, as no other score or count has changed.
        std::erase_if(candidates, [&](const TargetCandidate& other) {
            return other.attacker == chosen.attacker || (other.target == chosen.target && isOut(other));
        });
    }
}
