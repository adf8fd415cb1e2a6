/*
 * Reads the tables of support and nuclear roles from the AI definition files and turns them into
 * bit masks on the unit types, which later queries test without searching the tables. Loading
 * parses the statements, checks that the fixed first roles exist, and then marks each listed type,
 * its other forms and its carriers. Linking comes afterwards, when the group compositions are
 * known, and adds the compositions and the producers of the main force. A role's index is its bit,
 * so roles must keep their places once the types are marked.
 */
#include "ai/unit_roles.h"

#include <array>
#include <functional>

#include "ai/groups/composition.h"
#include "ai/strategy/tools.h"
#include "core/failure.h"
#include "core/log.h"
#include "core/text/definition_format.h"
#include "core/text/text.h"
#include "rules/definition_files.h"
#include "rules/missiles/ai_categories.h"
#include "rules/units/hosting.h"
#include "rules/units/unit_type.h"
#include "rules/visit_stamps.h"

SupportTypeTable AISupport;
std::vector<NuclearType> AINuclearTypes;

namespace {

// A name's position is the number of its category, since ReadCategoryMapping hands the names to
// the parser by index. The assertion below checks how many there are, not their order.
constexpr const char* CategoryNames[] = {"Conventional", "Tactical", "Strategic", "Chemical", "Biological",
                                         "EMP",          "ASAT",     "AA",        "AM"};
static_assert(std::size(CategoryNames) == AIWeaponCategoryCount);

using RoleMasks = AIRoleMasks UnitType::*;

template <class Role>
int FindRole(const std::vector<Role>& roles, std::string_view name) {
    // The first match wins, and its index serves as the role's bit.
    auto found = std::ranges::find_if(roles, [&](const Role& role) { return EqualNoCase(role.name, name); });
    return found == roles.end() ? -1 : static_cast<int>(found - roles.begin());
}

// Statements up to END, with conditions and included files between them.
void ReadStatements(Parser& reader, const std::function<bool(Parser&)>& statement) {
    // An included file goes through the same handler with its own reader, so an END in it skips
    // only the rest of that file.
    ReadDefinitionFile(
        reader, [&](Parser& included) { ReadStatements(included, statement); },
        [&] {
            if (!reader.MatchKeyword("END")) return statement(reader);
            while (!reader.AtEnd()) reader.SkipWord();
            return true;
        });
}

// Opens the file by name and reads it with a parser that lives only for this call; the handler
// must not keep a reference to it.
void ReadStatements(const char* file, const std::function<bool(Parser&)>& statement) {
    Parser reader;
    reader.OpenFile(file);
    ReadStatements(reader, statement);
}

// An unknown word is fatal: there is no value to return for it.
RolePoints ReadPoints(Parser& reader, const AIRole& role) {
    if (reader.MatchKeyword("PreciseRadarRange")) return RolePoints::PreciseRadarRange;
    if (reader.MatchKeyword("RadarRange")) return RolePoints::RadarRange;
    if (reader.MatchKeyword("Count")) return RolePoints::Count;
    FatalError("Invalid points option for %s\n", role.name.c_str());
}

// Owner is deduced apart from Role, so a field declared in AIRole can also serve a format for a
// derived role. The field pointer is captured by value, as the reader outlives this call.
template <class Role, class Owner>
auto Flag(bool Owner::*field) {
    return [field](Parser& reader, Role& role) { role.*field = ReadFlag(reader); };
}

// Built on the first call and shared afterwards. CheckRadar and RadarCheck are two spellings that
// set the same field.
const DefinitionFormat<AIRole>& RoleOptions() {
    static const DefinitionFormat<AIRole> format{
        {"points", [](Parser& reader, AIRole& role) { role.points = ReadPoints(reader, role); }},
        {"AntiMissile", Flag<AIRole>(&AIRole::AntiMissile)},
        {"CheckRadar", Flag<AIRole>(&AIRole::CheckRadar)},
        {"RadarCheck", Flag<AIRole>(&AIRole::CheckRadar)},
        {"NumberByHosted", Flag<AIRole>(&AIRole::NumberByHosted)},
    };
    return format;
}

const DefinitionFormat<SupportType>& SupportOptions() {
    static const DefinitionFormat<SupportType> format{
        {"compare",
         [](Parser& reader, SupportType& role) {
             // A role without this option gets the default main force type in LoadSupportTypes,
             // once that is settled.
             std::string name;
             if (!reader.TryReadString(name)) FatalError("Invalid compare option for %s\n", role.name.c_str());
             role.compareType = FindUnitTypeByName(name, true);
         }},
        {"AntiAir", Flag<SupportType>(&SupportType::AntiAir)},
        {"SimpleOnTerritory", Flag<SupportType>(&SupportType::SimpleOnTerritory)},
        {"CityInOccupationRange", Flag<SupportType>(&SupportType::CityInOccupationRange)},
        {"NavalSupport", Flag<SupportType>(&SupportType::NavalSupport)},
    };
    return format;
}

template <class Role>
void ReadDeletion(Parser& reader, std::vector<Role>& roles) {
    // The form is "delete type from role". An unknown role is passed over, but only after its name
    // is read, so that the parser reaches the next statement. One occurrence of the type is
    // removed, and a role left empty keeps its place.
    UnitType* type = FindUnitTypeByName(reader.ReadString(), true);
    reader.ExpectKeyword("from");
    int index = FindRole(roles, reader.ReadName());
    if (index < 0) return;
    std::vector<UnitType*>& types = roles[index].unitTypes;
    if (auto found = std::ranges::find(types, type); found != types.end()) types.erase(found);
}

// A name that is known keeps its place.
template <class Role>
Role& DefineRole(Parser& reader, std::vector<Role>& roles, const char* kind) {
    // Defining a known role again empties it in place, options and types included, so its bit
    // stays the same. That works even with 32 roles, while a new 33rd one is fatal because the
    // masks have 32 bits. The reference returned holds only until the table grows again.
    std::string name = reader.ReadName();
    int index = FindRole(roles, name);
    if (index < 0 && std::ssize(roles) >= MaxAIRoles)
        FatalError("Exceeded maximum supported AI %s types (%d)!\n", kind, MaxAIRoles);
    Role& role = index < 0 ? roles.emplace_back() : (roles[index] = {});
    role.name = name;
    return role;
}

// False at the first thing that is no string, which is how the callers find the end of a role's
// list of types.
bool ReadUnitTypeOf(Parser& reader, AIRole& role) {
    std::string name;
    if (!reader.TryReadString(name)) return false;
    role.unitTypes.push_back(FindUnitTypeByName(name, true));
    return true;
}

bool ReadSupportStatement(Parser& reader) {
    if (reader.MatchKeyword("delete")) return ReadDeletion(reader, AISupport.types), true;
    SupportType& role = DefineRole(reader, AISupport.types, "support");
    // Options of both tables may be mixed in any order, but must come before the first unit type.
    while (RoleOptions().ReadOne(reader, role) || SupportOptions().ReadOne(reader, role)) {
    }
    for (;;) {
        // The word stands before the type it marks. In another role it only brings a warning and
        // the type is still added; within MainForce the last one marked wins.
        bool isDefault = reader.MatchKeyword("default");
        if (isDefault && &role != &AISupport.types[MainForce]) {
            LogWarning("'default' is allowed only for MainForce support type!\n");
            isDefault = false;
        }
        if (!ReadUnitTypeOf(reader, role)) return true;
        if (isDefault) AISupport.defaultMainForce = role.unitTypes.back();
    }
}

// Takes only the options common to all roles, and has no default type.
bool ReadNuclearStatement(Parser& reader) {
    if (reader.MatchKeyword("delete")) return ReadDeletion(reader, AINuclearTypes), true;
    NuclearType& role = DefineRole(reader, AINuclearTypes, "nuclear");
    while (RoleOptions().ReadOne(reader, role)) {
    }
    while (ReadUnitTypeOf(reader, role)) {
    }
    return true;
}

// Every form of a listed type has the role, and so has whoever carries one that can't act alone.
void MarkFamily(UnitType& type, int role, RoleMasks masks) {
    // Follows the chain of high states and then that of low states, each from the listed type to
    // its end. The type itself is met twice, which does no harm as bits are only set. Role 2 sets
    // bit 2, a mask value of 4.
    for (UnitType* UnitType::*next : {&UnitType::HighState, &UnitType::LowState})
        for (UnitType* form = &type; form; form = form->*next) {
            (form->*masks).own |= Bit(role);
            (form->*masks).any |= Bit(role);
        }
    if (!type.Slave) return;
    // A host gets the bit in "any" but not in "own", for it has the role only through what it
    // carries. The pair in byHosted lets GetTypeCapabilityMask ask later whether a given player
    // has the carried type.
    for (UnitType* host : UnitTypes())
        if (HostsTypeNested(*host, type)) {
            (host->*masks).any |= Bit(role);
            (host->*masks).byHosted.emplace_back(&type, role);
        }
}

template <class Role>
void MarkFamilies(const std::vector<Role>& roles, RoleMasks masks) {
    // All types are cleared before the first is marked, because marking one type also writes to
    // its hosts. Without this, a second load would add to the marks of the first.
    for (UnitType* type : UnitTypes()) type->*masks = {};
    for (int role = 0; role < std::ssize(roles); role++)
        for (UnitType* type : roles[role].unitTypes) MarkFamily(*type, role, masks);
}

void ChooseDefaultMainForce() {
    const std::vector<UnitType*>& types = AISupport.types[MainForce].unitTypes;
    // A type marked as default may have gone from the list since, through a deletion or a new
    // definition of MainForce, so it is looked up again. Failing that, the first in the list
    // serves.
    if (IsListed(types, AISupport.defaultMainForce)) return;
    if (types.empty()) FatalError("No default main force unit type specified in AI/SupportTypes.txt!\n");
    AISupport.defaultMainForce = types.front();
    LogInfo("No default main force unit type specified in AI/SupportTypes.txt, using the first one: %s\n",
            types.front()->Name.c_str());
}

SupportRoleMasks CollectRoleMasks() {
    SupportRoleMasks masks;
    for (int i = 0; i < SupportTypeCount(); i++) {
        const SupportType& role = AISupport.types[i];
        // A role with both options has its bit in both masks and not in Plain. If roles 0 and 1
        // have neither option and role 2 is AntiAir, Plain is 3 and AntiAir is 4.
        if (!role.AntiAir && !role.AntiMissile) masks.Plain |= Bit(i);
        if (role.AntiAir) masks.AntiAir |= Bit(i);
        if (role.AntiMissile) masks.AntiMissile |= Bit(i);
        if (role.SimpleOnTerritory) masks.SimpleOnTerritory |= Bit(i);
        if (role.CityInOccupationRange) masks.CityInOccupationRange |= Bit(i);
        if (role.CheckRadar) masks.CheckRadar |= Bit(i);
    }
    return masks;
}

bool ReadCategoryMapping(Parser& reader) {
    // Must come before ReadInt, so that a statement may name its category: "Tactical" reads as 1.
    for (size_t i = 0; i < std::size(CategoryNames); i++) reader.AddConstant(CategoryNames[i], static_cast<int64_t>(i));
    bool clears = reader.MatchKeyword("clear");
    int64_t category = reader.ReadInt();
    if (category < 0 || category >= std::ssize(AICategoryMasks))
        FatalError("There is no AI missile category %d\n", static_cast<int>(category));
    uint32_t& mask = AICategoryMasks[category];
    if (clears) mask = 0;
    // Names add to what earlier statements gave the category. Here "delete" follows the name it
    // takes out: with bits 0 and 2 set, deleting category 2 leaves bit 0. After "clear" no names
    // are read.
    for (std::string name; !clears && reader.TryReadString(name);) {
        int index = FindWeaponCategory(AICategories, name);
        if (index < 0) FatalError("Weapon category not found: %s!\n", name.c_str());
        mask = reader.MatchKeyword("delete") ? mask & ~Bit(index) : mask | Bit(index);
    }
    return true;
}

void LinkCompositions(AIRole& role) {
    // Starting from an empty list lets the linking be repeated without listing a composition
    // twice.
    role.compositions.clear();
    for (const UnitType* type : role.unitTypes) CollectCompositionsLedByType(*type, role.compositions);
}

void FindMainForceProducers() {
    // Assumed until disproved: one main force type that no other unit has to produce settles it,
    // and so does a producer without a placement radius further down.
    AISupport.mainForceNeedsProducers = true;
    AISupport.mainForceProducers.clear();
    HeldVisitStamps mainForce;
    for (const UnitType* type : AISupport.types[MainForce].unitTypes) {
        mainForce->MarkUnitTypeFamily(type);
        if (type->ProducedByAnotherUnit) continue;
        AISupport.mainForceNeedsProducers = false;
        break;
    }
    for (UnitType* producer : UnitTypes())
        for (const UnitTypeCountNode& product : producer->ProducesUnits) {
            // Families were marked above, so a producer of another form of a main force type
            // counts too. The list gets an entry for each matching product.
            if (!mainForce->IsUnitTypeMarked(product.type)) continue;
            AISupport.mainForceProducers.push_back(producer);
            if (producer->ProductionPlacementRadius <= 0) AISupport.mainForceNeedsProducers = false;
        }
}

}  // namespace

