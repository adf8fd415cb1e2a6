/*
 * Remembers, per player and kind of economy choice, the value that counted before a choice still
 * unanswered. AnsweredEconomyScope swaps these values into the world and, when it ends, swaps the
 * shown ones back. The store belongs to the whole process, so the deciding world is kept out of it
 * by `isHead`.
 */
#include "players/awaited_answers.h"

#include <array>
#include <optional>
#include <utility>
#include <vector>

#include "core/threads/world_slot.h"
#include "players/player.h"
#include "session/world_state.h"

namespace {

struct Answered {
    std::optional<std::array<float, 3>> shares;
    std::optional<ConstructionQueue> construction;
    std::optional<std::vector<Technology*>> research;
};
ByPlayer<Answered> AnsweredEconomy;

void SwapAnswered(WorldState& world) {
    if (world.isHead) return;
    auto exchange = [](auto& answered, auto& shown) {
        // The same values must be set at both ends of a scope: one filled or reset in between is
        // swapped only once and leaves the wrong value in the world.
        if (answered) std::swap(*answered, shown);
    };
    for (int player = 0; player < MaxPlayers; player++) {
        PlayerWorldState& state = world.players[player];
        exchange(AnsweredEconomy[player].shares, state.APValue);
        exchange(AnsweredEconomy[player].construction, state.Construction);
        exchange(AnsweredEconomy[player].research, state.CurrentResearch);
    }
}

}  // namespace

void AwaitAnswer(int player, EconomyChoice choice) {
    const WorldState& world = *GetCurrentWorld();
    if (world.isHead) return;
    const PlayerWorldState& state = world.players[player];
    Answered& answered = AnsweredEconomy[player];
    // Only the first choice is stored: going from A to B to C before an answer keeps A.
    if (choice == EconomyChoice::Shares && !answered.shares) answered.shares = state.APValue;
    if (choice == EconomyChoice::Construction && !answered.construction) answered.construction = state.Construction;
    if (choice == EconomyChoice::Research && !answered.research) answered.research = state.CurrentResearch;
}

void NoteAnswer(int player, EconomyChoice choice) {
    if (GetCurrentWorld()->isHead) return;
    Answered& answered = AnsweredEconomy[player];
    if (choice == EconomyChoice::Shares) answered.shares.reset();
    if (choice == EconomyChoice::Construction) answered.construction.reset();
    if (choice == EconomyChoice::Research) answered.research.reset();
}

void ForgetAwaitedAnswers() { AnsweredEconomy = {}; }

AnsweredEconomyScope::AnsweredEconomyScope(WorldState& world) : m_world(world) { SwapAnswered(world); }
AnsweredEconomyScope::~AnsweredEconomyScope() { SwapAnswered(m_world); }
