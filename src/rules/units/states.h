#pragma once

#include "rules/units/unit_type.h"
#include "state/units/order.h"

struct Unit;

// Orders that change a unit's form: otStateUp, otStateDown, or otNone when none is needed.
float GetStateSwitchTime(const UnitType& type, OrderKind change);
OrderKind GetStateSwitchOrder(const UnitType& type, int shift);  // a SituationShift
OrderKind GetAutoOnRestOrder(const UnitType& type);
OrderKind GetAutoOnMoveOrder(const UnitType& type);
OrderKind GetStateSwitchOrderTo(const UnitType& type, const UnitType& other);
// The form that a unit ends in, through several if need be.
UnitType* ResolveStateForSituation(UnitType& type, int shift);
UnitType* GetBaseStateType(UnitType& type);          // what a special state is a form of
float GetMovementSpeed(UnitType& type, int player);  // of the first form that can move
bool IsMobile(const UnitType& type);                 // perhaps in another form
bool CanFollowType(const UnitType& type, const UnitType& other);
int GetTerrainDomain(const UnitType& type);  // 1 land, 2 deep water, 0 neither
bool HasClassOnStateChain(const UnitType& type, int unitClass);
// Whether the other is the type itself or one of its forms.
bool IsStateVariantOf(const UnitType& type, const UnitType& other);
bool CanTurnInto(const UnitType& type, const UnitType& other);  // by changes of form and by research
// Whether the type or one of its forms is listed.
bool IsInTypeList(const UnitType& type, const UnitTypeCountList& list);

// Ends the load with the names when forms, or hosts, lead in a circle, or a type hosts too many within each other.
void CheckUnitTypeCycles();

// What a unit is in its present state.
UnitType* GetEffectiveType(const Unit& unit);
int GetEffectiveClass(const Unit& unit);
// While one lives, the calling thread sees the unit in its attack state.
class AssumeAttackState {
  public:
    explicit AssumeAttackState(const Unit& unit);
    ~AssumeAttackState();
    AssumeAttackState(const AssumeAttackState&) = delete;
    AssumeAttackState& operator=(const AssumeAttackState&) = delete;

  private:
    const Unit* m_outer;
};
