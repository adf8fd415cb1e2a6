#pragma once

#include <vector>

struct Technology;

// A research queue names targets; what they still need is researched on the way.
using TechnologyList = std::vector<Technology*>;

// Everything in the order in which it will be researched.
TechnologyList ExpandResearchQueue(const TechnologyList& queue, int player);
TechnologyList ListChain(Technology& technology, int player);  // with what is missing before it

// Neither researched, nor a target, nor on the way to one.
bool IsNewTarget(const TechnologyList& queue, Technology& technology, int player);
void AddTechnologyToQueueIfNew(TechnologyList& queue, Technology& technology, int player);
void MoveResearchTargetToFront(TechnologyList& queue, Technology& technology, int player);
// With the targets that need it: else it would stay on the way to them.
void RemoveFromResearchQueue(TechnologyList& queue, Technology& technology, int player);

float GetRemainingResearchPoints(const Technology& technology, int player);
