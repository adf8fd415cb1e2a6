#pragma once

#include <cstdint>
#include <vector>

#include "core/geometry/globe.h"
#include "net/messages/message_form.h"
#include "state/units/explosion_hit.h"

struct Explosion;
struct ExplosionType;

// What an explosion did in the head world.
struct ExplosionResult {
    static constexpr GameMessageId Id = ID_EXPLOSION_RESULT;
    int owner = 0;  // whose it was
    bool mayMeanWar = true;
    uint32_t credited = 0;  // the unit that gets the credit for what it hit, 0: none
    MissileType* missile = nullptr;
    ExplosionType* type = nullptr;  // none: nothing is seen of it
    GlobePoint place{};
    Unit* exploded = nullptr;  // if its lasting effects depend on it
    std::vector<ExplosionHit> hits{};
    Unit* target = nullptr;  // whom the strike was aimed at
    SlimPlayerSet perceivers{};

    void Form(MessageForm& form);
    void Apply();
};

struct BeamResult : ExplosionResult {
    static constexpr GameMessageId Id = ID_BEAM_RESULT;

    void Apply();
};

void SendExplosionResult(Unit& unit, const Explosion& explosion, const std::vector<ExplosionHit>& hits, Unit* target,
                         bool beam);
