/*
 * Reads the ImprovedBy and AddAffected clauses of definition files into a ModifierSet, and deletes
 * modifiers by the same scope words. ClauseReader takes the subject of a clause, then its AND
 * conditions, then one line or a block in braces. A plain line becomes a Modifier that starts as a
 * copy of the subject and is appended to the list of its family and property; Config and Radar
 * lines change the unit type instead, and picture lines are merged by technology. Words are tried
 * in a fixed order, so the order of the reads is the grammar.
 */
#include "rules/modifiers/reader.h"

#include <algorithm>

#include "core/failure.h"
#include "core/text/parser.h"
#include "core/text/text.h"
#include "graph/variants.h"
#include "rules/definition_files.h"
#include "rules/explosions/explosion_type.h"
#include "rules/missiles/missile_type.h"
#include "rules/models/unit_model.h"
#include "rules/modifiers/references.h"
#include "rules/modifiers/values.h"
#include "rules/technologies/registry.h"
#include "rules/units/unit_type.h"

// The 33rd AND of a clause is fatal, and so is the 33rd case of a Complex modifier.
constexpr size_t MaxConditions = 32;
constexpr size_t MaxCases = 32;
// Applies to the Time of a weapon that a unit carries: 200 in the text is stored as 1.
constexpr float LaunchTimeUnit = 0.005f;

static const char* const ValueOnlyForUnits =
    "VALUE keyword can by used only for AffectedBy Unit or ImprovedBy Unit modifiers\n";

// ---- Operations and conditions ----

static int ReadOperationBounds(Parser& reader, int plain, int withMin, int withMax, int withBoth, float& minBound,
                               float& maxBound) {
    // With both bounds Min has to come first: "Min 10 Max 50" sets both. After a leading Max
    // nothing looks for Min, which would then be read as the property.
    if (reader.MatchKeyword("Max")) {
        maxBound = reader.ReadFloat();
        return withMax;
    }
    if (!reader.MatchKeyword("Min")) return plain;
    minBound = reader.ReadFloat();
    if (!reader.MatchKeyword("Max")) return withMin;
    maxBound = reader.ReadFloat();
    return withBoth;
}

int ReadModifierOperation(Parser& reader, float& minBound, float& maxBound) {
    // Operations without bounds leave both at 0, so the operation alone tells whether a bound
    // counts.
    minBound = maxBound = 0;
    if (reader.MatchKeyword("Set")) {
        // Set Max and Set Min read no bound. Their one number is the operand, which the caller
        // reads after the property.
        if (reader.MatchKeyword("Max")) return SetMaxOperation;
        return reader.MatchKeyword("Min") ? SetMinOperation : SetOperation;
    }
    if (reader.MatchKeyword("Add"))
        return ReadOperationBounds(reader, AddOperation, AddMinOperation, AddMaxOperation, AddMinMaxOperation, minBound,
                                   maxBound);
    if (reader.MatchKeyword("Sub"))
        return ReadOperationBounds(reader, SubOperation, SubMinOperation, SubMaxOperation, SubMinMaxOperation, minBound,
                                   maxBound);
    if (reader.MatchKeyword("Multiply"))
        return ReadOperationBounds(reader, MultiplyOperation, MultiplyMinOperation, MultiplyMaxOperation,
                                   MultiplyMinMaxOperation, minBound, maxBound);
    if (reader.MatchKeyword("Complex")) return ComplexOperation;
    // Without an operation word the number is a factor: "Range 1.5" multiplies the range by 1.5.
    return reader.MatchKeyword("Delete") ? DeleteOperation : MultiplyOperation;
}

