#pragma once

#include <vector>

#include "core/geometry/globe.h"
#include "net/messages/message_form.h"

// New units. In the head world the unit itself enters; elsewhere a copy of it comes back with the message, and waits
// for its turn.

struct UnitComes {
    static constexpr GameMessageId Id = ID_CREATE_UNIT;
    bool counted = false;  // it answers one of the requests that the player has in flight
    Unit* unit = nullptr;
    Unit* host = nullptr;  // aboard which it appears

    void Form(MessageForm& form);
    void Apply();
    void Answer(const MessageSender& sender);
};

// One with others that follow it.
struct UnitGroupComes {
    static constexpr GameMessageId Id = ID_CREATE_UNIT_GROUP;
    Unit* unit = nullptr;
    std::vector<Unit*> companions{};

    void Form(MessageForm& form);
    void Apply();
    void Answer(const MessageSender& sender);
};

// One that was taken apart stands on the map again.
struct UnitDeploys {
    static constexpr GameMessageId Id = ID_UNIT_DEPLOY;
    Unit* unit = nullptr;
    GlobePoint place{};
    Vec3 heading{0, 0, 0};
    Vec3 targetHeading{0, 0, 0};

    void Form(MessageForm& form) {
        form.Speaker(unit);
        form.Direction(place);
        form(heading, targetHeading);
    }
    void Apply();
    void Answer(const MessageSender& sender);
    bool Allows(int player) const;
};

// A counted request is one of those in flight of the player.
void RequestCreate(Unit& unit, Unit* host, bool counted);
void RequestCreateGroup(Unit& leader, const std::vector<Unit*>& companions);
void RequestDeploy(Unit& unit);

// Came with messages since somebody last looked; whoever asked for a unit takes it from here.
extern std::vector<Unit*> RecentlyCreatedUnits;
// The leader of the last group that entered the head world.
extern Unit* LastCreatedGroupLeader;
