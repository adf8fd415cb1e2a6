/*
 * Fills a holder with one entry for each faction from a description file, and later picks the
 * entry that a player gets. An entry that counts as no variant makes way for the standard one, so
 * a loader may come back empty-handed for some factions.
 */
#pragma once

#include "core/files/factions.h"
#include "core/text/parser.h"
#include "graph/variants.h"

// For every kind of thing that has variants.

inline bool IsNoVariant(const AtlasSprite& sprite) { return !sprite.image; }
template <class Pointer>
bool IsNoVariant(const Pointer& pointer) {
    return !pointer;
}

// Fills the holder with what `load` makes of the names in the description.
template <class T, class Load>
void ReadVariantFile(FactionVariants<T>& holder, const std::string& file, Load load) {
    Parser parser;
    if (!parser.OpenFile(file.c_str())) return;
    if (parser.MatchKeyword("Default")) holder.standard = load(parser.ReadString());
    // Done after Default is read, so that a faction without a Variant line starts with the
    // standard entry.
    holder.byFaction.assign(ModelPrefixList().size(), holder.standard);
    while (parser.MatchKeyword("Variant")) {
        int64_t faction = parser.ReadInt();
        std::string name = parser.ReadString();
        if (faction >= 0 && size_t(faction) < holder.byFaction.size()) holder.byFaction[size_t(faction)] = load(name);
    }
    // Without a usable Default the first usable variant becomes the standard: with entries for
    // factions 2 and 5, that of 2.
    for (const T& variant : holder.byFaction)
        if (IsNoVariant(holder.standard)) holder.standard = variant;
}

template <class T>
const T& ChooseVariant(const FactionVariants<T>& holder, int player) {
    int faction = GetPlayerPrefix(player);
    if (faction < 0 || size_t(faction) >= holder.byFaction.size()) return holder.standard;
    const T& variant = holder.byFaction[size_t(faction)];
    return IsNoVariant(variant) ? holder.standard : variant;
}
