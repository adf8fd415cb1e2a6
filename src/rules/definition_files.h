#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "core/failure.h"

class Parser;
struct ImageVariants;
struct MovieVariants;

// What the rule files have in common.

// Reads a file's sections up to [END], with conditions and USE between them. `section` reads one, and gives false for a
// word that begins none: it ends the file, which the log tells. Errors of the load that don't name their place get the
// file, the line and the definition.
void ReadDefinitionFile(Parser& reader, const std::function<void(Parser&)>& readIncluded,
                        const std::function<bool()>& section);

// The quoted name of a definition. Errors name it until the next one.
std::string ReadDefinitionName(Parser& reader);

uint32_t ReadClass(Parser& reader);  // a unit class, 0 to 9; another number ends the load
uint32_t ReadBit(Parser& reader);    // the bit of a number or constant
bool ReadFlag(Parser& reader);       // true, unless a word says otherwise

// Where the definition that is being read stands, for what can only be checked once the whole file is read.
struct DefinitionPlace {
    explicit DefinitionPlace(const Parser& reader);
    std::string text;
};
// Errors of the check get the place.
void CheckDefinition(const DefinitionPlace& place, const std::function<void()>& check);

// Images and animations by file name; the file may describe variants for factions.
std::shared_ptr<ImageVariants> MakeImageVariants(const std::string& file);
std::shared_ptr<MovieVariants> MakeMovieVariants(const std::string& file);

template <class Record>
Record* FindByName(const std::vector<Record*>& records, std::string_view name, std::string Record::*field) {
    for (Record* record : records)
        if (record->*field == name) return record;
    return nullptr;
}
