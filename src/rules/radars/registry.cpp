/*
 * Reads radar definitions into RadarType objects, keeps them for lookup by name and in file order,
 * and writes them into checksum streams. LoadRadarTypes drops the old set, then walks the
 * sections: templates gather in a vector that lives for one load, radars go into the shared list
 * and name map. Both kinds get their object from NewRadarType, so the slots own them and
 * everything else holds plain pointers. Unit types that a radar detects stay as names until
 * LinkDetectableTypes resolves them, which needs the unit types to be known.
 */
#include "rules/technologies/registry.h"

#include <algorithm>
#include <memory>
#include <unordered_map>

#include "core/failure.h"
#include "core/files/crc32.h"
#include "core/files/data_checksums.h"
#include "core/memory/bit_stream.h"
#include "core/text/definition_format.h"
#include "graph/variants.h"
#include "rules/definition_files.h"
#include "rules/definition_parts.h"
#include "rules/modifiers/reader.h"
#include "rules/modifiers/references.h"
#include "rules/modifiers/values.h"
#include "rules/radars/radar_type.h"
#include "rules/units/unit_type.h"
#include "state/map/map_struct.h"

// Templates and radars of a load.
constexpr size_t MaxRadarTypes = 127;
// Owns templates and radars alike. The unique_ptrs keep each object at its address while the
// vector grows, so plain pointers stay valid until FreeRadarTypes.
static std::vector<std::unique_ptr<RadarType>> RadarTypeSlots;
// Radars only, in the order they were first defined. With one template read before the first
// radar, that radar has index 0 here but PoolIndex 1.
static std::vector<RadarType*> ListedRadarTypes;
static std::unordered_map<std::string, RadarType*> RadarTypesByName;

const std::vector<RadarType*>& RadarTypes() { return ListedRadarTypes; }

// Only makes the object. Putting it into the list, the map or the templates is left to the caller.
static RadarType& NewRadarType(std::string_view name) {
    if (RadarTypeSlots.size() >= MaxRadarTypes) FatalError("Too many radar types! Max = %d\n", int(MaxRadarTypes) + 1);
    RadarType& radar = *RadarTypeSlots.emplace_back(std::make_unique<RadarType>());
    radar.name = name.substr(0, 63);
    radar.PoolIndex = int(RadarTypeSlots.size()) - 1;
    return radar;
}

// Invalidates every RadarType pointer handed out before, those in radar references included.
void FreeRadarTypes() {
    ListedRadarTypes.clear();
    RadarTypesByName.clear();
    RadarTypeSlots.clear();
}

// Matches case exactly and finds radars only, not templates. Even with `fatal` the result can be
// null: when missing names are tolerated, the first listed radar stands in, and there may be none.
RadarType* FindRadarTypeByName(std::string_view name, bool fatal) {
    auto found = RadarTypesByName.find(std::string(name));
    if (found != RadarTypesByName.end()) return found->second;
    if (!fatal) return nullptr;
    if (MissingNamesTolerated) return ListedRadarTypes.empty() ? nullptr : ListedRadarTypes.front();
    WriteInfoDump("Radar not found");
    FatalError("Radar not found %s\n", std::string(name).c_str());
}

// The name is resolved at once, so radars have to be loaded before anything that refers to them.
RadarReference ReadRadarReference(Parser& reader) {
    RadarReference reference;
    reference.radar = FindRadarTypeByName(reader.ReadString(), true);
    reference.DefaultOff = reader.MatchKeyword("DefaultOff");
    return reference;
}

// Inserting at the front undoes the reversal made by ReadCanDetect: a file that lists A, then B
// gives the names B, A and the types A, B. The list and the bit set are filled together because
// CanDetectClass asks the one and CanDetectUnitType the other.
void LinkDetectableTypes(RadarType& radar) {
    for (const std::string& name : radar.CanDetectNames) {
        UnitType* type = FindUnitTypeByName(name, true);
        radar.detectableTypes.insert(radar.detectableTypes.begin(), MakeUnitTypeCount(type));
        radar.detectableTypeSet.set(GetGlobalTypeIndex(*type));
    }
    // Emptied so that a second call doesn't add the same types again.
    radar.CanDetectNames.clear();
}

