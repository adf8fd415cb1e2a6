#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "script/script_statement.h"

class BitStream;
class Parser;

// A player's script, as it is stored and copied with a world.
struct Script {
    int32_t Player = -1;
    std::vector<ScriptVariable> Defines;  // as they were declared; their values stand in the first slots
    std::vector<ScriptBlock> Blocks;
    std::vector<std::string> UsedFiles;  // the USE directives as they were written
    StatementList Statements;
    VariableArray Variables;
    int32_t NextStatementId = 1;

    bool IsEmpty() const { return Statements.empty() && Blocks.empty() && Defines.empty(); }
    int FindBlock(std::string_view name) const;  // its position or -1; the last of a name, whatever the letter case
    // They count as new to the other worlds.
    void Insert(StatementList& list, StatementList::iterator before, StatementList statements);
    // Frees the variables of block calls that no statement names any more.
    void CountVariableReferences();
    void ResolveNames();
};

// The script with what it needs while it runs.
struct ScriptContext : Script {
    // Where the statement stands that is being matched or executed. What its block calls leave waiting goes before it.
    struct Place {
        StatementList* list = nullptr;
        StatementList::iterator statement;
    };

    explicit ScriptContext(int player) { Player = player; }
    explicit ScriptContext(Script script) : Script(std::move(script)) {}
    // For another world, which knows all of it.
    ScriptContext(const ScriptContext& other);

    Place Current;
    std::vector<StatementList*> CallLists;  // the statements of the blocks that run
    int32_t Activity = 0;                   // how many runs and deliveries are under way
    int32_t LoopIndex = 0;
    int64_t Splices = 0;      // counts the times that statements were left waiting
    size_t BytesHandled = 0;  // since it was last measured
    int32_t TimesCutShort = 0;
    int64_t NewsTold = 0;  // in bytes, on a scale that goes on with the ticks

    void Run();  // one pass, which executes what is due
    void Splice(StatementList waiting);
    // Statements are for computer players, for human ones, or for both.
    bool Applies(const ScriptStatement& statement) const;

    // What it tells stays in the memory of all players, and in each replay. False when that has become too much.
    bool MayTell(size_t bytes);
    // One that holds up the game again and again, or has grown beyond all use, ends here, and the game goes on.
    void EndIfHopeless();
    // Tells the other worlds what has changed, and drops the dead.
    void SendStateChanges();
    void ApplyStateMessage(BitStream& stream);

  private:
    size_t CountBytes();
};

// Of the current world; a player without a script gets an empty one.
ScriptContext& GetScriptContext(int player);
ScriptContext* FindScriptContext(int player);  // null without one

// ---- Forms ----

// Behind the word EVENTS. Errors are reported together as one of the reader's file, and leave the script empty.
Script LoadScriptContext(Parser& reader, int player);
// For EXECUTE FILE: statements that may name what the script defines. False after errors.
bool ReadScriptFileBlock(const char* file, const Script& script, ScriptBlock& block);
std::string GetScriptText(const Script& script);

void WriteScriptBits(const Script& script, BitStream& stream);
bool ReadScriptBits(Script& script, BitStream& stream);  // false for a damaged stream
void WriteStatementBits(const ScriptStatement& statement, BitStream& stream);
bool ReadStatementBits(ScriptStatement& statement, BitStream& stream);
