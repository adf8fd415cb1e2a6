/*
 * Spreads the effect of an exploding missile or crashing unit over units, cities and missiles, and
 * records effects that last. ResolveExplosionDamage builds a Blast, which lowers power and
 * population, collects hits per explosion and hands them to Explode. A missile's blast also tests
 * where its player believes units to be, and marks ghosts to be hidden. While a UnitsStandStill
 * object lives and units are many, blasts search two shared Bystanders objects instead of going
 * through everybody. A blast fills these itself, or they are filled in steps: BeginLook, the
 * looks, EndLook, then NoteStep for each missile in order.
 */
#include <algorithm>
#include <array>
#include <cmath>
#include <mutex>
#include <optional>
#include <utility>

#include "core/geometry/near_places.h"
#include "core/memory/by_player.h"
#include "core/random.h"
#include "rules/explosions/explosion_type.h"
#include "rules/missiles/targeting.h"
#include "rules/missiles/values.h"
#include "rules/modifiers/values.h"
#include "rules/units/states.h"
#include "seams/leaders.h"
#include "state/map/city.h"
#include "state/player.h"
#include "state/units/unit_class.h"
#include "state/units/unit_fetch.h"
#include "state/world_state.h"
#include "units/damage/city_strikes.h"
#include "units/damage/unit_damage.h"
#include "units/tick/missile_steps.h"
#include "units/tick/outlook.h"
#include "units/tick/reactions.h"
#include "units/tick/step_tools.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"
#include "units/units_on_map.h"

// What explosions do to units, missiles and cities.

void CheckCarrierRetreat(Unit& unit) {
    const UnitType& type = *unit.Type;
    const bool flies = IsFlyingClass(type.UnitClass);
    const bool ship = IsShipClass(type.UnitClass);
    if (unit.Hosted.empty() || unit.Owner < 0 || !PlayerTable[unit.Owner].AI || type.CarrySlot < 0 || (!flies && !ship))
        return;
    // With a full power of 100 a flying carrier evacuates below 55 and a ship below 25. The flag
    // is set here and not taken back when power returns.
    if (unit.power < GetFullPower(unit) * (flies ? 0.55f : 0.25f)) unit.KillFlags |= Evacuate;
}

namespace {

constexpr size_t MostExplosions = 64;
constexpr float SurelyMovedKm = 50;  // from where a player believed it to be
// The smallest factor on the distance to a ghost, used by TestGhost for ships. Searches divide by
// it, so a reach of 30 km looks 40 km far.
constexpr float NearestShelter = 0.75f;
constexpr float CloseToMissileKm = 2;  // there precision decides

// What blasts ask of all units of a list, close together.
class Bystanders {
  public:
    void LookAt(const std::vector<Unit*>& units) {
        Begin(units);
        // Each call writes to its own places in the arrays, so the calls can run at the same time.
        SideBySide(units.size(), [&](size_t i) { LookAt(i); });
        End();
    }
    // The same in steps: several threads may look at them side by side.
    void Begin(const std::vector<Unit*>& units) {
        // The arrays get their full size here, since LookAt must not grow them while other threads
        // write.
        m_units = units;
        m_places.resize(units.size());
        m_judges.resize(units.size());
    }
    void LookAt(size_t i) {
        constexpr size_t soon = 8, later = 16;
        // The unit is fetched 16 places ahead and its records 8 ahead, as the records are found
        // through the unit.
        if (i + later < m_units.size()) Fetch(m_units[i + later]);
        if (i + soon < m_units.size()) FetchTheirRecords(*m_units[i + soon]);
        m_places[i] = m_units[i]->Position.vector;
        m_judges[i] = FindMisjudging(*m_units[i]);
    }
    void End() {
        m_next.resize(m_units.size());
        m_firstOfBand.fill(None);
        for (std::vector<uint32_t>& list : m_misjudged) list.clear();
        // Going backwards and putting each in front leaves every band in ascending order. With 2
        // and 5 in one band, 5 becomes the head with None after it, then 2 with 5 after it. The
        // heads are shared, so this is for one thread, after all looks are done.
        for (size_t i = m_units.size(); i-- > 0;) {
            m_next[i] = std::exchange(m_firstOfBand[GetBand(m_places[i].z, Bands)], uint32_t(i));
            for (const int player : m_judges[i].alone) m_misjudged[size_t(player)].push_back(uint32_t(i));
        }
        m_strayed.clear();
    }
    void Forget() { m_units.clear(); }
    size_t Count() const { return m_units.size(); }
    const Unit* Get(size_t i) const { return i < m_units.size() ? m_units[i] : nullptr; }
    void SetPlace(size_t i, const Vec3& place) {
        // The chains stay as they are; whoever changes band goes onto an extra list that every
        // search goes through.
        if (GetBand(place.z, Bands) != GetBand(m_places[i].z, Bands)) m_strayed.push_back(uint32_t(i));
        m_places[i] = place;
    }

