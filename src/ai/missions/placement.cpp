/*
 * Gives a destination to the plans in a region that is fought over. Defence and invasion share one
 * base class and work in two rounds: the first goes through the cities and decides who stays, and
 * what it can spare goes to the second, which sends those units where strength is lacking.
 * Strength is counted by unit but orders go to plans, so the sets of placed and sent plans tell
 * whether a group was dealt with. A city has the same index in the region and in the threats of
 * both sides. A hopeless mission that isn't forced gets no placement at all.
 */
#include "ai/missions/placement.h"

#include "ai/groups/support_sizing.h"
#include "ai/missions/forces.h"
#include "ai/missions/regions.h"
#include "ai/plans/tools.h"
#include "ai/strategy/definition.h"
#include "ai/strategy/plans_and_invasions.h"
#include "ai/strategy/strategy_record.h"
#include "ai/unit_roles.h"
#include "rules/units/ground.h"
#include "rules/units/unit_type.h"
#include "state/map/map_struct.h"
#include "state/player_kind.h"
#include "state/relations.h"
#include "units/traversal.h"
#include "units/unit_queries.h"

namespace {

// How many of a city's units must stay when only so much of their strength is needed. A group stays or goes as a whole.
size_t CountToKeep(std::vector<Unit*>& units, float strength, float needed) {
    if (units.empty() || strength <= 0 || strength <= needed) return units.size();
    // The share of the strength that is needed is taken as the share of the units. With 10 units,
    // a strength of 50 and a need of 20, 10 - 30 / 50 * 10 keeps 4.
    const float count = float(units.size()), kept = count - (strength - needed) / strength * count;
    // Fractions are dropped, but one unit stays even when nothing is needed.
    const auto spare = units.begin() + std::max<ptrdiff_t>(static_cast<ptrdiff_t>(kept), 1);
    PlanSet staying;
    for (auto unit = units.begin(); unit != spare; ++unit) staying.insert(GetPlan(**unit));
    // Units behind the cut whose plan also has a unit before it move up and stay, so the result
    // can exceed the computed number. If two of the other six share such a plan, 6 stay instead of
    // 4. The order is otherwise kept, which matters to callers that sorted by distance.
    return std::stable_partition(spare, units.end(),
                                 [&](const Unit* unit) { return staying.contains(GetPlan(*unit)); }) -
           units.begin();
}

// What defence and invasion have in common. All units that these functions are given have a plan.
class Placement {
  public:
    // The plans of a hopeless mission get no destination. True when it is one.
    bool GiveUp() const {
        if (!CannotBeKept(m_mission) || IsForcedMission(m_mission, m_strategy)) return false;
        for (const auto& units : m_own.TypeUnits)
            for (const Unit* unit : units)
                if (AIPlan* plan = GetPlan(*unit); plan && plan->RetreatingToRegion == -1)
                    plan->MissionDestination = {};
        return true;
    }

  protected:
    Placement(AIRegionMission& mission, AIStrategy& strategy)
        : m_mission(mission), m_strategy(strategy), m_own(mission.OwnSide), m_enemy(mission.EnemySide) {}

    int CityCount() const { return static_cast<int>(m_own.CityThreats.size()); }
    City& CityAt(int city) const { return *m_mission.Region->Cities[city]; }

    // Those whose plan the first round has not met; now it has.
    std::vector<Unit*> TakeUnplaced(const std::vector<Unit*>& units) {
        std::vector<Unit*> unplaced;
        for (Unit* unit : units)
            if (GetPlan(*unit) && !m_placed.contains(GetPlan(*unit))) unplaced.push_back(unit);
        // Only now, after the whole list was tested: entered in the loop above, the first unit of
        // a group would shut out the rest of it.
        for (const Unit* unit : unplaced) m_placed.insert(GetPlan(*unit));
        return unplaced;
    }

    // Units at no city: those that are passing through, unless they fight, and those that belong here.
    std::vector<Unit*> TakeStragglers() {
        std::vector<Unit*> stragglers = TakeUnplaced(m_own.TransitUnits);
        // Their plans already count as placed, so TakeUnplaced below won't bring them back through
        // the main force.
        std::erase_if(stragglers, [](const Unit* unit) { return HasOrderOfKind(*unit, otAttack); });
        for (const Unit* unit : stragglers) {
            GetPlan(*unit)->Region = m_mission.Region->Index;
            GetPlan(*unit)->SpecificDestination = false;
        }
        // Whoever was taken at a city is left out here, so the cities have to be gone through
        // first.
        Append(stragglers, TakeUnplaced(m_own.MainForce()));
        return stragglers;
    }

