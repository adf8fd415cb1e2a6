// The upper part of another nation's page, where offers are made and answered.
#include <algorithm>
#include <atomic>
#include <cmath>
#include <map>
#include <optional>
#include <string>

#include "ai/diplomacy/offer_candidates.h"
#include "ai/strategy/definition.h"
#include "ai/strategy/tools.h"
#include "core/text/language.h"
#include "core/text/text_format.h"
#include "core/text/tick_text.h"
#include "core/ui_clock.h"
#include "graph/batch2d.h"
#include "graph/fonts.h"
#include "graph/sprite.h"
#include "hud/diplomacy/offer_composition.h"
#include "hud/diplomacy/pages.h"
#include "hud/diplomacy/panel.h"
#include "hud/game_hud.h"
#include "hud/hud.h"
#include "hud/news.h"
#include "hud/score_panel.h"
#include "menus/tutorial/tutorial.h"
#include "net/messages/diplomacy.h"
#include "players/economy/economy.h"
#include "players/portraits.h"
#include "players/relation_changes.h"
#include "players/surrender.h"
#include "players/votes.h"
#include "render/map_preview.h"
#include "rules/technologies/registry.h"
#include "rules/units/unit_type.h"
#include "session/achievements.h"
#include "session/game_speed_table.h"
#include "state/map/map_struct.h"
#include "state/player_world_state.h"
#include "state/relations.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "ui/skin_frame.h"
#include "ui/texts.h"
#include "ui/timed_message.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"

using namespace hudkit;

