#pragma once

#include <vector>

struct Technology;

// A research queue names targets; what they still need is researched on the way.
using TechnologyList = std::vector<Technology*>;
bool Holds(const TechnologyList& list, const Technology* technology);

// Everything in the order in which it will be researched.
TechnologyList ExpandResearchQueue(const TechnologyList& queue, int player);
TechnologyList ListChain(Technology& technology, int player);  // with what is missing before it

// The queue holds something, and the technology is neither researched, nor a target, nor on the way to one.
bool CanQueueAsNewChain(const TechnologyList& queue, Technology& technology, int player);
void AddTechnologyToQueueIfNew(TechnologyList& queue, Technology& technology, int player);
void MoveResearchTargetToFront(TechnologyList& queue, Technology& technology, int player);
// With the targets that only it needed. What other targets need is still researched on the way to them.
void RemoveFromResearchQueue(TechnologyList& queue, Technology& technology, int player);

float GetRemainingResearchPoints(const Technology& technology, int player);
