/*
 * Creates explosions in the current world and carries them, their clouds and the smoke of launches
 * through game time. A new explosion joins the blasts if its type has a shape, otherwise the
 * sprites at a place found by height, and leaves a cloud if the type pollutes or scorches. Later
 * steps let a cloud grow, thin out and then vanish over water or become fallout, which moves to a
 * list of its own once it has faded in. In a head world an update empties the lists instead, and
 * creation leaves the map and the strike counts alone.
 */
#include "effects/live_explosions.h"

#include <algorithm>

#include "core/random.h"
#include "core/threads/world_slot.h"
#include "core/ui_clock.h"
#include "effects/effect_steps.h"
#include "rules/explosions/explosion_type.h"
#include "rules/units/ground.h"
#include "seams/turns.h"
#include "state/explosion.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/units/unit.h"
#include "state/world_events.h"
#include "state/world_state.h"

// What detonations leave in a world: explosions that play, clouds that become fallout, and the smoke of launches.

// One carrier's warheads share the light of the first explosion.
static void ShareLight(Explosion& explosion, PooledList<Explosion>& others, int32_t group) {
    // Holds for an explosion without a group, and for the first of a group.
    explosion.lightCount = 1;
    if (group == 0) return;
    explosion.lightGroup = group;
    // The carrier of the light is the one whose count is above 0. Three warheads of a group end
    // with the counts 3, 0 and 0. Once the carrier has left the list, the next warhead finds none
    // and starts a light of its own. The new explosion is already in the list, so it must skip
    // itself.
    auto first = std::ranges::find_if(others, [&](const Explosion& other) {
        return &other != &explosion && other.lightGroup == group && other.lightCount > 0;
    });
    if (first == others.end()) return;
    if (first->lightCount < Explosion::MostLights) first->lightCount++;
    explosion.lightCount = 0;
}

static void MakeCloud(WorldState& world, const Explosion& explosion) {
    const ExplosionType& type = *explosion.type;
    PollutionCloud cloud;
    cloud.x = explosion.x;
    cloud.y = explosion.y;
    cloud.up = explosion.up;
    cloud.size = type.PollutionSize;
    cloud.scorch = std::max(type.scorchSize, 0.0f);
    // The cloud grows for as long as its explosion plays.
    cloud.growTime = cloud.timer = type.TimeTotal;
    // After growth the amount falls by dt in each step, so a size of 20 lasts for 5 units of game
    // time. A type that only scorches starts at 0 and on land turns to fallout as soon as it has
    // grown, which keeps its mark.
    cloud.fullAmount = cloud.amount = type.PollutionSize * 0.25f;
    cloud.seed = RandomShort();
    cloud.period = 120 + RandomBelow(180);
    world.pollutionClouds.push_front(cloud);
}

// The map keeps count of the strikes that players follow.
static void CountStrike(const Explosion& explosion) {
    MapStruct& map = *CurrentMap;
    const ExplosionType& type = *explosion.type;
    if (type.TriggerResponse) {
        AwaitHeadWorld();
        // Scaled by all players over the active ones: with 4 of 8 still active a strike counts
        // double. The lower bound of 1 prevents a division by zero.
        map.GlobalPollution += type.PollutionSize * 100 * float(PlayerCount) / 120000 /
                               float(std::max(1, CountActivePlayers())) / 77.5f * map.PollutionSpeedCoeff *
                               ThePollutionSettings.PollutionMultiplier;
        map.TicksWithoutWarheads = 0;
        if (type.PollutionSize > 0) Happened.radiationRose();
    }
    if (LocalPlayer < 0 || explosion.territory != LocalPlayer || !type.TriggerNuclearAttackAlert) return;
    // Later strikes find the flag set and only restart the count of quiet ticks.
    if (!map.NuclearWarningPlayed) Happened.warheadsAreComing();
    map.NuclearWarningPlayed = true;
    map.TicksWithoutWarheadsForPlayer = 0;
}

