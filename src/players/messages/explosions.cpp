#include "net/messages/explosions.h"

#include <algorithm>
#include <cstdlib>

#include "core/memory/bit_stream.h"
#include "core/threads/world_slot.h"
#include "core/ui_clock.h"
#include "effects/live_explosions.h"
#include "graph/sound.h"
#include "net/message_queue.h"
#include "net/messages/game_message.h"
#include "net/messages/kinds.h"
#include "net/network_session.h"
#include "players/economy/economy.h"
#include "players/relation_changes.h"
#include "players/strike_reactions.h"
#include "rules/explosions/explosion_type.h"
#include "rules/missiles/ai_categories.h"
#include "rules/missiles/missile_type.h"
#include "rules/units/availability.h"
#include "rules/units/unit_type.h"
#include "seams/leaders.h"
#include "seams/scripts.h"
#include "state/explosion.h"
#include "state/map/city.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/relations.h"
#include "state/scores.h"
#include "state/units/unit.h"
#include "state/units/unit_class.h"
#include "state/units/unit_ids.h"
#include "state/units/unit_lookup.h"
#include "state/world_events.h"
#include "state/world_state.h"
#include "units/damage/unit_damage.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"

namespace {

enum HeadFlag : uint8_t { OwnerBits = 63, NoWarFlag = 64, HasCredit = 128 };
constexpr uint16_t NoMissileType = 512;
constexpr int32_t NoWarBit = 1 << 15;  // beside the players who see it
constexpr std::array LastingProperties{LastingEffectProperty, LastingDamageProperty, MinHealthPercentageProperty};

bool InAir(const Unit& unit) {
    int unitClass = unit.Type->UnitClass;
    return unitClass == AirborneClass || unitClass == MissileClass || unitClass == HighMissileClass;
}

bool IsLoadedLauncher(const Unit& unit) {
    return unit.Type->UnitClass == GroundClass && !unit.LaunchedNuke && unit.Owner >= 0 &&
           std::ranges::any_of(unit.Type->WeaponConfigs,
                               [&](const WeaponConfig& config) { return FindBuildableMissile(config, unit.Owner); });
}

// ---- Out of the head world ----

// A strike that no war follows from.
bool IsNoReasonForWar(const Unit& unit, const Unit* target) {
    if (unit.Type->DoesNotTriggerWarOnAttack || (unit.Host && unit.Host->Type->DoesNotTriggerWarOnAttack)) return true;
    if (!target) return false;
    if (target->Owner >= 0 && unit.Owner >= 0 && IsCeaseFireActive(unit.Owner, target->Owner)) return true;
    return !target->Type->AttackIfDestroyed && !target->City && InAir(*target) &&
           GetTerritoryOwner(*target) != target->Owner && GetTerritoryOwner(unit) != unit.Owner;
}

// The lasting effect on some unit depends on who exploded.
bool DependsOnUnit(const Unit& unit, const ExplosionType& type, const std::vector<ExplosionHit>& hits) {
    for (int property : LastingProperties) {
        float plain = GetProjectedValue(type, property, unit.Owner);
        for (const ExplosionHit& hit : hits)
            if (GetProjectedValueForUnit(type, property, unit, hit.unit) != plain) return true;
    }
    return false;
}

void WriteHit(const ExplosionHit& hit, BitStream& stream) {
    stream.WriteUInt32(hit.unit->UID);
    if (IsCityId(hit.unit->UID))
        stream.WriteInt64(static_cast<int64_t>(hit.value));
    else
        stream.WriteFloat(static_cast<float>(hit.value));
}

// ---- Into the reference worlds ----

MissileType* GetMissileTypeByPoolIndex(int index) {
    auto found = std::ranges::find(MissileTypes(), index, &MissileType::PoolIndex);
    return found == MissileTypes().end() ? nullptr : *found;
}

void ReadHit(GameMessage& message, BitStream& stream) {
    uint32_t uid = 0;
    int64_t casualties = 0;
    float power = 0;
    stream.ReadUInt32(uid);
    if (IsCityId(uid))
        stream.ReadInt64(casualties);
    else
        stream.ReadFloat(power);
    if (Unit* unit = FindUnitByUID(uid))
        message.hits.push_back({unit, IsCityId(uid) ? static_cast<double>(casualties) : power});
}

void DecodeExplosion(GameMessage& message, BitStream& stream) {
    uint8_t head = 0;
    uint16_t missileIndex = 0, count = 0, perceivers = 0;
    int32_t key = 0;
    uint32_t uid = 0;
    stream.ReadByte(head);
    message.int1 = head & OwnerBits;
    if (message.int1 >= PlayerCount) message.valid = false;
    if (head & HasCredit) stream.ReadInt32(message.int2);
    stream.ReadUInt16(missileIndex);
    if (missileIndex < NoMissileType) message.missileType = GetMissileTypeByPoolIndex(missileIndex);
    stream.ReadInt32(key);
    if (key) {
        message.target = FindExplosionTypeById(key);
        float x = 0, y = 0;
        stream.ReadFloat(x);
        stream.ReadFloat(y);
        message.point.SetFromMapCoords(x, y);
        stream.ReadFloat(message.point.height);
        if (stream.ReadBit() && stream.ReadUInt32(uid)) message.unit = FindUnitByUID(uid);
    }
    stream.ReadUInt16(count);
    for (int i = 0; i < count && !stream.Exhausted(); i++) ReadHit(message, stream);
    if (stream.ReadUInt32(uid) && uid) message.unit2 = FindUnitByUID(uid);
    stream.ReadUInt16(perceivers);
    message.int0 = (perceivers & ~NoWarBit) | (head & NoWarFlag ? NoWarBit : 0);
}

struct Strike {
    const GameMessage& message;
    int owner = message.int1;
    ExplosionType* type = static_cast<ExplosionType*>(message.target);
    const MissileType* missile = message.missileType;
    const Unit* target = message.unit2;
    bool mayMeanWar = !(message.int0 & NoWarBit);
    uint32_t countedCategories = 0;
    StrikeFacts facts{owner, type, static_cast<uint32_t>(message.int2)};

