#pragma once

// The war planner's thread reads the reference world in short pieces of work. Whoever changes that world, or frees its
// units, holds it off for the time: the piece that has begun is finished first. Holds may be nested.
class PlanWorldHold {
  public:
    PlanWorldHold();
    ~PlanWorldHold();
    PlanWorldHold(const PlanWorldHold&) = delete;
    PlanWorldHold& operator=(const PlanWorldHold&) = delete;
};

// One such piece. It lets every hold that waits go first.
class PlanWorldTurn {
  public:
    PlanWorldTurn();
    ~PlanWorldTurn();
    PlanWorldTurn(const PlanWorldTurn&) = delete;
    PlanWorldTurn& operator=(const PlanWorldTurn&) = delete;
    explicit operator bool() const { return m_taken; }  // false after a while in vain

  private:
    bool m_taken = false;
};
