/*
 * Builds the technology tree from text files. Sections are read into Technology objects first,
 * with relatives kept as names because they may be defined further down. Link then turns the names
 * into pointers, and Inheritance hands streams, levels and types down from prerequisites. The
 * checksum follows, as it covers links and inherited values. Results go into the shared
 * Technologies table, and Places keeps where each definition stood until circles have been ruled
 * out.
 */
#include <algorithm>
#include <cmath>
#include <unordered_map>

#include "core/failure.h"
#include "core/files/crc32.h"
#include "core/files/data_checksums.h"
#include "core/files/factions.h"
#include "core/memory/bit_stream.h"
#include "core/text/definition_format.h"
#include "core/text/text.h"
#include "graph/lazy_image.h"
#include "graph/movie.h"
#include "rules/achievement_names.h"
#include "rules/blocked_zone_types.h"
#include "rules/definition_files.h"
#include "rules/espionage.h"
#include "rules/level_rules.h"
#include "rules/technologies/registry.h"
#include "state/map/map_struct.h"
#include "state/units/unit_class.h"

// Used for the Points row only. The two constants below are assigned directly and are not scaled.
constexpr float PointsPerWritten = 0.01f;
constexpr float RemovedPoints = 2147483648.0f;  // out of everybody's reach
constexpr float DefconPoints = 900;

// ---- Keywords of a definition ----

static std::string ReadText(Parser& reader) {
    // Recoded right here so that names from a file are compared and stored in one encoding. Read
    // names with this and not with ReadString alone.
    std::string text = reader.ReadString();
    reader.RecodeText(text);
    return text;
}

static std::string ReadKey(Parser& reader) { return ReadText(reader).substr(0, Technology::MaxNameLength); }

// Searches the types read so far, so a [TYPE] section has to stand above the technologies that use
// it. Case is ignored. When missing names are tolerated the result can be null, which the `Type`
// row checks.
static Technology* FindTypeTechnology(const std::string& name) {
    for (Technology* type : Technologies.types)
        if (EqualNoCase(type->name, name)) return type;
    if (MissingNamesTolerated) return Technologies.types.empty() ? nullptr : Technologies.types.front();
    WriteInfoDump("Technology Type not found");
    FatalError("Technology Type not found %s\n", name.c_str());
}

// `Before` names another successor of the parent, in front of which this technology goes. The two
// options are read in a fixed order: Before, then HideLink.
static void ReadParent(Parser& reader, Technology& technology) {
    PendingTechnologyLink link{ReadText(reader), {}, false};
    if (reader.MatchKeyword("Before")) link.before = ReadText(reader);
    link.hidden = reader.MatchKeyword("HideLink");
    technology.pendingParents.push_back(link);
}

// Each line adds one bit, and the three words clear them all. Zone types count from 1, so type 3
// sets bit 2, which is 4. The mask survives a redefinition, so clearing is the way to take it
// back.
static void ReadResetBlockedZone(Parser& reader, Technology& technology) {
    if (reader.MatchKeyword("NULL") || reader.MatchKeyword("false") || reader.MatchKeyword("No"))
        technology.resetBlockedZoneMask = 0;
    else
        technology.resetBlockedZoneMask |= 1u << (RegisterBlockedZoneType(ReadText(reader)) - 1);
}

// Removes the first link of that name and ignores a name that isn't there.
static void DeletePending(std::vector<PendingTechnologyLink>& links, const std::string& name) {
    auto found = std::ranges::find(links, name, &PendingTechnologyLink::name);
    if (found != links.end()) links.erase(found);
}

// Links can be deleted by name because none is resolved before all sections are read.
static void ReadTechnologyDelete(Parser& reader, Technology& technology) {
    if (reader.MatchKeyword("LeadsTo"))
        DeletePending(technology.pendingLeadsTo, ReadText(reader));
    else if (reader.MatchKeyword("Parent"))
        DeletePending(technology.pendingParents, ReadText(reader));
    else if (reader.MatchKeyword("BlockedBy"))
        DeletePending(technology.pendingBlockedBy, ReadText(reader));
    else if (reader.MatchKeyword("AchievementProperty"))
        std::erase(technology.achievementProperties, FindAchievementIndex(ReadText(reader)));
    else
        FatalError("Only LeadsTo, Parent or AchievementProperty is possible after Delete (tech %s)\n",
                   technology.name.c_str());
}