    // In their order, those who may be so near and those whom the player may believe to be elsewhere: by himself or,
    // with radar partners, by what they tell him.
    std::vector<Unit*> ListConcerned(const Vec3& centre, float km, int player, bool withPartners) {
        std::vector<uint32_t> concerned;
        auto addIfNear = [&](uint32_t i) {
            if (MayBeWithinKm(centre, m_places[i], km)) concerned.push_back(i);
        };
        // On a sphere of radius 1 the height z changes by no more than the angle, so bands outside
        // this span hold nobody near enough. A span of 2 covers the whole height.
        const float across = std::min(km * RadiansPerKm * 1.001f, 2.0f);
        for (size_t band = GetBand(centre.z - across, Bands); band <= GetBand(centre.z + across, Bands); band++)
            for (uint32_t i = m_firstOfBand[band]; i != None; i = m_next[i]) addIfNear(i);
        for (const uint32_t i : m_strayed) addIfNear(i);
        if (player >= 0 && withPartners) {
            // What partners may tell is not listed by player, so all units are gone through.
            for (size_t i = 0; i < m_units.size(); i++)
                if (m_judges[i].withPartners.Has(player)) concerned.push_back(uint32_t(i));
        } else if (player >= 0) {
            const std::vector<uint32_t>& misjudged = m_misjudged[size_t(player)];
            concerned.insert(concerned.end(), misjudged.begin(), misjudged.end());
        }
        // Sorting brings back the order of the full list, and with it the order of the random
        // draws in HitMissile. A unit that is both near and misjudged, or has strayed, can be in
        // twice.
        std::ranges::sort(concerned);
        concerned.erase(std::unique(concerned.begin(), concerned.end()), concerned.end());
        std::vector<Unit*> units(concerned.size());
        std::ranges::transform(concerned, units.begin(), [&](uint32_t i) { return m_units[i]; });
        return units;
    }

  private:
    static constexpr size_t Bands = 64;
    static constexpr uint32_t None = ~0u;

    // Players who may believe a unit to be elsewhere.
    struct Misjudging {
        SlimPlayerSet alone;
        SlimPlayerSet withPartners;
    };

    static void FetchTheirRecords(const Unit& unit) {
        for (const int player : GetWhoMayMisjudge(unit)) Fetch(&unit.Visibility[size_t(player)]);
    }
    static Misjudging FindMisjudging(const Unit& unit) {
        // Whoever is not in KnownTo may be misled through partners from the start; the loop adds
        // others by their records.
        Misjudging found{{}, SlimPlayerSet::Everybody - unit.KnownTo};
        for (const int player : GetWhoMayMisjudge(unit)) {
            const VisibilityRecord& known = unit.Visibility[size_t(player)];
            // A player who sees the unit, or whose noted place is exactly right, is not mistaken.
            // For a missile an exact place is not enough, as it flies on.
            if (known.vis || (!unit.MissileType && known.pos.vector == unit.Position.vector)) continue;
            found.withPartners.Add(player);
            if (known.ghost) found.alone.Add(player);
        }
        return found;
    }

