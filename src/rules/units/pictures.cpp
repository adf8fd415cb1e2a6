/*
 * Chooses the icons, movies and models that a player sees for a type, and works out sizes and
 * names for the screen. A lookup first goes through the looks that research has given, with one
 * test for what the entry offers and one for whether the player may use it, and falls back to the
 * type's own picture. Types with a companion missile take their icons from that missile. Pixel
 * sizes and labels are stored in the type, so they have to be computed again when the display or
 * the language changes.
 */
#include "rules/units/pictures.h"

#include <algorithm>
#include <cmath>

#include "core/text/language.h"
#include "core/text/text.h"
#include "graph/display.h"
#include "graph/fonts.h"
#include "graph/lazy_image.h"
#include "graph/variants.h"
#include "rules/missiles/values.h"
#include "rules/models/unit_model.h"
#include "rules/modifiers/values.h"
#include "rules/radars/radar_type.h"
#include "rules/technologies/research.h"
#include "state/map/map_struct.h"
#include "state/technology.h"
#include "state/units/unit.h"

// ---- Pictures ----

// The pictures that research has given the type: the first entry that the player may use and that has what is wanted.
template <class MayUse, class Wanted>
static auto FindLooks(const ModifierSet* set, MayUse&& mayUse, Wanted&& wanted) {
    // Has the type that wanted returns, a pointer here, and starts as null.
    decltype(wanted(std::declval<const Modifier&>())) found{};
    if (!set) return found;
    for (const Modifier& looks : set->List(ImprovedByTechnology, MovieProperty)) {
        // What is wanted is tested before the right to use it, so entries that lack this kind of
        // picture are passed over. The icon can thus come from one technology and the movie from
        // another.
        found = wanted(looks);
        if (found && mayUse(looks)) return found;
    }
    // Not found itself: that may still hold a picture from an entry that the player may not use.
    return decltype(found){};
}

// The test holds a copy of the context, so it can be used after this function has returned.
// Conditions are checked against the player, the type and, if there is one, the unit.
static auto ForPlayer(const UnitType& type, int player, const Unit* unit = nullptr) {
    ModifierContext context = ModifierContext::InitForLocalPlayer();
    context.SetSelf(player, unit, &type);
    return [context](const Modifier& looks) {
        return MayUseTechnology(*looks.technology, context.selfPlayer, context.half) &&
               TestAll(looks.conditions, context);
    };
}

// The given technology counts as if it were researched, which shows how the type would look with
// it. With null, only finished research counts. Conditions of the entries aren't tested, unlike in
// ForPlayer.
static auto WithTechnology(int player, const Technology* technology) {
    return [=](const Modifier& looks) {
        return looks.technology == technology || IsTechnologyResearched(*looks.technology, player);
    };
}

using ImageField = std::shared_ptr<ImageVariants> Modifier::*;

template <class MayUse>
static const AtlasSprite* GetImage(const ModifierSet* set, ImageField field, const ImageVariants* own, int player,
                                   bool forceMipMap, MayUse&& mayUse) {
    const ImageVariants* images =
        FindLooks(set, mayUse, [field](const Modifier& looks) { return (looks.*field).get(); });
    // The type's own images are used only when research offers none. The sprite and its image can
    // each be missing, so both are checked before mipmaps are set.
    const AtlasSprite* sprite = GetImageVariant(images ? images : own, player);
    if (sprite && sprite->image) MakeLazyImageMipmapped(sprite->image, forceMipMap);
    return sprite;
}

const AtlasSprite* GetIconForPlayer(const UnitType& type, int player) {
    if (type.CompanionMissile) return GetIconForPlayer(*type.CompanionMissile, player);
    return GetImage(type.ModifierSet.get(), &Modifier::icon, type.Icon.get(), player, type.ForceMipMap,
                    ForPlayer(type, player));
}

const AtlasSprite* GetMovieIconForPlayer(const UnitType& type, int player) {
    // Gives the missile's ordinary icon, not a movie icon.
    if (type.CompanionMissile) return GetIconForPlayer(*type.CompanionMissile, player);
    return GetImage(type.ModifierSet.get(), &Modifier::movieIcon, type.MovieIcon.get(), player, type.ForceMipMap,
                    ForPlayer(type, player));
}

const AtlasSprite* GetRoundIconForPlayer(const UnitType& type, int player) {
    // Spelled out here with the missile's own modifiers, round icon and mipmap setting, and with
    // the test that needs no unit type.
    if (const MissileType* missile = type.CompanionMissile)
        return GetImage(missile->Modifiers.get(), &Modifier::roundIcon, missile->RoundIcon.get(), player,
                        missile->ForceMipMap, WithTechnology(player, nullptr));
    return GetImage(type.ModifierSet.get(), &Modifier::roundIcon, type.RoundIcon.get(), player, type.ForceMipMap,
                    ForPlayer(type, player));
}

const AtlasSprite* GetIconForTechnology(const UnitType& type, int player, const Technology* technology) {
    if (type.CompanionMissile) return GetIconForTechnology(*type.CompanionMissile, player, technology);
    return GetImage(type.ModifierSet.get(), &Modifier::icon, type.Icon.get(), player, type.ForceMipMap,
                    WithTechnology(player, technology));
}

const AtlasSprite* GetIconForTechnology(const MissileType& type, int player, const Technology* technology) {
    return GetImage(type.Modifiers.get(), &Modifier::icon, type.Icon.get(), player, type.ForceMipMap,
                    WithTechnology(player, technology));
}

const AtlasSprite* GetIconForPlayer(const MissileType& type, int player) {
    return GetIconForTechnology(type, player, nullptr);
}

const AtlasSprite* GetIconForPlayer(const RadarType& type, int player) {
    return GetImage(type.Modifiers.get(), &Modifier::icon, type.icon.get(), player, false,
                    WithTechnology(player, nullptr));
}

