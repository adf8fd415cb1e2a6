// The floating panels that describe a technology and a unit type.
#include "hud/economy/description_panels.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

#include "core/log.h"
#include "core/text/language.h"
#include "core/text/text_format.h"
#include "core/ui_clock.h"
#include "graph/batch2d.h"
#include "graph/fonts.h"
#include "graph/movie.h"
#include "graph/sprite.h"
#include "hud/economy/research_tree.h"
#include "hud/hud.h"
#include "hud/hud_drawing.h"
#include "hud/hud_parts.h"
#include "render/model_drawing.h"
#include "rules/missiles/missile_type.h"
#include "rules/missiles/targeting.h"
#include "rules/missiles/values.h"
#include "rules/technologies/registry.h"
#include "rules/technologies/research.h"
#include "rules/units/pictures.h"
#include "rules/units/unit_type.h"
#include "rules/units/values.h"
#include "rules/weapons/weapon_config.h"
#include "ui/skin_frame.h"
#include "ui/texts.h"

using namespace hudkit;

namespace {

// Lays out and paints the floating panels for a technology and for a unit type, and builds the
// name lists of launchers and unresearched weapons that go into them. A panel runs through the
// same layout code more than once: with a Column of opacity 0, which only adds up the height, and
// then with a Column inside the placed box, which paints. Whatever moves y must therefore do so at
// any opacity, or the contents no longer fit the frame. The entry points keep the last subject's
// id in a static FadingSubject, so they must go on being called with null for the fade to show.
enum {
    UnitsText = 2070,
    AlsoNeedsText = 2071,
    NewLooksText = 2097,
    ImprovementsText = 2098,
    StrengthText = 3580,
    WeaponsReachText = 3581,
    AgainstText = 3582,
    LaunchedFromText = 3583,
    NotResearchedYetText = 3584,
    AllOfClassText = 3726,
    KindsOfClassText = 3727,
    StrengthByRepairText = 4653,
    WaitsForRoomText = 5190,
};
// IsListed leaves out a type whose technology has this reachability, and so do all the lists and
// class counts made through ForEachListedType.
constexpr uint8_t OutOfReach = 3;

// What was shown last fades out. It is remembered by its id, since the rules may be read anew meanwhile.
struct FadingSubject {
    static constexpr int FadeTicks = 15;
    int32_t id = 0;
    // Starting one whole fade in the past makes the opacity 0 from the first tick, so nothing
    // fades in before a subject has been shown.
    int64_t tick = -FadeTicks;
    float mouseX = 0;

    // Called on each draw with a subject, which keeps the fade at its start. Once the calls stop,
    // mouseX stays where the mouse last was, so that a fading panel doesn't jump about with the
    // mouse.
    void Show(int32_t subject) { *this = {subject, UITick, MouseX()}; }
    // A quarter of a cosine wave, slow at first: 1 at 0 ticks, about 0.87 after 5, 0.5 after 10.
    // From tick 15 on it is exactly 0, which the callers take as nothing left to draw.
    float GetAlpha() const {
        return UITick - tick < FadeTicks ? std::cos(float(UITick - tick) * Pi / 2 / FadeTicks) : 0;
    }
};

// The background is painted four times, each time as large as the whole box and with one corner at
// its centre; negative sizes turn it round. Together they reach half a box beyond each edge: for a
// box from 740 to 1260 the tint runs from 480 to 1520.
void DrawFloatingFrame(const Box& box, float alpha) {
    FinishLayer();
    for (float across : {-1.f, 1.f})
        for (float down : {-1.f, 1.f})
            Paint(WindowBack_Tint,
                  {box.CentreX() - across * box.width, box.CentreY() - down * box.height, across * box.width,
                   down * box.height},
                  Faded(alpha));
    FlushSpriteBatch();
    DrawWindowFrame(box.x, box.y, box.width, box.height, 0, Faded(alpha));
}

// Lines and pictures one below the other; with no opacity they are only measured.
struct Column {
    // y is where the next entry goes. A measuring column starts at y 0, so that its final y is the
    // height of the contents.
    float x, y, width, alpha;

