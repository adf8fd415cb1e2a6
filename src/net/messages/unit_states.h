/*
 * Records of what happens to a single unit: its end, boarding and leaving a host, its attackers,
 * shots, beams, health and settings. Form names the fields once for writing and reading alike, so
 * their order there is the layout of the message. Apply carries a record out in a world. Records
 * that also have an Answer can be asked for by other worlds, and Allows, where there is one,
 * judges such a wish by the player.
 */
#pragma once

#include <cstdint>

#include "core/geometry/globe.h"
#include "net/messages/message_form.h"
#include "state/units/unit.h"

struct WeaponConfig;

// What the head world changed about a unit.

struct UnitEnds {
    static constexpr GameMessageId Id = ID_UNIT_DESTROY;
    Unit* lost = nullptr;
    Unit* destroyer = nullptr;

    void Form(MessageForm& form) {
        form.Speaker(lost);
        form.IfKnown(destroyer);
    }
    bool Allows(int player) const;
    void Apply();
    void Answer(const MessageSender& sender);
};

// The unit comes out at a place of its own, so position and both headings travel along with the
// two units.
struct GuestLeaves {
    static constexpr GameMessageId Id = ID_UNIT_LEAVE_HOST;
    Unit* unit = nullptr;  // the host
    Unit* guest = nullptr;
    GlobePoint place{};
    Vec3 heading{0, 0, 0};
    Vec3 targetHeading{0, 0, 0};
    uint8_t config = 0;  // the number of its weapons

    void Form(MessageForm& form) {
        form(unit, guest);
        form.Direction(place);
        form(heading, targetHeading, config);
    }
    void Apply();
};

struct ComeAboard {
    static constexpr GameMessageId Id = ID_UNIT_ENTER_HOST;
    Unit* host = nullptr;
    Unit* unit = nullptr;

    void Form(MessageForm& form) { form(host, unit); }
    void Apply();
};

// The host has to come first in the form: a reader learns from it whether ontoMap follows. With a
// host the flag is not sent and keeps its false.
struct MoveToHost {
    static constexpr GameMessageId Id = ID_UNIT_CHANGE_HOST;
    Unit* unit = nullptr;
    Unit* host = nullptr;  // none any more: it may appear on the map
    bool ontoMap = false;

    void Form(MessageForm& form) {
        form(unit);
        form.Maybe(host);
        if (!host) form(ontoMap);
    }
    void Apply();
};

struct UnitDelays {
    static constexpr GameMessageId Id = ID_UNIT_UPDATE_DELAYS;
    Unit* unit = nullptr;
    WeaponDelayList delays{};

    void Form(MessageForm& form);
    void Apply();
};

struct LastAttackers {
    static constexpr GameMessageId Id = ID_UNIT_UPDATE_LAST_ATTACKED;
    Unit* unit = nullptr;
    UnitRefList attackers{};  // with the ticks of their attacks

    void Form(MessageForm& form);
    bool Allows(int player) const;
    void Apply();
    void Answer(const MessageSender& sender);
};

// The unit that hosts the missile fires it.
struct FireMissile {
    static constexpr GameMessageId Id = ID_UNIT_FIRE;
    // The highest value of the byte means that there is none, which leaves 0 to 254 for real
    // variants and launch points.
    static constexpr uint8_t None = 255;
    uint8_t weapon = 0;
    uint8_t variant = None;  // of its trajectory
    uint8_t launchPoint = None;
    Unit* missile = nullptr;  // a new one, which waits among those that are to be launched
    Unit* unit = nullptr;     // not said

    void Form(MessageForm& form);
    void Apply();
};

// Aims at a unit or at a place; the place counts where target is null.
struct StartBeam {
    static constexpr GameMessageId Id = ID_BEAM_START;
    Unit* unit = nullptr;
    Unit* target = nullptr;  // or a place
    GlobePoint place{};
    MissileType* type = nullptr;
    int32_t weapon = 0;
    float delay = 0;
    uint8_t launchPoint = 0;

    void Form(MessageForm& form);
    void Apply();
};

struct KnownPosition {
    static constexpr GameMessageId Id = ID_UNIT_SET_KNOWN_POSITION;
    Unit* unit = nullptr;
    int player = 0;
    GlobePoint place{};

    void Form(MessageForm& form) {
        form(unit);
        form.Player(player);
        form.Place(place);
    }
    void Apply();
    void Answer(const MessageSender& sender);
};

// The checked weapons that it is in range of.
struct InRangeChange {
    static constexpr GameMessageId Id = ID_IN_RANGE_CHANGE;
    Unit* unit = nullptr;
    int32_t enemies = 0;
    int32_t allies = 0;

    void Form(MessageForm& form) { form(unit, enemies, allies); }
    void Apply();
};

struct BlockerChange {
    static constexpr GameMessageId Id = ID_BLOCKER_CHANGE;
    Unit* unit = nullptr;
    Unit* blocker = nullptr;
    bool stands = false;

    void Form(MessageForm& form) {
        form(unit);
        form.IfKnown(blocker);
        form(stands);
    }
    void Apply();
};

// At full health the power is left out, and a reader keeps the 0 from the initializer. So full has
// to be looked at before power, or an unharmed unit would seem to have none.
struct UnitHealth {
    static constexpr GameMessageId Id = ID_UNIT_UPDATE_HEALTH;
    Unit* unit = nullptr;
    bool full = false;
    float power = 0;

    void Form(MessageForm& form) {
        form(unit, full);
        if (!full) form(power);
    }
    void Apply();
};

struct MissileEngagement {
    static constexpr GameMessageId Id = ID_UNIT_MISSILE_SETTING;
    Unit* unit = nullptr;
    MissileType* type = nullptr;
    int32_t mode = 0;

    void Form(MessageForm& form) {
        form(unit);
        form.IfKnown(type);
        form(mode);
    }
    void Apply();
};

// Takes the weapon configuration itself, while GuestLeaves carries only its number, in one byte.
void SendUnitLeaveHost(Unit& host, Unit& unit, WeaponConfig* config);
// The indices are ints here but single bytes in FireMissile, where 255 is taken by None.
void SendUnitFire(Unit& launcher, Unit& missile, int missileIndex, int trajectoryVariant, int launchPoint);
void SendHealth(Unit& unit);

// Also asked for from other worlds.
void RequestDestroy(Unit& unit);
void RequestForgettingAttackers(Unit& unit);
void RequestKnownPosition(Unit& unit, int player, const GlobePoint& point);
