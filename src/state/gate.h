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

// For whoever can't do without: a new map takes some hundredths of a second.
class AwaitedAIGate {
  public:
    AwaitedAIGate();
    ~AwaitedAIGate() { LeaveAIGateShared(); }
    AwaitedAIGate(const AwaitedAIGate&) = delete;
    AwaitedAIGate& operator=(const AwaitedAIGate&) = delete;
};

class ExclusiveAIGate {
  public:
    ExclusiveAIGate() { EnterAIGateExclusive(); }
    ~ExclusiveAIGate() { LeaveAIGateExclusive(); }
    ExclusiveAIGate(const ExclusiveAIGate&) = delete;
    ExclusiveAIGate& operator=(const ExclusiveAIGate&) = delete;
};
