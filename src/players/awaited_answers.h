#pragma once

struct WorldState;

// What a player chooses shows at once in the displayed world. Until the answer comes, the economy there goes by what
// the choice has replaced, as it does where the game is decided.

enum class EconomyChoice { Shares, Construction, Research };

// Before the shown value changes. Does nothing in the world that decides.
void AwaitAnswer(int player, EconomyChoice choice);
void NoteAnswer(int player, EconomyChoice choice);
void ForgetAwaitedAnswers();  // whoever decides goes on with what is shown, or the game ends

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
