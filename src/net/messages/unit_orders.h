#pragma once

#include <cstdint>
#include <memory>

#include "core/geometry/globe.h"
#include "net/messages/message_form.h"
#include "state/units/order.h"
#include "state/units/route.h"
#include "state/units/unit_visibility.h"

// What a unit does and where it stands. Who says it names the unit alone, which tells all the rest.

struct UnitOrders {
    static constexpr GameMessageId Id = ID_UNIT_SET_ORDER;
    static constexpr const char* NameInLog = "HandleUnitOrderRequest";
    Unit* unit = nullptr;
    bool forgetsAttackers = false;
    const OrderList* wanted = nullptr;  // what is written; without, the unit's own list
    OrderList orders{};                 // what was read
    GlobePoint place{};
    Vec3 heading{0, 0, 0};
    Vec3 targetHeading{0, 0, 0};
    int64_t tick = 0;  // of the world that says it

    void Form(MessageForm& form);
    void Apply();
    void Answer(const MessageSender& sender);
    bool Allows(int player);
};

struct UnitPath {
    static constexpr GameMessageId Id = ID_UNIT_SET_PATH;
    Unit* unit = nullptr;
    std::unique_ptr<Route> route{};

    void Form(MessageForm& form);
    void Apply();
};

struct UnitPathAndOrders {
    static constexpr GameMessageId Id = ID_UNIT_SET_PATH_AND_ORDER;
    Unit* unit = nullptr;
    uint8_t state = 0;
    OrderList orders{};
    UnitRefList attackers{};
    std::unique_ptr<Route> route{};
    GlobePoint place{};
    Vec3 heading{0, 0, 1};
    Vec3 targetHeading{0, 0, 1};
    float rangeLeft = 0;
    float attackReadiness = 0;
    float satelliteProgress = 0;
    Vec3 satelliteVector{0, 0, 1};

    void Form(MessageForm& form);
    void Apply();
};

// These become the unit's orders in every world. Its own list stays until the answer comes.
void RequestUnitOrder(Unit& unit, const OrderList& wanted, bool forgetLastAttacked);
void SendUnitPath(Unit& unit);  // the route alone

// The same in snapshots and for new units. Ages count from the tick. The reader keeps the ids of others.
void WriteMovementState(const Unit& unit, BitStream& stream, bool withRangeLeft, bool withAttackReadiness,
                        bool withUid);
void ReadMovementState(Unit& unit, BitStream& stream, bool withUid, int64_t tick);
