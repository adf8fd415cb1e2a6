#pragma once

#include <map>

#include "core/text/language.h"
#include "state/units/unit_lookup.h"
#include "units/combat/firing.h"
#include "units/orders/new_orders.h"
#include "warplan/planning_game.h"

// Holds what the reference world shows against what the head world had at the same tick.
class WorldWatch {
  public:
    // Between frames.
    void Look() {
        m_head[headWorld->tick] = Describe(*headWorld);
        m_head.erase(m_head.begin(), m_head.lower_bound(referenceWorld->tick));
        const auto then = m_head.find(referenceWorld->tick);
        if (then == m_head.end() || !m_difference.empty()) return;
        compared++;
        for (const auto& [uid, shown] : Describe(*referenceWorld)) {
            const auto decided = then->second.find(uid);
            if (decided == then->second.end()) continue;  // asked for since
            const State& other = decided->second;
            const float km = shown.place.DistanceTo(other.place) * KmPerRadian;
            if (km > 0.01f || shown.power != other.power || shown.rounds != other.rounds ||
                shown.isPardoned != other.isPardoned)
                m_difference =
                    testing::PrintToString(std::tuple(shown.type, "tick", referenceWorld->tick, "km", km, shown.power,
                                                      other.power, shown.rounds, other.rounds, shown.isPardoned));
        }
    }
    const std::string& FirstDifference() const { return m_difference; }

    int compared = 0;

  private:
    struct State {
        std::string type;
        GlobePoint place;
        float power;
        int rounds;
        bool isPardoned;
    };
    static std::map<uint32_t, State> Describe(const WorldState& world) {
        std::map<uint32_t, State> states;
        for (const UnitList* list : {&world.units, &world.missiles})
            for (const UnitNode& node : *list) {
                const Unit& unit = *node.unit;
                int rounds = 0;
                for (const MissileLoadEntry& entry : unit.Missiles) rounds += entry.Count;
                states[unit.UID] = {unit.Type->Name, unit.Position, unit.power, rounds, unit.IsPardoned};
            }
        return states;
    }

    std::map<int64_t, std::map<uint32_t, State>> m_head;
    std::string m_difference;
};

// A war in both worlds with the game's own data, which must agree at every tick. Tests hold the shown world's units and
// command them as the player does.
class WatchedWar : public PlanningGame {
  protected:
    WatchedWar() { LoadLanguageTables(); }
    ~WatchedWar() override {
        EXPECT_EQ(watch.FirstDifference(), "");
        EXPECT_GT(watch.compared, 0);
    }

    bool Play(const std::function<bool()>& done, int mostTicks) {
        return RunUntil([&] { return watch.Look(), done(); }, mostTicks);
    }
    void Play(int ticks) {
        Play([] { return false; }, ticks);
    }
    // Its aircraft may take off: a new base needs a while.
    Unit& AddReadyBase(const GlobePoint& place) {
        Unit& base = Add("AirBase", LocalPlayer, place);
        EXPECT_TRUE(Play([&] { return GetLongestActivationDelay(base) == 0; }, 2000));
        return base;
    }
    // As the head world has it; for staging what no command does.
    static Unit& Deciding(const Unit& unit) {
        WorldScope scope(headWorld);
        return *FindUnitByUID(unit.UID);
    }
    static void Attack(Unit& unit, Unit& target) {
        GiveOrder(unit, InitUnitOrder(otAttack, target.Position, &target), true);
    }
    static void Move(Unit& unit, const GlobePoint& to) { GiveOrder(unit, InitMoveOrder(to), true); }
    static GlobePoint AtSea(float east, float south = 0) { return Near("Madrid", east - 1200, south); }

    WorldWatch watch;
};