    // WriteWrapped and WrappedHeight have to agree for the same width, text and size, as the frame
    // is sized by one and filled by the other.
    void AddText(std::string_view text, int size, const Color& color, Align align = Centre) {
        y += alpha > 0 ? WriteWrapped(x, y, width, text, size, ScaledColor(color, alpha), align)
                       : WrappedHeight(width, text, size);
    }
    void AddHeading(int text, const Color& color = PaletteSand) {
        y += Sy(24);
        AddText(GetUIString(text), 4, color);
        y += Sy(8);
    }
    // A figure at the right end of its line; nothing for 0.
    void AddValue(int label, float value) {
        // The rounded figure decides, not the raw one: 0.4 leaves no line at all, 0.5 is shown as
        // 1. Negative values vanish too.
        if (std::lround(value) <= 0) return;
        if (alpha > 0) {
            Write(x, y, GetUIString(label), 3, ScaledColor(PaletteText, alpha));
            Write(x + width, y, std::to_string(std::lround(value)), 3, ScaledColor(PaletteSand, alpha), Right);
        }
        y += LineHeight(3);
    }
    // Leaves y alone. The caller adds the height it set aside, which lets two pictures stand side
    // by side in a row.
    void PutPicture(const AtlasSprite* picture, const Box& box) const {
        if (alpha > 0) PaintFitted(picture, box, Faded(alpha));
    }
};

// A missile is worth nothing without who launches it.
void AddLaunchers(Column& column, const MissileType& missile, int player, const Technology* besides = nullptr) {
    // A missile without launchers adds no line. The line is in the warning colour when the player
    // knows none of those listed.
    const Launchers launchers = ListLaunchers(missile, player, besides);
    if (!launchers.names.empty())
        column.AddText(FormatText(GetUIString(LaunchedFromText), launchers.names), 2,
                       launchers.anyKnown ? PaletteSand : PaletteWarning);
}

// ---- A technology ----

bool IsListed(const UnitType& type) { return !type.SpecialState && type.Tech && type.Tech->reachability != OutOfReach; }

// Missiles are visited through their companion unit type, so a visitor sees nothing but UnitType
// and checks CompanionMissile to tell them apart. Each missile type must have such a companion, as
// it is dereferenced without a check.
template <class Visit>
void ForEachListedType(Visit visit) {
    for (UnitType* type : UnitTypes())
        if (IsListed(*type)) visit(*type);
    for (const MissileType* missile : MissileTypes())
        if (IsListed(*missile->CompanionUnitType)) visit(*missile->CompanionUnitType);
}

// Walks down the prerequisites and puts what it finds at the front of the list, so later finds
// come first. A technology is marked as visited before the walk enters it, which ends cycles and
// keeps one reached by two ways from being listed twice.
void CollectThroughGroups(const Technology& technology, std::vector<const Technology*>& visited,
                          std::vector<Technology*>& found) {
    for (const TechnologyLink& link : technology.prerequisites) {
        if (std::ranges::count(visited, link.technology) > 0) continue;
        visited.push_back(link.technology);
        // One without points counts as a group: it isn't listed itself, but its own prerequisites
        // are looked through in its place.
        if (link.technology->points <= 0)
            CollectThroughGroups(*link.technology, visited, found);
        else if (link.technology->canBeResearched)
            found.insert(found.begin(), link.technology);
    }
}

// Looks at direct prerequisites alone; a type that needs the technology through a group isn't
// found.
std::vector<UnitType*> CollectUnitTypesRequiring(const Technology& technology) {
    std::vector<UnitType*> types;
    ForEachListedType([&](UnitType& type) {
        if (std::ranges::count(type.Tech->prerequisites, &technology, &TechnologyLink::technology) > 0)
            types.push_back(&type);
    });
    return types;
}

// A type lands in one of the two lists, never in both: with new looks if the technology has an
// override for it, otherwise among the others.
void CollectUnitTypesImprovedBy(const Technology& technology, std::vector<UnitType*>& withNewLooks,
                                std::vector<UnitType*>& others) {
    ForEachListedType([&](UnitType& type) {
        auto sort = [&](const auto& subject) {
            if (RefersToTechnology(subject, &technology))
                (HasOverrideForTechnology(subject, &technology) ? withNewLooks : others).push_back(&type);
        };
        // For a missile the missile's own data is tested, but the companion unit type is what goes
        // into the list, since names and icons are drawn from that.
        type.CompanionMissile ? sort(*type.CompanionMissile) : sort(type);
    });
}

// Finds what is needed behind groups. Say T needs A, which has points, and the group G, which
// needs A and B. The visited list starts as T and A, so the walk passes over A both times, enters
// G and finds B alone.
void CollectPrerequisitesThroughGroups(const Technology& technology, std::vector<Technology*>& found) {
    std::vector<const Technology*> visited{&technology};
    for (const TechnologyLink& link : technology.prerequisites)
        if (link.technology->points > 0) visited.push_back(link.technology);
    CollectThroughGroups(technology, visited, found);
}

// Aircraft are whole again whenever they have landed.
bool StrengthensOnGround(const Technology& technology, const UnitType& type) {
    // ModifierSet may be null, which means nothing to strengthen.
    if (IsFlyingClass(type.UnitClass) || !type.ModifierSet) return false;
    return std::ranges::count(type.ModifierSet->List(ImprovedByTechnology, PowerProperty), &technology,
                              &Modifier::technology) > 0;
}

// Many names say less than a few words.
std::vector<std::string> SumUp(const std::vector<UnitType*>& types) {
    // Up to 12 types are named one by one; above that they are summed up by class. If 5 of 5 in a
    // class are improved, the line speaks of all of the class; 3 of 6 are named; 4 of 6 become the
    // class and the number 4. A class of two, both improved, also reads as all, since names need
    // fewer than the whole class.
    constexpr int Most = 12, MostOfClass = 3;
    struct ClassCount {
        int improved = 0, all = 0;
        std::string names;
    };
    // A vector rather than a map, so the lines keep the order in which the classes first turn up.
    std::vector<std::pair<const Technology*, ClassCount>> classes;
    auto countOf = [&](const UnitType& type) -> ClassCount& {
        const auto known = std::ranges::find(classes, type.Class, &std::pair<const Technology*, ClassCount>::first);
        // Adding a class can move the others in memory, so a reference from countOf holds only
        // until the next call that may add one.
        return known == classes.end() ? classes.emplace_back(type.Class, ClassCount()).second : known->second;
    };
    std::vector<std::string> lines;
    if (std::ssize(types) <= Most) {
        for (const UnitType* type : types) lines.push_back(NameOf(*type));
        return lines;
    }
    // Counts by the same listing that the improved types were gathered from, so improved can't
    // exceed all. Types with new looks count here as well, though they aren't in the list given,
    // so their class doesn't read as wholly improved.
    ForEachListedType([&](const UnitType& type) { countOf(type).all++; });
    for (const UnitType* type : types) {
        ClassCount& count = countOf(*type);
        count.improved++;
        count.names += (count.names.empty() ? "" : ", ") + NameOf(*type);
    }
    for (const auto& [group, count] : classes) {
        if (count.improved == 0) continue;
        // Types without a class have no group name to print, so they are named however many they
        // are.
        if (!group || (count.improved <= MostOfClass && count.improved < count.all))
            lines.push_back(count.names);
        else if (count.improved == count.all)
            lines.push_back(FormatText(GetUIString(AllOfClassText), group->localizedName));
        else
            lines.push_back(FormatText(GetUIString(KindsOfClassText), group->localizedName, count.improved));
    }
    return lines;
}

// Gathered once for each draw and then shared by the measuring and the painting passes, so that
// these list the same things. It holds a reference and pointers into the rules and shouldn't
// outlive the draw.
struct TechnologyFacts {
    const Technology& technology;
    int player;
    std::vector<UnitType*> units, withNewLooks, improved;
    std::vector<Technology*> unseenPrerequisites;  // the tree has no lines to them

