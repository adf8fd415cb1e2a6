/*
 * Brings a computer player's plans into line with the groups that its strategy calls for.
 * CollectDemand first lists the wanted compositions, some tied to a region and others to a kind of
 * plan. ReconcilePlans lets each dynamic plan strike off a request that it answers and retires the
 * plans that nothing keeps. PlanMaker then turns the requests that are left into new plans. The
 * Demand object is thus used up on the way, and the steps have to run in this order.
 */
#include <cmath>

#include "ai/diplomacy/offer_values.h"
#include "ai/diplomacy/strength.h"
#include "ai/missions/demand.h"
#include "ai/plans/members.h"
#include "ai/plans/tools.h"
#include "ai/strategy/definition.h"
#include "ai/strategy/plans_and_invasions.h"
#include "ai/strategy/steps.h"
#include "ai/strategy/strategy_record.h"
#include "ai/strategy/tools.h"
#include "rules/units/reach.h"
#include "state/map/map_struct.h"
#include "units/unit_place.h"

namespace {

using Regions = std::vector<Region*>;

// The groups that a player should have plans for.
struct Demand {
    Regions regions;                   // its own
    std::vector<DemandList> byRegion;  // for each of them
    DemandList defence, invasion, nuclear;

    // Takes the map's index, not the position in regions. Null for a region that the player
    // doesn't own, which MatchRequest relies on to spot plans without a region of their own.
    DemandList* OfRegion(int index) {
        auto found = std::ranges::find(regions, index, &Region::Index);
        return found == regions.end() ? nullptr : &byRegion[found - regions.begin()];
    }
    DemandList* OfType(int planType) {
        return planType == InvasionPlan  ? &invasion
               : planType == DefencePlan ? &defence
               : planType == NuclearPlan ? &nuclear
                                         : nullptr;
    }
};

void AddSets(DemandList& list, const AIGroupList& groups, int sets, DemandEntry entry) {
    for (int i = 0; i < sets; i++)
        for (const AIGroupEntry& group : groups) {
            entry.Composition = group.composition;
            list.push_back(entry);
        }
}

// ---- So many groups for the whole land, spread over it ----

std::vector<double> WeighByWealth(const Regions& regions) {
    // The list must not be empty, as max has no result for that; the caller returns before.
    // Weights run from 0 to 10: with a richest share of 0.5, a share of 0.1 gives 2, and one of
    // 0.02 is rounded to 0.
    const float richest = std::ranges::max(regions, {}, &Region::GdpShare)->GdpShare;
    std::vector<double> weights(regions.size());
    if (richest <= 0) weights[0] = 1;
    for (size_t i = 0; i < regions.size() && richest > 0; i++)
        weights[i] = std::round(regions[i]->GdpShare * 10 / richest);
    return weights;
}

size_t PickRegionAwayFromPoints(const Regions& regions, const std::vector<GlobePoint>& points) {
    constexpr float TooNearKm = 100;
    std::vector<double> weights;
    for (const Region* region : regions) {
        float sum = 0, nearest = Unlimited;
        for (const GlobePoint& point : points) {
            float km = GetGlobeDistanceInRangeUnits(region->Centre, point);
            sum += km;
            nearest = std::min(nearest, km);
        }
        // A region within 100 km of a point gets no weight, the others the sum of their distances:
        // 80 and 900 give 0, 300 and 900 give 1200.
        weights.push_back(nearest < TooNearKm ? 0 : std::round(sum));
    }
    return DrawByWeight(weights);
}

// The next group rather goes far from the last, or to another island.
void ShiftWeightsAway(const Regions& regions, size_t chosen, std::vector<double>& weights) {
    const Region& last = *regions[chosen];
    float farthest = 0;
    for (const Region* region : regions) farthest = std::max(farthest, last.Centre.DistanceTo(region->Centre));
    // Reached with a single region or when all centres coincide. Nothing can be spread then, and
    // the division below would be by zero.
    if (farthest <= 0) return;
    weights[chosen] = 0;
    for (size_t i = 0; i < regions.size(); i++) {
        const Region& region = *regions[i];
        bool overseas =
            !last.LandAreas.empty() && !region.LandAreas.empty() && last.LandAreas[0] != region.LandAreas[0];
        // The chosen region adds 0 to its 0, but it can gain weight again after a later choice
        // elsewhere. With the farthest region at 0.5, one at 0.2 gains 2, and 4 if it is overseas.
        // The gains build up from pick to pick on top of the wealth.
        weights[i] += std::round(last.Centre.DistanceTo(region.Centre) * 5 / farthest) + (overseas ? 2 : 0);
    }
}

void SpreadGroupRequests(const AIStrategy& strategy, Demand& demand, const Regions& regions,
                         const AIComplementRule& rule) {
    int sets = rule.CountSets(static_cast<float>(regions.size()) / 100);
    if (regions.empty() || sets < 1) return;
    auto addSet = [&](const Region* region) {
        AddSets(*demand.OfRegion(region->Index), rule.groups, 1, {.Required = !rule.optional, .Spread = true});
    };
    // With 12 sets for 5 regions, each region gets one and the other 7 are drawn below.
    if (sets >= std::ssize(regions)) {
        std::ranges::for_each(regions, addSet);
        sets -= static_cast<int>(regions.size());
    }
    auto covering =
        std::ranges::find_if(rule.groups, [](const auto& entry) { return entry.placement.Has(PlaceFullCover); });
    const bool covers = covering != rule.groups.end();
    std::vector<GlobePoint> points;
    if (covers) points = CollectCompositionPoints(strategy, *covering->composition);
    for (std::vector<double> weights = WeighByWealth(regions); sets > 0; sets--) {
        // A covering group needs points to keep away from. When none stand yet, the first region
        // is drawn by wealth, and its centre then is the first point.
        size_t chosen = points.empty() ? DrawByWeight(weights) : PickRegionAwayFromPoints(regions, points);
        addSet(regions[chosen]);
        if (covers)
            points.push_back(regions[chosen]->Centre);
        else
            ShiftWeightsAway(regions, chosen, weights);
    }
}

Regions SelectRegions(const Demand& demand, const AIMissionSet& set, ComplementType type) {
    auto isEndangered = [&](const Region* region) {
        auto concerns = [&](const auto& mission) { return mission->Region == region; };
        return std::ranges::any_of(set.DefendMissions, concerns) || std::ranges::any_of(set.GuardMissions, concerns);
    };
    Regions regions = demand.regions;
    std::erase_if(regions, [&](const Region* region) {
        return type == PerWaterBorderRegion  ? region->CoastalWaterAreas.empty()
               : type == PerEndangeredRegion ? !isEndangered(region)
                                             : type != PerRegion;
    });
    return regions;
}

void AddRegionComplements(const AIStrategy& strategy, const AIMissionSet& set, Demand& demand) {
    const std::vector<AIComplementRule>& rules = strategy.definition->DefenseComplements;
    // Each rule is applied twice: once spread over the land, once to each region by its own
    // measure. Of the two, only the spread requests can be answered by a plan of another region.
    for (const AIComplementRule& rule : rules)
        SpreadGroupRequests(strategy, demand, SelectRegions(demand, set, rule.type), rule);
    for (const AIComplementRule& rule : rules)
        for (size_t i = 0; i < demand.regions.size(); i++)
            AddSets(demand.byRegion[i], rule.groups, rule.CountSets(MeasureRegion(*demand.regions[i], rule.type)),
                    {.Required = !rule.optional});
}

void AddGeneralComplements(const AIStrategy& strategy, Demand& demand) {
    float wealth = 0;
    for (const Region* region : demand.regions) wealth += region->GdpShare;
    for (const AIComplementRule& rule : strategy.definition->DefenseComplements)
        if (rule.type == PerGDP || rule.type == PerNuclearWarProbability)
            AddSets(demand.defence, rule.groups, rule.CountSets(rule.type == PerGDP ? wealth : GetGlobalTension()),
                    {.Required = !rule.optional});
}

// ---- Groups that must be within reach of every region ----

class Coverage {
  public:
    Coverage(const AICoverageRule& rule, int player, Demand& demand)
        : m_rule(rule), m_player(player), m_demand(demand), m_radius(rule.radius) {
        // The rule's radius is in radians, as are the distances between centres, so the type's
        // reach in km is converted. The smaller one counts.
        if (rule.by) m_radius = std::min(m_radius, GetEffectiveAttackRadius(*rule.by, player) * RadiansPerKm);
        for (Region* region : demand.regions) m_open.push_back({region});
    }

