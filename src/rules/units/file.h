#pragma once

#include <cstdint>
#include <string_view>

#include "rules/units/unit_type.h"

class Parser;

// What the parts of the reader of "Units/Units.txt" share.

// A type that may be defined further down in the file: then its place is taken until its definition comes.
UnitType* ReferToUnitType(std::string_view name);

// The keywords behind [UNIT] "NAME", and what follows from them.
void ReadUnitBody(Parser& reader, UnitType& type);
void ReadUnitDeleteClause(Parser& reader, UnitType& type);
void ReadUnitResetClause(Parser& reader, UnitType& type);

uint32_t ComputeUnitTypesChecksum();
