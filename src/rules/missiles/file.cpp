/*
 * Turns the text definitions of missiles into finished records and a checksum over them.
 * LoadMissileTypes drives it: it resets the shared tables, reads the file with its includes,
 * derives the values that depend on the complete set and then writes each record to a stream. A
 * definition is read word by word through three keyword tables that are tried in turn. Reading
 * goes in the order of the file, so templates and categories must stand before the missiles that
 * name them, and technologies and explosions must be loaded already.
 */
#include <algorithm>
#include <cmath>
#include <unordered_map>

#include "core/failure.h"
#include "core/files/crc32.h"
#include "core/files/data_checksums.h"
#include "core/log.h"
#include "core/memory/bit_stream.h"
#include "core/text/definition_format.h"
#include "graph/variants.h"
#include "rules/database.h"
#include "rules/definition_files.h"
#include "rules/definition_parts.h"
#include "rules/explosions/explosion_type.h"
#include "rules/missiles/missile_type.h"
#include "rules/missiles/values.h"
#include "rules/modifiers/reader.h"
#include "rules/modifiers/references.h"
#include "rules/technologies/registry.h"
#include "rules/units/unit_type.h"

// "Units/Missiles.txt": the weapons, the templates that they take values from, and their categories.

float GlobalMissileSpeedModifier = 1;

