/*
 * Reads a table of cities from a parser and writes a map's cities as one.
 */
#pragma once

#include <string>
#include <vector>

#include "state/map/city.h"

class FileStruct;
class Parser;
struct MapStruct;

CityList ReadCityList(Parser& reader, bool withUnits, const std::vector<std::string>& modelFolders);
void WriteCityList(const MapStruct& map, FileStruct& file, bool forSave);
