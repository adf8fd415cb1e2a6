#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "core/geometry/vector_math.h"
#include "net/messages/message_form.h"
#include "state/units/order.h"

// Which of a unit's patrols fly, a bit each.
struct EnablePatrols {
    static constexpr GameMessageId Id = ID_UNIT_PATROL_ENABLED_STATE;
    Unit* unit = nullptr;
    uint8_t patrols = 0;

    void Form(MessageForm& form) {
        form.Speaker(unit);
        form(patrols);
    }
    void Apply();
    void Answer(const MessageSender& sender);
};

struct SetPatrolPoints {
    static constexpr GameMessageId Id = ID_UNIT_SET_PATROL_POINTS;
    Unit* unit = nullptr;
    PatrolPointList points{};

    void Form(MessageForm& form) {
        form(unit);
        form.Several<uint16_t>(points, [&](PatrolPoint& patrol) { form.Direction(patrol.point); });
    }
    void Apply();
};

// One that is wished for behind the unit's orders, or none any more. The answer names all.
struct WishPatrolPoint {
    static constexpr GameMessageId Id = ID_UNIT_SET_PATROL_POINTS;
    Unit* unit = nullptr;
    bool none = false;
    Vec3 point{1, 0, 0};

    void Form(MessageForm& form) {
        form.Speaker(unit);
        form(none);
        if (!none) form(point);
    }
    bool Allows(int) const { return IsUnitVector(point); }
    void Answer(const MessageSender& sender);
};

// What the unit does by itself, a bit each.
struct SetAutoFlags {
    static constexpr GameMessageId Id = ID_UNIT_SET_AUTO_STATE;
    Unit* unit = nullptr;
    uint8_t flags = 0;

    void Form(MessageForm& form) {
        form.Speaker(unit);
        form(flags);
    }
    void Apply();
    void Answer(const MessageSender& sender);
};

struct SetUnitState {
    static constexpr GameMessageId Id = ID_UNIT_UPDATE_STATE;
    static constexpr const char* NameInLog = "HandleUnitUpdateStateRequest";
    Unit* unit = nullptr;
    uint8_t state = 0;

    void Form(MessageForm& form) {
        form.Speaker(unit);
        form(state);
    }
    void Apply();
    void Answer(const MessageSender& sender);
    bool Allows(int player);
};

struct TurnIntoType {
    static constexpr GameMessageId Id = ID_UNIT_CHANGE_TYPE;
    Unit* unit = nullptr;
    UnitType* type = nullptr;

    void Form(MessageForm& form);
    void Apply();
};

struct NameUnit {
    static constexpr GameMessageId Id = ID_UNIT_SET_NAME;
    Unit* unit = nullptr;
    std::string name{};

    void Form(MessageForm& form);
    void Apply();
    void Answer(const MessageSender& sender);
};

void RequestPatrolEnabled(Unit& unit, uint8_t patrols);
void RequestPatrolPoints(Unit& unit, const GlobePoint* point);  // null takes them away
void RequestStateUpdate(Unit& unit);                            // the state that it has in the current world
void RequestSetName(Unit& unit);                                // likewise its name
