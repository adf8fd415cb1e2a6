/*
 * Keeps the script of each player in the world state, and carries its changes to other copies of
 * it. Statements and variable slots bear marks of what has changed; SendStateChanges turns the
 * marks into messages and clears them, and ApplyStateMessage replays the statements' part on
 * another list in the same order. EndIfHopeless stops a script that grows, lags or tells too much.
 * The functions for player events load and store the script as text or bits, and a player without
 * a script has a null scriptState.
 */
#include "script/script_context.h"

#include <algorithm>

#include "core/files/file.h"
#include "core/log.h"
#include "core/memory/bit_stream.h"
#include "core/text/parser.h"
#include "core/text/text.h"
#include "net/messages/scripts.h"
#include "script/player_events.h"
#include "script/script_steps.h"
#include "state/player.h"
#include "state/snapshot_version.h"
#include "state/world_state.h"
#include "units/traversal.h"
#include "units/unit_queries.h"

namespace {

// Two bits tell four states apart, so the states that are sent must be numbered 0 to 3.
constexpr size_t SyncStateBits = 2;
// Beyond that it can't be saved, or sent to the other worlds.
constexpr size_t LargestScript = size_t{48} << 20, MostStatements = UINT16_MAX;
constexpr int32_t MostTimesCutShort = 100;
// It may tell at once what it has saved, and then so many bytes in each tick.
constexpr int64_t NewsOfATick = 4096, NewsSaved = int64_t{16} << 20;

// Writes one entry for each statement in list order, even for unchanged ones, because the receiver
// walks its own list alongside. EndedUnsent statements are left out of both the count and the
// entries, as an entry for one would put that walk out of step.
void WriteStatementChanges(StatementList& statements, BitStream& stream) {
    auto isKnown = [](const ScriptStatement& statement) { return statement.State != ScriptStatement::EndedUnsent; };
    stream.WriteUInt32(uint32_t(std::ranges::count_if(statements, isKnown)));
    for (ScriptStatement& statement : statements) {
        if (!isKnown(statement)) continue;
        stream.WriteBits(&statement.State, SyncStateBits);
        // Changed and Ended name the old statement by its id, while New and Changed bring a body.
        // ApplyStateMessage must test the same states in the same order.
        if (statement.State == ScriptStatement::Changed || statement.State == ScriptStatement::Ended)
            stream.WriteUInt32(statement.Id);
        if (statement.State == ScriptStatement::New || statement.State == ScriptStatement::Changed)
            WriteStatementBits(statement, stream);
        statement.State = ScriptStatement::Unchanged;
    }
}

void TellVariableChanges(int player, VariableArray& variables) {
    VariablesCome coming{player};
    // New slots from MinRetractableIndex on go in batches, with their index and reference count. A
    // batch is sent when it reaches 65535 variables, and std::exchange leaves an empty one for the
    // same player.
    for (int i = variables.MinRetractableIndex; i < std::ssize(variables.Slots); i++) {
        VariableArray::Slot& slot = variables.Slots[i];
        if (!slot.added) continue;
        coming.variables.push_back({slot.variable, i, slot.references});
        slot.added = slot.changed = false;
        if (coming.variables.size() == UINT16_MAX) Tell(std::exchange(coming, {player}));
    }
    if (!coming.variables.empty()) Tell(std::move(coming));
    // The first loop has cleared the marks of what it told, so nothing goes twice. Left are
    // changed slots, and added ones below MinRetractableIndex; a slot without a variable is told
    // as released.
    for (int i = 0; i < std::ssize(variables.Slots); i++) {
        VariableArray::Slot& slot = variables.Slots[i];
        if (!slot.added && !slot.changed) continue;
        slot.added = slot.changed = false;
        if (slot.variable)
            Tell(VariableChanges{player, i, slot.variable->Value});
        else
            Tell(VariableIsReleased{player, i, 0});
    }
}

// An empty script is stored as null, so FindScriptContext finds none for that player.
void SetScript(PlayerWorldState& state, Script script) {
    state.scriptState = script.IsEmpty() ? nullptr : MakeDeep<ScriptContext>(std::move(script));
}

// Older snapshots don't say which parameters are references; the script that the map brought does.
void RestoreReferenceMarks(Script& script, const Script& loaded) {
    // Blocks are paired by position, and count as the same only if the name and the number of
    // parameters agree too.
    for (size_t i = 0; i < std::min(script.Blocks.size(), loaded.Blocks.size()); i++) {
        ScriptBlock& block = script.Blocks[i];
        const ScriptBlock& known = loaded.Blocks[i];
        if (block.Name == known.Name && block.Parameters.size() == known.Parameters.size())
            block.Parameters = known.Parameters;
    }
}

// Goes down into the elements, so units inside nested lists are stamped as well.
void StampUnits(const ExprValue& value, int slot, int64_t stamp) {
    if (value.type == ScriptVariableType::Unit)
        if (const Unit* unit = value.GetUnit()) StampUnitAndHostChain(*unit, slot, stamp);
    for (const ExprValue& element : value.elements) StampUnits(element, slot, stamp);
}

}  // namespace

