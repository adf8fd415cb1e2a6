/*
 * Works out which form a unit type takes: the order that leads towards another form, the form in
 * which a situation ends, and whether one type is or can become another. Types are linked through
 * HighState and LowState, and the walks along these links rely on chains that end in null.
 * CheckUnitTypeCycles tests the loaded types for circles, on which such walks would not end. For a
 * live unit, GetEffectiveType joins its own state with the attacker that AssumeAttackState sets
 * for the thread.
 */
#include "rules/units/states.h"

#include <algorithm>

#include "core/failure.h"
#include "rules/missiles/values.h"
#include "rules/units/values.h"
#include "state/units/unit.h"
#include "state/units/unit_class.h"

enum ShiftValue { ShiftToLow = 1, ShiftToHigh = 2 };

// The shift binds tighter than the mask, so two bits remain. With SituationShifts 4, AttackShift
// (2) gives 4 >> 2 & 3 = 1, to the low state. GetStateSwitchOrder takes both 0 and 3 as no change.
static int GetShift(const UnitType& type, int shift) { return type.SituationShifts >> shift & 3; }

// Whether some type further along the chain meets the condition.
template <class Condition>
static UnitType* FindOnChain(const UnitType& type, UnitType* UnitType::*next, Condition&& condition) {
    // Starts at the neighbour, so the type itself is not tested; callers that accept it too test
    // it first.
    for (UnitType* other = type.*next; other; other = other->*next)
        if (condition(*other)) return other;
    return nullptr;
}

template <class Condition>
static UnitType* FindState(const UnitType& type, Condition&& condition) {
    // Follows each direction straight on and doesn't turn back at a form in between. With a match
    // on both sides the high one wins.
    UnitType* found = FindOnChain(type, &UnitType::HighState, condition);
    return found ? found : FindOnChain(type, &UnitType::LowState, condition);
}

// Tests the base speed of the definition, without a player's improvements.
static bool CanMove(const UnitType& type) { return type.Speed > 0 && type.UnitClass != SatelliteClass; }

float GetStateSwitchTime(const UnitType& type, OrderKind change) {
    if (change == otStateUp) return type.TimeToHighState;
    return change == otStateDown ? type.TimeToLowState : 0;
}

OrderKind GetStateSwitchOrder(const UnitType& type, int shift) {
    switch (GetShift(type, shift)) {
        case ShiftToLow:
            return otStateDown;
        case ShiftToHigh:
            return otStateUp;
        default:
            return otNone;
    }
}

OrderKind GetAutoOnRestOrder(const UnitType& type) { return GetStateSwitchOrder(type, AutoOnRestShift); }

OrderKind GetAutoOnMoveOrder(const UnitType& type) {
    return CanMove(type) ? otNone : GetStateSwitchOrder(type, AutoOnMoveShift);
}

// Gives the direction alone, not the number of steps: a form two steps up still yields otStateUp.
OrderKind GetStateSwitchOrderTo(const UnitType& type, const UnitType& other) {
    if (&type == &other) return otNone;
    auto isOther = [&](const UnitType& state) { return &state == &other; };
    if (FindOnChain(type, &UnitType::HighState, isOther)) return otStateUp;
    return FindOnChain(type, &UnitType::LowState, isOther) ? otStateDown : otNone;
}

UnitType* ResolveStateForSituation(UnitType& type, int shift) {
    UnitType* state = &type;
    for (;;) {
        // Each form is asked by its own shifts, not by those of the first. If A goes up to B and B
        // has 0 for this situation, the result is B. A missing neighbour also ends the walk at the
        // current form.
        const OrderKind order = GetStateSwitchOrder(*state, shift);
        UnitType* next = order == otStateDown ? state->LowState : order == otStateUp ? state->HighState : nullptr;
        if (!next) return state;
        state = next;
    }
}

UnitType* GetBaseStateType(UnitType& type) {
    if (!type.SpecialState) return &type;
    auto isBase = [](const UnitType& state) { return !state.SpecialState; };
    // Low comes before high here, unlike in FindState, so a special form between two base types
    // belongs to the lower one.
    if (UnitType* low = FindOnChain(type, &UnitType::LowState, isBase)) return low;
    UnitType* high = FindOnChain(type, &UnitType::HighState, isBase);
    return high ? high : &type;
}

