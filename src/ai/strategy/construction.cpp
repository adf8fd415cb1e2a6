/*
 * Decides what a strategy's player builds next and puts it at the front of the construction queue.
 * ChooseProduction is the way in: it serves direct wishes first, fills an empty queue, or checks
 * whether something should overtake the item being built. The choice comes from
 * ConstructionSearch, which sorts the plans into buckets by priority and walks down them, while a
 * NeedDraw draws among the needs of one bucket. Stock and reserve are copied for the search, so
 * needs of higher priority claim them first and the real ones stay untouched. What is chosen is
 * charged to the points of the current build stage.
 */
#include "net/messages/construction.h"

#include <cmath>
#include <optional>

#include "ai/diplomacy/offer_values.h"
#include "ai/diplomacy/strength.h"
#include "ai/missions/demand.h"
#include "ai/plans/members.h"
#include "ai/plans/supply.h"
#include "ai/strategy/steps.h"
#include "ai/strategy/strategy_record.h"
#include "ai/strategy/tools.h"
#include "core/random.h"
#include "players/economy/economy.h"
#include "players/economy/production.h"
#include "players/player_status.h"
#include "rules/construction_items.h"
#include "rules/missiles/missile_list.h"
#include "rules/missiles/values.h"
#include "rules/units/availability.h"
#include "rules/units/hosting.h"
#include "rules/units/states.h"
#include "seams/turns.h"
#include "state/map/map_struct.h"

namespace {

constexpr int UrgentPriority = 255;  // of a first item that nothing may replace

// Queue, reserve and stock as the head world has them: it is changed at once, and tells all others.
PlayerWorldState& AffairsOf(int player) { return headWorld->players[player]; }

// ---- What the plans need ----

// A plan that others are linked to must stand before them.
void RaiseParents(const std::vector<AIPlan*>& plans) {
    // Indexed by composition. Example: a plan of priority 7 linked to a composition lifts that
    // composition's plans to at least 8. As entries start at 0, no plan leaves here with a
    // negative priority, which matters because priorities become bucket indexes.
    std::vector<int32_t> least(AICompositions().size());
    for (const AIPlan* plan : plans)
        if (const AIGroupComposition* parent = plan->Composition->LinkTo)
            least[parent->index] = std::max(least[parent->index], plan->Priority + 1);
    for (AIPlan* plan : plans) plan->Priority = std::max(plan->Priority, least[plan->Composition->index]);
}

// Gives the plans that can be built for.
std::vector<AIPlan*> SetPlanPriorities(AIStrategy& strategy, bool nuclearStage) {
    CompositionSet favoured;
    ChooseLackingSupport(strategy.GetMissionSet(), strategy, &favoured);
    std::vector<AIPlan*> plans;
    for (const auto& plan : strategy.Plans) {
        // Reset even for plans that are skipped below, so that no priority from an earlier round
        // remains.
        plan->Priority = 0;
        if (plan->Obsolete || !plan->Composition->LeadingMember().FindAvailableType(strategy.player)) continue;
        RecomputeNeeds(*plan, true);
        ComputePriority(*plan, nuclearStage, favoured.contains(plan->Composition));
        plans.push_back(plan.get());
    }
    RaiseParents(plans);
    return plans;
}

// A missile needs its companion unit type as well: if that can't be built, the missile isn't asked
// for.
bool CanBuild(const MissileType& type, int player) {
    return IsMissileTypeAvailable(type, player) && CanBeBuilt(*type.CompanionUnitType, player);
}

// ---- The draw among the needs of one priority ----

struct Choice {
    ConstructionItem item;
    // Null for missiles. HasRoomFor returns before it would use the plan of one.
    AIPlan* plan = nullptr;
    int priority = 0;
};

// Collects the needs of one priority and draws one of them. The order of the Add calls matters,
// since what is added first takes from the stock and reserve first.
class NeedDraw {
  public:
    explicit NeedDraw(int player, const MissileList& missileStock, const UnitTypeCountList& reserve)
        : missileStock(missileStock), reserve(reserve), m_player(player) {}