// Order counts: the same clauses in another order are not the same.
bool HasSameClauses(const RadarEntry& entry, const std::vector<ModifierCondition>& clauses) {
    return std::ranges::equal(entry.clauses, clauses, IsSame);
}

// ---- "Units/Radars.txt" ----

using RadarTemplates = std::vector<RadarType*>;

static void ReadCanDetect(Parser& reader, RadarType& radar) {
    std::string name;
    // A string is the name of a unit type and is kept for later; anything else is read as a class
    // and takes effect at once.
    if (reader.TryReadString(name))
        radar.CanDetectNames.insert(radar.CanDetectNames.begin(), name);
    else
        radar.CanDetect[ReadClass(reader)] = true;
}

// Takes back single entries, which is of use after MODIFY or after a template was copied. A unit
// type is removed by name, so this works on names that are not linked yet.
static void ReadDelete(Parser& reader, RadarType& radar) {
    if (reader.MatchKeyword("ImprovedBy")) {
        DeleteImprovedBy(GetOrMake(radar.Modifiers), reader);
    } else if (reader.MatchKeyword("AffectedBy")) {
        DeleteAffectedBy(GetOrMake(radar.Modifiers), reader);
    } else if (reader.MatchKeyword("CanDetect")) {
        std::string name;
        if (reader.TryReadString(name))
            std::erase(radar.CanDetectNames, name);
        else
            radar.CanDetect[ReadClass(reader)] = false;
    } else if (reader.MatchKeyword("GlobalShowType")) {
        // Clears one bit and keeps the others: 6 without bit 2 leaves 4.
        radar.GlobalShowType &= ~ReadBit(reader);
    } else if (reader.MatchKeyword("DoNotShow")) {
        // The flag is stored the other way round, so deleting DoNotShow means showing.
        radar.shown = true;
    } else {
        FatalError(
            "Delete can be followed only by ImprovedBy, AffectedBy, CanDetect, DoNotShow or GlobalShowType in "
            "radar %s\n",
            radar.name.c_str());
    }
}

static void ReadReset(Parser& reader, RadarType& radar) {
    if (reader.MatchKeyword("ImprovedBy")) {
        GetOrMake(radar.Modifiers).ClearImprovedBy();
    } else if (reader.MatchKeyword("AffectedBy")) {
        GetOrMake(radar.Modifiers).ClearAffectedBy();
    } else if (reader.MatchKeyword("CanDetect")) {
        // Classes, names and linked types all feed detection, so all four containers have to be
        // emptied together.
        radar.CanDetect.fill(false);
        radar.CanDetectNames.clear();
        radar.detectableTypes.clear();
        radar.detectableTypeSet.reset();
    } else if (reader.MatchKeyword("GlobalShowType")) {
        radar.GlobalShowType = 0;
    } else {
        FatalError("Reset can be followed only by ImprovedBy, AffectedBy, CanDetect or GlobalShowType in radar %s\n",
                   radar.name.c_str());
    }
}

// What ImprovedBy and AffectedBy are told a radar has. GetBaseValue knows the same two, so a new
// property needs a case there too.
static constexpr ModifiedProperty PropertiesOfRadars[] = {{RangeProperty}, {MaxElevationProperty}};