namespace {

// For one missile, real and fake heads together.
constexpr int MaxWarheads = 20;
constexpr float FullCircle = 2 * Pi;
// A turn may cost this part of the range at most, and the way around is a little longer than the arc.
constexpr float TurnShareOfRange = 0.25f;
constexpr float TurnDetour = 1.05f;

std::vector<MissileType*> templates;  // newest first, while the file is read
bool readingTemplate = false;         // templates don't build on one another
// Where each missile was last defined. It outlives the loading, for PlaceOf.
std::unordered_map<const MissileType*, DefinitionPlace> places;

// Compares the exact name and gives null if there is none.
MissileType* FindTemplate(std::string_view name) {
    for (MissileType* type : templates)
        if (type->Name == name) return type;
    return nullptr;
}

uint32_t ReadClassBit(Parser& reader) { return ClassBit(ReadClass(reader)); }

// Copies a template into the record. Values of the copied part that were read before this word are
// overwritten, so it belongs at the start of a definition.
void ReadTemplate(Parser& reader, MissileType& type) {
    std::string name = reader.ReadString();
    const MissileType* from = FindTemplate(name);
    if (!from || readingTemplate) FatalError("Missile type not found: %s\n", name.c_str());
    // Assigns the MissileTraits part alone; members that MissileType itself declares keep their
    // values.
    static_cast<MissileTraits&>(type) = *from;
    // The template's names go in front of those already there, in reverse: A, B arrive as B, A.
    // The order matters because the names are written to the checksum stream one after the other.
    type.SpecificTargetNames.insert(type.SpecificTargetNames.begin(), from->SpecificTargetNames.rbegin(),
                                    from->SpecificTargetNames.rend());
}

void ReadIcon(Parser& reader, MissileType& type) {
    // Equal pointers mean that ReadBody filled in the round icon from the plain one. Dropping it
    // lets ReadBody do so again with the new icon; otherwise a MODIFY would keep the old picture
    // in the round one.
    if (type.RoundIcon == type.Icon) type.RoundIcon = nullptr;
    type.Icon = MakeImageVariants(reader.ReadString());
}

void ReadTrail(Parser& reader, MissileType& type) {
    using Format = DefinitionFormat<TrailSettings>;
    static const Format format{
        {"Disabled", [](Parser&, TrailSettings& trail) { trail.Enabled = false; }},
        {"StandardBlend", [](Parser& next, TrailSettings&) { ReportIdleWord(next, "StandardBlend"); }},
        {"MaxPoints", &TrailSettings::MaxPoints},
        {"MaxLength", &TrailSettings::MaxLength, Kilometres},
        {"WidthMult", &TrailSettings::WidthMult},
        {"StartColor", [](Parser& next, TrailSettings& trail) { next.ReadColor(trail.StartColor, 1); }},
        {"EndColor", [](Parser& next, TrailSettings& trail) { next.ReadColor(trail.EndColor, 0); }},
        {"BlendR", &TrailSettings::BlendR},
        {"BlendG", &TrailSettings::BlendG},
        {"BlendB", &TrailSettings::BlendB},
        Format::Row::Idle("BlendA"),
    };
    // Reads trail words until one comes that the trail table doesn't know, which is left to the
    // caller's tables. The word "Trajectory" alone switches the trail on, and it does so before
    // the loop so that "Disabled" can take it back.
    TrailSettings& trail = type.Trajectory;
    trail.Enabled = true;
    while (format.ReadOne(reader, trail)) {
    }
    // Smaller values are raised, not rejected: 5 points become 10.
    trail.MaxPoints = std::max(trail.MaxPoints, 10);
    trail.MaxLength = std::max(trail.MaxLength, Pi / 200);
}

void ReadCanBeUsedAgainst(Parser& reader, MissileType& type) {
    // A string names one specific target and goes to the front of the list; anything else is read
    // as a class and adds its bit. ReadBody later adds these classes to Affects too.
    std::string name;
    if (reader.TryReadString(name))
        type.SpecificTargetNames.insert(type.SpecificTargetNames.begin(), name);
    else
        type.CanBeUsedAgainst |= ReadClassBit(reader);
}

// Adds to the list and replaces nothing: an explosion named twice is in it twice.
void ReadExplosion(Parser& reader, MissileType& type) {
    std::string name = reader.ReadString();
    ExplosionType* explosion = FindExplosionTypeByName(name);
    if (!explosion) FatalError("Explosion type not found for %s - %s\n", type.Name.c_str(), name.c_str());
    type.Explosions.push_back(explosion);
}

void ReadProductionClass(Parser& reader, MissileType& type) {
    // The bare word NULL takes a class away again, for instance one that was set earlier.
    type.Class = reader.MatchKeyword("NULL") ? nullptr : FindTechnologyClassByName(reader.ReadString(), true);
}

void ReadHeads(Parser& reader, int32_t& count, MissileType*& headsType) {
    count = static_cast<int32_t>(reader.ReadInt());
    headsType = FindMissileTypeByName(reader.ReadString(), true);
}

void ReadCategory(Parser& reader, const std::vector<WeaponCategory>& table, uint32_t& mask, const char* tableName) {
    // The name and the flag are both read before the lookup is judged, so after an unknown
    // category reading goes on behind the entry.
    std::string name = reader.ReadString();
    bool member = ReadFlag(reader);
    int position = FindWeaponCategory(table, name);
    // A category's bit is its position in the table: position 3 is the value 8. A false flag
    // clears the bit, so a definition can leave a category it already had: mask 10 without
    // position 1 becomes 8.
    if (position < 0)
        ReportParseError(reader, "%s category not found: %s\n", tableName, name.c_str());
    else if (member)
        mask |= 1u << position;
    else
        mask &= ~(1u << position);
}

// The first two hints have fixed places and are reached by index; the named ones follow from
// position 2 on. The list must therefore hold at least two entries at any time.
void ReadAIHint(Parser& reader, MissileType& type) {
    if (reader.MatchKeyword("CounterValue")) {
        type.AIHints[AIHint::CounterValue].value = reader.ReadFloat();
    } else if (reader.MatchKeyword("CounterForce")) {
        type.AIHints[AIHint::CounterForce].value = reader.ReadFloat();
    } else if (reader.ExpectKeyword("Specific")) {
        std::string name = reader.ReadString();
        auto hint = std::find_if(type.AIHints.begin() + 2, type.AIHints.end(),
                                 [&](const AIHint& candidate) { return candidate.name == name; });
        // Asked before a missing hint is made, so deleting an unknown name changes nothing.
        if (reader.MatchKeyword("Delete")) {
            if (hint != type.AIHints.end()) type.AIHints.erase(hint);
            return;
        }
        // The hint is at the end here, so this appends. The returned iterator has to replace the
        // old one, which the insertion makes invalid.
        if (hint == type.AIHints.end())
            hint = type.AIHints.insert(hint, AIHint{.kind = AIHint::SpecificName, .name = name});
        hint->value = reader.ReadFloat();
    }
}

// Takes back single values that the record already holds, such as those of an earlier definition
// that a MODIFY builds on. An unknown word after "delete" is fatal.
void ReadMissileDelete(Parser& reader, MissileType& type) {
    if (reader.MatchKeyword("ImprovedBy")) {
        DeleteImprovedBy(GetOrMake(type.Modifiers), reader);
    } else if (reader.MatchKeyword("AffectedBy")) {
        DeleteAffectedBy(GetOrMake(type.Modifiers), reader);
    } else if (reader.MatchKeyword("Explosion")) {
        // Removes every copy of the explosion. An unknown name gives null, which matches nothing
        // because ReadExplosion stores no null.
        std::erase(type.Explosions, FindExplosionTypeByName(reader.ReadString()));
    } else if (reader.MatchKeyword("Ballistic")) {
        type.Ballistic = false;
    } else if (reader.MatchKeyword("FreeFalling")) {
        type.FreeFalling = false;
    } else if (reader.MatchKeyword("AutoSlowDown")) {
        type.AutoSlowDown = false;
    } else if (reader.MatchKeyword("SingleAttack")) {
        type.SingleAttack = false;
    } else if (reader.MatchKeyword("CanBeUsedAgainst")) {
        std::string name;
        if (reader.TryReadString(name))
            std::erase(type.SpecificTargetNames, name);
        else
            type.CanBeUsedAgainst &= ~ReadClassBit(reader);
    } else if (reader.MatchKeyword("Affects")) {
        uint32_t bit = ReadClassBit(reader);
        // Both masks have to lose the class: ReadBody adds CanBeUsedAgainst to Affects at the end
        // and would bring it back.
        type.Affects &= ~bit;
        type.CanBeUsedAgainst &= ~bit;
    } else if (reader.MatchKeyword("GlobalShowType")) {
        type.GlobalShowType &= ~ReadBit(reader);
    } else if (reader.MatchKeyword("DisablingTech")) {
        type.DisablingTech = nullptr;
    } else if (reader.MatchKeyword("AchievementProperty")) {
        DeleteAchievementProperty(reader, type.AchievementProperties);
    } else {
        FatalError(
            "Delete can be followed only by ImprovedBy, AffectedBy, Explosion, GlobalShowType, Affects, "
            "CanBeUsedAgainst, SingleAttack, AutoSlowDown, Ballistic, FreeFalling, DisablingTech, AchievementProperty "
            "in missile %s\n",
            type.Name.c_str());
    }
}

// Empties whole lists and masks where "delete" takes out single entries.
void ReadMissileReset(Parser& reader, MissileType& type) {
    if (reader.MatchKeyword("ImprovedBy")) {
        GetOrMake(type.Modifiers).ClearImprovedBy();
    } else if (reader.MatchKeyword("AffectedBy")) {
        GetOrMake(type.Modifiers).ClearAffectedBy();
    } else if (reader.MatchKeyword("CanBeUsedAgainst")) {
        // Affects stays as it is: the missile still affects these classes though it can't be aimed
        // at them.
        type.CanBeUsedAgainst = 0;
        type.SpecificTargetNames.clear();
    } else if (reader.MatchKeyword("Affects")) {
        // Cleared together for the same reason as in ReadMissileDelete: ReadBody would refill
        // Affects from CanBeUsedAgainst.
        type.CanBeUsedAgainst = type.Affects = 0;
    } else if (reader.MatchKeyword("GlobalShowType")) {
        type.GlobalShowType = 0;
    } else if (reader.MatchKeyword("AchievementProperties")) {
        type.AchievementProperties.clear();
    } else {
        FatalError(
            "Reset can be followed only by ImprovedBy, AffectedBy, GlobalShowType, Affects, CanBeUsedAgainst, "
            "AchievementProperties in missile %s\n",
            type.Name.c_str());
    }
}

using MissileFormat = DefinitionFormat<MissileType>;

MissileFormat::Row Switch(const char* keyword, bool MissileType::*field) {
    // The member pointer is captured by value, since the row lives on in a static table after this
    // call.
    return {keyword, [field](Parser& reader, MissileType& type) { type.*field = ReadFlag(reader); }};
}

const MissileFormat& MissileLooksFormat() {
    // Built on the first call and kept. Rows are applied in the order of the file, so of two words
    // that set the same field the later one counts.
    static const MissileFormat format{
        {"Model", [](Parser& reader, MissileType& type) { type.Model = ReadModel(reader); }},
        {"Movie", [](Parser& reader, MissileType& type) { type.Movie = MakeMovieVariants(reader.ReadString()); }},
        {"Icon", ReadIcon},
        {"RoundIcon",
         [](Parser& reader, MissileType& type) { type.RoundIcon = MakeImageVariants(reader.ReadString()); }},
        {"Sound",
         [](Parser& reader, MissileType& type) {
             ReadSoundAlternatives(reader, type.Sounds, type.SoundPriority, type.SoundSize, type.SoundVolume,
                                   type.SoundSpeed, type.SoundMuteLength);
         }},
        {"DrawBomb",
         [](Parser&, MissileType& type) {
             // DrawBomb and DrawNuke combine in either order, while any other style before them is
             // replaced.
             type.DrawStyle =
                 type.DrawStyle == MissileType::DrawNuke ? MissileType::DrawBombAndNuke : MissileType::DrawBomb;
         }},
        {"DrawNuke",
         [](Parser&, MissileType& type) {
             if (type.DrawStyle == MissileType::DrawBomb) {
                 type.DrawStyle = MissileType::DrawBombAndNuke;
             } else {
                 type.DrawStyle = MissileType::DrawNuke;
                 // A nuke comes with its trail; "Trajectory Disabled" further down can switch it
                 // off again.
                 type.Trajectory.Enabled = true;
             }
         }},
        {"DrawLaser", [](Parser&, MissileType& type) { type.DrawStyle = MissileType::DrawLaser; }},
        {"Immediate",
         [](Parser&, MissileType& type) {
             // A laser without colour, steps or cycles. A "Color" or "DrawSteps" behind this word
             // would set its value anew.
             type.DrawStyle = MissileType::DrawLaser;
             type.Color = {0, 0, 0, 0};
             type.DrawCycles = type.DrawSteps = 0;
         }},
        {"DrawWave",
         [](Parser& reader, MissileType& type) {
             type.DrawStyle = reader.MatchKeyword("Passive") ? MissileType::DrawPassiveWave : MissileType::DrawWave;
         }},
        {"Color", [](Parser& reader, MissileType& type) { reader.ReadColor(type.Color); }},
        {"DrawSteps", &MissileType::DrawSteps},
        {"DrawCycles", &MissileType::DrawCycles},
        {"DrawSize", &MissileType::DrawSize},
        {"ModelDrawSize", &MissileType::ModelDrawSize},
        {"AbstractDrawSize", &MissileType::AbstractDrawSize},
        {"ForceMipMap", &MissileType::ForceMipMap},
        {"FixedRotationAngle", &MissileType::FixedRotationAngle},
        {"SmokeSpeedMult", &MissileType::SmokeSpeedMult},
        {"SmokeSizeMult", &MissileType::SmokeSizeMult},
        {"LaunchLightSize", &MissileType::LaunchLightSize},
        {"Trajectory", ReadTrail},
        {"Hidden", &MissileType::Hidden},
        {"HideRange", &MissileType::HideRange},
        {"HideNumberOfMissiles", &MissileType::HideNumberOfMissiles},
        {"InRangeStringID", &MissileType::InRangeStringID},
        {"GlobalShowType", [](Parser& reader, MissileType& type) { type.GlobalShowType |= ReadBit(reader); }},
    };
    return format;
}

// "Elevation" and "MaxElevation" write the same field, so the later one in a definition counts.
const MissileFormat& MissileBehaviourFormat() {
    static const MissileFormat format{
        Switch("Ballistic", &MissileType::Ballistic),
        Switch("FreeFalling", &MissileType::FreeFalling),
        {"CanRetarget", &MissileType::CanRetarget},
        {"MaximizeExposure", &MissileType::MaximizeExposure},
        {"PreferPopulationOverDistance", &MissileType::PreferPopulationOverDistance},
        {"Switchable",
         [](Parser& reader, MissileType& type) {
             type.Switchable = ReadFlag(reader);
             // MatchKeyword stands first so that the word is consumed in any case. With a false
             // flag, "OFF" is read but has no effect; left unread, it would end the body.
             if (reader.MatchKeyword("OFF") && type.Switchable) type.StartsOff = true;
             if (reader.MatchKeyword("ON") && type.Switchable) type.StartsOff = false;
         }},
        {"CanBeLimited", &MissileType::CanBeLimited},
        {"DoesNotTriggerWarOnAttack", &MissileType::DoesNotTriggerWarOnAttack},
        Switch("AutoSlowDown", &MissileType::AutoSlowDown),
        Switch("SingleAttack", &MissileType::SingleAttack),
        {"CanBeIntercepted", &MissileType::CanBeIntercepted},
        {"LeadGuidance", &MissileType::LeadGuidance},
        {"Elevation", &MissileType::MaxElevation},
        {"MaxElevation", &MissileType::MaxElevation},
        {"MinElevation", &MissileType::MinElevation},
        {"CanBeUsedAgainst", ReadCanBeUsedAgainst},
        {"Affects", [](Parser& reader, MissileType& type) { type.Affects |= ReadClassBit(reader); }},
        {"RequiresPreciseTargeting", &MissileType::RequiresPreciseTargeting},
        {"Subwater",
         [](Parser& reader, MissileType& type) {
             type.Subwater = reader.ReadBoolValue();
             // Subwater brings the launch and the route check with it. A false value leaves both
             // alone, and their own keywords may change them afterwards.
             if (type.Subwater) type.SubwaterLaunch = type.CheckSubwaterRoute = true;
         }},
        {"CheckSubwaterRoute", &MissileType::CheckSubwaterRoute},
        {"SubwaterLaunch", &MissileType::SubwaterLaunch},
        {"SimplifiedVisibilityCheck", &MissileType::SimplifiedVisibilityCheck},
        {"Power", &MissileType::Power},
        {"Range", &MissileType::Range},
        {"MinRange", &MissileType::MinRange},
        {"Speed", &MissileType::Speed},
        {"AttackAngle",
         [](Parser& reader, MissileType& type) {
             // Degrees in the file, radians in the record, and the cosine of half the angle beside
             // it: 60 becomes about 1.047 and 0.866. For ballistic missiles ReadBody replaces
             // both.
             type.AttackAngle = reader.ReadFloat() * Pi / 180;
             type.AttackAngleHalfCos = std::cos(type.AttackAngle / 2);
         }},
        {"TurnSpeed", &MissileType::TurnSpeed},
        {"Precision", &MissileType::Precision},
        {"Explosion", ReadExplosion},
        {"Heads", [](Parser& reader, MissileType& type) { ReadHeads(reader, type.Heads, type.HeadsType); }},
        {"FakeHeads", [](Parser& reader, MissileType& type) { ReadHeads(reader, type.FakeHeads, type.FakeHeadsType); }},
        {"IndependentTargeting", &MissileType::IndependentTargeting},
        {"SplitPathPercent", &MissileType::SplitPathPercent},
        {"SplitMinDist", &MissileType::SplitMinDist, Kilometres},
    };
    return format;
}

// Handed to ImprovedBy and AffectedBy alike, so both work with the same properties.
constexpr ModifiedProperty MissileProperties[] = {{RangeProperty},
                                                  {MinRangeProperty},
                                                  {PrecisionProperty},
                                                  {DamageProperty},
                                                  {SpeedProperty},
                                                  {TurnSpeedProperty},
                                                  {CanBeInterceptedProperty},
                                                  {ProductionCostProperty},
                                                  {MaxElevationProperty},
                                                  {MinElevationProperty},
                                                  {PowerProperty},
                                                  {LeadGuidanceProperty},
                                                  {HeadsProperty},
                                                  {FakeHeadsProperty},
                                                  {FullEffectRangeProperty},
                                                  {AffectedRangeProperty},
                                                  {CanBeBuiltProperty}};

// CanBeBuilt is kept as the number 1 or 0 and not as a flag, as it is one of the properties that
// modifiers work on.
const MissileFormat& MissileRulesFormat() {
    static const MissileFormat format{
        {"Type", ReadTemplate},
        {"Tech",
         [](Parser& reader, MissileType& type) { type.Tech = FindTechnologyByName(reader.ReadString(), true); }},
        {"DisablingTech",
         [](Parser& reader, MissileType& type) {
             type.DisablingTech = FindTechnologyByName(reader.ReadString(), true);
         }},
        {"Class", ReadProductionClass},
        {"delete", ReadMissileDelete},
        {"reset", ReadMissileReset},
        {"ImprovedBy",
         [](Parser& reader, MissileType& type) {
             ImprovedBy(GetOrMake(type.Modifiers), reader, 0, nullptr, MissileProperties);
         }},
        {"AffectedBy",
         [](Parser& reader, MissileType& type) { AddAffected(GetOrMake(type.Modifiers), reader, MissileProperties); }},
        {"ProductionCost", &MissileType::ProductionCost},
        Switch("ProductionCostDegrades", &MissileType::ProductionCostDegrades),
        Switch("ProducedByAnotherUnit", &MissileType::ProducedByAnotherUnit),
        {"MaxNumberToOrder", &MissileType::MaxNumberToOrder},
        {"CanBeBuilt", [](Parser& reader, MissileType& type) { type.CanBeBuilt = reader.ReadBoolValue() ? 1 : 0; }},
        {"GenevaCategory",
         [](Parser& reader, MissileType& type) {
             ReadCategory(reader, GenevaCategories, type.GenevaCategories, "Geneva");
         }},
        {"AICategory", [](Parser& reader,
                          MissileType& type) { ReadCategory(reader, AICategories, type.AICategories, "AI Category"); }},
        {"AIHint", ReadAIHint},
        {"AchievementProperty",
         [](Parser& reader, MissileType& type) { ReadAchievementProperty(reader, type.AchievementProperties); }},
    };
    return format;
}

void ReadBody(Parser& reader, MissileType& type) {
    // Each round handles one entry with the first table that knows its word, and the loop ends at
    // a word that none knows, such as the next section's. Nothing is reset, so a MODIFY builds on
    // the values that are there.
    while (reader.SkipConditionals() || MissileRulesFormat().ReadOne(reader, type) ||
           MissileBehaviourFormat().ReadOne(reader, type) || MissileLooksFormat().ReadOne(reader, type)) {
    }
    // Derived after the loop because "Ballistic" and "AttackAngle" may come in any order. A
    // quarter turn gives the fraction 0.25.
    if (!type.Ballistic) {
        type.AttackAngleFraction = type.AttackAngle / FullCircle;
    } else {
        // Ballistic missiles lose the angle from the file. Free-falling ones get the full circle,
        // whose half has the cosine -1, the lowest there is; the others get 60 degrees.
        type.AttackAngle = type.FreeFalling ? FullCircle : Pi / 3;
        type.AttackAngleHalfCos = std::cos(type.AttackAngle / 2);
        type.AttackAngleFraction = 0;
    }
    // Whatever a missile can be used against it also affects, even if the file names the class
    // once.
    type.Affects |= type.CanBeUsedAgainst;
    if (!type.RoundIcon) type.RoundIcon = type.Icon;
}

// Everything but what tells the record from others, and what the computer players think of it.
void ResetToDefaults(MissileType& type) {
    // The record is overwritten in place, so pointers to it, such as HeadsType of a carrier or the
    // key in places, stay good. What has to survive is moved to the fresh one before the
    // assignment.
    MissileType fresh;
    fresh.Name = type.Name;
    fresh.Id = type.Id;
    fresh.PoolIndex = type.PoolIndex;
    fresh.AIHints = std::move(type.AIHints);
    type = std::move(fresh);
    ComputeDrawScales(type);
}

void ReadAfresh(Parser& reader, MissileType& type) {
    ResetToDefaults(type);
    ReadBody(reader, type);
    // Checked after the body, when both conditions are final. Only negative values are replaced: a
    // 0 from the file stays 0.
    if (type.Ballistic && type.MaxElevation > 0) {
        if (type.SmokeSizeMult < 0) type.SmokeSizeMult = 1;
        if (type.LaunchLightSize < 0) type.LaunchLightSize = 50;
    }
}

// A weapon that a mod only changes may be missing in this game: then it is left out with a warning.
void CheckComplete(MissileType& type, bool mustBeComplete) {
    // An empty set stands in for a missing movie, so that the pointer isn't null.
    if (!type.Movie) type.Movie = std::make_shared<MovieVariants>();
    // In a full definition the first unmet condition is fatal. For a MODIFY without its missile
    // each one is logged and marks the record as failed, and the remaining checks still run.
    auto require = [&](bool condition, const char* message) {
        if (condition) return;
        std::string text = std::string(message) + type.Name;
        if (mustBeComplete) FatalError("%s\n", text.c_str());
        LogWarning("%s\n", text.c_str());
        type.LoadFailed = true;
    };
    require(type.Tech, "No technology assigned for ");
    require(!type.Explosions.empty(), "No explosion type assigned for ");
    require(type.Icon != nullptr, "No image assigned for ");
    // 20 heads pass, 21 don't.
    require(type.Heads + type.FakeHeads <= MaxWarheads, "Too many warheads for ");
}

// Behind [TYPE].
void ReadTemplateDefinition(Parser& reader) {
    // A known template with MODIFY is changed in place. In all other cases it is read from the
    // defaults, even if MODIFY names one that doesn't exist. Completeness isn't checked, since the
    // missiles supply the rest.
    std::string name = ReadDefinitionName(reader);
    bool modify = reader.MatchKeyword("MODIFY");
    MissileType* type = FindTemplate(name);
    if (type && modify) {
        ReadBody(reader, *type);
        return;
    }
    if (!type) {
        type = &NewMissileType(name);
        templates.insert(templates.begin(), type);
    }
    // Makes "Type" fatal while the body is read. It has to be cleared right after, or the missiles
    // that follow couldn't use templates.
    readingTemplate = true;
    ReadAfresh(reader, *type);
    readingTemplate = false;
}

// Behind [MISSILE].
void ReadMissileDefinition(Parser& reader) {
    std::string name = ReadDefinitionName(reader);
    bool modify = reader.MatchKeyword("MODIFY");
    MissileType* type = FindMissileTypeByName(name, false);
    // Noted before the record is made, as the pointer is set in both cases from then on.
    bool isNew = !type;
    if (isNew) type = &NewMissileType(name);
    // Recorded before the body is read; a later definition of the same missile takes the place
    // over.
    places.insert_or_assign(type, DefinitionPlace(reader));
    if (!isNew && modify) {
        // A change to a known missile ends here, without the defaults of ReadAfresh and without
        // the check for completeness.
        ReadBody(reader, *type);
        return;
    }
    ReadAfresh(reader, *type);
    CheckComplete(*type, !modify);
    // A new missile is listed only once it has been read and found complete. A known one that is
    // defined again is already listed and mustn't be entered twice.
    if (type->LoadFailed)
        LogWarning("Failed to modify the missile: %s\n", name.c_str());
    else if (isNew)
        ListMissileType(*type);
}

void ReadCategoryDefinition(Parser& reader, std::vector<WeaponCategory>& table, bool numberRequired) {
    std::string name = reader.ReadString();
    // Geneva categories must give a number behind "Name"; for the AI ones it may be left out, and
    // -1 stands for none.
    bool hasNumber = numberRequired ? reader.ExpectKeyword("Name") : reader.MatchKeyword("Name");
    AddWeaponCategory(table, name, hasNumber ? static_cast<int>(reader.ReadInt()) : -1);
}

void ReadMissileFile(Parser& reader) {
    // Included files run through this same function and share the tables. Each call of the handler
    // takes one section or setting and returns false for a word it doesn't know.
    ReadDefinitionFile(reader, ReadMissileFile, [&] {
        if (reader.MatchKeyword("[TYPE]"))
            ReadTemplateDefinition(reader);
        else if (reader.MatchKeyword("[GENEVA_CATEGORY]"))
            ReadCategoryDefinition(reader, GenevaCategories, true);
        else if (reader.MatchKeyword("[AI_CATEGORY]"))
            ReadCategoryDefinition(reader, AICategories, false);
        else if (reader.MatchKeyword("[MISSILE]"))
            ReadMissileDefinition(reader);
        else if (reader.MatchKeyword("GlobalSpeedModifier"))
            GlobalMissileSpeedModifier = ReadSpeedModifier(reader);
        else if (reader.MatchKeyword("MinMissilesPerTarget"))
            MinMissilesPerTarget = static_cast<int32_t>(reader.ReadInt());
        else if (reader.MatchKeyword("MaxMissilesPerTarget"))
            MaxMissilesPerTarget = static_cast<int32_t>(reader.ReadInt());
        else
            return false;
        return true;
    });
}

void DeriveTurnSpeed(MissileType& type) {
    // Works with the improved range and speed, not with the plain values of the definition.
    float range = GetFullyImprovedValue(type, RangeProperty, nullptr);
    float speed = GetFullyImprovedValue(type, SpeedProperty, nullptr);
    // Ballistic missiles need no derived value. Returning here also keeps a range of 0 out of the
    // division below.
    if (type.Ballistic || speed <= 0 || range <= 0) {
        type.TurnSpeed = 0.001f;
        return;
    }
    // Picks the speed at which turning through the attack angle uses up exactly a quarter of the
    // range. With an angle of 1.571, a speed of 0.01 and a range of 1 that is about 0.066.
    if (type.TurnSpeed <= 0) type.TurnSpeed = type.AttackAngle * speed * TurnDetour / (range * TurnShareOfRange);
    // The range left after the turn. In the same example a turn speed of 0.02 from the file would
    // cost about 0.825 and leave 0.175, less than half the range, which is fatal.
    float usableRange = range - speed * (type.AttackAngle / type.TurnSpeed) * TurnDetour;
    if (usableRange < 0.5f * type.Range) FatalError("Turn speed too slow %s\n", type.Name.c_str());
}

// One that carries its own missile would divide for ever.
void CheckWarheads(const MissileType& type) {
    // The list grows while it is walked, hence the index instead of iterators. Each missile enters
    // once, so the walk ends even in a circle that bypasses this type: if A carries B, and B and C
    // carry each other, A passes and the circle is found on B's turn.
    std::vector<const MissileType*> carriers{&type};
    for (size_t i = 0; i < carriers.size(); i++)
        for (const MissileType* head : {carriers[i]->HeadsType, carriers[i]->FakeHeadsType}) {
            if (head == &type)
                FatalError("Warheads lead in a circle: %s carries %s\n", carriers[i]->Name.c_str(), type.Name.c_str());
            if (head && !std::ranges::count(carriers, head)) carriers.push_back(head);
        }
}

// Runs after the whole file is read, because a later MODIFY may still change sizes, speeds or
// warheads.
void FinishLoading(MissileType& type) {
    CheckWarheads(type);
    // The three sizes fill in for one another, and this line must come first as the next two copy
    // from DrawSize. A model size of 40 alone makes all three 40; with an abstract size of 20 as
    // well, DrawSize becomes 20.
    if (type.DrawSize == 0) type.DrawSize = type.AbstractDrawSize != 0 ? type.AbstractDrawSize : type.ModelDrawSize;
    if (type.ModelDrawSize == 0) type.ModelDrawSize = type.DrawSize;
    if (type.AbstractDrawSize == 0) type.AbstractDrawSize = type.DrawSize;
    // Needs the final sizes.
    ComputeDrawScales(type);
    DeriveTurnSpeed(type);
    if (type.HeadsType) {
        // A real warhead counts in its carrier's categories as well as in its own; fake heads
        // don't get them.
        type.HeadsType->GenevaCategories |= type.GenevaCategories;
        type.HeadsType->AICategories |= type.AICategories;
    }
}

// The stream serves the checksum alone and isn't read back. The order and width of the writes are
// part of the result, so moving a line changes the checksum for the same data. Values of looks
// such as DrawSize stay out, as do the AI categories.
void WriteMissileTypeStream(const MissileType& type, BitStream& stream) {
    stream.WriteString(type.Name);
    stream.WriteUInt32(type.Id);
    for (float value : {type.MinRange, type.Precision, type.CanBeIntercepted, type.ProductionCost, type.Range,
                        type.Speed, type.LeadGuidance})
        stream.WriteFloatMilli(value);
    stream.WriteUInt32(type.Heads);
    stream.WriteUInt32(type.FakeHeads);
    for (float value : {type.TurnSpeed, type.MaxElevation, type.MinElevation, type.AttackAngle, type.AttackAngleHalfCos,
                        type.AttackAngleFraction})
        stream.WriteFloatMilli(value);
    for (bool flag : {type.RequiresPreciseTargeting, type.SubwaterLaunch, type.Subwater, type.CheckSubwaterRoute,
                      type.ProducedByAnotherUnit})
        stream.WriteBit(flag);
    stream.WriteUInt32(type.CanBeUsedAgainst);
    stream.WriteUInt32(type.Affects);
    for (const std::string& name : type.SpecificTargetNames) stream.WriteString(name);
    for (bool flag : {type.SingleAttack, type.Ballistic, type.FreeFalling, type.CanRetarget, type.MaximizeExposure,
                      type.PreferPopulationOverDistance, type.Switchable, type.ProductionCostDegrades})
        stream.WriteBit(flag);
    stream.WriteUInt32(type.MaxNumberToOrder);
    stream.WriteFloatMilli(type.CanBeBuilt);
    stream.WriteBit(type.IndependentTargeting);
    stream.WriteFloatMilli(type.SplitPathPercent);
    stream.WriteFloatMilli(type.SplitMinDist);
    // Used without a test for null: this relies on CheckComplete, which keeps new missiles without
    // a technology off the list. The pointers below are optional and leave nothing in the stream
    // when they are null.
    stream.WriteUInt16(type.Tech->uid);
    if (type.DisablingTech) stream.WriteUInt16(type.DisablingTech->uid);
    if (type.HeadsType) stream.WriteUInt32(type.HeadsType->Id);
    if (type.FakeHeadsType) stream.WriteUInt32(type.FakeHeadsType->Id);
    if (type.Modifiers) Write(*type.Modifiers, stream);
    for (const AIHint& hint : type.AIHints) {
        stream.WriteUInt32(hint.kind);
        stream.WriteFloatMilli(hint.value);
        if (hint.kind == AIHint::SpecificName) stream.WriteString(hint.name);
    }
    stream.WriteUInt32(type.GenevaCategories);
}

}  // namespace

