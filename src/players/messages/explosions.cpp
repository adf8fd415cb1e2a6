/*
 * Turns the outcome of an explosion into a message and carries it out in the world that receives
 * it. SendExplosionResult settles who is credited, whether war may follow and whether the
 * exploding unit has to be named; Form packs this, and Apply runs one Strike over it. The blast
 * itself comes first, then the hits on cities and units, last the lasting effects and the news
 * that needs the whole list of hits. Strike remembers what may count once per explosion, so one
 * object has to serve all hits. A beam goes the same way, with one more count for its owner.
 */
#include "net/messages/explosions.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "core/threads/world_slot.h"
#include "core/ui_clock.h"
#include "effects/live_explosions.h"
#include "graph/sound.h"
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
#include "state/player_kind.h"
#include "state/relations.h"
#include "state/scores.h"
#include "state/units/unit.h"
#include "state/units/unit_class.h"
#include "state/units/unit_ids.h"
#include "state/units/unit_lookup.h"
#include "state/world_events.h"
#include "state/world_state.h"
#include "units/damage/city_strikes.h"
#include "units/damage/unit_damage.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"

namespace {

// Goes out in place of a pool index when there is no missile. The reader looks up a missile type
// for smaller numbers only, so real indices have to stay below 512.
constexpr uint16_t NoMissileType = 512;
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
    // The lines below read the target, so a strike without one has to leave here. It can still
    // start no war through IsReasonForWar, which asks for a target.
    if (!target) return false;
    if (target->Owner >= 0 && unit.Owner >= 0 && IsCeaseFireActive(unit.Owner, target->Owner)) return true;
    if (unit.IsPardoned && !IsAtWarWith(unit.Owner, target->Owner)) return true;
    // Both units have to be off their own land. If an aircraft is hit over its owner's territory,
    // or the attacker stands in his, the strike remains a reason for war.
    return !target->Type->AttackIfDestroyed && !target->City && InAir(*target) &&
           GetTerritoryOwner(*target) != target->Owner && GetTerritoryOwner(unit) != unit.Owner;
}

// The lasting effect on some unit depends on who exploded.
bool DependsOnUnit(const Unit& unit, const ExplosionType& type, const std::vector<ExplosionHit>& hits) {
    // Compares the value for the owner alone with the value for this very unit against each hit.
    // If a property gives 10 for the owner but 12 for the unit against one target, the message has
    // to name the unit; if all are equal, the owner is enough.
    for (int property : LastingProperties) {
        float plain = GetProjectedValue(type, property, unit.Owner);
        for (const ExplosionHit& hit : hits)
            if (GetProjectedValue(type, property, unit, hit.unit) != plain) return true;
    }
    return false;
}

// ---- Into the reference worlds ----

MissileType* GetMissileTypeByPoolIndex(int index) {
    auto found = std::ranges::find(MissileTypes(), index, &MissileType::PoolIndex);
    return found == MissileTypes().end() ? nullptr : *found;
}

bool IsWorthReporting(double dead) { return dead > CurrentMap->MinKilledToReport; }

// Fields are initialised in the order they stand in, and facts reads owner, type and missile, so
// it has to stay below them. The result is held by reference and must outlive the strike.
struct Strike {
    const ExplosionResult& result;
    int owner = result.owner;
    ExplosionType* type = result.type;
    const MissileType* missile = result.missile;
    const Unit* target = result.target;
    uint32_t countedCategories = 0;
    PlayerSet struckVictims{};
    StrikeFacts facts{owner, type, missile, result.credited};

    bool IsNuclear() const { return type && type->Kilotons > 0; }