// `Type` has no row here because it needs the templates, which a row isn't given; ReadRadarBody
// handles it.
static const DefinitionFormat<RadarType> RadarFormat{
    {"Icon", [](Parser& reader, RadarType& radar) { radar.icon = MakeImageVariants(reader.ReadString()); }},
    {"DoNotShow", [](Parser& reader, RadarType& radar) { radar.shown = !ReadFlag(reader); }},
    {"PreciseTargeting", &RadarType::PreciseTargeting},
    {"CanCalculateLaunchPosition", &RadarType::CanCalculateLaunchPosition},
    {"CanSeeUnderIce", &RadarType::CanSeeUnderIce},
    {"CanDetect", ReadCanDetect},
    {"Range", &RadarType::Range},
    DefinitionFormat<RadarType>::Row::Idle("MinRange", &RadarType::MinRange),
    DefinitionFormat<RadarType>::Row::Idle("Sector", &RadarType::Sector),
    {"RadarColor",
     [](Parser& reader, RadarType& radar) {
         // Four numbers in the order red, green, blue, alpha.
         for (float* component : {&radar.RadarColor.r, &radar.RadarColor.g, &radar.RadarColor.b, &radar.RadarColor.a})
             *component = reader.ReadFloat();
     }},
    DefinitionFormat<RadarType>::Row::Idle("Precision", &RadarType::Precision),
    {"MaxHeight", &RadarType::MaxHeight},
    {"GlobalShowType", [](Parser& reader, RadarType& radar) { radar.GlobalShowType |= ReadBit(reader); }},
    {"Tech", [](Parser& reader, RadarType& radar) { radar.Tech = FindTechnologyByName(reader.ReadString(), true); }},
    {"delete", ReadDelete},
    {"reset", ReadReset},
    {"ImprovedBy",
     [](Parser& reader, RadarType& radar) {
         ImprovedBy(GetOrMake(radar.Modifiers), reader, 0, nullptr, PropertiesOfRadars);
     }},
    {"AffectedBy",
     [](Parser& reader, RadarType& radar) { AddAffected(GetOrMake(radar.Modifiers), reader, PropertiesOfRadars); }},
};

// A radar takes the sensing and the looks of a template, not its numbers.
static void CopyTemplate(RadarType& radar, const RadarType& source) {
    // Overwrites rather than merges: lines above `Type` lose these fields, lines below it refine
    // the copy, and a second `Type` replaces what the first one gave. Icon, ranges, technology and
    // modifiers stay as they were.
    radar.shown = source.shown;
    radar.PreciseTargeting = source.PreciseTargeting;
    radar.CanCalculateLaunchPosition = source.CanCalculateLaunchPosition;
    radar.CanSeeUnderIce = source.CanSeeUnderIce;
    radar.RadarColor = source.RadarColor;
    radar.CanDetect = source.CanDetect;
    radar.CanDetectNames = source.CanDetectNames;
    radar.GlobalShowType = source.GlobalShowType;
}

// Without templates `Type` finds none: they don't build on each other.
static void ReadRadarBody(Parser& reader, RadarType& radar, const RadarTemplates* templates) {
    // Goes on until a word fits nothing here. That word is left unread for whoever reads the next
    // section.
    for (;;) {
        if (reader.SkipConditionals() || RadarFormat.ReadOne(reader, radar)) continue;
        if (!reader.MatchKeyword("Type")) break;
        std::string name = reader.ReadString();
        const RadarType* source = templates ? FindByName(*templates, name, &RadarType::name) : nullptr;
        if (!source) FatalError("Radar Type not found - %s\n", name.c_str());
        CopyTemplate(radar, *source);
    }
    // Checked after the whole body, since the two flags may come in either order or from a
    // template.
    if (!radar.PreciseTargeting) radar.CanCalculateLaunchPosition = false;
}

// A redefinition starts from defaults, and only the name and the pool index survive. The new state
// is moved into the same object, so pointers to it from the list, the map and the references
// remain good.
static void InitRadarType(Parser& reader, RadarType& radar, const RadarTemplates* templates) {
    RadarType fresh;
    fresh.name = std::move(radar.name);
    fresh.PoolIndex = radar.PoolIndex;
    radar = std::move(fresh);
    ReadRadarBody(reader, radar, templates);
    // Radars need a technology only once a template has been read. Templates themselves come with
    // a null pointer and are exempt.
    if (templates && !templates->empty() && !radar.Tech)
        FatalError("No technology assigned for %s\n", radar.name.c_str());
    if (!radar.icon) radar.icon = MakeImageVariants("Units/Images/Radar/Air_Detection.png");
}

