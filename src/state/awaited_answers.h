#pragma once

#include <cstdint>

#include "core/memory/by_player.h"
#include "state/unit_type_list.h"

struct WorldState;

// What a player chooses shows at once in the displayed world. Until the answer comes, the economy there goes by what
// the choice has replaced, as it does where the game is decided.

enum class EconomyChoice { Shares, Construction, Research };

// Before the shown value changes. Does nothing in the world that decides.
void AwaitAnswer(int player, EconomyChoice choice);
void NoteAnswer(int player, EconomyChoice choice);

// A unit that is to be placed leaves the displayed reserve at once, and the players of the mask no longer know of it
// there.
void AwaitTakenUnit(int player, UnitType& type, uint32_t spies);
bool NoteTakenUnit(int player, const UnitType& type);  // false when this process hasn't taken it

void ForgetAwaitedAnswers();  // whoever decides goes on with what is shown, or the game ends
// The reference world holds what has been answered, as if nothing else had been asked for.
void TakeBackUnanswered(WorldState& world);

// While it lives, the reference world holds what has been answered.
class AnsweredEconomyScope {
  public:
    explicit AnsweredEconomyScope(WorldState& world);
    ~AnsweredEconomyScope();
    AnsweredEconomyScope(const AnsweredEconomyScope&) = delete;
    AnsweredEconomyScope& operator=(const AnsweredEconomyScope&) = delete;

  private:
    WorldState& m_world;
};

// While it lives, units on their way from the reserve to the map are in the reserve of the reference world.
class AnsweredReserveScope {
  public:
    explicit AnsweredReserveScope(WorldState& world);
    ~AnsweredReserveScope();
    AnsweredReserveScope(const AnsweredReserveScope&) = delete;
    AnsweredReserveScope& operator=(const AnsweredReserveScope&) = delete;

  private:
    struct Shown {
        UnitTypeCountList reserve;
        ByPlayer<UnitTypeCountList> known;  // of all players' reserves
    };
    WorldState& m_world;
    ByPlayer<Shown> m_shown;
    bool m_changed = false;
};