    // Needs a type, which Apply checks. The explosion is created whether or not the local player
    // perceives it; he only misses the sound. Without a local player the sound is not held back.
    void ShowExplosion() {
        const int32_t carrier = IsMissileId(result.credited) ? int32_t(result.credited) : 0;
        Explosion* explosion =
            CreateExplosion(carrier, result.place.mapX, result.place.mapY, result.place.height, type, 0);
        if (!explosion) return;
        explosion->visibleTo = result.perceivers;
        bool heard = LocalPlayer < 0 || result.perceivers.Has(LocalPlayer);
        // The list of sounds ends at the first -1. With 12, 15, -1 there are two to choose from,
        // and rand() % 2 picks place 0 or 1. An empty list has to return before that, or the
        // remainder would divide by zero.
        auto end = std::find(type->sounds.begin(), type->sounds.end(), -1);
        if (!heard || end == type->sounds.begin()) return;
        int sound = type->sounds[static_cast<size_t>(std::rand() % (end - type->sounds.begin()))];
        PlayPositionalSound(result.place.mapX, result.place.mapY, sound, type->SoundSize, type->Volume, type->Speed,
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
        int victim = GetTerritoryOwnerAt(result.place.mapX, result.place.mapY);
        // Land may have no owner, so the number is checked before it indexes PlayerTable.
        if (!type->TriggerResponse || victim < 0 || victim >= PlayerCount || !PlayerTable[victim].Active) return;
        AddPollutionScore(victim, type->PollutionSize * ThePollutionSettings.PollutionMultiplier);
        if (headWorld) NoteBlastOnLand(victim, owner, result.place, result.mayMeanWar ? target : nullptr);
    }

    void CountWarStats(const Unit& unit) {
        constexpr std::pair<AIWeaponCategory, WarEvent> Hits[] = {{TacticalCategory, TacticalHit},
                                                                  {StrategicCategory, StrategicHit},
                                                                  {ChemicalCategory, ChemicalHit},
                                                                  {BiologicalCategory, BiologicalHit},
                                                                  {ConventionalCategory, ConventionalHit}};
        if (!missile || unit.Owner < 0) return;
        for (auto [category, hit] : Hits) {
            // One bit for each kind of hit, kept across all units of the strike. A missile that is
            // both tactical and strategic and hits three owned units adds two events, both for the
            // first unit's owner; the other units find the bits set.
            if (countedCategories >> hit & 1 || !IsInAICategory(*missile, category)) continue;
            countedCategories |= 1u << hit;
            AddWarStatEvent(unit.Owner, owner, hit);
        }
    }

    // Only the owner of the intended target gets a reason. If the target belongs to player 2 and a
    // unit of player 4 stands in the blast, player 4 gets none from this strike.
    bool IsReasonForWar(int victim) const {
        return result.mayMeanWar && IsHostileStrikePossible(victim, owner) && target && target->Owner == victim &&
               !target->Type->DoesNotTriggerWarWhenAttacked;
    }

    void HitCity(Unit& unit, int64_t casualties) {
        City& city = *unit.City;
        const WorldHalf half = CurrentWorldHalf();
        const int victim = city.Owner, before = city.Population[half];
        // No more can die than live there: 500 casualties among 300 people kill 300, and the
        // population ends at 0 instead of -200. The scores below count the limited number.
        const int killed = static_cast<int>(std::clamp<int64_t>(casualties, 0, before));
        city.Population[half] -= killed;
        if (type) AddStrikeStat(city, *type, result.place, half);
        PlayerStats& stats = PlayerTable[owner].Stats;
        // Who has left may come back to his nation: it loses what it would have lost with him.
        if (victim != owner && IsPlayer(victim) && !HasSurrendered(victim)) {
            if (!IsAlliedWith(victim, owner) && IsReasonForWar(victim)) {
                QueueRelationChange(victim, owner, RelationWar, 0);
                constexpr int HeavyKilotons = 10;
                if (target == &unit && type && type->Kilotons > HeavyKilotons && IsWorthReporting(killed))
                    PlayerTable[owner].b_c[victim]++;
                if (target == &unit && missile && IsInAICategory(*missile, StrategicCategory))
                    AddWarStatEvent(victim, owner, StrategicHitOnCity);
            }
            const int32_t people = PlayerTable[victim].ReferencePopulation;
            // The share is taken of the whole nation's reference number, not of the city: 200000
            // dead out of 10000000 give 0.02 for loss and kill scores alike. A reference of 0
            // would divide by zero.
            if (people > 0) {
                float share = static_cast<float>(killed) / static_cast<float>(people);
                AddLossScore(victim, share);
                AddKillScore(city, owner, share);
                stats.kills_percent += share;
            }
            stats.kills += killed;
            constexpr int FewPeople = 1000;
            // Asks for the population before the strike, because the city has already lost its
            // dead here.
            if (before <= FewPeople && IsNuclear()) stats.achievementFlags[2] = true;
        }
        if (IsWorthReporting(killed)) Happened.massacreReported(unit, victim);
        if (killed > 0) PostCasualtiesEvent(victim, unit, killed, owner);
        Happened.peopleKilled(facts, unit, killed);
    }

    void HitUnit(Unit& unit, float power) {
        WorldState& world = *GetCurrentWorld();
        // Has to be read before the power is overwritten. Only the step from alive to dead counts
        // as a kill, so a dead unit that is hit again adds nothing to the scores.
        bool wasAlive = IsAlive(unit);
        int victim = unit.Owner;
        if (victim >= 0 && !unit.MissileType && !unit.Type->DoesNotTriggerWarWhenAttacked && IsReasonForWar(victim)) {
            QueueRelationChange(victim, owner, RelationWar, 0);
            // Further units of the same victim queue the relation change again, but the victim is
            // reported once per strike.
            if (!struckVictims.Has(victim)) Happened.allyStruck(owner, victim);
            struckVictims.Add(victim);
        }
        constexpr int RememberedTicks = 8000;
        // A hit at tick 20000 sets the cutoff to 28000, and a later one moves it on.
        if (IsNuclear() || (type && (type->PollutionSize > 0 || type->TriggerResponse)))
            unit.AttackedByNukeCutoffTime = static_cast<int32_t>(world.tick + RememberedTicks);
        // For a unit the hit carries the power it is left with, not the loss, so it is assigned.
        // For a city it carries the number of dead, which HitCity subtracts.
        unit.power = power;
        if (!wasAlive || IsAlive(unit) || unit.MissileType) return;
        if (!world.isHead && (LocalPlayer < 0 || unit.Visibility[static_cast<size_t>(LocalPlayer)].vis))
            world.fadingUnits.push_front({&unit, UITick});
        if (victim != owner && IsLoadedLauncher(unit)) PlayerTable[owner].Stats.achievementCounts[3]++;
        Happened.unitKilled(facts, unit);
        if (victim < 0 || !unit.Type->AttackIfDestroyed) return;
        AddWarStatEvent(victim, owner, KeyUnitLost);
        if (missile && (IsInAICategory(*missile, StrategicCategory) || IsInAICategory(*missile, TacticalCategory)))
            AddWarStatEvent(victim, owner, KeyUnitTargeted);
    }

    // Everybody sees the cloud. What it did to a city is news of its own.
    void TellOfBlastOutsideCities() const {
        // Judged by the casualties in the hits, since the populations have already been lowered by
        // the time this runs.
        const bool hitsCity = std::ranges::any_of(
            result.hits, [](const ExplosionHit& hit) { return hit.unit->City && IsWorthReporting(hit.value); });
        if (!IsNuclear() || hitsCity) return;
        Happened.nuclearBlast(facts, {result.place.mapX, result.place.mapY});
    }

    void AddLastingEffects() const {
        // Without a named unit the owner's value holds for every hit, so a value of zero or less
        // ends it here. With a named unit the value may differ from target to target, and the hits
        // have to be gone through.
        if (!result.exploded && GetProjectedValue(*type, LastingEffectProperty, owner) <= 0) return;
        for (const ExplosionHit& hit : result.hits)
            if (hit.unit->Owner != owner || type->Collateral)
                AddLastingExplosionEffect(*hit.unit, result.exploded, *type, owner);
    }
};

constexpr MessageKind ExplosionKinds[] = {
    MessageRow<ExplosionResult>("ID_EXPLOSION_RESULT", AuthorityMessage),
    MessageRow<BeamResult>("ID_BEAM_RESULT", AuthorityMessage),
};

// Achievements that go to the unit whose aircraft or missile it was, so that the message has to name it.
constexpr int CreditedAchievements[] = {9, 30, 33, 53, 61, 62, 63};

// The unit that gets the credit for what the exploding one hits, or null.
const Unit* FindCreditedHost(const Unit& exploding) {
    const Unit* host = exploding.Host;
    // A host that is itself a missile gets the credit without the test for achievements. Its id is
    // also what ShowExplosion passes on as the carrier; for other hosts it passes 0.
    if (!host || host->MissileType) return host;
    const bool counts = std::ranges::any_of(
        CreditedAchievements, [&](int achievement) { return HasAchievementProperty(*host->Type, achievement, -1); });
    // The exploding unit must have an owner here. SendExplosionResult returns early for one that
    // has none.
    return counts && !PlayerTable[exploding.Owner].AI ? host : nullptr;
}

}  // namespace