    TechnologyFacts(const Technology& subject, int viewer) : technology(subject), player(viewer) {
        // Must come before the lists are gathered, because IsListed filters by reachability.
        ComputeTechnologyReachability(player);
        units = CollectUnitTypesRequiring(technology);
        // Once the technology is researched its improvements are no longer news and both lists
        // stay empty. The units that require it are listed all the same.
        if (!IsTechnologyResearched(technology, player)) CollectUnitTypesImprovedBy(technology, withNewLooks, improved);
        for (const TechnologyLink& link : technology.prerequisites)
            if (link.value >= 1 && link.technology->points > 0 && link.technology->canBeResearched)
                unseenPrerequisites.insert(unseenPrerequisites.begin(), link.technology);
        // Doesn't repeat what the loop above added: direct prerequisites with points are marked as
        // visited before the walk begins.
        CollectPrerequisitesThroughGroups(technology, unseenPrerequisites);
    }

    void AddUnit(Column& column, const UnitType& type) const {
        column.AddText(NameOf(type), 3, PaletteText);
        column.PutPicture(GetIconForPlayer(type, player), {column.x, column.y, column.width, Sy(96)});
        column.y += Sy(96);
        std::string needs;
        // Names the other direct prerequisites that the player still lacks. The first gets the
        // introducing words in front and the rest a comma, so needs stays empty when nothing is
        // lacking.
        for (const TechnologyLink& link : type.Tech->prerequisites) {
            const Technology& other = *link.technology;
            if (&other != &technology && other.canBeResearched && !IsTechnologyResearched(other, player))
                needs += (needs.empty() ? std::string(GetUIString(AlsoNeedsText)) + " " : ", ") + other.localizedName;
        }
        column.AddText(needs, 2, PaletteWarning);
        if (type.CompanionMissile) AddLaunchers(column, *type.CompanionMissile, player);
        column.y += Sy(16);
    }