ModifierCondition ReadModifierCondition(Parser& reader, bool asksSelf) {
    ModifierCondition condition;
    condition.negate = reader.MatchKeyword("NOT");
    bool self = reader.MatchKeyword("self");
    bool target = reader.MatchKeyword("target");
    // The word for the side that is asked anyway changes nothing. When the clause asks about self,
    // only "target" turns to the other unit; otherwise only "self" does.
    condition.otherSide = asksSelf ? target : self;

    if (reader.MatchKeyword("Unit")) {
        condition.kind = UnitTechnologyCondition;
    } else if (reader.MatchKeyword("InRange")) {
        condition.kind = InRangeEnemyCondition;
        if (!reader.MatchKeyword("Enemy")) {
            condition.kind = InRangeFriendlyCondition;
            // Both words are optional and only skipped: own and allied missiles make the same
            // condition.
            reader.MatchKeyword("Allied");
            reader.MatchKeyword("Own");
        }
    } else if (reader.MatchKeyword("Explosion")) {
        condition.kind = ExplosionCondition;
    } else if (reader.MatchKeyword("Terrain")) {
        condition.kind = TerrainCondition;
    }

    std::string name = reader.ReadString();
    switch (condition.kind) {
        case TechnologyCondition:
        case UnitTechnologyCondition:
            condition.technology = FindTechnologyByName(name, true);
            break;
        case InRangeFriendlyCondition:
        case InRangeEnemyCondition:
            // Only the name is kept, since the missile type may be defined later in the files.
            condition.checkedName = RegisterCheckedMissileType(name).name;
            break;
        case ExplosionCondition:
            condition.explosion = FindExplosionTypeByName(name);
            break;
        case TerrainCondition:
            condition.terrainName = name;
            break;
    }
    return condition;
}

static std::vector<ModifierCondition> ReadConditions(Parser& reader, bool asksSelf) {
    std::vector<ModifierCondition> conditions;
    while (reader.MatchKeyword("AND")) {
        if (conditions.size() >= MaxConditions) FatalError("Too many ANDs in modifier.\n");
        conditions.push_back(ReadModifierCondition(reader, asksSelf));
    }
    return conditions;
}

// Gives an empty list or a single condition, never more.
std::vector<ModifierCondition> ReadUnlessClause(Parser& reader, bool asksSelf) {
    if (!reader.MatchKeyword("Unless")) return {};
    return {ReadModifierCondition(reader, asksSelf)};
}

// From the measure of the definition files to the property's own. Factors have none.
static void ConvertOperand(Modifier& modifier, float unit) {
    // Set, Add and Sub carry an amount, which is converted; a factor stays as it is, but its
    // bounds are amounts. With a unit of 0.005, "Add Max 200" with the operand 100 becomes 0.5
    // with the bound 1, while "Multiply Max 200" with 1.5 keeps 1.5 and also gets the bound 1.
    if (modifier.operation <= SubMinMaxOperation) modifier.value *= unit;
    modifier.minBound *= unit;
    modifier.maxBound *= unit;
}

// Reads on until a word is neither "case" nor "default". The first case that holds is the one that
// counts, so a default belongs at the end: it always holds, and cases after it would never get
// their turn.
std::vector<ModifierCase> ReadComplexCases(Parser& reader, float unit, bool asksSelf) {
    std::vector<ModifierCase> cases;
    for (;;) {
        ModifierCase entry;
        bool isCase = reader.MatchKeyword("case");
        if (isCase) entry.condition.push_back(ReadModifierCondition(reader, asksSelf));
        if (!reader.MatchKeyword("default") && !isCase) return cases;
        if (cases.size() >= MaxCases) FatalError("Too many cases in the complex modifier.\n");

        Modifier& modifier = entry.modifier;
        modifier.operation = ReadModifierOperation(reader, modifier.minBound, modifier.maxBound);
        if (reader.MatchKeyword("value")) {
            // Only a Unit condition names a technology for which the unit carries a number. A
            // default has no condition, so isCase must be tested before condition[0] is touched.
            if (!isCase || entry.condition[0].kind != UnitTechnologyCondition) FatalError("%s", ValueOnlyForUnits);
            // The carried number is multiplied by this 1, which ConvertOperand turns into the unit
            // for Set, Add and Sub. The carried number is thus converted along with it.
            modifier.value = 1;
            modifier.useTableValue = true;
        } else {
            modifier.value = reader.ReadFloat();
        }
        ConvertOperand(modifier, unit);
        if (isCase) {
            // The modifier takes over what its condition names; a "value" case needs the
            // technology to know which carried number is meant.
            const ModifierCondition& condition = entry.condition[0];
            modifier.technology = condition.technology;
            modifier.explosion = condition.explosion;
            modifier.checkedName = condition.checkedName;
            modifier.terrainName = condition.terrainName;
        }
        cases.push_back(std::move(entry));
    }
}

