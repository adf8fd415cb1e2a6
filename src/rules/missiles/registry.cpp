/*
 * Owns the missile types and answers lookups and availability questions about them. A loader takes
 * a record from NewMissileType, fills it in and passes it to ListMissileType, after which it can
 * be found by name or id. The list and both maps hold plain pointers into the slots, so they are
 * valid until FreeMissileTypes. Bans and disabled players are kept on each type once per world,
 * and the checks read the half of the calling thread or the one they are given.
 */
#include <algorithm>
#include <memory>
#include <unordered_map>

#include "core/failure.h"
#include "core/memory/bit_stream.h"
#include "core/text/text.h"
#include "core/threads/thread_settings.h"
#include "rules/explosions/explosion_type.h"
#include "rules/missiles/missile_type.h"
#include "rules/missiles/values.h"
#include "rules/modifiers/projected_property.h"
#include "rules/technologies/research.h"
#include "rules/units/pictures.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "state/map/map_struct.h"
#include "state/units/unit_ids.h"
#include "state/world_state.h"

std::vector<WeaponCategory> GenevaCategories;
std::vector<WeaponCategory> AICategories;

// Every record of a load has a slot, listed or not.
static std::vector<std::unique_ptr<MissileType>> MissileTypeSlots;
static std::vector<MissileType*> ListedMissileTypes;
static std::unordered_map<std::string, MissileType*> MissileTypesByName;
static std::unordered_map<int32_t, MissileType*> MissileTypesById;

const std::vector<MissileType*>& MissileTypes() { return ListedMissileTypes; }

MissileType& NewMissileType(std::string_view name) {
    int32_t id = MakeMissileTypeId();
    MissileType& type = *MissileTypeSlots.emplace_back(std::make_unique<MissileType>());
    // Names are cut to 63 characters, and the cut name is the one that gets listed.
    type.Name = name.substr(0, 63);
    type.Id = id;
    // The slot just added is the last one, so the first record has index 0. Slots are not removed
    // singly, which keeps the indices valid.
    type.PoolIndex = int(MissileTypeSlots.size()) - 1;
    // The two general hints must stay at positions 0 and 1, because GetAIHintValue reads them by
    // index.
    type.AIHints = {{AIHint::CounterValue, nullptr, {}, 1}, {AIHint::CounterForce, nullptr, {}, 1}};
    return type;
}

// Call it once the name and id are final, since both are copied as keys. With a duplicate key the
// maps keep the earlier type, though the list holds both.
void ListMissileType(MissileType& type) {
    ListedMissileTypes.push_back(&type);
    MissileTypesByName.emplace(type.Name, &type);
    MissileTypesById.emplace(type.Id, &type);
}

void FreeMissileTypes() {
    ListedMissileTypes.clear();
    MissileTypesByName.clear();
    MissileTypesById.clear();
    // Destroys the records themselves, so it comes after the containers that point to them.
    MissileTypeSlots.clear();
}

MissileType* FindMissileTypeById(int32_t id) {
    auto found = MissileTypesById.find(id);
    return found == MissileTypesById.end() ? nullptr : found->second;
}

MissileType* FindMissileTypeByName(std::string_view name, bool fatal) {
    auto found = MissileTypesByName.find(std::string(name));
    if (found != MissileTypesByName.end()) return found->second;
    if (!fatal) return nullptr;
    // When missing names are tolerated, even a fatal lookup gives the first listed type as a
    // substitute, or null when none is listed.
    if (MissingNamesTolerated) return ListedMissileTypes.empty() ? nullptr : ListedMissileTypes.front();
    WriteInfoDump("Missile type not found");
    FatalError("Missile type not found %s\n", std::string(name).c_str());
}

void AddWeaponCategory(std::vector<WeaponCategory>& table, std::string_view name, int number) {
    int position = FindWeaponCategory(table, name);
    if (position >= 0) {
        // A negative number leaves a known category as it is.
        if (number >= 0) table[position].number = number;
        return;
    }
    // A type holds its categories as bits of a 32-bit mask, so position 31 is the last that fits.
    if (table.size() >= MaxWeaponCategories) FatalError("Too many weapon categories! (max %d)\n", MaxWeaponCategories);
    // The size is read before the push, so it is the new entry's own position: a third category
    // added with -1 gets number 2.
    table.push_back({std::string(name.substr(0, 63)), number < 0 ? int(table.size()) : number});
}

int FindWeaponCategory(const std::vector<WeaponCategory>& table, std::string_view name) {
    auto found = std::ranges::find_if(table, [name](const WeaponCategory& c) { return EqualNoCase(c.name, name); });
    return found == table.end() ? -1 : int(found - table.begin());
}

