/*
 * Builds the names under which players appear and picks label colours that suit their own. The
 * resolved name comes from the player's id, or from what the map renames it to, and the display
 * name is put together from that, so a change must pass through them in this order.
 * RelocalizePlayerNames does so for all players with an id.
 */
#include "players/player_names.h"

#include "core/text/language.h"
#include "core/text/text_format.h"
#include "graph/color.h"
#include "graph/fonts.h"
#include "nav/border_set.h"
#include "state/map/map_struct.h"
#include "state/player.h"

static std::string CutName(std::string_view name, size_t length = Player::MaxNameLength) {
    return std::string(name.substr(0, length));
}

void ResolveNationName(Player& player) { player.LocalizedName = CutName(TranslateKeyedText(player.Name.c_str())); }

void ResolveDisplayName(Player& player, const NamePairList& renames) {
    const std::string* key = &player.Id;
    // The first entry for this id counts. Without one, the id itself is the key to translate.
    for (const NamePair& rename : renames) {
        if (rename.From != player.Id) continue;
        key = &rename.To;
        break;
    }
    player.ResolvedName = CutName(TranslateKeyedText(key->c_str()));
}

// Refers to a string inside the player, which changes when the names are built again.
const std::string& GetNameInTexts(const Player& player) {
    return player.AI || player.SecondName.empty() ? player.ResolvedName : player.DisplayName;
}

std::string FormatDisplayName(const Player& player, std::string_view name) {
    constexpr int computerPlayer = 2476;
    std::string shown(name);
    // A person called Ann who leads France appears as "Ann (France)"; without a second name only
    // the nation is shown.
    if (player.AI)
        shown = std::string(GetUIString(computerPlayer)) + " " + shown;
    else if (!player.SecondName.empty())
        shown = player.SecondName + " (" + shown + ")";
    return CutName(shown, 255);
}

void UpdateDisplayName(Player& player) { player.DisplayName = FormatDisplayName(player, player.ResolvedName); }

void RelocalizePlayerNames() {
    for (int i = 0; i < PlayerCount; i++) {
        Player& player = PlayerTable[i];
        if (player.Id.empty()) continue;
        ResolveDisplayName(player, CurrentMap ? CurrentMap->RegionRenames : NamePairList());
        ResolveNationName(player);
        UpdateDisplayName(player);
        if (CurrentMap && CurrentMap->PlayerBorderSets[i]) CurrentMap->PlayerBorderSets[i]->ResetLabels();
    }
}

LabelColors GetLabelColors(Player& player) {
    enum { Unknown, LightRed, DarkRed, Light, Dark, Purple };
    // Worked out once and kept in the player. After a change of colour the class must be Unknown
    // again, or the old labels stay.
    if (player.LabelColorClass == Unknown) {
        const auto& [r, g, b, a] = player.CurrentColor;
        float brightness = (299 * r + 587 * g + 114 * b) / 1000;
        // Pure red (1, 0, 0) has a brightness of 0.299 and is DarkRed. Black is as well, since 0
        // >= 0 + 0. An even grey of 0.7 is Light.
        player.LabelColorClass = r >= g + b           ? (brightness > 0.45f ? LightRed : DarkRed)
                                 : r > g && b > g     ? Purple
                                 : brightness > 0.68f ? Light
                                                      : Dark;
    }
    switch (player.LabelColorClass) {
        case LightRed:
            return {PaletteBlack, PaletteWhite};
        case DarkRed:
            return {PaletteWhite, PaletteBlack};
        case Light:
            return {PaletteDarkRed, PaletteWhite};
        case Dark:
            return {PaletteRed, PaletteBlack};
        default:
            return {PaletteSand, PaletteBlack};
    }
}