    bool IsSent(const Unit& unit) const { return m_sent.contains(GetPlan(unit)); }

    // Plans are made anew before long ways are over: whoever is needed where he is going anyway goes on.
    bool IsBoundFor(const Unit& unit, int city) const {
        return CityAt(city).GetRangeDistanceTo(DestinationOf(unit)) < 2 * unit.Type->OccupationRadius;
    }

    void SendToCity(const Unit& unit, int city) const {
        GetPlan(unit)->MissionDestination = {.Region = -1, .City = &CityAt(city)};
    }

    static void SendAgainst(const Unit& unit, const Unit& enemy) {
        GetPlan(unit)->MissionDestination = {.Region = -1, .TargetUID = enemy.UID};
    }

    void LetRoam(const Unit& unit, bool invasion) const {
        GetPlan(unit)->SpecificDestination = false;
        GetPlan(unit)->MissionDestination = {.Region = m_mission.Region->Index, .Invasion = invasion};
    }

    // An invasion begins the war. Who has only come in is asked to leave first.
    bool MayAttack(const Unit& enemy) const {
        return m_mission.Kind != DefendMission || IsAtWarWith(m_strategy.player, enemy.Owner) ||
               HasSurrendered(enemy.Owner);
    }

    Unit* FindNearestTarget(const Unit& unit, std::vector<Unit*> enemies) const {
        std::erase_if(enemies, [&](const Unit* enemy) { return !IsSeenBy(unit.Owner, *enemy) || !MayAttack(*enemy); });
        return FindLeast(enemies, [&](const Unit& enemy) { return AngleToLocation(unit, enemy.Position); });
    }

    // Against the nearest enemy at the city, or to the city itself.
    void AssignNearestEnemyOrCity(const Unit& unit, int city) {
        const Unit* enemy = FindNearestTarget(unit, m_enemy.CityThreats[city].Units);
        // An enemy that stands further from the city than twice its own radius doesn't draw the
        // unit away from the city.
        if (enemy && DistanceKmToLocation(*enemy, CityAt(city).Position) < 2 * enemy->Type->OccupationRadius)
            SendAgainst(unit, *enemy);
        else
            SendToCity(unit, city);
        // The plan is entered, not the unit, so the rest of its group counts as sent too.
        m_sent.insert(GetPlan(unit));
    }

    AIRegionMission& m_mission;
    AIStrategy& m_strategy;
    const MissionSide& m_own;
    const MissionSide& m_enemy;
    PlanSet m_placed;  // by the first round, which leaves some spare
    PlanSet m_sent;    // by the second, which uses those
};

class DefencePlacement : public Placement {
  public:
    DefencePlacement(AIRegionMission& mission, AIStrategy& strategy) : Placement(mission, strategy) {}

    void Run() {
        // Enough strength for the whole region makes the division by cities needless: everyone
        // with a plan roams, and no city gets a garrison of its own.
        if (IsStrongEnoughToHunt()) {
            for (const Unit* unit : m_own.MainForce())
                if (GetPlan(*unit)) LetRoam(*unit, false);
            return;
        }
        for (int city = 0; city < CityCount(); city++) {
            const std::vector<Unit*> garrison = TakeUnplaced(m_own.CityThreats[city].Units);
            // Hold adds its surplus to m_spare, Evacuate adds nothing. Reinforce can still call an
            // evacuated garrison back.
            IsCityOverwhelmed(m_mission, city) ? Evacuate(city, garrison) : Hold(city, garrison);
        }
        const std::vector<Unit*> stragglers = TakeStragglers();
        Append(m_spare, stragglers);
        // Units that are on their way to a city are used there first; only then may the rest be
        // drawn from anywhere.
        for (bool onCourse : {true, false})
            for (int city = 0; city < CityCount(); city++) Reinforce(city, onCourse);
        // Only stragglers are left to settle, since Hold already gave spare garrison units their
        // own city.
        for (const Unit* unit : stragglers)
            if (!IsSent(*unit) && !FallBack(*unit, -1)) LetRoam(*unit, false);
    }

  private:
    float Margin() const { return m_mission.StrategyDef->ShouldAttackProactivelyThreshold; }

    bool IsStrongEnoughToHunt() const {
        const float intruders = MainStrength(m_enemy.TransitUnits) + MainStrength(m_enemy.MainForce());
        // With a margin of 1.5, intruders of 40 and 10 more away, it takes a strength of 70.
        return MainStrength(m_own.MainForce()) >= intruders * Margin() + m_enemy.AwayStrength;
    }

