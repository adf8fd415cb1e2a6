#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "net/messages/message_form.h"
#include "state/technology.h"

// How a nation divides its output.
struct DivideOutput {
    static constexpr GameMessageId Id = ID_SET_AP_SPLIT;
    int player = 0;
    std::array<float, 3> shares{};  // of production, espionage and science

    void Form(MessageForm& form) {
        form.Speaker(player);
        for (float& share : shares) form.Share(share);
    }
    void Apply();
    void Answer(const MessageSender& sender);
};

struct ChooseEspionage {
    static constexpr GameMessageId Id = ID_ESPIONAGE_SETTINGS;
    int player = 0;
    PlayerSet targets{};
    uint8_t kinds = 0;
    Technology* wanted = nullptr;

    void Form(MessageForm& form) {
        form.Speaker(player);
        form(targets, kinds);
        form.Maybe(wanted);
    }
    void Apply();
    void Answer(const MessageSender& sender);
};

// What a nation's spies have found out, or what it learns of the target from another player who knows it.
struct Intelligence {
    static constexpr GameMessageId Id = ID_INTELLIGENCE_UPDATE;
    int receiver = 0;
    int target = 0;
    uint8_t kind = 0;
    UnitType* type = nullptr;
    Technology* technology = nullptr;
    int source = -1;

    void Form(MessageForm& form);
    void Apply();
    void Answer(const MessageSender& sender);
};

// A nation's queue of research, with how far each technology on the way has come.
struct ResearchQueue {
    static constexpr GameMessageId Id = ID_RESEARCH_UPDATE;
    int player = 0;
    std::vector<Technology*> queue{};
    std::vector<TechnologyLink> progress{};  // only read: the world tells it

    void Form(MessageForm& form);
    void Apply();
    void Answer(const MessageSender& sender);
    bool Allows(int sender);
};

struct TargetDefcon {
    static constexpr GameMessageId Id = ID_SET_TARGET_DEFCON;
    int player = 0;
    uint8_t level = 0;

    void Form(MessageForm& form) {
        form.Speaker(player);
        form(level);
    }
    void Apply();
    void Answer(const MessageSender& sender);
};

// What the player set in the current world becomes true in all.
void RequestAPSplit(int player);
void RequestEspionageSettings();
void RequestLocalResearchUpdate();
void RequestTargetDefcon(int level);
void RequestShareIntelligence(int receiver, int target, int kind, int source);
