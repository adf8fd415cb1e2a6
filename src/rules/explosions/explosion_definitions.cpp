/*
 * Loads the explosion types and answers questions about them, from lookups to the damage a target
 * takes. A load clears the old types, reads the pollution settings, then the definitions, derives
 * missing categories and ends with a checksum; the order matters, as later steps use what earlier
 * ones left. One list owns the types and each type owns its variants, while a map of names points
 * at both without owning them, so an entry has to go before its record does. Values that
 * technology can change are stored as base values and modified on request.
 */
#include <algorithm>
#include <cmath>
#include <unordered_map>

#include "core/failure.h"
#include "core/files/crc32.h"
#include "core/files/data_checksums.h"
#include "core/files/file.h"
#include "core/memory/bit_stream.h"
#include "core/text/definition_format.h"
#include "core/text/text.h"
#include "graph/display.h"
#include "graph/movie.h"
#include "rules/definition_files.h"
#include "rules/definition_parts.h"
#include "rules/explosions/explosion_type.h"
#include "rules/missiles/values.h"
#include "rules/modifiers/reader.h"
#include "rules/modifiers/values.h"
#include "state/player.h"
#include "state/technology.h"
#include "state/units/unit.h"
#include "state/units/unit_ids.h"

PollutionSettings ThePollutionSettings;