int FindSupportTypeByName(std::string_view name) { return FindRole(AISupport.types, name); }
int FindNuclearTypeByName(std::string_view name) { return FindRole(AINuclearTypes, name); }

// Tests "any", so a carrier of such a type counts as well, whether or not a player has the carried
// type.
bool IsAntiAirSupport(const UnitType& type) { return type.SupportType.any & AISupport.masks.AntiAir; }
bool IsAntiMissileSupport(const UnitType& type) { return type.SupportType.any & AISupport.masks.AntiMissile; }
bool IsCheckRadarSupport(const UnitType& type) { return type.SupportType.any & AISupport.masks.CheckRadar; }

void LoadSupportTypes() {
    AISupport = {};
    ReadStatements("AI/SupportTypes.txt", ReadSupportStatement);
    // MainForce and AuxForce are used as fixed indexes 0 and 1, so both must exist before anything
    // below reads them.
    if (SupportTypeCount() <= AuxForce) FatalError("No AuxForce defined in AI/SupportTypes.txt!\n");
    // The order matters: the default has to be final before it fills the missing compare types,
    // and the lists of types before the families are marked.
    ChooseDefaultMainForce();
    AISupport.masks = CollectRoleMasks();
    for (SupportType& role : AISupport.types)
        if (!role.compareType) role.compareType = AISupport.defaultMainForce;
    MarkFamilies(AISupport.types, &UnitType::SupportType);
}