void ResolveAIHintType(AIHint& hint) {
    // Hints of other kinds, including those already resolved, pass through unchanged, so a second
    // call does no harm.
    if (hint.kind != AIHint::SpecificName) return;
    hint.type = FindUnitTypeByName(hint.name, true);
    hint.name.clear();
    hint.kind = AIHint::Specific;
}

float GetAIHintValue(const std::vector<AIHint>& hints, const UnitType* target) {
    // Specific hints start at index 2 and the first that fits wins, so their order matters.
    // Otherwise a unit gets the value of hint 1, and a city or no target that of hint 0.
    if (target)
        for (size_t i = 2; i < hints.size(); i++)
            if (hints[i].type && IsStateVariantOf(*hints[i].type, *target)) return hints[i].value;
    return hints[target && target != CityUnitType ? 1 : 0].value;
}

void ComputeDrawScales(MissileType& type) {
    type.ModelDrawScale = DrawSizeToPixels(type.ModelDrawSize);
    type.DrawScale = DrawSizeToPixels(type.DrawSize);
}

void RescaleMissileDrawSizes() {
    for (MissileType* type : ListedMissileTypes) {
        ComputeDrawScales(*type);
        UnitType* companion = type->CompanionUnitType;
        if (!companion) continue;
        // The companion has its own copies of the pixel sizes, so they are renewed before its
        // label is refreshed.
        companion->ModelPixelSize = type->ModelDrawScale;
        companion->PixelDrawSize = type->DrawScale;
        RefreshDisplayLabel(*companion);
    }
}

bool IsAvailableToPlayer(const MissileType& type, int player, WorldHalf half) {
    // The player must pass every test: not disabled in this half, no category in the thread's
    // disabled mask, the needed technology usable and the disabling one not. A type without a
    // technology is available to nobody.
    if (SlimPlayerSet(type.DisabledForPlayers[half]).Has(player)) return false;
    if (type.AICategories & ThreadSettings().disabledWeaponCategories) return false;
    if (!type.Tech || !MayUseTechnology(*type.Tech, player, half)) return false;
    return !type.DisablingTech || !MayUseTechnology(*type.DisablingTech, player, half);
}

bool IsMissileTypeAvailable(const MissileType& type, int player) {
    return IsAvailableToPlayer(type, player, CurrentWorldHalf());
}

bool IsMissileTypeAllowed(const MissileType& type) {
    if (type.ChosenInWorld[CurrentWorldHalf()]) return false;  // banned, by the set-up of the game or a vote
    // While the timer runs, one explosion with a pollution size above 0 is enough to rule the type
    // out. Null entries in the list are passed over.
    return !IsNoNukesTimerActive() ||
           std::ranges::none_of(type.Explosions, [](const ExplosionType* e) { return e && e->PollutionSize > 0; });
}

void ClearMissileDisabledMasks() {
    for (MissileType* type : ListedMissileTypes) type->DisabledForPlayers.fill(SlimPlayerSet());
}

void ExchangeDisabledMissiles(BitExchange& form) {
    struct Disabled {
        int32_t type = 0;
        SlimPlayerSet players;
    };
    std::vector<Disabled> list;
    // Types disabled for nobody are left out, which keeps the list short; the reading side makes
    // up for it by clearing first.
    for (const MissileType* type : ListedMissileTypes)
        if (const SlimPlayerSet players = type->DisabledForPlayers[CurrentWorldHalf()])
            list.push_back({type->Id, players});
    constexpr size_t Bits = 48;
    form.List(
        list,
        [](BitExchange& form, Disabled& disabled) {
            form(disabled.type);
            form(disabled.players);
        },
        Bits);
    if (form.Writing()) return;
    // Wipes the old sets, because a type absent from the list has to end up enabled for everyone.
    ClearMissileDisabledMasks();
    // What was read goes to both worlds, though writing takes the current one alone. Ids that are
    // not listed here are skipped.
    for (const Disabled& disabled : list)
        if (MissileType* type = FindMissileTypeById(disabled.type)) type->DisabledForPlayers.fill(disabled.players);
}

// One way, from reference to head: bans and disabled players set in the head world alone are
// overwritten.
void CopyMissileChoicesToHeadWorld() {
    for (MissileType* type : ListedMissileTypes) {
        type->ChosenInWorld.head = type->ChosenInWorld.reference;
        type->DisabledForPlayers.head = type->DisabledForPlayers.reference;
    }
}