constexpr MessageFamily ExplosionMessages = ExplosionKinds;

static void ExchangeHit(MessageForm& form, ExplosionHit& hit) {
    // The id decides the width of the value, so it goes first, and the value is read even if the
    // unit is unknown; otherwise all that follows would be read from the wrong place. Deaths go as
    // whole numbers, as a float cannot hold each one above 16777216.
    const uint32_t uid = form.IfKnown(hit.unit);
    IsCityId(uid) ? form.As<int64_t>(hit.value) : form.As<float>(hit.value);
}

void ExplosionResult::Form(MessageForm& form) {
    // One byte holds the owner in its low six bits and two flags above them. Owner 5 with no
    // reason for war and with a credited unit gives 5 + 64 + 128 = 197, and 197 & 63 gives 5
    // again.
    enum HeadFlag : uint8_t { OwnerBits = 63, NoWarFlag = 64, HasCredit = 128 };
    uint8_t head = static_cast<uint8_t>(owner | (mayMeanWar ? 0 : NoWarFlag) | (credited ? HasCredit : 0));
    form(head);
    owner = head & OwnerBits;
    mayMeanWar = !(head & NoWarFlag);
    form.Require(owner < PlayerCount);
    if (head & HasCredit) form(credited);

    auto missileIndex = missile ? static_cast<uint16_t>(GetMissileTypePoolIndex(*missile)) : NoMissileType;
    form(missileIndex);
    if (!form.Writing() && missileIndex < NoMissileType) missile = GetMissileTypeByPoolIndex(missileIndex);

    // An id of 0 means no type; the place and the exploding unit are then left out on both sides.
    int32_t typeId = type ? type->id : 0;
    form(typeId);
    if (typeId) {
        if (!form.Writing()) type = FindExplosionTypeById(typeId);
        form.Place(place);
        bool dependsOnUnit = exploded;
        form(place.height, dependsOnUnit);
        if (dependsOnUnit) form.IfKnown(exploded);
    }
    form.Several<uint16_t>(hits, [&](ExplosionHit& hit) { ExchangeHit(form, hit); });
    // Dropped after the whole list has been read, so that Apply can use the unit of each hit
    // without a check.
    if (!form.Writing()) std::erase_if(hits, [](const ExplosionHit& hit) { return !hit.unit; });
    form.IfKnown(target);
    form(perceivers);
}