// Sprites are drawn from the lowest up. New ones stand near one of the ends, so that both are searched at once.
static auto FindPlaceByHeight(PooledList<Explosion>& list, float height) {
    auto first = list.begin(), end = list.end();
    // Everything before first is at most as high as the new one, everything from end on is higher.
    // For 5 among 1, 2, 5, 9 the search returns the place before 9, so equals keep their order of
    // arrival.
    while (first != end && first->height <= height) {
        const auto last = std::prev(end);
        if (last->height <= height) return end;
        end = last;
        // When a single element was left, end has just moved onto first, and another step would
        // run past it.
        if (first != end) ++first;
    }
    return first;
}

Explosion* CreateExplosion(int32_t lightGroup, float mapX, float mapY, float height, ExplosionType* type, int variant) {
    WorldState* world = GetCurrentWorld();
    if (!type || !world) return nullptr;
    // GroundVariant, a number out of range or an empty slot keeps the given type. The swap comes
    // before all else, as list, light, cloud and flash follow from the final type.
    if (variant > GroundVariant && variant < ExplosionVariants && type->variants[size_t(variant)])
        type = type->variants[size_t(variant)].get();

    const bool hasShape = type->shape != nullptr;
    PooledList<Explosion>& list = hasShape ? world->blasts : world->explosions;
    Explosion& explosion = *list.emplace(hasShape ? list.end() : FindPlaceByHeight(list, height));
    explosion.x = mapX;
    explosion.y = mapY;
    explosion.height = height;
    explosion.up = MapCoordsToVector(mapX, mapY);
    explosion.type = type;
    explosion.angle = type->RandomAngle ? RandomDirection() : 0;
    explosion.territory = CurrentMap ? int8_t(GetTerritoryOwnerAt(mapX, mapY)) : int8_t(-1);

    constexpr int32_t brightKilotons = 10;
    // Only the world on display flashes. StepExplosions keeps an explosion until this tick has
    // come, even when it has played out.
    if (world == displayWorld && (type->Kilotons >= brightKilotons || type->ForcedInstantFlash > 0))
        explosion.flashEnd = UITick + type->InstantFlashDuration;
    if (hasShape) ShareLight(explosion, list, lightGroup);
    if (type->PollutionSize > 0 || type->scorchSize > 0) {
        MakeCloud(*world, explosion);
        explosion.visibleTo = PlayersWhere([](int) { return true; });
    }
    if (explosion.territory < PlayerCount) explosion.visibleTo.Add(explosion.territory);
    if (world->isHead || !CurrentMap) return &explosion;
    DimLightsAround(*CurrentMap, {mapX, mapY}, type->scorchSize * RadiansPerKm);
    CountStrike(explosion);
    return &explosion;
}

// Players are only added, so whoever saw the unit once goes on seeing the effect after the unit is
// hidden.
static void AddViewers(PlayerSet& visibleTo, const Unit& unit) {
    visibleTo |= PlayersWhere([&](int player) { return unit.Visibility[size_t(player)].vis != 0; });
}

void AddExplosionViewers(Explosion& explosion, const Unit* unit) {
    if (unit) AddViewers(explosion.visibleTo, *unit);
}

// ---- As time goes by ----

static void StepSmoke(std::list<LaunchSmoke>& smokes, float dt) {
    for (LaunchSmoke& smoke : smokes) {
        smoke.elapsed += dt;
        if (smoke.unit) AddViewers(smoke.visibleTo, *smoke.unit);
    }
    smokes.remove_if([](const LaunchSmoke& smoke) { return smoke.elapsed >= LaunchSmoke::Lifetime; });
}

