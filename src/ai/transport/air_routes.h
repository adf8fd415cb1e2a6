#pragma once

#include <optional>
#include <vector>

#include "ai/transport/task.h"

// The aircraft of several bases can hand a cargo on from one to the next.
class AirRouteGraph {
  public:
    // For cargoes like this one. The arguments must outlast it.
    AirRouteGraph(const TransportSurvey& survey, const std::vector<PlanSnapshot>& bases, const CargoSnapshot& cargo);

    // One for each base from which the destination can be reached: the first flight, at the cost of the whole way.
    std::vector<TransportOption> EstimateOptions(const CargoSnapshot& cargo) const;

  private:
    struct Hop {
        float time = NoEstimate;
        GlobePoint drop{};
    };
    struct Base {
        const PlanSnapshot* place = nullptr;
        UnitType* aircraft = nullptr;
        float speed = 0;
        float reach = 0;
        std::vector<Hop> hops{};  // to the other bases
    };

    Hop EstimateHop(const Base& from, const GlobePoint& to, int area) const;
    Hop DropOnTheLine(const Base& from, const GlobePoint& to, bool sameArea) const;
    Hop DropOnTheRoad(const Base& from, const GlobePoint& to) const;
    bool CanWalk(const GlobePoint& from, const GlobePoint& to) const;
    std::vector<Hop> SolveRouteGraph(const GlobePoint& destination) const;

    const TransportSurvey& m_survey;
    const CargoSnapshot& m_cargo;
    std::vector<Base> m_bases;  // those that have aircraft for the cargo
};