    void AddNewLook(Column& column, const UnitType& type) const {
        const AtlasSprite* before = GetIconForPlayer(type, player);
        const AtlasSprite* after = GetIconForTechnology(type, player, &technology);
        // Without both pictures there is nothing to compare, and the type is passed over before y
        // has moved. Measuring and painting leave at the same point, so the height still agrees.
        if (!before || !after) {
            // The panel is drawn again and again, so the warning is given once per run, for the
            // first such type alone.
            static bool reported = false;
            if (!std::exchange(reported, true)) LogWarning("No image found for %s!\n", type.Name.c_str());
            return;
        }
        column.AddText(NameOf(type) + ":", 2, PaletteText);
        const Box row{column.x, column.y, column.width, Sy(96)};
        // The old picture takes the left third of the row and the new one the right third, which
        // leaves the middle for the arrows.
        column.PutPicture(before, {row.x, row.y, row.width / 3, row.height});
        column.PutPicture(after, {row.Right() - row.width / 3, row.y, row.width / 3, row.height});
        if (column.alpha > 0) WriteCentred(row, ">>>", 5, Faded(column.alpha));
        column.y += row.height;
    }

    void AddSections(Column& column) const {
        if (!units.empty()) column.AddHeading(UnitsText);
        for (const UnitType* type : units) AddUnit(column, *type);
        if (!withNewLooks.empty()) column.AddHeading(NewLooksText);
        for (const UnitType* type : withNewLooks) AddNewLook(column, *type);
        if (!improved.empty()) column.AddHeading(ImprovementsText);
        for (const std::string& line : SumUp(improved)) column.AddText(line, 2, PaletteText);
        if (std::ranges::any_of(improved, [&](const UnitType* type) { return StrengthensOnGround(technology, *type); }))
            column.AddText(GetUIString(StrengthByRepairText), 2, PaletteDim);

        auto isKnown = [&](const Technology* needed) { return IsTechnologyResearched(*needed, player); };
        // The heading warns as soon as one of the listed technologies is still lacking; below it
        // each name has its own colour.
        if (!unseenPrerequisites.empty())
            column.AddHeading(AlsoNeedsText,
                              std::ranges::all_of(unseenPrerequisites, isKnown) ? PaletteSand : PaletteWarning);
        for (const Technology* needed : unseenPrerequisites)
            column.AddText(needed->localizedName, 2, isKnown(needed) ? PaletteText : PaletteWarning);
    }