    // To another city, or to the border.
    bool FallBack(const Unit& unit, int from) const {
        if (const int city = FindSafeCityForUnit(m_mission, unit); city != -1 && city != from) {
            SendToCity(unit, city);
            return true;
        }
        // When there is no border point either, the destination stays as it was and the caller has
        // to decide.
        const std::optional<RetreatPoint> border = FindRetreatLanding(m_mission, unit, false);
        if (border) GetPlan(unit)->MissionDestination = {.Region = -1, .Point = border->point, .PointSet = true};
        return border.has_value();
    }

    void StayAt(const Unit& unit, int city) const {
        SendToCity(unit, city);
        // Has to follow SendToCity, which would wipe the point.
        GetPlan(unit)->MissionDestination.Point = unit.Position;
    }

    void Evacuate(int city, const std::vector<Unit*>& garrison) const {
        for (const Unit* unit : garrison)
            if (!FallBack(*unit, city)) StayAt(*unit, city);
    }

    bool FightsAt(const Unit& unit, int city) const {
        const std::vector<Unit*>& enemies = m_enemy.CityThreats[city].Units;
        return FindAttackTargetInRange(unit, enemies) ||
               (GetPlan(unit) && Holds(enemies, GetPlan(unit)->SpecificTarget));
    }

    void Hold(int city, std::vector<Unit*> garrison) {
        const CityThreat &own = m_own.CityThreats[city], &enemy = m_enemy.CityThreats[city];
        std::vector<Unit*> attackers;
        for (const Unit* unit : own.Units)
            if (Unit* attacker = FindLastAttackerInSet(*unit, enemy.Units)) attackers.push_back(attacker);
        const bool engaged = !attackers.empty() ||
                             std::ranges::any_of(own.Units, [&](const Unit* unit) { return FightsAt(*unit, city); });
        // A garrison in combat gives up nobody.
        const size_t keep = engaged ? garrison.size() : CountToKeep(garrison, own.Strength, enemy.Strength * Margin());

        for (size_t i = 0; i < garrison.size(); i++) {
            Unit& unit = *garrison[i];
            // Spare units too, so that they have a destination if no city calls for them.
            StayAt(unit, city);
            if (i >= keep) {
                m_spare.push_back(&unit);
                continue;
            }
            GetPlan(unit)->Region = m_mission.Region->Index;
            // Who already fights keeps his place; the others turn on the nearest attacker that
            // they see and may attack.
            if (const Unit* attacker = FightsAt(unit, city) ? nullptr : FindNearestTarget(unit, attackers))
                SendAgainst(unit, *attacker);
        }
    }

    void Reinforce(int city, bool onCourse) {
        // An enemy of 30 with a margin of 1.5 against 20 here and 10 coming leaves 15 lacking.
        const float lacking =
            m_enemy.CityThreats[city].Strength * Margin() - m_own.CityThreats[city].Strength - m_coming[city];
        if (lacking <= 0) return;
        std::vector<Unit*> relief = m_spare;
        std::erase_if(relief, [&](const Unit* unit) {
            return IsSent(*unit) || (onCourse && !IsBoundFor(*unit, city)) ||
                   !CanReachMissionCity(m_mission, *unit, city);
        });
        const bool overwhelmed = IsCityOverwhelmed(m_mission, city);
        // A city that is overwhelmed gets help only when it covers the whole lack; other cities
        // take whatever there is.
        if (relief.empty() || (overwhelmed && MainStrength(relief) < lacking)) return;
        for (const Unit* unit : relief) AssignNearestEnemyOrCity(*unit, city);
        // Makes the second pass ask only for what is still lacking.
        m_coming[city] += MainStrength(relief);
        if (!overwhelmed) return;
        // With that much help coming the garrison need not leave.
        for (const Unit* unit : m_own.CityThreats[city].Units)
            if (GetPlan(*unit)) SendToCity(*unit, city);
    }

    std::vector<Unit*> m_spare;
    std::vector<float> m_coming = std::vector<float>(CityCount());  // strength that was sent, by city
};

class InvasionPlacement : public Placement {
  public:
    InvasionPlacement(AIRegionMission& mission, AIStrategy& strategy) : Placement(mission, strategy) {}

