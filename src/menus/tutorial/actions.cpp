#include <limits>

#include "ai/strategy/strategy_record.h"
#include "core/failure.h"
#include "core/key_names.h"
#include "core/log.h"
#include "core/ui_clock.h"
#include "menus/single_player.h"
#include "menus/tutorial/script.h"
#include "net/network_session.h"
#include "net/senders.h"
#include "players/offers.h"
#include "rules/technologies/registry.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "seams/units.h"
#include "session/game_end.h"
#include "session/game_speed.h"
#include "session/map_highlight.h"
#include "session/view/camera_focus.h"
#include "state/map/map_struct.h"
#include "state/units/unit.h"
#include "state/units/unit_lookup.h"
#include "ui/input.h"
#include "ui/message_popup.h"
#include "units/orders/new_orders.h"
#include "units/unit_life.h"
#include "units/unit_placing.h"
#include "units/unit_queries.h"

// What a lesson does to the interface and the game. An action that names a unit or player who isn't there is left out.

namespace {

using Parameters = const TutorialParameters&;

constexpr int64_t Forever = std::numeric_limits<int32_t>::max();

Unit* UnitOf(Parameters parameters, size_t i) {
    Unit* unit = FindUnitByUID(uint32_t(parameters.Number(i)));
    if (!unit) LogWarning("The lesson names the unit %s, which isn't there\n", parameters.Text(i).c_str());
    return unit;
}

int PlayerOf(Parameters parameters, size_t i) {
    const int64_t player = parameters.Number(i);
    if (player >= 0 && player < PlayerCount) return int(player);
    LogWarning("The lesson names the player %s, who isn't there\n", parameters.Text(i).c_str());
    return -1;
}

void BlockKey(Parameters parameters, bool blocked) {
    const int key = FindKeyCodeByName(parameters.Text(0).c_str());
    if (key > 0 && key < KeySlotCount) Input.keyBlocked[key] = blocked;
}

void SetSpeed(int64_t speed) {
    if (speed == 0 && !IsPlayerPausing(LocalPlayer)) RequestPause(false);
    if (speed >= 1 && speed <= SpeedDial::Steps) RequestGameSpeed(int(speed));
}

// ---- Highlights ----

void Highlight(MapHighlight highlight) { CurrentMap->Highlights.insert(CurrentMap->Highlights.begin(), highlight); }

void HighlightUnit(Unit& unit) {
    constexpr float RadiusInDrawSizes = 4;
    const bool atLastSeen = LocalPlayer >= 0 && !unit.Visibility[LocalPlayer].vis && unit.Visibility[LocalPlayer].ghost;
    Highlight(NewUnitHighlight(unit, atLastSeen, unit.Type->DrawSize * RadiusInDrawSizes * CurrentMap->UnitScaling,
                               UITick + Forever));
}

// [#variable] x y [radius [ticks]]
void HighlightPosition(Parameters parameters) {
    constexpr float UsualRadius = 50;
    const size_t first = parameters.Text(0).starts_with('#');
    const GlobePoint place(float(parameters.Real(first)), float(parameters.Real(first + 1)));
    const auto radius = float(parameters.Real(first + 2));
    const int64_t ticks = parameters.Number(first + 3);
    Highlight(NewPlaceHighlight(place, radius > 0 ? radius : UsualRadius, UITick + (ticks > 0 ? ticks : Forever)));
    if (first) SetTutorialVariable(parameters.Text(0), CurrentMap->Highlights.front().id);
}

void ClearHighlight(int64_t id) {
    for (MapHighlight& highlight : CurrentMap->Highlights)
        if (highlight.id == id) highlight.endTime = UITick - 1;
}

// ---- Units ----

// #variable x y "type" owner
void AddUnit(Parameters parameters) {
    UnitType* type = FindUnitTypeByName(parameters.Text(3), true);
    const int owner = PlayerOf(parameters, 4);
    if (owner < 0) return SetTutorialVariable(parameters.Text(0), 0);
    Unit* unit = NewUnit(type, owner, nullptr);
    PrepareUnitWithoutReserve(*unit, nullptr, float(parameters.Real(1)), float(parameters.Real(2)));
    LastCreatedGroupLeader = nullptr;
    RequestCreateGroup(*unit, {});
    SetTutorialVariable(parameters.Text(0), int32_t((LastCreatedGroupLeader ? LastCreatedGroupLeader : unit)->UID));
    FreeUnit(unit);
}

void ForceAttack(Unit* attacker, Unit* target) {
    if (!attacker || !target) return;
    GiveOrder(*attacker, InitUnitOrder(otAttack, target->Position, target), true);
    const OrderKind kind = GetStateSwitchOrder(*attacker->Type, AttackShift);
    if (kind == otNone || HasOrderOfKind(*attacker, kind)) return;
    UnitOrder change = InitUnitOrder(kind, attacker->Position);
    change.compl_ = GetStateSwitchTime(*attacker->Type, kind);
    GiveOrder(*attacker, change, true);
}

void SetAttacker(int player, int attacker) {
    if (AIStrategy* strategy = player >= 0 && attacker >= 0 ? GetStrategy(player) : nullptr)
        NationOf(*strategy).AttackersBitscale.Add(attacker);
}

// ---- Offers ----

void Submit(const DiplomaticOffer& offer, const std::string& variable) {
    SetTutorialVariable(variable, GetNextOfferId());
    SubmitOffer(offer, SubmitNewOffer);
}

void MakeCounterOffer(Parameters parameters) {
    const OfferRef answered = FindOfferById(int(parameters.Number(1)));
    if (!answered) return;
    const DiplomaticOffer answer = ::MakeCounterOffer(*answered);
    SubmitOffer(*answered, CounterOffer);
    Submit(answer, parameters.Text(0));
}

// Behind the offer's id: the kind, its value, and a count. False for an item that can't be.
bool ParseTutorialOfferItem(Parameters parameters, OfferItem& item) {
    item = {int32_t(parameters.Number(1)), -1};
    const std::string name = parameters.Text(2);
    switch (item.type) {
        case OfferCooperationAgreement:
        case OfferWar:
        case OfferContributions:
            item.value = int32_t(parameters.Number(2));
            return parameters.Count() > 2;
        case OfferTerritory:
            if (const Region* region = FindRegionByName(name.c_str())) item.value = region->Index;
            break;
        case OfferTechnology:
            if (const Technology* technology = FindTechnologyByName(name, false)) item.value = technology->uid;
            break;
        case OfferHardware:
            if (const UnitType* type = FindUnitTypeByName(name, false))
                item.value = PackUnitTypeCount(GetGlobalTypeIndex(*type),
                                               parameters.Count() > 3 ? int(parameters.Number(3)) : 1);
            break;
        default:
            return parameters.Count() > 1 && item.type >= 0 && item.type < OfferItemTypes;
    }
    return item.value >= 0;
}

}  // namespace

