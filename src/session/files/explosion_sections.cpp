/*
 * Saves and restores explosions, pollution clouds, launch smoke and beams as text, and explosions
 * and clouds also as a bit stream. Each reader takes the fields in the order its writer puts them
 * out, so the two must change together. What follows from other fields, such as the up vectors and
 * the width of a beam, is worked out again on reading. Smoke and beams name units by UID, so the
 * units must exist before these sections are read. The text readers add to the lists of the
 * current world, while the stream reader replaces them.
 */
#include "session/files/explosion_sections.h"

#include <algorithm>
#include <cmath>

#include "core/files/file.h"
#include "core/memory/bit_stream.h"
#include "core/random.h"
#include "core/text/parser.h"
#include "core/text/text.h"
#include "core/threads/world_slot.h"
#include "effects/effect_steps.h"
#include "rules/explosions/explosion_type.h"
#include "rules/units/unit_type.h"
#include "state/explosion.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/units/unit.h"
#include "state/units/unit_lookup.h"
#include "state/world_state.h"
#include "units/combat/beams.h"
#include "units/unit_queries.h"

static int GetTerritoryAt(float x, float y) { return CurrentMap ? GetTerritoryOwnerAt(x, y) : -1; }

// ---- Explosions ----

static void WriteViewers(FileStruct& file, PlayerSet visibleTo) {
    // Players who aren't active are dropped from the set on saving.
    for (int player : (visibleTo & GetActivePlayerMask())) file.Printf("  vis %d\n", player);
}
static void ReadViewers(Parser& reader, PlayerSet& visibleTo) {
    while (reader.MatchKeyword("vis")) visibleTo.Add(int(reader.ReadInt()));
}

static void WriteExplosion(FileStruct& file, const Explosion& explosion) {
    file.Printf("expl \"%s\" %f %f %f terr %d %f %s\n", EscapeQuotedText(explosion.type->name).c_str(), explosion.x,
                explosion.y, explosion.height, explosion.territory, explosion.progress,
                explosion.doNotDraw ? "DoNotDraw" : " ");
    if (explosion.type->RandomAngle) file.Printf("  rot %f\n", explosion.angle);
    if (explosion.lightCount) file.Printf("  ExplosionLight %d %d\n", explosion.lightGroup, explosion.lightCount);
    WriteViewers(file, explosion.visibleTo);
}

static Explosion ReadExplosion(Parser& reader) {
    Explosion explosion;
    explosion.type = FindExplosionTypeByName(reader.ReadString());
    // An unknown type becomes nuke_100. If that is missing too, the type stays null and
    // ReadExplosionSections drops the explosion, but only after its remaining fields are consumed.
    if (!explosion.type) explosion.type = FindExplosionTypeByName("nuke_100");
    explosion.x = reader.ReadFloat();
    explosion.y = reader.ReadFloat();
    explosion.height = reader.ReadFloat();
    explosion.up = MapCoordsToVector(explosion.x, explosion.y);
    // Without "terr" the owner of the place at loading counts, so x and y must have been read.
    explosion.territory =
        int8_t(reader.MatchKeyword("terr") ? reader.ReadInt() : GetTerritoryAt(explosion.x, explosion.y));
    explosion.progress = reader.ReadFloat();
    explosion.doNotDraw = reader.MatchKeyword("DoNotDraw");
    if (reader.MatchKeyword("rot")) {
        // The angle is consumed even if the type doesn't use one, to keep the reader in step.
        const float angle = reader.ReadFloat();
        if (explosion.type && explosion.type->RandomAngle) explosion.angle = angle;
    }
    if (reader.MatchKeyword("ExplosionLight")) {
        explosion.lightGroup = int32_t(reader.ReadInt());
        explosion.lightCount = uint8_t(reader.ReadInt());
    }
    ReadViewers(reader, explosion.visibleTo);
    return explosion;
}

// Sprites stay in order of their heights.
static void Insert(WorldState& world, const Explosion& explosion) {
    // Types with a shape are kept apart in blasts, whose order is that of arrival.
    if (explosion.type->shape) return void(world.blasts.push_back(explosion));
    auto place =
        std::ranges::find_if(world.explosions, [&](const Explosion& other) { return other.height > explosion.height; });
    world.explosions.insert(place, explosion);
}