    void AddMissiles(MissileList needs) {
        // The needs are a copy, so they can be cut down here. Example: with 5 in stock, a plan
        // that needs 8 still asks for 3, and the next plan finds nothing left.
        SubtractStockFromRequests(missileStock, needs);
        for (const MissileLoadEntry& need : needs)
            if (need.Count > 0 && CanBuild(*need.type, m_player)) AddMissilesToList(m_missiles, need.type, need.Count);
    }
    // A plan that lacks its leader asks for nothing else.
    void AddRequired(AIPlan& plan, const PlanNeeds& needs) {
        std::vector<UnitType*> types = FindUncovered(needs);
        auto leader =
            std::ranges::find_if(types, [&](auto* type) { return plan.Composition->LeaderAcceptsType(*type); });
        if (leader != types.end()) types = {*leader};
        for (UnitType* type : types) m_units.push_back({type, &plan, type->ProductionCost});
    }
    void AddOptional(AIPlan& plan) {
        // The doubled cost makes optional units less likely in the draw: one that costs 100
        // competes as if it cost 200. The item itself is made from the type and keeps its price.
        for (UnitType* type : FindUncovered(plan.MissingOptionalEntries))
            m_units.push_back({type, &plan, 2 * type->ProductionCost});
    }
    bool HasMissiles() const { return !m_missiles.empty(); }
    bool HasUnitType(const UnitType* type) const {
        return std::ranges::find(m_units, type, &UnitNeed::type) != m_units.end();
    }
    std::optional<Choice> Draw() const;

    // What the needs so far have left.
    MissileList missileStock;
    UnitTypeCountList reserve;

  private:
    struct UnitNeed {
        UnitType* type;
        AIPlan* plan;
        float cost;
    };
    // Needs met from the reserve are used up on both sides, so a unit in reserve can't satisfy two
    // plans. A need without an available type is left out, as nothing could be built for it.
    std::vector<UnitType*> FindUncovered(PlanNeeds needs) {
        ConsumeCoveredEntries(reserve, needs);
        std::vector<UnitType*> types;
        for (const AIGroupMember* need : needs)
            if (UnitType* type = need->FindAvailableType(m_player)) types.push_back(type);
        return types;
    }

    int m_player;
    std::vector<UnitNeed> m_units;
    MissileList m_missiles;
};

// Cheap things come first, aircraft above all; missiles get a quarter of the draws at most.
std::optional<Choice> NeedDraw::Draw() const {
    constexpr double Headroom = 1.15, AircraftWeight = 3, UnitsPerMissile = 3;
    if (m_units.empty() && m_missiles.empty()) return {};
    // Starting at 1 keeps the ceiling above zero even if everything in the draw is free.
    float dearest = 1;
    for (const UnitNeed& need : m_units) dearest = std::max(dearest, need.cost);
    for (const MissileLoadEntry& need : m_missiles) dearest = std::max(dearest, need.type->ProductionCost);
    // Weights are the distance to this ceiling, and the headroom leaves the dearest item a chance.
    // Example: with costs of 100 and 20 the ceiling is 115 and the weights are 15 and 95; an
    // aircraft for 20 would weigh 285.
    const double ceiling = Headroom * dearest;

    std::vector<double> weights;
    double units = 0, missiles = 0;
    // Missiles go in before units, and the drawn index is read in that order further down. Several
    // missing missiles of one type weigh accordingly more.
    for (const MissileLoadEntry& need : m_missiles)
        missiles += weights.emplace_back((ceiling - need.type->ProductionCost) * need.Count);
    for (const UnitNeed& need : m_units)
        units +=
            weights.emplace_back((ceiling - need.cost) * (need.type->UnitClass == AirborneClass ? AircraftWeight : 1));
    // Example: units weigh 60 and missiles 100. As 60 is less than 300, the missiles are scaled by
    // 60/300 to 20, which is a quarter of the new total of 80. If no units are wanted, missiles
    // keep their full weight.
    if (units > 0 && units < UnitsPerMissile * missiles)
        for (size_t i = 0; i < m_missiles.size(); i++) weights[i] *= units / (UnitsPerMissile * missiles);

    size_t drawn = DrawByWeight(weights);
    if (drawn < m_missiles.size()) return Choice{InitMissileConstructionItem(m_missiles[drawn].type, m_player, false)};
    const UnitNeed& need = m_units[drawn - m_missiles.size()];
    return Choice{InitUnitConstructionItem(need.type, m_player, false), need.plan};
}

// ---- The walk down the priorities ----

class ConstructionSearch {
  public:
    // Collecting the buckets also recomputes the needs of the plans, so a search changes the
    // strategy even if nothing gets built.
    ConstructionSearch(AIStrategy& strategy, const UnitType* watched = nullptr)
        : m_strategy(strategy),
          m_watched(watched),
          m_buckets(CollectPlansByPriority(strategy, strategy.CurrentBuildStage != 0)),
          m_missileStock(AffairsOf(strategy.player).AvailableMissiles),
          m_reserve(AffairsOf(strategy.player).AvailableUnits) {}
    // Frees the need lists that the constructor had filled. A Choice outlives this, as it points
    // to the plan and not to its lists.
    ~ConstructionSearch() {
        for (const auto& plan : m_strategy.Plans) ReleaseLists(*plan);
    }