    void AddRequests() {
        CoverByUnits();
        CoverByRequests();
        // Taken once, before the loop, so each request of this rule has the same level. With 10
        // open regions in conquest scoring it is 1 + 3 = 4; in other scoring it is 1.
        const int level =
            1 + (CurrentMap->ScoringMode == ScoringConquest ? static_cast<int>(std::sqrt(m_open.size())) : 0);
        while (!m_open.empty()) {
            // While there is no new group, wealth draws the place; after that the open region
            // farthest from the new groups is next. The region chosen is closed by Cover whatever
            // the radius, so the loop comes to an end. The reference is to the region itself, not
            // to the entry of m_open that Cover erases.
            const Region& region = m_covering ? *std::ranges::max(m_open, {}, &Open::distance).region : DrawByWealth();
            AddSets(*m_demand.OfRegion(region.Index), m_rule.groups, 1, {.Level = level, .Region = region.Index});
            Cover(region.Centre, &region);
        }
    }

  private:
    struct Open {
        const Region* region;
        float distance = 2 * Pi;  // to the nearest new group
    };

    bool Serves(const UnitType* type) const { return type && FindCompositionLedBy(m_rule.groups, *type); }

    void Close(const GlobePoint& point, const Region* at) {
        std::erase_if(m_open, [&](const Open& open) {
            return open.region == at || open.region->Centre.DistanceTo(point) <= m_radius;
        });
    }
    void Cover(const GlobePoint& point, const Region* at) {
        m_covering = true;
        for (Open& open : m_open) open.distance = std::min(open.distance, open.region->Centre.DistanceTo(point));
        Close(point, at);
    }
    // New groups keep away from each other, not from those that stand.
    void CoverByUnits() {
        for (const Unit* unit : ListUnitsOf(m_player))
            if (!IsFlyingClass(unit->Type->UnitClass) && Serves(unit->Type)) Close(unit->Position, GetRegion(*unit));
    }
    // Requests that earlier coverage rules added count as well, so the order of the rules has an
    // effect.
    void CoverByRequests() {
        for (size_t i = 0; i < m_demand.regions.size(); i++)
            for (const DemandEntry& entry : m_demand.byRegion[i])
                if (Serves(entry.Composition->LeadingMember().FindAvailableType(m_player)))
                    Cover(m_demand.regions[i]->Centre, m_demand.regions[i]);
    }
    const Region& DrawByWealth() const {
        std::vector<double> weights;
        for (const Open& open : m_open) weights.push_back(open.region->GdpShare);
        return *m_open[DrawByWeight(weights)].region;
    }