const Movie* GetMovieForPlayer(const UnitType& type, int player) {
    // Asks for the player's variant within the search, so an entry whose movie has none for this
    // player is passed over in favour of the next.
    const Movie* movie = FindLooks(type.ModifierSet.get(), ForPlayer(type, player), [player](const Modifier& looks) {
        return GetMovieVariant(looks.movie.get(), player);
    });
    return movie ? movie : GetMovieVariant(type.Movie.get(), player);
}

const Movie* GetAbstractMovieForPlayer(const UnitType& type, int player) {
    // An abstract movie of the type goes before the movies from research, which count only when it
    // has none.
    return type.AbstractMovie ? GetMovieVariant(type.AbstractMovie.get(), player) : GetMovieForPlayer(type, player);
}

static UnitModel* GetModel(const UnitType& type, int player, const Unit* unit) {
    auto modelOf = [&](const std::shared_ptr<ModelSet>& models) -> UnitModel* {
        return models ? GetForPlayer(*models, player) : nullptr;
    };
    // The unit, if given, takes part in the conditions, so two units of one type can have
    // different models. The result is null when neither research nor the type has a model for the
    // player.
    UnitModel* model = FindLooks(type.ModifierSet.get(), ForPlayer(type, player, unit),
                                 [&](const Modifier& looks) { return modelOf(looks.model); });
    return model ? model : modelOf(type.Model);
}

UnitModel* GetModelForPlayer(const UnitType& type, int player) { return GetModel(type, player, nullptr); }
UnitModel* GetModelForUnit(const UnitType& type, const Unit& unit) { return GetModel(type, unit.Owner, &unit); }

bool HasModelForUnit(const UnitType& type, const Unit& unit) {
    const UnitModel* model = GetModelForUnit(type, unit);
    return model && HasTurningPart(*model);
}

// ---- Sizes ----

float DrawSizeToPixels(float drawSize) { return float(DisplaySize.width) * drawSize / 2000; }

// A draw size of 2000 fills the width of the display: at 1920 pixels, 100 becomes 96. The stored
// values are stale once that width changes.
void ComputePixelSizes(UnitType& type) {
    type.ModelPixelSize = DrawSizeToPixels(type.ModelDrawSize);
    type.PixelDrawSize = DrawSizeToPixels(type.DrawSize);
}

void RecomputeUnitTypePixelSizes() {
    for (UnitType* type : UnitTypes()) {
        ComputePixelSizes(*type);
        RefreshDisplayLabel(*type);
    }
    // The city type is handled by itself and may not be there yet. Its label isn't refreshed here.
    if (CityUnitType) ComputePixelSizes(*CityUnitType);
}

float GetUnitZoomScale(const MapStruct& map, bool withoutGrowth) {
    float zoom = std::clamp(map.MapScale, map.MinUnitZoom, map.MaxUnitZoom);
    // Up to 1 the scale simply follows the zoom. At exactly 1 the formula below gives the same
    // value if the fade limit isn't under 1, so pictures don't jump.
    if (zoom <= 1) return zoom * map.UnitScaling;
    // Dampens only the part above the limit. With a limit of 2 and an extra power of 0.5, zoom 6
    // becomes 4, the root of 4 plus 2.
    if (zoom > map.ZoomFadeLimit) zoom = std::pow(zoom - map.ZoomFadeLimit, map.ZoomFadePowerExtra) + map.ZoomFadeLimit;
    float scale = std::pow(zoom, map.ZoomFadePower) * map.UnitScaling;
    // Growth adds 5.3 percent for each step of the dampened zoom above 1: at 2 the factor is
    // 1.053.
    return withoutGrowth ? scale : scale * ((zoom - 1) * 0.053f + 1);
}

float GetScreenDrawSize(const UnitType& type, const MapStruct& map) {
    // Models follow the map scale directly, without the limits and the fading that pictures get.
    // For pictures, a companion missile switches the extra growth off.
    if (type.Model) return map.UnitScaling * type.ModelPixelSize * map.MapScale * 0.25f;
    return GetUnitZoomScale(map, type.CompanionMissile) * type.PixelDrawSize;
}

float GetModelScreenSize(const UnitType& type) {
    // Leaves the map scale out, so the size doesn't change with the zoom. Without a map, 0.75
    // takes the place of its scaling.
    return (CurrentMap ? CurrentMap->UnitScaling : 0.75f) * type.ModelPixelSize * 0.25f;
}

// ---- Names ----

const std::string& RefreshDisplayLabel(UnitType& type) {
    // Without a technology the label is empty. Upper case comes before measuring, since the widths
    // have to fit the text that is stored.
    type.DisplayLabel = type.Tech ? type.Tech->localizedName : std::string();
    UpperCaseUtf8(type.DisplayLabel);
    if (!GetDisplay()) return type.DisplayLabel;  // measured when there is one
    // The index is the font size, so a width can be looked up by size without measuring again.
    for (size_t size = 0; size < type.DisplayLabelWidths.size(); size++)
        type.DisplayLabelWidths[size] = float(GetTextWidthInFace(type.DisplayLabel, int(size), FontAlt));
    return type.DisplayLabel;
}

void RefreshUnitTypeDisplayNames() {
    for (UnitType* type : UnitTypes()) {
        RefreshDisplayLabel(*type);
        for (WeaponConfig& config : type->WeaponConfigs) config.DisplayName = TranslateKeyedText(config.Name.c_str());
    }
    // Companion types are reached through their missiles, and many missiles may have none.
    for (MissileType* missile : MissileTypes())
        if (missile->CompanionUnitType) RefreshDisplayLabel(*missile->CompanionUnitType);
}
