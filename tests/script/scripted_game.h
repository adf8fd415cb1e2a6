#pragma once

#include <gmock/gmock.h>

#include "headless_game.h"
#include "script/player_events.h"
#include "script/script_context.h"
#include "session/head_world.h"
#include "ui/message_popup.h"

// The small map, whose players get their scripts from the test. Gallia is the human player; the others rest.
class ScriptedGame : public HeadlessGame {
  public:
    enum { Gallia, Adria, Anatolia, NileLeague };

    ScriptedGame() { map->AIDisabled = true; }
    ~ScriptedGame() { CloseMessagePopup(); }

    // In both worlds, in place of the one before. Gives the errors.
    static std::string TryLoad(const std::string& text, int player = Gallia) {
        try {
            GuardedLoad guard;
            Parser reader = Parser::FromText(text, "test.txt");
            reader.MatchKeyword("EVENTS");
            ReadPlayerEvents(referenceWorld->players[player], reader, player);
            ResolveAllScriptNames();
        } catch (const DataError& error) {
            ResetPlayerEvents(referenceWorld->players[player]);
            return error.what();
        }
        CopyHeadWorldAnew();
        return {};
    }
    static void Load(const std::string& text, int player = Gallia) { EXPECT_EQ(TryLoad(text, player), ""); }

    static void CopyHeadWorldAnew() {
        headWorld->tick++;  // so that it counts as ahead
        Session.AllowedTick = referenceWorld->tick;
        RollbackHeadWorld(referenceWorld->tick);
    }

    // Until the reference world has seen all that the head world has so far, and so many ticks more.
    static void Run(int ticks = 2) { RunTo(headWorld->tick + ticks); }

    // As scripts write it, in the reference world: what is there has come by messages.
    static std::string Value(const std::string& name, int player = Gallia) {
        const ScriptContext* script = FindScriptContext(player);
        for (size_t i = 0; script && i < script->Defines.size(); i++)
            if (script->Defines[i].Name == name) return ExprNode(script->Variables.Find(i + 1)->Value).Text();
        return "no variable " + name;
    }

    static std::string Text(int player = Gallia) { return GetScriptText(GetScriptContext(player)); }

    static std::vector<Unit*> UnitsOf(int owner, const std::string& type = "",
                                      const WorldState* world = referenceWorld) {
        std::vector<Unit*> units;
        for (const UnitNode& node : world->units)
            if (node.unit->Owner == owner && (type.empty() || node.unit->Type->Name == type))
                units.push_back(node.unit);
        return units;
    }
};