// ---- Clouds and smoke ----

static void WriteCloud(FileStruct& file, const PollutionCloud& cloud) {
    file.Printf("poll %f %f %f sc %f %f %f %f %f %d rd %d %s\n", cloud.x, cloud.y, cloud.size, cloud.scorch,
                cloud.growTime, cloud.fullAmount, cloud.timer, cloud.amount, cloud.seed, cloud.period,
                cloud.fallout ? "true" : "false");
}

static PollutionCloud ReadCloud(Parser& reader) {
    PollutionCloud cloud;
    cloud.x = reader.ReadFloat();
    cloud.y = reader.ReadFloat();
    cloud.up = MapCoordsToVector(cloud.x, cloud.y);
    cloud.size = reader.ReadFloat();
    // Without "sc" the scorch follows from the size: 50 gives 50 * 0.02 = 1.
    cloud.scorch = reader.MatchKeyword("sc") ? reader.ReadFloat() : cloud.size * 0.02f;
    // This order must match WriteCloud, since the four numbers carry no keywords.
    for (float* value : {&cloud.growTime, &cloud.fullAmount, &cloud.timer, &cloud.amount}) *value = reader.ReadFloat();
    cloud.seed = int32_t(reader.ReadInt());
    cloud.period = reader.MatchKeyword("rd") ? int32_t(reader.ReadInt()) : 180;
    cloud.fallout = reader.ReadBoolValue();
    return cloud;
}

static void WriteSmoke(FileStruct& file, const LaunchSmoke& smoke) {
    // One puff stands for all of them in the file; ReadSmoke makes the others from its offset.
    const Vec3& puff = smoke.puffs.front();
    file.Printf("launch_smoke %f %f %f %f %f %f \"%s\" %f\n", smoke.position.mapX, smoke.position.mapY,
                smoke.position.height, puff.x, puff.y, puff.z,
                EscapeQuotedText(smoke.unitType ? smoke.unitType->Name : "").c_str(), smoke.elapsed);
    if (smoke.unit) file.Printf("mu %d\n", int(smoke.unit->UID));
    WriteViewers(file, smoke.visibleTo);
    // The factors are left out when they are 1, so their defaults in LaunchSmoke must stay 1 for
    // the smoke to come back unchanged.
    if (smoke.SpeedMult != 1) file.Printf("  SpeedMult %f\n", smoke.SpeedMult);
    if (smoke.SizeMult != 1) file.Printf("  SizeMult %f\n", smoke.SizeMult);
}

static LaunchSmoke ReadSmoke(Parser& reader) {
    LaunchSmoke smoke;
    reader.ReadGlobePosition(smoke.position);
    Vec3 offset;
    for (float* value : {&offset.x, &offset.y, &offset.z}) *value = reader.ReadFloat();
    // Each puff is the saved offset turned by a random direction about the position's vector, so
    // the cloud doesn't come back puff by puff. For random numbers from 0 to 1, rise lies between
    // 0 and 0.5 and spread between 0.5 and 1.25.
    for (size_t i = 0; i < smoke.puffs.size(); i++) {
        smoke.puffs[i] = RotateVec3Copy(offset, smoke.position.vector, RandomDirection());
        smoke.rise[i] = RandomUnitFloat() * 0.5f;
        smoke.spread[i] = RandomUnitFloat() * 0.75f + 0.5f;
    }
    smoke.unitType = FindUnitTypeByName(reader.ReadString(), true);
    smoke.elapsed = reader.ReadFloat();
    // The keyword is absent if the smoke had no unit when it was saved.
    if (reader.MatchKeyword("mu")) smoke.unit = FindUnitByUID(uint32_t(reader.ReadInt()));
    ReadViewers(reader, smoke.visibleTo);
    if (reader.MatchKeyword("SpeedMult")) smoke.SpeedMult = reader.ReadFloat();
    if (reader.MatchKeyword("SizeMult")) smoke.SizeMult = reader.ReadFloat();
    return smoke;
}

