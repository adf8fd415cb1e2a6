/*
 * Decides which units should hold which guarded positions and gives orders to those that have to
 * move. Run counts the units whose planned destination already covers a post, frees those that
 * cover none and, where enough can be spared, part of the surplus, then looks for a post for the
 * freed ones. Two rounds of swaps shorten the ways before orders go out. All steps share the
 * counters in the posts and the list of freed units, so their order matters. Forces and posts
 * refer to each other by pointers into two vectors, which must not grow after the constructor.
 */
#include "ai/missions/distribution.h"

#include "ai/missions/regions.h"
#include "ai/plans/relocation.h"
#include "ai/plans/tools.h"
#include "rules/units/ground.h"
#include "rules/units/unit_type.h"
#include "rules/units/values.h"
#include "seams/plans.h"
#include "state/map/map_struct.h"
#include "state/units/unit_group.h"
#include "units/unit_queries.h"

namespace {

class Distribution {
  public:
    Distribution(const std::vector<GuardedPosition>& positions, const std::vector<Unit*>& units,
                 const DistributionRules& rules)
        : m_rules(rules) {
        for (const GuardedPosition& position : positions)
            m_posts.push_back({position, GetConnectionAreaId(*position.unit)});
        for (Unit* unit : units) m_forces.push_back({unit, GetConnectionAreaId(*unit)});
    }

    void Run() {
        CountPresentCover();
        ReleaseSurplus();
        for (Force* force : m_free) Assign(*force);
        ExchangeAcrossAreas();
        UncrossWays();
        for (Force* force : m_free)
            if (force->post) Send(*force->unit, *force->post, false);
        // Comes after the sending loop because it issues its own orders and appends to m_free. Run
        // earlier, its units would be sent a second time, to the post that they still have on
        // record.
        if (!m_scarce) FillUncovered();
    }

  private:
    struct Post : GuardedPosition {
        int area = 0;
        int cover = 0;
        int near = 0;  // of those, units that need no transport
        float strength = 0;
    };
    struct Force {
        Unit* unit = nullptr;
        int home = 0;  // its connection area
        // For a unit that stays, the last post that it covers. Null on a freed unit means that no
        // post suited it and it gets no order.
        Post* post = nullptr;
        // As found at the start; later assignments don't change it.
        std::vector<Post*> covered{};

        int AssignedArea() const { return post ? post->area : home; }
    };

    static float AngleTo(const Force& force, const Post* post) {
        return post ? AngleToLocation(*force.unit, post->unit->Position) : 0;
    }

    std::vector<Post*> FindCovered(const Unit& unit) {
        // Cover is judged by where the unit is headed, so one that is already on its way to a post
        // counts there.
        GlobePoint planned;
        m_rules.warPlanner ? GetNextWaypoint(unit, planned) : GetPlannedDestination(unit, planned);
        auto inReach = [&](const Post& post) {
            return DistanceKmToLocation(*post.unit, planned) < unit.Type->OccupationRadius;
        };
        std::vector<Post*> covered;
        for (Post& post : m_posts) {
            const City* city = post.unit->City;
            if (city && (m_rules.region == -1 || city->RegionIndex == m_rules.region) && inReach(post))
                covered.push_back(&post);
        }
        // A unit may cover several cities at once, but of the other positions just the first one
        // in reach. The region filter doesn't apply to these.
        auto other = std::ranges::find_if(m_posts, [&](const Post& post) { return !post.unit->City && inReach(post); });
        if (other != m_posts.end()) covered.push_back(&*other);
        return covered;
    }

    // Who follow it would turn with it. Computer players send each of their groups as one.
    bool LeadsOthers(const Force& force) const {
        const UnitGroup* group = force.unit->Group;
        return m_rules.warPlanner && group && group->leader == force.unit;
    }

