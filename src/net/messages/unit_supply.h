/*
 * Defines the messages that choose a unit's weapons, refill it or its stores and switch missiles
 * on or off. Form hands the fields to a MessageForm one after another, so the order of its calls
 * is the order of the fields in the message and has to be the same in every process. The unit goes
 * in through Speaker, and so does the player where a whole type is meant. The Request functions at
 * the end take the live objects that such a message names.
 */
#pragma once

#include <cstdint>

#include "net/messages/message_form.h"

struct WeaponConfig;

// What a unit carries and fires. A counted request is one of those in flight of the player.

struct ChooseWeapons {
    static constexpr GameMessageId Id = ID_UNIT_SET_WEAPON_CONFIG;
    static constexpr const char* NameInLog = "HandleUnitSetWeaponConfigRequest";
    bool counted = false;
    Unit* unit = nullptr;
    UnitType* guests = nullptr;  // that arm for it, null: the unit itself
    uint8_t config = 0;          // its number in the type

    void Form(MessageForm& form) {
        form(counted);
        form.Speaker(unit);
        // Null has a meaning of its own here, the unit itself, so this pointer goes through
        // IfKnown and not as a plain field.
        form.IfKnown(guests);
        form(config);
    }
    void Apply();
    void Answer(const MessageSender& sender);
    bool Allows(int player) const;
};

struct RefillStores {
    static constexpr GameMessageId Id = ID_UNIT_REFILL_STORAGE;
    static constexpr const char* NameInLog = "HandleUnitRefillStorageRequest";
    bool counted = false;
    Unit* unit = nullptr;

    void Form(MessageForm& form) {
        form(counted);
        form.Speaker(unit);
    }
    void Arrive();
    void Apply();
    void Answer(const MessageSender& sender);
    bool Allows(int player) const;
};

// Has no counted flag, unlike the two requests above, so it can't be marked as one in flight.
struct RefillUnit {
    static constexpr GameMessageId Id = ID_UNIT_REFILL;
    static constexpr const char* NameInLog = "HandleUnitRefillRequest";
    Unit* unit = nullptr;
    bool mode = false;
    bool refreshDisplay = false;

    void Form(MessageForm& form) {
        form.Speaker(unit);
        form(mode, refreshDisplay);
    }
    void Apply();
    void Answer(const MessageSender& sender);
    bool Allows(int player) const;
};

// Concerns one unit that exists already. The default for a type goes by EnableMissileOfType, where
// the player is the speaker because there is no unit to name.
struct EnableMissile {
    static constexpr GameMessageId Id = ID_SWITCH_MISSILE;
    Unit* unit = nullptr;
    MissileType* missile = nullptr;
    bool on = false;

    void Form(MessageForm& form) {
        form.Speaker(unit);
        form(missile, on);
    }
    void Apply();
    void Answer(const MessageSender& sender);
};

// Whether new units of the type carry the missiles switched on.
struct EnableMissileOfType {
    static constexpr GameMessageId Id = ID_SET_DEFAULT_MISSILE;
    int player = 0;
    UnitType* unitType = nullptr;
    MissileType* missile = nullptr;
    bool on = false;

    void Form(MessageForm& form) {
        form.Speaker(player);
        form(unitType, missile, on);
    }
    void Apply();
    void Answer(const MessageSender& sender);
};

// The configuration comes as a pointer, but the message has 8 bits for its number, so only the
// numbers 0 to 255 can be named.
void RequestUnitWeaponConfig(Unit& unit, UnitType* hostedType, WeaponConfig* config, bool counted = false);
void RequestRefillStorage(Unit& unit, bool counted = false);
void RequestRefill(Unit& unit, bool mode, bool refreshDisplay);
void RequestDefaultMissile(int player, UnitType& unitType, MissileType& missileType, bool on);