void ExplosionResult::Apply() {
    Strike strike{*this};
    if (type) {
        Happened.blast(strike.facts, CurrentMap->GlobalPollution > CurrentMap->CountdownTrigger,
                       GetTerritoryOwnerAt(place.mapX, place.mapY));
        strike.ShowExplosion();
        strike.TellLandOwner();
        strike.CountExplosion();
    }
    for (const ExplosionHit& hit : hits) {
        strike.CountWarStats(*hit.unit);
        if (hit.unit->City)
            strike.HitCity(*hit.unit, static_cast<int64_t>(hit.value));
        else
            strike.HitUnit(*hit.unit, static_cast<float>(hit.value));
    }
    if (type) {
        strike.AddLastingEffects();
        strike.TellOfBlastOutsideCities();
    }
}

void BeamResult::Apply() {
    PlayerTable[owner].Stats.achievementCounts[2]++;
    ExplosionResult::Apply();
}

void SendExplosionResult(Unit& unit, const Explosion& explosion, const std::vector<ExplosionHit>& hits, Unit* target,
                         bool beam) {
    // A negative owner would fit neither the head byte in Form nor the indexing of PlayerTable.
    if (unit.Owner < 0) return;
    BeamResult result;
    result.owner = unit.Owner;
    result.mayMeanWar = !IsNoReasonForWar(unit, target);
    const Unit* credited = FindCreditedHost(unit);
    result.credited = GetUnitUIDOrZero(credited);
    result.missile = unit.MissileType;
    result.type = explosion.type;
    result.place.mapX = explosion.x;
    result.place.mapY = explosion.y;
    result.place.height = explosion.height;
    if (explosion.type && DependsOnUnit(unit, *explosion.type, hits)) result.exploded = &unit;
    result.hits = hits;
    result.target = target;
    result.perceivers = SlimPlayerSet(explosion.visibleTo);
    // Naming the base type sends the result as a plain explosion. Without it every explosion would
    // go out as a BeamResult and count as a beam in Apply.
    beam ? Tell(std::move(result)) : Tell<ExplosionResult>(std::move(result));
}