// Drops whole lists. For achievements this matters in a redefinition too, since ReadDefinition
// carries them over.
static void ReadTechnologyReset(Parser& reader, Technology& technology) {
    if (reader.MatchKeyword("LeadsTo"))
        technology.pendingLeadsTo.clear();
    else if (reader.MatchKeyword("Parent"))
        technology.pendingParents.clear();
    else if (reader.MatchKeyword("BlockedBy"))
        technology.pendingBlockedBy.clear();
    else if (reader.MatchKeyword("AchievementProperty"))
        technology.achievementProperties.clear();
    else
        FatalError("Only LeadsTo, Parent or AchievementProperty is possible after Reset (tech %s)\n",
                   technology.name.c_str());
}

// Serves full definitions and MODIFY alike, so rows also meet technologies that are already
// filled: single values are replaced, lists grow.
static const DefinitionFormat<Technology> TechnologyFormat{
    {"Name", [](Parser& reader, Technology& t) { t.nameKey = ReadKey(reader); }},
    {"Description", [](Parser& reader, Technology& t) { t.descriptionKey = ReadKey(reader); }},
    {"Points", &Technology::points, PointsPerWritten},
    {"AvailableFrom", &Technology::availableFrom},
    {"Image", [](Parser& reader, Technology& t) { t.image = GetLazyImage(ReadText(reader)); }},
    DefinitionFormat<Technology>::Row::Idle("Movie"),
    {"LeadsTo",
     [](Parser& reader, Technology& t) {
         std::string name = ReadText(reader);
         t.pendingLeadsTo.push_back({name, {}, reader.MatchKeyword("HideLink")});
     }},
    {"Parent", ReadParent},
    {"BlockedBy",
     [](Parser& reader, Technology& t) {
         t.pendingBlockedBy.push_back({ReadText(reader), {}, false});
     }},
    {"CanBeResearched", &Technology::canBeResearched},
    {"ResearchStream", &Technology::researchStream},
    {"AutoAssignTo", &Technology::researchStream},
    {"TechLevel",
     [](Parser& reader, Technology& t) {
         // -1 stands for not given. TechLevel 3 makes both values 3; a later TechLevel 5 under
         // MODIFY raises the level and leaves the other at 3.
         t.techLevel = int32_t(reader.ReadInt());
         if (t.noAutoUnlockTillLevel == -1) t.noAutoUnlockTillLevel = t.techLevel;
     }},
    {"NoAutoUnlockTillLevel", &Technology::noAutoUnlockTillLevel},
    {"Type",
     [](Parser& reader, Technology& t) {
         // Put at the front, so the type read last comes first.
         if (Technology* type = FindTypeTechnology(ReadText(reader))) t.types.insert(t.types.begin(), {type, 0});
     }},
    {"AchievementProperty",
     [](Parser& reader, Technology& t) {
         // A negative index means the achievement isn't known, and it is left out without an
         // error.
         int achievement = FindAchievementIndex(ReadText(reader));
         if (achievement >= 0) t.achievementProperties.push_back(achievement);
     }},
    {"ResetBlockedZone", ReadResetBlockedZone},
    {"delete", ReadTechnologyDelete},
    {"reset", ReadTechnologyReset},
};

// ---- Definitions ----

// Reads the technology anew; what a definition can't take back stays.
static void ReadDefinition(Parser& reader, Technology& technology) {
    // The fresh object is moved into the old one, so pointers in the lists of Technologies stay
    // valid. Pending links, points, levels and types aren't carried over and start from defaults.
    Technology fresh;
    fresh.uid = technology.uid;
    fresh.name = std::move(technology.name);
    fresh.nameKey = std::move(technology.nameKey);
    fresh.descriptionKey = std::move(technology.descriptionKey);
    fresh.canBeResearched = technology.canBeResearched;
    fresh.resetBlockedZoneMask = technology.resetBlockedZoneMask;
    fresh.achievementProperties = std::move(technology.achievementProperties);
    // Stands in until an Image row replaces it.
    fresh.image = GetLazyImage("Images/Missing_Image.png");
    technology = std::move(fresh);

    TechnologyFormat.Read(reader, technology);
    Localize(technology);
    // The text keys were carried over, so a redefinition may leave out Name and Description and
    // still pass.
    if (technology.localizedName.empty()) FatalError("No technology name for %s\n", technology.name.c_str());
    if (technology.localizedDescription.empty())
        FatalError("No technology description for %s\n", technology.name.c_str());
}

// Takes the technology out of play without destroying it, so pointers to it stay good.
static void RemoveTechnology(Technology& technology) {
    // Tries every list, as the section it came from isn't recorded; where it isn't listed, erasing
    // does nothing.
    for (auto* list : {&Technologies.all, &Technologies.types, &Technologies.unitClasses, &Technologies.defcon})
        std::erase(*list, &technology);
    // Has to come before the next line, which overwrites the points saved here.
    Technologies.removed.insert(Technologies.removed.begin(), {&technology, technology.points});
    technology.points = RemovedPoints;
    technology.canBeResearched = false;
    UnregisterTechnology(technology);
}

