#pragma once

#include "core/expressions/expression.h"

// What scripts do with sets: lists of values of one type. A tolerant comparison allows for rounding and letter case.

// An empty set takes the type of the value, else the value that of the set.
void AppendToSet(ExprValue& set, ExprValue element);
bool SetContains(const ExprValue& set, const ExprValue& element, bool tolerant = false);
// With firstOnly one element goes for each of the others.
void RemoveFromSet(ExprValue& set, const ExprValue& others, bool firstOnly);
int RemoveDuplicates(ExprValue& set, bool tolerant);  // gives how many went

// Sets of different types give an empty one.
ExprValue Union(const ExprValue& a, const ExprValue& b, bool tolerant);
ExprValue Intersection(const ExprValue& a, const ExprValue& b, bool tolerant);  // in the order of b
ExprValue SymmetricDifference(const ExprValue& a, const ExprValue& b, bool tolerant);
