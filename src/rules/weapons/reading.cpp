/*
 * Builds weapon configurations from parsed text. The constructor reads flags, then weapon entries
 * into either the plain list or a technology's variant, then any ImprovedBy parts, so the text
 * must keep that order. The remaining functions find a configuration by name and strip a missile
 * type from its lists.
 */
#include <algorithm>
#include <limits>

#include "core/text/language.h"
#include "core/text/parser.h"
#include "core/text/text.h"
#include "rules/missiles/missile_list.h"
#include "rules/missiles/missile_type.h"
#include "rules/modifiers/reader.h"
#include "rules/units/unit_type.h"
#include "rules/weapons/weapon_config.h"
#include "state/units/unit_ids.h"

// The display name is looked up from the shortened Name, so Name must be declared before
// DisplayName.
WeaponConfig::WeaponConfig(std::string_view name)
    : Name(name.substr(0, 63)), DisplayName(TranslateKeyedText(Name.c_str())), Id(MakeUnitDatabaseId()) {}

WeaponConfig::WeaponConfig(std::string_view name, Parser& reader, Technology* technology) : WeaponConfig(name) {
    // Flags may come in any order; the first other word ends them.
    for (;;) {
        if (reader.MatchKeyword("OnlyFull"))
            OnlyFull = true;
        else if (reader.MatchKeyword("Default"))
            Default = true;
        else if (reader.MatchKeyword("Special"))
            Special = true;
        else
            break;
    }
    if (!technology) {
        ReadWeaponEntries(reader, Missiles);
    } else if (reader.MatchKeyword("Weapon", false)) {
        // The variant starts without conditions. No variant is added when no weapon follows. The
        // keyword is left for ReadWeaponEntries, which matches it itself.
        Variants.push_back({technology, {}, {}});
        ReadWeaponEntries(reader, Variants.back().weapons);
    }
    while (reader.MatchKeyword("ImprovedBy")) ReadWeaponConfigImprovedBy(reader, Variants);
}

static int32_t ReadAutoEngageMode(Parser& reader) {
    if (!reader.MatchKeyword("WhenAttacked")) return MissileLoadEntry::EngageAlways;
    int32_t mode =
        reader.MatchKeyword("ByNuke") ? MissileLoadEntry::EngageByNuke : MissileLoadEntry::EngageWhenAttacked;
    // Relies on each AI-only mode being numbered right after its plain one.
    return reader.MatchKeyword("AIOnly") ? mode + 1 : mode;
}

void ReadWeaponEntries(Parser& reader, MissileList& list) {
    if (reader.MatchKeyword("NULL")) return;
    while (reader.MatchKeyword("Weapon")) {
        MissileType* type = FindMissileTypeByName(reader.ReadString(), true);
        MissileLoadEntry entry(type, int32_t(reader.ReadInt()));
        // Options come in any order, and a repeated one overwrites the earlier. Time is scaled, so
        // 200 is stored as 1.
        for (;;) {
            if (reader.MatchKeyword("Launch"))
                entry.Launch = int32_t(reader.ReadInt());
            else if (reader.MatchKeyword("Time"))
                entry.Time = float(reader.ReadFloat() * 0.005);
            else if (reader.MatchKeyword("AutoEngage"))
                entry.AutoEngage = ReadAutoEngageMode(reader);
            else if (reader.MatchKeyword("Principal"))
                entry.Principal = true;
            else if (reader.MatchKeyword("DefaultOff"))
                entry.DefaultOff = true;
            else if (reader.MatchKeyword("LaunchPoint"))
                entry.LaunchPoint = uint8_t(reader.ReadInt());
            else
                break;
        }
        InsertWeaponEntryByRange(list, entry);
    }
}

// Ignores case and gives the first match. The pointer goes stale if WeaponConfigs reallocates.
WeaponConfig* FindWeaponConfig(UnitType& type, std::string_view name) {
    auto found =
        std::ranges::find_if(type.WeaponConfigs, [name](const WeaponConfig& c) { return EqualNoCase(c.Name, name); });
    return found == type.WeaponConfigs.end() ? nullptr : &*found;
}

// Emptied variants stay, so one can still be chosen and yield an empty list.
void RemoveMissileType(WeaponConfig& config, const MissileType* type) {
    auto isType = [type](const MissileLoadEntry& entry) { return entry.type == type; };
    std::erase_if(config.Missiles, isType);
    for (WeaponConfigVariant& variant : config.Variants) std::erase_if(variant.weapons, isType);
}