float GetMovementSpeed(UnitType& type, int player) {
    const UnitType* state = GetBaseStateType(type);
    float speed = GetSpeed(*state, player);
    // Tries high states only. If none has a speed above 0, the value of the last one is returned,
    // so callers can still get 0 or less.
    while (speed <= 0 && state->HighState) {
        state = state->HighState;
        speed = GetSpeed(*state, player);
    }
    return speed;
}

bool IsMobile(const UnitType& type) { return CanMove(type) || GetStateSwitchOrder(type, AutoOnMoveShift) != otNone; }

static bool IsShip(const UnitType& type) { return IsShipClass(type.UnitClass); }

bool CanFollowType(const UnitType& type, const UnitType& other) {
    if (type.Range > 0 || !IsMobile(type)) return false;
    if (type.UnitClass == GroundClass) return other.UnitClass == GroundClass && IsMobile(other);
    return IsShip(type) && IsShip(other);
}

int GetTerrainDomain(const UnitType& type) {
    switch (type.UnitClass) {
        case GroundClass:
        case CityClass:
            return 1;
        case SubwaterClass:
            return 2;
        case NavalClass:
            // A naval type with a subwater form gets the same domain as that form, 2 rather than
            // 0.
            return HasClassOnStateChain(type, SubwaterClass) ? 2 : 0;
        default:
            return 0;
    }
}

bool HasClassOnStateChain(const UnitType& type, int unitClass) {
    auto hasClass = [unitClass](const UnitType& state) { return state.UnitClass == unitClass; };
    return hasClass(type) || FindState(type, hasClass);
}

bool IsStateVariantOf(const UnitType& type, const UnitType& other) {
    return &type == &other || FindState(type, [&](const UnitType& state) { return &state == &other; });
}

bool CanTurnInto(const UnitType& type, const UnitType& other) {
    // Bounds the walk, since form links and type changes together may lead in a circle even if
    // neither does alone. Ten steps test the type and up to nine successors.
    constexpr int mostSteps = 10;
    const UnitType* now = &type;
    for (int step = 0; now && step < mostSteps; step++) {
        if (IsStateVariantOf(*now, other)) return true;
        // The type's own target has precedence; without one, the first form that has a target
        // supplies it. Targets of further forms are not followed.
        if (!now->ChangeTypeOnTechTarget)
            now = FindState(*now, [](const UnitType& state) { return state.ChangeTypeOnTechTarget; });
        if (now) now = now->ChangeTypeOnTechTarget;
    }
    return false;
}

bool IsInTypeList(const UnitType& type, const UnitTypeCountList& list) {
    return std::ranges::any_of(
        list, [&](const UnitTypeCountNode& node) { return node.type && IsStateVariantOf(type, *node.type); });
}

// ---- The present one of a unit ----

static thread_local const Unit* assumedAttacker = nullptr;
// Keeps the previous assumption for the destructor to restore. Scopes can therefore nest, but must
// end in reverse order and on the thread that began them.
AssumeAttackState::AssumeAttackState(const Unit& unit) : m_outer(std::exchange(assumedAttacker, &unit)) {}
AssumeAttackState::~AssumeAttackState() { assumedAttacker = m_outer; }

UnitType* GetEffectiveType(const Unit& unit) {
    bool attacks = unit.State & InAttackState || assumedAttacker == &unit;
    return attacks ? ResolveStateForSituation(*unit.Type, AttackShift) : unit.Type;
}

int GetEffectiveClass(const Unit& unit) { return GetEffectiveType(unit)->UnitClass; }

// ---- Circles ----

namespace {

// Looks for types from which a way leads back to themselves.
template <class Successors>
class CycleSearch {
  public:
    CycleSearch(const char* what, Successors successors)
        : m_what(what), m_successors(successors), m_state(GetUnitTypeCount()) {}