void LoadNuclearTypes() {
    AINuclearTypes.clear();
    ReadStatements("AI/NuclearTypes.txt", ReadNuclearStatement);
    if (NuclearTypeCount() < TriadSize) FatalError("Not all standard triad types defined in AI/NuclearTypes.txt!\n");
    MarkFamilies(AINuclearTypes, &UnitType::NuclearType);
    // Mapping statements change the masks bit by bit, so they need to start from zero.
    AICategoryMasks = {};
    ReadStatements("AI/MissileCategoryMapping.txt", ReadCategoryMapping);
}

void LinkSupportTypeCompositions() {
    for (SupportType& role : AISupport.types) LinkCompositions(role);
    FindMainForceProducers();
}

// Must follow LoadSupportTypes and LoadNuclearTypes. With 5 support and 7 nuclear types, copies of
// nuclear types 5 and 6 are appended, with their compositions already linked and CityUnitType to
// compare with. The support masks were collected earlier, so these entries have no bits in them.
void LinkNuclearTypeCompositions() {
    for (NuclearType& role : AINuclearTypes) LinkCompositions(role);
    // Tables by support type serve the nuclear types too, so there must be no fewer.
    while (SupportTypeCount() < NuclearTypeCount())
        AISupport.types.push_back({AINuclearTypes[AISupport.types.size()], CityUnitType});
}

// Empties the tables only; the marks on the unit types stay until the next load resets them.
void FreeAITypes() {
    AISupport = {};
    AINuclearTypes.clear();
    AICategoryMasks = {};
}

uint32_t GetTypeCapabilityMask(const UnitType& type, int owner) {
    const AIRoleMasks& roles = type.SupportType;
    // Begins with the roles of the type itself and adds those of carried types that the owner can
    // have. Own bit 0 with an available carried type of role 3 gives 1 | 8 = 9.
    uint32_t mask = roles.own;
    for (const auto& [hosted, bit] : roles.byHosted)
        if (IsAvailableToPlayer(*hosted, owner)) mask |= 1u << bit;
    return mask;
}