    void CountPresentCover() {
        for (Force& force : m_forces) {
            force.covered = FindCovered(*force.unit);
            bool surplus = false;
            for (Post* post : force.covered) {
                post->cover++;
                post->near++;
                post->strength += force.unit->power;
                force.post = post;
                // The sums include this unit, so the third one at a post is the earliest that can
                // be surplus. With need 10 and units of power 8, the second brings 16 and the
                // third 24, which is more than 20.
                surplus |= post->cover > 2 && post->strength > 2 * post->need;
            }
            if (force.covered.empty()) m_free.push_back(&force);
            if (surplus) m_surplus.push_back(&force);
        }
    }

    float MeasureDeficit() const {
        float deficit = 0;
        // Strength beyond twice the need doesn't make up for a gap elsewhere. Needs of 10 and 5
        // with strengths of 12 and 14 give 8 + 0; a free unit of power 3 then lowers the sum to 5.
        for (const Post& post : m_posts) deficit += std::max(0.0f, 2 * post.need - post.strength);
        // With no forces at all the deficit stays above the surplus of zero, so the state is
        // scarce and FillUncovered is skipped.
        if (m_forces.empty())
            deficit += 1;
        else if (m_forces.size() < m_posts.size())
            deficit += GetFullPower(*m_forces.front().unit) * float(m_posts.size() - m_forces.size());
        for (const Force* force : m_free) deficit -= force->unit->power;
        return std::max(deficit, 0.0f);
    }

    void ReleaseSurplus() {
        float deficit = MeasureDeficit(), surplus = 0;
        for (const Force* force : m_surplus) surplus += force->unit->power;
        m_scarce = surplus < deficit;
        // When scarce, nobody is released. Otherwise units leave from the back of the list, the
        // last counted first, until their power has used up the deficit.
        for (; !m_scarce && deficit > 0 && !m_surplus.empty(); m_surplus.pop_back()) {
            m_free.push_back(m_surplus.back());
            deficit -= m_surplus.back()->unit->power;
        }
    }

    Post* ChoosePost(const Force& force) {
        auto isOpenAtHome = [&](const Post& post) { return post.area == force.home && post.near < 1; };
        Post* best = nullptr;
        float bestRatio = 0;
        for (Post& post : m_posts) {
            if (!m_rules.anyArea && post.area != force.home) continue;
            // In scarcity a unit goes where it completes twice the need, not where it would still
            // be too weak. At need 10 and strength 12 a power of 8 qualifies and one of 5 doesn't.
            if (m_scarce && 2 * post.need > post.strength + force.unit->power) continue;
            const float ratio = post.strength > 0 ? post.value / post.strength : 0;
            if (!best) {
                best = &post;
                bestRatio = ratio;
            } else if (isOpenAtHome(post)) {
                // A post in the home area without a near unit displaces one that isn't such,
                // whatever their strengths. Between two of them the value decides.
                if (!isOpenAtHome(*best) || post.value > best->value) best = &post;
            } else if (post.strength > 1.5f * post.need) {
                // Posts above one and a half times their need compete by value per strength. They
                // can't displace a post that has no strength yet, whose ratio of 0 would otherwise
                // lose.
                if (best->strength <= 0 || ratio <= bestRatio) continue;
                best = &post;
                bestRatio = ratio;
            } else if ((best->strength > 2 * best->need || post.value > best->value) &&
                       (best->cover > 1 || post.cover < 1)) {
                // A post still short of that level wins if the best so far has over twice its need
                // or is worth less. But one that already has a unit doesn't displace one with
                // fewer than two.
                best = &post;
            }
        }
        return best;
    }

    void Assign(Force& force) {
        force.post = ChoosePost(force);
        if (!force.post) return;
        // Counted at once, so that the next unit in the list sees this post as stronger and may
        // choose another.
        force.post->cover++;
        force.post->strength += force.unit->power;
        if (force.post->area == force.home) force.post->near++;
    }