// ---- Clauses ----

namespace {

// What a clause depends on: its scope words and the quoted name.
struct ClauseSubject {
    bool unit = false;
    bool inRange = false;
    bool explosion = false;
    bool terrain = false;
    Modifier modifier;  // with the subject alone

    bool IsPlainTechnology() const { return !unit && !inRange && !explosion && !terrain; }
};

// The state of one clause while it is read. ImprovedBy and AddAffected fill the first fields by
// position, so these must keep their order. `type` stays null outside a unit type's definition.
struct ClauseReader {
    ModifierSet& set;
    Parser& reader;
    const char* unknownProperty;
    bool improves;
    ModifiedProperties properties;
    int iconFrame = 0;
    UnitType* type = nullptr;

    ClauseSubject subject{};
    std::vector<ModifierCondition> conditions{};
    bool asksSelf = true;

    void Read();
    void ReadSubject();
    ModifierFamily Family() const;
    void ReadLine();
    void ReadConfigLine();
    void ReadRadarLine();
    void ReadModifierLine();
    void ReadLooksLine(Modifier looks);
    void RequireUnitDefinition(const char* keyword);
    float UnitOf(const Modifier& modifier, int64_t property) const;
};

}  // namespace

// Every scope word is tried, so several may be set at once. InRange then goes before Terrain and
// Terrain before Explosion, and Family has to keep the same order, or a modifier would land in a
// list that doesn't fit its subject.
void ClauseReader::ReadSubject() {
    subject.unit = reader.MatchKeyword("Unit");
    subject.inRange = reader.MatchKeyword("InRange");
    // In an ImprovedBy clause the word isn't even tried, because no family is improved by
    // explosions.
    subject.explosion = !improves && reader.MatchKeyword("Explosion");
    subject.terrain = reader.MatchKeyword("Terrain");
    std::string name = reader.ReadString();
    if (subject.inRange) {
        subject.modifier.checkedName = RegisterCheckedMissileType(name).name;
    } else if (subject.terrain) {
        RegisterCheckedTerrainName(name);
        subject.modifier.terrainName = name;
    } else if (subject.explosion) {
        subject.modifier.explosion = FindExplosionTypeByName(name);
    } else {
        subject.modifier.technology = FindTechnologyByName(name, true);
    }
}

// The Unit scope counts only when none of the other three is set, and without any scope word the
// subject is researched technology.
ModifierFamily ClauseReader::Family() const {
    if (subject.inRange) return improves ? ImprovedByInRange : AffectedByInRange;
    if (subject.terrain) return improves ? ImprovedByTerrain : AffectedByTerrain;
    if (subject.explosion) return AffectedByExplosion;
    if (subject.unit) return improves ? ImprovedByUnit : AffectedByUnit;
    return improves ? ImprovedByTechnology : AffectedByTechnology;
}

void ClauseReader::Read() {
    ReadSubject();
    // Decides whom the conditions ask about when they name no side. ImprovedBy clauses ask about
    // the unit itself, and so do those for missiles in range and explosions. In the remaining
    // AddAffected clauses the opponent is asked, and "self" must be written to mean the affected
    // unit.
    asksSelf = improves || subject.inRange || subject.explosion;
    // Read once and then copied into each line of the block, so they hold for all of them.
    conditions = ReadConditions(reader, asksSelf);
    if (!reader.MatchChar('{')) {
        ReadLine();
        return;
    }
    // The closing brace is looked for only after a line, so a block needs at least one.
    do {
        if (reader.AtEnd()) FatalError("%s", unknownProperty);
        ReadLine();
    } while (!reader.MatchChar('}'));
}

