#pragma once

#include <string_view>

struct Technology;

// For those who read technologies and draw them.

// A record with a new UID. It lives until FreeTechnologies, whatever list it is on.
Technology& NewTechnology(std::string_view name);
// Look-ups find it from now on.
void RegisterTechnology(Technology& technology);
// It is found by UID no longer, and by name only when it is on the list of removed ones.
void UnregisterTechnology(Technology& technology);
bool IsRemoved(const Technology& technology);  // by a later definition, though others may still name it
