/*
 * Loads the group recipes from their text file, together with the support, nuclear and defence
 * types they refer to. A recipe is read in a fixed order: settings, members, then target rules,
 * whose gaps are filled with defaults at the end. Recipes point at each other directly, so the
 * records must not move until FreeAIDefinitions. A name must be defined before another recipe can
 * refer to it. Once all are read, LoadAIDefinitions works out which can stand in for which and
 * links the other types to them.
 */
#include <deque>

#include "ai/groups/composition.h"
#include "ai/groups/defence.h"
#include "ai/plans/plan.h"
#include "ai/strategy/tools.h"
#include "ai/strategy/votes.h"
#include "ai/unit_roles.h"
#include "core/failure.h"
#include "core/text/definition_format.h"
#include "core/text/text.h"
#include "rules/definition_files.h"
#include "rules/technologies/registry.h"
#include "rules/units/unit_type.h"

namespace {

// A deque keeps its elements in place when it grows at the end, which the pointers in Listed and
// between recipes depend on.
std::deque<AIGroupComposition> Records;
// A recipe's index is its position here.
AICompositionList Listed;
std::vector<AIGroupMember> SingleTypeMembers;  // by the type's place in its pool

AIGroupComposition* FindRecord(std::string_view name) {
    auto found = std::ranges::find(Records, name, &AIGroupComposition::name);
    return found == Records.end() ? nullptr : &*found;
}

// Finds only what has been read so far, which includes the recipe being read. An unknown name ends
// the program's loading with an error.
AIGroupComposition& ReadCompositionName(Parser& reader) {
    std::string name = reader.ReadName();
    AIGroupComposition* composition = FindRecord(name);
    if (!composition) FatalError("AI group composition not found: %s\n", name.c_str());
    return *composition;
}

UnitType& ReadTypeName(Parser& reader) {
    // City is a bare keyword, whereas other types are quoted names that must exist.
    return reader.MatchKeyword("City") ? *CityUnitType : *FindUnitTypeByName(reader.ReadString(), true);
}

// ---- Placement ----

auto SetsFlag(AIPlacementFlag flag) {
    return [flag](Parser&, AIPlacement& placement) { placement.flags |= flag; };
}

// May occur several times in one placement: the support types gather in the mask. They have to be
// loaded before the recipes.
void ReadFollow(Parser& reader, AIPlacement& placement) {
    std::string name = reader.ReadName();
    int type = FindSupportTypeByName(name);
    if (type < 0) FatalError("Unknown Follow type in AI group composition positioning options: %s\n", name.c_str());
    placement.flags |= PlaceFollow;
    placement.followMask |= Bit(type);
}

void ReadDefenceGroupOption(Parser& reader, AIPlacement& placement) {
    placement.flags |= PlaceByDefenceGroup;
    // The word is accepted on either side of the group's name, hence the second test below.
    if (reader.MatchKeyword("NO_NEGATIVE")) placement.flags |= PlaceNoNegative;
    placement.defenceGroup = FindDefenceGroupByName(reader.ReadName());
    if (reader.MatchKeyword("NO_NEGATIVE")) placement.flags |= PlaceNoNegative;
}

AIPlacement ReadPlacement(Parser& reader) {
    // The category is read as a number, which is why ReadCompositions registers the placement
    // names with the reader first.
    AIPlacement placement{.category = static_cast<int32_t>(reader.ReadInt())};
    ReadAIPlacementOptions(reader, placement);
    return placement;
}

// ---- What stands before the members ----

auto Flag(bool AIGroupComposition::*field) {
    return [field](Parser& reader, AIGroupComposition& group) { group.*field = ReadFlag(reader); };
}

auto Placement(AIPlacement AIGroupComposition::*field) {
    return [field](Parser& reader, AIGroupComposition& group) { group.*field = ReadPlacement(reader); };
}

auto Transport(AICompositionList AIGroupComposition::*list, AITransportKind kind) {
    return [list, kind](Parser& reader, AIGroupComposition& group) {
        AIGroupComposition& carrier = ReadCompositionName(reader);
        // Marks the carrier as well, so that FindTransportCompositions can offer it to cargo that
        // names no carrier of its own.
        carrier.transportRoles |= kind;
        (group.*list).push_back(&carrier);
    };
}

void ReadLink(Parser& reader, AIGroupComposition& group) { group.LinkTo = &ReadCompositionName(reader); }

void ReadPatrol(Parser& reader, AIGroupComposition& group) {
    // The search stops short of the last slot and returns it when the others are taken. With five
    // slots, a sixth PatrolType therefore replaces the fifth instead of running past the end.
    auto slot =
        std::find_if_not(group.PatrolType.begin(), group.PatrolType.end() - 1, std::mem_fn(&AIPlacement::IsSet));
    *slot = ReadPlacement(reader);
}

// A word that matches none of the three leaves the type as it was.
void ReadDistanceType(Parser& reader, AIGroupComposition& group) {
    if (reader.MatchKeyword("radar"))
        group.DistanceType = AIGroupComposition::RadarDistance;
    else if (reader.MatchKeyword("flight"))
        group.DistanceType = AIGroupComposition::FlightDistance;
    else if (reader.MatchKeyword("weapon"))
        group.DistanceType = AIGroupComposition::WeaponDistance;
}

const DefinitionFormat<AIGroupComposition>& HeaderFormat() {
    using Group = AIGroupComposition;
    // Built once, on first use, and shared by all recipes.
    static const DefinitionFormat<Group> format{
        {"LinkTo", ReadLink},
        {"AttachTo", ReadLink},
        {"PlacementType", Placement(&Group::PlacementType)},
        {"AlternativePlacement",
         [](Parser& reader, Group& group) {
             group.AlternativePlacement.push_back(static_cast<int32_t>(reader.ReadInt()));
         }},
        {"AttackType", Placement(&Group::AttackType)},
        {"WaitType", Placement(&Group::WaitType)},
        {"PatrolType", ReadPatrol},
        {"CanAquireOptionalsFromExisting", Flag(&Group::CanAquireOptionalsFromExisting)},
        {"CanJoinAnotherPlanWithSameDestination", Flag(&Group::CanJoinAnotherPlanWithSameDestination)},
        {"CanDetachOptionals", Flag(&Group::CanDetachOptionals)},
        {"ChangePositionAfterAttack", Flag(&Group::ChangePositionAfterAttack)},
        {"DistanceFrom",
         [](Parser& reader, Group& group) { group.DistanceFrom = FindUnitTypeByName(reader.ReadString(), true); }},
        {"DistanceType", ReadDistanceType},
        {"ObsoleteIfTech",
         [](Parser& reader, Group& group) {
             group.ObsoleteIfTech.push_back(FindTechnologyByName(reader.ReadString(), true));
         }},
        {"CanOccupy", &Group::CanOccupy},
        {"SupportedBy",
         [](Parser& reader, Group& group) { group.SupportedBy.push_back(&ReadCompositionName(reader)); }},
        {"AirTransport", Transport(&Group::AirTransport, AirTransportKind)},
        {"SeaTransport", Transport(&Group::SeaTransport, SeaTransportKind)},
        {"SubwaterTransport", Transport(&Group::SubwaterTransport, SubwaterTransportKind)},
    };
    return format;
}

// ---- Members ----

struct MemberAlias {
    std::string name;
    AIGroupMember member;
};
using MemberAliases = std::vector<MemberAlias>;

// Without types when no quoted name follows.
AIGroupMember ReadMember(Parser& reader, const MemberAliases& aliases) {
    AIGroupMember member;
    std::string name;
    // The empty member returned here is what ends the loop in ReadMembers.
    if (!reader.TryReadString(name)) return member;
    // An alias stands for its whole list of types and hides a unit type of the same name. Unlike
    // names of recipes, it is found whatever its letter case.
    for (const MemberAlias& alias : aliases)
        if (EqualNoCase(alias.name, name)) return alias.member;
    // The order of the "then" words becomes the order of preference.
    member.types.push_back(FindUnitTypeByName(name, true));
    while (reader.MatchKeyword("then")) member.types.push_back(FindUnitTypeByName(reader.ReadString(), true));
    return member;
}

void ReadMembers(Parser& reader, AIGroupComposition& group, const MemberAliases& aliases) {
    // A member stays required unless a word behind it says otherwise.
    for (AIGroupMember member; !(member = ReadMember(reader, aliases)).types.empty();) {
        if (reader.MatchKeyword("optional")) {
            member.mode = AIGroupMember::Optional;
        } else if (reader.MatchKeyword("leader")) {
            member.mode = AIGroupMember::Leader;
            // Taken before the member is appended, so it is the place the member is about to get.
            // If several are marked as leader, the last one sets the index.
            group.leaderIndex = static_cast<int32_t>(group.members.size());
        }
        group.members.push_back(member);
    }
    if (group.members.empty()) FatalError("Error loading AI Group composition %s\n", group.name.c_str());
}

// ---- Targets ----

struct TargetReading {
    // The defaults are kept apart from the rules, because ReadTargets applies two of them only
    // after the last line.
    AIGroupComposition& group;
    AttackStrategy defaultStrategy = AttackStrategy::Lazy;
    uint8_t defaultAttackTypes = ConventionalAttackKind;
    float defaultPriority = 1;
};

// The type's place in the tables and, unless it is only a form of another, those of its forms.
std::vector<int> TableIndexesOf(const UnitType& type) {
    std::vector<int> indexes{GetGlobalTypeIndex(type)};
    // A base type follows both chains of forms, low and high, so one line in the file covers all
    // of them. A form named directly affects itself alone.
    if (!type.SpecialState)
        for (UnitType* UnitType::*next : {&UnitType::LowState, &UnitType::HighState})
            for (const UnitType* form = type.*next; form; form = form->*next)
                indexes.push_back(GetGlobalTypeIndex(*form));
    // Types beyond the tables have no slot, and writing to one would run past the array.
    std::erase_if(indexes, [](int index) { return index >= AITypeTableSize; });
    return indexes;
}

// Adds to the kinds found before, so repeated calls collect them. The result tells the caller's
// loop whether a word was taken.
bool ReadAttackType(Parser& reader, uint8_t& attackTypes) {
    uint8_t kind = reader.MatchKeyword("Conventional") ? ConventionalAttackKind
                   : reader.MatchKeyword("Nuclear")    ? NuclearAttackKind
                   : reader.MatchKeyword("Special")    ? SpecialAttackKind
                                                       : 0;
    attackTypes |= kind;
    return kind;
}

// Here a later word replaces an earlier one, and the strategy is left alone when no word matches.
bool ReadAttackStrategy(Parser& reader, AttackStrategy& strategy) {
    if (reader.MatchKeyword("Lazy"))
        strategy = AttackStrategy::Lazy;
    else if (reader.MatchKeyword("Immediate"))
        strategy = AttackStrategy::Immediate;
    else if (reader.MatchEitherKeyword("Defence", "Defense"))
        strategy = AttackStrategy::Defence;
    else
        return false;
    return true;
}

void ReadTarget(Parser& reader, TargetReading& in) {
    static const DefinitionFormat<AITargetRule> numbers{
        {"Priority", &AITargetRule::Priority}, {"Fade", &AITargetRule::Fade}, {"CutOff", &AITargetRule::CutOff},
        {"MaxDist", &AITargetRule::MaxDist},   {"Max", &AITargetRule::Max},
    };
    const UnitType& type = ReadTypeName(reader);
    // Starts from the current rule, so earlier defaults and copied values last unless this line
    // changes them.
    AITargetRule rule = in.group.Target(type);
    // The kinds are not inherited: those named on this line count, and with none named ReadTargets
    // fills in the default.
    rule.attackTypes = 0;
    // The words may come in any order. The loop ends at the first one that none of the three
    // readers takes.
    while (ReadAttackStrategy(reader, rule.strategy) || numbers.ReadOne(reader, rule) ||
           ReadAttackType(reader, rule.attackTypes)) {
    }
    for (int index : TableIndexesOf(type)) in.group.targets[index] = rule;
}

void ReadAvoid(Parser& reader, TargetReading& in) {
    for (int index : TableIndexesOf(ReadTypeName(reader))) {
        AITargetRule& rule = in.group.targets[index];
        // With no priority and an unlimited cutoff, no score can make the type worth an attack.
        // The zero priority also keeps ReadTargets from giving it attack kinds.
        rule.Priority = rule.Fade = 0;
        rule.CutOff = Unlimited;
    }
}

void ReadAvoidContact(Parser& reader, TargetReading& in) {
    constexpr float DefaultKm = 1000;
    const UnitType& type = ReadTypeName(reader);
    float km = reader.MatchKeyword("Dist") ? reader.ReadFloat() : DefaultKm;
    in.group.AvoidContact = true;
    // Kilometres become an angle here, so that contacts can be compared on the globe without
    // converting again.
    for (int index : TableIndexesOf(type)) in.group.avoidContactAngles[index] = km * RadiansPerKm;
}

// Replaces the whole table, so lines for single types belong behind it. Rules from a finished
// recipe arrive with their strategies settled, and this group's default strategy no longer affects
// them.
void ReadCopy(Parser& reader, TargetReading& in) {
    bool targets = reader.MatchKeyword("Targets");
    if (!targets && !reader.MatchKeyword("AvoidContact"))
        FatalError("Unknown copy parameter in AI group composition: %s\n", in.group.name.c_str());
    std::string name = reader.ReadName();
    const AIGroupComposition* source = FindRecord(name);
    if (!source) FatalError("AI group composition not found for copy: %s\n", name.c_str());
    if (targets) {
        in.group.targets = source->targets;
    } else {
        in.group.avoidContactAngles = source->avoidContactAngles;
        in.group.AvoidContact = source->AvoidContact;
    }
}

// Changes the rules that still hold the former default. With a default of 1 and one target set to
// 5, a new default of 2 turns the 1s into 2 and leaves the 5. A rule explicitly set to the former
// default changes with the rest.
void ReadDefaultPriority(Parser& reader, TargetReading& in) {
    float priority = reader.ReadFloat();
    for (AITargetRule& rule : in.group.targets)
        if (rule.Priority == in.defaultPriority) rule.Priority = priority;
    in.defaultPriority = priority;
}

void ReadReturn(Parser& reader, TargetReading& in) {
    reader.ExpectKeyword("when");
    UnitTypeCountList& conditions = in.group.returnConditions;
    while (reader.MatchKeyword("type")) {
        UnitType* type = FindUnitTypeByName(reader.ReadString(), true);
        // Inserting at the front reverses the order of the file.
        conditions.insert(conditions.begin(), {type, static_cast<int32_t>(reader.ReadInt())});
    }
}

template <class Number>
auto ForAllTargets(Number AITargetRule::*field) {
    // Unlike the default priority, this overwrites every rule, including those of earlier Target
    // lines. Such defaults have to come before the targets that differ from them.
    return [field](Parser& reader, TargetReading& in) {
        // The field's own type chooses the reader: Max is read as a whole number, the distances
        // and factors as floats.
        auto value = std::is_integral_v<Number> ? static_cast<Number>(reader.ReadInt())
                                                : static_cast<Number>(reader.ReadFloat());
        for (AITargetRule& rule : in.group.targets) rule.*field = value;
    };
}

const DefinitionFormat<TargetReading>& TargetFormat() {
    static const DefinitionFormat<TargetReading> format{
        {"extra",
         [](Parser& reader, TargetReading& in) {
             reader.ExpectKeyword("missile");
             in.group.extraMissiles = static_cast<int32_t>(reader.ReadInt());
         }},
        {"DefaultAttackStrategy",
         [](Parser& reader, TargetReading& in) {
             while (ReadAttackStrategy(reader, in.defaultStrategy)) {
             }
         }},
        {"DefaultMaxDist", ForAllTargets(&AITargetRule::MaxDist)},
        {"DefaultFade", ForAllTargets(&AITargetRule::Fade)},
        {"DefaultCutOff", ForAllTargets(&AITargetRule::CutOff)},
        {"DefaultMax", ForAllTargets(&AITargetRule::Max)},
        {"DefaultAttackType",
         [](Parser& reader, TargetReading& in) {
             // Cleared first, so that the named kinds replace the conventional default instead of
             // joining it.
             in.defaultAttackTypes = 0;
             while (ReadAttackType(reader, in.defaultAttackTypes)) {
             }
         }},
        {"DefaultPriority", ReadDefaultPriority},
        {"Target", ReadTarget},
        {"Avoid", ReadAvoid},
        {"AvoidContact", ReadAvoidContact},
        {"copy", ReadCopy},
        {"MaxTargets",
         [](Parser& reader, TargetReading& in) { in.group.MaxTargets = static_cast<int32_t>(reader.ReadInt()); }},
        {"PriorityDivider", [](Parser& reader, TargetReading& in) { in.group.PriorityDivider = reader.ReadFloat(); }},
        {"Return", ReadReturn},
    };
    return format;
}

// Fills the gaps once all lines are read, so it doesn't matter where the default strategy and
// attack kinds stand in the file.
void ReadTargets(Parser& reader, AIGroupComposition& group) {
    TargetReading in{group};
    TargetFormat().Read(reader, in);
    for (AITargetRule& rule : group.targets) {
        // The special kind is masked out: nuclear with special still counts as nuclear only. A
        // rule without kinds doesn't, even if the default it gets below is nuclear.
        bool nuclearOnly = (rule.attackTypes & (ConventionalAttackKind | NuclearAttackKind)) == NuclearAttackKind;
        if (rule.strategy == AttackStrategy::NotSet)
            rule.strategy = nuclearOnly ? AttackStrategy::Lazy : in.defaultStrategy;
        // Rules with priority 0 keep no kinds, so they stay out of the weapon lists.
        if (rule.Priority > 0 && !rule.attackTypes) rule.attackTypes = in.defaultAttackTypes;
    }
}

// ---- The file ----

// A name that is known keeps its place, and the roles that others have given it.
AIGroupComposition& DefineComposition(const std::string& name) {
    AIGroupComposition* group = FindRecord(name);
    if (!group) {
        group = &Records.emplace_back();
        group->index = static_cast<int32_t>(Listed.size());
        Listed.push_back(group);
    }
    // A repeated definition starts from blank values instead of adding to the old ones. It is
    // moved into the existing record, so pointers held by other recipes stay good and see the new
    // content.
    AIGroupComposition fresh;
    fresh.name = name;
    fresh.index = group->index;
    fresh.transportRoles = group->transportRoles;
    return *group = std::move(fresh);
}

// The record exists before its settings are read, so a recipe can name itself.
void ReadComposition(Parser& reader, const MemberAliases& aliases) {
    AIGroupComposition& group = DefineComposition(reader.ReadName());
    HeaderFormat().Read(reader, group);
    ReadMembers(reader, group, aliases);
    ReadTargets(reader, group);
    if (!group.PlacementType.IsSet()) FatalError("AI group %s - no Positioning type set\n", group.name.c_str());
    // Set last, as the entry must point at the record itself and needs the placement that was
    // read.
    group.ownEntry.composition = &group;
    group.ownEntry.placement = group.PlacementType;
}

void ReadCompositions(Parser& reader, MemberAliases& aliases) {
    RegisterAIPlacementNames(reader);
    // Included files share the alias list, so an alias defined in one can be used after it. Each
    // file has its own reader, and the placement names are registered again for it.
    ReadDefinitionFile(
        reader, [&](Parser& included) { ReadCompositions(included, aliases); },
        [&] {
            if (reader.MatchKeyword("Def")) {
                std::string name = reader.ReadString();
                // Read with an empty alias list: an alias has to spell out its unit types and
                // can't build on another.
                aliases.push_back({name, ReadMember(reader, {})});
            } else if (reader.MatchKeyword("Group")) {
                ReadComposition(reader, aliases);
            } else {
                return false;
            }
            return true;
        });
}

// Tests both directions of every pair, since standing in is not mutual. It has to wait for the
// last definition, because a repeated one would wipe the result.
void FindCompatibleCompositions() {
    for (AIGroupComposition& wanted : Records)
        for (const AIGroupComposition& standIn : Records)
            if (&standIn != &wanted && IsCompatibleComposition(standIn, wanted)) wanted.compatible.push_back(&standIn);
}

void MakeSingleTypeMembers() {
    // Sized once for all slots, so the references handed out by GetSingleTypeMember hold until the
    // next load. Slots without a type keep a member without types.
    SingleTypeMembers.assign(MaxUnitTypeSlots, {});
    for (int i = 0; i < MaxUnitTypeSlots; i++)
        if (UnitType* type = GetUnitTypeByPoolIndex(i)) SingleTypeMembers[i] = {{type}, AIGroupMember::Hosted};
}

}  // namespace