namespace {

std::vector<std::unique_ptr<ExplosionType>> types;
std::unordered_map<std::string, ExplosionType*> typesByName;

// Files give LastingEffect in steps of this size: 200 is stored as 1.
constexpr float LastingEffectUnit = 0.005f;
constexpr int FramesPerSecond = 60;

void Rescale(ExplosionType& type) { type.drawRadius = type.drawSize * 2 * UIScale.x; }

// The entry is erased only if it points to this record, because emplace keeps an older entry and
// the name may belong to another type.
void Unname(const ExplosionType& type) {
    auto entry = typesByName.find(type.name);
    if (entry != typesByName.end() && entry->second == &type) typesByName.erase(entry);
}

// A record of the name and id with everything else at its default.
ExplosionType MakeDefaults(std::string name, int32_t id) {
    ExplosionType type;
    type.name = std::move(name);
    type.id = id;
    // Copied at creation, so the pollution settings have to be read before the first definition.
    type.InstantFlashColor = ThePollutionSettings.FlashColor;
    Rescale(type);
    return type;
}

int32_t ReadSecondsAsFrames(Parser& reader) {
    return static_cast<int32_t>(std::lround(reader.ReadFloat() * FramesPerSecond));
}

void ReadCategory(Parser& reader, ExplosionType& type) {
    constexpr const char* Names[] = {"Conventional", "Nuclear", "Chemical", "Biological", "EMP", "Other"};
    const std::optional<int> category = reader.MatchOneOf(Names);
    if (!category) FatalError("Unknown explosion type in explosion %s\n", type.name.c_str());
    // The position in Names is added to the first category, so the list has to keep the order of
    // the enum: Chemical adds 2.
    type.Type = ExplosionConventional + *category;
}

void ReadLastingEffect(Parser& reader, ExplosionType& type) {
    static const DefinitionFormat<ExplosionType> Details{
        {"StringID", &ExplosionType::StringID},
        {"LastingDamage", &ExplosionType::LastingDamage},
        {"MinHealthPercentage", &ExplosionType::MinHealthPercentage},
        {"LastingDamageType", &ExplosionType::LastingDamageType},
    };
    type.LastingEffect = reader.ReadFloat() * LastingEffectUnit;
    while (Details.ReadOne(reader, type)) {
    }
}

void ReadExplosionDelete(Parser& reader, ExplosionType& type) {
    if (reader.MatchKeyword("Emulated"))
        type.shape.reset();
    else if (reader.MatchKeyword("ImprovedBy"))
        DeleteImprovedBy(GetOrMake(type.modifiers), reader);
    else if (reader.MatchKeyword("AffectedBy"))
        DeleteAffectedBy(GetOrMake(type.modifiers), reader);
    else if (reader.MatchKeyword("AchievementProperty"))
        DeleteAchievementProperty(reader, type.achievementProperties);
    else
        FatalError(
            "Delete must be followed by Emulated, ImprovedBy, AffectedBy or AchievementProperty in explosion %s\n",
            type.name.c_str());
}

void ReadExplosionReset(Parser& reader, ExplosionType& type) {
    if (reader.MatchKeyword("ImprovedBy"))
        GetOrMake(type.modifiers).ClearImprovedBy();
    else if (reader.MatchKeyword("AffectedBy"))
        GetOrMake(type.modifiers).ClearAffectedBy();
    else if (reader.MatchKeyword("AchievementProperties"))
        type.achievementProperties.clear();
    else
        FatalError("Reset must be followed by ImprovedBy, AffectedBy or AchievementProperties in explosion %s\n",
                   type.name.c_str());
}

constexpr ModifiedProperty ExplosionProperties[] = {
    {LastingEffectProperty, LastingEffectUnit}, {LastingDamageProperty}, {MinHealthPercentageProperty}};

// Built on the first call and shared by types and variants. LightmapWashoutRadius and ScorchSize
// are two words for the same field.
const DefinitionFormat<ExplosionType>& Format() {
    static const DefinitionFormat<ExplosionType> format{
        {"Movie", [](Parser& reader, ExplosionType& type) { type.movie = GetMovie(reader.ReadString()); }},
        DefinitionFormat<ExplosionType>::Row::Idle("Video"),
        {"Emulated",
         [](Parser& reader, ExplosionType& type) {
             // A new shape replaces an older one whole. If the named file doesn't open, the shape
             // keeps its built-in values and only its movies are loaded; ReadExplosionShape loads
             // them itself.
             type.shape = std::make_unique<ExplosionShape>();
             Parser shape;
             if (shape.OpenFile(reader.ReadString().c_str()))
                 ReadExplosionShape(*type.shape, shape);
             else
                 LoadShapeMovies(*type.shape);
         }},
        {"delete", ReadExplosionDelete},
        {"reset", ReadExplosionReset},
        {"Sound",
         [](Parser& reader, ExplosionType& type) {
             ReadSoundAlternatives(reader, type.sounds, type.Priority, type.SoundSize, type.Volume, type.Speed,
                                   type.MuteLength);
         }},
        {"DrawSize",
         [](Parser& reader, ExplosionType& type) {
             type.drawSize = reader.ReadFloat() / 1.35f;
             Rescale(type);
         }},
        {"Damage", &ExplosionType::Damage},
        {"MinCasualties", &ExplosionType::MinCasualties},
        {"Range", &ExplosionType::Range},
        {"Kilotons",
         [](Parser& reader, ExplosionType& type) {
             type.Kilotons = static_cast<int32_t>(reader.ReadInt());
             // A number below 100 doesn't clear the alert, and a TriggerNuclearAttackAlert further
             // down can still switch it off.
             if (type.Kilotons >= 100) type.TriggerNuclearAttackAlert = true;
         }},
        {"AchievementProperty",
         [](Parser& reader, ExplosionType& type) { ReadAchievementProperty(reader, type.achievementProperties); }},
        {"ForcedInstantFlash", &ExplosionType::ForcedInstantFlash},
        {"InstantFlashColor", &ExplosionType::InstantFlashColor},
        {"InstantFlashDuration",
         [](Parser& reader, ExplosionType& type) { type.InstantFlashDuration = ReadSecondsAsFrames(reader); }},
        {"InstantFlashGrowth",
         [](Parser& reader, ExplosionType& type) { type.InstantFlashGrowth = ReadSecondsAsFrames(reader); }},
        {"DrawWave",
         [](Parser& reader, ExplosionType& type) {
             type.drawWave = true;
             if (reader.MatchKeyword("Color")) reader.ReadColor(type.waveColor);
         }},
        {"FullEffectRange", &ExplosionType::FullEffectRange},
        {"TimeGrowing", &ExplosionType::TimeGrowing},
        {"TimeTotal", &ExplosionType::TimeTotal},
        {"PollutionSize",
         [](Parser& reader, ExplosionType& type) {
             type.PollutionSize = reader.ReadFloat();
             if (type.PollutionSize > 0) type.TriggerResponse = true;
         }},
        {"LightmapWashoutRadius", &ExplosionType::scorchSize},
        {"ScorchSize", &ExplosionType::scorchSize},
        {"DrawYShift", &ExplosionType::DrawYShift},
        {"RandomAngle", &ExplosionType::RandomAngle},
        {"Collateral", &ExplosionType::Collateral},
        {"TriggerResponse", &ExplosionType::TriggerResponse},
        {"TriggerNuclearAttackAlert", &ExplosionType::TriggerNuclearAttackAlert},
        {"LastingEffect", ReadLastingEffect},
        {"ImprovedBy",
         [](Parser& reader, ExplosionType& type) {
             ImprovedBy(GetOrMake(type.modifiers), reader, 0, nullptr, ExplosionProperties);
         }},
        {"AffectedBy",
         [](Parser& reader, ExplosionType& type) {
             AddAffected(GetOrMake(type.modifiers), reader, ExplosionProperties);
         }},
        {"Type", ReadCategory},
    };
    return format;
}

void ReadBody(Parser& reader, ExplosionType& type) {
    Format().Read(reader, type);
    // Done after the whole body, because Range and FullEffectRange may come in either order. A
    // full range of 8 with a range of 5 becomes 5.
    type.FullEffectRange = std::min(type.FullEffectRange, type.Range);
    // -1 means that no scorch size is set; it then takes the pollution size, if there is any.
    if (type.scorchSize == -1 && type.PollutionSize > 0) type.scorchSize = type.PollutionSize;
}

// Behind the word Variant.
void ReadVariant(Parser& reader, ExplosionType& type) {
    int64_t slot = reader.ReadInt();
    if (slot < 0 || slot >= ExplosionVariants)
        FatalError("Unknown variant %d of explosion %s\n", static_cast<int>(slot), type.name.c_str());
    std::unique_ptr<ExplosionType>& variant = type.variants[slot];
    // MODIFY is tested first so that the word is consumed even if the slot is empty; the variant
    // is then made anew, as it is without the word.
    if (!reader.MatchKeyword("MODIFY") || !variant) {
        if (variant) Unname(*variant);
        // A new variant starts from the defaults, not from the values of its type, of which it
        // gets only the achievement properties. Slot 2 of Bomb is named Bomb_2.
        variant = std::make_unique<ExplosionType>(
            MakeDefaults(type.name + "_" + std::to_string(slot), MakeExplosionTypeId()));
        variant->achievementProperties = type.achievementProperties;
        typesByName.emplace(variant->name, variant.get());
    }
    ReadBody(reader, *variant);
}

void ReadExplosionType(Parser& reader) {
    // Cut before the lookup, since the map holds cut names; longer names that agree up to the
    // limit mean the same type.
    std::string name = ReadDefinitionName(reader).substr(0, ExplosionType::MaxNameLength);
    ExplosionType* type = FindExplosionTypeByName(name);
    bool modify = reader.MatchKeyword("MODIFY");
    if (!type) {
        types.push_back(std::make_unique<ExplosionType>(MakeDefaults(name, MakeExplosionTypeId())));
        type = types.back().get();
        typesByName.emplace(name, type);
    } else if (!modify) {
        // The assignment below frees the variants, so their names have to go first. The record is
        // overwritten in place and keeps its id and address, so pointers to it stay valid.
        for (const auto& variant : type->variants)
            if (variant) Unname(*variant);
        *type = MakeDefaults(type->name, type->id);
    }
    ReadBody(reader, *type);
    while (reader.MatchKeyword("Variant")) ReadVariant(reader, *type);
}

void ReadPollutionSettings() {
    Parser reader;
    if (!reader.OpenFile("units/pollution.txt")) return;
    if (reader.MatchKeyword("CloudColor")) reader.ReadColor(ThePollutionSettings.CloudColor, 0.3f);
    if (reader.MatchKeyword("FalloutColor")) reader.ReadColor(ThePollutionSettings.FalloutColor, 0.1f);
    if (reader.MatchKeyword("FlashColor")) reader.ReadColor(ThePollutionSettings.FlashColor);
}

void ReadExplosionFile(Parser& reader) {
    ReadDefinitionFile(reader, ReadExplosionFile, [&] {
        if (reader.MatchKeyword("[EXPLOSION]"))
            ReadExplosionType(reader);
        else if (reader.MatchKeyword("PollutionMultiplier"))
            ThePollutionSettings.PollutionMultiplier = reader.ReadFloat();
        else
            return false;
        return true;
    });
}

// Lets the files write variant slots and kinds of lasting damage as words; has to run before the
// first definition is read.
void RegisterConstants(Parser& reader) {
    constexpr std::pair<const char*, int> Constants[] = {
        {"Ground", GroundVariant},
        {"Water", WaterVariant},
        {"Air", AirVariant},
        {"Space", SpaceVariant},
        {"Fixed", LastingFixed},
        {"Percent", LastingPercent},
        {"FadingFixed", LastingFadingFixed},
        {"FadingPercent", LastingFadingPercent},
    };
    for (auto [name, value] : Constants) reader.AddConstant(name, value);
}

// The order of the tests decides: without damage, pollution no longer matters. Damage 50 with no
// pollution, a lasting effect of 1 and no lasting damage gives Chemical; with lasting damage it is
// Biological.
ExplosionCategory DeriveCategory(const ExplosionType& type) {
    if (type.Damage <= 0) return type.MinCasualties > 0 ? ExplosionOther : ExplosionEMP;
    if (type.PollutionSize > 0) return ExplosionNuclear;
    if (type.LastingEffect <= 0) return ExplosionConventional;
    return type.LastingDamage > 0 ? ExplosionBiological : ExplosionChemical;
}

// Order and width of the fields are part of the checksum, so a change here changes it for
// unchanged data. Movies, sounds and flashes are left out and can differ without showing in it.
void WriteForChecksum(const ExplosionType& type, BitStream& stream) {
    stream.WriteString(type.name);
    stream.WriteUInt32(type.id);
    stream.WriteFloatMilli(type.PollutionSize);
    stream.WriteFloatMilli(type.Damage);
    stream.WriteUInt32(type.MinCasualties);
    for (float value :
         {type.Range, type.FullEffectRange, type.LastingEffect, type.LastingDamage, type.MinHealthPercentage})
        stream.WriteFloatMilli(value);
    stream.WriteUInt32(type.LastingDamageType);
    stream.WriteUInt32(type.Kilotons);
    stream.WriteBit(type.Collateral);
    stream.WriteBit(type.TriggerResponse);
    stream.WriteBit(type.drawWave);
    stream.WriteUInt32(type.Type);
}

uint32_t ComputeExplosionChecksum() {
    BitStream stream;
    stream.WriteFloatMilli(ThePollutionSettings.PollutionMultiplier);
    for (const auto& type : types) {
        WriteForChecksum(*type, stream);
        for (const auto& variant : type->variants)
            if (variant) WriteForChecksum(*variant, stream);
    }
    return ComputeBitStreamCrc(stream);
}

float GetBaseValue(const ExplosionType& type, int property) {
    switch (property) {
        case LastingEffectProperty:
            return type.LastingEffect;
        case LastingDamageProperty:
            return type.LastingDamage;
        case MinHealthPercentageProperty:
            return type.MinHealthPercentage;
        default:
            return 0;
    }
}

}  // namespace