// A known name followed by MODIFY keeps its values and changes what the body mentions. A known
// name alone is read from scratch, and a new name makes a new radar.
static void ReadRadarDefinition(Parser& reader, RadarTemplates& templates) {
    std::string name = ReadDefinitionName(reader);
    RadarType* radar = FindRadarTypeByName(name, false);
    if (radar && reader.MatchKeyword("MODIFY")) {
        ReadRadarBody(reader, *radar, &templates);
    } else if (radar) {
        InitRadarType(reader, *radar, &templates);
    } else {
        radar = &NewRadarType(name);
        InitRadarType(reader, *radar, &templates);
        // Only new radars get here, so a redefined one keeps its place in the list and isn't
        // entered twice.
        ListedRadarTypes.push_back(radar);
        RadarTypesByName.emplace(radar->name, radar);
    }
}

// Reading a template again changes it in place, but radars that already copied it keep the old
// values.
static void ReadRadarTemplate(Parser& reader, RadarTemplates& templates) {
    std::string name = ReadDefinitionName(reader);
    RadarType* radar = FindByName(templates, name, &RadarType::name);
    if (!radar) templates.push_back(radar = &NewRadarType(name));
    InitRadarType(reader, *radar, nullptr);
}

// The constants are registered first because the sections use them. An included file passes
// through here again with the same templates, so what it defines serves the sections after the
// include.
static void ReadRadarFile(Parser& reader, RadarTemplates& templates) {
    RegisterProjectedPropertyNames(reader);
    RegisterUnitClassConstants(reader);
    RegisterRangeCategories(reader);
    ReadDefinitionFile(
        reader, [&](Parser& included) { ReadRadarFile(included, templates); },
        [&] {
            if (reader.MatchKeyword("[TYPE]"))
                ReadRadarTemplate(reader, templates);
            else if (reader.MatchKeyword("[RADAR]"))
                ReadRadarDefinition(reader, templates);
            else
                return false;
            return true;
        });
}

// The order of the writes is part of the checksum, so moving one changes the result. Icon, colour,
// `shown` and GlobalShowType are left out and can differ without being noticed.
static void SerializeRadarType(const RadarType& radar, BitStream& stream) {
    stream.WriteString(radar.name);
    stream.WriteBit(radar.PreciseTargeting);
    stream.WriteBit(radar.CanCalculateLaunchPosition);
    stream.WriteBit(radar.CanSeeUnderIce);
    for (bool detects : radar.CanDetect) stream.WriteBit(detects);
    for (const UnitTypeCountNode& node : radar.detectableTypes) stream.WriteUInt32(node.type->UnitClass);
    for (const std::string& name : radar.CanDetectNames) stream.WriteString(name);
    for (float value : {radar.Range, radar.MinRange, radar.Sector, radar.Precision, radar.MaxHeight})
        stream.WriteFloatMilli(value);
    if (radar.Tech) stream.WriteUInt16(radar.Tech->uid);
    if (radar.Modifiers) Write(*radar.Modifiers, stream);
}

// Technologies have to be loaded before, because `Tech` is looked up while reading. The template
// vector ends with this call, but the template objects stay in their slots.
void LoadRadarTypes(Parser& reader) {
    FreeRadarTypes();
    RadarTemplates templates;
    ReadRadarFile(reader, templates);

    BitStream stream;
    // Templates aren't listed, so they count only through what radars copied. No unit type is
    // linked yet at this point, so detected types enter by name.
    for (const RadarType* radar : ListedRadarTypes) SerializeRadarType(*radar, stream);
    LoadedChecksums[RadarTypeChecksum] = ComputeBitStreamCrc(stream);
}

// References are written by the radar's name, so `radar` must not be null here. DefaultOff doesn't
// enter the stream.
void SerializeRadarEntry(const RadarEntry& entry, BitStream& stream) {
    if (entry.technology) stream.WriteUInt16(entry.technology->uid);
    for (const ModifierCondition& clause : entry.clauses) Write(clause, stream);
    for (const RadarReference& reference : entry.references) stream.WriteString(reference.radar->name);
}