    std::optional<Choice> Run() {
        // Goes down to -1, since optional members count one below their plan: those of plans with
        // priority 0 come up there.
        for (int priority = static_cast<int>(m_buckets.size()) - 1; priority >= -1;) {
            NeedDraw draw = CollectNeeds(priority);
            if (draw.HasUnitType(m_watched)) watchedPriority = std::max(watchedPriority, priority);
            std::optional<Choice> choice = draw.Draw();
            if (!choice) {
                // With nothing to draw here, the next priority gets what is left of stock and
                // reserve. After a choice without room the copies stay as they were and the same
                // priority is collected again; this ends because HasRoomFor has put that plan
                // among those passed over.
                m_missileStock = draw.missileStock;
                m_reserve = draw.reserve;
                priority--;
            } else if (HasRoomFor(*choice)) {
                choice->priority = priority;
                return choice;
            }
        }
        return {};
    }

    int watchedPriority = -1;  // the highest at which the watched type was needed

  private:
    std::vector<PlanNeedEntry> EntriesAt(int priority) const {
        // Run asks for -1, and CollectNeeds for one above the top bucket, so both ends have to
        // give an empty list.
        if (priority < 0 || priority >= std::ssize(m_buckets)) return {};
        std::vector<PlanNeedEntry> entries = m_buckets[priority];
        std::erase_if(entries, [&](const PlanNeedEntry& entry) { return m_passedOver.contains(entry.plan); });
        return entries;
    }

    // Weapons for units that stand come before new units; optional members count one priority lower than their plan.
    NeedDraw CollectNeeds(int priority) const {
        NeedDraw draw(m_strategy.player, m_missileStock, m_reserve);
        const std::vector<PlanNeedEntry> entries = EntriesAt(priority);
        for (const auto& [plan, level] : entries) {
            MissileList loadouts;
            // A plan can stand in several buckets, once for each level of need. Missiles are tied
            // to level 0, so they are counted once.
            if (level == 0) CollectSupplyNeeds(*plan, loadouts);
            draw.AddMissiles(loadouts);
        }
        // Nothing else is added while loadouts are missing, so the draw can bring nothing but
        // missiles.
        if (draw.HasMissiles()) return draw;
        for (const auto& [plan, level] : entries) {
            MissileList spares;
            if (level == 0) CollectMissileNeeds(*plan, spares, m_strategy.job.warStart);
            draw.AddMissiles(spares);
            draw.AddRequired(*plan, NeedsOfLevel(*plan, level));
        }
        // Example: the optional members of a plan with priority 5 compete with the required ones
        // of plans with priority 4.
        for (const auto& [plan, level] : EntriesAt(priority + 1))
            if (level == 0) draw.AddOptional(*plan);
        return draw;
    }