    std::vector<Unit*> m_units;
    std::vector<Vec3> m_places;
    std::vector<Misjudging> m_judges;
    ByPlayer<std::vector<uint32_t>> m_misjudged;  // whom each player may believe to be elsewhere, alone
    // Those of a band follow one another in their order.
    std::array<uint32_t, Bands> m_firstOfBand{};
    std::vector<uint32_t> m_next;
    std::vector<uint32_t> m_strayed;  // into another band
};
// Nobody while units may move, and until the first explosion: in most ticks there is none.
Bystanders standingUnits, flyingMissiles;
bool unitsStandStill = false;

float FindLargestSize() {
    float largest = 0;
    // The upper bound allows for what modifiers can add, so that no unit is larger than the
    // result.
    for (const UnitType* type : UnitTypes())
        largest = std::max(largest, GetUpperBound(type->ModifierSet.get(), SizeProperty, type->Size));
    return largest;
}
std::optional<float> largestSize;  // while they stand still
float GetLargestSize() {
    if (!unitsStandStill) return FindLargestSize();
    if (!largestSize) largestSize = FindLargestSize();
    return *largestSize;
}

class Blast {
  public:
    explicit Blast(Unit& source) : m_source(source), m_type(source.MissileType), m_player(source.Owner) {
        if (m_type)
            m_explosions = m_type->Explosions;
        else if (source.Type->Crash)
            m_explosions = {source.Type->Crash};
        if (m_explosions.size() > MostExplosions) m_explosions.resize(MostExplosions);
        // Null explosions keep their place, so that hits, m_explosions and the type's own list
        // share an index.
        hits.resize(m_explosions.size());
        if (m_player >= 0)
            m_sharesRadar = bool(GetAgreementMask(GetCurrentWorld()->players[m_player], RadarDataAgreementKind));
        for (const ExplosionType* explosion : m_explosions)
            if (explosion) m_farthest = std::max(m_farthest, GetFarthestRange(*explosion));
        // Sizes are subtracted from distances later, so the largest is added here: a range of 20
        // and a size of 3 give 23.
        m_farthest += GetLargestSize();
    }

    void HitUnits() {
        const Vec3& centre = GetTopCarrier(m_source).Position.vector;
        const std::vector<Unit*>& units = ListUnitsOnMap();
        auto tryToHit = [&](Unit& unit) {
            if (&unit == &m_source || !IsOperational(unit) || !CanReach(unit)) return;
            // One out of reach can still need HitUnit for its ghost, which Misses decides.
            if (MayBeWithinKm(centre, unit.Position.vector, m_farthest) || !Misses(unit, centre)) HitUnit(unit);
        };
        if (!unitsStandStill) return ForEachSeen(units, tryToHit);
        // The first blast takes the look if BeginLook has not; later ones use it again.
        if (standingUnits.Count() != units.size()) standingUnits.LookAt(units);
        const int judge = m_type ? m_player : -1;
        ForEachSeen(standingUnits.ListConcerned(centre, m_farthest / NearestShelter, judge, m_sharesRadar), tryToHit);
    }

    void HitCities() {
        if (!m_type || !CurrentMap || !(m_type->Affects & ClassBit(CityClass))) return;
        // Has to match the highest value of GetPopulationScale, or large cities at the edge would
        // be missed.
        constexpr float largestScale = 1.75f;
        const float farthest = m_farthest + GetCityRadius(largestScale);
        for (const auto& city : CurrentMap->Cities)
            if (MayBeWithinKm(city->Position.vector, m_source.Position.vector, farthest))
                for (size_t i = 0; i < m_explosions.size(); i++) HitCity(*city, i);
    }

