/*
 * Fills the global espionage rules from a text file, starting from the defaults in the struct, so
 * a missing file or action leaves those in force.
 */
#include "rules/espionage.h"

#include "core/failure.h"
#include "core/text/parser.h"

EspionageRules TheEspionageRules;

static const char* const ActionNames[EspionageActionCount] = {
    "RevealUnit", "RevealConstruction", "RevealProject", "StealTechnology", "RevealUnitInReserve", "RevealTechnology",
};

void LoadEspionageRules() {
    EspionageRules& rules = TheEspionageRules = {};
    Parser reader;
    if (!reader.OpenFile("espionage.txt")) return;
    // Lets the file write an action by name; ActionNames has to keep the order of the enum.
    for (int i = 0; i < EspionageActionCount; i++) reader.AddConstant(ActionNames[i], i);
    if (reader.MatchKeyword("EventProbability")) rules.EventProbability = reader.ReadFloat();
    while (reader.MatchKeyword("Action")) {
        int64_t action = reader.ReadInt();
        // The number indexes both arrays, so it is checked before use.
        if (action < 0 || action >= EspionageActionCount)
            FatalError("%s There is no espionage action %d\n", reader.Place().c_str(), int(action));
        reader.ExpectKeyword("weight");
        rules.weight[action] = int32_t(reader.ReadInt());
        reader.ExpectKeyword("success_rate");
        rules.success_rate[action] = int32_t(reader.ReadInt());
    }
}
