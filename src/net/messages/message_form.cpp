#include "net/messages/message_form.h"

#include "core/geometry/globe.h"
#include "core/text/text.h"
#include "core/threads/world_slot.h"
#include "rules/missiles/missile_type.h"
#include "rules/technologies/registry.h"
#include "rules/technologies/research.h"
#include "rules/units/unit_type.h"
#include "state/missile_list.h"
#include "state/player.h"
#include "state/unit_type_list.h"
#include "state/units/unit.h"
#include "state/units/unit_ids.h"
#include "state/units/unit_lookup.h"
#include "state/world_state.h"

namespace {

// By its number; 0 is none.
template <class Thing>
void ExchangeId(BitExchange& form, Thing*& thing, Thing* (*find)(int32_t)) {
    int32_t id = thing ? thing->Id : 0;
    form(id);
    if (!form.Writing()) thing = id ? find(id) : nullptr;
}

}  // namespace

bool IsRequest() { return !InHeadWorld(); }

Unit* MessageForm::Find(uint32_t uid) const { return m_glances ? FindUnitByUID(uid) : FindMessageUnit(uid, m_id); }

// Nobody speaks for a unit without owner.
void MessageForm::Speaker(Unit*& unit) {
    (*this)(unit);
    if (Writing()) return;
    m_speaker = !unit ? UnknownSpeaker : unit->Owner >= 0 ? unit->Owner : MaxPlayers;
}

void MessageForm::Speaker(int& player) {
    uint8_t number = static_cast<uint8_t>(player);
    m_form(number);
    if (Writing()) return;
    m_speaker = m_form.Failed() ? UnknownSpeaker : number;
    Require(number < PlayerCount);
    player = number < PlayerCount ? number : 0;
}

// What is no player at all speaks for somebody whom no sender is.
void MessageForm::LongSpeaker(int& player) {
    int32_t number = player;
    m_form(number);
    if (Writing()) return;
    const bool known = !m_form.Failed() && number >= 0 && number < PlayerCount;
    m_speaker = known ? number : MaxPlayers;
    Require(known);
    player = known ? number : 0;
}

void MessageForm::Player(int& player) {
    const int speaker = m_speaker;
    Speaker(player);
    m_speaker = speaker;
}

void MessageForm::SignedByte(int32_t& value) {
    m_form.As<uint8_t>(value);
    value = static_cast<int8_t>(value);
}

void MessageForm::Line(std::string& text, size_t longest) {
    m_form(text);
    if (!Writing()) text = TakeLine(text, longest);
}

void MessageForm::Share(float& part) {
    m_form(part);
    if (!Writing()) Require(part >= 0 && part <= 1);
}

void MessageForm::Tick(int64_t& tick) {
    m_form(tick);
    if (!Writing()) tick = std::clamp<int64_t>(tick, -1, std::numeric_limits<int32_t>::max());
}

void MessageForm::Place(GlobePoint& point) {
    float x = point.mapX, y = point.mapY;
    m_form(x);
    m_form(y);
    if (!Writing()) point.SetFromMapCoords(x, y);
}

void MessageForm::Direction(GlobePoint& point) {
    Vec3 vector = Writing() ? point.vector : Vec3{1, 0, 0};
    m_form(vector);
    if (!Writing()) point.SetFromVector(vector);
}

void MessageForm::operator()(Unit*& unit) {
    uint32_t uid = unit ? unit->UID : 0;
    m_form(uid);
    if (Writing()) return;
    unit = Find(uid);
    Require(unit);
}

void MessageForm::Maybe(Unit*& unit) {
    uint32_t uid = unit ? unit->UID : 0;
    m_form(uid);
    if (Writing()) return;
    unit = uid ? Find(uid) : nullptr;
    Require(unit || !uid);
}

uint32_t MessageForm::IfKnown(Unit*& unit) {
    uint32_t uid = unit ? unit->UID : 0;
    m_form(uid);
    if (!Writing()) unit = uid ? FindUnitByUID(uid) : nullptr;
    return uid;
}

void MessageForm::IfKnown(UnitType*& type) { ExchangeId(m_form, type, FindUnitTypeById); }
void MessageForm::IfKnown(MissileType*& type) { ExchangeId(m_form, type, FindMissileTypeById); }

void MessageForm::operator()(UnitType*& type) {
    IfKnown(type);
    Require(type);
}

void MessageForm::operator()(MissileType*& type) {
    IfKnown(type);
    Require(type);
}

void MessageForm::Either(UnitType*& unitType, MissileType*& missileType) {
    int32_t id = unitType ? unitType->Id : missileType ? missileType->Id : 0;
    m_form(id);
    if (Writing()) return;
    if (IsUnitTypeId(static_cast<uint32_t>(id)))
        unitType = FindUnitTypeById(id);
    else
        missileType = FindMissileTypeById(id);
    Require(unitType || missileType);
}

void MessageForm::Maybe(Technology*& technology) {
    uint16_t uid = technology ? static_cast<uint16_t>(technology->uid) : 0;
    m_form(uid);
    if (Writing()) return;
    technology = uid ? FindTechnologyByUID(uid, false) : nullptr;
    Require(technology || !uid);
}

void MessageForm::operator()(Technology*& technology) {
    Maybe(technology);
    Require(technology);
}

bool MessageForm::IsUnitNext(const Unit* unit) {
    if (Writing()) return unit;
    BitStream& stream = m_form.Stream();
    const size_t place = stream.ReadPosition();
    uint32_t id = 0;
    stream.ReadUInt32(id);
    stream.SetReadPosition(place);
    return IsUnitId(id);
}