    // Two units that would each cross the sea to where the other stands both stay.
    void ExchangeAcrossAreas() {
        for (Force& force : m_forces) {
            if (force.AssignedArea() == force.home) continue;
            Force* partner = nullptr;
            float least = NoEstimate;
            for (Force& other : m_forces) {
                // The partner must live where this unit is being sent and be sent away itself, so
                // both have a post and a unit can't be its own partner.
                if (other.home != force.AssignedArea() || other.AssignedArea() == other.home) continue;
                float cost = AngleTo(other, force.post) + AngleTo(force, other.post);
                if (cost >= least) continue;
                least = cost;
                partner = &other;
            }
            if (!partner) continue;
            // The partner may be a unit that was counted as staying. It joins the freed ones so
            // that its new post reaches it as an order.
            for (Force* moved : {&force, partner})
                if (!Holds(m_free, moved)) m_free.push_back(moved);
            std::swap(force.post, partner->post);
        }
    }

    void UncrossWays() {
        for (size_t i = 0; i < m_free.size(); i++) {
            for (size_t k = i + 1; k < m_free.size(); k++) {
                Force &a = *m_free[i], &b = *m_free[k];
                if (!a.post || !b.post || a.post == b.post || a.post->area != b.post->area) continue;
                // Swaps if the sum of both ways gets shorter: ways of 5 and 5 give way to 2 and 3.
                // Posts of different areas are left alone, which keeps the result of the exchange
                // before.
                if (AngleTo(a, b.post) + AngleTo(b, a.post) < AngleTo(a, a.post) + AngleTo(b, b.post))
                    std::swap(a.post, b.post);
            }
        }
    }

    void FillUncovered() {
        for (Post& post : m_posts) {
            if (post.near >= 1) continue;
            Post& donor = *std::ranges::max_element(m_posts, {}, &Post::near);
            if (donor.near < 2) continue;
            auto isSpare = [&](const Force& force) {
                // The donor's near count also includes newly assigned units, but a spare must be
                // one that stood there from the start and has no new order yet.
                return force.home == donor.area && !Holds(m_free, &force) && Holds(force.covered, &donor);
            };
            auto spare = std::ranges::find_if(
                m_forces, [&](const Force& force) { return isSpare(force) && !LeadsOthers(force); });
            if (spare == m_forces.end()) spare = std::ranges::find_if(m_forces, isSpare);
            if (spare == m_forces.end()) continue;
            Send(*spare->unit, post, true);
            donor.near--;
            post.near++;
            m_free.push_back(&*spare);
        }
    }

    void Send(Unit& unit, const Post& post, bool filling) const {
        const GlobePoint point = PlaceInOccupationRange(*unit.Type, post.unit->Position, post.unit->Owner);
        if (m_rules.warPlanner) {
            UnitOrder move = InitMoveOrder(point);
            move.opt.exactly = true;
            return SetPlannedOrders(unit, {move});
        }
        // Without the war planner the units passed in must have a plan, since it is dereferenced
        // here.
        AIPlan& plan = *GetPlan(unit);
        if (plan.SpecificTarget || SkipRedeploymentToRegion(plan.Leader, GetRegionByIndex(m_rules.region))) return;
        SetSpecificDestination(plan, point);
        // Filling a gap overrides a mission destination that is already set; an ordinary move
        // leaves it.
        if (filling || plan.MissionDestination.Region >= PlanDestination::NotAssigned)
            plan.MissionDestination = {.Region = m_rules.region};
    }

    DistributionRules m_rules;
    std::vector<Post> m_posts;
    std::vector<Force> m_forces;
    std::vector<Force*> m_free;  // those that get new orders
    std::vector<Force*> m_surplus;
    bool m_scarce = false;  // not even the surplus would cover all needs
};

}  // namespace

void DistributeForces(const std::vector<GuardedPosition>& positions, const std::vector<Unit*>& forces,
                      const DistributionRules& rules) {
    if (!positions.empty()) Distribution(positions, forces, rules).Run();
}