    void Run() {
        for (int city = 0; city < CityCount(); city++) SurveyCity(city);
        for (Unit* unit : TakeStragglers()) m_spare.push_back({unit});
        std::vector<CityNeed>& needs = m_mission.CityNeeds;
        // Cities that take the least get the first pick of the spare units.
        std::ranges::stable_sort(needs, {}, &CityNeed::need);
        const bool goesOn = Storm(OnCourse);
        // The order of the operands matters. The search along safe ways runs even when units on
        // course have begun an attack, while the last two run only if nothing before them found
        // attackers.
        const bool attacking = Storm(SafeWays) || goesOn || Storm(AnyWay) || Storm(WithGarrisons);
        if (needs.empty()) {
            for (const Spare& spare : m_spare)
                if (!IsSent(*spare.unit) && !GetPlan(*spare.unit)->SpecificTarget) LetRoam(*spare.unit, true);
            return;
        }
        if (!attacking) Concentrate();
        for (const Spare& spare : m_spare)
            if (!IsSent(*spare.unit)) Wait(spare);
        ReleaseDestinationPlan(m_strategy, m_mission);
    }

  private:
    struct Spare {
        Unit* unit = nullptr;
        int city = -1;         // where it stands
        bool outdone = false;  // it can't take that city
    };
    // Ever more desperate ways to find attackers.
    enum Effort { OnCourse, SafeWays, AnyWay, WithGarrisons };

    float Odds() const { return m_mission.StrategyDef->OverwhelmedCityAttackersThreshold; }
    bool StandsInAreaOf(const Unit& unit, int city) const { return GetConnectionAreaId(unit) == CityAt(city).LandArea; }

    std::vector<Unit*> ListSpare(const auto& suits) const {
        std::vector<Unit*> units;
        for (const Spare& spare : m_spare)
            if (!IsSent(*spare.unit) && suits(spare)) units.push_back(spare.unit);
        return units;
    }

    void SurveyCity(int city) {
        const float own = m_own.CityThreats[city].Strength, enemy = m_enemy.CityThreats[city].Strength;
        std::vector<Unit*> attackers = TakeUnplaced(m_own.CityThreats[city].Units);
        // An enemy of 30 against our 20 at odds of 1.2 needs 6 more. Where neither side has
        // strength the need is 0, and the city still goes on the list, since somebody has to enter
        // it.
        const float need = enemy - own * Odds();
        if (need >= 0) m_mission.CityNeeds.push_back({city, need});
        // CountToKeep keeps the front of the list, so those with the shortest way to this city
        // must stand there.
        std::ranges::stable_sort(attackers, {}, [&](const Unit* unit) {
            GlobePoint goal;
            GetPlannedDestination(*unit, goal);
            return CityAt(city).GetAngleTo(goal);
        });
        // No one is pinned to a city that can't be taken yet; all its units are offered elsewhere,
        // marked as outdone.
        const size_t keep = need >= 0 ? 0 : CountToKeep(attackers, own, enemy);
        for (size_t i = 0; i < attackers.size(); i++) {
            if (i < keep)
                SendToCity(*attackers[i], city);
            else
                m_spare.push_back({attackers[i], city, need >= 0});
        }
    }

    // Of the other cities on the same land, the nearest first.
    std::vector<Unit*> ListGarrisonsAround(int city) const {
        std::vector<int> others;
        for (int other = 0; other < CityCount(); other++)
            if (other != city && CityAt(other).LandArea == CityAt(city).LandArea) others.push_back(other);
        std::ranges::stable_sort(others, {},
                                 [&](int other) { return CityAt(other).GetAngleTo(CityAt(city).Position); });
        std::vector<Unit*> units;
        // Spare units were already offered as attackers and would count twice.
        for (int other : others)
            for (Unit* unit : m_own.CityThreats[other].Units)
                if (GetPlan(*unit) && !Holds(units, unit) &&
                    std::ranges::find(m_spare, unit, &Spare::unit) == m_spare.end())
                    units.push_back(unit);
        return units;
    }

    bool SendAttackersToCity(const CityNeed& needy, const std::vector<Unit*>& attackers,
                             const std::vector<Unit*>& extra) {
        float lacking = needy.need - MainStrength(attackers);
        // Garrisons alone never start an attack. Nothing has been ordered yet when this fails.
        if (attackers.empty() || lacking > MainStrength(extra)) return false;
        // Units standing at the city join in without being counted, as their strength already went
        // into the need.
        for (const Spare& spare : m_spare)
            if (spare.city == needy.city) AssignNearestEnemyOrCity(*spare.unit, needy.city);
        if (needy.need > 0) {
            for (const Unit* unit : attackers) AssignNearestEnemyOrCity(*unit, needy.city);
        } else {
            // When the need is 0 one unit is enough, and the nearest goes.
            const GlobePoint& goal = CityAt(needy.city).Position;
            AssignNearestEnemyOrCity(
                *FindLeast(attackers, [&](const Unit& unit) { return AngleToLocation(unit, goal); }), needy.city);
        }
        // Stops as soon as the lack is covered: of garrison units worth 4 each, two go for a lack
        // of 7.
        for (auto unit = extra.begin(); unit != extra.end() && lacking > 0; ++unit) {
            AssignNearestEnemyOrCity(**unit, needy.city);
            lacking -= UnitSupportValue(MainForce, **unit, false);
        }
        return true;
    }