    void AddDescription(Column& column) const {
        const AtlasSprite picture{technology.image};
        // Such a height makes the picture half as wide as the column: with a width of 520 and an
        // aspect of 2 it is 130 high. Without an image the height is 0 and only the gap remains.
        const float height = technology.image ? column.width / 2 / GetSpriteAspect(&picture) : 0;
        if (technology.image) column.PutPicture(&picture, {column.x, column.y, column.width, height});
        column.y += height + Sy(12);
        column.AddText(technology.localizedName, 5, PaletteTitle);
        column.y += Sy(12);
        int size = 3;
        // Goes down from size 3 until the text takes at most 60% of the screen's height. Size 0 is
        // used however tall the text is then.
        while (size > 0 && WrappedHeight(column.width, technology.localizedDescription, size) > 0.6f * ScreenHeight())
            size--;
        column.AddText(technology.localizedDescription, size, PaletteText, Left);
        // Speaks up when this technology unlocks a missile that none of the player's known types
        // can launch. Types whose own technology is this one are left out of the names.
        for (const MissileType* missile : MissileTypes())
            if (missile->Tech == &technology && !ListLaunchers(*missile, player).anyKnown)
                AddLaunchers(column, *missile, player, &technology);
    }
};

// On the screen, and clear of the mouse and of the research queue.
Box PlaceTechnologyPanel(Box box, float mouseX) {
    const float step = Sx(256), margin = Sx(64);
    const float right = ScreenWidth() - (IsLeftPanelOpen() ? Sx(SliderStripWidth) : 0);
    // Keeps the bottom edge above 90% of the screen's height. If that pushes the top into the
    // margin, the panel is centred in the upper 96.5% instead: on a screen 1000 high with a margin
    // of 64, a panel of 880 would start at 20 and is put at 42.5.
    box.y = std::min(box.y, 0.9f * ScreenHeight() - box.height);
    if (box.y < margin) box.y = (0.965f * ScreenHeight() - box.height) / 2;
    box.x = std::min(box.x, right - box.width - margin);
    while (mouseX > box.x - step && mouseX < box.Right() + step) box.x -= step;
    // The loop above only moves left, so it ends, but it may run off the screen. With a step of
    // 256 and the mouse at 900, a panel 520 wide at 800 goes to 544, 288 and 32, and this brings
    // it back to the margin of 64. Staying on the screen matters more than keeping clear of the
    // mouse.
    box.x = std::max(box.x, margin);
    return box;
}

// ---- A unit type ----

// Gives its height.
float DrawTypePicture(const UnitType& type, int player, const Box& panel, float alpha) {
    const float side = Sx(type.CompanionMissile ? 256 : 400);
    UnitModel* model = type.CompanionMissile ? nullptr : GetModelForPlayer(type, player);
    const AtlasSprite* icon = GetIconForPlayer(type, player);
    // Models get a square, icons a box three quarters as high as wide: 400 by 400 with a model,
    // 400 by 300 without, 256 by 192 for a missile.
    const Box box{panel.CentreX() - side / 2, panel.y, side, model ? side : 0.75f * side};
    // The measuring pass leaves here with the same height that the painting pass returns at the
    // end.
    if (alpha <= 0) return box.height;
    if (model) {
        DrawModelPreview(box.x, box.y, box.width, box.height, model, alpha);
        if (const Movie* marker = GetAbstractMovieForPlayer(type, player))
            PaintFitted(GetMovieFrameForSize(marker, 0, side / 5), {box.x, box.Bottom() - side / 5, side / 5, side / 5},
                        Faded(alpha));
    } else {
        PaintFitted(icon, box, Faded(alpha));
    }
    return box.height;
}

// "ground forces 44, aircraft 28"
std::string NameTargets(const std::array<float, UnitClassCount>& reachByClass) {
    // Pairs a unit class with the id of its text. The order here is the order in the line, and a
    // class without an entry isn't mentioned.
    constexpr std::pair<int, int> names[] = {{GroundClass, 3585},      {CityClass, 3586},     {NavalClass, 3587},
                                             {SubwaterClass, 3588},    {AirborneClass, 3589}, {MissileClass, 3590},
                                             {HighMissileClass, 4502}, {SatelliteClass, 3591}};
    std::string text;
    for (const auto& [unitClass, name] : names)
        if (const long reach = std::lround(reachByClass[size_t(unitClass)]); reach > 0)
            text += (text.empty() ? "" : ", ") + std::string(GetUIString(name)) + " " + std::to_string(reach);
    return text;
}

// What one compares before buying.
void AddFigures(Column& column, const UnitType& type, int player) {
    // For a missile the figures come from the missile itself, and nothing below this branch
    // applies to it.
    if (const MissileType* missile = type.CompanionMissile) {
        if (IsBannedByTreaty(missile)) column.AddText(GetUIString(BannedByTreatyText), 2, PaletteWarning);
        column.AddValue(RangeText, GetProjectedValue(*missile, RangeProperty, player));
        column.AddValue(LeastRangeText, GetProjectedValue(*missile, MinRangeProperty, player));
        // The global modifier is divided out of the figure: 30 with a modifier of 1.5 is shown as
        // 20. The speed of units below is treated alike.
        column.AddValue(SpeedText, GetProjectedValue(*missile, SpeedProperty, player) / GlobalMissileSpeedModifier);
        return AddLaunchers(column, *missile, player);
    }
    column.AddValue(SpeedText, GetSpeed(type, player) / GlobalSpeedModifier);
    column.AddValue(FlightLengthText, GetRange(type, player));
    column.AddValue(StrengthText, GetPower(type, player));
    // Takes the best over all weapons of all loadouts, for each target class apart. One weapon
    // reaching 44 against ground and another reaching 28 against ground and aircraft give ground
    // 44 and aircraft 28, with 44 as the farthest.
    float farthest = 0;
    std::array<float, UnitClassCount> reachByClass{};
    for (const WeaponConfig& config : type.WeaponConfigs)
        for (const MissileLoadEntry& weapon : GetMissilesForUnitType(config, player, type)) {
            // Weapons the player can't use yet don't count towards the reach; those still to be
            // researched are named in the last line instead.
            if (weapon.type->HideRange || !IsMissileTypeAvailable(*weapon.type, player)) continue;
            const float reach = GetEngagementRangeForUnitType(*weapon.type, player, type, nullptr, true);
            farthest = std::max(farthest, reach);
            for (size_t target = 0; target < reachByClass.size(); target++)
                if (weapon.type->CanBeUsedAgainst & ClassBit(int(target)))
                    reachByClass[target] = std::max(reachByClass[target], reach);
        }
    column.AddValue(WeaponsReachText, farthest);
    if (const std::string targets = NameTargets(reachByClass); !targets.empty())
        column.AddText(FormatText(GetUIString(AgainstText), targets), 2, PaletteDim, Left);
    column.AddText(NameWeaponsToResearch(type, player), 2, PaletteWarning, Left);
}

void AddTypeDescription(Column& column, const UnitType& type, int player) {
    // DrawTypePicture reads only the centre and the top of the box, so no height is given.
    column.y += DrawTypePicture(type, player, {column.x, column.y, column.width}, column.alpha) + Sy(16);
    column.AddText(NameOf(type), 5, PaletteSand);
    column.y += Sy(16);
    AddFigures(column, type, player);
    if (type.Slave) column.AddText(GetUIString(WaitsForRoomText), 2, PaletteWarning, Left);
    column.y += Sy(16);
    if (type.Tech) column.AddText(type.Tech->localizedDescription, 3, PaletteText, Left);
}

}  // namespace