// Thins out; over water it vanishes then, on land it stays as fallout. True when it is gone.
static bool StepCloud(PollutionCloud& cloud, float dt) {
    cloud.timer -= dt;
    if (cloud.timer <= 0) {
        // What the step has left over comes off the amount: a timer of 0.2 and a dt of 0.5 take
        // 0.3. From then on the timer rests at 0 and each step takes the whole dt.
        cloud.amount += cloud.timer;
        cloud.timer = 0;
    }
    if (cloud.amount > 0 || cloud.fallout) return false;
    int32_t cell = 0;
    if (CurrentMap) CurrentMap->SampleRaster(cloud.x, cloud.y, WaterLayer, cell);
    if (DecodeCellTerrainClass(cell) == TerrainWater) return true;
    // The timer starts again, now for the fading in that GetCloudColor reads from it.
    cloud.timer = PollutionCloud::FallingTime;
    cloud.fallout = true;
    return false;
}

static void StepExplosion(Explosion& explosion, float dt) {
    if (explosion.progress >= explosion.type->TimeTotal) return;
    explosion.progress += dt;
    // Sprites rise with time, while blasts stay at the height where they went off.
    if (!IsBlast(*explosion.type)) explosion.height += dt;
}

static void StepExplosions(PooledList<Explosion>& explosions, float dt) {
    // From both ends: so two at once come from memory, which takes longer than their steps.
    for (auto first = explosions.begin(), last = explosions.end(); first != last;) {
        StepExplosion(*first++, dt);
        // With an odd number the ends meet after the first of the two steps, and nothing is left
        // for the second.
        if (first != last) StepExplosion(*--last, dt);
    }
    explosions.remove_if([](const Explosion& explosion) {
        // The flash runs by the interface's clock and not by dt, so it can outlast the explosion.
        return explosion.progress >= explosion.type->TimeTotal &&
               (explosion.flashEnd == 0 || explosion.flashEnd <= UITick);
    });
}

float RandomDirection() { return float(RandomBelow(360)) * Pi / 180; }

// Fallout gathers through a long war. Once it has faded in, nothing about it changes any more that needs a step.
static void SettleFallout(WorldState& world) {
    for (auto cloud = world.pollutionClouds.begin(); cloud != world.pollutionClouds.end();) {
        // Taken before the splice, after which the iterator belongs to the other list.
        const auto next = std::next(cloud);
        if (cloud->fallout && cloud->timer <= 0) {
            cloud->settledTick = world.tick;
            world.settledFallout.splice(world.settledFallout.begin(), world.pollutionClouds, cloud);
        }
        cloud = next;
    }
}

void UpdateExplosions(float dt) {
    WorldState& world = *GetCurrentWorld();
    if (world.isHead) {  // nobody looks at it: there all is over with its tick
        world.launchSmoke.clear();
        world.pollutionClouds.clear();
        world.explosions.clear();
        world.blasts.clear();
        return;
    }
    StepSmoke(world.launchSmoke, dt);
    world.pollutionClouds.remove_if([&](PollutionCloud& cloud) { return StepCloud(cloud, dt); });
    SettleFallout(world);
    StepExplosions(world.explosions, dt);
    StepExplosions(world.blasts, dt);
}

void CreateLaunchSmoke(const GlobePoint& place, const Vec3& direction, Unit& launcher, const MissileType& type) {
    constexpr float highest = 10;
    if (place.height >= highest) return;
    LaunchSmoke& smoke = GetCurrentWorld()->launchSmoke.emplace_front();
    smoke.position = place;
    // The limit above was checked without the terrain, so a launcher on high ground smokes too.
    smoke.position.height += GetTerrainHeight(launcher);
    for (int i = 0; i < LaunchSmoke::Puffs; i++) {
        // Each puff takes the launch direction, turned about the local vertical by a random angle.
        smoke.puffs[size_t(i)] = RotateVec3Copy(direction, place.vector, RandomDirection());
        smoke.rise[size_t(i)] = RandomUnitFloat() * 0.5f;
        smoke.spread[size_t(i)] = RandomUnitFloat() * 0.65f + 0.5f;
    }
    smoke.SpeedMult = type.SmokeSpeedMult;
    smoke.SizeMult = type.SmokeSizeMult;
    smoke.unitType = launcher.Type;
    smoke.unit = &launcher;
}
