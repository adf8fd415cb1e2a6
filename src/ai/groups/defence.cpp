/*
 * Reads groups of defending unit types and the assets they guard from a definition file, then
 * works out for a player how much need each asset still has. Loading comes first, and linking then
 * settles the full list of defenders. At run time the query functions go through the strategy's
 * per-group caches, which are rebuilt by a full evaluation when the world tick has changed. Taking
 * a defender away or promising a new one edits the cached needs in place, so later picks in the
 * same tick see the result.
 */
#include "ai/groups/defence.h"

#include "ai/plans/tools.h"
#include "ai/strategy/strategy_record.h"
#include "ai/strategy/tools.h"
#include "ai/unit_roles.h"
#include "core/failure.h"
#include "core/random.h"
#include "core/text/definition_format.h"
#include "core/text/text.h"
#include "players/economy/economy.h"
#include "rules/definition_files.h"
#include "rules/units/unit_type.h"
#include "rules/visit_stamps.h"
#include "state/map/map_struct.h"
#include "state/units/unit_class.h"
#include "state/world_state.h"
#include "units/traversal.h"
#include "units/unit_queries.h"

// A group is known by its place here: strategies keep their caches in the same order and group
// compositions refer to it by index, so entries must not be moved or removed once those exist.
std::vector<DefenceGroup> AIDefenceGroups;

namespace {

// ---- The file ----

// Null for a type beyond the tables.
DefenceGroup::Weights* WeightsOf(DefenceGroup& group, const UnitType& type) {
    int index = GetGlobalTypeIndex(type);
    return index < AITypeTableSize ? &group.weights[index] : nullptr;
}

float ReadOptional(Parser& reader, const char* keyword) {
    return reader.MatchKeyword(keyword) ? reader.ReadFloat() : 1;
}

// Value must come before Decrement, and either may be missing and then counts as 1. Both weights
// are overwritten for the listed types, so where two entries of a group name the same type the
// later one wins.
void ReadAssets(Parser& reader, DefenceGroup& group, const std::vector<UnitType*>& types) {
    float value = ReadOptional(reader, "Value");
    float decrement = ReadOptional(reader, "Decrement");
    for (const UnitType* type : types)
        if (DefenceGroup::Weights* weights = WeightsOf(group, *type)) {
            weights->asset = value;
            weights->decrement = decrement;
        }
}

void ReadCityAssets(Parser& reader, DefenceGroup& group) {
    // The matched position is cast straight to CityWorth, so the order must be that of the enum.
    static constexpr const char* WorthKinds[] = {"Default", "Population", "PopulationPercent"};
    // Dereferenced without a check, which relies on the city type having an index below
    // AITypeTableSize.
    DefenceGroup::Weights& city = *WeightsOf(group, *CityUnitType);
    city.asset = city.decrement = 1;
    // Unlike for other assets, the keywords may come in any order, and the first one not known
    // here ends the entry. "Value Population 2" sets both the kind and the weight, while "Value 2"
    // leaves the kind as it was.
    for (;;) {
        if (reader.MatchKeyword("Value")) {
            if (const std::optional<int> kind = reader.MatchOneOf(WorthKinds))
                group.valueKind = static_cast<DefenceGroup::CityWorth>(*kind);
            reader.TryReadFloat(city.asset);
        } else if (reader.MatchKeyword("Min")) {
            group.Min = reader.ReadFloat();
        } else if (reader.MatchKeyword("Max")) {
            group.Max = reader.ReadFloat();
        } else if (reader.MatchKeyword("Decrement")) {
            city.decrement = reader.ReadFloat();
        } else {
            return;
        }
    }
}

void ReadUnitAssets(Parser& reader, DefenceGroup& group) {
    UnitType* type = FindUnitTypeByName(reader.ReadString(), true);
    if (type == CityUnitType)
        ReadCityAssets(reader, group);
    else
        ReadAssets(reader, group, {type});
}

// Builds a reader for assets named by role instead of by type. The lambda captures by value
// because it lives on in the static format, long after this call has returned.
auto RoleAssets(const char* kind, int (*find)(std::string_view), AIRoleMasks UnitType::*masks) {
    return [=](Parser& reader, DefenceGroup& group) {
        std::string name = reader.ReadString();
        int role = find(name);
        if (role < 0)
            FatalError("Unknown %s type '%s' in defence definition '%s'!\n", kind, name.c_str(), group.name.c_str());
        // A copy, so that the types without the role can be struck out without touching the global
        // list.
        std::vector<UnitType*> types = UnitTypes();
        std::erase_if(types, [&](const UnitType* type) { return type->Slave || !HasBit((type->*masks).any, role); });
        ReadAssets(reader, group, types);
    };
}

void ReadDefenceGroup(Parser& reader) {
    static const DefinitionFormat<DefenceGroup> format{
        {"Distance", &DefenceGroup::distance, Kilometres},
        {"Unit", ReadUnitAssets},
        {"City", ReadCityAssets},
        {"NuclearType", RoleAssets("nuclear", FindNuclearTypeByName, &UnitType::NuclearType)},
        {"SupportType", RoleAssets("support", FindSupportTypeByName, &UnitType::SupportType)},
    };
    // The reference holds only while nothing else is added to AIDefenceGroups, so reading the rest
    // of the group must not start another.
    DefenceGroup& group = AIDefenceGroups.emplace_back();
    group.name = reader.ReadName();
    // Type names run on until something that isn't a string follows, each with its own optional
    // Value. After that come the keyword entries.
    for (std::string name; reader.TryReadString(name);) {
        group.unitTypes.push_back(FindUnitTypeByName(name, true));
        float value = ReadOptional(reader, "Value");
        if (DefenceGroup::Weights* weights = WeightsOf(group, *group.unitTypes.back())) weights->defender = value;
    }
    format.Read(reader, group);
}

void ReadDefenceGroups(Parser& reader) {
    ReadDefinitionFile(reader, ReadDefenceGroups, [&] {
        if (!reader.MatchKeyword("DefenceGroup")) return false;
        ReadDefenceGroup(reader);
        return true;
    });
}

// Widens the defenders to the families of the named types and to the leader types of the
// compositions that are placed by this group. Marking first and then walking all types lists each
// type once, however many ways it came in.
void LinkDefenceGroup(DefenceGroup& group, int index) {
    HeldVisitStamps defenders;
    for (const UnitType* type : group.unitTypes) defenders->MarkUnitTypeFamily(type);
    for (const AIGroupComposition* composition : AICompositions()) {
        if (composition->PlacementType.defenceGroup != index || !composition->LeaderMember()) continue;
        for (const UnitType* type : composition->LeaderMember()->types)
            if (!type->Slave) defenders->MarkUnitType(type);
    }
    group.unitTypes.clear();
    for (UnitType* type : UnitTypes()) {
        if (!defenders->IsUnitTypeMarked(type)) continue;
        group.unitTypes.push_back(type);
        // A weight read from the file stays. A type that came in through its family or a
        // composition has 0 here and gets 1, and so does one with an explicit Value of 0: if a
        // type is given 3, it keeps 3 while its unlisted relatives get 1.
        if (DefenceGroup::Weights* weights = WeightsOf(group, *type); weights && weights->defender == 0)
            weights->defender = 1;
    }
}

// ---- Who covers what ----

// Where a unit stands, and where it or its group is going.
struct Whereabouts {
    explicit Whereabouts(const Unit& unit) : position(unit.Position), destination(unit.Position) {
        // A city stays put, so its destination remains its position and `moves` stays false.
        if (unit.City) return;
        // A group member is taken to be heading where its leader goes.
        GetDestination(unit.Group && unit.Group->leader ? *unit.Group->leader : unit, destination);
        moves = !ArePointsNearlyEqual(position, destination);
    }
    bool ComesWithin(const GlobePoint& point, float angle) const {
        return position.DistanceTo(point) < angle || (moves && destination.DistanceTo(point) < angle);
    }