// Searches from the end, so of several blocks with the same name the last one wins. Case is
// ignored, and -1 means none.
int Script::FindBlock(std::string_view name) const {
    for (int i = int(Blocks.size()) - 1; i >= 0; i--)
        if (EqualNoCase(Blocks[i].Name, name)) return i;
    return -1;
}

// New ids and the New mark make the next SendStateChanges tell these statements in full. Splicing
// moves the list nodes, so iterators to the statements already in the list stay valid.
void Script::Insert(StatementList& list, StatementList::iterator before, StatementList statements) {
    for (ScriptStatement& statement : statements) {
        statement.Id = NextStatementId++;
        statement.State = ScriptStatement::New;
    }
    list.splice(before, statements);
}

// Walks the whole script, which is slow for a large one. Therefore EndIfHopeless asks for it only
// after BytesHandled has reached LargestScript, and the reset here puts off the next walk until as
// much has been handled again.
size_t ScriptContext::CountBytes() {
    BytesHandled = 0;
    size_t bytes = Statements.size() * sizeof(ScriptStatement);
    for (const VariableArray::Slot& slot : Variables.Slots)
        if (slot.variable) bytes += slot.variable->Value.Bytes();
    ForEachNode(Statements, [&](ExprNode& node) { bytes += sizeof node + node.value.Bytes(); });
    return bytes;
}

void Script::CountVariableReferences() {
    const int end = Variables.LastUsedEmpty();
    if (end == Variables.MinRetractableIndex) return;
    std::vector<int32_t> counts(end);
    ForEachNode(Statements, [&](ExprNode& node) {
        // Variable ids start at 1 and slots at 0, so id 5 is counted for slot 4.
        if (int64_t id = GetVariableId(&node); Variables.IsDynamic(id)) counts[id - 1]++;
    });
    // Slots that nothing refers to are passed on too, with a count of 0.
    for (int slot = Variables.MinRetractableIndex; slot < end; slot++) Variables.ReleaseSlot(slot, counts[slot]);
}

void Script::ResolveNames() {
    for (ScriptStatement& statement : Statements) statement.ResolveNames(Player);
    for (ScriptBlock& block : Blocks)
        for (ScriptStatement& statement : block.Statements) statement.ResolveNames(-1);
}

// Only the Script part is copied, and the context's own members start afresh. The marks are
// cleared so that the copy doesn't tell the changes of the original a second time.
ScriptContext::ScriptContext(const ScriptContext& other) : Script(other) {
    for (ScriptStatement& statement : Statements) statement.State = ScriptStatement::Unchanged;
    for (VariableArray::Slot& slot : Variables.Slots) slot.added = slot.changed = false;
}

bool ScriptContext::Applies(const ScriptStatement& statement) const {
    return PlayerTable[Player].AI ? statement.ForAI : statement.ForPlayer;
}