namespace {

// Ids for GetUIString. FirstAgreementMeaningText is a base: ExplainItem adds the kind of agreement
// to it, so kind 2 reads text 3700, and the meanings must stand in one row in the order of the
// kinds.
enum {
    GiveButtonsText = 3094,
    GetButtonsText = 3095,
    DeclareWarText = 3128,
    JoinsThemText = 3521,
    MayStayOutText = 3522,
    JoinsUsText = 3523,
    OursMayStayOutText = 3524,
    EndsPartnershipText = 4830,
    PartnersLeaveText = 4831,
    OthersLapseText = 3697,
    FirstAgreementMeaningText = 3698,
    PeaceFirstText = 3720,
    AfterTreatyText = 3721,
    PartnersByVoteText = 3722,
    GoingHomeText = 3723,
    TreatyHoldsText = 3731,
    OnItsWayText = 3141,
    AcceptedText = 3157,
    DeclinedText = 3158,
    CounteredText = 3252,
    PartnersMeaningText = 3889,
    LosesWarText = 3890,
    TheirsWaitsText = 4892,
    TheirsWaitsBehindOursText = 4910,
    AlliesAfterWaitText = 4972,
    AlliesThroughOthersText = 4973,
    ReturnRisksWarText = 4978,
    BargainMeansWarText = 4983,
};
// Sending a composed offer and pressing accept each add 1 to its progress; a decline goes through
// MarkAchievementSet instead.
constexpr int DiplomatAchievement = 58;
// ButtonScale is a share of the button skin's own height. The two widths must go through Sx before
// they are compared with places on the screen.
constexpr float ButtonScale = 0.72f, ButtonWidth = 270, LeastLeaderWidth = 200;

// OfferRowLimit is set anew by DrawOfferComposition from the height of the lists. A loaded offer
// may hold more rows than that, hence "at least" and not "equal".
bool IsFull(const OfferComposition& offer, OfferSide side) { return std::ssize(offer.lists[side]) >= OfferRowLimit; }

// A mutual item takes a row in both lists, so both need one free. With a limit of 6, 3 items given
// and 6 got, a region can still be given but a mutual item can't. The 1 - side needs the two sides
// to be 0 and 1.
bool HasRoomFor(const OfferComposition& offer, OfferSide side, int type) {
    return !IsFull(offer, side) && !(IsMutualOfferItem(type) && IsFull(offer, OfferSide(1 - side)));
}

// Whether a type gets a live button on this side. The quick refusals come first; after them it is
// enough that ListPossibleItems finds one item, asked with the giver before the receiver.
bool IsOffered(const DiplomacyPanel& panel, OfferSide side, int type) {
    const OfferComposition& offer = panel.offer;
    if (IsOfferTypeDisabled(type)) return false;
    if (type == OfferPartnership && IsAllianceActive(GetAllianceIndex(LocalPlayer))) return false;
    // Contributions run one way in an offer: once one side's list has them, the other side's
    // button goes.
    if (type == OfferContributions && std::ranges::count(offer.lists[1 - side], type, &OfferItem::type) > 0)
        return false;
    const OfferItemList items = side == GiveSide
                                    ? ListPossibleItems(type, LocalPlayer, panel.player, offer.lists[side], false)
                                    : ListPossibleItems(type, panel.player, LocalPlayer, offer.lists[side], true);
    return !items.empty();
}

// Why what there could be between the two can't be offered now.
std::string ExplainClosedItem(int type, int player) {
    // CeaseFire holds the tick at which the treaty ends, so this is the time left, and zero or
    // less once it has run out.
    const int64_t treaty = GetLocalPlayerState().CeaseFire[player] - displayWorld->tick;
    // An empty answer also means that DrawItemButtons leaves the row blank, so a type that has
    // nothing to explain must end here or in one of the returns below.
    if (IsOfferTypeDisabled(type) || !IsMutualOfferItem(type) || type == OfferCeaseFire) return "";
    if (type == OfferPeaceTreaty) {
        // A treaty can be renewed in its last quarter. With a timeout of 4000 ticks that is the
        // last 1000: at 1500 left the text names a wait of 500, and at 1000 or less there is
        // nothing to explain.
        const int renewable = CurrentMap->PeaceTreatyTimeout / 4;
        if (IsPermanentAllyOf(LocalPlayer, player) || treaty <= renewable) return "";
        return FormatText(GetUIString(TreatyHoldsText), FormatWait(treaty - renewable, false));
    }
    if (type != OfferCooperationAgreement) {
        if (!CurrentMap->AllowAlliances || IsPermanentAllyOf(LocalPlayer, player)) return "";
        // Alliance is explained only to those who are allied already, the other types here only to
        // those who aren't. So partnership and alliance, which share a row, never both claim it.
        if (IsAlliedWith(LocalPlayer, player) != (type == OfferAlliance)) return "";
    }
    if (type == OfferAlliance) {
        // No value means that waiting won't do it, and gets a text of its own. Zero or less means
        // that no wait stands in the way, so nothing is said.
        const std::optional<int64_t> wait = GetTicksToAlliance(LocalPlayer, player);
        if (!wait) return GetUIString(AlliesThroughOthersText);
        return *wait > 0 ? FormatText(GetUIString(AlliesAfterWaitText), FormatWait(*wait, false)) : "";
    }
    // The order picks the nearest obstacle: war comes before the vote, and the vote before a
    // treaty that still runs. Cooperation agreements skip the alliance checks above and arrive
    // here directly.
    if (IsAtWarWith(LocalPlayer, player)) return GetUIString(PeaceFirstText);
    if (type == OfferPartnership && IsAllianceActive(GetAllianceIndex(LocalPlayer)))
        return GetUIString(PartnersByVoteText);
    return treaty > 0 ? FormatText(GetUIString(AfterTreatyText), FormatWait(treaty, false)) : "";
}

// The units that a side has to call back from the other's land. What the offer gives it stays open to them.
std::string ExplainWithdrawal(const DiplomacyPanel& panel, OfferSide side) {
    // The side that gives the withdrawal owns the units; the other one owns the land they stand
    // on.
    const int owner = side == GiveSide ? LocalPlayer : panel.player;
    const int landlord = side == GiveSide ? panel.player : LocalPlayer;
    // Where the owner may build on the other's land its units may stay, and in scenarios no
    // withdrawal is foretold.
    if (CurrentMap->ScenarioInfo || CanBuildOnTerritoryOf(owner, landlord)) return "";
    // Looks in the list of what the owner gets, which is the opposite one. A unit outside any
    // region has a null region and counts as not given.
    auto isGiven = [&](const Region* region) {
        return region && std::ranges::count(panel.offer.lists[1 - side], OfferItem{OfferTerritory, region->Index}) > 0;
    };
    // Sorted by name, so the order of the text doesn't change from frame to frame while the units
    // move about.
    std::map<std::string, int> counts;
    for (const UnitNode& node : displayWorld->units) {
        const Unit& unit = *node.unit;
        // Only working ground units count. Those of the other nation count only where the local
        // player sees them, or the text would give away hidden forces.
        if (unit.Owner == owner && IsOperational(unit) && unit.Type->UnitClass == GroundClass &&
            (owner == LocalPlayer || unit.Visibility[LocalPlayer].vis) && GetTerritoryOwner(unit) == landlord &&
            !isGiven(GetRegion(unit)))
            counts[NameOf(*unit.Type)]++;
    }
    std::string names;
    for (const auto& [name, count] : counts) names += FormatText("%s%d x %s", names.empty() ? "" : ", ", count, name);
    // Who has promised it to avert a war had better keep his word.
    const OfferRef demand = side == GiveSide ? FindOfferById(panel.offer.loadedOffer) : nullptr;
    // Only for the local player's own units, since demand is null on the other side. A peace
    // treaty among the given items takes the warning away. The time named is the whole
    // CeasefireTimeout, not what is left of one.
    if (!names.empty() && demand && demand->RequestsItem(OfferWithdrawForces) && MeansWarIfRefused(*demand) &&
        !HasItem(panel.offer.lists[side], OfferPeaceTreaty))
        return FormatText(GetUIString(ReturnRisksWarText), FormatWait(CurrentMap->CeasefireTimeout, false));
    return names.empty() ? "" : FormatText(GetUIString(GoingHomeText), names);
}

// Works out the types for both sides and keeps them for a while, as it means a search through the
// possible items for every type. It compares the lists as they stand, so SyncWithOffers has to run
// first.
void RefreshPossibleTypes(DiplomacyPanel& panel) {
    constexpr int KeptTicks = 20;
    PossibleItemTypes& possible = panel.possibleTypes;
    const int relation = GetLocalPlayerState().Relations[panel.player];
    // A new player, relation or list counts at once. Other changes, such as a treaty that runs
    // out, may show up to 20 UI ticks late.
    if (possible.player == panel.player && possible.relation == relation &&
        std::ranges::equal(possible.lists, panel.offer.lists) && UITick - possible.uiTick < KeptTicks)
        return;
    // Stores what the answer depends on together with empty type lists, which the loop then fills.
    possible = {panel.player, relation, {panel.offer.lists[0], panel.offer.lists[1]}, UITick, {}};
    for (OfferSide side : {GiveSide, GetSide})
        for (int type = 0; type < OfferItemTypes; type++)
            if (IsOffered(panel, side, type)) possible.types[side].push_back(type);
}

// Asks with the same arguments as IsOffered, so that a button and the chooser it opens agree on
// what is possible.
OfferItemList ListChoices(const DiplomacyPanel& panel, OfferSide side, int type) {
    const OfferItemList& list = panel.offer.lists[side];
    return side == GiveSide ? ListPossibleItems(type, LocalPlayer, panel.player, list, false)
                            : ListPossibleItems(type, panel.player, LocalPlayer, list, true);
}

// Goes through the two add functions and not straight to the list, because they see to the twin of
// a mutual item.
void AddTo(OfferComposition& offer, OfferSide side, OfferItem item) {
    side == GiveSide ? AddGiveItem(offer, item) : AddGetItem(offer, item);
}

// Gives whether the lists show an offer of the local player that waits for its answer.
bool SyncWithOffers(DiplomacyPanel& panel) {
    // Three sources in order of rank: our own waiting offer, then the one already loaded, and last
    // an incoming one if nothing has been begun.
    OfferComposition& composition = panel.offer;
    const OfferRef incoming = FindOfferFromTo(panel.player, LocalPlayer);
    if (incoming) incoming->NoticeTick = -1;
    // Reloaded on every call, so a change to the lists wouldn't last while our offer waits. The
    // caller therefore turns off the item buttons and the hovering of items when this gives true.
    if (const OfferRef own = FindOfferFromTo(LocalPlayer, panel.player)) {
        LoadIntoPanel(composition, *own);
        return true;
    }
    // The loaded offer may have ended or become impossible since the last frame. Then everything
    // goes, the player's changes too. Otherwise only needsAllies is refreshed, and what the player
    // has edited stays.
    if (composition.loadedOffer >= 0) {
        const OfferRef loaded = FindOfferById(composition.loadedOffer);
        if (!loaded || loaded->State != OfferOpen || !loaded->IsStillPossible())
            composition = {};
        else
            composition.needsAllies = loaded->RequiresConfirmationFromAllies;
    }
    // Asks for both conditions: if the player has taken every item out of a loaded offer, the list
    // is empty but loadedOffer is still set, and the offer must not jump back in.
    if (incoming && composition.loadedOffer < 0 && composition.IsEmpty()) LoadIntoPanel(composition, *incoming);
    return false;
}

// ---- Drawing ----

// Each type keeps its row, whatever else can be offered. Those that are never possible at once share one: peace and its
// renewal, partnership and alliance.
constexpr int GetButtonRow(int type) { return type < OfferCooperationAgreement ? type / 2 : type - 2; }

// Draws one side's column and notes in panel.hover what is under the mouse; HandleOfferClick acts
// on that later. When not usable the buttons are still drawn, but none is noted.
void DrawItemButtons(DiplomacyPanel& panel, OfferSide side, const Box& column, bool usable) {
    const std::vector<int>& types = panel.possibleTypes.types[side];
    // The row of the type count is the one after the last type. With the heading's row and two
    // pairs sharing theirs, n types need n - 1 rows.
    constexpr int Rows = 1 + GetButtonRow(OfferItemTypes);
    // The usual height of a button with its gap, or less if the column is too low for all rows.
    const float pitch = std::min(ButtonScale * SkinHeight(Main2_Button_Left) + Sy(4), column.height / Rows);
    {
        FontFaceScope face(FontBold);
        WriteCentred({column.x, column.y, column.width, pitch},
                     GetUIString(side == GiveSide ? GiveButtonsText : GetButtonsText), 2);
    }
    for (int type = 0; type < OfferItemTypes; type++) {
        const Box row{column.x, column.y + pitch * float(1 + GetButtonRow(type)), column.width, pitch};
        if (std::ranges::count(types, type) > 0) {
            // The scale follows from the pitch: it is ButtonScale while there is room and shrinks
            // with the rows in a low column.
            const bool hovered = DrawTextButton(row.x, row.y, row.width, FirstOfferItemText + type,
                                                (pitch - Sy(4)) / SkinHeight(Main2_Button_Left));
            // A type that is possible but finds no free row in the lists keeps its button, yet a
            // click on it does nothing.
            if (hovered && usable && HasRoomFor(panel.offer, side, type)) panel.hover.itemType[side] = type;
        } else if (!ExplainClosedItem(type, panel.player).empty()) {
            // Serves only the explanation; a click on a closed type has no effect.
            if (row.HasMouse()) panel.hover.closedItem = type;
            WriteCentred(row, GetUIString(FirstOfferItemText + type), 2, row.HasMouse() ? PaletteText : PaletteDim);
        }
    }
}

// The portrait is fitted below a strip for the name, then moved up against that strip, so that the
// name stands right above it whatever shape the picture has.
void DrawLeader(int player, const Box& area) {
    const AtlasSprite picture{PlayerTable[player].Portrait};
    const float nameHeight = LineHeight(6) + Sy(16);
    Box portrait = FitSprite(picture.image ? &picture : nullptr,
                             {area.x, area.y + nameHeight, area.width, area.height - nameHeight});
    portrait.y = area.y + nameHeight;
    const std::string& name = NameOf(PlayerTable[player]);
    WriteCentred({area.x, portrait.y - nameHeight, area.width, nameHeight}, name,
                 FindFontSizeForWidth(name, area.width, 6, 1), PaletteTitle);
    // What has been batched so far must be drawn before the portrait.
    FlushSpriteBatch();
    DrawPortrait(PlayerTable[player], portrait.x, portrait.y, portrait.width, portrait.height, true);
}

void NoteHoveredItem(DiplomacyPanel& panel, OfferSide side, const Box& list, float pitch) {
    // The heading is row 0, so it gives -1, which stands for no item. With a pitch of 30 and the
    // mouse 70 below the top, int(2.33) - 1 is 1, the second item. The pitch must be the one the
    // list is drawn with.
    const int position = int((MouseY() - list.y) / pitch) - 1;  // under the heading
    if (list.HasMouse() && position < std::ssize(panel.offer.lists[side])) panel.hover.item[side] = position;
}

// It is under the mouse, or its twin in the other list is.
bool WouldBeRemoved(const DiplomacyPanel& panel, OfferSide side, int position) {
    // RemoveOfferItem takes a mutual item out of both lists, so both rows light up. The twin is
    // found by equality, as it may stand at another position in its list.
    const OfferItem& item = panel.offer.lists[side][position];
    const int other = panel.hover.item[1 - side];
    return panel.hover.item[side] == position ||
           (other >= 0 && IsMutualOfferItem(item.type) && panel.offer.lists[1 - side][other] == item);
}

// Both sides must have been through NoteHoveredItem before either list is drawn, since a row here
// may light up because of the other list.
void DrawItemList(const DiplomacyPanel& panel, OfferSide side, const Box& list, float pitch) {
    const char* heading = GetUIString(side == GiveSide ? WeGiveText : WeGetText);
    Box row{list.x, list.y, list.width, pitch};
    DrawTitleBarFitted(row.x, row.y, row.width, row.height);
    WriteCentred(row, heading, 3, PaletteTitle);
    PaintFitted(Skin(side == GiveSide ? Icon_Give : Icon_Get),
                SquareAround(row.x + 0.7f * pitch, row.CentreY(), 0.7f * pitch));
    for (int i = 0; i < std::ssize(panel.offer.lists[side]); i++) {
        const std::string text = FormatOfferItem(panel.offer.lists[side][i]);
        row.y += pitch;
        const bool hovered = WouldBeRemoved(panel, side, i);
        if (hovered) Paint(Main2_Science_Name, row);
        const float width = row.width - Sx(16);
        // Sizes from 2 down to 0 are tried for a single line. If even the smallest is too wide,
        // the text is wrapped and centred on its row.
        const int size = FindFontSizeForWidth(text, width, 2, 0);
        const Color& color = hovered ? PaletteHovered : PaletteSand;
        if (TextWidth(text, size) <= width)
            WriteCentred(row, text, size, color);
        else
            WriteWrapped(row.x + Sx(8), row.CentreY() - WrappedHeight(width, text, size) / 2, width, text, size, color);
    }
}

void DrawOfferButtons(DiplomacyPanel& panel, const Box& lists, bool pending) {
    const OfferComposition& offer = panel.offer;
    // Narrow enough for two side by side. In lists 400 wide the centres lie at 100 and 300, and a
    // width of at most 194 leaves a gap of 6.
    const float width = std::min(Sx(ButtonWidth), lists.width / 2 - Sx(6));
    // The value of a button is also the id of its text.
    auto addButton = [&](OfferButton button, float part) {
        if (DrawTextButton(lists.x + part * lists.width - width / 2, lists.Bottom() + Sy(24), width, button))
            panel.hover.offerButton = button;
    };
    // While the allies vote on this nation, the button that would ask them shows that instead.
    const bool voting = HasOpenVote(VoteAdmitPartner, GetAllianceIndex(LocalPlayer), panel.player);
    const OfferButton askAllies = voting ? AlliesAreVotingButton : AskAlliesButton;
    if (offer.IsEmpty()) {
        // The player has emptied an offer of theirs: it can still be declined, but there is
        // nothing to send. An empty list without a loaded offer gets no button.
        if (offer.loadedOffer >= 0) addButton(DeclineOfferButton, 0.5f);
    } else if (!offer.received) {
        // In a composition of our own the allies matter only as long as partnership is still in
        // it. A pending offer can only be withdrawn, whatever it holds.
        const bool needsAllies = offer.needsAllies && HasItem(offer.lists[GiveSide], OfferPartnership);
        addButton(pending ? WithdrawOfferButton : needsAllies ? askAllies : SendOfferButton, 0.5f);
    } else {
        addButton(offer.needsAllies ? askAllies : AcceptOfferButton, 0.25f);
        addButton(DeclineOfferButton, 0.75f);
    }
}

// Zoomed in on the region, with the others that could be chosen named.
void DrawRegionPreview(const Box& box, Region& region, const OfferItemList& choices) {
    constexpr float ClosestZoom = 8;
    std::vector<Region*> named;
    for (const OfferItem& choice : choices) named.push_back(GetRegionByIndex(choice.value));
    float left = 0, top = 0, right = 0, bottom = 0;
    region.GetBounds(left, top, right, bottom);
    MapPreview preview{box.x, box.y, box.width, box.height};
    // The longer side of the region fills half of the view: a size of 0.1 of the map gives zoom 5,
    // 0.02 would give 25 and is held at 8, and 0.8 is raised to 1. The 0.001 keeps a region
    // without size from dividing by zero.
    preview.zoom = std::clamp(0.5f / std::max({right - left, bottom - top, 0.001f}), 1.f, ClosestZoom);
    // Puts the middle of the region in the middle of the box. With a width of 1000, zoom 5 and
    // bounds 0.2 to 0.3 it is -750, and the region's middle at 1250 lands on 500.
    preview.scrollX = box.width * (1 - (left + right) * preview.zoom) / 2;
    // Also held so that the map's upper and lower edges don't come inside the box. The zoom is at
    // least 1, which keeps the lower bound of the clamp from passing 0.
    preview.scrollY =
        std::clamp(box.height * (1 - (top + bottom) * preview.zoom) / 2, box.height * (1 - preview.zoom), 0.f);
    // Closes the layer so that the preview covers what has been drawn before.
    FinishLayer();
    DrawWindowFrame(box.x, box.y, box.width, box.height);
    DrawMapPreview(*CurrentMap, preview, {}, {.region = &region, .named = named});
}

void DrawValueChooser(DiplomacyPanel& panel, const Box& box) {
    OfferComposition& offer = panel.offer;
    const OfferItemList choices = ListChoices(panel, offer.choosingSide, offer.choosing);
    // The last choice may have been taken or the lists filled up. The chooser then closes by
    // itself, and the item buttons are back in the next frame.
    if (choices.empty() || !HasRoomFor(offer, offer.choosingSide, offer.choosing)) {
        offer.choosing = -1;
        return;
    }
    // Choices are only added while the chooser is open. One that is no longer possible keeps its
    // row and is marked in its entry, so the rows don't shift under the mouse.
    for (const OfferItem& choice : choices)
        if (std::ranges::count(offer.choices, choice) == 0) offer.choices.push_back(choice);
    std::vector<PickEntry> entries;
    for (const OfferItem& choice : offer.choices)
        entries.push_back({FormatOfferItem(choice), choice.value, std::ranges::count(choices, choice) == 0});
    OfferChoice(panel, panel.chooser, box, entries, GetUIString(FirstOfferItemText + offer.choosing));
    if (!panel.hover.choice) return;

    // What the value means depends on the type: a technology's UID, a packed index of a unit type
    // or the index of a region.
    const int value = *panel.hover.choice;
    if (offer.choosing == OfferTechnology) panel.hover.technology = FindTechnologyByUID(uint16_t(value), false);
    if (offer.choosing == OfferHardware)
        panel.hover.unitType = FindUnitTypeById(TypeIdFromGlobalIndex(UnpackTypeIndex(value)));
    if (offer.choosing == OfferTerritory) {
        const float height = box.height + Sy(206);  // over the nation's name and the whole offer
        DrawRegionPreview({box.Right() + Sx(96), box.y - Sy(38), 2 * height, height}, *GetRegionByIndex(value),
                          choices);
    }
}

// A line on the player's friends: those who must help in a war with the other, or else those who needn't.
std::string DescribeFriends(int player, int other, int joinText, int stayOutText) {
    // With mutual defence the friends have to join, except those with a cease-fire with the other,
    // who are left out. Without it every active friend is named as one who may stay out.
    const bool bound = AllianceHasPolicy(player, PolicyMutualDefence);
    std::string names;
    for (int i = 0; i < PlayerCount; i++)
        if (i != player && i != other && PlayerTable[i].Active && IsAlliedWith(player, i) &&
            !(bound && IsCeaseFireActive(i, other)))
            names += (names.empty() ? "" : ", ") + NameOf(PlayerTable[i]);
    return names.empty() ? "" : FormatText(GetUIString(bound ? joinText : stayOutText), names);
}

// For war on an ally: it names the other allies that PartSides puts on that nation's side, in
// place of who would join the war.
std::string ExplainWarWithPartner(int other) {
    std::string names;
    for (int i : PartSides(LocalPlayer, other, false).second)
        if (i != other && PlayerTable[i].Active && IsAlliedWith(LocalPlayer, i))
            names += (names.empty() ? "" : ", ") + NameOf(PlayerTable[i]);
    const std::string words = GetUIString(EndsPartnershipText);
    return names.empty() ? words : words + "\n" + FormatText(GetUIString(PartnersLeaveText), names);
}

std::string ExplainWar(int other) {
    if (IsAlliedWith(LocalPlayer, other)) return ExplainWarWithPartner(other);
    // The same question asked twice with the roles exchanged: first the other's friends against
    // us, then ours against the other.
    const std::string theirs = DescribeFriends(other, LocalPlayer, JoinsThemText, MayStayOutText);
    const std::string ours = DescribeFriends(LocalPlayer, other, JoinsUsText, OursMayStayOutText);
    return theirs + (theirs.empty() || ours.empty() ? "" : "\n") + ours;
}

// With too few people a nation gives up.
bool WouldLoseWar(const OfferComposition& offer) {
    // Our population as it would be after the exchange. With 900 people, a region of 300 given and
    // one of 100 got, 700 are put to MustGiveUpWith. The total and the cities are both read from
    // the reference half, so that they fit together.
    int64_t people = GetCityPopulations(WorldHalf::Reference)[LocalPlayer];
    for (OfferSide side : {GiveSide, GetSide})
        for (const OfferItem& item : offer.lists[side])
            if (const Region* region = item.type == OfferTerritory ? GetRegionByIndex(item.value) : nullptr)
                for (const City* city : region->Cities)
                    people += (side == GetSide ? 1 : -1) * city->Population.reference;
    return MustGiveUpWith(LocalPlayer, people);
}

// The given items for which ExplainWithdrawal is asked. A cease-fire and a peace treaty count as
// much as an outright withdrawal.
bool SendsForcesHome(const OfferItem& item) {
    return item.type == OfferCeaseFire || item.type == OfferPeaceTreaty || item.type == OfferWithdrawForces;
}

// Looks first at a hovered button for partnership, then at a hovered row of the lists. An
// agreement may come from a row or from the open chooser; a row's value replaces the chooser's.
std::string ExplainItem(const DiplomacyPanel& panel) {
    const DiplomacyHover& hover = panel.hover;
    // -1 stands for no agreement, and the range check at the end turns it into an empty text.
    int agreement = panel.offer.choosing == OfferCooperationAgreement ? hover.choice.value_or(-1) : -1;
    for (OfferSide side : {GiveSide, GetSide}) {
        if (hover.itemType[side] == OfferPartnership) return GetUIString(PartnersMeaningText);
        if (hover.item[side] < 0) continue;
        const OfferItem& item = panel.offer.lists[side][hover.item[side]];
        if (item.type == OfferCooperationAgreement) agreement = item.value;
        if (item.type == OfferPartnership) return GetUIString(PartnersMeaningText);
        if (item.type == OfferContributions) return GetUIString(PaymentsLastText);
        // The side decides whose units are named: a cease-fire hovered among what we give lists
        // ours, its twin among what we get lists theirs.
        if (SendsForcesHome(item)) return ExplainWithdrawal(panel, side);
    }
    return agreement >= 0 && agreement < AgreementKinds ? GetUIString(FirstAgreementMeaningText + agreement) : "";
}

// What the other nation has changed in our offer.
std::string ExplainCounterOffer(const DiplomacyPanel& panel) {
    constexpr int AddedText = 4870, LeftOutText = 4871;
    // The terms of our own offer, put down by NoteEndOfOffer when it was countered and worded from
    // the same side as the offer that came back. Otherwise the two couldn't be compared as texts.
    const std::vector<std::string>& ours = panel.counteredTerms[panel.player];
    const OfferRef offer = FindOfferById(panel.offer.loadedOffer);
    if (!panel.offer.received || !offer || ours.empty()) return "";
    const std::vector<std::string> theirs = ListOfferItems(*offer);
    std::string words = GetUIString(CounteredText);
    // Tells what from has and in lacks. If ours were A and B and theirs are B and C, the first
    // call tells of C as added and the second of A as left out. If nothing lacks, nothing is said.
    auto tellWhatLacks = [&](const std::vector<std::string>& in, const std::vector<std::string>& from, int text) {
        std::string items;
        for (const std::string& item : from)
            if (std::ranges::count(in, item) == 0) items += (items.empty() ? "" : "; ") + item;
        if (!items.empty()) words += ". " + FormatText(GetUIString(text), items);
    };
    tellWhatLacks(ours, theirs, AddedText);
    tellWhatLacks(theirs, ours, LeftOutText);
    return words;
}

// An offer of the other nation that waits while the lists hold one that the player has begun or sent.
std::string TellOfHiddenOffer(const DiplomacyPanel& panel, bool pending) {
    const OfferRef theirs = FindOfferFromTo(panel.player, LocalPlayer);
    // An offer that is loaded stands in the lists already and isn't hidden.
    if (!theirs || theirs->GlobalOfferID == panel.offer.loadedOffer) return "";
    const std::string warning = WarnOfRefusal(*theirs);
    return GetUIString(pending ? TheirsWaitsBehindOursText : TheirsWaitsText) + (warning.empty() ? "" : "\n" + warning);
}

// What the player loses by agreeing: the worst of it alone.
std::string ExplainCost(const DiplomacyPanel& panel) {
    // An open offer, other than the loaded one, that either of the two nations has with anyone.
    // Demands aren't counted.
    auto isAnother = [&](const OfferRef& offer) {
        const bool concerned = offer->OfferingSide == LocalPlayer || offer->ReceivingSide == LocalPlayer ||
                               offer->OfferingSide == panel.player || offer->ReceivingSide == panel.player;
        return concerned && offer->State == OfferOpen && offer->GlobalOfferID != panel.offer.loadedOffer &&
               !offer->IsDemand();
    };
    const bool accepts = panel.hover.offerButton == AcceptOfferButton;
    const OfferItemList& given = panel.offer.lists[GiveSide];
    const OfferRef demand = FindOfferById(panel.offer.loadedOffer);
    // From here on the first match wins, so the order is that of gravity: losing the war, war
    // through bargaining, offers that lapse, and last the units that go home.
    if (HasItem(given, OfferTerritory) && WouldLoseWar(panel.offer)) return GetUIString(LosesWarText);
    // Sending instead of accepting turns down the loaded demand.
    if (!accepts && demand && MeansWarIfRefused(*demand)) return GetUIString(BargainMeansWarText);
    if (accepts && std::ranges::any_of(GetOffers(), isAnother)) return GetUIString(OthersLapseText);
    return std::ranges::any_of(given, SendsForcesHome) ? ExplainWithdrawal(panel, GiveSide) : "";
}

// What the thing under the mouse means; empty for what speaks for itself.
std::string ExplainHovered(const DiplomacyPanel& panel) {
    const DiplomacyHover& hover = panel.hover;
    // Cost and changes are told together, as both bear on whether to press the button.
    if (hover.offerButton == AcceptOfferButton || hover.offerButton == SendOfferButton) {
        const std::string cost = ExplainCost(panel), counter = ExplainCounterOffer(panel);
        return cost + (cost.empty() || counter.empty() ? "" : "\n") + counter;
    }
    if (hover.declareWar) return ExplainWar(panel.player);
    if (hover.offerButton == DeclineOfferButton) {
        const OfferRef offer = FindOfferById(panel.offer.loadedOffer);
        return offer ? WarnOfRefusal(*offer) : "";
    }
    return hover.closedItem >= 0 ? ExplainClosedItem(hover.closedItem, panel.player) : ExplainItem(panel);
}

// ---- Buttons ----

void SendComposedOffer(const DiplomacyPanel& panel, const OfferRef& answered) {
    // Without an answered offer this is simply a new one; with one it becomes a counter-offer.
    DiplomaticOffer offer = InitFromPanel(panel.offer, panel.player);
    if (answered) {
        // The threat and the deadline pass over from the answered offer, so bargaining neither
        // lifts a threat of war nor gains time.
        offer.AllowsAttackIfRejected = answered->AllowsAttackIfRejected;
        offer.StartWarIfRejected = answered->StartWarIfRejected;
        offer.TimeoutTick = answered->TimeoutTick;
        // Turns about with each reply: the answer to a counter-offer is an ordinary offer again.
        offer.IsCounterOffer = !answered->IsCounterOffer;
        // The answered offer is ended as countered before its replacement goes out.
        SubmitOffer(*answered, CounterOffer);
    }
    SubmitOffer(offer, SubmitNewOffer);
    AddAchievementProgress(DiplomatAchievement, 1);
}

// Looks for offers that are still open, so it has to run before the acceptance and
// CancelOffersBeside. It covers only offers from or to the local player, while ExplainCost also
// counts the other nation's with third parties.
void TellWhoseOffersLapse(const OfferRef& accepted) {
    constexpr int AcceptanceEndsOthersText = 3740;
    std::string names;
    for (const OfferRef& other : GetOffers()) {
        const bool isOurs = other->OfferingSide == LocalPlayer;
        const bool concernsUs = isOurs || other->ReceivingSide == LocalPlayer;
        if (other == accepted || other->State != OfferOpen || !concernsUs || other->IsDemand()) continue;
        // The nation at the other end, whichever of the two made the offer.
        const int nation = isOurs ? other->ReceivingSide : other->OfferingSide;
        names += (names.empty() ? "" : ", ") + NameOf(PlayerTable[nation]);
    }
    if (names.empty()) return;
    ShowNews(FormatText("%s: %s. %s", names, GetUIString(LapsedText), GetUIString(AcceptanceEndsOthersText)),
             PaletteWarning, NewsOf::Us);
}

// Raises the event in both its forms, and the second carries the nation as its number too.
void TellTutorial(const char* event, int player) {
    RaiseTutorialEvent(event, player);
    RaiseTutorialEventInt(event, player, player);
}

void PressOfferButton(DiplomacyPanel& panel, OfferButton button) {
    // Looked up again by its id, because the offer may have ended since it was drawn. Then it
    // counts as none: a composed offer goes out as a new one, and withdrawing, accepting or
    // declining submits nothing.
    OfferRef loaded = FindOfferById(panel.offer.loadedOffer);
    if (loaded && loaded->State != OfferOpen) loaded = nullptr;
    switch (button) {
        case SendOfferButton:
            SendComposedOffer(panel, loaded);
            break;
        case WithdrawOfferButton:
            if (loaded) SubmitOffer(*loaded, CancelOffer);
            break;
        case AcceptOfferButton:
            if (loaded) {
                // The order matters: first the news names the offers still open, then the
                // acceptance goes out, and then the ones beside it are cancelled.
                TellWhoseOffersLapse(loaded);
                SubmitOffer(*loaded, AcceptOffer);
                CancelOffersBeside(*loaded);
            }
            TellTutorial("OFFER ACCEPTED", panel.player);
            AddAchievementProgress(DiplomatAchievement, 1);
            break;
        case DeclineOfferButton:
            if (loaded) {
                loaded->IsAnswered = true;
                SubmitOffer(*loaded, DeclineOffer);
            }
            TellTutorial("OFFER REJECTED", panel.player);
            MarkAchievementSet(DiplomatAchievement);
            break;
        case AskAlliesButton:
            // The vote is only about a partnership that the other nation has asked for in an offer
            // still open.
            if (loaded && loaded->RequestsItem(OfferPartnership))
                StartLocalVote(VoteAdmitPartner, GetAllianceIndex(LocalPlayer), panel.player, {});
            break;
        // The button shown during a vote ends here: nothing is sent.
        default:
            break;
    }
    // Whatever was pressed, the lists are emptied. The next SyncWithOffers fills them again from
    // an offer that is open by then, such as the one just sent.
    panel.offer = {};
}

void PressItemButton(DiplomacyPanel& panel, OfferSide side, int type) {
    // A type without a value goes straight into the lists with -1 for it. The others open the
    // chooser, and HandleOfferClick adds the value that is picked there.
    if (!NeedsValue(type)) return AddTo(panel.offer, side, {type, -1});
    panel.offer.choosing = type;
    panel.offer.choosingSide = side;
    // Choices left from an earlier type would otherwise stay in the list, as DrawValueChooser only
    // adds to it.
    panel.offer.choices.clear();
    panel.chooser = {};
}

}  // namespace

