/*
 * Saves and restores the map's share of a binary snapshot, and separately exchanges timers and
 * ownership history. Saving gathers plain records, with city values taken from the reference
 * world, and passes them through MapSnapshot::Exchange. Loading runs the same Exchange with a
 * reader, so one field order serves both directions. Cities equal to their starting state are left
 * out, so loading resets the cities before it applies the records. Records name units by UID, so
 * the units have to be findable before a snapshot is read.
 */
#include <algorithm>

#include "core/log.h"
#include "core/memory/bit_stream.h"
#include "core/threads/world_slot.h"
#include "rules/explosions/explosion_type.h"
#include "state/map/map_struct.h"
#include "state/snapshot_version.h"
#include "state/units/unit.h"
#include "state/units/unit_lookup.h"
#include "state/world_state.h"
#include "units/unit_queries.h"

// The map's part of a binary snapshot: five lists, each with a 16-bit count.

namespace {

// A city whose unit in the reference world the snapshot names.
City* FindCityOfUnit(uint32_t uid) {
    const Unit* unit = FindUnitByUID(uid);
    return unit ? unit->City : nullptr;
}

// A city that fails this test gets no record and is restored by ResetCities alone, so the values
// tested here must agree with the ones set there. A city with original and current population 500,
// no strikes, not taken and still with its first owner is skipped.
bool IsChanged(const City& city) {
    return city.OriginalPopulation != city.Population.reference || city.ToldAsTaken.reference ||
           city.StrikeCount.reference > 0 || city.StrikeLoad.reference > 0 || city.OriginalOwner != city.Owner;
}

struct CityRecord {
    uint32_t uid = 0;
    int32_t population = 0, strikeCount = 0;
    float strikeLoad = 0;
    bool taken = false;
    int32_t originalOwner = -1, region = -1;

    void Exchange(BitExchange& form) {
        form(uid);
        form(population);
        form(strikeCount);
        form(strikeLoad);
        form.Bit(taken);
        form(originalOwner);
        form(region);
    }
};

struct SiegeRecord {
    uint32_t uid = 0;
    int64_t since = -1;
    std::vector<uint32_t> besiegers;
};

// The explosion type travels as its id, because effect.type is a pointer; ApplyEffects looks it up
// again.
struct EffectRecord {
    int32_t type = 0;
    LastingExplosionEffect effect;

    void Exchange(BitExchange& form) {
        form(type);
        form(effect.value);
        form(effect.by);
        form(effect.lastingDamage);
        form(effect.lastingEffect);
        // Writing includes this field unconditionally. Reading skips it for snapshots that lack
        // it, as the bits there already belong to the next item.
        if (form.Writing() || !AbsentSnapshotFields[SnapshotLastingMinHealth]) form(effect.minHealth);
    }
};

struct AreaRecord {
    float x = 0, y = 0, radius = 0;
};

void ExchangeEdit(BitExchange& form, MapModification& edit) {
    form.As<uint16_t>(edit.column);
    form.As<uint16_t>(edit.row);
    form.As<uint16_t>(edit.terrainClass);
    form.As<uint16_t>(edit.area);
    form.As<uint8_t>(edit.layer);
}

// A list with a 16-bit count. Reading ends with the stream.
template <class Item, class ExchangeItem>
void ExchangeList(BitExchange& form, std::vector<Item>& items, ExchangeItem&& exchange) {
    // When reading, the list starts empty and the count is overwritten from the stream. When
    // writing 70000 items, the count becomes 65535 and the resize below drops the rest from the
    // caller's vector.
    auto count = static_cast<uint16_t>(std::min<size_t>(items.size(), 0xFFFF));
    form(count);
    if (form.Failed()) return;
    items.resize(count);
    for (Item& item : items) {
        exchange(item);
        if (!form.Failed()) continue;
        // Keeps just the items before the failed one: if index 3 of 10 fails, 3 remain. With
        // nested lists the outer call sees the failure too, so a siege whose besieger list breaks
        // off is dropped whole.
        items.resize(&item - items.data());
        return;
    }
}

struct MapSnapshot {
    std::vector<CityRecord> cities;
    std::vector<SiegeRecord> sieges;
    struct UnitEffects {
        uint32_t uid = 0;
        std::vector<EffectRecord> effects;
    };
    std::vector<UnitEffects> effects;
    std::vector<MapModification> edits;
    std::vector<AreaRecord> areas;