    // Searches depth first. A type met again while it is still on the way closes a circle, whereas
    // one that is done was reached by a second path and needs no further look.
    void Visit(const UnitType& type) {
        State& state = m_state[type.PoolIndex];
        if (state == Done) return;
        if (state == OnTheWay) Fail(type);
        state = OnTheWay;
        m_way.push_back(&type);
        m_successors(type, [this](const UnitType* next) {
            if (next) Visit(*next);
        });
        m_way.pop_back();
        m_state[type.PoolIndex] = Done;
    }

  private:
    enum State : uint8_t { NotSeen, OnTheWay, Done };

    [[noreturn]] void Fail(const UnitType& type) {
        std::string way;
        // Leaves out what merely led to the circle: with A, B, C on the way and B met again, the
        // text is "B -> C -> B".
        for (auto i = std::ranges::find(m_way, &type); i != m_way.end(); ++i) way += (*i)->Name + " -> ";
        FatalError("%s lead in a circle: %s%s\n", m_what, way.c_str(), type.Name.c_str());
    }

    const char* m_what;
    Successors m_successors;
    std::vector<State> m_state;
    std::vector<const UnitType*> m_way;
};

template <class Successors>
void CheckCycles(const char* what, Successors successors) {
    CycleSearch<Successors> search(what, successors);
    for (const UnitType* type : UnitTypes()) search.Visit(*type);
}

// All that a type hosts is looked through again and again, with what that hosts in turn. Where thirty types each host
// the next two, that has no end in practice.
int64_t CountNestedGuests(const UnitType& type, std::vector<int64_t>& known) {
    constexpr int64_t Most = 10'000;
    // The reference survives the recursion because the vector keeps its size. Below 0 means not
    // counted yet; 0 is a valid result.
    int64_t& count = known[type.PoolIndex];
    if (count >= 0) return count;
    int64_t sum = 0;
    for (int slot = 0; slot < type.HostingSlotCount; slot++)
        for (const UnitTypeCountNode& node : type.HostingLists[slot]) {
            const int64_t each = slot == type.CarrySlot ? 1 : std::max(node.count, 1);
            // Counts each guest and what it hosts in turn. If A hosts 2 B and B hosts 3 C, then B
            // has 3 * (1 + 0) = 3 and A has 2 * (1 + 3) = 8.
            sum += each * (1 + CountNestedGuests(*node.type, known));
            if (sum > Most) FatalError("%s hosts more than %d units within each other\n", type.Name.c_str(), int(Most));
        }
    return count = sum;
}

}  // namespace

void CheckUnitTypeCycles() {
    // High and low links are searched separately, because a pair that leads up and back down again
    // is normal and would count as a circle in a joint search.
    CheckCycles("High states of unit types", [](const UnitType& type, auto&& visit) { visit(type.HighState); });
    CheckCycles("Low states of unit types", [](const UnitType& type, auto&& visit) { visit(type.LowState); });
    CheckCycles("Type changes of unit types",
                [](const UnitType& type, auto&& visit) { visit(type.ChangeTypeOnTechTarget); });
    // Each situation has its own two bits and so its own links. A pair in which one form goes up
    // and the other down for the same situation would keep ResolveStateForSituation running
    // forever.
    for (int shift = RetreatShift; shift <= AutoOnRestShift; shift += 2)
        CheckCycles("Situation shifts of unit types", [shift](const UnitType& type, auto&& visit) {
            const OrderKind order = GetStateSwitchOrder(type, shift);
            visit(order == otStateDown ? type.LowState : order == otStateUp ? type.HighState : nullptr);
        });
    CheckCycles("Hosted types of unit types", [](const UnitType& type, auto&& visit) {
        for (const UnitTypeCountList& list : type.HostingLists)
            for (const UnitTypeCountNode& node : list) visit(node.type);
    });
    // Must follow the search for circles of hosts: CountNestedGuests stores a count only when it
    // is complete, so a circle would recurse without end.
    std::vector<int64_t> nested(GetUnitTypeCount(), -1);
    for (const UnitType* type : UnitTypes()) CountNestedGuests(*type, nested);
}
