#pragma once

#include <cstdint>
#include <string_view>

#include "core/expressions/expression.h"

// The properties and functions that every script knows. Within SELECT there are more, about the unit it looks at.

constexpr int64_t FirstBuiltinFunction = 0x7FFFFF55;
constexpr int64_t FirstBuiltinProperty = 0x7FFFFFD3;
constexpr size_t MaxCallArguments = 32;

bool IsBuiltinFunction(int64_t id);
bool IsBuiltinProperty(int64_t id);
// Whatever the letter case: among those of a selection, or among the others.
int64_t FindBuiltinFunction(std::string_view name, bool ofSelection);  // -1 for none
int64_t FindBuiltinProperty(std::string_view name, bool ofSelection);  // 0 for none

ExprTypes GetBuiltinTypes(int64_t id, const ExprNode::List& arguments, bool withElement = false);
bool ChangesFirstArgument(int64_t id);
// They never fail: what they can't answer gives a default, or no value.
ExprValue CallBuiltinFunction(int64_t id, const ExprNode::List& arguments);

ScriptVariableType GetPropertyType(int64_t id);
ExprValue GetProperty(int64_t id);