void RunTutorialGameAction(TutorialAction action, const TutorialParameters& parameters) {
    using Action = TutorialAction;
    switch (action) {
        case Action::DisableAllKeys:
            return BlockAllKeys();
        case Action::EnableAllKeys:
            return UnblockAllKeys();
        case Action::DisableKey:
        case Action::EnableKey:
            return BlockKey(parameters, action == Action::DisableKey);
        case Action::AllowKeyboard:
            MessagePopupState.keysPass = parameters.Number(0) != 0;
            return;
        case Action::WindowPosition:
            MessagePopupState.anchor = int(parameters.Number(0));
            return;
        case Action::WindowSize:
            MessagePopupState.sizeKind = int(parameters.Number(0));
            return;
        case Action::HighlightUnit:
            if (Unit* unit = UnitOf(parameters, 0)) HighlightUnit(*unit);
            return;
        case Action::HighlightPosition:
            return HighlightPosition(parameters);
        case Action::ClearHighlight:
            return ClearHighlight(parameters.Number(0));
        case Action::ClearHighlights:
            return CurrentMap->Highlights.clear();
        case Action::CenterUnit:
        case Action::Focus:
            if (const Unit* unit = UnitOf(parameters, 0)) FocusViewOnUnit(*unit, true);
            return;
        case Action::JournalCode:
            return SendEventFilter(LocalPlayer, int(parameters.Number(0)), parameters.Number(1) != 0, false);
        case Action::Load:
            NextTutorialMission = parameters.Text(0);
            [[fallthrough]];
        case Action::Finish:
            GameEndState = GameWon;
            return;
        case Action::SetGameSpeed:
            return SetSpeed(parameters.Number(0));
        case Action::SkipTime:
            Session.AllowedTick = Session.AllowedTick + parameters.Number(0);
            return;
        case Action::AddUnit:
            return AddUnit(parameters);
        case Action::KillUnit:
            if (Unit* unit = UnitOf(parameters, 0)) RequestDestroy(*unit);
            return;
        case Action::ForceAttack:
            return ForceAttack(UnitOf(parameters, 0), UnitOf(parameters, 1));
        case Action::AIAttack:
            return SetAttacker(PlayerOf(parameters, 0), PlayerOf(parameters, 1));
        case Action::SetAIDecisionMode:
            CurrentDiplomacyOverride = int32_t(parameters.Number(0));
            return;
        case Action::CreateOffer:
            return Submit(MakeOffer(PlayerOf(parameters, 1), PlayerOf(parameters, 2), {}, {}), parameters.Text(0));
        case Action::MakeCounterOffer:
            return MakeCounterOffer(parameters);
        case Action::AddRequest:
        case Action::AddOffer:
            if (OfferItem item; ParseTutorialOfferItem(parameters, item))
                AddOfferItem(int(parameters.Number(0)), item, action == Action::AddRequest);
            return;
        case Action::Nothing:
            return;
        default:
            FatalError("Wrong Tutorial Action.\n");
    }
}
