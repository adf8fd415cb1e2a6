#include "rules/espionage.h"

EspionageRules TheEspionageRules;
