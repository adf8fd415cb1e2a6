#pragma once

#include <cstdint>
#include <string_view>

#include "state/technology.h"

// Reads "model_info.txt", "tech.txt" and "Tech_faction.txt", then the rules of production, levels and espionage.
void LoadTechnologies();
void FreeTechnologies();

// Without regard to letter case. A missing one is null, or fatal if asked for.
Technology* FindTechnologyByName(std::string_view name, bool fatal);
Technology* FindTechnologyClassByName(std::string_view name, bool fatal);  // a [UNIT_CLASS]
Technology* FindTechnologyClassFor(int unitClass);                         // the one of that class, or null
Technology* FindTechnologyByUID(uint16_t uid, bool fatal);
bool IsTechnologyType(const Technology* technology);

// A record with a new UID. It lives until FreeTechnologies, whatever list it is on.
Technology& NewTechnology(std::string_view name);
// Look-ups find it from now on.
void RegisterTechnology(Technology& technology);
// It is found by UID no longer, and by name only when it is on the list of removed ones.
void UnregisterTechnology(Technology& technology);
bool IsRemoved(const Technology& technology);  // by a later definition, though others may still name it

void Localize(Technology& technology);
void RelocalizeTechnologyNames();

void AddPrerequisite(Technology& technology, Technology& prerequisite, bool hidden);
// In front of `before` when that is a successor already, else at the end.
void AddSuccessorBefore(Technology& technology, Technology& child, bool hidden, const Technology* before);
bool RemoveTechnologyLink(TechnologyLinkList& list, const Technology* technology);
