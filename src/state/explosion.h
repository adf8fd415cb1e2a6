#pragma once

#include <array>
#include <cstdint>
#include <memory>

#include "core/geometry/globe.h"
#include "core/memory/player_set.h"

struct ExplosionEffect;
struct ExplosionType;
struct MissileType;
struct Unit;
struct UnitType;

// One that is going on. Times are in game time unless they say otherwise. What each tick reads stands in front.
struct Explosion {
    static constexpr float FirstProgress = 0.1f;
    static constexpr uint8_t MostLights = 128;

    float x = 0, y = 0;  // on the map
    float height = 0;    // grows with time while a sprite plays
    float progress = FirstProgress;
    ExplosionType* type = nullptr;  // or a variant of it
    float angle = 0;                // radians
    Vec3 up{1, 0, 0};
    int8_t territory = -1;
    PlayerSet visibleTo;
    int64_t flashEnd = 0;                     // UI tick; 0 no flash
    std::shared_ptr<ExplosionEffect> effect;  // made when it is first drawn
    int32_t lightGroup = 0;                   // the carrier whose warheads share one light
    uint8_t lightCount = 0;                   // how many explosions this one's light stands for, 0 when it has none
    bool doNotDraw = false;
};

struct PollutionCloud {
    static constexpr float FallingTime = 6;  // of its fallout

    float x = 0, y = 0;
    Vec3 up{1, 0, 0};
    float size = 0;
    float scorch = 0;
    float growTime = 0;
    float fullAmount = 0;
    float timer = 0;  // counts growTime down, later the fading in of the fallout
    float amount = 0;
    int32_t seed = 0;
    int32_t period = 0;  // of the flicker
    bool fallout = false;
    int64_t settledTick = 0;  // its amount, below 0, goes on falling from there
};

struct LaunchSmoke {
    static constexpr int Puffs = 32;
    static constexpr float Lifetime = 1;

    GlobePoint position;
    std::array<Vec3, Puffs> puffs{};  // axes
    std::array<float, Puffs> rise{};
    std::array<float, Puffs> spread{};
    float SpeedMult = 1;
    float SizeMult = 1;
    UnitType* unitType = nullptr;  // its draw size scales the puffs
    Unit* unit = nullptr;
    PlayerSet visibleTo;
    float elapsed = 0;
};

struct Beam {
    int32_t step = 0;    // ticks left in this cycle
    int32_t cycles = 0;  // left
    Unit* target = nullptr;
    Unit* host = nullptr;
    GlobePoint targetPoint;  // where there is no target unit
    MissileType* missileType = nullptr;
    float width = 0;
};