    const AICoverageRule& m_rule;
    const int m_player;
    Demand& m_demand;
    float m_radius;
    std::vector<Open> m_open;
    bool m_covering = false;
};

// ---- Groups that others are supported by ----

struct SupportWish {
    bool manned = false;  // plans with units ask for it: only they count then
    bool nuclear = false, conventional = false;
};

void AddSupporters(const AIStrategy& strategy, Demand& demand) {
    constexpr int MannedLevel = 3, UnmannedLevel = 1;
    auto isAvailable = [&](const AIGroupComposition& group) {
        return group.LeadingMember().FindAvailableType(strategy.player);
    };
    std::vector<SupportWish> wishes(AICompositions().size());
    for (const auto& plan : strategy.Plans) {
        if (!isAvailable(*plan->Composition)) continue;
        const bool manned = !plan->Members.empty();
        for (const AIGroupComposition* supporter : plan->Composition->SupportedBy) {
            SupportWish& wish = wishes[supporter->index];
            // The first plan with units wipes the wishes of empty plans, and later empty plans
            // fail the test below.
            if (manned && !wish.manned) wish = {.manned = true};
            if (manned == wish.manned) (plan->plan_type == NuclearPlan ? wish.nuclear : wish.conventional) = true;
        }
    }
    // A composition that already has a fixed plan or one with units needs no request. Empty
    // dynamic plans don't count, since ReconcilePlans may still retire them.
    for (const auto& plan : strategy.Plans)
        if (!plan->Dynamic || !plan->Members.empty()) wishes[plan->Composition->index] = {};
    for (const AIGroupComposition* supporter : AICompositions()) {
        const SupportWish& wish = wishes[supporter->index];
        if (!(wish.nuclear || wish.conventional) || !isAvailable(*supporter)) continue;
        // Wishes from nuclear plans alone go to the nuclear list, those from other plans alone to
        // defence. Where both ask, tension decides: nuclear above 0.5, else invasion.
        DemandList& list = !wish.nuclear                                     ? demand.defence
                           : !wish.conventional || GetGlobalTension() > 0.5f ? demand.nuclear
                                                                             : demand.invasion;
        list.push_back({.Composition = supporter, .Spread = true, .Level = wish.manned ? MannedLevel : UnmannedLevel});
    }
}

Demand CollectDemand(const AIStrategy& strategy, AIMissionSet& set) {
    Demand demand;
    for (const auto& region : CurrentMap->Regions)
        if (region->Owner == strategy.player) demand.regions.push_back(region.get());
    demand.byRegion.resize(demand.regions.size());
    AddRegionComplements(strategy, set, demand);
    CollectCompositionDemand(set, demand.regions, demand.byRegion, demand.defence);
    AddTypeTableDemand(set, strategy.player, demand.nuclear);
    AddGeneralComplements(strategy, demand);
    // Comes after the other requests for regions, because CoverByRequests lets those close
    // regions.
    for (const AICoverageRule& rule : strategy.definition->Coverage)
        Coverage(rule, strategy.player, demand).AddRequests();
    AddSupporters(strategy, demand);
    return demand;
}

// ---- The plans that stand ----

// The plan gets the request's level.
bool TakeRequest(DemandList* list, AIPlan& plan, bool spread) {
    if (!list) return false;
    auto found = std::ranges::find_if(*list, [&](const DemandEntry& entry) {
        return entry.Composition == plan.Composition && entry.Spread == spread;
    });
    if (found == list->end()) return false;
    plan.BuildCount = std::max(0, found->Level);
    list->erase(found);
    return true;
}

bool MatchRequest(Demand& demand, AIPlan& plan) {
    plan.BuildCount = 0;
    DemandList* own = demand.OfRegion(plan.Region);
    // A plan whose region isn't among the player's own looks only in the list of its kind. Others
    // try their own region first, then a spread request of any region, and any_of stops at the
    // first one taken.
    if (!own) return TakeRequest(demand.OfType(plan.plan_type), plan, false);
    return TakeRequest(own, plan, false) ||
           std::ranges::any_of(demand.byRegion, [&](DemandList& list) { return TakeRequest(&list, plan, true); });
}

bool IsWantedAsCarrier(AIStrategy& strategy, const AIPlan& plan) {
    // A plan with orders is judged by them and leaves wantedCarriers alone. Without orders it
    // takes up one wish, and the wishes that remain are what AddCarriers makes new plans from.
    if (!plan.TransportOrders.empty())
        return plan.plan_type == TransportPlan && std::ranges::any_of(plan.TransportOrders, [](const auto* order) {
                   return order->Stage != WaitingForCarrier && order->Exec;
               });
    auto wanted = std::ranges::find(strategy.wantedCarriers, plan.Composition);
    if (wanted == strategy.wantedCarriers.end()) return false;
    strategy.wantedCarriers.erase(wanted);
    return true;
}

// The units lose their link to the plan, and orders that it carried go back to waiting for a
// carrier. The plan itself isn't destroyed here but moves to the mission set, which
// SignalReleasedPlans gets next.
void Retire(AIStrategy& strategy, std::unique_ptr<AIPlan> plan, AIMissionSet& set) {
    for (Unit* member : plan->Members) SetPlan(*member, nullptr);
    plan->Members.clear();
    plan->Leader = nullptr;
    for (TransportOrder& order : strategy.TransportQ) {
        if (order.TargetPlan == plan.get()) order.TargetPlan = nullptr;
        if (order.Exec != plan.get()) continue;
        order.Exec = nullptr;
        order.Stage = WaitingForCarrier;
    }
    plan->TransportOrders.clear();
    ReleaseNodeLists(*plan);
    set.Plans.push_back(std::move(plan));
}

// Gives the number of transport groups.
int ReconcilePlans(AIStrategy& strategy, Demand& demand, AIMissionSet& set) {
    // The lock covers the whole walk because IsWantedAsCarrier reads transport orders and Retire
    // changes them.
    std::lock_guard lock(strategy.transportLock);
    int carriers = 0;
    for (std::unique_ptr<AIPlan>& plan : strategy.Plans) {
        bool kept = !plan->Disband;
        if (kept && plan->Dynamic) {
            // Both calls run in any case, so a plan that answers a request can use up a carrier
            // wish too and count as a carrier. A plan to be disbanded doesn't get here, and its
            // request stays open for another plan.
            const bool matched = MatchRequest(demand, *plan), carries = IsWantedAsCarrier(strategy, *plan);
            carriers += carries;
            kept = matched || carries || !plan->Members.empty();
        }
        // Moving the plan out leaves a null pointer in the list. Those are removed after the loop,
        // since erasing now would upset the iteration.
        if (!kept) Retire(strategy, std::move(plan), set);
    }
    std::erase(strategy.Plans, nullptr);
    return carriers;
}

// ---- New plans ----

class PlanMaker {
  public:
    explicit PlanMaker(AIStrategy& strategy) : m_strategy(strategy), m_nextId(GetNextPlanId(strategy)) {}