    void HitMissiles() {
        constexpr uint32_t missiles =
            ClassBit(MissileClass) | ClassBit(HighMissileClass) | ClassBit(SubwaterMissileClass);
        if (!m_type || (!(m_type->Affects & missiles) && m_type->SpecificTargets.empty())) return;
        const Vec3& centre = GetTopCarrier(m_source).Position.vector;
        auto tryToHit = [&](Unit& missile) {
            if (&missile == &m_source || missile.power <= 0 || !CanAffectUnit(*m_type, &missile)) return;
            TakeBackFlight(missile);
            // Wider by 2 km, because HitMissile may replace a short distance by a smaller one that
            // it draws.
            const bool isNear = MayBeWithinKm(centre, missile.Position.vector, m_farthest + CloseToMissileKm);
            if (isNear ||
                (KnowsGhostOf(missile) && MayBeWithinKm(centre, GetSeenPosition(missile, m_player).vector, m_farthest)))
                HitMissile(missile);
        };
        const UnitList& flying = GetCurrentWorld()->missiles;
        if (!unitsStandStill) return ForEachSeen(ListUnits(flying), tryToHit);
        if (flyingMissiles.Count() != flying.size()) flyingMissiles.LookAt(ListUnits(flying));
        // The search goes by noted places and the test above by positions after TakeBackFlight, so
        // the search has to reach farther.
        const float farthest = m_farthest + CloseToMissileKm + FarthestFlightAheadKm;
        ForEachSeen(flyingMissiles.ListConcerned(centre, farthest, m_player, false), tryToHit);
    }

    // Computer players learn what a human has hit them with; in a hard game also from where.
    void TeachVictims() const {
        constexpr int NormalDifficulty = 2;
        if (!m_type || m_player < 0 || PlayerTable[m_player].AI) return;
        Unit* launcher = m_source.Host;
        for (const std::vector<ExplosionHit>& list : hits)
            for (const auto& [unit, value] : list) {
                const int victim = unit->Owner;
                if (!GetActiveAIPlayerMask().Has(victim)) continue;
                NoteAttackedWith(victim, m_type->Tech);
                if (!launcher) continue;
                NoteAttackedWith(victim, launcher->Type->Tech);
                // A launcher that the victim already has a ghost of is left as it is.
                if (GetGameDifficulty() > NormalDifficulty && !launcher->Visibility[size_t(victim)].ghost)
                    launcher->ForceRevealNextTurn.Add(victim);
            }
    }

    // One list for each explosion. The value is the power left, or for a city the number of dead.
    std::vector<std::vector<ExplosionHit>> hits;

  private:
    // While one is looked at, the next ones and what the player knows of them are on their way.
    template <class Action>
    void ForEachSeen(const std::vector<Unit*>& units, Action&& action) const {
        constexpr size_t lead = 8;
        for (size_t i = 0; i < units.size(); i++) {
            if (i + lead < units.size()) {
                const Unit& soon = *units[i + lead];
                Fetch(&soon);
                if (m_player >= 0) Fetch(&soon.Visibility[size_t(m_player)]);
            }
            action(*units[i]);
        }
    }
    // A crash reaches ground, naval and city units; for a missile its type decides.
    bool CanReach(const Unit& unit) const {
        if (m_type) return CanAffectUnit(*m_type, &unit);
        const int unitClass = GetEffectiveClass(unit);
        return unitClass == GroundClass || unitClass == NavalClass || unitClass == CityClass;
    }
    // Must not be less than what GetAffectedRange gives, or the searches would leave somebody out.
    float GetFarthestRange(const ExplosionType& explosion) const {
        return m_type ? GetUpperBound(m_type->Modifiers.get(), AffectedRangeProperty, explosion.Range)
                      : explosion.Range;
    }
    // Whether the player, or one who gets his radar data, has a belief about the unit that may be wrong.
    bool HasBelief(const Unit& unit) const {
        const VisibilityRecord& known = unit.Visibility[size_t(m_player)];
        return known.ghost || known.vis || m_sharesRadar;
    }
    // What HitUnit does to one beyond reach, unless that has to be looked at closely.
    bool Misses(Unit& unit, const Vec3& centre) const {
        if (!m_type || m_player < 0) return true;
        if (!HasBelief(unit)) return true;
        const Vec3& known = GetSeenPosition(unit, m_player).vector;
        // For a computer player a ghost more than 50 km off is hidden at once. The quick test is
        // not exact near the limit, so between 49.5 and 50 km HitUnit has to measure.
        if (PlayerTable[m_player].AI && !MayBeWithinKm(known, unit.Position.vector, 0.99f * SurelyMovedKm)) {
            if (MayBeWithinKm(known, unit.Position.vector, SurelyMovedKm)) return false;
            unit.ForceHideNextTurn.Add(m_player);
            return true;
        }
        return !KnowsGhostOf(unit) || !MayBeWithinKm(centre, known, m_farthest / NearestShelter);
    }
    float GetAffectedRange(const ExplosionType& explosion, const Unit* target) const {
        return m_type ? GetExplosionAffectedRange(*m_type, m_source, target, explosion) : explosion.Range;
    }
    float GetDamage(const ExplosionType& explosion, const Unit& target, float distance, float range) const {
        const float damage = m_type ? GetExplosionDamage(*m_type, m_source, &target, explosion) : explosion.Damage;
        const float full =
            m_type ? GetExplosionFullEffectRange(*m_type, m_source, &target, explosion) : explosion.FullEffectRange;
        // Damage 100 with full effect up to 2 km and a range of 10 leaves at 6 km 1 - 4 / 8 = 0.5,
        // squared 0.25, so 25. A range no larger than the full one returns here, before it could
        // make the divisor zero.
        if (distance <= full || range <= full) return damage;
        const float left = 1 - (distance - full) / (range - full);
        return damage * left * left;
    }
    float GetSizeOf(const Unit& unit) const { return GetProjectedValue(*unit.Type, SizeProperty, unit, &m_source); }
    bool KnowsGhostOf(const Unit& unit) const {
        if (m_player < 0) return false;
        const VisibilityRecord& known = unit.Visibility[size_t(m_player)];
        return known.ghost && known.vis == 0;
    }