    // A plan that can never get the unit is given up.
    bool HasRoomFor(const Choice& choice) {
        const UnitType* type = choice.item.unitType;
        bool mapIsFull = false;
        // Missiles have no unit type and no limit here.
        if (!type || CountRemainingBuildable(*type, m_strategy.player, mapIsFull) > 0) return true;
        AIPlan& plan = *choice.plan;
        // When the map has no room and the plan has no unit of this type or a variant, it is
        // marked for disbanding. With such a member, or under another limit, it is just passed
        // over for this search and gets another chance in the next.
        if (mapIsFull &&
            std::ranges::none_of(plan.Members, [&](Unit* unit) { return IsStateVariantOf(*type, *unit->Type); }))
            plan.Obsolete = plan.Disband = true;
        m_passedOver.insert(&plan);
        return false;
    }

    AIStrategy& m_strategy;
    const UnitType* m_watched;
    PlanBuckets m_buckets;
    PlanSet m_passedOver;
    MissileList m_missileStock;
    UnitTypeCountList m_reserve;
};

std::optional<Choice> ChooseConstruction(AIStrategy& strategy) { return ConstructionSearch(strategy).Run(); }

MissileType* FindNeededMissile(const AIStrategy& strategy) {
    // One copy of the stock serves all plans in turn, so an earlier plan's needs leave less for a
    // later one. The first need that is still open and can be built decides.
    MissileList stock = AffairsOf(strategy.player).AvailableMissiles;
    for (const auto& plan : strategy.Plans) {
        if (plan->Optional || plan->Obsolete) continue;
        MissileList needs;
        CollectLeaderSupply(*plan, needs);
        SubtractStockFromRequests(stock, needs);
        for (const MissileLoadEntry& need : needs)
            if (CanBuild(*need.type, strategy.player)) return need.type;
    }
    return nullptr;
}

// ---- The queue ----

ConstructionItem AdjustCostForDifficulty(ConstructionItem item) {
    constexpr float Shares[] = {1, 1, 1, 0.5f, 0.25f, 0.1f};
    // The full price holds up to difficulty 2, then it falls: an item for 200 costs 100 at 3, 50
    // at 4 and 20 from 5 on. The total cost stays as it was, so a reduced item looks partly built
    // to ReviewFirstItem.
    item.remainingCost *= Shares[std::clamp<int>(GetGameDifficulty(), 0, std::size(Shares) - 1)];
    return item;
}

// Whatever is spent is earned anew by the two stages: the nearer a nuclear war, the more by the second.
void ChargeBuildPoints(AIStrategy& strategy, const ConstructionItem& item) {
    // Example: with a tension of 0.25 and a degradation factor of 1 the share is 0.3. An item for
    // 100 takes 100 from the current stage, then 70 go to stage 0 and 30 to stage 1. A stage with
    // 60 points falls to 0, not below, before it gets its part.
    const float nuclearShare = 0.1f + 0.8f * GetGlobalTension() * GetProductionDegradation(strategy.player);
    float& points = strategy.buildStagePoints[strategy.CurrentBuildStage];
    points = std::max(0.0f, points - item.remainingCost);
    strategy.buildStagePoints[0] += (1 - nuclearShare) * item.remainingCost;
    strategy.buildStagePoints[1] += nuclearShare * item.remainingCost;
}

bool IsQueued(int player, const UnitType* type) { return IsInConstructionQueue(*headWorld, player, type); }

void QueueMissingProducer(int player) {
    PlayerWorldState& state = AffairsOf(player);
    // The queue must not be empty; PutInFront has just added the product.
    const UnitType* product = state.Construction.front().unitType;
    if (!product || !product->ProducedByAnotherUnit || CanBeBuilt(*product, player)) return;
    std::vector<UnitType*> producers = UnitTypes();
    // Leaves producers that can be built right now, so the one put in front doesn't need a
    // producer of its own.
    std::erase_if(producers, [&](const UnitType* type) {
        return !ProducesUnitType(*type, *product) || !IsAvailableToPlayer(*type, player) || !CanBeBuilt(*type, player);
    });
    if (producers.empty()) return;
    UnitType* producer = producers[RandomBelow(static_cast<int>(producers.size()))];
    // With a producer on order or in reserve, another one would be built for nothing.
    if (IsQueued(player, producer) || HasUnitTypeWithCount(state.AvailableUnits, producer)) return;
    state.Construction.push_front(AdjustCostForDifficulty(InitUnitConstructionItem(producer, player, false)));
    // Overrides the priority of the product, so that nothing replaces the producer before it is
    // done.
    state.ConstructionQueueItemPriority = UrgentPriority;
}

void PutInFront(int player, const ConstructionItem& item, int priority) {
    const HeadWorldScope scope;
    PlayerWorldState& state = AffairsOf(player);
    state.Construction.push_front(item);
    // Set before QueueMissingProducer, which may raise it. The queue is sent last, so the message
    // contains the producer too.
    state.ConstructionQueueItemPriority = priority;
    QueueMissingProducer(player);
    SendConstructionQueue(player, state.Construction, false, false);
}

bool QueueWantedType(AIStrategy& strategy) {
    // The list is emptied before the loop. Types already in the queue are skipped, and those after
    // the one that gets queued are dropped with it.
    for (UnitType* type : std::exchange(strategy.wantedUnitTypes, {})) {
        if (IsQueued(strategy.player, type)) continue;
        PutInFront(strategy.player, AdjustCostForDifficulty(InitUnitConstructionItem(type, strategy.player, false)),
                   UrgentPriority);
        return true;
    }
    return false;
}

bool QueueNeededMissile(AIStrategy& strategy) {
    // Under a wartime economy missiles aren't pushed forward like this.
    MissileType* type = strategy.WartimeEconomy.active ? nullptr : FindNeededMissile(strategy);
    if (!type) return false;
    PutInFront(strategy.player, AdjustCostForDifficulty(InitMissileConstructionItem(type, strategy.player, false)),
               UrgentPriority);
    return true;
}

// Something more pressing goes in front of the unit that is being built, and so does something far cheaper.
void ReviewFirstItem(AIStrategy& strategy) {
    PlayerWorldState& state = AffairsOf(strategy.player);
    const ConstructionItem& first = state.Construction.front();
    ConstructionSearch search(strategy, first.unitType);
    std::optional<Choice> choice = search.Run();
    int32_t& priority = state.ConstructionQueueItemPriority;
    // The item being built gains priority if a plan now needs it more urgently, but doesn't lose
    // any if the need has shrunk.
    priority = std::max(priority, search.watchedPriority);
    // Missiles don't interrupt a unit here, and a type that is already queued isn't ordered a
    // second time.
    if (!choice || !choice->item.unitType || IsQueued(strategy.player, choice->item.unitType)) return;
    float shareLeft = first.totalCost > 0 ? first.remainingCost / first.totalCost : first.remainingCost;
    // Example: 100 of 200 are left to pay, so an item for 15 may overtake at equal priority, being
    // below 20 and the share left being 0.5. With 160 left the share is 0.8 and the unit stays in
    // front.
    bool farCheaper = choice->item.remainingCost < first.remainingCost / 5 && shareLeft < 0.75f;
    if (choice->priority < priority || (choice->priority == priority && !farCheaper)) return;
    // Charged at the full cost, whether or not the difficulty makes the item cheaper in the next
    // step.
    ChargeBuildPoints(strategy, choice->item);
    PutInFront(strategy.player, choice->item.unitType->Slave ? AdjustCostForDifficulty(choice->item) : choice->item,
               choice->priority);
}

// A stage that has nothing to build loses its points; one that can't pay lets the other go first.
std::optional<Choice> ChooseByStage(AIStrategy& strategy) {
    // A reference, so flipping it also changes what canPay compares with and which stage the next
    // search and ChargeBuildPoints work for. On return it has to match the choice that is handed
    // back.
    int32_t& stage = strategy.CurrentBuildStage;
    // Missiles pass whatever they cost, as they have no unit type.
    auto canPay = [&](const Choice& choice) {
        return !choice.item.unitType || choice.item.remainingCost <= strategy.buildStagePoints[stage];
    };
    std::optional<Choice> first = ChooseConstruction(strategy);
    if (first && canPay(*first)) return first;
    if (!first) strategy.buildStagePoints[stage] = 0;
    stage = 1 - stage;
    std::optional<Choice> second = ChooseConstruction(strategy);
    // If the first stage had nothing to build, the second one's choice is taken even if it can't
    // be paid.
    if (!first || (second && canPay(*second))) return second;
    if (!second) strategy.buildStagePoints[stage] = 0;
    // Neither can pay, or the other has nothing to build, so the first choice is made after all.
    // Example: with 30 and 40 points and costs of 50 and 45, the item for 50 is built and its
    // stage falls to 0 before points are earned anew.
    stage = 1 - stage;
    return first;
}

void FillEmptyQueue(AIStrategy& strategy) {
    constexpr int64_t WartimeEconomyLength = 72000;
    if (std::optional<Choice> choice = ChooseByStage(strategy)) {
        ChargeBuildPoints(strategy, choice->item);
        PutInFront(strategy.player, choice->item, choice->priority);
    } else if (strategy.WartimeEconomy.active) {
        // Nothing is left to build, so the start is moved back as if the whole length had passed:
        // at tick 100000 it becomes 28000.
        strategy.WartimeEconomy.Start = CurrentWorldTick() - WartimeEconomyLength;
    }
}

}  // namespace

