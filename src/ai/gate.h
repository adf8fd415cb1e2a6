#pragma once

// Keeps the work of computer players apart from the making of a new map of owners. Any number may be inside in shared
// mode; entering that way never waits.
bool EnterAIGateShared();
void LeaveAIGateShared();
// Waits until nobody is inside.
void EnterAIGateExclusive();
void LeaveAIGateExclusive();

class SharedAIGate {
  public:
    SharedAIGate() = default;
    ~SharedAIGate() {
        if (m_inside) LeaveAIGateShared();
    }
    SharedAIGate(const SharedAIGate&) = delete;
    SharedAIGate& operator=(const SharedAIGate&) = delete;
    explicit operator bool() const { return m_inside; }

  private:
    bool m_inside = EnterAIGateShared();
};

class ExclusiveAIGate {
  public:
    ExclusiveAIGate() { EnterAIGateExclusive(); }
    ~ExclusiveAIGate() { LeaveAIGateExclusive(); }
    ExclusiveAIGate(const ExclusiveAIGate&) = delete;
    ExclusiveAIGate& operator=(const ExclusiveAIGate&) = delete;
};