    void Hurt(Unit& unit, float damage, size_t explosion) {
        // Several explosions can hit the same unit. The one that takes its last power names the
        // killer, later ones do not change it, and each hit is noted.
        const bool wasAlive = unit.power > 0;
        unit.power -= damage;
        if (unit.power > 0) {
            CheckCarrierRetreat(unit);
        } else if (wasAlive) {
            NoteLeaver(unit);
            unit.DestroyedByThisUnit = m_source.Host;
            unit.DestroyedByThisMissileType = m_source.MissileType;
        }
        hits[explosion].push_back({&unit, unit.power});
    }

    void HitUnit(Unit& unit) {
        // Measured to the unit's edge, so it is negative for a blast inside it.
        const float straight = DistanceKmToLocation(m_source, unit.Position) - GetSizeOf(unit);
        const float displaced = unit.Position.DistanceTo(GetSeenPosition(unit, m_player)) * KmPerRadian;
        // Starts as done where there is no belief to test.
        bool ghostTested = !m_type || m_player < 0 || !HasBelief(unit);
        if (!ghostTested && PlayerTable[m_player].AI && displaced > SurelyMovedKm) {
            unit.ForceHideNextTurn.Add(m_player);
            ghostTested = true;
        }
        for (size_t i = 0; i < m_explosions.size(); i++) {
            if (!m_explosions[i]) continue;
            const float range = GetAffectedRange(*m_explosions[i], &unit);
            // One test for the whole blast, by the first explosion that reaches farther than 1 km.
            if (!ghostTested && range > 1) {
                ghostTested = true;
                TestGhost(unit, range, displaced);
            }
            // Shelter is a factor of 1 or more, so it cannot bring back a unit that is already too
            // far away.
            if (range < straight) continue;
            // An aircraft 6 km away counts as 12 km away and escapes a range of 10.
            const float distance = m_type && range > 1 ? straight * GetShelter(unit) : straight;
            if (range >= distance) Hurt(unit, GetDamage(*m_explosions[i], unit, distance, range), i);
        }
    }

    // For a missile's blast aircraft and submarines are so many times as far away.
    float GetShelter(const Unit& unit) const {
        const int unitClass = GetEffectiveClass(unit);
        // On water a blast finds submarines 1.5 times as far away; from land the factor of 1000
        // puts them practically out of reach.
        if (unitClass == SubwaterClass) return IsOnWater(m_source.Position) ? 1.5f : 1000;
        return unitClass == AirborneClass ? 2 : 1;
    }