    // The order of these lists is the stream format. The lambdas capture the form by reference, so
    // nested lists share its position and failure state.
    void Exchange(BitExchange form) {
        ExchangeList(form, cities, [&](CityRecord& city) { city.Exchange(form); });
        ExchangeList(form, sieges, [&](SiegeRecord& siege) {
            form(siege.uid);
            form(siege.since);
            ExchangeList(form, siege.besiegers, [&](uint32_t& uid) { form(uid); });
        });
        ExchangeList(form, effects, [&](UnitEffects& unit) {
            form(unit.uid);
            ExchangeList(form, unit.effects, [&](EffectRecord& effect) { effect.Exchange(form); });
        });
        ExchangeList(form, edits, [&](MapModification& edit) { ExchangeEdit(form, edit); });
        ExchangeList(form, areas, [&](AreaRecord& area) {
            form(area.x);
            form(area.y);
            form(area.radius);
        });
    }
};

void ResetCities(MapStruct& map) {
    for (auto& city : map.Cities) {
        city->Population.fill(city->OriginalPopulation);
        city->ToldAsTaken.fill(false);
        city->StrikeCount.fill(0);
        city->StrikeLoad.fill(0);
        for (Unit* unit : city->CityUnit) {
            if (!unit) continue;
            unit->PotentialBlockers.clear();
            unit->LastAttacked.clear();
            unit->BesiegedSince = -1;
            unit->BesiegedBy = {};
            // Held to the end of this loop pass, so the list is cleared under the unit's own lock.
            std::lock_guard hold(unit->AffectedByExplosion.lock);
            unit->AffectedByExplosion.list.clear();
        }
    }
}

void ApplyCity(const CityRecord& record) {
    City* city = FindCityOfUnit(record.uid);
    if (!city) {
        const Region* region = GetRegionByIndex(record.region);
        // A missing city is passed over silently only if its region exists and has an owner above
        // 9. Owner 3 or an unknown region logs the warning.
        if (!region || region->Owner <= 9) LogWarning("City not found: %d\n", record.uid);
        return;
    }
    city->Population.fill(record.population);
    city->StrikeCount.fill(record.strikeCount);
    city->StrikeLoad.fill(record.strikeLoad);
    city->ToldAsTaken.fill(record.taken);
    city->OriginalOwner = record.originalOwner;
    city->RegionIndex = record.region;
}

void ApplySiege(const SiegeRecord& record) {
    City* city = FindCityOfUnit(record.uid);
    if (!city || !city->CityUnit.reference) return;
    Unit& unit = *city->CityUnit.reference;
    unit.BesiegedSince = record.since;
    unit.BesiegedBy = {};
    // Appends without clearing, relying on ResetCities having emptied the list. Besiegers that no
    // longer resolve to a unit are left out.
    for (uint32_t uid : record.besiegers)
        if (Unit* besieger = FindUnitByUID(uid)) unit.PotentialBlockers.push_back({besieger, 0, uid});
}

void ApplyEffects(const MapSnapshot::UnitEffects& record) {
    Unit* unit = FindUnitByUID(record.uid);
    if (!unit) return;
    std::lock_guard hold(unit->AffectedByExplosion.lock);
    // Replaces the list instead of adding to it, so a unit recorded twice, once through its city
    // and once through the world's units, doesn't get its effects doubled.
    unit->AffectedByExplosion.list.clear();
    for (const EffectRecord& entry : record.effects) {
        LastingExplosionEffect effect = entry.effect;
        effect.type = FindExplosionTypeById(entry.type);
        if (!effect.type) continue;
        constexpr int minHealthProperty = 14;
        // The snapshot had no such field, so the value is derived from the explosion type and the
        // effect's own "by" value.
        if (AbsentSnapshotFields[SnapshotLastingMinHealth])
            effect.minHealth = GetProjectedValue(*effect.type, minHealthProperty, effect.by);
        unit->AffectedByExplosion.list.push_back(effect);
    }
}

}  // namespace

