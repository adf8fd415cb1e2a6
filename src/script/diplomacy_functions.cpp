/*
 * Script functions that let a scenario read and change relations, alliance policies and diplomatic
 * offers. Each handler reads its arguments through a BuiltinCall, where a negative player number
 * means there is no such player, and hands back a BuiltinResult. DiplomacyTable ties script names
 * to handlers, with templates letting one body serve several names. Offer items take one route
 * whether they come as plain arguments or as a set of words: EvaluateOfferItem turns them into an
 * OfferItem, and only items it accepts go on into an offer.
 */
#include <algorithm>

#include "core/text/keyword_table.h"
#include "net/messages/diplomacy.h"
#include "players/alliance_members.h"
#include "players/offers.h"
#include "rules/technologies/registry.h"
#include "rules/units/unit_type.h"
#include "script/builtin_call.h"
#include "script/script_grammar.h"
#include "script/script_runtime.h"
#include "state/map/map_struct.h"
#include "state/relations.h"
#include "state/world_state.h"

// Relations, alliances and offers.

namespace {

using Call = BuiltinCall&;
using Result = BuiltinResult;
using Type = ScriptVariableType;

// ---- Relations ----

using PlayersOf = PlayerSet (*)(int player);

// With a second player, whether that one is among them.
template <PlayersOf Others>
Result Related(Call call) {
    // The sign is tested first, so Others isn't called with a negative number; such a player
    // simply has nobody.
    const PlayerSet players = call.Player(0) < 0 ? PlayerSet() : Others(call.Player(0));
    return call.Has(1) ? players.Has(call.Player(1)) : players.bits;
}

// The same sets as Related, but as a list of players instead of a bit mask.
template <PlayersOf Others>
Result ListRelated(Call call) {
    return MakePlayerSet(call.Player(0) < 0 ? PlayerSet() : Others(call.Player(0)));
}

// Reads the first player's row, so swapping the arguments reads a different entry. A missing
// player gives 0, which a script can't tell from a stored 0.
Result Relation(Call call) {
    const int player = call.Player(0), other = call.Player(1);
    return player < 0 || other < 0 ? 0 : GetCurrentWorld()->players[player].Relations[other];
}

// Its bit, or -1 when there is no such policy or the player has no alliance.
int PolicyOf(Call call) {
    // The order matters: what Find returns is used as a shift count into the alliance's Policies,
    // so 2 stands for mask 4. Moving a name would change which policy it switches.
    static const KeywordTable names{"CONSTRUCTION",  "ESPIONAGE",        "SCIENCE",       "RADARDATA",
                                    "NUCLEARASSETS", "BUILDONTERRITORY", "MUTUALDEFENCE", "INSTANTRESEARCHSHARING"};
    return call.Player(0) >= 0 && IsAllianceActive(GetAllianceIndex(call.Player(0))) ? names.Find(call.Text(1)) : -1;
}

// The third argument defaults to 1, so leaving it out switches the policy on. With Policies at 5,
// switching on bit 1 gives 7, and switching off bit 2 gives 1.
Result SetPolicy(Call call) {
    const int policy = PolicyOf(call);
    if (policy < 0) return 0;
    const int alliance = GetAllianceIndex(call.Player(0));
    const int others = GetCurrentWorld()->alliances[alliance].Policies & ~(1 << policy);
    const int policies = others | (call.Int(2, 1) != 0) << policy;
    // Held until the function returns, so it covers both the change and the update request.
    const auto deferring = DeferScriptEvents();
    SetAlliancePolicies(alliance, uint16_t(policies));
    // Sends the whole new mask, not just the changed bit.
    RequestAllianceUpdate(alliance, policies, nullptr);
    return 1;
}

// ---- Offers ----

int OfferKindOf(Call call, size_t i) {
    // The result becomes OfferItem::type, so the order of OfferItemNames has to match the offer
    // kinds in the switch below.
    static const KeywordTable names(OfferItemNames);
    return names.Find(call.Text(i));
}

// The kind, then what the kind needs. False for an item that can't be.
bool EvaluateOfferItem(Call call, size_t first, OfferItem& item) {
    static const KeywordTable agreements(AgreementNames);
    const size_t what = first + 1;
    // The value starts at -1, and a lookup that finds nothing leaves it there, which the last
    // return turns into false.
    item = {OfferKindOf(call, first), -1};
    switch (item.type) {
        case OfferCooperationAgreement:
            item.value = agreements.Find(call.Text(what));
            break;
        case OfferTerritory:
            if (const Region* region = call.Region(what)) item.value = region->Index;
            break;
        case OfferTechnology:
            if (const Technology* technology = FindTechnologyByName(call.Text(what), false))
                item.value = technology->uid;
            break;
        case OfferHardware:
            // The count is clamped before it is packed with the type: 0 becomes 1 and 70000
            // becomes 65535.
            if (const UnitType* type = call.Type(what))
                item.value = PackUnitTypeCount(GetGlobalTypeIndex(*type),
                                               int(std::clamp<int64_t>(call.Int(what + 1), 1, UINT16_MAX)));
            break;
        case OfferWar:
            item.value = call.Player(what);
            break;
        case OfferContributions:
            // A negative contribution is allowed, so the presence of the argument decides here and
            // not the sign of the value.
            item.value = int32_t(call.Int(what));
            return call.Has(what);
        default:
            // Other known kinds need no value; an unknown name has type -1 and fails.
            return item.type >= 0;
    }
    return item.value >= 0;
}

// An item written as a set of words. One that names no region or player is taken as its number.
bool ParseOfferItemWords(const ExprValue& words, OfferItem& item) {
    // The words are wrapped as argument nodes so that EvaluateOfferItem can read them like those
    // of an ordinary call.
    ExprNode::List nodes;
    for (const ExprValue& word : words.elements) nodes.push_back(std::make_unique<ExprNode>(word));
    if (BuiltinCall named(nodes, nullptr); EvaluateOfferItem(named, 0, item)) return true;
    // The failed first try has still set item.type, which tells whether a number makes sense. A
    // territory written with "12" is thus tried as a name, then as region 12.
    if (nodes.size() < 2 || (item.type != OfferTerritory && item.type != OfferWar)) return false;
    nodes[1]->value = nodes[1]->value.ConvertTo(Type::Int);
    BuiltinCall numbered(nodes, nullptr);
    return EvaluateOfferItem(numbered, 0, item);
}

// Items that can't be parsed are dropped, and the rest keep their order.
OfferItemList OfferItemsOf(Call call, size_t i) {
    OfferItemList items;
    for (const ExprValue& words : call.Value(i).elements)
        if (OfferItem item; ParseOfferItemWords(words, item)) items.push_back(item);
    return items;
}

// The id is read before submitting because it is the script's only handle on the offer: the offer
// is passed as const and brings no id back.
Result Submit(const DiplomaticOffer& offer) {
    const int id = GetNextOfferId();
    SubmitOffer(offer, SubmitNewOffer);
    return id;
}

// The script gives requests before offered items, while MakeOffer takes them the other way round.
// Requests are evaluated in their own statement because C++ leaves the order of evaluating
// arguments open.
Result CreateOffer(Call call) {
    if (call.Player(0) < 0 || call.Player(1) < 0) return 0;
    OfferItemList requests = OfferItemsOf(call, 2);
    return Submit(MakeOffer(call.Player(0), call.Player(1), OfferItemsOf(call, 3), std::move(requests)));
}

OfferRef OfferOf(Call call) { return call.Has(0) ? FindOfferById(int(call.Int(0))) : nullptr; }

// The answer is built from the original before the original is submitted as countered, and only
// then goes out as a new offer with its own id.
Result CreateCounterOffer(Call call) {
    const OfferRef original = OfferOf(call);
    if (!original) return 0;
    const DiplomaticOffer answer = MakeCounterOffer(*original);
    SubmitOffer(*original, CounterOffer);
    return Submit(answer);
}

// Argument 0 is the offer's id and the item starts at argument 1. The result is 0 whether or not
// an item was added.
template <bool Requested>
Result AddItem(Call call) {
    if (OfferItem item; EvaluateOfferItem(call, 1, item)) AddOfferItem(int(call.Int(0)), item, Requested);
    return 0;
}

// An unknown kind changes nothing and sends nothing. For a known one the switch is set here first
// and then sent.
template <bool Disabled>
Result SwitchOfferType(Call call) {
    if (const int kind = OfferKindOf(call, 0); kind >= 0) {
        SetOfferTypeDisabled(kind, Disabled);
        SendOfferTypeSwitch(kind, Disabled ? DisableOfferType : EnableOfferType);
    }
    return 0;
}

// GET_ALLIANCE_POLICY tests PolicyOf first, so AllianceHasPolicy isn't asked about bit -1.
// SET_STEPPED_INVASION assigns inside its expression and returns the new setting; without an
// argument the setting stays as it was.
constexpr BuiltinFunction DiplomacyTable[] = {
    {"ALLIES", Gives::Int, 0, Related<GetSideMask>},
    {"PERMANENT_ALLIES", Gives::Int, 0, Related<GetPermanentSideMask>},
    {"ENEMIES", Gives::Int, 0, Related<GetEnemyMask>},
    {"GET_ALLIES", Gives::Ints, 0, ListRelated<GetSideMask>},
    {"GET_PERMANENT_ALLIES", Gives::Ints, 0, ListRelated<GetPermanentSideMask>},
    {"GET_ENEMIES", Gives::Ints, 0, ListRelated<GetEnemyMask>},
    {"GET_RELATIONS", Gives::Int, 0, Relation},
    {"GET_ALLIANCE_POLICY", Gives::Int, 0,
     [](Call call) -> Result { return PolicyOf(call) >= 0 && AllianceHasPolicy(call.Player(0), PolicyOf(call)); }},
    {"SET_ALLIANCE_POLICY", Gives::Int, 0, SetPolicy},
    {"SET_STEPPED_INVASION", Gives::Int, 0,
     [](Call call) -> Result { return call.Has(0) && (UseIntermediatePointForInvasion = call.Flag(0)); }},
    {"CREATE_OFFER", Gives::Int, 0, CreateOffer},
    {"OFFER_EXISTS", Gives::Int, 0, [](Call call) -> Result { return OfferOf(call) != nullptr; }},
    {"CREATE_COUNTER_OFFER", Gives::Int, 0, CreateCounterOffer},
    {"ADD_REQUEST", Gives::Int, 0, AddItem<true>},
    {"ADD_OFFER", Gives::Int, 0, AddItem<false>},
    {"DISABLE_OFFER_TYPE", Gives::Int, 0, SwitchOfferType<true>},
    {"ENABLE_OFFER_TYPE", Gives::Int, 0, SwitchOfferType<false>},
};

}  // namespace

constexpr BuiltinFamily DiplomacyFunctions = DiplomacyTable;