    // Where the player believed the unit to be there is nothing any more.
    void TestGhost(Unit& unit, float range, float displaced) {
        const bool moves = MovesByItself(*unit.Type) || unit.Type->DisassembleTime > 0;
        // A unit that cannot move is passed over as long as the believed place lies within range
        // of the real one.
        if ((!moves && displaced <= range) || !KnowsGhostOf(unit)) return;
        // The size may exceed the distance, hence the lower limit just above zero.
        const float toGhost =
            std::max(0.00001f, DistanceKmToLocation(m_source, GetSeenPosition(unit, m_player)) - GetSizeOf(unit));
        // A ship's ghost counts as nearer: 13 km become 13 * 0.75 = 9.75, so a range of 10 hides
        // it.
        const bool afloat = GetEffectiveClass(unit) == NavalClass && IsOnWater(m_source.Position);
        if (toGhost * (afloat ? NearestShelter : GetShelter(unit)) <= range) unit.ForceHideNextTurn.Add(m_player);
    }

    void HitCity(City& city, size_t i) {
        const ExplosionType* explosion = m_explosions[i];
        Unit* unit = city.CityUnit.head;
        if (!explosion || !unit) return;
        const float distance = city.GetRangeDistanceTo(m_source.Position);
        // Taken anew for each explosion, since the one before may have shrunk the population.
        const float radius = GetCityRadius(GetPopulationScale(city.Population.head));
        if (distance > GetAffectedRange(*explosion, unit) + radius) return;
        const DamageProfile profile = GetDamageProfile(*explosion, unit, &m_source, distance, radius);
        const int casualties = ApplyPopulationLoss(city, explosion->MinCasualties, profile.fullFraction,
                                                   profile.fullDamage, profile.ringFraction, profile.ringDamage);
        AddStrikeStat(city, *explosion, m_source.Position, WorldHalf::Head);
        hits[i].push_back({unit, double(casualties)});
    }

    void HitMissile(Unit& missile) {
        float distance = DistanceKm3DToLocation(m_source, missile.Position) - GetSizeOf(missile);
        bool ghostTested = m_player < 0;
        for (size_t i = 0; i < m_explosions.size(); i++) {
            const ExplosionType* explosion = m_explosions[i];
            if (!explosion) continue;
            const float range = GetAffectedRange(*explosion, &missile);
            if (!ghostTested && range > 1) {
                ghostTested = true;
                const bool moves = MovesByItself(*missile.Type) || missile.Type->DisassembleTime > 0;
                if (moves && KnowsGhostOf(missile)) {
                    float toGhost =
                        DistanceKm3DToLocation(m_source, GetSeenPosition(missile, m_player)) - GetSizeOf(missile);
                    // Unlike in TestGhost, a distance of zero or less leaves the ghost as it is.
                    if (toGhost > 0 && toGhost <= range) missile.ForceHideNextTurn.Add(m_player);
                }
            }
            // Precision is asked of the launcher, or of the source itself if it has none.
            const Unit& launcher = m_source.Host ? *m_source.Host : m_source;
            const float precision = GetValueAgainstTarget(*m_type, PrecisionProperty, launcher, &missile, false);
            // Within 2 km a fine precision replaces the real distance by a drawn one: precision
            // 0.5 and a draw of 0.6 give 0.3 km. That stays below 2, so the next explosion draws
            // again.
            if (distance < CloseToMissileKm && precision < CloseToMissileKm) distance = RandomUnitFloat() * precision;
            if (distance <= range) Hurt(missile, GetDamage(*explosion, missile, distance, range), i);
        }
    }

    Unit& m_source;
    const MissileType* m_type;
    const int m_player;
    std::vector<ExplosionType*> m_explosions;
    bool m_sharesRadar = false;
    float m_farthest = 0;  // km: nothing beyond is hit, whatever its size
};

}  // namespace

// With few units the flag stays off and each blast goes through the whole lists.
UnitsStandStill::UnitsStandStill() { unitsStandStill = HasManyUnits(); }

