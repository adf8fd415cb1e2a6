#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "core/expressions/expression.h"
#include "core/memory/deep_ptr.h"
#include "net/messages/message_form.h"

struct ScriptVariable;

// What scripts changed in the head world. The player is the one whose script it is.

struct StatementsChange {
    static constexpr GameMessageId Id = ID_SCRIPT_STATE;
    int player = 0;
    std::vector<uint8_t> changes{};  // in a form of their own

    void Form(MessageForm& form);
    void Apply();
};

struct VariableChanges {
    static constexpr GameMessageId Id = ID_SCRIPT_SET_VARIABLE;
    int player = 0;
    int32_t slot = 0;
    ExprValue value{};

    void Form(MessageForm& form);
    void Apply();
};

struct VariableIsReleased {
    static constexpr GameMessageId Id = ID_SCRIPT_VARIABLE_REFS;
    int player = 0;
    int32_t slot = 0;
    int32_t references = 0;  // that are left; with none the slot is free

    void Form(MessageForm& form) {
        form.Player(player);
        form(slot, references);
    }
    void Apply();
};

struct VariablesCome {
    static constexpr GameMessageId Id = ID_SCRIPT_ADD_VARIABLES;
    struct Addition {
        DeepPtr<ScriptVariable> variable;
        int32_t slot = 0;
        int32_t references = 0;
    };
    int player = 0;
    std::vector<Addition> variables{};

    void Form(MessageForm& form);
    void Apply();
};

// An action that every process carries out, by its kind.
struct ScriptActs {
    static constexpr GameMessageId Id = ID_SCRIPT_ACTION;
    uint8_t action = 0;  // ScriptAction
    // Of a mission, what changes about it and the new value. Of a message, its text; without one the shown message
    // goes.
    std::string text{};
    uint8_t change = 0;
    bool dims = false;
    bool withoutOK = false;
    uint8_t position = 0;
    uint8_t justification = 0;
    std::string portrait{};
    // Of a computer player.
    int player = 0;
    int32_t value = 0;
    int32_t second = 0;

    void Form(MessageForm& form);
    void Apply();
};

// Units rest or go on, or computer players: all of them or one activity.
struct SuspensionChange {
    static constexpr GameMessageId Id = ID_SCRIPT_SUSPEND;
    std::vector<Unit*> units{};
    SlimPlayerSet players{};
    bool suspended = false;
    uint8_t activity = 0;  // the kind of the statement's value, 0 for all

    void Form(MessageForm& form);
    void Apply();
};

struct MissileAvailability {
    static constexpr GameMessageId Id = ID_SCRIPT_FLAGS;
    MissileType* type = nullptr;
    SlimPlayerSet players{};
    bool disabled = false;

    void Form(MessageForm& form) { form(type, players, disabled); }
    void Apply();
};
