#include "menus/setup/force_shop.h"

#include <algorithm>

#include "rules/missiles/values.h"
#include "rules/technologies/registry.h"
#include "rules/technologies/research.h"
#include "rules/units/availability.h"
#include "rules/units/values.h"
#include "session/rule_editing.h"

ForceShop::ForceShop(const GameParameters& setup, float budget)
    : lists(setup.Working),
      m_setup(setup),
      m_side(setup.SelectedSide >= 0 && setup.SelectedSide < PlayerCount ? setup.SelectedSide : 0),
      m_budget(budget) {}

float ForceShop::PointsLeft() const {
    DistributionLists received = lists;
    ValidateDistributionLists(received, m_setup);  // research turns units into dearer ones
    return m_budget - ComputeDistributionCost(received, m_side, m_setup.GrantedTechnologies);
}

void ForceShop::Suppose(ScratchResearch& research) const {
    for (Technology* technology : Technologies.all) research.Set(*technology, 0);
    for (const TechnologyLink& seed : PlayerTable[m_side].ResearchSeeds)
        if (seed.value >= seed.technology->points) research.Set(*seed.technology, seed.value);
    for (const TechnologyLink& granted : m_setup.GrantedTechnologies) research.Set(*granted.technology, granted.value);
    research.MarkResearched(lists.technologies);
    research.Ban(m_setup.DisabledTechnologies);
    research.Project();
}

std::vector<UnitType*> ForceShop::UnitsOnOffer() const {
    std::vector<UnitType*> offer;
    for (UnitType* type : UnitTypes())  // what other units produce is sold without its producer
        if (IsAvailableToPlayer(*type, m_side) && GetProjectedValue(*type, CanBeBuiltProperty, m_side) > 0 &&
            SumUnitTypeCount(lists.units, type) < type->MaxNumberToOrder)
            offer.push_back(type);
    return offer;
}

std::vector<MissileType*> ForceShop::MissilesOnOffer() const {
    std::vector<MissileType*> offer;
    for (MissileType* type : MissileTypes()) {
        auto bought = std::ranges::find(lists.missiles, type, &MissileLoadEntry::type);
        if (!IsMissileBanned(m_setup, *type) && IsMissileTypeAvailable(*type, m_side) &&
            GetProjectedValue(*type, ProductionCostProperty, m_side) > 0 && CanBeBuilt(*type, m_side) &&
            (bought == lists.missiles.end() ? 0 : bought->Count) < type->MaxNumberToOrder)
            offer.push_back(type);
    }
    return offer;
}

int ForceShop::PriceOf(const UnitType& type) const { return ShownPoints(GetDistributionCost(type)); }

int ForceShop::PriceOf(const MissileType& type) const { return ShownPoints(GetDistributionCost(type)); }

int ForceShop::PriceOf(const Technology& technology) const {
    return ShownPoints(GetOutstandingCost(technology, m_side, m_setup.GrantedTechnologies));
}

// Of what stands between the side and the technology, the one of the lowest level.
static Technology* FindNextPurchase(Technology& goal, int side) {
    Technology* next = &goal;
    for (const TechnologyLink& link : goal.prerequisites) {
        if (IsTechnologyResearched(*link.technology, side)) continue;
        Technology* step = FindNextPrerequisite(*link.technology, side);
        if (step && (next == &goal || step->techLevel < next->techLevel)) next = step;
    }
    return next;
}

bool ForceShop::BuyTechnology(Technology& technology) {
    const TechnologyLinkList before = lists.technologies;
    bool obtained = true;
    {
        ScratchResearch research(m_side);
        Suppose(research);
        while (obtained && !IsTechnologyResearched(technology, m_side)) {
            Technology& next = *FindNextPurchase(technology, m_side);
            obtained = next.points > 0 && next.canBeResearched && !BannedInCurrentWorld(next) &&
                       !IsTechnologyListed(lists.technologies, next);
            lists.technologies.push_back({&next, next.points});
            research.MarkResearched(next);
        }
    }
    if (!obtained || ShownPoints(PointsLeft()) < 0) lists.technologies = before;
    return lists.technologies.size() > before.size();
}

void ForceShop::SellTechnology(const Technology& technology) {
    RemoveTechnologyLink(lists.technologies, &technology);
    ValidateDistributionLists(lists, m_setup);
}