UnitsStandStill::~UnitsStandStill() {
    // Units may move again after this, so noted places and the largest size must not be used
    // further.
    unitsStandStill = false;
    largestSize.reset();
    standingUnits.Forget();
    flyingMissiles.Forget();
}

constexpr size_t UnitsOfPart = 16;

// The caller then has each part and each missile looked at, and calls EndLook once all of them are
// done.
size_t UnitsStandStill::BeginLook(const std::vector<Unit*>& missiles) {
    flyingMissiles.Begin(missiles);
    standingUnits.Begin(ListUnitsOnMap());
    // Rounded up: 33 units make (33 + 15) / 16 = 3 parts, the last with one unit.
    return (standingUnits.Count() + UnitsOfPart - 1) / UnitsOfPart;
}

void UnitsStandStill::LookAtUnits(size_t part) {
    const size_t first = part * UnitsOfPart;
    for (size_t i = first; i < std::min(first + UnitsOfPart, standingUnits.Count()); i++) standingUnits.LookAt(i);
}

void UnitsStandStill::LookAtMissile(size_t place) { flyingMissiles.LookAt(place); }

void UnitsStandStill::EndLook() {
    flyingMissiles.End();
    standingUnits.End();
}

void UnitsStandStill::NoteStep(const Unit& missile) {
    // A running count finds the missile, so steps have to be reported in the order of the list
    // given to BeginLook. At a mismatch the look is dropped, and a later blast looks anew.
    if (flyingMissiles.Get(m_steps) == &missile)
        flyingMissiles.SetPlace(m_steps, missile.Position.vector);
    else
        flyingMissiles.Forget();  // one that has split has put others in front of the list
    m_steps++;
}

void ResolveExplosionDamage(Unit& exploding, Unit* target) {
    if (!InHeadWorld()) return;
    Blast blast(exploding);
    blast.HitUnits();
    blast.HitCities();
    blast.HitMissiles();
    blast.TeachVictims();
    // Comes last, since it marks the source dead and reports the hits collected above.
    Explode(exploding, true, blast.hits, target);
}

// ---- What goes on after an explosion ----

const LastingExplosionEffect* FindAffectingExplosion(const Unit& unit, const ExplosionType& type) {
    // The lock covers the search alone, so the result must not be kept while effects are added or
    // removed.
    std::lock_guard hold(unit.AffectedByExplosion.lock);
    const auto& list = unit.AffectedByExplosion.list;
    auto found = std::ranges::find(list, &type, &LastingExplosionEffect::type);
    return found == list.end() ? nullptr : &*found;
}

LastingExplosionEffect* AddLastingExplosionEffect(Unit& target, Unit* source, ExplosionType& type, int player) {
    auto valueOf = [&](int property) {
        return source ? GetProjectedValue(type, property, *source, &target) : GetProjectedValue(type, property, player);
    };
    const float dose = valueOf(LastingDamageProperty);
    const bool changesUnit = RefersTo(*target.Type, &type);
    // An effect without damage still counts if the target's type refers to the explosion.
    if (dose == 0 && !changesUnit) return nullptr;
    const float duration = valueOf(LastingEffectProperty), minHealth = valueOf(MinHealthPercentageProperty);
    // 255 stands for no player.
    const uint8_t by = player >= 0 ? uint8_t(player) : 255;
    std::lock_guard hold(target.AffectedByExplosion.lock);
    auto& list = target.AffectedByExplosion.list;
    auto known = std::ranges::find(list, &type, &LastingExplosionEffect::type);
    if (known == list.end()) {
        list.insert(list.begin(), {&type, duration, dose, duration, minHealth, by});
        if (changesUnit && target.ContactSchedule) target.ContactSchedule->RescanRequested = true;
        return &list.front();
    }
    // A known effect is renewed if the new one lasts longer than value: 10 replaces 3, while 3
    // leaves 10 as it is, whatever its dose. The two lasting values can only grow.
    if (duration > known->value) {
        known->value = duration;
        known->by = by;
        known->lastingEffect = std::max(known->lastingEffect, duration);
        known->lastingDamage = std::max(known->lastingDamage, dose);
    }
    return &*known;
}