bool IsBannedByTreaty(const MissileType* missile) { return missile && missile->ChosenInWorld.reference; }

// Lists the types that can carry the missile. Those the player can't use yet stay in the list, but
// with words saying so, and anyKnown tells whether at least one is ready.
Launchers ListLaunchers(const MissileType& missile, int player, const Technology* besides) {
    Launchers launchers;
    for (const UnitType* type : UnitTypes()) {
        bool known = false;
        // Types without a technology are dropped before the comparison, so a null besides excludes
        // nothing more.
        if (type->SpecialState || !type->Tech || type->Tech == besides ||
            !CarriesMissileType(*type, &missile, player, known))
            continue;
        // Knowing the loadout isn't enough; the type itself must be researched as well.
        known = known && IsTechnologyResearched(*type->Tech, player);
        launchers.anyKnown |= known;
        launchers.names += (launchers.names.empty() ? "" : ", ") +
                           (known ? NameOf(*type) : FormatText(GetUIString(NotResearchedYetText), NameOf(*type)));
    }
    return launchers;
}

// False for a weapon that needs no technology or whose technology can't be researched, since there
// is nothing the player could do about it.
bool IsYetToResearch(const MissileType& weapon, int player) {
    return weapon.Tech && weapon.Tech->canBeResearched && !IsTechnologyResearched(*weapon.Tech, player);
}