void ReadAIPlacementOptions(Parser& reader, AIPlacement& placement) {
    static const DefinitionFormat<AIPlacement> options{
        {"self", SetsFlag(PlaceSelf)},
        {"distant", SetsFlag(PlaceDistant)},
        {"closest", SetsFlag(PlaceClosest)},
        {"free", SetsFlag(PlaceFree)},
        {"FarFromBorder", SetsFlag(PlaceFarFromBorder)},
        {"FullCover", SetsFlag(PlaceFullCover)},
        {"Follow", ReadFollow},
        {"DefenceGroup", ReadDefenceGroupOption},
        {"Safe", SetsFlag(PlaceSafe)},
    };
    // Takes options in any order, and leaves the first unknown word to the caller.
    while (options.ReadOne(reader, placement)) {
    }
}

void ReadAIPositioning(Parser& reader, AIPositioning& positioning) {
    // Keeps reading until a word doesn't match, so the last kind named wins.
    for (;;) {
        if (reader.MatchKeyword("none")) {
            positioning.kind = AIPositioning::None;
        } else if (reader.MatchKeyword("Border")) {
            positioning.kind = AIPositioning::Border;
        } else if (reader.MatchKeyword("SafeBorder")) {
            positioning.kind = AIPositioning::SafeBorder;
        } else if (reader.MatchKeyword("DynamicPlacement")) {
            // Replaces the whole value, including flags gathered by an earlier "add".
            positioning = {AIPositioning::Dynamic, ReadPlacement(reader)};
        } else if (reader.MatchKeyword("add")) {
            positioning.kind = AIPositioning::Add;
            // Without a category the placement can't pass for one of its own: just its flags and
            // follow mask are meant to join.
            positioning.placement.category = PlacementNotSet;
            ReadAIPlacementOptions(reader, positioning.placement);
        } else if (reader.MatchKeyword("Block")) {
            positioning.kind = AIPositioning::Block;
        } else {
            return;
        }
    }
}

const AICompositionList& AICompositions() { return Listed; }
const AIGroupComposition* FindAIGroupCompositionByName(std::string_view name) { return FindRecord(name); }
const AIGroupMember& GetSingleTypeMember(const UnitType& type) { return SingleTypeMembers[type.PoolIndex]; }

// The order matters. Old data goes first, the types that placements name come before the recipes,
// and the links come last, when every recipe has its final content.
void LoadAIDefinitions() {
    FreeAIDefinitions();
    ResetAIGlobals();
    LoadSupportTypes();
    LoadNuclearTypes();
    LoadDefenceGroups();
    MakeSingleTypeMembers();

    Parser reader;
    reader.OpenFile("AI/GroupsConquest.txt");
    MemberAliases aliases;
    ReadCompositions(reader, aliases);

    FindCompatibleCompositions();
    LinkSupportTypeCompositions();
    LinkNuclearTypeCompositions();
    LinkDefenceGroups();
}

// Pointers and references to recipes and single-type members end here. The list of pointers is
// emptied before the records it points into.
void FreeAIDefinitions() {
    AIDefenceGroups.clear();
    FreeAITypes();
    Listed.clear();
    Records.clear();
    SingleTypeMembers.clear();
}