    GlobePoint position, destination;
    bool moves = false;
};

// With a weight of 2, a city of 2.5 million is worth 5 by Population. By PopulationPercent, 3
// million out of a player's 60 million is about 5 percent, so about 10.
float GetCityWorth(const DefenceGroup& group, const City& city, int player) {
    auto people = static_cast<float>(city.Population[CurrentWorldHalf()]);
    float worth = group.Of(*CityUnitType).asset;
    if (group.valueKind == DefenceGroup::Population) worth *= people / 1e6f;
    if (group.valueKind == DefenceGroup::PopulationPercent)
        worth *= people * 100 / static_cast<float>(GetPopulation(player) + 1);
    // With Min 2 and Max 8, a worth of 1 becomes 2 and 12 becomes 8. Min is tested first, so it
    // also wins for low worths if the file sets it above Max.
    return worth < group.Min ? group.Min : std::min(worth, group.Max);
}

void AddCityAssets(DefenceCache& cache, const DefenceGroup& group, int player, const Region* region) {
    if (group.Of(*CityUnitType).asset <= 0) return;
    for (const auto& city : CurrentMap->Cities) {
        Unit* unit = city->CityUnit[CurrentWorldHalf()];
        if (city->Owner != player || !unit || unit->BesiegedSince >= 0) continue;
        if (!region || city->RegionIndex == region->Index)
            cache.assets.push_back({unit, GetCityWorth(group, *city, player)});
    }
}

// Those of other players that go with an asset count too.
void AddGroupMembers(DefenceCache& cache, const DefenceGroup& group) {
    UnitWalk walk;
    // Those already listed are marked beforehand, so that no unit becomes a defender twice and
    // relieves an asset twice.
    for (const DefenceCache::Defender& defender : cache.defenders) walk.Mark(*defender.unit);
    for (const DefenceCache::Asset& asset : cache.assets) {
        if (!asset.unit->Group) continue;
        for (const UnitGroupMember& member : asset.unit->Group->members)
            if (group.Of(*member.unit->Type).defender > 0 && walk.Visit(*member.unit))
                cache.defenders.push_back({member.unit, {}});
    }
}

// With a decrement of 2 and a defender weight of 1.5, a need of 10 falls by 3 to 7. Needs may go
// below zero when an asset has more cover than it is worth.
float Relief(const DefenceGroup& group, const Unit& asset, const UnitType& defender) {
    return group.Of(*asset.Type).decrement * group.Of(defender).defender;
}

void CoverAssets(DefenceCache& cache, const DefenceGroup& group) {
    // Worked out once per asset, as the loop below compares every defender with every asset.
    std::vector<Whereabouts> places;
    for (const DefenceCache::Asset& asset : cache.assets) places.emplace_back(*asset.unit);
    for (DefenceCache::Defender& defender : cache.defenders) {
        const Unit& guard = *defender.unit;
        const Whereabouts own(guard);
        for (size_t i = 0; i < cache.assets.size(); i++) {
            DefenceCache::Asset& asset = cache.assets[i];
            // Being in the same group or under orders to follow covers at any distance. Otherwise
            // the guard's position or destination must lie within reach of the asset's position or
            // destination. The null test keeps two units without a group from counting as
            // companions.
            bool covers = (guard.Group && guard.Group == asset.unit->Group) ||
                          own.ComesWithin(places[i].position, group.distance) ||
                          HasOrderOfKind(guard, otFollow, asset.unit) ||
                          (places[i].moves && own.ComesWithin(places[i].destination, group.distance));
            if (!covers) continue;
            asset.need -= Relief(group, *asset.unit, *guard.Type);
            // An index into the assets, so the asset list must be complete and keep its order from
            // here on.
            defender.covered.push_back(static_cast<int32_t>(i));
        }
    }
}

bool IsGroup(const AIStrategy& strategy, int group) { return group >= 0 && group < std::ssize(strategy.defenceCaches); }

// Within a tick the cache is kept along with any needs changed since it was built. A new tick
// discards those changes and makes older asset indices meaningless.
DefenceCache& RefreshDefenceCache(AIStrategy& strategy, int group) {
    DefenceCache& cache = strategy.defenceCaches[group];
    if (cache.tick != CurrentWorldTick())
        cache = EvaluateDefenceGroup(AIDefenceGroups[group], strategy.player, nullptr);
    return cache;
}

// Checks the range without refreshing, so an index must be used in the tick in which it was found.
bool IsAsset(const AIStrategy& strategy, int group, int asset) {
    return IsGroup(strategy, group) && asset >= 0 && asset < std::ssize(strategy.defenceCaches[group].assets);
}

bool IsOnLand(const UnitType& type) {
    return type.UnitClass == GroundClass || type.UnitClass == CityClass || type.UnitClass == AbstractPositionClass;
}

}  // namespace