// Place (Before | After) "NAME": the technology's place in the order of all.
static void ReadPlacement(Parser& reader, Technology& technology) {
    if (!reader.MatchKeyword("Place")) return;
    bool before = reader.MatchKeyword("Before");
    if (!before) reader.ExpectKeyword("After");
    const Technology* neighbour = FindTechnologyByName(ReadText(reader), true);
    // Taken out before the neighbour is searched for, because erasing shifts the elements and
    // would spoil the iterator. With A, B, C in the list, placing C before A gives C, A, B.
    std::erase(Technologies.all, &technology);
    auto place = std::ranges::find(Technologies.all, neighbour);
    if (place == Technologies.all.end())
        UnregisterTechnology(technology);
    else
        Technologies.all.insert(before ? place : place + 1, &technology);
}

enum class Section { None, Technology, Type, UnitClass, Defcon };

static Section ReadSectionHead(Parser& reader) {
    if (reader.MatchKeyword("[TECHNOLOGY]") || reader.MatchKeyword("[LEVEL]")) return Section::Technology;
    if (reader.MatchKeyword("[TYPE]")) return Section::Type;
    if (reader.MatchKeyword("[UNIT_CLASS]")) return Section::UnitClass;
    return reader.MatchKeyword("[DEFCON]") ? Section::Defcon : Section::None;
}

// Types stand in two lists and so are linked and inherit like the rest. Defcon entries are
// registered but aren't in `all`, so linking, inheritance and the checksum don't go through them.
static void ListTechnology(Technology& technology, Section section) {
    if (section == Section::UnitClass) {
        Technologies.unitClasses.push_back(&technology);
        return;  // found by FindTechnologyClassByName alone
    }
    if (section == Section::Defcon) {
        // Elsewhere in this code points of zero or less mark a group, so a defcon entry without
        // points gets some.
        if (technology.points <= 0) technology.points = DefconPoints;
        Technologies.defcon.push_back(&technology);
    } else {
        Technologies.all.push_back(&technology);
        if (section == Section::Type) Technologies.types.push_back(&technology);
    }
    RegisterTechnology(technology);
}

// Where technologies were defined last, by UID, for what shows only when all are read.
static std::unordered_map<uint16_t, DefinitionPlace> Places;

// Returns false, with no section read, when the text starts with no head known here.
static bool ReadSection(Parser& reader) {
    if (reader.MatchKeyword("DRAWING")) {  // once told the size of a drawn tree
        if (reader.MatchKeyword("SCALE")) reader.ReadFloat();
        if (reader.MatchKeyword("DISTANCE")) reader.ReadFloat();
        return true;
    }
    Section section = ReadSectionHead(reader);
    if (section == Section::None) return false;
    std::string name = ReadDefinitionName(reader);
    // Taken before the body is read, so it marks the head of the definition.
    DefinitionPlace place(reader);
    Technology* technology = FindTechnologyByName(name, false);
    if (!technology) {
        technology = &NewTechnology(name);
        ReadDefinition(reader, *technology);
        // Listed after reading, because a defcon entry is judged by the points it has read.
        ListTechnology(*technology, section);
    } else if (reader.MatchKeyword("MODIFY")) {
        // Applies the rows on top of what is there, without the defaults that ReadDefinition
        // starts from.
        TechnologyFormat.Read(reader, *technology);
        Localize(*technology);
    } else if (reader.MatchKeyword("remove")) {
        RemoveTechnology(*technology);
        // Leaves early, as a removed technology needs neither a place in the order nor one for
        // messages.
        return true;
    } else {
        ReadDefinition(reader, *technology);
    }
    // A later definition of the same technology replaces the place of the earlier one.
    Places.insert_or_assign(technology->uid, place);
    // Comes after listing, since it moves an entry of Technologies.all.
    ReadPlacement(reader, *technology);
    return true;
}

// The constants let a file write words for numbers, such as nuclear for 1. The function hands
// itself on for included files, so each of them gets the constants as well.
static void ReadTechnologySections(Parser& reader) {
    for (const char* name : {"standard", "default"}) reader.AddConstant(name, 0);
    for (const char* name : {"nuclear", "wmd"}) reader.AddConstant(name, 1);
    RegisterUnitClassConstants(reader);
    ReadDefinitionFile(reader, ReadTechnologySections, [&] { return ReadSection(reader); });
}