const std::vector<std::unique_ptr<ExplosionType>>& ExplosionTypes() { return types; }

void FreeExplosionTypes() {
    typesByName.clear();
    types.clear();
}

void LoadExplosionDefinitions() {
    FreeExplosionTypes();
    ThePollutionSettings = {};
    ReadPollutionSettings();
    Parser reader;
    reader.OpenFile("Units/explosion.txt");
    RegisterConstants(reader);
    RegisterProjectedPropertyNames(reader);
    ReadExplosionFile(reader);
    // Waits for the end of the file because a later MODIFY may change the values the category is
    // derived from, and comes before the checksum, which includes the category.
    for (const auto& type : types)
        if (type->Type == ExplosionUnsorted) type->Type = DeriveCategory(*type);
    LoadedChecksums[ExplosionTypeChecksum] = ComputeExplosionChecksum();
}

ExplosionType* FindExplosionTypeByName(std::string_view name) {
    auto found = typesByName.find(std::string(name));
    return found == typesByName.end() ? nullptr : found->second;
}

ExplosionType* FindExplosionTypeById(int32_t id) {
    for (const auto& type : types) {
        if (type->id == id) return type.get();
        for (const auto& variant : type->variants)
            if (variant && variant->id == id) return variant.get();
    }
    return nullptr;
}

