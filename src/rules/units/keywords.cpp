/*
 * Turns the text of a unit definition into the fields of a UnitType. Five tables pair keywords
 * with a field or a reader, and ReadUnitBody tries them in turn until it meets a word that none of
 * them takes. Readers write straight into the type, and some set other fields along with their
 * own, so the order of the words in a definition can change the result. CompleteDefinition runs
 * once the last word is read, because it derives and checks values that depend on several keywords
 * together. Faults in a definition that can't be passed over end in FatalError.
 */
#include <algorithm>

#include "core/failure.h"
#include "core/text/definition_format.h"
#include "graph/lazy_image.h"
#include "graph/variants.h"
#include "rules/blocked_zone_types.h"
#include "rules/definition_files.h"
#include "rules/definition_parts.h"
#include "rules/explosions/explosion_type.h"
#include "rules/modifiers/reader.h"
#include "rules/modifiers/references.h"
#include "rules/technologies/registry.h"
#include "rules/units/file.h"
#include "state/count_limits.h"
#include "state/units/unit_class.h"

// The keywords of a unit definition.

namespace {

using UnitFormat = DefinitionFormat<UnitType>;

// Scale of the number behind Time in slot settings: 200 in a definition gives 1, the same value
// that a new slot starts with.
constexpr float SlotTimeUnit = 0.005f;
// Shared by the Disassemble keyword and by the property that modifiers change, so that both are
// written in the same unit. Change it for both or the two would no longer match.
constexpr float DisassembleUnit = 3;

// Makes a table row for a bool field. The member pointer is captured by value, so the row stays
// usable after this function has returned.
UnitFormat::Row Switch(const char* keyword, bool UnitType::*field) {
    return {keyword, [field](Parser& reader, UnitType& type) { type.*field = ReadFlag(reader); }};
}

// A number, or a word for 1 or 0.
float ReadFactor(Parser& reader) {
    // The words have to be tried before the number. A definition may thus say yes for 1 or give a
    // fraction such as 0.5.
    if (reader.MatchEitherKeyword("yes", "true")) return 1;
    if (reader.MatchEitherKeyword("no", "false")) return 0;
    return reader.ReadFloat();
}

// ---- Class, technologies and values ----

void ReadType(Parser& reader, UnitType& type) {
    // Besides the class itself this sets defaults that hang on it. Keywords further down can
    // override them, while the same keywords above Type are overwritten, apart from AutoReturn and
    // MaxTiltDivider.
    int32_t unitClass = static_cast<int32_t>(ReadClass(reader));
    type.UnitClass = unitClass;
    // Switched on for this class but not switched off for the others, so an AutoReturn that was
    // set before stays as it was.
    if (unitClass == AirborneClass) type.AutoReturn = true;
    // Multiplies what is there: a divider of 2 becomes 10 for a ship. A MaxTiltDivider keyword
    // below Type replaces the product and isn't multiplied.
    if (IsShipClass(unitClass)) type.MaxTiltDivider *= 5;
    // Compares class numbers, so it rests on the order of the enumerators: classes behind
    // SubwaterClass are no targets in the planner unless a later keyword says so.
    type.TargetInPlanner = unitClass <= SubwaterClass;
    // Sets both flags for every class, to false for all but ground units. Supply and repair ranges
    // that are to open the stockpiles therefore have to stand below Type.
    type.CanAccessUnitStockpile = type.CanAccessWeaponStockpile = unitClass == GroundClass;
}

Technology* ReadTechnology(Parser& reader) { return FindTechnologyByName(reader.ReadString(), true); }

// Both fields are cleared first, so NULL leaves neither a technology nor a target behind. The
// result of matching "to" isn't used, which makes that word optional.
void ReadChangeTypeOnTech(Parser& reader, UnitType& type) {
    type.ChangeTypeOnTech = nullptr;
    type.ChangeTypeOnTechTarget = nullptr;
    if (reader.MatchKeyword("NULL")) return;
    type.ChangeTypeOnTech = ReadTechnology(reader);
    reader.MatchKeyword("to");
    type.ChangeTypeOnTechTarget = ReferToUnitType(reader.ReadString());
}

// Who supplies or repairs others draws on the stockpiles.
template <float UnitType::*Field>
void ReadServiceRange(Parser& reader, UnitType& type) {
    // Definitions give the range in kilometres, and the field holds it in the units of the game.
    // PropertiesOf uses the same factor for modifiers of these ranges.
    type.*Field = reader.ReadFloat() * Kilometres;
    // A range of 0 leaves the flags alone and doesn't take access away. A CanAccess keyword
    // further down still has the last word.
    if (type.*Field > 0) type.CanAccessUnitStockpile = type.CanAccessWeaponStockpile = true;
}

// What a word changes in play goes into the checksum of the rules too: checksum.cpp.
const UnitFormat& UnitValuesFormat() {
    // Built at the first call and kept for all later definitions. Some keywords are two spellings
    // for one field, such as Elevation and MaxElevation or AutoRepair and AutoHealing, and there
    // the later line wins. A negative repair value is raised to 0.
    static const UnitFormat format{
        {"Type", ReadType},
        {"Tech", [](Parser& reader, UnitType& type) { type.Tech = ReadTechnology(reader); }},
        {"DisablingTech",
         [](Parser& reader, UnitType& type) {
             // NULL has to be matched before the lookup, or it would be taken for the name of a
             // technology.
             type.DisablingTech = reader.MatchKeyword("NULL") ? nullptr : ReadTechnology(reader);
         }},
        {"Class",
         [](Parser& reader, UnitType& type) {
             type.Class = reader.MatchKeyword("NULL") ? nullptr : FindTechnologyClassByName(reader.ReadString(), true);
         }},
        {"ChangeTypeOnTech", ReadChangeTypeOnTech},
        {"Range", &UnitType::Range},
        {"Power", &UnitType::Power},
        {"Size", &UnitType::Size},
        {"Speed", &UnitType::Speed},
        {"VirtualSpeed", &UnitType::VirtualSpeed},
        {"MinElevation", &UnitType::MinElevation},
        {"Elevation", &UnitType::MaxElevation},
        {"MaxElevation", &UnitType::MaxElevation},
        {"TurnSpeed", &UnitType::TurnSpeed},
        {"AttackDelay", &UnitType::AttackDelay, SecondsAsGameTime},
        {"ModelLaunchTime", &UnitType::ModelLaunchTime, SecondsAsGameTime},
        {"AttackOnMove", [](Parser& reader, UnitType& type) { type.AttackOnMove = ReadFactor(reader); }},
        {"ProductionCost", &UnitType::ProductionCost},
        {"MaxNumberOnMap", &UnitType::MaxNumberOnMap},
        {"Disassemble", &UnitType::DisassembleTime, DisassembleUnit},
        {"MaxNumberToOrder", &UnitType::MaxNumberToOrder},
        {"CanBeBuilt", [](Parser& reader, UnitType& type) { type.CanBeBuilt = reader.ReadBoolValue() ? 1 : 0; }},
        {"AutoRepair", [](Parser& reader, UnitType& type) { type.AutoRepair = std::max(ReadFactor(reader), 0.0f); }},
        {"AutoHealing", [](Parser& reader, UnitType& type) { type.AutoRepair = std::max(ReadFactor(reader), 0.0f); }},
        {"DecayTimer", &UnitType::DecayTimer},
        {"MaxAutoEngageRange", &UnitType::MaxAutoEngageRange},
        {"ResupplyRange", ReadServiceRange<&UnitType::ResupplyRange>},
        {"RepairRange", ReadServiceRange<&UnitType::RepairRange>},
    };
    return format;
}

// ---- Looks and sounds ----

void ReadLaunchPathIcon(Parser& reader, UnitType& type) {
    // The element pointer belongs to the old name, so both are reset before anything is read. Only
    // the new name is stored here. With NULL, or without the word "element", the type is left with
    // no path icon.
    type.LaunchMePathIcon.clear();
    type.LaunchMePathIconElement = nullptr;
    if (reader.MatchKeyword("NULL") || !reader.ExpectKeyword("element")) return;
    type.LaunchMePathIcon = reader.ReadString();
}

// Changes nothing.
void ReadLaunchSound(Parser& reader, UnitType&) {
    // The number and the details are still consumed, so that the parser ends up at the next
    // keyword. Each detail is optional, but they are tried once in this order.
    ReportIdleWord(reader, "LaunchMeSound");
    reader.ReadInt();
    for (const char* detail : {"Priority", "SoundSize", "Speed", "MuteLength"})
        if (reader.MatchKeyword(detail)) reader.ReadFloat();
}

// Stores the position of the word in the list, so reordering the list changes the stored values:
// "Ground" gives 3, "City" gives 9. An unknown word gives 0, just like "Default".
void ReadDestructionMessage(Parser& reader, UnitType& type) {
    constexpr std::string_view Names[] = {"Default",  "None",     "GroundMobile", "Ground",    "Naval",
                                          "Subwater", "Airborne", "Missile",      "Satellite", "City"};
    auto found = std::find(std::begin(Names), std::end(Names), reader.ReadName());
    type.DestructionMessage = found == std::end(Names) ? 0 : static_cast<int32_t>(found - Names);
}

// The field is a template argument, so that one reader serves the three state images and still
// fits into the table as a plain function.
template <LazyImage* UnitType::*Field>
void ReadStateImage(Parser& reader, UnitType& type) {
    type.*Field = reader.MatchKeyword("NULL") ? nullptr : GetLazyImage(reader.ReadString());
}

const UnitFormat& UnitLooksFormat() {
    // Some rows change the number on its way in: FollowRadius is multiplied by 0.6, so 10 is
    // stored as 6, and MaxTiltDivider is raised to at least 1, which also keeps a division by it
    // from meeting zero.
    static const UnitFormat format{
        {"Movie",
         [](Parser& reader, UnitType& type) {
             // NULL is accepted here, but if no other Movie follows, CompletePictures stops at it,
             // since the movie icon is cut from the movie. The city type is exempt because it
             // skips that step.
             type.Movie = reader.MatchKeyword("NULL") ? nullptr : MakeMovieVariants(reader.ReadString());
         }},
        {"AbstractMovie",
         [](Parser& reader, UnitType& type) {
             // Without an abstract movie, GetAbstractMovieForPlayer falls back to the ordinary
             // one, so NULL is a normal value here.
             type.AbstractMovie = reader.MatchKeyword("NULL") ? nullptr : MakeMovieVariants(reader.ReadString());
         }},
        {"Model", [](Parser& reader,
                     UnitType& type) { type.Model = reader.MatchKeyword("NULL") ? nullptr : ReadModel(reader); }},
        {"Icon", [](Parser& reader, UnitType& type) { type.Icon = MakeImageVariants(reader.ReadString()); }},
        {"RoundIcon", [](Parser& reader, UnitType& type) { type.RoundIcon = MakeImageVariants(reader.ReadString()); }},
        {"IconIDX", &UnitType::IconIDX},
        {"LaunchMePathIcon", ReadLaunchPathIcon},
        {"DrawSize", &UnitType::DrawSize},
        {"ModelDrawSize", &UnitType::ModelDrawSize},
        {"AbstractDrawSize", &UnitType::AbstractDrawSize},
        {"HideAbstract", &UnitType::HideAbstract},
        {"DrawOrder", &UnitType::DrawOrder},
        {"FollowRadius", &UnitType::FollowRadius, 0.6f},
        {"ForceMipMap", &UnitType::ForceMipMap},
        {"FixedRotationAngle", &UnitType::FixedRotationAngle},
        {"MaxTiltDivider",
         [](Parser& reader, UnitType& type) { type.MaxTiltDivider = std::max(reader.ReadFloat(), 1.0f); }},
        {"Sound",
         [](Parser& reader, UnitType& type) {
             type.Sound = static_cast<int32_t>(reader.ReadInt());
             // Volume belongs to the Sound line and is read only directly behind its number.
             // Without it the volume keeps its earlier value.
             if (reader.MatchKeyword("Volume")) type.Volume = reader.ReadFloat();
         }},
        {"LaunchMeSound", ReadLaunchSound},
        {"LaunchMeSoundUI", &UnitType::LaunchMeSoundUI},
        {"DestructionMessage", ReadDestructionMessage},
        {"HighStateStringIDX", &UnitType::HighStateStringIDX},
        {"LowStateStringIDX", &UnitType::LowStateStringIDX},
        {"StateStringIDX", &UnitType::StateStringIDX},
        {"StateIcon", ReadStateImage<&UnitType::StateIcon>},
        {"ToHighStateIcon", ReadStateImage<&UnitType::ToHighStateIcon>},
        {"ToLowStateIcon", ReadStateImage<&UnitType::ToLowStateIcon>},
        {"ToHighStateProcessStringIDX", &UnitType::ToHighStateProcessStringIDX},
        {"ToLowStateProcessStringIDX", &UnitType::ToLowStateProcessStringIDX},
    };
    return format;
}

// ---- Behaviour ----

// Types that only appear through others are no targets of plans.
void SetDependent(UnitType& type, bool& field, bool value) {
    // Works in one direction: setting the flag takes the type out of the planner's targets, while
    // clearing it doesn't put the type back. A TargetInPlanner keyword below can still do that.
    field = value;
    if (value) type.TargetInPlanner = false;
}

void ReadBlockedZoneType(Parser& reader, UnitType& type) {
    // ID 0 stands for no blocked zone. Any word other than these three is registered as the name
    // of a zone type, and the ID is kept in 16 bits.
    if (reader.MatchKeyword("NULL") || reader.MatchEitherKeyword("false", "No"))
        type.BlockedZoneTypeID = 0;
    else
        type.BlockedZoneTypeID = static_cast<uint16_t>(RegisterBlockedZoneType(reader.ReadString()));
}

void ReadMoveToTarget(Parser& reader, UnitType& type) {
    // Starts without a type, and ANY leaves it so: a null type in this list means any unit.
    // Readers of the list have to check for null before they use it.
    UnitTypeCountNode target = MakeUnitTypeCount(nullptr);
    if (!reader.MatchKeyword("ANY")) {
        // A count of 0 marks a type to avoid. AVOID goes with a named type, as it isn't looked for
        // behind ANY.
        if (reader.MatchKeyword("AVOID")) target.count = 0;
        target.type = ReferToUnitType(reader.ReadString());
    }
    // Inserted in front, so the list runs against the order of the definition: the last
    // MoveToTarget line comes first.
    type.MoveToTarget.insert(type.MoveToTarget.begin(), target);
}

void ReadProduces(Parser& reader, UnitType& type) {
    // Clears both lists, since the one keyword fills either of them. Lines below it start afresh,
    // which lets a definition drop what was set before.
    if (reader.MatchKeyword("NULL")) {
        type.ProducesUnits.clear();
        type.ProducesMissiles.clear();
        return;
    }
    std::string name = reader.ReadString();
    // Missiles are asked first, so a name that both kinds share means the missile. A name that no
    // missile type has at this point is taken for a unit type.
    if (MissileType* missile = FindMissileTypeByName(name, false)) {
        auto& list = type.ProducesMissiles;
        // A second line for the same missile is ignored. Entries with a count of 0 don't pass as
        // present, so a real entry is then put in front of them.
        if (std::none_of(list.begin(), list.end(),
                         [&](const MissileLoadEntry& entry) { return entry.type == missile && entry.Count > 0; }))
            list.insert(list.begin(), MissileLoadEntry(missile, 1));
        return;
    }
    UnitType* produced = ReferToUnitType(name);
    // The same rule as for missiles: one entry with a positive count per type, the newest in
    // front.
    auto& list = type.ProducesUnits;
    if (std::none_of(list.begin(), list.end(),
                     [&](const UnitTypeCountNode& node) { return node.type == produced && node.count > 0; }))
        list.insert(list.begin(), MakeUnitTypeCount(produced));
}

// Row for a setting of two bits inside SituationShifts. The enumerator is the position of its
// lower bit, so the positions have to be at least two apart.
UnitFormat::Row Shift(const char* keyword, SituationShift shift) {
    return {keyword, [shift](Parser& reader, UnitType& type) {
                // Keeps the lowest two bits, so only 0 to 3 can come out: 5 becomes 1. Without the
                // mask a larger number would spill into the neighbouring setting.
                uint32_t state = static_cast<uint32_t>(reader.ReadInt()) & 3;
                // Empties the two bits before filling them, as an earlier value would otherwise
                // mix in. At position 2, state 2 clears bits 2 and 3 and then adds 8.
                type.SituationShifts = (type.SituationShifts & ~(3u << shift)) | state << shift;
            }};
}

template <UnitType* UnitType::*Field>
void ReadState(Parser& reader, UnitType& type) {
    // The states are types of their own. Which of them are set decides in DropShiftsWithoutState
    // whether a shift into that state may stay.
    type.*Field = reader.MatchKeyword("NULL") ? nullptr : ReferToUnitType(reader.ReadString());
}

const UnitFormat& UnitBehaviourFormat() {
    // Pairs such as SensorsActivationDelay and SensorActivationDelay write the same field. Rows
    // made with Idle stand for words that definitions may contain without a field being named for
    // them here.
    static const UnitFormat format{
        Switch("AttackerInPlanner", &UnitType::AttackerInPlanner),
        {"TargetInPlanner", &UnitType::TargetInPlanner},
        {"ReportAsHosted", &UnitType::ReportAsHosted},
        {"ExecuteOrdersWhenBesieged", &UnitType::ExecuteOrdersWhenBesieged},
        {"CanCrossBorderDuringPeaceTime", &UnitType::CanCrossBorderDuringPeaceTime},
        {"CanCrossBorder", &UnitType::CanCrossBorder},
        {"AlwaysVisibleOnEnemyTerritory", &UnitType::AlwaysVisibleOnEnemyTerritory},
        {"AutoReturn", &UnitType::AutoReturn},
        Switch("NoAutoDeploy", &UnitType::NoAutoDeploy),
        Switch("AttackIfDestroyed", &UnitType::AttackIfDestroyed),
        Switch("HideOwnership", &UnitType::HideOwnership),
        {"DestroyOnFactionSurrender", &UnitType::DestroyOnFactionSurrender},
        {"DoesNotTriggerWarWhenAttacked", &UnitType::DoesNotTriggerWarWhenAttacked},
        {"DoesNotTriggerWarOnAttack", &UnitType::DoesNotTriggerWarOnAttack},
        Switch("CanPatrolPoint", &UnitType::CanPatrolPoint),
        Switch("CanHangInTheAir", &UnitType::CanHangInTheAir),
        Switch("HiddenFromAllies", &UnitType::HiddenFromAllies),
        Switch("CanSetDEFCON", &UnitType::CanSetDEFCON),
        {"CanAccessGlobalStorage",
         [](Parser& reader, UnitType& type) {
             // Sets both stockpile flags at once. To part them, the definition has to name the
             // single flag below this line.
             type.CanAccessUnitStockpile = type.CanAccessWeaponStockpile = ReadFlag(reader);
         }},
        {"CanAccessUnitStockpile", &UnitType::CanAccessUnitStockpile},
        {"CanAccessWeaponStockpile", &UnitType::CanAccessWeaponStockpile},
        {"NoAutoAttack", [](Parser& reader, UnitType& type) { type.AutoAttack = !ReadFlag(reader); }},
        {"NoAutoAttackSub", [](Parser& reader, UnitType& type) { type.AutoAttackSub = !ReadFlag(reader); }},
        {"Slave", [](Parser& reader, UnitType& type) { SetDependent(type, type.Slave, ReadFlag(reader)); }},
        {"ProducedByAnotherUnit",
         [](Parser& reader, UnitType& type) {
             SetDependent(type, type.ProducedByAnotherUnit, reader.ReadBoolValue());
         }},
        {"SpecialState",
         [](Parser& reader, UnitType& type) {
             SetDependent(type, type.SpecialState, reader.ReadBoolValue());
             // A special state is entered from another type and not built. Taking SpecialState
             // back later doesn't restore CanBeBuilt; that needs its own keyword.
             if (type.SpecialState) type.CanBeBuilt = 0;
         }},
        {"InfluencesAllies", &UnitType::InfluencesAllies},
        {"ShowDisabledOnDeploymentMarker", &UnitType::ShowDisabledOnDeploymentMarker},
        Switch("MoveToTargetInWarPlan", &UnitType::MoveToTargetInWarPlan),
        UnitFormat::Row::Idle("Helper"),
        UnitFormat::Row::Idle("AIVarietyHint"),
        {"BlockedZoneTypeID", ReadBlockedZoneType},
        {"OccupationRadius",
         [](Parser& reader, UnitType& type) {
             type.OccupationRadius = reader.ReadFloat();
             // Happens whatever the radius is, even 0. A unit that occupies and may still cross
             // borders in peace has to say CanCrossBorderDuringPeaceTime below this keyword.
             type.CanCrossBorderDuringPeaceTime = false;
         }},
        {"TimeToOccupyMult", &UnitType::TimeToOccupyMult},
        {"ProductionPlacementRadius", &UnitType::ProductionPlacementRadius},
        {"UnitPlacementRadius", &UnitType::ProductionPlacementRadius},
        {"Produces", ReadProduces},
        {"MoveToTarget", ReadMoveToTarget},
        {"HighState", ReadState<&UnitType::HighState>},
        {"TimeToHighState", &UnitType::TimeToHighState, SecondsAsGameTime},
        {"LowState", ReadState<&UnitType::LowState>},
        {"TimeToLowState", &UnitType::TimeToLowState, SecondsAsGameTime},
        Shift("RetreatShift", RetreatShift),
        Shift("AttackShift", AttackShift),
        UnitFormat::Row::Idle("DefenceShift"),
        Shift("FastMoveShift", FastMoveShift),
        Shift("UnderIceShift", UnderIceShift),
        Shift("AutoOnMoveShift", AutoOnMoveShift),
        Shift("AutoOnRest", AutoOnRestShift),
        {"AutoOnRestDelay", &UnitType::AutoOnRestDelay, SecondsAsGameTime},
        {"AutoCoolDownDelay", &UnitType::AutoCoolDownDelay, SecondsAsGameTime},
        {"AutoCancelReadinessDelay", &UnitType::AutoCoolDownDelay, SecondsAsGameTime},
        {"SelfDestructTime", &UnitType::SelfDestructTime, SecondsAsGameTime},
        {"SensorsActivationDelay", &UnitType::SensorsActivationDelay, SecondsAsGameTime},
        {"SensorActivationDelay", &UnitType::SensorsActivationDelay, SecondsAsGameTime},
        {"WeaponsActivationDelay", &UnitType::WeaponsActivationDelay, SecondsAsGameTime},
        {"WeaponActivationDelay", &UnitType::WeaponsActivationDelay, SecondsAsGameTime},
        {"WeaponsActivationDelayMult", &UnitType::WeaponsActivationDelayMult},
        {"WeaponActivationDelayMult", &UnitType::WeaponsActivationDelayMult},
        {"OnDeployLaunchHostedDelay", &UnitType::OnDeployLaunchHostedDelay, SecondsAsGameTime},
    };
    return format;
}

// ---- Hosting ----

int AddHostingSlot(UnitType& type) {
    // Doesn't check the limit: callers compare HostingSlotCount with MaxHostingSlots first, or the
    // writes below would run past the arrays. Slots are appended, so the numbers of those already
    // there don't change.
    int slot = type.HostingSlotCount++;
    type.SlotLaunch[slot] = 1;
    type.SlotTime[slot] = 1;
    return slot;
}

void ReadSlotSettings(Parser& reader, UnitType& type, int slot) {
    // Both words are optional, but Launch has to come before Time, as each is looked for once.
    // What isn't given keeps its value, so a later HangarExit can change one of them alone.
    if (reader.MatchKeyword("Launch")) type.SlotLaunch[slot] = static_cast<int32_t>(reader.ReadInt());
    if (reader.MatchKeyword("Time")) type.SlotTime[slot] = reader.ReadFloat() * SlotTimeUnit;
}

void ReadAirway(Parser& reader, UnitType& type) {
    // Airways and the hangar share the slots. When the hangar already has one, the message names a
    // maximum that is one lower, which is what remains for airways.
    if (type.HostingSlotCount >= UnitType::MaxHostingSlots)
        FatalError("%s: Used too many airways (max %d)\n", type.Name.c_str(),
                   UnitType::MaxHostingSlots - (type.CarrySlot >= 0));
    ReadSlotSettings(reader, type, AddHostingSlot(type));
}

// Makes the hangar's slot when HangarExit or CanCarryUnit first needs it, and returns the same
// slot afterwards. A negative CarrySlot means that there is no hangar yet. The slot lands behind
// the airways read so far, so it can lie between two of them.
int RequireCarrySlot(UnitType& type) {
    if (type.CarrySlot < 0) {
        if (type.HostingSlotCount >= UnitType::MaxHostingSlots)
            FatalError("%s: Used too many airways and hangars (max %d)\n", type.Name.c_str(),
                       UnitType::MaxHostingSlots);
        type.CarrySlot = static_cast<int8_t>(AddHostingSlot(type));
    }
    return type.CarrySlot;
}

void ReadCanCarryUnit(Parser& reader, UnitType& type) {
    int slot = RequireCarrySlot(type);
    std::string name = reader.ReadString();
    // For a name that a missile type has, the unit type may not be found, and the next line then
    // gets it by reference. The last argument is true for names that no missile type has.
    UnitType* carried = FindUnitTypeByName(name, !FindMissileTypeByName(name, false));
    if (!carried) carried = ReferToUnitType(name);
    // Without "build" the count is 0: the type may be carried, but none is counted aboard, and it
    // adds nothing to the load that CompleteDefinition works out.
    int count = reader.MatchKeyword("build") ? ReadCount(reader, MostAboard) : 0;
    type.HostingLists[slot].push_back(MakeUnitTypeCount(carried, count));
}

void ReadCanHostAircraft(Parser& reader, UnitType& type) {
    int airway = reader.MatchKeyword("airway") ? static_cast<int>(reader.ReadInt()) : 0;
    // Definitions number the airways without the hangar, so numbers from the hangar's slot on move
    // up by one. With the hangar in slot 1, airway 0 stays slot 0 and airway 1 becomes slot 2.
    int slot = type.CarrySlot >= 0 && type.CarrySlot <= airway ? airway + 1 : airway;
    // The slot must exist already, so an Airway line has to stand above the aircraft that use it.
    // The message counts airways without the hangar, in the numbering of the definition.
    if (slot < 0 || slot >= type.HostingSlotCount)
        FatalError("%s: Used airway index is bigger that the total number of airways: %d of %d\n", type.Name.c_str(),
                   airway, type.HostingSlotCount - (type.CarrySlot >= 0));
    UnitType* hosted = ReferToUnitType(reader.ReadString());
    type.HostingLists[slot].push_back(MakeUnitTypeCount(hosted, ReadCount(reader, MostAboard)));
    if (!reader.MatchKeyword("Patrol")) return;
    // Patrol and then AIAutoPatrol can follow on the same line, the second only behind the first.
    // Patrol counts are kept per type and apart from the hosted counts.
    AddUnitTypeCount(type.Patrol, hosted, ReadCount(reader, MostAboard));
    if (!reader.MatchKeyword("AIAutoPatrol")) return;
    // AIAutoPatrol has one bit for each position in Patrol: a type in third place sets bit 2,
    // which is 4. Types from the eighth place on get no bit.
    constexpr size_t PatrolBits = 7;
    for (size_t i = 0; i < std::min(type.Patrol.size(), PatrolBits); i++)
        if (type.Patrol[i].type == hosted) type.AIAutoPatrol |= static_cast<uint8_t>(1u << i);
}

const UnitFormat& UnitHostingFormat() {
    // HangarExit makes the hangar if need be, so it may stand before or after CanCarryUnit. The
    // two spellings of CanHostAircraft share one reader.
    static const UnitFormat format{
        {"Airway", ReadAirway},
        {"HangarExit", [](Parser& reader, UnitType& type) { ReadSlotSettings(reader, type, RequireCarrySlot(type)); }},
        {"CanCarryUnit", ReadCanCarryUnit},
        {"CanHostAircraft", ReadCanHostAircraft},
        {"CanHostAircrafts", ReadCanHostAircraft},
        {"HangarMaxLoad", &UnitType::HangarMaxLoad},
        {"HangarSpaceRequired", &UnitType::HangarSpaceRequired},
        {"TimeToBoard", &UnitType::TimeToBoard, SecondsAsGameTime},
        UnitFormat::Row::Idle("TimeToUnboard", &UnitType::TimeToUnboard, SecondsAsGameTime),
    };
    return format;
}

// ---- Weapons, sensors and rules ----

void AddWeaponConfig(Parser& reader, UnitType& type, std::string_view name) {
    // Names of loadouts are unique within a type. The check comes before the loadout is read, so
    // the list never holds two of one name.
    if (FindWeaponConfig(type, name)) FatalError("Double default weapon config for %s\n", type.Name.c_str());
    type.WeaponConfigs.emplace_back(name, reader, nullptr);
}

MissileType* ReadMissileName(Parser& reader) { return FindMissileTypeByName(reader.ReadString(), true); }

void ReadCanStoreMissiles(Parser& reader, UnitType& type) {
    MissileType* missile = ReadMissileName(reader);
    // The missile was read in a statement of its own because the name stands before the number; as
    // arguments of one call the two could be read in either order.
    MissileLoadEntry entry(missile, static_cast<int32_t>(reader.ReadInt()));
    entry.DefaultOff = reader.MatchKeyword("DefaultOff");
    // Appended, so this list keeps the order of the definition, unlike the lists here that insert
    // in front.
    type.CanStoreMissiles.push_back(entry);
}

void ReadRadar(Parser& reader, UnitType& type) {
    // All Radar lines of a type gather in one standard entry, which is made when the first of them
    // needs it. The pointer is fetched anew each time, because a growing list can move its
    // entries.
    RadarEntry* standard = FindStandardRadars(type.RadarEntries);
    if (!standard) standard = &type.RadarEntries.emplace_back();
    standard->references.push_back(ReadRadarReference(reader));
}

void ReadCrash(Parser& reader, UnitType& type) {
    std::string name = reader.ReadString();
    // Looked up at once, so the explosion type has to be known before the unit that names it. The
    // name is kept for the message.
    type.Crash = FindExplosionTypeByName(name);
    if (!type.Crash) FatalError("Explosion type not found for %s - %s\n", type.Name.c_str(), name.c_str());
}

void ReadModifier(Parser& reader, UnitType& type) {
    Technology* technology = ReadTechnology(reader);
    // A modifier without a value counts as 1. Naming the same technology again replaces its value,
    // so each technology has one entry here.
    float value = reader.MatchKeyword("value") ? reader.ReadFloat() : 1;
    auto carried = std::find_if(type.Modifiers.begin(), type.Modifiers.end(),
                                [&](const auto& modifier) { return modifier.first == technology; });
    if (carried == type.Modifiers.end())
        type.Modifiers.insert(type.Modifiers.begin(), {technology, value});
    else
        carried->second = value;
}

// Reads one missile, then BY and one or more radar types joined by OR, then Message and a number.
// Radars and checks are both inserted in front, so the last one written comes first.
void ReadCheckCoverage(Parser& reader, UnitType& type) {
    CoverageCheck check;
    check.MissileType = ReadMissileName(reader);
    reader.ExpectKeyword("BY");
    do check.Radars.insert(check.Radars.begin(), {FindRadarTypeByName(reader.ReadString(), true)});
    while (reader.MatchKeyword("OR"));
    reader.ExpectKeyword("Message");
    check.Message = static_cast<int32_t>(reader.ReadInt());
    type.CheckCoverage.insert(type.CheckCoverage.begin(), std::move(check));
}

void ReadCheckTargeting(Parser& reader, UnitType& type) {
    TargetingCheck check;
    reader.ExpectKeyword("BY");
    do {
        MissileType* missile = ReadMissileName(reader);
        // Missiles named in a targeting check are also registered by name, outside this type. This
        // happens while reading, before the check itself is complete.
        RegisterCheckedMissileType(missile->Name);
        check.Weapons.insert(check.Weapons.begin(), MissileLoadEntry(missile, 1));
    } while (reader.MatchKeyword("OR"));
    reader.ExpectKeyword("Message");
    reader.ExpectKeyword("Lock");
    check.LockMessage = static_cast<int32_t>(reader.ReadInt());
    reader.ExpectKeyword("NoLock");
    check.NoLockMessage = static_cast<int32_t>(reader.ReadInt());
    // A number of -1 for both means that no text is wanted. Any other number is stored but
    // reported as having no effect.
    if (check.LockMessage != -1 || check.NoLockMessage != -1) ReportIdleWord(reader, "A text behind Lock or NoLock");
    type.CheckTargeting.insert(type.CheckTargeting.begin(), std::move(check));
    type.HasTargetingCheck = true;
}

// Lists which properties modifiers may change for this type, with the scale of each. The scales
// match those of the keywords, so a modifier of RepairRange is also given in kilometres. The
// arrays are static and outlive the call.
ModifiedProperties PropertiesOf(const UnitType& type) {
    static constexpr ModifiedProperty OfCity[] = {
        {SizeProperty},    {MaxNumberOnMapProperty}, {RepairRangeProperty, Kilometres},
        {PowerProperty},   {ProductionProperty},     {ResupplyRangeProperty, Kilometres},
        {ScienceProperty}, {EspionageProperty}};
    static constexpr ModifiedProperty OfUnit[] = {{RangeProperty},
                                                  {SizeProperty},
                                                  {MaxNumberOnMapProperty},
                                                  {VirtualSpeedProperty},
                                                  {SpeedProperty},
                                                  {TurnSpeedProperty},
                                                  {RepairRangeProperty, Kilometres},
                                                  {ProductionCostProperty},
                                                  {MaxElevationProperty},
                                                  {MinElevationProperty},
                                                  {PowerProperty},
                                                  {DisassembleTimeProperty, DisassembleUnit},
                                                  {AttackDelayProperty, SecondsAsGameTime},
                                                  {AttackOnMoveProperty},
                                                  {ResupplyRangeProperty, Kilometres},
                                                  {ModelLaunchTimeProperty, SecondsAsGameTime},
                                                  {CanBeBuiltProperty}};
    // One side names the result type because the arrays differ in length. Two bare arrays would
    // turn into plain pointers and lose their sizes.
    return &type == CityUnitType ? ModifiedProperties(OfCity) : OfUnit;
}

const UnitFormat& UnitRulesFormat() {
    static const UnitFormat format{
        {"Config", [](Parser& reader, UnitType& type) { AddWeaponConfig(reader, type, reader.ReadString()); }},
        {"CanStoreMissiles", ReadCanStoreMissiles},
        {"Radar", ReadRadar},
        {"Crash", ReadCrash},
        {"Modifier", ReadModifier},
        {"AchievementProperty",
         [](Parser& reader, UnitType& type) { ReadAchievementProperty(reader, type.AchievementProperties); }},
        {"ImprovedBy",
         [](Parser& reader, UnitType& type) {
             // The set is made by the first ImprovedBy or AffectedBy. Types without either can
             // have none, which the lookups in pictures.cpp allow for.
             ImprovedBy(GetOrMake(type.ModifierSet), reader, type.IconIDX, &type, PropertiesOf(type));
         }},
        {"AffectedBy",
         [](Parser& reader, UnitType& type) { AddAffected(GetOrMake(type.ModifierSet), reader, PropertiesOf(type)); }},
        {"delete", ReadUnitDeleteClause},
        {"reset", ReadUnitResetClause},
        {"CheckCoverage", ReadCheckCoverage},
        {"CheckTargeting", ReadCheckTargeting},
    };
    return format;
}

// ---- What follows from the keywords ----

void DropShiftsWithoutState(UnitType& type) {
    // Steps by two because each shift takes two bits. State 1 needs a LowState and state 2 a
    // HighState; without it the setting falls back to 0. States 0 and 3 are left as they are.
    for (int shift = RetreatShift; shift <= AutoOnRestShift; shift += 2) {
        uint32_t state = type.SituationShifts >> shift & 3;
        if ((state == 1 && !type.LowState) || (state == 2 && !type.HighState)) type.SituationShifts &= ~(3u << shift);
    }
}

void CompletePictures(UnitType& type) {
    // An icon that is the movie icon itself was filled in by an earlier run and not by the
    // definition. It is dropped here, before MovieIcon is replaced, so that it follows the new
    // movie.
    if (type.Icon == type.MovieIcon) type.Icon = nullptr;
    if (type.RoundIcon == type.MovieIcon) type.RoundIcon = nullptr;
    if (!type.Movie) FatalError("Unit %s - no Movie file!\n", type.Name.c_str());
    // A negative IconIDX means no choice and gives frame 0.
    type.MovieIcon =
        std::make_shared<ImageVariants>(ImageVariantsFromMovieFrame(*type.Movie, std::max(type.IconIDX, 0)));
    // The order matters: the icon falls back to the movie icon, and the round icon to whatever the
    // icon is by then. After this none of the three pointers is null.
    if (!type.Icon) type.Icon = type.MovieIcon;
    if (!type.RoundIcon) type.RoundIcon = type.Icon;
}

void CompleteDefinition(UnitType& type) {
    // A radius that wasn't given, or isn't positive, follows from the size of the picture:
    // DrawSize 27 gives 20.
    if (type.FollowRadius <= 0) type.FollowRadius = type.DrawSize / 1.35f;
    if (type.CarrySlot >= 0) {
        // The hangar has to hold what it starts with. Two units of size 3 and one of size 4 need
        // 10, so a HangarMaxLoad of 8 is raised to 10, while 12 stays.
        int32_t needed = 0;
        for (const UnitTypeCountNode& node : type.HostingLists[type.CarrySlot])
            needed += node.type->HangarSpaceRequired * node.count;
        type.HangarMaxLoad = std::max(type.HangarMaxLoad, needed);
    }
    // Has to wait for the whole body, since HighState and LowState may be named below the shifts
    // that lead to them.
    DropShiftsWithoutState(type);
    if (type.OccupationRadius > 0 && IsFlyingClass(type.UnitClass))
        FatalError("Flying units cannot have OccupationRadius %s\n", type.Name.c_str());
    if (!type.Crash && type.Range > 0) FatalError("No Crash explosion set for the ranged unit %s\n", type.Name.c_str());
    if (&type != CityUnitType) CompletePictures(type);
}

// Cities don't fire.
void ReportCityWeapons(Parser& reader) {
    // Only reports. The word isn't consumed, so the loop in ReadUnitBody goes on to read it as it
    // would for a unit.
    for (const char* word : {"Weapon", "Config", "CanStoreMissiles"})
        if (reader.MatchKeyword(word, false)) ReportIdleWord(reader, std::string(word) + " of a city");
}

}  // namespace

void ReadUnitBody(Parser& reader, UnitType& type) {
    while (true) {
        // Has to come before the tables, which consume the word that it looks for.
        if (&type == CityUnitType) ReportCityWeapons(reader);
        // One word per round: the first table that knows it reads it with all that belongs to it,
        // and the loop starts over. A word in two tables would go to the earlier one.
        if (reader.SkipConditionals() || UnitValuesFormat().ReadOne(reader, type) ||
            UnitBehaviourFormat().ReadOne(reader, type) || UnitRulesFormat().ReadOne(reader, type) ||
            UnitHostingFormat().ReadOne(reader, type) || UnitLooksFormat().ReadOne(reader, type))
            continue;
        // The loadout that has no name begins with its first weapon.
        if (!reader.MatchKeyword("Weapon", false)) break;
        // A second unnamed loadout, or a Config called "default" beside this one, ends in the
        // error of AddWeaponConfig.
        AddWeaponConfig(reader, type, "default");
    }
    // Reached at the first word that nothing above takes. That word is no error here and is left
    // to the caller.
    CompleteDefinition(type);
}