// Technologies that nobody researches: of a player's slot, of a faction, and those that block others.
static Technology& ReadSpecialTechnology(const std::string& name) {
    // Each call reads the same file again, so these technologies differ by name alone. They aren't
    // put into any list here; the caller stores them and registers those that can be looked up.
    Technology& technology = NewTechnology(name);
    Parser reader;
    reader.OpenFile("Tech_faction.txt");
    ReadDefinition(reader, technology);
    // Set after reading, so that the file can't turn it on.
    technology.canBeResearched = false;
    return technology;
}

// ---- Links ----

static void Link(Technology& technology) {
    // LeadsTo and Parent make the same kind of link from either end: A leading to B equals B with
    // the parent A. Names that aren't found are skipped without an error.
    for (const PendingTechnologyLink& link : technology.pendingLeadsTo)
        if (Technology* target = FindTechnologyByName(link.name, false))
            AddSuccessorBefore(technology, *target, link.hidden, nullptr);
    for (const PendingTechnologyLink& link : technology.pendingParents) {
        Technology* parent = FindTechnologyByName(link.name, false);
        if (!parent) continue;
        // An unknown neighbour counts as none, and the link is still made.
        const Technology* before = link.before.empty() ? nullptr : FindTechnologyByName(link.before, false);
        AddSuccessorBefore(*parent, technology, link.hidden, before);
    }
    for (const PendingTechnologyLink& link : technology.pendingBlockedBy)
        if (Technology* blocker = FindTechnologyByName(link.name, false)) technology.blockedBy.push_back(blocker);
    technology.pendingLeadsTo.clear();
    technology.pendingParents.clear();
    technology.pendingBlockedBy.clear();
}

// Gives technologies what they inherit from their prerequisites, those first.
class Inheritance {
  public:
    // Goes depth first: if A needs B and B needs C, they finish as C, B, A. A prerequisite shared
    // by many is worked out once, because Done ends the visit.
    void Visit(Technology& technology) {
        // Grows when needed, since prerequisites can lie outside the list being walked. New
        // entries are zero, which is NotSeen.
        if (m_state.size() <= technology.uid) m_state.resize(technology.uid + 1);
        if (m_state[technology.uid] == Done) return;
        // Meeting a technology that is still being visited means it needs itself through others.
        if (m_state[technology.uid] == OnTheWay) Fail(technology);
        m_state[technology.uid] = OnTheWay;
        m_way.push_back(&technology);
        for (const TechnologyLink& link : technology.prerequisites) Visit(*link.technology);
        m_way.pop_back();
        m_state[technology.uid] = Done;
        // Both calls rely on the prerequisites being finished, so they stand after the loop.
        Inherit(technology);
        CountWays(technology);
    }

  private:
    // NotSeen has to stay first, as resizing fills with zero.
    enum State : uint8_t { NotSeen, OnTheWay, Done };

    // Whether a group is researched is asked of all in it, along each way that leads there through other groups.
    void CountWays(const Technology& technology) {
        constexpr int64_t Most = 100'000;
        // The reference stays valid although the loop below uses the map again, because an
        // unordered_map doesn't move its elements. A group of two researched technologies counts 1
        // + 1 + 1 = 3; a group of that one and another technology counts 1 + 3 + 1 = 5.
        int64_t& ways = m_ways[&technology] = 1;
        // A technology with points of its own counts as one, whatever it needs.
        if (technology.points > 0) return;
        for (const TechnologyLink& link : technology.prerequisites) ways += m_ways[link.technology];
        if (ways > Most) FatalError("%s holds too many groups within each other\n", technology.name.c_str());
    }

    void Fail(const Technology& technology) {
        // The way may begin with technologies that lead to the circle without being in it. If D,
        // A, B are on the way and A comes again, the text is "A needs B needs A".
        auto first = std::ranges::find(m_way, &technology);
        std::string way;
        for (auto i = first; i != m_way.end(); ++i) way += (*i)->name + " needs ";
        auto fail = [&] { FatalError("Technologies need each other: %s%s\n", way.c_str(), technology.name.c_str()); };
        // Technologies of players and factions stand in no section, the others on the way do.
        for (auto i = first; i != m_way.end(); ++i)
            if (auto place = Places.find((*i)->uid); place != Places.end()) CheckDefinition(place->second, fail);
        // Reached when no recorded place has led to the report already.
        fail();
    }