    bool IsNuclear() const { return type && type->Kilotons > 0; }

    void ShowExplosion() {
        Explosion* explosion =
            CreateExplosion(message.int2, message.point.mapX, message.point.mapY, message.point.height, type, 0);
        if (!explosion) return;
        for (int i = 0; i < PlayerCount; i++) explosion->visibleTo[static_cast<size_t>(i)] = message.int0 >> i & 1;
        bool heard = LocalPlayer < 0 || message.int0 >> LocalPlayer & 1;
        auto end = std::find(type->sounds.begin(), type->sounds.end(), -1);
        if (!heard || end == type->sounds.begin()) return;
        int sound = type->sounds[static_cast<size_t>(std::rand() % (end - type->sounds.begin()))];
        PlayPositionalSound(message.point.mapX, message.point.mapY, sound, type->SoundSize, type->Volume, type->Speed,
                            type->Priority, type->MuteLength);
    }

    void CountExplosion() const {
        if (!IsNuclear()) return;
        constexpr int BigBlast = 50000;
        PlayerStats& stats = PlayerTable[owner].Stats;
        stats.megatons += type->Kilotons;
        stats.warheads++;
        if (type->Kilotons >= BigBlast) stats.achievementCounts[1]++;
    }

    // The land's owner suffers, and answers.
    void TellLandOwner() const {
        int victim = GetTerritoryOwnerAt(message.point.mapX, message.point.mapY);
        if (!type->TriggerResponse || victim < 0 || victim >= PlayerCount || !PlayerTable[victim].Active) return;
        AddPollutionScore(victim, type->PollutionSize * ThePollutionSettings.PollutionMultiplier);
        if (headWorld) NoteBlastOnLand(victim, owner, message.point, target);
    }

    void CountWarStats(const Unit& unit) {
        constexpr std::array<std::pair<AIWeaponCategory, int>, 5> ExplosionKinds{{{TacticalCategory, 0},
                                                                                  {StrategicCategory, 1},
                                                                                  {ChemicalCategory, 2},
                                                                                  {BiologicalCategory, 3},
                                                                                  {ConventionalCategory, 4}}};
        if (!missile || unit.Owner < 0) return;
        for (auto [category, kind] : ExplosionKinds) {
            if (countedCategories >> kind & 1 || !IsInAICategory(*missile, category)) continue;
            countedCategories |= 1u << kind;
            AddWarStatEvent(unit.Owner, owner, kind);
        }
    }