PlanNeeds& NeedsOfLevel(AIPlan& plan, int level) {
    // Levels above 1 share the last list. The reference leads into the plan, so what it shows is
    // gone once the plan's lists are released.
    return level == 0 ? plan.MissingEntries : level == 1 ? plan.HostedNeedsMost : plan.HostedNeedsAll;
}

void RecomputeNeeds(AIPlan& plan, bool availableOnly) {
    // Cleared first, so that needs from an earlier search aren't counted again.
    ClearBuildRequests(plan);
    CollectHostingNeeds(plan);
    ComputeMissingEntries(plan, availableOnly);
}

PlanBuckets CollectPlansByPriority(AIStrategy& strategy, bool nuclearStage) {
    PlanBuckets buckets(1);
    for (AIPlan* plan : SetPlanPriorities(strategy, nuclearStage))
        for (int level = 0; level < PlanNeedLevels; level++) {
            // Level 0 is entered even without missing entries, because supplies, missiles and
            // optional members are collected through it. Example: a plan of priority 4 whose
            // HostedNeedsAll alone has entries stands in buckets 4 and 6.
            if (level > 0 && NeedsOfLevel(*plan, level).empty()) continue;
            size_t priority = plan->Priority + level;
            if (priority >= buckets.size()) buckets.resize(priority + 1);
            buckets[priority].push_back({plan, level});
        }
    return buckets;
}