void ShowOfferAnswerInPanel(int state, int hint) {
    constexpr int LargestSize = 8;
    // Numbers the answers, so that an older message can tell that a newer one has come.
    static int answers = 0;
    const bool countered = state == OfferCountered;
    DiplomacyPanel& panel = TheHud().diplomacy;
    // The answered offer must leave the lists, or the message would lie over it and its condition
    // below would fail.
    panel.offer = {};
    const int text = state == OfferAccepted ? AcceptedText : countered ? CounteredText : DeclinedText;
    const std::string reason = hint ? GetUIString(hint) : "";
    const int size = FindFontSizeForWidth(reason, Sx(800), LargestSize, 2);
    TimedMessage& message = *ShowTimedMessage(GetUIString(text), reason, {}, size);
    message.color = state == OfferAccepted ? PaletteGood : state == OfferDeclined ? WarColour : PaletteWarning;
    message.expiry = UITick + (countered ? 120 : 240);
    message.positioned = true;
    // Set by the last DrawOfferComposition: the middle of the lists.
    message.x = panel.answerPlace.x;
    message.y = panel.answerPlace.y - LineHeight(size) / 2;
    // Until the next answer or offer of ours, or until a counter-offer has been dealt with. Another offer of theirs
    // leaves it a moment.
    message.belongs = [player = panel.player, number = ++answers, countered, from = UITick] {
        // Fetched anew at each call, since the message outlives this function.
        const OfferComposition& offer = TheHud().diplomacy.offer;
        // The player has turned to another nation's page, or a later answer has come.
        if (GetDiplomacyPanelPlayer() != player || number != answers) return false;
        if (countered) return !offer.IsEmpty() || FindOfferFromTo(player, LocalPlayer) != nullptr;
        // An offer of theirs that fills the lists leaves the message 60 UI ticks from its start.
        // Items of the player's own, or an open chooser, end it at once.
        return (offer.IsEmpty() || (offer.received && UITick - from < 60)) && offer.choosing < 0;
    };
}

