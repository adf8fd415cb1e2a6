/*
 * Walks a script field by field and either writes or reads each one, so a single description fixes
 * the layout for both directions. ScriptForm does the walking over a BitExchange, and the four
 * functions at the end wrap it, two for whole scripts and two for single statements. Lists and
 * owned parts go through Nested, which limits the depth. Fields that older snapshots lack are
 * skipped by AbsentSnapshotFields. The order of the calls is the order in the stream, so moving
 * one changes the format.
 */
#include <algorithm>

#include "core/memory/bit_stream.h"
#include "rules/technologies/registry.h"
#include "rules/units/unit_type.h"
#include "script/script_context.h"
#include "state/player.h"
#include "state/snapshot_version.h"

// Scripts in snapshots and messages. Each function tells a form in both directions, and gives false for damage.

using enum ScriptValueKind;

namespace {

// Keeps damaged data from driving the recursion until the stack overflows. Expressions don't count
// towards it, since ExprNode reads itself.
constexpr int DeepestNesting = 600;

class ScriptForm {
  public:
    explicit ScriptForm(BitExchange form) : m_form(form) {}

    bool Exchange(Script& script) {
        return Items<uint32_t>(script.Blocks) && Items<uint16_t>(script.Statements) &&
               Variables<uint16_t>(script.Defines, true) && script.Variables.Exchange(m_form);
    }

    // Without stored ids the statement keeps the Id it has, and ReadScriptBits numbers it
    // afterwards.
    bool Exchange(ScriptStatement& statement) {
        if (!AbsentSnapshotFields[SnapshotStatementIds]) m_form(statement.Id);
        m_form.Bit(statement.ForAI);
        m_form.Bit(statement.ForPlayer);
        if (!Exchange(statement.Trigger) || !Variables<uint8_t>(statement.EmbeddedVariables, true) ||
            !Optional(statement.DeleteWhen) || !Optional(statement.BranchCondition) ||
            !Items<uint8_t>(statement.SelectNodes) || !Optional(statement.ThenBlock) ||
            !Optional(statement.ElseBlock) || !Optional(statement.Original) ||
            !Number(statement.Action, ScriptAction::Count) || !Exchange(statement.Subject) ||
            !Number(statement.TriggerState, ScriptStatement::CheckedNotTriggered + 1))
            return false;
        m_form(statement.AggressorUID);
        m_form(statement.AggressorPlayer);
        // The largest Id is refused because readers go on to compute Id + 1 for NextStatementId,
        // which would overflow.
        return statement.Id < INT32_MAX && Items<uint8_t>(statement.Params);
    }

  private:
    bool Exchange(ScriptBlock& block) {
        m_form(block.Name);
        // Name is the exclusive end here, so neither it nor any type after it can be returned by a
        // block.
        if (!Number(block.ReturnType, ScriptVariableType::Name)) return false;
        m_form(block.VariableBase);
        if (block.VariableBase < BlockVariableBase || !Items<uint16_t>(block.Statements) ||
            !Variables<uint16_t>(block.Parameters, false) || !Variables<uint16_t>(block.Defines, true))
            return false;
        // The marks follow the lists because the parameters must have been read before they can be
        // marked. For snapshots without them, ReadPlayerEventsStream takes them from the script
        // that is already loaded.
        if (HasDetails())
            for (ScriptVariable& parameter : block.Parameters) m_form.Bit(parameter.ByReference);
        return true;
    }

    bool Exchange(ScriptCondition& condition) {
        if (!Number(condition.Op, ScriptConditionOp::Count) || !Number(condition.EventType, ScriptEventTypeCount))
            return false;
        for (ScriptValue& value : condition.Params)
            if (!Exchange(value)) return false;
        // Both presence bits come before either child, so a wrong shape is refused before anything
        // is built. A Leaf has no children, Not has the left one alone, and the other operators
        // need both. For Not, left is true and right false, which passes both comparisons.
        const bool left = Has(condition.Left), right = Has(condition.Right);
        const bool isLeaf = condition.Op == ScriptConditionOp::Leaf;
        if (left == isLeaf || right == (isLeaf || condition.Op == ScriptConditionOp::Not)) return false;
        return (!left || Owned(condition.Left)) && (!right || Owned(condition.Right));
    }

    // The kind goes first because it decides which payload follows.
    bool Exchange(ScriptValue& value) {
        if (!Number(value.Kind, Count) || !Payload(value)) return false;
        if (Has(value.IsBound())) m_form(value.BoundVariable);
        return !m_form.Failed();
    }

    bool Payload(ScriptValue& value) {
        switch (value.Kind) {
            case PlayerName:
            case PlayerOrRegionName:
            case CityName:
            case RegionName:
            case StringValue:
            case FileName:
                m_form(value.Text);
                return true;
            case GenevaCategory:
            case AICategory:
            case IntegerValue:
            case WindowPosition:
            case Justification:
            case AutoAttackMode:
            case Percent:
                m_form.As<int64_t>(value.Bits);
                return true;
            case AnyUnitType:
            case AllUnitType:
                return Definition<int32_t>(value.UnitType, &UnitType::Id, FindUnitTypeById);
            case UnitClassSet:
                // A class set takes 16 bits, not the 64 of the plain numbers above.
                m_form.As<uint16_t>(value.Bits);
                return true;
            case Weapon:
                if (Has(value.Bits)) m_form.As<int64_t>(value.Bits);
                return !Has(value.MissileType) ||
                       Definition<int32_t>(value.MissileType, &MissileType::Id, FindMissileTypeById);
            case CityValue:
                m_form(value.Index);
                // The unit type of a city isn't sent, so the reader has to put it back.
                value.UnitType = CityUnitType;
                return true;
            case RegionValue:
                m_form(value.Index);
                value.PlayerIndex = value.Index;
                // An index of -1 means that an expression follows to tell the region.
                return value.Index != -1 || Exchange(value.Expr);
            case UnitValue:
                m_form(value.Index);
                return Options(value);
            case TechnologyValue:
                return Definition<uint16_t>(value.Technology, &Technology::uid,
                                            [](uint16_t id) { return FindTechnologyByUID(id, false); });
            case PlayerValue:
                // Just PlayerIndex travels; Index is set to -1 in both directions.
                value.Index = -1;
                return Number(value.PlayerIndex, MaxPlayers);
            case SetValue:
            case Points:
                // Snapshots without the details have no presence bit here either, so it must not
                // be read.
                return !HasDetails() || !Has(value.Expr) || Exchange(value.Expr);
            case Timer:
                return Exchange(value.Expr);
            case Coordinates:
                m_form(value.Point.x);
                m_form(value.Point.y);
                return true;
            case Portrait:
            case Expression:
                return (!Has(value.Expr) || Exchange(value.Expr)) && Options(value);
            default:
                return true;
        }
    }

