#include "core/unbuilt.h"

// Of the neighbours; theirs take the place of these.
struct AIStrategy;
[[gnu::weak]] void RequestReplan(AIStrategy&) { UNBUILT(); }
[[gnu::weak]] void EnterAIGateExclusive() { UNBUILT(); }
[[gnu::weak]] void LeaveAIGateExclusive() { UNBUILT(); }