float GetProjectedValue(const ExplosionType& type, int property, int player) {
    float value = GetBaseValue(type, property);
    if (!type.modifiers) return value;
    ModifierContext context = ModifierContext::InitForLocalPlayer();
    ApplyTechnologyImprovements(*type.modifiers, property, value, player == -1 ? LocalPlayer : player, context);
    return value;
}

float GetProjectedValue(const ExplosionType& type, int property, const Unit& unit, const Unit* target) {
    float value = GetBaseValue(type, property);
    if (!type.modifiers) return value;
    // Modifiers are judged by the unit that fired, so the walk goes up the hosts past each
    // missile; a missile without a host stands for itself.
    const Unit* launcher = &unit;
    while (launcher->MissileType && launcher->Host) launcher = launcher->Host;
    ModifierContext context = ModifierContext::InitForLocalPlayer();
    EvaluateModifierTreeForUnit(*type.modifiers, property, value, *launcher, target, context);
    return value;
}

bool HasAchievementProperty(const ExplosionType& type, int achievement, int player) {
    return HasAchievementProperty(type.achievementProperties, achievement, player);
}

// Splits the target's disc into the part in the zone of full effect and the part in the ring
// around it, and returns the share and the damage of each. With target radius 1, distance 4,
// ranges 2 and 6 and damage 100, the target lies wholly in the ring, fade is 0.5 and the result is
// 0, 100, 1 and 25.
DamageProfile GetDamageProfile(const ExplosionType& type, const Unit* target, const Unit* firing, float distance,
                               float targetRadius) {
    float fullRange = type.FullEffectRange;
    float range = type.Range;
    float damage = type.Damage;
    if (firing && firing->MissileType) {
        fullRange = GetExplosionFullEffectRange(*firing->MissileType, *firing, target, type);
        range = GetExplosionAffectedRange(*firing->MissileType, *firing, target, type);
        damage = GetExplosionDamage(*firing->MissileType, *firing, target, type);
    }
    // Keeps the shares from being divided by 0 for a target without size.
    targetRadius = std::max(targetRadius, 0.001f);
    float targetArea = Pi * targetRadius * targetRadius;
    float fullArea = CircleIntersectionArea(targetRadius, fullRange, distance);
    float reachedArea = CircleIntersectionArea(targetRadius, range, distance);

    // In the ring the damage falls off from the zone of full effect to the edge.
    float ringWidth = range > fullRange ? range - fullRange : 0.001f;
    // The stretch of the ring that the target covers: it ends at the range at most, and begins at
    // the target's near side or, if that reaches into the full zone, at the zone's edge. In the
    // example it runs from 3 to 5.
    float farEdge = std::min(distance + targetRadius, range);
    float nearEdge = distance >= fullRange + targetRadius ? distance - targetRadius : fullRange;
    // The mean of the falloff at both ends, which is 1 at the full zone and 0 at the range: 0.25
    // and 0.75 make 0.5.
    float fade = ((1 - (farEdge - fullRange) / ringWidth) + (1 - (nearEdge - fullRange) / ringWidth)) / 2;

    // The reached area includes the full one, which is taken off so that no part counts twice.
    // Fade is squared, so half of it leaves a quarter of the damage.
    return {fullArea / targetArea, damage, (reachedArea - fullArea) / targetArea, damage * fade * fade};
}

void RescaleExplosionDrawSizes() {
    for (const auto& type : types) Rescale(*type);
}