// Joins the active clouds and the settled fallout into one list, as both forms know only one kind
// of cloud.
static std::vector<PollutionCloud> ListClouds(const WorldState& world) {
    std::vector<PollutionCloud> clouds(world.pollutionClouds.begin(), world.pollutionClouds.end());
    for (PollutionCloud cloud : world.settledFallout) {
        // A settled cloud keeps the amount it had at settledTick, so what has faded since is taken
        // off now. With an amount of 10, 200 ticks passed and a TickTime of 0.01, 10 - 200 * 0.01
        // = 8 is left. The loop works on a copy; the world's own entry keeps its old amount and
        // tick.
        cloud.amount -= float(world.tick - cloud.settledTick) * TickTime;
        clouds.push_back(cloud);
    }
    return clouds;
}

void WriteExplosionSections(FileStruct& file) {
    const WorldState& world = *GetCurrentWorld();
    file.Printf("[EXPLOSIONS]\n");
    for (const Explosion& explosion : world.explosions) WriteExplosion(file, explosion);
    // Blasts share the section with the sprites; on reading, Insert parts them again by the shape
    // of their type.
    for (const Explosion& explosion : world.blasts) WriteExplosion(file, explosion);
    file.Printf("[POLLUTION]\n");
    for (const PollutionCloud& cloud : ListClouds(world)) WriteCloud(file, cloud);
    file.Printf("[SMOKE]\n");
    for (const LaunchSmoke& smoke : world.launchSmoke) WriteSmoke(file, smoke);
}

// Each section may be absent, but those present must come in this order.
void ReadExplosionSections(Parser& reader) {
    WorldState& world = *GetCurrentWorld();
    if (reader.MatchKeyword("[EXPLOSIONS]"))
        while (reader.MatchKeyword("expl")) {
            const Explosion explosion = ReadExplosion(reader);
            if (explosion.type) Insert(world, explosion);
        }
    if (reader.MatchKeyword("[POLLUTION]"))
        while (reader.MatchKeyword("poll")) world.pollutionClouds.push_back(ReadCloud(reader));
    if (reader.MatchKeyword("[SMOKE]"))
        while (reader.MatchKeyword("launch_smoke")) world.launchSmoke.push_back(ReadSmoke(reader));
}

// ---- Beams ----

void WriteBeamSection(FileStruct& file) {
    for (const Beam& beam : GetCurrentWorld()->beams) {
        file.Printf("[BEAM] %d %d Cycle %d Host %d Target %d Type %d", beam.step, beam.missileType->DrawSteps,
                    beam.cycles, int(GetUnitUIDOrZero(beam.host)), int(GetUnitUIDOrZero(beam.target)),
                    beam.missileType->Id);
        const GlobePoint& point = beam.targetPoint;
        // The point is written only for a beam without a target unit.
        if (!beam.target) file.Printf(" TargetPosition %f %f %f", point.mapX, point.mapY, point.height);
        file.Printf("\n");
    }
}

void ReadBeamSection(Parser& reader) {
    auto readUnit = [&]() -> Unit* {
        const uint32_t uid = uint32_t(reader.ReadInt());
        // 0 stands for no unit, as GetUnitUIDOrZero writes it.
        return uid ? FindUnitByUID(uid) : nullptr;
    };
    while (reader.MatchKeyword("[BEAM]")) {
        Beam beam;
        beam.step = int32_t(reader.ReadInt());
        // Skips the DrawSteps that the writer puts here; they belong to the missile type, which is
        // found by its Id below.
        reader.ReadInt();
        if (reader.MatchKeyword("Cycle")) beam.cycles = int32_t(reader.ReadInt());
        reader.ExpectKeyword("Host");
        beam.host = readUnit();
        reader.ExpectKeyword("Target");
        beam.target = readUnit();
        reader.ExpectKeyword("Type");
        beam.missileType = FindMissileTypeById(int32_t(reader.ReadInt()));
        if (reader.MatchKeyword("TargetPosition")) reader.ReadGlobePosition(beam.targetPoint);
        // Tested only after the optional position is consumed, so that the loop finds the next
        // [BEAM] even when this one is dropped.
        if (!beam.missileType) continue;
        beam.width = GetBeamWidth(*beam.missileType);
        GetCurrentWorld()->beams.push_back(beam);
    }
}