// Puts the statements in front of the current one while a list is being run, or else at the end of
// the script.
void ScriptContext::Splice(StatementList waiting) {
    if (waiting.empty()) return;
    Splices++;
    if (Current.list)
        Insert(*Current.list, Current.statement, std::move(waiting));
    else
        Insert(Statements, Statements.end(), std::move(waiting));
}

bool ScriptContext::MayTell(size_t bytes) {
    const int64_t most = GetCurrentWorld()->tick * NewsOfATick + NewsSaved;
    // Unused allowance is capped at NewsSaved by lifting NewsTold to what the ticks so far have
    // granted. At tick 1000 that is 4096000 and the limit is 20873216, so a quiet script can tell
    // 16777216 bytes at once. The bytes are counted even when the answer is false.
    NewsTold = std::max(NewsTold, most - NewsSaved) + int64_t(bytes);
    return NewsTold <= most;
}

// The first reason that applies is logged, and without one the script goes on. MayTell(0) asks
// about the allowance without spending any of it.
void ScriptContext::EndIfHopeless() {
    const bool tooSlow = TimesCutShort >= MostTimesCutShort;
    const bool tooMany = Statements.size() > MostStatements || Variables.Slots.size() > VariableArray::MaxSlots;
    if (!MayTell(0))
        LogWarning("The script of player %d has changed too much in too short a time, and ends\n", Player);
    else if (tooSlow)
        LogWarning("The script of player %d was cut short %d times, and ends\n", Player, MostTimesCutShort);
    else if (tooMany || (BytesHandled >= LargestScript && CountBytes() > LargestScript))
        LogWarning("The script of player %d has grown beyond %d MB, %d statements or %d variables, and ends\n", Player,
                   int(LargestScript >> 20), int(MostStatements), VariableArray::MaxSlots);
    else
        return;
    // Statements and slots are emptied but stay in place, so that SendStateChanges can still tell
    // the others what became of them.
    for (ScriptStatement& statement : Statements) statement.Reset();
    for (int slot = 0; slot < std::ssize(Variables.Slots); slot++) {
        if (!Variables.Slots[slot].variable) continue;
        Variables.Slots[slot].variable->Assign({});
        // MarkChanged takes the variable's id, which is the slot plus 1.
        Variables.MarkChanged(slot + 1);
    }
    // Without these resets the old totals would end whatever the script does next.
    TimesCutShort = 0;
    NewsTold = 0;
}

void ScriptContext::SendStateChanges() {
    // Relies on the enum's order: the states worth a message are numbered below Unchanged.
    auto hasNews = [](const ScriptStatement& statement) { return statement.State < ScriptStatement::Unchanged; };
    if (std::ranges::any_of(Statements, hasNews)) {
        BitStream stream;
        WriteStatementChanges(Statements, stream);
        Tell(StatementsChange{Player, {stream.Data(), stream.Data() + stream.ByteCount()}});
        // Comes before TellVariableChanges, so that whatever it marks in the slots goes out in the
        // same round.
        CountVariableReferences();
    }
    // Dead statements may go only after the message is written, because it has to tell their end.
    Statements.remove_if([](const ScriptStatement& statement) { return statement.IsDead(); });
    TellVariableChanges(Player, Variables);
}

