#pragma once

#include <string>

// What scripts of the head world did, as every process carries it out.
void ApplyScriptMissionAction(const std::string& mission, int parameter, int value);
// An empty text takes the shown message away.
void ApplyScriptMessageAction(const std::string& text, bool dim, bool noOK, int position, int justify,
                              const std::string& portrait);