    bool IsReasonForWar(int victim) const {
        return mayMeanWar && IsHostileStrikePossible(victim, owner) && target && target->Owner == victim &&
               !target->Type->DoesNotTriggerWarWhenAttacked;
    }

    void HitCity(Unit& unit, int64_t casualties) {
        City& city = *unit.City;
        int slot = GetCurrentWorld()->isHead, victim = city.Owner;
        int killed = static_cast<int>(std::clamp<int64_t>(casualties, 0, city.Population[slot]));
        int before = city.Population[slot];
        city.Population[slot] -= killed;
        if (type) city.AddStrikeStat(*type, message.point, slot != 0);
        PlayerStats& stats = PlayerTable[owner].Stats;
        if (victim != owner && victim >= 0 && victim < PlayerCount && PlayerTable[victim].Active) {
            if (!IsAlliedWith(victim, owner) && IsReasonForWar(victim)) {
                QueueRelationChange(victim, owner, RelationWar, 0);
                constexpr int HeavyKilotons = 10;
                if (target == &unit && type && type->Kilotons > HeavyKilotons && killed > CurrentMap->MinKilledToReport)
                    PlayerTable[owner].b_c[victim]++;
                if (target == &unit && missile && IsInAICategory(*missile, StrategicCategory))
                    AddWarStatEvent(victim, owner, 5);
            }
            const int32_t people = PlayerTable[victim].ReferencePopulation;
            if (people > 0) {
                float share = static_cast<float>(killed) / static_cast<float>(people);
                AddLossScore(victim, share);
                AddKillScore(owner, IsPermanentAllyOf(victim, owner) ? -share : share);
                stats.kills_percent += share;
            }
            stats.kills += killed;
            constexpr int FewPeople = 1000;
            if (before <= FewPeople && IsNuclear()) stats.achievementFlags[2] = true;
        }
        if (killed > CurrentMap->MinKilledToReport) Happened.massacreReported(unit, victim);
        if (killed > 0) PostCasualtiesEvent(victim, unit, killed, owner);
        Happened.peopleKilled(facts, unit, killed);
    }

    void HitUnit(Unit& unit, float power) {
        WorldState& world = *GetCurrentWorld();
        bool wasAlive = IsAlive(unit);
        int victim = unit.Owner;
        if (victim >= 0 && !unit.MissileType && !unit.Type->DoesNotTriggerWarWhenAttacked && IsReasonForWar(victim)) {
            QueueRelationChange(victim, owner, RelationWar, 0);
            Happened.allyStruck(owner, victim);
        }
        constexpr int RememberedTicks = 8000;
        if (IsNuclear() || (type && (type->PollutionSize > 0 || type->TriggerResponse)))
            unit.AttackedByNukeCutoffTime = static_cast<int32_t>(world.tick + RememberedTicks);
        unit.power = power;
        if (!wasAlive || IsAlive(unit) || unit.MissileType) return;
        if (!world.isHead && (LocalPlayer < 0 || unit.Visibility[static_cast<size_t>(LocalPlayer)].vis))
            world.fadingUnits.push_front({&unit, UITick});
        if (victim != owner && IsLoadedLauncher(unit)) PlayerTable[owner].Stats.achievementCounts[3]++;
        Happened.unitKilled(facts, unit);
        if (victim < 0 || !unit.Type->AttackIfDestroyed) return;
        AddWarStatEvent(victim, owner, 6);
        if (missile && (IsInAICategory(*missile, StrategicCategory) || IsInAICategory(*missile, TacticalCategory)))
            AddWarStatEvent(victim, owner, 7);
    }