const DefenceGroup::Weights& DefenceGroup::Of(const UnitType& type) const {
    static const Weights none;
    int index = GetGlobalTypeIndex(type);
    // Types beyond the table share one default entry, with weight 0 both as defender and as asset,
    // so they take no part in any group.
    return index < AITypeTableSize ? weights[index] : none;
}

void LoadDefenceGroups() {
    AIDefenceGroups.clear();
    Parser reader;
    reader.OpenFile("AI/DefenceDef.txt");
    ReadDefenceGroups(reader);
}

void LinkDefenceGroups() {
    for (int i = 0; i < std::ssize(AIDefenceGroups); i++) LinkDefenceGroup(AIDefenceGroups[i], i);
}

int FindDefenceGroupByName(std::string_view name) {
    for (int i = 0; i < std::ssize(AIDefenceGroups); i++)
        if (EqualNoCase(AIDefenceGroups[i].name, name)) return i;
    return -1;
}

// The first match wins, so the order of groups in the file sets their priority.
int FindDefenceGroup(const UnitType& defender, const UnitType& asset) {
    for (int i = 0; i < std::ssize(AIDefenceGroups); i++)
        if (AIDefenceGroups[i].Of(defender).defender > 0 && AIDefenceGroups[i].Of(asset).asset > 0) return i;
    return -1;
}

