#include "core/unbuilt.h"

#include "core/color.h"
#include "nav/route.h"
#include "units/city_unit.h"
#include "units/command_panel.h"
#include "units/contact_pass.h"
#include "units/contact_schedule.h"
#include "units/contacts.h"
#include "units/cursor_orders.h"
#include "units/distortion_table.h"
#include "units/dummy_units.h"
#include "units/explosion_hit.h"
#include "units/firing.h"
#include "units/formation.h"
#include "units/hosting.h"
#include "units/motion.h"
#include "units/order_forms.h"
#include "units/order_steps.h"
#include "units/orders.h"
#include "units/position_checksum.h"
#include "units/range_displays.h"
#include "units/range_radii.h"
#include "units/reactions.h"
#include "units/selection_group.h"
#include "units/siege.h"
#include "units/sighting_notices.h"
#include "units/step_tools.h"
#include "units/supply.h"
#include "units/target_search.h"
#include "units/traversal.h"
#include "units/unit.h"
#include "units/unit_copy.h"
#include "units/unit_damage.h"
#include "units/unit_display.h"
#include "units/unit_forms.h"
#include "units/unit_group.h"
#include "units/unit_ids.h"
#include "units/unit_life.h"
#include "units/unit_order.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"
#include "units/unit_reach.h"
#include "units/unit_removal.h"
#include "units/unit_stock.h"
#include "units/unit_tick.h"
#include "units/unit_visibility.h"
#include "units/weapon_choice.h"
#include "units/weapon_ranges.h"

void UpdateCoverageRequirements() { UNBUILT(); }
void RecordLaunchFromOrder(Unit&, int64_t, const Unit&) { UNBUILT(); }
void RecordLaunchAtPoint(Unit&, int64_t, const GlobePoint&) { UNBUILT(); }
void EstimateOrderTimes(const Unit&, std::list<UnitOrder>&) { UNBUILT(); }
void HandOverGroupBoarding(Unit&, Unit&) { UNBUILT(); }
void SendToServicePoint(Unit&, uint8_t) { UNBUILT(); }
std::string DescribeOrder(const UnitOrder&, Color&, UnitType*&, const Unit&, bool) {
    UNBUILT();
    return {};
}
void RegisterAttacks(Unit&, bool, UnitGroup*, Unit*, int, int64_t) { UNBUILT(); }
void RegisterAttacker(Unit&, Unit&, Unit*) { UNBUILT(); }
void NoteAttacker(Unit&, Unit&, Unit*) { UNBUILT(); }
void SpreadAttackNotice(Unit&, Unit&, MissileType*) { UNBUILT(); }
bool HasHostileIntentToward(const Unit&, int) {
    UNBUILT();
    return {};
}
void FindSiegeDeployPoint(const Unit&, const GlobePoint&, const GlobePoint&, GlobePoint&) { UNBUILT(); }
void RequestResupply(Unit&, bool) { UNBUILT(); }
void RestockFromStockpile(Unit&, const MissileLoadEntry&) { UNBUILT(); }
void ResupplySelectedUnits() { UNBUILT(); }
void FillSelectedHosts() { UNBUILT(); }
void RecallForSelectedUnits() { UNBUILT(); }
void ResetWarPlanState(Unit&, bool) { UNBUILT(); }
void RedistributeGroupTargets(UnitGroup&) { UNBUILT(); }
void GetSiegeStrengthValues(const Unit&, int, SiegeStrength&) { UNBUILT(); }
void AdvanceContactChains(size_t, size_t) { UNBUILT(); }