std::string NameWeaponsToResearch(const UnitType& type, int player, const WeaponConfig* only) {
    std::vector<const MissileType*> unknown;
    for (const WeaponConfig& config : type.WeaponConfigs) {
        // Compared by address: only must point into this type's own WeaponConfigs, and a copy of a
        // loadout would match none.
        if (only && only != &config) continue;
        for (const MissileLoadEntry& weapon : GetMissilesForUnitType(config, player, type))
            if (!weapon.type->Hidden && IsMissileTypeAllowed(*weapon.type) && IsYetToResearch(*weapon.type, player) &&
                std::ranges::count(unknown, weapon.type) == 0)
                unknown.push_back(weapon.type);
    }
    std::string names;
    for (const MissileType* weapon : unknown) names += (names.empty() ? "" : ", ") + NameOf(*weapon);
    return names.empty() ? "" : FormatText(GetUIString(NotResearchedText), names);
}

void DrawTechnologyTooltip(Technology* technology, float x, float y, int player) {
    static FadingSubject last;
    if (technology) last.Show(technology->uid);
    const float alpha = last.GetAlpha();
    // The id may no longer exist once the rules have been read anew; then the lookup gives null
    // and the fade just ends.
    if (!technology && alpha > 0) technology = FindTechnologyByUID(uint16_t(last.id), false);
    if (!technology) return;

    FontFaceScope face(FontCondensed);
    const TechnologyFacts facts(*technology, player);
    const float width = Sx(520), sideWidth = Sx(400), gap = Sx(32);
    // The sections are measured at two widths, since the narrower side column wraps its lines
    // sooner and grows taller.
    Column description{0, 0, width, 0}, under{0, 0, width, 0}, beside{0, 0, sideWidth, 0};
    facts.AddDescription(description);
    facts.AddSections(under);
    facts.AddSections(beside);
    // On a screen 1000 high, a description of 500 and sections of 400 make 900, more than 850, so
    // they go side by side and the taller one sets the height. Without sections there is no second
    // column.
    const bool twoColumns = under.y > 0 && description.y + under.y > 0.85f * ScreenHeight();
    const Box box =
        PlaceTechnologyPanel(twoColumns ? Box{x, y, width + gap + sideWidth, std::max(description.y, beside.y)}
                                        : Box{x, y, width, description.y + under.y},
                             last.mouseX);
    DrawFloatingFrame(box, alpha);
    Column column{box.x, box.y, width, alpha};
    facts.AddDescription(column);
    // With two columns the sections start again at the top of the box. Otherwise they carry on at
    // the y where the description ended.
    if (twoColumns) column = {box.Right() - sideWidth, box.y, sideWidth, alpha};
    facts.AddSections(column);
    FinishLayer();
}

void DrawUnitTypeTooltip(UnitType* type, int player, float x, float y) {
    static FadingSubject last;
    if (type) last.Show(type->Id);
    const float alpha = last.GetAlpha();
    if (!type && alpha > 0) type = FindUnitTypeById(last.id);
    if (!type) return;

    FontFaceScope face(FontCondensed);
    Column measured{0, 0, Sx(480), 0};
    AddTypeDescription(measured, *type, player);
    // Stands to the left of x, but not beyond the left margin. The top is raised until 96 remain
    // free below: on a screen 1000 high, a panel of 700 starts at 204 at the lowest.
    const Box box{std::max(Sx(64), x - Sx(128) - measured.width), std::min(y, ScreenHeight() - Sy(96) - measured.y),
                  measured.width, measured.y};
    DrawFloatingFrame(box, alpha);
    Column column{box.x, box.y, box.width, alpha};
    AddTypeDescription(column, *type, player);
    FinishLayer();
}