void MapStruct::WriteCityChanges(BitStream& stream) const {
    MapSnapshot snapshot;
    const auto noteEffects = [&](const Unit& unit) {
        std::lock_guard hold(unit.AffectedByExplosion.lock);
        if (unit.AffectedByExplosion.list.empty()) return;
        MapSnapshot::UnitEffects& effects = snapshot.effects.emplace_back();
        effects.uid = unit.UID;
        for (const LastingExplosionEffect& effect : unit.AffectedByExplosion.list)
            if (effect.type) effects.effects.push_back({effect.type->id, effect});
    };
    for (const auto& city : Cities) {
        const Unit* unit = city->CityUnit.reference;
        if (!unit) continue;
        if (IsChanged(*city))
            snapshot.cities.push_back({unit->UID, city->Population.reference, city->StrikeCount.reference,
                                       city->StrikeLoad.reference, city->ToldAsTaken.reference, city->OriginalOwner,
                                       city->RegionIndex});
        // Independent of IsChanged: an otherwise unchanged city still gets a siege record if it
        // has potential blockers.
        if (!unit->PotentialBlockers.empty()) {
            SiegeRecord& siege = snapshot.sieges.emplace_back();
            siege.uid = unit->UID;
            siege.since = unit->BesiegedSince;
            for (const UnitRefNode& besieger : unit->PotentialBlockers)
                if (besieger.unit) siege.besiegers.push_back(besieger.unit->UID);
        }
        noteEffects(*unit);
    }
    for (const UnitNode& node : GetCurrentWorld()->units) noteEffects(*node.unit);
    // A copy, since Exchange may shorten the list and this method must leave the map untouched.
    snapshot.edits = Modifications;
    for (const LightDamageArea& area : Lights.AffectedAreas)
        snapshot.areas.push_back({area.point.mapX, area.point.mapY, area.radius});
    snapshot.Exchange(BitExchange::Writer(stream));
}

void MapStruct::ReadSnapshotState(BitStream& stream) {
    MapSnapshot snapshot;
    // The whole stream is read before the map is touched. If it breaks off, the items read up to
    // then are still applied.
    snapshot.Exchange(BitExchange::Reader(stream));
    ResetCities(*this);
    std::ranges::for_each(snapshot.cities, ApplyCity);
    std::ranges::for_each(snapshot.sieges, ApplySiege);
    std::ranges::for_each(snapshot.effects, ApplyEffects);
    Modifications = std::move(snapshot.edits);
    ApplyModifications();
    if (Lights.AffectedAreas.size() > snapshot.areas.size()) RestoreLights(*this);  // of an earlier time
    for (const AreaRecord& area : snapshot.areas) {
        GlobePoint point(area.x, area.y);
        // Areas already dimmed are skipped, so a repeated load doesn't dim them twice.
        if (!Lights.Has(point, area.radius)) DimLightsAround(*this, point, area.radius);
    }
}

// Regions and cities are exchanged in container order with no count or id, so the reading map must
// hold the same ones in the same order.
void MapStruct::ExchangeHistory(BitExchange& form) {
    for (MapRule<int64_t>* timer : {&PeaceTimer, &NoNukesTimer}) form(timer->Value);
    form(PeaceTimerAddedNum);
    form(NoNukeTimerAddedNum);
    form.Bit(UseIntermediatePointForInvasion);
    for (auto& region : Regions) {
        form.As<int32_t>(region->OriginalOwner);
        form(region->OccupiedSince);
        form.Bit(region->Highlighted);
        // On reading, the bit just exchanged decides whether four colour floats follow, so it has
        // to come before them.
        if (!region->Highlighted) continue;
        Color& color = region->HighlightColor;
        for (float* part : {&color.r, &color.g, &color.b, &color.a}) form(*part);
    }
    for (auto& city : Cities) form.As<int32_t>(city->OriginalOwner);
}
