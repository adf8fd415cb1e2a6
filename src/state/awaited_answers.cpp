/*
 * Remembers what a player's choices have replaced in a world that doesn't decide the game, until
 * the answer comes. AwaitAnswer keeps the old economy value, NoteAnswer drops it, and
 * AnsweredEconomyScope swaps the kept values into the world while it lives. Units taken from the
 * reserve stand in a locked list of their own, which AnsweredReserveScope adds back for a time.
 * TakeBackUnanswered does both for good. In the head world nothing is swapped or kept for the
 * economy.
 */
#include "state/awaited_answers.h"

#include <algorithm>
#include <array>
#include <mutex>
#include <optional>
#include <utility>
#include <vector>

#include "core/geometry/globe.h"
#include "core/threads/world_slot.h"
#include "state/player.h"
#include "state/world_state.h"

LocalChoices LocalChoicesOnTheWay;

namespace {

// An empty member means that no answer is awaited for it, and the value in the world counts as
// answered.
struct Answered {
    std::optional<std::array<float, 3>> shares;
    std::optional<ConstructionQueue> construction;
    std::optional<std::vector<Technology*>> research;
};
ByPlayer<Answered> AnsweredEconomy;

struct TakenUnit {
    int player;
    UnitType* type;
    PlayerSet spies;
    std::optional<GlobePoint> place;
};
// Computer players take units on threads of their own.
struct {
    std::mutex lock;
    std::vector<TakenUnit> units;
} Taken;

// Its own inverse: with 0.5 kept and 0.7 shown, the first call puts 0.5 into the world and keeps
// 0.7, the second restores both. In between no value may be added or dropped, or the shown one is
// lost.
void SwapAnswered(WorldState& world) {
    if (world.isHead) return;
    auto exchange = [](auto& answered, auto& shown) {
        if (answered) std::swap(*answered, shown);
    };
    for (int player = 0; player < MaxPlayers; player++) {
        PlayerWorldState& state = world.players[player];
        exchange(AnsweredEconomy[player].shares, state.APValue);
        exchange(AnsweredEconomy[player].construction, state.Construction);
        exchange(AnsweredEconomy[player].research, state.CurrentResearch);
    }
}

// The list itself stays as it is. The result tells the caller whether the reserves were changed
// and need restoring.
bool PutBackTakenUnits(WorldState& world) {
    std::lock_guard hold(Taken.lock);
    for (const TakenUnit& unit : Taken.units) {
        AddUnitTypeCount(world.players[unit.player].AvailableUnits, unit.type, 1);
        for (int spy : unit.spies) AddUnitTypeCount(world.players[spy].SpyUnit[unit.player], unit.type, 1);
    }
    return !Taken.units.empty();
}

}  // namespace

void AwaitAnswer(int player, EconomyChoice choice) {
    const WorldState& world = *GetCurrentWorld();
    if (world.isHead) return;
    const PlayerWorldState& state = world.players[player];
    Answered& answered = AnsweredEconomy[player];
    // Only the first change is kept: if a share goes from 0.3 to 0.4 and then to 0.5 before an
    // answer, 0.3 remains the answered value.
    if (choice == EconomyChoice::Shares && !answered.shares) answered.shares = state.APValue;
    if (choice == EconomyChoice::Construction && !answered.construction) answered.construction = state.Construction;
    if (choice == EconomyChoice::Research && !answered.research) answered.research = state.CurrentResearch;
}

void NoteAnswer(int player, EconomyChoice choice) {
    if (InHeadWorld()) return;
    Answered& answered = AnsweredEconomy[player];
    if (choice == EconomyChoice::Shares) answered.shares.reset();
    if (choice == EconomyChoice::Construction) answered.construction.reset();
    if (choice == EconomyChoice::Research) answered.research.reset();
}

bool IsLocalChoice(int player) { return player == LocalPlayer && !InHeadWorld(); }

void TakeAnswerUnseen(int player, const std::array<float, 3>& shares) { AnsweredEconomy[player].shares = shares; }
void TakeAnswerUnseen(int player, const ConstructionQueue& construction) {
    AnsweredEconomy[player].construction = construction;
}
void TakeAnswerUnseen(int player, const std::vector<Technology*>& research) {
    AnsweredEconomy[player].research = research;
}

void AwaitTakenUnit(int player, UnitType& type, PlayerSet spies, const GlobePoint* place) {
    std::lock_guard hold(Taken.lock);
    // The point is copied, so the caller's pointer needn't outlive the call.
    Taken.units.push_back({player, &type, spies, place ? std::optional(*place) : std::nullopt});
}

bool NoteTakenUnit(int player, const UnitType& type) {
    std::lock_guard hold(Taken.lock);
    auto taken = std::ranges::find_if(
        Taken.units, [&](const TakenUnit& unit) { return unit.player == player && unit.type == &type; });
    if (taken == Taken.units.end()) return false;
    // One answer settles one unit: of two awaited tanks of the same type, the second stays in the
    // list.
    Taken.units.erase(taken);
    return true;
}

bool WillTakenUnitStandNear(int player, const GlobePoint& point, float km) {
    std::lock_guard hold(Taken.lock);
    return std::ranges::any_of(Taken.units, [&](const TakenUnit& unit) {
        return unit.player == player && unit.place && unit.place->DistanceKmToMapCoords(point.mapX, point.mapY) < km;
    });
}

void ForgetAwaitedAnswers() {
    AnsweredEconomy = {};
    LocalChoicesOnTheWay = {};
    std::lock_guard hold(Taken.lock);
    Taken.units.clear();
}

// The order matters. The swap leaves the shown values among the kept ones, where the last call
// discards them. Each call takes the lock for itself, since the mutex can't be locked twice by one
// thread.
void TakeBackUnanswered(WorldState& world) {
    SwapAnswered(world);
    PutBackTakenUnits(world);
    ForgetAwaitedAnswers();
}

AnsweredEconomyScope::AnsweredEconomyScope(WorldState& world) : m_world(world) { SwapAnswered(world); }
AnsweredEconomyScope::~AnsweredEconomyScope() { SwapAnswered(m_world); }

AnsweredReserveScope::AnsweredReserveScope(WorldState& world) : m_world(world) {
    if (world.isHead) return;
    for (int player = 0; player < MaxPlayers; player++)
        m_shown[player] = {world.players[player].AvailableUnits, world.players[player].SpyUnit};
    // The copies above have to be made before this adds the units.
    m_changed = PutBackTakenUnits(world);
}

AnsweredReserveScope::~AnsweredReserveScope() {
    // Stays false in the head world and when no unit was on its way. Otherwise the copies replace
    // the lists whole, so a change made to the reserves during the scope is lost.
    if (!m_changed) return;
    for (int player = 0; player < MaxPlayers; player++) {
        m_world.players[player].AvailableUnits = std::move(m_shown[player].reserve);
        m_world.players[player].SpyUnit = std::move(m_shown[player].known);
    }
}