void ClauseReader::ReadLine() {
    if (reader.MatchKeyword("Config"))
        ReadConfigLine();
    else if (reader.MatchKeyword("Radar"))
        ReadRadarLine();
    else
        ReadModifierLine();
}

// Once this returns, `type` isn't null and the subject is a technology, which the Config and Radar
// lines rely on without further tests.
void ClauseReader::RequireUnitDefinition(const char* keyword) {
    if (!improves) FatalError("\"%s\" TechMod is only valid for simple Unit ImprovedBy.\n", keyword);
    if (!type) FatalError("\"%s\" TechMod is only valid in UnitType definition.\n", keyword);
    if (!subject.IsPlainTechnology()) FatalError("\"%s\" TechMod is only valid for simple ImprovedBy.\n", keyword);
}

void ClauseReader::ReadConfigLine() {
    RequireUnitDefinition("Config");
    std::string name = reader.ReadString();
    WeaponConfig* config = FindWeaponConfig(*type, name);
    if (config) {
        WeaponConfigVariant variant{subject.modifier.technology, {}, {}};
        ReadWeaponEntries(reader, variant.weapons);
        // The newest variant goes to the front, so the variants stand in the reverse order of the
        // text.
        config->Variants.insert(config->Variants.begin(), std::move(variant));
    } else {
        config = &type->WeaponConfigs.emplace_back(name, reader, subject.modifier.technology);
    }
    // After an insertion the front is the variant just read. A config made in the other branch may
    // have no variants, hence the test.
    if (!config->Variants.empty()) config->Variants.front().conditions = conditions;
}

void ClauseReader::ReadRadarLine() {
    RequireUnitDefinition("Radar");
    const Technology* technology = subject.modifier.technology;
    // Two Radar lines with the same technology and conditions share an entry, which then holds two
    // references. Otherwise a new entry goes to the front, and the iterator must be taken from
    // insert, since the old one is no longer valid.
    auto entry = std::ranges::find_if(type->RadarEntries, [&](const RadarEntry& other) {
        return other.technology == technology && HasSameClauses(other, conditions);
    });
    if (entry == type->RadarEntries.end())
        entry = type->RadarEntries.insert(type->RadarEntries.begin(), {{}, subject.modifier.technology, conditions});
    entry->references.push_back(ReadRadarReference(reader));
}

static void CheckOperation(const Modifier& modifier, int64_t property) {
    if (modifier.operation == DeleteOperation && property != ModifierProperty)
        FatalError("Only \"Modifier\" option can use the \"Delete\" operation!\n");
}

// The factor from the text's measure to the stored one. A weapon's entries have a measure of their
// own, so the type's properties aren't consulted for them.
float ClauseReader::UnitOf(const Modifier& modifier, int64_t property) const {
    if (modifier.weapon) return property == TimeProperty ? LaunchTimeUnit : 1;
    auto found = std::ranges::find(properties, property, &ModifiedProperty::property);
    if (found != properties.end()) return found->unit;
    // The modifier is still read, with a unit of 1, but the text gets a report. An empty list
    // tells nothing about the type, and pictures and carried technologies have no measure, so
    // neither is reported.
    if (!properties.empty() && property < NumericPropertyCount)
        ReportIdleWord(reader, "A modifier of a value that such a type doesn't have");
    return 1;
}

