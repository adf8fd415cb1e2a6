#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "core/geometry/globe.h"
#include "core/memory/deep_ptr.h"
#include "net/messages/kinds.h"
#include "state/construction_item.h"
#include "state/technology.h"
#include "state/tick_key.h"
#include "state/units/explosion_hit.h"
#include "state/units/route.h"
#include "state/units/unit.h"
#include "state/units/unit_visibility.h"

struct MissileType;
struct ScriptVariable;
struct UnitType;

// Where a unit is and how it moves, as a full synchronisation sends it.
struct UnitStateRecord {
    uint32_t UID = 0;
    Vec3 heading{0, 0, 1};
    Vec3 targetHeading{0, 0, 1};
    float tilt = 0;
    float satelliteProgress = 0;
    Vec3 satelliteVector{0, 0, 1};
    Route route;           // without steps: a place to stand
    float rangeLeft = -1;  // below 0: not sent
};

// Who sees a unit from now on, and what he knows of it.
struct SightChange {
    int32_t vis = 0;
    uint8_t player = 0;
    uint8_t precise = 0;
    bool ghost = false;
    bool know_exists = false;
};

// One decoded message of a kind without a record of its own. Each fills the fields it needs; the others stay as they
// are here.
struct GameMessage final : HeardMessage {
    void Apply() override;

    bool valid = true;
    int32_t id = 135;
    TickKey stamp = 0;

    Unit* unit2 = nullptr;  // target, host or hosted unit
    UnitRefList unitList;
    UnitRefList unitRefs;
    GlobePoint point;
    GlobePoint point2;
    Vec3 vec{0, 0, 0};
    Vec3 vec2{0, 0, 0};
    std::vector<UnitStateRecord> unitSyncRecords;

    ::UnitType* unitType = nullptr;
    ::MissileType* missileType = nullptr;
    std::vector<TechnologyLink> technologies;
    ConstructionQueue constructionItems;
    std::vector<ExplosionHit> hits;
    std::vector<DeepPtr<ScriptVariable>> scriptVariables;
    void* target = nullptr;  // borrowed

    int32_t int0 = 0;
    int32_t int1 = 0;  // mostly a player
    int32_t int2 = 0;
    int32_t int3 = 0;
    bool flag = false;
    int64_t extra = 0;
    std::vector<int64_t> values;
    std::vector<uint8_t> blob;
    std::string text;
    std::string text2;
};