void NoteEndOfOffer(const DiplomaticOffer& offer) {
    if (!HudExists()) return;
    // Kept for each nation until an offer from it ends. ExplainCounterOffer compares them with
    // what came back.
    ByPlayer<std::vector<std::string>>& terms = TheHud().diplomacy.counteredTerms;
    if (offer.ReceivingSide == LocalPlayer) terms[offer.OfferingSide].clear();
    // ListOfferItems words an offer made to the local player, so ours is turned round first.
    if (offer.OfferingSide == LocalPlayer && offer.State == OfferCountered)
        terms[offer.ReceivingSide] = ListOfferItems(MakeCounterOffer(offer));
}

void DrawOfferComposition(const Box& area, DiplomacyPanel& panel) {
    FontFaceScope face(FontCondensed);
    // Must come first: everything below draws from the lists it settles. The hover notes are taken
    // in the course of drawing, so the explanations come last.
    const bool pending = SyncWithOffers(panel);
    RefreshPossibleTypes(panel);
    const float blockHeight = area.height - SkinHeight(Main2_Button_Left) - Sy(24), buttonWidth = Sx(ButtonWidth);
    if (panel.offer.choosing < 0) {  // else the chooser stands there
        DrawItemButtons(panel, GiveSide, {area.x, area.y, buttonWidth, area.height}, !pending);
        DrawItemButtons(panel, GetSide, {area.x + buttonWidth + Sx(12), area.y, buttonWidth, area.height}, !pending);
    }

    const float listsWidth = 0.44f * area.width, leaderX = area.x + 2 * buttonWidth + Sx(48);
    Box lists{area.Right() - listsWidth, area.y + Sy(16), listsWidth, blockHeight - Sy(16)};
    Box leader{leaderX, area.y, lists.x - Sx(48) - leaderX, blockHeight};
    Vec2 declareWar{leader.CentreX(), lists.Bottom() + Sy(24)};
    // Beside the lists if at least 200 remain. An area 1600 wide at scale 1 leaves 1600 - 704 - 48
    // - 588 = 260, which is enough; one of 1400 leaves 148, so leader and button go above and the
    // lists take the whole width.
    if (leader.width < Sx(LeastLeaderWidth)) {  // no room beside the lists, so above them
        leader = {leaderX, area.y, (area.Right() - leaderX) / 2, 0.42f * blockHeight};
        lists = {leaderX, leader.Bottom() + Sy(24), 2 * leader.width, area.y + blockHeight - leader.Bottom() - Sy(24)};
        declareWar = {leader.Right() + leader.width / 2, leader.Bottom() - SkinHeight(Main2_Button_Left)};
    }
    DrawLeader(panel.player, leader);
    if (CanDeclareWar(LocalPlayer, panel.player)) {
        const float width = std::min(Sx(300), leader.width);
        panel.hover.declareWar = DrawTextButton(declareWar.x - width / 2, declareWar.y, width, DeclareWarText);
    }

    const float fullPitch = 1.6f * LineHeight(2), half = lists.width / 2;
    // One row goes to the heading, and at least one item must fit. A height of 400 with a pitch of
    // 45 gives 8 - 1 = 7. The buttons above have already been drawn with the limit of the frame
    // before.
    OfferRowLimit = std::max(int(lists.height / fullPitch) - 1, 1);
    // Another player's screen may have room for more: nothing that is agreed to stands outside.
    const size_t rows = 1 + std::max(panel.offer.lists[GiveSide].size(), panel.offer.lists[GetSide].size());
    // Squeezes the rows when the longer list has more than fit: 11 items and the heading in 400
    // get about 33 each.
    const float pitch = std::min(fullPitch, lists.height / float(rows));
    panel.answerPlace = {lists.CentreX(), lists.CentreY()};
    FinishLayer();
    DrawInsetFrame(lists.x, lists.y, lists.width, lists.height, 0.5f);
    const Box given{lists.x, lists.y, half, lists.height}, got{lists.CentreX(), lists.y, half, lists.height};
    // A waiting offer can't be edited, so none of its rows may be noted for removal.
    if (!pending) {
        NoteHoveredItem(panel, GiveSide, given, pitch);
        NoteHoveredItem(panel, GetSide, got, pitch);
    }
    DrawItemList(panel, GiveSide, given, pitch);
    DrawItemList(panel, GetSide, got, pitch);
    Fill({lists.CentreX() - Sx(1.5f), lists.y, Sx(3), lists.height}, ScaledColor(PaletteFrame, 0.55f));
    if (pending)
        WriteCentred({lists.x, lists.Bottom() - 2 * pitch, lists.width, pitch}, GetUIString(OnItsWayText), 6,
                     ScaledColor(PaletteTitle, Pulse(120)));
    DrawOfferButtons(panel, lists, pending);
    if (panel.offer.choosing >= 0)
        DrawValueChooser(panel, {area.x + Sx(32), area.y + Sy(64), 2 * buttonWidth - Sx(48), 0.6f * area.height});
    // What is under the mouse goes before a hidden offer, and that before the changes of a
    // counter-offer. The last two are shown without hovering.
    const std::string hovered = ExplainHovered(panel), hidden = TellOfHiddenOffer(panel, pending);
    const std::string meaning = !hovered.empty() ? hovered : !hidden.empty() ? hidden : ExplainCounterOffer(panel);
    if (!meaning.empty()) {
        const float width = lists.width - Sx(32), height = WrappedHeight(width, meaning, 2);
        // Moves the text up by the two rows that the notice of a waiting offer takes at the
        // bottom. A text for something hovered may cover that notice.
        const float below = pending && hovered.empty() ? 2 * pitch : 0;  // where it says that ours is on its way
        const Box place{lists.x + Sx(16), lists.Bottom() - below - height - Sy(16), width, height};
        if (hovered.empty() && lists.y + pitch * float(rows) > place.y) return;  // what stands there covers no item
        Fill(place, PaletteInk);                                                 // over the line between the lists
        FinishLayer();
        WriteWrapped(place.x, place.y, width, meaning, 2, hovered.empty() ? PaletteWarning : PaletteText, Centre);
    }
}

// Acts on what the last drawing noted under the mouse. At most one thing is done for a click, and
// the sound is played only if something was done.
void HandleOfferClick(DiplomacyPanel& panel) {
    const DiplomacyHover& hover = panel.hover;
    OfferComposition& offer = panel.offer;
    for (OfferSide side : {GiveSide, GetSide}) {
        if (hover.itemType[side] >= 0) PressItemButton(panel, side, hover.itemType[side]);
        if (hover.item[side] >= 0) RemoveOfferItem(offer, side, hover.item[side]);
        if (hover.itemType[side] >= 0 || hover.item[side] >= 0) return Play(SwitchSound);
    }
    // The chooser stays open after a pick, so that several items of a type can be added one after
    // another.
    if (hover.choice && offer.choosing >= 0)
        AddTo(offer, offer.choosingSide, {offer.choosing, *hover.choice});
    else if (hover.closeChoice)
        offer.choosing = -1;
    else if (hover.offerButton != NoOfferButton)
        PressOfferButton(panel, hover.offerButton);
    else if (hover.declareWar)
        ChangeRelation(LocalPlayer, panel.player, RelationWar, 0);
    else
        return;
    Play(SwitchSound);
}
