#include "session/music_queries.h"

#include <set>

#include "core/ui_clock.h"
#include "rules/explosions/explosion_type.h"
#include "rules/missiles/missile_type.h"
#include "rules/missiles/values.h"
#include "rules/units/unit_type.h"
#include "session/threats.h"
#include "state/explosion.h"
#include "state/map/map_struct.h"
#include "state/relations.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "units/sieges/siege.h"
#include "units/unit_place.h"

namespace {

constexpr int RememberedTicks = 60;
constexpr float IntruderRadiusKm = 25;
constexpr int ManyOwnIntruders = 10, ManyForeignIntruders = 6, ManySieges = 2;

struct WarMood {
    bool near = false, intense = false;
};

int CountSiegesByEnemies() {
    auto isBesieged = [enemies = GetEnemyMask(LocalPlayer)](const auto& city) {
        return city->Owner == LocalPlayer && !city->IsInUnownedRegion() &&
               GetBesiegerMask(*city->CityUnit[0], true) & enemies;
    };
    return static_cast<int>(std::ranges::count_if(CurrentMap->Cities, isBesieged));
}

WarMood JudgeWar() {
    if (LocalPlayer < 0) return {};
    int own = 0, foreign = 0;
    for (const UnitNode& node : referenceWorld->units) {
        const Unit& unit = *node.unit;
        if (unit.Type->OccupationRadius <= IntruderRadiusKm || unit.Owner < 0) continue;
        const int land = GetTerritoryOwner(unit);
        if (land >= PlayerCount || IsAlliedWith(unit.Owner, land)) continue;
        if (unit.Owner == LocalPlayer)
            own++;
        else if (IsAlliedWith(LocalPlayer, land))
            foreign++;
    }
    return {own + foreign > 0,
            own > ManyOwnIntruders || foreign > ManyForeignIntruders || CountSiegesByEnemies() > ManySieges};
}

}  // namespace

bool IsWarNearLocalPlayer(bool& outIntense) {
    static WarMood mood;
    static int64_t judgedAt = -RememberedTicks;
    outIntense = false;
    if (!referenceWorld || !CurrentMap) return false;
    if (UITick - judgedAt >= RememberedTicks) {
        mood = JudgeWar();
        judgedAt = UITick;
    }
    outIntense = mood.intense;
    return mood.near;
}

void CountResponseMissiles(int& outTargets, float& outKilotons, int& outLocalTargets, float& outLocalKilotons) {
    outTargets = outLocalTargets = 0;
    outKilotons = outLocalKilotons = 0;
    if (!referenceWorld) return;
    std::set<uint32_t> targets;
    for (const UnitNode& node : referenceWorld->missiles) {
        const Unit& missile = *node.unit;
        if (!missile.MissileType || missile.CurrentOrder.empty() || !HasTriggerResponseExplosion(*missile.MissileType))
            continue;
        const auto kilotons = static_cast<float>(GetTotalKilotons(*missile.MissileType, missile.Owner));
        if (kilotons < 1) continue;
        outKilotons += kilotons;
        const Unit* target = missile.CurrentOrder.front().target;
        if (target && !targets.insert(target->UID).second) continue;
        outTargets++;
        if (bool local = false; MissileThreatensVisibleHuman(missile, &local) && local) {
            outLocalTargets++;
            outLocalKilotons += kilotons;
        }
    }
    for (const Explosion& explosion : referenceWorld->explosionsShared) {
        const auto kilotons = static_cast<float>(explosion.type->Kilotons);
        if (!explosion.type->TriggerResponse || kilotons <= 0) continue;
        outKilotons += kilotons;
        outTargets = std::max(outTargets, 1);
        if (LocalPlayer < 0 || explosion.territory != LocalPlayer) continue;
        outLocalKilotons += kilotons;
        outLocalTargets = std::max(outLocalTargets, 1);
    }
}
