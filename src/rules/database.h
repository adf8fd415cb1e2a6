#pragma once

class Parser;
struct DefinitionPlace;
struct MissileType;

// The readers of the unit database, in the order in which LoadUnitTypes runs them.
void LoadMissileTypes(Parser& reader);
void LoadUnitFile(Parser& reader);

// Where the missile type was defined, for what is checked later in the load.
const DefinitionPlace& PlaceOf(const MissileType& type);
