#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <tuple>
#include <utility>
#include <vector>

#include "core/memory/by_player.h"
#include "core/memory/player_set.h"
#include "seams/decided_tick.h"
#include "state/construction_item.h"
#include "state/unit_type_list.h"

struct GlobePoint;
struct Technology;
struct WorldState;

// What a player chooses shows at once in the displayed world. Until the answer comes, the economy there goes by what
// the choice has replaced, as it does where the game is decided.

enum class EconomyChoice { Shares, Construction, Research };

// Before the shown value changes. Does nothing in the world that decides.
void AwaitAnswer(int player, EconomyChoice choice);
void NoteAnswer(int player, EconomyChoice choice);

// What the local player has asked for, the oldest first. An answer must not take back what he has chosen since.
template <class Choice>
class ChoicesOnTheWay {
  public:
    void Add(Choice choice) { m_choices.push_back({std::move(choice), AwaitDecidedTick()}); }
    // What was told before a choice was made is no answer to it. An answer to none of the others overrules them.
    bool HasNewerThan(const Choice& answer) {
        const int64_t now = CurrentWorldTick();
        const auto later = std::ranges::find_if(m_choices, [now](const Asked& asked) { return asked.tick > now; });
        const auto answered = std::ranges::find(m_choices.begin(), later, answer, &Asked::choice);
        m_choices.erase(m_choices.begin(), answered == later ? later : answered + 1);
        return !m_choices.empty();
    }

  private:
    struct Asked {
        Choice choice;
        int64_t tick;
    };
    std::vector<Asked> m_choices;
};
struct LocalChoices {
    ChoicesOnTheWay<std::array<float, 3>> shares;
    ChoicesOnTheWay<std::vector<const void*>> construction;  // the types in the queue
    ChoicesOnTheWay<std::vector<Technology*>> research;
    ChoicesOnTheWay<std::tuple<PlayerSet, uint8_t, Technology*>> espionage;  // on whom, for what, and what above all
};
extern LocalChoices LocalChoicesOnTheWay;
bool IsLocalChoice(int player);  // as the displayed world has it
// The economy goes by the answer, though something newer is shown.
void TakeAnswerUnseen(int player, const std::array<float, 3>& shares);
void TakeAnswerUnseen(int player, const ConstructionQueue& construction);
void TakeAnswerUnseen(int player, const std::vector<Technology*>& research);

// A unit that is to be placed leaves the displayed reserve at once, and the spies no longer know of it there. The place
// is where it will stand, null if it won't.
void AwaitTakenUnit(int player, UnitType& type, PlayerSet spies, const GlobePoint* place);
bool NoteTakenUnit(int player, const UnitType& type);  // false when this process hasn't taken it
bool WillTakenUnitStandNear(int player, const GlobePoint& point, float km);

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