// A line reads as an optional "Modify Weapon" with a name, the operation with its bounds, the
// property, the operand and an optional Unless. In "Add Max 50 Range 10" the bound 50 therefore
// comes before the property and the operand 10 after it.
void ClauseReader::ReadModifierLine() {
    Modifier modifier = subject.modifier;
    if (reader.MatchKeyword("Modify")) {
        reader.ExpectKeyword("Weapon");
        modifier.weapon = FindMissileTypeByName(reader.ReadString(), true);
    }
    modifier.operation = ReadModifierOperation(reader, modifier.minBound, modifier.maxBound);
    int64_t property = reader.ReadConstant(-1);
    // The property becomes an index into the set's lists, so it must lie between 0 and 18. An
    // unknown word ends the reading here.
    if (property < 0 || property >= ProjectedPropertyCount) FatalError("%s", unknownProperty);
    const float unit = UnitOf(modifier, property);
    if (modifier.weapon && property != LoadProperty && property != LaunchProperty && property != TimeProperty)
        FatalError("Only Launch, Load or Time can be modified for the referenced weapon %s\n",
                   modifier.weapon->Name.c_str());
    CheckOperation(modifier, property);
    if (property == MovieProperty && improves) {
        ReadLooksLine(std::move(modifier));
        return;
    }
    // The technology whose carried number changes stands between the property and the operand.
    if (property == ModifierProperty) modifier.tableTechnology = FindTechnologyByName(reader.ReadString(), true);

    // Stays 1 for Complex and Delete, which read no operand of their own, and for "value", which
    // multiplies the carried number by it.
    modifier.value = 1;
    if (modifier.operation == ComplexOperation) {
        modifier.cases = ReadComplexCases(reader, unit, asksSelf);
        for (const ModifierCase& entry : modifier.cases) CheckOperation(entry.modifier, property);
    } else if (reader.MatchKeyword("value")) {
        if (!subject.unit) FatalError("%s", ValueOnlyForUnits);
        modifier.useTableValue = true;
    } else if (modifier.operation != DeleteOperation) {
        modifier.value = reader.ReadFloat();
    }
    // The cases of a Complex modifier have been converted by ReadComplexCases already. Their
    // parent keeps its value, as its operation lies beyond the amounts, and its bounds are 0.
    ConvertOperand(modifier, unit);
    modifier.conditions = conditions;
    modifier.unless = ReadUnlessClause(reader, asksSelf);
    // Appended, so the list keeps the order of the text.
    set.List(Family(), int(property)).push_back(std::move(modifier));
}

// Other pictures once the technology is researched.
void ClauseReader::ReadLooksLine(Modifier looks) {
    if (subject.inRange || subject.terrain) FatalError("Image modifier not compartible with InRange\n");
    std::string file;
    bool isImageLine = reader.MatchKeyword("Image");
    if (isImageLine) {
        looks.icon = MakeImageVariants(reader.ReadString());
    } else {
        // The movie file may be left out. When it is given, one of its frames also serves as an
        // icon.
        if (reader.TryReadString(file)) {
            looks.movie = MakeMovieVariants(file);
            looks.movieIcon = std::make_shared<ImageVariants>(ImageVariantsFromMovieFrame(*looks.movie, iconFrame));
        }
        if (reader.MatchKeyword("Icon")) looks.icon = MakeImageVariants(reader.ReadString());
        if (reader.MatchKeyword("RoundIcon")) looks.roundIcon = MakeImageVariants(reader.ReadString());
    }
    if (reader.MatchKeyword("Model")) {
        file = reader.ReadString();
        looks.model = LoadModelSet(file, IsModelVariantFile(file));
    }
    looks.unless = ReadUnlessClause(reader, asksSelf);
    // The order matters: the round icon falls back on the icon, which may itself come from the
    // movie. A line with nothing but a movie thus gets all three from the same frame.
    if (!looks.icon) looks.icon = looks.movieIcon;
    if (!looks.roundIcon) looks.roundIcon = looks.icon;

    ModifierList& list = set.List(ImprovedByTechnology, MovieProperty);
    // A technology has one entry for its pictures, and later lines for it are merged into that
    // entry.
    auto known = std::ranges::find(list, looks.technology, &Modifier::technology);
    if (known == list.end()) {
        looks.conditions = conditions;
        // Unlike other modifiers, a new entry goes to the front of its list.
        list.insert(list.begin(), std::move(looks));
        return;
    }
    // Only what this line brought replaces the known pictures, so a line with just a Model leaves
    // the icons alone.
    if (looks.movieIcon) known->movieIcon = looks.movieIcon;
    if (looks.icon) known->icon = looks.icon;
    // On an Image line the round icon is merely the fallback from above and must not displace one
    // that was given on purpose.
    if (looks.roundIcon && !isImageLine) known->roundIcon = looks.roundIcon;
    if (looks.movie) known->movie = looks.movie;
    if (looks.model) known->model = looks.model;
}

