/*
 * Runs the loop over sections that the rule files share and gives errors the place where they
 * arose. The name of the definition being read is kept in one static string: ReadDefinitionName
 * sets it, DefinitionPlace copies it into its text, and ReadDefinitionFile clears it after each
 * section or error. The readers further down turn single words into checked numbers and flags.
 */
#include "rules/definition_files.h"

#include "core/log.h"
#include "core/text/parser.h"
#include "graph/variants.h"
#include "state/units/unit_class.h"

static std::string CurrentDefinition;

DefinitionPlace::DefinitionPlace(const Parser& reader) : text(reader.Place() + " ") {
    if (!CurrentDefinition.empty()) text += CurrentDefinition + ": ";
}

// A message that begins with a parenthesis is taken to name its place already, so an error that
// passes up through several USE levels can keep its first place.
static std::string NamePlace(const DefinitionPlace& place, const std::string& message) {
    return message.starts_with('(') ? message : place.text + message;
}

void CheckDefinition(const DefinitionPlace& place, const std::function<void()>& check) {
    try {
        check();
    } catch (const DataError& error) {
        throw DataError(NamePlace(place, error.what()));
    }
}

static void WarnOfUnknownWord(Parser& reader) {
    std::string word(reader.ReadWord());
    const std::string place = reader.Place();
    reader.Rewind();
    LogWarning("%s Unknown word %s: the rest of the file is skipped\n", place.c_str(), word.c_str());
}

void ReadDefinitionFile(Parser& reader, const std::function<void(Parser&)>& readIncluded,
                        const std::function<bool()>& section) {
    if (reader.Failed()) return;
    try {
        while (!reader.AtEnd() && !reader.MatchKeyword("[END]", false)) {
            if (reader.SkipConditionals()) continue;
            if (std::unique_ptr<Parser> included = reader.ReadUseDirective()) {
                readIncluded(*included);
            } else if (!section()) {
                WarnOfUnknownWord(reader);
                break;
            }
            // Without this, an error in the next section could be blamed on the definition just
            // finished.
            CurrentDefinition.clear();
        }
    } catch (const DataError& error) {
        std::string message = NamePlace(DefinitionPlace(reader), error.what());
        CurrentDefinition.clear();
        throw DataError(message);
    }
}

std::string ReadDefinitionName(Parser& reader) { return CurrentDefinition = reader.ReadString(); }

uint32_t ReadClass(Parser& reader) {
    int64_t unitClass = reader.ReadInt();
    if (unitClass < 0 || unitClass >= UnitClassCount) FatalError("There is no unit class %d\n", int(unitClass));
    return uint32_t(unitClass);
}

// The mask keeps the shift below 32, where it is defined: 3 gives 8, and 33 gives 2 just as 1
// does.
uint32_t ReadBit(Parser& reader) { return 1u << (reader.ReadInt() & 31); }

bool ReadFlag(Parser& reader) {
    bool flag = true;
    reader.TryReadBool(flag);
    return flag;
}

std::shared_ptr<ImageVariants> MakeImageVariants(const std::string& file) {
    return std::make_shared<ImageVariants>(file, IsVariantFile(file));
}

std::shared_ptr<MovieVariants> MakeMovieVariants(const std::string& file) {
    return std::make_shared<MovieVariants>(file, IsVariantFile(file));
}