    void AddLastingEffects() const {
        if (!message.unit && GetProjectedValue(*type, LastingEffectProperty, owner) <= 0) return;
        for (const ExplosionHit& hit : message.hits)
            if (hit.unit->Owner != owner || type->Collateral)
                AddLastingExplosionEffect(*hit.unit, message.unit, *type, owner);
    }
};

void ApplyExplosion(GameMessage& message) {
    Strike strike{message};
    if (message.id == ID_BEAM_RESULT) PlayerTable[strike.owner].Stats.achievementCounts[2]++;
    if (strike.type) {
        Happened.blast(strike.facts, CurrentMap->GlobalPollution > CurrentMap->CountdownTrigger,
                       GetTerritoryOwnerAt(message.point.mapX, message.point.mapY));
        strike.ShowExplosion();
        strike.TellLandOwner();
        strike.CountExplosion();
    }
    for (const ExplosionHit& hit : message.hits) {
        strike.CountWarStats(*hit.unit);
        if (hit.unit->City)
            strike.HitCity(*hit.unit, static_cast<int64_t>(hit.value));
        else
            strike.HitUnit(*hit.unit, static_cast<float>(hit.value));
    }
    if (strike.type) strike.AddLastingEffects();
}

constexpr MessageKind ExplosionKinds[] = {
    {.id = ID_EXPLOSION_RESULT,
     .name = "ID_EXPLOSION_RESULT",
     .flags = AuthorityMessage,
     .decode = DecodeExplosion,
     .apply = ApplyExplosion},
    {.id = ID_BEAM_RESULT,
     .name = "ID_BEAM_RESULT",
     .flags = AuthorityMessage,
     .decode = DecodeExplosion,
     .apply = ApplyExplosion},
};

// Achievements that go to the unit whose aircraft or missile it was, so that the message has to name it.
constexpr int CreditedAchievements[] = {9, 30, 33, 53, 61, 62, 63};

// The unit that gets the credit for what the exploding one hits, or null.
const Unit* FindCreditedHost(const Unit& exploding) {
    const Unit* host = exploding.Host;
    if (!host || host->MissileType) return host;
    const bool counts = std::ranges::any_of(
        CreditedAchievements, [&](int achievement) { return HasAchievementProperty(*host->Type, achievement, -1); });
    return counts && !PlayerTable[exploding.Owner].AI ? host : nullptr;
}

}  // namespace

constexpr MessageFamily ExplosionMessages = ExplosionKinds;

void SendExplosionResult(Unit& unit, const Explosion& explosion, const std::vector<ExplosionHit>& hits, Unit* target,
                         bool beam) {
    if (unit.Owner < 0) return;
    const Unit* credited = FindCreditedHost(unit);
    BitStream stream;
    StartMessage(stream, beam ? ID_BEAM_RESULT : ID_EXPLOSION_RESULT);
    stream.WriteByte(static_cast<uint8_t>(unit.Owner | (IsNoReasonForWar(unit, target) ? NoWarFlag : 0) |
                                          (credited ? HasCredit : 0)));
    if (credited) stream.WriteUInt32(credited->UID);
    stream.WriteUInt16(unit.MissileType ? static_cast<uint16_t>(GetMissileTypePoolIndex(*unit.MissileType))
                                        : NoMissileType);
    const ExplosionType* type = explosion.type;
    stream.WriteUInt32(type ? static_cast<uint32_t>(type->id) : 0);
    if (type) {
        stream.WriteFloat(explosion.x);
        stream.WriteFloat(explosion.y);
        stream.WriteFloat(explosion.height);
        bool perUnit = DependsOnUnit(unit, *type, hits);
        stream.WriteBit(perUnit);
        if (perUnit) stream.WriteUInt32(unit.UID);
    }
    size_t count = std::min<size_t>(hits.size(), UINT16_MAX);
    stream.WriteUInt16(static_cast<uint16_t>(count));
    for (size_t i = 0; i < count; i++) WriteHit(hits[i], stream);
    stream.WriteUInt32(GetUnitUIDOrZero(target));
    uint16_t perceivers = 0;
    for (int i = 0; i < PlayerCount; i++)
        if (explosion.visibleTo[static_cast<size_t>(i)]) perceivers = static_cast<uint16_t>(perceivers | 1u << i);
    stream.WriteUInt16(perceivers);
    BroadcastMessage(stream);
}