// A null region means everywhere. A region limits the assets but not the defenders, since a unit
// outside it may still reach in. The steps depend on their order: members are drawn from the
// groups of the assets found so far, and cover is worked out last, once both lists are final.
DefenceCache EvaluateDefenceGroup(const DefenceGroup& group, int player, const Region* region) {
    DefenceCache cache;
    cache.tick = CurrentWorldTick();
    for (Unit* unit : ListUnitsOf(player)) {
        if (!IsOperational(*unit)) continue;
        const DefenceGroup::Weights& weights = group.Of(*unit->Type);
        if (weights.defender > 0) cache.defenders.push_back({unit, {}});
        if (weights.asset > 0 && unit->BesiegedSince < 0 && (!region || GetRegion(*unit) == region))
            cache.assets.push_back({unit, weights.asset});
    }
    AddGroupMembers(cache, group);
    AddCityAssets(cache, group, player, region);
    CoverAssets(cache, group);
    return cache;
}

// Looks through all groups in which the unit defends. If it covers an asset whose need is now 4
// and its relief there is 3, that asset would be left with 7. The result is NoDefenceNeed if it
// covers nothing.
float GetDefenceNeedWithout(AIStrategy& strategy, const Unit& unit, bool apply) {
    float greatest = NoDefenceNeed;
    for (int index = 0; IsGroup(strategy, index); index++) {
        const DefenceGroup& group = AIDefenceGroups[index];
        if (group.Of(*unit.Type).defender <= 0) continue;
        DefenceCache& cache = RefreshDefenceCache(strategy, index);
        auto defender = std::ranges::find(cache.defenders, &unit, &DefenceCache::Defender::unit);
        if (defender == cache.defenders.end()) continue;
        for (int32_t covered : defender->covered) {
            DefenceCache::Asset& asset = cache.assets[covered];
            float need = asset.need + Relief(group, *asset.unit, *unit.Type);
            greatest = std::max(greatest, need);
            // The unit stays in the defender list, so applying this again for it in the same tick
            // would add its relief a second time.
            if (apply) asset.need = need;
        }
    }
    return greatest;
}

// Returns the need that is left. The defender isn't entered in the cache, so GetDefenceNeedWithout
// can't give this relief back.
float ReduceDefenceNeed(AIStrategy& strategy, int group, int asset, const UnitType& defender) {
    if (!IsAsset(strategy, group, asset)) return NoDefenceNeed;
    DefenceCache::Asset& entry = strategy.defenceCaches[group].assets[asset];
    return entry.need -= Relief(AIDefenceGroups[group], *entry.unit, defender);
}

// Needs of 2, 5 and 5 leave the last two as candidates, and chance decides between them, so equal
// assets share the attention. Without `land` only ships qualify.
int PickDefenceAsset(AIStrategy& strategy, int group, const Region* region, bool land, bool positiveOnly) {
    if (!IsGroup(strategy, group)) return -1;
    const DefenceCache& cache = RefreshDefenceCache(strategy, group);
    float greatest = positiveOnly ? 0 : -Unlimited / 2;
    std::vector<int> neediest;
    for (int i = 0; i < std::ssize(cache.assets); i++) {
        const auto& [unit, need] = cache.assets[i];
        int unitClass = unit->Type->UnitClass;
        bool suits = land ? IsOnLand(*unit->Type) : IsShipClass(unitClass);
        if (!suits || (region && GetRegion(*unit) != region)) continue;
        if (need > greatest) {
            greatest = need;
            neediest = {i};
        } else if (need == greatest && !neediest.empty()) {
            neediest.push_back(i);
        }
    }
    return neediest.empty() ? -1 : neediest[RandomBelow(static_cast<int>(neediest.size()))];
}

int FindDefenceAsset(AIStrategy& strategy, int group, const Unit& unit) {
    if (!IsGroup(strategy, group)) return -1;
    const auto& assets = RefreshDefenceCache(strategy, group).assets;
    auto found = std::ranges::find(assets, &unit, &DefenceCache::Asset::unit);
    return found == assets.end() ? -1 : static_cast<int>(found - assets.begin());
}

float GetDefenceAssetNeed(const AIStrategy& strategy, int group, int asset) {
    return IsAsset(strategy, group, asset) ? strategy.defenceCaches[group].assets[asset].need : NoDefenceNeed;
}

Unit* GetDefenceAssetUnit(const AIStrategy& strategy, int group, int asset) {
    return IsAsset(strategy, group, asset) ? strategy.defenceCaches[group].assets[asset].unit : nullptr;
}