    void AddCarriers(int existing) {
        // The limit includes the carriers that ReconcilePlans counted: with 8 of them and 4
        // wishes, 2 are added.
        constexpr int MostCarriers = 10;
        for (const AIGroupComposition* carrier : m_strategy.wantedCarriers)
            if (existing++ < MostCarriers) Insert(0, {.Composition = carrier, .Required = true}, TransportPlan);
    }
    // Before the plans that the strategy can do without.
    void AddRequested(const Demand& demand) {
        auto& plans = m_strategy.Plans;
        // Looked up after AddCarriers has run, whose inserts at the front shift all positions.
        // When there is no such plan, the new ones go to the end.
        size_t place = std::ranges::find_if(plans, [](auto& plan) { return !plan->MinRequired && !plan->Dynamic; }) -
                       plans.begin();
        for (size_t i = 0; i < demand.regions.size(); i++)
            for (DemandEntry entry : demand.byRegion[i]) {
                entry.Region = demand.regions[i]->Index;
                Insert(place++, entry, DefencePlan);
            }
        for (const DemandEntry& entry : demand.nuclear) Insert(place++, entry, NuclearPlan);
        for (const DemandEntry& entry : demand.defence) Insert(place++, entry, DefencePlan);
        for (const DemandEntry& entry : demand.invasion) Insert(place++, entry, InvasionPlan);
    }

  private:
    void Insert(size_t place, const DemandEntry& entry, PlanType type) {
        auto plan = std::make_unique<AIPlan>(m_strategy, entry.Composition, type);
        plan->ID = m_nextId--;
        plan->Dynamic = true;
        plan->MinRequired = entry.Required;
        plan->BuildCount = entry.Level;
        plan->Region = entry.Region;
        m_strategy.Plans.insert(m_strategy.Plans.begin() + static_cast<ptrdiff_t>(place), std::move(plan));
    }

    AIStrategy& m_strategy;
    int64_t m_nextId;
};

}  // namespace

void PlanGroups(AIStrategy& strategy, AIMissionSet& set) {
    Demand demand = CollectDemand(strategy, set);
    const size_t before = strategy.Plans.size();
    const int carriers = ReconcilePlans(strategy, demand, set);
    const size_t kept = strategy.Plans.size();
    SignalReleasedPlans(set, strategy);
    PlanMaker maker(strategy);
    maker.AddCarriers(carriers);
    maker.AddRequested(demand);
    // Links are renewed if a plan was retired (kept differs from before) or added (the list has
    // grown since).
    if (kept != before || kept != strategy.Plans.size()) LinkParentPlans(strategy);
    CheckPlanMembership(strategy);
}