// For missiles read from a [MISSILE] section; templates have no entry, and at() throws for a type
// without one.
const DefinitionPlace& PlaceOf(const MissileType& type) { return places.at(&type); }

void LoadMissileTypes(Parser& reader) {
    GenevaCategories.clear();
    AICategories.clear();
    templates.clear();
    readingTemplate = false;
    places.clear();
    // Set back before reading, so that a file without these settings gets the defaults and not the
    // values of an earlier load.
    GlobalMissileSpeedModifier = 1;
    MinMissilesPerTarget = 2;
    MaxMissilesPerTarget = 1024;
    // The names of classes, ranges and properties must be known to the parser before the first
    // definition uses them.
    RegisterUnitClassConstants(reader);
    RegisterRangeCategories(reader);
    RegisterProjectedPropertyNames(reader);
    ReadMissileFile(reader);
    // Applied after reading, so includes can't get around the limits: a minimum of -3 becomes 0
    // and a maximum of 0 becomes 1.
    MinMissilesPerTarget = std::max(MinMissilesPerTarget, 0);
    MaxMissilesPerTarget = std::max(MaxMissilesPerTarget, 1);

    BitStream stream;
    stream.WriteFloatMilli(GlobalMissileSpeedModifier);
    // A separate pass before the writing below: a carrier may still add categories to a warhead
    // that stands earlier in the list, and these go into the checksum. The place is passed along
    // with each missile's work.
    for (MissileType* type : MissileTypes()) CheckDefinition(PlaceOf(*type), [&] { FinishLoading(*type); });
    // Templates have served their purpose once the file is read.
    templates.clear();
    for (const MissileType* type : MissileTypes()) WriteMissileTypeStream(*type, stream);
    // One checksum covers the speed modifier and all listed missiles in their order.
    LoadedChecksums[MissileTypeChecksum] = ComputeBitStreamCrc(stream);
}
