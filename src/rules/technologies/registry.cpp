/*
 * Owns the technology records and finds them by name, unit class or UID. NewTechnology makes a
 * record and gives it its UID; RegisterTechnology then puts it into the name and UID indexes, so
 * the name must be final by that time. The indexes, the lists in Technologies and the links
 * between technologies are plain pointers into the records, which is why FreeTechnologies drops
 * them all together. Prerequisites and successors are separate lists on each technology, and an
 * edit here touches one side or both, depending on the function.
 */
#include "rules/technologies/registry.h"

#include <algorithm>
#include <unordered_map>

#include "core/failure.h"
#include "core/text/language.h"
#include "core/text/text.h"
#include "graph/bitmap.h"
#include "rules/level_rules.h"
#include "rules/technologies/research.h"
#include "state/map/map_struct.h"
#include "state/world_events.h"

static std::unordered_map<std::string, Technology*> TechnologiesByName;  // in capitals
// Slot 0 and the slots of unregistered technologies are null.
static std::vector<Technology*> TechnologiesByUID;
// The owner. Each record has its own allocation, so its address stays the same while this vector
// grows.
static std::vector<std::unique_ptr<Technology>> TechnologyRecords;

static std::string InCapitals(std::string_view name) {
    std::string key(name);
    UpperCaseUtf8(key);
    return key;
}

Technology& NewTechnology(std::string_view name) {
    if (TechnologyRecords.size() >= UINT16_MAX - 1) FatalError("Too many technologies! Max = %d\n", UINT16_MAX - 1);
    Technology& technology = *TechnologyRecords.emplace_back(std::make_unique<Technology>());
    // Taken after the append, so the first record gets 1 and the last possible one 65534. 0 stays
    // free, and WriteResearchState uses it as its end mark.
    technology.uid = uint16_t(TechnologyRecords.size());
    technology.name = name.substr(0, Technology::MaxNameLength);
    return technology;
}

void RegisterTechnology(Technology& technology) {
    // emplace doesn't overwrite: when the name is taken, the earlier technology keeps it and the
    // new one is found by UID only.
    TechnologiesByName.emplace(InCapitals(technology.name), &technology);
    if (TechnologiesByUID.size() <= technology.uid) TechnologiesByUID.resize(technology.uid + 1);
    TechnologiesByUID[technology.uid] = &technology;
}

bool IsRemoved(const Technology& technology) {
    return std::ranges::find(Technologies.removed, &technology, &TechnologyLink::technology) !=
           Technologies.removed.end();
}

void UnregisterTechnology(Technology& technology) {
    // A removed technology keeps its name entry, so it must be put on the list of removed ones
    // before this call.
    if (!IsRemoved(technology)) TechnologiesByName.erase(InCapitals(technology.name));
    if (technology.uid < TechnologiesByUID.size()) TechnologiesByUID[technology.uid] = nullptr;
}

// What stands in for something that isn't there; ends the load unless a map may name unknown things.
static Technology* FailLookup(const std::vector<Technology*>& substitutes, const char* title,
                              const std::string& message) {
    // The first of the list stands in whatever was asked for, so even a fatal look-up can return a
    // technology of another name, or null when the list is empty.
    if (MissingNamesTolerated) return substitutes.empty() ? nullptr : substitutes.front();
    WriteInfoDump(title);
    FatalError("%s", message.c_str());
}

Technology* FindTechnologyByName(std::string_view name, bool fatal) {
    auto found = TechnologiesByName.find(InCapitals(name));
    if (found != TechnologiesByName.end()) return found->second;
    if (!fatal) return nullptr;
    return FailLookup(Technologies.all, "Technology not found", "Technology not found " + std::string(name) + "\n");
}

Technology* FindTechnologyClassByName(std::string_view name, bool fatal) {
    for (Technology* technology : Technologies.unitClasses)
        if (EqualNoCase(technology->name, name)) return technology;
    if (!fatal) return nullptr;
    return FailLookup(Technologies.unitClasses, "Technology Type not found",
                      "Technology Type not found " + std::string(name) + "\n");
}

Technology* FindTechnologyClassFor(int unitClass) {
    auto found = std::ranges::find(Technologies.unitClasses, unitClass, &Technology::researchStream);
    return found == Technologies.unitClasses.end() ? nullptr : *found;
}

Technology* FindTechnologyByUID(uint16_t uid, bool fatal) {
    // A UID past the end and an emptied slot both count as missing.
    if (uid < TechnologiesByUID.size() && TechnologiesByUID[uid]) return TechnologiesByUID[uid];
    if (!fatal) return nullptr;
    return FailLookup(Technologies.all, "Technology not found",
                      "Technology not found UID " + std::to_string(uid) + "\n");
}

bool IsTechnologyType(const Technology* technology) {
    return std::ranges::find(Technologies.types, technology) != Technologies.types.end();
}

void Localize(Technology& technology) {
    if (!technology.nameKey.empty()) technology.localizedName = TranslateKeyedText(technology.nameKey.c_str());
    if (!technology.descriptionKey.empty())
        technology.localizedDescription = TranslateKeyedText(technology.descriptionKey.c_str());
}

void RelocalizeTechnologyNames() {
    for (auto* list : {&Technologies.all, &Technologies.unitClasses, &Technologies.defcon})
        for (Technology* technology : *list) Localize(*technology);
}

void AddPrerequisite(Technology& technology, Technology& prerequisite, bool hidden) {
    // Writes this side of the link only; the successors of the prerequisite stay as they are.
    technology.prerequisites.push_back({&prerequisite, hidden ? 1.0f : 0.0f});
}

void AddSuccessorBefore(Technology& technology, Technology& child, bool hidden, const Technology* before) {
    // find gives the end when `before` is no successor. With successors A, B and `before` = B, a
    // child C makes it A, C, B.
    auto place = before ? std::ranges::find(technology.successors, before, &TechnologyLink::technology)
                        : technology.successors.end();
    technology.successors.insert(place, {&child, hidden ? 1.0f : 0.0f});
    AddPrerequisite(child, technology, hidden);
}

bool RemoveTechnologyLink(TechnologyLinkList& list, const Technology* technology) {
    // Only the first match goes, and only from this list; the opposite side of the link needs its
    // own call.
    auto found = std::ranges::find(list, technology, &TechnologyLink::technology);
    if (found == list.end()) return false;
    list.erase(found);
    return true;
}

void FreeTechnologies() {
    // Comes first, while the records can still be read.
    Happened.technologiesGo();
    ProductionEfficiencyRules = TechLevelRules = {};  // they name technologies
    Technologies = {};
    TechnologiesByName.clear();
    TechnologiesByUID.clear();
    // Last, since everything cleared above points into these records.
    TechnologyRecords.clear();
}