const AIPlan* FindPlanNeed(const AIStrategy& strategy, bool warStart) {
    MissileList stock = StateOf(strategy.player).AvailableMissiles;
    // Plans that aren't optional go first and so have first claim on the stock. The result is the
    // first plan whose missiles it doesn't cover, or null if there is none.
    for (bool optional : {false, true})
        for (const auto& plan : strategy.Plans) {
            if (plan->Optional != optional || plan->Obsolete) continue;
            MissileList needs;
            CollectMissileNeeds(*plan, needs, warStart);
            SubtractStockFromRequests(stock, needs);
            if (!needs.empty()) return plan.get();
        }
    return nullptr;
}

void ChooseProduction(AIStrategy& strategy) {
    const PlayerWorldState& state = AffairsOf(strategy.player);
    const ConstructionQueue& queue = state.Construction;
    // An urgent item, such as a producer or a wanted type, is left to finish before anything else
    // is considered.
    if (!queue.empty() && state.ConstructionQueueItemPriority >= UrgentPriority) return;
    if (QueueWantedType(strategy)) return;
    if (queue.empty()) return FillEmptyQueue(strategy);
    // The order of the tests matters: a needed missile may go in front of a unit however long the
    // queue is, while the review is for a unit that is alone in it. A missile in front isn't
    // interrupted.
    if (queue.front().unitType && !QueueNeededMissile(strategy) && queue.size() == 1) ReviewFirstItem(strategy);
}
