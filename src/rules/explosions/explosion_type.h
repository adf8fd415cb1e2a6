#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "core/color.h"
#include "rules/explosions/explosion_shape.h"
#include "rules/missiles/missile_type.h"
#include "rules/modifiers/modifier.h"

struct Movie;
struct Unit;

enum ExplosionCategory : int32_t {
    ExplosionUnsorted = 0,  // worked out after loading
    ExplosionConventional = 1,
    ExplosionNuclear = 2,
    ExplosionChemical = 3,
    ExplosionBiological = 4,
    ExplosionEMP = 5,
    ExplosionOther = 6,
};

enum LastingDamageKind : int32_t {
    LastingFixed = 0,
    LastingPercent = 1,
    LastingFadingFixed = 2,
    LastingFadingPercent = 3,
};

// What may take the place of a type where it goes off. The ground's is never chosen: the type itself serves there.
enum ExplosionVariant { GroundVariant, WaterVariant, AirVariant, SpaceVariant, ExplosionVariants };

// Says what a detonation does to the world, how it looks and sounds and how it is announced.
struct ExplosionType {
    static constexpr size_t MaxNameLength = 63;

    std::string name;
    int32_t id = 0;
    const Movie* movie = nullptr;
    std::unique_ptr<ExplosionShape> shape;  // instead of a sprite
    float drawSize = 32;
    float drawRadius = 64;  // drawSize x 2 x UI scale
    // Game time.
    float TimeGrowing = 1;
    float TimeTotal = 3;
    float DrawYShift = 0;  // upwards, in half sprite heights

    float PollutionSize = 0;
    float Damage = 1;  // at full effect
    float Range = 1;
    float FullEffectRange = 1;
    int32_t Kilotons = 0;
    float ForcedInstantFlash = -1;  // radius; above 0 there is a flash whatever the yield
    Color InstantFlashColor;
    int32_t InstantFlashDuration = 15;  // frames
    int32_t InstantFlashGrowth = 4;
    bool RandomAngle = false;
    int32_t MinCasualties = 0;
    int32_t Type = ExplosionUnsorted;
    bool Collateral = true;        // the lasting effect reaches the owner's own units too
    bool TriggerResponse = false;  // adds to the pollution of the world
    bool TriggerNuclearAttackAlert = false;

    float LastingEffect = 0;  // game time
    float LastingDamage = 0;
    float MinHealthPercentage = 0;
    int32_t LastingDamageType = LastingFixed;
    int32_t StringID = -1;
    float scorchSize = -1;

    std::array<int32_t, 8> sounds{-1, -1, -1, -1, -1, -1, -1, -1};
    int32_t Priority = 0;
    float SoundSize = 1;
    float Volume = 1;
    float Speed = 1;
    float MuteLength = 0.5f;

    Color waveColor{0.25f, 0.25f, 0.25f, 0.25f};
    bool drawWave = false;  // an expanding ring instead of the sprite

    DeepPtr<ModifierSet> modifiers;
    std::vector<AchievementProperty> achievementProperties;
    std::array<std::unique_ptr<ExplosionType>, ExplosionVariants> variants;
};

// It shows as its shape, in three dimensions.
inline bool IsBlast(const ExplosionType& type) { return type.shape && !type.movie; }

struct PollutionSettings {
    Color CloudColor{0, 0.45f, 0.15f, 0.3f};
    Color FalloutColor{0, 0.1f, 0, 0.1f};
    Color FlashColor{1, 1, 0.85f, 1};
    float PollutionMultiplier = 1;
};
extern PollutionSettings ThePollutionSettings;

// "units/pollution.txt" and "Units/explosion.txt", in place of what was loaded before.
void LoadExplosionDefinitions();
void FreeExplosionTypes();

// In the order of the file, without variants.
const std::vector<std::unique_ptr<ExplosionType>>& ExplosionTypes();
// Variants have ids and names of their own: the type's name, "_" and the variant's number. Letter case counts.
ExplosionType* FindExplosionTypeByName(std::string_view name);
ExplosionType* FindExplosionTypeById(int32_t id);

// The lasting effect's values as modifiers change them; -1 is the local player.
float GetProjectedValue(const ExplosionType& type, int property, int player);
float GetProjectedValue(const ExplosionType& type, int property, const Unit& unit, const Unit* target);
bool HasAchievementProperty(const ExplosionType& type, int achievement, int player);

// How much of a target disc lies in the zone of full effect and in the ring around it, and the damage there.
struct DamageProfile {
    float fullFraction = 0;
    float fullDamage = 0;
    float ringFraction = 0;
    float ringDamage = 0;
};
DamageProfile GetDamageProfile(const ExplosionType& type, const Unit* target, const Unit* firing, float distance,
                               float targetRadius);

void RescaleExplosionDrawSizes();  // after a change of the UI scale