    // True when some city gets attackers. Those that do, and those that nobody defends, need no more.
    bool Storm(Effort effort) {
        bool any = false;
        std::vector<int> areas;
        for (CityNeed& needy : m_mission.CityNeeds) {
            const int city = needy.city;
            // From AnyWay on, one city is tried per land area, the one with the least need, even
            // if that attempt fails.
            if (effort > SafeWays && Holds(areas, CityAt(city).LandArea)) continue;
            areas.push_back(CityAt(city).LandArea);
            // The list is made anew for each city, so units sent to an earlier one are no longer
            // in it.
            const std::vector<Unit*> attackers = ListSpare([&](const Spare& spare) {
                if (spare.city == city || (effort == OnCourse && !IsBoundFor(*spare.unit, city))) return false;
                // The later efforts drop the check of the way; being on the same land is enough,
                // but not for units that failed to take their own city.
                return effort <= SafeWays ? CanReachMissionCity(m_mission, *spare.unit, city)
                                          : !spare.outdone && StandsInAreaOf(*spare.unit, city);
            });
            if (!SendAttackersToCity(needy, attackers,
                                     effort == WithGarrisons ? ListGarrisonsAround(city) : std::vector<Unit*>{}))
                continue;
            // Marks the city for removal below; erasing it here would upset the loop.
            needy.need = 0;
            any = true;
        }
        std::erase_if(m_mission.CityNeeds, [](const CityNeed& needy) { return needy.need <= 0; });
        return any;
    }

    float MeasureInAreaOf(int city, std::vector<Unit*> units) const {
        std::erase_if(units, [&](const Unit* unit) { return !StandsInAreaOf(*unit, city); });
        return MainStrength(units);
    }

    float MeasureHeadingFor(int city) const {
        std::vector<Unit*> units = m_own.AwayUnits;
        std::erase_if(units, [&](const Unit* unit) {
            return GetConnectionAreaAtPoint(DestinationOf(*unit), LandLayer) != CityAt(city).LandArea;
        });
        return MainStrength(units);
    }

    // Units on other islands cross over to where they tip the scales.
    void Concentrate() {
        std::vector<CityNeed>& needs = m_mission.CityNeeds;
        for (auto needy = needs.begin(); needy != needs.end(); ++needy) {
            const int city = needy->city;
            const std::vector<Unit*> overseas =
                ListSpare([&](const Spare& spare) { return !spare.outdone && !StandsInAreaOf(*spare.unit, city); });
            const float own =
                MainStrength(overseas) + MeasureInAreaOf(city, m_own.MainForce()) + MeasureHeadingFor(city);
            // At odds of 0.8, 50 of our own are just enough against 40 on that land.
            if (own * Odds() < MeasureInAreaOf(city, m_enemy.AllMainForces())) continue;
            for (const Unit* unit : overseas) {
                SendToCity(*unit, city);
                m_sent.insert(GetPlan(*unit));
            }
            // The iterator is void after this, hence the return: one city is reinforced per call.
            needs.erase(needy);
            return;
        }
    }

    void Wait(const Spare& spare) const {
        int city = FindSafeCityForUnit(m_mission, *spare.unit);
        // A unit that can't take the city where it stands stays there when no other refuge is
        // found.
        if (city == -1 && spare.outdone) city = spare.city;
        city != -1 ? SendToCity(*spare.unit, city) : LetRoam(*spare.unit, true);
    }

    std::vector<Spare> m_spare;
};

}  // namespace

void PlaceDefencePlans(AIRegionMission& mission, AIStrategy& strategy) {
    if (DefencePlacement placement(mission, strategy); !placement.GiveUp()) placement.Run();
}

void PlaceInvasionPlans(AIRegionMission& mission, AIStrategy& strategy) {
    // Comes before GiveUp, so that a hopeless mission keeps no needs from the last time.
    mission.CityNeeds.clear();
    if (InvasionPlacement placement(mission, strategy); !placement.GiveUp()) placement.Run();
}