    bool Exchange(ScriptExpression& expression) {
        // A missing expression becomes an empty node, when writing too, so there is always a node
        // to handle.
        if (!expression) expression = std::make_unique<ExprNode>();
        if (!m_form.Writing()) return expression->ReadBits(m_form.Stream());
        expression->WriteBits(m_form.Stream());
        return true;
    }

    bool Options(ScriptValue& value) {
        if (Has(value.Bits)) m_form.As<uint32_t>(value.Bits);
        return true;
    }

    // By its id; 0 is none, as in the words that only say what SELECT looks for.
    template <class Id, class Record, class Find>
    bool Definition(Record*& record, Id Record::*member, const Find& find) {
        Id id = record ? record->*member : 0;
        m_form(id);
        // A writer has the record already, so the search happens on reading. An id that finds
        // nothing counts as damage.
        if (id && !record) record = find(id);
        return record || !id;
    }

    // The end is exclusive. As the number is compared unsigned, one test also refuses negatives:
    // -1 becomes 4294967295. The target changes only once the test is passed.
    template <class Enum, class End>
    bool Number(Enum& number, End end) {
        auto wire = uint32_t(number);
        m_form(wire);
        if (wire >= uint32_t(end)) return false;
        number = Enum(wire);
        return !m_form.Failed();
    }

    // One bit, which the reader gives back.
    template <class T>
    bool Has(const T& thing) {
        bool present = bool(thing);
        m_form.Bit(present);
        return present;
    }

    // The depth is taken back on failure as well, so it fits the nesting at every return.
    template <class T>
    bool Nested(T& item) {
        bool sound = ++m_depth <= DeepestNesting && Exchange(item);
        m_depth--;
        return sound;
    }
    // A reader starts with an empty pointer and gets a new object to fill; a writer already has
    // one.
    template <class T>
    bool Owned(DeepPtr<T>& item) {
        if (!item) item = MakeDeep<T>();
        return Nested(*item);
    }
    template <class T>
    bool Optional(DeepPtr<T>& item) {
        return !Has(item) || Owned(item);
    }

    // The list grows as it is read, so a wrong count costs no memory.
    template <class Wire, class List, class Each>
    bool Counted(List& items, const Each& each) {
        // A list too long for its count is cut to what the count can hold: of 300 items with a
        // uint8_t count, the first 255 are written.
        auto count = Wire(std::min<size_t>(items.size(), Wire(-1)));
        m_form(count);
        auto next = items.begin();
        for (; count > 0; count--)
            if (!each(m_form.Writing() ? *next++ : items.emplace_back())) return false;
        return !m_form.Failed();
    }
    template <class Wire, class List>
    bool Items(List& items) {
        return Counted<Wire>(items, [this](auto& item) { return Nested(item); });
    }
    // Parameters of blocks go without values, while defines and embedded variables bring theirs.
    template <class Wire>
    bool Variables(std::vector<ScriptVariable>& variables, bool withValues) {
        return Counted<Wire>(variables,
                             [&](ScriptVariable& each) { return ExchangeVariable(m_form, each, withValues); });
    }

    static bool HasDetails() { return !AbsentSnapshotFields[SnapshotScriptDetails]; }

    BitExchange m_form;
    int m_depth = 0;
};

}  // namespace

// The cast is needed because the same Exchange also reads, and so takes a script that it may
// change.
void WriteScriptBits(const Script& script, BitStream& stream) {
    ScriptForm(BitExchange::Writer(stream)).Exchange(const_cast<Script&>(script));
}

// After false the script may be half filled, so the caller should drop it.
bool ReadScriptBits(Script& script, BitStream& stream) {
    if (!ScriptForm(BitExchange::Reader(stream)).Exchange(script)) return false;
    for (ScriptStatement& statement : script.Statements) {
        // Statements without ids are numbered in their order. Either way NextStatementId ends
        // above every Id: stored ids 4, 9 and 2 raise it to at least 10.
        if (AbsentSnapshotFields[SnapshotStatementIds]) statement.Id = script.NextStatementId;
        script.NextStatementId = std::max(script.NextStatementId, statement.Id + 1);
    }
    return true;
}

void WriteStatementBits(const ScriptStatement& statement, BitStream& stream) {
    ScriptForm(BitExchange::Writer(stream)).Exchange(const_cast<ScriptStatement&>(statement));
}

// NextStatementId isn't touched here; ApplyStateMessage raises it for the statements it takes in.
bool ReadStatementBits(ScriptStatement& statement, BitStream& stream) {
    return ScriptForm(BitExchange::Reader(stream)).Exchange(statement);
}