    // Works on one step only. Values from further up arrive because Visit has finished the
    // prerequisites before.
    static void Inherit(Technology& technology) {
        int32_t stream = 1, level = 0, autoUnlock = 0;
        for (const TechnologyLink& link : technology.prerequisites) {
            stream = std::min(stream, link.technology->researchStream);
            level = std::max(level, link.technology->techLevel);
            autoUnlock = std::max(autoUnlock, link.technology->noAutoUnlockTillLevel);
        }
        // -1 means not given; prerequisites in streams 0 or 1 then lead to 0.
        if (technology.researchStream == -1) technology.researchStream = stream < 1 ? stream : 0;
        technology.techLevel = std::max(technology.techLevel, level);
        // Follows the line above so that it takes the raised level. Level 2 under a prerequisite
        // with level 4 and auto unlock 5 becomes 4, then the missing value becomes 4 and finally
        // 5.
        if (technology.noAutoUnlockTillLevel == -1) technology.noAutoUnlockTillLevel = technology.techLevel;
        technology.noAutoUnlockTillLevel = std::max(technology.noAutoUnlockTillLevel, autoUnlock);

        for (const TechnologyLink& link : technology.prerequisites) {
            // Groups pass on no types. Inherited types go behind the technology's own, and one
            // that is already there isn't added again.
            if (link.technology->points <= 0) continue;
            for (const TechnologyLink& type : link.technology->types)
                if (std::ranges::find(technology.types, type.technology, &TechnologyLink::technology) ==
                    technology.types.end())
                    technology.types.push_back({type.technology, 0});
        }
    }

    std::vector<State> m_state;
    std::vector<const Technology*> m_way;
    std::unordered_map<const Technology*, int64_t> m_ways;
};

// Depends on the order of technologies and of their links, so `Place` and `Before` change it too.
// Only what is in `all` counts.
static uint32_t ComputeTechnologyChecksum() {
    BitStream stream;
    for (const Technology* technology : Technologies.all) {
        stream.WriteString(technology->name);
        stream.WriteUInt16(technology->uid);
        stream.WriteUInt32(technology->researchStream);
        stream.WriteUInt32(technology->techLevel);
        for (const TechnologyLink& link : technology->successors) stream.WriteUInt16(link.technology->uid);
        for (const TechnologyLink& link : technology->prerequisites) stream.WriteUInt16(link.technology->uid);
        stream.WriteFloatMilli(technology->points);
    }
    return ComputeBitStreamCrc(stream);
}

// The order of steps matters: everything old is dropped, all sections are read, the special
// technologies are made, and only then are names linked.
void LoadTechnologies() {
    FactionScope noFaction(0);
    FreeTechnologies();
    Places.clear();
    ClearModelPrefixList();
    Parser factions;
    // The file may be absent, in which case no faction technologies are made below.
    if (factions.OpenFile("model_info.txt")) ReadModelPrefixList(factions);
    ClearBlockedZoneTypes();

    Parser reader;
    reader.OpenFile("tech.txt");
    ReadTechnologySections(reader);

    // Registered before linking, so that definitions can name them as parents or blockers.
    for (size_t i = 0; i < Technologies.playerSlots.size(); i++) {
        Technologies.playerSlots[i] = &ReadSpecialTechnology("S_FACTION_ID_" + std::to_string(i));
        RegisterTechnology(*Technologies.playerSlots[i]);
    }
    Technologies.blocker = &ReadSpecialTechnology("BLOCKER");
    RegisterTechnology(*Technologies.blocker);
    Technologies.base = &ReadSpecialTechnology("BASE");
    // Zero points make it a group, which depends on the blocker made just before.
    Technologies.base->points = 0;
    AddPrerequisite(*Technologies.base, *Technologies.blocker, true);
    for (const Faction& faction : ModelPrefixList()) {
        Technologies.factions.push_back(&ReadSpecialTechnology("PREFIX_" + faction.Name));
        RegisterTechnology(*Technologies.factions.back());
    }

    // Groups aren't counted. 1024 technologies give 2048 / 32 = 64, while 64 would give 256 and
    // are held at 128. With none, the division is skipped.
    auto count = std::ranges::count_if(Technologies.all, [](const Technology* t) { return t->points > 0; });
    Technologies.iconSize = count ? std::min(128, int(2048 / std::sqrt(double(count)))) : 128;

    // All links are made before anything inherits, as a LeadsTo further down can still add a
    // prerequisite to a technology above it.
    for (Technology* technology : Technologies.all) Link(*technology);
    Inheritance inheritance;
    for (Technology* technology : Technologies.all) inheritance.Visit(*technology);
    Places.clear();
    // Computed after inheritance, which still changes the streams and levels it covers.
    LoadedChecksums[TechnologyChecksum] = ComputeTechnologyChecksum();

    LoadProductionRules();
    LoadEspionageRules();
}
