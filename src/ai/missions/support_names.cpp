/*
 * Ties the names of support and nuclear types to their numbers and makes unit types agree with the
 * strategies that use them. The names become parser constants whose value is the index in the type
 * table. The check walks the invasion support of every strategy and patches the unit types
 * themselves, so it needs strategies and unit types to be loaded.
 */
#include "ai/missions/support_names.h"

#include "ai/plans/tools.h"
#include "ai/strategy/definition.h"
#include "ai/unit_roles.h"
#include "core/log.h"
#include "core/text/parser.h"
#include "rules/units/unit_type.h"

void RegisterAITypeConstants(Parser& reader) {
    for (int type = 0; type < SupportTypeCount(); type++) reader.AddConstant(AISupport.types[type].name, type);
    for (int type = 0; type < NuclearTypeCount(); type++) reader.AddConstant(AINuclearTypes[type].name, type);
}

static void CheckGroups(const AIStrategyDef& definition, int supportType, const AIGroupList& groups) {
    for (const AIGroupEntry& group : groups) {
        for (UnitType* type : group.composition->LeadingMember().types) {
            if (ServesSupportType(*type, supportType)) continue;
            LogWarning("AI Strategy %s: Composition %s missing support type %s for unit type %s\n",
                       definition.name.c_str(), group.composition->name.c_str(),
                       AISupport.types[supportType].name.c_str(), type->Name.c_str());
            // Support types are bit positions: type 3 adds 8. Both masks get the bit, and the
            // change holds for the unit type as a whole, not just for this strategy.
            type->SupportType.any |= 1u << supportType;
            type->SupportType.own |= 1u << supportType;
        }
    }
}

void CheckCompositionSupportTypes() {
    for (const AIStrategyDef& definition : AIStrategyDefs) {
        const AISupportTable& table = definition.InvasionSupport;
        for (int type = 0; type < SupportTypeCount(); type++) {
            for (bool overWater : {false, true}) CheckGroups(definition, type, table.Row(type, overWater).groups);
            for (bool overWater : {false, true})
                for (const AIComplementRule& rule : table.Row(type, overWater).complements)
                    CheckGroups(definition, type, rule.groups);
        }
    }
}