// Reads one clause, after its opening keyword. Without a unit type, Config and Radar lines in it
// are fatal.
void ImprovedBy(ModifierSet& set, Parser& reader, int iconFrame, UnitType* type, ModifiedProperties properties) {
    ClauseReader{set, reader, "Unknown parameter in ImprovedBy\n", true, properties, iconFrame, type}.Read();
}

void AddAffected(ModifierSet& set, Parser& reader, ModifiedProperties properties) {
    ClauseReader{set, reader, "Unknown parameter in AddAffected\n", false, properties}.Read();
}

// The short form within a weapon config: a technology and the weapons that it brings. It takes no
// scope, and the new variant goes before the known ones.
void ReadWeaponConfigImprovedBy(Parser& reader, std::vector<WeaponConfigVariant>& variants) {
    if (reader.MatchKeyword("Unit") || reader.MatchKeyword("InRange"))
        FatalError("ImprovedBy Unit and ImprovedBy InRange are not allowed for Weapon Configs!\n");
    WeaponConfigVariant variant{FindTechnologyByName(reader.ReadString(), true), {}, {}};
    if (reader.MatchKeyword("Modify"))
        FatalError("Modify Weapon is not allowed for Weapon Configs! Place it after the configs definition.\n");
    ReadWeaponEntries(reader, variant.weapons);
    variants.insert(variants.begin(), std::move(variant));
}

// ---- Removal ----

static void DeleteModifiers(ModifierSet& set, Parser& reader, bool improves) {
    // The scope words are tried and ranked as in ClauseReader, so a deletion reaches the family
    // into which the same words would have put a modifier. Without "Unit", for instance, the
    // modifiers of ImprovedByUnit stay.
    bool unit = reader.MatchKeyword("Unit");
    bool inRange = reader.MatchKeyword("InRange");
    bool explosion = !improves && reader.MatchKeyword("Explosion");
    bool terrain = reader.MatchKeyword("Terrain");
    ModifierFamily family = improves ? ImprovedByTechnology : AffectedByTechnology;
    if (inRange)
        family = improves ? ImprovedByInRange : AffectedByInRange;
    else if (terrain)
        family = improves ? ImprovedByTerrain : AffectedByTerrain;
    else if (explosion)
        family = AffectedByExplosion;
    else if (unit)
        family = improves ? ImprovedByUnit : AffectedByUnit;

    // ALL empties the list of a single property, whatever its modifiers depend on. A name, by
    // contrast, is looked for under all properties of the family.
    if (reader.MatchKeyword("ALL")) {
        int64_t property = reader.ReadInt();
        if (property < 0 || property >= ProjectedPropertyCount) FatalError("There is no property %d\n", int(property));
        set.List(family, int(property)).clear();
        return;
    }
    std::string name = reader.ReadString();
    const Technology* technology = nullptr;
    const ExplosionType* explosionType = explosion ? FindExplosionTypeByName(name) : nullptr;
    if (!inRange && !terrain && !explosion) technology = FindTechnologyByName(name, true);
    for (ModifierList& list : set.lists[family])
        std::erase_if(list, [&](const Modifier& modifier) {
            // Missile types and terrains are still known by name at this point, so their names are
            // compared without regard to case. Technologies and explosions are compared by
            // pointer.
            if (inRange) return EqualNoCase(modifier.checkedName, name);
            if (terrain) return EqualNoCase(modifier.terrainName, name);
            return explosion ? modifier.explosion == explosionType : modifier.technology == technology;
        });
}

// Only modifiers read so far are removed; a later clause may add the same ones again.
void DeleteImprovedBy(ModifierSet& set, Parser& reader) { DeleteModifiers(set, reader, true); }
void DeleteAffectedBy(ModifierSet& set, Parser& reader) { DeleteModifiers(set, reader, false); }