// ---- Snapshots ----

static void Exchange(BitExchange& form, Explosion& explosion, uint32_t& type, SlimPlayerSet& viewers) {
    form(type);
    form(explosion.x);
    form(explosion.y);
    form(explosion.height);
    form(explosion.progress);
    form.Bit(explosion.doNotDraw);
    form(explosion.lightCount);
    // When reading, this tests the count that has just come in, so lightCount must go before
    // lightGroup.
    if (explosion.lightCount) form(explosion.lightGroup);
    form(viewers);
}

static void Exchange(BitExchange& form, PollutionCloud& cloud) {
    for (float* value : {&cloud.x, &cloud.y, &cloud.size, &cloud.scorch, &cloud.growTime, &cloud.fullAmount,
                         &cloud.timer, &cloud.amount})
        form(*value);
    form(cloud.seed);
    form(cloud.period);
    form.Bit(cloud.fallout);
}

void WriteExplosionsToBitStream(BitStream& stream) {
    const WorldState& world = *referenceWorld;  // the head world keeps none, and may be the one that is written
    BitExchange form = BitExchange::Writer(stream);
    for (const PooledList<Explosion>* list : {&world.explosions, &world.blasts}) {
        stream.WriteUInt32(uint32_t(list->size()));
        // Takes a copy, since Exchange wants an explosion that it may change.
        for (Explosion explosion : *list) {
            uint32_t type = uint32_t(explosion.type->id);
            SlimPlayerSet viewers(explosion.visibleTo & GetActivePlayerMask());
            Exchange(form, explosion, type, viewers);
        }
    }
    std::vector<PollutionCloud> clouds = ListClouds(world);
    stream.WriteUInt32(uint32_t(clouds.size()));
    for (PollutionCloud& cloud : clouds) Exchange(form, cloud);
}

bool ReadExplosionsFromBitStream(BitStream& stream) {
    // These follow from the Exchange functions and must change with them. An explosion has a
    // 32-bit type, four floats, one bit, an 8-bit light count and 16 bits of viewers: 32 + 128 + 1
    // + 8 + 16 = 185, without the optional light group. A cloud has eight floats, two 32-bit
    // numbers and one bit: 256 + 64 + 1 = 321.
    constexpr size_t leastExplosionBits = 185, cloudBits = 321;
    WorldState& world = *GetCurrentWorld();
    BitExchange form = BitExchange::Reader(stream);
    uint32_t count = 0;
    for (PooledList<Explosion>* list : {&world.explosions, &world.blasts}) {
        // Cleared before anything is read, so a stream that fails leaves the world with part of
        // its lists gone.
        list->clear();
        if (!stream.ReadCount(count, leastExplosionBits)) return false;
        while (count-- > 0) {
            Explosion explosion;
            uint32_t type = 0;
            SlimPlayerSet viewers;
            Exchange(form, explosion, type, viewers);
            explosion.type = FindExplosionTypeById(int32_t(type));
            // The entry is skipped only once its bits are consumed, otherwise the next one would
            // start in the wrong place.
            if (!explosion.type) continue;
            explosion.visibleTo = viewers;
            // The angle isn't in the stream, so each reading picks a new one.
            if (explosion.type->RandomAngle) explosion.angle = RandomDirection();
            explosion.territory = int8_t(GetTerritoryAt(explosion.x, explosion.y));
            explosion.up = MapCoordsToVector(explosion.x, explosion.y);
            // Appended as sent: the sprites keep the order of heights that the sender's list had.
            list->push_back(explosion);
        }
    }
    world.pollutionClouds.clear();
    // The stream's clouds already include the settled fallout, with its amount brought up to date;
    // keeping the old entries would count it twice.
    world.settledFallout.clear();
    if (!stream.ReadCount(count, cloudBits)) return false;
    while (count-- > 0) {
        PollutionCloud cloud;
        Exchange(form, cloud);
        cloud.up = MapCoordsToVector(cloud.x, cloud.y);
        world.pollutionClouds.push_back(cloud);
    }
    // By now the lists have been replaced, so false doesn't mean that the world is unchanged.
    return !stream.Exhausted();
}
