/*
 * Fills the global strategies, conditions and difficulty limits from three text files.
 * LoadAIStrategyConfig empties the old data, reads the files and then runs the checks that need
 * the finished strategies. A strategy block is driven by a table of keys whose handlers take words
 * from the parser in a fixed order, and once the block ends its technology lists are completed
 * from its groups. Names are resolved to pointers while reading, so compositions, technologies and
 * unit types must be loaded before.
 */
#include <array>

#include "ai/missions/support_names.h"
#include "ai/strategy/definition.h"
#include "ai/strategy/tools.h"
#include "ai/unit_roles.h"
#include "core/failure.h"
#include "core/log.h"
#include "core/text/definition_format.h"
#include "core/text/text.h"
#include "rules/definition_files.h"
#include "rules/technologies/registry.h"
#include "rules/units/unit_type.h"
#include "state/count_limits.h"
#include "state/map/map_struct.h"

// A list keeps its elements in place, so references and pointers to a strategy survive the adding
// of others. They end when FreeAIStrategyDefs clears it.
std::list<AIStrategyDef> AIStrategyDefs;
std::vector<StrategyCondition> StrategyConditions;

namespace {

constexpr float Percent = 0.01f;

int32_t ReadInt32(Parser& reader) { return static_cast<int32_t>(reader.ReadInt()); }
bool MatchOnInvasion(Parser& reader) { return reader.MatchEitherKeyword("OnInvasion", "OnBuildUp"); }

// ---- Technologies ----

void ReadTechnologyList(Parser& reader, AITechList& minRequired, AITechList& target, AITechList& optional) {
    // "Critical" may stand before or after the word for the list. A name with neither MinRequired
    // nor Target goes to the optional list, and MinRequired wins if both are written.
    for (std::string name; reader.TryReadString(name);) {
        bool critical = reader.MatchKeyword("Critical");
        bool isRequired = reader.MatchKeyword("MinRequired");
        bool isTarget = reader.MatchKeyword("Target");
        critical |= reader.MatchKeyword("Critical");
        (isRequired ? minRequired
         : isTarget ? target
                    : optional)
            .push_back({FindTechnologyByName(name, true), critical});
    }
}

// Makes a handler for the key table. The member pointer is captured by value because the handler
// is kept in a static table and outlives this call.
auto TechLists(AITechLists AIStrategyDef::*field) {
    return [field](Parser& reader, AIStrategyDef& strategy) {
        AITechLists& lists = strategy.*field;
        ReadTechnologyList(reader, lists.MinRequired, lists.Target, lists.Optional);
    };
}

void ReadDomesticTechs(Parser& reader, AIStrategyDef& strategy) {
    // MinRequired technologies are gathered apart and then put before the Target ones, last
    // written first. With A as MinRequired, B as Target and C as MinRequired, the required list
    // becomes C, A, B.
    AITechList first;
    ReadTechnologyList(reader, first, strategy.DomesticRequiredTechs, strategy.DomesticOptionalTechs);
    strategy.DomesticRequiredTechs.insert(strategy.DomesticRequiredTechs.begin(), first.rbegin(), first.rend());
}

void ReadNoNukeCitiesBefore(Parser& reader, AIStrategyDef& strategy) {
    AITechList& list = strategy.NoNukeCitiesBefore;
    // Each name goes to the front, so A, B, C in the file are stored as C, B, A.
    for (std::string name; reader.TryReadString(name);) list.insert(list.begin(), {FindTechnologyByName(name, true)});
}

// What the groups can't be built without.
void AddTechsOfGroups(const AIStrategyDef& strategy, const AIGroupList& groups, AITechList& list) {
    // Takes the technology of each member's last type, but only for leaders unless
    // ForceOptionalTechnologies is set. Additions go to the front as critical, so those of later
    // groups come first.
    for (const AIGroupEntry& entry : groups)
        for (const AIGroupMember& member : entry.composition->members) {
            Technology* technology = member.GetLastType()->Tech;
            bool counts = strategy.ForceOptionalTechnologies || member.mode == AIGroupMember::Leader;
            // A technology that is already listed is left alone, so an entry that the file wrote
            // without "Critical" stays uncritical even if a leader needs it.
            if (counts && technology &&
                std::ranges::find(list, technology, &AITechRequirement::technology) == list.end())
                list.insert(list.begin(), {technology, true});
        }
}

void DeriveTechLists(AIStrategyDef& strategy) {
    // The two branches overlap: a preference of 50 fills both the invasion and the nuclear lists,
    // 0 only the invasion list and 100 only the nuclear ones. What lands in a MinRequired list
    // here is critical, so IsPlayableBy turns the strategy down for a player who can't get it.
    if (strategy.PreferNuclear < 100)
        for (const AIGroupList* groups :
             {&strategy.DefenseMinimal, &strategy.InvasionMinimal, &strategy.NuclearMinimal})
            AddTechsOfGroups(strategy, *groups, strategy.InvasionTechList.MinRequired);
    if (strategy.PreferNuclear > 0) {
        AddTechsOfGroups(strategy, strategy.NuclearMinimal, strategy.NuclearTechList.MinRequired);
        AddTechsOfGroups(strategy, strategy.NuclearTarget, strategy.NuclearTechList.Target);
        // Optional nuclear groups add to Target and not to MinRequired, so they don't affect
        // IsPlayableBy.
        if (strategy.ForceOptionalTechnologies)
            AddTechsOfGroups(strategy, strategy.NuclearOptional, strategy.NuclearTechList.Target);
    }
    AddTechsOfGroups(strategy, strategy.DomesticMinimal, strategy.DomesticRequiredTechs);
    if (strategy.ForceOptionalTechnologies)
        AddTechsOfGroups(strategy, strategy.DomesticOptional, strategy.DomesticOptionalTechs);
}

// ---- Groups ----

const AIGroupComposition* FindComposition(const std::string& name) {
    const AIGroupComposition* composition = FindAIGroupCompositionByName(name);
    // An unknown name is fatal here because the code that walks the groups later uses the
    // composition pointer without a null check.
    if (!composition) FatalError("AI group composition not found: %s\n", name.c_str());
    return composition;
}

int ReadGroupCount(Parser& reader) {
    int count = 1;
    // The count may be written with or without "x", and a missing one means 1. The number is only
    // probed in the condition; ReadCount then reads it with its limit.
    if (reader.MatchKeyword("x") || reader.TryReadInt(count, false)) count = ReadCount(reader, MostGroupsOfAKind);
    // A negative count must become 0: ReadGroupList passes it to insert, which would take it as a
    // huge unsigned number.
    return std::max(count, 0);
}

void ReadGroupList(Parser& reader, AIGroupList& groups) {
    // The parts behind a name have a fixed order: backups, count, DynamicPlacement, OnInvasion.
    // Only the name is required, and the list ends at the first word that isn't a string.
    for (std::string name; reader.TryReadString(name);) {
        AIGroupEntry entry;
        entry.composition = FindComposition(name);
        AICompositionList others;
        while (reader.MatchEitherKeyword("backup", "alternative"))
            others.push_back(FindComposition(reader.ReadString()));
        int count = ReadGroupCount(reader);
        if (reader.MatchKeyword("DynamicPlacement")) {
            entry.placement.category = ReadInt32(reader);
            ReadAIPlacementOptions(reader, entry.placement);
        }
        if (MatchOnInvasion(reader)) ReadAIPositioning(reader, entry.positioning);
        // Done after placement and positioning are read, since the alternatives get copies of
        // both.
        for (const AIGroupComposition* other : others)
            entry.alternatives.push_back({other, {}, entry.placement, entry.positioning});
        // A count of 3 stores three equal entries, and a count of 0 stores none although its words
        // have been read.
        groups.insert(groups.end(), count, entry);
    }
}

ComplementType ReadComplementType(Parser& reader) {
    static constexpr std::pair<const char*, ComplementType> Names[] = {
        {"Effort", PerEffort},
        {"Region", PerRegion},
        {"Regions", PerRegion},
        {"WaterBorderRegion", PerWaterBorderRegion},
        {"WaterBorderRegions", PerWaterBorderRegion},
        {"EndangeredRegion", PerEndangeredRegion},
        {"EndangeredRegions", PerEndangeredRegion},
        {"RegionGDP", PerRegionGDP},
        {"GDP", PerGDP},
        {"GeneralGDP", PerGDP},
        {"RegionCity", PerRegionCity},
        {"RegionCities", PerRegionCity},
        {"LandSegment", PerLandSegment},
        {"LandSegments", PerLandSegment},
        {"NuclearWarProbability", PerNuclearWarProbability},
    };
    for (const auto& [name, type] : Names)
        if (reader.MatchKeyword(name)) return type;
    FatalError("Invalid Complement Type, line %d\n", reader.LineNumber());
}

void ReadComplements(Parser& reader, std::vector<AIComplementRule>& rules) {
    // An "Optional" ahead of the first rule is taken here, because the loop looks for the word
    // only behind a rule.
    bool optional = reader.MatchKeyword("Optional");
    while (reader.MatchKeyword("ComplementPer")) {
        // The reference is good until the next emplace_back, which may move the rules. Nothing in
        // this pass adds another one.
        AIComplementRule& rule = rules.emplace_back();
        // The file writes whole numbers: "ComplementPer 3 RegionCities" gives per 0.03, the same
        // scale as the hundredths from MeasureRegion.
        rule.per = static_cast<float>(reader.ReadInt()) * Percent;
        rule.type = ReadComplementType(reader);
        if (reader.MatchEitherKeyword("After", "Past") || reader.MatchKeyword("Over"))
            rule.after = static_cast<float>(reader.ReadInt()) * Percent;
        if (reader.MatchEitherKeyword("Once", "OneTime")) rule.max = 1;
        // Read after "Once", so a Max that follows it replaces the 1. Without either word the
        // number of sets has no practical limit.
        if (reader.MatchKeyword("Max")) rule.max = ReadInt32(reader);
        ReadGroupList(reader, rule.groups);
        // The word counts for the rule before it and for the one behind it.
        bool marked = reader.MatchKeyword("Optional");
        // For rules A, B and C with one "Optional" between A and B, A is optional through marked,
        // B through the value carried over, and C not at all.
        rule.optional = std::exchange(optional, marked) || marked;
    }
}

void ReadCoverage(Parser& reader, AICoverageRule& rule) {
    // The distance may stand before or after "By". If both are given, the second one replaces the
    // first.
    if (reader.MatchKeyword("Dist")) rule.radius = reader.ReadFloat() * Kilometres;
    if (reader.MatchKeyword("By")) {
        std::string name = reader.ReadString();
        rule.by = FindUnitTypeByName(name, false);
        if (!rule.by)
            FatalError("AI Group Coverage: Unit type not found: %s, line %d\n", name.c_str(), reader.LineNumber());
    }
    if (reader.MatchKeyword("Dist")) rule.radius = reader.ReadFloat() * Kilometres;
    ReadGroupList(reader, rule.groups);
}

void ReadInvasionGroups(Parser& reader, AIStrategyDef& strategy) {
    if (reader.MatchKeyword("Minimal")) ReadGroupList(reader, strategy.InvasionMinimal);
    // Complements aren't kept for invasion groups. They are still read into a local list so that
    // their words don't stay behind and get taken for the next key.
    std::vector<AIComplementRule> complements;
    ReadComplements(reader, complements);
    if (!complements.empty()) ReportIdleWord(reader, "ComplementPer behind InvasionGroups");
}

void ReadDefenseGroups(Parser& reader, AIStrategyDef& strategy) {
    // The word is optional here: the groups behind the key are read with or without it, unlike
    // those of the invasion and nuclear keys.
    reader.MatchKeyword("Minimal");
    ReadGroupList(reader, strategy.DefenseMinimal);
    ReadComplements(reader, strategy.DefenseComplements);
    while (reader.MatchKeyword("Coverage")) ReadCoverage(reader, strategy.Coverage.emplace_back());
}

void ReadNuclearGroups(Parser& reader, AIStrategyDef& strategy) {
    // Each section may be missing, but those present must come in this order, as each word is
    // looked for once.
    if (reader.MatchKeyword("Minimal")) ReadGroupList(reader, strategy.NuclearMinimal);
    if (reader.MatchKeyword("Target")) ReadGroupList(reader, strategy.NuclearTarget);
    if (reader.MatchKeyword("Optional")) ReadGroupList(reader, strategy.NuclearOptional);
}

void ReadDomesticGroups(Parser& reader, AIStrategyDef& strategy) {
    // Both words fill the same list, and only one such section is read.
    if (reader.MatchEitherKeyword("Minimal", "Target")) ReadGroupList(reader, strategy.DomesticMinimal);
    if (reader.MatchKeyword("Optional")) ReadGroupList(reader, strategy.DomesticOptional);
}

// ---- Support tables ----

// The name of a support or nuclear type; -1, and nothing read, for another word.
int ReadRoleName(Parser& reader) {
    std::string_view word = reader.ReadWord();
    // Nuclear names are tried first, so a name found among both kinds means the nuclear type. The
    // word is given back to the parser if neither knows it.
    int role = FindNuclearTypeByName(word);
    if (role < 0) role = FindSupportTypeByName(word);
    role < 0 ? reader.Rewind() : reader.Commit();
    return role;
}

AIEnemyCheck ReadEnemyCheck(Parser& reader, int ownType) {
    AIEnemyCheck check;
    // "Number" is accepted on either side of "Deficit". Without a type name the check is against
    // the row's own type: "EnemyCheck Deficit 1.5" in row 4 gives type 4 and a ratio of 1.5, on
    // invasion as well.
    check.Number = reader.MatchKeyword("Number");
    check.Deficit = reader.MatchKeyword("Deficit");
    check.Number |= reader.MatchKeyword("Number");
    int type = ReadRoleName(reader);
    check.supportType = type < 0 ? ownType : type;
    check.ratio = reader.ReadFloat();
    check.ratioOnInvasion = MatchOnInvasion(reader) ? reader.ReadFloat() : check.ratio;
    return check;
}

void ReadLimit(Parser& reader, int32_t& usual, int32_t& onInvasion) {
    // "Min 2 OnInvasion 5" gives 2 and 5, while "Min 2" gives 2 for both.
    usual = ReadInt32(reader);
    onInvasion = MatchOnInvasion(reader) ? ReadInt32(reader) : usual;
}

void ReadLimits(Parser& reader, AISupportLimits& limits, int type) {
    // The limits may come in any order. A repeated Min, Max or CriticalThreshold replaces the
    // earlier one, but each EnemyCheck adds to the list.
    for (;;) {
        if (reader.MatchKeyword("Min"))
            ReadLimit(reader, limits.Min, limits.MinOnInvasion);
        else if (reader.MatchKeyword("Max"))
            ReadLimit(reader, limits.Max, limits.MaxOnInvasion);
        else if (reader.MatchKeyword("CriticalThreshold"))
            limits.CriticalThreshold = reader.ReadFloat();
        else if (reader.MatchKeyword("EnemyCheck"))
            limits.checks.push_back(ReadEnemyCheck(reader, type));
        else
            break;
    }
    // A row without a check of its own is measured against the enemy's strength of the same type,
    // at the default ratio of 1.
    if (limits.checks.empty()) limits.checks.push_back({.supportType = type});
}

void ReadRow(Parser& reader, AISupportRow& row, int type) {
    ReadLimits(reader, row.limits, type);
    ReadGroupList(reader, row.groups);
    ReadComplements(reader, row.complements);
}

void ReadSupportTable(Parser& reader, AISupportTable& table) {
    std::string name;
    // A table that starts with a quoted name has no row name and describes the main force. The
    // string is only probed and then rewound, because ReadRow has to read it again as the first
    // group.
    bool shortForm = reader.TryReadString(name, '"', false);
    reader.Rewind();
    // The short form begins with a group and so has no limits ahead of it. One is asked for by
    // default.
    if (shortForm) table.land[MainForce].limits.Min = table.land[MainForce].limits.MinOnInvasion = 1;
    // Rows follow until a word is no role name. After the short form, named rows may still come.
    // The role is used as an index, so the table must have been sized by DefineStrategy.
    for (int type = shortForm ? MainForce : ReadRoleName(reader); type >= 0; type = ReadRoleName(reader)) {
        ReadRow(reader, table.land[type], type);
        if (reader.MatchKeyword("WaterOnly"))
            ReadRow(reader, table.water[type], type);
        else
            table.water[type] = table.land[type];
    }
    // Rows that name no groups lose their threshold whatever the file says, and so do those it
    // didn't mention. Their other limits stay.
    for (std::vector<AISupportRow>* rows : {&table.land, &table.water})
        for (AISupportRow& row : *rows)
            if (row.groups.empty() && row.complements.empty()) row.limits.CriticalThreshold = 0;
}

auto Table(AISupportTable AIStrategyDef::*field) {
    return [field](Parser& reader, AIStrategyDef& strategy) { ReadSupportTable(reader, strategy.*field); };
}

// ---- Strategies ----

auto Sets(bool AIStrategyDef::*field) {
    return [field](Parser&, AIStrategyDef& strategy) { strategy.*field = true; };
}

void ReadAllowWeaponType(Parser& reader, AIStrategyDef& strategy) {
    std::string name = reader.ReadString();
    int category = FindWeaponCategory(AICategories, name);
    if (category < 0) FatalError("Weapon category not found: %s!\n", name.c_str());
    uint32_t& disabled = strategy.disabledWeaponCategories;
    // A set bit means disabled, so a true value clears it and a false one sets it. The last line
    // for a category decides.
    disabled = reader.ReadBoolValue() ? disabled & ~Bit(category) : disabled | Bit(category);
}

const DefinitionFormat<AIStrategyDef>& StrategyFormat() {
    using Def = AIStrategyDef;
    // Built once and shared by the strategies; the handlers get the strategy to change as an
    // argument. Keys that name the same table, such as DefenseSupport and EndangeredRegion, add
    // groups to the same rows.
    static const DefinitionFormat<Def> format{
        {"CannotKeepRegionThreshold", &Def::CannotKeepRegionThreshold},
        {"CannotKeepRegionThresholdForSupport", &Def::CannotKeepRegionThresholdForSupport},
        {"ShouldAttackProactivelyThreshold", &Def::ShouldAttackProactivelyThreshold},
        {"OverwhelmedInCityThreshold", &Def::OverwhelmedInCityThreshold},
        {"OverwhelmedCityAttackersThreshold", &Def::OverwhelmedCityAttackersThreshold},
        {"Backup",
         [](Parser&, Def& strategy) {
             // The order of keys matters: a Probability written after "Backup" replaces this 0,
             // while one written before it is lost.
             strategy.Backup = true;
             strategy.Probability = 0;
         }},
        {"Probability", &Def::Probability},
        {"WantShareNuclear", Sets(&Def::WantShareNuclear)},
        {"BlockShareNuclear", Sets(&Def::BlockShareNuclear)},
        {"PreferNuclear", &Def::PreferNuclear},
        {"InvasionTechList", TechLists(&Def::InvasionTechList)},
        {"NuclearTechList", TechLists(&Def::NuclearTechList)},
        {"DomesticTechList", ReadDomesticTechs},
        {"NoNukeCitiesBefore", ReadNoNukeCitiesBefore},
        {"InvasionGroups", ReadInvasionGroups},
        {"InvasionSupport", Table(&Def::InvasionSupport)},
        {"DefenseGroups", ReadDefenseGroups},
        {"DefenseSupport", Table(&Def::DefenseSupport)},
        {"EndangeredRegion", Table(&Def::DefenseSupport)},
        {"NuclearGroups", ReadNuclearGroups},
        {"NuclearDynamicGroups", Table(&Def::NuclearDynamicGroups)},
        {"DomesticGroups", ReadDomesticGroups},
        {"ForceOptionalTechnologies", Sets(&Def::ForceOptionalTechnologies)},
        {"AllowWeaponType", ReadAllowWeaponType},
    };
    return format;
}

void RegisterConstants(Parser& reader) {
    RegisterAITypeConstants(reader);
    RegisterAIPlacementNames(reader);
}

// An included file that begins with a strategy of its own ends the block, and is handed back.
std::unique_ptr<Parser> ReadStrategyKeys(Parser& reader, AIStrategyDef& strategy) {
    // Reads keys until something else comes up. If that is an included file of plain keys, it's
    // read into the same strategy and the loop goes on behind the directive. Null means that the
    // block has ended without another strategy file.
    for (;;) {
        StrategyFormat().Read(reader, strategy);
        std::unique_ptr<Parser> included = reader.ReadUseDirective();
        if (!included) return nullptr;
        bool isStrategyFile = included->MatchKeyword("Strategy", false);
        // The probe must leave no trace, since ReadStrategies expects to find the word "Strategy"
        // itself.
        included->Rewind();
        if (isStrategyFile) return included;
        // Constants are registered per parser, so an included file needs them again before its
        // keys are read.
        RegisterConstants(*included);
        if (std::unique_ptr<Parser> next = ReadStrategyKeys(*included, strategy)) return next;
    }
}

// A name that is known keeps its place.
AIStrategyDef& DefineStrategy(const std::string& name) {
    auto known = std::ranges::find(AIStrategyDefs, name, &AIStrategyDef::name);
    // A second definition starts from defaults and inherits nothing from the first. With A, B and
    // A again the order stays A, B, and pointers to A then show the new content.
    AIStrategyDef& strategy = known == AIStrategyDefs.end() ? AIStrategyDefs.emplace_back() : (*known = {});
    strategy.name = name;
    for (AISupportTable* table :
         {&strategy.InvasionSupport, &strategy.DefenseSupport, &strategy.NuclearDynamicGroups}) {
        // The readers index rows by role without a check, so the tables get their full size before
        // a key is read. ValidateStrategyNuclearTypes also relies on at least NuclearTypeCount()
        // rows.
        table->land.resize(AISupport.types.size());
        table->water.resize(AISupport.types.size());
    }
    return strategy;
}

void ReadStrategies(Parser& reader) {
    RegisterConstants(reader);
    ReadDefinitionFile(reader, ReadStrategies, [&] {
        if (!reader.MatchKeyword("Strategy")) return false;
        AIStrategyDef& strategy = DefineStrategy(ReadDefinitionName(reader));
        std::unique_ptr<Parser> next = ReadStrategyKeys(reader, strategy);
        // Must wait for the end of the block, because PreferNuclear and ForceOptionalTechnologies
        // may be written behind the groups and decide what is added. It also comes before the next
        // file, which may define this name anew.
        DeriveTechLists(strategy);
        if (next) ReadStrategies(*next);
        return true;
    });
}

void GiveNuclearType(const AIStrategyDef& strategy, const AIGroupList& groups, int role) {
    for (const AIGroupEntry& entry : groups)
        for (UnitType* type : entry.composition->LeadingMember().types) {
            // The unit type itself is changed, so the role holds for other strategies too. Once
            // the bit is set, the same pair of type and role gives no second warning.
            if (HasBit(type->NuclearType.any, role)) continue;
            LogWarning("AI Strategy %s: Composition %s missing nuclear type %s for unit type %s\n",
                       strategy.name.c_str(), entry.composition->name.c_str(), AINuclearTypes[role].name.c_str(),
                       type->Name.c_str());
            type->NuclearType.any |= Bit(role);
        }
}

void ValidateStrategyNuclearTypes() {
    for (const AIStrategyDef& strategy : AIStrategyDefs)
        for (int role = 0; role < NuclearTypeCount(); role++) {
            // The row's index is also the nuclear role that its leaders must have, for its own
            // groups and for those of its complements.
            const AISupportRow& row = strategy.NuclearDynamicGroups.land[role];
            GiveNuclearType(strategy, row.groups, role);
            for (const AIComplementRule& rule : row.complements) GiveNuclearType(strategy, rule.groups, role);
        }
}

// ---- Conditions ----

void ReadCondition(Parser& reader, bool attackedWith) {
    // The order must match StrategyCondition::Urgency, as the index is cast to it. A missing word
    // gives 0, which is MinRequired.
    static constexpr const char* Urgencies[] = {"MinRequired", "Target", "Optional"};
    Technology* trigger = FindTechnologyByName(reader.ReadString(), true);
    // Having a technology and attacking with it are separate conditions, so both may exist for one
    // technology. Writing the same condition again drops its earlier research but keeps its place.
    auto known = std::ranges::find_if(StrategyConditions, [&](const StrategyCondition& condition) {
        return condition.attackedWith == attackedWith && condition.technology == trigger;
    });
    StrategyCondition& condition = known == StrategyConditions.end() ? StrategyConditions.emplace_back() : *known;
    condition = {attackedWith, trigger, {}};
    while (reader.MatchKeyword("Research")) {
        Technology* technology = FindTechnologyByName(reader.ReadString(), true);
        auto urgency = static_cast<StrategyCondition::Urgency>(reader.MatchOneOf(Urgencies).value_or(0));
        condition.research.insert(condition.research.begin(), {technology, urgency});
    }
}

void ReadConditions(Parser& reader) {
    ReadDefinitionFile(reader, ReadConditions, [&] {
        bool attackedWith = reader.MatchKeyword("AttackedWith");
        if (!attackedWith && !reader.MatchKeyword("EnemyHas")) return false;
        ReadCondition(reader, attackedWith);
        return true;
    });
}

// ---- Limits ----

constexpr const char* DifficultySections[] = {"[VeryEasy]", "[Easy]", "[Normal]", "[Hard]", "[VeryHard]", "[Insane]"};
using LimitTable = std::array<AIDifficultyLimits, std::size(DifficultySections)>;
// The rows stand in the order of DifficultySections, and the game's difficulty is the index. A row
// left out would still compile and be filled with zeros.
constexpr LimitTable UsualLimits{{
    {0.15f, 0.4f, 1.5f, 1.5f},
    {0.125f, 0.35f, 0.75f, 1.5f},
    {0.09f, 0.3f, 0.65f, 0.85f},
    {0.06f, 0.25f, 0.55f, 0.75f},
    {0.06f, 0.25f, 0.55f, 0.75f},
    {0.06f, 0.25f, 0.55f, 0.75f},
}};
LimitTable Limits = UsualLimits;

void ReadDifficultyLimits(Parser& reader) {
    static const DefinitionFormat<AIDifficultyLimits> format{
        {"StartWar", &AIDifficultyLimits::StartWar},
        {"KillAllButAllies", &AIDifficultyLimits::KillAllButAllies},
        {"KillAllButAlliesWithLessScore", &AIDifficultyLimits::KillAllButAlliesWithLessScore},
        {"KillAll", &AIDifficultyLimits::KillAll},
    };
    ReadDefinitionFile(reader, ReadDifficultyLimits, [&] {
        const std::optional<int> level = reader.MatchOneOf(DifficultySections);
        // Only the values named in the section change. "[Normal]" with just a StartWar keeps the
        // usual 0.85 for KillAll.
        if (level) format.Read(reader, Limits[*level]);
        return level.has_value();
    });
}

void ReadFile(const char* name, void (*read)(Parser&)) {
    Parser reader;
    // If the file doesn't open, the reader isn't called: strategies or conditions stay empty, and
    // the limits keep their usual values.
    if (reader.OpenFile(name)) read(reader);
}

}  // namespace

const AIDifficultyLimits& GetDifficultyLimits() {
    // A difficulty outside the table takes the nearest row: 7 uses the last one, index 5.
    return Limits[std::clamp<int>(GetGameDifficulty(), 0, Limits.size() - 1)];
}

void LoadAIStrategyConfig() {
    // Loading again starts from nothing, so strategies or changed limits from an earlier load
    // don't linger when the files no longer have them.
    FreeAIStrategyDefs();
    ReadFile("AI/StrategyConquest.txt", ReadStrategies);
    ReadFile("AI/Conditional.txt", ReadConditions);
    ReadFile("AI/limits.txt", ReadDifficultyLimits);
    CheckCompositionSupportTypes();
    // Runs after the strategies are read, since it walks their finished rows and may add nuclear
    // roles to unit types.
    ValidateStrategyNuclearTypes();
}

// Ends the life of what FindAIStrategyDef has returned, so holders of such pointers must let go of
// them first. The limits go back to their usual values and stay usable.
void FreeAIStrategyDefs() {
    AIStrategyDefs.clear();
    StrategyConditions.clear();
    Limits = UsualLimits;
}
