#include "rules/level_rules.h"

LevelProgressionRules ProductionEfficiencyRules;
LevelProgressionRules TechLevelRules;