// Reads the whole message before it changes anything, so a damaged one leaves the script as it
// was.
void ScriptContext::ApplyStateMessage(BitStream& stream) {
    struct Change {
        uint8_t state = ScriptStatement::Unchanged;
        int32_t id = 0;
        StatementList statement;
    };
    uint32_t count = 0;
    if (!stream.ReadCount(count, SyncStateBits)) return;
    std::vector<Change> changes;
    for (; count > 0; count--) {
        Change& change = changes.emplace_back();
        stream.ReadBits(&change.state, SyncStateBits);
        if (change.state == ScriptStatement::Changed || change.state == ScriptStatement::Ended)
            stream.ReadInt32(change.id);
        bool comes = change.state == ScriptStatement::New || change.state == ScriptStatement::Changed;
        if ((comes && !ReadStatementBits(change.statement.emplace_back(), stream)) || stream.Exhausted())
            return LogWarning("A message about the script of player %d is damaged\n", Player);
    }

    // The cursor marks the place that the sender had reached. With ids 1, 2, 3 and the entries
    // Unchanged, Changed 2, New 4, Unchanged, it passes 1, replaces 2, puts 4 before 3 and passes
    // 3, which gives 1, 2, 4, 3.
    auto cursor = Statements.begin();
    for (Change& change : changes) {
        if (change.state == ScriptStatement::Unchanged) {
            if (cursor != Statements.end()) ++cursor;
        } else if (change.state != ScriptStatement::New) {
            // If the lists are out of step, the statement is searched by its id. The cursor then
            // stays where it is, and remains valid because another node is erased.
            auto old = cursor != Statements.end() && cursor->Id == change.id
                           ? cursor++
                           : std::ranges::find(Statements, change.id, &ScriptStatement::Id);
            if (old != Statements.end()) Statements.erase(old);
        }
        // Keeps ids given out here later from meeting those that came with the message.
        for (const ScriptStatement& statement : change.statement)
            NextStatementId = std::max(NextStatementId, statement.Id + 1);
        Statements.splice(cursor, change.statement);
    }
    CountVariableReferences();
}

ScriptContext* FindScriptContext(int player) { return GetCurrentWorld()->players[player].scriptState.get(); }

// Unlike FindScriptContext this creates a missing context and stores it in the current world.
ScriptContext& GetScriptContext(int player) {
    DeepPtr<ScriptContext>& context = GetCurrentWorld()->players[player].scriptState;
    if (!context) context = MakeDeep<ScriptContext>(player);
    return *context;
}

void ResolveAllScriptNames() {
    if (!GetCurrentWorld()) return;
    for (int player = 0; player < PlayerCount; player++)
        if (ScriptContext* context = FindScriptContext(player)) context->ResolveNames();
}

void ReadPlayerEvents(PlayerWorldState& state, Parser& reader, int player) {
    SetScript(state, LoadScriptContext(reader, player));
}

// A file that can't be opened leaves the player without a script, not with the former one.
void ReadPlayerEventsFile(PlayerWorldState& state, const char* name, int player) {
    Parser reader;
    if (reader.OpenFile(name)) return ReadPlayerEvents(state, reader, player);
    LogWarning("The script %s can't be opened\n", name);
    ResetPlayerEvents(state);
}

void WritePlayerEvents(const PlayerWorldState& state, FileStruct& file) {
    if (!state.scriptState) return;
    const std::string text = GetScriptText(*state.scriptState);
    file.Write(text.data(), text.size());
}

void ResetPlayerEvents(PlayerWorldState& state) { state.scriptState.reset(); }

// A player without a script writes an empty one, so the reader always finds a script; SetScript
// turns it back into null.
void WritePlayerEventsStream(const PlayerWorldState& state, BitStream& stream) {
    const Script none;
    WriteScriptBits(state.scriptState ? *state.scriptState : none, stream);
}

void ReadPlayerEventsStream(PlayerWorldState& state, BitStream& stream, int player) {
    Script script;
    // The player isn't part of the stream, so it has to be set here.
    script.Player = player;
    if (!ReadScriptBits(script, stream)) return stream.Fail();
    // Must happen before SetScript, which replaces the script that the marks are taken from.
    if (AbsentSnapshotFields[SnapshotScriptDetails] && state.scriptState)
        RestoreReferenceMarks(script, *state.scriptState);
    SetScript(state, std::move(script));
}

// Units can be held in variable slots, in the variables embedded in statements and in the values
// of expressions, so all three are searched.
void StampScriptUnits(int player, int slot, int64_t stamp) {
    ScriptContext* context = FindScriptContext(player);
    if (!context) return;
    for (const VariableArray::Slot& entry : context->Variables.Slots)
        if (entry.variable) StampUnits(entry.variable->Value, slot, stamp);
    for (ScriptStatement& statement : context->Statements)
        for (const ScriptVariable& variable : statement.EmbeddedVariables) StampUnits(variable.Value, slot, stamp);
    ForEachNode(context->Statements, [&](ExprNode& node) { StampUnits(node.value, slot, stamp); });
}
