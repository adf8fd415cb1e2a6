#pragma once

// What the session calls before its neighbours declare it.
#include <string>
extern std::string CurrentTutorialMission, NextTutorialMission;
